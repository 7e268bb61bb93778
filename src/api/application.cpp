// Start, end, and the register of drawings.
#include "api/application.h"

#include "engine/measuring_context.h"
#include "import/record_importer.h"
#include "model/annotations/measurement_text.h"
#include "model/creators.h"
#include "scene3d/symbol/scene_symbol.h"
#include "storage/services/hook_registry.h"
#include "styles/gradients/gradient_fill.h"
#include "styles/style_kinds.h"
#include "text/object/drawing_text.h"

#include <utility>

namespace
{

bool hasEnded = false; // static objects of the host may still call then

} // namespace

CDrawingApp::HookLifetime::HookLifetime()
{
    HOOKCONTEXT& context = *HookCreateContext();
    SymRegisterCreators(context);
    TxtRegisterTexts();
    S3dRegisterCreators(context);
    StyleRegisterKinds();
    ImpRegister();
    HookRegister<DimFormatLoader>(HOOK_DIMFORMAT_LOAD, DimLoadFormat);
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
    hasEnded = true;
    drawings.clear();
    GreLendMeasuringContext(nullptr);
}

CDrawingApp* CDrawingApp::Get()
{
    static CDrawingApp application;
    return hasEnded ? nullptr : &application;
}

void CDrawingApp::Register(std::unique_ptr<CDrawingDoc> drawing)
{
    ENTRY& entry = drawings[drawing.get()];
    entry.drawing = std::move(drawing);
}

DRAWINGVIEW* CDrawingApp::LookupView(const CDrawingDoc* drawing)
{
    const auto found = drawings.find(drawing);
    return found == drawings.end() ? nullptr : &found->second.view;
}

CDrawingDoc* CDrawingApp::KeepThumbnails(std::unique_ptr<CDrawingDoc> drawing)
{
    return thumbnails.emplace_back(std::move(drawing)).get();
}

bool CDrawingApp::Free(const CDrawingDoc* drawing)
{
    const auto found = drawings.find(drawing);
    if (found == drawings.end() || drawing->contents.GetCount() == 0) return false;
    drawings.erase(found);
    return true;
}

bool CDrawingApp::FreeAll()
{
    const bool hadSome = !drawings.empty();
    drawings.clear();
    return hadSome;
}
