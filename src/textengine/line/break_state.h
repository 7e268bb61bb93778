// What the steps of breaking one line share. The walk over the cells adds up what the line holds,
// keeps a copy wherever the line may end, and goes back to the best of them.
#pragma once

#include "textengine/arithmetic.h"
#include "textengine/content/character_codes.h"
#include "textengine/engine_instance.h"
#include "textengine/line/glyph_metrics.h"
#include "textengine/line/line_breaker.h"

#include <vector>

struct TESPACES { // word spaces at their narrowest, as the style has them, and at their widest
    int64_t minimum = 0, normal = 0, maximum = 0;

    TESPACES& operator+=(const TESPACES& more)
    {
        minimum += more.minimum;
        normal += more.normal;
        maximum += more.maximum;
        return *this;
    }
};

// A line that ends here. Spaces at its end belong to it, but not to its width.
struct TEBREAK {
    TEBREAKKIND kind = TE_BREAK_WORD;
    int32_t cell = 0; // the one behind it
    size_t run = 0;   // in force there
    int64_t glyphWidth = 0;
    TESPACES spaces;
    int32_t spaceCount = 0, trailingSpaces = 0;
    int32_t glyphCount = 0; // without spaces of any kind
    int32_t fillCount = 0;

    int64_t Width() const { return glyphWidth + spaces.normal; }
    bool IsInWord() const { return kind == TE_BREAK_HYPHENATE || kind == TE_BREAK_HYPHEN; }
};

struct TELINESTYLE { // of a run that the line has reached
    TESTYLE* style = nullptr;
    TESPACES space;
    int32_t fontSize = 0, lineHeight = 0, hyphenWidth = 0;
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    uint16_t alignment = 0;
    bool breaksAnywhere = false, isAnnotation = false;
};

struct TEBREAKSTATE {
    TEINSTANCE& te;
    TENODE& node;
    TELINESLOT& slot;
    int32_t first;   // cell of the line
    size_t firstRun; // in which it starts

    TEBREAK now{};      // the line so far
    TESPACES pending{}; // spaces since the last word; they count when another follows
    std::vector<TEBREAK> candidates{}; // the newest last
    std::vector<TELINESTYLE> styles{}; // from the first run on

    int32_t start = 0; // the first cell behind an initial letter
    int64_t width = 0; // between the indents
    int64_t leftIndent = 0;
    uint16_t alignment = 0;
    bool mayHyphenate = true;
    bool tearsWord = false; // between any two letters
    TECROWD crowd = TE_CROWD_NONE;
    bool heedsCrowd = false;
    bool sawIndentMark = false;
    int64_t inkStart = 0; // how far em spaces of negative width move text back
    int64_t smallWidth = 0, overhang = 0, overTop = 0; // of small letters over others
    int32_t letterSpacing = 0;

    const TELINESTYLE& StyleOf(size_t run); // measures it when the line meets it first
    const TELINESTYLE& Style() { return StyleOf(now.run); }
    int32_t NextRunStart() const;
    void EnterRuns(); // that begin at the current cell or before it
    void Record(TEBREAKKIND kind);
    bool IsAnnotation(); // small letters run here, with one of full size behind them

    // Whether the line may be justified, and whether its end shows a hyphen.
    bool IsJustified() const { return (alignment & TE_ALIGN_KIND) == TE_ALIGN_JUSTIFY; }
    bool IsFinite() const { return slot.width < TE_UNBOUNDED && !(alignment & TE_ALIGN_FREE); }
    bool IsHyphenated() const { return now.kind == TE_BREAK_HYPHENATE; }
};

inline int32_t TeCellWidth(const TELINESTYLE& style, const TECELL& cell)
{
    if (cell.flags & TE_CELL_OVER) return 0;
    if (cell.code == TE_CH_EMSPACE) return TeEmToUnits(style.fontSize, cell.width);
    return cell.code == TE_CH_SPACE ? TeSaturate(style.space.normal) : cell.width;
}

// ---- the steps ----
void TeSetUpLine(TEBREAKSTATE& state, const TEBLOCK& block, TEPARAGRAPHFLOW& flow);
void TeChooseBreak(TEBREAKSTATE& state);              // goes back to the best end of the line
void TeAlignLine(TEBREAKSTATE& state, uint16_t kind); // centre, left or right
void TeJustifyLine(TEBREAKSTATE& state);
