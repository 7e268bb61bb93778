// Arrowheads as a value, and in both file forms.
//
//   record  u8 102, what files say of the ends (flags 4 and 8: their symbols follow), symbols
//   chunk   0x800000C2, u32 code of the creator, item 198 with what files say of the ends,
//           0x800000C6 and 0x800000C8 around the symbols
#include "model/arrowheads/custom_arrowheads.h"

#include "model/records/chunk_items.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "storage/services/hook_codes.h"
#include "storage/stream/format_versions.h"

#include <algorithm>

namespace
{

// Keeps the two ends of a line as a value that can be copied, compared, read and written. An end
// is a built-in type or a symbol, and a symbol takes the type's place. In a record the flags go
// first and say which symbols follow, start before end; in a chunk each symbol has a group of its
// own, which is left out when there is no symbol. Readers and writers stop at the first step that
// fails, so a failed read can leave the value partly filled.
constexpr uint8_t kRecordKind = 102;
enum HEADFLAG : uint8_t { HEAD_START_SYMBOL = 4, HEAD_END_SYMBOL = 8 };

constexpr uint32_t kStartSymbolTag = 0x800000C6, kEndSymbolTag = 0x800000C8;
constexpr uint32_t kSettingsTag = 198;
constexpr uint32_t kOldestFactor = 4;

// Symbols are equal when they hold the same ones.
bool IsSameHead(const ARROWHEADEND& a, const ARROWHEADEND& b)
{
    // Copied as ARROWEND, without the symbols, so that the type can be cleared and the other
    // settings compared at once.
    ARROWEND ours = a, theirs = b;
    ours.type = theirs.type = 0; // counts only without symbols
    if (!(ours == theirs)) return false;
    if (!a.symbol || !b.symbol) return !a.symbol && !b.symbol && a.type == b.type;
    // Compared by address: heads that share their symbols match, while the same symbol read twice
    // does not.
    const auto isSame = [](const CSymbol& one, const CSymbol& other) { return &one == &other; };
    const CSymbolList &one = a.symbol->children, &other = b.symbol->children;
    return std::equal(one.begin(), one.end(), other.begin(), other.end(), isSame);
}

// False without a symbol; one that is no group is dropped.
bool ReadSymbol(CDocStream& stream, OwnedGroup& group)
{
    CSymbolRef symbol;
    if (!SymCreateFromRecord(stream, symbol) || !symbol) return false;
    group = OwnedGroup::From(symbol);
    return true;
}

bool ReadSymbolItem(CChunkStream& stream, OwnedGroup& group)
{
    uint32_t tag = 0;
    CSymbolRef symbol;
    if (!stream.ReadValue(tag) || tag != SYMCHUNK_SYMBOL || !SymReadSymbolChunk(stream, symbol)) {
        return false;
    }
    // A symbol that is no group leaves the head as it was, and reading goes on.
    if (OwnedGroup read = OwnedGroup::From(symbol)) group = std::move(read);
    return true;
}

bool WriteSymbolItem(CChunkStream& stream, uint32_t tag, const OwnedGroup& group)
{
    return !group || ChunkWriteGroup(stream, tag, [&] { return group->WriteChunk(stream); });
}

} // namespace

CCustomArrowheads::CCustomArrowheads(uint32_t startType, uint32_t endType)
    : CLineEndStyle(LINEEND_SYMBOLS)
{
    start.type = startType;
    end.type = endType;
}

CCustomArrowheads::CCustomArrowheads(const CArrowheads& plain)
    : CLineEndStyle(LINEEND_SYMBOLS), ARROWSIZING(plain.sizing)
{
    // Assigns the ARROWEND part alone; the symbols stay empty.
    static_cast<ARROWEND&>(start) = plain.start;
    static_cast<ARROWEND&>(end) = plain.end;
}

std::unique_ptr<CLineEndStyle> CCustomArrowheads::Clone() const
{
    return std::make_unique<CCustomArrowheads>(*this);
}

bool CCustomArrowheads::IsEqual(const CLineEndStyle& other) const
{
    // The base class has to compare first, since the cast below needs `other` to be of this class.
    if (!CLineEndStyle::IsEqual(other)) return false;
    const auto& heads = static_cast<const CCustomArrowheads&>(other);
    return minSize == heads.minSize && sizeFactor == heads.sizeFactor &&
           IsSameHead(start, heads.start) && IsSameHead(end, heads.end);
}

uint32_t CCustomArrowheads::GetDrawWeight() const
{
    return (start.symbol ? start.symbol->GetDrawWeight() : 0) +
           (end.symbol ? end.symbol->GetDrawWeight() : 0);
}

// ---- file forms ----

bool CCustomArrowheads::ReadRecord(CDocStream& stream)
{
    uint8_t flags = 0;
    // The first call yields the flags that decide whether symbols are read at all, so it has to
    // stay in front.
    return ArrowEndsReadRecord(stream, flags, start, end, *this) &&
           (!(flags & HEAD_START_SYMBOL) || ReadSymbol(stream, start.symbol)) &&
           (!(flags & HEAD_END_SYMBOL) || ReadSymbol(stream, end.symbol));
}

bool CCustomArrowheads::WriteRecord(CDocStream& stream) const
{
    const auto flags =
        uint8_t((start.symbol ? HEAD_START_SYMBOL : 0) | (end.symbol ? HEAD_END_SYMBOL : 0));
    return stream.WriteFramed(RECORDFRAME_PART, [&] {
        return stream.WriteValue(kRecordKind) &&
               ArrowEndsWriteRecord(stream, flags, start, end, *this) &&
               (!start.symbol || start.symbol->WriteRecord(stream)) &&
               (!end.symbol || end.symbol->WriteRecord(stream));
    });
}

bool CCustomArrowheads::ReadChunk(CChunkStream& stream)
{
    const auto readSettings = [&] { return ArrowEndsRead(stream, start, end, *this); };
    return ChunkReadGroup(stream, kCreatedStyleTag, [&](uint32_t tag) {
        switch (tag) {
        case kSettingsTag:
            return ChunkReadFixed(stream, kArrowEndsChunkSize, readSettings);
        case kStartSymbolTag:
            return ReadSymbolItem(stream, start.symbol);
        case kEndSymbolTag:
            return ReadSymbolItem(stream, end.symbol);
        // ReadSymbolItem reads the symbol but not the end tag of the group around it, so that tag
        // arrives here as an item of its own.
        case kStartSymbolTag | TAG_MARKER_END:
        case kEndSymbolTag | TAG_MARKER_END:
            return true;
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
}

bool CCustomArrowheads::WriteChunk(CChunkStream& stream) const
{
    // The first chunk format gets a factor of 4 in place of fixed sizing. The change goes into a
    // copy, so the object itself keeps its sizing.
    const bool isTooOld =
        stream.GetFormatVersion() == FORMAT_CHUNKS_1 && sizeFactor == kFixedSizing;
    const ARROWSIZING sizing{minSize, isTooOld ? kOldestFactor : sizeFactor};
    return ChunkWriteGroup(stream, kCreatedStyleTag, [&] {
        // ReadChunk starts behind this code, so it has to be the first value in the group.
        return stream.WriteValue(uint32_t{HOOK_ARROWHEADS_CREATE}) &&
               ChunkWriteSized(stream, kSettingsTag, kArrowEndsChunkSize,
                               [&] { return ArrowEndsWrite(stream, start, end, sizing); }) &&
               WriteSymbolItem(stream, kStartSymbolTag, start.symbol) &&
               WriteSymbolItem(stream, kEndSymbolTag, end.symbol);
    });
}
