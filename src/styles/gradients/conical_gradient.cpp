// The colour of a point depends on the direction in which it lies from the centre.
#include "styles/gradients/conical_gradient.h"

#include "colour/engine_settings.h"
#include "engine/device/gdi_device.h"
#include "engine/render_context.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"
#include "storage/services/settings.h"
#include "styles/gradients/angle_table.h"
#include "styles/gradients/gradient_definition.h"
#include "styles/gradients/surface_writer.h"

#include <algorithm>
#include <cmath>

namespace
{

// For both sides together.
uint32_t CountColors(const GRADIENTAREA& area)
{
    // Narrow bands ask for more colours. With a known contrast, twice the bands for the shorter
    // side are enough, but no fewer than 32: at a band width of 8, 20 bands give 40 colours, and
    // 50 bands stop at 64.
    const uint32_t wanted = area.bandWidth < 5 ? 128 : area.bandWidth < 13 ? 64 : 32;
    if (area.contrast == 0) return wanted;
    const SIZE extent = GeoRectExtent(area.bounds);
    return std::clamp(uint32_t(2 * area.CountBands(std::min(extent.cx, extent.cy))), 32u, wanted);
}

int32_t GetStartAngle(const GRADIENTDEF& definition)
{
    // Changes the sense of rotation and the zero direction: 0 becomes 900, 900 becomes 0 and 1800
    // becomes 2700. Starting from 4500 instead of 900 keeps the difference positive before the
    // remainder is taken.
    return (4500 - definition.angle % 3600) % 3600;
}

// A colour that stands for nothing: no gradient has both greys and this one.
COLORREF ChooseKey(const GRADIENTDEF& definition)
{
    const auto isGrey = [](const COLORVALUE& color) {
        const COLORVALUE::RGBPARTS rgb = ColorGetRGB(color);
        return rgb.r == rgb.g && rgb.g == rgb.b;
    };
    const bool hasGrey = isGrey(definition.start) || isGrey(definition.end) ||
                         std::ranges::any_of(definition.stops, isGrey, &GRADIENTSTOP::color);
    return hasGrey ? RGB(100, 80, 200) : RGB(100, 100, 100);
}

// Shows what was written, whatever happened meanwhile.
class BandEnd
{
public:
    BandEnd(CDdPixelWriter& writer, POINT origin) : writer(writer), origin(origin) {}
    // A copy would end the same band a second time.
    BandEnd(const BandEnd&) = delete;
    BandEnd& operator=(const BandEnd&) = delete;
    ~BandEnd() { writer.EndBand(origin); }

private:
    CDdPixelWriter& writer;
    const POINT origin;
};

// Pixels by the table of directions. Those beyond its sides share entries, two by two, four by
// four and so on.
class CDirectionPainter final : public CSpanRenderer
{
public:
    // The start angle goes from tenths of a degree to steps of the table, 510 to a turn: 900
    // becomes 127, the half being dropped.
    CDirectionPainter(CDdPixelWriter& writer, const GRADIENTDEF& definition,
                      const GRADIENTAREA& area, const RECT& band)
        : CSpanRenderer(area.isWinding, true), writer(writer), band(band),
          centre(GradientDefGetCentre(definition, area.bounds)),
          start(CAngleTable::kFullTurn * GetStartAngle(definition) / 3600),
          colors(CountColors(area))
    {
        // The writer gets exactly as many colours as FindColor chooses from, so both must use the
        // same count.
        writer.SetColors(GradientDefColorRamp(definition, colors));
    }

private:
    bool EmitSpan(int32_t x1, int32_t x2, int32_t y) override;
    size_t FindColor(int32_t direction, bool isLeft, bool isAbove) const;

    CDdPixelWriter& writer;
    const RECT band; // right and bottom lie outside
    const POINT centre;
    const int32_t start;
    const uint32_t colors;
};

bool CDirectionPainter::EmitSpan(int32_t x1, int32_t x2, int32_t y)
{
    // Distances from the centre are taken in 64 bits, because the centre can lie far outside the
    // band.
    const int64_t first = std::max(x1, band.left) - int64_t(centre.x);
    const int64_t last = std::min(x2, band.right - 1) - int64_t(centre.x);
    const int64_t down = int64_t(y) - centre.y;
    if (first > last) return true;
    int shift = 0;
    // Both axes are halved equally often, which keeps the direction. A distance of 2500 needs a
    // shift of 2: 1250 is still beyond the table, 625 is inside.
    while (std::max({std::abs(first), std::abs(last), std::abs(down)}) >> shift >=
           CAngleTable::kSide)
        ++shift;
    const CAngleTable::RUN* run = CAngleTable::Get().GetRow(int32_t(std::abs(down) >> shift));
    writer.MoveTo({std::max(x1, band.left), y});
    for (int64_t across = first; across <= last; ++across) {
        const auto column = int32_t(std::abs(across) >> shift);
        // Left of the centre the columns fall to 0, and from there they rise, so the run is
        // followed both ways. The runs of a row cover columns 0 to 999 without a gap, which ends
        // both loops.
        while (column > run->last)
            ++run;
        while (column < run->first)
            --run;
        writer.PutPixel(FindColor(run->direction, across < 0, down < 0));
    }
    return true;
}

// The table knows a quarter of the plane; mirroring gives the other three. Then the way from the
// start is folded at half a turn, so that both sides show the same colours. With 128 colours and a
// start of 127, direction 100 at the lower left becomes 155, lies 28 steps away and gets colour
// 14.
size_t CDirectionPainter::FindColor(int32_t direction, bool isLeft, bool isAbove) const
{
    constexpr int32_t kFullTurn = CAngleTable::kFullTurn, kHalfTurn = kFullTurn / 2;
    if (isLeft) direction = kHalfTurn - direction;
    if (isAbove) direction = kFullTurn - direction;
    int32_t away = direction - start;
    if (away < 0) away += kFullTurn;
    if (away >= kHalfTurn) away = kFullTurn - away;
    return std::min(colors * size_t(away) / 256, size_t{colors - 1});
}

} // namespace

// A clip or a painter in software would not be asked.
bool ConicalPaintOnScreen(const GRADIENTDEF& definition, const CRenderContext& context,
                          const GRADIENTAREA& area)
{
    // Without a window behind the device context there are no screen pixels to write, and the
    // caller has to paint in another way.
    const auto* const device = dynamic_cast<const CGdiDevice*>(context.GetDevice());
    const HWND window = device ? WindowFromDC(device->GetDC()) : nullptr;
    if (!window || device->HasClipRegion() || context.GetClipper() ||
        CSettings::GetDword("Rezuro", "DisableDirectXRendering",
                            GreSettings.disableDirectXRendering))
        return false;
    CDdPixelWriter* const writer = DdGetPixelWriter();
    if (!writer) return false;

    RECT place, band;
    GetWindowRect(window, &place);
    const SIZE size = GeoRectExtent(place);
    // The band is cut to the window, counted from its upper left corner. If nothing remains, the
    // answer is true, as there is nothing left to paint by other means either.
    if (!GeoIntersectRect(area.bounds, GeoRectOf(area.clipBox), band) ||
        !GeoIntersectRect(band, {0, 0, size.cx, size.cy}, band) || band.left == band.right ||
        band.top == band.bottom)
        return true;
    if (!writer->BeginBand(band, window)) return false;
    // Made only after BeginBand has succeeded; its destructor runs after the painter is done, also
    // when an exception leaves the function.
    const BandEnd end(*writer, {place.left, place.top});
    // The key has to be laid down before the shapes are painted over it.
    writer->SetKeyAndFill(ChooseKey(definition));
    CDirectionPainter(*writer, definition, area, band)
        .ScanPolygons(area.polygons, band.top, band.bottom - 1);
    return true;
}

// Centre, angle and number of colours come from the same helpers as in CDirectionPainter, so that
// both ways of painting agree.
CConicalGradientRenderer::CConicalGradientRenderer(CRenderContext& context,
                                                   const GRADIENTDEF& definition,
                                                   const GRADIENTAREA& area)
    : CGradientRenderer(context, area, 0), centre(GradientDefGetCentre(definition, area.bounds)),
      startAngle(GetStartAngle(definition)),
      colors(GradientDefColorRamp(definition, CountColors(area)))
{
}

// There are as many wedges as colours: each side shows every second one.
size_t CConicalGradientRenderer::GetColor(size_t wedge) const
{
    // The distance is counted from wedge 0 in either sense. Of 32 colours, wedges 1 and 31 both
    // show number 2, while wedge 16 would reach 32 and is held at 31.
    const size_t count = colors.size();
    return std::min(2 * std::min(wedge, count - wedge), count - 1);
}

// Where bands overlap, the last one also begins, so that it lies under the first.
bool CConicalGradientRenderer::Render()
{
    const RECT& box = area.bounds;
    double reach = 0; // twice as far as needed, so that rounded corners hardly turn the edges
    for (const POINT corner : {POINT{box.left, box.top}, POINT{box.right, box.top},
                               POINT{box.left, box.bottom}, POINT{box.right, box.bottom}})
        reach = std::max(reach, 2.0 * GeoPointDistance(centre, corner));
    // An overlap adds one wedge in front: with 32 colours the numbers run from 31 to 63 instead of
    // 0 to 31.
    const size_t count = colors.size(), first = bandsOverlap ? count - 1 : 0;
    corners.clear();
    for (size_t wedge = first; wedge <= first + count + bandsOverlap; ++wedge) {
        // Half a wedge is taken off, so that wedge 0 has the start direction in its middle and not
        // at its edge.
        const double angle =
            startAngle * M_PI / 1800 + (double(wedge) - 0.5) * 2 * M_PI / double(count);
        corners.push_back({GeoRound(centre.x + reach * std::cos(angle)),
                           GeoRound(centre.y + reach * std::sin(angle))});
    }
    // PaintBands needs an image on one side of the centre only, hence two of them. The row of the
    // centre belongs to the lower one.
    if (reach > 0 && area.takesImages && area.IsWithinReach(GeoPointsBounds(corners))) {
        return DrawImage({box.left, box.top, box.right, GeoSaturate(int64_t{centre.y} - 1)},
                         colors) &&
               DrawImage({box.left, centre.y, box.right, box.bottom}, colors);
    }
    std::vector<COLORVALUE> shown;
    for (size_t wedge = first; wedge < first + count + bandsOverlap; ++wedge)
        shown.push_back(colors[GetColor(wedge % count)]);
    return DrawBands(shown);
}

// Render must have set the corners before. Both edges are included: 3 to 5 gives wedges 3 and 4 as
// one polygon of four points, the centre among them.
POLYLIST CConicalGradientRenderer::GetBands(size_t fromEdge, size_t toEdge) const
{
    POLYLIST fan{{{{centre}}}};
    std::vector<POINT>& points = fan.polygons[0].points;
    points.insert(points.end(), &corners[fromEdge], &corners[toEdge] + 1);
    return fan;
}

// All of the image lies above the centre, or all of it below. From left to right, the wedges turn
// with the clock above it.
void CConicalGradientRenderer::PaintBands(CBandImage& image) const
{
    const auto count = int32_t(colors.size());
    const auto findWedge = [&](int32_t direction) { // in tenths of a degree
        // Rounds to the nearest wedge; the added turn keeps the value positive. With 32 wedges and
        // a start of 900, direction 1800 gives wedge 8 and direction 0 gives wedge 24.
        return (2 * (direction + 3600 - startAngle) * count + 3600) / 7200 % count;
    };
    const bool isAbove = image.GetBox().top < centre.y;
    const int32_t last = findWedge(0);
    for (int32_t wedge = findWedge(1800); wedge != last;) {
        // The right edge of a wedge is its later corner above the centre and its earlier one
        // below. FillToLine wants the upper end first, so corner and centre change places as well.
        const POINT corner = corners[size_t(isAbove ? wedge + 1 : wedge)];
        image.FillToLine(isAbove ? corner : centre, isAbove ? centre : corner,
                         GetColor(size_t(wedge)));
        // Adding count - 1 is one step back that never goes below zero.
        wedge = (wedge + (isAbove ? 1 : count - 1)) % count;
    }
    // The last wedge reaches the right side of the box, so no edge ends it.
    image.FillRest(GetColor(size_t(last)));
}
