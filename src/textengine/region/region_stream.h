// Regions in the engine's streams: a head of 56 bytes and one band for each row and span.
#pragma once

#include "textengine/region/band_region.h"

#include <memory>

class CBytesToWrite;
class CTextHost;

uint32_t TeRegionBandCount(const TEREGION& region); // of its stored form; at most TE_MAX_BANDS + 1
uint32_t TeRegionCapacity(uint32_t bandCount);      // by which other readers make room
uint32_t TeRegionStreamSize(const TEREGION& region);
// False when the region has more bands than a file can hold.
bool TeRegionWrite(CBytesToWrite& out, const TEREGION& region);
// False when the bytes end early. A region that makes no sense is read over and answered as null.
bool TeRegionRead(CTextHost& host, std::shared_ptr<const TEREGION>& region);
