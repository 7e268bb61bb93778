// Styles in chunk files, with the kinds that only old ones have.
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "engine/styles/style_factory.h"

#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

namespace
{

// What is written takes as many bytes as the style has told.
template <class Style> std::unique_ptr<Style>
GoThrough(const Style& style, bool (*read)(CChunkStream&, std::unique_ptr<Style>&))
{
    const ChunkMemory chunk([&](CChunkStream& stream) { return style.WriteChunk(stream); });
    // Starts empty, so what is returned can only be what the reader put there.
    std::unique_ptr<Style> back;
    uint32_t size;
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) { return read(stream, back); }, &size));
    EXPECT_EQ(size, style.GetChunkSize());
    return back;
}

// Reads just the word at the front of a chunk, which tells the kind, and leaves the rest unread.
uint16_t ReadKind(const ChunkMemory& chunk)
{
    uint16_t kind = 0;
    chunk.ReadBack([&](CChunkStream& stream) { return stream.ReadValue(kind); });
    return kind;
}

} // namespace

TEST(StyleChunks, StylesComeBack)
{
    const CSolidFill red(GreRed, FILLRULE_WINDING);
    EXPECT_TRUE(GoThrough<CFillStyle>(red, StyleReadFillChunk)->IsEqual(red));
    const CSolidLine dashed(43, GreBlue);
    EXPECT_TRUE(GoThrough<CLineStyle>(dashed, StyleReadLineChunk)->IsEqual(dashed));
    EXPECT_EQ(GoThrough<CLineEndStyle>(CNoLineEnd(), StyleReadLineEndChunk)->kind, LINEEND_NONE);

    CStrokedLine wide;
    wide.penSize = {300, -7};
    wide.penAngle = -450;
    wide.dashPattern = 300;
    wide.options = 0x52;
    // No fill has been set yet, so none may come back. The reference is to a temporary that lasts
    // until the end of the statement, long enough to look at its fill.
    EXPECT_FALSE(static_cast<CStrokedLine&>(*GoThrough<CLineStyle>(wide, StyleReadLineChunk)).fill);
    wide.SetFill(red);
    EXPECT_TRUE(GoThrough<CLineStyle>(wide, StyleReadLineChunk)->IsEqual(wide));
}

TEST(StyleChunks, NoneStylesKeepTheirWord)
{
    for (const uint16_t word : {0, 5}) {
        CNoFill fill(FILLRULE_WINDING);
        CNoLine line;
        CNoEffect effect;
        fill.carriedWord = line.carriedWord = effect.carriedWord = word;
        const auto fillBack = GoThrough<CFillStyle>(fill, StyleReadFillChunk);
        const auto lineBack = GoThrough<CLineStyle>(line, StyleReadLineChunk);
        const auto effectBack = GoThrough<CEffectStyle>(effect, StyleReadEffectChunk);
        EXPECT_TRUE(fillBack->IsEqual(fill));
        EXPECT_EQ(static_cast<CNoFill&>(*fillBack).carriedWord, word);
        EXPECT_EQ(static_cast<CNoLine&>(*lineBack).carriedWord, word);
        EXPECT_EQ(static_cast<CNoEffect&>(*effectBack).carriedWord, word);

        const ChunkMemory chunk([&](CChunkStream& stream) { return line.WriteChunk(stream); });
        // The kind of a line without ink depends on the word that it carries: with 0 it is written
        // as 1, with 5 as LINE_NONE. Both forms must give the word back.
        EXPECT_EQ(ReadKind(chunk), word == 0 ? 1 : uint16_t(LINE_NONE));
    }
}

TEST(StyleChunks, OldWideLinesAlwaysHaveAFill)
{
    const CSolidFill red(GreRed);
    const SIZE pen{40, 50};
    const ChunkMemory chunk([&](CChunkStream& stream) {
        // The old layout, field by field: kind 3, the whole chunk of the fill, pen size, angle,
        // dash pattern and one byte of options. The casts set the stored widths, so changing one
        // would shift all that follows.
        return stream.WriteValue(uint16_t(3)) && red.WriteChunk(stream) && stream.WriteValue(pen) &&
               stream.WriteValue(int16_t(900)) && stream.WriteValue(uint16_t(7)) &&
               stream.WriteValue(uint8_t(0x41));
    });
    std::unique_ptr<CLineStyle> line;
    EXPECT_TRUE(
        chunk.ReadBack([&](CChunkStream& stream) { return StyleReadLineChunk(stream, line); }));
    CStrokedLine expected;
    expected.SetFill(red);
    expected.penSize = pen;
    expected.penAngle = 900;
    expected.dashPattern = 7;
    expected.options = 0x41;
    EXPECT_TRUE(line->IsEqual(expected));
}

TEST(StyleChunks, UnknownKindsAndShortDataLeaveNoHarm)
{
    // Holds a fill at first, so that the null pointer below shows that the reader has cleared it.
    // An unknown kind is no failure by itself: the read succeeds and the stream counts as
    // incomplete.
    std::unique_ptr<CFillStyle> fill = std::make_unique<CSolidFill>();
    const ChunkMemory unknown([](CChunkStream& stream) { return stream.WriteValue(uint16_t(9)); });
    EXPECT_TRUE(unknown.ReadBack([&](CChunkStream& stream) {
        return StyleReadFillChunk(stream, fill) && stream.IsIncomplete();
    }));
    EXPECT_FALSE(fill);
    // A known kind with nothing behind it does fail, unlike the unknown one above.
    const ChunkMemory cut([](CChunkStream& stream) { return stream.WriteValue(uint16_t(2)); });
    EXPECT_FALSE(
        cut.ReadBack([&](CChunkStream& stream) { return StyleReadFillChunk(stream, fill); }));

    // The pen of a wide line can't be found behind such a fill.
    std::unique_ptr<CLineStyle> line;
    const ChunkMemory wide([](CChunkStream& stream) {
        // Zeros fill the 34 bytes behind the 9, more than the 13 that pen size, angle, pattern and
        // options take in the old layout, so it is the unknown fill that stops the reader and not
        // a lack of data.
        const uint16_t stored[20]{LINE_STROKED, 0, 9};
        return stream.Write(stored, sizeof stored);
    });
    EXPECT_FALSE(
        wide.ReadBack([&](CChunkStream& stream) { return StyleReadLineChunk(stream, line); }));
}
