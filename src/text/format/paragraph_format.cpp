// Paragraph formats in both file forms.
//
//   record  u8 flags (bit 0 extra value, bit 1 object), u8 alignment, u16 place, u16 first lines,
//           u16 tabs, eight i32, extra value, object, tabs: u16 kind, u16 leader, u32 position
//   chunk   0x80000080, item 130: i16 place, eight i32, i16 alignment, i16 first lines, i16 tabs;
//           the object; tabs: 0x80000082, item 131: u32 position, i16 kind, i16 leader; item 139:
//           extra value
#include "text/format/paragraph_format.h"

#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"

#include <algorithm>

namespace
{

// Reads and writes a paragraph format as a chunk of tagged items and as a framed record, together
// with its tab stops and an optional group symbol. The chunk stores its fixed values as one packed
// structure, with the object, tabs and extra value as items behind it; the record stores value by
// value, and flags tell which optional parts follow. Both writers limit the number of tabs to what
// the count can hold and then write just that many.
constexpr uint32_t kTabTag = 0x80000082;
enum ITEM : uint32_t { ITEM_FORMAT = 130, ITEM_TAB = 131, ITEM_EXTRA = 139 };
enum RECORDFLAG : uint8_t { RECORD_HAS_EXTRA = 1, RECORD_HAS_OBJECT = 2 };
// Stands in for the object flags in the chunk form when there is an object but its flags are 0.
constexpr uint32_t kFlagsOfObject = 15;
constexpr uint32_t kTabChunkSize = 8, kFormatChunkSize = 40;

#pragma pack(push, 2)
// Read and written as raw bytes, so order, widths and packing are the file form. Packed to 2 it
// has 2 + 8 * 4 + 3 * 2 = 40 bytes; with usual alignment, padding behind place and at the end
// would make it 44.
struct CHUNKFORMAT { // of item 130
    int16_t place;
    int32_t gap;
    uint32_t flags;
    int32_t leftIndent, lineHeight, rightIndent, gapAfter, gapBefore, firstLinesIndent;
    int16_t alignment, firstLines, tabs;
};
#pragma pack(pop)
static_assert(sizeof(CHUNKFORMAT) == kFormatChunkSize);

// Reads the whole group of one tab; unknown items within it are skipped.
bool ReadTab(CChunkStream& stream, TABSTOP& tab)
{
    const auto readValues = [&] {
        int16_t kind = 0, leader = 0;
        if (!stream.ReadValue(tab.position) || !stream.ReadValue(kind) ||
            !stream.ReadValue(leader)) {
            return false;
        }
        tab.kind = kind;
        tab.leader = leader;
        return true;
    };
    return ChunkReadGroup(stream, kTabTag, [&](uint32_t tag) {
        return tag == ITEM_TAB ? ChunkReadFixed(stream, kTabChunkSize, readValues)
                               : ChunkSkipUnknown(stream, tag);
    });
}

// The order of position, kind and leader must match ReadTab; the record form puts the position
// last.
bool WriteTab(CChunkStream& stream, const TABSTOP& tab)
{
    return ChunkWriteGroup(stream, kTabTag, [&] {
        return ChunkWriteSized(stream, ITEM_TAB, kTabChunkSize, [&] {
            return stream.WriteValue(tab.position) && stream.WriteValue(int16_t(tab.kind)) &&
                   stream.WriteValue(int16_t(tab.leader));
        });
    });
}

} // namespace

// Compares only indents, gaps, line height and alignment. Tabs, first lines, the object and the
// extra value play no part, so two formats that differ in their tabs alone count as equal.
bool PARAFORMATREC::IsEqual(const PARAFORMATREC& other) const
{
    return rightIndent == other.rightIndent && leftIndent == other.leftIndent &&
           alignment == other.alignment && gapBefore == other.gapBefore &&
           gapAfter == other.gapAfter && lineHeight == other.lineHeight &&
           firstLinesIndent == other.firstLinesIndent;
}

// The clone gives the group's own values, and its list is then filled with the very members of the
// object, which are shared, not copied. There must be an object; both writers check that before
// they call.
CRefHandle<CGroupSymbol> PARAFORMATREC::CopyObject() const
{
    CRefHandle<CGroupSymbol> copy = RefAs<CGroupSymbol>(object->CloneSymbol());
    copy->children.RemoveAll();
    for (CSymbol& member : object->children)
        copy->children.AddTail(&member);
    return copy;
}

// ---- chunk form ----

bool PARAFORMATREC::ReadChunk(CChunkStream& stream)
{
    int32_t announcedTabs = 0; // those beyond are no tabs of this paragraph
    const auto readFormat = [&] {
        CHUNKFORMAT stored;
        if (!stream.ReadValue(stored)) return false;
        // Widened with its sign, so a stored -1 becomes 0xFFFFFFFF; the first lines below go
        // through 16 bits without one, so -1 becomes 65535.
        objectPlace = uint32_t(int32_t{stored.place});
        objectGap = stored.gap;
        objectFlags = stored.flags;
        leftIndent = stored.leftIndent;
        lineHeight = stored.lineHeight;
        rightIndent = stored.rightIndent;
        gapAfter = stored.gapAfter;
        gapBefore = stored.gapBefore;
        firstLinesIndent = stored.firstLinesIndent;
        alignment = stored.alignment;
        firstLines = uint16_t(stored.firstLines);
        // A negative count means no tabs.
        announcedTabs = std::max<int32_t>(stored.tabs, 0);
        return true;
    };
    // Tabs are appended below, so those of an earlier read must go first.
    tabs.clear();
    const bool isRead = ChunkReadGroup(stream, kBeginTag, [&](uint32_t tag) {
        TABSTOP tab;
        CSymbolRef symbol;
        switch (tag) {
        case ITEM_FORMAT:
            return ChunkReadFixed(stream, kFormatChunkSize, readFormat);
        case ITEM_EXTRA:
            return ChunkReadFixed(stream, sizeof extra, [&] { return stream.ReadValue(extra); });
        case kTabTag:
            if (!ReadTab(stream, tab)) return false;
            // The tab is read in any case, to bring the stream behind it, but kept only up to the
            // announced number. That number is 0 until the format item was read, so tabs ahead of
            // it are dropped.
            if (int32_t(tabs.size()) < announcedTabs) tabs.push_back(tab);
            return true;
        case SYMCHUNK_SYMBOL:
            if (!SymReadSymbolChunk(stream, symbol)) return false;
            object = RefAs<CGroupSymbol>(symbol);
            return true;
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
    // Done after the whole group, when both the object and the flags are known, whichever came
    // first.
    if (object && objectFlags == 0) objectFlags = kFlagsOfObject;
    return isRead;
}

bool PARAFORMATREC::WriteChunk(CChunkStream& stream) const
{
    // The count is stored in a signed 16-bit value, so at most 32767 tabs are written. The same
    // count ends the loop over the tabs, so the announced number stays true.
    const size_t count = std::min<size_t>(tabs.size(), INT16_MAX);
    const CHUNKFORMAT stored{int16_t(objectPlace),
                             objectGap,
                             object && objectFlags == 0 ? kFlagsOfObject : objectFlags,
                             leftIndent,
                             lineHeight,
                             rightIndent,
                             gapAfter,
                             gapBefore,
                             firstLinesIndent,
                             int16_t(alignment),
                             int16_t(firstLines),
                             int16_t(count)};
    return ChunkWriteGroup(stream, kBeginTag, [&] {
        // The format item goes first, because ReadChunk needs its count before the tabs arrive. An
        // extra value of 0 is left out.
        return ChunkWriteSized(stream, ITEM_FORMAT, kFormatChunkSize,
                               [&] { return stream.WriteValue(stored); }) &&
               (!object || CopyObject()->WriteChunk(stream)) &&
               std::all_of(tabs.begin(), tabs.begin() + ptrdiff_t(count),
                           [&](const TABSTOP& tab) { return WriteTab(stream, tab); }) &&
               (extra == 0 || ChunkWriteSized(stream, ITEM_EXTRA, sizeof extra,
                                              [&] { return stream.WriteValue(extra); }));
    });
}

// ---- record form ----

bool PARAFORMATREC::ReadRecord(CDocStream& stream)
{
    return stream.ReadFramed(RECORDFRAME_TEXT, [&] {
        uint8_t flags = 0, kind = 0;
        uint16_t place = 0, lines = 0, count = 0;
        // The order differs from that of the chunk: the line height stands before the left indent,
        // and kind, place and counts come ahead of the wide values.
        if (!(stream.ReadValue(flags) && stream.ReadValue(kind) && stream.ReadValue(place) &&
              stream.ReadValue(lines) && stream.ReadValue(count) && stream.ReadValue(objectGap) &&
              stream.ReadValue(objectFlags) && stream.ReadValue(lineHeight) &&
              stream.ReadValue(leftIndent) && stream.ReadValue(rightIndent) &&
              stream.ReadValue(gapAfter) && stream.ReadValue(gapBefore) &&
              stream.ReadValue(firstLinesIndent) &&
              (!(flags & RECORD_HAS_EXTRA) || stream.ReadValue(extra)))) {
            return false;
        }
        alignment = kind;
        // Widened without a sign: a stored 65535 stays 65535 here, while the same bits in a chunk
        // become 0xFFFFFFFF.
        objectPlace = place;
        firstLines = lines;
        CSymbolRef symbol;
        if (flags & RECORD_HAS_OBJECT && !SymCreateFromRecord(stream, symbol)) return false;
        // Also assigned when the record has no object, so that one from an earlier read doesn't
        // stay.
        object = RefAs<CGroupSymbol>(symbol);
        tabs.clear();
        for (; count > 0; --count) {
            // Read in one piece: 2 + 2 + 4 bytes lie without padding, just as WriteRecord writes
            // them one by one.
            struct {
                uint16_t kind, leader;
                int32_t position;
            } tab;
            if (!stream.ReadValue(tab)) return false;
            tabs.push_back({tab.position, tab.kind, tab.leader});
        }
        return true;
    });
}

bool PARAFORMATREC::WriteRecord(CDocStream& stream) const
{
    // The count has 16 bits without a sign here, so up to 65535 tabs fit, more than in a chunk.
    const size_t count = std::min<size_t>(tabs.size(), UINT16_MAX);
    // Must follow the same conditions as the optional parts written below, or the reader would
    // take the bytes of one part for another.
    const auto flags =
        uint8_t((extra != 0 ? RECORD_HAS_EXTRA : 0) | (object ? RECORD_HAS_OBJECT : 0));
    return stream.WriteFramed(RECORDFRAME_TEXT, [&] {
        return stream.WriteValue(flags) && stream.WriteValue(uint8_t(alignment)) &&
               stream.WriteValue(uint16_t(objectPlace)) &&
               stream.WriteValue(uint16_t(firstLines)) && stream.WriteValue(uint16_t(count)) &&
               stream.WriteValue(objectGap) && stream.WriteValue(objectFlags) &&
               stream.WriteValue(lineHeight) && stream.WriteValue(leftIndent) &&
               stream.WriteValue(rightIndent) && stream.WriteValue(gapAfter) &&
               stream.WriteValue(gapBefore) && stream.WriteValue(firstLinesIndent) &&
               (extra == 0 || stream.WriteValue(extra)) &&
               (!object || CopyObject()->WriteRecord(stream)) &&
               std::all_of(tabs.begin(), tabs.begin() + ptrdiff_t(count), [&](const TABSTOP& tab) {
                   return stream.WriteValue(uint16_t(tab.kind)) &&
                          stream.WriteValue(uint16_t(tab.leader)) &&
                          stream.WriteValue(tab.position);
               });
    });
}
