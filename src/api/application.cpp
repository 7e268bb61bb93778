// Start, end, and the register of drawings.
#include "api/application.h"

#include "engine/measuring_context.h"
#include "import/record_importer.h"
#include "model/creators.h"
#include "scene3d/symbol/scene_symbol.h"
#include "storage/services/hook_registry.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/style_kinds.h"
#include "text/object/drawing_text.h"

#include <algorithm>
#include <utility>

namespace
{

bool hasEnded = false; // static objects of the host may still call then

} // namespace

// Breaks the cycles that removed symbols may form with what is attached to them. A symbol that has
// already gone gives null here and is passed over.
DRAWINGVIEW::~DRAWINGVIEW()
{
    for (const CWeakRef& link : removed) {
        const CSymbolRef symbol(static_cast<CSymbol*>(link.Get())); // until it has let go
        if (symbol) symbol->ForgetAllAttached();
    }
}

// As hooks is declared after engine and before screen, drawings and copies, the creators are
// registered before any of these can need them, and the hook context outlives them all.
CDrawingApp::HookLifetime::HookLifetime()
{
    HOOKCONTEXT& context = *HookCreateContext();
    SymRegisterCreators(context);
    TxtRegisterTexts();
    S3dRegisterCreators(context);
    StyleRegisterKinds();
    ImpRegister();
}

CDrawingApp::HookLifetime::~HookLifetime()
{
    HookDestroyContext();
}

CDrawingApp::CDrawingApp()
{
    GreLendMeasuringContext(&screen);
}

CDrawingApp::~CDrawingApp()
{
    // Set first, so that a call arriving while the drawings are destroyed gets null from Get
    // instead of an application that is half gone. The maps are emptied here and not left to the
    // member destructors, because the screen must still be lent meanwhile.
    hasEnded = true;
    copies.clear();
    drawings.clear();
    GreLendMeasuringContext(nullptr);
}

CDrawingApp* CDrawingApp::Get()
{
    static CDrawingApp application;
    return hasEnded ? nullptr : &application;
}

CDrawingDoc* CDrawingApp::Register(std::unique_ptr<CDrawingDoc> drawing, bool isViewed)
{
    auto view = isViewed ? std::make_unique<DRAWINGVIEW>() : nullptr;
    CDrawingDoc* const handle = drawing.get();
    drawings[handle] = {std::move(drawing), std::move(view)};
    return handle;
}

// A handle enters inUse once, for the outermost running call that looks it up. A nested call finds
// it there and adds nothing, so its end, which cuts the list back to the old length, leaves the
// outer call's entry in place.
const CDrawingApp::ENTRY* CDrawingApp::Use(const void* handle)
{
    const auto known = std::ranges::find(inUse, handle, &USED::handle);
    if (known != inUse.end()) return known->entry;
    const auto found = drawings.find(handle);
    if (found == drawings.end()) return nullptr;
    // The pointer stays good when the map grows, since unordered_map doesn't move its elements,
    // and Free and FreeAll don't erase an entry that is listed here.
    inUse.push_back({handle, &found->second});
    return &found->second;
}

CDrawingDoc* CDrawingApp::Lookup(const void* handle)
{
    const ENTRY* const entry = Use(handle);
    return entry ? entry->drawing.get() : nullptr;
}

DRAWINGVIEW* CDrawingApp::LookupView(const void* handle)
{
    const ENTRY* const entry = Use(handle);
    return entry ? entry->view.get() : nullptr;
}

bool CDrawingApp::IsInUse(const void* handle) const
{
    return std::ranges::find(inUse, handle, &USED::handle) != inUse.end();
}

bool CDrawingApp::Free(const void* handle)
{
    const auto found = drawings.find(handle);
    if (found == drawings.end() || IsInUse(handle)) return false;
    drawings.erase(found);
    return true;
}

CSymbol* CDrawingApp::KeepCopy(const CSymbolRef& copy)
{
    // Keeping the same symbol twice adds no second entry, so one ReleaseCopy ends it.
    copies.emplace(copy.Get(), copy);
    return copy.Get();
}

bool CDrawingApp::FreeAll()
{
    return std::erase_if(drawings, [&](const auto& entry) { return !IsInUse(entry.first); }) > 0;
}
