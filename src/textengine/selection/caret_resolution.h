// Finds the line of a caret after a change, a layout or a step.
#pragma once

#include "textengine/engine_types.h"

struct TEINSTANCE;

// A line that ends inside a word. Behind its last letter the caret may stand on this line, or
// before the first letter of the next one; both are the same position.
bool TeEndsSoftly(const TELINE& line);
bool TeEndsBlank(const TELINE& line); // behind the blank the next line begins
// Sets where the caret stands on a line; it aims there, too, unless the step keeps its goal.
void TePlaceOnLine(TECARET& caret, TELINE& line, int32_t offset, int32_t x);

TECARET TeCaretAt(TEINSTANCE& te, const TEPOSITION* position, bool isAnchor);
bool TeResolveCaret(TEINSTANCE& te, TECARET& caret, bool isAnchor); // false: the step failed
// A movement of -1 or 1 stops at both places of a soft line end. TE_START and TE_END lead to the
// lines above and below.
bool TeStepSelection(TEINSTANCE& te, TESELECTION& selection, int32_t amount, bool isMovement);
void TeRecomputeSelection(TEINSTANCE& te); // the instance's, after a layout
// A selection whose caret isn't laid out goes on to the end of what is. False when its start isn't
// either.
bool TeCompleteSelection(TESELECTION& selection);
