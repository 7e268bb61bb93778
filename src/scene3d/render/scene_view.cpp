// Stored as a block of
//   u16 number of lights, u32 options, i32 half width, i32 half height of the viewport
// between a begin tag without an end and the nodes: root, camera, lights.
#include "scene3d/render/scene_view.h"

#include "engine/device/output_device.h"
#include "engine/image_drawing.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/render/depth_buffer.h"

#include <algorithm>

namespace
{

constexpr uint32_t kViewKind = 0x103C;
constexpr uint32_t kToldSize = 16; // of 14 bytes
constexpr uint32_t kBeginBits = 0xC0000000;
enum OPTION : uint32_t { OPTION_SORT = 1, OPTION_EXACT = 2, OPTION_CONTOURS = 4 };

// Whether a box in camera space reaches behind the eye, or nearly so.
bool ReachesEye(const CS3dSceneRoot& camera, float farthest, float nearest)
{
    constexpr float kNearly = 0.01f; // of the way to the farthest point
    // Depths ahead of the eye are negative, so the farthest point has the smallest z. For a box
    // from -1000 to -5 the tested depth is -5 + 10 = 5, which is past the eye; for one that ends
    // at -20 it is -10, still ahead.
    return !camera.IsAhead({0, 0, nearest - farthest * kNearly});
}

} // namespace

// The kept faces aren't copied. The copy starts out as changed, so its first flat picture collects
// its own. Root and camera are cloned, so that moving them in one view leaves the other as it is.
CS3dView::CS3dView(const CS3dView& other)
    : root(other.root ? CloneRef(*other.root) : nullptr), camera(CloneRef(*other.camera)),
      lights(other.lights), viewport(other.viewport), sortsFaces(other.sortsFaces),
      sortsExactly(other.sortsExactly), sortsContours(other.sortsContours)
{
}

// Marks the view at the time of the call. Whoever keeps the pointer and changes the node after a
// later drawing has to call SetChanged, or the flat picture goes on showing the old faces.
CS3dShapeBase* CS3dView::ChangeRoot()
{
    isChanged = true;
    return root.Get();
}

CS3dSceneRoot& CS3dView::ChangeCamera()
{
    isChanged = true;
    return *camera;
}

// The list belongs to this view, but its lights may be shared with copies. Make a light unique
// before changing it, as CSceneContentEx::PlaceLights does.
S3DLIGHTS& CS3dView::ChangeLights()
{
    isChanged = true;
    return lights;
}

void CS3dView::SetRoot(CS3dShapeBase* node)
{
    root.Assign(node);
    isChanged = true;
}

void CS3dView::AddLight(CS3dDirectionalLight* light)
{
    lights.emplace_back(light);
    isChanged = true;
}

void CS3dView::SetViewport(const RECT& box)
{
    // Subtracts as doubles: a box from -2,000,000,000 to 2,000,000,000 is wider than an int32_t
    // can tell, while its half still fits.
    viewport = {GeoRound((double(box.right) - box.left) / 2),
                GeoRound((double(box.bottom) - box.top) / 2)};
    isChanged = true;
}

// ---- measuring ----

bool CS3dView::GetBounds(S3DBOUNDS& box, S3DLEVEL level) const
{
    // Measuring has a budget of its own and takes nothing from that of a drawing.
    S3DBUDGET budget;
    box = {};
    if (!root || !root->GetLocalBounds(box, budget)) return false;
    // Each level builds on the one before, so the steps have to stay in this order. Every
    // transformed box is again parallel to the axes and may grow by it.
    if (level >= S3DLEVEL_WORLD) S3dBoundsTransform(box, root->matrix);
    if (level >= S3DLEVEL_CAMERA) S3dBoundsTransform(box, camera->GetViewMatrix());
    if (level >= S3DLEVEL_SCREEN) {
        auto corners = S3dBoundsCorners(box);
        // Three attempts, from cheap to rough. If the grown box stays ahead of the eye, its
        // corners are projected. If not, the corners of the object's own box may still do. If
        // these reach the eye too, the frame is the answer. Both helpers ask this method for a
        // lower level only, so the calls can't go round in circles.
        if (!ReachesEye(*camera, box.minimum.z, box.maximum.z)) {
            camera->Project(corners, viewport);
        } else if (!GetProjectedCorners(corners)) { // a turned box is larger than the scene
            box = GetFrame();
            return true;
        }
        S3dBoundsFromPoints(box, corners);
    }
    return true;
}

VEC3F CS3dView::TransformPoint(VEC3F point, S3DLEVEL from, S3DLEVEL to) const
{
    // Picks the steps above the first level, up to and including the second: from world to screen
    // these are camera and screen. There is no way back: where from isn't below to, the point is
    // returned as it came.
    const auto passes = [&](S3DLEVEL level) { return from < level && level <= to; };
    if (passes(S3DLEVEL_WORLD) && root) point = S3dXformPoint(point, root->matrix);
    if (passes(S3DLEVEL_CAMERA)) point = S3dXformPoint(point, camera->GetViewMatrix());
    if (passes(S3DLEVEL_SCREEN)) camera->Project({&point, 1}, viewport);
    return point;
}

bool CS3dView::GetProjectedCorners(std::array<VEC3F, 8>& corners) const
{
    S3DBOUNDS box;
    if (!GetBounds(box, S3DLEVEL_OBJECT)) return false;
    corners = S3dBoundsCorners(box);
    // Moves the corners one by one instead of boxing them again after each step, so they stay
    // those of a turned box. When the result is false because of the eye, they are left in camera
    // space.
    for (VEC3F& corner : corners)
        corner = TransformPoint(corner, S3DLEVEL_OBJECT, S3DLEVEL_CAMERA);
    const auto [farthest, nearest] = std::ranges::minmax(corners, {}, &VEC3F::z);
    if (ReachesEye(*camera, farthest.z, nearest.z)) return false;
    camera->Project(corners, viewport);
    return true;
}

S3DBOUNDS CS3dView::GetFrame() const
{
    S3DBOUNDS box;
    if (!GetBounds(box, S3DLEVEL_CAMERA)) return {};
    // With the farthest point at -500, aside is -1000, and the two added points widen the box to
    // at least -1000 to 1000 in x and y.
    const float farthest = box.minimum.z, aside = 2 * farthest;
    S3dBoundsAddPoint(box, {aside, aside, farthest});
    S3dBoundsAddPoint(box, {-aside, -aside, farthest});
    std::array corners{box.minimum, box.maximum};
    // Both corners are projected at the far end. The near one would otherwise be divided by a
    // depth around zero.
    corners[1].z = farthest;
    camera->Project(corners, viewport);
    S3dBoundsFromPoints(box, corners);
    return box;
}

CLineStyle* CS3dView::FindWidestLine(CRenderContext& context)
{
    if (!root) return context.line.Get();
    // An estimating walk draws nothing but passes all shapes; the state starts with the context's
    // line, and shapes with wider ones replace it. MakeState needs a root, hence the check before
    // it.
    S3DRENDERSTATE state = MakeState(context, S3DMODE_ESTIMATE);
    root->Draw(state);
    return state.widestLine;
}

// ---- drawing ----

bool CS3dView::Draw(CRenderContext& context, uint32_t flags, S3DRENDERMODE mode)
{
    const CRefHandle<CS3dShapeBase> drawn = root; // the host may change the scene meanwhile
    S3DBOUNDS box;
    if (!GetBounds(box, S3DLEVEL_WORLD)) return true;
    camera->SetDepthRange(box);

    if (mode == S3DMODE_GOURAUD || mode == S3DMODE_PIXELS) return DrawRaster(context, mode);
    S3DRENDERSTATE state = MakeState(context, mode);
    // Without kept faces the next flat picture has to collect them again, even if nothing has
    // changed by then.
    if (mode == S3DMODE_ESTIMATE || mode == S3DMODE_RELEASE) faces = {};
    if (mode == S3DMODE_WIREFRAME) FitFaces(state);
    if (mode >= S3DMODE_ESTIMATE && mode < S3DMODE_FLAT) {
        drawn->Draw(state); // whose last body may show nothing
        return true;
    }
    // A mode that nobody knows adds no faces: it shows those that are there.
    if (isChanged || faces.IsEmpty()) {
        // Cleared before the walk, not after it: a change that the host makes meanwhile sets it
        // again, and the next drawing collects anew. If collecting throws, the renderer is left
        // empty, which has the same effect.
        isChanged = false;
        CollectFaces(state, faces, sortsExactly && !(flags & S3DDRAW_QUICK));
        if (state.drawsAtOnce) isChanged = true;
    }
    return faces.Draw(state, flags);
}

bool CS3dView::DrawRaster(CRenderContext& context, S3DRENDERMODE mode)
{
    const COutputDevice* const device = context.GetDevice();
    S3DBOUNDS box;
    if (!device || !GetBounds(box, S3DLEVEL_SCREEN)) return true;
    PIXELBOX area = kInfinitePixels; // envelopes may take the scene anywhere
    if (!context.HasMeshes()) {
        const int32_t left = GeoRound(box.minimum.x), right = GeoRound(box.maximum.x);
        const int32_t low = GeoRound(box.minimum.y), high = GeoRound(box.maximum.y);
        // All four corners are mapped, as the context may turn the picture. After a turn by 45
        // degrees, two opposite corners of a square would lie on one vertical or horizontal line
        // and bound no area.
        std::array<POINT, 4> corners{{{left, low}, {right, low}, {right, high}, {left, high}}};
        CoordMapModelToDevice(context, corners);
        area = GeoPixelsUnder(GeoPointsBounds(corners));
    }
    S3DRENDERSTATE state = MakeState(context, mode);
    if (!GeoRectsTouch(area, state.clip)) return true;
    CS3dRasterRenderer renderer(area, {device->info.logPixelsX, device->info.logPixelsY});
    state.raster = &renderer;
    FitFaces(state);
    root->Draw(state);
    // The rows come in pixels of the device, so the context must not map them once more. The guard
    // puts the old flags back on every way out.
    const ValueGuard inPixels(context.outputFlags, context.outputFlags | OUTPUT_DEVICE_SPACE);
    return renderer.Scan(state,
                         [&](const PIXELBOX& place, const CRaster& row, const PIXELBOX& part) {
                             return GreDrawImage(context, place, SRCCOPY, row, &part);
                         });
}

bool CS3dView::RenderToCallback(CRenderContext& context, uint32_t flags, S3DRENDERMODE mode,
                                S3dPolygonCallback callback)
{
    S3DBOUNDS box;
    if (!GetBounds(box, S3DLEVEL_WORLD)) return true;
    camera->SetDepthRange(box);
    // Estimating, releasing and boxes become wireframe; the two raster modes become flat. The
    // renderer is a local one, so the faces kept for Draw and their mark stay untouched.
    S3DRENDERSTATE state = MakeState(context, std::clamp(mode, S3DMODE_WIREFRAME, S3DMODE_FLAT));
    CS3dPolygonRenderer renderer;
    CollectFaces(state, renderer, sortsExactly && !(flags & S3DDRAW_QUICK));
    return renderer.HandOver((flags & S3DDRAW_ORDER) == S3DDRAW_BACKWARD, callback);
}

S3DRENDERSTATE CS3dView::MakeState(CRenderContext& context, S3DRENDERMODE mode)
{
    S3DPLACE place;
    // Needs a root: callers check for one or measure the bounds first. Each state begins with a
    // full budget.
    place.Enter(*root);
    return {place, *camera, lights, context, viewport, mode};
}

// Round solids have as many faces as their sizes ask for. Where that is more than a scene may have,
// all of them get coarser alike, as long as it helps.
void CS3dView::FitFaces(S3DRENDERSTATE& state)
{
    // Walks in estimate mode until the count fits. With a budget of 1,000,000 faces, 4,000,000
    // asked for make the solids 4 times coarser, and 1,200,000 twice, as the factor is at least 2.
    // A count that no longer falls comes from faces that coarseness doesn't reach, and ends the
    // loop. Each trial has its own state, so the caller's budget isn't spent.
    for (uint64_t before = UINT64_MAX;;) {
        S3DRENDERSTATE counting = MakeState(state.context, S3DMODE_ESTIMATE);
        counting.coarseness = state.coarseness;
        root->Draw(counting);
        if (counting.askedFaces <= state.budget.faces || counting.askedFaces >= before) return;
        before = counting.askedFaces;
        state.coarseness *= std::max(2.0, double(before) / double(state.budget.faces));
    }
}

void CS3dView::CollectFaces(S3DRENDERSTATE& state, CS3dPolygonRenderer& renderer, bool isExact)
try {
    renderer.Clear();
    // Has to be set before the walk, in which the shapes hand their faces over.
    state.polygons = &renderer;
    FitFaces(state);
    root->Draw(state);
    if (sortsFaces) {
        renderer.Sort(state, isExact, sortsContours);
    } else {
        renderer.Finish(state);
    }
} catch (...) {
    renderer.Clear(); // half a scene would stay for the next drawing
    throw;
}

// ---- the stored form ----

bool CS3dView::Read(CChunkStream& stream)
{
    CS3dArchive archive(stream);
    uint16_t lightCount = 0;
    uint32_t options = 0;
    if (!archive.SkipBeginTag(kViewKind) || !archive.ReadBegin() || !stream.ReadValue(lightCount) ||
        !stream.ReadValue(options) || !stream.ReadValue(viewport) ||
        !S3dReadNodeAs(archive, S3DCAT_SHAPE, root) ||
        !S3dReadNodeAs(archive, S3DCAT_SCENE, camera))
        return false;
    isChanged = true;
    // Options of 5 mean sorting with contours, but not exactly. Other bits are ignored, and Write
    // doesn't bring them back.
    sortsFaces = options & OPTION_SORT;
    sortsExactly = options & OPTION_EXACT;
    sortsContours = options & OPTION_CONTOURS;
    lights.clear();
    for (uint32_t i = 0; i < lightCount; ++i) {
        CRefHandle<CS3dDirectionalLight> light;
        if (!S3dReadNodeAs(archive, S3DCAT_LIGHT, light)) return false;
        lights.push_back(std::move(light));
    }
    return true;
}

bool CS3dView::Write(CChunkStream& stream)
{
    CS3dArchive archive(stream);
    const uint32_t options = (sortsFaces ? OPTION_SORT : 0u) | (sortsExactly ? OPTION_EXACT : 0u) |
                             (sortsContours ? OPTION_CONTOURS : 0u);
    // The order of this chain is the stored format, and Read follows it step by step. Without a
    // root it fails before anything is written.
    return root && stream.WriteValue(kViewKind | kBeginBits) &&
           archive.WriteBegin(kViewKind, kToldSize) && stream.WriteValue(uint16_t(lights.size())) &&
           stream.WriteValue(options) && stream.WriteValue(viewport) &&
           S3dWriteNode(archive, *root) && S3dWriteNode(archive, *camera) &&
           std::ranges::all_of(lights, [&](const CRefHandle<CS3dDirectionalLight>& light) {
               return S3dWriteNode(archive, *light);
           });
}
