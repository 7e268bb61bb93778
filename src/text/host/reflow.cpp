// Where the text of a frame stands: in its shape, or around its anchor point when it has none.
#include "geometry/shapes/shape_list.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/rect_shape.h"
#include "text/object/drawing_text.h"

#include <algorithm>

namespace
{

constexpr int32_t kFreeWidth = 2'000'000'000;
constexpr int32_t kFreeHeight = 1'000'000'000; // while nobody knows how much the text needs

int32_t MapFitMode(uint32_t mode)
{
    switch (mode) {
    case TEXTFIT_MIDDLE:
        return TE_FIT_CENTRE;
    case TEXTFIT_ABOVE:
        return TE_FIT_BOTTOM;
    case 4:
    case 5:
        return TE_FIT_SPREAD;
    default:
        return TE_FIT_NONE;
    }
}

// The block has neither an area of another shape then nor one that follows its text.
void SetPlainSize(TEINSTANCE& engine, TEBLOCK* block, SIZE size)
{
    TEDAMAGES damage;
    TeClearBlockRegion(engine, block, damage);
    block->frameKind = TE_FRAME_FIXED;
    TeSetBlockSize(engine, block, damage, std::max(size.cx, 0), std::max(size.cy, 0));
}

SHAPELIST OutlineOf(const CShape& shape, const XFORMENTRY& transform)
{
    SHAPELIST outline;
    if (!shape.AppendToShapeList(outline, false, 0)) return {};
    ShapeListTransformByEntry(outline, transform, false, false);
    ShapeListFlatten(outline);
    return outline;
}

} // namespace

SHAPELIST CDrawingText::GetFrameOutline() const
{
    return frameShape ? OutlineOf(*frameShape, frameTransform) : SHAPELIST();
}

void CDrawingText::SetFrame(CShape& shape, const XFORMENTRY& transform)
{
    if (IsOnPath()) {
        SetPath(shape, frame->path, transform);
        return;
    }
    ConvertToRich();
    TEINSTANCE& engine = Engine();
    TEDAMAGES damage;
    frameShape.Assign(&shape);
    frameTransform = transform;

    const LayoutPause pause(engine);
    const std::shared_ptr<const TEREGION> region =
        TxtRegionOfOutline(GetFrameOutline(), frame->rect);
    SetPlainSize(engine, frame->block, GeoRectExtent(frame->rect));
    if (region) TeSetBlockRegion(engine, frame->block, region, damage);
    FitFrame();
}

void CDrawingText::LetFrameFollow()
{
    TEDAMAGES damage;
    TeSetHeightFollowsText(Engine(), frame->block, damage);
    FitFrame();
}

bool CDrawingText::DoesFrameFollow() const
{
    return frame->block->frameKind == TE_FRAME_AUTO_HEIGHT && !IsPlacedFree() && !IsLinked() &&
           !frame->block->mode.IsVertical();
}

void CDrawingText::ChangeLines(FunctionRef<void()> change)
{
    const auto getDepth = [&] {
        const TELINE* const last = frame->block->lastLine;
        return last ? int64_t{last->y} : 0;
    };
    const int64_t depth = getDepth();
    change();
    const int64_t more = getDepth() - depth;
    if (!DoesFrameFollow() || more == 0) return;
    const int64_t above = fitMode == TEXTFIT_MIDDLE  ? more / 2
                          : fitMode == TEXTFIT_ABOVE ? more
                                                     : 0;
    RECT& box = frame->rect;
    box.top = GeoSaturate(box.top - above);
    box.bottom = GeoSaturate(box.bottom + more - above);
    frameShape = MakeRef<CRectShape>(box);
    frameTransform = {};
}

bool CDrawingText::PutFrameOnPage(const XFORMENTRY& ofSymbol)
{
    const double x = ofSymbol.tx + frameTransform.tx, y = ofSymbol.ty + frameTransform.ty;
    const POINT offset{GeoRound(x), GeoRound(y)};
    const bool isExact = offset.x == x && offset.y == y;
    if (!isExact || !SymMovesOnly(ofSymbol) || !SymMovesOnly(frameTransform)) return false;
    const CRefHandle<CPolyCurveShape> path(frameShape->ToPolyCurve());
    if (!path) return false;
    path->Offset(offset);
    frameShape.Assign(path.Get());
    frameTransform = {};
    TxtRegionOfOutline(GetFrameOutline(), frame->rect); // in which the lines stay as they are
    return true;
}

void CDrawingText::LeaveFrame()
{
    const SHAPELIST outline = GetFrameOutline();
    if (IsLinked() || outline.shapes.empty() || outline.shapes[0].points.empty()) return;
    Engine();
    anchor = outline.shapes[0].points[0];
    frameShape.Release();
    frameTransform = {};
    frame->path = {};
    PlaceFrameless();
}

// With round corners, too, and a square that stands on one of its corners.
bool CDrawingText::IsFrameUpright() const
{
    RECT box;
    if (!TxtRegionOfOutline(GetFrameOutline(), box)) return true;
    const uint32_t kind = frameShape->GetKind();
    const bool isSquare = kind == SHAPETYPE_POLYGON && frameShape->GetNodeCount() == 4;
    if (kind != SHAPETYPE_RECT && !isSquare) return false;
    TxtRegionOfOutline(OutlineOf(*frameShape, {}), box);
    return !TxtRegionOfOutline(OutlineOf(CRectShape(box), frameTransform), box);
}

// Other programs give the block of a resized frame a new area, but leave its old size. Upright
// rectangles need no area. In record files they keep it where nothing moves their lines, which
// then stand as they did there.
void CDrawingText::TakeFrameSize()
{
    if (IsPlacedFree()) return;
    RECT box;
    const bool isMoved = MapFitMode(fitMode) != TE_FIT_NONE || frame->block->mode.IsVertical();
    const bool isPlain = isMoved ? IsFrameUpright()
                                 : frame->isOfChunks && !TxtRegionOfOutline(GetFrameOutline(), box);
    if (isPlain) SetPlainSize(host->GetEngine(), frame->block, GeoRectExtent(frame->rect));
}

// Lines are moved in upright rectangles only.
void CDrawingText::FitFrame()
{
    TEINSTANCE& engine = host->GetEngine();
    const int32_t mode = DoesFrameFollow() ? TE_FIT_NONE : MapFitMode(fitMode);
    if (mode != TE_FIT_NONE && frame->block->region && IsFrameUpright()) {
        SetPlainSize(engine, frame->block, GeoRectExtent(frame->rect));
    }
    TeSetBlockFitMode(engine, frame->block, mode);
}

void CDrawingText::SetVertical(bool isVertical)
{
    if (!host && !isVertical) return;
    ConvertToRich();
    TeSetBlockMode(Engine(), frame->block, isVertical ? TE_VERTICAL : TE_HORIZONTAL);
    PlaceFrameless();
}

void CDrawingText::PlaceFrameless()
{
    if (!IsPlacedFree()) return;
    TEINSTANCE& engine = host->GetEngine();
    TEBLOCK* const block = frame->block;
    TEDAMAGES damage;
    TERECT text;
    std::vector<TELINEINFO> lines;
    bool overflow = false;
    TeSetBlockFitMode(engine, block, TE_FIT_NONE);
    SetPlainSize(engine, block, {kFreeWidth, kFreeHeight});
    const uint32_t alignment = GetAlignment();
    const bool isRight = alignment == 2 || alignment == TEXTALIGN_RIGHT;
    if (block->mode.IsVertical()) { // what isn't used yet lies to the left
        TeSetBlockHeight(engine, block, kFreeHeight, damage); // undoes how its lines were fitted
        const int64_t before = alignment == TEXTALIGN_CENTRE ? kFreeHeight / 2 : kFreeHeight;
        const int64_t top = anchor.y - (alignment == TEXTALIGN_CENTRE || isRight ? before : 0);
        frame->rect = {GeoSaturate(int64_t{anchor.x} - kFreeWidth), GeoSaturate(top), anchor.x,
                       GeoSaturate(top + kFreeHeight)};
        return;
    }
    TeGetLineArray(engine, block, lines, overflow);
    TeGetTextBounds(engine, block, text);

    // Some lines of spare room, and ten more at a time for text that still needs them.
    const CTextStyle* const first = host->GetFirstStyle();
    const FONTREC& font = (first ? first->format : format).GetFont();
    const int64_t lineSize = std::max(font.height, 0), step = 10 * lineSize;
    int64_t height = lineSize * (lines.empty() ? 4 : int64_t(lines.size()) + 5);
    const int64_t missing = int64_t{text.y} + text.height - height;
    if (missing > 0 && step > 0) height += (missing + step - 1) / step * step;
    height = std::min<int64_t>(height, kFreeHeight);
    TeSetBlockFitMode(engine, block, MapFitMode(fitMode));
    TeSetBlockHeight(engine, block, int32_t(height), damage);

    int64_t x = anchor.x, y = anchor.y;
    if (alignment == TEXTALIGN_CENTRE) x -= kFreeWidth / 2;
    if (isRight) x -= kFreeWidth;
    if (fitMode == TEXTFIT_MIDDLE) y -= height / 2;
    if (fitMode == TEXTFIT_ABOVE) y -= height;
    frame->rect = {GeoSaturate(x), GeoSaturate(y), GeoSaturate(x + kFreeWidth),
                   GeoSaturate(y + height)};
}
