// The library's life: the first exported call starts everything in one order, unloading ends it in
// the other. Drawings go before what they are measured with.
#pragma once

#include "api/symbols/measured_places.h"
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "model/symbols/symbol.h"
#include "storage/document/drawing_document.h"

#include <memory>
#include <unordered_map>
#include <vector>

struct GROUPMEMBER {
    CWeakRef member, group;
};

// The display, in document units.
class CScreenContext : public CDCRenderContext
{
public:
    CScreenContext() : CDCRenderContext("display", nullptr, nullptr, nullptr)
    {
        SetResolution(kUnitsPerInch);
    }
};

// How a drawing was shown last. Points and rectangles of the host are in pixels of that view.
struct DRAWINGVIEW {
    ~DRAWINGVIEW();

    double scale = 1;       // 1 is actual size
    POINT offset{0, 0};     // document units
    CScreenContext context; // with the world matrix of the last DrawPage
    std::unordered_map<const CSymbol*, GROUPMEMBER> members; // that the host got from groups
    std::vector<CWeakRef> removed; // symbols with attached ones, which may keep each other alive
};

class CDrawingApp
{
public:
    // Null once the process has ended it: then every exported function fails.
    static CDrawingApp* Get();

    CDrawingApp(const CDrawingApp&) = delete;
    CDrawingApp& operator=(const CDrawingApp&) = delete;

    // The drawings that the host holds. Those that hold thumbnails alone are never viewed.
    CDrawingDoc* Register(std::unique_ptr<CDrawingDoc> drawing, bool isViewed = true);
    CDrawingDoc* Lookup(const void* handle); // null: freed, or never registered
    DRAWINGVIEW* LookupView(const void* handle);
    // These leave alone what a running call has looked up: its host may be calling from within.
    bool Free(const void* handle); // false: not registered, or in use
    bool FreeAll();                // false: there was none

    // New symbols are the library's until a drawing takes them.
    CSymbol* KeepCopy(const CSymbolRef& copy);
    void ReleaseCopy(CSymbol* symbol) { copies.erase(symbol); } // does nothing for others

    CMeasuredPlaces placesOnPage, placesOnPixels; // hosts ask for both in turn

    class RunningCall
    {
    public:
        explicit RunningCall(CDrawingApp& app) : app(app), usedBefore(app.inUse.size()) {}
        ~RunningCall() { app.inUse.resize(usedBefore); }
        RunningCall(const RunningCall&) = delete;
        RunningCall& operator=(const RunningCall&) = delete;

    private:
        CDrawingApp& app;
        const size_t usedBefore;
    };

private:
    CDrawingApp();
    ~CDrawingApp();

    struct HookLifetime {
        HookLifetime();
        ~HookLifetime();
    };
    struct ENTRY {
        std::unique_ptr<CDrawingDoc> drawing;
        std::unique_ptr<DRAWINGVIEW> view;
    };

    struct USED {
        const void* handle = nullptr;
        const ENTRY* entry = nullptr;
    };

    const ENTRY* Use(const void* handle); // null: not registered
    bool IsInUse(const void* handle) const;

    CGreStartCounter engine;
    HookLifetime hooks;
    CScreenContext screen; // measures what has no context of its own
    std::unordered_map<const void*, ENTRY> drawings;
    std::unordered_map<const CSymbol*, CSymbolRef> copies;
    std::vector<USED> inUse; // by the running calls, the innermost one's last
};
