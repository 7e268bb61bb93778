// Lines in space: flat ribbons that are lit like other surfaces, and plain segments in the line
// style of the shape that holds them.
#pragma once

#include "scene3d/geometry/geometry_base.h"
#include "scene3d/model/shape_node.h"

#include <span>
#include <vector>

class CS3dLineGeometry final : public CS3dGeometry
{
public:
    CS3dLineGeometry() : CS3dGeometry(false) {}

    CObjectRef Clone() override { return MakeRef<CS3dLineGeometry>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_LINE; }

    bool GetBounds(S3DBOUNDS& bounds) const override;
    bool Render(S3DRENDERSTATE& state) override;
    bool EstimateSize(S3DRENDERSTATE&) override { return false; }

    // The ribbon reaches to both sides along that vector.
    void SetPoints(std::span<const VEC3F> line, const VEC3F& across)
    {
        points.assign(line.begin(), line.end());
        side = across;
    }
    struct FORM {
        bool joinsEnds = false; // the last point with the first
        uint16_t dashStyle = 0; // 0, and any that nobody knows: solid
        double width = 1;
        double dashUnit = 0.5;
        double shortest = 0.1; // dashes and dashed segments below that are left out
    };
    void SetForm(const FORM& other) { form = other; }

private:
    struct PEN;
    bool DrawSegment(PEN& pen, const VEC3F& from, const VEC3F& to) const;

    std::vector<VEC3F> points;
    VEC3F side{0, 1, 0};
    FORM form;
};

class CS3dSegmentsGeometry final : public CS3dGeometry
{
public:
    CS3dSegmentsGeometry() : CS3dGeometry(false) {}

    CObjectRef Clone() override { return MakeRef<CS3dSegmentsGeometry>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_SEGMENTS; }

    bool GetBounds(S3DBOUNDS& bounds) const override;
    bool Render(S3DRENDERSTATE& state) override;
    bool EstimateSize(S3DRENDERSTATE& state) override;

    std::vector<VEC3F> points; // two for each segment
};

// Draws its geometry in its own line style; without one no line is drawn.
class CS3dLineShape final : public CS3dShapeNode
{
public:
    CObjectRef Clone() override { return MakeRef<CS3dLineShape>(*this); }
    uint32_t GetTypeId() const override { return S3DKIND_LINE_SHAPE; }
    bool SetDetail(int32_t) override { return true; }

private:
    bool Render(S3DRENDERSTATE& state) override;
};
