// One edit command at the caret.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

struct TECOMMANDRESULT {
    int32_t move = 0;     // positions; TE_START and TE_END are the lines above and below
    bool changed = false; // the text must be laid out again
};
// Node and position follow the text when a paragraph is split or joined.
TECOMMANDRESULT TeExecuteContentCommand(TEINSTANCE& te, TENODE*& node, int32_t& position,
                                        TEEDITCMD& command);
