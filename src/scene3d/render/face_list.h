// The faces of a scene in painter's order. They come lit and in camera space, are sorted by depth,
// and go out as plain polygons on the screen: drawing the list again costs no more than that.
#pragma once

#include "geometry/points/function_ref.h"
#include "scene3d/geometry/vectors.h"
#include "scene3d/model/line_attribute.h"
#include "scene3d/render/render_state.h"

#include <span>
#include <vector>

struct POINT2F {
    float x, y;
};

enum S3DDRAWFLAGS : uint32_t {
    S3DDRAW_BACKWARD = 0x1,   // the nearest faces first
    S3DDRAW_ORDER = 0xF,      // that, or 0: others are refused
    S3DDRAW_QUICK = 0x10,     // faces are sorted by their distance alone
    S3DDRAW_ALL_ALIKE = 0x20, // lines have no styles of their own, as in smooth pictures
    S3DDRAW_SHADOWS = 0x40    // those of the faces, which stay out themselves
};

enum S3DPOLYFLAG : uint32_t {
    S3DPOLY_CONTOURS = 1,      // closed outlines: holes and islands
    S3DPOLY_SEGMENT = 2,       // a line
    S3DPOLY_HAS_PLANE = 4,     // once somebody asked for it
    S3DPOLY_CONTEXT_STYLES = 8 // no colour of its own
};

struct S3DPOLYGON {
    static constexpr uint32_t kUncut = UINT32_MAX, kSceneLine = UINT32_MAX;

    uint32_t firstPoint = 0, pointCount = 0;     // in both lists of points
    uint32_t firstContour = 0, contourCount = 0; // in the list of ends
    uint32_t flags = 0;                          // S3DPOLYFLAG
    uint32_t whole = kUncut;                     // of a piece: its face in the list of whole ones
    uint32_t line = kSceneLine;                  // in the list of lines
    float farthest = 0, nearest = 0;             // camera z; the eye looks toward smaller ones
    VEC3F colour;
    VEC3F plane; // its normal in camera space; the largest component is 1 or -1
};

struct S3DPOLYGONS {
    std::span<const VEC3F> GetCamera(const S3DPOLYGON& polygon) const
    {
        return {cameraPoints.data() + polygon.firstPoint, polygon.pointCount};
    }
    std::span<const POINT2F> GetScreen(const S3DPOLYGON& polygon) const
    {
        return {screenPoints.data() + polygon.firstPoint, polygon.pointCount};
    }
    // The points since `firstPoint`, which the caller has appended, become the polygon's.
    void TakeNewPoints(S3DPOLYGON& polygon, size_t firstPoint) const;
    void ProjectNewPoints(const S3DRENDERSTATE& state);
    // Of a piece: whether its side after that point lies where its face was cut.
    bool IsCutSide(size_t point) const { return point < cutSides.size() && cutSides[point]; }

    std::vector<S3DPOLYGON> polygons;
    std::vector<S3DPOLYGON> wholes;  // faces that were cut, as they were before
    std::vector<VEC3F> cameraPoints; // only until the order is known
    std::vector<POINT2F> screenPoints;
    std::vector<bool> cutSides;        // by their first points, of which the last ones may miss
    std::vector<uint32_t> contourEnds; // each the number of a polygon's point that ends a contour
    std::vector<CRefHandle<CS3dLineAttribute>> lines; // of line shapes; null: none
};

enum S3DPART {
    S3DPART_ALL,
    S3DPART_INSIDE, // without a line, for not all sides have one: these come next
    S3DPART_SIDES
};
// A face's outlines in document units around the middle of the scene, or a line, which is open;
// false stops.
using S3dPolygonCallback =
    FunctionRef<bool(const SHAPELIST& outlines, const VEC3F& colour, S3DPART part)>;

class CS3dPolygonRenderer
{
public:
    void Clear();
    bool IsEmpty() const { return list.polygons.empty(); }

    // The vertices that the indices name. A negative index ends a contour at the vertex -index.
    void AddPolygon(std::span<const int32_t> indices, std::span<const VEC3F> camera,
                    const VEC3F& colour, uint32_t flags);

    size_t GetCount() const { return list.polygons.size(); }
    // The faces since that one are drawn in this line, and not in that of the scene; null: in none.
    void SetLine(size_t firstPolygon, CS3dLineAttribute* line);

    // After the last face, one of these two. `exact` cuts faces that reach through each other;
    // without `contours`, faces of contours stay out and are drawn last. False: stopped, or not all
    // in order.
    bool Sort(const S3DRENDERSTATE& state, bool exact, bool contours);
    void Finish(const S3DRENDERSTATE& state); // in the order of their coming

    bool Draw(const S3DRENDERSTATE& state, uint32_t flags) const; // S3DDRAWFLAGS
    bool HandOver(bool backward, S3dPolygonCallback callback) const;

private:
    S3DPOLYGONS list;
};
