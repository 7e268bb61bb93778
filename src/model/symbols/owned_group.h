// A group that belongs to one holder: a copy of the holder has a copy of the group.
#pragma once

#include "model/symbols/group_symbol.h"

#include <memory>

class OwnedGroup
{
public:
    OwnedGroup() = default;
    OwnedGroup(CRefHandle<CGroupSymbol> group) : group(std::move(group)) {}
    OwnedGroup(const OwnedGroup& other)
        : group(other.group ? RefAs<CGroupSymbol>(other.group->CloneSymbol()) : nullptr)
    {
    }
    OwnedGroup(OwnedGroup&&) noexcept = default;
    OwnedGroup& operator=(OwnedGroup other) noexcept
    {
        std::swap(group, other.group);
        return *this;
    }

    // What was read from a file may be another kind of symbol: then there is no group.
    static OwnedGroup From(const CSymbolRef& symbol) { return RefAs<CGroupSymbol>(symbol); }

    CGroupSymbol* Get() const { return group.Get(); }
    CGroupSymbol* operator->() const { return group.Get(); }
    CGroupSymbol& operator*() const { return *group; }
    explicit operator bool() const { return bool(group); }

private:
    CRefHandle<CGroupSymbol> group;
};
