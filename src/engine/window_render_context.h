// Render contexts on windows: one that measures and draws in a window, and one that repaints.
#pragma once

#include "colour/device_guards.h"
#include "engine/dc_render_context.h"

struct WindowDCReleaser {
    HWND window = nullptr;

    void operator()(HDC dc) const { ReleaseDC(window, dc); }
};
using LENTDC = std::unique_ptr<std::remove_pointer_t<HDC>, WindowDCReleaser>;

class CWindowRenderContext : public CDCRenderContext
{
public:
    enum AREA { CLIENT, WHOLE_WINDOW };

    explicit CWindowRenderContext(HWND window = nullptr, AREA area = CLIENT);
    CWindowRenderContext(const CWindowRenderContext& other); // borrows the device context
    ~CWindowRenderContext() override;

    bool AttachWindow(HWND other);
    void ReleaseWindow();
    bool IntersectClipRegion(const CWindowRenderContext& other);
    bool UnionClipRegion(const CWindowRenderContext& other);
    RECT GetClientRect() const; // kEmptyRect without a window
    RECT GetWindowRect() const;

private:
    UNIQUEREGION GetVisibleRegion() const;
    bool CombineClipRegion(UNIQUEREGION own, const CWindowRenderContext& other, int how);

    AREA area;
    HWND window = nullptr;
    UNIQUEREGION clipRegion; // null: none
    LENTDC lentDC;           // null in a copy, which borrows it
};

class CPaintRenderContext final : public CDCRenderContext
{
public:
    // Takes over what is to be repainted; `within` narrows it unless it is null.
    CPaintRenderContext(HWND window, bool withoutDC, HRGN within);
    CPaintRenderContext(const CPaintRenderContext& other);
    ~CPaintRenderContext() override;

    bool IsPaintContext() const override { return true; }
    void PaintUpdateRegion(const COLORVALUE& color);
    const RECT& GetUpdateBox() const { return updateBox; }
    bool ErasesBackground() const { return erases; }

private:
    HWND window;
    UNIQUEREGION updateRegion;
    bool erases = false; // the window asks for its background
    RECT updateBox{0, 0, 0, 0};
    LENTDC lentDC; // null in a copy, which borrows it
};
