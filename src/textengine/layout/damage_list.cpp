/*
 * Keeps the union of a block's line rectangles and turns the changes gathered in blocks into
 * entries of te.damage. TeTextBounds rebuilds the union only while hasTextBounds is off, and
 * TeMoveInBounds turns it off when a move may have shrunk the union. TeSetDamageExtra finds its
 * entry by block, so it has an effect only once TeAddDamage has listed that block.
 */
#include "textengine/layout/damage_list.h"

#include "textengine/engine_instance.h"
#include "textengine/layout/text_block.h"
#include "textengine/line/line_record.h"

#include <algorithm>

namespace
{

TERECT ShownRect(TERECT lineRect) // lines without ink have a place, too
{
    lineRect.width = std::max(lineRect.width, 1);
    lineRect.height = std::max(lineRect.height, 1);
    return lineRect;
}

} // namespace

const TERECT& TeTextBounds(TEBLOCK& block)
{
    if (!block.hasTextBounds) {
        block.textBounds = {};
        for (const TELINE* line = block.firstLine; line; line = line->next)
            block.textBounds = TeRectUnion(block.textBounds, ShownRect(TeLineRect(*line)));
        block.hasTextBounds = true;
    }
    return block.textBounds;
}

void TeMoveInBounds(TEBLOCK& block, const TERECT& before, const TERECT& now)
{
    const TERECT bounds = block.textBounds, old = ShownRect(before), next = ShownRect(now);
    // An empty rectangle means that the line had no place yet; ShownRect would make it a 1 by 1
    // spot that could pass for an edge.
    const bool wasAtEdge =
        before != TERECT{} &&
        ((old.x <= bounds.x && next.x > old.x) || (old.y <= bounds.y && next.y > old.y) ||
         (TeRight(old) >= TeRight(bounds) && TeRight(next) < TeRight(old)) ||
         (TeBottom(old) >= TeBottom(bounds) && TeBottom(next) < TeBottom(old)));
    // With the right edge at 100, a line that shrinks from 100 to 80 forces a rebuild; one that
    // grows from 60 to 80 doesn't.
    if (wasAtEdge) block.hasTextBounds = false;
    block.textBounds = TeRectUnion(bounds, next);
}

void TeAddDamage(TEINSTANCE& te, TEBLOCK& block)
{
    TEDAMAGE damage;
    damage.textBounds = TeTextBounds(block);
    damage.changedExtent = block.changedExtent;
    damage.block = &block;
    damage.hostValue = block.hostValue;
    damage.width = block.width;
    damage.height = block.height;
    damage.damageRect = block.damageRect;
    damage.overflow = TeBlockOverflows(block);
    te.damage.push_back(damage);
    block.damageRect = block.changedExtent = {};
    block.flags &= ~TE_BLOCK_DAMAGED;
}

void TeListDamagedBlocks(TEINSTANCE& te, TEBLOCK& chain)
{
    for (TEBLOCK* block = TeListFirst(&chain); block; block = block->next) {
        if (block->flags & TE_BLOCK_DAMAGED) TeAddDamage(te, *block);
    }
}

void TeSetDamageExtra(TEINSTANCE& te, const TELINE& first, const TELINE& last)
{
    // If a block has several entries, the first one takes the lines.
    const auto damage = std::ranges::find(te.damage, first.block, &TEDAMAGE::block);
    if (damage == te.damage.end()) return;
    damage->firstLine = &first;
    damage->lastLine = &last;
    damage->linesRect = TeLinesRect(first, last);
}
