// One table for the whole process, which only grows.
#include "storage/document/property_names.h"

#include "storage/document/property_set.h"

#include <deque>
#include <unordered_map>

namespace
{

struct NAMETABLE {
    std::deque<std::string> names; // by id, from PROPID_FIRST_NAMED on; they never move
    std::unordered_map<std::string_view, uint32_t> ids;
};

NAMETABLE& GetTable()
{
    static NAMETABLE table;
    return table;
}

} // namespace

uint32_t PropDictFindId(std::string_view name, bool add)
{
    NAMETABLE& table = GetTable();
    const auto known = table.ids.find(name);
    if (known != table.ids.end()) return known->second;
    if (!add) return 0;
    const auto id = uint32_t(PROPID_FIRST_NAMED + table.names.size());
    table.ids.emplace(table.names.emplace_back(name), id);
    return id;
}

const std::string* PropDictGetName(uint32_t id)
{
    const NAMETABLE& table = GetTable();
    const uint32_t index = id - PROPID_FIRST_NAMED; // built-in ids wrap far beyond the table
    return index < table.names.size() ? &table.names[index] : nullptr;
}
