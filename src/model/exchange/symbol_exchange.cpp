// The block is a chunk file of version 0:
//
//   itpd   u32 0x80000000
//   drwl   the chunk form of a list. Some programs store it as it is, and not in the blocks that
//          the data of chunks are cut into
//   ...    contents of embedded objects, each with a chunk in which the list goes on
//
// Or it is a drawing of the older format behind nine bytes. Its symbols come without their pages.
#include "model/exchange/symbol_exchange.h"

#include "model/pages/page.h"
#include "model/records/symbol_chunk.h"
#include "storage/document/drawing_document.h"
#include "storage/services/hook_registry.h"
#include "storage/services/settings.h"
#include "storage/stream/chunk_stream.h"

#include <algorithm>

namespace
{

constexpr FOURCC kListChunk = MakeFourCC('d', 'r', 'w', 'l');
constexpr size_t kMostBytes = 65535;

constexpr size_t kOlderHead = 9;
constexpr uint8_t kOlderMark[] = {0x01, 0xFF, 0x02}; // the record of its version

bool AreLargeBlocksAllowed()
{
    return CSettings::GetDword("Import", "AllowLargeClipboardObjects", 0) != 0;
}

bool ReadList(CChunkStream& stream, CSymbolList& list)
{
    bool isList = false;
    FOURCC id = 0;
    uint32_t tag = 0;
    if (!stream.Ascend(0) || stream.Descend(isList, id) != CHUNK_ENTERED || isList ||
        id != kListChunk) {
        return false;
    }
    stream.AcceptBareData(SYMCHUNK_LIST);
    return stream.ReadValue(tag) && tag == SYMCHUNK_LIST && list.ReadChunk(stream);
}

bool HoldsOlderDrawing(HGLOBAL block)
{
    if (GlobalSize(block) < kOlderHead + sizeof kOlderMark) return false;
    const auto* const bytes = static_cast<const uint8_t*>(GlobalLock(block));
    const bool isOlder =
        bytes && std::ranges::equal(kOlderMark, std::span(bytes + kOlderHead, sizeof kOlderMark));
    GlobalUnlock(block);
    return isOlder;
}

bool ReadOlderDrawing(CSymbolList& list, HGLOBAL block)
{
    const auto import = HookLookup<ImportFilterHook>(HOOK_IMPORT_FILTER);
    CDrawingDoc drawing;
    if (!import || !import(drawing, "", HandleValue(block), 0, 1)) return false;
    const auto* const container =
        dynamic_cast<const CPageContainer*>(drawing.contents.GetHeadObject());
    if (!container) return true;
    for (const auto& page : container->pages) {
        for (const auto& layer : page->layers) {
            for (CSymbol& symbol : layer->symbols)
                list.AddTail(&symbol);
            layer->symbols.RemoveAll(); // or attachments end with the layer
        }
    }
    return true;
}

} // namespace

HGLOBAL SymListToGlobal(CSymbolList& list, uint32_t streamFlags, uint32_t options)
{
    CChunkStream stream(streamFlags | CHUNK_MEMORY);
    bool isList = false;
    FOURCC id = kListChunk;
    HGLOBAL block = nullptr;
    if (!stream.Create()) return nullptr;
    const bool isWritten = stream.Descend(isList, id) == CHUNK_ENTERED && list.WriteChunk(stream);
    if (!stream.Close(isWritten, &block)) return nullptr;

    const bool isLimited = options & SYMLIST_OPT_LIMIT_SIZE && !AreLargeBlocksAllowed();
    if (!isLimited || GlobalSize(block) <= kMostBytes) return block;
    GlobalFree(block);
    if (options & SYMLIST_OPT_REPORT_LIMIT) stream.SetStatus(DOCSTATUS_BLOCK_TOO_LARGE);
    return nullptr;
}

bool SymListFromGlobal(CSymbolList& list, HGLOBAL block)
{
    CChunkStream stream(CHUNK_MEMORY);
    if (stream.Open(nullptr, block)) return stream.Close(ReadList(stream, list));
    return HoldsOlderDrawing(block) && ReadOlderDrawing(list, block);
}
