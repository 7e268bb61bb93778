// One table for the whole process that only grows; dictionaries hold ids of it.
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

CPropNameDict* currentDictionary = nullptr;

} // namespace

CPropNameDict::~CPropNameDict()
{
    if (currentDictionary == this) currentDictionary = nullptr;
}

uint32_t CPropNameDict::FindId(std::string_view name, bool add)
{
    NAMETABLE& table = GetTable();
    const auto known = table.ids.find(name);
    if (known != table.ids.end()) {
        if (add) used.insert(known->second);
        return used.contains(known->second) ? known->second : 0;
    }
    if (!add) return 0;
    const auto id = uint32_t(PROPID_FIRST_NAMED + table.names.size());
    table.ids.emplace(table.names.emplace_back(name), id);
    used.insert(id);
    return id;
}

bool CPropNameDict::GetName(uint32_t id, std::string& name, bool verify) const
{
    const std::string* const found = PropNameOfId(id);
    if (!found || (verify && !used.contains(id))) return false;
    name = *found;
    return true;
}

CPropNameDict* PropDictGetCurrent()
{
    return currentDictionary;
}

void PropDictSetCurrent(CPropNameDict* dictionary)
{
    currentDictionary = dictionary;
}

bool PropDictGetName(uint32_t id, std::string& name, bool verify)
{
    return currentDictionary && currentDictionary->GetName(id, name, verify);
}

uint32_t PropDictFindId(std::string_view name, bool add)
{
    return currentDictionary ? currentDictionary->FindId(name, add) : 0;
}

const std::string* PropNameOfId(uint32_t id)
{
    const NAMETABLE& table = GetTable();
    const uint32_t index = id - PROPID_FIRST_NAMED; // built-in ids wrap far beyond the table
    return index < table.names.size() ? &table.names[index] : nullptr;
}
