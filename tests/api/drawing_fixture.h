// A drawing made of the library's own classes, and held as a host holds it.
//
//   page 1  "front" visible: red square (0,0)-(1,1) in, green square (2,0)-(3,1) in, blue circle on
//           top of the green one; "notes" visible: a group of two squares at (0,2) in
//           "hidden" not visible: one square
//   page 2  an empty layer
#pragma once

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "model/pages/page.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "platform/temporary_folder.h"
#include "qvxrdr32.h"
#include "storage/document/drawing_document.h"
#include "storage/stream/record_stream.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>

// Document units to an inch. At 96 pixels to the inch a pixel is 25400 / 96, about 264.6 units,
// and the tests convert between the two with that ratio.
inline constexpr int32_t kInch = 25400;
inline constexpr COLORREF kRed = RGB(255, 0, 0), kGreen = RGB(0, 160, 0), kBlue = RGB(0, 0, 255),
                          kWhite = RGB(255, 255, 255);

// A COLORREF keeps red in its lowest byte, so the shifts by 0, 8 and 16 take out red, green and
// blue: kGreen gives 0, 160, 0. Callers pass the bare pointer on to a symbol list, a reference or
// AppendSymbol and do not delete it themselves.
inline CShapeSymbol* NewSymbol(CShape* shape, COLORREF fill, const char* name)
{
    auto* symbol = new CShapeSymbol(shape);
    const CSolidFill solid(ColorRGB(uint8_t(fill), uint8_t(fill >> 8), uint8_t(fill >> 16)));
    symbol->SetLineStyle(GreBlackHairline, 0);
    symbol->SetFillStyle(&solid, 0);
    symbol->ChangeProperties().SetText(PROPID_NAME, name);
    return symbol;
}

// Takes whole inches: NewSquare(2, 0) covers 50800 to 76200 units across and 0 to 25400 down.
inline CRectShape* NewSquare(int32_t left, int32_t top)
{
    return new CRectShape({left * kInch, top * kInch, (left + 1) * kInch, (top + 1) * kInch});
}

class HostDrawing : public testing::Test
{
protected:
    // Failures are reported with EXPECT, as gtest's ASSERT macros do not compile in a constructor.
    HostDrawing()
    {
        // Declared before the document, so it is destroyed after it.
        const CGreStartCounter engine;
        CDrawingDoc made;
        auto container = std::make_unique<CPageContainer>();
        CPage& page = container->AddPage();
        // The model counts pages and layers from 0, the host functions from 1:
        // SetCurrentPage(drawing, 2) selects the empty second page.
        container->currentPage = 0;
        page.currentLayer = 0;
        page.ChangeProperties().SetText(PROPID_NAME, "first page");
        page.SetFillStyle(GreWhiteFill, 0);

        CLayer& front = page.AddLayer();
        front.ChangeProperties().SetText(PROPID_NAME, "front");
        front.symbols.AddTail(NewSymbol(NewSquare(0, 0), kRed, "red"));
        front.symbols.AddTail(NewSymbol(NewSquare(2, 0), kGreen, "green"));
        // 2.25 to 2.75 inches across and 0.25 to 0.75 down. At actual size these are pixels 216 to
        // 264 and 24 to 72, with the centre at (240, 48).
        const RECT middle{2 * kInch + kInch / 4, kInch / 4, 2 * kInch + kInch * 3 / 4,
                          kInch * 3 / 4};
        front.symbols.AddTail(NewSymbol(new CEllipseShape(middle), kBlue, "blue"));

        auto* group = new CGroupSymbol;
        group->ChangeProperties().SetText(PROPID_NAME, "group");
        group->children.AddTail(NewSymbol(NewSquare(0, 2), kRed, "left"));
        group->children.AddTail(NewSymbol(NewSquare(1, 2), kGreen, "right"));
        CLayer& notes = page.AddLayer();
        notes.ChangeProperties().SetText(PROPID_NAME, "notes");
        notes.symbols.AddTail(group);

        CLayer& hidden = page.AddLayer();
        // Its square reaches to 6 inches, so a measurement that counted hidden layers would give
        // more than the 3 inches that the tests expect.
        hidden.SetVisible(false);
        hidden.symbols.AddTail(NewSymbol(NewSquare(5, 5), kRed, "unseen"));

        container->AddPage().AddLayer();
        made.contents.Insert(std::move(container));
        made.properties.SetNumber(PROPID_FORMAT_VERSION, 0x300);
        made.SetPath(path.c_str());
        EXPECT_TRUE(made.Save(RECORD_RAW_BODY));
        drawing = LoadDrawing(path.c_str());
        EXPECT_NE(drawing, nullptr);
        dc = CreateCompatibleDC(nullptr);
        // With 32 bits to a pixel, GetBitmapBits fills one four-byte element for each pixel.
        bitmap = CreateBitmap(kWidth, kHeight, 1, 32, nullptr);
        SelectObject(dc, bitmap);
    }
    // The drawings go while the folder member still exists, since members are destroyed after this
    // body. The device context goes before the bitmap, because a bitmap can't be deleted while it
    // is selected into one.
    ~HostDrawing() override
    {
        FreeAllDrawings();
        DeleteDC(dc);
        DeleteObject(bitmap);
    }

    // At actual size a document inch is 96 pixels here, and the content begins at (0, 0).
    int32_t Draw(uint32_t options = DRAWOPTION_OWN_STYLES, uint32_t viewFlags = VIEW_ACTUAL_SIZE,
                 uint32_t percentage = 0, POINT offset = {0, 0})
    {
        // White first, so that a test sees nothing of an earlier drawing.
        PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
        return DrawPage(drawing, dc, &target, nullptr, &offset, options, viewFlags, percentage);
    }
    HSYMBOL Find(const char* name) { return SymbolFromName(drawing, name); }

    static constexpr int kWidth = 400, kHeight = 400, kPixelsPerInch = 96;
    const RECT target{0, 0, kWidth, kHeight};
    const TemporaryFolder folder;
    // Must stay below folder: members are initialized in the order of their declaration.
    const std::string path = folder.Path("drawing.qvx");
    HDRAWING drawing = nullptr;
    HDC dc = nullptr;
    HBITMAP bitmap = nullptr;
};
