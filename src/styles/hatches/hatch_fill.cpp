// Hatches as a value, and in both file forms.
//
//   record  rule; u8 flags (bit 0 opaque, 1 in model space), u16 spacing and width scale, u32
//           default width, line colour, background, var-uint families; of each u8 style, u8 dashes,
//           u16 pen, u16 offset, i16 angle, u32 spacing
//   chunk   rule; u16 families; of each u16 style, i16 angle, u32 spacing, u16 pen, u16 offset, u16
//           dashes; line colour, background, u16 flags (bit 0 opaque, 1 not in model space), u16
//           spacing and width scale, u32 default width
#include "styles/hatches/hatch_fill.h"

#include "engine/render_context.h"
#include "geometry/points/rounding.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

#include <algorithm>

namespace
{

// Of the 16 bytes, kind and rule take 4, the count of families 2, the flags and both scales 6 and
// the default width 4. The 14 of a family are five 16-bit values and the 32-bit spacing. A field
// added to the chunk has to be counted here as well.
constexpr uint32_t kChunkSize = 16, kFamilyChunkSize = 14; // with kind and rule, without colours

// Older files have no width scale of 0.
uint16_t ToOldScale(uint32_t scale)
{
    // In this form 100 stands for 0, so a real 100 has to give way: 0 goes out as 100, 100 as 101,
    // and 150 as it is.
    return uint16_t(scale == 0 ? 100 : scale == 100 ? 101 : scale);
}

uint32_t FromOldScale(uint16_t scale)
{
    // The 101 that was written for a real 100 isn't turned back, so a scale of 100 comes back as
    // 101 from a round trip and then stays there.
    return scale == 100 ? 0 : scale;
}

// Fractions are dropped: 50 percent of 3 gives 1. The product needs 64 bits, and the cap lets
// callers keep the result in an int32_t, as the painter does with pen widths.
uint32_t ScaleBy(uint32_t percent, uint32_t value)
{
    return uint32_t(std::min<uint64_t>(uint64_t{percent} * value / 100, INT32_MAX));
}

} // namespace

uint32_t CHatchFill::GetHatchStyle() const
{
    const auto isFirst = [&](const HATCHLINE& line) { return line.style == lines[0].style; };
    // The test for an empty list has to come first, since isFirst reads lines[0]. Two families of
    // style 1 give 1; styles 1 and 2 together give kCustom, as does having no family.
    const bool isOne = !lines.empty() && std::ranges::all_of(lines, isFirst);
    return isOne ? std::min(lines[0].style, HATCHLINE::kCustom) : HATCHLINE::kCustom;
}

bool CHatchFill::SetHatchStyle(uint32_t style)
{
    if (style == HATCHLINE::kCustom) return false;
    // All earlier families go, while colours, scales and flags stay. On a refusal above nothing
    // has changed.
    lines = {{.style = style}};
    return true;
}

uint32_t CHatchFill::GetSpacing(const HATCHLINE& line) const
{
    // The painter builds its step from this and divides by it, so it must not be 0: a spacing of 1
    // at 50 percent would be.
    return std::max(ScaleBy(spacingScale, line.spacing), 1u);
}

uint32_t CHatchFill::GetPenWidth(const HATCHLINE& line) const
{
    // A scale of 0 turns every pen into a hairline. At 200 a pen of 0 takes the default of 352 and
    // comes out as 704; at 1 it stays a hairline.
    const bool hasDefault = line.penWidth == 0 && widthScale >= 2;
    return ScaleBy(widthScale, hasDefault ? defaultWidth : line.penWidth);
}

std::unique_ptr<CFillStyle> CHatchFill::Clone() const
{
    return std::make_unique<CHatchFill>(*this);
}

bool CHatchFill::IsEqual(const CFillStyle& other) const
{
    // The cast below holds only for another hatch, so the base class has to compare first.
    if (!CFillStyle::IsEqual(other)) return false;
    const auto& hatch = static_cast<const CHatchFill&>(other);
    return lines == hatch.lines && ColorIsEqual(lineColor, hatch.lineColor) &&
           ColorIsEqual(background, hatch.background) && isOpaque == hatch.isOpaque &&
           isInModelSpace == hatch.isInModelSpace && spacingScale == hatch.spacingScale &&
           widthScale == hatch.widthScale && defaultWidth == hatch.defaultWidth;
}

bool CHatchFill::SetColor1(const COLORVALUE& value)
{
    lineColor = value;
    return true;
}

bool CHatchFill::SetColor2(const COLORVALUE& value)
{
    background = value;
    return true;
}

uint32_t CHatchFill::GetDrawWeight() const
{
    constexpr int64_t kDearLines = 10; // times as dear as whole hairlines far from each other
    constexpr uint32_t kFar = 300;
    int64_t weight = 0;
    for (const HATCHLINE& family : lines) {
        // The scaled spacing decides: 400 at 50 percent is 200 and counts as dense.
        const bool isDense = family.style == HATCHLINE::kCustom && GetSpacing(family) < kFar;
        const bool isDear = isDense || GetPenWidth(family) > 0 || family.dashPattern != 0;
        weight += kElaborateFill * (isDear ? kDearLines : 1);
    }
    return uint32_t(GeoSaturate(weight));
}

// The swatch of own families shows about four lines of the densest one.
void CHatchFill::FillRect(CRenderContext& context, RECT& box, CLineStyle* line)
{
    uint32_t densest = UINT32_MAX;
    for (const HATCHLINE& family : lines) {
        // Not GetSpacing, whose minimum of 1 would hide a spacing that scales to 0; that case is
        // caught below.
        if (family.style == HATCHLINE::kCustom)
            densest = std::min(densest, ScaleBy(spacingScale, family.spacing));
    }
    // UINT32_MAX means that no own family was found. Without one there is nothing to fit the zoom
    // to, and 0 would be a divisor below.
    if (densest == UINT32_MAX || densest == 0) return CFillStyle::FillRect(context, box, line);

    RECT inModel = box;
    CoordMapDeviceToModelRect(context, inModel);
    const double side =
        std::min(double(inModel.right) - inModel.left, double(inModel.bottom) - inModel.top);
    FillZoomedRect(context, box, line, std::max(side, 1.0) / (4.0 * densest));
}

// ---- chunk form ----

uint32_t CHatchFill::GetChunkSize() const
{
    // This has to agree with what WriteChunk puts out; the colours are asked for their own sizes.
    return kChunkSize + kFamilyChunkSize * uint32_t(lines.size()) + ColorGetStreamSize(lineColor) +
           ColorGetStreamSize(background);
}

bool CHatchFill::ReadChunk(CChunkStream& stream)
{
    uint16_t count = 0, flags = 0, spaces = 0, widths = 0;
    if (!CFillStyle::ReadChunk(stream) || !stream.ReadValue(count)) return false;
    // From here on a failed read leaves the hatch half changed, with the families read so far.
    lines.clear();
    for (; count > 0; --count) {
        // These four are 16 bits wide in the chunk but 32 in HATCHLINE, so they are read into
        // narrow values first. Angle and spacing already have the width of the file.
        uint16_t style = 0, pen = 0, offset = 0, dashes = 0;
        HATCHLINE line;
        if (!stream.ReadValue(style) || !stream.ReadValue(line.angle) ||
            !stream.ReadValue(line.spacing) || !stream.ReadValue(pen) ||
            !stream.ReadValue(offset) || !stream.ReadValue(dashes)) {
            return false;
        }
        line.style = style;
        line.penWidth = pen;
        line.offset = offset;
        line.dashPattern = dashes;
        lines.push_back(line);
    }
    if (!ColorRead(lineColor, stream) || !ColorRead(background, stream) ||
        !stream.ReadValue(flags) || !stream.ReadValue(spaces) || !stream.ReadValue(widths) ||
        !stream.ReadValue(defaultWidth)) {
        return false;
    }
    isOpaque = flags & 1;
    // The bit is the reverse of the one in the record: flags of 1 mean opaque and in model space,
    // 3 opaque and on the page alone.
    isInModelSpace = !(flags & 2);
    spacingScale = spaces;
    // Chunks use the old scale in every version, so there is no test as in ReadRecord.
    widthScale = FromOldScale(widths);
    return true;
}

bool CHatchFill::WriteChunk(CChunkStream& stream) const
{
    const auto writeLine = [&](const HATCHLINE& line) {
        return stream.WriteValue(uint16_t(line.style)) && stream.WriteValue(line.angle) &&
               stream.WriteValue(line.spacing) && stream.WriteValue(uint16_t(line.penWidth)) &&
               stream.WriteValue(uint16_t(line.offset)) &&
               stream.WriteValue(uint16_t(line.dashPattern));
    };
    // The chain runs from left to right and stops at the first failure. Its order is that of
    // ReadChunk, and the two must change together.
    return CFillStyle::WriteChunk(stream) && stream.WriteValue(uint16_t(lines.size())) &&
           std::ranges::all_of(lines, writeLine) && ColorWrite(lineColor, stream) &&
           ColorWrite(background, stream) &&
           stream.WriteValue(uint16_t((isOpaque ? 1 : 0) | (isInModelSpace ? 0 : 2))) &&
           stream.WriteValue(uint16_t(spacingScale)) && stream.WriteValue(ToOldScale(widthScale)) &&
           stream.WriteValue(defaultWidth);
}

// ---- record form ----

bool CHatchFill::ReadRecord(CDocStream& stream)
{
    uint8_t flags = 0;
    uint16_t spaces = 0, widths = 0;
    uint32_t count = 0;
    if (!CFillStyle::ReadRecord(stream) || !stream.ReadValue(flags) || !stream.ReadValue(spaces) ||
        !stream.ReadValue(widths) || !stream.ReadValue(defaultWidth) ||
        !ColorReadRecord(lineColor, stream) || !ColorReadRecord(background, stream) ||
        !stream.ReadVarUInt(count)) {
        return false;
    }
    isOpaque = flags & 1;
    isInModelSpace = flags & 2;
    spacingScale = spaces;
    // Only records before FORMAT_RECORDS_5 need the translation; later ones hold 0 and 100 as they
    // are.
    widthScale = stream.GetFormatVersion() < FORMAT_RECORDS_5 ? FromOldScale(widths) : widths;
    lines.clear();
    for (; count > 0; --count) {
        // Style and dashes are single bytes here and stand side by side, unlike in the chunk.
        uint8_t style = 0, dashes = 0;
        uint16_t pen = 0, offset = 0;
        HATCHLINE line;
        if (!stream.ReadValue(style) || !stream.ReadValue(dashes) || !stream.ReadValue(pen) ||
            !stream.ReadValue(offset) || !stream.ReadValue(line.angle) ||
            !stream.ReadValue(line.spacing)) {
            return false;
        }
        line.style = style;
        line.dashPattern = dashes;
        line.penWidth = pen;
        line.offset = offset;
        lines.push_back(line);
    }
    return true;
}

bool CHatchFill::WriteRecordBody(CDocStream& stream) const
{
    // The same test as in ReadRecord. If they differed, a scale of 0 could come back as 100, or
    // 100 as 0.
    const bool isOld = stream.GetFormatVersion() < FORMAT_RECORDS_5;
    const auto writeLine = [&](const HATCHLINE& line) {
        return stream.WriteValue(uint8_t(line.style)) &&
               stream.WriteValue(uint8_t(line.dashPattern)) &&
               stream.WriteValue(uint16_t(line.penWidth)) &&
               stream.WriteValue(uint16_t(line.offset)) && stream.WriteValue(line.angle) &&
               stream.WriteValue(line.spacing);
    };
    // The cast of the new width scale keeps both branches at 16 bits; without it the choice would
    // be a uint32_t, and the reader takes two bytes. Here the families come last, after the
    // colours.
    return CFillStyle::WriteRecordBody(stream) &&
           stream.WriteValue(uint8_t((isOpaque ? 1 : 0) | (isInModelSpace ? 2 : 0))) &&
           stream.WriteValue(uint16_t(spacingScale)) &&
           stream.WriteValue(isOld ? ToOldScale(widthScale) : uint16_t(widthScale)) &&
           stream.WriteValue(defaultWidth) && ColorWriteRecord(lineColor, stream) &&
           ColorWriteRecord(background, stream) && stream.WriteVarUInt(uint32_t(lines.size())) &&
           std::ranges::all_of(lines, writeLine);
}
