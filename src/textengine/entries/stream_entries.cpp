// Texts in the engine's own form.
#include "textengine/content/content_node.h"
#include "textengine/engine_stream.h"
#include "textengine/entries/entry_guard.h"
#include "textengine/layout/reflow.h"
#include "textengine/objects_read.h"
#include "textengine/region/region_stream.h"
#include "textengine/text_engine.h"

namespace
{

// Blocks and nodes go their own ways.
template <class BODY> TESTATUS OnObject(TEINSTANCE& te, TEOBJECT* object, const BODY& body)
{
    // The kind decides the cast, so `body` must accept both a block and a node; callers pass a
    // lambda with an auto parameter. Blocks are checked for belonging to the instance, nodes are
    // not.
    if (!object) return TE_ERR_KIND;
    if (object->kind == TE_KIND_BLOCK) return TeOnBlock(te, static_cast<TEBLOCK*>(object), body);
    return TeGuarded([&] { return body(*static_cast<TENODE*>(object)); });
}

template <class BODY> TESTATUS WhileReading(TEINSTANCE& te, const BODY& body)
{
    // Without a reading begun by TeBeginRead, the body isn't run and the state error is returned.
    return te.reading ? TeGuarded(body) : TE_ERR_STATE;
}

} // namespace

// ---- writing ----
TESTATUS TeBeginWrite(TEINSTANCE& te)
{
    // Numbering starts again from 0. A host that writes several objects into one stream calls this
    // once, before preparing the first.
    te.objectCounter = 0;
    return TE_OK;
}

TESTATUS TePrepareWrite(TEINSTANCE& te, TEOBJECT* object)
{
    return OnObject(te, object, [&](auto& numbered) { return TePrepareWrite(te, numbered); });
}

TESTATUS TeWriteBlock(TEINSTANCE& te, TEBLOCK* block)
{
    return TeOnBlock(te, block, [&](TEBLOCK& written) { return TeWriteBlock(te, written); });
}

TESTATUS TeWriteChain(TEINSTANCE& te, TENODE* firstNode)
{
    if (!firstNode) return TE_ERR_KIND;
    return TeGuarded([&] {
        // The nodes must be prepared before they are written; if that fails, nothing is written.
        const TESTATUS status = TePrepareWrite(te, *firstNode);
        return status == TE_OK ? TeWriteNodes(te, *firstNode) : status;
    });
}

TESTATUS TeWriteObject(TEINSTANCE& te, TEOBJECT* object)
{
    // Resets the counter itself, so a single object needs no TeBeginWrite. For the same reason it
    // can't continue a numbering already under way.
    te.objectCounter = 0;
    // Null goes this way too and is refused by TeWriteChain.
    if (!object || object->kind != TE_KIND_BLOCK) {
        return TeWriteChain(te, static_cast<TENODE*>(object));
    }
    const TESTATUS status = TePrepareWrite(te, object);
    return status == TE_OK ? TeWriteBlock(te, static_cast<TEBLOCK*>(object)) : status;
}

TESTATUS TeGetBlockStreamSize(TEINSTANCE& te, TEBLOCK* block, uint64_t& size)
{
    return TeOnBlock(te, block, [&](const TEBLOCK& written) {
        size = 136 + 32; // a little more than it takes
        // Linked blocks share their text, so it is counted with the first block alone. A later
        // block comes to 168 bytes, plus its region if it has one.
        for (const TENODE* node = written.prev ? nullptr : written.content; node;
             node = node->next) {
            size += TeNodeStreamSize(*node);
        }
        if (written.region) size += TeRegionStreamSize(*written.region);
        return TE_OK;
    });
}

// ---- reading ----
TESTATUS TeBeginRead(TEINSTANCE& te)
{
    return TeGuarded([&] {
        te.reading = std::make_unique<TEREADING>();
        return TE_OK;
    });
}

TESTATUS TeReadBlock(TEINSTANCE& te, TEFRAME* hostValue, TEBLOCK*& block)
{
    block = nullptr;
    return WhileReading(te, [&] { return TeReadBlockRecord(te, hostValue, block); });
}

TESTATUS TeReadChain(TEINSTANCE& te, TENODE*& firstNode)
{
    firstNode = nullptr;
    return WhileReading(te, [&] { return TeReadNodes(te, firstNode); });
}

TESTATUS TeResolveReferences(TEINSTANCE& te, TEOBJECT* object)
{
    return WhileReading(te, [&] {
        return OnObject(te, object, [&](auto& read) {
            TeResolveStyles(te, read);
            return TE_OK;
        });
    });
}

TESTATUS TeReadBlockAlone(TEINSTANCE& te, TEBLOCK*& block)
{
    block = nullptr;
    TESTATUS status = TeBeginRead(te);
    if (status == TE_OK) status = TeReadBlock(te, nullptr, block);
    // A block may exist although `status` reports a problem. It is then resolved and linked all
    // the same, and the caller gets both the block and that status.
    const TESTATUS ended = !block ? status : TeGuarded([&] {
        TeResolveStyles(te, *block);
        TeLinkBlocksRead(te);
        return TE_OK;
    });
    if (ended == TE_OK) return status;
    // Frees everything this reading made, including the block, so the pointer must be cleared as
    // well.
    TeAbortRead(te);
    block = nullptr;
    return ended;
}

TESTATUS TeEndRead(TEINSTANCE& te, TEDAMAGES& damage)
{
    return TeChanging(te, damage, [&] {
        if (!te.reading) return TE_ERR_STATE;
        // Blocks are linked before the layout, because text has to flow on from one block of a
        // chain to the next.
        TeLinkBlocksRead(te);
        TeLayoutDirtyBlocks(te);
        return TE_OK;
    });
}

void TeAbortRead(TEINSTANCE& te)
{
    if (te.reading) TeFreeAllRead(te);
}
