// A host opens, draws, and saves.
#include "api/drawing_fixture.h"
#include "api/view_transform.h"
#include "engine/styles/stroked_line.h"
#include "model/annotations/dimension_symbol.h"
#include "model/blends/blend_symbol.h"
#include "model/shapes/line_shape.h"
#include "model/symbols/picture_symbol.h"
#include "model/symbols/shape_list_symbol.h"
#include "model/symbols/text_symbol.h"
#include "model/thumbnails/thumbnail_set.h"
#include "platform/described_device.h"
#include "raster/raster.h"
#include "storage/stream/chunk_stream.h"
#include "storage/test_drawings.h"
#include "styles/hatches/hatch_fill.h"
#include "styles/patterns/pattern_fill.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <sys/stat.h>
#include <vector>

namespace
{

// Adds nothing to the fixture. The suite name and the test name are read together as one sentence.
class HostDraws : public HostDrawing
{
};
class HostStoresDrawings : public HostDrawing
{
};

TEST_F(HostDraws, PagesWithTheirStylesOrAsOutlines)
{
    ASSERT_EQ(Draw(), 1);
    // Half an inch is 48 pixels, so this is the middle of the red square. The next points are a
    // corner of the green square that the circle leaves free, the middle of the circle, and the
    // gap between the squares at 96 to 192.
    EXPECT_EQ(GetPixel(dc, 48, 48), kRed);
    EXPECT_EQ(GetPixel(dc, 200, 8), kGreen);
    EXPECT_EQ(GetPixel(dc, 240, 48), kBlue);
    EXPECT_EQ(GetPixel(dc, 150, 48), kWhite);

    // Without the option the fills are left out: the middle stays white, and black lines run along
    // the top and left edges.
    ASSERT_EQ(Draw(0), 1);
    EXPECT_EQ(GetPixel(dc, 48, 48), kWhite);
    EXPECT_EQ(GetPixel(dc, 48, 0), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(dc, 0, 48), RGB(0, 0, 0));
}

TEST_F(HostDraws, WithinTheClipAndLeavesTheDeviceContextAlone)
{
    const RECT clip{10, 10, 60, 60};
    // A new device context starts as OPAQUE, so a drawing that set the mode back to the default
    // instead of restoring it would be noticed below.
    SetBkMode(dc, TRANSPARENT);
    PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
    const POINT offset{0, 0};
    ASSERT_EQ(
        DrawPage(drawing, dc, &target, &clip, &offset, DRAWOPTION_OWN_STYLES, VIEW_ACTUAL_SIZE, 0),
        1);
    // All three points lie in the red square, which ends at pixel 96, but only the first one lies
    // within the clip.
    EXPECT_EQ(GetPixel(dc, 30, 30), kRed);
    EXPECT_EQ(GetPixel(dc, 5, 30), kWhite);
    EXPECT_EQ(GetPixel(dc, 80, 30), kWhite);
    const RECT beside{kPixelsPerInch, 10, 150, 60}; // holds the red square's last column
    // Offsets are in document units and are added to the content. The square's right edge moves
    // from 25400 to 25300 units, which is pixel 95.6 and rounds to 96, the first column of the
    // clip.
    const POINT left{-100, 0};
    DrawPage(drawing, dc, &target, &beside, &left, DRAWOPTION_OWN_STYLES, VIEW_ACTUAL_SIZE, 0);
    EXPECT_EQ(GetPixel(dc, kPixelsPerInch, 30), RGB(0, 0, 0));
    EXPECT_EQ(GetBkMode(dc), TRANSPARENT);
    RECT box;
    // Had the second clip been left selected, the box would end at 150 instead of at the full
    // width.
    GetClipBox(dc, &box);
    EXPECT_EQ(box.right, kWidth);
}

TEST_F(HostDraws, AtTheScaleItAsksFor)
{
    // The rows depend on their order, as each view is stored in the drawing for the next one. The
    // third row asks for 200 percent but keeps what is stored, so 50 is still reported and the
    // fourth row draws with it. Fitting 288 pixels of content into 400 gives 138.9 percent, which
    // is reported as 139, and the last row takes that over.
    const struct {
        uint32_t flags, percentage;
        int32_t scale;
    } views[] = {
        {VIEW_ACTUAL_SIZE, 0, 100},
        {VIEW_PERCENTAGE, 50, 50},
        {VIEW_PERCENTAGE | VIEW_KEEP_STORED, 200, 50},
        {VIEW_STORED_SCALE, 0, 50},
        {VIEW_FIT, 0, 139}, // 3 inches wide and high in 400 pixels
        {VIEW_STORED_SCALE, 0, 139},
    };
    for (const auto& [flags, percentage, scale] : views) {
        Draw(DRAWOPTION_OWN_STYLES, flags, percentage);
        EXPECT_EQ(GetCurrentScalePercentage(drawing), scale) << flags;
    }

    POINT offset;
    const RECT high{0, 0, 289, 384}; // an inch is left, half of it above, and room for a line
    // The width decides the scale: 289 pixels less one for the line are the 288 of 3 inches, so
    // 100 percent. The height leaves 384 - 288 = 96 pixels, and centring puts 48 of them above,
    // half an inch. The stored offset is the negative of that shift.
    DrawPage(drawing, dc, &high, nullptr, nullptr, 0, VIEW_FIT | VIEW_CENTRE, 0);
    EXPECT_EQ(GetCurrentViewOffset(drawing, &offset), 1);
    EXPECT_EQ(GetCurrentScalePercentage(drawing), 100);
    EXPECT_EQ(offset.x, 0);
    EXPECT_NEAR(offset.y, -kInch / 2, 2);

    const RECT line{0, 0, 1, 400}; // no room: the view stays
    DrawPage(drawing, dc, &line, nullptr, nullptr, 0, VIEW_PERCENTAGE, 10);
    EXPECT_EQ(GetCurrentScalePercentage(drawing), 100);

    // With this option the call returns 0, yet the view is stored: the scale is 25 percent, and
    // the offset comes back with its signs turned.
    EXPECT_EQ(Draw(DRAWOPTION_VIEW_ONLY, VIEW_PERCENTAGE, 25, {10, 20}), 0);
    EXPECT_EQ(GetCurrentViewOffset(drawing, &offset), 1);
    EXPECT_EQ(GetCurrentScalePercentage(drawing), 25);
    EXPECT_EQ(offset.x, -10);
    EXPECT_EQ(offset.y, -20);
}

// What comes later shows where it would have been.
TEST_F(HostDraws, EmptyPagesWhereTheyAre)
{
    const POINT before{kInch / 2, kInch / 4};
    const HSYMBOL red = CopySymbol(Find("red"));
    SetCurrentPage(drawing, 2);
    // Stores a view with an offset on the empty page. The fit that follows finds no content to
    // measure, so it must leave this offset as it is.
    Draw(DRAWOPTION_OWN_STYLES, VIEW_ACTUAL_SIZE, 0, before);
    DrawPage(drawing, dc, &target, nullptr, nullptr, DRAWOPTION_OWN_STYLES, VIEW_FIT | VIEW_CENTRE,
             0);
    POINT offset;
    EXPECT_EQ(GetCurrentViewOffset(drawing, &offset), 1);
    EXPECT_EQ(offset, (POINT{-before.x, -before.y}));
    RECT box;
    // An empty page can still be measured. The call succeeds, and the box reaches no further than
    // pixel 1.
    EXPECT_EQ(GetSymbolUnion(drawing, dc, &box, nullptr, 0), 1);
    EXPECT_LE(std::max(box.right, box.bottom), 1);
    EXPECT_EQ(AppendSymbol(drawing, 2, 1, red), 1);
    DrawPage(drawing, dc, &target, nullptr, nullptr, DRAWOPTION_OWN_STYLES, VIEW_STORED_SCALE, 0);
    // With the stored offset of 48 and 24 pixels the square covers 48 to 144 across and 24 to 120
    // down, which puts (96, 96) inside it. Without the offset this would be its corner.
    EXPECT_EQ(GetPixel(dc, kPixelsPerInch, kPixelsPerInch), kRed);
}

// To the last digit: edges between two pixels would jump.
TEST_F(HostDraws, InTheStoredViewWhatItDrewBefore)
{
    HostContext context(dc);
    DRAWINGVIEW view;
    const RECT bounds{0, 0, 3 * kInch, 3 * kInch};
    for (int32_t side = 100; side < 200; ++side) {
        const RECT room{0, 0, side, side};
        // Both calls share one view: the fit writes its scale there, and the stored view reads it
        // back. The fit must therefore come first.
        const auto findView = [&](uint32_t flags) {
            return ApiComputeViewMatrix(view, *context, bounds, room, {0, 0}, flags, 0);
        };
        const AFFINEMATRIX drawn = findView(VIEW_FIT);
        // Compared without a tolerance. Most of these scales are no whole percentage, such as 100
        // / 288 or 34.72 percent, so a scale that was stored as a rounded number would not pass.
        EXPECT_EQ(findView(VIEW_STORED_SCALE).a, drawn.a) << side;
    }
}

TEST_F(HostDraws, AtOneScaleWhereverItsTargetLies)
{
    HostContext context(dc);
    DRAWINGVIEW view;
    const auto findScale = [&](int32_t place) {
        return ApiComputeViewMatrix(view, *context, {0, 0, 3 * kInch, 3 * kInch},
                                    {place, place, place + 101, place + 101}, {0, 0},
                                    VIEW_FIT | VIEW_CENTRE, 0)
            .a;
    };
    // The room is 101 pixels wide and high at each place, so the scale may depend on its size but
    // not on where its corner lies.
    for (int32_t place = 1; place < 12; ++place)
        EXPECT_EQ(findScale(place), findScale(0)) << place;
}

// Hosts move by pixels what they show, and round these to units.
TEST_F(HostDraws, ScrolledPagesInOnePiece)
{
    SetCurrentPage(drawing, 2);
    constexpr double kPixel = double(kInch) / kPixelsPerInch;
    std::vector<HSYMBOL> bars;
    for (int32_t i = 0; i < 30; ++i) { // edges in the middle of pixels, or as good as there
        // For the first bar 20.5 pixels are 5423.96 units, rounded to 5424. An edge so close to
        // the middle of a pixel falls to either side at the slightest difference in rounding,
        // which is what would tear the page apart while it scrolls.
        const int32_t left = GeoRound((7 * i + 20.5) * kPixel), top = GeoRound(30.5 * kPixel);
        // A bar is 1058 units or about 4 pixels wide. Its height equals its left position, so the
        // bars end in different rows as well: the first at about pixel 51, the last at 254.
        CRectShape* const shape = new CRectShape({left, top, left + kInch / 24, top + left});
        bars.push_back(reinterpret_cast<HSYMBOL>(NewSymbol(shape, kBlue, "bar")));
        AppendSymbol(drawing, 2, 1, bars.back());
    }
    // Draws at the offset and returns the whole surface, row by row from the top.
    const auto getPixels = [&](POINT offset) {
        EXPECT_EQ(Draw(DRAWOPTION_OWN_STYLES, VIEW_ACTUAL_SIZE, 0, offset), 1);
        std::vector<COLORREF> pixels(kWidth * kHeight);
        GetBitmapBits(bitmap, int32_t(pixels.size() * sizeof pixels[0]), pixels.data());
        return pixels;
    };
    // No shift, then about half a pixel across and a quarter down, then several pixels with odd
    // remainders, so that the edges start at different places within their pixels.
    for (const POINT start : {POINT{0, 0}, POINT{132, 66}, POINT{1000, 2000}}) {
        const std::vector<COLORREF> before = getPixels(start);
        for (const HSYMBOL bar : bars) { // hosts paint again where they are told that it is
            RECT box;
            EXPECT_EQ(GetSymbolRect(drawing, bar, &box), 1);
            // The reported bottom is the row of the outline itself, not the one after it: it must
            // be black and the next one white.
            EXPECT_EQ(GetPixel(dc, box.left, box.bottom), RGB(0, 0, 0)) << box.left;
            EXPECT_EQ(GetPixel(dc, box.left, box.bottom + 1), kWhite) << box.left;
        }
        for (int32_t way = 1; way <= 12; ++way) {
            // Whole pixels turned into whole units, as a host would do: one pixel is 265 units
            // instead of 264.58, two are 529 instead of 529.17.
            const int32_t units = GeoRound(way * kPixel);
            const std::vector<COLORREF> after = getPixels({start.x - units, start.y - units});
            // Skips as many rows and columns as the page has moved: 3 pixels are 3 * 401 elements.
            // The later picture must then equal the rest of the earlier one. At the end of a row
            // the comparison runs on into the next, which does no harm because the bars keep away
            // from both side margins.
            const auto moved = before.begin() + way * (kWidth + 1);
            EXPECT_TRUE(std::equal(moved, before.end(), after.begin())) << start.x << ' ' << way;
        }
    }
}

TEST_F(HostDraws, PrintedPatternsWithoutSeamsBetweenBands)
{
    SetCurrentPage(drawing, 2);
    CShapeSymbol* const symbol = NewSymbol(NewSquare(0, 0), kBlue, "pattern");
    AppendSymbol(drawing, 2, 1, reinterpret_cast<HSYMBOL>(symbol));
    constexpr int32_t kDotsPerInch = 300, kBand = 100;
    // Prints a strip of the page and returns the pixels of its middle column. The page is moved up
    // by the rows already printed: for top 100 it lies at -100 to 200, so rows 0 to 99 of the band
    // show its rows 100 to 199.
    const auto print = [&](int32_t top, int32_t height) {
        const DEVICEDESCRIPTION printer =
            DescribeDevice(DT_RASPRINTER, {kDotsPerInch, height}, kDotsPerInch, 24);
        const HDC band = CreateDescribedDC(&printer);
        const RECT page{0, -top, kDotsPerInch, kDotsPerInch - top};
        EXPECT_EQ(DrawPage(drawing, band, &page, nullptr, nullptr, DRAWOPTION_OWN_STYLES,
                           VIEW_FIT | VIEW_CENTRE, 0),
                  1);
        std::vector<COLORREF> column;
        for (int32_t y = 0; y < height; ++y)
            column.push_back(GetPixel(band, kDotsPerInch / 2, y));
        DeleteDC(band);
        return column;
    };
    const CPatternFill pattern(RasterMakeHatch(1, GreBlack, GreWhite), 100, false, true);
    const CHatchFill hatch(0);
    // The casts give both elements the same type, without which the list could not be deduced.
    for (const CFillStyle* const fill :
         {static_cast<const CFillStyle*>(&pattern), static_cast<const CFillStyle*>(&hatch)}) {
        // The symbol already belongs to the page and is changed through the pointer that was kept,
        // so the next print shows the new fill.
        symbol->SetFillStyle(fill, 0);
        std::vector<COLORREF> inBands;
        // Three bands of 100 rows are joined to the 300 rows that a single print gives. A pattern
        // that started anew in each band would differ at rows 100 and 200.
        for (int32_t top = 0; top < kDotsPerInch; top += kBand)
            std::ranges::copy(print(top, kBand), std::back_inserter(inBands));
        EXPECT_EQ(inBands, print(0, kDotsPerInch));
        // Two blank columns would be equal too. These counts make sure that both the ground, with
        // more than 100 white pixels, and the lines, with more than 12 black ones, were drawn.
        EXPECT_GT(std::ranges::count(inBands, kWhite), kBand);
        EXPECT_GT(std::ranges::count(inBands, RGB(0, 0, 0)), kDotsPerInch / 25);
    }
}

// Whose units are far smaller than pixels: hosts may record a page at once, or what lies on it.
TEST_F(HostDraws, HatchesInMetafilesAsFarApartWhateverItRecords)
{
    SetCurrentPage(drawing, 2);
    CShapeSymbol* const symbol = NewSymbol(NewSquare(0, 0), kBlue, "hatch");
    const CHatchFill hatch(0);
    symbol->SetFillStyle(&hatch, 0);
    const HSYMBOL handle = reinterpret_cast<HSYMBOL>(symbol);
    AppendSymbol(drawing, 2, 1, handle);
    constexpr RECT kRoom{0, 0, 6000, 6000};
    constexpr uint32_t kOptions = DRAWOPTION_OWN_STYLES;
    // Records a drawing into a metafile in memory and returns its size. Every line that is drawn
    // adds to the records, so equal sizes stand for hatches of equal density.
    const auto countBytes = [](auto draw) {
        const HDC recorder = CreateMetaFileA(nullptr);
        EXPECT_EQ(draw(recorder), 1);
        // Closing also ends the recording device context, so only the metafile is left to delete.
        const HMETAFILE metafile = CloseMetaFile(recorder);
        // Without a buffer the call returns the size that one would need.
        const uint32_t size = GetMetaFileBitsEx(metafile, 0, nullptr);
        DeleteMetaFile(metafile);
        return int(size);
    };
    const auto drawPage = [&](uint32_t view) {
        return countBytes([&](HDC to) {
            return DrawPage(drawing, to, &kRoom, nullptr, nullptr, kOptions, view, 0);
        });
    };
    // A tolerance in bytes, since it is compared with the sizes of the metafiles.
    constexpr int kFewLines = 200;
    // Must be the first, as the fit stores the view that the later drawings of the page, the layer
    // and the symbol use.
    const int fitted = drawPage(VIEW_FIT);
    EXPECT_NEAR(drawPage(VIEW_STORED_SCALE), fitted, kFewLines);
    EXPECT_NEAR(countBytes([&](HDC to) { return DrawLayer(drawing, to, 1, &kRoom, kOptions, 0); }),
                fitted, kFewLines);
    EXPECT_NEAR(countBytes([&](HDC to) {
                    return DrawSymbol(drawing, handle, to, &kRoom, kOptions, VIEW_STORED_SCALE, 0);
                }),
                fitted, kFewLines);
}

// Symbols that can't show are passed over; the outline of one that only touches the surface shows.
TEST_F(HostDraws, WhatTouchesTheSurface)
{
    // The last pixel in units, rounded down: 399 * 25400 / 96 is 105568. The multiplication comes
    // first, since kInch / kPixelsPerInch would lose its fraction 399 times over.
    constexpr int32_t kLastX = (kWidth - 1) * kInch / kPixelsPerInch,
                      kLastY = (kHeight - 1) * kInch / kPixelsPerInch;
    const struct {
        POINT offset;
        int x, y;
    } views[] = {{{-3 * kInch, 0}, 0, 40},
                 {{-kInch, 0}, 0, 40},
                 {{0, -kInch}, 40, 0},
                 {{kLastX, 0}, kWidth - 1, 40},
                 {{0, kLastY}, 40, kHeight - 1}};
    for (const auto& [offset, x, y] : views) {
        // Outlines only, so that the black pixel can't be taken for part of a fill.
        ASSERT_EQ(Draw(0, VIEW_ACTUAL_SIZE, 0, offset), 1);
        EXPECT_EQ(GetPixel(dc, x, y), RGB(0, 0, 0)) << x << ' ' << y;
    }
}

// A page ends where its content does. What lies far away changes nothing but that.
TEST_F(HostDraws, ImagesAtTheEndOfAPageWhole)
{
    SetCurrentPage(drawing, 2);
    auto* const picture = new CPictureSymbol(new CPictureHandle(RasterMake(2, 1, 24)), {0, 0, 1, 0},
                                             {0, 0, 3002, 4002});
    picture->Scale({0, 0}, 1.3, 0.7); // to parts of a unit
    AppendSymbol(drawing, 2, 1, reinterpret_cast<HSYMBOL>(picture));
    const HSYMBOL far = reinterpret_cast<HSYMBOL>(NewSymbol(NewSquare(500, 500), kBlue, "far"));
    AppendSymbol(drawing, 2, 1, far);
    for (int32_t side = 200; side < 220; ++side) {
        const RECT room{0, 0, side, side};
        // Counts the black pixels that the picture leaves. Black is 0 in a COLORREF and in the
        // bitmap alike, so the order of the colour bytes does not matter.
        const auto countInked = [&](uint32_t view) {
            PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
            DrawPage(drawing, dc, &room, nullptr, nullptr, DRAWOPTION_OWN_STYLES, view, 0);
            std::vector<COLORREF> pixels(kWidth * kHeight);
            GetBitmapBits(bitmap, int32_t(pixels.size() * sizeof pixels[0]), pixels.data());
            return std::ranges::count(pixels, RGB(0, 0, 0));
        };
        // Hidden first, since a fit that included a square 500 inches away would shrink the
        // picture to almost nothing. The last step of each round shows the square again.
        SetSymbolVisibleFlag(drawing, far, 0);
        const auto alone = countInked(VIEW_FIT | VIEW_CENTRE);
        // Makes sure that there is something to compare: at 200 pixels the picture covers about
        // 200 by 143, more than 28000.
        EXPECT_GT(alone, 10000);
        SetSymbolVisibleFlag(drawing, far, 1);
        // The square now belongs to the content and moves its end far away, but the stored scale
        // is kept and the square stays outside the room. The picture must keep all its pixels.
        EXPECT_EQ(alone, countInked(VIEW_STORED_SCALE)) << side;
    }
}

// A thin line along an edge takes the last pixels. What has none reaches them by itself, whatever
// ends there.
TEST_F(HostDraws, FittedPagesToTheirLastPixels)
{
    constexpr int32_t kSide = 2 * kInch;
    enum PART { GROUND, FRAME, RULE, SMALL_BOX, SHAPE_LIST, TURNED_GROUP };
    // Builds one part. Apart from the rule and the small box these are squares of 2 inches: GROUND
    // has no outline, FRAME has one, and the last two wrap the framed square in a list or in a
    // group that is turned about its middle.
    const auto make = [](PART part) -> CSymbol* {
        if (part == SMALL_BOX) return NewSymbol(NewSquare(1, 1), kBlue, "box");
        if (part == RULE)
            return NewSymbol(new CLineShape({0, kInch}, {kSide, kInch}), kBlue, "rule");
        CShapeSymbol* const box = NewSymbol(new CRectShape({0, 0, kSide, kSide}), kRed, "box");
        if (part == GROUND) box->SetLineStyle(GreNoLine, 0);
        if (part == SHAPE_LIST) {
            auto* const list = new CShapeListSymbol;
            list->children.AddTail(box);
            return list;
        }
        if (part != TURNED_GROUP) return box;
        auto* const group = new CGroupSymbol;
        group->children.AddTail(box);
        group->Rotate({kInch, kInch}, 900);
        return group;
    };
    // The colour expected in the last column and row: black where the outline of a full-size
    // square ends there, red where the fill has to reach them without one.
    const struct {
        std::vector<PART> parts;
        COLORREF last;
    } pages[] = {{{FRAME}, RGB(0, 0, 0)},         {{GROUND}, kRed},
                 {{GROUND, FRAME}, RGB(0, 0, 0)}, {{GROUND, RULE}, kRed},
                 {{TURNED_GROUP}, RGB(0, 0, 0)},  {{SHAPE_LIST}, RGB(0, 0, 0)},
                 {{GROUND, SMALL_BOX}, kRed}};
    SetCurrentPage(drawing, 2);
    for (const auto& [parts, last] : pages) {
        std::vector<HSYMBOL> symbols;
        for (const PART part : parts) {
            symbols.push_back(reinterpret_cast<HSYMBOL>(make(part)));
            AppendSymbol(drawing, 2, 1, symbols.back());
        }
        // Ten sizes in a row, so that the scale is rounded in different ways.
        for (int32_t side = 100; side < 110; ++side) {
            const RECT room{0, 0, side, side};
            // Looks at the last column and row and at the first column beyond them. A third of the
            // way along keeps clear of the rule in the middle and of the small box, which begins
            // there. The surface is cleared for the next drawing.
            const auto expectWhole = [&] {
                EXPECT_EQ(GetPixel(dc, side - 1, side / 3), last) << parts.back() << ' ' << side;
                EXPECT_EQ(GetPixel(dc, side / 3, side - 1), last) << parts.back() << ' ' << side;
                EXPECT_EQ(GetPixel(dc, side, side / 3), kWhite) << parts.back() << ' ' << side;
                PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
            };
            PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
            DrawPage(drawing, dc, &room, nullptr, nullptr, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0);
            expectWhole();
            // A single symbol fills the room as the page does only if the page holds nothing else.
            if (parts.size() > 1) continue;
            DrawSymbol(drawing, symbols[0], dc, &room, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0);
            expectWhole();
        }
        // The next case must find the page empty, or its content would be measured together with
        // this one.
        for (const HSYMBOL symbol : symbols)
            RemoveSymbol(drawing, 2, 1, symbol);
    }
}

// Lines and pictures end within the target, whatever they belong to and however wide they are.
TEST_F(HostDraws, FittedFiguresWhole)
{
    constexpr int32_t kSide = 3 * kInch;
    constexpr RECT kBox{0, 0, kSide, kSide};
    // A pen of 0 keeps the hairline that NewSymbol has set. A wider one, such as kInch / 16 or
    // 1587 units, reaches beyond the shape by half its width, and the fit has to leave room for
    // that.
    const auto drawWith = [](int32_t pen, CShape* shape) {
        CShapeSymbol* const symbol = NewSymbol(shape, kRed, "figure");
        CStrokedLine line;
        line.penSize = {pen, pen};
        if (pen > 0) symbol->SetLineStyle(&line, 0);
        return symbol;
    };
    const auto group = [](std::initializer_list<CSymbol*> members) {
        auto* const made = new CGroupSymbol;
        for (CSymbol* const member : members)
            made->children.AddTail(member);
        return made;
    };
    // The only fill without an outline. In its group the lines along the right and bottom edges
    // stop at 2 inches, where this square begins, so the same edges are reached by a line in one
    // part and by a bare fill in the other.
    CShapeSymbol* const bare = NewSymbol(NewSquare(2, 2), kBlue, "bare");
    bare->SetLineStyle(GreNoLine, 0);
    CGroupSymbol* const turned = group({drawWith(0, new CEllipseShape(kBox))});
    turned->Rotate({kInch, kInch}, 450);
    auto* const dimension = new CDimensionSymbol(ANNOTATION_HORIZONTAL, {0, 0}, {kSide, 0});
    dimension->SetLineStyle(GreBlackHairline, 0);
    const CSymbolRef start(drawWith(0, NewSquare(0, 0))), end(drawWith(0, NewSquare(2, 2)));

    const struct {
        const char* name;
        CSymbol* symbol;
    } figures[] = {
        {"box", drawWith(kInch / 16, new CRectShape(kBox))},
        {"circle", drawWith(0, new CEllipseShape(kBox))},
        {"ring", drawWith(kInch / 16, new CEllipseShape(kBox))},
        {"slice", drawWith(0, new CEllipseShape(kBox, {kInch, kSide}, {kInch, 0}, ARC_PIE))},
        {"turned circle", turned},
        {"line that is longer than a fill",
         group({bare, drawWith(0, new CLineShape({kSide, 0}, {kSide, 2 * kInch})),
                drawWith(0, new CLineShape({0, kSide}, {2 * kInch, kSide}))})},
        {"dimension line", dimension},
        {"blend", new CBlendSymbol({start, end}, {{{0}, {1}, 3}})},
        {"picture",
         new CPictureSymbol(new CPictureHandle(RasterMake(4, 4, 24)), {0, 0, 3, 3}, kBox)},
    };
    SetCurrentPage(drawing, 2);
    for (const auto& [name, symbol] : figures) {
        const HSYMBOL figure = reinterpret_cast<HSYMBOL>(symbol);
        AppendSymbol(drawing, 2, 1, figure);
        // From 40 to 159 pixels, so that each figure is drawn at many scales and its ends fall
        // differently between pixels.
        for (int32_t side = 40; side < 160; ++side) {
            const RECT room{0, 0, side, side};
            const auto expectWhole = [&] {
                std::vector<COLORREF> pixels(kWidth * kHeight);
                GetBitmapBits(bitmap, int32_t(pixels.size() * sizeof pixels[0]), pixels.data());
                // The largest column or row that holds ink: element 4005 is column 5 in row 10 and
                // counts as 10. One number thus checks the right and the bottom end together.
                int32_t last = 0;
                for (int32_t i = 0; i < kWidth * kHeight; ++i) {
                    if (pixels[size_t(i)] != kWhite)
                        last = std::max({last, i % kWidth, i / kWidth});
                }
                // Ink at side or beyond would lie outside the room, and for a room of 40 the last
                // must be 38 or 39.
                EXPECT_LT(last, side) << name;
                EXPECT_GE(last, side - 2) << name; // circles may be a pixel smaller
                PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
            };
            PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
            DrawPage(drawing, dc, &room, nullptr, nullptr, DRAWOPTION_OWN_STYLES,
                     VIEW_FIT | VIEW_CENTRE, 0);
            expectWhole();
            DrawSymbol(drawing, figure, dc, &room, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0);
            expectWhole();
        }
        // Leaves the page empty, so that the next figure is measured alone.
        RemoveSymbol(drawing, 2, 1, figure);
    }
}

// Letters of a few pixels are wider on the page than where they fill the target.
TEST_F(HostDraws, SmallLabelsWhole)
{
    const CTextObjectRef words = SymNewText();
    FONTREC font;
    // 254 units are less than one pixel at actual size. The room of 200 by 100 pixels enlarges the
    // label many times.
    font.height = kInch / 100;
    font.weight = 700;
    std::strcpy(font.face, "Liberation Serif");
    words->SetFontRecord(&font);
    words->SetText("Illinois");
    const HSYMBOL label = reinterpret_cast<HSYMBOL>(new CTextSymbol(words.Get()));
    AppendSymbol(drawing, 1, 1, label);
    // Leaves a margin on both sides, where letters that run out of the room show up.
    const RECT room{50, 0, 250, 100};
    PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
    DrawSymbol(drawing, label, dc, &room, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0);
    int32_t left = kWidth, right = 0;
    // Goes through the first 100 rows over the full width, not just over the room.
    for (int32_t i = 0; i < kWidth * room.bottom; ++i) {
        if (GetPixel(dc, i % kWidth, i / kWidth) == kWhite) continue;
        left = std::min(left, i % kWidth);
        // One past the last column with ink, as room.right is one past the last column of the
        // room.
        right = std::max(right, i % kWidth + 1);
    }
    EXPECT_GE(left, room.left);
    EXPECT_LE(right, room.right);
}

TEST_F(HostDraws, SingleLayersAndSymbols)
{
    // Stores the view at actual size. DrawLayer takes no view of its own, and the pixels below are
    // those of that scale.
    Draw();
    PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
    EXPECT_EQ(DrawLayer(drawing, dc, 2, &target, DRAWOPTION_OWN_STYLES, 0), 1);
    // The red square of the first layer is missing, while the group's left square at 2 to 3 inches
    // down is there.
    EXPECT_EQ(GetPixel(dc, 48, 48), kWhite);
    EXPECT_EQ(GetPixel(dc, 48, 240), kRed);
    // Drawing a layer does not make it the current one.
    EXPECT_EQ(GetCurrentLayer(drawing), 1);
    // A hidden layer is refused unless the last argument asks for it, and even then it remains
    // hidden. Hidden symbols are treated alike below.
    EXPECT_EQ(DrawLayer(drawing, dc, 3, &target, DRAWOPTION_OWN_STYLES, 0), 0);
    EXPECT_EQ(DrawLayer(drawing, dc, 3, &target, DRAWOPTION_OWN_STYLES, 1), 1);
    EXPECT_EQ(GetLayerVisibleFlag(drawing, 3), 0);

    EXPECT_EQ(DrawSymbol(drawing, Find("blue"), dc, &target, DRAWOPTION_OWN_STYLES, 0, 0), 1);
    EXPECT_EQ(GetPixel(dc, 200, 200), kBlue); // as large as fits
    SetSymbolVisibleFlag(drawing, Find("blue"), 0);
    EXPECT_EQ(DrawSymbol(drawing, Find("blue"), dc, &target, DRAWOPTION_OWN_STYLES, 0, 0), 0);
    EXPECT_EQ(DrawSymbol(drawing, Find("blue"), dc, &target, DRAWOPTION_OWN_STYLES, 0, 1), 1);
    EXPECT_EQ(GetSymbolVisibleFlag(drawing, Find("blue")), 0);
}

TEST_F(HostDraws, PagesInTheirColour)
{
    // The colour shown between the two squares, and whether GetPageColor finds a fill. The page
    // can be set to kind 3 without an error, but then no fill is reported and the page stays
    // white.
    const struct {
        uint32_t kind;
        COLORREF shown;
        int32_t hasFill;
    } fills[] = {{FILL_KIND_SOLID, kBlue, 1},
                 {FILL_KIND_GRADIENT, kBlue, 1}, // at the top
                 {FILL_KIND_NONE, kWhite, 1},
                 {3, kWhite, 0}};
    for (const auto& [kind, shown, hasFill] : fills) {
        uint32_t found = 0;
        COLORREF color1 = 0, color2 = 0;
        EXPECT_EQ(SetPageColor(drawing, kind, kBlue, 0), 1);
        EXPECT_EQ(GetPageColor(drawing, &found, &color1, &color2), hasFill);
        EXPECT_EQ(found, hasFill ? kind : 0);
        // The first colour comes back as blue only for the kinds that show it.
        EXPECT_EQ(color1 == kBlue, shown == kBlue);
        EXPECT_EQ(Draw(), 1);
        // Column 150 lies between the squares, which end at 96 and begin at 192. Row 0 is where
        // the gradient still has its first colour.
        EXPECT_EQ(GetPixel(dc, 150, 0), shown) << kind;
    }
}

TEST_F(HostDraws, VisibleLayersOfTheCurrentPage)
{
    // Room for five characters and the terminator, so "first page" is cut to "first".
    char name[6] = "?";
    EXPECT_EQ(GetPageName(drawing, 1, name, 6), 1);
    EXPECT_STREQ(name, "first");
    // The third layer was given no name. The call fails and leaves the buffer as it was.
    EXPECT_EQ(GetLayerName(drawing, 3, name, 6), 0);
    EXPECT_STREQ(name, "first");
    EXPECT_EQ(GetLayerName(drawing, 2, name, 6), 1);
    EXPECT_STREQ(name, "notes");

    // 2 has its lowest bit clear, so this hides the layer.
    EXPECT_EQ(SetLayerVisibleFlag(drawing, 1, 2), 1); // the lowest bit counts
    EXPECT_EQ(GetCurrentLayerVisibleFlag(drawing), 0);
    EXPECT_EQ(SetAllSymbolVisibleFlags(drawing, 0), 1); // does nothing to a hidden layer
    Draw();
    EXPECT_EQ(GetPixel(dc, 48, 48), kWhite);
    // The second layer still shows, so the flags were changed for the current layer at most, not
    // for the whole page.
    EXPECT_EQ(GetPixel(dc, 48, 240), kRed);
    EXPECT_EQ(SetAllLayerVisibleFlags(drawing, 1), 1);
    Draw();
    // The square is back as soon as its layer is, which proves that the call on the hidden layer
    // changed none of its symbols.
    EXPECT_EQ(GetPixel(dc, 48, 48), kRed);
    EXPECT_EQ(SetAllSymbolVisibleFlags(drawing, 0), 1);
    Draw();
    EXPECT_EQ(GetPixel(dc, 48, 48), kWhite);

    EXPECT_EQ(SetCurrentPage(drawing, 2), 1);
    EXPECT_EQ(GetNumberOfLayers(drawing), 1);
    Draw();
    EXPECT_EQ(GetPixel(dc, 48, 240), kWhite);
}

TEST_F(HostDraws, CrossedBoxesForMissingThumbnails)
{
    EXPECT_EQ(DrawThumbnail(nullptr, dc, &target, 0, 0, 0, 0, 0), 0);
    // The call reports failure but paints all the same: a grey ground, with both diagonals of the
    // target in black, through (100, 100) and (100, 300).
    EXPECT_EQ(GetPixel(dc, 200, 20), RGB(192, 192, 192));
    EXPECT_EQ(GetPixel(dc, 100, 100), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(dc, 100, 300), RGB(0, 0, 0));
}

TEST_F(HostDraws, WithThePaletteThatItAsksFor)
{
    const HPALETTE palette = GetDrawingPalette();
    PALETTEENTRY entries[236];
    ASSERT_EQ(GetPaletteEntries(palette, 0, 236, entries), 236u);
    EXPECT_EQ(entries[59].peGreen, 160);
    // The palette belongs to the caller, who has to delete it.
    EXPECT_EQ(DeleteObject(palette), 1);
}

TEST_F(HostDraws, UntilItsCallbackStops)
{
    // Static, because a lambda has to be without captures to serve as a plain function pointer. It
    // is set again on each run, since its value outlives the test.
    static int calls;
    calls = 0;
    // Nonzero lets the drawing go on. With a limit of 2 the first call returns 1 and the second 0.
    SetDrawStatusCallback([](uintptr_t limit) -> int32_t { return uintptr_t(++calls) < limit; }, 2);
    EXPECT_EQ(Draw(), 0);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(GetPixel(dc, 240, 48), kGreen); // the circle above it was never reached
    // The callback is not tied to a drawing. Left in place, it would go on returning 0 and stop
    // the next one as well.
    SetDrawStatusCallback(nullptr, 0);
    EXPECT_EQ(Draw(), 1);
}

TEST_F(HostDraws, MeasuresTheContent)
{
    RECT box;
    uint32_t dotsPerInch = 0;
    EXPECT_EQ(GetSymbolUnionLogical(drawing, &box, 0), 1);
    // The hidden square that ends at 6 inches is not counted.
    EXPECT_EQ(box.right, 3 * kInch);
    EXPECT_EQ(box.bottom, 3 * kInch);
    EXPECT_EQ(GetSymbolUnion(drawing, dc, &box, &dotsPerInch, 0), 1);
    EXPECT_EQ(box.right, 3 * kPixelsPerInch);
    EXPECT_EQ(dotsPerInch, uint32_t(kPixelsPerInch));
    Draw(DRAWOPTION_OWN_STYLES, VIEW_PERCENTAGE, 50);
    EXPECT_EQ(GetSymbolRect(drawing, Find("green"), &box), 1);
    // 2 inches at half scale are 96 pixels. The box follows the view of the last drawing.
    EXPECT_EQ(box.left, kPixelsPerInch);
    EXPECT_EQ(GetSymbolRect(nullptr, nullptr, &box), 0);
    // A failed call writes to the box too: left was 96 before it.
    EXPECT_EQ(box.left, -2);
}

// ---- files ----

std::vector<std::string> NamesOf(HDRAWING drawing)
{
    std::vector<std::string> names;
    // Passes the vector through the callback's number, as the callback can't capture it. Returning
    // 0 goes on to the next symbol.
    EnumSymbols(
        drawing,
        [](HSYMBOL symbol, uintptr_t list) -> int32_t {
            const auto* object = reinterpret_cast<CSymbol*>(symbol);
            // An entry is added for each symbol before its name is read, so the size of the list
            // is the number of symbols visited.
            object->GetProperties().GetText(
                PROPID_NAME, reinterpret_cast<std::vector<std::string>*>(list)->emplace_back());
            return 0;
        },
        reinterpret_cast<uintptr_t>(&names), WALK_ALL_PAGES | WALK_HIDDEN_LAYERS);
    return names;
}

TEST_F(HostStoresDrawings, InEveryVersionWithAllSymbols)
{
    const auto names = NamesOf(drawing);
    // Red, green, blue, the group, and the square on the hidden layer. The two squares within the
    // group are not visited by themselves.
    EXPECT_EQ(names.size(), 5u);
    // The options of a save and the version that the loaded result must report. Run lengths change
    // how the data is stored but not the version.
    const struct {
        uint32_t options;
        int32_t version;
    } saves[] = {{SAVE_VERSION_1, 1}, {SAVE_VERSION_2, 2}, {0, 4}, {SAVE_RUN_LENGTH, 4}};
    for (const auto& [options, version] : saves) {
        const std::string other = folder.Path("other.qvx");
        ASSERT_EQ(SaveDrawing(drawing, other.c_str(), options), 1);
        const HDRAWING loaded = LoadDrawing(other.c_str());
        ASSERT_NE(loaded, nullptr);
        EXPECT_EQ(GetDrawingVersion(loaded), version);
        EXPECT_EQ(NamesOf(loaded), names);
        EXPECT_EQ(GetNumberOfPages(loaded), 2);
        EXPECT_EQ(FreeDrawing(loaded), 1);
        // A handle that was freed is refused, not freed twice.
        EXPECT_EQ(FreeDrawing(loaded), 0);
    }
}

// One wrong bit can hide pages and symbols. What is left may be saved, but not over the file.
TEST_F(HostStoresDrawings, OnlyElsewhereWhenAWrongBitCostsSymbols)
{
    CDrawingDoc small;
    auto pages = std::make_unique<CPageContainer>();
    CSymbolList& symbols = pages->AddPage().AddLayer().symbols;
    symbols.AddTail(NewSymbol(NewSquare(0, 0), kRed, "red"));
    symbols.AddTail(NewSymbol(NewSquare(2, 0), kGreen, "green"));
    auto thumbnails = std::make_unique<CThumbnailSet>();
    // Has to happen before the container is moved away below, after which pages is null. The
    // container itself stays where it is.
    thumbnails->Attach(*pages, nullptr);
    small.contents.Insert(std::move(thumbnails));
    small.contents.Insert(std::move(pages));

    // Where wrong bits are tried: not in pixels.
    const struct {
        uint16_t version;
        uint32_t flags;
        size_t head, tail;
    } forms[] = {{0x200, CHUNK_PLAIN_BLOCKS, SIZE_MAX, 0},
                 {0x300, RECORD_PLAIN_FILE | RECORD_RAW_BODY, 60, 300},
                 {0x500, RECORD_PLAIN_FILE | RECORD_RAW_BODY, 60, 300}};
    const std::string damaged = folder.Path("damaged.qvx"), rescued = folder.Path("rescued.qvx");
    int lost = 0, saved = 0;
    for (const auto& [version, flags, head, tail] : forms) {
        small.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        ASSERT_TRUE(small.Save(flags, damaged.c_str()));
        const std::string whole = ReadWholeFile(damaged);
        // The undamaged file must load without an error, otherwise the errors below would prove
        // nothing.
        FreeDrawing(LoadDrawing(damaged.c_str()));
        EXPECT_EQ(GetLastError(), 0u);
        std::filesystem::remove(damaged); // and with it the lock
        // Steps of 13 have no factor in common with 8, so all bit positions get their turn: 0 is
        // bit 0 of byte 0, 13 is bit 5 of byte 1, 26 is bit 2 of byte 3.
        for (size_t bit = 0; bit < whole.size() * 8; bit += 13) {
            const size_t at = bit / 8;
            if (at >= head && at + tail < whole.size()) continue;
            std::string file = whole;
            // The shift binds tighter than the exclusive or, so exactly one bit is turned: for 13
            // the mask is 1 << 5 or 32.
            file[at] = char(file[at] ^ 1 << bit % 8);
            WriteWholeFile(damaged, file);
            const HDRAWING loaded = LoadDrawing(damaged.c_str());
            // Read at once, before another call can set a different error.
            const uint32_t error = GetLastError();
            // A load that fails is acceptable, and so is one that keeps both symbols. What matters
            // is a drawing that opens with fewer: it must carry an error and refuse to replace its
            // own file, which is what a save without a path would do.
            if (loaded && NamesOf(loaded).size() < 2) {
                ++lost;
                EXPECT_EQ(error, ERROR_INVALID_DATA) << version << " at " << at;
                EXPECT_GT(GetNumberOfPages(loaded), 0) << version << " at " << at;
                EXPECT_EQ(SaveDrawing(loaded, nullptr, 0), 0) << version << " at " << at;
                saved += SaveDrawing(loaded, rescued.c_str(), 0);
            }
            // Releases the file before the next round writes over it.
            FreeAllDrawings();
        }
    }
    // Guards against a loop that checks nothing because no damage ever cost a symbol.
    EXPECT_GT(lost, 20);
    EXPECT_GT(saved, lost / 2); // all but those with styles of kinds that nobody knows
}

// A wrong bit in the name of the pages makes them contents that nobody knows. Others really are.
TEST_F(HostStoresDrawings, WithContentsThatNobodyKnowsUnlessTheseAreThePages)
{
    const std::string other = folder.Path("other.qvx");
    for (const uint16_t version : {0x200, 0x300, 0x500, 0x510}) {
        CDrawingDoc small;
        auto pages = std::make_unique<CPageContainer>();
        pages->AddPage().AddLayer();
        small.contents.Insert(std::move(pages));
        small.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        ASSERT_TRUE(small.Save(RECORD_PLAIN_FILE | RECORD_RAW_BODY, other.c_str()));
        small.ReleaseWorkingCopy();
        const std::string whole = ReadWholeFile(other);
        constexpr size_t kProperties = 17; // a length and so many bytes
        // In version 0x200 the name is four letters. In the others it is one byte behind the
        // properties: if the byte at 17 says 30, these end at 47 and the name is at 48. The cast
        // keeps lengths above 127 from turning negative.
        const size_t name =
            version == 0x200 ? whole.find("dids") : kProperties + 1 + uint8_t(whole[kProperties]);
        // All bits of the name, 32 for four letters and 8 for one byte.
        for (size_t bit = 0; bit < (version == 0x200 ? 32 : 8); ++bit) {
            std::string file = whole;
            file[name + bit / 8] = char(file[name + bit / 8] ^ 1 << bit % 8);
            WriteWholeFile(other, file);
            EXPECT_EQ(LoadDrawing(other.c_str()), nullptr) << version << " bit " << bit;
            EXPECT_EQ(GetLastError(), ERROR_INVALID_DATA);
        }
        // Nothing at all may be what is left of a longer file.
        WriteWholeFile(other, whole.substr(0, name));
        const HDRAWING rest = LoadDrawing(other.c_str());
        // A file that ends before the name opens, but must not be replaced by what was read from
        // it.
        EXPECT_EQ(SaveDrawing(rest, nullptr, 0), 0);
        EXPECT_EQ(FreeDrawing(rest), 1);
    }
    const Contents strange = {{40, "0123456789"}, {11, ""}};
    WriteRecordFile(other, strange);
    // Each round reads what the one before it has saved, so the unknown contents have to survive
    // every format and not just the first load.
    for (const auto options : {0u, uint32_t{SAVE_VERSION_2}, uint32_t{SAVE_RUN_LENGTH}}) {
        const HDRAWING loaded = LoadDrawing(other.c_str());
        ASSERT_NE(loaded, nullptr);
        EXPECT_EQ(ContentsOf(*reinterpret_cast<CDrawingDoc*>(loaded)), AsRaw(strange));
        EXPECT_EQ(SaveDrawing(loaded, nullptr, options), 1);
        FreeDrawing(loaded);
    }
}

// A disk that was pulled out early leaves zeros in place of contents, or none at all.
TEST_F(HostStoresDrawings, OnlyElsewhereWhenOthersAreMissingBehindThem)
{
    const std::string other = folder.Path("other.qvx"), rescued = folder.Path("rescued.qvx");
    CDrawingDoc small;
    small.properties.SetNumber(PROPID_FORMAT_VERSION, 0x300);
    // The document keeps what it was given earlier, so the second file holds the thumbnails and
    // the pages.
    const auto insertAndSave = [&](std::unique_ptr<CContentObject> content) {
        small.contents.Insert(std::move(content));
        EXPECT_TRUE(small.Save(RECORD_PLAIN_FILE | RECORD_RAW_BODY, other.c_str()));
        small.ReleaseWorkingCopy(); // and with it the file
        return ReadWholeFile(other);
    };
    const std::string thumbnails = insertAndSave(std::make_unique<CThumbnailSet>());
    auto container = std::make_unique<CPageContainer>();
    container->AddPage().AddLayer();
    const std::string pages = insertAndSave(std::move(container));
    // The files and the number of pages they must report, where -1 stands for a drawing without
    // any. The last one has its pages, but the bytes behind the zeros show that something else is
    // lost.
    const struct {
        std::string file;
        int32_t pages;
    } cases[] = {{thumbnails, -1},
                 {thumbnails + std::string(5000, '\0') + "the rest of the pages", -1},
                 {pages + std::string(4095, '\0') + "the rest of others", 1}};
    for (const auto& [file, count] : cases) {
        WriteWholeFile(other, file);
        const HDRAWING loaded = LoadDrawing(other.c_str());
        ASSERT_NE(loaded, nullptr) << file.size();
        EXPECT_EQ(GetNumberOfPages(loaded), count);
        // Refused in place and accepted elsewhere, even where the pages themselves could be read.
        EXPECT_EQ(SaveDrawing(loaded, nullptr, 0), 0) << file.size();
        EXPECT_EQ(SaveDrawing(loaded, rescued.c_str(), 0), 1);
        FreeDrawing(loaded);
    }
}

TEST_F(HostStoresDrawings, InPlaceWhenAllPagesAreForTheBackground)
{
    auto& document = *reinterpret_cast<CDrawingDoc*>(drawing);
    // The page container is the only content that the fixture put into the document.
    document.contents.GetHeadObject()->properties.SetNumber(PROPID_ROLE, PAGEROLE_BACKGROUND);
    EXPECT_EQ(SaveDrawing(drawing, nullptr, 0), 1);
    FreeAllDrawings();
    const HDRAWING loaded = LoadDrawing(path.c_str());
    EXPECT_EQ(NamesOf(loaded).size(), 5u);
    // The role must not make the pages count as missing, which would forbid a save in place.
    EXPECT_EQ(SaveDrawing(loaded, nullptr, 0), 1);
}

TEST_F(HostStoresDrawings, ThatDidNotExistBefore)
{
    const std::string fresh = folder.Path("fresh.qvx");
    // The last member lets a missing file be made: LoadDrawing fails for the same path that
    // LoadDrawingEx opens below.
    const LOADDRAWINGPARAMS params{sizeof params, fresh.c_str(), 1};
    const std::string unreadable = folder.Path("");
    const LOADDRAWINGPARAMS existing{sizeof existing, unreadable.c_str(), 1};
    EXPECT_EQ(LoadDrawingEx(&existing), nullptr); // else a save would replace it
    EXPECT_EQ(LoadDrawing(fresh.c_str()), nullptr);
    const HDRAWING made = LoadDrawingEx(&params);
    ASSERT_NE(made, nullptr);
    // A new drawing starts with one page and one layer, both current, and without symbols.
    EXPECT_EQ(GetNumberOfPages(made), 1);
    EXPECT_EQ(GetNumberOfLayers(made), 1);
    EXPECT_EQ(GetCurrentPage(made), 1);
    EXPECT_EQ(GetCurrentLayer(made), 1);
    EXPECT_EQ(GetDrawingSymbolCount(made, WALK_HIDDEN_SYMBOLS), 0);
    EXPECT_EQ(AppendSymbol(made, 1, 1, CopySymbol(Find("red"))), 1);
    EXPECT_EQ(SaveDrawing(made, nullptr, 0), 1);
    const HDRAWING loaded = LoadDrawing(fresh.c_str());
    EXPECT_EQ(GetDrawingSymbolCount(loaded, 0), 1);
    // Black first, so that the white corner must come from the call.
    PatBlt(dc, 0, 0, kWidth, kHeight, BLACKNESS);
    EXPECT_EQ(DrawThumbnail(loaded, dc, &target, 0, 0, 0, 0, 0), 0);
    EXPECT_EQ(GetPixel(dc, 0, 0), kWhite);
}

// Older programs wrote thumbnails into chunk files too.
TEST_F(HostStoresDrawings, WithThumbnailsInChunks)
{
    auto& document = *reinterpret_cast<CDrawingDoc*>(drawing);
    const std::string old = folder.Path("old.qvx");
    {
        CChunkStream stream(CHUNK_PLAIN_BLOCKS, {}, 0x200);
        ASSERT_TRUE(stream.Create(old.c_str()));
        // Opens a chunk by its four letters, either as a list of others or as a chunk that holds
        // data.
        const auto enter = [&](const char* name, bool isList) {
            FOURCC id = MakeFourCC(name[0], name[1], name[2], name[3]);
            return stream.Descend(isList, id) == CHUNK_ENTERED;
        };
        ASSERT_TRUE(enter("prop", false) && document.properties.WriteChunk(stream));
        // Leaves the properties, then opens a list and the chunk with the image in it. The &&
        // keeps these steps in order and stops at the first that fails.
        ASSERT_TRUE(stream.Ascend(0) && enter("ditn", true) && enter("thnl", false));
        // The last number written ahead of this image is its size in the stream, so the two must
        // agree.
        const CRaster image = RasterMake(100, 75, 24);
        for (const uint32_t number : {0x80000200u, 0x80000000u, 0x80000001u, 0x200u, 1u, 0x201u,
                                      RasterGetStreamSize(image)})
            ASSERT_TRUE(stream.WriteValue(number));
        ASSERT_TRUE(RasterWrite(image, stream) && stream.WriteValue(0x80000201u));
        ASSERT_TRUE(stream.Ascend(0));
        for (const auto& content : document.contents)
            ASSERT_TRUE(content->WriteChunk(stream) && stream.Ascend(0));
        // The stream is closed and destroyed within this block, before the file is loaded.
        ASSERT_TRUE(stream.Close(true));
    }
    const HDRAWING thumbnails = LoadThumbnail(old.c_str());
    ASSERT_NE(thumbnails, nullptr);
    PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
    DrawThumbnail(thumbnails, dc, &target, 0, 0, 0, 0, 0);
    // The surface was white, so the black centre comes from the image in the chunk.
    EXPECT_EQ(GetPixel(dc, 200, 200), RGB(0, 0, 0));
    EXPECT_EQ(SaveDrawing(LoadDrawing(old.c_str()), nullptr, 0), 1);
}

// A save draws the thumbnails, and the host hears of that.
TEST_F(HostStoresDrawings, WhileItsCallbackOpensOthers)
{
    const std::string fresh = folder.Path("fresh.qvx");
    const LOADDRAWINGPARAMS params{sizeof params, fresh.c_str(), 1};
    const HDRAWING made = LoadDrawingEx(&params);
    const HSYMBOL symbol = CopySymbol(Find("red"));
    EXPECT_EQ(AppendSymbol(made, 1, 1, symbol), 1);
    // Something besides the symbol that has to reach the file although other drawings come and go
    // during the save.
    EXPECT_EQ(SetProperty(made, symbol, "price", "12"), 1);
    static int opened;
    opened = 0;
    SetDrawStatusCallback(
        [](uintptr_t other) -> int32_t {
            // FreeDrawing returns 1 for a drawing that did open, so the sum counts the successful
            // loads in the midst of the save.
            opened += FreeDrawing(LoadDrawing(reinterpret_cast<const char*>(other)));
            return 1;
        },
        reinterpret_cast<uintptr_t>(path.c_str()));
    EXPECT_EQ(SaveDrawing(made, nullptr, 0), 1);
    // Taken away before the next load, and before the count is checked, which would be 0 had the
    // save not called back.
    SetDrawStatusCallback(nullptr, 0);
    EXPECT_GT(opened, 0);
    const HDRAWING saved = LoadDrawing(fresh.c_str());
    char price[8] = "";
    GetProperty(saved, SymbolFromName(saved, "red"), "price", price, sizeof price);
    EXPECT_STREQ(price, "12");
}

// The host may stop that. Half a thumbnail never takes the place of a whole one.
TEST_F(HostStoresDrawings, WithTheEarlierThumbnailWhenItsCallbackStops)
{
    const std::string fresh = folder.Path("fresh.qvx");
    const LOADDRAWINGPARAMS params{sizeof params, fresh.c_str(), 1};
    const HDRAWING made = LoadDrawingEx(&params);
    for (const char* name : {"red", "blue", "green"})
        EXPECT_EQ(AppendSymbol(made, 1, 1, CopySymbol(Find(name))), 1);
    // Saves in place and returns the picture of the thumbnail that is then in the file.
    const auto saveAndShow = [&](HDRAWING saved, bool isStopped) {
        static int calls;
        calls = 0;
        // When it is to stop, the first call returns 1 and the second 0, so there are 2 calls.
        // Otherwise it lets all three symbols pass, with one call for each.
        SetDrawStatusCallback([](uintptr_t stops) -> int32_t { return ++calls < 2 || !stops; },
                              isStopped);
        // Stopping the thumbnail does not make the save fail.
        EXPECT_EQ(SaveDrawing(saved, nullptr, 0), 1);
        SetDrawStatusCallback(nullptr, 0);
        EXPECT_EQ(calls, isStopped ? 2 : 3);
        PatBlt(dc, 0, 0, kWidth, kHeight, BLACKNESS);
        DrawThumbnail(LoadThumbnail(fresh.c_str()), dc, &target, 0, 0, 0, 0, 0);
        std::vector<uint32_t> pixels(size_t{kWidth} * kHeight);
        GetBitmapBits(bitmap, int32_t(pixels.size() * sizeof pixels[0]), pixels.data());
        return pixels;
    };
    const auto whole = saveAndShow(made, false);
    SetSolidSymbolFill(made, SymbolFromName(made, "red"), kBlue, 0);
    // The red symbol is blue by now, so an equal picture can only be the earlier one. The vectors
    // are compared within EXPECT_TRUE, which does not print 160000 pixels on failure.
    EXPECT_TRUE(saveAndShow(made, true) == whole);
    FreeDrawing(made);
    const HDRAWING loaded = LoadDrawing(fresh.c_str());
    // The same after a fresh load, when the earlier thumbnail has to come from the file.
    EXPECT_TRUE(saveAndShow(loaded, true) == whole);
    // A save that runs to its end does show the change, so the pictures above were not equal for
    // lack of a difference.
    EXPECT_FALSE(saveAndShow(loaded, false) == whole);
}

TEST_F(HostStoresDrawings, AndGetsOneOfTwoThatAreWrittenInOnePlace)
{
    constexpr int kNotes = 20;
    // Hides the member of the same name.
    const std::string path = folder.Path("shared.qvx");
    std::string files[2];
    for (int i = 0; i < 2; ++i) {
        // Twenty notes of 20000 characters, all "a" in the first file and all "b" in the second,
        // make the load long enough to be interrupted between its reports.
        const std::string note(20000, char('a' + i));
        for (int number = 0; number < kNotes; ++number)
            SetProperty(drawing, Find("red"), std::to_string(number).c_str(), note.c_str());
        ASSERT_EQ(SaveDrawing(drawing, path.c_str(), SAVE_VERSION_2), 1);
        files[i] = ReadWholeFile(path);
    }
    FreeAllDrawings();
    WriteWholeFile(path, files[0]);
    std::function<void()> writeOver = [&] { WriteWholeFile(path, files[1]); };
    SetLoadStatusCallback(
        [](uint32_t percent, uintptr_t write) -> int32_t {
            auto& waiting = *reinterpret_cast<std::function<void()>*>(write);
            // The exchange empties the function before it runs, so the file is replaced once, in
            // the first report above 50 percent.
            if (percent > 50 && waiting) std::exchange(waiting, nullptr)();
            return 0;
        },
        reinterpret_cast<uintptr_t>(&writeOver), 1);
    const HDRAWING loaded = LoadDrawing(path.c_str());
    // Empty now, which proves that the file was replaced during the load.
    EXPECT_FALSE(writeOver);
    for (int number = 0; number < kNotes; ++number) {
        char note[8] = "";
        GetProperty(loaded, SymbolFromName(loaded, "red"), std::to_string(number).c_str(), note,
                    sizeof note);
        // Seven characters and the terminator fill the buffer. One note with an "a" would mean
        // that the drawing was put together from both files.
        EXPECT_STREQ(note, "bbbbbbb");
    }
}

TEST_F(HostStoresDrawings, WithThumbnailsThatOpenAndEndAlone)
{
    const std::string fresh = folder.Path("fresh.qvx");
    const LOADDRAWINGPARAMS params{sizeof params, fresh.c_str(), 1};
    ASSERT_EQ(SaveDrawing(LoadDrawingEx(&params), nullptr, 0), 1);
    const HDRAWING thumbnails = LoadThumbnail(fresh.c_str());
    ASSERT_NE(thumbnails, nullptr);
    EXPECT_EQ(FreeDrawing(thumbnails), 1);
    EXPECT_EQ(FreeDrawing(thumbnails), 0);
    FreeAllDrawings();
    EXPECT_NE(LoadThumbnail(fresh.c_str()), nullptr);
    // Returns 1 while the thumbnails are open and 0 when nothing is left.
    EXPECT_EQ(FreeAllDrawings(), 1);
    EXPECT_EQ(FreeAllDrawings(), 0);

    // Here nonzero stops, the opposite of the draw callback, where it goes on.
    SetLoadStatusCallback([](uint32_t, uintptr_t) -> int32_t { return 1; }, 0, 0);
    EXPECT_EQ(LoadThumbnail(fresh.c_str()), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_CANCELLED);
    // The callback was used up by the load that it stopped.
    EXPECT_NE(LoadThumbnail(fresh.c_str()), nullptr);

    // A callback that lets a thumbnail pass still serves the next drawing.
    int32_t mustStop = 0;
    SetLoadStatusCallback(
        [](uint32_t, uintptr_t answer) { return *reinterpret_cast<int32_t*>(answer); },
        reinterpret_cast<uintptr_t>(&mustStop), 0);
    // An answer of 0 lets the thumbnails through and does not use the callback up. It is still
    // there to stop the drawing below, and gone for the one after that.
    EXPECT_NE(LoadThumbnail(fresh.c_str()), nullptr);
    mustStop = 1;
    EXPECT_EQ(LoadDrawing(fresh.c_str()), nullptr);
    EXPECT_NE(LoadDrawing(fresh.c_str()), nullptr);
}

TEST_F(HostStoresDrawings, AndFailsWithoutLosingTheirPlace)
{
    // Fails because the folder does not exist. The drawing must keep its version, not the one it
    // was asked to take on, and its path, to which the next save without a path writes.
    EXPECT_EQ(SaveDrawing(drawing, folder.Path("missing/new.qvx").c_str(), SAVE_VERSION_2), 0);
    EXPECT_EQ(GetDrawingVersion(drawing), 4);
    SetSolidSymbolFill(drawing, Find("red"), kBlue, 0);
    EXPECT_EQ(SaveDrawing(drawing, nullptr, 0), 1);
    const HDRAWING saved = LoadDrawing(path.c_str());
    COLORREF color = 0;
    GetSolidSymbolFill(saved, SymbolFromName(saved, "red"), &color);
    EXPECT_EQ(color, kBlue);
    const std::string pipe = folder.Path("pipe");
    // Opening a pipe that nobody writes to would wait without end, so the load has to turn it
    // down.
    EXPECT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_EQ(LoadDrawing(pipe.c_str()), nullptr);
}

TEST_F(HostStoresDrawings, AndHearsOfProgress)
{
    static std::vector<uint32_t> reports;
    const std::string chunks = folder.Path("chunks.qvx"), unknown = folder.Path("unknown.qvx");
    const LOADDRAWINGPARAMS params{sizeof params, chunks.c_str(), 1};
    EXPECT_EQ(SaveDrawing(LoadDrawingEx(&params), nullptr, SAVE_VERSION_2), 1);
    WriteRecordFile(unknown, {{40, std::string(500000, '\0')}}); // which might hide pages
    // Files of different forms, and the unknown one both with step 0 and in steps of 10.
    const struct {
        std::string path;
        uint32_t step;
    } cases[] = {{path, 10}, {chunks, 10}, {unknown, 0}, {unknown, 10}};
    for (const auto& [file, step] : cases) {
        reports.clear();
        // Set anew in each round, because a callback serves a single load.
        SetLoadStatusCallback(
            [](uint32_t percent, uintptr_t) -> int32_t {
                reports.push_back(percent);
                return 0;
            },
            0, step);
        EXPECT_NE(LoadDrawing(file.c_str()), nullptr);
        ASSERT_FALSE(reports.empty());
        // Reports may repeat a value but not fall back, and 100 may come once at most.
        EXPECT_TRUE(std::is_sorted(reports.begin(), reports.end()));
        EXPECT_LE(reports.back(), 100u);
        EXPECT_LE(std::ranges::count(reports, 100u), 1) << file << " in steps of " << step;
    }

    SetLoadStatusCallback([](uint32_t, uintptr_t) -> int32_t { return 1; }, 0, 0);
    EXPECT_EQ(LoadDrawing(path.c_str()), nullptr);
    EXPECT_NE(LoadDrawing(path.c_str()), nullptr); // the callback served one load

    // A callback that looks into another drawing.
    SetSymbolID(drawing, Find("red"), 42);
    const std::string numbered = folder.Path("numbered.qvx");
    EXPECT_EQ(SaveDrawing(drawing, numbered.c_str(), 0), 1);
    SetLoadStatusCallback(
        [](uint32_t, uintptr_t other) -> int32_t {
            // Answers 0, which goes on, only if the symbol is found in the other drawing while
            // this one loads. A lookup that failed would stop the load and leave no symbol 42 to
            // find.
            return !SymbolFromName(reinterpret_cast<HDRAWING>(other), "red");
        },
        reinterpret_cast<uintptr_t>(drawing), 0);
    EXPECT_NE(SymbolFromID(LoadDrawing(numbered.c_str()), 42), nullptr);
}

} // namespace
