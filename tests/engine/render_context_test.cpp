// The state of a context: its mapping, clip rectangles, styles and device.
#include "engine/render_context.h"

#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "engine/styles/stroked_line.h"
#include "engine/value_guard.h"

#include <gtest/gtest.h>

namespace
{

// At namespace scope it is constructed before the first test body runs and outlives the last one.
const CGreStartCounter engine;

// Counts living devices in an int that belongs to the test, so a test can see a device die without
// touching its dead pointer. The int must outlive the devices.
struct CountedDevice : COutputDevice {
    explicit CountedDevice(int& alive) : alive(alive) { ++alive; }
    // An implicit copy would share the counter without raising it, and the destructor would then
    // take off one too many.
    CountedDevice(const CountedDevice& other) : COutputDevice(other), alive(other.alive)
    {
        ++alive;
    }
    ~CountedDevice() override { --alive; }
    COutputDevice* Clone() const override { return new CountedDevice(*this); }

    int& alive;
};

// The page is 4800 / 600 = 8 inches wide and 6600 / 600 = 11 inches high, from which the expected
// scales follow.
COutputDevice* MakePrinter()
{
    auto* printer = new COutputDevice;
    printer->info.horzRes = 4800;
    printer->info.vertRes = 6600;
    printer->info.logPixelsX = printer->info.logPixelsY = 600;
    printer->info.printingOffset = {50, 70};
    return printer;
}

} // namespace

TEST(RenderContext, MapsDocumentUnitsToThePixelsOfItsDevice)
{
    CRenderContext context(RC_DC);
    EXPECT_FALSE(context.SetResolution(25400));

    COutputDevice* printer = MakePrinter();
    context.AttachDevice(printer);
    ASSERT_TRUE(context.SetResolution(25400));
    const AFFINEMATRIX& matrix = context.GetDeviceMapping();
    // 8 inches of 25400 units make 203200 units for 4800 pixels. The printing offset is taken off
    // in pixels, unscaled.
    EXPECT_EQ(matrix.a, 4800 / 203200.0);
    EXPECT_EQ(matrix.d, 6600 / 279400.0);
    EXPECT_EQ(matrix.tx, -50);
    EXPECT_EQ(matrix.ty, -70);

    // 8 inches are 20.32 cm, hence 20320 units across.
    ASSERT_TRUE(context.SetResolution(1000, true)); // per centimetre
    EXPECT_EQ(context.GetDeviceMapping().a, 4800 / 20320.0);

    printer->info.logPixelsY = 0; // a device that can't tell
    // A call that fails must leave the former mapping in force.
    EXPECT_FALSE(context.SetResolution(25400));
    EXPECT_EQ(context.GetDeviceMapping().a, 4800 / 20320.0);
}

TEST(RenderContext, KeepsTheClipRectangleThatWasSetLast)
{
    CRenderContext context(RC_DC);
    EXPECT_EQ(context.GetClipRect(), kInfiniteRect);
    // The unset clip is now seen through the matrix: 32767 / 0.5 = 65534.
    context.SetDeviceMatrix({0.5, 0, 0, 0.5, 0, 0});
    EXPECT_EQ(context.GetClipRect(), (RECT{-65534, -65534, 65534, 65534}));

    context.SetClipRect({0, 0, 100, 200});
    EXPECT_EQ(context.GetDeviceClipRect(), (PIXELBOX{0, 0, 50, 100}));
    // The rectangle was given in logical units, so it stays and its pixels are worked out anew:
    // 100 * 4 * 0.5 = 200.
    context.SetWorldMatrix({4, 0, 0, 4, 0, 0});
    EXPECT_EQ(context.GetClipRect(), (RECT{0, 0, 100, 200}));
    EXPECT_EQ(context.GetDeviceClipRect(), (PIXELBOX{0, 0, 200, 400}));

    context.SetDeviceClipRect({0, 0, 10, 10});
    // This time pixels were set last, so they hold and the logical side follows: 10 / 0.5 = 20.
    context.SetWorldMatrix({1, 0, 0, 1, 0, 0});
    EXPECT_EQ(context.GetDeviceClipRect(), (PIXELBOX{0, 0, 10, 10}));
    EXPECT_EQ(context.GetClipRect(), (RECT{0, 0, 20, 20}));
}

TEST(RenderContext, SharesADeviceUntilTheLastContextLetsGo)
{
    int alive = 0;
    auto* device = new CountedDevice(alive);
    CRenderContext first(RC_DC);
    {
        CRenderContext second(RC_DC);
        first.AttachDevice(device);
        second.AttachDevice(device);
        // The clone made for the copy must not inherit this pointer, and it must be cleared once
        // the second context is gone.
        device->context = &second;
        const CRenderContext copy(second);
        EXPECT_NE(copy.GetDevice(), device);
        EXPECT_EQ(copy.GetDevice()->context, nullptr);
        EXPECT_EQ(alive, 2);
    }
    EXPECT_EQ(alive, 1);
    EXPECT_EQ(device->context, nullptr);
    // Attaching the same device again must not count as a second hold, or the single detach below
    // would leave it alive.
    EXPECT_TRUE(first.AttachDevice(device)); // once more
    EXPECT_TRUE(first.DetachDevice());
    EXPECT_EQ(alive, 0);
    EXPECT_FALSE(first.DetachDevice());
}

TEST(RenderContext, CopiesStylesOnlyWhenTheyDiffer)
{
    CRenderContext context(RC_DC);
    CSolidFill red(GreRed), alsoRed(GreRed), green(GreGreen);

    context.SetFillStyle(nullptr, true);
    EXPECT_EQ(context.fill.Get(), GreBlackFill);
    context.SetFillStyle(&red, false);
    // Equal to the current fill, so the borrowed pointer stays although a copy was asked for.
    context.SetFillStyle(&alsoRed, true);
    EXPECT_EQ(context.fill.Get(), &red);
    context.SetFillStyle(&green, true);
    EXPECT_TRUE(context.fill.IsOwned());
    EXPECT_TRUE(context.fill->IsEqual(green));

    // A wide line without a fill differs even from itself.
    const CStrokedLine wide;
    context.line.Own(wide.Clone());
    // Since it differs from itself, the style is replaced by a copy of itself and must not be
    // freed before it is cloned.
    context.SetLineStyle(context.line.Get(), true);
    EXPECT_EQ(context.line->kind, LINE_STROKED);
    context.SetLineStyle(context.line.Get(), false);
    EXPECT_TRUE(context.line.IsOwned());

    // A copied context clones even borrowed styles, so it doesn't depend on the lifetime of red.
    context.SetFillStyle(&red, false);
    const CRenderContext copy(context);
    EXPECT_NE(copy.fill.Get(), &red);
    EXPECT_TRUE(copy.fill->IsEqual(red));
}

TEST(RenderContext, KeepsBoundsInPageSpace)
{
    CRenderContext context(RC_DC);
    context.SetWorldMatrix({2, 0, 0, 2, 0, 0});
    context.SetDeviceMatrix({5, 0, 0, 5, 0, 0});
    const TransformLevel level(context, AFFINEMATRIX(1, 0, 0, 1, 100, 0));
    // The level shifts by 100 on the way into bounds. Reading back multiplies by 2 for logical
    // units and by 5 more for pixels: 110 * 2 * 5 = 1100.
    context.SetBounds({0, 0, 10, 20});
    EXPECT_EQ(context.bounds, (RECT{100, 0, 110, 20}));
    EXPECT_EQ(context.GetBoundsInModel(), (RECT{0, 0, 10, 20}));
    EXPECT_EQ(context.GetBoundsInLogical(), (RECT{200, 0, 220, 40}));
    EXPECT_EQ(context.GetBoundsInDevice(), (RECT{1000, 0, 1100, 200}));

    const ValueGuard flags(context.outputFlags, context.outputFlags | OUTPUT_DEVICE_SPACE);
    // In device space the level is skipped: x stays 7 and doesn't become 107.
    context.SetBoundsToPoint({7, 8});
    EXPECT_EQ(context.bounds, (RECT{7, 8, 7, 8}));
    context.bounds = kEmptyRect;
    EXPECT_EQ(context.GetBoundsInDevice(), kEmptyRect);
}
