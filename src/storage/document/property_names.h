// The names of properties and their ids. A name has one id in the whole process, so that symbols
// keep their properties when they move to another drawing.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

uint32_t PropDictFindId(std::string_view name, bool add); // 0: unknown, and not to be added
const std::string* PropDictGetName(uint32_t id);          // null for an id that was never issued
