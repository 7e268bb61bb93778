/*
 * Turns a block of text from an older drawing into a text symbol and finds where it belongs.
 * ImpMakeBlockText reads the block into pieces, chooses a frame, settles indents and alignment in
 * the pieces, and only then gives them to the text as runs. Some helpers lay out a text of their
 * own just to measure its lines. ImpGetBlockShift works on the symbol made here and returns the
 * move that takes it to its box.
 */
#include "import/texts/block_text.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "geometry/points/function_ref.h"
#include "geometry/points/rectangles.h"
#include "import/texts/text_nodes.h"
#include "import/texts/text_runs.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/text_symbol.h"
#include "text/object/drawing_text.h"
#include "textengine/content/node_lines.h"

#include <algorithm>

namespace
{

// One line in one look.
bool IsLabel(const IMPNODE& node, std::span<const BLOCKPIECE> pieces)
{
    constexpr uint16_t kOrientation = NODETEXTBLOCK::FREE_LINES | NODETEXTBLOCK::VERTICAL;
    // There must be at least one piece; ImpMakeBlockText has returned before this when there is
    // none with words.
    const CHARFORMATREC& character = pieces[0].format.character;
    return pieces.size() == 1 && node.type != NODE_PATH_TEXT && node.block->entries.size() == 1 &&
           node.block->objects.empty() &&
           (node.block->flags & kOrientation) == NODETEXTBLOCK::FREE_LINES &&
           character.tracking == 0 && character.wordSpace == 0;
}

// It grows while the words don't fit, since letters may be wider here, up to twice its height.
// Columns need room on both sides.
void SetFrame(CDrawingText& text, SIZE size, const IMPNODE& node, int32_t top = 0)
{
    constexpr int kSteps = 8;
    // Each try leaves its frame in the text, so the last one tried is the one that stays, even if
    // nothing fits. A side of 800 grows by 100 a step up to 1600; one below 8 still grows by 1.
    const auto fits = [&](int wider, int higher) {
        const auto grow = [](int64_t side, int steps) {
            return side + std::max<int64_t>(side / kSteps, 1) * steps;
        };
        const RECT box{0, top, GeoSaturate(grow(size.cx, wider)),
                       GeoSaturate(top + grow(size.cy, higher))};
        text.SetFrame(*MakeRef<CRectShape>(box));
        return !text.HasOverflow();
    };
    const bool hasColumns = node.block->flags & NODETEXTBLOCK::VERTICAL;
    for (int i = 0; i <= kSteps; ++i) {
        // The first try is the size as it was. Columns then grow in width alone, in height alone
        // and in both before the next step, so the smallest step that helps wins. Level lines grow
        // in height only.
        if ((hasColumns && fits(i, 0)) || fits(0, i) || (hasColumns && fits(i, i))) return;
    }
}

// A line hangs from its first letters. How far larger ones behind these reach above the first line.
int32_t GetReachAbove(const CDrawingText& text)
{
    const TELINE* const line = text.frame->block->firstLine;
    if (!line) return 0;
    const auto getSize = [](const TESTYLE* style) {
        return static_cast<const CTextStyle*>(style)->format.GetFont().height;
    };
    // Only letters taller than the first ones count, as the line already hangs from those. A top
    // at -30 then gives a reach of 30.
    const bool grows = getSize(line->tallestStyle) > getSize(line->node->runs.front().value);
    return grows ? std::max(-line->topY, 0) : 0;
}

bool ShowsFrame(const IMPNODE& node) // by its lines, which run along it, or by its ground
{
    return node.block->flags & NODETEXTBLOCK::VERTICAL || node.flags & NODE_OPAQUE;
}

// The first line stays below the top of the box, and all words in the frame.
void KeepInBox(CDrawingText& text, SIZE size, const IMPNODE& node)
{
    // This needs the runs in the text, since both the reach and the overflow come from laid out
    // lines.
    const int32_t above = ImpIsLevel(node) ? GetReachAbove(text) : 0;
    if (text.IsFrameless()) {
        text.anchor.y = above;
        if (above > 0) text.PlaceFrameless();
    } else if (above > 0 || text.HasOverflow()) {
        // A frame that can't be seen begins lower by the reach. One that shows keeps its top at 0,
        // and the words are centred in it instead.
        SetFrame(text, size, node, ShowsFrame(node) ? 0 : above);
        if (above > 0 && ShowsFrame(node)) text.SetFitMode(TEXTFIT_MIDDLE); // the ground stays
    }
}

std::vector<TEXTRUN> MakeRuns(std::span<const BLOCKPIECE> pieces)
{
    std::vector<TEXTRUN> runs;
    for (const BLOCKPIECE& piece : pieces)
        runs.push_back({piece.words, piece.format});
    return runs;
}

void ForEachParagraph(std::span<BLOCKPIECE> pieces, FunctionRef<void(std::span<BLOCKPIECE>)> call)
{
    // A piece that ends in a return closes its paragraph, and the last one may lack it. The pieces
    // "a", "b\r", "c" make two calls, with the first two and with the third. No call gets an empty
    // span.
    for (size_t begin = 0, end = 1; begin < pieces.size(); begin = end++) {
        while (end < pieces.size() && !pieces[end - 1].words.ends_with('\r'))
            ++end;
        call(pieces.subspan(begin, end - begin));
    }
}

// All lines of a paragraph stand beside a high object that it begins with, where there is room for
// words. So it needs less room below them.
void StandBesideObject(std::span<BLOCKPIECE> pieces, int32_t width, const OLDERTABLES& tables)
{
    const PARAFORMATREC& first = pieces[0].format.paragraph;
    if (!first.object || first.objectFlags != TXT_CH_OBJECT) return;
    const SIZE object = GeoRectExtent(first.object->GetBounds());
    const auto text = MakeRef<CDrawingText>();
    // No line may be cut off by the height here, because the distances between lines are what is
    // measured.
    text->SetFrame(*MakeRef<CRectShape>(RECT{0, 0, width, INT32_MAX}));
    text->SetRuns(MakeRuns(pieces));
    const TEBLOCK& block = *text->frame->block;
    const TELINE* const line = block.firstLine;
    // Something must stand beside the object in its line, and the paragraph must go on below. An
    // object no higher than the step to the second line needs no room beside it.
    const bool goesOn = line && line->endCell > 1 && !line->lastInParagraph && line->next;
    if (!goesOn || object.cy <= int64_t{line->next->y} - line->y) return;
    for (BLOCKPIECE& piece : pieces) {
        PARAFORMATREC& paragraph = piece.format.paragraph;
        // The first line starts at the sum of both indents, which stays the same, while the others
        // move right by the object's width. With an object 500 wide, 0 and 0 become 500 and -500.
        paragraph.leftIndent = GeoSaturate(int64_t{paragraph.leftIndent} + object.cx);
        paragraph.firstLinesIndent = GeoSaturate(int64_t{paragraph.firstLinesIndent} - object.cx);
    }
    text->SetRuns(MakeRuns(pieces));
    const TELINE* const last = TeNodeLastLine(*block.content);
    const int64_t depth = last ? int64_t{last->y} - block.firstLine->y : 0;
    // What the lines now fill beside the object comes off the gap, down to the entry's own gap.
    // With a gap of 900 and an own one of 100, a depth of 400 leaves 500, and one of 850 leaves
    // 100. It is worked out before the loop, which overwrites the gap it starts from.
    const int32_t gap = GeoSaturate(
        std::max<int64_t>(first.gapAfter - depth, tables.ToUnits(pieces[0].entry->gapAfter)));
    for (BLOCKPIECE& piece : pieces)
        piece.format.paragraph.gapAfter = gap;
}

RECT UniteBoxes(const NODETEXTBLOCK& block, const OLDERTABLES& tables)
{
    RECT box = kEmptyRect;
    for (const NODETEXTENTRY& entry : block.entries)
        GeoUnionRect(box, entry.box, box);
    return tables.ToUnits(box);
}

bool IsMixed(const NODETEXTBLOCK& block)
{
    // The block must have an entry.
    const uint8_t first = block.entries[0].alignment;
    return std::ranges::any_of(
        block.entries, [&](const NODETEXTENTRY& entry) { return entry.alignment != first; });
}

// Takes a line to where its entry wants it in the box, though it is aligned as the first one is.
void IndentLine(std::span<BLOCKPIECE> pieces, uint8_t alignment, const RECT& box,
                const OLDERTABLES& tables)
{
    const NODETEXTENTRY& entry = *pieces[0].entry;
    // In empty lines new words may begin.
    const bool isEmpty = std::ranges::none_of(pieces, &BLOCKPIECE::HasWords);
    const uint8_t wanted = isEmpty ? alignment : entry.alignment;
    // Where both the line and the text keep to the left, the line's own indents already put it
    // right.
    if (wanted == 0 && alignment == 0) return;
    const auto text = MakeRef<CDrawingText>();
    text->SetRuns(MakeRuns(pieces));
    const TELINE* const shown = text->frame->block->firstLine; // null: the letters are too large
    const RECT line{0, 0, shown ? shown->lineWidth : 0, 0};
    const PARAFORMATREC& own = pieces[0].format.paragraph;
    // Where the line begins if its entry asks for no alignment. Otherwise the aligned place is
    // taken, counted from the left side of the box.
    int64_t x = int64_t{own.leftIndent} + (own.firstLines != 0 ? own.firstLinesIndent : 0);
    if (wanted != 0) {
        const RECT room = isEmpty ? box : tables.ToUnits(entry.box);
        x = int64_t{ImpAlign(line, room, wanted, true).x} - box.left;
    }
    const int64_t spare = int64_t{GeoRectExtent(box).cx} - line.right;
    for (BLOCKPIECE& piece : pieces) {
        PARAFORMATREC& paragraph = piece.format.paragraph;
        paragraph.leftIndent = 0;
        if (alignment == 0) {
            paragraph.firstLines = 1;
            paragraph.firstLinesIndent = GeoSaturate(x);
        } else {
            // In a box 1000 wide, a line of 300 has 700 to spare. To begin at 100 it needs a right
            // indent of 700 - 100 = 600 when aligned right. Centred it needs 700 - 200 = 500: the
            // middle of the 500 left is 250, and the line runs from 100 to 400. The indent may
            // become negative when the line must go beyond the middle.
            paragraph.rightIndent = GeoSaturate(spare - (alignment == ALIGN_RIGHT ? x : 2 * x));
        }
    }
}

// Lines that nothing holds are aligned alike. Where their entries differ, they are so as the first
// words, whose look new ones will have.
void AlignAlike(CDrawingText& text, std::span<BLOCKPIECE> pieces, const IMPNODE& node,
                const OLDERTABLES& tables)
{
    // A reference into the text's own format, so that the text and its pieces end up with the same
    // alignment.
    int32_t& alignment = text.format.paragraph.alignment;
    if (ImpIsLevel(node) && IsMixed(*node.block)) {
        // There is such a piece, since ImpMakeBlockText gives up on blocks without words.
        const BLOCKPIECE& first = *std::ranges::find_if(pieces, &BLOCKPIECE::HasWords);
        alignment = first.format.paragraph.alignment;
        const RECT box = UniteBoxes(*node.block, tables);
        ForEachParagraph(pieces, [&](std::span<BLOCKPIECE> line) {
            IndentLine(line, first.entry->alignment, box, tables);
        });
    }
    for (BLOCKPIECE& piece : pieces)
        piece.format.paragraph.alignment = alignment;
}

void SetPath(CDrawingText& text, const IMPNODE& node, const OLDERTABLES& tables)
{
    std::vector<POINT> points;
    for (const POINT point : node.points) {
        points.push_back(tables.ToUnits(point));
    }
    TEXTPATHREC path;
    path.mode = TEXTPATH_TURNED;
    path.flag = 1;
    text.SetPath(*MakeRef<CPolyCurveShape>(CURVE_BEZIER, points, false), path);
}

} // namespace

// Gives a null symbol when no piece has words. The order matters: whether the text is frameless is
// known only after SetFrame, and the pieces' paragraphs must be settled before they become runs.
CSymbolRef ImpMakeBlockText(const IMPNODE& node, const OLDERTABLES& tables,
                            CNodeConverter& converter)
{
    std::vector<BLOCKPIECE> pieces = ImpReadRuns(node, tables, converter);
    const auto first = std::ranges::find_if(pieces, &BLOCKPIECE::HasWords);
    if (first == pieces.end()) return {};
    // In empty lines before it, new words will begin.
    for (auto piece = pieces.begin(); piece != first; ++piece)
        piece->format.paragraph.alignment = first->format.paragraph.alignment;

    const auto text = MakeRef<CDrawingText>();
    // The text as a whole takes its styles and alignment from the last piece.
    const TEXTFORMAT& last = pieces.back().format;
    text->format.styles = STYLESET(last.styles);
    text->format.paragraph.alignment = last.paragraph.alignment;
    if (node.flags & NODE_OPAQUE) {
        text->format.background.fill = std::make_unique<CSolidFill>(ImpToColor(node.secondColor));
    }
    // A label needs no frame, indents or runs, so it leaves early with its words alone. The
    // entry's alignment across and the block's own are joined as bits.
    if (IsLabel(node, pieces)) {
        text->SetText(pieces[0].words);
        ImpKeepAligned(*text, node.block->entries[0].alignment | node.block->alignment);
        return MakeRef<CTextSymbol>(text.Get());
    }
    // Without points there is no path to follow, and the block is laid out like the others.
    const bool isOnPath = node.type == NODE_PATH_TEXT && !node.points.empty();
    const SIZE size = GeoRectExtent(ImpGetBlockBox(node, tables, !ShowsFrame(node)));
    if (ImpIsFramed(node) && !isOnPath) SetFrame(*text, size, node);
    if (ImpIsFramed(node) && ImpIsLevel(node)) {
        ForEachParagraph(pieces, [&](std::span<BLOCKPIECE> paragraph) {
            StandBesideObject(paragraph, size.cx, tables);
        });
    }
    if (text->IsFrameless()) AlignAlike(*text, pieces, node, tables);
    if (node.block->flags & NODETEXTBLOCK::VERTICAL) text->SetVertical();
    text->SetRuns(MakeRuns(pieces));
    // Called after SetRuns, as only then can the words overflow the frame.
    KeepInBox(*text, size, node);
    if (ImpIsLevel(node)) ImpKeepAligned(*text, node.block->alignment);
    if (isOnPath) SetPath(*text, node, tables);
    return MakeRef<CTextSymbol>(text.Get());
}

POINT ImpGetBlockShift(const IMPNODE& node, const OLDERTABLES& tables, CSymbol& symbol,
                       bool isMeasured)
{
    const NODETEXTBLOCK& block = *node.block;
    const std::vector<NODETEXTENTRY>& entries = block.entries;
    if (entries.empty()) return {0, 0};
    // A measured text in a frame needs no move, and one without a frame goes by the offset of its
    // first entry. The block's own shift isn't added here.
    if (isMeasured) {
        const auto& text = static_cast<const CDrawingText&>(*symbol.GetTextObject());
        return text.frame ? POINT{0, 0} : tables.ToUnits(entries[0].offset);
    }
    const CTextObject& text = *symbol.GetTextObject();
    const bool isFrameless = text.IsFrameless();
    // Mixed entries have no common alignment, so they count as 0. A frameless text is asked for
    // the one it really has, since AlignAlike may have chosen it.
    uint8_t across = IsMixed(block) ? 0 : entries[0].alignment;
    if (isFrameless) across = ImpFromParagraphAlignment(text.GetAlignment());
    const RECT box = UniteBoxes(block, tables);
    POINT shift{isFrameless ? box.left : tables.ToUnits(ImpGetLeftEdge(block)), box.top};
    const bool isForPath = node.type == NODE_PATH_TEXT;
    const auto alignment = uint8_t(across | block.alignment);
    if (block.flags & NODETEXTBLOCK::VERTICAL && !isForPath) {
        // Free lines run down from the object's point, and their boxes lie as if they were level.
        // Others end at the right side of theirs, where the block's own alignment may move them.
        const bool areFree = block.flags & NODETEXTBLOCK::FREE_LINES;
        // The sides of the box become top and bottom: one that reaches from 200 to 900 across
        // gives a room from 200 to 900 down.
        const RECT room = areFree ? RECT{0, box.left, 0, box.right} : box;
        const bool isOfBlock = isFrameless && !areFree && block.alignment != 0;
        // Shifting by two bits turns an alignment across into the same one down, because columns
        // run downwards.
        const auto down = isOfBlock ? block.alignment : uint8_t(across << 2);
        const RECT bounds = symbol.GetBounds();
        shift.x = areFree ? 0 : GeoSaturate(int64_t{room.right} - bounds.right);
        shift.y = ImpAlign(bounds, room, down, true).y;
    } else if (isForPath || (isFrameless && alignment != 0)) {
        const bool isUpright = !isForPath && node.rotation == 0 && block.escapement == 0;
        RECT bounds = symbol.GetBounds();
        const bool isIndented = ImpIsLevel(node) && (IsMixed(block) || (isUpright && across == 0));
        // Indented lines aren't moved by their own width. An empty width at 0 aligns the origin of
        // the indents with the box instead of the words.
        if (isIndented) bounds.left = bounds.right = 0; // from where indents count
        shift = ImpAlign(bounds, box, alignment, isUpright);
    }
    // The block's own shift is added whichever way the place was found.
    return GeoPointSum(shift, tables.ToUnits(block.shift));
}
