// Where a symbol is. The host's points are pixels of the last DrawPage.
#include "api/symbols/symbol_walk.h"
#include "geometry/points/rounding.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

struct TARGET {
    CSymbol* symbol = nullptr; // null: nothing to work on
    CRenderContext* view = nullptr;
};

TARGET TargetOf(HDRAWING drawing, HSYMBOL symbol)
{
    DRAWINGVIEW* view = ApiLookupView(drawing);
    return view && symbol ? TARGET{ApiSymbolFromHandle(symbol), &view->context} : TARGET{};
}

bool AreNumbers(std::initializer_list<double> values) // and neither infinite
{
    return std::all_of(values.begin(), values.end(),
                       [](double value) { return std::isfinite(value); });
}

DPOINT CentreOf(const TARGET& target, POINT centre)
{
    CoordMapDeviceToModel(*target.view, {&centre, 1});
    return {double(centre.x), double(centre.y)};
}

} // namespace

int32_t GetTransform(HDRAWING drawing, HSYMBOL symbol, AFFINEMATRIX* matrix)
{
    return ApiCall(0, [&] {
        const TARGET target = TargetOf(drawing, symbol);
        if (!target.symbol || !matrix) return false;
        *matrix = target.symbol->GetTransform();
        POINT origin{GeoTruncate(matrix->tx), GeoTruncate(matrix->ty)};
        CoordMapModelToDevicePoint(*target.view, origin);
        matrix->tx = origin.x;
        matrix->ty = origin.y;
        return true;
    });
}

int32_t SetTransform(HDRAWING drawing, HSYMBOL symbol, const AFFINEMATRIX* matrix)
{
    return ApiCall(0, [&] {
        const TARGET target = TargetOf(drawing, symbol);
        if (!target.symbol || !matrix) return false;
        const auto& [a, b, c, d] = static_cast<const LINEARMATRIX&>(*matrix);
        if (!AreNumbers({a, b, c, d, matrix->tx, matrix->ty})) return false;
        POINT origin{GeoTruncate(matrix->tx), GeoTruncate(matrix->ty)};
        CoordMapDeviceToModel(*target.view, {&origin, 1});
        XFORMENTRY entry = target.symbol->GetTransform(); // its meshes stay
        static_cast<AFFINEMATRIX&>(entry) = AFFINEMATRIX(a, b, c, d, origin.x, origin.y);
        target.symbol->SetTransform(entry);
        return true;
    });
}

int32_t MoveSymbol(HDRAWING drawing, HSYMBOL symbol, const POINT* offset)
{
    return ApiCall(0, [&] {
        const TARGET target = TargetOf(drawing, symbol);
        if (!target.symbol || !offset) return false;
        std::array ends{*offset, POINT{0, 0}};
        CoordMapDeviceToModel(*target.view, ends);
        target.symbol->MoveBy({GeoSaturate(int64_t{ends[0].x} - ends[1].x),
                               GeoSaturate(int64_t{ends[0].y} - ends[1].y)});
        return true;
    });
}

int32_t RotateSymbol(HDRAWING drawing, HSYMBOL symbol, int32_t angle, const POINT* centre)
{
    return ApiCall(0, [&] {
        const TARGET target = TargetOf(drawing, symbol);
        if (!target.symbol || !centre || target.symbol->GetType() == SYMTYPE_PICTURE) return false;
        target.symbol->Rotate(CentreOf(target, *centre), ANGLE10(angle));
        return true;
    });
}

int32_t ScaleSymbol(HDRAWING drawing, HSYMBOL symbol, const POINT* centre, double sx, double sy)
{
    return ApiCall(0, [&] {
        const TARGET target = TargetOf(drawing, symbol);
        if (!target.symbol || !centre || !AreNumbers({sx, sy})) return false;
        target.symbol->Scale(CentreOf(target, *centre), sx, sy);
        return true;
    });
}

int32_t ShearSymbol(HDRAWING drawing, HSYMBOL symbol, int32_t angle, const POINT* centre,
                    int32_t horizontal)
{
    return ApiCall(0, [&] {
        const TARGET target = TargetOf(drawing, symbol);
        if (!target.symbol || !centre) return false;
        target.symbol->Shear(CentreOf(target, *centre), ANGLE10(angle), horizontal != 0);
        return true;
    });
}
