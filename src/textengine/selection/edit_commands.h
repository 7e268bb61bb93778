// Typed keys: a list of characters and steps of the caret, carried out with as few layouts as the
// steps allow.
#pragma once

#include "textengine/engine_types.h"

#include <span>

struct TEINSTANCE;

void TeApplyEdit(TEINSTANCE& te, TESELECTION& selection, std::span<TEEDITCMD> commands);
