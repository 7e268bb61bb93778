// Thin lines on devices that can only set pixels, or, as plotters, only draw straight lines.
#include "engine/styles/strokes/thin_line_painter.h"

#include "engine/device/output_device.h"

#include "geometry/point_text.h"

#include <gtest/gtest.h>

namespace
{

// Remembers the pixels of the topmost row, and the lines that it was told to draw.
class RowDevice final : public COutputDevice
{
public:
    // The kind decides which of the two overrides below is used: the display gets pixels, plotters
    // and metafiles get polylines.
    explicit RowDevice(int pixelsPerInch, int kind = DEVKIND_DISPLAY)
    {
        info.logPixelsX = pixelsPerInch;
        info.kind = kind;
    }
    void SetPixel(POINT point, const COLORVALUE&) override
    {
        // at() throws for an x outside 0 to 39, and a negative x becomes a huge index. A painter
        // that ignores the clip box in this row therefore fails the test.
        if (point.y == 0) row.at(size_t(point.x)) = '#';
    }
    bool DrawPolyline(std::span<const POINT> points, bool) override
    {
        lines += PointText(points) + ';';
        return true;
    }
    // The last pixel is included, so 0 to 39 matches the 40 characters of the row.
    PIXELBOX GetClipBox() override { return {0, 0, 39, 39}; }

    std::string row = std::string(40, '.');
    std::string lines;
};

void Paint(RowDevice& device, uint32_t pattern, const std::vector<POINT>& line)
{
    CThinLinePainter painter(device, GreBlack, pattern);
    painter.Paint(line);
    painter.Finish();
}

} // namespace

TEST(ThinLine, DashesAreMeasuredInInches)
{
    // At 96 pixels per inch pattern 2 has dashes and gaps of 4 pixels. At 300 they are 12 (12.5,
    // cut), at 20 they would be less than one and become 1. A resolution of 0 gives the same
    // lengths as 96. The last line starts 1,000,002 pixels to the left; with a period of 8 that
    // leaves 2, so pixel 0 is the third of its dash and two remain.
    struct {
        int pixelsPerInch;
        uint32_t pattern;
        int from;
        const char* row;
    } const cases[] = {
        {96, 0, 0, "########################################"},
        {96, 44, 0, "########################################"},
        {96, 2, 0, "####....####....####....####....####...."},
        {0, 3, 0, "################....####....############"},
        {300, 2, 0, "############............############...."},
        {20, 2, 0, "#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#."},
        {48, 19, 0, "########################....####....####"}, // differs from the wide line's
        {96, 2, -1'000'002, "##....####....####....####....####....##"},
    };
    for (const auto& c : cases) {
        RowDevice device(c.pixelsPerInch);
        Paint(device, c.pattern, {{c.from, 0}, {1'000'000, 0}});
        EXPECT_EQ(device.row, c.row) << c.pixelsPerInch << ' ' << c.pattern;
    }
}

TEST(ThinLine, ThePatternGoesOnAtCorners)
{
    RowDevice device(96);
    // The upright line uses steps 0 to 3, a whole dash, and the corner is its last pixel. The
    // level line counts the corner again as step 4, the first of the gap, so pixels 1 to 3 stay
    // empty and the next dash starts at 4.
    Paint(device, 2, {{0, 3}, {0, 0}, {20, 0}}); // the corner belongs to both lines
    EXPECT_EQ(device.row.substr(0, 16), "#...####....####");
    RowDevice other(96);
    // The first line has 10 pixels, so the second starts with step 10 and reaches pixel 0 at step
    // 1010. That is 2 beyond a multiple of 8, which leaves two pixels of the dash.
    Paint(other, 2, {{-1000, -9}, {-1000, 0}, {39, 0}}); // also at those outside the device
    EXPECT_EQ(other.row.substr(0, 16), "##....####....##");
}

TEST(ThinLine, PlottersAndMetafilesDrawALineForEachDash)
{
    for (const int kind : {DEVKIND_PLOTTER, DEVKIND_METAFILE}) {
        RowDevice device(96, kind);
        Paint(device, 2, {{0, 0}, {9, 0}, {9, 12}});
        // Steps 0 to 9 lie on the level line, which cuts its second dash at the corner. The
        // upright line goes on with step 10: two more pixels of that dash, a gap from 2 to 5, then
        // the dash from 6 to 9.
        EXPECT_EQ(device.lines, "0,0 3,0;8,0 9,0;9,0 9,1;9,6 9,9;");
        EXPECT_EQ(device.row.find('#'), std::string::npos);
    }
}

TEST(ThinLine, TakesAnyCoordinates)
{
    RowDevice device(96);
    // The ends of the first line are 2^32 - 1 apart, which no 32-bit difference can hold. It still
    // has to cover the whole row.
    Paint(device, 0, {{INT32_MIN, 0}, {INT32_MAX, 0}, {INT32_MAX, INT32_MAX}, {0, 0}});
    EXPECT_EQ(device.row, std::string(40, '#'));
}
