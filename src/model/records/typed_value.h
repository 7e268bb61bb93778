// Plain values in the chunk form: a tag that names the type, a length, and the value as its own
// room stores it. The tag has been read when a value is read.
#pragma once

#include "engine/colour/colour_value.h"
#include "geometry/geometry_types.h"
#include "model/records/chunk_items.h"
#include "raster/raster.h"

enum RECVALUETYPE : uint32_t {
    RECVALUE_RECT = 210,
    RECVALUE_POINTS = 212,
    RECVALUE_TRANSFORM = 219,
    RECVALUE_COLOR = 222,
    RECVALUE_IMAGE = 226
};

bool RecReadTypedValue(CChunkStream& stream, RECT& value);
bool RecReadTypedValue(CChunkStream& stream, POINTLIST& value);
bool RecReadTypedValue(CChunkStream& stream, XFORMENTRY& value);
bool RecReadTypedValue(CChunkStream& stream, COLORVALUE& value);
bool RecReadTypedValue(CChunkStream& stream, CRaster& value);

bool RecWriteTypedValue(CChunkStream& stream, const RECT& value);
bool RecWriteTypedValue(CChunkStream& stream, const POINTLIST& value);
bool RecWriteTypedValue(CChunkStream& stream, const XFORMENTRY& value);
bool RecWriteTypedValue(CChunkStream& stream, const COLORVALUE& value);
bool RecWriteTypedValue(CChunkStream& stream, const CRaster& value);
