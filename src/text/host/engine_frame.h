// The frame of a text in the text engine, and the values that files keep with it.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/rectangles.h"
#include "textengine/engine_types.h"

#include <memory>

class CChunkStream;
class CDocStream;
struct TEREGION;

// How a text lies along its frame shape. Kept as it came from the file.
struct TEXTPATHREC {
    bool isOnPath = false;
    int32_t side = 0, offset = 0, currentOffset = 0;
    uint32_t mode = 0;
    uint32_t startVertex = 0;
    uint32_t flag = 0;
    POINT start{INT32_MAX, INT32_MAX}; // INT32_MAX: none
    XFORMENTRY transform;
};

struct TEXTFRAMEREC : TEFRAME {
    TEBLOCK* block = nullptr; // of the host's engine
    RECT rect{0, 0, 0, 0};    // right and bottom outside; the engine measures from its corner

    // Of files: carried along.
    uint32_t words[2] = {0, 0};
    uint32_t collectsBounds = 0;
    RECT drawnBounds = kEmptyRect;
    uint32_t value = 0; // "reserved" of the layout
    TEXTPATHREC path;

    uint32_t storedPlace = 0; // among linked frames, from 1; 0: the file doesn't tell

    static constexpr uint32_t kChunkTag = 0x80000084;
    bool ReadChunk(CChunkStream& stream); // behind the tag
    bool WriteChunk(CChunkStream& stream) const;
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream) const;
};

// The area inside an outline, measured from its corner, and the box of the outline. An upright
// rectangle, or the box of a line that isn't closed, is no region: null.
std::shared_ptr<const TEREGION> TxtRegionOfOutline(const SHAPELIST& outline, RECT& box);
