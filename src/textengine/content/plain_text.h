// Texts as bytes through the host's stream, without their styles.
#pragma once

#include "textengine/engine_types.h"

#include <functional>
#include <string>

struct TEINSTANCE;

using TEBYTESOURCE = std::function<bool(uint8_t& byte)>; // false at the end

TENODE& TeReadPlainText(TEINSTANCE& te, TESTYLE* style, const TEBYTESOURCE& source);
std::string TePlainText(const TENODE& node);
