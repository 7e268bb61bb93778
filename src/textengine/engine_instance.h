// The state of one engine: it owns the texts and blocks, and what lasts from call to call.
#pragma once

#include "textengine/engine_types.h"
#include "textengine/line/measuring_style.h"
#include "textengine/text_host.h"

#include <memory>
#include <vector>

struct TEREADING; // objects_read.h

struct TEINSTANCE {
    explicit TEINSTANCE(CTextHost& host);
    ~TEINSTANCE();

    CTextHost& host;
    CObjectStore<TENODE> nodes;
    CObjectStore<TEBLOCK> blocks;

    TEMEASURING measuring;
    TESTYLE* insertStyle = nullptr;
    uint32_t nodeSerial = 0; // the last node id given out
    uint16_t hostFlags = 0;

    bool reflowEnabled = true;
    std::vector<TEDAMAGE> damage; // what the last change did

    TESELECTION selection;
    TESELECTION mouseSelection, previousMouseSelection; // of a drag
    POINT lastMousePoint{};

    uint16_t objectCounter = 0; // while writing
    std::unique_ptr<TEREADING> reading;
};

// The pointer may be that of a block freed long ago.
bool TeIsInstanceBlock(const TEINSTANCE& te, const TEBLOCK* block);
// The first block of the chain that shows the text of this node; null when none does.
TEBLOCK* TeFindBlockOfContent(const TEINSTANCE& te, const TENODE& node);

// Whatever is freed is taken out of the selections first, so that they never name what is gone.
void TeForgetNode(TEINSTANCE& te, const TENODE& node);
void TeForgetChain(TEINSTANCE& te, const TENODE& chain); // all its nodes; they live on
void TeForgetLine(TEINSTANCE& te, const TELINE& line);
void TeForgetBlock(TEINSTANCE& te, const TEBLOCK& block);
