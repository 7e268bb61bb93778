// Hands the words of a node to a callback that may write others in their place.
#pragma once

#include "textengine/text_host.h"

struct TEINSTANCE;

// Answers the callback's last result; `to` follows the text.
int TeReplaceNodeWords(TEINSTANCE& te, TENODE& node, int32_t from, int32_t& to,
                       const TEWORDCALLBACK& callback);
