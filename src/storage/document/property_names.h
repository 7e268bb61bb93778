// The names of properties and their ids. A name has one id in the whole process, so that symbols
// keep their properties when they move to another drawing, and ends with the last value under it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Keeps the name of an id, if it has one.
class CPropertyId
{
public:
    CPropertyId(uint32_t wanted); // becomes 0 when no name has it, or has it any more
    CPropertyId(const CPropertyId& other) : CPropertyId(other.id) {}
    CPropertyId& operator=(const CPropertyId&) = delete;
    ~CPropertyId();

    operator uint32_t() const { return id; }

private:
    uint32_t id;
};

CPropertyId PropDictFindId(std::string_view name, bool add); // 0: unknown, and not to be added
const std::string* PropDictGetName(uint32_t id);             // null: no name has this id
