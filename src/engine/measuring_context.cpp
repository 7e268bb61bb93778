// The library's own context can't measure a symbol while it measures another one.
#include "engine/measuring_context.h"

#include "engine/dc_render_context.h"

namespace
{

CRenderContext* lentContext = nullptr;

bool IsIdle(const CRenderContext& context)
{
    return context.nesting == 0 && context.GetStack().entries.empty() && !context.IsRecordingPath();
}

} // namespace

void GreLendMeasuringContext(CRenderContext* context)
{
    lentContext = context;
}

void GreMeasure(FunctionRef<void(CRenderContext& context)> measure)
{
    if (lentContext && IsIdle(*lentContext)) {
        measure(*lentContext);
    } else {
        CDCRenderContext screen("DISPLAY", nullptr, nullptr, nullptr);
        screen.SetResolution(kUnitsPerInch); // letters are rounded to the same pixels
        measure(screen);
    }
}
