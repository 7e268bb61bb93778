// Contexts on bitmaps, the screen and windows.
#include "engine/dc_render_context.h"
#include "engine/image_drawing.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/window_render_context.h"

#include <gtest/gtest.h>

namespace
{

// Contexts are checked for what they own: bitmaps that can be taken away, device contexts borrowed
// from a caller or lent by a window, and the clip of a window. Pixels are mostly read back after
// drawing, and plain GDI calls tell whether a handle is still alive. Copies are made in inner
// scopes so that they are gone before the handle they share is looked at again. The window tests
// draw on the desktop, so they need a screen.
const CGreStartCounter engine;

COLORREF PixelOf(HBITMAP bitmap, int x, int y)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    // A bitmap can be in one device context at a time, so it must have been detached before.
    // Putting the previous one back leaves it free to be deleted.
    const HGDIOBJ previous = SelectObject(dc, bitmap);
    const COLORREF color = GetPixel(dc, x, y);
    SelectObject(dc, previous);
    DeleteDC(dc);
    return color;
}

} // namespace

TEST(MemoryContext, DrawsIntoABitmapThatCanBeTaken)
{
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    CMemoryRenderContext context(screen, 20, 10);
    ASSERT_TRUE(context.SetResolution(25400));
    CSolidFill red(GreRed);
    // The context now counts 25400 units to the inch. At 96 pixels to the inch, 25400 / 96 + 1 =
    // 265 units are just over a pixel, so eight of them cover x = 3 but not x = 15.
    const int32_t inch = 25400, pixel = inch / GreScreenInfo.logPixelsX + 1;
    context.FillRect({0, 0, 8 * pixel, 8 * pixel}, &red);

    // After true the context can be drawn on again, as the white fill shows; after false there is
    // nothing left to draw on or to take.
    const HBITMAP first = context.DetachBitmap(true);
    context.FillRect({0, 0, inch, inch}, GreWhiteFill);
    const HBITMAP second = context.DetachBitmap(false);
    EXPECT_EQ(PixelOf(first, 3, 3), RGB(255, 0, 0));
    EXPECT_EQ(PixelOf(first, 15, 3), RGB(0, 0, 0));
    EXPECT_EQ(PixelOf(second, 15, 3), RGB(255, 255, 255));
    EXPECT_EQ(context.DetachBitmap(true), nullptr);
    DeleteObject(first);
    DeleteObject(second);

    // A context with no device behind it can't serve as a model, and the memory context made from
    // it has no device either.
    const CRenderContext without(RC_DC);
    EXPECT_EQ(CMemoryRenderContext(without, 5, 5).GetDevice(), nullptr);
}

TEST(DCContext, BorrowsTheContextOfItsCaller)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    {
        const CDCRenderContext context(dc);
        const CDCRenderContext copy(context);
        EXPECT_EQ(copy.GetDC(), dc);
        // The copy uses the caller's handle but has a device object of its own.
        EXPECT_NE(copy.GetDevice(), context.GetDevice());
    }
    EXPECT_TRUE(DeleteDC(dc)) << "it was still there";
    // The handle is stale by now, and the context must notice this instead of keeping it.
    const CDCRenderContext none(dc);
    EXPECT_EQ(none.GetDC(), nullptr);
    EXPECT_EQ(none.GetDevice(), nullptr);
}

TEST(WindowContext, ReturnsWhatItsWindowLent)
{
    const HWND desktop = GetDesktopWindow();
    CWindowRenderContext context(desktop);
    const HDC lent = context.GetDC();
    ASSERT_NE(lent, nullptr);
    EXPECT_EQ(context.GetClientRect().right, GreScreenInfo.horzRes);
    {
        const CWindowRenderContext copy(context);
        EXPECT_EQ(copy.GetDC(), lent);
    }
    // WindowFromDC names the window only while the context is lent, so a copy that released it on
    // its way out would be noticed here.
    EXPECT_EQ(WindowFromDC(lent), desktop) << "the copy gave nothing back";
    EXPECT_TRUE(context.AttachWindow(desktop));
    context.ReleaseWindow();
    EXPECT_EQ(context.GetDevice(), nullptr);
    EXPECT_EQ(context.GetClientRect(), kEmptyRect);
    EXPECT_EQ(WindowFromDC(lent), nullptr);
}

TEST(WindowContext, NarrowsWhatItShows)
{
    const HWND desktop = GetDesktopWindow();
    CWindowRenderContext context(desktop), left(desktop), right(desktop);
    const UNIQUEREGION first(CreateRectRgn(0, 0, 20, 20)), second(CreateRectRgn(30, 0, 50, 20));
    SelectClipRgn(left.GetDC(), first.get());
    SelectClipRgn(right.GetDC(), second.get());

    EXPECT_TRUE(context.IntersectClipRegion(left));
    EXPECT_TRUE(context.UnionClipRegion(right));
    // The fill is wider than both regions together. Columns 0 to 19 and 30 to 49 take it, while x
    // = 25 lies in the gap between them and must not turn white.
    context.FillRect({0, 0, 60, 10}, GreWhiteFill);
    const COLORREF white = RGB(255, 255, 255);
    EXPECT_EQ(GreGetPixel(context, {10, 5}).rgb.g, 255);
    EXPECT_EQ(GreGetPixel(context, {35, 5}).rgb.g, 255);
    EXPECT_NE(GetPixel(context.GetDC(), 25, 5), white);
}

TEST(WindowContext, ScrollsAndRepaints)
{
    const HWND desktop = GetDesktopWindow();
    CWindowRenderContext context(desktop);
    context.FillRect({0, 0, 100, 50}, GreBlackFill);
    context.FillRect({0, 0, 10, 10}, GreWhiteFill);
    const UNIQUEREGION bare(CreateRectRgn(0, 0, 0, 0));
    RECT toRepaint = kEmptyRect;
    EXPECT_TRUE(context.Scroll(desktop, {20, 0}, nullptr, nullptr, bare.get(), toRepaint));
    // The white square moved from columns 0 to 9 to columns 20 to 29, so x = 25 is white only if
    // the pixels came along.
    EXPECT_EQ(GreGetPixel(context, {25, 5}).rgb.r, 255);

    CPaintRenderContext paint(desktop, false, nullptr); // nothing was uncovered
    EXPECT_TRUE(paint.IsPaintContext());
    EXPECT_EQ(paint.GetUpdateBox(), RECT());
    paint.PaintUpdateRegion(GreRed);
    // Green is still 255, so the white is untouched: with an empty update region the red went
    // nowhere.
    EXPECT_EQ(GreGetPixel(context, {25, 5}).rgb.g, 255);
}
