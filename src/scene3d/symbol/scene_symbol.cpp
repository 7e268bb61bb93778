// The stored form of a scene's symbol. Between the tags of the symbol's block:
//
//   0x88000090, u32 creator    both always, also for a symbol that is only named by its id
//     base part                0x80000052
//     0x90   i16 mode          unless it is the usual one of a plain scene
//     styles                   0x800000C0: line and fill
//     content                  scene_content.cpp
//   0x88000091
//
// An extended symbol has all this inside a block of its own:
//
//   0x88000092, u32 creator
//     the block above
//     0x91   i16 carried along, i16 perspective, i16 quality
//     transform node
//   0x88000093
#include "scene3d/symbol/scene_symbol.h"

#include "engine/device/output_device.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "model/records/chunk_items.h"
#include "model/records/known_object.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"
#include "model/symbols/clip_rectangle.h"
#include "model/symbols/group_symbol.h"
#include "scene3d/symbol/scene_polygons.h"
#include "storage/services/hook_registry.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace
{

enum ITEM : uint32_t { ITEM_MODE = 0x90, ITEM_LOOK = 0x91 };

// MeasurePicture adds these four flags together to ask for edges in place of faces. FindLevel
// takes only the full set as that request: with one of the four missing, the faces keep their
// level.
constexpr uint32_t kAllSolid =
    DRAW_SOLID_PATTERN | DRAW_SOLID_GRADIENT | DRAW_SOLID_HATCH | DRAW_SOLID_TILED;

// An object that was read before, and completely. Its tag has been read; the id and the end tag are
// passed over.
template <class Class> bool ReadKnown(CChunkStream& stream, int32_t id, CRefHandle<Class>& object)
{
    // The callers only peeked at the id, so it still lies before the end tag: 4 + 4 bytes are
    // skipped, and the stream stands behind the object.
    return SymFindKnown(stream, id, false, object) && stream.Skip(sizeof id + sizeof(uint32_t));
}

// Such fills paint the faces themselves, which then have no light.
bool PaintsFaces(const CFillStyle* fill)
{
    return fill && fill->kind != FILL_SOLID && fill->kind != FILL_NONE;
}

// Clears OUTPUT_ON, by which DrawContent knows that it is only measured, and asks for bounds
// instead. The other flags stay as the caller had them.
uint32_t GetMeasuringFlags(const CRenderContext& context)
{
    return (context.outputFlags & ~(OUTPUT_ON | OUTPUT_LINE_ENDS)) | OUTPUT_BOUNDS;
}

} // namespace

// Modes from a file aren't checked when they are read, so an unknown value has to end somewhere:
// it is shown flat, as SCENE_FLAT and SCENE_OWN_FILL are.
S3DRENDERMODE S3dSceneRenderLevel(uint32_t sceneMode)
{
    switch (sceneMode) {
    case SCENE_BOXES:
        return S3DMODE_BOXES;
    case SCENE_WIREFRAME:
        return S3DMODE_WIREFRAME;
    case SCENE_GOURAUD:
    case SCENE_DEFAULT:
        return S3DMODE_GOURAUD;
    case SCENE_PIXELS:
    case SCENE_PIXELS_2:
        return S3DMODE_PIXELS;
    default:
        return S3DMODE_FLAT;
    }
}

// The line starts as a copy of the empty line, not as null. So a new symbol writes a styles chunk
// even while it has no fill.
CSceneSymbol::CSceneSymbol(CSceneContent* content)
    : CSymbol(SYMTYPE_SCENE3D), content(content), line(GreNoLine->Clone())
{
}

// Line and fill are copied, but the content is only referenced. That is why the methods that
// change the scene call content.MakeUnique() first; without it, the change would show in each copy
// of the symbol.
CSceneSymbol::CSceneSymbol(const CSceneSymbol& other)
    : CSymbol(other), content(other.content), renderMode(other.renderMode), litMode(other.litMode),
      line(StyleCopy(other.line.get())), fill(StyleCopy(other.fill.get()))
{
}

uint32_t CSceneSymbol::GetDrawWeight() const
{
    // The 1 is for the symbol itself. The sum is made in 64 bits, so that a content weight of
    // 0xFFFFFFFF gives 0x100000000 for GeoSaturate to limit and doesn't wrap to 0.
    return GeoSaturate(int64_t(1) + (content ? content->GetDrawWeight() : 0));
}

// ---- drawing and measuring ----

// In page coordinates: of the box around the scene, or of its edges drawn with the widest line.
// What lies inside the box may leave it where envelopes bend both.
void CSceneSymbol::CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask)
{
    out = kEmptyRect;
    if (!content) return;
    // Line width counts only for the bounds of the drawing, and only at levels below Gouraud. In
    // the other cases the box is measured without it.
    const bool showsLines =
        mode == BOUNDS_DRAWING && FindLevel(context, drawMask) < S3DMODE_GOURAUD;
    CLineStyle* const widest = showsLines ? content->view.FindWidestLine(context) : GreNoLine;
    const bool addsLines = widest && widest->IsWide();
    CLineStyle* const edgeLine = addsLines ? widest : GreBlackHairline;
    const ValueGuard measuring(context.outputFlags, GetMeasuringFlags(context));
    // Envelopes bend the picture, so the straight box says too little about it. The picture itself
    // is measured, and the result is in page coordinates already.
    if (context.HasMeshes()) {
        out = MeasurePicture(context, drawMask, edgeLine);
        return;
    }
    std::array<POINT, 8> corners;
    // Without corners, the scene is empty or shows in its frame only. Then the measured rectangle
    // serves as a box without depth: for {0, 0, 100, 50}, corners 0 and 4 are both (0, 0), corners
    // 2 and 6 both (100, 50). The code below can go on as with a real box. A hairline is enough
    // for measuring, as a wide line is added below.
    if (!content->GetCorners(corners)) {
        const RECT box = MeasurePicture(context, drawMask, GreBlackHairline);
        if (GeoRectIsEmpty(box)) return;
        for (const size_t first : {0, 4}) {
            corners[first] = {box.left, box.top};
            corners[first + 1] = {box.right, box.top};
            corners[first + 2] = {box.right, box.bottom};
            corners[first + 3] = {box.left, box.bottom};
        }
    }
    // Without a wide line the mapped corners alone give the bounds, and nothing has to be drawn.
    if (!addsLines) {
        CoordMapModelToPage(context, corners);
        GeoBoundsAddPoints(out, corners);
        return;
    }
    const StyleGuard edges(context.line, edgeLine);
    // Each call draws one piece of the box with the widest line and adds the bounds it leaves in
    // the context to the result. The old result is copied because out is also the destination.
    const auto measure = [&](std::span<const POINT> points, bool isClosed) {
        context.DrawPolyline(points, isClosed);
        GeoUnionRect(RECT(out), context.bounds, out);
    };
    const std::span all(corners);
    // Corners 0 to 3 and 4 to 7 are two closed rings, and corner i is joined to corner i + 4.
    // Together these are the 12 edges of the box.
    measure(all.first(4), true);
    for (size_t i = 0; i < 4; ++i)
        measure(std::array{corners[i], corners[i + 4]}, false);
    measure(all.last(4), true);
}

// Of the faces that show in the frame, or of the edges where there are no such faces: on the page
// where envelopes bend them, else in the symbol's own space.
RECT CSceneSymbol::MeasurePicture(CRenderContext& context, uint32_t drawMask, CLineStyle* edges)
{
    const StyleGuard seen(context.line, edges); // without one, edges weigh nothing
    const ValueGuard isNested(context.nesting, context.nesting + 1); // so that the bounds add up
    // This must come before ownSpace takes the place of the transforms: the detail size is mapped
    // from the page to the model, which needs those of the drawing.
    if (renderMode != SCENE_BOXES) FitDetail(context);
    std::optional<ExchangedStack> ownSpace;
    if (!context.HasMeshes()) ownSpace.emplace(context);
    RECT box = kEmptyRect;
    // The first pass measures what the drawing would show. Only if that is empty after clipping to
    // the frame does the second pass set all of kAllSolid, which makes FindLevel go down to the
    // edges.
    for (const uint32_t mask : {drawMask, drawMask | kAllSolid}) {
        context.bounds = kEmptyRect;
        DrawContent(context, mask);
        box = context.bounds;
        SymClipBounds(context, content->GetFrame(), box);
        if (!GeoRectIsEmpty(box)) break;
    }
    return box;
}

bool CSceneSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    // A symbol without content has nothing to draw, which is no failure: false would tell the
    // caller that drawing went wrong.
    if (!content) return true;
    if (renderMode != SCENE_BOXES) FitDetail(context);
    const ClipLevel frame(context, content->GetFrame());
    return DrawContent(context, drawMask);
}

// Where nothing is filled, edges show.
S3DRENDERMODE CSceneSymbol::FindLevel(const CRenderContext& context, uint32_t drawMask) const
{
    // Without a fill, SCENE_GOURAUD goes down to S3DMODE_WIREFRAME. As std::min only lowers, a
    // level that is already below the wireframe stays.
    const bool hasFill = context.fill && context.fill->kind != FILL_NONE;
    const S3DRENDERMODE level = S3dSceneRenderLevel(renderMode);
    return hasFill && (drawMask & kAllSolid) != kAllSolid ? level
                                                          : std::min(level, S3DMODE_WIREFRAME);
}

bool CSceneSymbol::DrawContent(CRenderContext& context, uint32_t drawMask)
{
    const COutputDevice* const device = context.GetDevice();
    S3DRENDERMODE level = FindLevel(context, drawMask);
    const bool isMeasured = !(context.outputFlags & OUTPUT_ON);
    // Levels above flat are replaced by flat faces without lines when only bounds are wanted or
    // when the device is a metafile. In the other cases the guards below set the line and fill
    // that are there already and so change nothing.
    const bool isFlattened =
        level > S3DMODE_FLAT && (isMeasured || (device && device->info.kind == DEVKIND_METAFILE));
    if (isFlattened) level = S3DMODE_FLAT;
    const StyleGuard withoutLine(context.line, isFlattened ? GreNoLine : context.line.Get());
    // Faces without a colour of their own are smooth in the first one of the fill, whatever it is.
    CSolidFill plain(context.fill ? context.fill->GetColor1() : GreBlack);
    // The solid fill is declared before this guard and so outlives it: the context never points to
    // a fill that is gone.
    const StyleGuard<CFillStyle> inOneColour(context.fill,
                                             isFlattened ? &plain : context.fill.Get());
    const ValueGuard rop(context.rop2);
    if (level == S3DMODE_GOURAUD) context.rop2 = R2_COPYPEN;
    const uint32_t flags = isFlattened ? S3DDRAW_ALL_ALIKE : 0u;
    const auto draw = [&](uint32_t more = 0) {
        return content->Draw(context, drawMask, level, flags | more);
    };
    // The separate passes are needed only for real output of flat or simpler levels with an
    // effect. Measuring, smooth levels and drawings without an effect take one pass.
    if (isMeasured || level > S3DMODE_FLAT || context.effect->IsNone()) return draw();
    // Each face would throw its shadow on those before it. So all shadows lie behind all faces.
    const bool isFrontFirst = context.DrawsFrontFirst();
    if (!isFrontFirst && !draw(S3DDRAW_SHADOWS)) return false;
    {
        // The effect is off for the faces only. The block ends before the last line, so that a
        // shadow pass that comes after the faces has the effect again.
        const StyleGuard withoutEffect(context.effect, GreNoEffect);
        if (!draw()) return false;
    }
    // When the front is drawn first, what comes later lies behind. So the shadows, which belong
    // behind all faces, are drawn last here and first in the other order.
    return !isFrontFirst || draw(S3DDRAW_SHADOWS);
}

std::unique_ptr<CSymbolList> CSceneSymbol::ConvertToSymbols(CRenderContext& context)
{
    if (!content) return nullptr;
    const bool isHollow = fill && fill->IsNone();
    const bool hasLine = line && (isHollow || S3dSceneRenderLevel(renderMode) < S3DMODE_GOURAUD);
    // A null face fill lets each face keep its own colour. One fill for all faces is used only in
    // SCENE_OWN_FILL, and an empty fill overrides this in each mode, so that just the lines
    // remain.
    const CFillStyle* faceFill = renderMode == SCENE_OWN_FILL ? fill.get() : nullptr;
    if (isHollow) faceFill = GreNoFill;
    const ValueGuard silent(context.outputFlags, context.outputFlags & ~OUTPUT_ON);
    const StyleGuard ownFill(context.fill, faceFill ? context.fill.Get()
                                           : fill   ? fill.get()
                                                    : GreBlackFill);
    const RECT frame = content->GetFrame();
    const bool isWhole = GeoRectIsEmpty(frame);
    // The transform is applied once: by the paths when the scene shows whole, or by the clip group
    // when there is a frame. In that case the paths get the identity, as they would otherwise be
    // moved twice.
    std::unique_ptr<CSymbolList> paths = content->ToSymbolList(
        context, {hasLine ? line.get() : GreNoLine, faceFill, isWhole ? transform : GreIdentity});
    if (isWhole || !paths) return paths;
    // What leaves the frame stays hidden.
    const auto framed = MakeRef<CClipGroupSymbol>(frame);
    // The group takes the paths before the list is emptied, so that they are still referenced when
    // the list lets them go.
    for (CSymbol& path : *paths)
        framed->children.AddTail(&path);
    framed->SetTransform(transform);
    paths->RemoveAll();
    paths->AddTail(framed.Get());
    return paths;
}

// ---- changes ----

bool CSceneSymbol::SetContent(CSceneContent* other)
{
    // A refused content leaves the old one in place. CSceneSymbolEx takes extended ones only, and
    // its GetContentEx casts without a check, so nothing else may get into the member.
    if (!other || !TakesContent(*other)) return false;
    content.Assign(other);
    Changed();
    return true;
}

void CSceneSymbol::InvalidateScene()
{
    if (CSceneContent* const own = content.MakeUnique()) own->InvalidateCorners();
    Changed();
}

void CSceneSymbol::SetRenderMode(uint32_t mode, bool force)
{
    // Without content the mode isn't even stored. With force, the steps are done again for the
    // mode that is already set.
    if ((mode == renderMode && !force) || !content) return;
    content.MakeUnique()->view.SetChanged();
    renderMode = mode;
    Changed();
}

void CSceneSymbol::SetLineStyle(const CLineStyle* style, uint32_t mask)
{
    StoreStyle(line, style, mask, STYLEMASK_LINE);
    if (line) line->RemoveDashes();
    Changed();
}

void CSceneSymbol::SetFillStyle(const CFillStyle* style, uint32_t mask)
{
    if (fill && style && fill->IsEqual(*style)) return;
    // This has to be asked before StoreStyle replaces the fill, as the steps below depend on what
    // the old one was.
    const bool wasPainted = PaintsFaces(fill.get());
    StoreStyle(fill, style, mask, STYLEMASK_FILL);
    if (content && fill) content.MakeUnique()->FollowFill(*fill);
    Changed();
    if (PaintsFaces(fill.get())) {
        // The mode is remembered only on the way from a plain fill to a painting one. In mode
        // 0x10, a gradient sets litMode to 0x10 and the mode to SCENE_OWN_FILL. A second gradient
        // leaves litMode alone, and a solid fill then brings 0x10 back if the scene has lights.
        if (!wasPainted) litMode = renderMode;
        SetRenderMode(SCENE_OWN_FILL, false);
    } else if (wasPainted && renderMode == SCENE_OWN_FILL && content && content->view.HasLights()) {
        SetRenderMode(litMode, false); // without lights it would be black
    }
}

// ---- the stored form ----

bool CSceneSymbol::ReadChunk(CChunkStream& stream)
{
    int32_t id = 0;
    if (!stream.ReadValue(id)) return false;
    // Only an id above 0 is registered, and before the body is read. The body is then chosen by
    // the virtual GetChunkKind, so that an extended symbol reads its own block here.
    if (id > 0) stream.AddObject(id, this);
    return ChunkReadGroup(stream, SYMCHUNK_SYMBOL, [&](uint32_t tag) {
        return tag == GetChunkKind() ? ReadChunkBody(stream) : ChunkSkipUnknown(stream, tag);
    });
}

bool CSceneSymbol::WriteChunk(CChunkStream& stream)
{
    const int32_t id = stream.GetIdToWrite(this);
    // An id below 0 stands for a symbol that is in the stream already. It isn't opened as a level,
    // and its body is written with isFull false: the creator alone.
    const OpenObject level(stream, id < 0 ? nullptr : this);
    return !level.IsTooDeep() && stream.WriteValue(SYMCHUNK_SYMBOL) && stream.WriteValue(id) &&
           WriteChunkBody(stream, id >= 0) && stream.WriteValue(SYMCHUNK_SYMBOL + 1);
}

bool CSceneSymbol::ReadContent(CChunkStream& stream, uint32_t tag)
{
    int32_t id = 0;
    // The id is only peeked at, because CSceneContent::Read reads it again as its first value.
    if (!ChunkPeek(stream, id)) return false;
    CRefHandle<CSceneContent> read;
    if (id < 0) {
        if (!ReadKnown(stream, id, read)) return false;
    } else {
        read = tag == CSceneContentEx::kBeginTag ? MakeRef<CSceneContentEx>()
                                                 : MakeRef<CSceneContent>();
        if (!read->Read(stream)) return false;
    }
    // Content of the wrong kind, such as a plain scene in an extended symbol, is dropped without
    // failing, so that the rest of the block can still be read.
    if (read && TakesContent(*read)) content = std::move(read); // the bounds that were read stay
    return true;
}

bool CSceneSymbol::ReadChunkBody(CChunkStream& stream)
{
    uint32_t creator = 0;
    const auto readMode = [&] {
        int16_t mode = 0;
        if (!stream.ReadValue(mode)) return false;
        // The value is kept as it stands. A stored -1 becomes 0xFFFFFFFF, is shown flat, and is
        // written as -1 again.
        renderMode = uint32_t(mode);
        return true;
    };
    const auto readStyles = [&] {
        STYLESET styles;
        if (!SymReadStylesChunk(stream, STYLE_LINE | STYLE_FILL, styles)) return false;
        // Only the styles that the chunk brings replace those of the symbol.
        if (styles.line) line = std::move(styles.line);
        if (styles.fill) fill = std::move(styles.fill);
        return true;
    };
    return stream.ReadValue(creator) && ChunkReadGroup(stream, CHUNKKIND_SCENE, [&](uint32_t tag) {
               switch (tag) {
               case SYMCHUNK_BASE:
                   return CSymbol::ReadChunk(stream);
               case ITEM_MODE:
                   return ChunkReadFixed(stream, sizeof(int16_t), readMode);
               case kStylesTag:
                   return readStyles();
               case CSceneContent::kBeginTag:
               case CSceneContentEx::kBeginTag:
                   return ReadContent(stream, tag);
               default:
                   return ChunkSkipUnknown(stream, tag);
               }
           });
}

bool CSceneSymbol::WriteChunkBody(CChunkStream& stream, bool isFull)
{
    const auto writeItems = [&] {
        // A plain symbol may leave out SCENE_FLAT because renderMode starts with it in the symbol
        // that reads. An extended one writes its mode in each case.
        const bool hasMode = renderMode != SCENE_FLAT || GetChunkKind() != CHUNKKIND_SCENE;
        const auto writeMode = [&] { return stream.WriteValue(int16_t(renderMode)); };
        return CSymbol::WriteChunk(stream) &&
               (!hasMode || ChunkWriteSized(stream, ITEM_MODE, sizeof(int16_t), writeMode)) &&
               ((!line && !fill) ||
                SymWriteStylesChunk(stream, line.get(), nullptr, fill.get(), nullptr, nullptr)) &&
               (!content || content->Write(stream));
    };
    return ChunkWriteGroup(stream, CHUNKKIND_SCENE, [&] {
        return stream.WriteValue(HOOK_SCENE3D_CREATE_CHUNK) && (!isFull || writeItems());
    });
}

// ---- extended scenes ----

CSceneSymbolEx::CSceneSymbolEx(CSceneContentEx* content) : CSceneSymbol(content)
{
    // The force is needed because the perspective is 0 already. For a symbol that is made for
    // reading, content is still null and the call does nothing, so the camera comes from the file.
    SetPerspective(0, true);
}

void CSceneSymbolEx::InvalidateScene()
{
    // The base method comes first because it makes the content unique; the extent is then
    // forgotten in the symbol's own content and not in a shared one.
    CSceneSymbol::InvalidateScene();
    if (content) GetContentEx()->InvalidateExtent();
}

// The material follows the fill but where the fill itself paints the faces.
void CSceneSymbolEx::SetRenderMode(uint32_t mode, bool force)
{
    if ((mode == GetRenderMode() && !force) || !content) return;
    content.MakeUnique();
    // This tests the mode that was in force until now, as the base method stores the new one only
    // at the end. The material has to be in use again before it is given the fill.
    if (GetRenderMode() == SCENE_OWN_FILL) {
        GetContentEx()->SetUseAppearance(true, false);
        if (GetFillStyle()) content->FollowFill(*GetFillStyle());
    } else if (mode == SCENE_OWN_FILL) {
        GetContentEx()->SetUseAppearance(false, false);
    }
    CSceneSymbol::SetRenderMode(mode, force);
}

void CSceneSymbolEx::SetQuality(int32_t level, bool force)
{
    if ((level == quality && !force) || !content) return;
    content.MakeUnique();
    // A level of 7 is stored as 3. Forgetting the detail afterwards makes the next FitDetail work
    // out the new one.
    quality = std::clamp(level, 0, 3);
    GetContentEx()->ForgetDetail();
    Changed();
}

// The camera stands before the origin of the world and shows one unit of it as one of the symbol;
// in a perspective, this holds for what lies in the plane of the origin.
void CSceneSymbolEx::SetPerspective(int32_t percentage, bool force)
{
    if ((percentage == perspective && !force) || !content) return;
    content.MakeUnique();
    perspective = percentage;
    // The extent is measured anew, since the width and the distance of the camera are both derived
    // from it.
    GetContentEx()->InvalidateExtent();
    const int64_t extent = GetContentEx()->GetExtent();
    const int32_t width = GeoSaturate(extent < 1 ? 4 : extent * 4);
    int64_t distance = width;
    CS3dView& view = content->view;
    CS3dSceneRoot& camera = view.ChangeCamera();
    // With an extent of 1000, the width is 4000. At 25 percent the eye stands at 1000 + 75 * 1000
    // / 100 = 1750, at 100 percent or more at 1000, and in a parallel view at 4000. So more
    // perspective means a nearer eye.
    if (percentage > 0) distance = extent + (100 - std::min(percentage, 100)) * extent / 100;
    camera.SetViewWidth(width);
    camera.SetProjection(percentage > 0 ? S3DPROJ_PERSPECTIVE : S3DPROJ_PARALLEL);
    camera.SetStoredFlag(percentage > 0);
    camera.SetTarget({});
    camera.SetEye({0, 0, float(distance)});
    view.SetViewport({0, 0, width, -width});
    content->InvalidateCorners();
    Changed();
}

void CSceneSymbolEx::FitDetail(CRenderContext& context)
{
    if (!content) return;
    const int32_t size = ComputeDetailSize(context);
    // Asked before MakeUnique, so that content shared with other symbols isn't copied when its
    // detail already suits the size.
    if (!GetContentEx()->NeedsNewDetail(size)) return;
    content.MakeUnique();
    GetContentEx()->SetDetail(size);
}

int32_t CSceneSymbolEx::ComputeDetailSize(const CRenderContext& context) const
{
    static constexpr int32_t kRound[] = {200, 1000, 2750, 6000}, kOther[] = {600, 2000, 3250, 6000};
    int32_t size = 1000;
    if (const CS3dShapeBase* const root = content->view.GetRoot()) {
        // Limited here as well, because a quality that was read from a file is stored unchecked
        // and would otherwise index past the tables.
        const size_t level = size_t(std::clamp(quality, 0, 3));
        switch (root->GetTypeId()) {
        case S3DKIND_CONE_SHAPE:
        case S3DKIND_CYLINDER_SHAPE:
        case S3DKIND_EXTRUSION_SHAPE:
        case S3DKIND_SYMBOL_EXTRUSION:
            size = kRound[level];
            break;
        case S3DKIND_CUBE_SHAPE:
        case S3DKIND_PYRAMID_SHAPE:
            size = 1;
            break;
        default:
            size = kOther[level];
        }
    }
    std::array sides{POINT{size, 0}, POINT{0, size}}; // a group around may turn them
    CoordMapPageToModelVectors(context, sides);
    const auto getLength = [](POINT side) { return std::hypot(double(side.x), double(side.y)); };
    // The shorter side decides. For a cylinder of quality 1 the size is 1000; if the drawing
    // stretches x by 2, the sides are 500 and 1000 in the model, and the result is 500.
    return GeoRound(std::min(getLength(sides[0]), getLength(sides[1])));
}

bool CSceneSymbolEx::ReadChunkBody(CChunkStream& stream)
{
    uint32_t creator = 0;
    const auto readLook = [&] {
        int16_t values[3] = {};
        if (!stream.ReadValue(values)) return false;
        // These values are only stored. The camera is part of the content that is read, so
        // SetPerspective isn't called.
        carried = values[0];
        perspective = values[1];
        quality = values[2];
        return true;
    };
    return stream.ReadValue(creator) &&
           ChunkReadGroup(stream, CHUNKKIND_SCENE_EX, [&](uint32_t tag) {
               switch (tag) {
               case ITEM_LOOK:
                   return ChunkReadFixed(stream, 3 * sizeof(int16_t), readLook);
               case CHUNKKIND_SCENE:
                   return CSceneSymbol::ReadChunkBody(stream);
               case CSceneTransformNode::kBeginTag:
                   return ReadTransformNode(stream);
               default:
                   return ChunkSkipUnknown(stream, tag);
               }
           });
}

bool CSceneSymbolEx::ReadTransformNode(CChunkStream& stream)
{
    int32_t id = 0;
    if (!ChunkPeek(stream, id)) return false;
    // An id below 0 names a node that was read before, and this symbol then shares it. For a new
    // node the id is left in the stream, as Read begins with it.
    if (id < 0) return ReadKnown(stream, id, transformNode);
    transformNode = MakeRef<CSceneTransformNode>();
    return transformNode->Read(stream);
}

bool CSceneSymbolEx::WriteChunkBody(CChunkStream& stream, bool isFull)
{
    const int16_t values[3] = {int16_t(carried), int16_t(perspective), int16_t(quality)};
    // These are the values that a new symbol starts with, so leaving the item out gives the same
    // symbol when it is read.
    const bool isUsual = carried == 0 && perspective == 0 && quality == 1;
    const auto writeLook = [&] { return stream.WriteValue(values); };
    return ChunkWriteGroup(stream, CHUNKKIND_SCENE_EX, [&] {
        return stream.WriteValue(HOOK_SCENE3D_CREATE_CHUNK) &&
               (!isFull ||
                (CSceneSymbol::WriteChunkBody(stream, true) &&
                 (isUsual || ChunkWriteSized(stream, ITEM_LOOK, sizeof values, writeLook)) &&
                 (!transformNode || transformNode->Write(stream))));
    });
}

// ---- how drawings find the class ----

namespace
{

CObjectRef CreateSceneSymbol(CDocStream& stream)
{
    struct {
        int32_t id;
        uint32_t kind;
    } head;
    // Peek leaves the stream at the id, from where ReadChunk of the new symbol starts. Too few
    // bytes or another kind give null. The bytes are copied because they may not be aligned for
    // the struct.
    const uint8_t* const next = stream.Peek(sizeof head);
    if (!next) return nullptr;
    std::memcpy(&head, next, sizeof head);
    if (head.kind == CHUNKKIND_SCENE) return MakeRef<CSceneSymbol>();
    return head.kind == CHUNKKIND_SCENE_EX ? MakeRef<CSceneSymbolEx>() : nullptr;
}

} // namespace

void S3dRegisterCreators(HOOKCONTEXT& context)
{
    // The same value is written as the creator at the start of each scene block, which ties the
    // stored symbols to this function.
    HookRegisterInContext<ObjectCreator>(context, HOOK_SCENE3D_CREATE_CHUNK, CreateSceneSymbol);
}
