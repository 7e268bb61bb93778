#include "textengine/layout/paragraph_layout.h"

#include "textengine/arithmetic.h"
#include "textengine/content/node_lines.h"
#include "textengine/engine_instance.h"
#include "textengine/layout/damage_list.h"
#include "textengine/line/line_breaker.h"
#include "textengine/line/line_record.h"

namespace
{

// So many places in a row may be too narrow for any text before a block counts as full.
constexpr int kMostEmptyPlaces = 1000;
constexpr int kMostPassedPlaces = 20; // by a word that they don't hold as a whole

struct PLACE { // before a line is laid out
    TEBLOCK* block;
    TELINESLOT slot;
    TEFLOWSTATE state;
    TEPARAGRAPHFLOW flow;
    int emptyPlaces;
};

struct PARAGRAPH {
    TEINSTANCE& te;
    TENODE& node;
    TEBLOCK*& block;
    TEFLOWSTATE& state;
    TEPARAGRAPHFLOW flow{};
    TELINESLOT slot{};
    TELINE* last = nullptr; // the next line of the block comes behind this one
    bool isChanged = false; // from here on all lines are painted again
    int emptyPlaces = 0;

    void TakeStartStyle()
    {
        const TERUNARRAY& runs = node.runs;
        while (flow.run + 1 < runs.size() && runs[flow.run + 1].position <= flow.firstCell)
            ++flow.run;
        TeSetMeasuringStyle(te, runs[flow.run].value); // or the one before goes on
        const TEMEASURING& measuring = te.measuring;
        slot.leftOverhang = measuring.left;
        slot.rightExtent = measuring.right;
        slot.top = measuring.top;
        slot.bottom = measuring.bottom;
        slot.step = measuring.format.lineHeight;
        slot.tallestStyle = measuring.style;
    }

    bool IsEmptyPlace(const TELINERESULT& result) const
    {
        return result.count == 0 && result.kind == TE_BREAK_WORD;
    }

    // Whether a line further down may have room when the indents leave none here.
    bool MayGetWider() const
    {
        const bool isBesideInitial = flow.initial.cells > 0;
        return block->region || isBesideInitial ||
               flow.lineNumber < te.measuring.format.firstLineCount;
    }

    // A line that became taller than its place moves down. False when the block ends before.
    bool MakeRoom(const TELINESLOT& wanted, TELINERESULT& result)
    {
        TELINESLOT taller = wanted;
        taller.bottom = slot.bottom;
        taller.step = slot.step;
        // In a region the search moves down by the line height, except from the place below
        // another paragraph.
        if (!block->region || flow.lineNumber == 0) {
            taller.y = TeSaturate(int64_t(wanted.y) + slot.step - wanted.step);
        } else {
            taller.y = TeKeepOffLineAbove(state, wanted.y, slot);
        }
        if (!TeNextLineSlot(te, *block, taller, TE_BREAK_WORD, true, state)) return false;
        const int64_t down = int64_t(taller.y) - slot.y;
        result.inkRect.y = TeSaturate(result.inkRect.y + down);
        if (flow.firstCell == 0 && flow.crowd != TE_CROWD_FULL) {
            flow.initial.bottom = TeSaturate(flow.initial.bottom + down);
            flow.initial.baseline = TeSaturate(flow.initial.baseline + down);
        }
        slot.y = flow.lastBaseline = taller.y;
        slot.width = taller.width;
        // Where a hole begins there, the words have taken the place behind it as well.
        if (int64_t{slot.x} + slot.lineWidth > state.nextX) state.nextX = TE_END;
        return true;
    }

    // The old record of a line is used again. What lies here of earlier paragraphs has moved away.
    TELINE& NextRecord()
    {
        TELINE* next = last ? last->next : block->firstLine;
        if (next && !last && next->node->nodeNumber < node.nodeNumber) {
            TeDropBlockLines(te, *block, true);
            next = nullptr;
        }
        if (next && next->node == &node) return *next;
        return next ? TeNewLineBefore(node, *block, *next) : TeNewLineAfter(node, *block, last);
    }

    void StoreLine(const TELINERESULT& result)
    {
        TELINE& line = NextRecord();
        const TERECT before = TeLineRect(line);
        const int32_t shift = line.shift;
        isChanged |= TeCheckLine(line, slot, result, flow.firstCell, flow.lineNumber);
        if (isChanged) {
            line.shift = shift; // until the block is fitted
            TeAddBlockDamage(*block, before);
            TeMarkLine(line);
            TeMoveInBounds(*block, before, TeLineRect(line));
        }
        if (!node.firstLine) node.firstLine = &line;
        last = &line;
    }

    // Breaks the next line in the next place of the block. False when there is none for it.
    bool FillNextPlace(TELINERESULT& result)
    {
        TakeStartStyle();
        const bool isBehindOther = slot.y != TE_START + 1;
        if (!block->region && isBehindOther && flow.lineNumber > 0) {
            slot.y = TeSaturate(int64_t(slot.y) + slot.step);
        }
        const TELINESLOT wanted = slot;
        if (!TeNextLineSlot(te, *block, slot, flow.lastKind, false, state)) return false;

        result = TeBreakLine(te, node, *block, flow, slot);
        if (IsEmptyPlace(result)) return MayGetWider() && ++emptyPlaces <= kMostEmptyPlaces;
        const bool isTaller = slot.step > wanted.step && isBehindOther;
        return !isTaller || MakeRoom(wanted, result);
    }

    void GoBackTo(const PLACE& place)
    {
        if (block != place.block) TeSetOrientation(te, *place.block);
        block = place.block;
        slot = place.slot;
        state = place.state;
        flow = place.flow;
        emptyPlaces = place.emptyPlaces;
    }

    bool HasLetterBelowBlock() const // a large first letter that hangs out there
    {
        return flow.firstCell == 0 && flow.initial.cells > 0 &&
               flow.initial.baseline > TeLowestBaseline(*block);
    }

    bool IsSpoilt(const TELINERESULT& result) const
    {
        return result.tearsWord || HasLetterBelowBlock();
    }

    // Looks for a place that holds the whole word and its large first letter: two lines below the
    // first one at most, or as near to the top of the next block, where this one isn't left empty.
    // Stays there.
    bool PassNarrowPlaces(const PLACE& first, TELINERESULT& result)
    {
        int64_t lowest = slot.y + 2 * int64_t(slot.step);
        for (int passed = 1; passed <= kMostPassedPlaces; ++passed) {
            const bool isTooLow = HasLetterBelowBlock();
            flow = first.flow;
            flow.lineNumber += passed;
            flow.lastKind = TE_BREAK_WORD;
            if (isTooLow || !FillNextPlace(result)) {
                if (block != first.block || !block->next || !last) return false;
                block = block->next;
                TeBeginBlockLayout(te, *block, state);
                slot = {};
                lowest = TE_END;
                passed = -1;
                continue;
            }
            if (lowest == TE_END) lowest = slot.y + 2 * int64_t(slot.step);
            if (slot.y > lowest) return false;
            if (!IsEmptyPlace(result) && !IsSpoilt(result)) return true;
        }
        return false;
    }

    // Answers whether the line, or at least a place without text, was laid out.
    bool LayoutLine()
    {
        const PLACE first{block, slot, state, flow, emptyPlaces};
        TELINERESULT result;
        bool hasPlace = FillNextPlace(result);
        const bool isSpoilt = hasPlace && IsSpoilt(result);
        block->heedsCrowd |= isSpoilt || result.heedsCrowd || flow.initial.cells > 0;
        const bool isInWord = first.flow.lastKind == TE_BREAK_HYPHENATE;
        if (isSpoilt && !isInWord && flow.crowd == TE_CROWD_NONE) {
            const bool isWhole = PassNarrowPlaces(first, result);
            const bool isHere = block == first.block;
            if (!isWhole || !isHere) GoBackTo(first);
            hasPlace = isWhole ? isHere : FillNextPlace(result);
        }
        if (!hasPlace) {
            flow = first.flow;
            return false;
        }
        if (!IsEmptyPlace(result)) {
            emptyPlaces = 0;
            StoreLine(result);
        }
        flow.firstCell += result.count;
        ++flow.lineNumber;
        flow.lastKind = result.kind;
        return true;
    }

    void DropLinesBehind() // in the block
    {
        while (TELINE* line = last ? last->next : block->firstLine)
            TeRemoveLine(te, *line);
    }

    bool GoToNextBlock()
    {
        DropLinesBehind();
        if (!block->next) return false;
        TeEndBlockLayout(te, *block);
        block = block->next;
        TeBeginBlockLayout(te, *block, state);
        last = nullptr;
        slot = {};
        flow.lastKind = TE_BREAK_WORD;
        emptyPlaces = 0;
        return true;
    }
};

} // namespace

int32_t TeParagraphTop(TEINSTANCE& te, const TELINE& previous, const TENODE& node)
{
    const int64_t after = TeStyleFormat(te, previous.node->runs.back().value).gapAfter;
    const int64_t before = TeStyleFormat(te, node.runs.front().value).gapBefore;
    return TeSaturate(TeLineBaseline(previous) + after + before);
}

void TeLayoutParagraph(TEINSTANCE& te, TENODE& node, TELINE* previous, TEBLOCK*& block,
                       TEFLOWSTATE& state)
{
    if (!TeSetMeasuringStyle(te, node.runs[0].value)) {
        TeDropNodeLines(te, node, nullptr, nullptr);
        return;
    }
    PARAGRAPH paragraph{te, node, block, state};
    paragraph.flow.crowd = block->crowd;
    if (previous) {
        paragraph.last = previous;
        state.lastBaseline = TeLineBaseline(*previous); // this may be the first paragraph laid out
        paragraph.slot.y = TeParagraphTop(te, *previous, node);
    }
    node.firstLine = nullptr;
    while (paragraph.flow.lastKind != TE_BREAK_END) {
        if (!paragraph.LayoutLine() && !paragraph.GoToNextBlock()) return;
    }
    TeDropNodeLines(te, node, paragraph.last, nullptr);
}
