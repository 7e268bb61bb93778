#include "textengine/line/break_state.h"
#include "textengine/line/hyphenation.h"

#include <cstdlib>

namespace
{

bool Fits(const TEBREAKSTATE& state, const TEBREAK& end)
{
    return end.Width() <= state.width;
}

// Gives a word places to break inside. It begins at one candidate, which fits, and is over at
// another, which doesn't; those between the two go.
class CWordBreaker
{
public:
    CWordBreaker(TEBREAKSTATE& state, size_t from, size_t to)
        : state(state), end(state.candidates[to])
    {
        state.now = state.candidates[from];
        state.now.spaces = state.candidates[from + 1].spaces; // with those before the word
        state.now.trailingSpaces = 0;
        state.candidates.resize(from + 1);
    }
    ~CWordBreaker() { state.candidates.push_back(end); }

    bool Step() // false when no letter is left behind which the word could break
    {
        TEBREAK& now = state.now;
        state.EnterRuns();
        const TECELL& cell = state.node.cells[size_t(now.cell++)];
        now.glyphWidth += TeCellWidth(state.Style(), cell);
        now.glyphCount += TeIsCountedGlyph(cell);
        return now.cell < end.cell && now.glyphCount < end.glyphCount;
    }

    void Mark(uint16_t quality)
    {
        TECELL& cell = state.node.cells[size_t(state.now.cell - 1)];
        if (cell.flags & TE_CELL_OVER) return;
        state.Record(TE_BREAK_HYPHENATE);
        if (!(cell.flags & TE_CELL_SOFTHYPHEN)) cell.flags |= quality;
    }

    bool IsFull() const
    {
        const TESPACES& spaces = state.now.spaces;
        return state.now.glyphWidth + (state.IsJustified() ? spaces.minimum : spaces.normal) >
               state.width;
    }

private:
    TEBREAKSTATE& state;
    const TEBREAK end;
};

bool BreakAtHyphenationPoints(TEBREAKSTATE& state, size_t from, size_t to)
{
    if (!state.mayHyphenate || !state.te.host.HasHyphenation()) return false;
    const std::vector<TEHYPHENPOINT> points = TeHyphenationPoints(
        state.te, state.node, state.candidates[from].cell, state.candidates[to].cell);
    if (points.empty()) return false;

    CWordBreaker word(state, from, to);
    for (const TEHYPHENPOINT& point : points) {
        while (state.now.cell < point.cell)
            word.Step();
        word.Mark(point.quality);
        if (word.IsFull()) break;
    }
    return true;
}

// Gives a word that is too wide places to break inside. The first word of a line may even be wider
// than the line: unless it fits up to a hyphen of its own, it is broken between any two letters.
void BreakWord(TEBREAKSTATE& state, size_t from, size_t to, bool fitsToHyphen)
{
    if (BreakAtHyphenationPoints(state, from, to)) return;
    if (from != 0 || state.candidates[0].cell != state.start || fitsToHyphen) return;
    state.tearsWord = true;
    CWordBreaker word(state, from, to);
    while (!word.IsFull() && word.Step())
        word.Mark(TE_CELL_BREAKMARK);
}

size_t ChooseForPlainLine(TEBREAKSTATE& state)
{
    const std::vector<TEBREAK>& ends = state.candidates;
    // From the newest back: the word boundary that is too wide by the least, the first end that
    // fits, and the first word boundary that does.
    size_t tooWide = ends.size(), fitting = ends.size();
    for (; fitting > 0 && !Fits(state, ends[fitting - 1]); --fitting) {
        if (!ends[fitting - 1].IsInWord()) tooWide = fitting - 1;
    }
    size_t boundary = fitting;
    while (boundary > 0 && ends[boundary - 1].IsInWord())
        --boundary;
    if (boundary > 0 && tooWide < ends.size()) {
        BreakWord(state, boundary - 1, tooWide, fitting != boundary);
    }

    size_t chosen = ends.size();
    while (chosen > 0 && !Fits(state, ends[chosen - 1]))
        --chosen;
    return chosen > 0 ? chosen - 1 : ends.size() - 1;
}

// The end whose spaces need to change least, when the style lets spaces shrink and grow; else the
// one that leaves the least room, but some.
size_t ChooseForJustifiedLine(TEBREAKSTATE& state)
{
    const std::vector<TEBREAK>& ends = state.candidates;
    size_t best = ends.size(), tooWide = ends.size() - 1;
    int64_t leastChange = INT64_MAX;
    for (size_t i = ends.size(); i-- > 0;) {
        const TEBREAK& end = ends[i];
        const int64_t room = state.width - end.glyphWidth;
        const int64_t change = std::abs(room - end.spaces.normal);
        if (change > leastChange) break;
        if (end.IsInWord()) continue;
        if (room < end.spaces.normal) tooWide = i;
        if (end.spaces.minimum < room && room < end.spaces.maximum && change < leastChange) {
            best = i;
            leastChange = change;
        }
    }
    if (best < ends.size()) return best;

    size_t boundary = tooWide + 1;
    bool fitsToHyphen = false;
    for (; boundary > 0; --boundary) {
        const TEBREAK& end = ends[boundary - 1];
        if (end.Width() >= state.width) continue;
        if (!end.IsInWord()) break;
        fitsToHyphen = true;
    }
    if (boundary > 0 && !Fits(state, ends[tooWide])) {
        BreakWord(state, boundary - 1, tooWide, fitsToHyphen);
    }

    best = ends.size() - 1;
    int64_t leastRoom = INT64_MAX;
    for (size_t i = ends.size(); i-- > 0;) {
        const int64_t room = state.width - ends[i].glyphWidth - ends[i].spaces.minimum;
        if (-room > leastRoom) break;
        if (room > 0 && room < leastRoom) {
            best = i;
            leastRoom = room;
        }
    }
    return best;
}

} // namespace

void TeChooseBreak(TEBREAKSTATE& state)
{
    size_t chosen = state.IsJustified() ? ChooseForJustifiedLine(state) : ChooseForPlainLine(state);
    // A line always moves on, and the blanks behind a hyphen stay with it.
    const std::vector<TEBREAK>& ends = state.candidates;
    if (chosen == 0 && ends[0].cell == state.start && ends.size() > 1) {
        const bool takesBlanks = ends.size() > 2 && ends[1].kind == TE_BREAK_HYPHEN &&
                                 ends[2].Width() == ends[1].Width();
        chosen = takesBlanks ? 2 : 1;
    }

    state.now = ends[chosen];
    state.now.spaceCount -= state.now.trailingSpaces;
    while (state.now.run > state.firstRun &&
           state.node.runs[state.now.run].position >= state.now.cell) {
        --state.now.run; // it begins with the next line
    }
    const bool isFree = state.alignment & TE_ALIGN_FREE;
    if (state.IsHyphenated() || isFree || state.now.cell == state.first) return;
    switch (state.node.cells[size_t(state.now.cell - 1)].code) {
    case TE_CH_BREAK_CENTRE:
        state.alignment = TE_ALIGN_CENTRE;
        break;
    case TE_CH_BREAK_LEFT:
        state.alignment = TE_ALIGN_LEFT;
        break;
    case TE_CH_BREAK_RIGHT:
        state.alignment = TE_ALIGN_RIGHT;
        break;
    case TE_CH_BREAK_JUSTIFY:
        state.alignment = TE_ALIGN_JUSTIFY;
        break;
    }
}
