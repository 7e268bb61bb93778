// Whole drawings for the tests: one with every kind of outline and symbol in its layers, and what
// it takes to load it again.
#pragma once

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "model/annotations/callout_symbol.h"
#include "model/annotations/dimension_symbol.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "model/blends/blend_symbol.h"
#include "model/contents/metafile_picture.h"
#include "model/creators.h"
#include "model/pages/page.h"
#include "model/paths/compound_shape.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/line_shape.h"
#include "model/shapes/point_list_shape.h"
#include "model/shapes/polygon_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbol_makers.h"
#include "model/symbols/embedded_symbol.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/picture_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "model/symbols/text_symbol.h"
#include "model/tiles/tiled_fill.h"
#include "storage/services/hook_registry.h"
#include "storage/test_drawings.h"
#include "styles/arrowheads/arrowheads.h"
#include "styles/effects/transform_effect.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/hatches/hatch_fill.h"
#include "styles/patterns/pattern_fill.h"
#include "styles/style_kinds.h"
#include "text/object/drawing_text.h"

// The library, started as far as drawings need it.
class WholeDrawings : public DrawingFiles
{
protected:
    // The engine member starts before this body runs and stops after the destructor's, so
    // registering and clearing up both happen while it is there. The hook context has to exist
    // first, as the creators are registered in it. GoogleTest builds a new fixture for each test,
    // so this is done anew each time.
    WholeDrawings()
    {
        SymRegisterCreators(*HookCreateContext());
        StyleRegisterKinds();
        TxtRegisterTexts();
    }
    ~WholeDrawings() override
    {
        SymMakers.makeText = nullptr;
        HookDestroyContext();
    }

private:
    const CGreStartCounter engine;
};

inline CPageContainer& PagesOf(const CDrawingDoc& drawing)
{
    // The cast to a reference throws std::bad_cast if the first object is something other than a
    // page container. There must be a first object, and the result lives no longer than the
    // drawing.
    return dynamic_cast<CPageContainer&>(*drawing.contents.GetHeadObject());
}

inline void AddEveryOutline(CSymbolList& list)
{
    constexpr POINT path[] = {{0, 0},      {900, 0}, {900, 900}, {0, 900},
                              {-300, 600}, {0, 300}, {450, 100}};
    auto* const compound = new CCompoundShape;
    compound->members.AddTail(new CShapeSymbol(new CEllipseShape({0, 0, 900, 900})));
    compound->members.AddTail(new CShapeSymbol(new CRectShape({300, 300, 600, 600})));
    // These are bare pointers until the loop below hands each to a symbol of its own, so an
    // outline may stand here only once. Its index also chooses its styles, effect, turn and place.
    CShape* const outlines[] = {new CRectShape({0, 0, 900, 600}),
                                new CRectShape({0, 0, 900, 600}, 200),
                                new CEllipseShape({0, 0, 900, 600}),
                                new CEllipseShape({0, 0, 900, 600}, {0, 0}, {900, 0}, ARC_PIE),
                                new CEllipseShape({0, 0, 900, 600}, {0, 0}, {900, 0}, ARC_OPEN),
                                new CPolygonShape({450, 450}, {450, 0}, 0, 5, 1),
                                new CPolygonShape({450, 450}, {450, 0}, 40, 6, 0),
                                new CLineShape({0, 0}, {900, 600}),
                                new CPolyCurveShape(CURVE_PLAIN, path, true),
                                new CPolyCurveShape(CURVE_BEZIER, path, false),
                                new CPolyCurveShape(CURVE_SMOOTH, path, false),
                                new CPolyCurveShape(CURVE_BSPLINE, path, true),
                                compound,
                                new CPointListShape(std::span(path).first(2), {450, 450}, 7, true)};
    const CNoFill none;
    const CSolidFill red(GreRed), blue(GreBlue, FILLRULE_WINDING);
    const CGradientFill linear(
        {.angle = 300, .start = GreRed, .end = GreBlue, .stops = {{GreWhite, 40}}});
    const CGradientFill rings(
        {.type = GRADIENT_RADIAL, .centreX = 50, .centreY = 30, .start = GreWhite, .end = GreRed});
    CHatchFill hatch(4);
    hatch.lines.push_back(
        {.style = HATCHLINE::kCustom, .angle = 300, .spacing = 70, .penWidth = 9});
    const CPatternFill pattern(RasterMakeHatch(20, GreRed, GreWhite), 50, true);
    // Seven fills against two line styles: outlines seven places apart share a fill but differ in
    // parity, so the 14 outlines cover each pair of fill and line once. With an eighth fill, each
    // fill would meet only one of the lines.
    const CFillStyle* const fills[] = {&none, &red, &blue, &linear, &hatch, &pattern, &rings};
    CStrokedLine wide;
    wide.SetFill(linear);
    wide.penSize = {60, 40};
    wide.penAngle = 300;
    wide.dashPattern = 3;
    wide.options = CAP_FLAT | JOIN_MITER << 3 | 0x40;
    const CSolidLine thin(2, GreDarkGrey);
    CCustomArrowheads heads(1, 14);
    heads.start.symbol = MakeRef<CGroupSymbol>();
    heads.start.symbol->children.AddTail(new CShapeSymbol(new CRectShape({-50, -50, 50, 50})));
    heads.end.offsetY = -30;
    heads.end.usesLineStyle = false;
    const CArrowheads plainHeads(2, 11);
    CTransformEffect shadow;
    shadow.matrix.tx = shadow.matrix.ty = 50;
    shadow.fill = blue.Clone();
    shadow.line = thin.Clone();
    int32_t number = 0;
    // Take index 7, the straight line: it is odd, so it gets the wide line; 7 % 7 = 0 gives no
    // fill, 7 % 4 = 3 turns it, and column 2 of row 1 moves it by (2000, 1000). Its name is "8",
    // as the counter goes up before the text is made.
    for (CShape* const outline : outlines) {
        auto* const symbol = new CShapeSymbol(outline);
        list.AddTail(symbol);
        if (number % 2)
            symbol->SetLineStyle(&wide, STYLEMASK_LINE);
        else
            symbol->SetLineStyle(&thin, 0);
        symbol->SetFillStyle(fills[size_t(number) % std::size(fills)], 0);
        if (!outline->IsClosed()) {
            const CLineEndStyle* const ends[] = {&heads, &plainHeads};
            symbol->SetLineEndStyle(ends[number % 2], STYLEMASK_LINE_END);
        }
        if (number % 5 == 1) symbol->SetEffectStyle(&shadow, 0);
        // Turning comes before moving, while the outline still lies near the origin; afterwards a
        // turn about (0, 0) would swing it out of its cell. Index 11 gets both the shadow and the
        // turn.
        if (number % 4 == 3) symbol->Rotate({0, 0}, 300);
        symbol->MoveBy({1000 * (number % 5), 1000 * (number / 5)});
        symbol->ChangeProperties().SetText(PROPID_NAME, std::to_string(++number).c_str());
    }
}

// Inside an outline, and along it.
inline void AddTiles(CSymbolList& list)
{
    CTiledFill tiles;
    tiles.SetTile(MakeRef<CShapeSymbol>(new CRectShape({0, 0, 80, 50})));
    tiles.layout = TILE_ROWS;
    tiles.placing.stagger = 50;
    CStrokedLine wide;
    wide.SetFill(tiles);
    wide.penSize = {60, 60};
    // Column 4 of row 3 in the grid of 1000 units is free: the 14 outlines end in row 2, and the
    // embedded objects take columns 2 and 3 of this row.
    auto* const symbol = new CShapeSymbol(new CEllipseShape({4000, 3000, 4900, 3600}));
    list.AddTail(symbol);
    symbol->SetFillStyle(&tiles, 0);
    symbol->SetLineStyle(&wide, 0);
}

// A small metafile, shown twice.
inline void AddEmbeddedObjects(CSymbolList& list)
{
    const HDC recorder = CreateMetaFileA(nullptr);
    // The mapping mode must come first, since GDI ignores window extents in its fixed modes. In a
    // window of 10 by 10, the circle from 1 to 9 leaves a tenth free on each side.
    SetMapMode(recorder, MM_ANISOTROPIC);
    SetWindowOrgEx(recorder, 0, 0, nullptr);
    SetWindowExtEx(recorder, 10, 10, nullptr);
    SelectObject(recorder, GetStockObject(4)); // black
    Ellipse(recorder, 1, 1, 9, 9);
    const CObjectContentRef picture(
        new CMetafilePicture(CloseMetaFile(recorder), {100, 100}, {0, 0, 900, 900}));
    for (const POINT place : {POINT{2000, 3000}, POINT{3000, 3000}}) {
        auto* const symbol = new CEmbeddedSymbol(picture.Get());
        list.AddTail(symbol);
        symbol->MoveBy(place);
    }
}

// Between two of the symbols, turned, and in a group another one that has lost an end.
inline void AddBlends(CSymbolList& list)
{
    // Both ends are read before anything is appended, or the tail would be the blend itself. The
    // list needs at least two symbols; from MakePages these are the second outline and the group.
    const CSymbolRef start = list.GetHead()->next->symbol, end = list.GetTail()->symbol;
    auto* const blend = new CBlendSymbol({start, end}, {{{0}, {1}, 3}, {{0}, {1, 2, false}, 2}});
    auto* const group = new CGroupSymbol;
    list.AddTail(blend);
    list.AddTail(group);
    blend->Rotate({2500, 2000}, 100);
    // The middle slot is empty, so the link from 0 to 1 has nothing at its far end, while the one
    // from 2 to 0 still has both.
    group->children.AddTail(new CBlendSymbol({start, {}, end}, {{{0}, {1}, 3}, {{2}, {0}, 1}}));
    group->Scale({0, 4000}, 0.5, 0.5);
}

// An image upright, turned, mirrored, clear in places and in other forms.
inline void AddPictures(CSymbolList& list)
{
    CRaster image = RasterMake(20, 10, 24);
    for (POINT at{0, 0}; at.y < image.height; ++at.y) {
        // The largest values, 19 * 12 = 228 and 9 * 25 = 225, still fit a byte; a larger image
        // would wrap round.
        for (at.x = 0; at.x < image.width; ++at.x)
            RasterSetPixel(image, at, ColorRGB(uint8_t(at.x * 12), uint8_t(at.y * 25), 99));
    }
    const CPictureHandleRef shared(new CPictureHandle(image));
    const CSolidFill fill(GreGreen);
    // The order counts: shared is made from the image before this marking, masked and frame after
    // it. Blue is 99 throughout, inside the range, so red and green decide: x = 9 and y = 4 give
    // 108 and 100, inside, while x = 11 gives 132, outside.
    RasterMarkColorRange(image, RGB(0, 0, 0), RGB(120, 120, 120), true);
    auto* const upright = new CPictureSymbol(shared.Get(), {0, 0, 19, 9}, {0, 0, 900, 600});
    auto* const turned = new CPictureSymbol(shared.Get(), {5, 0, 14, 9}, {0, 0, 900, 600});
    auto* const masked =
        new CPictureSymbol(new CPictureHandle(image), {0, 0, 19, 9}, {0, 0, 900, 600});
    turned->Rotate({450, 300}, 300);
    upright->SetFillStyle(&fill, STYLEMASK_FILL);
    CRaster few = RasterMake(20, 10, 4, std::array{GreBlack, GreRed, GreWhite});
    RasterFillRect(few, {5, 2, 14, 7}, GreRed);
    auto* const frame = new CPictureSymbol(new CPictureHandle(RasterToKind(image, RASTER_FRAME)),
                                           {0, 0, 19, 9}, {0, 0, 900, 600});
    auto* const colored =
        new CPictureSymbol(new CPictureHandle(few), {0, 0, 19, 9}, {0, 0, 900, 600});
    // Source rows run from 9 to 0 and the target from 900 to 0, so the image is flipped both ways.
    // Source rectangles include their last pixel: 0 to 19 are all 20 columns.
    auto* const mirrored = new CPictureSymbol(shared.Get(), {0, 9, 19, 0}, {900, 0, 0, 600});
    int32_t x = 0;
    for (CPictureSymbol* const picture : {upright, turned, masked, frame, colored, mirrored}) {
        list.AddTail(picture);
        picture->MoveBy({x, 3000});
        x += 1000;
    }
}

// The caller gets a bare pointer and has to pass it on to an owner, here a CTextSymbol,
// CDimensionText or CLabelText.
inline CDrawingText* NewText()
{
    FONTREC font;
    font.height = 250;
    std::strcpy(font.face, "Liberation Sans");
    const CSolidFill ink(GreBlue);
    auto* const text = new CDrawingText;
    text->SetFontRecord(&font);
    text->SetFillStyle(&ink);
    return text;
}

// The new symbol is the tail of the list on return, which AddTexts relies on to turn the label.
inline CDrawingText& AddText(CSymbolList& list, POINT anchor)
{
    CDrawingText* const text = NewText();
    text->anchor = anchor;
    list.AddTail(new CTextSymbol(text));
    return *text;
}

// Labels, a list that flows through two frames, and texts along paths.
inline void AddTexts(CSymbolList& list, bool areLinked)
{
    const CSolidFill paper(GreLightGrey);
    CDrawingText& label = AddText(list, {200, 200});
    label.SetText("label");
    label.SetBackgroundFill(&paper);
    list.GetTail()->symbol->Rotate({200, 200}, 300);

    CDrawingText& free = AddText(list, {3000, 200});
    free.SetText("free\rtext");
    free.SetAlignment(TEXTALIGN_CENTRE);

    TEXTFORMAT item(free.format), raised(free.format);
    const auto dot = MakeRef<CGroupSymbol>();
    dot->children.AddTail(new CShapeSymbol(new CEllipseShape({0, 0, 80, 80})));
    item.paragraph.object = dot;
    item.paragraph.leftIndent = 150;
    item.paragraph.tabs.push_back({600});
    raised.character.flags = CHAR_SUPERSCRIPT;
    CDrawingText& frame = AddText(list, {});
    CDrawingText& next = AddText(list, {});
    frame.SetFrame(*new CRectShape({200, 1000, 1500, 1800}));
    next.SetFrame(*new CEllipseShape({2000, 1000, 3500, 2500}));
    // Only the first frame is given runs; the second has no words but those that reach it by this
    // link, which is made before there is text to flow.
    if (areLinked) frame.FlowInto(next);
    const TEXTRUN runs[] = {{"first\tin a list\rsecond", item}, {"2", raised}, {" and on", item}};
    frame.SetRuns(runs);

    constexpr POINT wave[] = {{200, 3400}, {1500, 2400}, {2500, 4400}, {3800, 3400}};
    for (const uint32_t mode :
         {TEXTPATH_FROM_START | TEXTPATH_TURNED, TEXTPATH_CENTRED | TEXTPATH_SKEWED}) {
        // Each mode starts with a new record, so the side and distance set for the wave don't
        // carry over to the next ellipse.
        TEXTPATHREC path;
        path.mode = mode;
        path.flag = 1;
        CDrawingText& round = AddText(list, {});
        round.SetPath(*new CEllipseShape({3900, 800, 4700, 1600}), path);
        round.SetText("around");
        path.side = TEXTPATHREC::SIDE_INNER;
        path.distance = 30;
        CDrawingText& along = AddText(list, {});
        along.SetPath(*new CPolyCurveShape(CURVE_BEZIER, wave, false), path);
        along.SetText("along a wave");
    }
}

// A width, a height, a slanting length and an explanation.
inline void AddAnnotations(CSymbolList& list)
{
    constexpr ANNOTATIONKIND kKinds[] = {ANNOTATION_HORIZONTAL, ANNOTATION_VERTICAL,
                                         ANNOTATION_ALIGNED};
    const CArrowheads heads(2, 2);
    for (const ANNOTATIONKIND kind : kKinds) {
        const CRefHandle<CDimensionText> text(new CDimensionText(NewText()));
        auto* const dimension = new CDimensionSymbol(kind, {500, 500}, {2500, 1800});
        list.AddTail(dimension);
        dimension->gap = dimension->extension = 100;
        dimension->SetLineEndStyle(&heads, 0);
        dimension->SetAnchor({300, 2300});
        // The two points are 2000 apart across, 1300 down and about 2385 in a straight line, so
        // each kind has its own length to show. The value goes into the text before the dimension
        // takes it as a label.
        text->SetValue(dimension->Measure());
        dimension->SetLabel(text);
    }
    CDrawingText* const words = NewText();
    words->SetText("Here");
    auto* const callout = new CCalloutSymbol({3000, 600}, {3900, 1500}, 3);
    list.AddTail(callout);
    callout->hasBar = callout->hasBox = true;
    callout->labelGap = callout->frameMargin = 100;
    callout->SetLabel(MakeRef<CLabelText>(words));
}

// Blends are rebuilt by a load or become groups, as annotations do, and older files hold turned
// pictures as images of themselves, the oldest also linked texts as single ones: without such
// symbols a saved drawing is the same byte for byte.
inline std::unique_ptr<CPageContainer> MakePages(bool hasConverted = true, bool hasLinks = true)
{
    auto pages = std::make_unique<CPageContainer>();
    pages->properties.SetNumber(PROPID_ROLE, PAGEROLE_PAGES);
    pages->currentPage = 1;
    for (int i = 0; i < 3; ++i) {
        CPage& page = pages->AddPage();
        page.ChangeProperties().SetTextByName("page number", std::to_string(i).c_str());
        page.setup.Set(0, {5000 + i, 4000}, {10, 20, 4990, 3980}, CPageSetup());
        // Page i has i + 1 layers, and this gives -1, 0 and 1: on the first page no layer is
        // current. Widths of 5000, 5001 and 5002 tell the pages apart as well.
        page.currentLayer = i - 1;
        const CSolidFill paper(i == 0 ? GreWhite : GreLightGrey);
        const CSolidLine line;
        if (i > 0) page.SetFillStyle(&paper, STYLEMASK_FILL);
        for (int k = 0; k < i + 1; ++k) {
            CLayer& layer = page.AddLayer();
            layer.SetVisible(k != 1);
            if (k == 2) layer.SetLineStyle(&line, 0);
            AddEveryOutline(layer.symbols);
        }
    }

    // Symbols that others share, in groups and out of them.
    CSymbolList& list = pages->pages[0]->layers[0]->symbols;
    // One object ends up in three places: the layer, the group and the clip group inside it. Its
    // shape is used once more by the clip shape. Putting a copy in any of them would end the
    // sharing.
    CSymbol* const first = list.GetHead()->symbol.Get();
    auto* const group = new CGroupSymbol;
    list.AddTail(group);
    AddEveryOutline(group->children);
    group->children.AddTail(first);
    group->Scale({0, 0}, 0.5, 0.5);
    auto* const clipped = new CClipGroupSymbol({100, 100, 2000, 2000});
    group->children.AddTail(clipped);
    clipped->children.AddTail(first);
    clipped->children.AddTail(new CClipShapeSymbol(first->GetShape(), {0, 0, 500, 500}));
    if (hasConverted) {
        // Blends come first because AddBlends takes the tail of the list as its far end, and here
        // that is still the group.
        AddBlends(list);
        AddAnnotations(list);
        AddPictures(pages->pages[1]->layers[0]->symbols);
    }
    AddTiles(list);
    AddEmbeddedObjects(list);
    AddTexts(list, hasLinks);
    first->AddAttached(list.GetHead()->next->symbol.Get());
    first->Changed();
    group->Changed();
    return pages;
}

inline void FillDrawing(CDrawingDoc& drawing, uint16_t version, bool hasConverted = true)
{
    drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
    // Links are left out only when converted symbols are too and the version is 0x100 or less:
    // (0x100, false) has none, but (0x100, true) and (0x101, false) have them.
    drawing.contents.Insert(MakePages(hasConverted, hasConverted || version > 0x100));
}

// The pixels of a page, a small picture of it.
inline std::vector<uint32_t> PictureOf(CPage& page, uint32_t drawFlags = 0)
{
    constexpr int width = 200, height = 160;
    constexpr double scale = 10;
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, width, height);
    // At 25400 units to the inch and a scale of 10, 1000 units come to about 38 pixels on a screen
    // of 96 dots per inch, so 200 by 160 pixels hold a page of 5000 by 4000.
    context.SetResolution(25400);
    context.SetWorldMatrix(AFFINEMATRIX(scale, 0, 0, scale, 0, 0));
    context.FillRect({0, 0, page.setup.size.cx, page.setup.size.cy}, GreWhiteFill);
    page.Draw(context, drawFlags);
    std::vector<uint32_t> pixels(width * height);
    const HBITMAP bitmap = context.DetachBitmap(true);
    // One element per pixel needs a bitmap of 32 bits a pixel: 200 * 160 * 4 = 128000 bytes. A
    // failed read is reported but doesn't stop the test, as ASSERT works only in void functions,
    // and the zeros are returned.
    EXPECT_GT(GetBitmapBits(bitmap, int32_t(pixels.size() * sizeof pixels[0]), pixels.data()), 0);
    DeleteObject(bitmap);
    return pixels;
}
