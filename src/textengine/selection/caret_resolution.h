// Finds the line of a caret after a change, a layout or a step.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

TECARET TeCaretAt(TEINSTANCE& te, const TEPOSITION& position);
bool TeResolveCaret(TEINSTANCE& te, TECARET& caret, bool isAnchor); // false: the step failed
bool TeStepSelection(TEINSTANCE& te, TESELECTION& selection, int32_t amount, bool movement);
void TeRecomputeSelection(TEINSTANCE& te);                        // the instance's, after a layout
bool TeCompleteSelection(TEINSTANCE& te, TESELECTION& selection); // to the end of the text
