// Whole paths at once: printers that draw and clip to paths themselves get them as escapes, other
// devices clip to a region when the path is a single polygon, printers when that is a box.
#include "colour/engine_settings.h"
#include "engine/device/dc_state.h"
#include "engine/device/gdi_device.h"
#include "engine/engine_start.h"
#include "engine/recorded_path.h"
#include "geometry/points/point_arrays.h"
#include "geometry/points/rectangles.h"

#include <algorithm>
#include <functional>

namespace
{

// Draws whole paths and clips to them. For devices with the matching capability, SendPath wraps
// the figures in escapes, to be drawn or, with RENDER_NOTHING, only to serve as a clip. Otherwise
// DrawPath falls back to the base class, and BeginClipPath tries a region, with false leaving the
// clipping to software. EndClipPath undoes one successful BeginClipPath and chooses its way by the
// same capability, so the calls must be paired; region clips nest in clipLevels.
enum CLIPMODE : int32_t { CLIP_SAVE = 0, CLIP_RESTORE = 1, CLIP_INCLUSIVE = 2 };
enum RENDERMODE : int16_t { RENDER_NOTHING = 0, RENDER_OPEN = 1, RENDER_CLOSED = 2 };

struct PATHINFO { // what END_PATH takes
    int16_t renderMode;
    uint8_t fillMode, bkMode;
    LOGPEN pen;
    LOGBRUSH brush;
    COLORREF bkColor;
};
// The escape takes the record as raw bytes: 4 of modes, 16 of pen, 12 of brush and 4 of colour,
// without padding.
static_assert(sizeof(PATHINFO) == 36);

bool IsUprightBox(std::span<const POINT> outline)
{
    // Four corners and the first one again, so an outline that doesn't repeat its start is no box.
    return outline.size() == 5 && !GeoHasSlantedEdge(outline);
}

bool SendClipMode(HDC dc, int32_t mode)
{
    return Escape(dc, CLIP_TO_PATH, sizeof mode, &mode, nullptr) > 0;
}

} // namespace

bool CGdiDevice::DrawPath(GREPATH& path)
{
    if (!state) return false;
    if (!(info.caps & DEVCAPS_PATHS)) return COutputDevice::DrawPath(path);
    PathBakeTransforms(path);
    return SendPath(path, false);
}

bool CGdiDevice::SendPath(const GREPATH& path, bool asClip)
{
    // These come before the record, which reads pen, brush and modes back from the state.
    ApplyClipAndMode();
    ApplyBrush(true);
    ApplyPen();
    const RENDERMODE drawn = path.mode & PATH_FILLED ? RENDER_CLOSED : RENDER_OPEN;
    const PATHINFO record{asClip ? RENDER_NOTHING : drawn,
                          uint8_t(state->GetPolyFillMode()),
                          uint8_t(state->GetBkMode()),
                          state->GetPen(),
                          state->GetBrush(),
                          state->GetBkColor()};
    const auto begin = [this] { return Escape(GetDC(), BEGIN_PATH, 0, nullptr, nullptr) > 0; };
    const auto end = [&] { return Escape(GetDC(), END_PATH, sizeof record, &record, nullptr) > 0; };

    // The figures are nested in one outer path. A failure doesn't stop the loop, so that each
    // begin still gets its end; for the same reason the outer end is called before the result is
    // looked at.
    bool sent = begin();
    for (const PATHFIGURE& figure : path.figures) {
        if (figure.shapes.empty()) continue;
        sent &= begin();
        for (const PATHSHAPE& part : figure.shapes)
            sent &= DrawFigure(part.shape);
        sent &= end();
    }
    return end() && sent;
}

bool CGdiDevice::BeginClipPath(GREPATH& path)
{
    if (!state) return false;
    PathBakeTransforms(path);
    return info.caps & DEVCAPS_CLIP_TO_PATH ? ClipByEscape(path) : ClipByRegion(path);
}

bool CGdiDevice::EndClipPath()
{
    if (!state) return false;
    if (info.caps & DEVCAPS_CLIP_TO_PATH) {
        SendClipMode(GetDC(), CLIP_RESTORE);
    } else if (!clipLevels.empty()) {
        // Popping the level deletes its region, so the previous one has to be in force by then.
        SetClipRegion(clipLevels.back().previous);
        state->SelectClipRegion(clipRegion);
        clipLevels.pop_back();
    }
    return true;
}

bool CGdiDevice::ClipByEscape(const GREPATH& path)
{
    // SendPath applies whatever line and fill are set here, so they are replaced before it runs.
    line = GreBlackHairline;
    fill = GreNoFill;
    if (!SendClipMode(GetDC(), CLIP_SAVE)) return false;
    SendPath(path, true);
    // The fill mode goes in the high word: ALTERNATE, which is 1, gives 0x10002.
    return SendClipMode(GetDC(), int32_t(fillMode) << 16 | CLIP_INCLUSIVE);
}

bool CGdiDevice::ClipByRegion(const GREPATH& path)
{
    if (GreSettings.forceSoftwareClipping || info.kind == DEVKIND_METAFILE) return false;
    SHAPELIST polygons;
    if (!PathToOutlines(path, polygons, *this, false) || polygons.shapes.size() != 1) return false;
    // Bands of a page are boxes. Gradients in other shapes have their own way on printers.
    if (info.kind == DEVKIND_PRINTER && !IsUprightBox(polygons.shapes[0].points)) return false;
    const std::vector<POINT>& outline = polygons.shapes[0].points;
    // No two neighbours differ, so all points are the same; an empty outline passes this test too.
    const bool isPoint = std::ranges::adjacent_find(outline, std::not_equal_to()) == outline.end();
    if (isPoint) return false; // as most faces of a small scene are
    const RECT shown = GeoRectOf(GetClipBox());
    UNIQUEREGION region(
        CreatePolygonRgnIn(outline.data(), int(outline.size()), int(fillMode), &shown));
    if (!region) return false;
    // A nested clip can only shrink the one around it.
    if (clipRegion) CombineRgn(region.get(), region.get(), clipRegion, RGN_AND);
    const HRGN previous = clipRegion;
    SetClipRegion(region.get());
    // The level owns the new region and merely remembers the previous handle. Moving the owner
    // leaves the handle itself unchanged, so clipRegion stays valid.
    clipLevels.push_back({previous, std::move(region)});
    return true;
}
