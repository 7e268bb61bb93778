// A host without fonts. Its letters are one unit wide and its lines 1200 high, so that every number
// of a layout can be checked by counting.
#pragma once

#include "textengine/engine_types.h"
#include "textengine/text_host.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <new>
#include <string>
#include <vector>

// The engine handles styles only as TESTYLE pointers. Two of them with equal values are still
// different styles, as they are told apart by address.
struct UNITSTYLE : TESTYLE {
    int32_t charWidth = 1;
    std::map<uint16_t, int32_t> otherWidths; // of single characters
    std::vector<TETAB> tabs;                 // sorted
    TESTYLEFORMAT format = PlainFormat();
    TEINITIALLETTER initial; // taken when its advance isn't 0

    static TESTYLEFORMAT PlainFormat()
    {
        TESTYLEFORMAT format;
        format.fontSize = 1000;
        format.ascent = 800;
        // Equal steps keep lines evenly spaced, also across paragraphs.
        format.lineHeight = format.gapBefore = format.paragraphStep = 1200;
        // With the same least, normal and greatest width a space can't be stretched or shrunk.
        format.minWordSpace = format.wordSpace = format.maxWordSpace = 1;
        // From 800 above the baseline to 200 below it, which makes a highlight 1000 high.
        format.fontBox = {0, 800, 0, -200};
        return format;
    }
};

struct UNITFRAME : TEFRAME {
    std::string name;
};

// Stays readable after the drawing call: glyphs owns its copy, while run.glyphs is left empty.
struct DRAWNRUN {
    TEGLYPHRUN run;
    std::vector<TEGLYPH> glyphs;
    std::string text;
};

// Answers the engine from the test's styles and records what it draws and writes. Text must be
// read back through the same host, because style references are places in its own list.
class CUnitHost : public CTextHost
{
public:
    UNITSTYLE plain; // the style that tests take unless they need another
    std::vector<DRAWNRUN> drawn;
    int drawsUntilStop = INT32_MAX;
    bool hyphenates = false; // behind every second letter
    bool hasMemory = true;   // for large letters

    std::vector<uint8_t> stream;
    // Moves on with each read, and nothing here sets it back to the start.
    size_t readPosition = 0;
    std::vector<TESTYLE*> writtenStyles; // a reference is the place in it, from 1

    TESTYLEFORMAT GetStyleFormat(TESTYLE* style) override { return Unit(style).format; }
    int32_t GetCharWidth(TESTYLE* style, uint16_t code) override
    {
        const auto other = Unit(style).otherWidths.find(code);
        return other == Unit(style).otherWidths.end() ? Unit(style).charWidth : other->second;
    }
    bool GetInitialLetter(TESTYLE* style, uint16_t, TEINITIALLETTER& letter) override
    {
        // Stands for a host that runs out of memory in the middle of a layout.
        if (!hasMemory) throw std::bad_alloc();
        letter = Unit(style).initial;
        return letter.advance != 0;
    }
    TETAB GetNextTab(TESTYLE* style, int32_t x) override
    {
        const std::vector<TETAB>& tabs = Unit(style).tabs;
        // Takes the first tab strictly behind x, which needs the sorted order. With tabs at 5 and
        // 10, x 5 gives 10; x 12 gives 10 too, since the last tab is returned when none follows.
        for (const TETAB& tab : tabs) {
            if (tab.position > x) return tab;
        }
        return tabs.empty() ? TETAB{} : tabs.back();
    }
    TETAB GetFirstTab(TESTYLE* style) override
    {
        return Unit(style).tabs.empty() ? TETAB{} : Unit(style).tabs.front();
    }

    bool HasHyphenation() override { return hyphenates; }
    bool Hyphenate(const std::u16string& word, std::span<uint8_t> marks) override
    {
        // A mark stands at the letter before the break: a word of five letters is marked at 1 and
        // 3. The marks must be at least as long as the word.
        for (size_t i = 1; i < word.size(); i += 2)
            marks[i] = 1;
        return true;
    }

    // Counts down with each question: a value of 2 answers yes twice, then no.
    bool GoesOn() override { return drawsUntilStop-- > 0; }
    void DrawGlyphs(const TEGLYPHRUN& run, bool& startsParagraph) override
    {
        DRAWNRUN copy{run, {run.glyphs.begin(), run.glyphs.end()}, {}};
        for (const TEGLYPH& glyph : copy.glyphs)
            copy.text += char(glyph.code);
        // The span views the caller's glyphs, so it is dropped once they are copied.
        copy.run.glyphs = {};
        drawn.push_back(std::move(copy));
        startsParagraph = false;
    }

    size_t WriteBytes(const void* bytes, size_t size) override
    {
        const auto first = static_cast<const uint8_t*>(bytes);
        stream.insert(stream.end(), first, first + size);
        return size;
    }
    size_t ReadBytes(void* bytes, size_t size) override
    {
        // A read past the end is cut to what is left, down to 0 bytes, and the caller sees that
        // from the result.
        size = std::min(size, stream.size() - readPosition);
        // An empty stream may have no data pointer, which memcpy must not get even for 0 bytes.
        if (size) std::memcpy(bytes, stream.data() + readPosition, size);
        readPosition += size;
        return size;
    }
    uint32_t WriteStyle(TESTYLE* style) override
    {
        // 0 is kept for no style. A style written twice gets two references, and both lead back to
        // it.
        if (!style) return 0;
        writtenStyles.push_back(style);
        return uint32_t(writtenStyles.size());
    }
    TESTYLE* FindStyle(uint32_t reference) override
    {
        // Reference 0 wraps around to the largest uint32_t, fails the comparison and gives
        // nullptr, as does a reference that was never handed out.
        return reference - 1 < writtenStyles.size() ? writtenStyles[reference - 1] : nullptr;
    }

private:
    // The cast is unchecked, so each style given to the engine in these tests has to be a
    // UNITSTYLE.
    static UNITSTYLE& Unit(TESTYLE* style) { return *static_cast<UNITSTYLE*>(style); }
};

// The characters that a line shows, as the breaker left them.
inline std::string LineText(const TELINE& line)
{
    std::string text;
    // endCell is behind the last cell, so a line whose two bounds are equal gives an empty string.
    // Codes are cut to a char, which suits plain ASCII texts.
    for (int32_t i = line.firstCell; i < line.endCell; ++i)
        text += char(line.node->cells[i].code);
    return text;
}

// The lines of a block, each closed by '|'.
inline std::string BlockText(const TEBLOCK& block)
{
    std::string text;
    for (const TELINE* line = block.firstLine; line; line = line->next)
        text += LineText(*line) + '|';
    return text;
}
