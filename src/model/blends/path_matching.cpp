// Two paths are matched in two rounds. The one with fewer pieces is cut into as many as the other
// has, those between the straight lines that both begin and end with first. Then each pair of
// pieces gets the same points.
#include "model/blends/path_matching.h"

#include "engine/measuring_context.h"
#include "geometry/curves/curve_conversion.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"
#include "model/blends/path_splitting.h"

#include <algorithm>

namespace
{

// Makes two outlines comparable point by point. BlendEqualiseSubpaths comes first, because
// BlendMatchSubpaths pairs only as many subpaths as the shorter list has. In each pair splines
// become cubics, then MatchPieces evens out the number of pieces and the points within them, and
// the results replace both subpaths. New paths are built by appending: BeginPath gives the first
// point, and the helpers add what lies behind the last one written. A path needs at least one
// point here, or the index of its last would wrap.
uint32_t LastOf(const CPolyCurveShape& path)
{
    return path.GetPointCount() - 1;
}

// Appends the points behind `from`, up to `to`.
void CopyPoints(const CPolyCurveShape& path, uint32_t from, uint32_t to, CPolyCurveShape& out)
{
    for (uint32_t i = from + 1; i <= to; ++i)
        out.InsertPoint(out.GetPointCount(), path.GetPointFlags(i), path.GetPoint(i));
}

CPolyCurveRef BeginPath(const CPolyCurveShape& path)
{
    const CPolyCurveRef begun(new CPolyCurveShape);
    begun->InsertPoint(0, path.GetPointFlags(0), path.GetPoint(0));
    return begun;
}

// ---- splines ----

bool IsSplinePoint(uint8_t flag)
{
    return flag == POINT_BSPLINE || flag == POINT_SMOOTH;
}

// Appends the cubics of a run but for its first point, which the path has already.
void AppendRun(const CPolyCurveShape& path, uint32_t from, uint32_t to, uint8_t kind,
               CPolyCurveShape& out)
{
    POINTBUF cubics;
    const auto run = path.GetPoints().subspan(from, to - from + 1);
    if (kind == POINT_BSPLINE) {
        GeoBSplineBezier(cubics, run, false); // a ring closes by itself
    } else {
        GeoSmoothCurveBezier(cubics, run);
    }
    // A run that is the whole of a closed path has no corner where it begins and ends, so both
    // ends become round nodes. Other runs end in plain ones, at which pieces are divided later.
    const bool isRing = from == 0 && to == LastOf(path) && path.IsClosed();
    const POINTFLAG endFlag = isRing ? POINT_ROUND_NODE : POINT_PLAIN;
    const auto last = uint32_t(cubics.points.size()) - 1;
    out.SetPointFlags(LastOf(out), endFlag);
    for (uint32_t i = 1; i <= last; ++i) {
        // Of seven cubic points, 3 is a node between two curves, 6 is the end, and 1, 2, 4 and 5
        // are controls.
        const POINTFLAG flag = i == last ? endFlag : i % 3 == 0 ? POINT_ROUND_NODE : POINT_BEZIER;
        out.InsertPoint(out.GetPointCount(), flag, cubics.points[i]);
    }
}

// A run of spline points reaches from the point before it to the one behind it. Runs that follow
// each other directly share the point between them.
CPolyCurveRef ConvertSplines(CPolyCurveShape& path)
{
    const uint32_t last = LastOf(path);
    const CPolyCurveRef converted = BeginPath(path);
    uint32_t written = 0; // the last point that is
    for (uint32_t i = 0; i < last;) {
        const uint8_t kind = path.GetPointFlags(i);
        if (!IsSplinePoint(kind)) {
            ++i;
            continue;
        }
        // One point before the run, but neither before the path nor before what is written. Plain,
        // B-spline, B-spline, smooth, smooth, plain gives the runs 0 to 3 and 3 to 5.
        const uint32_t from = std::max(written, i - std::min(i, 1u));
        while (++i < last && path.GetPointFlags(i) == kind) {
        }
        CopyPoints(path, written, from, *converted);
        AppendRun(path, from, i, kind, *converted);
        written = i;
    }
    // No spline was found, since a run ends at 1 or later: the path itself is answered, not a
    // copy.
    if (written == 0) return CPolyCurveRef(&path);
    CopyPoints(path, written, last, *converted);
    // A run that reached the last point has put its own end flag there.
    if (path.IsClosed()) converted->SetPointFlags(LastOf(*converted), POINT_CLOSING);
    return converted;
}

// ---- pieces ----

bool IsCorner(const CPolyCurveShape& path, uint32_t index)
{
    return path.GetPointFlags(index) == POINT_PLAIN;
}

// Round nodes do not end a piece, so several cubics can form one. Asked at the last point it stays
// there, which gives MatchPieces an empty piece for a path that has come to its end.
uint32_t FindPieceEnd(const CPolyCurveShape& path, uint32_t from)
{
    const uint32_t last = LastOf(path);
    uint32_t end = std::min(from + 1, last);
    while (end < last && !IsCorner(path, end))
        ++end;
    return end;
}

// `to` has to be a corner or the last point; a piece that reached beyond it would count in full.
uint32_t CountPieces(const CPolyCurveShape& path, uint32_t from, uint32_t to)
{
    uint32_t count = 0;
    for (; from < to; from = FindPieceEnd(path, from))
        ++count;
    return count;
}

// Corners that follow each other directly behind the first point.
uint32_t CountCornersAtStart(const CPolyCurveShape& path)
{
    uint32_t count = 0;
    while (count < LastOf(path) && IsCorner(path, count + 1))
        ++count;
    return count;
}

// Looks backward from the point before the last, whose own flag does not matter: plain, control,
// control, plain, plain, closing gives 2.
uint32_t CountCornersAtEnd(const CPolyCurveShape& path)
{
    uint32_t count = 0;
    while (count < LastOf(path) && IsCorner(path, LastOf(path) - count - 1))
        ++count;
    return count;
}

// Spreads the cuts over the pieces that have no partner at the outline's start or end.
CPolyCurveRef AddPieces(const CPolyCurveShape& path, const CPolyCurveShape& model, uint32_t cuts)
{
    const uint32_t last = LastOf(path);
    // Straight lines that both paths begin or end with are partners already and are copied uncut.
    uint32_t from = std::min(CountCornersAtStart(path), CountCornersAtStart(model));
    uint32_t to = last - std::min(CountCornersAtEnd(path), CountCornersAtEnd(model));
    // Nothing lies between those lines, so the cuts go over the whole path.
    if (from >= to) {
        from = 0;
        to = last;
    }
    // At least 1, as it is a divisor and a path of a single point has no pieces.
    const uint32_t pieces = std::max(CountPieces(path, from, to), 1u);
    // Five cuts for three pieces are one for each and two further, so the pieces get 2, 2 and 1.
    const uint32_t each = cuts / pieces;
    uint32_t further = cuts % pieces;
    const CPolyCurveRef cut = BeginPath(path);
    CopyPoints(path, 0, from, *cut);
    while (from < to) {
        const uint32_t end = FindPieceEnd(path, from);
        BlendSubdividePiece(BlendReadPiece(path, from, end), each + (further > 0), *cut);
        further -= further > 0;
        from = end;
    }
    CopyPoints(path, to, last, *cut);
    return cut;
}

// Changes flags of the paths passed in when only one of them is closed, so both must be private
// copies.
void MatchPieces(CPolyCurveRef& a, CPolyCurveRef& b)
{
    if (a->IsClosed() != b->IsClosed()) { // then both count as open
        for (const CPolyCurveRef& path : {a, b}) {
            path->SetPointFlags(0, POINT_PLAIN);
            path->SetPointFlags(LastOf(*path), POINT_PLAIN);
        }
    }
    // Counted before any cut: the choice below of the path that leads depends on these numbers.
    const uint32_t piecesA = CountPieces(*a, 0, LastOf(*a));
    const uint32_t piecesB = CountPieces(*b, 0, LastOf(*b));
    if (piecesA < piecesB) a = AddPieces(*a, *b, piecesB - piecesA);
    if (piecesB < piecesA) b = AddPieces(*b, *a, piecesA - piecesB);

    const CPolyCurveRef matchedA = BeginPath(*a), matchedB = BeginPath(*b);
    // Runs until both paths are at their end. Beside the empty pieces of one that is there first,
    // BlendAlignPieces repeats its last point.
    for (uint32_t i = 0, k = 0; i < LastOf(*a) || k < LastOf(*b);) {
        const uint32_t endA = FindPieceEnd(*a, i), endB = FindPieceEnd(*b, k);
        if (endA - i == endB - k) {
            CopyPoints(*a, i, endA, *matchedA);
            CopyPoints(*b, k, endB, *matchedB);
        } else if (piecesA >= piecesB) {
            // The path that had more pieces goes first, since of two segments that end at the same
            // length but cannot be paired, BlendAlignPieces cuts the second.
            BlendAlignPieces(BlendReadPiece(*a, i, endA), *matchedA, BlendReadPiece(*b, k, endB),
                             *matchedB);
        } else {
            BlendAlignPieces(BlendReadPiece(*b, k, endB), *matchedB, BlendReadPiece(*a, i, endA),
                             *matchedA);
        }
        i = endA;
        k = endB;
    }
    a = matchedA;
    b = matchedB;
}

// ---- subpaths ----

RECT BoundsOf(CShape& shape, CRenderContext& context)
{
    RECT box = kEmptyRect;
    shape.GetBounds(context, box, 0, 0);
    return box;
}

// A copy of a path that is a single point: it lies among the subpaths of the other outline where
// the path lies among its own.
CPolyCurveRef Collapse(const CPolyCurveShape& path, const RECT& own, const RECT& box,
                       const RECT& other)
{
    const POINT centre = GeoRectCentre(own);
    const auto place = [](int32_t at, int32_t start, int32_t end, int32_t to, int32_t toEnd) {
        // At least 1, because it is a divisor and a box can be flat.
        const int32_t extent = std::max(GeoSaturate(int64_t{end} - start), 1);
        // A centre at 30 in a box from 10 to 110 comes to lie, in one from 200 to 400, at 200 + 20
        // * 200 / 100 = 240.
        return GeoSaturate(int64_t{to} + GeoMulDivRound(GeoSaturate(int64_t{at} - start),
                                                        GeoSaturate(int64_t{toEnd} - to), extent));
    };
    const POINT point{place(centre.x, box.left, box.right, other.left, other.right),
                      place(centre.y, box.top, box.bottom, other.top, other.bottom)};
    // The copy keeps the number of points and their flags, so it has the structure of the path
    // that grows out of it.
    const auto collapsed = MakeRef<CPolyCurveShape>(path);
    for (uint32_t i = 0; i < collapsed->GetPointCount(); ++i)
        collapsed->SetPoint(i, point);
    return collapsed;
}

} // namespace

// False when a surplus subpath is no general path; those appended before it stay in the list.
bool BlendEqualiseSubpaths(CPathJoiner& a, CPathJoiner& b)
{
    CPathJoiner &longer = a.GetCount() > b.GetCount() ? a : b, &shorter = &longer == &a ? b : a;
    if (longer.GetCount() == shorter.GetCount()) return true;
    bool areAllPaths = true;
    GreMeasure([&](CRenderContext& context) {
        std::vector<RECT> boxes;
        RECT longerBox = kEmptyRect, shorterBox = kEmptyRect;
        // Every subpath is measured, though only the surplus ones are collapsed, as their places
        // are relative to the whole outline.
        for (uint32_t i = 0; i < longer.GetCount(); ++i) {
            boxes.push_back(BoundsOf(longer.GetShape(i), context));
            GeoUnionRect(longerBox, boxes.back(), longerBox);
        }
        for (uint32_t i = 0; i < shorter.GetCount(); ++i)
            GeoUnionRect(shorterBox, BoundsOf(shorter.GetShape(i), context), shorterBox);
        // The start is taken once, while each Append lengthens the shorter list, so a new subpath
        // gets the index of its partner.
        for (uint32_t i = shorter.GetCount(); i < longer.GetCount() && areAllPaths; ++i) {
            const CPolyCurveShape* const path = longer.GetPath(i);
            areAllPaths = path != nullptr;
            if (path) shorter.Append(Collapse(*path, boxes[i], longerBox, shorterBox).Get());
        }
    });
    return areAllPaths;
}

// When a pair fails, those before it have been replaced already.
bool BlendMatchSubpaths(CPathJoiner& a, CPathJoiner& b)
{
    for (uint32_t i = 0; i < std::min(a.GetCount(), b.GetCount()); ++i) {
        CPolyCurveShape *const pathA = a.GetPrivatePath(i), *const pathB = b.GetPrivatePath(i);
        if (!pathA || !pathB || pathA->GetPointCount() == 0 || pathB->GetPointCount() == 0) {
            return false;
        }
        CPolyCurveRef matchedA = ConvertSplines(*pathA), matchedB = ConvertSplines(*pathB);
        MatchPieces(matchedA, matchedB);
        a.SetShape(i, matchedA.Get());
        b.SetShape(i, matchedB.Get());
    }
    return true;
}
