// The family of line ends: what is drawn at both ends of open lines.
#pragma once

#include "engine/styles/style.h"
#include "geometry/geometry_types.h"

#include <memory>

class CLineStyle;
class CRenderContext;

enum LINEENDKIND : uint32_t {
    LINEEND_SYMBOLS = 0, // arrowheads that are symbols
    LINEEND_NONE = 1,
    LINEEND_ARROWHEADS = 2
};

class CLineEndStyle : public CStyle
{
public:
    explicit CLineEndStyle(uint32_t kind) : CStyle(kind) {} // LINEENDKIND

    virtual std::unique_ptr<CLineEndStyle> Clone() const = 0;
    virtual bool IsEqual(const CLineEndStyle& other) const { return kind == other.kind; }
    // By how much the line is to be shortened at its start and end.
    virtual bool GetShortening(CRenderContext&, const LINEENDS&, const CLineStyle&, int32_t& start,
                               int32_t& end)
    {
        start = end = 0;
        return true;
    }
    virtual bool Draw(CRenderContext&, const LINEENDS&, const CLineStyle&, bool /*shortened*/)
    {
        return true;
    }
};
