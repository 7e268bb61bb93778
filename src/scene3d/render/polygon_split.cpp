/*
 * Finds the planes of faces and cuts faces and lines in two along a plane. S3dSplitPolygon copies
 * the polygon into both pieces and appends new points for each, while the points of the uncut one
 * stay where they are. For faces, the first piece is the part in front of the plane and the second
 * the part behind. Camera points, cut flags and screen points share one numbering, so the cut must
 * happen while the camera points still exist.
 */
#include "scene3d/render/polygon_split.h"

#include <algorithm>

namespace
{

// The point where the way from a to b meets the plane.
VEC3F GetCrossing(const VEC3F& a, const VEC3F& b, double fromA, double fromB)
{
    // The distances have opposite signs, so the divisor is not 0: 3 and -1 give 3 / 4 of the way.
    return S3dVecLerp(a, b, fromA / (fromA - fromB));
}

// A point within the tolerance counts as lying on the plane. Both pieces then keep it, and no
// crossing is made right beside it.
bool AreOpposite(double a, double b, double tolerance)
{
    return (a > tolerance && b < -tolerance) || (a < -tolerance && b > tolerance);
}

// The points on one side of the plane, with those where the outline crosses it. Where points are
// left out, the side between their neighbours comes from the cut.
void AppendSide(S3DPOLYGONS& list, size_t begin, size_t end, const S3DPLANE& plane, double side,
                double tolerance)
{
    std::vector<VEC3F>& points = list.cameraPoints;
    const size_t first = points.size();
    const auto append = [&](const VEC3F& point, bool isCut) {
        points.push_back(point);
        // Fills up flags for points that came without any, and drops those left behind by points
        // taken back.
        list.cutSides.resize(points.size());
        list.cutSides.back() = isCut;
    };
    bool isFirstOut = false;
    VEC3F before = points[end - 1];
    double fromBefore = plane.GetDistance(before);
    bool isCutBefore = list.IsCutSide(end - 1);
    for (size_t i = begin; i < end; ++i) {
        // A copy, since appending may move the whole list.
        const VEC3F point = points[i];
        const double distance = plane.GetDistance(point);
        const bool isCut = list.IsCutSide(i);
        // The crossing divides an older side, so it inherits whether that one was already a cut.
        if (AreOpposite(fromBefore, distance, tolerance))
            append(GetCrossing(before, point, fromBefore, distance), isCutBefore);
        if (side * distance >= -tolerance) {
            append(point, isCut);
        } else if (points.size() > first) {
            // The last point kept now leads along the plane. With distances 1, 1, -1, -1 the front
            // gets a crossing, both first points and another crossing, whose side back to the
            // start is the cut.
            list.cutSides.back() = true;
        } else {
            isFirstOut = true;
        }
        before = point;
        fromBefore = distance;
        isCutBefore = isCut;
    }
    // The outline began outside, perhaps with its last point on the plane and thus no crossing:
    // the closing side is a cut then too.
    if (isFirstOut && points.size() > first) list.cutSides.back() = true;
}

// Each contour for itself; those that are left with no area go.
void AppendFaceSide(S3DPOLYGONS& list, const S3DPOLYGON& polygon, const S3DPLANE& plane,
                    double side, double tolerance, S3DPOLYGON& piece)
{
    std::vector<VEC3F>& points = list.cameraPoints;
    const size_t firstPoint = points.size();
    piece.firstContour = uint32_t(list.contourEnds.size());
    size_t begin = polygon.firstPoint;
    for (uint32_t i = 0; i < std::max(polygon.contourCount, 1u); ++i) {
        const size_t end =
            polygon.firstPoint + (polygon.contourCount > 0
                                      ? list.contourEnds[polygon.firstContour + i] + 1
                                      : polygon.pointCount);
        const size_t firstOfContour = points.size();
        AppendSide(list, begin, end, plane, side, tolerance);
        // A contour that only touches the plane with one side leaves two points here.
        if (points.size() - firstOfContour < 3) {
            points.resize(firstOfContour);
        } else if (polygon.contourCount > 0) {
            // Counted from the piece's first point, not the contour's.
            list.contourEnds.push_back(uint32_t(points.size() - firstPoint - 1));
        }
        begin = end;
    }
    piece.contourCount = uint32_t(list.contourEnds.size()) - piece.firstContour;
}

void AppendSegmentSide(std::vector<VEC3F>& points, const S3DPOLYGON& segment, const S3DPLANE& plane,
                       double tolerance, bool isSecond)
{
    // Not crossed, the line is halved in the middle, so both pieces always get two points. The
    // first holds the start, whichever side of the plane that is on.
    const VEC3F a = points[segment.firstPoint], b = points[segment.firstPoint + 1];
    const double fromA = plane.GetDistance(a), fromB = plane.GetDistance(b);
    const bool isCrossed = AreOpposite(fromA, fromB, tolerance);
    points.push_back(isSecond ? b : a);
    points.push_back(isCrossed ? GetCrossing(a, b, fromA, fromB) : S3dVecLerp(a, b, 0.5));
}

} // namespace

// By its largest triangle, or nearly so: three neighbours on a curve are almost on one line.
S3DPLANE S3dPolygonPlane(const S3DPOLYGONS& list, S3DPOLYGON& polygon, const CS3dSceneRoot& camera)
{
    const std::span<const VEC3F> points = list.GetCamera(polygon);
    if (!(polygon.flags & S3DPOLY_HAS_PLANE)) {
        // Squared, which is enough to compare.
        const auto getLength = [](const VEC3F& v) { return S3dVecDot(v, v); };
        VEC3F longest, normal;
        for (const VEC3F& point : points) {
            const VEC3F way = S3dVecSubtract(point, points[0]);
            if (getLength(way) > getLength(longest)) longest = way;
        }
        for (const VEC3F& point : points) {
            const VEC3F other = S3dVecCross(longest, S3dVecSubtract(point, points[0]));
            if (getLength(other) > getLength(normal)) normal = other;
        }
        // Turned to the side that the camera sees, so that in front of the plane means toward the
        // eye.
        polygon.plane = S3dVecScale(camera.SeesSide(points[0], normal) ? 1 : -1, normal);
        S3dVecScaleToUnitMax(polygon.plane);
        polygon.flags |= S3DPOLY_HAS_PLANE;
    }
    // Pieces inherit the normal of their face, but the offset comes from their own first point.
    return {polygon.plane, S3dVecDot(polygon.plane, points[0])};
}

bool S3dAnyInFrontOfPlane(std::span<const VEC3F> points, const S3DPLANE& plane, double tolerance)
{
    return std::ranges::any_of(
        points, [&](const VEC3F& point) { return plane.GetDistance(point) > tolerance; });
}

bool S3dAnyBehindPlane(std::span<const VEC3F> points, const S3DPLANE& plane, double tolerance)
{
    return std::ranges::any_of(
        points, [&](const VEC3F& point) { return plane.GetDistance(point) < -tolerance; });
}

bool S3dSplitPolygon(S3DPOLYGONS& list, const S3DRENDERSTATE& state, const S3DPOLYGON& polygon,
                     const S3DPLANE& plane, double tolerance, S3DPOLYGON (&pieces)[2])
{
    std::vector<VEC3F>& points = list.cameraPoints;
    const size_t firstNew = points.size();
    for (S3DPOLYGON& piece : pieces) {
        // The polygon must not be one of the pieces itself, for it is read again for the second.
        const bool isSecond = &piece != pieces;
        const size_t firstPoint = points.size();
        piece = polygon;
        if (polygon.flags & S3DPOLY_SEGMENT) {
            AppendSegmentSide(points, polygon, plane, tolerance, isSecond);
        } else {
            AppendFaceSide(list, polygon, plane, isSecond ? -1 : 1, tolerance, piece);
        }
        // One side is empty, so the points of both go; the pieces are of use only after true.
        if (points.size() == firstPoint) {
            points.resize(firstNew);
            return false;
        }
        // The copied depths were those of the uncut polygon.
        list.TakeNewPoints(piece, firstPoint);
    }
    // Only now, when no points can be taken back: screen points of dropped ones would stay and be
    // mistaken for those of the next.
    list.ProjectNewPoints(state);
    return true;
}
