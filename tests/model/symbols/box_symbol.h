// A symbol of a given box that counts how often it is measured, and tells when it is drawn; and the
// library's context on the screen, on which symbols are measured.
#pragma once

#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "model/symbols/styled_symbol.h"

#include <functional>

class CBoxSymbol final : public CStyledSymbol
{
public:
    explicit CBoxSymbol(const RECT& box = {0, 0, 100, 100}, uint32_t type = SYMTYPE_OTHER)
        : CStyledSymbol(type), box(box)
    {
    }

    CSymbolRef CloneSymbol() const override { return MakeRef<CBoxSymbol>(*this); }
    void CalcBounds(CRenderContext& context, RECT& out, int, uint32_t) override
    {
        ++measured;
        out = box;
        if (!GeoRectIsEmpty(box)) CoordMapModelToPageRect(context, out);
    }
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override
    {
        return !onDraw || onDraw(context, drawMask);
    }

    RECT box;
    int measured = 0;
    std::function<bool(CRenderContext&, uint32_t drawMask)> onDraw;
};

struct Screen {
    Screen() { GreLendMeasuringContext(&context); }
    ~Screen() { GreLendMeasuringContext(nullptr); }

    CRenderContext context{RC_DC};
};
