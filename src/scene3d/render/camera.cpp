/*
 * Turns the eye, the target and the view width of a scene into a view matrix and a few factors,
 * and takes points from camera space to the screen and back. Setters only mark these derived
 * values as stale; the next getter that needs them runs Update, even inside a const call.
 * SetDepthRange measures the scene through the current view, so it has to follow the placing of
 * the eye and precede Project, which takes its depths from near and far.
 */
#include "scene3d/render/camera.h"

#include "scene3d/model/node_archive.h"

#include <algorithm>

namespace
{

// A direction at a right angle to w; any, where `up` doesn't tell which.
VEC3F GetSideways(const VEC3F& up, const VEC3F& w)
{
    // Looking straight down with y as up, the first two products are 0 and z gives {-1, 0, 0}. No
    // w of length 1 is parallel to both y and z, so the last return is only for a w that is no
    // direction.
    for (const VEC3F& guide : {up, VEC3F{0, 1, 0}, VEC3F{0, 0, 1}}) {
        VEC3F u = S3dVecCross(guide, w);
        if (S3dVecNormalize(u) > 0) return u;
    }
    return {1, 0, 0};
}

} // namespace

void CS3dSceneRoot::Update() const
{
    VEC3F w = S3dVecSubtract(eye, target);
    const double distance = S3dVecNormalize(w);
    if (!(distance > 0)) w = {0, 0, 1};
    const VEC3F u = GetSideways(up, w);
    VEC3F v = S3dVecCross(w, u);
    S3dVecNormalize(v);
    derived.w = w;
    derived.view = S3dMatMultiply({{1, 0, 0, 0, 1, 0, 0, 0, 1, -eye.x, -eye.y, -eye.z}},
                                  S3dMatFromColumns(u, v, w));

    const double width = viewWidth != 0 ? viewWidth : 1;
    const bool isParallel = projection == S3DPROJ_PARALLEL;
    // The view width fills the screen at the target: with the eye 300 away and a width of 150 the
    // scale is 4, and x = 75 at z = -300 projects to 75 * 4 / 300 = 1, the edge.
    derived.scale = isParallel ? width / 2 : 2 * (distance > 0 ? distance : 1) / width;
    derived.depthStart = isParallel ? 0 : nearDistance;
    derived.depthScale = isParallel ? farDistance - nearDistance : farDistance;
    isStale = false;
}

// A margin is left on both sides, twice on the near one.
void CS3dSceneRoot::SetDepthRange(const S3DBOUNDS& scene)
{
    constexpr double margin = 1000;
    S3DBOUNDS box = scene;
    S3dBoundsTransform(box, GetViewMatrix());
    // A scene between 3000 and 5000 ahead gives near 1000 and far 6000. Near stays at 1 or more,
    // even when the scene reaches behind the eye.
    nearDistance = std::max(1.0, std::max(-double(box.maximum.z) - margin, 0.00001) - margin);
    farDistance = -double(box.minimum.z) + margin;
    isStale = true;
}

bool CS3dSceneRoot::SeesFront(const VEC3F& point, const VEC3F& normal) const
{
    // A face seen edge-on gives 0 and counts as unseen.
    if (projection == S3DPROJ_PARALLEL) return S3dVecDot(GetBackward(), normal) > 0;
    return projection != S3DPROJ_PERSPECTIVE || S3dVecDot(S3dVecSubtract(eye, point), normal) > 0;
}

void CS3dSceneRoot::Project(std::span<VEC3F> points, const S3DVIEWPORT& viewport) const
{
    const DERIVED& d = GetDerived();
    if (projection == S3DPROJ_PERSPECTIVE) {
        // Near comes out as 0 and far as 1: with 1000 and 6000 the factor is 1.2, and 1.2 * (1 -
        // 1000 / 6000) = 1.
        const double depthFactor = d.depthScale / (d.depthScale - d.depthStart);
        for (VEC3F& p : points) {
            if (p.z >= 0) continue;
            const double f = -d.scale / p.z;
            p = S3dVecSet(p.x * viewport.halfWidth * f, p.y * viewport.halfHeight * f,
                          depthFactor * (1 + d.depthStart / p.z));
        }
    } else {
        const double fx = viewport.halfWidth / d.scale;
        const double fy = viewport.halfHeight / (d.scale * GetAspect());
        for (VEC3F& p : points) {
            p = S3dVecSet(p.x * fx, p.y * fy, -(p.z + nearDistance) / d.depthScale);
        }
    }
}

void CS3dSceneRoot::Unproject(std::span<VEC3F> points, const S3DVIEWPORT& viewport) const
{
    const DERIVED& d = GetDerived();
    // A half size of 0 would divide by zero below.
    const double halfWidth = viewport.halfWidth != 0 ? viewport.halfWidth : 1;
    const double halfHeight = viewport.halfHeight != 0 ? viewport.halfHeight : 1;
    for (VEC3F& p : points) {
        const bool isPerspective = projection == S3DPROJ_PERSPECTIVE;
        const double fx = isPerspective ? -p.z / d.scale : d.scale;
        const double fy = isPerspective ? fx : fx * GetAspect();
        p = S3dVecSet(p.x * fx / halfWidth, p.y * fy / halfHeight, p.z);
    }
}

// ---- the stored form ----
// Three vectors, then a block of u32 flags (bit 0 is carried along), double view width, near, far
// and aspect, u16 projection.

bool CS3dSceneRoot::Read(CS3dArchive& archive)
{
    // Set first, as a read that fails midway has already changed some fields.
    isStale = true;
    storedFlag = true;
    uint32_t flags = 0;
    uint16_t kind = 0;
    CChunkStream& stream = archive.stream;
    const bool isRead = S3dReadVectorChunk(archive, eye) && S3dReadVectorChunk(archive, target) &&
                        S3dReadVectorChunk(archive, up) && archive.ReadBegin() &&
                        stream.ReadValue(flags) && stream.ReadValue(viewWidth) &&
                        stream.ReadValue(nearDistance) && stream.ReadValue(farDistance) &&
                        stream.ReadValue(aspect) && stream.ReadValue(kind);
    if (!isRead) return false;
    storedFlag = flags & 1;
    projection = kind;
    return true;
}

bool CS3dSceneRoot::Write(CS3dArchive& archive)
{
    constexpr uint32_t toldSize = 28; // of 38 bytes
    CChunkStream& stream = archive.stream;
    return S3dWriteVectorChunk(archive, eye) && S3dWriteVectorChunk(archive, target) &&
           S3dWriteVectorChunk(archive, up) && archive.WriteBegin(S3DKIND_SCENE_ROOT, toldSize) &&
           stream.WriteValue(uint32_t(storedFlag)) && stream.WriteValue(viewWidth) &&
           stream.WriteValue(nearDistance) && stream.WriteValue(farDistance) &&
           stream.WriteValue(aspect) && stream.WriteValue(uint16_t(projection));
}
