// What is the same for all symbols: how one is drawn and measured, and how its cached bounds follow
// when it moves. After any other change they are measured anew: pens keep their width when their
// symbol is scaled, and letters look different in a mirror.
#include "model/symbols/symbol.h"

#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/transform_stack.h"
#include "model/lists/change_log.h"
#include "model/lists/symbol_list.h"

#include <algorithm>
#include <bit>

bool SymMovesOnly(const XFORMENTRY& transform)
{
    // An identity matrix with a mesh can still bend the symbol, so both are asked.
    return XformClassify(transform) <= XFORM_TRANSLATION && MeshListIsEmpty(transform.meshes);
}

CSymbol::CSymbol(uint32_t type) : type(type) {}

// No index has noted the copy yet, so STATE_INDEXED is dropped; otherwise its first change would
// be logged for nothing. The tip reach isn't taken over but found anew when asked for.
CSymbol::CSymbol(const CSymbol& other)
    : CRefObject(other), CStyledObject(other), type(other.type),
      stateFlags(other.stateFlags & ~STATE_INDEXED), origin(other.origin),
      geometryBounds(other.geometryBounds), drawingBounds(other.drawingBounds),
      transform(other.transform),
      attached(other.attached ? std::make_unique<CSymbolList>(*other.attached) : nullptr)
{
    UpdateAttachedFlag();
}

CSymbol::~CSymbol() = default;

CObjectRef CSymbol::Clone()
{
    return IsOnlyOne() ? CSymbolRef(this) : CloneSymbol();
}

// ---- drawing and measuring ----

bool CSymbol::Draw(CRenderContext& context, uint32_t drawFlags)
{
    // True means go on: false would make CSymbolList end the whole drawing instead of passing over
    // one hidden symbol.
    if (!IsVisible() && !(drawFlags & DRAW_HIDDEN)) return true;
    const TransformLevel level(context, transform);
    const AppliedStyles styles(*this, context, drawFlags);
    return DrawGeometry(context, styles.GetDrawMask());
}

void CSymbol::CalcStyledBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawFlags)
{
    const TransformLevel level(context, transform);
    const AppliedStyles styles(*this, context, drawFlags);
    CalcBounds(context, out, mode, styles.GetDrawMask());
}

const RECT& CSymbol::GetBounds()
{
    return RefreshBounds(drawingBounds, STATE_DRAWING_STALE, BOUNDS_DRAWING);
}

const RECT& CSymbol::GetGeometryBounds()
{
    return RefreshBounds(geometryBounds, STATE_GEOMETRY_STALE, BOUNDS_GEOMETRY);
}

void CSymbol::ComputeBounds(CRenderContext& context, RECT& out, uint32_t drawFlags)
{
    CalcStyledBounds(context, out, BOUNDS_DRAWING, drawFlags);
}

// With all styles, however the symbol is being drawn: the bounds outlive the drawing. Where nothing
// shows, as of unknown objects and missing pictures, only the file knows them.
const RECT& CSymbol::RefreshBounds(RECT& cache, uint32_t staleBit, int mode)
{
    if (!(stateFlags & staleBit)) return cache;
    // Each stored bit is 16 times its stale bit: 1 gives 16, 2 gives 32. The two pairs have to
    // stay in step.
    const uint32_t storedBit = staleBit * kStoredOfStale;
    const bool isStored = stateFlags & storedBit, keepsStored = KeepsStoredBounds();
    // The cache is left alone until the end, for the stored bounds still serve as the fallback and
    // for the comparison below.
    RECT measured = cache;
    if (!(isStored && keepsStored) && !UniteMembers(measured, mode)) {
        GreMeasure([&](CRenderContext& context) { CalcStyledBounds(context, measured, mode, 0); });
    }
    if (isStored && GeoRectIsEmpty(measured)) measured = cache;
    // Measured bounds equal to the stored ones keep their mark, so SavesBounds() still lets them
    // be saved. If they differ, the mark goes, and those of a symbol with STATE_READ are left out.
    SetState(storedBit, keepsStored || (isStored && measured == cache));
    SetState(staleBit, false);
    return cache = measured;
}

// Only the number of bits is cached, so the answer is rounded up to all ones. With an own reach of
// 100 and a scale of 3, the larger value is 300, which has 9 bits, and the answer is 511. The own
// reach counts even where the matrix shrinks, as pens keep their width. Zero stays zero.
int32_t CSymbol::GetTipReach()
{
    if (tipReach == kUnknownReach) {
        const int32_t own = FindTipReach();
        RECT around = GeoRectAround({0, 0}, own);
        XformTransformRectLinear(GetMatrix(), around);
        tipReach = uint8_t(std::bit_width(uint32_t(std::max({own, around.right, around.bottom}))));
    }
    return int32_t((uint32_t{1} << tipReach) - 1);
}

int32_t CSymbol::FindTipReach()
{
    const CLineStyle* const line = GetLineStyle();
    return line ? line->GetTipReach() : 0;
}

bool CSymbol::IsEqual(const CSymbol& other) const
{
    // Only the kind and the set of styles are compared, neither the values of the styles nor the
    // transform.
    return type == other.type && styleMask == other.styleMask;
}

// A tiled fill asks whether its tile is worth a bitmap.
uint32_t CSymbol::GetDrawCost() const
{
    static constexpr uint8_t kFillCosts[] = {15, 2, 2, 5, 15, 5, 2}; // by FILLKIND
    uint32_t cost = type == SYMTYPE_DATA ? 20 : 1;
    if (const CFillStyle* fill = GetFillStyle()) {
        cost += fill->kind < std::size(kFillCosts) ? kFillCosts[fill->kind] : 2;
    }
    // A text without a fill but with an envelope comes to 1 + 25 = 26.
    if (!MeshListIsEmpty(transform.meshes)) cost += type == SYMTYPE_TEXT ? 25 : 10;
    return cost;
}

// ---- changes ----

bool CSymbol::SetLineColor(const COLORVALUE& color, uint32_t mask)
{
    // The style is const here, so a copy is changed and goes back through the setter, which
    // applies the mask.
    const std::unique_ptr<CLineStyle> line = StyleCopy(GetLineStyle());
    if (!line) return false;
    if (!line->SetColor1(color)) {
        const CFillStyle* const painted = line->GetFill();
        if (!painted || painted->IsNone()) return true; // an invisible line stays so
        line->SetFill(CSolidFill(color));               // in place of an image
    }
    SetLineStyle(line.get(), mask);
    return true;
}

// Whatever changes the bounds or the properties goes through here.
void CSymbol::TellIndexes()
{
    if (!(stateFlags & STATE_INDEXED)) return;
    // With the flag gone, ten changes in a row make one entry in the log, until an index notes the
    // symbol again.
    stateFlags &= ~STATE_INDEXED;
    CChangeLog::Add(this);
}

void CSymbol::Changed()
{
    // This covers the drawing bounds only; the geometry bounds and the tip reach are added here.
    // MarkStale() also drops the stored marks, so bounds from a file don't outlive a change.
    InvalidateBounds();
    MarkStale(STATE_GEOMETRY_STALE);
    tipReach = kUnknownReach;
}

void CSymbol::InvalidateBounds()
{
    TellIndexes();
    UpdateAttachedFlag();
    MarkStale(STATE_DRAWING_STALE);
    SetState(STATE_READ, false);
}

bool CSymbol::HasIdentityTransform() const
{
    return XformIsIdentity(transform) && MeshListIsEmpty(transform.meshes);
}

void CSymbol::Transform(const XFORMENTRY& after)
{
    MapBounds(after);
    XformEntryConcat(transform, after);
}

void CSymbol::ClearTransform()
{
    if (SymMovesOnly(transform)) {
        // A pure move can be taken back from the bounds: after a move by 50, a left edge at 60
        // returns to 10. This needs the old transform, so it comes before the reset.
        MapBounds(XformInvert(transform));
    } else {
        Changed();
    }
    transform = {};
}

void CSymbol::ClearTransformKeepBounds()
{
    // Stale bounds must be measured now, while the old transform is still in place.
    if (SavesBounds(STATE_DRAWING_STALE)) GetBounds(); // those of files are kept, too
    if (SavesBounds(STATE_GEOMETRY_STALE)) GetGeometryBounds();
    const RECT kept = drawingBounds;
    // ClearTransform() may mark everything stale, so the flags are noted before it.
    const uint32_t stale = stateFlags;
    ClearTransform();
    if (!(stale & STATE_DRAWING_STALE)) drawingBounds = kept;
    if (!(stale & STATE_GEOMETRY_STALE)) geometryBounds = drawingBounds;
}

void CSymbol::SetTransform(const XFORMENTRY& other)
{
    transform = other;
    Changed();
}

AFFINEMATRIX CSymbol::GetMatrix() const
{
    return XformEntryGetMatrix(transform);
}

void CSymbol::SetMatrix(const AFFINEMATRIX& matrix)
{
    if (MeshListIsEmpty(transform.meshes)) return SetTransform(matrix);
    XformEntrySetMatrix(transform, matrix);
    Changed();
}

void CSymbol::Scale(DPOINT centre, double sx, double sy)
{
    XFORMENTRY scale;
    XformScaleAbout(scale, centre, sx, sy);
    // Factors of 1 leave a transform that moves nothing, and the bounds survive; others make
    // MapBounds() call Changed().
    Transform(scale);
}

void CSymbol::Rotate(DPOINT centre, ANGLE10 angle)
{
    // Turning and shearing edit the matrix directly and don't pass through Transform(), so an
    // override of that doesn't hear of them.
    AFFINEMATRIX turned = GetMatrix();
    // Angles above 1800 turn the other way: 2700 becomes -900, about -1.57 radians.
    XformRotateAbout(turned, centre, SymTenthsToRadians(angle));
    XformEntrySetMatrix(transform, turned);
    Changed();
}

void CSymbol::Shear(DPOINT centre, ANGLE10 angle, bool horizontal)
{
    AFFINEMATRIX slanted = GetMatrix();
    // At 450 the factor is about 0.785, not the tangent, which would be 1.
    XformShearAbout(slanted, centre, SymTenthsToRadians(angle), horizontal);
    XformEntrySetMatrix(transform, slanted);
    Changed();
}

// The bounds move by whole units, towards zero, whatever the matrix holds.

void CSymbol::MoveToExact(DPOINT position)
{
    const AFFINEMATRIX old = GetMatrix();
    // From 10.6 to 13.2 the matrix moves by 2.6 but the bounds by 2.
    OffsetBounds(GeoTruncate(position.x - old.tx), GeoTruncate(position.y - old.ty));
    ReplacePosition(position);
}

void CSymbol::MoveTo(POINT position)
{
    const AFFINEMATRIX old = GetMatrix();
    // Here the old place is truncated before subtracting: from 10.6 to 13 the bounds move by 3,
    // where MoveToExact() would move them by 2. The difference is taken in 64 bits, since two
    // distant int32 values can overflow it.
    OffsetBounds(GeoSaturate(int64_t{position.x} - GeoTruncate(old.tx)),
                 GeoSaturate(int64_t{position.y} - GeoTruncate(old.ty)));
    ReplacePosition(GeoToDouble(position));
}

void CSymbol::MoveByExact(DPOINT offset)
{
    const AFFINEMATRIX old = GetMatrix();
    ReplacePosition({old.tx + offset.x, old.ty + offset.y});
    OffsetBounds(GeoTruncate(offset.x), GeoTruncate(offset.y));
    UpdateAttachedFlag();
}

void CSymbol::MoveBy(POINT offset)
{
    const AFFINEMATRIX old = GetMatrix();
    ReplacePosition({old.tx + offset.x, old.ty + offset.y});
    OffsetBounds(offset.x, offset.y);
    UpdateAttachedFlag();
}

// Neither moves the bounds nor tells the indexes: each caller pairs it with OffsetBounds().
void CSymbol::ReplacePosition(DPOINT position)
{
    AFFINEMATRIX moved = GetMatrix();
    moved.tx = position.x;
    moved.ty = position.y;
    XformEntrySetMatrix(transform, moved);
}

// Stale bounds are mapped along with the others: nobody reads them, or a file told them.
void CSymbol::MapBounds(const XFORMENTRY& after)
{
    if (!SymMovesOnly(after)) return Changed();
    TellIndexes();
    // No state bit but STATE_INDEXED changes in a move, so stale bounds stay stale and stored ones
    // stay stored, at their new place.
    for (RECT* bounds : {&geometryBounds, &drawingBounds}) {
        // An empty rectangle says that no bounds are known, so there is nothing to move.
        if (!GeoRectIsEmpty(*bounds)) XformTransformRect(after, *bounds);
    }
}

// For callers that know they only move. The tip reach is kept, as it doesn't depend on the place.
void CSymbol::OffsetBounds(int32_t dx, int32_t dy)
{
    TellIndexes();
    for (RECT* bounds : {&geometryBounds, &drawingBounds}) {
        if (!GeoRectIsEmpty(*bounds)) GeoMoveRect(*bounds, {dx, dy});
    }
}

// ---- attached symbols ----

void CSymbol::AddAttached(CSymbol* symbol)
{
    if (!symbol) return;
    if (!attached) attached = std::make_unique<CSymbolList>();
    // A symbol already attached isn't added twice, so the count is that of different symbols.
    if (!attached->Find(symbol)) attached->AddTail(symbol);
}

// Rings may lead back here, through what is attached in turn.
void CSymbol::ForgetAllAttached()
{
    // Taking the list out first ends a ring: if A holds B and B holds A, the second call on A
    // finds no list and returns.
    const std::unique_ptr<CSymbolList> forgotten = std::move(attached);
    if (forgotten) forgotten->ForgetAllAttached();
}

uint32_t CSymbol::GetAttachedCount() const
{
    return attached ? attached->GetCount() : 0;
}

void CSymbol::UpdateAttachedFlag()
{
    // Adding or forgetting attached symbols doesn't set this flag; it is brought up to date here,
    // on copying, on invalidating and after MoveBy() and MoveByExact(). IsOnlyOne() asks the count
    // instead.
    SetState(STATE_ATTACHED, GetAttachedCount() > 0);
}
