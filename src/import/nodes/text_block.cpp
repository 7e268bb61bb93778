/*
 * Reads a text block from its table, the runs of its entries, an optional record of further fields
 * and the objects among its words. ReadTextBlock takes these in the order in which they stand,
 * since each step leaves the input at the record the next one expects. Objects come through
 * ReadObject, so blocks and objects can nest within its depth limit. A failure in any step fails
 * the node that owns the block.
 */
#include "import/nodes/text_block.h"

#include "import/nodes/object_reader.h"

#include <algorithm>

namespace
{

enum : uint8_t { RECORD_TEXT_RUNS = 34, RECORD_MORE = 35, RECORD_MORE_TOO = 36 };
constexpr uint8_t kHasObjects = 13; // the first of the small records

constexpr size_t kHeadSize = 14, kEntrySize = 31;

NODETEXTENTRY ReadEntry(const RecordBody& table, size_t at)
{
    NODETEXTENTRY entry;
    entry.start = table.Short(at);
    entry.end = table.Short(at + 2);
    entry.firstLine = table.Short(at + 4);
    entry.alignment = table.Byte(at + 6) & 3;
    entry.lineDistance = table.Short(at + 7);
    entry.box = table.Rect(at + 15);
    entry.gapBefore = table.Short(at + 27);
    // A default, which ReadBlockFields replaces if the further fields are long enough to hold an
    // offset.
    entry.offset.y = entry.box.top;
    return entry;
}

} // namespace

// The table is followed by a record of runs for each entry. Then there may be a record with more
// fields, and the objects:
//
//   i16 a, i16 b, a bytes for the head (i16 tracking, i16 word space), b for each entry (from byte
//   4 on i16 gap after, i16 offset x, i16 offset y)
bool CObjectReader::ReadTextBlock(IMPNODE& node, uint32_t depth)
{
    RecordBody table;
    if (!input.ReadBody(table)) return false;
    const int count = table.Short(12);
    // The negative count is refused before the cast could make it huge. Two entries need at least
    // 14 + 2 * 31 = 76 bytes.
    if (count < 0 || table.bytes.size() < kHeadSize + kEntrySize * size_t(count)) return false;
    NODETEXTBLOCK& block = *node.block;
    block.alignment = table.Byte(1) & 12;
    block.escapement = table.Short(4);
    block.font = NODEFONT::Read(table, 6);
    block.isOld = objectVersion != kNewestVersion;
    // A second table for the same node replaces the first instead of adding to it.
    block.entries.clear();
    block.objects.clear();
    for (int i = 0; i < count; ++i) {
        const size_t at = kHeadSize + kEntrySize * size_t(i);
        NODETEXTENTRY& entry = block.entries.emplace_back(ReadEntry(table, at));
        // Each entry needs its own record of runs, of exactly the length its table entry names.
        if (input.NextRecord() != RECORD_TEXT_RUNS || input.GetLength() != table.Word(at + 25) ||
            !input.ReadBody(entry.runs)) {
            return false;
        }
    }
    const uint8_t next = input.NextRecord();
    const bool hasMore = next == RECORD_MORE || next == RECORD_MORE_TOO;
    return (!hasMore || ReadBlockFields(block)) && ReadBlockObjects(block, depth);
}

bool CObjectReader::ReadBlockFields(NODETEXTBLOCK& block)
{
    RecordBody more;
    if (!input.ReadBody(more)) return false;
    const int ofHead = more.Short(0), ofEntry = more.Short(2);
    // The sizes must add up exactly: 4 for the head, 10 for each of 3 entries and the two leading
    // numbers make 38 bytes.
    if (ofHead < 0 || ofEntry < 0 ||
        more.bytes.size() != 4 + size_t(ofHead) + size_t(ofEntry) * block.entries.size()) {
        return false;
    }
    if (ofHead >= 4) {
        block.tracking = more.Short(4);
        block.wordSpace = more.Short(6);
    }
    for (size_t i = 0; i < block.entries.size(); ++i) {
        NODETEXTENTRY& entry = block.entries[i];
        const size_t at = 4 + size_t(ofHead) + size_t(ofEntry) * i;
        // Shorter entries leave the later fields at their defaults. With sizes 4 and 10, entry 1
        // begins at 18 and has its gap at 22.
        if (ofEntry >= 6) entry.gapAfter = more.Short(at + 4);
        if (ofEntry >= 8) entry.offset.x = more.Short(at + 6);
        if (ofEntry >= 10) entry.offset.y = more.Short(at + 8);
    }
    return true;
}

bool CObjectReader::ReadBlockObjects(NODETEXTBLOCK& block, uint32_t depth)
{
    if (block.entries.empty()) return true;
    const RecordBody& runs = block.entries[0].runs;
    // Only the first entry can announce objects, in a leading small record; otherwise none are
    // read.
    if (runs.Byte(0) != kHasObjects || runs.Short(1) < 6 || runs.bytes.size() < 9) return true;
    for (int left = runs.Short(3); left > 0; --left) {
        std::optional<IMPNODE> object = ReadObject(depth + 1);
        if (!object) return false;
        block.objects.push_back(std::move(*object));
    }
    return true;
}
