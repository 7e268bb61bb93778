// The words of a text block, each with its look.
#pragma once

#include "import/node_converter.h"
#include "import/nodes/text_block.h"
#include "text/format/run_style.h"

struct BLOCKPIECE {
    const NODETEXTENTRY* entry = nullptr;
    std::string words; // a paragraph ends with 13
    TEXTFORMAT format;

    bool HasWords() const { return words.find_first_not_of('\r') != std::string::npos; }
};

// Whether the block has lines of its own width, which the text fills.
bool ImpIsFramed(const IMPNODE& node);
bool ImpIsLevel(const IMPNODE& node); // not vertical, turned by its font or along a path
int32_t ImpGetLeftEdge(const NODETEXTBLOCK& block); // from where its lines are indented
// Around its entries. The room below is for words that are added, or higher or wider here.
RECT ImpGetBlockBox(const IMPNODE& node, const OLDERTABLES& tables, bool hasRoomBelow);

std::vector<BLOCKPIECE> ImpReadRuns(const IMPNODE& node, const OLDERTABLES& tables,
                                    CNodeConverter& converter);
