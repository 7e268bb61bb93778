// What the entries of text_engine.h have in common: foreign blocks are refused, memory that runs
// out ends a call with a status, and a change starts a new damage list and finds the selection's
// lines again.
#pragma once

#include "textengine/engine_instance.h"
#include "textengine/selection/caret_resolution.h"

#include <new>

template <class BODY> TESTATUS TeGuarded(const BODY& body)
{
    try {
        return body();
    } catch (const std::bad_alloc&) {
        return TE_ERR_NOMEM;
    }
}

template <class BODY> TESTATUS TeOnBlock(TEINSTANCE& te, TEBLOCK* block, const BODY& body)
{
    if (!TeIsInstanceBlock(te, block)) return TE_ERR_KIND;
    return TeGuarded([&] { return body(*block); });
}

template <class BODY> TESTATUS TeChanging(TEINSTANCE& te, TEDAMAGES& damage, const BODY& body)
{
    te.damage.clear();
    const TESTATUS status = TeGuarded([&] {
        const TESTATUS result = body();
        TeRecomputeSelection(te);
        return result;
    });
    damage = te.damage;
    return status;
}

template <class BODY>
TESTATUS TeChangingBlock(TEINSTANCE& te, TEBLOCK* block, TEDAMAGES& damage, const BODY& body)
{
    return TeChanging(te, damage, [&] {
        return TeIsInstanceBlock(te, block) ? TESTATUS(body(*block)) : TE_ERR_KIND;
    });
}
