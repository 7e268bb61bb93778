// One record for each device context, and the drawing objects made for it.
#include "engine/device/dc_state.h"
#include "engine/engine_start.h"
#include "platform/canvas.h"
#include "platform/described_device.h"

#include <gtest/gtest.h>

namespace
{

// Holders of a device context share one record, which remembers what is selected so that repeated
// requests cost nothing, and keeps the pens and brushes it made. The tests look past the record at
// the context itself and at the number of open handles, to see what was really selected, made and
// deleted. That count covers everything open, so each test takes it just before the part it
// measures.
const CGreStartCounter engine;

DEVICEDESCRIPTION Display(int32_t dpi)
{
    DEVICEDESCRIPTION display = DescribeDevice(DT_RASDISPLAY, {16, 16}, dpi, 8);
    display.paletteSize = 256;
    return display;
}

LOGBRUSH Brush(uint32_t number)
{
    // The number becomes the colour, so different numbers need different brushes.
    return {BS_SOLID, number, 0};
}

} // namespace

TEST(DCState, IsSharedByAllHoldersOfAContext)
{
    const Canvas canvas(4, 4), other(4, 4);
    CDCState* state = DcStateAcquire(canvas.dc);
    EXPECT_NE(DcStateAcquire(other.dc), state);
    EXPECT_EQ(DcStateAcquire(canvas.dc), state);
    // Two were acquired, so the record outlives this release; the second ends it, and one more
    // finds nothing to release.
    EXPECT_TRUE(DcStateRelease(canvas.dc));
    state->SelectBrush(Brush(1)); // still there
    EXPECT_TRUE(DcStateRelease(canvas.dc));
    EXPECT_TRUE(DcStateRelease(other.dc));
    EXPECT_FALSE(DcStateRelease(canvas.dc));
    EXPECT_EQ(DcStateAcquire(nullptr), nullptr);
}

TEST(DCState, AsksOnlyDisplaysThatDifferFromTheScreen)
{
    const Canvas canvas(4, 4);
    EXPECT_EQ(CDCState(canvas.dc).GetInfo().logPixelsX, 96);
    const DEVICEDESCRIPTION display = Display(300);
    const HDC dc = CreateDescribedDC(&display);
    EXPECT_EQ(CDCState(dc).GetInfo().logPixelsX, 300);
    DeleteDC(dc);
}

TEST(DCState, TellsTheContextOfChangesOnly)
{
    const Canvas canvas(4, 4);
    CDCState state(canvas.dc);
    state.SetROP2(R2_NOT);
    EXPECT_EQ(GetROP2(canvas.dc), R2_NOT);
    // The record still believes in R2_NOT, so its next call is skipped and R2_XORPEN stays. Only
    // after it forgets does the same call get through.
    SetROP2(canvas.dc, R2_XORPEN); // behind its back
    state.SetROP2(R2_NOT);
    EXPECT_EQ(GetROP2(canvas.dc), R2_XORPEN);
    state.ForgetSelections();
    state.SetROP2(R2_NOT);
    EXPECT_EQ(GetROP2(canvas.dc), R2_NOT);
}

TEST(DCState, KeepsTheObjectsUsedLast)
{
    const Canvas canvas(4, 4);
    CDCState state(canvas.dc);
    const int32_t handles = HandleCount();
    for (uint32_t i = 0; i < 300; ++i) {
        state.SelectBrush(Brush(0)); // used again and again, so it stays
        state.SelectBrush(Brush(i));
    }
    // Of the 300 different brushes 250 are kept, and the ones unused for longest are gone.
    EXPECT_EQ(HandleCount(), handles + 250);
    const HGDIOBJ last = SelectObject(canvas.dc, GetStockObject(WHITE_BRUSH));
    // Another brush in between makes the next selection a real one. Getting the same handle back
    // shows that 299 was kept and not made again.
    state.SelectBrush(Brush(0));
    state.SelectBrush(Brush(299));
    EXPECT_EQ(SelectObject(canvas.dc, last), last);

    state.SelectPen({PS_SOLID, {0, 0}, 7});
    state.ReleaseSelections();
    EXPECT_EQ(HandleCount(), handles);
    state.SelectBrush(Brush(299)); // made anew
    EXPECT_EQ(HandleCount(), handles + 1);
}

TEST(DCState, KeepsTheOldObjectWhenANewOneFails)
{
    const Canvas canvas(4, 4);
    CDCState state(canvas.dc);
    state.SelectBrush(Brush(5));
    // 12345 is no bitmap, so no brush can be made. Both the record and the context must go on with
    // brush 5.
    state.SelectBrush({BS_PATTERN, 0, 12345});
    EXPECT_EQ(state.GetBrush().lbColor, 5u);
    LOGBRUSH selected;
    GetObjectA(SelectObject(canvas.dc, GetStockObject(WHITE_BRUSH)), sizeof selected, &selected);
    EXPECT_EQ(selected.lbColor, 5u);
}

TEST(DCState, OwnsPackedPicturesButNoBitmaps)
{
    const Canvas canvas(4, 4);
    const HBITMAP pattern = CreateBitmap(8, 8, 1, 1, nullptr);
    // A header of 40 bytes, two colours of 4, and eight rows of 4: eight pixels at one bit fill a
    // single byte, but rows are padded to four.
    const HGLOBAL packed = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, 40 + 2 * 4 + 8 * 4);
    auto* header = static_cast<BITMAPINFOHEADER*>(GlobalLock(packed));
    *header = {40, 8, 8, 1, 1, BI_RGB, 0, 0, 0, 0, 0};
    GlobalUnlock(packed);
    const int32_t handles = HandleCount();
    {
        CDCState state(canvas.dc);
        state.SelectBrush({BS_PATTERN, 0, HandleValue(pattern)});
        state.SelectBrush({BS_DIBPATTERN, DIB_RGB_COLORS, HandleValue(packed)});
        EXPECT_EQ(HandleCount(), handles + 2);
    }
    // Both brushes are gone and so is the packed picture, which was counted before the record took
    // it over. The bitmap still belongs to the test, so deleting it succeeds.
    EXPECT_EQ(HandleCount(), handles - 1);
    EXPECT_TRUE(DeleteObject(pattern));
}

TEST(DCState, AsksForTheNearestColorsOfTheEnginePalette)
{
    const DEVICEDESCRIPTION display = Display(96);
    const HDC dc = CreateDescribedDC(&display);
    const LOGPALETTE palette{0x300, 1, {{1, 2, 3, 0}}};
    GreEnginePalette = CreatePalette(&palette);
    {
        CDCState state(dc);
        state.SetTextColor(0x0000FF);
        // The 2 in the top byte asks for the nearest colour in the selected palette.
        EXPECT_EQ(GetTextColor(dc), 0x020000FFu);
        // SelectPalette returns what was selected before, so this shows that the record had put
        // the engine's palette in. After the record ends, the default one is back.
        EXPECT_EQ(SelectPalette(dc, GreEnginePalette, false), GreEnginePalette);
    }
    EXPECT_EQ(SelectPalette(dc, GreEnginePalette, false), GetStockObject(DEFAULT_PALETTE));
    DeleteDC(dc);
    // Comes after the context that used it is gone, and the global is cleared so that no later
    // test finds a dead handle.
    DeleteObject(GreEnginePalette);
    GreEnginePalette = nullptr;
}
