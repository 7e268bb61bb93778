// Metafiles as symbols look like played ones.
#include "engine/dc_render_context.h"
#include "engine/device/metafile_render_context.h"
#include "engine/engine_start.h"
#include "engine/raster_render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/mesh_warp.h"
#include "import/foreign_metafiles.h"
#include "import/metafile/metafile_converter.h"
#include "model/contents/metafile_picture.h"
#include "model/symbol_makers.h"
#include "model/symbols/embedded_symbol.h"
#include "platform/canvas.h"
#include "platform/described_device.h"
#include "platform/metafile/metafile_format.h"
#include "platform/temporary_folder.h"
#include "storage/damage.h"
#include "styles/style_kinds.h"
#include "text/object/drawing_text.h"

#include <gtest/gtest.h>

namespace
{

// Sets up what the converter and the pictures need, anew for each test. The free helpers below
// then do the same work in most tests: they record a metafile, show it by playing and by symbols,
// and compare pixels.
class ConvertedMetafiles : public testing::Test
{
protected:
    ConvertedMetafiles()
    {
        StyleRegisterKinds();
        TxtRegisterTexts();
        // Compare and some of the tests call ImpConvertMetafile directly and don't go through this
        // hook. It is global and stays set after the fixture is gone.
        SymMakers.convertMetafile = ImpConvertMetafile;
    }

    // As a member it is built before the constructor's body runs and destroyed after the test's
    // body, so the registrations and all drawing fall within its life.
    const CGreStartCounter engine;
};

// The tests judge the second number as a share of the first. Both stay 0 if there was nothing to
// compare, so a test must also ask for a least number of inked pixels.
struct COMPARISON {
    int inked = 0;     // pixels of the played picture that aren't white
    int different = 0; // pixels of the symbols that it shows neither there nor beside there
};

// The metafile may set a window of its own, which then replaces the extents given here, while the
// viewport keeps its size. A window of 1000 from -100, as Record sets it, puts 0 at pixel (0 +
// 100) * 400 / 1000 = 40 of 400.
void Play(HDC dc, HMETAFILE metafile, SIZE extents, SIZE size)
{
    // This has to come first: in MM_TEXT the calls that set extents are ignored.
    SetMapMode(dc, MM_ANISOTROPIC);
    SetWindowExtEx(dc, extents.cx, extents.cy, nullptr);
    SetViewportExtEx(dc, size.cx, size.cy, nullptr);
    PlayMetaFile(dc, metafile);
    // GetPixel takes logical coordinates, so the callers could not read by pixels with the
    // metafile's mapping still in place. MM_TEXT brings back the scale but not the origins, which
    // are therefore set to 0 one by one.
    SetMapMode(dc, MM_TEXT);
    SetWindowOrgEx(dc, 0, 0, nullptr);
    SetViewportOrgEx(dc, 0, 0, nullptr);
}

// Divides the device's own factor out of the world matrix, so that both together give the wanted
// scale: with a factor of 0.005 and 0.01 pixels wanted, the world scale is 2. The factor is read
// after the resolution is set, and the one for x serves both directions.
void SetScale(CRenderContext& context, double pixelsPerUnit)
{
    context.SetResolution(kUnitsPerInch);
    const double scale = pixelsPerUnit / context.GetDeviceMapping().a;
    context.SetWorldMatrix(AFFINEMATRIX(scale, 0, 0, scale, 0, 0));
}

// A drawing that fails is reported here but doesn't end the test. The context is gone on return,
// before callers read the pixels.
void Draw(HDC dc, CSymbol& symbol, double pixelsPerUnit)
{
    CDCRenderContext context(dc);
    SetScale(context, pixelsPerUnit);
    EXPECT_TRUE(symbol.Draw(context, 0));
}

// Shows the metafile twice in the same size, played and as symbols, and counts by pixels. The
// extents must not be 0 in width, since the height is derived from them: 2000 by 1000 gives 400 by
// 200 pixels.
COMPARISON Compare(HMETAFILE metafile, SIZE extents)
{
    constexpr int kWidth = 400, kUnits = 10; // of drawings in one of the extents
    const SIZE size{kWidth, kWidth * extents.cy / extents.cx};
    const Canvas played(size.cx, size.cy), drawn(size.cx, size.cy);
    const CSymbolRef group = ImpConvertMetafile(metafile, extents, extents, false);
    // Zeros fail the callers' test for inked pixels, so a metafile that isn't converted can't pass
    // as one without differences.
    if (!group) return {};
    Play(played.dc, metafile, extents, size);
    // For extents of 2000 the symbols are 20000 units wide, and 400 / 10 / 2000 = 0.02 pixels for
    // each unit make that 400 pixels again.
    Draw(drawn.dc, *group, double(kWidth) / kUnits / extents.cx);

    COMPARISON result;
    for (int y = 0; y < size.cy; ++y) {
        for (int x = 0; x < size.cx; ++x) {
            const COLORREF color = GetPixel(drawn.dc, x, y), wanted = GetPixel(played.dc, x, y);
            result.inked += wanted != RGB(255, 255, 255);
            bool isThere = color == wanted;
            // Goes through the three by three pixels around this one, row by row; i = 4 is the
            // pixel itself. A shift by one pixel is thus forgiven. Beyond the canvas GetPixel
            // gives CLR_INVALID, which equals no colour drawn.
            for (int i = 0; i < 9 && !isThere; ++i) {
                isThere = GetPixel(played.dc, x - 1 + i % 3, y - 1 + i / 3) == color;
            }
            result.different += !isThere;
        }
    }
    return result;
}

// Right and bottom are those of the last inked pixels, not one beyond them, so callers compare
// them with the end of a box less 1. A white canvas gives kEmptyRect.
RECT FindInked(const Canvas& canvas)
{
    RECT inked = kEmptyRect;
    for (POINT at{0, 0}; at.y < canvas.height; ++at.y) {
        for (at.x = 0; at.x < canvas.width; ++at.x) {
            if (GetPixel(canvas.dc, at.x, at.y) != RGB(255, 255, 255))
                GeoBoundsAddPoints(inked, {&at, 1});
        }
    }
    return inked;
}

// Metafile contexts know such records only from other metafiles.
void PlayRecord(HDC dc, uint16_t function, std::initializer_list<int> words)
{
    // Sizes in metafiles count words of 16 bits. A record with one parameter has 3 + 1 = 4 words,
    // and the whole metafile 9 + 4 + 3 = 16.
    const auto size = uint16_t(kRecordHeadWords + words.size());
    // The head of nine words: type, its own size, version, the size of everything in two words,
    // the number of objects, the largest record in two words, and an unused word.
    std::vector<uint16_t> metafile{1, 9, 0x300, uint16_t(9 + size + 3), 0, 0, size, 0, 0};
    metafile.insert(metafile.end(), {size, 0, function});
    // Each int is cut to 16 bits, so -100 is stored as 0xFF9C and read back as -100. Values have
    // to fit into 16 bits.
    metafile.insert(metafile.end(), words.begin(), words.end());
    // The record that ends every metafile: three words long, with function 0.
    metafile.insert(metafile.end(), {3, 0, 0});
    const HMETAFILE made = SetMetaFileBitsEx(uint32_t(2 * metafile.size()),
                                             reinterpret_cast<const uint8_t*>(metafile.data()));
    // Played into a context that records, the record becomes part of the new metafile. If this
    // fails, ASSERT_TRUE leaves just this helper, and the caller goes on.
    ASSERT_TRUE(PlayMetaFile(dc, made));
    DeleteMetaFile(made);
}

// The records hold their parameters in reverse, so the box goes in from bottom to left.
void Clip(HDC dc, uint16_t function, const RECT& box)
{
    PlayRecord(dc, function, {box.bottom, box.right, box.top, box.left});
}

// Some of an image of four columns and three rows, the lowest one first.
void Stretch(HDC dc, const RECT& to, const RECT& part, uint32_t operation, bool isMask = false,
             bool isNegative = false)
{
    // In bitmaps of 32 bits the lowest byte is blue, so the first pixel is blue and the third red,
    // unlike in a COLORREF. The black ones are the holes when the image is used with its mask.
    constexpr COLORREF kImage[] = {0x0000FF, 0x00FF00, 0xFF0000, 0, 0, 0xFF00FF,
                                   0x808080, 0,        0,        0, 0, 0x00FFFF};
    // A positive height means that the rows run from the bottom up.
    BITMAPINFO info{{40, 4, 3, 1, 32, BI_RGB, 0, 0, 0, 0, 0}, {}};
    COLORREF pixels[12];
    std::ranges::transform(kImage, pixels, [=](COLORREF color) {
        // The mask is white where the image is black and black where it has a colour: SRCAND with
        // it keeps the ground in the holes and clears the rest for the image. The negative of both
        // works with SRCPAINT and then SRCAND: 0x0000FF has the mask 0 and the negatives 0xFFFFFF
        // and 0xFFFF00.
        const COLORREF shown = !isMask ? color : color == 0 ? 0xFFFFFF : 0;
        return isNegative ? shown ^ 0xFFFFFF : shown;
    });
    // Where right is less than left, the width is negative and mirrors the image. This holds for
    // the target as for the part of the source.
    StretchDIBits(dc, to.left, to.top, to.right - to.left, to.bottom - to.top, part.left, part.top,
                  part.right - part.left, part.bottom - part.top, pixels, &info, DIB_RGB_COLORS,
                  operation);
}

// Gives every drawing the same window, from -100 to 900, so that figures between 0 and 800 keep
// clear of the edges. On the 400 pixels of Compare a unit is 0.4 of a pixel, and the pen of 30
// units is 12 pixels wide. The caller gets the handle and has to see to its deletion.
HMETAFILE Record(void (*draw)(HDC dc))
{
    const HDC dc = CreateMetaFileA(nullptr);
    SetMapMode(dc, MM_ANISOTROPIC);
    SetWindowOrgEx(dc, -100, -100, nullptr);
    SetWindowExtEx(dc, 1000, 1000, nullptr);
    const LOGPEN wide{PS_SOLID, {30, 0}, RGB(0, 0, 160)};
    const HGDIOBJ brush = CreateSolidBrush(RGB(200, 40, 40)), pen = CreatePenIndirect(&wide);
    SelectObject(dc, brush);
    SelectObject(dc, pen);
    draw(dc);
    const HMETAFILE metafile = CloseMetaFile(dc);
    // These stay selected while the figure is drawn, and go once the recording is closed. A figure
    // that selects objects of its own selects a stock object before it deletes them.
    DeleteObject(brush);
    DeleteObject(pen);
    return metafile;
}

} // namespace

// Each case is one function that draws into the recording context, with the brush and the pen of
// Record selected. The functions capture nothing, so that they can stand in a constexpr table as
// plain pointers.
TEST_F(ConvertedMetafiles, ShowWhatAPlayerShows)
{
    constexpr struct {
        const char* name;
        void (*draw)(HDC dc);
    } cases[] = {
        {"box", [](HDC dc) { Rectangle(dc, 0, 100, 700, 300); }},
        {"box with round corners",
         [](HDC dc) {
             // Without a pen only the filled shape counts: first with corners as wide as high,
             // then with flat ones, 500 by 100.
             SelectObject(dc, GetStockObject(NULL_PEN));
             RoundRect(dc, 0, 100, 700, 400, 300, 300);
             RoundRect(dc, 0, 500, 700, 800, 500, 100);
         }},
        {"ellipse", [](HDC dc) { Ellipse(dc, 0, 100, 700, 400); }},
        {"arc", [](HDC dc) { Arc(dc, 0, 100, 700, 600, 700, 100, 0, 200); }},
        {"pie", [](HDC dc) { Pie(dc, 0, 100, 700, 600, 700, 100, 0, 200); }},
        {"chord", [](HDC dc) { Chord(dc, 0, 100, 700, 600, 700, 100, 0, 200); }},
        {"star with a hole",
         [](HDC dc) {
             // The outline crosses itself, and contexts fill by the alternate rule unless told
             // otherwise. From (400, 600) a ray to the right meets the outline at x = 512 and 600,
             // an even number, so the middle stays bare.
             const POINT star[] = {{0, 800}, {800, 800}, {100, 100}, {400, 900}, {700, 100}};
             SelectObject(dc, GetStockObject(NULL_PEN));
             Polygon(dc, star, 5);
         }},
        {"lines from place to place",
         [](HDC dc) {
             MoveToEx(dc, 0, 0, nullptr);
             // Each line starts where the last one ended, so the second one runs from (700, 100),
             // and a lost position would move it.
             LineTo(dc, 700, 100);
             LineTo(dc, 0, 700);
         }},
        {"dashes from the start of their lines",
         [](HDC dc) {
             // With a width of 0 the pen is one pixel wide at any scale, which styled pens have to
             // be to show their dashes.
             const LOGPEN pen{PS_DASH, {0, 0}, RGB(0, 0, 160)};
             const HPEN dashed = CreatePenIndirect(&pen);
             SelectObject(dc, dashed);
             SetBkMode(dc, TRANSPARENT);
             for (int y = 0; y < 800; y += 50) {
                 MoveToEx(dc, 0, y, nullptr);
                 // All lines start at 0 but end between 500 and 750, so dashes that were counted
                 // from the wrong end would not match.
                 LineTo(dc, 500 + y / 3, y);
             }
             SelectObject(dc, GetStockObject(BLACK_PEN));
             DeleteObject(dashed);
         }},
        {"dots with another colour between them",
         [](HDC dc) {
             const LOGPEN pen{PS_DOT, {0, 0}, RGB(0, 0, 160)};
             const HPEN dotted = CreatePenIndirect(&pen);
             SelectObject(dc, dotted);
             // The background mode is still opaque, so the gaps between the dots get this colour
             // and hide the black box below.
             SetBkColor(dc, RGB(255, 230, 0));
             PatBlt(dc, 0, 0, 800, 200, BLACKNESS);
             for (int y = 0; y < 200; y += 2) { // closer than pixels, and dots beside gaps
                 // Two units are 0.8 of a pixel, so some lines fall on the same row and the later
                 // one covers the earlier. Their starts differ, 0, 14, 28, 42, 6, which puts dots
                 // over gaps.
                 MoveToEx(dc, y * 7 % 50, y, nullptr);
                 LineTo(dc, 800, y);
             }
             SelectObject(dc, GetStockObject(BLACK_PEN));
             DeleteObject(dotted);
         }},
        {"fill without a line", [](HDC dc) { PatBlt(dc, 100, 100, 500, 300, PATCOPY); }},
        {"lines as boxes thinner than a pixel or without a width, and empty boxes before them",
         [](HDC dc) {
             for (int x = 100; x < 800; x += 100)
                 PatBlt(dc, x, 450, 1, 0, PATCOPY);
             // A step of 19 units is 7.6 pixels, so the boxes start at five different fractions of
             // a pixel. One unit is only 0.4 of a pixel wide.
             for (int x = 0; x < 800; x += 19) {
                 PatBlt(dc, x, 0, 1, 400, PATCOPY);
                 PatBlt(dc, x, 500, 0, 300, PATCOPY);
             }
         }},
        {"lines as polygons thinner than a pixel",
         [](HDC dc) {
             SelectObject(dc, GetStockObject(NULL_PEN));
             // The same steps as for the thin boxes, but as polygons that are filled without an
             // outline.
             for (int x = 0; x < 800; x += 19) {
                 const POINT line[] = {{x, 0}, {x + 1, 0}, {x + 1, 800}, {x, 800}};
                 Polygon(dc, line, 4);
             }
         }},
        {"black, white and inverted boxes, and a row of pixels",
         [](HDC dc) {
             PatBlt(dc, 0, 0, 800, 800, PATCOPY);
             PatBlt(dc, 100, 100, 200, 200, BLACKNESS);
             // A record without a bitmap. The operation comes first, its low word before the high
             // one: 0x00FF0062, which is WHITENESS. After the source and an unused word follow
             // height 200, width 200, top 100 and left 400.
             PlayRecord(dc, META_DIBBITBLT, {0x0062, 0x00FF, 0, 0, 0, 200, 200, 100, 400});
             // The order matters, since this works on what is there: black at (250, 250) turns
             // white, and white at (450, 250) turns black.
             PatBlt(dc, 200, 200, 300, 500, DSTINVERT);
             PatBlt(dc, 300, 500, 400, 200, PATINVERT);
             for (int x = 550; x < 750; x += 20)
                 SetPixel(dc, x, 100, 0);
         }},
        {"boxes that darken, lighten, or leave what is there",
         [](HDC dc) {
             constexpr uint32_t kDarken = 0xA000C9, kLighten = 0xFA0089;
             PatBlt(dc, 0, 0, 800, 400, PATCOPY);
             const HBRUSH brush = CreateSolidBrush(RGB(90, 200, 160));
             SelectObject(dc, brush);
             // An AND of brush and ground, as the next one is an OR. On the red of (200, 40, 40)
             // they give (72, 8, 32) and (218, 232, 168). On the white below, the first gives the
             // brush's own colour and the second stays white.
             PatBlt(dc, 0, 0, 300, 800, kDarken);
             PatBlt(dc, 400, 0, 300, 800, kLighten);
             // Operation 0x00AA0029 leaves the target as it is, so this box over everything must
             // not show.
             PlayRecord(dc, META_DIBBITBLT, {0x0029, 0x00AA, 0, 0, 0, 800, 800, 0, 0});
             SelectObject(dc, GetStockObject(WHITE_BRUSH));
             DeleteObject(brush);
         }},
        {"patterns, and a line in one colour of them",
         [](HDC dc) {
             // Each row of eight pixels takes a whole word, as rows of such bitmaps are aligned to
             // 16 bits. The set bits form diagonals.
             constexpr uint16_t kRows[] = {0x11, 0x22, 0x44, 0x88, 0x11, 0x22, 0x44, 0x88};
             const HBITMAP bitmap = CreateBitmap(8, 8, 1, 1, kRows);
             const LOGBRUSH pattern{BS_PATTERN, 0, HandleValue(bitmap)};
             const HBRUSH brush = CreateBrushIndirect(&pattern);
             // A pattern of one bit has no colours of its own: clear bits take the text colour and
             // set bits the background colour, here still white.
             SetTextColor(dc, RGB(0, 90, 0));
             SelectObject(dc, brush);
             Ellipse(dc, 0, 0, 800, 400);
             PatBlt(dc, 0, 500, 800, 300, PATCOPY);
             SelectObject(dc, GetStockObject(WHITE_BRUSH));
             DeleteObject(brush);
             DeleteObject(bitmap);
         }},
        {"figures that are black, or change nothing",
         [](HDC dc) {
             constexpr int kBlack = 1;
             SetROP2(dc, kBlack);
             Rectangle(dc, 0, 0, 800, 400);
             SetROP2(dc, R2_NOP);
             // Covers the black box as well as bare ground, and must change neither.
             Rectangle(dc, 0, 0, 800, 800);
         }},
        {"gradients that invert the area around their figures twice, also from below",
         [](HDC dc) {
             // XOR with the same brush twice restores the ground, but a figure drawn in black
             // between the two takes the brush's colour. In band 1 white goes to (195, 165, 55)
             // and back, while black ends as (60, 90, 200). Four bands thus make a gradient inside
             // the figure.
             const auto invert = [dc](int left, std::initializer_list<int> bands = {0, 1, 2, 3}) {
                 SetROP2(dc, R2_XORPEN);
                 for (const int band : bands) {
                     const HBRUSH brush = CreateSolidBrush(RGB(60 * band, 90, 200));
                     SelectObject(dc, brush);
                     Rectangle(dc, left, 200 * band, left + 400, 200 * band + 200);
                     // Frees the band's brush for deletion, and leaves black selected for the
                     // figure that is drawn next.
                     SelectObject(dc, GetStockObject(BLACK_BRUSH));
                     DeleteObject(brush);
                 }
                 // The figure has to cover the ground, not be mixed with it.
                 SetROP2(dc, R2_COPYPEN);
             };
             const POINT figure[] = {{450, 0}, {780, 300}, {500, 790}, {600, 300}};
             SelectObject(dc, GetStockObject(NULL_PEN));
             invert(0);
             Ellipse(dc, 20, 50, 380, 750);
             invert(0);
             invert(400);
             Polygon(dc, figure, 4);
             // The second pass may run from below, since the order of XORs doesn't change their
             // result.
             invert(400, {3, 2, 1, 0});
         }},
        {"thin areas around a figure that lie one further down the second time",
         [](HDC dc) {
             const HBRUSH brush = CreateSolidBrush(RGB(200, 90, 0));
             SelectObject(dc, GetStockObject(NULL_PEN));
             // The strips start at 100 to 495 the first time and at 105 to 500 the second. Outside
             // the ellipse those in common cancel out, and only the strips at 100 and at 500 stay,
             // inverted once.
             for (const int first : {100, 105}) {
                 SetROP2(dc, R2_XORPEN);
                 SelectObject(dc, brush);
                 for (int top = first; top < first + 400; top += 5)
                     Rectangle(dc, 0, top, 800, top + 5);
                 SetROP2(dc, R2_COPYPEN);
                 SelectObject(dc, GetStockObject(BLACK_BRUSH));
                 // Drawn between the two passes, so that the second one gives its black the colour
                 // of the brush.
                 if (first == 100) Ellipse(dc, 100, 150, 700, 450);
             }
             DeleteObject(brush);
         }},
        {"areas that are inverted once, with black figures between them",
         [](HDC dc) {
             // On black, XOR gives the brush's own colour, so one pass is enough to show red
             // areas.
             PatBlt(dc, 0, 0, 800, 800, BLACKNESS);
             SelectObject(dc, GetStockObject(NULL_PEN));
             for (int top = 0; top < 800; top += 200) {
                 SetROP2(dc, R2_XORPEN);
                 Rectangle(dc, 0, top, 800, top + 150);
                 SetROP2(dc, R2_COPYPEN);
                 // Keeps the red brush of Record to select it again after the ellipse, as the next
                 // area needs it.
                 const HGDIOBJ brush = SelectObject(dc, GetStockObject(BLACK_BRUSH));
                 Ellipse(dc, 100, top + 20, 300, top + 120);
                 SelectObject(dc, brush);
             }
         }},
        {"lines inside their frame",
         [](HDC dc) {
             // Such a line lies wholly within its figure. The box of 300 keeps 300 - 2 * 100 = 100
             // units of fill, where a common pen would reach 50 units out on each side.
             const LOGPEN pen{PS_INSIDEFRAME, {100, 0}, RGB(0, 0, 160)};
             const HPEN inside = CreatePenIndirect(&pen);
             SelectObject(dc, inside);
             Rectangle(dc, 0, 0, 300, 800);
             Ellipse(dc, 350, 0, 800, 800);
             SelectObject(dc, GetStockObject(BLACK_PEN));
             DeleteObject(inside);
         }},
        {"white words on dark ground",
         [](HDC dc) {
             const HFONT font = CreateFontA(-300, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Arial");
             SelectObject(dc, font);
             SetTextColor(dc, RGB(255, 255, 255));
             SetBkColor(dc, RGB(0, 0, 90));
             ExtTextOutA(dc, 0, 0, 0, nullptr, "HELLO", 5, nullptr);
             // The first text fills its ground with the dark colour, since the mode is opaque at
             // the start. From here on the letters stand alone.
             SetBkMode(dc, TRANSPARENT);
             SetTextColor(dc, 0);
             ExtTextOutA(dc, 0, 450, 0, nullptr, "HELLO", 5, nullptr);
             SelectObject(dc, GetStockObject(SYSTEM_FONT));
             DeleteObject(font);
         }},
        {"narrow letters with places of their own, underlined on one ground",
         [](HDC dc) {
             const HFONT font = CreateFontA(-150, 45, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, "Arial");
             // One advance for each character, in place of those of the font. In the second list
             // the space goes back by as much as the a went forward.
             const int32_t wide[] = {160, 100, 160, 60, 140, 60, 130}, back[] = {150, -150, 0, 300};
             SelectObject(dc, font);
             SetBkColor(dc, RGB(255, 230, 0));
             ExtTextOutA(dc, 0, 0, 0, nullptr, "f(x) = ", 7, wide);
             SetTextAlign(dc, TA_RIGHT | TA_BASELINE);
             // The advances add up to 300, so the text that ends at 850 starts at 550. The a and
             // the b both stand there, one over the other.
             ExtTextOutA(dc, 850, 500, 0, nullptr, "a b\n", 4, back);
             // This also takes back TA_BASELINE, so 600 is the top of the next text, not its
             // baseline.
             SetTextAlign(dc, TA_CENTER);
             PlayRecord(dc, META_SETTEXTCHAREXTRA, {50});
             ExtTextOutA(dc, 400, 600, 0, nullptr, "wide", 4, nullptr);
             SelectObject(dc, GetStockObject(SYSTEM_FONT));
             DeleteObject(font);
         }},
        {"a letter of its natural width, stretched with its page",
         [](HDC dc) {
             const HFONT font = CreateFontA(-500, 221, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Arial");
             // Half the window on the same viewport doubles the width of all that follows, but not
             // its height. The letter has to be stretched with it, although 221 is the natural
             // width of a font of this height.
             SetWindowExtEx(dc, 500, 1000, nullptr);
             SelectObject(dc, font);
             ExtTextOutA(dc, 0, 0, 0, nullptr, "H", 1, nullptr);
             SelectObject(dc, GetStockObject(SYSTEM_FONT));
             DeleteObject(font);
         }},
        {"box filled by a text without letters",
         [](HDC dc) {
             const RECT box{100, 200, 800, 600};
             SetBkColor(dc, RGB(0, 90, 0));
             // There are no letters to draw, but ETO_OPAQUE still fills the box with the
             // background colour.
             ExtTextOutA(dc, 0, 0, ETO_OPAQUE, &box, nullptr, 0, nullptr);
         }},
        {"clips within clips, until they are taken back",
         [](HDC dc) {
             Ellipse(dc, 0, 0, 300, 300);
             SaveDC(dc);
             Clip(dc, META_INTERSECTCLIPRECT, {100, 100, 800, 500});
             Ellipse(dc, 0, 0, 600, 600);
             SetWindowExtEx(dc, 500, 500, nullptr);
             // In this window a unit is 0.8 of a pixel. The box, given with its sides swapped,
             // reaches from pixel 160 to 320 across and from 80 to 320 down. That is 300 to 700 by
             // 100 to 700 in the usual window.
             Clip(dc, META_INTERSECTCLIPRECT, {300, 300, 100, 0});
             // The clip stays where it is on the device when the window changes. Together with the
             // first one it now leaves 300 to 700 by 100 to 500 for the fill.
             SetWindowExtEx(dc, 1000, 1000, nullptr);
             PatBlt(dc, 0, 0, 800, 800, PATCOPY);
             // Has nothing in common with the clip so far, so the next ellipse must not show at
             // all.
             Clip(dc, META_INTERSECTCLIPRECT, {0, 700, 800, 800});
             Ellipse(dc, 0, 0, 800, 800);
             // Takes back all clips since SaveDC, so the following ellipse is whole.
             RestoreDC(dc, -1);
             Ellipse(dc, 500, 500, 800, 800);
             Clip(dc, META_INTERSECTCLIPRECT, {0, 0, 10, 10});
             // Selecting no region removes the clip, here the small box of the line before.
             PlayRecord(dc, META_SELECTCLIPREGION, {0});
             Ellipse(dc, 500, 0, 800, 300);
         }},
        {"everything but two boxes, also what is inverted",
         [](HDC dc) {
             Clip(dc, META_EXCLUDECLIPRECT, {100, 200, 400, 600});
             // Overlaps the first box, so what is left out is the union of both, for the ellipse
             // and for the inversions that follow.
             Clip(dc, META_EXCLUDECLIPRECT, {300, 400, 600, 700});
             Ellipse(dc, 0, 0, 800, 800);
             PatBlt(dc, 0, 50, 600, 700, DSTINVERT);
             PatBlt(dc, 650, 50, 100, 700, DSTINVERT);
         }},
        {"a text in a box that is too small",
         [](HDC dc) {
             const HFONT font = CreateFontA(-400, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Arial");
             const RECT box{200, 200, 600, 350};
             SelectObject(dc, font);
             SetBkColor(dc, RGB(0, 90, 0));
             // The text starts at (0, 0), outside the box. Only the part of its letters and its
             // ground within the box may show.
             ExtTextOutA(dc, 0, 0, ETO_CLIPPED, &box, "HELLO", 5, nullptr);
             SelectObject(dc, GetStockObject(SYSTEM_FONT));
             DeleteObject(font);
         }},
        {"an image that a mask cuts out",
         [](HDC dc) {
             PatBlt(dc, 0, 300, 800, 200, PATCOPY);
             // The mask has to come first: it blackens the places of the coloured pixels, which
             // SRCPAINT then fills. Black pixels of the image change nothing there, so the ground
             // shows through.
             Stretch(dc, {0, 0, 800, 600}, {0, 0, 4, 3}, SRCAND, true);
             Stretch(dc, {0, 0, 800, 600}, {0, 0, 4, 3}, SRCPAINT);
         }},
        {"an image that many boxes cut out",
         [](HDC dc) {
             constexpr int kSide = 200, kUnits = 4; // of a pixel
             const BITMAPINFO info{{40, kSide, kSide, 1, 24, BI_RGB, 0, 0, 0, 0, 0}, {}};
             // A row has 3 * 200 = 600 bytes, a multiple of four, and so needs no padding.
             const std::vector<uint8_t> pixels(size_t{3} * kSide * kSide, 100);
             for (int y = 0; y < kSide; ++y) { // to a triangle
                 // Cuts one row of image pixels from the left: all 800 units for y = 0, 400 for y
                 // = 100 and 4 for y = 199. A triangle at the lower right is left, by 200 clips.
                 const int top = y * kUnits, left = (kSide - y) * kUnits;
                 Clip(dc, META_EXCLUDECLIPRECT, {0, top, left, top + kUnits});
             }
             StretchDIBits(dc, 0, 0, 800, 800, 0, 0, kSide, kSide, pixels.data(), &info,
                           DIB_RGB_COLORS, SRCCOPY);
         }},
        {"a brush through the holes of an image",
         [](HDC dc) {
             // Where the image is black, this puts the brush; where it is white, the ground stays.
             constexpr uint32_t kBrushWhereBlack = 0xB8074A;
             // BITMAPINFO has room for one colour, but an image of one bit needs two, so they
             // follow the head here.
             struct {
                 BITMAPINFOHEADER head{40, 4, 2, 1, 1, BI_RGB, 0, 0, 0, 0, 0};
                 COLORREF colors[2] = {0, 0xFFFFFF};
             } info;
             // The upper four bits of the first byte are the pixels, 0101 in the lower row and
             // 1010 in the upper one. So in the upper row the first and third columns keep the
             // ground, and the second and fourth get the brush.
             const uint32_t rows[] = {0x50, 0xA0};
             PatBlt(dc, 0, 0, 800, 400, BLACKNESS);
             StretchDIBits(dc, 0, 0, 800, 800, 0, 0, 4, 2, rows,
                           reinterpret_cast<const BITMAPINFO*>(&info), DIB_RGB_COLORS,
                           kBrushWhereBlack);
         }},
        {"a brush mixed with images",
         [](HDC dc) {
             // The first is an AND of image and brush, whatever the ground. The second is an OR of
             // the brush, the ground and the inverted image, so it leaves the white half white.
             constexpr uint32_t kBoth = 0xC000CA, kEither = 0xFB0A09;
             PatBlt(dc, 0, 0, 400, 800, BLACKNESS);
             Stretch(dc, {0, 0, 800, 400}, {0, 0, 4, 3}, kBoth);
             Stretch(dc, {0, 400, 800, 800}, {0, 0, 4, 3}, kEither);
         }},
        {"parts of an image, mirrored, and with less of it than was asked for",
         [](HDC dc) {
             Stretch(dc, {0, 0, 400, 400}, {0, 1, 2, 3}, SRCCOPY);
             // The target runs from 800 back to 400, which mirrors the image. The next one is
             // mirrored by its source instead, from column 4 back to 1.
             Stretch(dc, {800, 0, 400, 400}, {0, 0, 3, 2}, SRCCOPY);
             Stretch(dc, {0, 400, 400, 800}, {4, 0, 1, 3}, SRCCOPY);
             // Asks for four columns from -2 and four rows from -1. Of these the image has columns
             // 0 and 1 and its three rows.
             Stretch(dc, {400, 400, 800, 800}, {-2, -1, 2, 3}, SRCCOPY);
         }},
        {"a bitmap with less of it than was asked for",
         [](HDC dc) {
             const HDC source = CreateCompatibleDC(nullptr);
             const HBITMAP bitmap = CreateBitmap(4, 4, 1, 32, nullptr);
             SelectObject(source, bitmap);
             // Starts one row above the bitmap, so three of the four rows exist; the next call
             // starts at row 2 and finds two.
             StretchBlt(dc, 0, 0, 400, 600, source, 0, -1, 4, 4, SRCCOPY);
             StretchBlt(dc, 400, 0, 400, 600, source, 0, 2, 4, 4, SRCCOPY);
             // The bitmap is still selected here, so its context has to go before it can be
             // deleted.
             DeleteDC(source);
             DeleteObject(bitmap);
         }},
        {"what was selected before",
         [](HDC dc) {
             SaveDC(dc);
             SelectObject(dc, GetStockObject(BLACK_BRUSH));
             SelectObject(dc, GetStockObject(NULL_PEN));
             // Moves the origin from -100 to -500, so the box starts at pixel 200 and not at 40.
             OffsetWindowOrgEx(dc, -400, 0, nullptr);
             Rectangle(dc, 0, 100, 300, 300);
             // Brings back the red brush, the wide pen and the old origin at once. Any of them
             // that was lost would show in the next box.
             RestoreDC(dc, -1);
             Rectangle(dc, 0, 500, 300, 800);
         }},
    };
    for (const auto& figure : cases) {
        SCOPED_TRACE(figure.name);
        const HMETAFILE metafile = Record(figure.draw);
        const COMPARISON result = Compare(metafile, {2000, 2000});
        // Must hold for the next line to mean anything, since zeros from a failed conversion would
        // satisfy that one.
        EXPECT_GT(result.inked, 1000);
        // A hundredth of the inked pixels may differ: 50 of 5000.
        EXPECT_LE(result.different, result.inked / 100);
        DeleteMetaFile(metafile);
    }
}

TEST_F(ConvertedMetafiles, ShowPicturesInImagesAndMetafiles)
{
    constexpr int kSide = 100;
    constexpr double kPixelsPerUnit = kSide / 20000.0;
    // In the window from -100 to 900 the box covers pixels 20 to 80 of the 100, so the pixel at 50
    // lies well inside its fill.
    CMetafilePicture picture(Record([](HDC dc) { Rectangle(dc, 100, 100, 700, 700); }),
                             {2000, 2000}, {0, 0, 20000, 20000});
    CRasterRenderContext image(RasterMake(kSide, kSide, 24));
    SetScale(image, kPixelsPerUnit);
    EXPECT_TRUE(picture.Draw(image, 0));
    EXPECT_EQ(ColorToColorRef(RasterGetPixel(image.GetImage(), {50, 50})), RGB(200, 40, 40));

    CMetafileRenderContext recording(nullptr);
    SetScale(recording, kPixelsPerUnit);
    EXPECT_TRUE(picture.Draw(recording, 0));
    // The metafile is taken out of the context, and the test deletes it.
    const HMETAFILE recorded = recording.DetachMetafile();
    const Canvas canvas(kSide, kSide);
    PlayMetaFile(canvas.dc, recorded);
    EXPECT_EQ(GetPixel(canvas.dc, 50, 50), RGB(200, 40, 40));
    DeleteMetaFile(recorded);
}

// Turned, and recorded and then made smaller: a third of a pixel high, and 70 pixels long.
TEST_F(ConvertedMetafiles, KeepLinesThatAreThinBoxesAndPolygons)
{
    constexpr int kSide = 100, kUnits = 20000;
    constexpr double kScale = double(kSide) / kUnits;
    // In the window of 1000 units, shown on 100 pixels, 700 units are 70 pixels and 3 are 0.3 of
    // one. The second line is a little slanted, by 60 units.
    constexpr void (*kLines[])(HDC) = {[](HDC dc) { PatBlt(dc, 0, 0, 700, 3, PATCOPY); },
                                       [](HDC dc) {
                                           const POINT line[] = {
                                               {0, 0}, {700, 60}, {700, 63}, {0, 3}};
                                           SelectObject(dc, GetStockObject(NULL_PEN));
                                           Polygon(dc, line, 4);
                                       }};
    // The two kinds take turns, so each is tried at ten places, a tenth of a pixel apart.
    for (int i = 0; i < 20; ++i) {
        const int top = 8000 + 10 * i; // by twentieths of a pixel
        CMetafilePicture picture(Record(kLines[i % 2]), {1000, 1000},
                                 {0, top, kUnits, top + kUnits});
        const auto draw = [&picture](HDC dc, const AFFINEMATRIX& view) {
            CDCRenderContext context(dc);
            context.SetWorldMatrix(view);
            EXPECT_TRUE(picture.Draw(context, 0));
        };
        const Canvas turned(kSide, kSide), small(kSide, kSide);
        // Turns by an angle with the cosine 0.8 and the sine 0.6. The straight line then spans 70
        // * 0.8 = 56 columns, the slanted one 56 + 6 * 0.6 = 59.6. With one pixel in each column
        // this falls between 55 and 62.
        draw(turned.dc, {0.8 * kScale, -0.6 * kScale, 0.6 * kScale, 0.8 * kScale, 0, 20});
        const HDC recording = CreateMetaFileA(nullptr);
        // Recorded ten times as large, the line is 3 pixels high. Play then maps 1000 units to 100
        // pixels, which leaves 0.3.
        draw(recording, {10 * kScale, 0, 0, 10 * kScale, 0, 0});
        const HMETAFILE recorded = CloseMetaFile(recording);
        Play(small.dc, recorded, {10 * kSide, 10 * kSide}, {kSide, kSide});
        DeleteMetaFile(recorded);
        const auto countInked = [](const Canvas& canvas) {
            return std::ranges::count(canvas.Picture(), '?');
        };
        EXPECT_GE(countInked(turned), 55) << top;
        EXPECT_LE(countInked(turned), 62) << top;
        // Fewer than 70 would mean gaps in the line, and many more a line that is two pixels thick
        // in places.
        EXPECT_GE(countInked(small), 70) << top;
        EXPECT_LE(countInked(small), 71) << top;
    }
}

TEST_F(ConvertedMetafiles, HaveNoGapsBetweenBoxesThatTouch)
{
    constexpr SIZE kExtents{1000, 1000};
    constexpr int kUnits = 10; // of drawings in one of the extents
    const HMETAFILE bands = Record([](HDC dc) {
        // A hundred boxes, each starting where the last one ends, from 0 to the right edge of the
        // window at 900. They start at -100, so they also cover the single row of pixels that is
        // looked at below.
        for (int x = 0; x < 900; x += 9)
            PatBlt(dc, x, -100, 9, 1000, PATCOPY);
    });
    const CSymbolRef group = ImpConvertMetafile(bands, kExtents, kExtents, false);
    ASSERT_TRUE(group);
    // The boxes are 2.7 pixels wide at first and 7.2 at the end, so their edges fall on many
    // fractions of a pixel.
    for (int width = 300; width < 800; width += 7) {
        const Canvas canvas(width, 1);
        Draw(canvas.dc, *group, double(width) / kUnits / kExtents.cx);
        const std::string row = canvas.Picture();
        // From the first inked pixel on, no bare one may follow. The tenth of the row before the
        // boxes is bare and not looked at.
        EXPECT_EQ(row.find('.', row.find('?')), row.npos) << width << ' ' << row;
    }
    DeleteMetaFile(bands);
}

// A pixel high and 70 pixels long.
TEST_F(ConvertedMetafiles, ShowThinBoxesOnePixelWideHoweverTheyAreTurned)
{
    constexpr int kSide = 100, kUnits = 20000;
    constexpr double s = double(kSide) / kUnits;
    // As it stands, mirrored, turned by half and by a quarter each way. The shifts by 100 bring
    // the picture back onto the canvas.
    const AFFINEMATRIX views[] = {{s, 0, 0, s, 0, 0},
                                  {-s, 0, 0, s, 100, 0},
                                  {-s, 0, 0, -s, 100, 100},
                                  {0, s, -s, 0, 100, 0},
                                  {0, -s, s, 0, 0, 100}};
    const auto countInked = [](const Canvas& canvas) {
        const auto isInked = [](char letter) { return letter != '.' && letter != '\n'; };
        return std::ranges::count_if(canvas.Picture(), isInked);
    };
    for (int top = 8000; top < 8200; top += 20) { // by tenths of a pixel
        const RECT place{0, top, kUnits, top + kUnits};
        const HMETAFILE fine = Record([](HDC dc) { PatBlt(dc, 0, 0, 700, 10, PATCOPY); });
        // The same picture with units ten times as large, so the box is just one unit high.
        const HMETAFILE coarse = Record([](HDC dc) { // which some programs draw by lines, too
            SetWindowOrgEx(dc, -10, -10, nullptr);
            SetWindowExtEx(dc, 100, 100, nullptr);
            PatBlt(dc, 0, 0, 70, 1, PATCOPY);
            SelectObject(dc, GetStockObject(BLACK_PEN));
            // Runs from the starting position (0, 0) and leaves out its last point, so it stays
            // within the box and must not add to the 70 pixels.
            LineTo(dc, 69, 0);
        });
        CMetafilePicture pictures[] = {{fine, {1000, 1000}, place}, {coarse, {100, 100}, place}};
        for (CMetafilePicture& picture : pictures) {
            for (const AFFINEMATRIX& view : views) {
                const Canvas shown(kSide, kSide);
                CDCRenderContext context(shown.dc);
                context.SetWorldMatrix(view);
                EXPECT_TRUE(picture.Draw(context, 0));
                EXPECT_EQ(countInked(shown), 70) << top << ' ' << view.a << ' ' << view.b;
            }
        }
    }
}

// Whose pixels are finer than those of screens.
TEST_F(ConvertedMetafiles, KeepDashesInMetafiles)
{
    constexpr int32_t kSide = 25400;
    CMetafilePicture picture(Record([](HDC dc) {
                                 // Pens with a style that are wider than a pixel may come out
                                 // solid, and 0.2 mm is more than a pixel where there are many to
                                 // an inch.
                                 const LOGPEN pen{PS_DOT, {8, 0}, 0}; // 0.2 mm
                                 SelectObject(dc, CreatePenIndirect(&pen));
                                 MoveToEx(dc, -100, 400, nullptr);
                                 LineTo(dc, 900, 400);
                             }),
                             {2540, 2540}, {0, 0, kSide, kSide});
    CMetafileRenderContext recording(nullptr);
    // The picture is 2540 extents, or one inch, wide, so as many pixels as the device has in an
    // inch show all of it.
    const int32_t resolution = recording.GetDevice()->info.logPixelsX;
    SetScale(recording, double(resolution) / kSide);
    EXPECT_TRUE(picture.Draw(recording, 0));
    const HMETAFILE recorded = recording.DetachMetafile();
    const Canvas canvas(resolution, resolution);
    PlayMetaFile(canvas.dc, recorded);
    DeleteMetaFile(recorded);
    int bare = 0;
    for (int x = 0; x < resolution; ++x)
        bare += GetPixel(canvas.dc, x, resolution / 2) == RGB(255, 255, 255);
    // A solid line would leave none bare.
    EXPECT_GT(bare, resolution / 3);
}

// A bar on the left, twice as wide as it was drawn: as it stands, turned to the top, mirrored and
// in an envelope that is half as high. Drawn whole or cut off a box; played and recorded, at ten
// pixels for a thousand units.
TEST_F(ConvertedMetafiles, TurnWithTheirPictures)
{
    constexpr int kSide = 100;
    constexpr DPOINT kCentre{7000, 5000};
    // The bar is a quarter of the window's width, so 1000 of the 4000 units of its place, or
    // pixels 50 to 60. The second one has the same shape, but only by its clip.
    constexpr void (*kBars[])(HDC) = {[](HDC dc) { PatBlt(dc, -100, -100, 250, 1000, PATCOPY); },
                                      [](HDC dc) {
                                          Clip(dc, META_INTERSECTCLIPRECT, {-100, -100, 150, 900});
                                          PatBlt(dc, -100, -100, 1000, 1000, PATCOPY);
                                      }};
    constexpr struct {
        ANGLE10 angle;
        double stretch;
        bool isInEnvelope;
        RECT bar; // in pixels
    } cases[] = {{0, 1, false, {50, 30, 60, 70}},
                 {2700, 1, false, {50, 30, 90, 40}},
                 {0, -1, false, {80, 30, 90, 70}},
                 {0, 1, true, {50, 30, 60, 50}}};
    constexpr RECT kPlace{5000, 3000, 9000, 7000};
    XFORMENTRY envelope;
    MESHWARP& mesh = envelope.meshes.meshes.emplace_back();
    MeshInit(mesh, kPlace, 1, 1, false);
    // Halves the heights and keeps the top in place: 3000 goes to 3000 * 0.5 + 1500 = 3000, and
    // 7000 to 5000.
    MeshTransformGrid(mesh, AFFINEMATRIX(1, 0, 0, 0.5, 0, 1500));
    for (const auto& view : cases) {
        for (const auto drawBar : kBars) {
            const CSymbolRef symbol = MakeRef<CEmbeddedSymbol>(
                new CMetafilePicture(Record(drawBar), {1000, 2000}, kPlace));
            // The envelope is made for the place of the picture as it stands, so it is set before
            // the symbol is turned or mirrored.
            if (view.isInEnvelope) symbol->SetTransform(envelope);
            // Angles are in tenths of a degree: 2700 brings the left side to the top. The turn and
            // the stretch keep the centre of the place where it is.
            symbol->Rotate(kCentre, view.angle);
            symbol->Scale(kCentre, view.stretch, 1);
            EXPECT_NEAR(symbol->GetBounds().bottom, view.isInEnvelope ? 5000 : 7000, 10);
            const Canvas direct(kSide, kSide), played(kSide, kSide);
            Draw(direct.dc, *symbol, 0.01);
            CMetafileRenderContext recording(nullptr);
            SetScale(recording, 0.01);
            EXPECT_TRUE(symbol->Draw(recording, 0));
            const HMETAFILE metafile = recording.DetachMetafile();
            PlayMetaFile(played.dc, metafile);
            DeleteMetaFile(metafile);
            for (const Canvas* canvas : {&direct, &played}) {
                const RECT inked = FindInked(*canvas);
                EXPECT_NEAR(inked.left, view.bar.left, 1);
                EXPECT_NEAR(inked.top, view.bar.top, 1);
                // FindInked gives the last inked pixel, one less than the end of the bar.
                EXPECT_NEAR(inked.right, view.bar.right - 1, 1);
                EXPECT_NEAR(inked.bottom, view.bar.bottom - 1, 1);
            }
        }
    }
}

// Other players find the mask of an image only right before it: not where both are in pieces.
TEST_F(ConvertedMetafiles, RecordTurnedIconsWithoutMasks)
{
    constexpr int kSide = 100, kPixel = 20; // of the images
    constexpr RECT kPlace{0, 0, 10000, 10000}, kWhole{0, 0, 4, 3}, kBox{0, 0, 800, 600};
    constexpr struct {
        RECT mask, image;                         // the parts that are shown
        bool hasHole, isIcon, isNegative = false; // clear in white
    } cases[] = {{kWhole, kWhole, false, true},
                 {kWhole, kWhole, false, true, true},
                 {kWhole, kWhole, true, true},
                 {{2, 1, 4, 2}, {2, 0, 4, 1}, false, true},
                 {{2, 1, 4, 2}, {0, 0, 2, 1}, false, false}}; // inverts what lies below
    // In the fourth case the mask is black and white, and the image red and black, so colour falls
    // just where the mask clears. In the last one the image is blue and green; its green meets
    // white in the mask and is mixed with the ground, so that pair can't be replaced by a clear
    // image.
    for (const auto& [mask, image, hasHole, isIcon, isNegative] : cases) {
        const HDC recorder = CreateMetaFileA(nullptr);
        SetWindowExtEx(recorder, 1000, 1000, nullptr);
        // Black and white ground under the image, so that holes and inversions show.
        PatBlt(recorder, 0, 0, 400, 1000, BLACKNESS);
        // Just one pixel of the image, of 200 units, which is left out of both the mask and the
        // image.
        if (hasHole) Clip(recorder, META_EXCLUDECLIPRECT, {200, 200, 400, 400});
        Stretch(recorder, kBox, mask, isNegative ? SRCPAINT : SRCAND, true, isNegative);
        // After the mask cleared its place, XOR puts in the colours as they are. For the
        // negatives, SRCPAINT whitens the place and SRCAND takes from it.
        Stretch(recorder, kBox, image, isNegative ? SRCAND : SRCINVERT, false, isNegative);
        const HMETAFILE icon = CloseMetaFile(recorder);
        const Canvas upright(kSide, kSide), turned(kSide, kSide), played(kSide, kSide);
        // The upright picture as a player shows it is the measure for both turned ones.
        Play(upright.dc, icon, {1000, 1000}, {kSide, kSide});

        const auto symbol =
            MakeRef<CEmbeddedSymbol>(new CMetafilePicture(icon, {1000, 1000}, kPlace));
        symbol->Rotate({5000, 5000}, 900);
        Draw(turned.dc, *symbol, 0.01);
        const HDC again = CreateMetaFileA(nullptr);
        Draw(again, *symbol, 0.01);
        const HMETAFILE recorded = CloseMetaFile(again);
        PlayMetaFile(played.dc, recorded);
        // Looks at the middle of each image pixel, at 10, 30, 50, 70 and 90, away from edges that
        // may be rounded.
        for (int x = kPixel / 2; x < kSide; x += kPixel) {
            for (int y = kPixel / 2; y < kSide; y += kPixel) {
                const COLORREF wanted = GetPixel(upright.dc, x, y);
                // A quarter turn takes (x, y) to (y, 99 - x): what was at (10, 30) is now at (30,
                // 89).
                EXPECT_EQ(GetPixel(turned.dc, y, kSide - 1 - x), wanted) << x << ' ' << y;
                EXPECT_EQ(GetPixel(played.dc, y, kSide - 1 - x), wanted) << x << ' ' << y;
            }
        }
        bool hasMask = false;
        const auto look = [](HDC, HANDLETABLE*, METARECORD* record, int, LPARAM found) {
            // The operation is the record's first parameter, low word first, so the low word of
            // SRCAND tells a mask.
            const bool isMask =
                record->rdFunction == META_STRETCHDIB && record->rdParm[0] == uint16_t(SRCAND);
            if (isMask) *reinterpret_cast<bool*>(found) = true;
            // Anything but 0 goes on with the next record.
            return 1;
        };
        EnumMetaFile(played.dc, recorded, look, LPARAM(&hasMask));
        // An icon must be recorded without a mask, and the pair that inverts its ground must still
        // have one.
        EXPECT_NE(hasMask, isIcon);
        DeleteMetaFile(recorded);
    }
}

TEST_F(ConvertedMetafiles, PrintPhotographsAsDotsWhereThereIsOnlyBlackInk)
{
    constexpr int kSide = 100;
    CMetafilePicture picture(Record([](HDC dc) {
                                 const BITMAPINFO info{{40, 1, 1, 1, 32, BI_RGB, 0, 0, 0, 0, 0},
                                                       {}};
                                 constexpr uint32_t kGrey = 0x646464;
                                 StretchDIBits(dc, -100, -100, 1000, 1000, 0, 0, 1, 1, &kGrey,
                                               &info, DIB_RGB_COLORS, SRCCOPY);
                             }),
                             {1000, 1000}, {0, 0, 10000, 10000});
    const DEVICEDESCRIPTION description = DescribeDevice(DT_RASPRINTER, {kSide, kSide}, 300, 1);
    const HDC printer = CreateDescribedDC(&description);
    {
        // The context ends with this block, before the pixels are read and the device is deleted.
        CDCRenderContext context(printer);
        SetScale(context, 0.01);
        EXPECT_TRUE(picture.Draw(context, 0));
    }
    int black = 0;
    for (int i = 0; i < kSide * kSide; ++i)
        black += GetPixel(printer, i % kSide, i / kSide) == RGB(0, 0, 0);
    // Grey 100 of 255 lacks 155 / 255 of the light, so about 61 of a hundred dots have to be
    // black.
    EXPECT_NEAR(black * 100 / (kSide * kSide), 60, 5);
    DeleteDC(printer);
}

// Thin strokes, which fall to dots where a metafile is played, hold together.
TEST_F(ConvertedMetafiles, ShowTheClipArtOfOthers)
{
    for (const std::string& bytes : ReadClipArt()) {
        const CForeignMetafile picture(bytes);
        // Bytes that are shorter than the head give no metafile and extents of 0, by which Compare
        // would divide. The first bytes are shown, as they may be a message of the command.
        ASSERT_NE(picture.metafile, nullptr) << bytes.substr(0, 100);
        const COMPARISON result = Compare(picture.metafile, picture.extents);
        EXPECT_GT(result.inked, 10000);
        // Much stricter than for the drawn cases: 20 pixels of 16000.
        EXPECT_LE(result.different, result.inked / 800);
    }
}

// Letters are set anew, and differ at their edges.
TEST_F(ConvertedMetafiles, ShowTextsPensAndImagesOfOthers)
{
    for (const char* const name : {"texts.wmf", "pens.wmf"}) {
        SCOPED_TRACE(name);
        const CForeignMetafile picture(ReadWholeFile(std::string(QVX_METAFILES "/") + name));
        ASSERT_NE(picture.metafile, nullptr);
        const COMPARISON result = Compare(picture.metafile, picture.extents);
        EXPECT_GT(result.inked, 5000);
        // A twentieth may differ, 250 pixels of 5000.
        EXPECT_LE(result.different, result.inked / 20);
    }
}

// The seed is fixed; set QVX_FUZZ_ROUNDS to a large number to look for new faults.
TEST_F(ConvertedMetafiles, DoNoHarmWhenDamaged)
{
    const std::string whole[] = {ReadWholeFile(QVX_METAFILES "/texts.wmf"),
                                 ReadWholeFile(QVX_METAFILES "/pens.wmf")};
    const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS");
    // Text that isn't a number gives 0 rounds, and the last expectation then fails, as 0 is not
    // more than 0.
    const long rounds = wanted ? std::atol(wanted) : 300;
    // The engine is defined by the standard, so each run starts with the same damage, and more
    // rounds just go on from there.
    std::minstd_rand random(1);
    const Canvas canvas(50, 50);
    int shown = 0;
    for (long round = 0; round < rounds; ++round) {
        std::string bytes = whole[round % 2];
        Damage(bytes, random);
        // Puts a whole head back, the same for both files, so that the damage hits the records and
        // not the extents. Bytes that became shorter than the head are at least as long as it
        // again.
        bytes.replace(0, CForeignMetafile::kHeadSize, whole[0], 0, CForeignMetafile::kHeadSize);
        const CForeignMetafile picture(bytes);
        const CSymbolRef group =
            ImpConvertMetafile(picture.metafile, picture.extents, picture.extents, true);
        // No group is a valid answer to damaged bytes; what counts is that the converter returns.
        if (!group) continue;
        ++shown;
        Draw(canvas.dc, *group, 0.0005);
    }
    // Makes sure that enough of the damaged metafiles get as far as being drawn: at least 76 of
    // 300.
    EXPECT_GT(shown, rounds / 4);
}
