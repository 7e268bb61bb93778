/*
 * Writes blocks and nodes as records of bytes and builds them again from such records. For
 * writing, TePrepareWrite must first number all objects, since each head names its neighbours by
 * number; TeWriteBlock and TeWriteNodes then gather their records and send them in one go. Reading
 * collects blocks, chains and style references in te.reading. TeResolveStyles turns the references
 * into the host's styles and must run before TeLinkBlocksRead, which joins blocks and texts and
 * drops te.reading. TeFreeAllRead gives up what was read instead.
 */
#include "textengine/engine_stream.h"

#include "textengine/content/character_codes.h"
#include "textengine/content/content_node.h"
#include "textengine/content/run_array.h"
#include "textengine/engine_instance.h"
#include "textengine/layout/block_chain.h"
#include "textengine/layout/damage_list.h"
#include "textengine/layout/text_block.h"
#include "textengine/objects_read.h"
#include "textengine/region/region_stream.h"
#include "textengine/stream_bytes.h"

#include <algorithm>
#include <array>

// offset  size  head of every record, and the whole closing mark
//      0     4  magic
//      4     2  kind
//      6     2  version
//      8     2  76 in a node, 136 in a block, 0 in the closing mark
//     10     2  object number
//     12     2  0
//     14     4  flags
//     18     8  numbers of the next and of the previous object
//     26     4  0
//
//           block                              node
//     30     4  mode                      30     4  0
//     34     4  0                         34     4  run count
//     38     8  width, height             38     4  room for runs
//     46    16  text bounds               42     4  1
//     62     2  capacity of the region    46     4  length
//     64     2  its band count            50     4  room for characters
//     66     4  1 with a region           54     4  1
//     70     4  frame kind                58     8  0
//     74    16  damage                    66     4  id
//     90    16  0                         70     4  number in the chain
//    106     4  number of the first node  74        characters: code, flags, and a value for
//    110     4  0                                   TE_CH_FIXEDSPACE and TE_CH_EMSPACE
//    114     4  default style                       runs: position, style
//    118     4  0
//    122     4  place in the chain
//    126     2  0
//    128     4  fit mode
//    132        its region

namespace
{

constexpr uint32_t kMagic = 0xEEDADAEE;
constexpr uint16_t kVersion = 1;
constexpr uint16_t kNodeSize = 76, kBlockSize = 136;                  // as the head tells them
// Reading goes by these counts, not by the size in the head, which is larger: a node's 30 + 44
// bytes are told as 76, a block's 30 + 102 as 136.
constexpr size_t kHeadBytes = 30, kBlockBytes = 102, kNodeBytes = 44; // behind the head

struct RECORDHEAD {
    TEKIND kind = TE_KIND_END;
    uint16_t size = 0, number = 0;
    uint32_t flags = 0, next = 0, previous = 0;
};

uint16_t NumberOf(const TEOBJECT* object)
{
    return object ? object->objectNumber : 0;
}

template <class T> RECORDHEAD HeadOf(const T& object, uint16_t size)
{
    return {object.kind,          size, object.objectNumber, object.flags, NumberOf(object.next),
            NumberOf(object.prev)};
}

void WriteHead(CBytesToWrite& out, const RECORDHEAD& head)
{
    out.Add32(kMagic);
    out.Add16(uint16_t(head.kind));
    out.Add16(kVersion);
    out.Add16(head.size);
    out.Add16(head.number);
    out.Add16(0);
    out.Add32(head.flags);
    out.Add32(head.next);
    out.Add32(head.previous);
    out.Add32(0);
}

TESTATUS ReadHead(CTextHost& host, RECORDHEAD& head)
{
    std::array<uint8_t, kHeadBytes> bytes;
    if (!ReadRecord(host, bytes)) return TE_ERR_IO;
    CBytesRead in(bytes.data());
    const uint32_t magic = in.Take32();
    head.kind = TEKIND(in.Take16());
    const uint16_t version = in.Take16();
    head.size = in.Take16();
    head.number = in.Take16();
    in.Skip(2);
    head.flags = in.Take32();
    head.next = in.Take32();
    head.previous = in.Take32();
    // The head is filled in even when this fails, so its fields count only with TE_OK.
    return magic == kMagic && version == kVersion ? TE_OK : TE_ERR_LINK;
}

uint32_t WriteStyle(CTextHost& host, TESTYLE* style)
{
    return style ? host.WriteStyle(style) : 0;
}

// ---- nodes ----
void WriteNode(CBytesToWrite& out, CTextHost& host, const TENODE& node)
{
    WriteHead(out, HeadOf(node, kNodeSize));
    out.Add32(0);
    out.Add32(uint32_t(node.runs.size()));
    out.Add32(uint32_t(node.runs.size() + 1));
    out.Add32(1);
    out.Add32(uint32_t(node.Length()));
    out.Add32(uint32_t(node.cells.size()));
    out.Add32(1);
    out.AddZeros(8);
    out.Add32(node.nodeId);
    out.Add32(uint32_t(node.nodeNumber));
    // The closing cell isn't written, though the room told above counts it: three characters give
    // length 3 and room 4.
    for (const TECELL& cell : std::span(node.cells).first(size_t(node.Length()))) {
        out.Add16(cell.code);
        out.Add16(cell.flags);
        if (TeIsMarkCode(cell.code)) out.Add32(uint32_t(cell.width));
    }
    for (const TERUN& run : node.runs) {
        out.Add32(uint32_t(run.position));
        out.Add32(WriteStyle(host, run.value));
    }
}

// A character is one entry of 4 bytes, and its value, which few have, another.
bool ReadCells(CTextHost& host, TENODE& node, int32_t length)
{
    // Takes the closing cell away, too. After a failure the node is without one and fit only to be
    // freed, as ReadNodes does.
    node.cells.clear();
    bool awaitsValue = false;
    size_t missing = size_t(length);
    // Each round asks for as many entries as characters are missing, but values use some up. With
    // length 3 and the text a, TE_CH_EMSPACE, b, the first round reads a, the space and its value,
    // the second reads b. awaitsValue outlasts the round, since a value may be the first entry of
    // the next.
    while (missing > 0) {
        const bool isWhole = ReadEntries(host, missing, 4, [&](CBytesRead in) {
            if (awaitsValue) {
                node.cells.back().width = in.TakeInt();
                awaitsValue = false;
                return;
            }
            // The braces fix the order of the two Take16 calls: code first, then flags.
            TECELL cell{in.Take16(), uint16_t(in.Take16() & ~TE_CELL_TRANSIENT), 0};
            if (cell.code == 0) cell.code = TE_CH_SPACE; // it would end the text
            awaitsValue = TeIsMarkCode(cell.code);
            node.cells.push_back(cell);
        });
        if (!isWhole) return false;
        missing = size_t(length) - node.cells.size() + awaitsValue;
    }
    node.cells.emplace_back();
    return true;
}

bool ReadRuns(CTextHost& host, TENODE& node, int32_t count, std::vector<uint32_t>& styles)
{
    bool isInOrder = true;
    std::vector<TERUN> runs; // the node needs its old ones where memory ends
    const bool isWhole = ReadEntries(host, size_t(count), 8, [&](CBytesRead in) {
        // The first position counts as 0 whatever is stored, since a node's runs must start there.
        const int32_t position = runs.empty() ? (in.Skip(4), 0) : in.TakeInt();
        isInOrder &= runs.empty() || position >= runs.back().position;
        // A position that goes back ends the runs: of 0, 6, 4, 9 the first two stay. The entries
        // behind are still consumed, so that the next head is found. styles gets one reference for
        // each run kept, as TeResolveStyles pairs them by index.
        if (!isInOrder) return;
        runs.push_back({position, nullptr});
        styles.push_back(in.Take32());
    });
    if (runs.empty()) runs.push_back({0, nullptr});
    node.runs = std::move(runs);
    return isWhole;
}

bool ReadNode(TEINSTANCE& te, TENODE& node)
{
    std::array<uint8_t, kNodeBytes> body;
    if (!ReadRecord(te.host, body)) return false;
    CBytesRead in(body.data() + 4);
    const int32_t runCount = in.TakeInt();
    in.Skip(8);
    const int32_t length = in.TakeInt();
    in.Skip(16);
    node.nodeId = in.Take32();
    node.flags = TE_NODE_MEASURE | TE_NODE_CHANGED;
    // Characters precede runs in the stream, and && keeps that order. Negative counts are refused
    // before they become a size_t.
    return runCount >= 0 && length >= 0 && ReadCells(te.host, node, length) &&
           ReadRuns(te.host, node, runCount, te.reading->styles[&node]);
}

// Nodes up to the closing mark. In a file they may link to anything; here they follow each other.
// The first one that can't be read ends them.
TESTATUS ReadNodes(TEINSTANCE& te, TENODE*& first)
{
    TENODE* last = nullptr;
    for (;;) {
        RECORDHEAD head;
        if (ReadHead(te.host, head) != TE_OK) return TE_DAMAGED;
        if (head.kind == TE_KIND_END) return TE_OK;
        if (head.kind != TE_KIND_NODE) return TE_DAMAGED;
        TENODE& node = TeNewNode(te, nullptr, last, last ? last->nodeNumber + 1 : 0);
        // Set before the node is read: for a block this is its content, through which
        // TeFreeAllRead finds the node if an allocation throws halfway.
        if (!first) first = &node;
        if (!ReadNode(te, node)) {
            if (first == &node) first = nullptr;
            // The references are filed under the node's address, which a later node may get.
            te.reading->styles.erase(&node);
            TeUnlinkObject(node);
            TeFreeNode(te, node);
            return TE_DAMAGED;
        }
        last = &node;
    }
}

// ---- blocks ----
uint32_t StoredFrameKind(uint32_t kind)
{
    constexpr uint32_t kFollowsText = TE_FRAME_AUTO_HEIGHT | TE_FRAME_AUTO_WIDTH;
    // 0, 4, 16, 32 and 48 stay as they are; 1 or 20 become TE_FRAME_FIXED.
    return kind == TE_FRAME_REGION || (kind & ~kFollowsText) == 0 ? kind : TE_FRAME_FIXED;
}

bool ReadBlockBody(TEINSTANCE& te, TEBLOCK& block)
{
    std::array<uint8_t, kBlockBytes> body;
    if (!ReadRecord(te.host, body)) return false;
    CBytesRead in(body.data());
    block.mode.lineFlow = in.Take16();
    block.mode.charFlow = in.Take16();
    in.Skip(4);
    block.width = in.TakeInt();
    block.height = in.TakeInt();
    in.Skip(24);
    block.frameKind = StoredFrameKind(in.Take32());
    in.Skip(40);
    te.reading->styles[&block] = {in.Take32()};
    in.Skip(10);
    block.fitMode = in.TakeInt();
    if (block.frameKind != TE_FRAME_REGION) return true;

    if (!TeRegionRead(te.host, block.region)) return false;
    // Keeps the rule that TE_FRAME_REGION comes with a region, which TeWriteBlock dereferences.
    if (!block.region) block.frameKind = TE_FRAME_FIXED;
    return true;
}

// Which block follows which: two that name each other, each of a number of its own. A ring is left
// open.
void LinkAsStored(const std::vector<TEREADING::BLOCK>& blocks)
{
    std::unordered_map<uint32_t, const TEREADING::BLOCK*> byNumber;
    // emplace keeps the first block of each number; a later one with the same number fails the
    // last test of isLinked and gets no next.
    for (const TEREADING::BLOCK& read : blocks)
        byNumber.emplace(read.number, &read);
    // The ends of the blocks linked so far know each other.
    std::unordered_map<const TEBLOCK*, TEBLOCK*> otherEnd;
    const auto endOf = [&](TEBLOCK* block) { return otherEnd.emplace(block, block).first->second; };
    for (const TEREADING::BLOCK& read : blocks) {
        const auto named = byNumber.find(read.next);
        const bool isLinked = read.next != 0 && named != byNumber.end() &&
                              named->second->previous == read.number &&
                              byNumber[read.number] == &read;
        if (!isLinked) continue;
        TEBLOCK *before = read.block, *behind = named->second->block;
        TEBLOCK *first = endOf(before), *last = endOf(behind);
        // When 1, 2 and 3 name each other in a ring, 1-2 and 2-3 are linked first. The other end
        // of 3 is then 1, so a link from 3 to 1 would close the ring and is left out. A block that
        // names itself stops here, too.
        if (first == behind) continue;
        before->next = behind;
        behind->prev = before;
        otherEnd[first] = last;
        otherEnd[last] = first;
    }
}

} // namespace

// ---- writing ----
TESTATUS TePrepareWrite(TEINSTANCE& te, TENODE& chain)
{
    for (TENODE* node = &chain; node; node = node->next) {
        // 0 stands for no object, so the counter must not wrap round; 65535 is the last number
        // given.
        if (te.objectCounter == UINT16_MAX) return TE_ERR_STATE;
        node->objectNumber = ++te.objectCounter;
    }
    return TE_OK;
}

TESTATUS TePrepareWrite(TEINSTANCE& te, TEBLOCK& block)
{
    if (te.objectCounter == UINT16_MAX) return TE_ERR_STATE;
    block.objectNumber = ++te.objectCounter;
    // The text is numbered along with the first block: with three nodes they take 1 to 4, and the
    // second block gets 5. All blocks of a chain need their numbers before the first is written,
    // or its head would name the wrong neighbour.
    return block.prev || !block.content ? TE_OK : TePrepareWrite(te, *block.content);
}

TESTATUS TeWriteBlock(TEINSTANCE& te, TEBLOCK& block)
{
    const uint32_t bandCount = block.region ? TeRegionBandCount(*block.region) : 0;
    CBytesToWrite out;
    WriteHead(out, HeadOf(block, kBlockSize));
    out.Add16(block.mode.lineFlow);
    out.Add16(block.mode.charFlow);
    out.Add32(0);
    out.Add32(uint32_t(block.width));
    out.Add32(uint32_t(block.height));
    out.AddRect(TeTextBounds(block));
    out.Add16(block.region ? TeRegionCapacity(bandCount) : 0);
    out.Add16(bandCount);
    out.Add32(block.region != nullptr);
    out.Add32(block.frameKind);
    out.AddRect(block.damageRect);
    out.AddZeros(16);
    out.Add32(NumberOf(block.content));
    out.Add32(0);
    out.Add32(WriteStyle(te.host, block.defaultStyle));
    out.Add32(0);
    out.Add32(uint32_t(block.chainIndex));
    out.Add16(0);
    out.Add32(uint32_t(block.fitMode));
    // Nothing has been sent yet, so a region that can't be written leaves no half record behind,
    // though the host has already been asked to write the default style.
    if (block.frameKind == TE_FRAME_REGION && !TeRegionWrite(out, *block.region)) {
        return TE_ERR_STATE;
    }
    // Content is the same in the whole chain; written behind each block, the text would be read
    // several times.
    if (!block.prev) {
        for (const TENODE* node = block.content; node; node = node->next) {
            WriteNode(out, te.host, *node);
        }
    }
    // An empty head has the kind TE_KIND_END, at which ReadNodes stops.
    WriteHead(out, {});
    return out.Send(te.host) ? TE_OK : TE_ERR_IO;
}

TESTATUS TeWriteNodes(TEINSTANCE& te, const TENODE& chain)
{
    CBytesToWrite out;
    for (const TENODE* node = &chain; node; node = node->next)
        WriteNode(out, te.host, *node);
    WriteHead(out, {});
    return out.Send(te.host) ? TE_OK : TE_ERR_IO;
}

// ---- reading ----
TESTATUS TeReadBlockRecord(TEINSTANCE& te, TEFRAME* hostValue, TEBLOCK*& block)
{
    RECORDHEAD head;
    const TESTATUS status = ReadHead(te.host, head);
    if (status != TE_OK) return status;
    TEBLOCK& read = TeNewBlock(te, hostValue, 0, 0);
    // Noted before the body is read, so that TeFreeAllRead finds the block if an allocation
    // throws. A body that can't be read takes the note back.
    te.reading->blocks.push_back({&read, head.number, head.next, head.previous});
    if (!ReadBlockBody(te, read)) {
        te.reading->blocks.pop_back();
        te.reading->styles.erase(&read);
        TeFreeBlock(te, read);
        return TE_ERR_IO;
    }
    read.flags |= TE_BLOCK_LAYOUT;
    const TESTATUS ended = ReadNodes(te, read.content);
    // Set for a damaged text as well: with TE_DAMAGED the caller still gets the block and the
    // nodes before the damage.
    block = &read; // unless memory has ended
    return ended;
}

TESTATUS TeReadNodes(TEINSTANCE& te, TENODE*& chain)
{
    const TESTATUS status = ReadNodes(te, chain);
    // No block holds these nodes, so TeFreeAllRead needs them listed, those of a damaged text
    // included. chain must come in null, or ReadNodes leaves it at the old node.
    if (chain) te.reading->chains.push_back(chain);
    return status;
}

void TeResolveStyles(TEINSTANCE& te, TENODE& chain)
{
    for (TENODE* node = &chain; node; node = node->next) {
        const auto found = te.reading->styles.find(node);
        if (found == te.reading->styles.end()) continue;
        // Where the host knows no style, the one before goes on.
        size_t known = 0;
        for (const uint32_t reference : found->second) {
            node->runs[known].value = te.host.FindStyle(reference);
            if (!node->runs[known].value) break;
            ++known;
        }
        // The loop stops at the first unknown style, and the runs from there on go: with runs at
        // 0, 4 and 9 and the second unknown, the first covers the whole node. If the first is
        // unknown it stays with null, the block's default style, since runs are never empty.
        node->runs.resize(std::max<size_t>(known, 1));
        TeRunsNormalize(node->runs, node->Length());
        te.reading->styles.erase(found);
    }
}

void TeResolveStyles(TEINSTANCE& te, TEBLOCK& block)
{
    const auto found = te.reading->styles.find(&block);
    if (found == te.reading->styles.end()) return;
    block.defaultStyle = te.host.FindStyle(found->second[0]);
    te.reading->styles.erase(found);
    if (block.content) TeResolveStyles(te, *block.content);
}

void TeLinkBlocksRead(TEINSTANCE& te)
{
    LinkAsStored(te.reading->blocks);
    for (const TEREADING::BLOCK& read : te.reading->blocks) {
        TEBLOCK& first = *read.block;
        // Rings were left open, so each chain has one block without prev and is handled once, from
        // there.
        if (first.prev) continue;
        // The text of a chain is what was read after its blocks.
        TENODE* last = TeListLast(first.content);
        // Later blocks may have brought text of their own: a1, a2 behind the first block and b1
        // behind the second become a1, a2, b1. If the first has none, the next text found begins
        // the chain.
        for (TEBLOCK* block = first.next; block; block = block->next) {
            if (!block->content) continue;
            if (last) {
                last->next = block->content;
                block->content->prev = last;
            } else {
                first.content = block->content;
            }
            last = TeListLast(block->content);
        }
        // Each text was numbered from 0 by itself, so the joined one needs new numbers.
        if (first.content) TeRenumberNodes(*first.content);
        TeSetChainContent(first, first.content);
        TeRenumberChain(first);
    }
    te.reading.reset();
}

void TeFreeAllRead(TEINSTANCE& te)
{
    // The texts aren't joined yet: each block holds only the nodes read behind it, so none is
    // freed twice.
    for (const TEREADING::BLOCK& read : te.reading->blocks) {
        TeFreeChain(te, read.block->content);
        TeFreeBlock(te, *read.block);
    }
    for (TENODE* chain : te.reading->chains)
        TeFreeChain(te, chain);
    te.reading.reset();
}
