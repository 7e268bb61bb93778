// Glyph outlines as bytes, read back the way callers read them.
#include "canvas.h"
#include "selected_font.h"
#include "test_fonts.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <vector>

namespace
{

// FIXED has its fraction first, so {0, 1} is one and not a fraction.
constexpr MAT2 kIdentity{{0, 1}, {0, 0}, {0, 0}, {0, 1}};

struct Place {
    double x, y;
};

double ValueOf(FIXED number)
{
    // The fraction is added for numbers below 0 too: -0.25 is stored as value -1 and fraction
    // 49152, which is -1 + 0.75.
    return number.value + number.fract / 65536.0;
}

std::vector<uint8_t> ReadOutline(HDC dc, uint32_t character)
{
    GLYPHMETRICS metrics{};
    // Without a buffer the call gives the number of bytes needed. The second call must then fill
    // exactly that many.
    const uint32_t size =
        GetGlyphOutlineA(dc, character, GGO_NATIVE, &metrics, 0, nullptr, &kIdentity);
    if (size == GDI_ERROR) return {};
    std::vector<uint8_t> bytes(size);
    EXPECT_EQ(GetGlyphOutlineA(dc, character, GGO_NATIVE, &metrics, size, bytes.data(), &kIdentity),
              size);
    return bytes;
}

template <class T> T Take(const std::vector<uint8_t>& bytes, size_t& at)
{
    T value;
    // The bytes are copied, as a record may start where a T would not be aligned. The caller must
    // make sure that a whole T is left at this place.
    std::memcpy(&value, bytes.data() + at, sizeof value);
    at += sizeof value;
    return value;
}

// Each contour as points, with 16 steps to a curve; closing lines are left to the reader.
std::vector<std::vector<Place>> Trace(const std::vector<uint8_t>& bytes)
{
    std::vector<std::vector<Place>> contours;
    for (size_t at = 0; at < bytes.size();) {
        // The size in the header counts from the header's own start, so that place is kept.
        const size_t start = at;
        const auto header = Take<TTPOLYGONHEADER>(bytes, at);
        EXPECT_EQ(header.dwType, TT_POLYGON_TYPE);
        std::vector<Place> points{{ValueOf(header.pfxStart.x), ValueOf(header.pfxStart.y)}};
        while (at < start + header.cb) {
            const auto type = Take<uint16_t>(bytes, at);
            // A run is its type, its number of points and then the points, which are read whatever
            // the type, so that the next run is found.
            std::vector<Place> run(Take<uint16_t>(bytes, at));
            for (Place& place : run) {
                const auto point = Take<POINTFX>(bytes, at);
                place = {ValueOf(point.x), ValueOf(point.y)};
            }
            if (type == TT_PRIM_LINE) points.insert(points.end(), run.begin(), run.end());
            if (type != TT_PRIM_QSPLINE) continue;
            // In a run of curves all points but the last are control points, and each makes one
            // curve. The run of five points for a contour with four corners gives four curves.
            for (size_t i = 0; i + 1 < run.size(); ++i) {
                // The start is a copy, because push_back below may move the points elsewhere.
                const Place from = points.back(), control = run[i], next = run[i + 1];
                // Between two control points the curve passes through their middle, which is not
                // stored. The last curve ends at the last point itself.
                const Place end = i + 2 == run.size()
                                      ? next
                                      : Place{(control.x + next.x) / 2, (control.y + next.y) / 2};
                // Step 0 would repeat the point where the previous line or curve ended.
                for (int step = 1; step <= 16; ++step) {
                    const double t = step / 16.0, s = 1 - t;
                    points.push_back({s * s * from.x + 2 * s * t * control.x + t * t * end.x,
                                      s * s * from.y + 2 * s * t * control.y + t * t * end.y});
                }
            }
        }
        // The runs must end exactly where the header says, or the next contour would be read from
        // the wrong place.
        EXPECT_EQ(at, start + header.cb);
        contours.push_back(points);
    }
    return contours;
}

double AreaOf(const std::vector<uint8_t>& bytes)
{
    double doubled = 0;
    for (const std::vector<Place>& contour : Trace(bytes)) {
        // Starting from the last point brings in the closing line that the outline leaves out.
        Place from = contour.back();
        for (const Place& to : contour) {
            // This is twice the signed area. Contours that run the other way, such as holes, are
            // subtracted, so the sign is dropped only after the sum. A box of 3 x 4.5 adds up to
            // 27 and gives 13.5.
            doubled += from.x * to.y - to.x * from.y;
            from = to;
        }
    }
    return std::abs(doubled) / 2;
}

} // namespace

TEST(NativeOutline, LinesLeaveOutTheClosingOne)
{
    const Canvas canvas(1, 1);
    LOGFONTA record = FontRecord(kBoxFont, -6); // A covers 3 x 4.5
    record.lfEscapement = 450;                  // outlines are never turned
    const SelectedFont font(canvas.dc, record);
    const std::vector<uint8_t> bytes = ReadOutline(canvas.dc, 'A');
    // One contour of four corners: the first is in the header, and one run of lines holds the
    // other three. That is 16 + 4 + 24 = 44 bytes.
    EXPECT_EQ(bytes.size(), sizeof(TTPOLYGONHEADER) + 4 + 3 * sizeof(POINTFX));
    ASSERT_EQ(Trace(bytes).size(), 1u);
    const std::vector<Place> contour = Trace(bytes)[0];
    ASSERT_EQ(contour.size(), 4u);
    // The height keeps its half pixel, so outlines are not rounded to whole pixels.
    EXPECT_EQ(contour[1].y, 4.5);
    EXPECT_EQ(contour[2].x, 3);
    EXPECT_EQ(AreaOf(bytes), 13.5);

    GLYPHMETRICS metrics{};
    // The metrics are filled in by the call that only asks for the size, and the black box is in
    // whole pixels.
    GetGlyphOutlineA(canvas.dc, 'g', GGO_NATIVE, &metrics, 0, nullptr, &kIdentity);
    EXPECT_EQ(metrics.gmBlackBoxX, 2u);
    EXPECT_EQ(metrics.gmBlackBoxY, 5u);
    EXPECT_EQ(metrics.gmptGlyphOrigin.y, 3);
    EXPECT_EQ(metrics.gmCellIncX, 3);
}

TEST(NativeOutline, ContoursOfControlPointsStartOnTheCurve)
{
    const Canvas canvas(1, 1);
    const SelectedFont font(canvas.dc, FontRecord(kBoxFont, -1000));
    const std::vector<uint8_t> bytes = ReadOutline(canvas.dc, 'o');
    // One run: the four corners, and the start again.
    EXPECT_EQ(bytes.size(), sizeof(TTPOLYGONHEADER) + 4 + 5 * sizeof(POINTFX));
    // Each corner loses a third of the triangle between it and the middles of its sides.
    EXPECT_NEAR(AreaOf(bytes), 1e6 * (1 - 4 * 0.125 / 3), 2000);
}

TEST(NativeOutline, CubicCurvesStayWithinAQuarterUnit)
{
    const Canvas canvas(1, 1);
    const SelectedFont font(canvas.dc, FontRecord(kCubicFont, -1000));
    const std::vector<uint8_t> bytes = ReadOutline(canvas.dc, 'o');
    const std::vector<std::vector<Place>> contours = Trace(bytes);
    ASSERT_EQ(contours.size(), 1u);
    double nearest = 1000, farthest = 0;
    for (const Place& point : contours[0]) {
        // The letter is a circle of radius 300 around 500, 300, so the distance from there shows
        // how far the converted curve strays.
        const double radius = std::hypot(point.x - 500, point.y - 300);
        nearest = std::min(nearest, radius);
        farthest = std::max(farthest, radius);
    }
    EXPECT_GT(nearest, 299.75);
    EXPECT_LT(farthest, 300.5); // the font's own circle bulges by 0.2
    // A full circle has about 282743. This fails if part of the contour is missing although its
    // points lie at the right distance.
    EXPECT_GT(AreaOf(bytes), 280000);
}

TEST(NativeOutline, CoversWhatTheLettersPixelsCover)
{
    const Canvas canvas(260, 300);
    const SelectedFont font(canvas.dc, FontRecord("Times New Roman", -240));
    // The background must stay unpainted, so that the marks counted below belong to the letter
    // alone.
    SetBkMode(canvas.dc, TRANSPARENT);
    ASSERT_TRUE(ExtTextOutA(canvas.dc, 10, 0, 0, nullptr, "R", 1, nullptr));
    const std::string picture = canvas.Picture();
    const auto pixels = double(std::count(picture.begin(), picture.end(), '#'));
    // This makes sure that the letter was really drawn before its pixels become a divisor.
    EXPECT_GT(pixels, 5000);
    // The hole in the R runs against its outer contour, so AreaOf leaves it out just as the pixels
    // do.
    EXPECT_NEAR(AreaOf(ReadOutline(canvas.dc, 'R')) / pixels, 1, 0.02);
}

TEST(NativeOutline, RefusesWhatIsNoOutline)
{
    const Canvas canvas(1, 1);
    const SelectedFont font(canvas.dc, FontRecord(kBoxFont, -6));
    const auto ask = [&](uint32_t character, uint32_t format, const MAT2& matrix, uint32_t size) {
        GLYPHMETRICS metrics{};
        uint8_t bytes[100];
        return GetGlyphOutlineA(canvas.dc, character, format, &metrics, size, bytes, &matrix);
    };
    // A blank has no contours, and its size of 0 is an answer rather than an error.
    EXPECT_EQ(ask(' ', GGO_NATIVE, kIdentity, 100), 0u);
    EXPECT_EQ(ask('A', GGO_NATIVE, kIdentity, 100), 44u);
    // One byte less than the 44 needed is refused instead of being filled in part.
    EXPECT_EQ(ask('A', GGO_NATIVE, kIdentity, 43), GDI_ERROR);
    EXPECT_EQ(ask('?', GGO_NATIVE, kIdentity, 100), GDI_ERROR);
    EXPECT_EQ(ask('A', 1, kIdentity, 100), GDI_ERROR);
    // A matrix that stretches the width to twice its size is refused, not ignored.
    EXPECT_EQ(ask('A', GGO_NATIVE, {{0, 2}, {0, 0}, {0, 0}, {0, 1}}, 100), GDI_ERROR);
}
