#include "textengine/line/line_breaker.h"

#include "textengine/content/character_classes.h"
#include "textengine/line/annotation.h"
#include "textengine/line/break_state.h"

#include <algorithm>

namespace
{

constexpr size_t kMostCandidates = 99; // of very long lines only the last ones count
constexpr int32_t kLongestWord = 1000; // one that is too wide isn't followed to its end
constexpr uint16_t kFoundAnew = TE_CELL_LINEEND | TE_CELL_BREAKMARK | TE_CELL_OVER;

// ---- tabs ----
bool EndsTabText(uint16_t code)
{
    return code == 0 || (code >= TE_CH_TAB && code <= TE_CH_FRAMEBREAK) ||
           (code >= TE_CH_BREAK_CENTRE && code <= TE_CH_BREAK_JUSTIFY) || code == TE_CH_FILL;
}

// The width of the text behind a tab, up to the next one or to a character before it.
int64_t MeasureTabText(TEBREAKSTATE& state, uint16_t last = TE_CH_TAB)
{
    const TERUNARRAY& runs = state.node.runs;
    size_t run = state.now.run;
    int64_t width = 0;
    const auto endsAt = [&](uint16_t code) { return EndsTabText(code) || code == last; };
    for (size_t i = size_t(state.now.cell) + 1; !endsAt(state.node.cells[i].code); ++i) {
        while (run + 1 < runs.size() && runs[run + 1].position <= int32_t(i))
            ++run;
        TECELL& cell = state.node.cells[i];
        cell.flags &= ~TE_CELL_OVER; // of the layout before
        width += TeCellWidth(state.StyleOf(run), cell);
    }
    return width;
}

// Whether nothing else keeps what stands before the tab off what stands behind it.
bool StandsBetweenWords(const TEBREAKSTATE& state)
{
    const TECELL* tab = &state.node.cells[size_t(state.now.cell)];
    const auto isGap = [](const TECELL& cell) {
        return (TeCharClass(cell.code) & TE_CC_BLANK) && cell.width != 0;
    };
    return !isGap(tab[-1]) && !isGap(tab[1]);
}

// The text behind a tab that doesn't stand at its left ends where the line does, at the latest.
// False when the tab and its text don't fit any more, with a blank before it, and go to the next
// line.
bool TakeTab(TEBREAKSTATE& state, TECELL& cell)
{
    TEBREAK& now = state.now;
    state.Record(TE_BREAK_WORD);
    cell.width = 0;
    const int64_t used = now.Width() + state.pending.normal;
    const int64_t x = state.slot.x + state.leftIndent + used;
    const int64_t room = state.width - used - state.IsJustified(); // such lines are never full
    const TETAB tab = state.te.host.GetNextTab(state.Style().style, TeSaturate(x));

    const bool isAtLeft = tab.kind < 1 || tab.kind > 3;
    int64_t text = MeasureTabText(state, isAtLeft ? TE_CH_SPACE : TE_CH_TAB), shift = 0;
    if (tab.kind == 1) shift = text;
    if (tab.kind == 2) shift = text / 2;
    if (tab.kind == 3) {
        shift = MeasureTabText(state, '.');
        if (text > room) text = MeasureTabText(state, TE_CH_SPACE); // the number
    }
    int64_t width = std::max<int64_t>(tab.position - x - shift, 0);
    if ((isAtLeft ? width : text) > room && used > 0) return false;
    if (!isAtLeft) width = std::clamp<int64_t>(room - text, 0, width);
    const int64_t space = state.Style().space.normal;
    if (2 * width < space && used > 0 && text > 0 && StandsBetweenWords(state)) {
        state.heedsCrowd = true;
        if (state.crowd != TE_CROWD_FULL) {
            if (!isAtLeft && 2 * (room - text) < space) return false;
            width = std::max(width, std::min(space, room - text));
        }
    }

    cell.width = TeSaturate(width);
    now.glyphWidth = used + width;
    now.spaces = state.pending = {};
    now.spaceCount = now.trailingSpaces = 0;
    ++now.cell;
    return true;
}

// ---- the walk ----
void CommitSpaces(TEBREAKSTATE& state)
{
    state.now.spaces += state.pending;
    state.now.trailingSpaces = 0;
    state.pending = {};
}

bool IsTooWide(const TEBREAKSTATE& state) // at a word's start: the words before it fill the line
{
    return state.now.spaces.minimum + state.pending.minimum > state.width - state.now.glyphWidth;
}

// The small letters that the walk has passed stand over this one, and may be wider and higher.
void WidenForAnnotation(TEBREAKSTATE& state, const TECELL& below)
{
    const TELINESTYLE& small = state.StyleOf(state.now.run - 1);
    const TEANNOTATION over(state.smallWidth, small.fontSize, state.Style().fontSize);
    state.overhang = std::max(state.overhang, (over.width - below.width + 1) / 2);
    state.overTop = std::min(state.overTop, -int64_t(over.raise) - over.fontSize);
    state.smallWidth = 0;
}

// Goes from the line's start until the text is too wide or a break is forced.
class CLineWalk
{
public:
    explicit CLineWalk(TEBREAKSTATE& state) : state(state) { LookAtRun(); }

    // Chooses where the line ends. Answers whether the paragraph ends with it.
    bool Run()
    {
        while (TakeCell()) {
        }
        TeChooseBreak(state);
        return holdsRest && CodeAt(now.cell) == 0;
    }

private:
    uint16_t CodeAt(int32_t cell) const { return state.node.cells[size_t(cell)].code; }

    void LookAtRun()
    {
        nextRun = state.NextRunStart();
        style = state.Style();
        isAnnotation = state.IsAnnotation();
    }

    bool TakeCell() // false: the line goes no further
    {
        TECELL& cell = state.node.cells[size_t(now.cell)];
        if (now.cell >= nextRun && cell.code != 0) {
            state.EnterRuns();
            LookAtRun();
        }
        cell.flags &= ~kFoundAnew;
        switch (cell.code) {
        case 0:
            state.Record(TE_BREAK_END);
            holdsRest = now.Width() <= state.width;
            return false;
        case TE_CH_INDENTHERE:
            cell.width = 0;
            state.sawIndentMark = true;
            ++now.cell;
            return true;
        case TE_CH_TAB:
            mayBreak = hasBlank = TakeTab(state, cell);
            return mayBreak;
        case TE_CH_LINEBREAK:
        case TE_CH_FRAMEBREAK:
        case TE_CH_BREAK_CENTRE:
        case TE_CH_BREAK_LEFT:
        case TE_CH_BREAK_RIGHT:
        case TE_CH_BREAK_JUSTIFY:
            TakeBreak(cell);
            return false;
        case TE_CH_SPACE:
            TakeSpace(cell);
            return true;
        default:
            return MayGoOnBefore(cell.code) && TakeSeen(cell);
        }
    }

    void TakeBreak(TECELL& cell)
    {
        cell.width = 0;
        ++now.cell;
        const bool isAligned = cell.code >= TE_CH_BREAK_CENTRE;
        state.Record(cell.code == TE_CH_FRAMEBREAK        ? TE_BREAK_FRAME
                     : isAligned && CodeAt(now.cell) == 0 ? TE_BREAK_END
                                                          : TE_BREAK_LINE);
    }

    void TakeSpace(TECELL& cell)
    {
        cell.width = TeSaturate(style.space.normal);
        state.pending += style.space;
        ++now.trailingSpaces;
        ++now.spaceCount;
        ++now.cell;
        mayBreak = hasBlank = true;
        holdsNextBack = false;
    }

    // Notes where the line may end before something that is seen. False: it has to.
    bool MayGoOnBefore(uint16_t code)
    {
        const bool breaksHere =
            style.breaksAnywhere && !isAnnotation && !holdsNextBack && !TeNoBreakBefore(code);
        const bool isEndless = now.glyphWidth > state.width && now.cell - wordStart > kLongestWord;
        if (!mayBreak && !breaksHere && !isEndless) return true;
        state.Record(TE_BREAK_WORD);
        if (IsTooWide(state)) return false;
        CommitSpaces(state);
        mayBreak = false;
        wordStart = now.cell;
        return true;
    }

    bool TakeSeen(TECELL& cell) // a letter, or what takes room like one
    {
        ++now.cell;
        holdsNextBack = isAnnotation; // small letters stay with theirs
        if (isAnnotation) {
            cell.flags |= TE_CELL_OVER;
            state.smallWidth += cell.width;
            return true;
        }
        if (cell.code == TE_CH_FILL) {
            cell.width = 0;
            ++now.fillCount;
            mayBreak = !hasBlank && now.glyphWidth > 0;
            return true;
        }
        if (state.smallWidth > 0) WidenForAnnotation(state, cell);
        now.glyphWidth += TeCellWidth(style, cell);
        now.glyphCount += TeIsCountedGlyph(cell);
        if (cell.code == TE_CH_MINUS) {
            state.Record(TE_BREAK_HYPHEN);
        } else if (cell.code == TE_CH_EMSPACE) {
            state.inkStart = std::min(state.inkStart, now.glyphWidth);
        }
        holdsNextBack = style.breaksAnywhere && TeNoBreakAfter(cell.code);
        if (!style.breaksAnywhere) TakeLetters();
        return true;
    }

    void TakeLetters() // up to the word's end: no line ends between them
    {
        const int32_t first = now.cell, end = std::min(nextRun, wordStart + kLongestWord);
        for (; now.cell < end; ++now.cell) {
            TECELL& cell = state.node.cells[size_t(now.cell)];
            if (cell.code <= TE_CH_SPACE || cell.code == TE_CH_MINUS) break;
            cell.flags &= ~kFoundAnew;
            now.glyphWidth += cell.width;
        }
        now.glyphCount += now.cell - first;
    }

    TEBREAKSTATE& state;
    TEBREAK& now = state.now;
    TELINESTYLE style;
    int32_t nextRun = 0, wordStart = 0;
    bool isAnnotation = false;
    bool mayBreak = true;       // a letter begins a word here
    bool hasBlank = false;      // to end the line at; fills then keep the word behind them
    bool holdsNextBack = false; // no line may end before the next letter
    bool holdsRest = false;     // the whole text up to the paragraph's end
};

// ---- the finished line ----
// Its height is that of the tallest run that it reached, and so are its other extents.
void MeasureLineBox(TEBREAKSTATE& state, TELINERESULT& result)
{
    TELINESLOT& slot = state.slot;
    const TELINESTYLE& first = state.styles[0];
    slot.tallestStyle = first.style;
    slot.step = first.lineHeight;
    slot.top = first.top;
    slot.bottom = first.bottom;
    slot.leftOverhang = first.left;
    for (size_t run = state.firstRun + 1; run <= state.now.run; ++run) {
        const TELINESTYLE& style = state.StyleOf(run);
        if (style.lineHeight > slot.step) {
            slot.step = style.lineHeight;
            slot.tallestStyle = style.style;
        }
        slot.top = std::min(slot.top, style.top);
        slot.bottom = std::max(slot.bottom, style.bottom);
        slot.leftOverhang = std::min(slot.leftOverhang, style.left);
    }
    slot.rightExtent = state.Style().right;

    if (state.overTop < 0) slot.top = std::min(slot.top, TeSaturate(state.overTop));

    const int64_t inkStart = state.inkStart + slot.leftOverhang - state.overhang;
    int64_t width = slot.lineWidth - inkStart + slot.rightExtent + state.overhang;
    if (result.count > 0) {
        const TECELL& last = state.node.cells[size_t(state.now.cell - 1)];
        if (last.code >= TE_CH_SPACE) width -= last.width;
    }
    result.inkRect = {TeSaturate(slot.x + inkStart), TeSaturate(int64_t(slot.y) + slot.top),
                      TeSaturate(width), TeSaturate(int64_t(slot.bottom) - slot.top)};
}

void AddInitialLetter(const TELINESLOT& slot, const TEINITIALBOX& letter, TERECT& inkRect)
{
    const int32_t top = std::min(letter.top, TeSaturate(int64_t(slot.y) + slot.top));
    inkRect =
        TeRectUnion(inkRect, {letter.left, top, TeSaturate(int64_t(letter.right) - letter.left),
                              TeSaturate(int64_t(letter.bottom) - top)});
}

// The following lines start below the mark, when the line holds it.
void SetHangingIndent(TEBREAKSTATE& state, TEPARAGRAPHFLOW& flow)
{
    const std::span<const TECELL> cells(&state.node.cells[size_t(state.first)],
                                        size_t(state.now.cell - state.first));
    size_t mark = 0;
    while (mark < cells.size() && cells[mark].code != TE_CH_INDENTHERE)
        ++mark;
    if (mark == cells.size()) return;

    int64_t x = int64_t(flow.hangingIndent) + state.slot.x;
    size_t run = state.firstRun;
    for (size_t i = 0; i < mark; ++i) {
        while (run < state.now.run &&
               state.node.runs[run + 1].position <= state.first + int32_t(i)) {
            ++run;
        }
        x +=
            TeSpacedWidth(cells[i], cells[i + 1], state.StyleOf(run).fontSize, state.letterSpacing);
    }
    flow.hangingIndent = TeSaturate(x);
}

void PlaceLine(TEBREAKSTATE& state, bool endsParagraph)
{
    TELINESLOT& slot = state.slot;
    slot.alignment = state.alignment;
    const bool isLaidOutLeft = slot.frameKind & TE_FRAME_AUTO_WIDTH; // and aligned when it is known
    const bool isJustified = state.IsJustified() && state.IsFinite() && !isLaidOutLeft;
    if (isJustified && (!endsParagraph || (state.alignment & TE_ALIGN_LAST_LINE))) {
        TeJustifyLine(state);
    } else {
        TeAlignLine(state, isLaidOutLeft || state.IsJustified() ? uint16_t(TE_ALIGN_LEFT)
                                                                : state.alignment & TE_ALIGN_KIND);
    }
}

} // namespace

const TELINESTYLE& TEBREAKSTATE::StyleOf(size_t run)
{
    while (styles.size() <= run - firstRun) {
        // Without a style of its own a run looks like the one before it.
        TeSetMeasuringStyle(te, node.runs[firstRun + styles.size()].value);
        const TEMEASURING& from = te.measuring;
        const TESTYLEFORMAT& format = from.format;
        styles.push_back({from.style,
                          {format.minWordSpace, format.wordSpace, format.maxWordSpace},
                          format.fontSize,
                          format.lineHeight,
                          from.hyphenWidth,
                          from.left,
                          from.top,
                          from.right,
                          from.bottom,
                          format.alignment,
                          format.breaksAnywhere,
                          format.isAnnotation});
    }
    return styles[run - firstRun];
}

int32_t TEBREAKSTATE::NextRunStart() const
{
    return now.run + 1 < node.runs.size() ? node.runs[now.run + 1].position : TE_END;
}

void TEBREAKSTATE::EnterRuns()
{
    while (NextRunStart() <= now.cell) {
        ++now.run;
        if (node.runs[now.run].position == first + 1) alignment = Style().alignment;
    }
}

bool TEBREAKSTATE::IsAnnotation()
{
    const auto isSmall = [this](size_t run) {
        return StyleOf(run).breaksAnywhere && StyleOf(run).isAnnotation;
    };
    const size_t below = now.run + 1;
    return isSmall(now.run) && below < node.runs.size() && StyleOf(below).breaksAnywhere &&
           !isSmall(below) && node.runs[below].position < node.Length();
}

void TEBREAKSTATE::Record(TEBREAKKIND kind)
{
    if (candidates.size() == 2 * kMostCandidates) {
        candidates.erase(candidates.begin(), candidates.begin() + kMostCandidates);
    }
    candidates.push_back(now);
    candidates.back().kind = kind;
    if (kind == TE_BREAK_HYPHENATE) candidates.back().glyphWidth += Style().hyphenWidth;
}

TELINERESULT TeBreakLine(TEINSTANCE& te, TENODE& node, const TEBLOCK& block, TEPARAGRAPHFLOW& flow,
                         TELINESLOT& slot)
{
    while (flow.run + 1 < node.runs.size() && node.runs[flow.run + 1].position <= flow.firstCell) {
        ++flow.run;
    }
    size_t styledRun = flow.run;
    while (!TeSetMeasuringStyle(te, node.runs[styledRun].value)) {
        if (styledRun-- == 0) return {};
    }
    TEBREAKSTATE state{te, node, slot, flow.firstCell, flow.run};
    state.start = flow.firstCell;
    state.crowd = flow.crowd;
    state.now.run = flow.run;
    state.candidates.reserve(2 * kMostCandidates);
    TeSetUpLine(state, block, flow);

    TELINERESULT result;
    result.kind = TE_BREAK_WORD;
    if (state.width <= 0) return result;

    state.now.cell = state.start;
    const bool endsParagraph = CLineWalk(state).Run();
    TeSetMeasuringStyle(te, state.Style().style);
    PlaceLine(state, endsParagraph);

    result.kind = state.now.kind;
    result.count = state.now.cell - state.first;
    result.letterSpacing = state.letterSpacing;
    result.heedsCrowd = state.heedsCrowd;
    result.tearsWord = state.tearsWord && state.IsHyphenated();
    MeasureLineBox(state, result);
    if (state.first == 0 && flow.initial.cells > 0) {
        AddInitialLetter(slot, flow.initial, result.inkRect);
    }
    if (state.sawIndentMark) SetHangingIndent(state, flow);
    if (result.count > 0) node.cells[size_t(state.now.cell - 1)].flags |= TE_CELL_LINEEND;
    flow.hyphenatedLines = state.IsHyphenated() ? flow.hyphenatedLines + 1 : 0;
    flow.run = state.now.run;
    return result;
}
