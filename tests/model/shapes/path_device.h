// A device that draws everything itself and notes what it is asked for.
#pragma once

#include "engine/device/output_device.h"
#include "engine/recorded_path.h"
#include "geometry/point_text.h"

// Collects the drawing calls as one line of text that a test compares and clears between shapes.
// Whole shapes arrive through DrawShapes, paths through DrawPath, and both describe their parts
// with Note.
class CPathDevice : public COutputDevice
{
public:
    uint32_t CanDrawNatively(const CFillStyle*, const CLineStyle*, bool) override
    {
        return NATIVE_FILL | NATIVE_LINE;
    }
    bool DrawShapes(const SHAPELIST& shapes) override
    {
        for (const SHAPEREC& shape : shapes.shapes)
            Note(shape);
        return true;
    }
    bool DrawPath(GREPATH& path) override
    {
        // The bracket opens before the figures are noted, so calls is no longer empty and Note
        // puts a space before the first part.
        calls += path.mode & PATH_FILLED ? "(closed path" : "(path";
        for (const PATHFIGURE& figure : path.figures) {
            for (const PATHSHAPE& part : figure.shapes)
                Note(part.shape);
        }
        calls += ")";
        return true;
    }

    std::string calls;

private:
    void Note(const SHAPEREC& shape)
    {
        // Indexed directly by shape.kind, so the order must stay that of the kind values.
        static constexpr const char* kinds[] = {"arc",      "bezier",  "curve", "ellipse",
                                                "polyline", "bspline", "rect",  "roundrect"};
        if (!calls.empty()) calls += ' ';
        calls += std::string(shape.closed ? "closed " : "") + kinds[shape.kind];
        if (shape.splineMode) calls += '/' + std::to_string(shape.splineMode);
        // A shape without points is told by its box, others by x alone: {1,2},{30,4} becomes
        // "1,30".
        calls += ' ' + (shape.points.empty() ? RectText(shape.box) : "");
        for (const POINT& point : shape.points)
            calls += std::to_string(point.x) + (&point == &shape.points.back() ? "" : ",");
    }
};
