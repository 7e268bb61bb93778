// Symbols in drawing order: the content of layers and groups. Positions stay valid while other
// symbols come, go or change their place.
#pragma once

#include "model/symbols/symbol.h"

#include <iterator>
#include <memory>
#include <vector>

class CSymbolList
{
public:
    struct Node {
        CSymbolRef symbol;
        Node* previous = nullptr;
        Node* next = nullptr;
    };
    using Position = Node*; // null: none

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

    CSymbolList() = default;
    CSymbolList(const CSymbolList& other); // shares the symbols
    CSymbolList& operator=(const CSymbolList&) = delete;
    ~CSymbolList() { RemoveAll(); }

    uint32_t GetCount() const { return count; }
    Position GetHead() const { return head; }
    Position GetTail() const { return tail; }
    Position Find(const CSymbol* symbol) const;

    Position InsertBefore(Position position, CSymbol* symbol); // null position: at the head
    Position InsertAfter(Position position, CSymbol* symbol);  // null position: at the tail
    Position AddTail(CSymbol* symbol) { return InsertAfter(nullptr, symbol); }
    void Remove(Position position);
    void RemoveAll();
    void MoveBefore(Position moved, Position position); // null position: to the head
    void MoveAfter(Position moved, Position position);  // null position: to the tail

    // While a guard lives, nodes that are removed stay where they are, but hold no symbol any more:
    // for walks that call the host, which may remove what it likes.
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
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawFlags);
    uint32_t GetContentFlags() const;
    uint32_t GetElementCount() const;

    bool ReadChunk(CChunkStream& stream); // after the begin tag
    bool WriteChunk(CChunkStream& stream);
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream);

private:
    void Link(Node* node, Node* previous, Node* next);
    void Unlink(Node* node);

    Node* head = nullptr;
    Node* tail = nullptr;
    uint32_t count = 0;
    uint32_t keepers = 0;
    std::vector<std::unique_ptr<Node>> removed; // while somebody keeps them
};
