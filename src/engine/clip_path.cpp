// Recording in place of drawing. What was recorded is drawn with the current styles, or clips what
// follows: on the device where that can clip, else in software.
#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/device/thin_fills.h"
#include "engine/draw_record.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"

#include <utility>

namespace
{

// One polygon for each figure. A figure without points still clips: to next to nothing.
POLYLIST ToClipPolygons(const GREPATH& clip, const COutputDevice& device)
{
    // Without PATH_CLIPS_FILL the last argument is true, the same value a drawing passes when it
    // has a line.
    SHAPELIST figures;
    PathToOutlines(clip, figures, device, !(clip.mode & PATH_CLIPS_FILL));
    for (SHAPEREC& figure : figures.shapes)
        if (figure.points.empty()) figure.points = {{0, 0}, {0, 1}, {1, 1}, {0, 0}};
    POLYLIST polygons;
    ShapeListToPolygons(figures, polygons);
    return polygons;
}

} // namespace

// ---- recording ----

uint32_t CRenderContext::BeginPath(uint32_t mode, bool asClip)
{
    // A path that is already open only gets a further figure, for which nothing but PATH_FILLED
    // counts; asClip stays as the outermost call set it. Each call needs its own EndPath, unless
    // one of them discards.
    if (path) {
        PathBeginFigure(*path, mode & PATH_FILLED);
    } else {
        // The path is set last, because EndPath takes an open path as the sign that a bounds level
        // was pushed here and pops it. A failed allocation must not leave the one without the
        // other.
        auto begun = std::make_unique<GREPATH>(PathInit(mode, asClip));
        boundsStack.push_back(kEmptyRect);
        // Transforms pushed from here on belong to the recording, and AddPathEnds applies those
        // alone.
        pathStackDepth = GetStack().entries.size();
        path = std::move(begun);
    }
    return path->depth;
}

// The first open shape begins the path's line, and the last one ends it.
void CRenderContext::AddPathEnds(const SHAPELIST& shapes)
{
    if (path->mode & PATH_FILLED || path->current != 0 || !IsInputInModelSpace()) return;
    const std::vector<XFORMENTRY>& entries = GetStack().entries;
    for (SHAPEREC shape : shapes.shapes) {
        // Innermost transform first, stopping before those that were there at BeginPath: with a
        // depth of 2 then and 4 entries now, entries 3 and 2 are applied. The shape is a copy, so
        // the list itself stays as it is.
        for (size_t i = entries.size(); i > pathStackDepth; --i)
            ShapeTransformByEntry(shape, entries[i - 1], true);
        const LINEENDS found = ShapeGetLineEnds(shape);
        LINEENDS& ends = path->ends;
        if (found.startDirection == LINEENDS::kNone) continue;
        if (ends.startDirection == LINEENDS::kNone) ends = found;
        ends.endDirection = found.endDirection;
        ends.last = found.last;
    }
}

// Shapes stay in page space, where curves are smooth, and carry the way to the device along.
bool CRenderContext::AppendToPath(SHAPELIST& shapes)
{
    // The ends are read first, while the shapes are as the caller gave them; the mapping below
    // works on the same list.
    AddPathEnds(shapes);
    AFFINEMATRIX toDevice;
    const bool mapped = IsInputInModelSpace();
    if (mapped) CoordMapShapeListToDevice(*this, shapes, &toDevice, true);
    PathAddShapes(*path, shapes, mapped ? &toDevice : nullptr);
    return true;
}

bool CRenderContext::PathToPolygons(SHAPELIST& out, bool asBeziers, uint32_t tolerance)
{
    return path && PathToShapes(*path, out, asBeziers, true, tolerance);
}

bool CRenderContext::PathToOutlines(SHAPELIST& out) const
{
    return path && device && ::PathToOutlines(*path, out, *device, !line->IsNone());
}

bool CRenderContext::EndPath(bool discard)
{
    if (!path) return false;
    // An inner EndPath closes its figure and the recording goes on. A discard skips the count and
    // drops the whole path, however deep.
    if (!discard && PathEndFigure(*path) > 0) return true;

    // Taking the path away before anything is drawn ends the recording, so the steps below find no
    // open path.
    const std::unique_ptr<GREPATH> finished = std::move(path);
    bool done = true;
    // A clip without a device falls through to the other branch, where it can be measured but is
    // not drawn.
    if (!discard && finished->asClip && device) {
        done = PushClipPath(*finished);
    } else if (!discard) {
        const ValueGuard level(nesting, nesting + 1);
        const ValueGuard flags(outputFlags);
        const OPENENDS ends{DrawsLineEnds(), false, finished->ends};
        // Measuring comes first and its flag is then cleared, so that the drawing runs without it.
        // The guard brings the flags back.
        if (outputFlags & OUTPUT_BOUNDS) done = MeasurePath(*finished, ends);
        outputFlags &= ~OUTPUT_BOUNDS;
        if (outputFlags & OUTPUT_ON && device) DrawRecordedPath(*finished, ends);
    }
    boundsStack.pop_back();
    return done;
}

void CRenderContext::DrawRecordedPath(GREPATH& drawn, const OPENENDS& ends)
{
    if (DrawsFrontFirst()) DrawLineEnds(ends);
    DRAWREC record;
    PrepareDraw(record, nullptr);
    // Fine lines are looked for before the transforms are baked into the path.
    if (record.line->IsWide() && device->KnowsPixels())
        record.fineLines = GreFindFineLines(*this, drawn);
    PathBakeTransforms(drawn);
    if (!(drawn.mode & PATH_FILLED)) record.fill = GreNoFill;
    SHAPELIST figures;
    const bool isBare = record.line->IsNone() && device->info.kind == DEVKIND_DISPLAY;
    const bool asPath = !clipper && record.native && !isBare;
    if (!asPath || record.native != NATIVE_BOTH)
        ::PathToOutlines(drawn, figures, *device, !record.line->IsNone());
    if (isBare) GreJoinStrokes(figures, {}, *device, record.fill->rule == FILLRULE_WINDING);
    record.shapes = &figures;
    if (asPath) {
        record.path = &drawn;
        FillAndStroke(record, record.line->LiesUnderFill());
    } else {
        // The figures are in device space and their styles are prepared, so both are made current
        // for this branch only, with an empty bounds level of its own.
        const StyleGuard outlined(line, record.line);
        const StyleGuard filled(fill, record.fill);
        const ValueGuard flags(outputFlags, outputFlags | OUTPUT_DEVICE_SPACE);
        const BoundsLevel level(boundsStack, kEmptyRect);
        record.native = device->CanDrawNatively(record.fill, record.line, false);
        // Front first turns the order round: a line above the fill gives true here, as a line
        // under the fill does back to front.
        FillAndStroke(record, DrawsFrontFirst() != record.line->LiesUnderFill());
    }
    if (!DrawsFrontFirst()) DrawLineEnds(ends);
}

// ---- clips ----

bool CRenderContext::PushClipPath(GREPATH& clip)
{
    // BeginClipPath is not given a fill rule, so the device must have it beforehand.
    device->fillMode = fill->rule;
    PathBakeTransforms(clip);
    // Once there is a software clipper, later clips go to it as well. So the clips of the device
    // are older than those in software, and EndClip relies on that.
    if (!clipper && device->BeginClipPath(clip)) return true;
    // Such a clip has no software substitute; the false goes out through EndPath.
    if (clip.mode & PATH_DEVICE_CLIP) return false;
    if (!clipper) clipper = std::make_unique<CDeviceClipper>(*device, false);
    clipper->PushClip(ToClipPolygons(clip, *device).polygons, fill->rule != FILLRULE_ALTERNATE,
                      clip.mode & PATH_CLIPS_FILL ? SCANAREA::Bare : SCANAREA::Whole);
    return true;
}

bool CRenderContext::EndClip()
{
    if (!device) return false;
    // The newest clip ends first, so the device's turn comes only when the clipper has none to
    // pop.
    if (!clipper || !clipper->PopClip()) return device->EndClipPath();
    if (!clipper->HasClips() && !DrawsFrontFirst()) clipper.reset();
    return true;
}

bool CRenderContext::BeginSoftwareClip()
{
    // A clipper that is already there is left alone, with its clips.
    if (clipper || !device) return false;
    clipper = std::make_unique<CDeviceClipper>(*device, true);
    outputFlags |= OUTPUT_SOFTWARE_CLIP;
    return true;
}

bool CRenderContext::EndSoftwareClip()
{
    if (!clipper) return false;
    clipper.reset();
    outputFlags &= ~OUTPUT_SOFTWARE_CLIP;
    return true;
}
