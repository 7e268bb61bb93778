// Arrowheads as a value, and in both file forms.
//
//   record  u8 102, u8 flags (bits 0, 1: start and end use the line's style; 2, 3: their symbols
//           follow), u8 types, u8 mirrors, five u16 of the start and of the end, u16 minSize and
//           sizeFactor, symbols
//   chunk   0x800000C2, u32 code of the creator, item 198 with 18 u16, 0x800000C6 and 0x800000C8
//           around the symbols
#include "model/arrowheads/custom_arrowheads.h"

#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "storage/services/hook_codes.h"

#include <algorithm>

namespace
{

constexpr uint8_t kRecordKind = 102;
enum HEADFLAG : uint8_t {
    HEAD_START_USES_LINE = 1,
    HEAD_END_USES_LINE = 2,
    HEAD_START_SYMBOL = 4,
    HEAD_END_SYMBOL = 8
};

constexpr uint32_t kCreatedStyleTag = 0x800000C2;
constexpr uint32_t kStartSymbolTag = 0x800000C6, kEndSymbolTag = 0x800000C8;
constexpr uint32_t kSettingsTag = 198, kSettingsSize = 36;
constexpr uint16_t kOldestVersion = 0x100; // knows no fixed sizing
constexpr uint16_t kOldestFactor = 4;

// Symbols are equal when they hold the same ones.
bool IsSameHead(const ARROWHEADEND& a, const ARROWHEADEND& b)
{
    if (a.lengthPercent != b.lengthPercent || a.widthPercent != b.widthPercent ||
        a.offsetX != b.offsetX || a.offsetY != b.offsetY || a.angle != b.angle ||
        a.mirror != b.mirror || a.usesLineStyle != b.usesLineStyle) {
        return false;
    }
    if (!a.symbol || !b.symbol) return !a.symbol && !b.symbol && a.type == b.type;
    const auto isSame = [](const CSymbol& one, const CSymbol& other) { return &one == &other; };
    const CSymbolList &ours = a.symbol->children, &theirs = b.symbol->children;
    return std::equal(ours.begin(), ours.end(), theirs.begin(), theirs.end(), isSame);
}

// ---- records ----

struct SIZES { // as records have them
    uint16_t lengthPercent, widthPercent;
    int16_t offsetX, offsetY;
    uint16_t angle;
};

SIZES SizesOf(const ARROWHEADEND& head)
{
    return {uint16_t(head.lengthPercent), uint16_t(head.widthPercent), int16_t(head.offsetX),
            int16_t(head.offsetY), head.angle};
}

void SetSizes(ARROWHEADEND& head, const SIZES& sizes)
{
    head.lengthPercent = sizes.lengthPercent;
    head.widthPercent = sizes.widthPercent;
    head.offsetX = sizes.offsetX;
    head.offsetY = sizes.offsetY;
    head.angle = sizes.angle;
}

// False without a symbol; one that is no group is dropped.
bool ReadSymbol(CDocStream& stream, OwnedGroup& group)
{
    CSymbolRef symbol;
    if (!SymCreateFromRecord(stream, symbol) || !symbol) return false;
    group = OwnedGroup::From(symbol);
    return true;
}

// ---- chunks ----

struct SETTINGS { // as chunks have them
    struct HEAD {
        int16_t type;
        SIZES sizes;
        int16_t mirror, usesLineStyle;
    } start, end;
    uint16_t minSize, sizeFactor;
};
static_assert(sizeof(SETTINGS) == kSettingsSize);

SETTINGS::HEAD SettingsOf(const ARROWHEADEND& head)
{
    return {int16_t(head.type), SizesOf(head), int16_t(head.mirror), int16_t(head.usesLineStyle)};
}

void SetSettings(ARROWHEADEND& head, const SETTINGS::HEAD& stored)
{
    head.type = uint32_t(int32_t{stored.type});
    SetSizes(head, stored.sizes);
    head.mirror = uint32_t(int32_t{stored.mirror});
    head.usesLineStyle = stored.usesLineStyle != 0;
}

bool ReadSymbolItem(CChunkStream& stream, OwnedGroup& group)
{
    uint32_t tag = 0;
    CSymbolRef symbol;
    if (!stream.ReadValue(tag) || tag != SYMCHUNK_SYMBOL || !SymReadSymbolChunk(stream, symbol)) {
        return false;
    }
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

std::unique_ptr<CLineEndStyle> CCustomArrowheads::Clone() const
{
    return std::make_unique<CCustomArrowheads>(*this);
}

bool CCustomArrowheads::IsEqual(const CLineEndStyle& other) const
{
    if (!CLineEndStyle::IsEqual(other)) return false;
    const auto& heads = static_cast<const CCustomArrowheads&>(other);
    return minSize == heads.minSize && sizeFactor == heads.sizeFactor &&
           IsSameHead(start, heads.start) && IsSameHead(end, heads.end);
}

uint32_t CCustomArrowheads::GetElementCount() const
{
    return (start.symbol ? start.symbol->GetElementCount() : 0) +
           (end.symbol ? end.symbol->GetElementCount() : 0);
}

// ---- file forms ----

bool CCustomArrowheads::ReadRecord(CDocStream& stream)
{
    uint8_t flags = 0, types[2], mirrors[2];
    SIZES sizes[2];
    uint16_t least = 0, factor = 0;
    if (!stream.ReadValue(flags) || !stream.ReadValue(types) || !stream.ReadValue(mirrors) ||
        !stream.ReadValue(sizes) || !stream.ReadValue(least) || !stream.ReadValue(factor)) {
        return false;
    }
    ARROWHEADEND* const heads[] = {&start, &end};
    for (int i = 0; i < 2; ++i) {
        heads[i]->type = types[i];
        heads[i]->mirror = mirrors[i];
        heads[i]->usesLineStyle = flags & (i == 0 ? HEAD_START_USES_LINE : HEAD_END_USES_LINE);
        SetSizes(*heads[i], sizes[i]);
    }
    minSize = least;
    sizeFactor = factor;
    return (!(flags & HEAD_START_SYMBOL) || ReadSymbol(stream, start.symbol)) &&
           (!(flags & HEAD_END_SYMBOL) || ReadSymbol(stream, end.symbol));
}

bool CCustomArrowheads::WriteRecord(CDocStream& stream) const
{
    const auto flags =
        uint8_t((start.usesLineStyle ? HEAD_START_USES_LINE : 0) |
                (end.usesLineStyle ? HEAD_END_USES_LINE : 0) |
                (start.symbol ? HEAD_START_SYMBOL : 0) | (end.symbol ? HEAD_END_SYMBOL : 0));
    const uint8_t front[] = {kRecordKind,           flags,
                             uint8_t(start.type),   uint8_t(end.type),
                             uint8_t(start.mirror), uint8_t(end.mirror)};
    return stream.WriteFramed(kSymbolStyleFraming, [&] {
        return stream.WriteValue(front) && stream.WriteValue(SizesOf(start)) &&
               stream.WriteValue(SizesOf(end)) && stream.WriteValue(uint16_t(minSize)) &&
               stream.WriteValue(uint16_t(sizeFactor)) &&
               (!start.symbol || start.symbol->WriteRecord(stream)) &&
               (!end.symbol || end.symbol->WriteRecord(stream));
    });
}

bool CCustomArrowheads::ReadChunk(CChunkStream& stream)
{
    const auto readSettings = [&] {
        SETTINGS stored;
        if (!stream.ReadValue(stored)) return false;
        SetSettings(start, stored.start);
        SetSettings(end, stored.end);
        minSize = stored.minSize;
        sizeFactor = stored.sizeFactor;
        return true;
    };
    return ChunkReadGroup(stream, kCreatedStyleTag, [&](uint32_t tag) {
        switch (tag) {
        case kSettingsTag:
            return ChunkReadFixed(stream, kSettingsSize, readSettings);
        case kStartSymbolTag:
            return ReadSymbolItem(stream, start.symbol);
        case kEndSymbolTag:
            return ReadSymbolItem(stream, end.symbol);
        case kStartSymbolTag | TAG_MARKER_END:
        case kEndSymbolTag | TAG_MARKER_END:
            return true;
        default:
            return stream.SkipTag(tag);
        }
    });
}

bool CCustomArrowheads::WriteChunk(CChunkStream& stream) const
{
    const bool isTooOld = stream.GetFormatVersion() == kOldestVersion && sizeFactor == kFixedSizing;
    const SETTINGS settings{SettingsOf(start), SettingsOf(end), uint16_t(minSize),
                            isTooOld ? kOldestFactor : uint16_t(sizeFactor)};
    return ChunkWriteGroup(stream, kCreatedStyleTag, [&] {
        return stream.WriteValue(uint32_t{HOOK_ARROWHEADS_CREATE}) &&
               ChunkWriteSized(stream, kSettingsTag, kSettingsSize,
                               [&] { return stream.WriteValue(settings); }) &&
               WriteSymbolItem(stream, kStartSymbolTag, start.symbol) &&
               WriteSymbolItem(stream, kEndSymbolTag, end.symbol);
    });
}
