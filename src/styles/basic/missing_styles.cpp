// Reads over styles. What lies behind their kind:
//
//   hatch       rule, 9 bytes of settings, 2 colours, number of families, 12 bytes each
//   pattern     rule, flags, u16 scale, image
//   arrowheads  5 bytes, 12 u16
//   transform   anchor, matrix, fill, line
#include "styles/basic/missing_styles.h"

#include "geometry/transforms/value_records.h"
#include "raster/raster.h"
#include "storage/stream/document_stream.h"
#include "styles/basic/style_factory.h"

namespace
{

bool PassBytes(CDocStream& stream, uint64_t size)
{
    return size <= UINT32_MAX && stream.Skip(uint32_t(size));
}

bool PassItems(CDocStream& stream, uint32_t itemSize)
{
    uint32_t count = 0;
    return stream.ReadVarUInt(count) && PassBytes(stream, uint64_t(count) * itemSize);
}

bool PassColors(CDocStream& stream, uint32_t count)
{
    COLORVALUE color;
    while (count > 0 && ColorReadRecord(color, stream))
        --count;
    return count == 0;
}

// ---- images ----

bool PassRows(CDocStream& stream, uint64_t rowSize, uint32_t rows)
{
    return rowSize <= UINT32_MAX && PassBytes(stream, rowSize * rows);
}

bool PassDib(CDocStream& stream)
{
    constexpr uint8_t kDepthMask = 0x7F;
    uint8_t depth = 0, compression = 0;
    uint32_t colorsUsed = 0, colorsImportant = 0, size = 0;
    struct {
        int32_t xPixelsPerMetre, yPixelsPerMetre;
        uint32_t width, height;
    } extent{};
    if (!(stream.ReadValue(depth) && stream.ReadValue(compression) &&
          stream.ReadVarUInt(colorsUsed) && stream.ReadVarUInt(colorsImportant) &&
          stream.ReadValue(size) && stream.ReadValue(extent))) {
        return false;
    }
    depth &= kDepthMask;
    const bool hasPalette = depth == 1 || depth == 4 || depth == 8;
    const uint64_t stride = (uint64_t(extent.width) * depth + 31) / 32 * 4;
    return PassColors(stream, hasPalette ? 1u << depth : 0) &&
           (size > 0 ? PassBytes(stream, size) : PassRows(stream, stride, extent.height));
}

bool PassMask(CDocStream& stream)
{
    uint8_t isBuilt = 0;
    struct {
        uint32_t columns, rows, stride;
    } plane{};
    return stream.ReadValue(isBuilt) && PassDib(stream) &&
           (!(isBuilt & 1) ||
            (stream.ReadValue(plane) && PassRows(stream, plane.stride, plane.rows)));
}

bool PassFrame(CDocStream& stream)
{
    constexpr uint32_t kHeadSize = 17, kMapEntrySize = 3;
    uint32_t size = 0;
    return stream.ReadVarUInt(size) &&
           (size == 0 || (PassBytes(stream, kHeadSize) && PassItems(stream, kMapEntrySize) &&
                          PassBytes(stream, size)));
}

bool PassImage(CDocStream& stream)
{
    uint8_t kind = 0;
    if (!stream.ReadValue(kind)) return false;
    switch (kind) {
    case RASTER_NONE:
        return true;
    case RASTER_DIB:
    case RASTER_OLD_DIB_WORD:
        return PassDib(stream);
    case RASTER_FRAME:
        return PassFrame(stream);
    case RASTER_MASK:
        return PassMask(stream);
    default:
        return false;
    }
}

} // namespace

bool StylePassFill(CDocStream& stream, uint32_t kind)
{
    constexpr uint32_t kHatchSize = 1 + 9, kFamilySize = 12, kPatternSize = 1 + 3;
    switch (kind) {
    case FILL_HATCH:
        return PassBytes(stream, kHatchSize) && PassColors(stream, 2) &&
               PassItems(stream, kFamilySize);
    case FILL_PATTERN:
        return PassBytes(stream, kPatternSize) && PassImage(stream);
    default:
        return false;
    }
}

bool StylePassLineEnd(CDocStream& stream, uint32_t kind)
{
    constexpr uint32_t kArrowheadsSize = 5 + 12 * sizeof(uint16_t);
    return kind == LINEEND_ARROWHEADS && PassBytes(stream, kArrowheadsSize);
}

bool StylePassEffect(CDocStream& stream, uint32_t kind)
{
    uint8_t anchor = 0;
    AFFINEMATRIX matrix;
    std::unique_ptr<CFillStyle> fill;
    std::unique_ptr<CLineStyle> line;
    return kind == EFFECT_TRANSFORM && stream.ReadValue(anchor) &&
           XformReadRecord(matrix, stream) && StyleReadFillRecord(stream, fill) &&
           StyleReadLineRecord(stream, line);
}
