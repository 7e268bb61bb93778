// A host that a coverage-guided fuzzer feeds: loads whatever it makes up, draws it, asks which
// symbols lie where, and saves it. Needs clang, and goes on for as long as one likes:
//
//   cmake --preset fuzz && cmake --build --preset fuzz --target drawing_fuzzer
//   mkdir found && build/fuzz/bin/drawing_fuzzer -detect_leaks=0 found examples/samples
//
// Looking for leaks after each drawing would take nine tenths of the time.
#include <qvxrdr32.h>

#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

namespace
{

constexpr RECT kPage{0, 0, 160, 120};

class CFileInMemory
{
public:
    CFileInMemory(const uint8_t* bytes, size_t size) : file(memfd_create("drawing", 0))
    {
        if (write(file, bytes, size) != ssize_t(size)) std::abort();
    }
    CFileInMemory(const CFileInMemory&) = delete;
    CFileInMemory& operator=(const CFileInMemory&) = delete;
    ~CFileInMemory() { close(file); }

    std::string GetPath() const { return "/proc/self/fd/" + std::to_string(file); }

private:
    const int file;
};

// Only into the bytes of a DIB section are shaded scenes and gradients drawn directly.
HDC MakeCanvas()
{
    BITMAPINFO info{};
    info.bmiHeader.biSize = sizeof info.bmiHeader;
    info.bmiHeader.biWidth = kPage.right;
    info.bmiHeader.biHeight = kPage.bottom;
    info.bmiHeader.biPlanes = 1;
    info.bmiHeader.biBitCount = 32;
    const HDC dc = CreateCompatibleDC(nullptr);
    void* bits = nullptr;
    SelectObject(dc, CreateDIBSection(dc, &info, DIB_RGB_COLORS, &bits, nullptr, 0));
    return dc;
}

} // namespace

extern "C" __attribute__((visibility("default"))) int LLVMFuzzerTestOneInput(const uint8_t* bytes,
                                                                             size_t size)
{
    static const HDC canvas = MakeCanvas();
    static const std::string saved = "/tmp/drawing_fuzzer-" + std::to_string(getpid());
    const CFileInMemory file(bytes, size);
    const HDRAWING drawing = LoadDrawing(file.GetPath().c_str());
    if (!drawing) return 0;

    DrawPage(drawing, canvas, &kPage, nullptr, nullptr,
             DRAWOPTION_OWN_STYLES | DRAWOPTION_BACKGROUND, VIEW_FIT | VIEW_CENTRE, 0);
    const POINT middle{kPage.right / 2, kPage.bottom / 2};
    uint32_t flags = HIT_ALL_LAYERS | HIT_HIDDEN_SYMBOLS;
    SymbolFromPoint(drawing, &middle, &flags, nullptr);
    constexpr uint32_t kForms[] = {SAVE_VERSION_1, SAVE_VERSION_2, 0, SAVE_RUN_LENGTH};
    SaveDrawing(drawing, saved.c_str(), kForms[size % 4]);
    FreeDrawing(drawing);
    unlink(saved.c_str());
    return 0;
}
