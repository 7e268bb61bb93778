// How scenes turn. The root node takes the turn, about an axis that points into the picture, and
// the symbol's own transform keeps to places and sizes, unless the picture is squashed or framed.
#include "geometry/points/fixed_angles.h"
#include "geometry/points/point_algebra.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "scene3d/symbol/scene_symbol.h"

#include <cmath>
#include <limits>
#include <numbers>

namespace
{

// Counter-clockwise on the page, as other symbols turn.
void TurnOnPage(CSceneContent& content, const VEC3F& point, ANGLE10 angle)
{
    const double radians = SymTenthsToRadians(angle);
    const VEC3F inward = S3dVecScale(-1, content.view.GetCamera().GetBackward());
    S3dMatRotateAboutAxis(content.view.ChangeRoot()->matrix, point, inward,
                          content.view.GetViewport().halfHeight < 0 ? -radians : radians);
}

bool IsUpright(const XFORMENTRY& transform)
{
    ANGLE10 ignored = 0;
    return MeshListIsEmpty(transform.meshes) &&
           XformClassifyEx(transform, ignored) <= XFORM_SCALE_TRANSLATION;
}

// Whether the scene can turn within its picture: this isn't squashed, nor cut by a frame.
bool TurnsInside(CSceneContent& content, const XFORMENTRY& transform)
{
    constexpr double kUnseen = 0.01;
    const S3DVIEWPORT& viewport = content.view.GetViewport();
    const double width = transform.a * std::fabs(double(viewport.halfWidth));
    const double height = transform.d * std::fabs(double(viewport.halfHeight));
    return IsUpright(transform) && std::fabs(width - height) <= kUnseen * width &&
           GeoRectIsEmpty(content.GetFrame());
}

double GetRatio(int64_t length, int64_t before)
{
    return double(length) / double(std::max<int64_t>(before, 1));
}

void MoveMatrix(MATRIX4X3D& matrix, const VEC3F& offset)
{
    matrix.m[9] += offset.x;
    matrix.m[10] += offset.y;
    matrix.m[11] += offset.z;
}

} // namespace

// About the middle of the picture, so that the eye sees the scene from the same side; the symbol
// then moves to where the turn takes that middle. Else it turns as a whole, light and all.
void CSceneSymbol::Rotate(DPOINT centre, ANGLE10 angle)
{
    if (!content || !content->view.GetRoot()) return;
    if (!TurnsInside(*content, transform)) return CSymbol::Rotate(centre, angle);
    CSceneContent& own = *content.MakeUnique();
    TurnOnPage(own, own.view.GetCamera().GetEye(), angle);
    AFFINEMATRIX turn;
    XformRotateAbout(turn, centre, SymTenthsToRadians(angle));
    DPOINT middle{transform.tx, transform.ty};
    XformTransformDPoints(turn, {&middle, 1});
    MoveToExact(middle);
    InvalidateScene();
}

// A mirrored scene shows its other side: half a turn, and the flat box goes where its mirror image
// would be.
void CSceneSymbol::Scale(DPOINT centre, double sx, double sy)
{
    if ((sx >= 0 && sy >= 0) || !IsUpright(transform)) return CSymbol::Scale(centre, sx, sy);
    const RECT before = GetBounds();
    if (!GeoRectIsEmpty(before)) {
        RECT after = before;
        AFFINEMATRIX mirror;
        XformScaleAbout(mirror, centre, sx, sy);
        XformTransformRect(mirror, after);
        const SIZE size = GeoRectExtent(before), newSize = GeoRectExtent(after);
        MoveBy(GeoPointDifference({after.left, after.top}, {before.left, before.top}));
        CSymbol::Scale({double(after.left), double(after.top)}, GetRatio(newSize.cx, size.cx),
                       GetRatio(newSize.cy, size.cy));
    }
    CSceneContent* const own = content.MakeUnique();
    if (own && own->view.GetRoot()) {
        const VEC3F middle = own->GetCentre();
        MATRIX4X3D& matrix = own->view.ChangeRoot()->matrix;
        if (sx < 0) S3dMatRotateAboutAxis(matrix, middle, {0, 1, 0}, std::numbers::pi);
        if (sy < 0) S3dMatRotateAboutAxis(matrix, middle, {1, 0, 0}, std::numbers::pi);
    }
    InvalidateScene();
}

// What turns as a whole does so here, too: given its own transform, it stays as it is.
void CSceneSymbol::SetTransform(const XFORMENTRY& other)
{
    ANGLE10 ignored = 0;
    if (!MeshListIsEmpty(other.meshes)) return;
    if (XformClassifyEx(other, ignored) != XFORMEX_ROTATION ||
        (content && !TurnsInside(*content, transform)))
        return CSymbol::SetTransform(other);

    ClearTransform();
    CSymbol::ClearTransform(); // extended scenes have gone back to their place
    InvalidateScene();
    const RECT box = GetBounds();
    if (GeoRectIsEmpty(box)) return;
    const POINT centre = GeoRectCentre(box);
    POINT corners[] = {
        {box.left, box.top}, {box.left, box.bottom}, {box.right, box.bottom}, centre};
    XformTransformPoints(other, corners);
    const auto& [topLeft, bottomLeft, bottomRight, newCentre] = corners;
    const SIZE size = GeoRectExtent(box);
    const double sx =
        size.cx > 0 ? GetRatio(GeoPointDistance(bottomLeft, bottomRight), size.cx) : 1;
    const double sy = size.cy > 0 ? GetRatio(GeoPointDistance(topLeft, bottomLeft), size.cy) : 1;

    CSceneContent* const own = content.MakeUnique();
    if (own && own->view.GetRoot()) {
        const VEC3F middle = own->GetCentre();
        MATRIX4X3D& matrix = own->view.ChangeRoot()->matrix;
        MoveMatrix(matrix, S3dVecScale(-1, middle));
        S3dMatScale(matrix, sx, sy, 1, false);
        MoveMatrix(matrix, middle);
        TurnOnPage(*own, middle, GeoDirection(bottomLeft, bottomRight));
        InvalidateScene();
    }
    MoveBy(GeoPointDifference(newCentre, centre));
}

// ---- extended scenes: the place that they can go back to ----

bool CSceneSymbolEx::HasIdentityTransform() const
{
    const CS3dShapeBase* const root = content ? content->view.GetRoot() : nullptr;
    if (!transformNode || !root || !MeshListIsEmpty(transform.meshes) ||
        XformClassify(transform) != XFORM_TRANSLATION ||
        transform.tx != transformNode->position.x || transform.ty != transformNode->position.y)
        return false;
    return std::ranges::equal(root->matrix.m, transformNode->matrix.m, [](double a, double b) {
        return std::fabs(a - b) <= std::numeric_limits<double>::epsilon();
    });
}

void CSceneSymbolEx::ClearTransform()
{
    CSymbol::ClearTransform();
    CSceneContent* const own = content.MakeUnique();
    if (!own) return;
    if (transformNode && own->view.GetRoot()) {
        own->view.ChangeRoot()->matrix = transformNode->matrix;
        MoveTo(transformNode->position);
    }
    InvalidateScene();
    SetPerspective(perspective, true);
}
