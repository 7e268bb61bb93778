// Turns the centre line of a wide line into outlines to be filled with the winding rule: caps,
// joins, curves and dashes.
#pragma once

#include "engine/styles/stroked_line.h"
#include "engine/styles/strokes/stroke_outline.h"
#include "engine/styles/strokes/stroke_pen.h"

class CWideLineStroker : public CStrokeOutline
{
public:
    // Other caps and joins than those that have a name are round. On pixels, a round pen draws
    // lines that are as wide as asked for, in every direction.
    CWideLineStroker(SIZE penSize, ANGLE10 penAngle, uint8_t cap, uint8_t join,
                     uint32_t dashPattern, bool collect, bool onPixels);

    // The points of a closed line end with the first one. Beziers are cubic, each beginning where
    // the last one ended; two or three points at the end make a line or a quadratic. False:
    // EmitPolygon has stopped it. A pixel has so many units; polylines with more than one may have
    // corners, but else they are curves.
    bool Stroke(std::span<const POINT> points, bool closed, bool bezier, int32_t units = 1);

protected:
    static constexpr uint8_t kNoCap = 0xFF; // the line goes on there

    bool IsOnPixels() const { return onPixels; }
    bool HasRoundPen() const { return pen.IsRound(); }

    // The centre of what gets an outline: a line, a dash or a part of one.
    virtual void FollowCentre(std::span<const DPOINT> /*centre*/, uint8_t /*startCap*/,
                              uint8_t /*endCap*/)
    {
    }

    // The tip of a pointed corner, and where it begins on both sides; all are seen from the corner.
    virtual void FollowTip(DPOINT /*corner*/, DPOINT /*before*/, DPOINT /*tip*/, DPOINT /*after*/)
    {
    }

private:
    // Where the outline passes a point within a curve.
    struct CURVERIM {
        DPOINT right; // from the centre; the left one lies opposite
        bool isSharp, isShared;
    };

    // ---- pieces of outlines ----
    STROKEEDGES GetEdges(const STROKEDIRECTION& along) const;
    void DrawCap(DPOINT at, const STROKEDIRECTION& along, bool isStart, uint8_t style);
    void DrawArc(SIDE side, DPOINT at, int32_t from, int32_t to, DPOINT fromEdge, DPOINT toEdge);
    void DrawJoin(DPOINT at, const STROKEDIRECTION& in, const STROKEDIRECTION& out, uint8_t style);
    STROKEDIRECTION DrawPart(uint8_t endCap, bool smooth);
    void MeasureVertices(bool smooth);
    void DrawSeenVertices(bool smooth);
    void DrawVertices(size_t first, size_t end, bool smooth);
    void DrawCurveVertices(size_t first, size_t end);
    void FindCurveRims(size_t first, size_t end);

    // ---- whole lines ----
    void StrokePolyline(bool closed);
    void StrokeCurve(bool closed);

    // ---- dashes ----
    void BeginRuns();
    int64_t GetRunLength(size_t index) const;
    uint8_t GetDashCap() const { return cap == CAP_ROUND ? CAP_ROUND : CAP_FLAT; } // inside
    // Where a line closes. Bounds hold the ends of its dashes.
    uint8_t GetSeamCap() const { return IsMeasuring() && !runs.empty() ? cap : kNoCap; }
    void Follow(bool smooth);
    void MeasureDashes(uint8_t endCap);

    // How far caps and round joins reach at most; square caps have corners. Then the line's own
    // joins, which may have tips.
    double GetReach() const { return 1.5 * pen.GetRadius() + 1; }
    double GetJoinReach() const;

    const CStrokePen pen;
    const uint8_t cap, join;
    const std::span<const uint8_t> runs; // of the dash pattern; empty: solid

    const bool onPixels;
    bool isStraight = false;               // and on pixels: the pen finds its edges
    bool isFine = false;                   // a polyline between pixels, drawn as a curve
    bool isDashed = false, isWhole = true; // all of it shows
    size_t run = 0;                        // even ones are drawn
    double runLeft = 0;
    std::vector<DPOINT> line;     // its points
    std::vector<DPOINT> vertices; // of the polyline, or of one segment of the curve
    std::vector<DPOINT> part;     // of the line, or of the dash, that is still to be drawn
    uint8_t partCap = CAP_FLAT;   // at its start
    std::vector<CURVERIM> rims;   // of the points that are being drawn, from the first on
};
