// All that the engine asks and tells. It knows no fonts, styles, files or screens: whoever uses it
// derives a host and answers. Lengths are in the units of the font size.
#pragma once

#include "textengine/engine_types.h"

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>

enum : uint16_t { // alignment of a paragraph
    TE_ALIGN_CENTRE = 0,
    TE_ALIGN_LEFT = 1,
    TE_ALIGN_RIGHT = 2,
    TE_ALIGN_JUSTIFY = 3,
    TE_ALIGN_KIND = 0x000F,
    TE_ALIGN_LAST_LINE = 0x0010,  // the last line of a justified paragraph is justified too
    TE_ALIGN_HANG_START = 0x0100, // punctuation at a line's start hangs into the left margin
    TE_ALIGN_HANG_END = 0x0200,   // and at its end into the right margin
    TE_ALIGN_FREE = 0x0400, // nothing holds the lines: there is no room to fill or to move one in
};

// All that doesn't depend on the character. The next paragraph's first baseline lies gapAfter of
// the last style before it and gapBefore of its own first style below the last baseline.
struct TESTYLEFORMAT {
    int32_t fontSize = 0;
    int32_t ascent = 1000; // in thousandths of the font size
    int32_t lineHeight = 0;
    int32_t gapBefore = 0; // the line height when the paragraph has no gap of its own
    int32_t gapAfter = 0;
    int32_t paragraphStep = 1; // both gaps as the paragraph has them, at least 1

    int32_t minWordSpace = 0, wordSpace = 0, maxWordSpace = 0;
    int32_t tracking = 0;                               // added to every advance but 0
    int32_t minLetterSpacing = 0, maxLetterSpacing = 0; // what justifying may add between letters

    uint16_t alignment = TE_ALIGN_LEFT;
    int32_t leftIndent = 0, rightIndent = 0;
    int32_t firstLineIndent = 0;
    int32_t firstLineCount = 0; // so many lines take the first-line indent

    // Left, top, right and bottom of what the letters may cover, upwards positive, in thousandths
    // of the font size; for vertical text, turned.
    std::array<int32_t, 4> fontBox{0, 963, 3000, -378};
    bool breaksAnywhere = false; // lines may end between any two characters
    // The letters stand, small, over the first one behind them. Both styles break anywhere.
    bool isAnnotation = false;
};

struct TETAB {
    int32_t position = 0;
    int32_t kind = 0; // 0 left, 1 right, 2 centre, 3 decimal; of a fill: how leaders are laid out
    uint16_t leader = 32;
};

// A large first letter, and its box in thousandths of its font's height, upwards positive.
struct TEINITIALLETTER {
    int32_t verticalFactor = 0, horizontalFactor = 1000; // in thousandths
    int32_t offset = 0;
    int32_t drop = 0; // its baseline lies so far below that of the line
    int32_t advance = 0;
    std::array<int32_t, 4> box{}; // left, top, right, bottom
};

struct TEGLYPH {
    uint16_t code = 0;
    int32_t advanceX = 0, advanceY = 0;
};

struct TEGLYPHRUN { // glyphs of one style in a row
    TESTYLE* style = nullptr;
    bool initialLetter = false; // in the font that the style has for first letters
    int32_t fontSize = 0;       // of small letters half of that of the letter below them
    int32_t x = 0, y = 0;       // start of the first glyph on the baseline, in the block
    TEMODE mode;
    TERECT inkRect;              // of the line
    int32_t lineEnd = INT32_MAX; // along the line, in the block; blanks may stand behind it
    int32_t anchor = 0;          // along the line, in the block: pixels are counted from there
    TEBLOCK* block = nullptr;
    std::span<const TEGLYPH> glyphs;
};

// Gets the pieces of a selection, in the block.
using TEHIGHLIGHT = std::function<void(const TERECT& piece, TEBLOCK& block)>;

// Gets a word and may write another into `replacement`: 0 to take it, 2 to take it and stop,
// anything else to keep the word.
using TEWORDCALLBACK = std::function<int(const std::u16string& word, std::u16string& replacement)>;

class CTextHost
{
public:
    virtual ~CTextHost() = default;

    // ---- measuring; a style is never null ----
    virtual TESTYLEFORMAT GetStyleFormat(TESTYLE* style) = 0;
    virtual int32_t GetCharWidth(TESTYLE* style, uint16_t code) = 0; // without tracking
    virtual int32_t GetKerning(TESTYLE*, uint16_t /*code*/, uint16_t /*next*/) { return 0; }
    virtual bool IsDoubleByte(TESTYLE*) { return false; } // the font's character set
    // Whether that has a letter where the system's code page may have a sign.
    virtual bool IsLetter(TESTYLE*, uint8_t /*code*/) { return false; }
    virtual bool GetInitialLetter(TESTYLE*, uint16_t /*code*/, TEINITIALLETTER&) { return false; }
    // The first stop behind x, or the last one.
    virtual TETAB GetNextTab(TESTYLE*, int32_t /*x*/) { return {}; }
    virtual TETAB GetFirstTab(TESTYLE*) { return {}; }
    virtual void SetOrientation(TEMODE) {} // for the questions that follow

    // Hyphenation: marks[i] (of 64) rates a hyphen behind letter i: 1 and 2 good, 3 fair.
    virtual bool HasHyphenation() { return false; }
    virtual bool Hyphenate(const std::u16string& /*word*/, std::span<uint8_t> /*marks*/)
    {
        return false;
    }

    // ---- drawing ----
    virtual bool GoesOn() { return true; } // false: the drawing was stopped
    // A flag that holds from batch to batch of a line. True while nothing of a paragraph's first
    // line is drawn; the host clears it when it has drawn what stands beside the paragraph.
    virtual void DrawGlyphs(const TEGLYPHRUN&, bool& /*startsParagraph*/) {}

    // ---- styles ----
    // The style itself, or a copy of it that has the paragraph format of the other.
    virtual TESTYLE* WithParagraphOf(TESTYLE* style, TESTYLE* /*other*/) { return style; }
    virtual void OnNodeFreed(TESTYLE* /*firstStyle*/) {} // whose paragraph object must go

    // ---- streams: answer how many bytes were moved ----
    virtual size_t ReadBytes(void* /*bytes*/, size_t /*size*/) { return 0; }
    virtual size_t WriteBytes(const void* /*bytes*/, size_t /*size*/) { return 0; }
    virtual uint32_t WriteStyle(TESTYLE*) { return 0; } // answers its reference
    virtual TESTYLE* FindStyle(uint32_t /*reference*/) { return nullptr; }
};
