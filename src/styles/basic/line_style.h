// The family of lines: what strokes the outlines of shapes.
#pragma once

#include "geometry/geometry_types.h"
#include "styles/basic/style.h"

#include <memory>

class CRenderContext;

enum LINEKIND : uint32_t { LINE_SOLID = 2, LINE_STROKED = 4, LINE_NONE = 5 };

class CLineStyle : public CStyle
{
public:
    explicit CLineStyle(uint32_t kind) : CStyle(kind) {} // LINEKIND

    virtual std::unique_ptr<CLineStyle> Clone() const = 0;
    virtual bool IsEqual(const CLineStyle& other) const { return kind == other.kind; }
    // Shapes come in device coordinates.
    virtual bool StrokeShapes(CRenderContext& context, const SHAPELIST& shapes) = 0;
    virtual bool LiesUnderFill() const { return false; }
};
