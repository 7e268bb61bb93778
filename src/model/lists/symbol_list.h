// Symbols in drawing order: the content of layers and groups. Positions stay valid while other
// symbols come, go or change their place.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/lists/symbol_indexes.h"

#include <iterator>
#include <memory>
#include <utility>
#include <vector>

class CSymbolList
{
public:
    using Node = SYMBOLNODE;
    using Position = const Node*; // null: none. Only the list changes its nodes.

    // A range `for` walks the symbols, and passes over places that hold none.
    class Iterator
    {
    public:
        using iterator_category = std::forward_iterator_tag;
        using value_type = CSymbol;
        using difference_type = ptrdiff_t;
        using pointer = CSymbol*;
        using reference = CSymbol&;

        Iterator() = default;
        explicit Iterator(const Node* node) : node(node) { PassEmpty(); }
        CSymbol& operator*() const { return *node->symbol; }
        Iterator& operator++()
        {
            node = node->next;
            PassEmpty();
            return *this;
        }
        Iterator operator++(int)
        {
            const Iterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(const Iterator&) const = default;

    private:
        void PassEmpty()
        {
            while (node && !node->symbol)
                node = node->next;
        }
        const Node* node = nullptr;
    };
    Iterator begin() const { return Iterator(chain.head); }
    Iterator end() const { return Iterator(nullptr); }

    CSymbolList();
    CSymbolList(const CSymbolList& other); // shares the symbols
    CSymbolList& operator=(const CSymbolList&) = delete;
    ~CSymbolList();

    uint32_t GetCount() const { return chain.count; }
    uint32_t GetSymbolCount() const { return chain.symbols; } // without places that hold none
    uint32_t GetEditCount() const { return edits; } // walks notice by it what comes and goes
    Position GetHead() const { return chain.head; }
    Position GetTail() const { return chain.tail; }
    Position Find(const CSymbol* symbol) const;

    Position InsertBefore(Position position, CSymbol* symbol); // null position: at the head
    Position InsertAfter(Position position, CSymbol* symbol);  // null position: at the tail
    Position AddTail(CSymbol* symbol) { return InsertAfter(nullptr, symbol); }
    void Replace(Position position, CSymbol* symbol);
    CSymbol* MakeUnique(Position position); // as CRefHandle does; the caller may change the result
    void Remove(Position position);
    void RemoveAll(bool forgetAttached = false);
    void MoveBefore(Position moved, Position position); // null position: to the head
    void MoveAfter(Position moved, Position position);  // null position: to the tail

    // While a guard lives, nodes that are removed stay where they are, but hold no symbol any more,
    // and the symbols live on: for walks that call the host, which may remove what it likes.
    class KeepNodes
    {
    public:
        explicit KeepNodes(CSymbolList& list) : list(list) { ++list.keepers; }
        ~KeepNodes()
        {
            if (--list.keepers == 0) list.removed.clear();
        }
        KeepNodes(const KeepNodes&) = delete;
        KeepNodes& operator=(const KeepNodes&) = delete;

    private:
        CSymbolList& list;
    };

    // Answers one by one the symbols that a list has at the beginning, but for those that have left
    // their places by then. In between the host may change what it likes: what is left of the list
    // is noted when that is about to change.
    class Walk
    {
    public:
        Walk(CSymbolList& list, bool isReversed)
            : kept(list), list(list), isReversed(isReversed),
              next(isReversed ? list.GetTail() : list.GetHead()), outer(list.walks)
        {
            list.walks = this;
        }
        ~Walk() { list.walks = outer; }
        Walk(const Walk&) = delete;

        CSymbol* GetNext(); // null: that was the last one

    private:
        friend CSymbolList;
        void Advance() { next = isReversed ? next->previous : next->next; }

        const KeepNodes kept;
        CSymbolList& list;
        const bool isReversed;
        std::vector<std::pair<Position, const CSymbol*>> noted;
        size_t visited = 0; // of these
        Position next;      // after them
        Walk* const outer;  // of the same list: hosts begin one within another
    };

    bool Draw(CRenderContext& context, uint32_t drawFlags); // symbol_list_drawing.cpp
    void ForgetAllAttached();
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawFlags);
    RECT UniteBounds(bool withHidden); // GetBounds of all
    bool HoldsAnnotations();           // also in groups
    int32_t GetTipReach();             // the farthest
    // In drawing order: those whose bounds pass the test, and others about which nothing is known.
    // A box around one that passes has to pass too.
    std::vector<CSymbol*> FindSymbols(FunctionRef<bool(const RECT&)> test);
    // The same. False: a walk along the list is as quick.
    bool FindPlaces(FunctionRef<bool(const RECT&)> test, std::vector<Position>& found);
    // The first one with this key that is wanted. Symbols without a key answer nothing.
    using KeyOf = CSymbolIndexes::KeyOf;
    CSymbol* FindByKey(KeyOf keyOf, uint32_t key, FunctionRef<bool(const CSymbol&)> isWanted);
    uint32_t GetContentFlags() const;
    uint32_t GetDrawWeight() const;

    bool ReadChunk(CChunkStream& stream); // after the begin tag
    bool WriteChunk(CChunkStream& stream);
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream);

private:
    static Node* Own(Position position) { return const_cast<Node*>(position); }
    void BeginEdit(); // before anything else
    Node* MakeNode(CSymbol* symbol);
    void Link(Node* node, Node* previous, Node* next);
    void Unlink(Node* node);

    SYMBOLCHAIN chain;
    mutable CSymbolIndexes indexes;
    uint32_t edits = 0;
    uint32_t keepers = 0;
    Walk* walks = nullptr; // the innermost
    struct REMOVED {
        std::unique_ptr<Node> node; // null: its symbol was replaced
        CSymbolRef symbol;
    };
    std::vector<REMOVED> removed; // while somebody keeps them
};
