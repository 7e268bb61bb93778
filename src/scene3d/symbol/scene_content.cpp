// The stored form of a scene:
//
//   u32 0xC0000094, i32 id, view, u32 0xC0000095
//
// and of an extended one:
//
//   u32 0xC0000096, i32 id
//   0xC0000094, view, 0xC0000095     here without an id
//   0x93      16 bytes: double ambient factor, i32 extent, i16 carried along, i16 appearance in use
//   0x80001140, node, 0x80001141     an appearance that isn't in use
//   u32 0xC0000097
//
// What is behind an id below 0 was read before: then there is only the end tag.
#include "scene3d/symbol/scene_content.h"

#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "geometry/points/rounding.h"
#include "model/records/chunk_items.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/symbol/scene_polygons.h"

namespace
{

constexpr uint32_t kViewTag = 0xC000103C;

} // namespace

uint32_t CSceneContent::GetDrawWeight() const
{
    const CS3dShapeBase* const root = view.GetRoot();
    return root ? root->GetDrawWeight() : 0;
}

// ---- drawing and measuring ----

bool CSceneContent::Draw(CRenderContext& context, uint32_t drawFlags, S3DRENDERMODE mode,
                         uint32_t sceneFlags)
{
    const COutputDevice* const device = context.GetDevice();
    if (device && device->info.kind == DEVKIND_PLOTTER) mode = std::min(mode, S3DMODE_FLAT);
    const uint32_t order = drawFlags & DRAW_REVERSE ? S3DDRAW_BACKWARD : 0u;
    return view.Draw(context, order | sceneFlags, mode);
}

std::unique_ptr<CSymbolList> CSceneContent::ToSymbolList(CRenderContext& context,
                                                         const SCENESTYLES& styles)
{
    auto list = std::make_unique<CSymbolList>();
    const auto addPath = [&](const SHAPELIST& outlines, const VEC3F& colour, S3DPART part) {
        if (part != S3DPART_SIDES || !styles.line->IsNone())
            list->AddTail(S3dPolygonsToSymbol(outlines, colour, part, styles).Get());
        return true;
    };
    view.RenderToCallback(context, 0, S3DMODE_FLAT, addPath);
    return list->GetCount() > 0 ? std::move(list) : nullptr;
}

bool CSceneContent::GetCorners(std::array<POINT, 8>& box)
{
    if (!hasCorners) {
        std::array<VEC3F, 8> exact;
        if (!view.GetProjectedCorners(exact)) return false;
        for (size_t i = 0; i < exact.size(); ++i)
            corners[i] = {GeoTruncate(exact[i].x), GeoTruncate(exact[i].y)};
        hasCorners = true;
    }
    box = corners;
    return true;
}

RECT CSceneContent::GetFrame()
{
    std::array<POINT, 8> ignored;
    if (GetCorners(ignored)) return kEmptyRect;
    const S3DBOUNDS frame = view.GetFrame();
    return {GeoTruncate(frame.minimum.x), GeoTruncate(frame.minimum.y),
            GeoTruncate(frame.maximum.x), GeoTruncate(frame.maximum.y)};
}

VEC3F CSceneContent::GetCentre() const
{
    S3DBOUNDS box;
    view.GetBounds(box, S3DLEVEL_OBJECT);
    return view.TransformPoint(S3dVecLerp(box.minimum, box.maximum, 0.5), S3DLEVEL_OBJECT,
                               S3DLEVEL_WORLD);
}

// ---- the stored form ----

bool CSceneContent::Read(CChunkStream& stream)
{
    int32_t id = 0;
    const OpenObject level(stream, this);
    if (level.IsTooDeep() || !stream.ReadValue(id)) return false;
    if (id > 0) stream.AddObject(id, this);
    return ReadBody(stream);
}

bool CSceneContent::Write(CChunkStream& stream)
{
    const int32_t id = stream.GetIdToWrite(this);
    const OpenObject level(stream, id < 0 ? nullptr : this);
    return !level.IsTooDeep() && stream.WriteValue(GetBeginTag()) && stream.WriteValue(id) &&
           (id < 0 || WriteBody(stream)) && stream.WriteValue(GetBeginTag() + 1);
}

bool CSceneContent::ReadBody(CChunkStream& stream)
{
    uint32_t next = 0;
    if (!ChunkPeek(stream, next) || (next == kViewTag && !view.Read(stream))) return false;
    return ChunkReadGroup(stream, kBeginTag,
                          [&](uint32_t tag) { return ChunkSkipUnknown(stream, tag); });
}

bool CSceneContent::WriteBody(CChunkStream& stream)
{
    return view.Write(stream);
}

// u32 0xC0001150, i32 id; for an id of 0 or above the matrix and i32 x, i32 y; u32 0xC0001151

bool CSceneTransformNode::Read(CChunkStream& stream)
{
    int32_t id = 0;
    uint32_t end = 0;
    if (!stream.ReadValue(id) || !stream.ReadValue(matrix) || !stream.ReadValue(position) ||
        !stream.ReadValue(end) || end != kBeginTag + 1)
        return false;
    if (id > 0) stream.AddObject(id, this);
    return true;
}

bool CSceneTransformNode::Write(CChunkStream& stream)
{
    const int32_t id = stream.GetIdToWrite(this);
    return stream.WriteValue(kBeginTag) && stream.WriteValue(id) &&
           (id < 0 || (stream.WriteValue(matrix) && stream.WriteValue(position))) &&
           stream.WriteValue(kBeginTag + 1);
}
