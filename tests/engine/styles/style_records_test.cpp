// Styles in record files: they come back as they were, byte by byte and field by field.
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "engine/styles/style_factory.h"

#include "geometry/memory_stream.h"

#include <gtest/gtest.h>

namespace
{

// The numbers are chosen so that a careless record would change them: 300 doesn't fit into a byte,
// -7 and -450 lose their sign if stored unsigned. The fill may be null, which gives a line without
// a colour of its own.
CStrokedLine MakeWideLine(std::unique_ptr<CFillStyle> fill)
{
    CStrokedLine line;
    line.fill = std::move(fill);
    line.penSize = {300, -7};
    line.penAngle = -450;
    line.dashPattern = 300; // solid, and stays so
    line.options = 0x52;
    return line;
}

// Has nothing but its kind and rule, which is enough for a line record to meet a fill that it
// doesn't keep.
class TiledFill final : public CFillStyle
{
public:
    TiledFill() : CFillStyle(FILL_TILED, FILLRULE_ALTERNATE) {}
    std::unique_ptr<CFillStyle> Clone() const override { return std::make_unique<TiledFill>(); }
};

// Writes the style into a memory stream and reads it back from the same stream. The reader must
// stop exactly at the end of what was written and leave the nesting depth at zero. The caller gets
// the style that was read and compares it, since this function knows nothing of its fields.
template <class Style> std::unique_ptr<Style>
GoThrough(const Style& style, bool (*read)(CDocStream&, std::unique_ptr<Style>&))
{
    MemoryStream stream;
    EXPECT_TRUE(style.WriteRecord(stream));
    std::unique_ptr<Style> back;
    EXPECT_TRUE(read(stream, back));
    EXPECT_EQ(stream.position, stream.bytes.size());
    EXPECT_EQ(stream.depth, 0u);

    // Any end is noticed, except where nothing is missing.
    for (size_t size = 0; size < stream.bytes.size(); ++size) {
        // A record of n bytes is tried with its first 0 to n - 1 bytes, so a reader that overlooks
        // a failed read of its last field is found too.
        MemoryStream cut({stream.bytes.begin(), stream.bytes.begin() + ptrdiff_t(size)});
        std::unique_ptr<Style> partial;
        EXPECT_FALSE(read(cut, partial)) << size;
    }
    return back;
}

} // namespace

TEST(StyleRecords, FillsComeBack)
{
    // The rule is part of the record even for the fill that paints nothing, hence both kinds go
    // through with both rules.
    for (const uint32_t rule : {FILLRULE_ALTERNATE, FILLRULE_WINDING}) {
        const CSolidFill solid(GreRed, rule);
        EXPECT_TRUE(GoThrough<CFillStyle>(solid, StyleReadFillRecord)->IsEqual(solid));
        const CNoFill none(rule);
        EXPECT_TRUE(GoThrough<CFillStyle>(none, StyleReadFillRecord)->IsEqual(none));
        EXPECT_FALSE(none.IsEqual(solid));
    }
}

TEST(StyleRecords, LinesComeBack)
{
    const CSolidLine dashed(43, GreBlue);
    EXPECT_TRUE(GoThrough<CLineStyle>(dashed, StyleReadLineRecord)->IsEqual(dashed));
    EXPECT_EQ(GoThrough<CLineStyle>(CNoLine(), StyleReadLineRecord)->kind, LINE_NONE);
    EXPECT_EQ(GoThrough<CLineEndStyle>(CNoLineEnd(), StyleReadLineEndRecord)->kind, LINEEND_NONE);
    EXPECT_EQ(GoThrough<CEffectStyle>(CNoEffect(), StyleReadEffectRecord)->kind, EFFECT_NONE);

    const CStrokedLine wide = MakeWideLine(std::make_unique<CSolidFill>(GreGreen));
    auto back = GoThrough<CLineStyle>(wide, StyleReadLineRecord);
    auto& line = static_cast<CStrokedLine&>(*back);
    // Pattern 300 needn't come back as 300: whatever is 44 or more will do. The old value is then
    // put back so that IsEqual judges the remaining fields.
    EXPECT_GE(line.dashPattern, 44u);
    line.dashPattern = wide.dashPattern;
    EXPECT_TRUE(line.IsEqual(wide));
    EXPECT_TRUE(line.Clone()->IsEqual(wide));

    // A tiled fill has no place there.
    const CStrokedLine tiled = MakeWideLine(std::make_unique<TiledFill>());
    // The line itself survives: GoThrough still expects the record to be written, read and used up
    // to its last byte, and just the fill is null afterwards.
    back = GoThrough<CLineStyle>(tiled, StyleReadLineRecord);
    EXPECT_FALSE(static_cast<CStrokedLine&>(*back).fill);
}

TEST(StyleRecords, WideLinesDifferInEveryField)
{
    const CStrokedLine line = MakeWideLine(std::make_unique<CSolidFill>(GreGreen));
    // Lambdas without captures become plain function pointers. Each changes one field and keeps
    // the others, so a field that IsEqual forgets makes its own round fail; options, for instance,
    // go from 0x52 to 0xD2.
    void (*const changes[])(CStrokedLine&) = {
        [](CStrokedLine& other) { other.penSize.cx = 1; },
        [](CStrokedLine& other) { other.penSize.cy = 1; },
        [](CStrokedLine& other) { other.penAngle = 1; },
        [](CStrokedLine& other) { other.dashPattern = 1; },
        [](CStrokedLine& other) { other.options ^= 0x80; },
        [](CStrokedLine& other) { other.SetColor1(GreBlue); },
        [](CStrokedLine& other) { other.fill->rule = FILLRULE_WINDING; },
    };
    for (const auto change : changes) {
        // The copy must have a fill of its own. If both lines shared one, the last change would
        // reach the original as well and the two would still be equal.
        CStrokedLine other = line;
        EXPECT_TRUE(other.IsEqual(line));
        change(other);
        EXPECT_FALSE(other.IsEqual(line));
    }
    CStrokedLine bare = MakeWideLine(nullptr);
    EXPECT_FALSE(bare.IsEqual(bare));                      // whoever sets it gets a new copy
    EXPECT_TRUE(ColorIsEqual(bare.GetColor1(), GreBlack)); // as it is painted
    // With no fill to colour, setting the colour must supply one; the next line reads it back.
    EXPECT_TRUE(bare.SetColor1(GreBlue));
    EXPECT_TRUE(ColorIsEqual(bare.GetColor1(), GreBlue));
}

TEST(StyleRecords, UnknownKindsLeaveNoStyleAndAreRemembered)
{
    MemoryStream stream({7, 1, 2, 3});
    // Starts with a style, so that the test sees the reader take it away and not merely leave a
    // null pointer alone.
    std::unique_ptr<CFillStyle> fill = std::make_unique<CSolidFill>();
    // An unknown kind is no failure: the reader returns true, and the stream keeps the news that
    // something was left out.
    EXPECT_TRUE(StyleReadFillRecord(stream, fill));
    EXPECT_FALSE(fill);
    EXPECT_TRUE(stream.IsIncomplete());
}
