// Plain values in the chunk form: a tag that names the type, a length, and the value as its own
// room stores it. The tag has been read when a value is read.
#pragma once

#include "colour/colour_value.h"
#include "engine/text/font_record.h"
#include "geometry/points/point_buffer.h"
#include "geometry/points/polygon_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/transform_stack.h"
#include "model/records/chunk_items.h"
#include "raster/raster.h"
#include "styles/gradients/gradient_definition.h"

#include <array>

// Ties each storable type to its tag and to the functions that measure, read and write it, so that
// two templates serve them all. RecWriteTypedValue and RecReadTypedValue look the type up in
// TYPEDFORM, whose specialisations take their members from PLAINFORM or OWNFORM. The general
// TYPEDFORM has no definition, so an unlisted type fails to compile. These numbers are written to
// files: changing one makes existing files unreadable.
enum RECVALUETYPE : uint32_t {
    RECVALUE_POINT = 208,
    RECVALUE_RECT = 210,
    RECVALUE_32_BYTES = 211,
    RECVALUE_POINTS = 212,
    RECVALUE_POLYGONS = 213,
    RECVALUE_WORD = 214,
    RECVALUE_LINEAR_MATRIX = 215,
    RECVALUE_MATRIX = 216,
    RECVALUE_MESH = 217,
    RECVALUE_MESHES = 218,
    RECVALUE_TRANSFORM = 219,
    RECVALUE_20_BYTES = 220,
    RECVALUE_SHAPE = 221,
    RECVALUE_COLOR = 222,
    RECVALUE_IMAGE = 226,
    RECVALUE_FONT = 227,
    RECVALUE_GRADIENT_STOP = 228,
    RECVALUE_GRADIENT = 229
};

// The tag of a type, and how its values are stored.
template <class Value> struct TYPEDFORM;

// The functions are template arguments of type auto, so each may have its own signature, as long
// as it can be called as read(value, stream) and write(value, stream).
template <RECVALUETYPE typeTag, auto getSize, auto readValue, auto writeValue> struct OWNFORM {
    static constexpr RECVALUETYPE tag = typeTag;
    static constexpr auto size = getSize;
    static constexpr auto read = readValue;
    static constexpr auto write = writeValue;
};
template <RECVALUETYPE typeTag, class Value> struct PLAINFORM { // as in memory
    static constexpr RECVALUETYPE tag = typeTag;
    // The size comes from the type, not from the content: 16 for a RECT of four 32-bit sides.
    // Adding a member to such a type changes the file form.
    static uint32_t size(const Value& value) { return sizeof value; }
    static bool read(Value& value, CChunkStream& stream) { return stream.ReadValue(value); }
    static bool write(const Value& value, CChunkStream& stream) { return stream.WriteValue(value); }
};
using BYTES20 = std::array<uint8_t, 20>;
using BYTES32 = std::array<uint8_t, 32>;

template <> struct TYPEDFORM<POINT> : PLAINFORM<RECVALUE_POINT, POINT> {
};
template <> struct TYPEDFORM<RECT> : PLAINFORM<RECVALUE_RECT, RECT> {
};
template <> struct TYPEDFORM<BYTES32> : PLAINFORM<RECVALUE_32_BYTES, BYTES32> {
};
template <> struct TYPEDFORM<POINTLIST>
    : OWNFORM<RECVALUE_POINTS, GeoPointListStreamSize, GeoPointListRead, GeoPointListWrite> {
};
// Shares tag and form with the point list, so a file doesn't show which of the two types was
// written.
template <> struct TYPEDFORM<POINTBUF> : TYPEDFORM<POINTLIST> {
};
template <> struct TYPEDFORM<POLYLIST>
    : OWNFORM<RECVALUE_POLYGONS, GeoPolyListStreamSize, GeoPolyListRead, GeoPolyListWrite> {
};
// An alias of uint16_t is the same type to the compiler and gets this tag too.
template <> struct TYPEDFORM<uint16_t> : PLAINFORM<RECVALUE_WORD, uint16_t> {
};
template <> struct TYPEDFORM<LINEARMATRIX>
    : OWNFORM<RECVALUE_LINEAR_MATRIX, XformLinearStreamSize, XformLinearRead, XformLinearWrite> {
};
template <> struct TYPEDFORM<AFFINEMATRIX>
    : OWNFORM<RECVALUE_MATRIX, XformStreamSize, XformRead, XformWrite> {
};
template <> struct TYPEDFORM<MESHWARP>
    : OWNFORM<RECVALUE_MESH, MeshStreamSize, MeshRead, MeshWrite> {
};
template <> struct TYPEDFORM<MESHLIST>
    : OWNFORM<RECVALUE_MESHES, MeshListStreamSize, MeshListRead, MeshListWrite> {
};
template <> struct TYPEDFORM<XFORMENTRY>
    : OWNFORM<RECVALUE_TRANSFORM, XformEntryStreamSize, XformEntryRead, XformEntryWrite> {
};
// Arrays of different length are different types, which lets 20 and 32 bytes have tags of their
// own.
template <> struct TYPEDFORM<BYTES20> : PLAINFORM<RECVALUE_20_BYTES, BYTES20> {
};
template <> struct TYPEDFORM<SHAPEREC>
    : OWNFORM<RECVALUE_SHAPE, ShapeStreamSize, ShapeRead, ShapeWrite> {
};
template <> struct TYPEDFORM<COLORVALUE>
    : OWNFORM<RECVALUE_COLOR, ColorGetStreamSize, ColorRead, ColorWrite> {
};
template <> struct TYPEDFORM<CRaster> // frames are longer than they say
    : OWNFORM<RECVALUE_IMAGE, RasterGetStreamSize, RasterRead, RasterWrite> {
};
template <> struct TYPEDFORM<FONTREC>
    : OWNFORM<RECVALUE_FONT, FontGetChunkSize, FontReadChunk, FontWriteChunk> {
    // Hides the inherited member, because FontGetChunkSize takes no argument while
    // RecWriteTypedValue calls size with the value.
    static uint32_t size(const FONTREC&) { return FontGetChunkSize(); }
};
template <> struct TYPEDFORM<GRADIENTSTOP>
    : OWNFORM<RECVALUE_GRADIENT_STOP, GradientStopGetChunkSize, GradientStopReadChunk,
              GradientStopWriteChunk> {
};
template <> struct TYPEDFORM<GRADIENTDEF> : OWNFORM<RECVALUE_GRADIENT, GradientDefGetChunkSize,
                                                    GradientDefReadChunk, GradientDefWriteChunk> {
};

template <class Value> bool RecReadTypedValue(CChunkStream& stream, Value& value)
{
    return ChunkReadSized(stream, [&](uint32_t& length) {
        uint32_t start = 0, end = 0;
        // The positions before and after show how many bytes the value really took, whatever the
        // stored length says.
        stream.GetPosition(&start);
        if (!TYPEDFORM<Value>::read(value, stream)) return false;
        stream.GetPosition(&end);
        // Reached only after a successful read. A RECT that moves the position from 100 to 116
        // reports 16 bytes for comparison with the length.
        ChunkCheckLength(stream, length, end - start);
        return true;
    });
}

template <class Value> bool RecWriteTypedValue(CChunkStream& stream, const Value& value)
{
    using Form = TYPEDFORM<Value>;
    // The size is asked for before anything of the value is written, so a type's size function
    // must foretell exactly what its write function puts out.
    return ChunkWriteSized(stream, Form::tag, Form::size(value),
                           [&] { return Form::write(value, stream); });
}
