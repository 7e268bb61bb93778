// The family of lines: what strokes the outlines of shapes.
#pragma once

#include "engine/styles/style.h"
#include "geometry/geometry_types.h"

#include <memory>

class CFillStyle;
class COORDMAP;
class COutputDevice;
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
    bool IsWide() const { return !IsNone() && !IsPlain(); }
    // How far a sharp corner reaches at most, whatever pixels show it.
    virtual int32_t GetTipReach() const { return 0; }
    virtual void RemoveDashes() {}
    virtual const CFillStyle* GetFill() const { return nullptr; } // what paints a wide line
    virtual void SetFill(const CFillStyle&) {}
    // A wide line as the device shows it: a hairline when its pen is under two pixels, else a copy
    // whose pen is measured in pixels. Null when the line serves as it is. Who plays a metafile has
    // other pixels, so that lines keep their width in one; the device is null for all others.
    virtual std::unique_ptr<CLineStyle> FitToDevice(const COORDMAP&,
                                                    const COutputDevice* /*metafile*/) const
    {
        return nullptr;
    }
};
