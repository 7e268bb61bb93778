// The thin line: one device pixel wide, of one colour, solid or dashed.
#pragma once

#include "engine/styles/line_style.h"

class CSolidLine final : public CLineStyle
{
public:
    explicit CSolidLine(uint32_t dashPattern = 0, const COLORVALUE& color = GreBlack)
        : CLineStyle(LINE_SOLID), color(color), dashPattern(dashPattern)
    {
    }
    bool IsPlain() const override { return true; }
    std::unique_ptr<CLineStyle> Clone() const override;
    bool IsEqual(const CLineStyle& other) const override;
    bool StrokeShapes(CRenderContext& context, const SHAPELIST& shapes) override;
    const COLORVALUE& GetColor1() const override { return color; }
    const COLORVALUE& GetColor2() const override { return color; }
    bool SetColor1(const COLORVALUE& value) override;
    bool SetColor2(const COLORVALUE& value) override { return SetColor1(value); }
    void RemoveDashes() override { dashPattern = 0; }
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override;

    COLORVALUE color;
    uint32_t dashPattern;      // 0 and 44 and above: solid
    int32_t recordedWidth = 0; // in a metafile, which may be played larger; never stored

private:
    bool WriteRecordBody(CDocStream& stream) const override;
};

// Whether this is a thin line with a dash pattern.
inline bool LineIsDashed(const CLineStyle& line)
{
    return line.kind == LINE_SOLID && static_cast<const CSolidLine&>(line).dashPattern != 0;
}
