// Both store their points as an array. Behind that, a ribbon has the vector across it and a block
// 0x1070: u16 ends joined, u16 dash style, double width, dash unit, shortest dash.
#include "scene3d/geometry/line_geometry.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "geometry/points/rounding.h"
#include "scene3d/model/node_archive.h"
#include "scene3d/render/face_emission.h"
#include "scene3d/render/face_list.h"

#include <array>
#include <string_view>

namespace
{

// One character for each dash unit. They begin with a dash and end with a gap.
constexpr std::string_view kDashes[] = {
    "11110",
    "10",
    "1111010",
    "111101010",
    "110",
    "11010",
    "1100",
    "111100",
    "1111110",
    "11111100",
    "111111110",
    "1111111100",
    "111111110000",
    "111100100",
    "111111010",
    "11111111010",
    "111111110110",
    "11111111001100",
    "111111111111000000",
    "11110010100",
    "11111101010",
    "1111110110110",
    "111111110010100",
    "111111110110110",
    "111111110011001100",
    "11111111001110011100",
    "11110101010",
    "1111001010100",
    "1111110101010",
    "111111011010110",
    "1111110110110110",
    "1111111110101010",
    "111111111001010100",
    "11111111101110101110",
    "111101111010",
    "1011011110",
    "1011011110111111110",
    "1111011010",
    "1111111101111011010",
    "10111101111010",
    "1011011110110",
    "1011010111010110",
    "1011000111001101111000101110111111000",
};

constexpr double kMostUnits = 100'000; // in one segment; a longer one is solid

} // namespace

// ---- ribbons ----

struct CS3dLineGeometry::PEN { // as it goes along the line
    S3DRENDERSTATE& state;
    VEC3F across; // from the middle to the border; 0: thinner than a pixel
    std::string_view dashes;
    // Place in the pattern; it carries on from one segment to the next.
    size_t next = 0;
    bool isDown = false;

    // Moves next past a run of equal characters, round the end of the pattern if need be: "11010"
    // gives 2, 1, 1 and 1, then 2 again. The pattern must not be empty and must hold both
    // characters, or the loop would never end.
    double TakeRun() // dashes and gaps by turns; answers the length in units
    {
        const char kind = dashes[next];
        size_t count = 0;
        for (; dashes[next] == kind; next = (next + 1) % dashes.size())
            ++count;
        isDown = kind == '1';
        return double(count);
    }

    bool Draw(const VEC3F& side, const VEC3F& from, const VEC3F& to) const
    {
        // With no width both borders fall together, and the first two points alone make a line.
        const bool isThin = across == kS3dZero;
        const std::array<VEC3F, 4> ribbon{S3dVecAdd(from, across), S3dVecAdd(to, across),
                                          S3dVecSubtract(to, across), S3dVecSubtract(from, across)};
        const VEC3F normal = S3dVecCross(side, S3dVecSubtract(from, to));
        return S3dEmitPrimitive(state, {std::span(ribbon).first(isThin ? 2 : 4), normal, true}) &&
               state.context.ContinueDrawing();
    }
};

bool CS3dLineGeometry::GetBounds(S3DBOUNDS& bounds) const
{
    if (points.empty()) return false;
    // S3dBoundsFromPoints keeps the middle, so what the caller left there is cleared first.
    bounds = {};
    S3dBoundsFromPoints(bounds, points);
    // The ribbon may lean any way, so half its width is added on all axes; the box can be larger
    // than needed but not smaller.
    const VEC3F reach = S3dVecScale(form.width / 2, kS3dOne);
    bounds.minimum = S3dVecSubtract(bounds.minimum, reach);
    bounds.maximum = S3dVecAdd(bounds.maximum, reach);
    return true;
}

bool CS3dLineGeometry::Render(S3DRENDERSTATE& state)
{
    if (state.mode < S3DMODE_BOXES || points.size() < 2) return false;
    VEC3F pixel, direction = side;
    S3dUnprojectToObject(state, std::array{POINT{1, 1}}, true, &pixel);
    S3dVecNormalize(direction);
    PEN pen{state, {}, {}};
    // A width below a pixel leaves across at 0, and Draw then makes a plain line.
    if (form.width >= std::max(std::fabs(pixel.x), std::fabs(pixel.y)))
        pen.across = S3dVecScale(form.width / 2, direction);
    // Styles count from 1, so style 2 takes kDashes[1], "10". Style 0, one past the table or a
    // unit of 0 leaves the pattern empty, which means solid.
    if (form.dashStyle >= 1 && form.dashStyle <= std::size(kDashes) && form.dashUnit > 0)
        pen.dashes = kDashes[form.dashStyle - 1];
    for (size_t i = 1; i < points.size(); ++i) {
        if (!DrawSegment(pen, points[i - 1], points[i])) return false;
    }
    return !form.joinsEnds || DrawSegment(pen, points.back(), points.front());
}

// What is left of a dash at the end of a segment isn't carried over.
bool CS3dLineGeometry::DrawSegment(PEN& pen, const VEC3F& from, const VEC3F& to) const
{
    const VEC3F way = S3dVecSubtract(to, from);
    const double length = std::sqrt(S3dVecDot(way, way));
    // The limit bounds the number of turns of the loop below, as a run is at least one unit long.
    // The negated test also catches a length that isn't a number.
    if (pen.dashes.empty() || !(length <= form.dashUnit * kMostUnits))
        return pen.state.budget.TakeFaces(1) && pen.Draw(side, from, to);
    // Too short for even the shortest dash: nothing shows, but the line goes on.
    if (length < form.shortest) return true;
    // With "110", a unit of 10 and a length of 45, dashes go from 0 to 20 and from 30 to 45, where
    // the last is cut by 5. The next segment then begins with the gap.
    for (double start = 0, run; start < length; start += run) {
        run = pen.TakeRun() * form.dashUnit;
        const double shown = std::min(run, length - start);
        // Gaps use up the budget too.
        if (!pen.state.budget.TakeFaces(1)) return false;
        if (pen.isDown && shown >= form.shortest &&
            !pen.Draw(side, S3dVecLerp(from, to, start / length),
                      S3dVecLerp(from, to, (start + shown) / length)))
            return false;
    }
    return true;
}

bool CS3dLineGeometry::Read(CS3dArchive& archive)
{
    CChunkStream& stream = archive.stream;
    uint16_t joinsEnds = 0;
    // The values come in the order in which Write puts them. A failure midway leaves those already
    // read in place.
    if (!S3dReadPointArrayChunk(archive, points) || !S3dReadVectorChunk(archive, side) ||
        !archive.ReadBegin() || !stream.ReadValue(joinsEnds) || !stream.ReadValue(form.dashStyle) ||
        !stream.ReadValue(form.width) || !stream.ReadValue(form.dashUnit) ||
        !stream.ReadValue(form.shortest))
        return false;
    form.joinsEnds = joinsEnds != 0;
    return true;
}

bool CS3dLineGeometry::Write(CS3dArchive& archive)
{
    constexpr uint32_t toldSize = 0; // of 28 bytes
    CChunkStream& stream = archive.stream;
    return S3dWritePointArrayChunk(archive, points) && S3dWriteVectorChunk(archive, side) &&
           archive.WriteBegin(S3DKIND_LINE, toldSize) &&
           stream.WriteValue(uint16_t(form.joinsEnds)) && stream.WriteValue(form.dashStyle) &&
           stream.WriteValue(form.width) && stream.WriteValue(form.dashUnit) &&
           stream.WriteValue(form.shortest);
}

// ---- segments ----

bool CS3dSegmentsGeometry::GetBounds(S3DBOUNDS& bounds) const
{
    if (points.empty()) return false;
    bounds = {};
    S3dBoundsFromPoints(bounds, points);
    return true;
}

bool CS3dSegmentsGeometry::Render(S3DRENDERSTATE& state)
{
    if (state.mode == S3DMODE_ESTIMATE) return EstimateSize(state);
    // Points go in pairs, each counting as one face; an odd one at the end is left out.
    if (points.empty() || state.mode < S3DMODE_BOXES || !state.budget.TakeFaces(points.size() / 2))
        return false;
    state.drawsAtOnce = true;
    std::vector<VEC3F> camera(points.size());
    S3dXformPoints(points, S3dMatMultiply(state.place.matrix, state.camera.GetViewMatrix()),
                   camera.data());
    // Project overwrites its points, but IsAhead below needs them as they were before, so both
    // lists are kept.
    std::vector<VEC3F> screen = camera;
    state.camera.Project(screen, state.viewport);
    const auto round = [](const VEC3F& p) { return POINT{GeoRound(p.x), GeoRound(p.y)}; };
    // A segment with either end not ahead of the camera is left out whole rather than cut.
    for (size_t i = 1; i < points.size(); i += 2) {
        if (state.camera.IsAhead(camera[i - 1]) && state.camera.IsAhead(camera[i]) &&
            !S3dDrawSegment(state, round(screen[i - 1]), round(screen[i])))
            return false;
    }
    return true;
}

// Segments have no faces, so their points alone count.
bool CS3dSegmentsGeometry::EstimateSize(S3DRENDERSTATE& state)
{
    *state.estimate = {uint32_t(sizeof(VEC3F) * points.size()), 0, uint32_t(points.size())};
    return true;
}

bool CS3dSegmentsGeometry::Read(CS3dArchive& archive)
{
    return S3dReadPointArrayChunk(archive, points);
}

bool CS3dSegmentsGeometry::Write(CS3dArchive& archive)
{
    return S3dWritePointArrayChunk(archive, points);
}

// ---- the shape ----

bool CS3dLineShape::Render(S3DRENDERSTATE& state)
{
    CS3dLineAttribute* const own = GetLineAttribute();
    // Set before the geometry renders; a shape without a line attribute or a style in it gets
    // GreNoLine.
    const StyleGuard line(state.context.line, own && own->GetStyle() ? own->GetStyle() : GreNoLine);
    // While estimating, the widest pen met so far is kept in the state.
    if (state.mode == S3DMODE_ESTIMATE &&
        S3dGetPenSize(*state.context.line) > S3dGetPenSize(*state.widestLine))
        state.widestLine = state.context.line.Get();
    // Counted before rendering, so that SetLine learns where this shape's faces begin.
    const size_t firstFace = state.polygons ? state.polygons->GetCount() : 0;
    const bool isDone = GetGeometry() && GetGeometry()->Render(state);
    // Done even when rendering stopped early, as some faces may be in the list by then.
    if (state.polygons) state.polygons->SetLine(firstFace, own);
    return isDone;
}
