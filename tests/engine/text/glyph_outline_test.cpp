// Letters as outlines, from the bytes of the font to the size that is asked for.
#include "engine/text/glyph_outline.h"
#include "engine/text/text_output.h"

#include "engine/text/glyph_cache.h"
#include "platform/memory_end.h"
#include "text_canvas.h"

#include <gtest/gtest.h>

namespace
{

// Constructed before the first test runs and kept until the program ends, so the tests below
// needn't start the engine themselves.
const CGreStartCounter engine;

// Numbers of a native outline; points are in whole units.
class NativeBytes
{
public:
    NativeBytes& U16(uint16_t value) { return Append(value); }
    NativeBytes& U32(uint32_t value) { return Append(value); }
    // Coordinates are 16.16 fixed point: a whole unit is 65536, so 6 is stored as 0x60000.
    NativeBytes& Point(int32_t x, int32_t y) { return Append(x * 65536).Append(y * 65536); }

    std::vector<uint8_t> bytes;

private:
    // Appends the value as it lies in memory, without padding, and returns the object so that
    // calls can be chained.
    template <class Value> NativeBytes& Append(Value value)
    {
        const auto* first = reinterpret_cast<const uint8_t*>(&value);
        bytes.insert(bytes.end(), first, first + sizeof value);
        return *this;
    }
};

std::vector<std::vector<POINT>> Parse(const NativeBytes& native, bool asBeziers)
{
    POLYLIST outline;
    // The 10 is the height of the baseline. Native outlines count y upwards and the result
    // downwards, so a point at 6 ends up at 10 - 6 = 4.
    GlyphParseNative(native.bytes, 10, asBeziers, outline);
    std::vector<std::vector<POINT>> contours;
    for (const POINTLIST& contour : outline.polygons)
        contours.push_back(contour.points);
    return contours;
}

RECT BoundsOf(const POLYLIST& outline)
{
    RECT box = kEmptyRect;
    for (const POINTLIST& contour : outline.polygons)
        GeoBoundsAddPoints(box, contour.points);
    return box;
}

} // namespace

TEST(GlyphOutline, RoundsHalvesAwayFromZero)
{
    // 0x28000 is 2.5 and goes to 3, its negative to -3; -1.25 goes to -1. INT32_MIN is exactly
    // -32768, but has no positive counterpart, so rounding must not negate it.
    EXPECT_EQ(FixedToInt(0x28000), 3);
    EXPECT_EQ(FixedToInt(-0x28000), -3);
    EXPECT_EQ(FixedToInt(-0x20000), -2);
    EXPECT_EQ(FixedToInt(-0x14000), -1);
    EXPECT_EQ(FixedToInt(INT32_MIN), -32768);
}

TEST(GlyphOutline, ReadsLinesAndCurves)
{
    NativeBytes lines;
    // The contour's header takes 16 bytes: size, type and starting point. The run of lines takes
    // 20: its kind, the number of points and two points of 8 bytes. The starting point is repeated
    // at the end of the result to close the contour.
    lines.U32(16 + 20).U32(24).Point(0, 0).U16(1).U16(2).Point(0, 6).Point(3, 6);
    EXPECT_EQ(Parse(lines, false),
              (std::vector<std::vector<POINT>>{{{0, 10}, {0, 4}, {3, 4}, {0, 10}}}));
    // A line becomes a curve whose control points lie on its two ends. Three lines, the closing
    // one included, make 1 + 3 * 3 = 10 points.
    EXPECT_EQ(
        Parse(lines, true)[0],
        (std::vector<POINT>{
            {0, 10}, {0, 10}, {0, 4}, {0, 4}, {0, 4}, {3, 4}, {3, 4}, {3, 4}, {0, 10}, {0, 10}}));

    NativeBytes curve; // two quadratic curves that meet at (6, 6)
    curve.U32(16 + 28).U32(24).Point(0, 0).U16(2).U16(3).Point(0, 6).Point(12, 6).Point(12, 0);
    // Each control point moves two thirds of the way from an end to the quadratic one. From (0, 0)
    // towards (0, 6) that is (0, 4), and from (6, 6) towards (0, 6) it is (2, 6); turned over at
    // 10 they are (0, 6) and (2, 4). The last three points are the closing line.
    EXPECT_EQ(Parse(curve, true)[0], (std::vector<POINT>{{0, 10},
                                                         {0, 6},
                                                         {2, 4},
                                                         {6, 4},
                                                         {10, 4},
                                                         {12, 6},
                                                         {12, 10},
                                                         {12, 10},
                                                         {0, 10},
                                                         {0, 10}}));
}

TEST(GlyphOutline, StopsAtDamagedContours)
{
    // Puts a sound contour of 28 bytes before one with the given size and number of points, and
    // returns how many were read.
    const auto contour = [](uint32_t size, uint16_t points) {
        NativeBytes native;
        native.U32(28).U32(24).Point(0, 0).U16(1).U16(1).Point(5, 5);
        native.U32(size).U32(24).Point(0, 0).U16(1).U16(points).Point(5, 5);
        return Parse(native, true).size();
    };
    EXPECT_EQ(contour(28, 1), 2u);
    // 15 is less than the header, 29 is more than the bytes that are left, and two points need 36
    // bytes where the contour has 28. The first contour is kept in each case.
    EXPECT_EQ(contour(15, 1), 1u);
    EXPECT_EQ(contour(29, 1), 1u);
    EXPECT_EQ(contour(28, 2), 1u);
}

TEST(GlyphOutline, HasTheSizeThatIsAskedFor)
{
    // A width of 0 means the natural one, which is 20 at this height, so the first two cases
    // agree. Width 60 stretches x threefold, the advance from 30 to 90 as well, and leaves heights
    // alone. The last case is the first one times ten million, too large for a glyph to be made at
    // that size directly.
    const struct {
        int32_t height, width;
        RECT box;
        SIZE advance;
    } cases[] = {
        {40, 0, {0, 10, 20, 40}, {30, 50}},
        {40, 20, {0, 10, 20, 40}, {30, 50}}, // its natural width
        {40, 60, {0, 10, 60, 40}, {90, 50}},
        {400'000'000, 0, {0, 100'000'000, 200'000'000, 400'000'000}, {300'000'000, 500'000'000}},
    };
    TextCanvas canvas(1, 1);
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::Message() << test.height << ' ' << test.width);
        canvas.context.requestedFont = MakeFont(kBoxFont, test.height, test.width);
        GreSelectFont(canvas.context, true, 0);
        POLYLIST outline;
        SIZE advance;
        EXPECT_TRUE(GlyphGetOutline(canvas.context, 'A', true, outline, advance));
        EXPECT_EQ(BoundsOf(outline), test.box);
        EXPECT_EQ(advance.cx, test.advance.cx);
        EXPECT_EQ(advance.cy, test.advance.cy);
        // A space has no contours, hence false. It still has an advance, and the outline left from
        // the letter before must be emptied.
        EXPECT_FALSE(GlyphGetOutline(canvas.context, ' ', true, outline, advance));
        EXPECT_TRUE(outline.polygons.empty());
        EXPECT_GT(advance.cx, 0);
    }
}

#ifndef __SANITIZE_ADDRESS__
TEST(GlyphOutline, ComesBackWhereItHadNoMemory)
{
    TextCanvas canvas(1, 1);
    canvas.context.requestedFont = MakeFont(kBoxFont, 40, 0);
    GreSelectFont(canvas.context, true, 0);
    endsForAMoment = true;
    POLYLIST outline;
    SIZE advance;
    bool isFound = false;
    // Grants one allocation more in each round until the call succeeds, so that each allocation on
    // the way has failed once. The context, outline and advance are the same throughout, and a
    // failed round must leave them fit for the next.
    for (int given = 0; !isFound; ++given) {
        allocationsLeft = given;
        try {
            isFound = GlyphGetOutline(canvas.context, 'g', true, outline, advance);
        } catch (const std::bad_alloc&) {
        }
        // Lifts the limit as soon as the call is over, so that the test's own code isn't caught by
        // it.
        allocationsLeft = -1;
    }
    endsForAMoment = false;
    // The outline must be whole and have nothing left over from the failed rounds, which would
    // widen its box.
    EXPECT_EQ(BoundsOf(outline), (RECT{0, 20, 10, 50}));
}
#endif

TEST(GlyphCache, LetsTheOldestGo)
{
    CGlyphCache cache;
    const LOGFONTA font{};
    const auto add = [&](uint32_t character) {
        GLYPHCACHEENTRY glyph;
        glyph.character = character;
        cache.Add(glyph);
    };
    // Fills the cache to its last place with characters 0 to kCapacity - 1, so the next new one
    // has to push another out.
    for (uint32_t i = 0; i < CGlyphCache::kCapacity; ++i)
        add(i);
    EXPECT_NE(cache.Find(0, false, font), nullptr);
    // The flag is part of the key: the same character and font aren't found with the other value.
    EXPECT_EQ(cache.Find(0, true, font), nullptr);
    // Entries leave in the order in which they were added. Finding 0 just now doesn't renew it, so
    // it goes, and 1 stays.
    add(1000);
    EXPECT_EQ(cache.Find(0, false, font), nullptr) << "though it was used last";
    EXPECT_NE(cache.Find(1, false, font), nullptr);
    EXPECT_NE(cache.Find(1000, false, font), nullptr);
}
