// What extended scenes add: a material in the colour of the symbol's fill, lights that stand as far
// away as the scene is large, and surfaces as fine as the picture needs them.
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "geometry/points/rounding.h"
#include "model/records/chunk_items.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/symbol/scene_content.h"
#include "scene3d/symbol/scene_polygons.h"

#include <algorithm>

namespace
{

enum ITEM : uint32_t { ITEM_SETTINGS = 0x93, ITEM_APPEARANCE = 0x80001140 };

struct SETTINGS {
    double ambientFactor;
    int32_t extent;
    int16_t carried;
    int16_t usesAppearance;
};
// The struct is read and written as one block, so its layout is the format: 8 + 4 + 2 + 2 bytes
// without gaps.
static_assert(sizeof(SETTINGS) == 16);

// Null for no material as well as for one of another kind. Callers then leave the colours alone.
CS3dPhongMaterial* GetPhong(const CRefHandle<CS3dMaterial>& material)
{
    return dynamic_cast<CS3dPhongMaterial*>(material.Get());
}

} // namespace

CSceneContentEx::CSceneContentEx()
{
    CS3dSceneRoot& camera = view.ChangeCamera();
    camera.SetEye({0, 0, 1000});
    camera.SetStoredFlag(false);
}

// An appearance that is in use belongs to a root node, which the copy has anew.
CSceneContentEx::CSceneContentEx(const CSceneContentEx& other)
    : CSceneContent(other), carried(other.carried), extent(other.extent),
      hasExtent(other.hasExtent), detailSize(other.detailSize),
      usesAppearance(other.usesAppearance), appearance(other.appearance),
      ambientFactor(other.ambientFactor)
{
    // The original and this copy make two holders. A third, such as the original's root node,
    // means that the material is in use, and this copy takes a clone, so that following a fill
    // here doesn't recolour the other scene.
    if (!appearance) {
        MakeAppearance();
    } else if (other.appearance->GetRefCount() > 2) { // this copy holds it too
        appearance = CloneRef(*other.appearance);
    }
    // The cloned root still holds the original's material. Without this, later colours would go
    // into an appearance that the root doesn't show.
    if (usesAppearance && view.GetRoot()) view.ChangeRoot()->SetMaterial(appearance.Get());
}

// ---- the material ----

void CSceneContentEx::MakeAppearance()
{
    appearance = MakeRef<CS3dPhongMaterial>();
    // Recolours the appearance, so it has to come after the line that makes it.
    FollowFill(*GreLightGreyFill);
}

void CSceneContentEx::FollowFill(const CFillStyle& fill)
{
    CS3dPhongMaterial* const phong = GetPhong(appearance);
    if (!phong) return;
    // The ambient colour is the diffuse one, scaled and cut to whole steps: a factor of 0.3 turns
    // 255 into 76.
    const auto dim = [this](uint8_t part) { return uint8_t(GeoTruncate(part * ambientFactor)); };
    const COLORVALUE& color = fill.GetColor1();
    phong->diffuse = ColorGetRGB(color);
    phong->diffuse.spare = uint8_t(color.reserved2);
    phong->base = {dim(phong->diffuse.r), dim(phong->diffuse.g), dim(phong->diffuse.b),
                   phong->diffuse.spare};
    // The faces that the view keeps were made with the old colours.
    view.SetChanged();
}

// With force, the material is set again though the choice is the same, as a new root needs it.
// Turning it off gives the root a default material, but the appearance stays here for the next
// time. Without a root only the choice is noted.
void CSceneContentEx::SetUseAppearance(bool use, bool force)
{
    if (use == usesAppearance && !force) return;
    if (use && !appearance) MakeAppearance();
    usesAppearance = use;
    if (CS3dShapeBase* const root = view.ChangeRoot())
        root->SetMaterial(use ? appearance.Get() : new CS3dDefaultMaterial);
}

bool CSceneContentEx::Draw(CRenderContext& context, uint32_t drawFlags, S3DRENDERMODE mode,
                           uint32_t sceneFlags)
{
    GetExtent(); // the lights stand where it puts them
    const CS3dPhongMaterial* const phong = GetPhong(appearance);
    if (mode > S3DMODE_WIREFRAME && phong) {
        const CFillStyle& fill = context.fill ? *context.fill : *GreNoFill;
        const COLORVALUE::RGBPARTS wanted = ColorGetRGB(fill.GetColor1());
        const S3DCOLOUR& present = phong->diffuse;
        // Compared first, because FollowFill marks the view as changed: doing it each time would
        // make every flat drawing collect its faces anew.
        if (wanted.r != present.r || wanted.g != present.g || wanted.b != present.b)
            FollowFill(fill);
    }
    return CSceneContent::Draw(context, drawFlags, mode, sceneFlags);
}

std::unique_ptr<CSymbolList> CSceneContentEx::ToSymbolList(CRenderContext& context,
                                                           const SCENESTYLES& styles)
{
    GetExtent();
    // Only where the styles bring no fill does the material take the colour of the context's.
    if (!styles.fill && context.fill) FollowFill(*context.fill);
    return CSceneContent::ToSymbolList(context, styles);
}

// ---- lights and detail ----

int32_t CSceneContentEx::GetExtent()
{
    S3DBOUNDS box;
    // Measured once, then kept. While the scene is empty the old extent is returned and hasExtent
    // stays false, so that the next call tries again.
    if (hasExtent || !view.GetBounds(box, S3DLEVEL_WORLD)) return extent;
    const VEC3F size = S3dVecSubtract(box.maximum, box.minimum);
    const int32_t largest = GeoTruncate(std::max({size.x, size.y, size.z}));
    if (largest != extent) {
        // Set before the lights are placed, as PlaceLights reads it. A scene of 300 by 120 by 80
        // has an extent of 300.
        extent = largest;
        PlaceLights();
    }
    hasExtent = true;
    return extent;
}

void CSceneContentEx::PlaceLights()
{
    for (CRefHandle<CS3dDirectionalLight>& light : view.ChangeLights()) {
        // Lights may be shared with copies of the scene, so each is made unique before it moves.
        // The test comes first, so that lights of other kinds are neither copied nor moved.
        if (dynamic_cast<CS3dSceneLight*>(light.Get()))
            static_cast<CS3dSceneLight*>(light.MakeUnique())->PlaceAround(extent);
    }
}

// A tenth more or less isn't seen.
bool CSceneContentEx::NeedsNewDetail(int32_t size) const
{
    // At a detail of 200, sizes from 181 to 219 keep the surfaces, while 180 and 220 ask for new
    // ones. Below 10 the tenth is 0 and each call says yes. The sum is taken in 64 bits and
    // limited, as it could overflow near the largest int32_t.
    const int32_t tenth = detailSize / 10;
    return detailSize == kNoDetail || tenth < 1 || size <= detailSize - tenth ||
           size >= GeoSaturate(int64_t(detailSize) + tenth);
}

void CSceneContentEx::SetDetail(int32_t size)
{
    detailSize = size;
    if (CS3dShapeBase* const root = view.ChangeRoot()) root->SetDetail(size);
}

// ---- the stored form: scene_content.cpp ----

bool CSceneContentEx::ReadBody(CChunkStream& stream)
{
    CRefHandle<CS3dMaterial> unused;
    const auto readSettings = [&] {
        SETTINGS settings;
        if (!stream.ReadValue(settings)) return false;
        ambientFactor = settings.ambientFactor;
        extent = settings.extent;
        carried = settings.carried;
        usesAppearance = settings.usesAppearance != 0;
        // The stored extent counts as measured, so GetExtent returns it without looking at the
        // nodes.
        hasExtent = true;
        return true;
    };
    const auto readAppearance = [&] {
        CS3dArchive archive(stream);
        uint32_t end = 0;
        // The end tag of this group is its begin tag plus one, and is read here along with the
        // node.
        return S3dReadNodeAs(archive, S3DCAT_MATERIAL, unused) && stream.ReadValue(end) &&
               end == ITEM_APPEARANCE + 1;
    };
    const bool isRead = ChunkReadGroup(stream, kBeginTag, [&](uint32_t tag) {
        switch (tag) {
        case ITEM_SETTINGS:
            return ChunkReadFixed(stream, sizeof(SETTINGS), readSettings);
        case ITEM_APPEARANCE:
            return readAppearance();
        case CSceneContent::kBeginTag:
            return CSceneContent::ReadBody(stream);
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
    if (!isRead) return false;
    // Waits for the whole group: WriteBody puts the lights before the settings, so the extent
    // isn't known while they are read.
    PlaceLights();
    const CS3dShapeBase* const root = view.GetRoot();
    // An appearance in use is stored with the root node only. Taking it from there makes both hold
    // the same material, so that following a fill shows in the scene.
    appearance = usesAppearance ? CRefHandle(root ? root->GetMaterial() : nullptr) : unused;
    return true;
}

bool CSceneContentEx::WriteBody(CChunkStream& stream)
{
    // Comes before the nodes are written: GetExtent may still move the lights, and they have to be
    // stored where it puts them.
    const SETTINGS settings{ambientFactor, GetExtent(), int16_t(carried), usesAppearance};
    const auto writeAppearance = [&] {
        CS3dArchive archive(stream);
        return S3dWriteNode(archive, *appearance);
    };
    return ChunkWriteGroup(stream, CSceneContent::kBeginTag,
                           [&] { return CSceneContent::WriteBody(stream); }) &&
           ChunkWriteSized(stream, ITEM_SETTINGS, sizeof settings,
                           [&] { return stream.WriteValue(settings); }) &&
           (usesAppearance || !appearance ||
            ChunkWriteGroup(stream, ITEM_APPEARANCE, writeAppearance));
}
