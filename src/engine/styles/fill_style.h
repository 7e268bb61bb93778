// The family of fills: what paints the inside of closed shapes.
#pragma once

#include "engine/styles/style.h"
#include "geometry/geometry_types.h"

#include <memory>

class CLineStyle;
class CRenderContext;
struct CRaster;

enum FILLKIND : uint32_t {
    FILL_TILED = 0,
    FILL_SOLID = 2,
    FILL_HATCH = 3,
    FILL_PATTERN = 4,
    FILL_GRADIENT = 5,
    FILL_NONE = 6
};
enum FILLRULE : uint32_t { FILLRULE_ALTERNATE = 1, FILLRULE_WINDING = 2 };

// A hatch that output devices have themselves.
struct DEVICEHATCH {
    static constexpr uint32_t kNone = 6;
    uint32_t style = kNone; // 0 horizontal, 1 vertical, 2 and 3 diagonal, 4 and 5 crosses of these
    bool opaque = false;    // its second colour lies under the lines
};

// The weight of a fill that paints a shape in many lines or colours.
inline constexpr uint32_t kElaborateFill = 100;

class CFillStyle : public CStyle
{
public:
    CFillStyle(uint32_t kind, uint32_t rule) : CStyle(kind), rule(rule) {} // FILLKIND, FILLRULE

    // Shapes come in device coordinates, and tell how the fill lies in them. What it covers may
    // differ by a pixel here and there: it is what the device fills with one colour.
    virtual bool FillShapes(CRenderContext&, const SHAPELIST& /*shapes*/,
                            const SHAPELIST& /*covered*/)
    {
        return true;
    }
    virtual std::unique_ptr<CFillStyle> Clone() const = 0;
    virtual bool IsEqual(const CFillStyle& other) const;
    // The swatch: a rectangle in device coordinates, which holds model coordinates afterwards.
    virtual void FillRect(CRenderContext& context, RECT& box, CLineStyle* line);
    virtual DEVICEHATCH GetDeviceHatch() const { return {}; }
    // An image that output devices repeat pixel for pixel, whatever the view. Null: none.
    virtual const CRaster* GetDevicePattern() const { return nullptr; }

    uint32_t GetChunkSize() const override { return CStyle::GetChunkSize() + sizeof(uint16_t); }
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override;

    uint32_t rule; // also the device's polygon fill mode

protected:
    // The swatch of a fill whose own measures would show too small or too large.
    void FillZoomedRect(CRenderContext& context, RECT& box, CLineStyle* line, double zoom);
    bool WriteRecordBody(CDocStream& stream) const override;
};
