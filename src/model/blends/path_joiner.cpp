// Members of compound paths are taken apart level by level: each gets its own transform first, then
// those of the paths around it.
#include "model/blends/path_joiner.h"

#include "engine/engine_start.h"
#include "geometry/curves/curve_fitting.h"
#include "geometry/points/point_arrays.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "model/conversion/text_to_symbol.h"
#include "model/shapes/line_shape.h"
#include "model/symbols/shape_symbol.h"

namespace
{

// Flattens a symbol into a list of subpaths and puts such a list together again as one shape.
// Build empties the list and descends through AddShape, AddCompound and AddMember; on the way back
// each level transforms the subpaths it has added, and a compound joins its open ones. Shapes are
// shared until a step changes them, so whatever writes points must first make its entry unique.
// New and transformed entries pass through CloseExplicitly, which repeats the first point of a
// closed path at its end.
void CloseExplicitly(CShapeRef& shape)
{
    const CPolyCurveShape* const path = shape->AsPolyCurve();
    if (!path || !path->IsClosed()) return;
    const POINT first = path->GetPoint(0);
    const uint32_t last = path->GetPointCount() - 1;
    if (path->GetPoint(last) == first) return;
    auto& changed = static_cast<CPolyCurveShape&>(*shape.MakeUnique());
    // The old last point gives up its closing flag to the copy of the first point that now follows
    // it.
    changed.SetPointFlags(last, POINT_PLAIN);
    changed.InsertPoint(last + 1, POINT_CLOSING, first);
}

// Where a spline and a straight line meet, the node between them stands twice: it ends the one and
// begins the other.
void JoinPath(CPolyCurveShape& path, const CPolyCurveShape& next)
{
    const auto isSpline = [](uint8_t flag) { return (flag & POINT_BSPLINE) == POINT_BSPLINE; };
    const auto isPlain = [](uint8_t flag) { return (flag & POINT_BSPLINE) == 0; };
    const auto append = [&path](uint8_t flag, POINT point) {
        path.InsertPoint(path.GetPointCount(), flag, point);
    };
    const uint32_t last = path.GetPointCount() - 1;
    // A start that coincides with the end is left out: three points from (5,5), behind a path that
    // ends there, add only two.
    const uint32_t first = next.GetPoint(0) == path.GetPoint(last) ? 1 : 0;
    if (first == next.GetPointCount()) return;
    const uint8_t before = path.GetPointFlags(last), behind = next.GetPointFlags(first);
    if (isSpline(before) && isPlain(behind)) append(POINT_PLAIN, POINT(path.GetPoint(last)));
    // The spline's first point goes in as a plain node here, and once more with its own flag in
    // the loop below.
    if (isPlain(before) && isSpline(behind)) append(POINT_PLAIN, next.GetPoint(first));
    for (uint32_t i = first; i < next.GetPointCount(); ++i)
        append(next.GetPointFlags(i), next.GetPoint(i));
}

// A last point that lies on the first keeps its other flags and gains the closing one. Otherwise
// it becomes a plain node, and a copy of the first point closes the path.
void ClosePath(CPolyCurveShape& path)
{
    const uint32_t last = path.GetPointCount() - 1;
    if (path.GetPoint(last) == path.GetPoint(0)) {
        path.SetPointFlags(last, path.GetPointFlags(last) | POINT_CLOSING);
    } else {
        path.SetPointFlags(last, POINT_PLAIN);
        path.InsertPoint(last + 1, POINT_CLOSING, POINT(path.GetPoint(0)));
    }
}

// For meshes that keep lines straight: the points travel as a polyline and return under the same
// indices, so the flags stay as they are.
void MovePoints(CPolyCurveShape& path, const XFORMENTRY& entry)
{
    SHAPEREC moved = ShapeInitPoints(SHAPE_POLYLINE, path.GetPoints(), false);
    ShapeTransformByEntry(moved, entry, false);
    for (uint32_t i = 0; i < path.GetPointCount(); ++i)
        path.SetPoint(i, moved.points[i]);
}

// The bent outline is fitted with new curves.
void RefitThroughMesh(CPolyCurveShape& path, const XFORMENTRY& entry)
{
    constexpr uint32_t kCornerMode = 10;
    constexpr int32_t kTolerance = 800;
    SHAPELIST outline;
    if (!path.AppendToShapeList(outline, true, 1)) return;
    SHAPEREC& shape = outline.shapes.front();
    ShapeTransformByEntry(shape, entry, true);
    GeoRemoveDuplicatePoints(shape.points);
    const std::vector<POINT> fitted = GeoFitBezier(shape.points, kCornerMode, kTolerance).points;
    // Up to here the path is untouched, so without a fit it keeps its old points.
    if (fitted.empty()) return;

    // Has to be asked before the points are removed, because their flags go with them.
    const bool isClosed = path.IsClosed();
    path.RemovePoints(0, path.GetPointCount());
    path.InsertPoints(0, POINT_BEZIER, fitted);
    // Behind the first point come triples of two controls and a node: of seven points, 0, 3 and 6
    // become nodes.
    for (uint32_t i = 0; i < path.GetPointCount(); i += 3)
        path.SetPointFlags(i, POINT_PLAIN);
    if (isClosed) path.SetPointFlags(path.GetPointCount() - 1, POINT_CLOSING);
}

// The control points of a straight segment are its ends.
CPolyCurveRef MakeAllCubic(const CPolyCurveShape& path)
{
    const auto cubic = MakeRef<CPolyCurveShape>();
    const auto append = [&cubic](uint8_t flag, POINT point) {
        cubic->InsertPoint(cubic->GetPointCount(), flag, point);
    };
    bool isBehindNode = false;
    for (uint32_t i = 0; i < path.GetPointCount(); ++i) {
        const uint8_t flag = path.GetPointFlags(i);
        const bool isNode = flag == POINT_PLAIN || flag & POINT_CLOSING;
        if (isBehindNode && isNode) {
            if (i > 1) cubic->SetPointFlags(cubic->GetPointCount() - 1, POINT_NODE);
            // Three plain nodes become seven points, as each of the two segments gains two
            // controls. A second pass adds nothing, since controls then part the nodes.
            append(POINT_BEZIER, path.GetPoint(i - 1));
            append(POINT_BEZIER, path.GetPoint(i));
        } else {
            isBehindNode = flag == POINT_PLAIN;
        }
        append(flag, path.GetPoint(i));
    }
    if (path.GetPointCount() > 0 && path.GetPointFlags(path.GetPointCount() - 1) == POINT_CLOSING) {
        cubic->SetPointFlags(0, POINT_NODE);
    }
    return cubic;
}

} // namespace

// One member that fails empties the whole list, so the caller gets a complete outline or none.
// `allCubic` must be set before AddShape, because TransformSubpath reads it.
bool CPathJoiner::Build(const CSymbol& symbol, bool convert, bool wantsAllCubic)
{
    subpaths.clear();
    isClosed = true;
    allCubic = wantsAllCubic;
    CShape* const shape = symbol.GetShape();
    if (shape && AddShape(*shape, symbol.GetTransform(), convert) && !subpaths.empty()) return true;
    subpaths.clear();
    return false;
}

// Shapes that are no general path are made unique too, though the answer for them is null:
// TransformSubpath relies on that when it transforms them in place.
CPolyCurveShape* CPathJoiner::GetPrivatePath(uint32_t index)
{
    return subpaths[index].MakeUnique()->AsPolyCurve();
}

// The entry may end up with another shape than the one passed, as closing it explicitly works on a
// unique one.
void CPathJoiner::SetShape(uint32_t index, CShape* shape)
{
    subpaths[index].Assign(shape);
    CloseExplicitly(subpaths[index]);
}

void CPathJoiner::Append(CShape* shape)
{
    CloseExplicitly(subpaths.emplace_back(shape));
}

bool CPathJoiner::AddShape(CShape& shape, const XFORMENTRY& entry, bool convert)
{
    // `first` marks where this shape's subpaths begin, so that the transform below leaves those of
    // earlier siblings alone.
    const uint32_t matrixClass = XformClassify(entry), first = GetCount();
    // Decided before the descent, so that members of a compound are converted as well.
    if (matrixClass == XFORM_GENERAL || !MeshListIsEmpty(entry.meshes)) convert = true;
    if (const CCompoundShape* const compound = shape.AsCompound()) {
        if (!AddCompound(*compound, convert)) return false;
    } else {
        Append(&shape);
    }
    if (!convert && matrixClass == XFORM_IDENTITY) return true; // all stay shared
    for (uint32_t i = first; i < GetCount(); ++i)
        TransformSubpath(i, entry, convert);
    return true;
}

void CPathJoiner::TransformSubpath(uint32_t index, const XFORMENTRY& entry, bool convert)
{
    // The reference outlasts the calls below, which change the entry in place; appending to the
    // list could move it.
    CShapeRef& subpath = subpaths[index];
    if (convert && !subpath->AsPolyCurve()) {
        const CPolyCurveRef converted = subpath->ToPolyCurve();
        if (!converted) return;
        SetShape(index, converted.Get());
    }
    CPolyCurveShape* const path = GetPrivatePath(index);
    // With a mesh, AddShape has demanded conversion, so the two branches below have a path to work
    // on.
    if (!path || MeshListIsEmpty(entry.meshes)) {
        subpath->Transform(entry);
    } else if (MeshListBendsLines(entry.meshes)) {
        RefitThroughMesh(*path, entry);
    } else {
        MovePoints(*path, entry);
    }
    if (path && allCubic) subpath = MakeAllCubic(*path);
    CloseExplicitly(subpath);
}

// A text counts with its letters, unless they differ in style: those are no path together.
bool CPathJoiner::AddMember(const CSymbol& member, bool convert)
{
    // `letters` must live until AddShape is done, since `outline` refers to it.
    const CSymbolRef letters = SymTextToSymbol(member);
    const CSymbol& outline = letters ? *letters : member;
    CShape* const shape = outline.GetShape();
    return shape && AddShape(*shape, outline.GetTransform(), convert);
}

bool CPathJoiner::AddCompound(const CCompoundShape& compound, bool convert)
{
    const uint32_t first = GetCount();
    for (const CSymbol& member : compound.members) {
        if (!AddMember(member, convert)) return false;
    }
    // Written after the members, whose own compounds set it too: the outermost one has the last
    // word.
    isClosed = compound.closed;
    return JoinOpenSubpaths(first, compound.closed);
}

// Compacts the list in place: closed subpaths and the first open one move up to `kept`, further
// open ones are appended to that first one. Open A, closed B and open C become A with C, then B.
bool CPathJoiner::JoinOpenSubpaths(uint32_t first, bool close)
{
    CPolyCurveShape* joined = nullptr;
    uint32_t kept = first;
    for (uint32_t i = first; i < GetCount(); ++i) {
        if (!subpaths[i]->IsClosed()) {
            const CPolyCurveRef path = subpaths[i]->ToPolyCurve();
            if (!path || path->GetPointCount() == 0) return false;
            if (joined) {
                JoinPath(*joined, *path);
                continue;
            }
            joined = path.Get();
            // The entry holds the joined path from now on, which keeps `joined` valid once `path`
            // is gone.
            subpaths[i].Assign(joined);
        }
        std::swap(subpaths[kept++], subpaths[i]);
    }
    subpaths.resize(kept);
    // Only now, since a closing point set earlier would end up in the middle of the joined path.
    if (joined && close) ClosePath(*joined);
    return true;
}

CShapeRef CPathJoiner::GetResult() const
{
    if (subpaths.empty()) return {};
    if (subpaths.size() == 1) {
        const CPolyCurveShape* const path = GetPath(0);
        if (!path || path->GetPointCount() != 2) return subpaths[0];
        const POINT start = path->GetPoint(0), end = path->GetPoint(1);
        return start == end ? CShapeRef() : MakeRef<CLineShape>(start, end);
    }
    const auto compound = MakeRef<CCompoundShape>(isClosed);
    for (const CShapeRef& subpath : subpaths) {
        auto* const member = new CShapeSymbol(subpath.Get());
        compound->members.AddTail(member);
        // Subpaths carry no style of their own, so every member gets the same one.
        member->SetLineStyle(GreBlackHairline, 0);
        member->SetFillStyle(GreNoFill, 0);
    }
    return compound;
}
