// The family of fills: what paints the inside of closed shapes. Styles are values; their holders
// own them, clone them on assignment and compare them with IsEqual.
#pragma once

#include "engine/colour/colour_value.h"
#include "geometry/geometry_types.h"

#include <memory>

class CLineStyle;
class CRenderContext;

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

class CFillStyle
{
public:
    CFillStyle(uint32_t kind, uint32_t rule) : kind(kind), rule(rule) {}
    virtual ~CFillStyle() = default;

    // Shapes come in device coordinates.
    virtual bool FillShapes(CRenderContext& context, const SHAPELIST& shapes);
    virtual std::unique_ptr<CFillStyle> Clone() const = 0;
    virtual bool IsEqual(const CFillStyle& other) const;
    // The swatch: a rectangle in device coordinates, which holds model coordinates afterwards.
    virtual void FillRect(CRenderContext& context, RECT& box, CLineStyle* line);
    virtual const COLORVALUE& GetColor1() const { return GreWhite; }
    virtual const COLORVALUE& GetColor2() const { return GreWhite; }
    virtual bool SetColor1(const COLORVALUE&) { return false; }
    virtual bool SetColor2(const COLORVALUE&) { return false; }
    virtual DEVICEHATCH GetDeviceHatch() const { return {}; }

    virtual uint32_t GetChunkSize() const { return 4; }
    virtual bool ReadChunk(CChunkStream& stream); // the kind has been read
    virtual bool WriteChunk(CChunkStream& stream) const;
    virtual bool ReadRecord(CDocStream& stream); // inside the record, after the kind
    virtual bool WriteRecord(CDocStream& stream) const;

    const uint32_t kind; // FILLKIND
    uint32_t rule;       // FILLRULE, also the device's polygon fill mode

protected:
    CFillStyle(const CFillStyle&) = default;
};
