// Typed keys: a list of characters and steps of the caret, carried out with as few layouts as the
// steps allow. A list that is applied again ends where a step finds its text gone: TE_ERR_NOTFOUND.
#pragma once

#include "textengine/engine_types.h"

#include <span>

struct TEINSTANCE;

TESTATUS TeApplyEdit(TEINSTANCE& te, TESELECTION& selection, std::span<TEEDITCMD> commands);
