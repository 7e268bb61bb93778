/*
 * Places a line's text between the indents in two phases around the search for its break.
 * TeSetUpLine works out indents and usable width, and TeBreakLine walks the text with them. Then
 * PlaceLine hands the chosen break to either TeAlignLine, which moves the line, or TeJustifyLine,
 * which widens or narrows spaces and letters. These share one TEBREAKSTATE and leave their result
 * in its slot, cell widths and letter spacing, while TEPARAGRAPHFLOW carries indents on to the
 * next line. TeRealignLine works later, on stored lines alone.
 */
#include "textengine/line/line_alignment.h"

#include "textengine/content/character_classes.h"
#include "textengine/line/break_state.h"

namespace
{

// Callers must rule out zero parts first; DivideEvenly is the one that takes them.
int32_t Divide(int64_t length, int64_t parts) // rounds up from one half on, also below zero
{
    return TeTruncate(double(length) / double(parts) + 0.5);
}

// Rounds half away from zero. Without parts it stays whole.
int32_t DivideEvenly(int64_t length, int64_t parts)
{
    return parts == 0 ? TeSaturate(length) : TeRound(double(length) / double(parts));
}

bool IsLeftAnchored(uint16_t alignment) // left and justified
{
    return alignment & 1;
}

// Beside an initial letter lines start behind it, until they lie below its bottom. In a full block
// they rather take the room that an indented letter leaves before it than push out the last words.
void IndentBesideInitial(TEBREAKSTATE& state, const TEBLOCK& block, TEPARAGRAPHFLOW& flow)
{
    if (flow.initial.cells == 0) return;
    const int64_t indent = int64_t(flow.initial.textX) - state.slot.x;
    if (flow.initialBlock != &block || flow.initial.bottom < state.slot.y) {
        // Zero cells switch the initial off for the rest of the paragraph, so later lines return
        // at the top.
        flow.initial.cells = 0;
    } else if (flow.crowd != TE_CROWD_FULL) {
        // The larger indent wins, they don't add up: with the text at 140 and the slot at 100, an
        // indent of 25 becomes 40 and one of 60 stays.
        state.leftIndent = std::max(state.leftIndent, indent);
    } else if (state.slot.y != flow.lastBaseline) {
        // Just the first slot on a baseline is moved. This compares with the line before, so it
        // has to run before TeSetUpLine stores the new baseline.
        state.leftIndent += indent;
    }
}

// The part of a line's end that may stand in the right margin.
int32_t HangingEnd(const TEBREAKSTATE& state)
{
    // The hyphen of a divided word has no cell to look at, so it is measured by its code.
    if (state.IsHyphenated()) return TeHangWidth(state.te, TE_CH_MINUS);
    int32_t last = state.now.cell - 1;
    const auto code = [&] { return state.node.cells[size_t(last)].code; };
    while (last > state.first && (TeCharClass(code()) & TE_CC_BLANK))
        --last;
    if (last < state.first || !(TeCharClass(code()) & TE_CC_PUNCT)) return 0;
    return TeHangWidth(state.te, code());
}

// Sets the width of the spaces between the words of a line, behind its last tab.
void SetSpaces(TEBREAKSTATE& state, int32_t width)
{
    // Spaces at the line's end are passed over first and keep their width.
    int32_t cell = state.now.cell;
    const auto isSpace = [&] { return state.node.cells[size_t(cell)].code == TE_CH_SPACE; };
    while (--cell >= state.first && isSpace()) {
    }
    // The count starts again at each tab, so it is what ends this walk; the tab itself isn't
    // looked for.
    for (int32_t left = state.now.spaceCount; left > 0 && cell >= state.first; --cell) {
        if (!isSpace()) continue;
        state.node.cells[size_t(cell)].width = width;
        --left;
    }
}

// The gaps that the letter spacing of a line makes wider, up to the last thing that is seen.
int64_t CountGaps(const TEBREAKSTATE& state)
{
    const std::vector<TECELL>& cells = state.node.cells;
    int32_t last = std::max(state.now.cell - 1, state.start);
    // A hyphen shown behind the last cell adds one more gap, before it.
    int64_t gaps = cells[size_t(last)].flags & TE_CELL_HYPHEN ? 1 : 0;
    const auto isSeen = [](const TECELL& cell) {
        return cell.code != TE_CH_SPACE && cell.width != 0;
    };
    while (last > state.start && !isSeen(cells[size_t(last)]))
        --last;
    // Counting begins at start, not first, which leaves out the cells of an initial letter.
    for (size_t i = size_t(state.start); i < size_t(last); ++i)
        gaps += TeIsSpaced(cells[i], cells[i + 1]);
    return gaps;
}

// Spaces can't take all the room. The letters get the rest, within the limits of the style, and
// the spaces again what the letters leave.
int32_t ShareWithLetters(TEBREAKSTATE& state, int64_t room, int64_t spacesAtLimit, int64_t gaps,
                         int32_t spaceAtLimit, bool stretches)
{
    const TESTYLEFORMAT& format = state.te.measuring.format;
    const int64_t rest = room - spacesAtLimit;
    // Take room 130 and 5 spaces with a limit of 20: they hold 100, and 10 gaps share the other
    // 30, so 3 each. If the style allows 3, the spaces stay at 20.
    state.letterSpacing = gaps == 0   ? TeSaturate(rest)
                          : stretches ? Divide(rest, gaps)
                                      : DivideEvenly(rest, gaps);
    const bool isBelow = state.letterSpacing < format.minLetterSpacing;
    if (!isBelow && state.letterSpacing <= format.maxLetterSpacing) return spaceAtLimit;

    state.letterSpacing = isBelow ? format.minLetterSpacing : format.maxLetterSpacing;
    // With at most 2 per gap in that example, the letters take 20 and the spaces share 110, so 22
    // each and beyond their own limit. The line is filled even so.
    const int64_t left = room - state.letterSpacing * gaps;
    return isBelow && !stretches ? DivideEvenly(left, state.now.spaceCount)
                                 : Divide(left, state.now.spaceCount);
}

bool IsVisible(const TECELL& cell)
{
    return cell.code >= 256 || (TeCharClass(cell.code) & TE_CC_VISIBLE);
}

// Lets the spaces between the words of a line fill the width that its block has taken.
void StretchSpaces(TELINE& line, int32_t blockWidth)
{
    const int32_t end = std::min(line.endCell, line.node->Length());
    const std::span<TECELL> cells(line.node->cells.data(), size_t(std::max(end, 0)));
    int64_t words = 0;
    int32_t count = 0;
    bool hasWordBehind = false;
    // Going backwards shows whether a visible character follows a space. Those at the line's end
    // have none and aren't counted.
    for (int32_t i = end; i-- > line.firstCell;) {
        const TECELL& cell = cells[size_t(i)];
        if (cell.code == TE_CH_SPACE) {
            count += hasWordBehind;
        } else {
            // Small letters over others take no room along the line.
            if (!(cell.flags & TE_CELL_OVER)) words += cell.width;
            hasWordBehind |= IsVisible(cell);
        }
    }
    bool isChanged = false;
    // 500 wide with words of 440 and 4 spaces gives 15 each. The division drops a remainder, so a
    // few units may stay empty.
    const int32_t space = count > 0 ? TeSaturate((blockWidth - words) / count) : 0;
    // The counted spaces are the first ones of the line, so stopping at the count leaves those at
    // its end alone.
    for (int32_t i = line.firstCell; count > 0 && i < end; ++i) {
        TECELL& cell = cells[size_t(i)];
        if (cell.code != TE_CH_SPACE) continue;
        isChanged |= cell.width != space;
        cell.width = space;
        --count;
    }
    int32_t& along = line.mode.IsVertical() ? line.inkRect.height : line.inkRect.width;
    const int32_t across = line.mode.IsVertical() ? line.inkRect.width : line.inkRect.height;
    along = TeSaturate(int64_t(blockWidth) + across / 2);
    line.lineWidth = blockWidth;
    if (isChanged) TeMarkLine(line);
}

} // namespace

void TeSetUpLine(TEBREAKSTATE& state, const TEBLOCK& block, TEPARAGRAPHFLOW& flow)
{
    const TELINESLOT& slot = state.slot;
    const TESTYLEFORMAT& format = state.te.measuring.format; // of the line's first run
    state.alignment = format.alignment;
    // At most two lines in a row end with a hyphen.
    state.mayHyphenate = flow.hyphenatedLines < 2;
    const bool isAtLeft = IsLeftAnchored(state.alignment);
    if (isAtLeft && flow.lineNumber < format.firstLineCount) {
        state.leftIndent = format.firstLineIndent;
    }

    // A paragraph's first line clears what the flow still holds of hanging indent and initial.
    if (state.first == 0) {
        flow.hangingIndent = 0;
        flow.initial = {};
        if (isAtLeft) {
            flow.initial = TeSetupInitialLetter(
                state.te, std::span(state.node.cells).first(size_t(state.node.Length())),
                TeSaturate(slot.x + (flow.crowd == TE_CROWD_FULL ? 0 : state.leftIndent)), slot.y);
            flow.initialBlock = &block;
        }
        // The walk starts behind the cells of the initial, which is drawn apart from the line's
        // words.
        state.start = flow.initial.cells;
    }
    IndentBesideInitial(state, block, flow);

    const bool isNewBaseline = slot.y != flow.lastBaseline;
    flow.lastBaseline = slot.y;
    // Slots side by side share a baseline, and only the first of them gets the hanging indent. It
    // is a position in the block, hence the slot's x is taken off: 300 with a slot at 100 adds
    // 200.
    if (isNewBaseline && flow.hangingIndent > slot.x) {
        state.leftIndent += int64_t(flow.hangingIndent) - slot.x;
    }
    const uint16_t firstCode = state.node.cells[size_t(state.start)].code;
    if ((state.alignment & TE_ALIGN_HANG_START) && (TeCharClass(firstCode) & TE_CC_PUNCT)) {
        // Opening punctuation moves out by its own width, which also widens the line; the indent
        // may fall below zero.
        state.leftIndent -= TeCharWidth(state.te, firstCode);
    }
    // May come out at zero or less. TeBreakLine then reports a line of 0 cells.
    state.width = slot.width - state.leftIndent - format.rightIndent;
}

void TeAlignLine(TEBREAKSTATE& state, uint16_t kind)
{
    int64_t used = state.now.Width();
    int64_t room = state.width - used;
    // Fills take all the free room, 90 among 3 making 30 each, so centring or right alignment
    // finds none left. Without a finite width there is nothing to share.
    if (state.now.fillCount > 0 && state.IsFinite()) {
        const int32_t width = Divide(room, state.now.fillCount);
        for (int32_t cell = state.first; cell < state.now.cell; ++cell) {
            if (state.node.cells[size_t(cell)].code != TE_CH_FILL) continue;
            state.node.cells[size_t(cell)].width = width;
        }
        used = state.width;
        room = 0;
    }

    int64_t x = state.slot.x + state.leftIndent;
    // Counts as free room unless a hyphen ends the line: room 100 and tracking 4 move a centred
    // line by 52, a right-aligned one by 104.
    const int32_t tracking = state.IsHyphenated() ? 0 : state.te.measuring.format.tracking;
    if (kind == TE_ALIGN_CENTRE) {
        x += Divide(room + tracking, 2);
    } else if (kind == TE_ALIGN_RIGHT) {
        if (state.alignment & TE_ALIGN_HANG_END) room += HangingEnd(state);
        x += room + tracking;
    }
    state.slot.x = TeSaturate(x);
    state.slot.lineWidth = TeSaturate(used);
}

void TeJustifyLine(TEBREAKSTATE& state)
{
    const TEBREAK& now = state.now;
    if (state.alignment & TE_ALIGN_HANG_END) state.width += HangingEnd(state);
    // Glyphs alone are taken off, since the spaces get new widths from this room.
    int64_t room = state.width - now.glyphWidth;
    if (!state.IsHyphenated()) room += state.te.measuring.format.tracking;

    const int64_t gaps = CountGaps(state);
    if (now.spaceCount == 0) {
        // Without spaces the letters take everything, and the style's limits don't apply.
        state.letterSpacing = DivideEvenly(room, gaps);
    } else {
        const TESTYLEFORMAT& format = state.te.measuring.format;
        int32_t space = Divide(room, now.spaceCount);
        // The words alone are too wide: spaces vanish and the letters move closer together, again
        // without limits.
        if (space < 0) {
            state.letterSpacing = DivideEvenly(room, gaps);
            space = 0;
        } else if (space > format.maxWordSpace) {
            space =
                ShareWithLetters(state, room, now.spaces.maximum, gaps, format.maxWordSpace, true);
        } else if (space < format.minWordSpace) {
            space =
                ShareWithLetters(state, room, now.spaces.minimum, gaps, format.minWordSpace, false);
        }
        SetSpaces(state, space);
    }
    state.slot.x = TeSaturate(state.slot.x + state.leftIndent);
    state.slot.lineWidth = TeSaturate(state.width);
}

// Positions are set, not added to, and centring leaves lineWidth as it is, so a call with another
// block width starts afresh. A line of 380 in a block of 500 starts at 60 when centred and at 120
// at the right.
TELINE* TeRealignLine(TELINE& line, int32_t blockWidth)
{
    const bool isVertical = line.mode.IsVertical();
    int32_t& start = isVertical ? line.y : line.x;
    int32_t& inkStart = isVertical ? line.inkRect.y : line.inkRect.x;
    const int64_t room = int64_t(blockWidth) - line.lineWidth;
    if (line.storedAlignment == TE_ALIGN_CENTRE) {
        start = inkStart = TeSaturate(room / 2);
    } else if (line.storedAlignment == TE_ALIGN_RIGHT) {
        start = inkStart = TeSaturate(room);
    } else if (line.storedAlignment == TE_ALIGN_JUSTIFY && !line.lastInParagraph) {
        StretchSpaces(line, blockWidth);
    }
    return line.next;
}
