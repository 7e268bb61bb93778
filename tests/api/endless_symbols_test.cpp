// Hosts enlarge symbols until their coordinates reach the end of 32 bits. What shows of them is
// drawn all the same, and nothing else costs time.
#include "api/drawing_fixture.h"
#include "api/drawing_lookup.h"
#include "engine/styles/stroked_line.h"
#include "model/symbols/picture_symbol.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"
#include "styles/patterns/pattern_fill.h"

namespace
{

constexpr COLORVALUE kPaint = ColorRGB(0, 90, 200), kOther = ColorRGB(200, 40, 0);

// Along the top row the sums give 0, 5, 3, 1 modulo 7, so the pixels are kPaint, kOther, kOther,
// kPaint. The pattern leans and repeats every 7 pixels, not with the side of the tile.
CRaster MakeTile(int32_t side)
{
    CRaster image = RasterMake(side, side, 24);
    for (POINT at{0, 0}; at.y < side; ++at.y) {
        for (at.x = 0; at.x < side; ++at.x)
            RasterSetPixel(image, at, (at.x * 5 + at.y * 3) % 7 < 3 ? kPaint : kOther);
    }
    return image;
}

// Each test puts a single symbol on the page with Replace, enlarges it through the exported
// functions, and draws it with DrawOn on the screen bitmap, a printer or a metafile to compare
// pixels.
class EndlessSymbols : public HostDrawing
{
protected:
    HSYMBOL Replace(CSymbol* symbol)
    {
        ApiGetCurrentPage(drawing)->layers[0]->symbols.RemoveAll();
        EXPECT_EQ(AppendSymbol(drawing, 1, 1, reinterpret_cast<HSYMBOL>(symbol)), 1);
        // DrawOn asks for the stored scale, so the page is drawn once before anything else is done
        // with the symbol.
        Draw();
        return reinterpret_cast<HSYMBOL>(symbol);
    }
    int32_t DrawOn(HDC other)
    {
        return DrawPage(drawing, other, &target, nullptr, nullptr, DRAWOPTION_OWN_STYLES,
                        VIEW_STORED_SCALE | VIEW_KEEP_STORED, 0);
    }
    // As large as the bitmap, so the same point can be read from both whatever the resolution. The
    // caller deletes it.
    static HDC MakePrinter(int32_t resolution)
    {
        DEVICEDESCRIPTION printer{};
        printer.technology = DT_RASPRINTER;
        printer.width = kWidth;
        printer.height = kHeight;
        printer.dpiX = printer.dpiY = resolution;
        printer.planes = 1;
        printer.bitsPerPixel = 24;
        printer.rasterCaps = RC_BITBLT;
        return CreateDescribedDC(&printer);
    }
};

} // namespace

TEST_F(EndlessSymbols, AreDrawnWhereTheyShow)
{
    CHatchFill slanted(5), own(6), dashed(6);
    own.lines[0] = {.style = HATCHLINE::kCustom, .angle = 300, .spacing = 500};
    dashed.lines[0] = {
        .style = HATCHLINE::kCustom, .spacing = 900, .penWidth = 300, .dashPattern = 3};
    // The background fills the gaps between hatch lines, so the tested pixel is painted wherever
    // the lines fall.
    for (CHatchFill* const hatch : {&slanted, &own, &dashed})
        hatch->background = kPaint;
    const CGradientFill rings({.type = GRADIENT_RADIAL, .start = kPaint, .end = kOther});
    const CGradientFill bands({.angle = 450, .start = kPaint, .end = kOther});
    const CPatternFill pattern(MakeTile(8));
    const CFillStyle* const fills[] = {&slanted, &own, &dashed, &rings, &bands, &pattern};

    // Around 150, a factor of 1000 puts the left edge at 150 - 54 * 1000 = -53850, past 16 bits.
    // Around 97, a factor of 1e9 puts it near -1e9, while the right edge, near 9.5e10, lies far
    // past 32 bits.
    const struct {
        double x, y;
        int32_t turn;
        POINT centre; // in a symbol that takes the pixels 96 to 192
    } scales[] = {{1e3, 1e3, 0, {150, 150}},
                  {1e9, 1e9, 0, {97, 97}},
                  {1, 1e9, 0, {150, 150}},
                  {1e6, 1, 0, {150, 150}},
                  {1e5, 1e5, 300, {150, 150}}};
    for (size_t i = 0; i < std::size(fills); ++i) {
        for (const auto& scale : scales) {
            SCOPED_TRACE(testing::Message() << i << ": " << scale.x << ", " << scale.y);
            const RECT box{kInch, kInch, 2 * kInch, 2 * kInch};
            CShape* const shape = i % 2 ? static_cast<CShape*>(new CEllipseShape(box))
                                        : new CRectShape(box, kInch / 4);
            // A new symbol for each run, since scales would otherwise multiply.
            CShapeSymbol* const symbol = NewSymbol(shape, kRed, "");
            symbol->SetFillStyle(fills[i], 0);
            const HSYMBOL handle = Replace(symbol);
            // Turned before it is scaled, so the enlarged edges run aslant.
            if (scale.turn) RotateSymbol(drawing, handle, scale.turn, &scale.centre);
            ASSERT_EQ(ScaleSymbol(drawing, handle, &scale.centre, scale.x, scale.y), 1);

            EXPECT_EQ(DrawOn(dc), 1);
            // Which colour lies here depends on the fill, so anything but white will do.
            EXPECT_NE(GetPixel(dc, 150, 150), kWhite);
            const HDC printer = MakePrinter(kPixelsPerInch);
            EXPECT_EQ(DrawOn(printer), 1);
            EXPECT_NE(GetPixel(printer, 150, 150), kWhite);
            DeleteDC(printer);
        }
    }
}

// A metafile keeps the pixels of the picture itself, however many it has to cover.
TEST_F(EndlessSymbols, LeaveSmallPicturesInMetafiles)
{
    constexpr int32_t kMetafileResolution = 300;
    const HSYMBOL picture = Replace(new CPictureSymbol(
        new CPictureHandle(MakeTile(20)), {0, 0, 19, 19}, {kInch, kInch, 2 * kInch, 2 * kInch}));
    const POINT centre{120, 130};
    // The picture now reaches from -840 to 3000 across and from -890 to 1990 down; each of its
    // pixels covers 192 by 144.
    ASSERT_EQ(ScaleSymbol(drawing, picture, &centre, 40, 30), 1);

    const HDC recording = CreateMetaFileA(nullptr);
    EXPECT_EQ(DrawOn(recording), 1);
    const HMETAFILE metafile = CloseMetaFile(recording);
    // Without a buffer the call returns the size in bytes. The 20 by 20 pixels take about 1200 at
    // 24 bits, while the 3840 by 2880 they cover would take over 33 million.
    EXPECT_LT(GetMetaFileBitsEx(metafile, 0, nullptr), 10000u);
    // Replace has already drawn here, so without this the old picture could pass for the played
    // one.
    PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
    PlayMetaFile(dc, metafile);
    DeleteMetaFile(metafile);

    const HDC printer = MakePrinter(kMetafileResolution);
    DrawOn(printer);
    int different = 0;
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x)
            different += GetPixel(dc, x, y) != GetPixel(printer, x, y);
    }
    EXPECT_LE(different, 4 * kWidth); // where pixels of the picture meet
    DeleteDC(printer);
}
