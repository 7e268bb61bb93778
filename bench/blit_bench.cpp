// A screen's worth of pixels copied 1:1, beside memcpy of the same bytes in the same run; and what
// stands around every shape drawn: contexts, pens and selecting.
#include "platform/platform.h"

#include <benchmark/benchmark.h>
#include <cstring>
#include <vector>

namespace
{

// Times bitmap copies between two memory contexts, and small context operations on their own.
// Image ties a context to a bitmap of the given depth for as long as it lives, and the copying
// functions make theirs before the loop, so that the blit alone is timed. CopyBytes moves as many
// bytes as the pixels of CopyImage take at the same depth.
constexpr int kWidth = 1024, kHeight = 768;

struct Image {
    explicit Image(int bits)
        : dc(CreateCompatibleDC(nullptr)),
          bitmap(CreateBitmap(kWidth, kHeight, 1, uint32_t(bits), nullptr))
    {
        SelectObject(dc, bitmap);
        PatBlt(dc, 0, 0, kWidth, kHeight, WHITENESS);
    }
    ~Image()
    {
        // The context goes first: GDI does not delete a bitmap that is still selected.
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    const HDC dc;
    const HBITMAP bitmap;
};

void CopyBytes(benchmark::State& state)
{
    // At 24 bits this is 1024 * 768 * 24 / 8 = 2,359,296 bytes.
    const size_t size = size_t(kWidth) * kHeight * size_t(state.range(0)) / 8;
    std::vector<uint8_t> from(size, 1), to(size, 2);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), size);
        benchmark::ClobberMemory();
    }
}

void CopyImage(benchmark::State& state)
{
    const Image from(int(state.range(0))), to(int(state.range(0)));
    for (auto _ : state) {
        BitBlt(to.dc, 0, 0, kWidth, kHeight, from.dc, 0, 0, SRCCOPY);
    }
}

void StretchImage(benchmark::State& state)
{
    // The target keeps 32 bits, so other depths are converted as well as doubled from 512 by 384.
    const Image from(int(state.range(0))), to(32);
    for (auto _ : state) {
        StretchBlt(to.dc, 0, 0, kWidth, kHeight, from.dc, 0, 0, kWidth / 2, kHeight / 2, SRCCOPY);
    }
}

void CombineImage(benchmark::State& state)
{
    const Image from(int(state.range(0))), to(32);
    for (auto _ : state) {
        BitBlt(to.dc, 0, 0, kWidth, kHeight, from.dc, 0, 0, SRCINVERT);
    }
}

void MakeMemoryContext(benchmark::State& state)
{
    for (auto _ : state) {
        DeleteDC(CreateCompatibleDC(nullptr));
    }
}

void MakeAndSelectPen(benchmark::State& state)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    const LOGPEN record{PS_SOLID, {1, 0}, RGB(255, 0, 0)};
    for (auto _ : state) {
        const HPEN pen = CreatePenIndirect(&record);
        const HGDIOBJ old = SelectObject(dc, pen);
        // The old pen comes back before DeleteObject, since a selected pen must not be deleted.
        SelectObject(dc, old);
        DeleteObject(pen);
    }
    DeleteDC(dc);
}

void SaveAndRestore(benchmark::State& state)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    for (auto _ : state) {
        SaveDC(dc);
        SetROP2(dc, R2_XORPEN);
        // -1 takes back the latest SaveDC, so the saved states don't pile up.
        RestoreDC(dc, -1);
    }
    DeleteDC(dc);
}

BENCHMARK(CopyBytes)->Arg(32)->Arg(24)->Arg(8)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(CopyImage)->Arg(32)->Arg(24)->Arg(8)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(StretchImage)->Arg(32)->Arg(24)->Arg(8)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(CombineImage)->Arg(32)->Arg(24)->Arg(8)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(MakeMemoryContext);
BENCHMARK(MakeAndSelectPen);
BENCHMARK(SaveAndRestore);

} // namespace
