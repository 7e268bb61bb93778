/*
 * Finds the blocks of an instance and takes objects out of its three selections before they go.
 * The TeForget functions change carets and free nothing themselves. For nodes and chains the
 * engine's own selection is treated apart from the two of the mouse, whose carets are cleared one
 * by one; for lines and blocks all carets are treated alike.
 */
#include "textengine/engine_instance.h"

#include "textengine/linked_objects.h"
#include "textengine/objects_read.h"

namespace
{

// The carets that a drag keeps; the engine's own selection follows the text instead.
template <class VISIT> void ForEachMouseCaret(TEINSTANCE& te, const VISIT& visit)
{
    for (TESELECTION* selection : {&te.mouseSelection, &te.previousMouseSelection}) {
        visit(selection->anchor);
        visit(selection->caret);
    }
}

template <class VISIT> void ForEachCaret(TEINSTANCE& te, const VISIT& visit)
{
    visit(te.selection.anchor);
    visit(te.selection.caret);
    ForEachMouseCaret(te, visit);
}

} // namespace

TEINSTANCE::TEINSTANCE(CTextHost& host) : host(host) {}
// Defined here because the unique_ptr needs the complete type TEREADING, from objects_read.h, to
// delete it.
TEINSTANCE::~TEINSTANCE() = default;

bool TeIsInstanceBlock(const TEINSTANCE& te, const TEBLOCK* block)
{
    return te.blocks.Holds(block);
}

TEBLOCK* TeFindBlockOfContent(const TEINSTANCE& te, const TENODE& node)
{
    // Blocks name the first node of their text, so the search must start from that one.
    const TENODE* first = TeListFirst(&node);
    for (const auto& block : te.blocks.All()) {
        if (block->content == first) return TeListFirst(block.get());
    }
    return nullptr;
}

void TeForgetNode(TEINSTANCE& te, const TENODE& node)
{
    TECARET& anchor = te.selection.anchor;
    TECARET& caret = te.selection.caret;
    const bool anchorGoes = anchor.node == &node, caretGoes = caret.node == &node;
    if (anchorGoes) {
        // An end that goes moves to the other's node. When both go, anchor becomes null first, and
        // caret then takes that null from it.
        anchor.node = caretGoes ? nullptr : caret.node;
        anchor.atLineEnd = false;
    }
    if (caretGoes) {
        caret.node = anchor.node;
        caret.atLineEnd = false;
    }
    ForEachMouseCaret(te, [&](TECARET& mouse) {
        if (mouse.node == &node) mouse.node = nullptr;
    });
}

void TeForgetChain(TEINSTANCE& te, const TENODE& chain)
{
    // Membership is found through the links, so the chain must still be linked. One end inside it
    // clears both, so that no half selection is left.
    const TENODE* first = TeListFirst(&chain);
    const auto isInChain = [&](const TECARET& caret) {
        return caret.node && TeListFirst(caret.node) == first;
    };
    if (isInChain(te.selection.anchor) || isInChain(te.selection.caret)) {
        for (TECARET* caret : {&te.selection.anchor, &te.selection.caret}) {
            caret->node = nullptr;
            caret->atLineEnd = false;
        }
    }
    ForEachMouseCaret(te, [&](TECARET& mouse) {
        if (isInChain(mouse)) mouse.node = nullptr;
    });
}

void TeForgetLine(TEINSTANCE& te, const TELINE& line)
{
    ForEachCaret(te, [&](TECARET& caret) {
        // Node and offset stay, so the place in the text outlives the line.
        if (caret.line == &line) caret.line = nullptr;
    });
}

void TeForgetBlock(TEINSTANCE& te, const TEBLOCK& block)
{
    ForEachCaret(te, [&](TECARET& caret) {
        if (caret.block == &block) caret.block = nullptr;
    });
}
