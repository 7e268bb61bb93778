// The wide line: its outline is built by the wide-line stroker and painted with a fill.
#pragma once

#include "engine/fine_lines.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_style.h"

// The low three bits of a line's options hold one of these, and the options are stored as they
// stand, so renumbering them would change the ends of lines already saved.
enum LINECAP : uint8_t { CAP_ROUND = 0, CAP_FLAT = 1, CAP_SQUARE = 2 };
enum LINEJOIN : uint8_t { JOIN_ROUND = 0, JOIN_BEVEL = 1, JOIN_MITER = 2 };

class CStrokedLine final : public CLineStyle
{
public:
    CStrokedLine() : CLineStyle(LINE_STROKED) {}
    CStrokedLine(const CStrokedLine& other);
    std::unique_ptr<CLineStyle> Clone() const override;
    bool IsEqual(const CLineStyle& other) const override;
    bool StrokeShapes(CRenderContext& context, const SHAPELIST& shapes) override
    {
        return StrokeShapes(context, shapes, {});
    }
    // Pairs each fine line with the shape of the same index; shapes beyond the end of the list, or
    // with an empty entry, are stroked from their own points. Answers false as soon as the drawing
    // is to end, and leaves out the shapes that remain.
    bool StrokeShapes(CRenderContext& context, const SHAPELIST& shapes, const FINELINES& fineLines);
    bool LiesUnderFill() const override { return options & kLiesUnderFill; }
    // Only mitered joins reach out: a pen of 10 by 4 gives 90, nine times its larger side, and
    // other joins give 0.
    int32_t GetTipReach() const override;
    void RemoveDashes() override { dashPattern = 0; }
    const CFillStyle* GetFill() const override { return fill.get(); }
    void SetFill(const CFillStyle& other) override { fill = other.Clone(); }
    // Null means that this line fits as it is. Otherwise the answer is a copy with a mapped pen, a
    // hairline, or no line at all where a pen that thin has an empty fill.
    std::unique_ptr<CLineStyle> FitToDevice(const COORDMAP& map,
                                            const COutputDevice* metafile) const override;
    const COLORVALUE& GetColor1() const override;
    const COLORVALUE& GetColor2() const override;
    // Without a fill, the line first gets its own copy of the black one, so that the shared black
    // stays as it is.
    bool SetColor1(const COLORVALUE& value) override;
    bool SetColor2(const COLORVALUE& value) override;
    const CStyle* GetColorSource() const override { return fill ? fill->GetColorSource() : this; }
    uint32_t GetDrawWeight() const override
    {
        constexpr uint32_t stroke = 10;
        return stroke + (fill ? fill->GetDrawWeight() : 0);
    }
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool ReadChunkBody(CChunkStream& stream, bool hasFill); // behind the flag that tells
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override;

    uint8_t GetCap() const { return options & 7; }
    // Options of 0x51 give cap 1, flat, and join 2, a miter, and the line scales with its object.
    uint8_t GetJoin() const { return options >> 3 & 7; }
    bool ScalesWithObject() const { return options & kScalesWithObject; }

    static constexpr uint8_t kScalesWithObject = 0x40, kLiesUnderFill = 0x80;

    std::unique_ptr<CFillStyle> fill; // null: black
    SIZE penSize{0, 0};   // document units in a symbol's style, device units while stroking
    int16_t penAngle = 0; // tenths of a degree
    uint32_t dashPattern = 0;
    uint8_t options = 0; // bits 0-2 cap, 3-5 join, 6 scales with the object, 7 under the fill

private:
    bool WriteRecordBody(CDocStream& stream) const override;
    // False for a tiled fill too, which is then written as if there were none, so that the line is
    // black when read back.
    bool HasStoredFill() const;
};
