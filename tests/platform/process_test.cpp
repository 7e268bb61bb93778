// The process: numbers scaled without overflow, locks, the clock, and loaded libraries.
#include "platform/platform.h"

#include <gtest/gtest.h>

#include <climits>
#include <filesystem>
#include <string>
#include <thread>

TEST(Process, MulDivRoundsHalvesAwayFromZero)
{
    // 3 x 5 / 2 is 7.5 and gives 8, and with one sign changed -8. Products may pass 32 bits as
    // long as the quotient fits: 2^30 x 6 / 4 is 1610612736. A quotient that does not fit, such as
    // INT_MIN x -1, gives -1, and so does a divisor of 0.
    const struct {
        int32_t a, b, c, result;
    } cases[] = {
        {3, 5, 2, 8},
        {-3, 5, 2, -8},
        {3, -5, -2, 8},
        {7, 1, 5, 1},
        {8, 1, 5, 2},
        {0, 9, -4, 0},
        {1, 1, INT_MIN, 0},
        {INT_MAX, INT_MAX, INT_MAX, INT_MAX},
        {INT_MIN, 1, 1, INT_MIN},
        {INT_MIN, -1, 1, -1},
        {INT_MIN, INT_MIN, INT_MIN, INT_MIN},
        {INT_MAX, 2, 1, -1},
        {5, 5, 0, -1},
        {1 << 30, 6, 4, 1610612736},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(MulDiv(test.a, test.b, test.c), test.result)
            << test.a << " x " << test.b << " / " << test.c;
    }
}

TEST(Process, CriticalSectionsKeepOtherThreadsOut)
{
    CRITICAL_SECTION section;
    InitializeCriticalSection(&section);
    // The counter is a plain int, so additions would get lost if both threads were inside at once.
    int count = 0;
    const auto work = [&] {
        for (int i = 0; i < 20'000; ++i) {
            EnterCriticalSection(&section);
            EnterCriticalSection(&section); // the same thread may come in again
            ++count;
            // One of two entries is still open after this, and the other thread can come in only
            // after the second leave.
            LeaveCriticalSection(&section);
            LeaveCriticalSection(&section);
        }
    };
    std::thread first(work), second(work);
    first.join();
    second.join();
    EXPECT_EQ(count, 40'000);
    DeleteCriticalSection(&section);
}

TEST(Process, TheLastErrorBelongsToItsThread)
{
    SetLastError(ERROR_DISK_FULL);
    std::thread([] {
        // A new thread starts without an error, whatever its creator has set.
        EXPECT_EQ(GetLastError(), 0u);
        SetLastError(ERROR_NOT_READY);
    }).join();
    // The other thread has ended by now, so its error would show here if the two shared one.
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
}

TEST(Process, TheClockCanBeReplaced)
{
    const uint32_t before = GetTickCount();
    SetTickSource([] { return 42u; });
    EXPECT_EQ(GetTickCount(), 42u);
    // Null brings the real clock back, which later tests in this process need as well.
    SetTickSource(nullptr);
    // The unsigned difference stays right even if the milliseconds pass 2^32 and start again at 0.
    EXPECT_LT(GetTickCount() - before, 60'000u);
}

TEST(Process, LibrariesAreFoundByNameAndAddress)
{
    const HMODULE layer = ModuleOfAddress(reinterpret_cast<const void*>(&MulDiv));
    ASSERT_NE(layer, nullptr);
    // The name is found in capitals too, so case does not matter.
    EXPECT_EQ(GetModuleHandleA("LIBQVXPLATFORM.SO.1"), layer);
    // Null stands for the program itself, not for the library that answers.
    EXPECT_NE(GetModuleHandleA(nullptr), layer);
    EXPECT_EQ(GetModuleHandleA("no_such_library.so"), nullptr);
    EXPECT_EQ(ModuleOfAddress(nullptr), nullptr);

    char path[4096];
    const uint32_t length = GetModuleFileNameA(layer, path, sizeof path);
    // The length leaves out the closing zero.
    EXPECT_EQ(length, std::string(path).size());
    EXPECT_TRUE(std::filesystem::path(path).is_absolute());
    EXPECT_TRUE(std::filesystem::exists(path));
    // A buffer of just this length has no room for the closing zero, so the call fails and leaves
    // an empty string instead of a cut path.
    EXPECT_EQ(GetModuleFileNameA(layer, path, length), 0u);
    EXPECT_STREQ(path, "");
    // Null is not taken for the program here. Its path needs the handle from GetModuleHandleA, as
    // below.
    EXPECT_EQ(GetModuleFileNameA(nullptr, path, sizeof path), 0u);
    ASSERT_GT(GetModuleFileNameA(GetModuleHandleA(nullptr), path, sizeof path), 0u);
    // The two paths may be spelled differently, so the files behind them are compared.
    EXPECT_TRUE(std::filesystem::equivalent(path, "/proc/self/exe"));
}

TEST(Process, LibrariesAreLoadedByPathOnly)
{
    char path[4096];
    GetModuleFileNameA(GetModuleHandleA("libqvxplatform.so.1"), path, sizeof path);
    // A bare name is refused even though this library is already loaded.
    EXPECT_EQ(LoadLibraryA("libqvxplatform.so.1"), nullptr);
    EXPECT_EQ(LoadLibraryA("./no_such_library.so"), nullptr);
    EXPECT_EQ(LoadLibraryA(nullptr), nullptr);

    const HMODULE loaded = LoadLibraryA(path);
    ASSERT_NE(loaded, nullptr);
    // The library exports the function under a prefixed name, and it must be the very one this
    // test is linked to.
    EXPECT_EQ(GetProcAddress(loaded, "qvx_MulDiv"), reinterpret_cast<void*>(&MulDiv));
    EXPECT_EQ(GetProcAddress(loaded, "NoSuchFunction"), nullptr);
    EXPECT_NE(FreeLibrary(loaded), 0);
    // The one load from above has been given back, so there is nothing left to free.
    EXPECT_EQ(FreeLibrary(loaded), 0); // the program's own use of it stays
    EXPECT_EQ(MulDiv(2, 3, 1), 6);
}
