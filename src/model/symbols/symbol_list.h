// Symbols in drawing order: the content of layers and groups. Positions stay valid while other
// symbols come, go or change their place.
#pragma once

#include "geometry/points/function_ref.h"
#include "model/symbols/symbol.h"

#include <iterator>
#include <memory>
#include <optional>
#include <vector>

class CDrawStep;
class CPlaceIndex;

class CSymbolList
{
public:
    static constexpr uint32_t kNoSlot = UINT32_MAX;
    struct Node {
        CSymbolRef symbol;
        Node* previous = nullptr;
        Node* next = nullptr;
        uint32_t order = 0;      // rises along the list while it is numbered
        uint32_t slot = kNoSlot; // in CPlaceIndex
    };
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
    Iterator begin() const { return Iterator(head); }
    Iterator end() const { return Iterator(nullptr); }

    CSymbolList();
    CSymbolList(const CSymbolList& other); // shares the symbols
    CSymbolList& operator=(const CSymbolList&) = delete;
    ~CSymbolList();

    uint32_t GetCount() const { return count; }
    Position GetHead() const { return head; }
    Position GetTail() const { return tail; }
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

    bool Draw(CRenderContext& context, uint32_t drawFlags);
    void ForgetAllAttached();
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawFlags);
    RECT UniteBounds(bool withHidden); // GetBounds of all
    // In drawing order: those whose bounds pass the test, and others about which nothing is known.
    // A box around one that passes has to pass too.
    std::vector<CSymbol*> FindSymbols(FunctionRef<bool(const RECT&)> test);
    // The first one with this key that is wanted. Symbols without a key answer nothing.
    using KeyOf = std::optional<uint32_t> (*)(const CSymbol& symbol);
    CSymbol* FindByKey(KeyOf keyOf, uint32_t key, FunctionRef<bool(const CSymbol&)> isWanted);
    uint32_t GetContentFlags() const;
    uint32_t GetElementCount() const;

    bool ReadChunk(CChunkStream& stream); // after the begin tag
    bool WriteChunk(CChunkStream& stream);
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream);

private:
    struct INDEXES; // long lists have them, once somebody has asked

    static Node* Own(Position position) { return const_cast<Node*>(position); }
    void Link(Node* node, Node* previous, Node* next);
    void Unlink(Node* node);
    void Enter(Node* node); // after it got a symbol
    void Leave(Node* node); // before it loses its symbol
    void TellIndexes(Node* node);
    void NumberNodes();
    INDEXES* GetIndexes() const; // null: the list is short
    CPlaceIndex* GetPlaces();    // null: a walk will do
    template <class Index> bool Follow(Index& index);
    bool DrawFrom(Position node, const CDrawStep& step);
    bool DrawFound(std::vector<Node*> found, const CDrawStep& step);

    Node* head = nullptr;
    Node* tail = nullptr;
    uint32_t count = 0;
    uint32_t edits = 0; // walks along an index notice them
    bool isNumbered = true;
    uint32_t keepers = 0;
    struct REMOVED {
        std::unique_ptr<Node> node; // null: its symbol was replaced
        CSymbolRef symbol;
    };
    std::vector<REMOVED> removed; // while somebody keeps them
    mutable std::unique_ptr<INDEXES> indexes;
};
