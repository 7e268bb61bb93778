// One table for the whole process.
#include "storage/document/property_names.h"

#include "storage/document/property_set.h"

#include <unordered_map>

namespace
{

struct PROPNAME {
    std::string text;
    size_t holders = 0;
};

// The keys of ids are views of the texts in names, so a name enters names first and leaves it
// last.
struct NAMETABLE {
    std::unordered_map<uint32_t, PROPNAME> names; // by id; they never move
    std::unordered_map<std::string_view, uint32_t> ids;
    uint32_t lastId = PROPID_FIRST_NAMED - 1;
};

NAMETABLE& GetTable()
{
    static auto* const table = new NAMETABLE; // values may end after static objects
    return *table;
}

PROPNAME* FindName(uint32_t id)
{
    if (id < PROPID_FIRST_NAMED) return nullptr;
    const auto found = GetTable().names.find(id);
    return found == GetTable().names.end() ? nullptr : &found->second;
}

} // namespace

CPropertyId::CPropertyId(uint32_t wanted) : id(wanted)
{
    PROPNAME* const name = FindName(id);
    if (name) ++name->holders;
    if (!name && id >= PROPID_FIRST_NAMED) id = 0;
}

CPropertyId::~CPropertyId()
{
    PROPNAME* const name = FindName(id);
    if (!name || --name->holders > 0) return;
    // The last holder takes the name out of both maps. This one goes first, since its key views
    // the text that the second erase frees.
    GetTable().ids.erase(name->text);
    GetTable().names.erase(id);
}

CPropertyId PropDictFindId(std::string_view name, bool add)
{
    NAMETABLE& table = GetTable();
    const auto known = table.ids.find(name);
    if (known != table.ids.end()) return known->second;
    if (!add) return 0;
    // The first id is 0x10000. After 0xFFFFFFFF the count wraps to 0, and the loop runs past the
    // built-in ids and those still held.
    do {
        ++table.lastId; // a process may live long enough to start anew
    } while (table.lastId < PROPID_FIRST_NAMED || table.names.contains(table.lastId));
    const PROPNAME& added = table.names[table.lastId] = {std::string(name)};
    // Held before the second map grows: if memory ends there, the destructor removes the name
    // again.
    const CPropertyId id(table.lastId);
    table.ids.emplace(added.text, id);
    return id;
}

const std::string* PropDictGetName(uint32_t id)
{
    const PROPNAME* const name = FindName(id);
    return name ? &name->text : nullptr;
}
