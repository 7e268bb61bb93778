// Metafiles as symbols cover the same pixels as played ones.
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "import/metafile/metafile_converter.h"
#include "model/symbols/symbol.h"
#include "platform/canvas.h"
#include "styles/style_kinds.h"
#include "text/object/drawing_text.h"

#include <gtest/gtest.h>

namespace
{

constexpr int kSize = 200;

HMETAFILE Record()
{
    const HDC dc = CreateMetaFileA(nullptr);
    SetMapMode(dc, MM_ANISOTROPIC);
    SetWindowOrgEx(dc, -100, 0, nullptr);
    SetWindowExtEx(dc, 1000, 1000, nullptr);
    const LOGPEN line{PS_SOLID, {40, 0}, 0};
    const HGDIOBJ brush = CreateSolidBrush(RGB(200, 40, 40)), pen = CreatePenIndirect(&line);
    SelectObject(dc, brush);
    SelectObject(dc, pen);
    Rectangle(dc, 0, 100, 300, 300);
    Ellipse(dc, 400, 100, 800, 400);
    SelectObject(dc, GetStockObject(NULL_PEN));
    const POINT star[] = {{0, 900}, {400, 900}, {100, 500}, {200, 960}, {300, 500}};
    Polygon(dc, star, 5);
    const HMETAFILE metafile = CloseMetaFile(dc);
    DeleteObject(brush);
    DeleteObject(pen);
    return metafile;
}

} // namespace

TEST(MetafileConverter, ShowsWhatAPlayerShows)
{
    const CGreStartCounter engine;
    StyleRegisterKinds();
    TxtRegisterTexts();
    const HMETAFILE metafile = Record();
    const SIZE extents{2000, 2000}; // 0.01 mm
    const CSymbolRef group = ImpConvertMetafile(metafile, extents);
    ASSERT_TRUE(group);

    const Canvas played(kSize, kSize), drawn(kSize, kSize);
    SetMapMode(played.dc, MM_ANISOTROPIC);
    SetViewportExtEx(played.dc, kSize, kSize, nullptr);
    PlayMetaFile(played.dc, metafile);
    SetMapMode(played.dc, MM_TEXT);
    SetWindowOrgEx(played.dc, 0, 0, nullptr);
    DeleteMetaFile(metafile);

    CDCRenderContext context(drawn.dc);
    context.SetResolution(kUnitsPerInch);
    const double scale = kSize / 20000.0 / context.GetDeviceMapping().a;
    context.SetWorldMatrix(AFFINEMATRIX(scale, 0, 0, scale, 0, 0));
    EXPECT_TRUE(group->Draw(context, 0));
    int different = 0, inked = 0;
    for (int i = 0; i < kSize * kSize; ++i) {
        const COLORREF wanted = GetPixel(played.dc, i % kSize, i / kSize);
        inked += wanted != RGB(255, 255, 255);
        different += GetPixel(drawn.dc, i % kSize, i / kSize) != wanted;
    }
    EXPECT_GT(inked, 4000);
    EXPECT_LT(different, 600); // a pixel at some edges
}
