// Where a symbol is. The host's points are pixels of the last DrawPage.
#include "api/symbols/groups_around.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/symbols/envelope_fit.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

// Reads and changes the matrices of symbols, with points and offsets given in the host's pixels.
// Each change goes through ChangeSymbol, which tests the arguments, applies the change and then
// updates the groups around the symbol. Moves and changes about a point also see the view through
// the transforms of those groups, and the latter are tried out on a matrix first. GetTransform and
// SetTransform use the plain view instead, so that they agree with each other.
bool IsFinite(const AFFINEMATRIX& matrix)
{
    const std::array terms{matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx, matrix.ty};
    return std::ranges::all_of(terms, [](double term) { return std::isfinite(term); });
}

DPOINT ToModel(const CRenderContext& view, POINT point)
{
    // `point` is a copy and is mapped in place, so the host's own point stays as it was.
    CoordMapDeviceToModel(view, {&point, 1});
    return GeoToDouble(point);
}

// `change` answers whether it changed the symbol.
template <class Argument, class Change>
int32_t ChangeSymbol(HDRAWING drawing, HSYMBOL handle, const Argument* argument, Change change)
{
    return ApiCall(0, [&] {
        DRAWINGVIEW* view = ApiLookupView(drawing);
        CSymbol* symbol = ApiSymbolFromHandle(handle);
        // The change comes last in the chain, so it may use the argument without testing it. If it
        // answers false, nothing below runs.
        if (!view || !symbol || !argument || !change(*symbol, *view)) return false;
        // Only after the change, since the room needed depends on where the symbol now is.
        SymMakeRoom(*symbol, ApiGroupsAround(*view, *symbol));
        ApiGroupsChanged(*view, *symbol);
        return true;
    });
}

// `change` gets the view as it is within the groups around the symbol.
template <class Argument, class Change>
int32_t ChangeInView(HDRAWING drawing, HSYMBOL handle, const Argument* argument, Change change)
{
    return ChangeSymbol(drawing, handle, argument, [&](CSymbol& symbol, DRAWINGVIEW& view) {
        // Has to live until the change has returned, as the context stands for the inside of the
        // groups only that long.
        const GroupLevels levels(view.context, view, symbol);
        return change(symbol, view.context);
    });
}

// Changes about a point can be repeated until the numbers end: then they are refused.
template <class MatrixAbout, class Change>
int32_t ChangeAbout(HDRAWING drawing, HSYMBOL handle, const POINT* centre, MatrixAbout matrixAbout,
                    Change change)
{
    return ChangeInView(drawing, handle, centre, [&](CSymbol& symbol, CRenderContext& view) {
        const DPOINT point = ToModel(view, *centre);
        AFFINEMATRIX after;
        matrixAbout(after, point);
        // The result is worked out in advance and only tested; `change` then does the real work.
        // Scaling by 1e200 succeeds once, but a second time gives 1e400, which no double holds,
        // and the symbol stays as it was.
        return IsFinite(XformMultiply(symbol.GetMatrix(), after)) && change(symbol, point);
    });
}

// The translation that hosts are told, in whole pixels.
POINT GetOriginInView(const CRenderContext& view, const AFFINEMATRIX& matrix)
{
    // Cut to whole model units before the mapping: 10.7 counts as 10. SetTransform compares with
    // this same result, so both must round alike.
    POINT origin{GeoTruncate(matrix.tx), GeoTruncate(matrix.ty)};
    CoordMapModelToDevicePoint(view, origin);
    return origin;
}

} // namespace

// The symbol's own transform, whatever those of the groups around it.
int32_t GetTransform(HDRAWING drawing, HSYMBOL handle, AFFINEMATRIX* matrix)
{
    return ApiCall(0, [&] {
        const DRAWINGVIEW* view = ApiLookupView(drawing);
        const CSymbol* symbol = ApiSymbolFromHandle(handle);
        if (!view || !symbol || !matrix) return false;
        *matrix = symbol->GetMatrix();
        // Taken before tx and ty are overwritten below. The other four terms go to the host
        // unchanged.
        const POINT origin = GetOriginInView(view->context, *matrix);
        matrix->tx = origin.x;
        matrix->ty = origin.y;
        return true;
    });
}

int32_t SetTransform(HDRAWING drawing, HSYMBOL handle, const AFFINEMATRIX* matrix)
{
    return ChangeSymbol(drawing, handle, matrix, [&](CSymbol& symbol, const DRAWINGVIEW& view) {
        // Tested before the translation is cut to integers, which infinities and NaN do not allow.
        if (!IsFinite(*matrix)) return false;
        const AFFINEMATRIX old = symbol.GetMatrix();
        const POINT wanted{GeoTruncate(matrix->tx), GeoTruncate(matrix->ty)};
        DPOINT origin{old.tx, old.ty}; // which stays where the host was told that it is
        // Many model positions share one pixel. If the host gives back the pixel it was told, the
        // exact origin stays, so getting and setting a transform again and again does not make the
        // symbol drift.
        if (GetOriginInView(view.context, old) != wanted) origin = ToModel(view.context, wanted);
        symbol.SetMatrix({matrix->a, matrix->b, matrix->c, matrix->d, origin.x, origin.y});
        return true;
    });
}

int32_t MoveSymbol(HDRAWING drawing, HSYMBOL handle, const POINT* offset)
{
    return ChangeInView(drawing, handle, offset, [&](CSymbol& symbol, CRenderContext& view) {
        POINT way = *offset; // rounded as one, so that the way back is as long
        // Mapped as a distance and not as a point, so where the view begins plays no part.
        CoordMapDeviceToModelVectors(view, {&way, 1});
        symbol.MoveBy(way);
        return true;
    });
}

int32_t RotateSymbol(HDRAWING drawing, HSYMBOL handle, int32_t angle, const POINT* centre)
{
    // Serves only for the trial in ChangeAbout; the symbol itself is turned by Rotate with the
    // same angle and centre.
    const auto turn = [&](AFFINEMATRIX& matrix, DPOINT point) {
        // Angles are in tenths of a degree: 900 is a right angle.
        XformRotateAbout(matrix, point, SymTenthsToRadians(ANGLE10(angle)));
    };
    return ChangeAbout(drawing, handle, centre, turn, [&](CSymbol& symbol, DPOINT point) {
        // Pictures refuse to be turned, and the host gets 0.
        if (symbol.GetType() == SYMTYPE_PICTURE) return false;
        symbol.Rotate(point, ANGLE10(angle));
        return true;
    });
}

int32_t ScaleSymbol(HDRAWING drawing, HSYMBOL handle, const POINT* centre, double sx, double sy)
{
    // Needs the same factors as the call to Scale below, or the trial would test another result
    // than the one applied.
    const auto scale = [&](AFFINEMATRIX& matrix, DPOINT point) {
        XformScaleAbout(matrix, point, sx, sy);
    };
    return ChangeAbout(drawing, handle, centre, scale, [&](CSymbol& symbol, DPOINT point) {
        symbol.Scale(point, sx, sy);
        return true;
    });
}

int32_t ShearSymbol(HDRAWING drawing, HSYMBOL handle, int32_t angle, const POINT* centre,
                    int32_t horizontal)
{
    const auto slant = [&](AFFINEMATRIX& matrix, DPOINT point) {
        // Any `horizontal` but 0 selects that direction, here and in the call to Shear, so trial
        // and change slant the same way.
        XformShearAbout(matrix, point, SymTenthsToRadians(ANGLE10(angle)), horizontal != 0);
    };
    return ChangeAbout(drawing, handle, centre, slant, [&](CSymbol& symbol, DPOINT point) {
        symbol.Shear(point, ANGLE10(angle), horizontal != 0);
        return true;
    });
}
