// Selects the next or previous word, line, paragraph or block, or goes to the ends of the present
// one. Editors build their keys from pairs of these.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

enum TECARETCOMMAND { // the first four of each kind select, the others set the caret
    TE_GO_PREVIOUS_WORD,
    TE_GO_NEXT_WORD,
    TE_GO_PREVIOUS_LETTERS, // words of letters only
    TE_GO_NEXT_LETTERS,
    TE_GO_WORD_START,
    TE_GO_WORD_END,
    TE_GO_LINE_UP,
    TE_GO_LINE_DOWN,
    TE_GO_PREVIOUS_LINE,
    TE_GO_NEXT_LINE,
    TE_GO_LINE_START,
    TE_GO_LINE_END,
    TE_GO_PREVIOUS_NODE,
    TE_GO_NEXT_NODE,
    TE_GO_NODE_START,
    TE_GO_NODE_END,
    TE_GO_FIRST_NODE,
    TE_GO_LAST_NODE,
    TE_GO_PREVIOUS_BLOCK,
    TE_GO_NEXT_BLOCK,
    TE_GO_BLOCK_START,
    TE_GO_BLOCK_END,
};

// False when there is nothing in that direction; the selection stays as it was.
bool TeMoveSelection(TEINSTANCE& te, TESELECTION& selection, int command);
