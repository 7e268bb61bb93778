// The symbols of a long list by what hosts look for, a name or a number. Equal ones have equal
// keys. What has changed since the keys were sorted stands in a short list beside them.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/lists/symbol_indexes.h"

#include <vector>

class CKeyIndex
{
public:
    using Node = SYMBOLNODE;

    CKeyIndex(const Node* head, CSymbolIndexes::KeyOf keyOf);

    bool Take(const Node& node); // one that is new or has changed. False: time for a new index

    // The first one in the drawing order that is wanted. Symbols that have left the list are still
    // known: `nodeOf` answers null for them.
    const Node* Find(uint32_t key, FunctionRef<const Node*(const CSymbol*)> nodeOf,
                     FunctionRef<bool(const CSymbol&)> isWanted) const;

    uint64_t seen; // changes of CChangeLog

private:
    struct ENTRY {
        uint32_t key;
        const CSymbol* symbol;
    };
    const CSymbolIndexes::KeyOf keyOf;
    std::vector<ENTRY> sorted;  // by their keys, equal ones in drawing order
    std::vector<ENTRY> changed; // by their symbols; they count in place of the others
};
