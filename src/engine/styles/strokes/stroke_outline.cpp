// Collects the points of both sides and hands out polygons.
#include "engine/styles/strokes/stroke_outline.h"

#include "engine/styles/strokes/pixel_corners.h"

CStrokeOutline::CStrokeOutline(bool collect) : collect(collect)
{
    if (!collect) return;
    constexpr size_t kMostlyEnough = 128; // larger blocks of memory take longer to get
    right.reserve(kMostlyEnough);
    left.reserve(kMostlyEnough);
}

void CStrokeOutline::Begin(bool withFractions, double by)
{
    scale = withFractions ? 1 << kPixelFractionBits : 1;
    shift = by * scale;
    bounds = kEmptyRect;
    isStopped = false;
}

void CStrokeOutline::Cut()
{
    if (right.empty() || left.empty()) return;
    if (!isCut) {
        firstRight = right.front();
        firstLeft = left.front();
        isCut = true;
    }
    const POINT lastRight = right.back(), lastLeft = left.back();
    Emit();
    right.push_back(lastRight);
    left.push_back(lastLeft);
}

void CStrokeOutline::FinishOpen()
{
    Emit();
    isCut = false;
}

// An edge without width leads from the outer ring to the inner one and back.
void CStrokeOutline::FinishRing()
{
    if (!right.empty() && !left.empty()) {
        right.push_back(isCut ? firstRight : right.front());
        right.push_back(isCut ? firstLeft : left.front());
    }
    FinishOpen();
}

void CStrokeOutline::Emit()
{
    right.insert(right.end(), left.rbegin(), left.rend());
    if (HasFractions()) {
        StrokeFindPixelCorners(right, visible, pixels);
        right.swap(pixels);
    }
    if (collect) GeoBoundsAddPoints(bounds, right);
    if (right.size() > 2 && !isStopped) isStopped = !EmitPolygon(right);
    right.clear();
    left.clear();
}
