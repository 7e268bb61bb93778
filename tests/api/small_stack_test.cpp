// Threads of other languages often have 1 MB of stack, and take some of it themselves.
#if defined(__OPTIMIZE__) && !defined(__SANITIZE_ADDRESS__) // else each call takes far more
#include "import/older_writer.h"
#include "platform/temporary_folder.h"
#include "qvxrdr32.h"

#include <gtest/gtest.h>

#include <pthread.h>
#include <string>

namespace
{

constexpr int kDeepest = 256; // levels that drawings may have
// 3 << 18 is 786432 bytes, three quarters of 1 MB, which leaves the rest for what the host has on
// the stack itself.
constexpr size_t kStack = 3 << 18;

// Written by the thread and read only after it has been joined, so it needs no lock.
int32_t drawn;

// Loads, draws and frees the drawing, all on the small stack.
void* Draw(void* path)
{
    constexpr RECT target{0, 0, 100, 100};
    const HDRAWING drawing = LoadDrawing(static_cast<const char*>(path));
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(target.right, target.bottom, 1, 32, nullptr);
    SelectObject(dc, bitmap);
    drawn = DrawPage(drawing, dc, &target, nullptr, nullptr, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0);
    // The context goes first, since a bitmap can't be deleted while it is selected into one.
    DeleteDC(dc);
    DeleteObject(bitmap);
    FreeDrawing(drawing);
    return nullptr;
}

} // namespace

TEST(SmallStacks, SufficeForTilesWithinTiles)
{
    constexpr uint8_t kTiled = 27, kBox = 10;
    constexpr RECT box{100, 100, 900, 900};
    const OlderBytes figure = OlderFigure(kBox, box, RGB(255, 0, 0));
    OlderDrawing source;
    // One tiled object for each level, up to the deepest that is allowed. The figure added after
    // the loop ends the chain.
    for (int depth = 0; depth < kDeepest; ++depth)
        source.Add(7, OlderObject(kTiled, box).Word(43, 1)).Add(7, figure);
    const TemporaryFolder folder;
    std::string path = folder.Path("tiles.qvx");
    WriteWholeFile(path, source.Add(7, figure).bytes);

    pthread_attr_t small;
    pthread_attr_init(&small);
    pthread_attr_setstacksize(&small, kStack);
    pthread_t thread;
    // Without a thread there is nothing to join, so a failure has to end the test here.
    ASSERT_EQ(pthread_create(&thread, &small, Draw, path.data()), 0);
    pthread_join(thread, nullptr);
    pthread_attr_destroy(&small);
    EXPECT_EQ(drawn, 1);
}
#endif
