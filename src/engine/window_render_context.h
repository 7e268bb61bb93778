// Render contexts on windows: one that measures and draws in a window, and one that repaints.
#pragma once

#include "engine/dc_render_context.h"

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
    bool InstallClipRegion(HRGN region);

    AREA area;
    HWND window = nullptr;
    bool holdsDC = false; // to be released
    HRGN clipRegion = nullptr;
};

class CPaintRenderContext final : public CDCRenderContext
{
public:
    // Takes over what is to be repainted; `within` may narrow it.
    CPaintRenderContext(HWND window, bool withoutDC, HRGN within);
    CPaintRenderContext(const CPaintRenderContext& other);
    ~CPaintRenderContext() override;

    bool IsPaintContext() const override { return true; }
    bool PaintUpdateRegion(const COLORVALUE& color);
    const RECT& GetUpdateBox() const { return updateBox; }

private:
    HWND window;
    HRGN updateRegion;
    bool erase = false; // the window asks for its background
    bool holdsDC = false;
    RECT updateBox{0, 0, 0, 0};
};
