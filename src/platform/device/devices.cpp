// Devices are descriptions with pixels: the screen, which all its contexts share, devices made to
// order, and memory. Here too are the calls that make contexts of them, escapes and print jobs.
#include "platform/device/device_context.h"
#include "platform/metafile/metafile_recorder.h"
#include "platform/pixels/raster_operations.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace
{

constexpr size_t kAnyAnswer = 4096; // Escape trusts its caller to have room for the answer
constexpr int32_t kPathCapsQuery = 3;
// Escapes that leave an entry in the log when they succeed. The device must list them as well, or
// Escape turns them down before it gets here.
constexpr int32_t kLoggedEscapes[] = {19, 21, 22, 23, 38, 513, BEGIN_PATH, CLIP_TO_PATH, END_PATH};

// The braces set all other fields to zero: no palette, no escapes and no technology text.
DEVICEDESCRIPTION NormalScreen()
{
    DEVICEDESCRIPTION screen{};
    screen.technology = DT_RASDISPLAY;
    screen.width = 1024;
    screen.height = 768;
    screen.dpiX = screen.dpiY = 96;
    screen.planes = 1;
    screen.bitsPerPixel = 32;
    screen.curveCaps = CC_CHORD | CC_ELLIPSES | CC_ROUNDRECT;
    screen.lineCaps = LC_POLYLINE;
    screen.polygonalCaps = PC_RECTANGLE;
    screen.rasterCaps = RC_BITBLT;
    return screen;
}

// Keeps its own copies of the text and the escape list and points the inherited fields at them, so
// the caller's memory may go after construction.
struct Description : DEVICEDESCRIPTION {
    // A null text becomes an empty one. Null escapes or a negative count give an empty list.
    explicit Description(const DEVICEDESCRIPTION& values)
        : DEVICEDESCRIPTION(values), text(technologyText ? technologyText : ""),
          listed(escapes, escapes ? escapes + std::max(escapeCount, 0) : escapes)
    {
        technologyText = text.c_str();
        escapes = listed.data();
        // A raster device that names no raster abilities gets plain bit block transfer; a plotter
        // may stay without.
        if (rasterCaps == 0 && technology != DT_PLOTTER) rasterCaps = RC_BITBLT;
    }
    // A copy's inherited pointers would still lead into the text and list of the first object.
    Description(const Description&) = delete;
    Description& operator=(const Description&) = delete;

    bool Lists(int32_t code) const
    {
        return std::find(listed.begin(), listed.end(), code) != listed.end();
    }

    const std::string text;
    const std::vector<int32_t> listed;
};

// Checked before a Description is made from a caller's values: the resolutions are divided by
// later, and surfaces are created with the size and depth.
bool IsSound(const DEVICEDESCRIPTION& device)
{
    return device.technology >= DT_PLOTTER && device.technology <= DT_RASPRINTER &&
           device.width > 0 && device.height > 0 && device.dpiX > 0 && device.dpiY > 0 &&
           IsSupportedDepth(device.planes, device.bitsPerPixel);
}

// Rounded to the nearest: 1024 pixels at 96 dpi are 270.93 and give 271.
int Millimetres(int pixels, int dpi)
{
    return int(std::lround(pixels * 25.4 / dpi));
}

// Up to 8 bits the count is a power of two, such as 16 for 4 bits; beyond that the answer is -1.
int NumberOfColors(int bits)
{
    return bits > 8 ? -1 : 1 << bits;
}

int CapabilityOf(const Description& device, int index)
{
    switch (index) {
    case TECHNOLOGY:
        return device.technology;
    case HORZSIZE:
        return Millimetres(device.width, device.dpiX);
    case VERTSIZE:
        return Millimetres(device.height, device.dpiY);
    case HORZRES:
        return device.width;
    case VERTRES:
        return device.height;
    case BITSPIXEL:
        return device.bitsPerPixel;
    case PLANES:
        return device.planes;
    case NUMFONTS:
        return device.deviceFonts;
    case NUMCOLORS:
        return NumberOfColors(device.planes * device.bitsPerPixel);
    case CURVECAPS:
        return int(device.curveCaps);
    case LINECAPS:
        return int(device.lineCaps);
    case POLYGONALCAPS:
        return int(device.polygonalCaps);
    case RASTERCAPS:
        // The palette bit follows from the palette size, so a description need not set it.
        // ResolveColor matches colours to the palette only where this bit is set.
        return int(device.rasterCaps | (device.paletteSize > 0 ? RC_PALETTE : 0));
    case ASPECTX:
        return 36;
    case ASPECTY:
        // The horizontal aspect is fixed at 36 and this one scales to it: 120 by 72 dpi gives 60.
        return int(std::lround(36.0 * device.dpiX / device.dpiY));
    case LOGPIXELSX:
        return device.dpiX;
    case LOGPIXELSY:
        return device.dpiY;
    case SIZEPALETTE:
        return device.paletteSize;
    case NUMRESERVED:
        return device.reservedColors;
    case COLORRES:
        // Only palette devices report a colour resolution.
        return device.paletteSize > 0 ? 24 : 0;
    default:
        return 0;
    }
}

// Paints on a bitmap, and answers for the device that its pixels are meant for.
class MemoryDevice : public DeviceDriver
{
public:
    explicit MemoryDevice(std::shared_ptr<const Description> description)
        : description(std::move(description))
    {
    }
    int Capability(int index) const override { return CapabilityOf(*description, index); }
    // Never null: without a bitmap, drawing lands on a single pixel that belongs to this device.
    Surface* Pixels() override { return selected ? selected : &ownPixel; }
    std::shared_ptr<DeviceDriver> MakeMemoryDevice() const override
    {
        // The new device shares the description but starts with a pixel of its own and nothing
        // selected.
        return std::make_shared<MemoryDevice>(description);
    }
    bool SelectPixels(Surface* pixels) override
    {
        selected = pixels;
        return true;
    }

private:
    const std::shared_ptr<const Description> description;
    Surface ownPixel{1, 1, 1, 1};
    // Not owned. The context renews it through SelectPixels whenever its bitmap changes.
    Surface* selected = nullptr;
};

// The screen or a device made to order; without pixels, one that only measures.
class DescribedDevice : public DeviceDriver
{
public:
    // Each context of the screen gets a device of its own, so log, poly mode and path state are
    // separate while the pixels are shared.
    DescribedDevice(std::shared_ptr<const Description> description, std::shared_ptr<Surface> pixels,
                    bool takesJobs)
        : description(std::move(description)), pixels(std::move(pixels)), takesJobs(takesJobs)
    {
    }
    int Capability(int index) const override { return CapabilityOf(*description, index); }
    // Inside a path the device shows no pixels, so drawing finds nothing to paint on.
    Surface* Pixels() override { return isInPath ? nullptr : pixels.get(); }
    std::shared_ptr<DeviceDriver> MakeMemoryDevice() const override
    {
        return std::make_shared<MemoryDevice>(description);
    }
    int PolyMode() const override { return polyMode; }
    int Escape(int code, std::span<const uint8_t> in, std::span<uint8_t> out) override;
    int Job(JobStep step, const DOCINFOA* document) override;

    std::vector<ESCAPELOGENTRY> log;

private:
    const std::shared_ptr<const Description> description;
    // Null for contexts that only measure.
    const std::shared_ptr<Surface> pixels;
    const bool takesJobs;
    int polyMode = 1;
    bool isInPath = false; // figures go into the device's path and paint nothing
};

void Whiten(Surface& surface)
{
    const PixelRegion all(RECT{0, 0, surface.width, surface.height});
    // The value that means white depends on the format of the surface, so the surface is asked for
    // it.
    const Ink white{.pixel = surface.PixelOf(RGB(255, 255, 255))};
    SpanPainter(surface, all, white).Box({0, 0, surface.width, surface.height});
}

// All or nothing: if the room is too small, nothing is written and the result is -1.
int Answer(std::span<uint8_t> out, const void* data, size_t size)
{
    if (out.size() < size) return -1;
    std::memcpy(out.data(), data, size);
    return 1;
}

int32_t ReadNumber(std::span<const uint8_t> in)
{
    // Input of fewer than four bytes reads as 0. The bytes are copied because they may not be
    // aligned for an int32_t.
    int32_t number = 0;
    if (in.size() >= sizeof number) std::memcpy(&number, in.data(), sizeof number);
    return number;
}

int DescribedDevice::Escape(int code, std::span<const uint8_t> in, std::span<uint8_t> out)
{
    const int32_t number = ReadNumber(in);
    // Answered before the list is consulted, so the query works even on a device that doesn't list
    // it.
    if (code == QUERYESCSUPPORT) return description->Lists(number);
    if (!description->Lists(code)) return 0;
    switch (code) {
    case GETPHYSPAGESIZE: {
        const POINT size{description->pageWidth, description->pageHeight};
        return Answer(out, &size, sizeof size);
    }
    case GETPRINTINGOFFSET: {
        const POINT offset{description->offsetX, description->offsetY};
        return Answer(out, &offset, sizeof offset);
    }
    case GETTECHNOLOGY:
        // The extra byte is the terminating zero.
        return Answer(out, description->text.c_str(), description->text.size() + 1);
    case EXT_DEVICE_CAPS:
        if (number != kPathCapsQuery) return 0;
        return Answer(out, &description->pathCaps, sizeof description->pathCaps);
    case SET_POLY_MODE:
        if (number < 1 || number > 2) return 0;
        // Answers the mode that was set before: the first change to 2 returns 1.
        return std::exchange(polyMode, number);
    case MFCOMMENT:
        return 1;
    default:
        break;
    }
    // An escape that is listed but has no handling here fails like one that isn't listed.
    if (std::ranges::find(kLoggedEscapes, code) == std::end(kLoggedEscapes)) return 0;
    // The size is that of the whole input, though only as much as fits is copied; the rest of the
    // field stays zero.
    ESCAPELOGENTRY entry{.code = code, .size = int32_t(in.size()), .input = {}};
    std::copy_n(in.begin(), std::min(in.size(), sizeof entry.input), entry.input);
    // The entry is added before the path state changes. If memory runs out here, ExtEscape answers
    // -1 and the device is still in or out of the path as before.
    log.push_back(entry);
    if (code == BEGIN_PATH) isInPath = true;
    if (code == END_PATH) isInPath = false;
    return 1;
}

int DescribedDevice::Job(JobStep step, const DOCINFOA* /*document*/)
{
    if (!takesJobs) return -1;
    // Starting a page is the only step with an effect; the others just succeed. The pixels exist
    // here because only CreateDescribedDC makes devices that take jobs, and it passes a surface.
    if (step == JobStep::StartPage) Whiten(*pixels);
    return 1;
}

// Holds a description together with the surface made to its size and depth, so that both are
// replaced at once.
struct Screen {
    explicit Screen(const DEVICEDESCRIPTION& values)
        : description(std::make_shared<Description>(values)),
          pixels(std::make_shared<Surface>(values.width, values.height, values.planes,
                                           values.bitsPerPixel))
    {
    }
    const std::shared_ptr<const Description> description;
    const std::shared_ptr<Surface> pixels;
};

// Swapped as a whole, so a thread that loads the pointer gets a description and pixels that match.
// The holder is never destroyed, which keeps it usable while the program ends.
std::atomic<std::shared_ptr<const Screen>>& CurrentScreen()
{
    static auto* const screen =
        new std::atomic<std::shared_ptr<const Screen>>(std::make_shared<Screen>(NormalScreen()));
    return *screen;
}

HDC MakeContext(std::shared_ptr<DeviceDriver> driver, HWND window = nullptr)
{
    auto context = std::make_unique<DeviceContext>(std::move(driver));
    // Set before the handle exists, so nobody can find the context without its window.
    context->window = window;
    return HandleMakeAs<HDC>(std::move(context));
}

HDC MakeScreenContext(bool draws, HWND window = nullptr)
try {
    // Loaded once: two loads could take the description from one screen and the pixels from the
    // next.
    const std::shared_ptr<const Screen> screen = CurrentScreen().load();
    return MakeContext(std::make_shared<DescribedDevice>(screen->description,
                                                         draws ? screen->pixels : nullptr, false),
                       window);
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

bool IsDisplay(const char* driver)
{
    return _stricmp(driver, "display") == 0;
}

int DoJob(HDC dc, JobStep step, const DOCINFOA* document = nullptr)
{
    DeviceContext* context = FindContext(dc);
    return context ? context->driver->Job(step, document) : -1;
}

} // namespace

HDC CreateDCA(const char* driver, const char*, const char*, const void*)
{
    return IsDisplay(driver) ? MakeScreenContext(true) : nullptr;
}

HDC CreateICA(const char* driver, const char*, const char*, const void*)
{
    return IsDisplay(driver) ? MakeScreenContext(false) : nullptr;
}

HDC CreateCompatibleDC(HDC like)
try {
    // Null asks for a context like the screen; only its description is used, not its pixels.
    if (!like) {
        return MakeContext(std::make_shared<MemoryDevice>(CurrentScreen().load()->description));
    }
    const DeviceContext* context = FindContext(like);
    // Null for an unknown handle and for devices that have no memory counterpart; both make the
    // call fail.
    auto driver = context ? context->driver->MakeMemoryDevice() : nullptr;
    return driver ? MakeContext(std::move(driver)) : nullptr;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

HDC GetDC(HWND window)
{
    const HWND desktop = GetDesktopWindow();
    // Only the desktop has a context here, and null stands for it. Storing the window makes
    // ReleaseDC responsible for the context, while DeleteDC refuses it.
    return !window || window == desktop ? MakeScreenContext(true, desktop) : nullptr;
}

HDC GetWindowDC(HWND window)
{
    return GetDC(window);
}

int ReleaseDC(HWND window, HDC dc)
{
    const DeviceContext* context = FindContext(dc);
    // A null window matches any context that came from GetDC; a window that is given must be the
    // same one.
    if (!context || !context->window || (window && window != context->window)) return 0;
    return HandleTake(dc) != nullptr;
}

HWND WindowFromDC(HDC dc)
{
    const DeviceContext* context = FindContext(dc);
    return context ? context->window : nullptr;
}

HDC CreateDescribedDC(const DEVICEDESCRIPTION* description)
try {
    if (!description || !IsSound(*description)) return nullptr;
    // This holder ends with the call, but the device shares its description and pixels and keeps
    // them alive.
    const Screen device(*description);
    Whiten(*device.pixels);
    return MakeContext(std::make_shared<DescribedDevice>(device.description, device.pixels, true));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

int SetScreenDescription(const DEVICEDESCRIPTION* description)
try {
    if (description && !IsSound(*description)) return 0;
    // Null brings back the normal screen. Contexts made earlier share the old description and
    // pixels and go on using them.
    CurrentScreen().store(std::make_shared<Screen>(description ? *description : NormalScreen()));
    return 1;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int32_t ReadEscapeLog(HDC dc, ESCAPELOGENTRY* entries, int32_t capacity)
{
    const DeviceContext* context = FindContext(dc);
    const auto* device =
        context ? dynamic_cast<const DescribedDevice*>(context->driver.get()) : nullptr;
    if (!device) return 0;
    const auto count = int32_t(device->log.size());
    // The result is the full count even when fewer fit: with 5 entries and a capacity of 3, three
    // are copied and 5 is returned. Null entries just ask for the count, and a negative capacity
    // copies nothing.
    if (entries) std::copy_n(device->log.begin(), std::clamp(capacity, 0, count), entries);
    return count;
}

int Escape(HDC dc, int code, int inSize, const void* in, void* out)
{
    return ExtEscape(dc, code, inSize, in, kAnyAnswer, out);
}

int ExtEscape(HDC dc, int code, int inSize, const void* in, int outSize, void* out)
try {
    DeviceContext* context = FindContext(dc);
    if (!context) return 0;
    if (inSize < 0 || (inSize > 0 && !in) || outSize < 0) return -1;
    const std::span input(static_cast<const uint8_t*>(in), size_t(inSize));
    if (MetafileRecorder* recorder = context->Recorder()) {
        // A metafile supports only comments, and only while it has room for more.
        if (code == QUERYESCSUPPORT) return ReadNumber(input) == MFCOMMENT && recorder->HasRoom();
        return code == MFCOMMENT ? recorder->RecordEscape(code, input) : 0;
    }
    // Without an output buffer the span is empty whatever size was given, so escapes that have to
    // answer with data return -1.
    const std::span output(static_cast<uint8_t*>(out), out ? size_t(outSize) : 0);
    return context->driver->Escape(code, input, output);
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return -1;
}

int StartDocA(HDC dc, const DOCINFOA* document)
{
    return DoJob(dc, JobStep::StartDoc, document);
}

int StartPage(HDC dc)
{
    const int result = DoJob(dc, JobStep::StartPage);
    // A new page starts with the settings and objects of a new context, so callers select theirs
    // again on each page. The lookup can't fail, as DoJob has just found the context.
    if (result > 0) FindContext(dc)->Reset();
    return result;
}

int EndPage(HDC dc)
{
    return DoJob(dc, JobStep::EndPage);
}

int EndDoc(HDC dc)
{
    return DoJob(dc, JobStep::EndDoc);
}

int AbortDoc(HDC dc)
{
    return DoJob(dc, JobStep::AbortDoc);
}
