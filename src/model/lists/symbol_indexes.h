// The indexes of a long list: its symbols by themselves, by their places and by their keys. Each is
// made once somebody has asked for such things a few times, and follows the changes from then on.
// Short lists have none.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/lists/symbol_node.h"

#include <memory>
#include <optional>

class CPlaceIndex;

class CSymbolIndexes
{
public:
    using Node = SYMBOLNODE;
    using KeyOf = std::optional<uint32_t> (*)(const CSymbol& symbol); // none: never found

    CSymbolIndexes();
    ~CSymbolIndexes();

    // What the list tells.
    void Number(Node& node);           // linked to its neighbours
    void Enter(Node& node);            // after it got a symbol
    void Leave(Node& node);            // before it loses its symbol
    void NoteChange(const Node& node); // of its symbol, or of its place
    void Clear();

    // What they know of the chain. Nothing: a walk along it will do.
    std::optional<Node*> Find(const SYMBOLCHAIN& chain, const CSymbol* symbol);
    std::optional<CSymbol*> FindByKey(const SYMBOLCHAIN& chain, KeyOf keyOf, uint32_t key,
                                      FunctionRef<bool(const CSymbol&)> isWanted);
    const CPlaceIndex* GetPlaces(const SYMBOLCHAIN& chain);

private:
    struct INDEXES;

    INDEXES* Get(const SYMBOLCHAIN& chain);
    void NumberAll(const SYMBOLCHAIN& chain);

    std::unique_ptr<INDEXES> made;
    bool isNumbered = true;
};
