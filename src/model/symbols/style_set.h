// The five styles that a symbol, a layer or a page owns, each of them optional. A set is a value:
// its copy owns styles of its own.
#pragma once

#include "engine/styles/effect_style.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_end_style.h"
#include "engine/styles/line_style.h"
#include "engine/text/font_record.h"

#include <memory>

enum STYLESLOT : uint32_t {
    STYLE_LINE = 0x01,
    STYLE_LINE_END = 0x02,
    STYLE_FILL = 0x04,
    STYLE_EFFECT = 0x08,
    STYLE_FONT = 0x10,
    STYLE_ALL = 0x1F
};

// A copy of a style that may be missing.
template <class Style> std::unique_ptr<Style> StyleCopy(const Style* style)
{
    return style ? style->Clone() : nullptr;
}
inline std::unique_ptr<FONTREC> StyleCopy(const FONTREC* font)
{
    return font ? std::make_unique<FONTREC>(*font) : nullptr;
}

struct STYLESET {
    std::unique_ptr<CLineStyle> line;
    std::unique_ptr<CLineEndStyle> lineEnd;
    std::unique_ptr<CFillStyle> fill;
    std::unique_ptr<CEffectStyle> effect;
    std::unique_ptr<FONTREC> font;

    STYLESET() = default;
    STYLESET(STYLESET&&) = default;
    STYLESET& operator=(STYLESET&&) = default;
    STYLESET(const STYLESET& other)
        : line(StyleCopy(other.line.get())), lineEnd(StyleCopy(other.lineEnd.get())),
          fill(StyleCopy(other.fill.get())), effect(StyleCopy(other.effect.get())),
          font(StyleCopy(other.font.get()))
    {
    }

    bool IsEmpty() const { return !line && !lineEnd && !fill && !effect && !font; }
    uint32_t GetDrawWeight() const // what they add to that of the symbol
    {
        return (line ? line->GetDrawWeight() : 0) + (lineEnd ? lineEnd->GetDrawWeight() : 0) +
               (fill ? fill->GetDrawWeight() : 0) + (effect ? effect->GetDrawWeight() : 0);
    }
    bool IsEqualButEffect(const STYLESET& other) const;
};
