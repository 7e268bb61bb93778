// Drawings recorded as metafiles: they look the same when they are played, and files say how large
// they are.
#include "engine/device/metafile_render_context.h"
#include "engine/image_drawing.h"
#include "engine/text/text_output.h"

#include "colour/engine_settings.h"
#include "engine/device/gdi_device.h"
#include "engine/recorded_path.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "engine/text/text_canvas.h"
#include "engine/value_guard.h"
#include "geometry/points/function_ref.h"
#include "geometry/shapes/shape_record.h"
#include "platform/temporary_folder.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"
#include "styles/patterns/pattern_fill.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <vector>

namespace
{

// Checks that drawings survive the way through a Windows metafile. The common path is to draw
// through a CMetafileRenderContext, take the handle with DetachMetafile, play it on a Canvas with
// GreDrawMetafile or CGdiDevice::PlayMetafile, and judge the pixels against a direct drawing or
// against numbers worked out from the scale. SetWindowExtEx on the recording's DC, called before
// anything is drawn, says how many units the picture spans, and so how far playing shrinks or
// enlarges it. Whoever detaches a metafile deletes it. Tests that change the shared GreSettings do
// so through a ValueGuard.
const CGreStartCounter engine;
// Nine words of METAHEADER stand before the first record.
constexpr size_t kMetafileHeader = 18;

// Asks twice: without a buffer the call returns the size, and the second call fills a string of
// that size. The metafile stays with the caller.
std::string GetBits(HMETAFILE metafile)
{
    std::string bits(GetMetaFileBitsEx(metafile, 0, nullptr), 0);
    GetMetaFileBitsEx(metafile, uint32_t(bits.size()), bits.data());
    return bits;
}

// Copies instead of casting, since a string's bytes need not be aligned for words. An odd last
// byte is dropped.
std::vector<uint16_t> WordsOf(const std::string& bytes)
{
    std::vector<uint16_t> words(bytes.size() / 2);
    std::memcpy(words.data(), bytes.data(), 2 * words.size());
    return words;
}

// A red figure of 10 by 5 units in device space.
void DrawFigure(CMetafileRenderContext& context)
{
    CSolidFill red(GreRed);
    context.SetFillStyle(&red, false);
    context.SetLineStyle(GreNoLine, false);
    context.DrawRect({0, 0, 10, 5});
}

// Figures, text and a clip within 120 x 80 pixels.
void DrawScene(CRenderContext& context)
{
    // These styles live on the stack and the context is handed their addresses, so both styles are
    // set back to null at the end, before the objects go.
    CSolidFill red(GreRed), green(GreGreen);
    CSolidLine blue(0, GreBlue), outline(0, GreGreen);
    context.SetFillStyle(&red, false);
    context.DrawRect({2, 3, 40, 25});
    context.SetLineStyle(&blue, false);
    context.DrawRoundRect({45, 3, 80, 25}, 9, 9);
    context.SetFillStyle(&green, false);
    context.SetLineStyle(GreNoLine, false);
    context.DrawStar({100, 15}, {100, 2}, 5, 6);
    context.SetLineStyle(&outline, false);
    context.DrawEllipse({2, 30, 50, 70});
    // The four control points lie on one straight line, each a step of (10, -3) from the last, so
    // the curve has no bend that could be cut into different pieces.
    const POINT curve[] = {{50, 50}, {60, 47}, {70, 44}, {80, 41}}; // bent ones are less fine there
    context.DrawBezier(curve, false, 3);
    context.SetLineStyle(GreNoLine, false);

    context.SetFontRecord(MakeFont(kBoxFont, 12));
    GreDrawText(context, {55, 30}, std::string_view("Ago"), nullptr, nullptr, false);
    FONTREC turned = MakeFont("Arial", 20);
    turned.escapement = 300;
    context.SetFontRecord(turned);
    GreDrawText(context, {60, 60}, std::string_view("turned"), nullptr, nullptr, false);

    // The path becomes a clip that holds until EndClip. Of the red box that follows, the part from
    // (10, 45) to (20, 60) lies within it, so a clip that gets lost in the recording shows at
    // once.
    context.BeginPath(PATH_FILLED, true);
    context.DrawRect({10, 40, 30, 60});
    context.EndPath(false);
    context.SetFillStyle(&red, false);
    context.DrawRect({0, 45, 20, 80});
    context.EndClip();
    context.SetFillStyle(nullptr, false);
    context.SetLineStyle(nullptr, false);
}

// Of six level lines in a metafile that fills a square of so many pixels.
int CountPlayedLines(int size, FunctionRef<void(CRenderContext& context, int y)> drawLine)
{
    // The lines lie at 10, 41, 72, 103, 134 and 165 of 300 units. On 96 pixels these are 3.2,
    // 13.12, 23.04, 32.96, 42.88 and 52.8, so that each line meets the pixel grid at another
    // fraction.
    CMetafileRenderContext recording(nullptr);
    SetWindowExtEx(recording.GetDC(), 300, 300, nullptr);
    for (int i = 0; i < 6; ++i)
        drawLine(recording, 10 + 31 * i);
    const HMETAFILE metafile = recording.DetachMetafile();
    const Canvas played(size, size);
    // Read before anything is played, while the corner still has the colour of the empty canvas.
    const COLORREF paper = GetPixel(played.dc, 0, 0);
    CDCRenderContext view(played.dc);
    GreDrawMetafile(view, metafile, {0, 0, size, size}, 0);
    DeleteMetaFile(metafile);
    int lines = 0;
    bool wasPainted = false;
    for (int y = 0; y < size; ++y) {
        int painted = 0;
        for (int x = 0; x < size; ++x)
            painted += GetPixel(played.dc, x, y) != paper;
        // A line counts at its first row, if more than half of that row is painted and the row
        // above is empty. A line two rows thick therefore counts once, while lines that vanish or
        // run together lower the number.
        lines += painted > size / 2 && !wasPainted;
        wasPainted = painted > 0;
    }
    return lines;
}

// A slanted line that begins outside its clip, on 192 x 64 pixels.
void DrawClippedLine(CRenderContext& context, uint32_t dashPattern, double scale)
{
    CSolidLine line(dashPattern);
    // The scale is set before the clip and the line, so it applies to both. The line starts at 0
    // and the clip at 21, which makes it visible whether dashes are counted from the start of the
    // line or from the edge of the clip.
    context.SetWorldMatrix({scale, 0, 0, scale, 0, 0});
    context.BeginPath(PATH_FILLED, true);
    context.DrawRect({21, 0, 170, 64});
    context.EndPath(false);
    context.SetLineStyle(&line, false);
    context.DrawPolyline(std::array{POINT{0, 5}, POINT{192, 60}}, false);
    context.SetLineStyle(nullptr, false);
    context.EndClip();
}

// Gives one character for each column: '#' if at least one of its pixels is pure black, else '.'.
// Other colours do not count as ink, so callers draw in black on a lighter ground.
std::string FindInkedColumns(const Canvas& canvas)
{
    std::string columns(size_t(canvas.width), '.');
    for (int i = 0; i < canvas.width * canvas.height; ++i) {
        const int x = i % canvas.width;
        if (GetPixel(canvas.dc, x, i / canvas.width) == 0) columns[size_t(x)] = '#';
    }
    return columns;
}

// Of lines that are recorded on a square of so many units, and played on one of so many pixels.
std::string PlayLines(CStrokedLine& style, std::initializer_list<std::array<POINT, 2>> lines,
                      int units, int pixels)
{
    // The style is set once for all lines and taken off before the metafile is detached. Playing
    // then maps the square of units onto the whole canvas: with 300 units on 96 pixels, a unit is
    // 0.32 pixels wide.
    CMetafileRenderContext recording(nullptr);
    SetWindowExtEx(recording.GetDC(), units, units, nullptr);
    recording.SetLineStyle(&style, false);
    for (const std::array<POINT, 2>& line : lines)
        recording.DrawPolyline(line, false);
    recording.SetLineStyle(nullptr, false);
    const HMETAFILE metafile = recording.DetachMetafile();
    const Canvas played(pixels, pixels);
    CDCRenderContext view(played.dc);
    GreDrawMetafile(view, metafile, {0, 0, pixels, pixels}, 0);
    DeleteMetaFile(metafile);
    return FindInkedColumns(played);
}

// A jagged coast and the land behind it, on 300 x 300 units.
std::vector<POINT> MakeCoast(int points, int scale)
{
    // Two corners at the bottom come first, so the result has two points more than asked for. The
    // coast then runs from left to right between heights 50 and 110. The remainder of i by 3 moves
    // each point by up to two units, which keeps neighbours from lying on one line, yet is less
    // than a tenth of a pixel at a scale of 30.
    std::vector<POINT> coast{{290 * scale, 290 * scale}, {10 * scale, 290 * scale}};
    for (int i = 0; i < points; ++i) {
        const double along = double(i) / points, wave = 30 * std::sin(along * 40);
        coast.push_back({int((10 + 280 * along) * scale), int((80 + wave) * scale) + i % 3});
    }
    return coast;
}

} // namespace

TEST(MetafileContext, RecordsItsCreatorFirst)
{
    CMetafileRenderContext context(nullptr);
    const HMETAFILE metafile = context.DetachMetafile();
    // The record starts with its size of 29 words, then the function 0x0626 for an escape, the
    // escape number 15 for a comment, and the byte count.
    const std::string bits = GetBits(metafile);
    // An escape of 47 bytes, padded to words.
    EXPECT_EQ(bits.substr(kMetafileHeader, 10), std::string("\x1D\0\0\0\x26\x06\x0F\0\x2F\0", 10));
    // The text has 46 characters, and its closing zero is the 47th byte.
    EXPECT_EQ(bits.substr(kMetafileHeader + 10, 47),
              std::string("QVXI: created by Vantorelle, Inc. Rezuro v1.00", 47));
    // The 10 bytes of the record's start, the 47 of text and one of padding make 58. The four
    // records after them take 8, 10, 10 and 6 bytes, together 34, and nothing may follow. Mode 8
    // is MM_ANISOTROPIC, which lets the two axes scale apart.
    EXPECT_EQ(bits.substr(kMetafileHeader + 58),
              std::string("\4\0\0\0\3\1\x08\0"                  // map mode
                          "\5\0\0\0\x0B\2\0\0\0\0"              // window origin
                          "\5\0\0\0\x0C\2\1\0\1\0\3\0\0\0\0\0", // window extent, end
                          34));
    // The first call handed the metafile over, so there is none left to give, and the caller has
    // to delete the one it got.
    EXPECT_EQ(context.DetachMetafile(), nullptr);
    EXPECT_TRUE(DeleteMetaFile(metafile));
}

// Texts ask nobody else between their letters.
TEST(MetafileContext, EndsDrawingsThatItHasNoRoomFor)
{
    const HDC recording = CreateMetaFileA(nullptr);
    {
        // The block makes the context end before CloseMetaFile takes away the DC that it draws on.
        CDCRenderContext context(recording);
        // With no callback to ask, the answer can come from the device alone.
        context.abortCallback = nullptr;
        EXPECT_TRUE(context.ContinueDrawing());
        // No rows left to clip is how the device says that it has run out of room, and the context
        // has to pass that on as a reason to stop.
        context.GetDevice()->rowsToClip = 0;
        EXPECT_FALSE(context.ContinueDrawing());
    }
    DeleteMetaFile(CloseMetaFile(recording));
}

TEST(MetafileContext, PlaysBackAtAnySize)
{
    CMetafileRenderContext context(nullptr);
    // Without this the window would stay at the extent of one unit that the context records at its
    // start, and the figure would not be scaled as part of a 10 by 10 picture.
    SetWindowExtEx(context.GetDC(), 10, 10, nullptr); // of the picture that follows
    DrawFigure(context);
    const HMETAFILE metafile = context.DetachMetafile();
    const Canvas canvas(8, 6);
    CGdiDevice device;
    device.AttachDC(canvas.dc);
    // The box is 5 pixels wide and 6 high, as its right and bottom edges do not belong to it. The
    // window of 10 by 10 units fills it, so the figure of 10 by 5 becomes 5 by 3 pixels, in
    // columns 1 to 5 and rows 1 to 3.
    device.PlayMetafile(metafile, {1, 1, 6, 7}, nullptr);
    EXPECT_EQ(canvas.Picture(), "........\n.rrrrr..\n.rrrrr..\n.rrrrr..\n........\n........\n");
    device.PlayMetafile(metafile, {3, 3, 3, 5}, nullptr); // has no width
    // Each row of a picture takes 9 characters, 8 pixels and a line break, so this reads rows 3
    // and 4. They must look as before.
    EXPECT_EQ(canvas.Picture().substr(3 * 9, 18), ".rrrrr..\n........\n");
    device.fill = GreBlackFill;
    // Playing changes mapping, brush and pen of the DC. If the mapping stayed, these coordinates
    // would land elsewhere; as they are pixels again, the top row is filled. Unlike the box for
    // playing, this one includes its last column, 7.
    device.FillRect({0, 0, 7, 0}); // its state is its own again
    EXPECT_EQ(canvas.Picture().substr(0, 9), "########\n");
    DeleteMetaFile(metafile);
}

TEST(MetafilePlaying, FitsTheFrameOfAMetafileIntoTheBox)
{
    const HDC recording = CreateMetaFileA(nullptr);
    // Nothing in this metafile tells its window, so the frame passed to PlayMetafile has to say
    // which units fill the box.
    PatBlt(recording, 0, 0, 10, 5, BLACKNESS);
    const HMETAFILE metafile = CloseMetaFile(recording);
    const Canvas canvas(8, 6);
    CGdiDevice device;
    device.AttachDC(canvas.dc);
    const RECT frame{0, 0, 10, 10};
    // Left is 7 and right is 2, so x runs backwards over columns 6 to 2. The frame is 10 units
    // high and the box 4 pixels, so the 5 units of black take rows 1 and 2.
    device.PlayMetafile(metafile, {7, 1, 2, 5}, &frame); // mirrored
    EXPECT_EQ(canvas.Picture(), "........\n..#####.\n..#####.\n........\n........\n........\n");
    DeleteMetaFile(metafile);
}

TEST(MetafilePlaying, BeginsWithPenBrushAndFontOfItsOwn)
{
    const HDC recording = CreateMetaFileA(nullptr);
    Rectangle(recording, 0, 0, 20, 20);
    ExtTextOutA(recording, 2, 2, 0, nullptr, "x", 1, nullptr);
    const HMETAFILE metafile = CloseMetaFile(recording);
    const Canvas fresh(20, 20), used(20, 20);
    // The metafile selects no objects itself. Were it played with those of the DC, this canvas
    // would get a black box without outline, and a letter in another font.
    for (const int object : {BLACK_BRUSH, NULL_PEN, ANSI_VAR_FONT})
        SelectObject(used.dc, GetStockObject(object));
    for (const HDC dc : {fresh.dc, used.dc}) {
        CGdiDevice device;
        device.AttachDC(dc);
        device.PlayMetafile(metafile, {0, 0, 20, 20}, nullptr);
    }
    EXPECT_EQ(used.Picture(), fresh.Picture());
    // Keeps the comparison above from passing with two empty canvases.
    EXPECT_NE(fresh.Picture().find("#.#"), std::string::npos);
    DeleteMetaFile(metafile);
}

TEST(MetafileContext, ShowsTheSameWhenPlayed)
{
    // Metafiles have no clip of their own.
    const ValueGuard clipsInSoftware(GreSettings.forceSoftwareClipping, true);
    const Canvas direct(120, 80), played(120, 80);
    CDCRenderContext onCanvas(direct.dc);
    DrawScene(onCanvas);

    // The direct drawing is already finished, so the setting reaches the recording but not the
    // picture it is compared with. The recorder has to turn the curve into lines, as metafiles of
    // this kind have no record for Bezier curves.
    const ValueGuard bendsLines(GreSettings.enablePolyBezier, true); // but no record can
    CMetafileRenderContext recording(nullptr);
    SetWindowExtEx(recording.GetDC(), 120, 80, nullptr);
    DrawScene(recording);
    const HMETAFILE metafile = recording.DetachMetafile();
    ASSERT_NE(metafile, nullptr);
    EXPECT_EQ(recording.DetachMetafile(), nullptr);

    CDCRenderContext player(played.dc);
    EXPECT_TRUE(GreDrawMetafile(player, metafile, {0, 0, 120, 80}, 0));
    const std::string shown = direct.Picture(), picture = played.Picture();
    // All before the first difference is equal by definition. Comparing what comes after it leaves
    // room for one pixel that differs, and for no second one.
    const auto differs = std::ranges::mismatch(picture, shown);
    EXPECT_EQ(std::string(differs.in1 + 1, picture.end()),
              std::string(differs.in2 + 1, shown.end()))
        << "players leave out the end of the curve, and nothing else";
    EXPECT_NE(shown.find('r'), std::string::npos);
    DeleteMetaFile(metafile);
}

TEST(MetafileContext, ShowsGreyForPatternsWhereNoneAreWanted)
{
    // With images turned off, the recorder must replace the pattern by a plain grey and not leave
    // the figure empty.
    const ValueGuard withoutImages(GreSettings.wmfImageFill, false);
    CMetafileRenderContext recording(nullptr);
    SetWindowExtEx(recording.GetDC(), 20, 20, nullptr);
    CPatternFill pattern(RasterMakeHatch(0, GreRed, GreGreen));
    CStrokedLine line;
    line.penSize = {400, 400};
    // At a hundredth, the box runs from 4 to 16 and the pen of 400 is 4 wide, so the outline
    // covers 2 to 6 on the left. The pixel at 4 is then in the middle of the line, and the one at
    // 10 well inside the fill.
    recording.SetWorldMatrix({0.01, 0, 0, 0.01, 0, 0});
    recording.SetFillStyle(&pattern, false);
    recording.SetLineStyle(&line, false);
    recording.DrawRect({400, 400, 1600, 1600});
    recording.SetFillStyle(nullptr, false);
    recording.SetLineStyle(nullptr, false);
    const HMETAFILE metafile = recording.DetachMetafile();
    const Canvas played(20, 20);
    CDCRenderContext player(played.dc);
    GreDrawMetafile(player, metafile, {0, 0, 20, 20}, 0);
    DeleteMetaFile(metafile);
    EXPECT_EQ(GetPixel(played.dc, 4, 10), 0);
    EXPECT_EQ(GetPixel(played.dc, 10, 10), ColorToColorRef(GreGreyFill->GetColor1()));
}

// A record counts up to 32,767 points.
TEST(MetafileContext, ShowsFiguresOfAnyNumberOfPoints)
{
    // Thirty units to a pixel leave room for many distinct points while the picture stays at 300
    // pixels.
    constexpr int kSize = 300, kScale = 30;
    CSolidLine thin, dashed(PS_DASH);
    CStrokedLine wide;
    wide.penSize = {4 * kScale, 4 * kScale};
    const struct {
        int outlines;
        bool closed;
        CLineStyle* line;
    } cases[] = {{1, true, GreNoLine},
                 {1, false, &thin},
                 {1, false, &dashed},
                 {1, true, &wide},
                 {2, true, &thin}};
    for (const auto& known : cases) {
        // With the two corners added, 32,002 points still fit into one record and 33,002 do not.
        // At 150,002 the number is beyond 16 bits altogether, so a count that is merely cut off
        // would show too.
        for (const int points : {32'000, 33'000, 150'000}) {
            const auto draw = [&](CRenderContext& context, int scale) {
                SHAPELIST shapes;
                for (int i = 0; i < known.outlines; ++i) {
                    std::vector<POINT> coast = MakeCoast(points, kScale);
                    // Moves the second outline up by 100 pixels. It overlaps the first and partly
                    // leaves the picture at the top, so the two cannot be treated as separate
                    // figures without care.
                    for (POINT& point : coast)
                        point.y -= 100 * kScale * i;
                    shapes.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, coast, known.closed));
                }
                // The screen gets the coast at a thirtieth, the recording gets it in full units on
                // a window of 9,000, which playing shrinks by the same factor. Both should end on
                // the same pixels.
                context.SetWorldMatrix({1.0 / scale, 0, 0, 1.0 / scale, 0, 0});
                context.SetFillStyle(GreBlackFill, false);
                context.SetLineStyle(known.line, false);
                const bool isDrawn = context.DrawShapes(shapes);
                context.SetLineStyle(nullptr, false);
                return isDrawn;
            };
            const Canvas direct(kSize, kSize), played(kSize, kSize);
            CDCRenderContext screen(direct.dc), player(played.dc);
            EXPECT_TRUE(draw(screen, kScale));
            CMetafileRenderContext recording(nullptr);
            SetWindowExtEx(recording.GetDC(), kSize * kScale, kSize * kScale, nullptr);
            EXPECT_TRUE(draw(recording, 1));
            const HMETAFILE metafile = recording.DetachMetafile();
            GreDrawMetafile(player, metafile, {0, 0, kSize, kSize}, 0);
            DeleteMetaFile(metafile);
            int differing = 0;
            for (int i = 0; i < kSize * kSize; ++i) {
                const int x = i % kSize, y = i / kSize;
                differing += GetPixel(direct.dc, x, y) != GetPixel(played.dc, x, y);
            }
            // Rounding may change pixels along the edges. The limit is 1,500 of 90,000, far less
            // than the land would lose if a part of its outline were missing.
            EXPECT_LT(differing, 1500) << known.outlines << ' ' << known.closed << ' ' << points;
        }
    }
}

// With fewer points a line that goes round and round would cut its corners.
TEST(MetafileContext, LeadsLongLinesOnFromRecordToRecord)
{
    constexpr int kSize = 60, kScale = 100, kMiddle = kSize * kScale / 2;
    std::vector<POINT> laps;
    for (int i = 0; i < 100'000; ++i) {
        // Four points make a square around the middle, which lies at 3,000. Its reach grows from
        // 2,000 to 2,499 units, one unit for each 50 laps, so the line stays in a band of 20 to 25
        // pixels from the middle.
        const int reach = kMiddle - 1000 + i / 200;
        laps.push_back({kMiddle + (i % 4 < 2 ? reach : -reach),
                        kMiddle + (i % 4 == 1 || i % 4 == 2 ? reach : -reach)});
    }
    CMetafileRenderContext recording(nullptr);
    SetWindowExtEx(recording.GetDC(), kSize * kScale, kSize * kScale, nullptr);
    EXPECT_TRUE(recording.DrawPolyline(laps, false));
    const HMETAFILE metafile = recording.DetachMetafile();
    const Canvas played(kSize, kSize);
    CDCRenderContext player(played.dc);
    GreDrawMetafile(player, metafile, {0, 0, kSize, kSize}, 0);
    DeleteMetaFile(metafile);
    int inside = 0;
    // The band leaves pixels 10 to 50 free. A line that skipped points, or that was led back to
    // the start of a record, would cut across this area and cross at least one of the two
    // diagonals.
    for (int i = 12; i < kSize - 12; ++i)
        inside += GetPixel(played.dc, i, i) == 0 || GetPixel(played.dc, i, kSize - i) == 0;
    EXPECT_EQ(inside, 0);
    // Lies 22 pixels left of the middle, inside the band, and proves that the line was drawn at
    // all.
    EXPECT_EQ(GetPixel(played.dc, 8, kSize / 2), 0u);
}

// It counts as many outlines. Here a plate with a long edge has 40,000 holes.
TEST(MetafileContext, ShowsFiguresOfAnyNumberOfOutlines)
{
    constexpr int kSide = 200, kCell = 20, kEdge = 32'000;
    SHAPELIST plate;
    // The edge alone brings 32,002 points, close to what one record can hold, so that holes cannot
    // simply be added to it. Its teeth are one unit high, a tenth of a pixel when played, and do
    // not show.
    std::vector<POINT> edge{{kSide * kCell, kSide * kCell}, {0, kSide * kCell}};
    for (int i = 0; i < kEdge; ++i)
        edge.push_back({i / 8, i % 2});
    plate.shapes.push_back(ShapeInitPoints(SHAPE_POLYLINE, edge, true));
    for (int i = 0; i < kSide * kSide; ++i) {
        // A hole takes the lower right quarter of its cell of 20 units. Played at 10 units to a
        // pixel, a cell is 2 by 2 pixels, and the hole is the one with odd x and odd y.
        const int x = i % kSide * kCell + kCell / 2, y = i / kSide * kCell + kCell / 2;
        plate.shapes.push_back(ShapeInitBox(SHAPE_RECT, {x, y, x + kCell / 2, y + kCell / 2}));
    }
    CMetafileRenderContext recording(nullptr);
    SetWindowExtEx(recording.GetDC(), kSide * kCell, kSide * kCell, nullptr);
    recording.SetFillStyle(GreBlackFill, false);
    recording.SetLineStyle(GreNoLine, false);
    EXPECT_TRUE(recording.DrawShapes(plate));
    const HMETAFILE metafile = recording.DetachMetafile();
    const Canvas played(2 * kSide, 2 * kSide);
    CDCRenderContext view(played.dc);
    GreDrawMetafile(view, metafile, {0, 0, played.width, played.height}, 0);
    DeleteMetaFile(metafile);
    int wrong = 0;
    for (int i = 0; i < played.width * played.height; ++i) {
        const int x = i % played.width, y = i / played.width;
        const bool isHole = x % 2 == 1 && y % 2 == 1;
        // Counts both kinds of error: a hole that is filled and a part of the plate that is
        // missing.
        wrong += (GetPixel(played.dc, x, y) != 0) != isHole;
    }
    EXPECT_EQ(wrong, 0);
}

// Two wires in a row.
TEST(MetafileContext, JoinsFineLinesWhereItIsPlayedSmall)
{
    for (const int pen : {2, 3, 4, 5, 6, 7, 9}) {
        for (const int size : {30, 48, 72, 96}) {
            // Moves the joint against the pixels. On 96 pixels it lies at 48, 48.32, 48.96 and
            // 49.6, where rounding the two ends apart would open a gap.
            for (const int middle : {150, 151, 153, 155}) {
                CStrokedLine wire;
                wire.penSize = {pen, pen};
                // Flat caps add nothing beyond the ends, so caps cannot hide a gap or shift the
                // outer ends.
                wire.options = CAP_FLAT;
                const std::string columns = PlayLines(
                    wire, {{{{50, 150}, {middle, 150}}}, {{{250, 150}, {middle, 150}}}}, 300, size);
                // The end is the first empty column after the ink begins. A gap at the joint makes
                // it fall near the middle: on 96 pixels around 48, instead of the 80 that belongs
                // to 250 units.
                const size_t first = columns.find('#'), end = columns.find('.', first);
                EXPECT_EQ(first, size_t(MulDiv(50, size, 300))) << pen << ' ' << middle;
                EXPECT_NEAR(double(end), MulDiv(250, size, 300), 1) << pen << ' ' << middle;
            }
        }
    }
}

// As arrowheads have them.
TEST(MetafileContext, KeepsTheTipsOfFineLines)
{
    constexpr int kSize = 40, kEnlarged = 4, kPen = 5, kTip = 30;
    for (const bool closed : {true, false}) {
        for (const uint8_t join : {JOIN_MITER, JOIN_ROUND}) {
            CMetafileRenderContext recording(nullptr);
            SetWindowExtEx(recording.GetDC(), kSize, kSize, nullptr);
            CStrokedLine fine;
            fine.penSize = {kPen, kPen};
            // The join is kept above the three low bits of the options. Those bits stay zero here.
            fine.options = uint8_t(join << 3);
            recording.SetLineStyle(&fine, false);
            const std::array arrow{POINT{10, 10}, POINT{kTip, 20}, POINT{10, 30}};
            recording.DrawPolyline(arrow, closed);
            recording.SetLineStyle(nullptr, false);
            const HMETAFILE metafile = recording.DetachMetafile();
            const Canvas large(kSize * kEnlarged, kSize * kEnlarged);
            CDCRenderContext view(large.dc);
            GreDrawMetafile(view, metafile, {0, 0, large.width, large.height}, 0);
            DeleteMetaFile(metafile);
            // Gives whole units by which the ink passes the tip at 30. The sides rise 10 on 20, so
            // a miter reaches 2.5 / 0.447, about 5.6 units, and is cut to 5, the pen's width. A
            // round join reaches half the pen, 2.5, and is cut to 2.
            const auto reach = int(FindInkedColumns(large).rfind('#')) / kEnlarged - kTip;
            EXPECT_EQ(reach, join == JOIN_MITER ? kPen : kPen / 2) << closed;
        }
    }
}

// Whoever plays it has other pixels than the recording, so a line is no hairline for good.
TEST(MetafileContext, KeepsTheWidthOfFineLines)
{
    constexpr int kEnlarged = 8;
    for (const int pen : {1, 2, 3}) {
        for (const uint32_t dashPattern : {0, 7}) { // on and off for two pen widths
            SCOPED_TRACE(testing::Message() << pen << ' ' << dashPattern);
            CMetafileRenderContext recording(nullptr);
            SetWindowExtEx(recording.GetDC(), 30, 30, nullptr);
            CStrokedLine fine;
            fine.penSize = {pen, pen};
            fine.options = CAP_FLAT;
            fine.dashPattern = dashPattern;
            recording.SetLineStyle(&fine, false);
            // Begins and ends outside the window of 30 units, so no end of the line comes into the
            // measurement.
            recording.DrawPolyline(std::array{POINT{-9, 15}, POINT{40, 15}}, false);
            const HMETAFILE metafile = recording.DetachMetafile();

            const Canvas large(30 * kEnlarged, 30 * kEnlarged);
            CDCRenderContext view(large.dc);
            GreDrawMetafile(view, metafile, {0, 0, large.width, large.height}, 0);
            int highest = 0, painted = 0;
            for (int x = 0; x < large.width; ++x) {
                int height = 0;
                for (int y = 0; y < large.height; ++y)
                    height += GetPixel(large.dc, x, y) == 0;
                highest = std::max(highest, height);
                painted += height > 0;
            }
            // One unit is 8 pixels here. A pen of 2 must be 16 to 24 pixels high; a line recorded
            // as a hairline would stay far below that.
            EXPECT_GE(highest, pen * kEnlarged);
            EXPECT_LE(highest, (pen + 1) * kEnlarged);
            // A dashed line inks about half of the 240 columns and a solid one all of them. The
            // tolerance of 32 pixels covers dashes that the edges cut.
            EXPECT_NEAR(painted, dashPattern ? large.width / 2 : large.width, 4 * kEnlarged);
            DeleteMetaFile(metafile);
        }
    }
}

// But for what is lost by rounding. Patterns of 44 and above are solid.
TEST(MetafileContext, KeepsDashesInTheirPlaces)
{
    for (const uint32_t dashPattern : {0, 1, 7, 10, 44}) {
        const Canvas direct(192, 64), played(192, 64);
        CDCRenderContext screen(direct.dc), player(played.dc);
        DrawClippedLine(screen, dashPattern, 1);
        CMetafileRenderContext recording(nullptr);
        SetWindowExtEx(recording.GetDC(), 600, 200, nullptr);
        // The factor 3.125 takes 192 by 64 to the 600 by 200 units of the window, so playing
        // brings the line back to the size of the direct drawing.
        DrawClippedLine(recording, dashPattern, 300.0 / 96);
        const HMETAFILE metafile = recording.DetachMetafile();
        GreDrawMetafile(player, metafile, {0, 0, 192, 64}, 0);
        DeleteMetaFile(metafile);

        const std::string expected = FindInkedColumns(direct), columns = FindInkedColumns(played);
        for (size_t i = 2; i + 2 < columns.size(); ++i) {
            // Looks two columns to either side. Where these five are not all alike a dash begins
            // or ends, and the column may differ; elsewhere it must match. Dashes counted from the
            // clip's edge instead of the line's start would soon fail this.
            const std::string around = expected.substr(i - 2, 5);
            const bool isAtEnd = around != std::string(5, around[0]);
            ASSERT_TRUE(isAtEnd || columns[i] == expected[i]) << dashPattern << '\n'
                                                              << expected << '\n'
                                                              << columns;
        }
    }
}

// Not all programs show those of pens.
TEST(MetafileContext, RecordsDashesAsLinesThatTouchTheirFill)
{
    constexpr uint16_t kPenRecord = 0x02FA;
    CSolidFill red(GreRed);
    for (const uint32_t dashPattern : {1, 2, 4, 6}) {
        SCOPED_TRACE(dashPattern);
        CMetafileRenderContext recording(nullptr);
        SetWindowExtEx(recording.GetDC(), 300, 300, nullptr);
        CSolidLine dashes(dashPattern);
        recording.SetFillStyle(&red, false);
        recording.SetLineStyle(&dashes, false);
        recording.DrawEllipse({10, 10, 290, 210});
        recording.SetLineStyle(nullptr, false);
        recording.SetFillStyle(nullptr, false);
        const HMETAFILE metafile = recording.DetachMetafile();

        const Canvas played(96, 96);
        const COLORREF paper = GetPixel(played.dc, 0, 0);
        // Enumeration stops at the first record for which this returns 0, and EnumMetaFile hands
        // that value back. A result other than 0 thus means that no pen was created with a style
        // besides solid or null. The style is the first word of such a record.
        const MFENUMPROC findDashedPen = [](HDC, HANDLETABLE*, METARECORD* record, int, LPARAM) {
            const uint16_t style = record->rdParm[0];
            return int(record->rdFunction != kPenRecord || style == PS_SOLID || style == PS_NULL);
        };
        EXPECT_NE(EnumMetaFile(played.dc, metafile, findDashedPen, 0), 0);
        CDCRenderContext player(played.dc);
        GreDrawMetafile(player, metafile, {0, 0, 96, 96}, 0);
        DeleteMetaFile(metafile);
        int changes = 0; // between paper and ink, twice on each row
        // The ellipse reaches from row 3.2 to 67.2 and from column 3.2 to 92.8, so each of these
        // rows enters and leaves it once. Paper showing between a dash and the fill would add two
        // more changes to its row.
        for (int y = 5; y < 65; ++y) {
            for (int x = 1; x < 96; ++x)
                changes += (GetPixel(played.dc, x, y) == paper) !=
                           (GetPixel(played.dc, x - 1, y) == paper);
        }
        EXPECT_EQ(changes, 2 * 60);
    }
}

// Nobody knows how large it will be shown, so that players dash whole lines and clipped ones alike.
TEST(MetafileContext, LeavesTheDashesOfHostsMetafilesToPlayers)
{
    for (const int scale : {1, 10}) {
        // A plain metafile DC stands for one that a host made. The context gets no window or frame
        // for it and cannot know the final scale.
        const HDC recording = CreateMetaFileA(nullptr);
        {
            CDCRenderContext context(recording);
            DrawClippedLine(context, PS_DOT, scale);
        }
        const HMETAFILE metafile = CloseMetaFile(recording);
        const Canvas played(192, 64);
        CGdiDevice device;
        device.AttachDC(played.dc);
        const RECT frame{0, 0, 192 * scale, 64 * scale};
        device.PlayMetafile(metafile, {0, 0, 192, 64}, &frame);
        DeleteMetaFile(metafile);
        // The dashes start at the clip's edge at 21. Counted from the line's start at 0, their
        // period of 8 would place them at 16 and 24. The same picture at both scales shows that
        // their length does not follow the recorded units.
        EXPECT_EQ(FindInkedColumns(played).substr(20, 33), ".####....####....####....####....");
    }
}

// A pen that is held upright draws thin level lines and thick upright ones.
TEST(MetafileContext, KeepsTheFormOfFinePens)
{
    constexpr int kSize = 30, kEnlarged = 8;
    CMetafileRenderContext recording(nullptr);
    SetWindowExtEx(recording.GetDC(), kSize, kSize, nullptr);
    CStrokedLine pen;
    pen.penSize = {5, 2};
    recording.SetLineStyle(&pen, false);
    // Both lines run past the window on either side, so that the measured edges cut through them
    // and not through their ends.
    recording.DrawPolyline(std::array{POINT{-9, 10}, POINT{40, 10}}, false);
    recording.DrawPolyline(std::array{POINT{15, -9}, POINT{15, 40}}, false);
    const HMETAFILE metafile = recording.DetachMetafile();
    const Canvas large(kSize * kEnlarged, kSize * kEnlarged);
    CDCRenderContext view(large.dc);
    GreDrawMetafile(view, metafile, {0, 0, large.width, large.height}, 0);
    DeleteMetaFile(metafile);
    int across = 0, down = 0;
    for (int i = 0; i < large.width; ++i) {
        // The bottom row crosses the upright line alone and the left column the level one. They
        // show 5 and 2 units of the pen, about 40 and 16 pixels, with one unit to spare.
        across += GetPixel(large.dc, i, large.height - 1) == 0;
        down += GetPixel(large.dc, 0, i) == 0;
    }
    EXPECT_NEAR(across, 5 * kEnlarged, kEnlarged);
    EXPECT_NEAR(down, 2 * kEnlarged, kEnlarged);
}

// Wherever it comes to lie between the pixels, and whatever paints it.
TEST(MetafileContext, KeepsFineLinesWhereItIsPlayedSmall)
{
    CHatchFill hatch(0);
    hatch.background = GreRed;
    const CSolidFill black(GreBlack);
    const CGradientFill gradient({.start = GreBlack, .end = GreBlue});
    const CPatternFill pattern(RasterMakeHatch(20, GreRed, GreBlue));
    // The count compares with the paper and not with black, so fills of any other colour work here
    // as well.
    const CFillStyle* const fills[] = {&black, &gradient, &pattern, &hatch};
    for (const CFillStyle* fill : fills) {
        for (const int pen : {1, 2, 5, 9}) {
            for (const uint32_t dashPattern : {0, 9}) {
                // A pen of one unit is 0.32 pixels wide at 96 and 0.2 at 60, so plain scaling
                // could round it away.
                for (const int size : {96, 60}) {
                    SCOPED_TRACE(testing::Message()
                                 << fill->kind << ' ' << pen << ' ' << dashPattern << ' ' << size);
                    CStrokedLine fine;
                    fine.SetFill(*fill);
                    fine.penSize = {pen, pen};
                    fine.dashPattern = dashPattern;
                    const auto drawLine = [&fine](CRenderContext& context, int y) {
                        context.SetLineStyle(&fine, false);
                        context.DrawPolyline(std::array{POINT{0, y}, POINT{300, y}}, false);
                        context.SetLineStyle(nullptr, false);
                    };
                    EXPECT_EQ(CountPlayedLines(size, drawLine), 6);
                }
            }
        }
    }
}

// All of a fill shows, and a rim of the line on each side, wherever they lie between the pixels.
TEST(MetafileContext, KeepsLinesUnderTheirFill)
{
    // A step of 103 units is 29.87 pixels at size 290 and 49.44 at 480, which puts the edges of
    // the boxes at changing fractions of a pixel. The last box ends at 884, still inside the
    // window.
    constexpr int kUnits = 1000, kBoxes = 9, kBox = 40, kStep = 103;
    CSolidFill red(GreRed);
    for (const int pen : {5, 6, 7}) { // of 300 for an inch: 1.2 to 1.7 points
        CStrokedLine halo;
        halo.penSize = {pen, pen};
        halo.options = JOIN_MITER << 3 | CStrokedLine::kLiesUnderFill;
        CMetafileRenderContext recording(nullptr);
        SetWindowExtEx(recording.GetDC(), kUnits, kUnits, nullptr);
        recording.SetFillStyle(&red, false);
        recording.SetLineStyle(&halo, false);
        for (int i = 0; i < kBoxes; ++i) {
            const POINT corner{20 + i * kStep, 20 + i * kStep};
            recording.DrawRect({corner.x, corner.y, corner.x + kBox, corner.y + kBox});
        }
        recording.SetLineStyle(nullptr, false);
        recording.SetFillStyle(nullptr, false);
        const HMETAFILE metafile = recording.DetachMetafile();
        for (const int size : {290, 320, 480}) {
            const Canvas played(size, size);
            CDCRenderContext view(played.dc);
            GreDrawMetafile(view, metafile, {0, 0, size, size}, 0);
            const std::string picture = played.Picture();
            // Red next to paper within a row means that the rim is missing on that side. Half the
            // pen lies outside the box, which is just 0.725 pixels for a pen of 5 at size 290.
            EXPECT_EQ(picture.find("r."), std::string::npos) << pen << ' ' << size;
            EXPECT_EQ(picture.find(".r"), std::string::npos) << pen << ' ' << size;
            const double side = double(kBox) * size / kUnits;
            // Each box may lose one pixel of its width and height to rounding. At size 290 a side
            // is 11.6 pixels, so nine boxes need at least 9 * 10.6 * 10.6, about 1,011 red ones.
            EXPECT_GE(std::ranges::count(picture, 'r'), kBoxes * (side - 1) * (side - 1))
                << pen << ' ' << size;
        }
        DeleteMetaFile(metafile);
    }
}

// On a screen, whose pixels are larger than the ends of the pen.
TEST(MetafileContext, KeepsShortDashesWhereItIsPlayedSmall)
{
    constexpr int kSize = 300, kPixels = 90;
    const struct {
        int pen;
        uint8_t cap;
        uint32_t dashPattern;
        // In units, from the start of one dash to that of the next. A period of 8 is 2.4 pixels at
        // this size, which leaves little room for a gap.
        int period;
    } lines[] = {
        {3, CAP_FLAT, 7, 16},
        {3, CAP_ROUND, 7, 18},
        {3, CAP_ROUND, 2, 8},  // dots
        {2, CAP_ROUND, 2, 20}, // some vanish: all would run together
    };
    for (const auto& [pen, cap, dashPattern, period] : lines) {
        CStrokedLine fine;
        fine.penSize = {pen, pen};
        fine.options = cap;
        fine.dashPattern = dashPattern;
        const std::string columns = PlayLines(fine, {{{{0, 150}, {kSize, 150}}}}, kSize, kPixels);
        int dashes = 0;
        // Counts the places where ink ends, so a dash that touches the right edge is not among
        // them. For a period of 16 units, 300 / 16 gives 18, and one more or less is accepted.
        for (size_t i = 1; i < columns.size(); ++i)
            dashes += columns[i - 1] == '#' && columns[i] == '.';
        EXPECT_NEAR(dashes, kSize / period, 1) << columns;
    }
}

// The last dash is cut so short that its pen has no room.
TEST(MetafileContext, KeepsCutDashesInTheirPlaces)
{
    CStrokedLine line;
    line.penSize = {4, 4};
    line.options = CAP_SQUARE;
    line.dashPattern = 7;
    // The line is about 20.2 units long. At its slope a square cap of this pen reaches 2.77 units
    // further in x, so ink belongs between 47.2 and 69.8. A last dash that was drawn longer than
    // its rest, or turned around, would pass these bounds.
    const std::string columns = PlayLines(line, {{{{50, 50}, {67, 61}}}}, 100, 100);
    EXPECT_GE(columns.find('#'), 47u);
    EXPECT_LE(columns.rfind('#'), 70u);
}

// Without lines a hatch has no background either.
TEST(MetafileContext, LeavesOutWideLinesThatNothingPaints)
{
    CHatchFill hatch;
    hatch.background = GreBlack;
    CStrokedLine wide;
    wide.SetFill(hatch);
    // Nine units are nearly 3 pixels at size 96, so a line painted by mistake would surely be
    // counted.
    wide.penSize = {9, 9};
    const auto drawLine = [&wide](CRenderContext& context, int y) {
        context.SetLineStyle(&wide, false);
        context.DrawPolyline(std::array{POINT{0, y}, POINT{300, y}}, false);
        context.SetLineStyle(nullptr, false);
    };
    EXPECT_EQ(CountPlayedLines(96, drawLine), 0);
}

TEST(MetafileContext, KeepsThinLinesWhereItIsPlayedSmall)
{
    for (const uint32_t dashPattern : {0, 44, 255}) { // there are 43 patterns, all else is solid
        const auto drawLine = [dashPattern](CRenderContext& context, int y) {
            // Created anew for each line, and taken off the context again before it goes out of
            // scope.
            CSolidLine thin(dashPattern);
            context.SetLineStyle(&thin, false);
            context.DrawPolyline(std::array{POINT{0, y}, POINT{300, y}}, false);
            context.SetLineStyle(nullptr, false);
        };
        for (const int size : {96, 60})
            EXPECT_EQ(CountPlayedLines(size, drawLine), 6) << dashPattern << ' ' << size;
    }
}

// Some draw the lines of their tables so.
TEST(MetafileContext, KeepsThinBoxesWhereItIsPlayedSmall)
{
    for (const int height : {0, 1, 2}) {
        const auto drawLine = [height](CRenderContext& context, int y) {
            context.SetLineStyle(GreNoLine, false);
            context.SetFillStyle(GreBlackFill, false);
            // With a height of 0, top and bottom coincide and the box has no area, yet it must
            // still show as a line. Even a height of 2 is just 0.4 pixels at size 60.
            context.DrawRect({0, y, 300, y + height});
        };
        for (const int size : {96, 60})
            EXPECT_EQ(CountPlayedLines(size, drawLine), 6) << height << ' ' << size;
    }
}

// Also where a pixel of the player holds several of the recording.
TEST(MetafileContext, ShowsNoGroundWhereFiguresTouch)
{
    constexpr int kSize = 300, kBox = 37;
    const auto drawFigures = [](CRenderContext& context) {
        // Neighbours share an edge, at 37, 74 and so on. At 96 pixels these are 11.84 and 23.68,
        // where rounding each box by itself could leave a column of paper between them.
        for (int i = 0; i < 5; ++i)
            context.DrawRect({i * kBox, 0, (i + 1) * kBox, 50});
        context.DrawRoundRect({0, 60, 185, 121}, 40, 40);
        context.DrawEllipse({0, 130, 185, 233});
    };
    CStrokedLine fine;
    fine.penSize = {2, 2};
    CLineStyle* const lines[] = {GreNoLine, &fine};
    for (CLineStyle* const line : lines) {
        CMetafileRenderContext recording(nullptr);
        SetWindowExtEx(recording.GetDC(), kSize, kSize, nullptr);
        recording.SetFillStyle(GreBlackFill, false);
        recording.SetLineStyle(line, false);
        drawFigures(recording);
        const HMETAFILE metafile = recording.DetachMetafile();
        for (const int size : {96, 150, 211, 300, 600}) {
            const Canvas played(size, size);
            CDCRenderContext view(played.dc);
            GreDrawMetafile(view, metafile, {0, 0, size, size}, 0);
            const std::string picture = played.Picture();
            // The search for gaps below would also succeed on an empty picture, so some ink is
            // required first.
            EXPECT_NE(picture.find("####"), std::string::npos);
            // Looks for one or two pixels of paper between ink in the same row; line breaks keep
            // matches from running over into the next.
            for (const char* const gap : {"#.#", "#..#"})
                EXPECT_EQ(picture.find(gap), std::string::npos) << line->kind << ' ' << size;
        }
        DeleteMetaFile(metafile);
    }
}

TEST(MetafileContext, ShowsNoGroundBetweenSlices)
{
    constexpr int kSize = 311, kMiddle = kSize / 2, kRadius = 150, kSlices = 9;
    const auto getPoint = [](int slice, int radius) {
        // Nine slices of 40 degrees. The angle runs counterclockwise because y grows downwards and
        // the sine is subtracted. The end of the last slice is the full circle and meets the start
        // of the first.
        const double angle = 2 * M_PI * slice / kSlices;
        return POINT{int32_t(std::lround(kMiddle + radius * std::cos(angle))),
                     int32_t(std::lround(kMiddle - radius * std::sin(angle)))};
    };
    CMetafileRenderContext recording(nullptr);
    recording.SetFillStyle(GreBlackFill, false);
    recording.SetLineStyle(GreNoLine, false);
    for (int slice = 0; slice < kSlices; ++slice)
        recording.DrawArc({.box = {0, 0, kSize, kSize},
                           .start = getPoint(slice, kRadius),
                           .end = getPoint(slice + 1, kRadius),
                           .closed = true,
                           .pie = true});
    const HMETAFILE metafile = recording.DetachMetafile();
    const Canvas played(kSize, kSize);
    PlayMetaFile(played.dc, metafile);
    DeleteMetaFile(metafile);
    const std::string picture = played.Picture();
    for (int slice = 0; slice < kSlices; ++slice) {
        for (int radius = 0; radius < kRadius; ++radius) {
            const auto [x, y] = getPoint(slice, radius);
            // Walks along the radius that two slices share and also looks one pixel above and
            // below, since rounding may move the seam by that much. A row has kSize + 1 characters
            // because of its line break.
            for (int row = y - 1; row <= y + 1; ++row)
                EXPECT_EQ(picture[size_t(row * (kSize + 1) + x)], '#') << x << ' ' << row;
        }
    }
}

// Many programs know the alternate rule only.
TEST(MetafileContext, ShowsTheSameByEitherFillRule)
{
    constexpr int kSize = 200;
    // Four words in all: the size in two of them, the function that sets the fill rule for
    // polygons, and the rule itself.
    constexpr uint16_t kSetRule[] = {4, 0, 0x0106, WINDING}; // a record
    // The lines cross, and the five-cornered middle is enclosed twice. Winding fills it and the
    // alternate rule leaves it empty, so a star recorded just as it is would look different under
    // the two.
    const std::vector<POINT> star{{100, 10}, {150, 180}, {10, 70}, {190, 70}, {50, 180}};
    CSolidLine thin(0, GreRed);
    CStrokedLine wide;
    wide.penSize = {20, 20};
    CSolidFill winding(GreBlack, FILLRULE_WINDING);
    const struct {
        const char* name;
        CFillStyle* fill;
        CLineStyle* line;
        int outlines;
    } cases[] = {{"wide line", GreNoFill, &wide, 1},
                 {"fill", &winding, GreNoLine, 1},
                 {"fills", &winding, GreNoLine, 2},
                 {"fills with a line", &winding, &thin, 2}};
    for (const auto& known : cases) {
        const auto draw = [&](CRenderContext& context) {
            SHAPELIST shapes{{ShapeInitPoints(SHAPE_POLYLINE, star, true)}};
            // Overlaps the star, so the rules could also disagree where two outlines lie over each
            // other.
            if (known.outlines > 1)
                shapes.shapes.push_back(ShapeInitBox(SHAPE_RECT, {90, 5, 199, 90}));
            context.SetFillStyle(known.fill, false);
            context.SetLineStyle(known.line, false);
            EXPECT_TRUE(context.DrawShapes(shapes));
            context.SetLineStyle(nullptr, false);
            context.SetFillStyle(nullptr, false);
        };
        CMetafileRenderContext recording(nullptr);
        SetWindowExtEx(recording.GetDC(), kSize, kSize, nullptr);
        draw(recording);
        const HMETAFILE metafile = recording.DetachMetafile();
        std::string bits = GetBits(metafile);
        const std::string_view setRule(reinterpret_cast<const char*>(kSetRule), sizeof kSetRule);
        const size_t rule = bits.find(setRule);
        ASSERT_NE(rule, std::string::npos) << known.name;
        // Changes the last word of the first such record. Both values fit into its low byte, which
        // comes first, and the high byte is zero already. The record keeps its size, so the rest
        // of the metafile stays valid.
        bits[rule + setRule.size() - sizeof(uint16_t)] = ALTERNATE;
        const HMETAFILE alternate =
            SetMetaFileBitsEx(uint32_t(bits.size()), reinterpret_cast<const uint8_t*>(bits.data()));

        const Canvas direct(kSize, kSize), played(kSize, kSize), playedAlternate(kSize, kSize);
        CDCRenderContext screen(direct.dc), player(played.dc), other(playedAlternate.dc);
        draw(screen);
        GreDrawMetafile(player, metafile, {0, 0, kSize, kSize}, 0);
        GreDrawMetafile(other, alternate, {0, 0, kSize, kSize}, 0);
        // Equal pictures mean that the recorded figures no longer depend on the rule, as a player
        // that ignores the record needs.
        EXPECT_EQ(playedAlternate.Picture(), played.Picture()) << known.name;
        int differing = 0;
        for (int i = 0; i < kSize * kSize; ++i) {
            const int x = i % kSize, y = i / kSize;
            differing += GetPixel(direct.dc, x, y) != GetPixel(played.dc, x, y);
        }
        EXPECT_LT(differing, 500) << known.name; // at edges, where records have whole pixels only
        DeleteMetaFile(metafile);
        DeleteMetaFile(alternate);
    }
}

TEST(MetafileContext, RecordsAgainAfterAClose)
{
    const int32_t before = HandleCount();
    {
        // The block ends the context before handles are counted again. Two rounds would show a DC
        // or metafile left behind by opening again as well as by closing.
        CMetafileRenderContext context(nullptr);
        for (int round = 0; round < 2; ++round) {
            context.Open(nullptr);
            context.DrawRect({2, 3, 40, 25});
            EXPECT_TRUE(context.Close());
            // The first Close has ended the recording, so there is nothing left to close and the
            // call must say so.
            EXPECT_FALSE(context.Close());
        }
    }
    EXPECT_EQ(HandleCount(), before);
}

TEST(MetafileContext, WritesPlaceableFiles)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path("drawing.wmf");
    // The box includes its last row and column: 0 to 999 is 1,000 units wide, and -10 to 489 is
    // 500 high. The second argument is the number of units to an inch.
    CMetafileRenderContext context(path.c_str(), 300, {0, -10, 999, 489});
    EXPECT_EQ(context.GetDevice()->info.logPixelsX, 300);
    EXPECT_EQ(context.GetDevice()->info.horzRes, 999);
    // 999 units at 300 to an inch are about 84.6 millimetres, with the fraction cut off.
    EXPECT_EQ(context.GetDevice()->info.horzSize, 84); // millimetres
    DrawFigure(context);
    EXPECT_TRUE(context.Close());

    const std::string file = ReadWholeFile(path);
    const std::vector<uint16_t> words = WordsOf(file);
    ASSERT_GT(words.size(), 63u);
    // Two words of the key that marks a placeable file, a handle of 0, then left, top, right and
    // bottom, the units for an inch and two reserved words. The top of -10 appears as 0xFFF6, and
    // right and bottom are one more than in the box given above.
    const std::vector<uint16_t> header{0xCDD7, 0x9AC6, 0, 0, 0xFFF6, 1000, 490, 300, 0, 0};
    EXPECT_EQ(std::vector(words.begin(), words.begin() + 10), header);
    uint16_t checksum = 0;
    // The eleventh word is the exclusive or of the ten before it, so taking all eleven together
    // gives 0.
    for (size_t i = 0; i < 11; ++i)
        checksum ^= words[i];
    EXPECT_EQ(checksum, 0) << "the last word makes it so";
    const std::vector<uint16_t> mapping{5, 0, 0x020B, 0xFFF6, 0, 5, 0, 0x020C, 500, 1000};
    // The placeable header has 11 words, the metafile's own 9, the creator's record 29 and the map
    // mode 4, so the window's origin starts at word 53. Both records store y before x.
    EXPECT_EQ(std::vector(words.begin() + 53, words.begin() + 63), mapping);
    const HMETAFILE metafile = context.DetachMetafile();
    // After the 22 bytes of the placeable header, the file holds the same bytes as the metafile,
    // which can still be detached after Close.
    EXPECT_EQ(file.substr(22), GetBits(metafile));
    DeleteMetaFile(metafile);

    // The folder does not exist, so the file cannot be written. Drawing goes on regardless, and
    // Close is where the failure is reported.
    CMetafileRenderContext lost(folder.Path("missing/drawing.wmf").c_str(), 300, {0, 0, 9, 9});
    DrawFigure(lost);
    EXPECT_FALSE(lost.Close());
}
