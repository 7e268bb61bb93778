// The values of a property set. How they are stored in files stands in property_streaming.cpp.
#include "storage/document/property_set.h"

#include <utility>

bool PROPORDER::operator()(uint32_t a, uint32_t b) const
{
    if (a == b || a < PROPID_FIRST_NAMED || b < PROPID_FIRST_NAMED) return a < b;
    const std::string* const nameOfA = PropDictGetName(a);
    const std::string* const nameOfB = PropDictGetName(b);
    if (nameOfA && nameOfB) return *nameOfA < *nameOfB;
    return nameOfA || nameOfB ? nameOfA != nullptr : a < b; // ids that no name has come last
}

CPropertySet::CPropertySet(const CPropertySet& other)
    : flag1(other.flag1), visible(other.visible),
      values(other.values ? std::make_unique<Values>(*other.values) : nullptr)
{
}

CPropertySet& CPropertySet::operator=(const CPropertySet& other)
{
    // The copy is whole before the move replaces anything, so a failed copy leaves the set as it
    // was, and a set can be assigned to itself.
    return *this = CPropertySet(other);
}

const PROPVALUE* CPropertySet::Find(uint32_t id) const
{
    if (!values) return nullptr;
    const auto found = values->find(id);
    return found == values->end() ? nullptr : &found->second;
}

bool CPropertySet::Store(uint32_t id, PROPVALUE value)
{
    // Holds the name while the value goes in; the key in the map is a holder of its own. An id
    // that no name has turns to 0 here and is refused.
    const CPropertyId held(id);
    if (held != id) return false;
    if (values) {
        values->insert_or_assign(held, std::move(value));
        return true;
    }
    auto first = std::make_unique<Values>(); // never left empty, also when memory ends here
    first->emplace(held, std::move(value));
    values = std::move(first);
    return true;
}

bool CPropertySet::GetWord(uint16_t id, uint16_t& value) const
{
    if (id == PROPID_FLAG1 || id == PROPID_VISIBLE) {
        value = id == PROPID_FLAG1 ? flag1 : visible;
        return true;
    }
    const PROPVALUE* const found = Find(id);
    if (!found || found->isText) return false;
    // 70000 comes out as 4464, and -1 as 65535.
    value = uint16_t(found->number);
    return true;
}

bool CPropertySet::GetTextRaw(uint32_t id, std::string& text) const
{
    const PROPVALUE* const found = Find(id);
    if (!found) return false;
    text = found->isText ? found->text : std::to_string(found->number);
    return true;
}

bool CPropertySet::GetTextByName(const char* name, std::string& text) const
{
    const CPropertyId id = PropDictFindId(name, false);
    return id != 0 && GetTextRaw(id, text);
}

bool CPropertySet::SetNumber(uint16_t id, int32_t value)
{
    // The flags live outside the map and take the lowest bit: 3 sets one, 2 clears it.
    if (id != PROPID_FLAG1 && id != PROPID_VISIBLE) return SetNumberRaw(id, value);
    (id == PROPID_FLAG1 ? flag1 : visible) = value & 1;
    return true;
}

bool CPropertySet::SetNumberRaw(uint32_t id, int32_t value)
{
    return Store(id, {.text = {}, .number = value, .isText = false});
}

bool CPropertySet::SetNumberByName(const char* name, int32_t value)
{
    // The temporary id holds a new name until Store has put a holder into the map.
    return SetNumberRaw(PropDictFindId(name, true), value);
}

bool CPropertySet::SetTextRaw(uint32_t id, const char* text)
{
    if (text) return Store(id, {.text = text, .number = 0, .isText = true});
    if (values) {
        values->erase(id);
        // WriteEntries marks the last entry of a map that is there, and would write no end for an
        // empty one.
        if (values->empty()) values.reset();
    }
    return true;
}

bool CPropertySet::SetTextByName(const char* name, const char* text)
{
    // A null text adds no name, and under an unknown name there is nothing to take out, which
    // counts as success.
    const CPropertyId id = PropDictFindId(name, text != nullptr);
    return id == 0 || SetTextRaw(id, text);
}

uint32_t CPropertySet::GetFirstId(uint32_t& next) const
{
    next = 0;
    if (!values || values->empty()) return 0;
    next = values->begin()->first;
    // With ids 5 and 112 this returns 5 and leaves 112 in next; the following call returns 112 and
    // leaves 0.
    return GetNextId(next);
}

uint32_t CPropertySet::GetNextId(uint32_t& next) const
{
    // Cleared first, so that each early return ends the walk. If 112 is removed from 5, 112 and
    // 113 while next is 112, the call returns 113.
    const uint32_t id = std::exchange(next, 0);
    if (!values) return 0;
    const auto here = values->lower_bound(id); // the id itself, or what took its place
    if (id == 0 || here == values->end()) return 0;
    if (const auto after = std::next(here); after != values->end()) next = after->first;
    return here->first;
}
