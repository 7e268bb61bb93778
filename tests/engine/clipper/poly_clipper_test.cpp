// The clipper's pixels against their definition: traced edges, and whatever lies inside by exact
// arithmetic.
#include "colour/engine_settings.h"
#include "engine/clipper/poly_clipper.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/value_guard.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <random>

namespace
{

// Random polygon sets go through the clipper, and what it sends out is compared with a slow model
// that decides about each pixel on its own. A recording clipper turns the pieces it is handed into
// a picture of characters, the model draws a second one through the same painting helper, and
// equal strings mean equal pixels. Since the characters count how often a pixel was painted,
// painting it twice fails as surely as leaving it out. Further tests cover the extremes of the
// coordinates, single figures and metafiles. The seed alone fixes a random case, so a failing one
// can be repeated.
const CGreStartCounter engine;
constexpr int kSize = 48;

// How often each pixel was painted, row by row.
std::string MakePicture()
{
    std::string picture;
    for (int y = 0; y < kSize; ++y)
        picture += std::string(kSize, '.') + '\n';
    return picture;
}

void Paint(std::string& picture, int x, int y)
{
    // The picture is a plain string, so this check has to come before the index: x = 48 would hit
    // the line break and larger values the next row.
    ASSERT_TRUE(x >= 0 && y >= 0 && x < kSize && y < kSize) << x << ' ' << y;
    // Rows are one character longer than they are wide because of the line break: x = 3, y = 2 is
    // character 2 * 49 + 3 = 101.
    char& pixel = picture[size_t(y) * (kSize + 1) + size_t(x)];
    // A second visit turns '1' into '2', which no expected picture contains, as the model paints a
    // pixel once at most.
    pixel = pixel == '.' ? '1' : char(pixel + 1);
}

DEVICEINFO MakeInfo(int32_t kind)
{
    DEVICEINFO info;
    info.kind = kind;
    if (kind == DEVKIND_METAFILE) info.caps = DEVCAPS_METAFILE;
    return info;
}

class CRecordingClipper : public CPolyClipper
{
public:
    explicit CRecordingClipper(int32_t kind) : CPolyClipper(MakeInfo(kind), false) {}

    // All pieces of a chain run along an axis or a diagonal.
    void OutPolyline(std::span<const POINT> points, bool closed) override
    {
        // Closed outlines are kept as points and not painted, so they show up in outlines and
        // leave the picture blank.
        if (closed) return outlines.emplace_back(points.begin(), points.end()), void();
        POINT at = points[0];
        Paint(picture, at.x, at.y);
        // The first point equals the start and adds nothing. Later pieces begin after the pixel
        // they share with the one before, so corners count once.
        for (const POINT& to : points) {
            while (!(at == to)) {
                // Each comparison gives -1, 0 or 1. A piece at another angle would be walked
                // diagonally first and then straight, which is why only axes and diagonals may
                // arrive here.
                at.x += (to.x > at.x) - (to.x < at.x);
                at.y += (to.y > at.y) - (to.y < at.y);
                Paint(picture, at.x, at.y);
            }
        }
    }
    void OutFillRect(const PIXELBOX& box) override
    {
        ++rects;
        // Right and bottom belong to the box, so one with left == right is still a pixel wide.
        for (int32_t y = box.top; y <= box.bottom; ++y) {
            for (int32_t x = box.left; x <= box.right; ++x)
                Paint(picture, x, y);
        }
    }
    void SetOutFill(CFillStyle*) override {}
    void SetOutLine(CLineStyle*) override {}

    std::string picture = MakePicture();
    int rects = 0;
    std::vector<std::vector<POINT>> outlines;
};

using PIXELTEST = std::function<bool(int x, int y)>;

std::string Draw(const PIXELTEST& isSet)
{
    std::string picture = MakePicture();
    for (int y = 0; y < kSize; ++y) {
        for (int x = 0; x < kSize; ++x)
            if (isSet(x, y)) Paint(picture, x, y);
    }
    return picture;
}

// The pixels along the longer axis are dealt out evenly among those across it.
bool IsOnEdge(POINT from, POINT to, int x, int y)
{
    const int dx = std::abs(to.x - from.x), dy = std::abs(to.y - from.y);
    const bool wide = dx > dy;
    // The offset across is counted upwards from the first point, so the edge is turned until it
    // doesn't run backwards in that direction. An edge gives the same pixels whichever way it is
    // drawn.
    if (wide ? to.y < from.y : to.x < from.x) std::swap(from, to);
    const int along = wide ? std::abs(x - from.x) : std::abs(y - from.y);
    const int longer = std::max(dx, dy), shorter = std::min(dx, dy);
    // From (0, 0) to (5, 2) there are 6 columns for 3 rows: (along + 1) * 3 - 1 over 6 gives rows
    // 0, 0, 1, 1, 2, 2. With a single point both lengths are 0 and the divisor is still 1.
    const int across = ((along + 1) * (shorter + 1) - 1) / (longer + 1);
    // The distance along the edge has lost its sign, so pixels before the start or past the end
    // must be ruled out by the box.
    const bool inBox = x >= std::min(from.x, to.x) && x <= std::max(from.x, to.x) &&
                       y >= std::min(from.y, to.y) && y <= std::max(from.y, to.y);
    return inBox && across == (wide ? y - from.y : x - from.x);
}

template <class Edge> void ForEachEdge(const POLYLIST& set, Edge&& edge)
{
    for (const POINTLIST& polygon : set.polygons) {
        const size_t count = polygon.points.size();
        // The remainder closes the polygon. A single point becomes an edge to itself, and an empty
        // polygon has no edges, so nothing is divided by its count of 0.
        for (size_t i = 0; i < count; ++i)
            edge(polygon.points[i], polygon.points[(i + 1) % count]);
    }
}

bool IsOnOutline(const POLYLIST& set, int x, int y)
{
    bool found = false;
    ForEachEdge(set, [&](POINT from, POINT to) { found |= IsOnEdge(from, to, x, y); });
    return found;
}

// Of pixels on an edge, only those on a left or top one are.
bool IsInside(const POLYLIST& set, bool winding, int x, int y)
{
    int depth = 0;
    ForEachEdge(set, [&](POINT from, POINT to) {
        const bool down = to.y > from.y;
        if (!down) std::swap(from, to);
        // The lower end is left out, so a corner between two edges counts in one of them only.
        // Level edges fall out here too, as no y fits between equal ends.
        if (y < from.y || y >= to.y) return;
        // Not negative when the edge passes through the pixel or left of it. For a box from x = 3
        // to 9, x = 3 counts the left edge only and is inside; x = 9 counts both, they cancel out,
        // and it is outside.
        const int side = (x - from.x) * (to.y - from.y) - (y - from.y) * (to.x - from.x);
        if (side >= 0) depth += down ? 1 : -1;
    });
    // An odd negative depth leaves the remainder -1, so the test has to be against 0 and not 1.
    return winding ? depth != 0 : depth % 2 != 0;
}

bool IsCovered(const POLYLIST& set, bool winding, int x, int y)
{
    return IsOnOutline(set, x, y) || IsInside(set, winding, x, y);
}

class RandomShapes
{
public:
    explicit RandomShapes(uint32_t seed) : random(seed) {}

    int Below(int end) { return int(random() % uint32_t(end)); }
    // Corners stand up to three times, as those of flattened curves, and often share a row.
    std::vector<POINT> GetPoints(int most)
    {
        std::vector<POINT> points;
        // One list in three is squeezed into 6 by 6 pixels, where edges meet, overlap and cross
        // far more often.
        const int size = Below(3) ? kSize : 6;
        for (int left = Below(most) + 1; left > 0; --left) {
            POINT point{Below(size), Below(size)};
            if (!points.empty() && Below(4) == 0) point.y = points.back().y;
            if (!points.empty() && Below(4) == 0) point.x = points.back().x;
            points.insert(points.end(), size_t(Below(6) ? 1 : Below(3) + 1), point);
        }
        return points;
    }
    POLYLIST GetPolygons()
    {
        POLYLIST set;
        set.polygons.resize(size_t(Below(3) + 1));
        for (POINTLIST& polygon : set.polygons)
            if (Below(10)) polygon.points = GetPoints(9);
        return set;
    }

private:
    std::mt19937 random;
};

} // namespace

TEST(PolyClipper, PaintsTracedEdgesAndWhatLiesInside)
{
    CSolidLine line;
    for (uint32_t seed = 0; seed < 300; ++seed) {
        SCOPED_TRACE(seed);
        RandomShapes shapes(seed);
        // The order of these draws belongs to the seed: one more draw, or two swapped, turns all
        // the cases after it into others.
        const POLYLIST set = shapes.GetPolygons(), first = shapes.GetPolygons(),
                       second = shapes.GetPolygons();
        const bool winding = shapes.Below(2), clipWinding = shapes.Below(2);
        constexpr CLIPOPERATION kOperations[] = {CLIP_INTERSECTION, CLIP_UNION, CLIP_DIFFERENCE,
                                                 CLIP_EXCLUSIVE_OR, CLIP_COPY};
        const size_t clips = size_t(shapes.Below(7)); // 5: one polygon set, 6: none
        const auto shows = [&](int x, int y) {
            if (clips == 6) return true;
            const bool a = IsCovered(first, clipWinding, x, y);
            // The second set is filled by the opposite rule, so each combined clip mixes both
            // rules.
            const bool b = IsCovered(second, !clipWinding, x, y);
            // In the order of kOperations; the sixth entry is for 5, where the first set is the
            // clip without any combining.
            const bool shown[] = {a && b, a || b, a && !b, a != b, a, a};
            return shown[clips];
        };
        const std::string bare =
            Draw([&](int x, int y) { return shows(x, y) && IsInside(set, winding, x, y); });
        const std::string filled =
            Draw([&](int x, int y) { return shows(x, y) && IsCovered(set, winding, x, y); });
        const std::string outline =
            Draw([&](int x, int y) { return shows(x, y) && IsOnOutline(set, x, y); });

        CSolidFill fill(GreBlack, winding ? FILLRULE_WINDING : FILLRULE_ALTERNATE);
        for (const int32_t kind : {DEVKIND_DISPLAY, DEVKIND_PRINTER}) {
            for (const bool columns : {false, true}) {
                const ValueGuard setting(GreSettings.allowVerticalScans, columns);
                const auto draw = [&](CFillStyle& inside, CLineStyle& around) {
                    CRecordingClipper clipper(kind);
                    // The clip must be current before drawing. With 5 the second set is added too
                    // but never combined, and must not show.
                    if (clips != 6) {
                        int32_t node = clipper.AddClipPolygons(first.polygons, clipWinding);
                        const int32_t other =
                            clipper.AddClipPolygons(second.polygons, !clipWinding);
                        if (clips < 5) node = clipper.CombineClip(node, other, kOperations[clips]);
                        clipper.SetCurrentClip(node);
                    }
                    clipper.DrawPolyPolygon(set.polygons, inside, around);
                    return clipper.picture;
                };
                // Fill alone, outline alone, then both. In the last, fill and outline may not
                // paint the same pixel twice, nor leave a gap between them.
                ASSERT_EQ(draw(fill, *GreNoLine), bare) << kind << columns;
                ASSERT_EQ(draw(*GreNoFill, line), outline) << kind << columns;
                ASSERT_EQ(draw(fill, line), filled) << kind << columns;
            }
        }
    }
}

TEST(PolyClipper, TakesPointsFromAnywhere)
{
    const POINTLIST window{{{1, 1}, {kSize - 1, 1}, {kSize - 1, kSize - 1}, {1, kSize - 1}}};
    // The sides are 2^32 - 1 long, so even the difference of two corners doesn't fit into 32 bits.
    const POINTLIST everything{{{INT32_MIN, INT32_MIN},
                                {INT32_MAX, INT32_MIN},
                                {INT32_MAX, INT32_MAX},
                                {INT32_MIN, INT32_MAX}}};
    CSolidFill fill;
    CSolidLine line;
    CRecordingClipper clipper(DEVKIND_PRINTER);
    clipper.SetCurrentClip(clipper.AddClipPolygons({&window, 1}, false));
    clipper.DrawPolyPolygon({&everything, 1}, fill, line);
    EXPECT_EQ(clipper.picture, Draw([](int x, int y) { return x > 0 && y > 0; }));

    clipper.picture = MakePicture();
    const POINT far[] = {{INT32_MAX, INT32_MIN}, {INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}};
    clipper.DrawPolyline(far, line);
    // The first piece lies in row INT32_MIN and never reaches the window; the second is the
    // diagonal x == y, which must come out exact in spite of its length.
    EXPECT_EQ(clipper.picture, Draw([](int x, int y) { return x > 0 && x == y; }));

    // Displays leave out the last pixel, here the last one that there is.
    CRecordingClipper display(DEVKIND_DISPLAY);
    display.SetCurrentClip(display.AddClipPolygons({&window, 1}, false));
    // Within the window's rows this line is already within some 15 pixels of INT32_MAX, far to the
    // right, so nothing may show.
    display.DrawPolyline(std::array{POINT{20, INT32_MIN}, POINT{INT32_MAX, 15}}, line);
    EXPECT_EQ(display.picture, MakePicture());
}

TEST(PolyClipper, DrawsSingleFigures)
{
    CSolidFill fill;
    CSolidLine line;
    CRecordingClipper clipper(DEVKIND_PRINTER);
    clipper.DrawRect({3, 4, 9, 8}, fill, line);
    EXPECT_EQ(clipper.picture,
              Draw([](int x, int y) { return x >= 3 && x <= 9 && y >= 4 && y <= 8; }));
    clipper.picture = MakePicture();
    // Two corners make an edge there and one back over the same pixels, and still each is painted
    // once.
    clipper.DrawPolygon(std::array{POINT{2, 2}, POINT{6, 6}}, fill, line);
    EXPECT_EQ(clipper.picture, Draw([](int x, int y) { return x == y && x >= 2 && x <= 6; }));
}

TEST(PolyClipper, SendsMetafilesOneOutline)
{
    const POINTLIST corner{{{0, 0}, {20, 0}, {20, 10}, {10, 10}, {10, 30}, {0, 30}}};
    CSolidFill fill;
    CRecordingClipper clipper(DEVKIND_METAFILE);
    clipper.DrawPolyPolygon({&corner, 1}, fill, *GreNoLine);
    ASSERT_EQ(clipper.outlines.size(), 1u);
    // The figure has six corners. The limit leaves room for a few more points but not for an
    // outline cut up into rows.
    EXPECT_LE(clipper.outlines[0].size(), 8u);
    EXPECT_EQ(clipper.rects, 0);
}
