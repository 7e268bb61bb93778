// Texts in and out, as chains of nodes and as bytes.
#include "textengine/content/content_node.h"
#include "textengine/content/node_edit.h"
#include "textengine/content/node_lines.h"
#include "textengine/content/plain_text.h"
#include "textengine/content/run_array.h"
#include "textengine/content/text_record.h"
#include "textengine/entries/entry_guard.h"
#include "textengine/layout/block_chain.h"
#include "textengine/layout/reflow.h"
#include "textengine/line/line_record.h"
#include "textengine/text_engine.h"

namespace
{

// The block that shows a node, or whose text begins with it.
TEBLOCK* BlockOf(const TEINSTANCE& te, const TENODE& node)
{
    // A node with lines names its block directly. One without lines can only be found as the start
    // of a block's content.
    return node.firstLine ? node.firstLine->block : TeFindBlockOfContent(te, node);
}

// Reflow begins at the first block of the chain, even if the text was appended through a later
// one, and is told the first new node.
TESTATUS AppendAndLayOut(TEINSTANCE& te, TEBLOCK& block, TENODE& chain)
{
    TeAppendToBlock(block, chain);
    TeReflow(te, *TeListFirst(&block), &chain);
    return TE_OK;
}

// The returned source keeps a reference to the instance and must not outlive it. It asks the host
// for one byte at a time, and any result other than 1 counts as the end of the text.
TEBYTESOURCE HostBytes(TEINSTANCE& te)
{
    return [&te](uint8_t& byte) { return te.host.ReadBytes(&byte, 1) == 1; };
}

// Paragraphs "a" and "b" give "a", paragraphEnd, "b", textEnd: the last node gets textEnd in place
// of paragraphEnd. A null chain gives an empty string without either.
std::string ChainText(const TENODE* chain, const char* paragraphEnd, const char* textEnd)
{
    std::string text;
    for (; chain; chain = chain->next) {
        text += TePlainText(*chain);
        text += chain->next ? paragraphEnd : textEnd;
    }
    return text;
}
constexpr char kParagraphEnd[] = "\r\r";

// Walks along a list of ranges, whose nodes come in the order of their chain.
class CNodeFinder
{
public:
    TENODE* Find(const TESTYLECHANGE& change)
    {
        // The walk starts again at the head for another chain, after running off the end, or when
        // the wanted number lies behind the current node. Otherwise it goes on from where it
        // stopped, so a sorted list needs one pass.
        if (chain != change.chain || !node || node->nodeNumber > change.nodeNumber) {
            chain = node = change.chain;
        }
        // Relies on ascending node numbers. If the wanted number is missing, the walk stops at the
        // next higher one; past the end it yields null.
        while (node && node->nodeNumber < change.nodeNumber)
            node = node->next;
        return node;
    }

private:
    TENODE* chain = nullptr;
    TENODE* node = nullptr;
};

} // namespace

// ---- chains ----
TESTATUS TeCopyContent(TEINSTANCE& te, const TENODE* chain, TENODE*& copy)
{
    return TeGuarded([&] {
        copy = TeCopyChain(te, chain);
        return TE_OK;
    });
}

TESTATUS TeSplitContent(TEINSTANCE& te, TENODE* first, TENODE* node)
{
    if (!first || !node) return TE_ERR_KIND;
    return TeGuarded([&] { return TeSplitChain(te, *first, *node); });
}

TESTATUS TeGetChainTextLength(TEINSTANCE&, const TENODE* chain, int64_t& length)
{
    length = TeChainTextLength(chain);
    return TE_OK;
}

TESTATUS TeGetFirstRunValue(TEINSTANCE&, const TENODE* node, TESTYLE*& value)
{
    // A null node is no error: the value becomes null and the status is TE_OK.
    value = node ? TeNodeFirstRunValue(*node) : nullptr;
    return TE_OK;
}

// ---- styles ----
TESTATUS TeGetChainStyleSet(TEINSTANCE&, const TENODE* chain, std::vector<TESTYLE*>& styles)
{
    return TeGuarded([&] {
        styles.clear();
        // Starts at the given node and not at the head of its chain, so styles used only in
        // earlier paragraphs are left out.
        for (; chain; chain = chain->next)
            TeAddNodeToStyleSet(styles, *chain);
        return TE_OK;
    });
}

TESTATUS TeGetBlockStyleSet(TEINSTANCE& te, TEBLOCK* block, std::vector<TESTYLE*>& styles)
{
    return TeOnBlock(te, block, [&](const TEBLOCK& shown) {
        styles.clear();
        // Only the lines of this block count; text in other blocks of the chain, or text that
        // isn't shown, adds no styles.
        for (const TELINE* line = shown.firstLine; line; line = line->next) {
            TeAddLineStyles(*line, styles);
        }
        return TE_OK;
    });
}

TESTATUS TeGetStyleSet(TEINSTANCE& te, TEOBJECT* object, std::vector<TESTYLE*>& styles)
{
    if (!object) return TE_ERR_KIND;
    // Whatever isn't a block is taken for a node, so callers must pass one of these two kinds.
    return object->kind == TE_KIND_BLOCK
               ? TeGetBlockStyleSet(te, static_cast<TEBLOCK*>(object), styles)
               : TeGetChainStyleSet(te, static_cast<TENODE*>(object), styles);
}

TESTATUS TeGetChainStyleChanges(TEINSTANCE&, TENODE* chain, std::vector<TESTYLECHANGE>& changes)
{
    if (!chain) return TE_ERR_KIND;
    return TeGuarded([&] {
        changes.clear();
        for (const TENODE* node = chain; node; node = node->next) {
            // The start node goes along with each paragraph because a change names its place by
            // chain and node number, which is how CNodeFinder looks it up.
            TeAddNodeStyleChanges(changes, *chain, *node, TE_START, TE_END);
        }
        return TE_OK;
    });
}

TESTATUS TeSetSelectionStyle(TEINSTANCE& te, std::span<const TESTYLECHANGE> changes,
                             TEDAMAGES& damage)
{
    return TeChanging(te, damage, [&] {
        CNodeFinder finder;
        TENODE *first = nullptr, *last = nullptr;
        for (size_t i = 0; i < changes.size(); ++i) {
            const TESTYLECHANGE& change = changes[i];
            // An entry without a value changes nothing itself, yet its position still ends the
            // entry before it, as the end is read from the next entry whether that has a value or
            // not.
            TENODE* node = change.value ? finder.Find(change) : nullptr;
            if (!node) continue;
            // A style reaches to the next change in the same paragraph, or else to the paragraph's
            // end. With changes at 0 and 5 in node 2, the first covers cells 0 to 5 and the second
            // runs from 5 to TE_END.
            const bool endsHere = i + 1 < changes.size() &&
                                  changes[i + 1].nodeNumber == change.nodeNumber &&
                                  changes[i + 1].chain == change.chain;
            const int32_t end = endsHere ? changes[i + 1].position : TE_END;
            TeSetNodeRunValue(te, *node, change.position, end, change.value);
            if (!first) first = node;
            last = node;
        }
        // One reflow after the loop covers the span from the first to the last changed node, which
        // expects the changes in chain order. Without a block the styles are still set, but
        // nothing is laid out.
        TEBLOCK* block = first ? BlockOf(te, *first) : nullptr;
        if (block) TeReflow(te, *block, first, last);
        return TE_OK;
    });
}

// ---- texts with their styles ----
TESTATUS TeGetContentText(TEINSTANCE&, const TENODE* chain, TETEXTREC& text)
{
    return TeGuarded([&] {
        text = TeChainText(chain);
        return TE_OK;
    });
}

TESTATUS TeAppendContent(TEINSTANCE& te, TEBLOCK* block, const TETEXTREC& text, TEDAMAGES& damage)
{
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& shown) {
        return AppendAndLayOut(te, shown, TeBuildChain(te, text));
    });
}

TESTATUS TeReplaceContentText(TEINSTANCE& te, TENODE* node, const TETEXTREC& text,
                              TEDAMAGES& damage)
{
    return TeChanging(te, damage, [&] {
        if (!node) return TE_ERR_KIND;
        TEBLOCK* block = BlockOf(te, *node);
        if (!block) return TE_ERR_LINK;
        // The given node only serves to find the block; it is the block's whole content that is
        // refilled. Reflow therefore starts with the first block of the chain and the node
        // returned here.
        TENODE& first = TeRefillChain(te, block->content, text);
        TeReflow(te, *TeListFirst(block), &first);
        return TE_OK;
    });
}

// ---- plain text ----
TESTATUS TeImportText(TEINSTANCE& te, TEBLOCK* block, TESTYLE* style, TEDAMAGES& damage)
{
    return TeChangingBlock(te, block, damage, [&](TEBLOCK& shown) {
        // The style is handed to the reader along with the host's bytes; the two imports without a
        // block pass null instead.
        return AppendAndLayOut(te, shown, TeReadPlainText(te, style, HostBytes(te)));
    });
}

TESTATUS TeImportChain(TEINSTANCE& te, TENODE*& chain)
{
    return TeGuarded([&] {
        chain = &TeReadPlainText(te, nullptr, HostBytes(te));
        return TE_OK;
    });
}

TESTATUS TeImportTextFromMemory(TEINSTANCE& te, const std::string& text, TENODE*& chain)
{
    return TeGuarded([&] {
        size_t position = 0;
        chain = &TeReadPlainText(te, nullptr, [&](uint8_t& byte) {
            // The end is reported once all bytes are used: "ab" gives two bytes and then false.
            // Length alone decides, so a zero byte inside the text doesn't end it.
            if (position == text.size()) return false;
            byte = uint8_t(text[position++]);
            return true;
        });
        return TE_OK;
    });
}

TESTATUS TeExportText(TEINSTANCE& te, const TENODE* chain)
{
    return TeGuarded([&] {
        // The last paragraph gets the same ending as the others, so texts exported one after
        // another stay apart.
        const std::string text = ChainText(chain, kParagraphEnd, kParagraphEnd);
        // A short write counts as failure, even though part of the text may have reached the host
        // by then.
        return te.host.WriteBytes(text.data(), text.size()) == text.size() ? TE_OK : TE_ERR_IO;
    });
}

TESTATUS TeExportTextToMemory(TEINSTANCE&, const TEOBJECT* object, std::string& text)
{
    if (!object) return TE_ERR_KIND;
    return TeGuarded([&] {
        // For a block this is its whole content and not just the text on its lines. A block
        // without content gives an empty string and TE_OK.
        text =
            ChainText(object->kind == TE_KIND_BLOCK ? static_cast<const TEBLOCK*>(object)->content
                                                    : static_cast<const TENODE*>(object),
                      kParagraphEnd, "");
        return TE_OK;
    });
}
