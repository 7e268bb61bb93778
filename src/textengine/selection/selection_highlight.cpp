/*
 * Marks a selection by passing its pieces, line by line, to a highlight callback that inverts
 * them. Nothing here records what is shown, so the old selection given to an update has to be the
 * one drawn last. An update inverts just the difference between two selections where it can;
 * otherwise it takes the old one off and puts the new one on.
 */
#include "textengine/selection/selection_highlight.h"

#include "textengine/engine_instance.h"
#include "textengine/line/line_position.h"
#include "textengine/line/line_record.h"
#include "textengine/selection/caret_resolution.h"
#include "textengine/selection/selection_record.h"

namespace
{

bool IsSameCaret(const TECARET& a, const TECARET& b)
{
    return a.node == b.node && a.offset == b.offset && a.atLineEnd == b.atLineEnd;
}

// Where a line ends softly one place has two carets, and nothing lies between them.
bool IsEmpty(const TESELECTION& selection)
{
    return selection.anchor.node == selection.caret.node &&
           selection.anchor.offset == selection.caret.offset;
}

} // namespace

void TeInvertSelection(TEINSTANCE& te, const TESELECTION& selection, const TEHIGHLIGHT& highlight)
{
    if (IsEmpty(selection)) {
        if (!selection.caret.line) return;
        TeSetOrientation(te, *selection.caret.block);
        TeHighlightCaret(te, selection.caret, highlight);
        return;
    }
    TESELECTION shown = TeNormalized(selection);
    if (!TeCompleteSelection(shown)) return;
    const TELINE* last = shown.caret.line;
    const TEBLOCK* block = nullptr;
    int32_t from = shown.anchor.x;
    for (const TELINE* line = shown.anchor.line; line; line = TeNextLine(*line)) {
        if (line->block != block) TeSetOrientation(te, *line->block);
        block = line->block;
        TeHighlightLineRange(te, *line, from, line == last ? shown.caret.x : TE_END, highlight);
        if (line == last) return;
        from = TE_START;
    }
}

void TeUpdateHighlight(TEINSTANCE& te, const TESELECTION& old, const TESELECTION& now,
                       const TEHIGHLIGHT& highlight)
{
    const bool hasSameAnchor = IsSameCaret(old.anchor, now.anchor);
    if (hasSameAnchor && IsSameCaret(old.caret, now.caret)) return;
    // With the anchor at 2, a caret going from 5 to 8 inverts 5 to 8, and one going from 5 to 3
    // takes 3 to 5 off again. An empty selection is drawn as a caret and not as a range, so it
    // needs the full redraw below.
    if (hasSameAnchor && !IsEmpty(old) && !IsEmpty(now)) {
        const TESELECTION changed{old.caret, now.caret};
        if (!IsEmpty(changed)) TeInvertSelection(te, changed, highlight);
        return;
    }
    TeInvertSelection(te, old, highlight);
    TeInvertSelection(te, now, highlight);
}
