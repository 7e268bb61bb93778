// Data of a kind that nobody here knows, taken apart into its tags, so that a save gives it back.
// The symbols and outlines inside are live objects.
#pragma once

#include "model/shapes/shape.h"
#include "model/symbols/symbol.h"

#include <variant>
#include <vector>

class CTaggedPairList final : public CRefObject
{
public:
    explicit CTaggedPairList(uint32_t tag) : tag(tag) {}
    CTaggedPairList(const CTaggedPairList& other); // shares symbols and outlines

    CObjectRef Clone() override { return MakeRef<CTaggedPairList>(*this); }
    void SetTag(uint32_t other); // empties the list

    // The owner is the object that holds the list: it stands in the stream under the data's id. A
    // list without one stands there itself, and must be held by handles. Contents of embedded
    // objects have tags of their own kind.
    bool ReadChunk(CChunkStream& stream, CRefObject* owner);
    bool ReadContentChunk(CChunkStream& stream, CRefObject* owner);
    bool WriteChunk(CChunkStream& stream, CRefObject* owner);
    // Whether the list makes one whole block behind the tag. A record may hold anything: between
    // other blocks it would make all that follows unreadable.
    bool IsBlock(uint32_t blockTag) const;
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream);

private:
    friend class CTaggedPairReader;

    enum PAIRKIND : uint32_t { // numbers of the record form
        PAIR_BEGIN = 0,
        PAIR_END = 1,
        PAIR_ID = 2,        // that the data were written under; 0: not shared
        PAIR_REFERENCE = 3, // to an object that was read before
        PAIR_TAG = 4,       // its data follow
        PAIR_DATA = 5,
        PAIR_SHAPE = 6,
        PAIR_SYMBOL = 7,
        PAIR_LIST = 8,
        PAIR_VALUE = 9,       // that a marker brings
        PAIR_PLAIN_DATA = 10, // without a length in the chunk form
        PAIR_ANY = UINT32_MAX // in no file
    };
    using Bytes = std::vector<uint8_t>;
    using ListRef = CRefHandle<CTaggedPairList>;
    struct PAIR {
        uint32_t kind;
        std::variant<uint32_t, Bytes, CShapeRef, CSymbolRef, ListRef, CWeakRef> value;
    };

    // Whether a pair's tag has the form that readers expect of the kind; and the kind that has to
    // come behind a pair, or PAIR_ANY.
    static bool HasSoundTag(uint32_t kind, uint32_t tag);
    static uint32_t GetKindBehind(uint32_t kind, uint32_t number, uint32_t openGroups);

    bool WritePair(CChunkStream& stream, const PAIR& pair, CRefObject* owner);
    CRefObject* FindToExpand(CChunkStream& stream, size_t index) const;
    bool ReadPair(CDocStream& stream, uint32_t kind);
    bool WritePair(CDocStream& stream, const PAIR& pair);

    uint32_t tag; // that introduced the data
    bool isBeingWritten = false;
    std::vector<PAIR> pairs;
};
