// Contexts: their first state, selecting, saving and restoring, mapping, and who may delete what.
#include "canvas.h"

#include <gtest/gtest.h>

namespace
{

// Drives device contexts through their handles and reads the outcome mostly from return values,
// since selecting or setting something hands back what was there before. Objects stay held while a
// context's current or saved state refers to them, so the order of selecting, restoring and
// deleting decides which calls may succeed. Two tests compare the handle count before and after to
// prove that nothing leaks. The mapping tests follow points from logical to device space, and the
// last one feeds in handles that are no contexts.
HPEN MakePen(COLORREF color)
{
    const LOGPEN pen{PS_SOLID, {0, 0}, color};
    return CreatePenIndirect(&pen);
}

TEST(DeviceContext, StartsInTheDefaultState)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    EXPECT_EQ(GetBkMode(dc), OPAQUE);
    EXPECT_EQ(GetBkColor(dc), RGB(255, 255, 255));
    EXPECT_EQ(GetTextColor(dc), RGB(0, 0, 0));
    EXPECT_EQ(GetROP2(dc), R2_COPYPEN);
    EXPECT_EQ(GetPolyFillMode(dc), ALTERNATE);
    EXPECT_EQ(GetStretchBltMode(dc), 1);
    // SelectObject returns the object it replaces, so choosing another stock object reveals the
    // default one.
    EXPECT_EQ(SelectObject(dc, GetStockObject(NULL_BRUSH)), GetStockObject(WHITE_BRUSH));
    EXPECT_EQ(SelectObject(dc, GetStockObject(NULL_PEN)), GetStockObject(BLACK_PEN));
    EXPECT_EQ(SelectObject(dc, GetStockObject(ANSI_VAR_FONT)), GetStockObject(SYSTEM_FONT));
    // Drawing modes run from 1 to 16. A refused 17 must leave the mode alone, which the next call
    // shows by returning R2_COPYPEN.
    EXPECT_EQ(SetROP2(dc, 17), 0);
    EXPECT_EQ(SetROP2(dc, R2_XORPEN), R2_COPYPEN);
    EXPECT_EQ(DeleteDC(dc), 1);
    EXPECT_EQ(DeleteDC(dc), 0);
    EXPECT_EQ(GetROP2(dc), 0);
}

TEST(DeviceContext, ObjectsLiveWhileTheyAreSelected)
{
    const int32_t before = HandleCount();
    const HDC dc = CreateCompatibleDC(nullptr);
    const HPEN red = MakePen(RGB(255, 0, 0)), green = MakePen(RGB(0, 255, 0));
    SelectObject(dc, red);
    EXPECT_EQ(SaveDC(dc), 1);
    EXPECT_EQ(SelectObject(dc, green), red);
    EXPECT_EQ(DeleteObject(red), 0) << "a saved state still holds it";
    EXPECT_EQ(DeleteObject(green), 0);
    // Only one state is saved, so two levels back does not exist. The failure must keep that state
    // for the next line, which brings red back and lets go of green.
    EXPECT_EQ(RestoreDC(dc, -2), 0);
    EXPECT_EQ(RestoreDC(dc, -1), 1);
    EXPECT_EQ(DeleteObject(green), 1);
    // Green is a dead handle by now. The refused selection leaves red in place, as the next line
    // finds.
    EXPECT_EQ(SelectObject(dc, green), nullptr);
    EXPECT_EQ(SelectObject(dc, GetStockObject(BLACK_PEN)), red);
    EXPECT_EQ(DeleteObject(red), 1);
    // Deleting a stock object reports success but does nothing; the next line still selects it.
    EXPECT_EQ(DeleteObject(GetStockObject(BLACK_PEN)), 1);
    EXPECT_EQ(SelectObject(dc, GetStockObject(BLACK_PEN)), GetStockObject(BLACK_PEN));
    const HPEN last = MakePen(0);
    SelectObject(dc, last);
    // The pen is now held by the current state and two saved ones. DeleteDC has to let go of all
    // three, or deleting the pen afterwards would fail.
    SaveDC(dc);
    SaveDC(dc);
    DeleteDC(dc);
    EXPECT_EQ(DeleteObject(last), 1);
    EXPECT_EQ(HandleCount(), before);
}

TEST(DeviceContext, RestoresAnyLevel)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    for (int level = 1; level <= 4; ++level) {
        // Set before saving, so the state saved at level n carries the value n.
        SetTextCharacterExtra(dc, level);
        EXPECT_EQ(SaveDC(dc), level);
    }
    EXPECT_EQ(RestoreDC(dc, 5), 0);
    EXPECT_EQ(RestoreDC(dc, 0), 0);
    // A positive number names a level. Going back to 3 also drops level 4 and leaves 1 and 2
    // saved.
    EXPECT_EQ(RestoreDC(dc, 3), 1);
    EXPECT_EQ(GetTextCharacterExtra(dc), 3);
    // A negative number counts back from the newest: with two levels left, -2 means level 1. That
    // empties the stack, so the -1 below fails.
    EXPECT_EQ(RestoreDC(dc, -2), 1);
    EXPECT_EQ(GetTextCharacterExtra(dc), 1);
    EXPECT_EQ(RestoreDC(dc, -1), 0);
    DeleteDC(dc);
}

TEST(DeviceContext, OneMemoryContextHoldsABitmap)
{
    const HDC first = CreateCompatibleDC(nullptr), second = CreateCompatibleDC(first);
    const HDC screen = GetDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(3, 2, 1, 24, nullptr);
    const HGDIOBJ onePixel = SelectObject(first, bitmap);
    EXPECT_NE(onePixel, nullptr);
    EXPECT_EQ(SelectObject(second, bitmap), nullptr);
    EXPECT_EQ(SelectObject(screen, bitmap), nullptr);
    SaveDC(first);
    EXPECT_EQ(SelectObject(first, onePixel), bitmap);
    // The default bitmap is too small to have a pixel at 1, 1.
    EXPECT_EQ(GetPixel(first, 1, 1), CLR_INVALID);
    EXPECT_EQ(SelectObject(second, bitmap), nullptr) << "the saved state would get it back";
    // The context whose saved state holds the bitmap may select it again; only other contexts are
    // refused.
    EXPECT_EQ(SelectObject(first, bitmap), onePixel);
    EXPECT_EQ(SelectObject(first, onePixel), bitmap);
    RestoreDC(first, -1);
    EXPECT_EQ(GetPixel(first, 1, 1), RGB(0, 0, 0));
    EXPECT_EQ(SelectObject(first, onePixel), bitmap);
    // Restoring used up the saved state, so the bitmap is free for the second context. What comes
    // back equals onePixel because both contexts start with the same default bitmap.
    EXPECT_EQ(SelectObject(second, bitmap), onePixel);
    EXPECT_EQ(DeleteDC(screen), 0);
    EXPECT_EQ(ReleaseDC(nullptr, screen), 1);
    DeleteDC(first);
    DeleteDC(second);
    EXPECT_EQ(DeleteObject(bitmap), 1);
}

// Where a logical point lands shows as the pixel that SetPixel changes.
TEST(DeviceContext, MapsLogicalCoordinates)
{
    // Device = (logical - window origin) * viewport extent / window extent + viewport origin.
    // MM_TEXT ignores the extents: x is 1 + 2 + 1 = 4. In MM_TWIPS y grows upwards and 15 units
    // make a pixel, so 30 gives 9 - 2 = 7. The anisotropic case gives 3 * 2 / 4 = 1.5, rounded to
    // 2.
    constexpr struct {
        int mode;
        POINT windowOrigin, viewportOrigin;
        SIZE window, viewport;
        POINT logical, device;
    } kCases[] = {
        {MM_TEXT, {-2, 1}, {1, 1}, {5, 5}, {9, 9}, {1, 4}, {4, 4}},
        {MM_LOENGLISH, {0, 0}, {0, 9}, {1, 1}, {1, 1}, {5, 5}, {5, 4}},
        {MM_TWIPS, {0, 0}, {0, 9}, {1, 1}, {1, 1}, {15, 30}, {1, 7}},
        {MM_ANISOTROPIC, {10, 10}, {0, 0}, {4, 2}, {2, -1}, {13, 7}, {2, 2}},
        {MM_ISOTROPIC, {0, 0}, {0, 0}, {10, 10}, {5, 8}, {10, 10}, {5, 5}},
        {MM_ISOTROPIC, {0, 0}, {0, 0}, {1, 1}, {3, -1}, {2, -2}, {2, 2}},
    };
    for (const auto& test : kCases) {
        Canvas canvas(10, 10);
        EXPECT_EQ(SetMapMode(canvas.dc, test.mode), MM_TEXT);
        SetWindowOrgEx(canvas.dc, test.windowOrigin.x, test.windowOrigin.y, nullptr);
        SetViewportOrgEx(canvas.dc, test.viewportOrigin.x, test.viewportOrigin.y, nullptr);
        // The window extents go first because MM_ISOTROPIC fits the viewport to them: 5 by 8 over
        // 10 by 10 shrinks to 5 by 5, and 3 by -1 over 1 by 1 to 1 by -1, keeping the sign.
        SetWindowExtEx(canvas.dc, test.window.cx, test.window.cy, nullptr);
        SetViewportExtEx(canvas.dc, test.viewport.cx, test.viewport.cy, nullptr);
        SetPixel(canvas.dc, test.logical.x, test.logical.y, 0);
        // GetPixel maps its point too, so the mapping is undone before reading. MM_TEXT ignores
        // extents but not origins, hence both resets.
        SetMapMode(canvas.dc, MM_TEXT);
        SetWindowOrgEx(canvas.dc, 0, 0, nullptr);
        SetViewportOrgEx(canvas.dc, 0, 0, nullptr);
        EXPECT_EQ(GetPixel(canvas.dc, test.device.x, test.device.y), 0u)
            << "mode " << test.mode << "\n"
            << canvas.Picture();
    }
}

TEST(DeviceContext, RefusesExtentsOfZero)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    SetMapMode(dc, MM_ANISOTROPIC);
    SIZE old{7, 7};
    EXPECT_EQ(SetWindowExtEx(dc, 0, 4, &old), 0);
    EXPECT_EQ(SetWindowExtEx(dc, 3, 4, &old), 1);
    // Still the initial 1, so the refused call stored nothing.
    EXPECT_EQ(old.cx, 1);
    // The furthest corners of both spaces must not overflow.
    SetWindowOrgEx(dc, INT32_MIN, INT32_MIN, nullptr);
    SetViewportExtEx(dc, INT32_MIN, INT32_MAX, nullptr);
    // The distance from the origin is 2^32 - 1, and times an extent of 2^31 it comes just below
    // 2^63.
    EXPECT_EQ(GetPixel(dc, INT32_MAX, INT32_MAX), CLR_INVALID);
    DeleteDC(dc);
}

TEST(DeviceContext, MovesAndScalesItsMapping)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    POINT origin, points[] = {{10, 10}, {-7, 3}};
    SIZE old;
    EXPECT_EQ(ScaleWindowExtEx(dc, 5, 1, 5, 1, nullptr), 1) << "only modes with extents take them";
    SetMapMode(dc, MM_ANISOTROPIC);
    // Each axis is multiplied, then divided: 1 * 10 / 1 = 10 and 1 * 7 / 2 = 3, with the fraction
    // dropped.
    EXPECT_EQ(ScaleWindowExtEx(dc, 10, 1, 7, 2, nullptr), 1);
    EXPECT_EQ(ScaleWindowExtEx(dc, 1, 1, 1, 0, nullptr), 0);
    // 10 * 1 / 11 would be 0, and an extent of zero is refused.
    EXPECT_EQ(ScaleWindowExtEx(dc, 1, 11, 1, 1, nullptr), 0) << "nothing would be left";
    EXPECT_EQ(ScaleWindowExtEx(dc, 1, 1, 1, 1, &old), 1);
    EXPECT_EQ(old.cx, 10);
    EXPECT_EQ(old.cy, 3);
    EXPECT_EQ(ScaleViewportExtEx(dc, 25, 1, -6, 1, nullptr), 1);
    EXPECT_EQ(OffsetWindowOrgEx(dc, 4, INT32_MIN, nullptr), 1);
    // The second step down must stop at INT32_MIN; wrapping round would give 0.
    EXPECT_EQ(OffsetWindowOrgEx(dc, -1, INT32_MIN, nullptr), 1);
    EXPECT_EQ(OffsetWindowOrgEx(dc, 0, 0, &origin), 1);
    EXPECT_EQ(origin.y, INT32_MIN);
    SetWindowOrgEx(dc, 3, 1, nullptr);
    EXPECT_EQ(OffsetViewportOrgEx(dc, 1, 2, nullptr), 1);
    EXPECT_EQ(GetWindowOrgEx(dc, &origin), 1);
    EXPECT_EQ(origin.x, 3);
    EXPECT_EQ(GetViewportOrgEx(dc, &origin), 1);
    EXPECT_EQ(origin.y, 2);
    EXPECT_EQ(LPtoDP(dc, points, 2), 1);
    EXPECT_EQ(points[0].x, 19) << "7 x 2.5, rounded, and 1";
    // (10 - 1) * -6 / 3 + 2 = -16.
    EXPECT_EQ(points[0].y, -16);
    EXPECT_EQ(points[1].x, -24);
    EXPECT_EQ(points[1].y, -2);
    EXPECT_EQ(LPtoDP(dc, nullptr, 1), 0);
    EXPECT_EQ(GetWindowOrgEx(nullptr, &origin), 0);
    DeleteDC(dc);
}

TEST(DeviceContext, CreationsLeaveNothingBehind)
{
    const int32_t before = HandleCount();
    const LOGBRUSH hatch{BS_HATCHED, 0, 3};
    for (int i = 0; i < 5000; ++i) {
        const HDC dc = CreateCompatibleDC(nullptr);
        const HPEN pen = MakePen(0);
        const HBRUSH brush = CreateBrushIndirect(&hatch);
        const HBITMAP bitmap = CreateCompatibleBitmap(dc, 8, 8);
        const HGDIOBJ oldPen = SelectObject(dc, pen), oldBitmap = SelectObject(dc, bitmap);
        // The old objects go back first, because a selected pen or bitmap cannot be deleted.
        SelectObject(dc, oldPen);
        SelectObject(dc, oldBitmap);
        ASSERT_TRUE(DeleteObject(pen) && DeleteObject(brush) && DeleteObject(bitmap));
        ASSERT_TRUE(DeleteDC(dc));
    }
    EXPECT_EQ(HandleCount(), before);
}

TEST(DeviceContext, ForeignHandlesFail)
{
    const HPEN pen = MakePen(0);
    const HDC notAContext = reinterpret_cast<HDC>(pen);
    for (const HDC dc : {HDC{}, notAContext, static_cast<HDC>(HandleFromValue(0x80000001)),
                         reinterpret_cast<HDC>(intptr_t{-1})}) {
        EXPECT_EQ(SelectObject(dc, pen), nullptr);
        EXPECT_EQ(SaveDC(dc), 0);
        EXPECT_EQ(RestoreDC(dc, -1), 0);
        EXPECT_EQ(DeleteDC(dc), 0);
        EXPECT_EQ(GetPixel(dc, 0, 0), CLR_INVALID);
        EXPECT_EQ(SetMapMode(dc, MM_TWIPS), 0);
        EXPECT_EQ(CreateCompatibleBitmap(dc, 1, 1), nullptr);
        // A null handle is valid here and gives a context for the screen, so the pen stands in for
        // it.
        EXPECT_EQ(CreateCompatibleDC(dc ? dc : notAContext), nullptr);
    }
    const HDC dc = CreateCompatibleDC(nullptr);
    EXPECT_EQ(SelectObject(dc, dc), nullptr);
    EXPECT_EQ(SelectObject(dc, nullptr), nullptr);
    // Contexts are deleted by DeleteDC only.
    EXPECT_EQ(DeleteObject(dc), 0);
    EXPECT_EQ(CreatePenIndirect(nullptr), nullptr);
    DeleteDC(dc);
    DeleteObject(pen);
}

} // namespace
