// Texts on device contexts: the same letters in the same places, whoever draws them.
#include "colour/engine_settings.h"
#include "engine/device/metafile_render_context.h"
#include "engine/device/output_device.h"
#include "engine/styles/solid_line.h"
#include "engine/text/text_measure.h"
#include "engine/text/text_outlines.h"
#include "engine/text/text_output.h"
#include "engine/value_guard.h"
#include "geometry/transforms/affine_matrix.h"
#include "platform/selected_font.h"
#include "text_canvas.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{

const CGreStartCounter engine;

// "Ag" at (1, 0).
constexpr char kLetters[] = ".......\n.rr....\n.rr.r..\n.rr.r..\n....r..\n";

AFFINEMATRIX Turn(double degrees, POINT centre)
{
    AFFINEMATRIX matrix;
    XformRotateAbout(matrix, {double(centre.x), double(centre.y)}, degrees * M_PI / 180);
    return matrix;
}

// Letters drawn by the device and letters filled as outlines may round an edge to different
// pixels, so each side may differ by one.
bool IsNear(const RECT& a, const RECT& b)
{
    return std::abs(a.left - b.left) <= 1 && std::abs(a.top - b.top) <= 1 &&
           std::abs(a.right - b.right) <= 1 && std::abs(a.bottom - b.bottom) <= 1;
}

// The parameters of the last record of a kind.
std::vector<uint16_t> FindRecord(HMETAFILE metafile, uint16_t function)
{
    // Called without a buffer, GetMetaFileBitsEx gives the size in bytes, hence the halving.
    std::vector<uint16_t> words(GetMetaFileBitsEx(metafile, 0, nullptr) / 2);
    GetMetaFileBitsEx(metafile, uint32_t(words.size() * 2), words.data());
    constexpr size_t kHeader = sizeof(METAHEADER) / 2;
    std::vector<uint16_t> found;
    // Past the header each record starts with its size in words, held in two words of which the
    // low one is read here, then comes its function and then its parameters. A text record of 8
    // words thus gives 5 parameters. A size of 0 stops the walk, which would otherwise stay in
    // place. A later match replaces an earlier one, and without a match the result is empty.
    for (size_t at = kHeader; at + 2 < words.size() && words[at] != 0; at += words[at]) {
        if (words[at + 2] == function) found.assign(&words[at + 3], &words[at] + words[at]);
    }
    return found;
}

constexpr uint16_t kTextRecord = 0x0A32; // y, x, length, no options, letters
constexpr uint16_t kFontRecord = 0x02FB; // five numbers, italic and underline, strikeout and so on

// Tells who drew a text.
class CPrinterLog : public COutputDevice
{
public:
    // The string belongs to the test and has to outlive the device, which writes to it through
    // this reference.
    explicit CPrinterLog(std::string& log) : log(log)
    {
        info.kind = DEVKIND_PRINTER;
        // A page of 100 by 100, which settles what crosses its edge or lies beside it in the tests
        // below.
        info.horzRes = info.vertRes = 100;
        info.caps = DEVCAPS_TEXT_METRICS | DEVCAPS_DRAWS_TRUETYPE;
    }
    uint32_t CanDrawNatively(const CFillStyle*, const CLineStyle*, bool) override
    {
        // Claims fills and lines whatever their style, so that outlines come to DrawShapes and
        // into the log.
        return NATIVE_FILL | NATIVE_LINE;
    }
    bool DrawShapes(const SHAPELIST&) override
    {
        log += "outlines ";
        return true;
    }
    bool TextOut(POINT, std::span<const char>, const int32_t*, const CFillStyle*, uint32_t) override
    {
        log += "text ";
        return true;
    }
    SIZE GetTextExtent(std::span<const char> text) override
    {
        // Sizes come from GreMeasureState, so this printer can answer without a device context of
        // its own.
        return GreGetTextExtent(*GreMeasureState, *font, text);
    }
    bool GetTextMetrics(GRETEXTMETRIC& metrics) override
    {
        return GreGetTextMetrics(*GreMeasureState, *font, metrics);
    }

    std::string& log;
};

} // namespace

TEST(TextOutput, DrawsWhatTheDeviceWould)
{
    const Canvas expected(200, 40);
    {
        // A negative height asks GDI for the size of the em and not of the cell; the engine's
        // heights have to mean the same for the pictures to match.
        const SelectedFont font(expected.dc, FontRecord("Arial", -20));
        SetBkMode(expected.dc, TRANSPARENT);
        SetTextColor(expected.dc, RGB(255, 0, 0));
        ExtTextOutA(expected.dc, 10, 5, ETO_EVEN, nullptr, "Small letters", 13, nullptr);
    }
    TextCanvas canvas(200, 40);
    canvas.context.SetResolution(25400);
    // Units are 1/25400 inch and the canvas counts 96 pixels to an inch: 20 pixels are 25400 * 20
    // / 96 = 5291 units, cut from 5291.67, which loses less than a hundredth of a pixel.
    canvas.context.requestedFont = MakeFont("Arial", 25400 * 20 / 96);
    canvas.Draw({25400 * 10 / 96, 25400 * 5 / 96}, "Small letters");
    EXPECT_EQ(canvas.canvas.Picture(), expected.Picture());
}

TEST(TextOutput, DrawsTheSameLettersAsOutlines)
{
    TextCanvas device(7, 5), outlines(7, 5);
    device.Draw({1, 0}, "Ag");
    outlines.DrawAsOutlines({1, 0}, "Ag");
    // Both are held against the fixed picture and not only against each other, or two blank
    // canvases would pass.
    EXPECT_EQ(device.canvas.Picture(), kLetters);
    EXPECT_EQ(outlines.canvas.Picture(), kLetters);
}

TEST(TextOutput, TakesLettersOfTwoBytes)
{
    SetCodePage(932);
    TextCanvas device(8, 5), outlines(8, 5);
    // One advance for each byte: the two of the first letter add up to 0 + 5, so the g begins at
    // column 1 + 5 = 6.
    const int32_t advances[] = {0, 5, 2};
    for (TextCanvas* canvas : {&device, &outlines})
        canvas->context.requestedFont.charSet = SHIFTJIS_CHARSET;
    // g is no hexadecimal digit, so the escape \xA0 ends before it.
    device.Draw({1, 0}, "\x82\xA0g", advances);
    outlines.DrawAsOutlines({1, 0}, "\x82\xA0g", advances);
    // The code page goes back once both texts are drawn, so that later tests find 1252.
    SetCodePage(1252);
    EXPECT_EQ(device.canvas.Picture(), ".rrrr...\n"
                                       ".rrrr...\n"
                                       ".rrrr.r.\n"
                                       ".rrrr.r.\n"
                                       "......r.\n");
    EXPECT_EQ(outlines.canvas.Picture(), device.canvas.Picture());
}

TEST(TextOutput, StandsInPlaceHoweverItIsTurned)
{
    const struct {
        double view;
        uint16_t escapement;
        double width = 1;
    } cases[] = {{0, 0},     {90, 0},   {180, 0},  {270, 0},    {0, 900},     {0, 300},
                 {90, 2700}, {30, 450}, {0, 0, 2}, {0, 900, 2}, {0, 300, 0.5}};
    CSolidLine blue(0, GreBlue);
    for (const auto& [view, escapement, width] : cases) {
        SCOPED_TRACE(testing::Message()
                     << view << " degrees, escapement " << escapement << ", width " << width);
        TextCanvas device(200, 200), outlines(200, 200);
        for (TextCanvas* canvas : {&device, &outlines}) {
            canvas->context.PushTransform(Turn(view, {100, 100}));
            // Widens around x = 100, since 100 * width + 100 - 100 * width is 100 again. The turn
            // leaves (100, 100) in place as well, so the text starts there in each case.
            canvas->context.PushTransform(AFFINEMATRIX{width, 0, 0, 1, 100 - 100 * width, 0});
            canvas->context.requestedFont = MakeFont("Arial", 40);
            canvas->context.requestedFont.escapement = escapement;
        }
        const int32_t advances[] = {30, 35, 25};
        device.Draw({100, 100}, "Big", advances);
        outlines.DrawAsOutlines({100, 100}, "Big", advances);
        const RECT a = device.GetInkBox(), b = outlines.GetInkBox();
        EXPECT_TRUE(IsNear(a, b));
        // Without this, two blank canvases would count as near each other.
        EXPECT_GT(a.right - a.left, 30);

        for (TextCanvas* canvas : {&device, &outlines}) { // both cells hold the letters
            CRenderContext& context = canvas->context;
            // A line around the letters calls for outlines, so this canvas measures them that way
            // without an open path.
            if (canvas == &outlines) context.SetLineStyle(&blue, false);
            // From here on texts only add to the bounds; the ink in a and b was read before.
            context.outputFlags = OUTPUT_BOUNDS;
            canvas->Draw({100, 100}, "Big", advances);
            const RECT box = context.GetBoundsInDevice();
            RECT all;
            // Joining the ink to the box leaves the box as it was, but for a pixel, only if the
            // box already holds the ink.
            GeoUnionRect(box, a, all);
            EXPECT_TRUE(IsNear(all, box));
        }
    }
}

TEST(TextOutput, MirrorsAndSlantsLetters)
{
    TextCanvas mirrored(8, 5), slanted(16, 10);
    // x becomes 7 - x: the A over columns 0 and 1 lands on 6 and 5, and the g at column 3 stays
    // there.
    mirrored.context.PushTransform(AFFINEMATRIX{-1, 0, 0, 1, 7, 0});
    mirrored.Draw({0, 0}, "Ag");
    EXPECT_EQ(mirrored.canvas.Picture(), "........\n"
                                         ".....rr.\n"
                                         "...r.rr.\n"
                                         "...r.rr.\n"
                                         "...r....\n");
    // x becomes x - y + 10, so the ink starts at column 8 in row 2 and one column further left in
    // each row below, down to 3 in row 7.
    slanted.context.PushTransform(AFFINEMATRIX{1, 0, -1, 1, 10, 0});
    slanted.context.requestedFont.height = 8;
    slanted.Draw({0, 0}, "A");
    EXPECT_EQ(slanted.canvas.Picture(), "................\n"
                                        "................\n"
                                        "........rrrr....\n"
                                        ".......rrrr.....\n"
                                        "......rrrr......\n"
                                        ".....rrrr.......\n"
                                        "....rrrr........\n"
                                        "...rrrr.........\n"
                                        "................\n"
                                        "................\n");
}

// Round letters have a white part inside, which shows only where no stroke of theirs is missing.
TEST(TextOutput, KeepsAllStrokesOfSmallOutlines)
{
    // Fills one white region after another with blanks and counts them, on a copy, since it erases
    // what it has counted. Neighbours are the four at the sides; newlines are no dots, so they
    // keep a region from running out of one row into the next.
    const auto countWhiteParts = [](std::string picture) {
        const size_t width = picture.find('\n') + 1;
        int parts = 0;
        for (size_t first; (first = picture.find('.')) != std::string::npos; ++parts) {
            for (std::vector<size_t> next{first}; !next.empty();) {
                const size_t at = next.back();
                next.pop_back();
                // Below 0 the unsigned index wraps to a huge one, so this one comparison covers
                // both ends of the picture.
                if (at >= picture.size() || picture[at] != '.') continue;
                picture[at] = ' ';
                next.insert(next.end(), {at - 1, at + 1, at - width, at + width});
            }
        }
        return parts;
    };
    constexpr int kUnits = 4; // to a pixel
    for (int height = 10; height <= 20; ++height) {
        for (int shift = 0; shift < kUnits; ++shift) {
            SCOPED_TRACE(testing::Message() << height << " pixels, shifted by " << shift);
            TextCanvas slanted(50, 24);
            // Each pixel down leans 0.2 of a pixel to the left; over 24 rows that is 4.8, which
            // the shift of 6 keeps on the canvas.
            slanted.context.SetDeviceMatrix({1.0 / kUnits, 0, -0.2 / kUnits, 1.0 / kUnits, 6, 0});
            slanted.context.requestedFont = MakeFont("Arial", height * kUnits);
            slanted.Draw({shift, shift}, "eo0");
            // The ground around the letters and the insides of e, o and 0 make 4. A gap in a
            // stroke would join an inside with the ground and lower the count, while further white
            // parts do no harm.
            EXPECT_GE(countWhiteParts(slanted.canvas.Picture()), 4);
        }
    }
}

// The middle of a turned letter moves as far as the letter does, however little that is.
TEST(TextOutput, PlacesTurnedLettersWithinPixels)
{
    constexpr int kUnits = 8; // to a pixel
    constexpr double kAngle = 5 * M_PI / 180;
    // Draws a blank and an A, where the blank's advance moves the A along the turned line. The
    // mean of the red pixels gives the middle of the A to fractions of a pixel. Without a red
    // pixel the mean is 0 / 0, which EXPECT_NEAR doesn't accept.
    const auto findMiddle = [](POINT position, int32_t advance) {
        TextCanvas canvas(60, 40);
        canvas.context.SetDeviceMatrix({1.0 / kUnits, 0, 0, 1.0 / kUnits, 0, 0});
        canvas.context.requestedFont = MakeFont(kBoxFont, 20 * kUnits);
        canvas.context.requestedFont.escapement = 50;
        const int32_t advances[] = {advance, 0};
        canvas.Draw(position, " A", advances);
        DPOINT sum{0, 0};
        int count = 0;
        for (int y = 0; y < canvas.canvas.height; ++y) {
            for (int x = 0; x < canvas.canvas.width; ++x) {
                if (GetPixel(canvas.canvas.dc, x, y) != RGB(255, 0, 0)) continue;
                sum = {sum.x + x, sum.y + y};
                ++count;
            }
        }
        return DPOINT{sum.x / count, sum.y / count};
    };
    constexpr POINT kStart{10 * kUnits, 10 * kUnits};
    const DPOINT first = findMiddle(kStart, 0);
    // Steps of 3 units, at 8 to a pixel, pass through each eighth of a pixel.
    for (int way = 0; way < 10 * kUnits; way += 3) {
        SCOPED_TRACE(way);
        // Less than the half pixel by which whole-pixel places can be off, so letters that snap to
        // pixels fail.
        constexpr double kNear = 0.3;
        const double moved = double(way) / kUnits;
        const DPOINT along = findMiddle(kStart, way);
        // At way 12 the letter moves 1.5 pixels along a line turned by 5 degrees: 1.494 to the
        // right and 0.131 up, which is subtracted because y grows downwards.
        EXPECT_NEAR(along.x, first.x + moved * std::cos(kAngle), kNear);
        EXPECT_NEAR(along.y, first.y - moved * std::sin(kAngle), kNear);
        // The position isn't turned along with the text, so both coordinates move by the full
        // amount.
        const DPOINT aside = findMiddle({kStart.x + way, kStart.y + way}, 0);
        EXPECT_NEAR(aside.x, first.x + moved, kNear);
        EXPECT_NEAR(aside.y, first.y + moved, kNear);
    }
}

TEST(TextOutput, BreaksLines)
{
    TextCanvas canvas(6, 16);
    // The empty first line takes 5 rows and the A's line the next 5; the g's line starts at row
    // 10, with its ink from row 12. The NUL ends the text before the last A, and the length of 9
    // is given so that both are passed on at all.
    canvas.Draw({1, 0}, {"\r\nA\r\r\ng\0A", 9});
    EXPECT_EQ(canvas.canvas.Picture(), "......\n"
                                       "......\n"
                                       "......\n"
                                       "......\n"
                                       "......\n"
                                       "......\n"
                                       ".rr...\n"
                                       ".rr...\n"
                                       ".rr...\n"
                                       "......\n"
                                       "......\n"
                                       "......\n"
                                       ".r....\n"
                                       ".r....\n"
                                       ".r....\n"
                                       "......\n");
}

TEST(TextOutput, RoundsAdvancesOnlyOnce)
{
    TextCanvas canvas(20, 5);
    canvas.context.SetDeviceMatrix({0.5, 0, 0, 0.5, 0, 0});
    canvas.context.requestedFont.height = 8;
    // 7 units are 3.5 pixels. The letters start at 0, 3.5, 7, 10.5 and 14 and are drawn at 0, 4,
    // 7, 11 and 14; rounding each advance to 4 first would put the last one at 16.
    const int32_t advances[] = {7, 7, 7, 7, 7};
    canvas.Draw({0, 0}, "ggggg", advances);
    EXPECT_EQ(canvas.canvas.Picture(), "....................\n"
                                       "....................\n"
                                       "r...r..r...r..r.....\n"
                                       "r...r..r...r..r.....\n"
                                       "r...r..r...r..r.....\n");
}

TEST(TextOutput, MeasuresWhatItDraws)
{
    for (const bool asOutlines : {false, true}) {
        SCOPED_TRACE(asOutlines);
        TextCanvas canvas(10, 10);
        CSolidLine blue(0, GreBlue);
        if (asOutlines) canvas.context.SetLineStyle(&blue, false);
        canvas.context.outputFlags = OUTPUT_BOUNDS;
        canvas.context.requestedFont.height = 400;
        canvas.context.PushTransform(AFFINEMATRIX{2, 0, 0, 2, 0, 0});
        canvas.Draw({100, 100}, "A \r\nA");
        const RECT box = canvas.context.bounds;
        // The first line with its blank is 400 units wide: 200 + 400 * 2 = 1000. Downwards, the
        // cell of the second line ends at 1000 units, 200 + 1000 * 2 = 2200, while the outlines
        // end at its baseline, at 900 units, which gives 2000.
        EXPECT_EQ(box, (RECT{200, 200, 1000, asOutlines ? 2000 : 2200}));
        EXPECT_EQ(canvas.GetInkBox(), kEmptyRect);
    }
}

TEST(TextOutput, PaintsTheBackgroundOfItsCells)
{
    TextCanvas canvas(7, 6);
    const CSolidFill blue(GreBlue);
    // The cell is 3 columns by 5 rows and the letter 2 by 3 inside it, so the ground shows above,
    // below and to the right.
    GreDrawText(canvas.context, {1, 0}, std::string_view("A"), nullptr, &blue, false);
    EXPECT_EQ(canvas.canvas.Picture(), ".bbb...\n"
                                       ".rrb...\n"
                                       ".rrb...\n"
                                       ".rrb...\n"
                                       ".bbb...\n"
                                       ".......\n");
    // Without a fill and a ground nothing is painted. The place overlaps the blue column 3, where
    // a stray letter would show.
    canvas.context.SetFillStyle(GreNoFill, false);
    canvas.Draw({3, 0}, "A");
    EXPECT_EQ(canvas.canvas.Picture(), ".bbb...\n"
                                       ".rrb...\n"
                                       ".rrb...\n"
                                       ".rrb...\n"
                                       ".bbb...\n"
                                       ".......\n");
}

TEST(TextOutput, GoesIntoMetafilesAsText)
{
    CMetafileRenderContext recording(nullptr);
    recording.SetLineStyle(GreNoLine, false);
    recording.SetFillStyle(GreBlackFill, false);
    recording.SetFontRecord(MakeFont(kBoxFont, 4));
    GreDrawText(recording, {1, 0}, std::string_view("Ag"), nullptr, nullptr, false);
    // The handle is the test's own from here on, hence the DeleteMetaFile at the end.
    const HMETAFILE metafile = recording.DetachMetafile();
    // y is 0, x is 1, then come 2 letters, no options and both letters in one word, the first in
    // the low byte. No advances follow, as none were given.
    EXPECT_EQ(FindRecord(metafile, kTextRecord),
              (std::vector<uint16_t>{0, 1, 2, 0, 'A' | 'g' << 8}));
    const Canvas canvas(7, 5);
    PlayMetaFile(canvas.dc, metafile);
    EXPECT_EQ(canvas.Picture(), ".......\n.##....\n.##.#..\n.##.#..\n....#..\n");
    DeleteMetaFile(metafile);
}

// Other programs show letters whose font has lines in white boxes.
TEST(TextOutput, DrawsTheLinesOfLettersInMetafilesItself)
{
    FONTREC font = MakeFont(kBoxFont, 40);
    font.flags = FONT_UNDERLINE | FONT_STRIKEOUT;
    // Both contexts get the same styles, font and text, so their pictures can be compared at the
    // end.
    const auto draw = [&](CRenderContext& context) {
        context.SetLineStyle(GreNoLine, false);
        context.SetFillStyle(GreBlackFill, false);
        context.SetFontRecord(font);
        GreDrawText(context, {2, 2}, std::string_view("Ag"), nullptr, nullptr, false);
    };
    CMetafileRenderContext recording(nullptr);
    draw(recording);
    const HMETAFILE metafile = recording.DetachMetafile();
    const std::vector<uint16_t> recorded = FindRecord(metafile, kFontRecord);
    // Words 5 and 6 have to exist before they are read.
    ASSERT_GT(recorded.size(), 6u);
    // The high byte of word 5 is the underline and the low byte of word 6 the strikeout; both have
    // to be off in the recorded font although the requested one has them.
    EXPECT_EQ(recorded[5] >> 8, 0);
    EXPECT_EQ(recorded[6] & 0xFF, 0);
    const Canvas played(60, 50);
    PlayMetaFile(played.dc, metafile);
    DeleteMetaFile(metafile);
    TextCanvas canvas(60, 50);
    draw(canvas.context);
    // With both flags off the lines have to come from records of their own, and the played picture
    // still has to show them as the canvas does.
    EXPECT_EQ(played.Picture(), canvas.canvas.Picture());
}

TEST(TextOutput, GivesOutlinesAsShapes)
{
    TextCanvas canvas(1, 1);
    canvas.context.PushTransform(AFFINEMATRIX{1, 0, 0, 1, 1000, 0});
    canvas.context.requestedFont.escapement = 900;
    SHAPELIST shapes;
    GreTextToShapes(canvas.context, shapes, {0, 50}, std::string_view("Ag"), nullptr, false, false);
    ASSERT_EQ(shapes.shapes.size(), 2u);
    RECT first = kEmptyRect, second = kEmptyRect;
    GeoBoundsAddPoints(first, shapes.shapes[0].points);
    GeoBoundsAddPoints(second, shapes.shapes[1].points);
    // Turned by 90 degrees the text runs upwards: the A, 2 wide and 3 high, becomes 3 wide and 2
    // high, from y 50 up to 48, and the transform adds 1000 to x. The g begins 3 units further
    // along, at 47.
    EXPECT_EQ(first, (RECT{1001, 48, 1004, 50}));
    EXPECT_EQ(second, (RECT{1002, 46, 1005, 47}));
    // The g starts a group of its own and doesn't share one with the A.
    EXPECT_EQ(shapes.shapes[1].groupStart, 1u);
}

TEST(TextOutput, PrintsAsOutlinesWherePrintersFail)
{
    COLORVALUE mixed;
    ColorFromColorRef(mixed, RGB(128, 0, 0));
    // At 95 the A, 4 wide, ends at 99 and the g starts at 101, past the page of 100, so the text
    // crosses the edge; at 200 it lies wholly outside and stays text. The mixed colour turns into
    // outlines only with the colour setting on, and pure red doesn't even then.
    const struct {
        const char* what;
        POINT position;
        COLORVALUE color;
        bool borderSetting, colorSetting;
        const char* log;
    } cases[] = {
        {"inside", {10, 10}, mixed, true, false, "text "},
        {"across the edge", {95, 10}, GreRed, true, true, "outlines outlines "},
        {"across the edge, not asked for", {95, 10}, GreRed, false, true, "text "},
        {"beside the page", {200, 10}, GreRed, true, true, "text "},
        {"in a mixed colour", {10, 10}, mixed, true, true, "outlines outlines "},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        const ValueGuard border(GreSettings.pclBorderTextAsCurves, test.borderSetting);
        const ValueGuard color(GreSettings.printColorTextAsCurves, test.colorSetting);
        std::string log;
        CSolidFill fill(test.color);
        CRenderContext context(RC_DC);
        // The context takes over the device, so the pointer is released to it. log and fill are
        // declared earlier and so outlive the context.
        context.AttachDevice(std::make_unique<CPrinterLog>(log).release());
        context.SetLineStyle(GreNoLine, false);
        context.SetFillStyle(&fill, false);
        context.SetFontRecord(MakeFont(kBoxFont, 8));
        GreDrawText(context, test.position, std::string_view("Ag"), nullptr, nullptr, false);
        EXPECT_EQ(log, test.log);
    }
}

// A clip in software has to cut outlines; letters that it leaves whole are the printer's own.
TEST(TextOutput, KeepsToThePrintersLettersInsideAClip)
{
    const ValueGuard everyFace(GreSettings.dontFilterDeviceFonts, true);
    constexpr char kOwnFace[] = "The Printer's Own"; // of which nobody else has outlines
    const struct {
        // The A stands in a cell from 10 to 16, which a clip that begins at 14 cuts; one from 0 to
        // 90 holds the whole text.
        RECT clip;
        const char *face, *log;
    } cases[] = {{{0, 0, 90, 90}, kBoxFont, "text "},
                 {{14, 0, 90, 90}, kBoxFont, "outlines "},
                 {{0, 0, 90, 90}, kOwnFace, "text "}};
    for (const auto& [clip, face, expected] : cases) {
        std::string log;
        CRenderContext context(RC_DC);
        context.AttachDevice(std::make_unique<CPrinterLog>(log).release());
        context.SetLineStyle(GreNoLine, false);
        context.SetFontRecord(MakeFont(face, 8));
        // The second argument makes the path a clip, which stays in force while the text is drawn.
        context.BeginPath(PATH_FILLED, true);
        context.DrawRect(clip);
        context.EndPath(false);
        GreDrawText(context, {10, 10}, std::string_view("Ag"), nullptr, nullptr, false);
        // Only the first entry counts, as outlines may come in several calls. In an empty log find
        // gives npos, plus 1 is 0, and the empty result fails the comparison.
        EXPECT_EQ(log.substr(0, log.find(' ') + 1), expected);
        EXPECT_STREQ(context.realisedFont.face, face);
    }
}

// The ground behind letters, and the lines under and through them.
TEST(TextOutput, DrawsWhatBelongsToLettersAlongWithTheirOutlines)
{
    const ValueGuard inSoftware(GreSettings.forceSoftwareClipping, true);
    const CSolidFill blue(GreBlue);
    const auto draw = [&](uint16_t flags, uint16_t escapement, auto begin, auto end) {
        TextCanvas canvas(60, 60);
        FONTREC font = MakeFont(kBoxFont, 16);
        font.flags = flags;
        font.escapement = escapement;
        canvas.context.SetFontRecord(font);
        begin(canvas.context);
        GreDrawText(canvas.context, {2, 30}, std::string_view("Ag"), nullptr, &blue, false);
        // end has to run before the picture is taken, so that a clip is closed by then.
        end(canvas.context);
        const std::string picture = canvas.canvas.Picture(); // turned ones may lie a pixel higher
        // A row is 60 pixels and a newline, 61 characters. Dividing and multiplying goes back to
        // the start of the first row with ink, and 30 rows are kept from there, so pictures that
        // lie a row apart compare equal. A picture without ink makes substr throw.
        return picture.substr(picture.find_first_of("rb") / 61 * 61, 30 * 61);
    };
    const auto clipTightly = [](CRenderContext& context) { // only outlines can be cut
        context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
        // Covers the whole canvas, so the clip changes the way the text is drawn but nothing in
        // the picture.
        context.DrawRect({0, 0, 60, 60});
        context.EndPath(false);
    };
    // The list needs a single type: 0 and the joined flags are ints, so the lone flag is made one
    // as well.
    for (const uint16_t flags : {0, int{FONT_UNDERLINE}, FONT_UNDERLINE | FONT_STRIKEOUT}) {
        for (const uint16_t escapement : {0, 900}) {
            SCOPED_TRACE(flags * 1000 + escapement);
            const auto nothing = [](CRenderContext&) {};
            // The text drawn without a clip is the measure for the two ways below, which go
            // through a clip and a software clip.
            const std::string byDevice = draw(flags, escapement, nothing, nothing);
            EXPECT_EQ(draw(flags, escapement, clipTightly,
                           [](CRenderContext& context) { context.EndClip(); }),
                      byDevice);
            EXPECT_EQ(draw(
                          flags, escapement,
                          [](CRenderContext& context) { context.BeginSoftwareClip(); },
                          [](CRenderContext& context) { context.EndSoftwareClip(); }),
                      byDevice);
        }
    }
}

// Underlines and backgrounds reach farther than the letters that they belong to.
TEST(TextOutput, PaintsNothingOutsideAClip)
{
    const ValueGuard inSoftware(GreSettings.forceSoftwareClipping, true);
    const CSolidFill blue(GreBlue);
    constexpr RECT kClip{0, 0, 60, 48}; // the letter ends three pixels higher
    // One case has the underline and the other the ground, so neither can hide what the other
    // does. The cell reaches down to 10 + 40 * 5 / 4 = 60, past the clip's lower edge at 48.
    for (const bool isUnderlined : {false, true}) {
        TextCanvas canvas(80, 80);
        FONTREC font = MakeFont(kBoxFont, 40);
        if (isUnderlined) font.flags |= FONT_UNDERLINE;
        canvas.context.SetFontRecord(font);
        canvas.context.BeginPath(PATH_FILLED | PATH_OWN_FIGURES, true);
        canvas.context.DrawRect(kClip);
        ASSERT_TRUE(canvas.context.EndPath(false));
        GreDrawText(canvas.context, {10, 10}, std::string_view("A"), nullptr,
                    isUnderlined ? nullptr : &blue, false);
        RECT both;
        // The union stays equal to kClip only while the ink box lies within it.
        GeoUnionRect(canvas.GetInkBox(), kClip, both);
        EXPECT_EQ(both, kClip) << isUnderlined;
        // A canvas left blank would pass the check above.
        EXPECT_NE(canvas.GetInkBox(), kEmptyRect);
    }
}
