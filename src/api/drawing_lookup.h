// What every exported function begins with: from the host's handles to the parts of a drawing, and
// a frame that lets no exception out.
#pragma once

#include "api/application.h"
#include "model/pages/page.h"
#include "model/thumbnails/thumbnail_set.h"
#include "qvxrdr32.h"

#include <cfenv>
#include <cstdint>
#include <new>
#ifdef __SSE2__
#include <xmmintrin.h>
#endif

inline CDrawingDoc* ApiDrawing(HDRAWING handle) // null also when it is freed
{
    return CDrawingApp::Get()->Lookup(handle);
}
inline HDRAWING ApiHandle(CDrawingDoc* drawing)
{
    return reinterpret_cast<HDRAWING>(drawing);
}
inline CSymbol* ApiSymbolFromHandle(HSYMBOL handle)
{
    return reinterpret_cast<CSymbol*>(handle);
}
inline CSymbol* ApiSymbolOf(HDRAWING drawing, HSYMBOL handle) // null when either is
{
    return ApiDrawing(drawing) ? ApiSymbolFromHandle(handle) : nullptr;
}
inline HSYMBOL ApiHandle(CSymbol* symbol)
{
    return reinterpret_cast<HSYMBOL>(symbol);
}

constexpr COLORVALUE ApiColor(COLORREF color) // palettes don't count
{
    return ColorRGB(uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16));
}

// Null: the drawing has no such part, or is null itself.
DRAWINGVIEW* ApiLookupView(HDRAWING drawing);
CPageContainer* ApiGetPageContainer(HDRAWING drawing);
CPage* ApiGetCurrentPage(HDRAWING drawing);
CLayer* ApiGetCurrentLayer(HDRAWING drawing);
CPage* ApiGetBackgroundPage(HDRAWING drawing);
CThumbnailSet* ApiGetThumbnails(HDRAWING drawing);

// The library counts on infinities. In hosts whose languages stop at divisions by zero, these go on
// until the call ends.
class UnstoppedArithmetic
{
public:
    UnstoppedArithmetic()
    {
        if (stops) std::feholdexcept(&ofHost);
    }
    ~UnstoppedArithmetic()
    {
        if (stops) std::fesetenv(&ofHost);
    }
    UnstoppedArithmetic(const UnstoppedArithmetic&) = delete;
    UnstoppedArithmetic& operator=(const UnstoppedArithmetic&) = delete;

private:
#ifdef __SSE2__ // where it takes far less time to ask than to set
    const bool stops = (_mm_getcsr() & _MM_MASK_MASK) != _MM_MASK_MASK;
#else
    static constexpr bool stops = true;
#endif
    std::fenv_t ofHost;
};

// The body of an exported function. `failure` is also the answer when memory ends or the library
// could not start.
template <class Result, class Body> Result ApiCall(Result failure, Body body) noexcept
{
    const UnstoppedArithmetic arithmetic;
    try {
        CDrawingApp* const app = CDrawingApp::Get();
        if (!app) return failure;
        const CDrawingApp::RunningCall running(*app);
        return Result(body());
    } catch (const std::bad_alloc&) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return failure;
    } catch (...) {
        return failure;
    }
}
