// What the benchmarks of 3D scenes show: a sphere behind an extruded word, both of flat faces. The
// eye sees one unit of the scene as a pixel.
#pragma once

#include "engine/engine_start.h"
#include "engine/measuring_context.h"
#include "scene3d/geometry/flat_polygons.h"
#include "scene3d/geometry/mesh_builders.h"
#include "scene3d/geometry/outline_contours.h"
#include "scene3d/model/group_node.h"
#include "scene3d/model/shape_node.h"
#include "scene3d/render/scene_view.h"
#include "text/object/drawing_text.h"

#include <algorithm>
#include <cstring>
#include <numbers>

// Builds the scene that the 3D benchmarks share and the view that shows it. The constructor makes
// the word first and gives the sphere the faces that are still wanted, then turns the group and
// sets up light, viewport and eye. Each mesh hangs in a shape node with its own scale and place,
// and is also listed in meshes, so that faces can be counted and the meshes read without walking
// the scene.
constexpr int kSceneSize = 1000;
constexpr float kEyeDistance = 4000;

class CSceneSolids
{
public:
    explicit CSceneSolids(size_t wantedFaces) : group(new CS3dGroupNode)
    {
        group->SetMaterial(new CS3dPhongMaterial);
        AddWord(wantedFaces / 2);
        // A sphere of n bands has 2n² faces, so n is the root of half the remainder: with 10,000
        // wanted and 5,000 in the word, 50 bands of 100 faces. The word must be there already, as
        // CountFaces measures it.
        AddSphere(uint32_t(std::sqrt((double(wantedFaces) - double(CountFaces())) / 2)));
        S3dMatRotateAboutAxis(group->matrix, {}, {1, 1, 0}, 0.4);
        view.SetRoot(group.Get());
        view.AddLight(new CS3dDirectionalLight);
        view.SetViewport({0, 0, kSceneSize, -kSceneSize});
        CS3dSceneRoot& camera = view.ChangeCamera();
        camera.SetEye({0, 0, kEyeDistance});
        camera.SetViewWidth(kSceneSize);
    }

    size_t CountFaces() const
    {
        size_t count = 0;
        for (const CRefHandle<CS3dPolyMesh>& mesh : meshes)
            count += mesh->GetFaceCount();
        return count;
    }

    const CRefHandle<CS3dGroupNode> group;
    std::vector<CRefHandle<CS3dPolyMesh>> meshes; // of its children, in their order
    CS3dView view;

private:
    // The only place where children and meshes are added, one of each, which keeps both lists in
    // step.
    void Add(CS3dPolyMesh* mesh, double scale, const VEC3F& place)
    {
        auto* const shape = new CS3dShapeNode;
        shape->SetGeometry(mesh);
        S3dMatScale(shape->matrix, scale, scale, scale, true);
        // The last row of the matrix is the shift. It is written after the scale, so place is in
        // units of the group.
        shape->matrix.m[9] = place.x;
        shape->matrix.m[10] = place.y;
        shape->matrix.m[11] = place.z;
        group->AddChild(shape);
        meshes.emplace_back(mesh);
    }

    // So many bands, and twice as many faces around each.
    void AddSphere(uint32_t bands)
    {
        // Half a circle from pole to pole, to be turned about the y axis. Two bands give the
        // points (0, -0.5), (0.5, 0) and (0, 0.5).
        std::vector<VEC3F> profile;
        for (uint32_t i = 0; i <= bands; ++i) {
            const double angle = i * std::numbers::pi / bands;
            profile.push_back(S3dVecSet(0.5 * std::sin(angle), -0.5 * std::cos(angle), 0));
        }
        auto* const mesh = new CS3dPolyMesh;
        S3dMeshRevolve(*mesh, profile, 2 * std::numbers::pi, bands * 2, true);
        // The radius of 0.5 becomes 350, around the origin of the group.
        Add(mesh, 700, {});
    }

    // Its sides are divided as often as the number of faces asks for.
    void AddWord(size_t wantedFaces)
    {
        FONTREC font;
        font.height = 20'000;
        std::strcpy(font.face, "Liberation Serif");
        const CRefHandle<CDrawingText> text(new CDrawingText);
        text->SetFontRecord(&font);
        text->SetText("Scenes");
        TEXTOUTLINES letters;
        GreMeasure([&](CRenderContext& context) { text->GetOutlines(context, letters); });

        // Scaled, the word is 5,000 * 0.0135 = 67.5 deep and reaches from z = 500 back to 432.5,
        // in front of the sphere, which ends at 350.
        constexpr double scale = 0.0135;
        const VEC3F back{0, 0, -5000}, place{-440, 200, 500};
        std::vector<std::vector<VEC3F>> contours;
        const auto addContour = [&](const S3DCONTOUR& contour, bool isHole) {
            std::vector<VEC3F>& points = contours.emplace_back();
            // y grows downwards in the text's outlines and upwards in the scene.
            for (const POINT& p : contour.points)
                points.push_back(S3dVecSet(p.x, -p.y, 0));
            // Outer contours get a positive area and holes a negative one, so the solid part lies
            // on the same side of each. A hole that arrives with a positive area is reversed.
            if ((S3dSignedArea(points) < 0) != isHole) std::ranges::reverse(points);
        };
        for (const S3DCONTOURSET& set : S3dFindContours(letters.contours, 1)) {
            addContour(set.outer, false);
            for (const S3DCONTOUR& hole : set.holes)
                addContour(hole, true);
        }
        std::vector<VEC3F> all;
        // The index of each contour's last point in all: contours of 4 and 3 points give 3 and 6.
        std::vector<uint32_t> ends;
        for (const std::vector<VEC3F>& points : contours) {
            all.insert(all.end(), points.begin(), points.end());
            ends.push_back(uint32_t(all.size() - 1));
        }
        // Each point starts one strip of side faces, cut into this many steps: 5,000 wanted faces
        // over 200 points make 25. It rounds down, but never below one.
        const auto steps = uint32_t(std::max<size_t>(wantedFaces / all.size(), 1));
        for (const std::vector<VEC3F>& points : contours) {
            auto* const sides = new CS3dPolyMesh;
            S3dMeshExtrude(*sides, points, {.offset = back, .steps = steps});
            Add(sides, scale, place);
        }
        auto* const caps = new CS3dPolyMesh;
        S3dMeshAddCaps(*caps, all, ends, back, 1, 1);
        Add(caps, scale, place);
    }
};
