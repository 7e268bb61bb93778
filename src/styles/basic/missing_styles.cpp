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

// The size comes in 64 bits so that a large count can't wrap: 400,000,000 items of 12 bytes are
// 4,800,000,000, which fails here, but would be 505,032,704 in 32 bits.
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
    // The first colour that can't be read ends the loop with a count above 0, which makes the
    // result false.
    while (count > 0 && ColorReadRecord(color, stream))
        --count;
    return count == 0;
}

bool PassImage(CDocStream& stream)
{
    // The image is read in full and dropped on return, as no size is at hand to skip it by.
    CRaster image;
    return RasterReadRecord(image, stream);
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
    // 5 + 24 = 29 bytes, with no count or nested record among them.
    constexpr uint32_t kArrowheadsSize = 5 + 12 * sizeof(uint16_t);
    return kind == LINEEND_ARROWHEADS && PassBytes(stream, kArrowheadsSize);
}

bool StylePassEffect(CDocStream& stream, uint32_t kind)
{
    uint8_t anchor = 0;
    AFFINEMATRIX matrix;
    std::unique_ptr<CFillStyle> fill;
    std::unique_ptr<CLineStyle> line;
    // The operands run in file order and stop at the first failure. What they read only moves the
    // stream on.
    return kind == EFFECT_TRANSFORM && stream.ReadValue(anchor) &&
           XformReadRecord(matrix, stream) && StyleReadFillRecord(stream, fill) &&
           StyleReadLineRecord(stream, line);
}
