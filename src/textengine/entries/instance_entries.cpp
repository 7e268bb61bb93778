// The life of an instance, and the drawing of its blocks.
#include "textengine/arithmetic.h"
#include "textengine/entries/entry_guard.h"
#include "textengine/line/line_drawing.h"
#include "textengine/line/line_record.h"
#include "textengine/text_engine.h"

namespace
{

// Draws the lines that `takes` lets pass, until the host stops the drawing.
template <class TAKES> TESTATUS DrawLines(TEINSTANCE& te, TEBLOCK& block, const TAKES& takes)
{
    // Set once for the block, before its first line is drawn.
    TeSetOrientation(te, block);
    // The host is asked before each line, including those `takes` will skip. A stopped drawing
    // still ends with TE_OK.
    for (TELINE* line = block.firstLine; line && te.host.GoesOn(); line = line->next) {
        if (takes(*line)) TeDrawLine(te, *line);
    }
    return TE_OK;
}

} // namespace

TEINSTANCEPTR TeCreate(CTextHost& host)
{
    // There is no status to return here, so running out of memory reaches the caller as an
    // exception.
    return TEINSTANCEPTR(new TEINSTANCE(host));
}

void TeDestroy::operator()(TEINSTANCE* te) const
{
    std::default_delete<TEINSTANCE>()(te);
}

TESTATUS TeCompactMemory(TEINSTANCE& te)
{
    // Shrinking may allocate a smaller buffer and so can itself run out of memory, hence the
    // guard. Pointers into cells and runs don't survive it.
    return TeGuarded([&] {
        te.damage.shrink_to_fit();
        for (const auto& node : te.nodes.All()) {
            node->cells.shrink_to_fit();
            node->runs.shrink_to_fit();
        }
        return TE_OK;
    });
}

void TeSetHostFlags(TEINSTANCE& te, uint16_t flags)
{
    te.hostFlags = flags;
}

uint16_t TeGetHostFlags(const TEINSTANCE& te)
{
    return te.hostFlags;
}

void TeSetInsertStyle(TEINSTANCE& te, TESTYLE* style)
{
    te.insertStyle = style;
}

void TeForgetStyles(TEINSTANCE& te)
{
    // Clears the instance's own style pointers; the runs of the nodes keep theirs.
    te.insertStyle = te.measuring.style = te.measuring.defaultStyle = nullptr;
}

TESTATUS TeDrawBlock(TEINSTANCE& te, TEBLOCK* block)
{
    return TeOnBlock(te, block, [&](TEBLOCK& shown) {
        shown.damageRect = {};
        return DrawLines(te, shown, [](const TELINE&) { return true; });
    });
}

TESTATUS TeDrawBlockRect(TEINSTANCE& te, TEBLOCK* block, const TERECT& rect)
{
    return TeOnBlock(te, block, [&](TEBLOCK& shown) {
        // Reset even though the lines outside `rect` are skipped.
        shown.damageRect = {};
        return DrawLines(te, shown,
                         [&](const TELINE& line) { return TeRectsMeet(TeLineRect(line), rect); });
    });
}

TESTATUS TeDrawLines(TEINSTANCE& te, TEBLOCK* block, const TELINE* first, const TELINE* last)
{
    return TeOnBlock(te, block, [&](TEBLOCK& shown) {
        bool isBetween = false;
        return DrawLines(te, shown, [&](const TELINE& line) {
            // With lines A, B, C, D, first B and last C: B switches drawing on, C is drawn and
            // switches it off, D is skipped. The same line for both draws just that one, a null
            // `last` draws to the block's end, and a `first` that is not in this block draws
            // nothing.
            const bool isDrawn = isBetween || &line == first;
            isBetween = isDrawn && &line != last;
            return isDrawn;
        });
    });
}
