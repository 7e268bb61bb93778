// Families of parallel lines inside shapes, over a background or without one.
#pragma once

#include "engine/styles/fill_style.h"

#include <vector>

struct HATCHLINE { // one family
    static constexpr uint32_t kCustom = 6;

    // 0 horizontal, 1 vertical, 2 down and 3 up to the right, 4 both of the first, 5 both of the
    // others: twelve an inch on the device, whatever the view. Or kCustom, and then the rest
    // counts.
    uint32_t style = 0;
    int16_t angle = 0;
    uint32_t spacing = 0, penWidth = 0, offset = 0; // document units; a pen of 0 is a hairline
    uint32_t dashPattern = 0;

    bool operator==(const HATCHLINE&) const = default;
};

class CHatchFill final : public CFillStyle
{
public:
    CHatchFill() : CFillStyle(FILL_HATCH, FILLRULE_ALTERNATE) {}
    explicit CHatchFill(uint32_t style) : CHatchFill() { lines.push_back({.style = style}); }

    bool FillShapes(CRenderContext& context, const SHAPELIST& shapes,
                    const SHAPELIST& covered) override;
    void FillRect(CRenderContext& context, RECT& box, CLineStyle* line) override;
    // Without lines it has no background either.
    DEVICEHATCH GetDeviceHatch() const override
    {
        return {GetHatchStyle(), isOpaque && !lines.empty()};
    }
    uint32_t GetHatchStyle() const;     // that all families have; else kCustom
    bool SetHatchStyle(uint32_t style); // one family; false for kCustom, which needs more

    std::unique_ptr<CFillStyle> Clone() const override;
    bool IsEqual(const CFillStyle& other) const override;
    const COLORVALUE& GetColor1() const override { return lineColor; }
    const COLORVALUE& GetColor2() const override { return background; }
    bool SetColor1(const COLORVALUE& value) override;
    bool SetColor2(const COLORVALUE& value) override;
    uint32_t GetDrawWeight() const override;
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override;

    uint32_t GetSpacing(const HATCHLINE& line) const; // in force, at least 1
    uint32_t GetPenWidth(const HATCHLINE& line) const;

    std::vector<HATCHLINE> lines;
    COLORVALUE lineColor = GreBlack, background = GreWhite;
    bool isOpaque = true;       // the background is painted under the lines
    bool isInModelSpace = true; // own families follow the symbol's transform; else the page alone
    uint32_t spacingScale = 100, widthScale = 0; // percent
    uint32_t defaultWidth = 352;                 // of a pen of 0 once the width scale is 2 or more

private:
    bool WriteRecordBody(CDocStream& stream) const override;
};
