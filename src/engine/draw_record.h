// One fill-and-stroke pass over a list of shapes.
#pragma once

#include "engine/fine_lines.h"
#include "engine/recorded_path.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/stroked_line.h"

#include <memory>

struct DRAWREC {
    bool StrokeShapes(CRenderContext& context) const
    {
        if (fineLines.empty()) return line->StrokeShapes(context, *shapes);
        return static_cast<CStrokedLine*>(line)->StrokeShapes(context, *shapes, fineLines);
    }

    SHAPELIST* shapes = nullptr; // in device pixels once prepared; null for text
    GREPATH* path = nullptr;     // the same figures as recorded, for the device to draw itself
    CFillStyle* fill = nullptr;
    CLineStyle* line = nullptr;             // the context's, or the one below
    std::unique_ptr<CLineStyle> fittedLine; // made for the device
    FINELINES fineLines;                    // of a wide one, for some or all of the shapes
    uint32_t native = 0;                    // answer of CanDrawNatively
};

// What fills know of the shapes that are being drawn: CRenderContext::GetShapeBounds.
class BoundsLevel
{
public:
    BoundsLevel(std::vector<RECT>& stack, const RECT& box) : stack(stack) { stack.push_back(box); }
    BoundsLevel(const BoundsLevel&) = delete;
    BoundsLevel& operator=(const BoundsLevel&) = delete;
    ~BoundsLevel() { stack.pop_back(); }

private:
    std::vector<RECT>& stack;
};
