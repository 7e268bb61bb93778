// Handles: stale, foreign and null ones are told apart from live ones, by every call.
#include "platform/platform.h"

#include <gtest/gtest.h>
#include <type_traits>

namespace
{

// Holds for object types whose size is known. void, functions and types that are only declared
// fail it.
template <class T>
concept IsRecord = std::is_object_v<T> && requires { sizeof(T); };

// Handles point to nothing that is known. All other arguments are sound ones.
template <class T> T ArgumentFor(HANDLE handle)
{
    // A static of a template: each T has a buffer of its own, zeroed at the start, and what one
    // call writes there stays for the next.
    alignas(16) static char room[4096];
    if constexpr (!std::is_pointer_v<T>) {
        return T(1);
    } else if constexpr (IsRecord<std::remove_pointer_t<T>>) {
        return reinterpret_cast<T>(room);
    } else {
        // void pointers and callbacks end up here too, so a call has to refuse the handle before
        // it uses such arguments.
        return reinterpret_cast<T>(handle);
    }
}

template <class Result, class... Arguments>
int64_t AnswerFor(HANDLE handle, Result (*call)(Arguments...))
{
    // The parameter types come from the function's own signature: for a call that takes a handle
    // and two numbers this makes (handle, 1, 1).
    const Result answer = call(ArgumentFor<Arguments>(handle)...);
    if constexpr (std::is_pointer_v<Result>) {
        return answer != nullptr;
    } else {
        // An unsigned 32-bit answer with all bits set becomes 4294967295 here, not -1, so the
        // expected failure must have the same signedness.
        return int64_t(answer);
    }
}

template <class... Calls> void ExpectAnswer(int64_t failure, Calls... calls)
{
    // Deleted at once, so its value is well formed but stale. The module handle below is live, but
    // of another kind than a region or a file.
    const HRGN stale = CreateRectRgn(0, 0, 1, 1);
    DeleteObject(stale);
    const HANDLE foreign = GetModuleHandleA(nullptr);
    for (const HANDLE handle :
         {HANDLE{}, HANDLE{stale}, foreign, HandleFromValue(0x80000001), INVALID_HANDLE_VALUE}) {
        // A braced list runs the calls from left to right; the number in the message counts from 0
        // in that order.
        const int64_t answers[] = {AnswerFor(handle, calls)...};
        for (size_t i = 0; i < sizeof...(calls); ++i) {
            EXPECT_EQ(answers[i], failure) << "call " << i << " with " << handle;
        }
    }
}

} // namespace

TEST(HandleTable, ValuesTravelThrough32Bits)
{
    EXPECT_EQ(HandleValue(HandleFromValue(0x80000001)), 0x80000001u);
    EXPECT_EQ(HandleValue(nullptr), 0u);
}

TEST(HandleTable, CallsFailWithoutALiveHandle)
{
    // The groups go by the value a call fails with; a new call belongs in the group of its own
    // failure value.
    ExpectAnswer(0, GlobalLock, GlobalUnlock, GlobalReAlloc, GlobalSize, GlobalFlags, PoolDestroy,
                 PoolAlloc, PoolResize, PoolFree, PoolTrim);
    ExpectAnswer(0, FreeLibrary, GetProcAddress, ReadFile, WriteFile, FlushFileBuffers, CloseHandle,
                 FindNextFileA, FindClose);
    ExpectAnswer(-1, SetFilePointer, GetFileSize, mmioRead, mmioWrite, mmioSeek);
    ExpectAnswer(MMIOERR_CANNOTWRITE, mmioClose, mmioFlush, mmioCreateChunk);
    ExpectAnswer(MMIOERR_CANNOTREAD, mmioDescend, mmioGetInfo);
    ExpectAnswer(0, DeleteDC, ReleaseDC, WindowFromDC, SaveDC, RestoreDC, GetDeviceCaps, Escape,
                 ExtEscape, ReadEscapeLog);
    ExpectAnswer(-1, StartDocA, StartPage, EndPage, EndDoc, AbortDoc);
    ExpectAnswer(0, SetBkMode, SetPolyFillMode, SetROP2, SetStretchBltMode, SetTextCharacterExtra,
                 SetTextAlign, SetBkColor, SetTextColor, SetBrushOrgEx, GetBrushOrgEx, SetMapMode,
                 SetWindowOrgEx, SetViewportExtEx, OffsetWindowOrgEx, ScaleWindowExtEx, LPtoDP,
                 MoveToEx, GetCurrentPositionEx);
    ExpectAnswer(0, SelectObject, DeleteObject, GetObjectA, UnrealizeObject, GetPaletteEntries,
                 SetPaletteEntries, AnimatePalette, SelectPalette, RealizePalette);
    ExpectAnswer(0, CombineRgn, GetRgnBox, GetClipBox, SelectClipRgn, FillRgn, BeginPath, EndPath,
                 StrokeAndFillPath);
    ExpectAnswer(0, LineTo, Polygon, Polyline, PolyPolygon, PolyBezier, Rectangle, Ellipse,
                 RoundRect, Arc, Chord, Pie);
    ExpectAnswer(0, CreateCompatibleBitmap, GetBitmapBits, SetBitmapBits, StretchDIBits, SetDIBits,
                 GetDIBits, BitBlt, StretchBlt, PatBlt, FillRect, InvertRect, ScrollDC);
    ExpectAnswer(CLR_INVALID, GetPixel, SetPixel);
    ExpectAnswer(0, GetTextMetricsA, GetTextFaceA, GetTextExtentPointA, EnumFontFamiliesA,
                 GetFontLanguageInfo, ExtTextOutA);
    ExpectAnswer(GDI_ERROR, GetGlyphOutlineA);
    ExpectAnswer(0, CloseMetaFile, DeleteMetaFile, GetMetaFileBitsEx, PlayMetaFile, EnumMetaFile);
}
