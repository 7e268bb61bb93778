// For hosts that can't draw 3D scenes: symbols go in, and come out with flat pictures of the
// scenes.
#include "api/drawing_lookup.h"
#include "engine/measuring_context.h"
#include "model/exchange/symbol_exchange.h"
#include "scene3d/symbol/scene_symbol.h"
#include "storage/stream/chunk_stream.h"

namespace
{

// Symbols that are attached to each other would keep each other alive.
struct OWNLIST : CSymbolList {
    ~OWNLIST() { RemoveAll(true); }
};

void AppendPaths(CSymbolList& list, CSceneSymbol& scene)
{
    GreMeasure([&](CRenderContext& context) {
        if (auto* const fine = dynamic_cast<CSceneSymbolEx*>(&scene)) {
            fine->SetQuality(scene.GetRenderMode() == SCENE_DEFAULT ? 0 : fine->GetQuality(), true);
            const TransformLevel ownSize(context, scene.GetTransform());
            fine->FitDetail(context);
        }
        const std::unique_ptr<CSymbolList> paths = scene.ConvertToSymbols(context);
        if (!paths) return;
        for (CSymbol& path : *paths)
            list.AddTail(&path);
    });
}

} // namespace

HGLOBAL ReadAndConvert3DScene(HGLOBAL block)
{
    return ApiCall(HGLOBAL{}, [&]() -> HGLOBAL {
        OWNLIST symbols;
        CSymbolList flat;
        if (!SymListFromGlobal(symbols, block)) return nullptr;
        for (CSymbol& symbol : symbols) {
            if (auto* const scene = dynamic_cast<CSceneSymbol*>(&symbol)) {
                AppendPaths(flat, *scene);
            } else {
                flat.AddTail(&symbol);
            }
        }
        return SymListToGlobal(flat, CHUNK_PLAIN_BLOCKS, 0);
    });
}
