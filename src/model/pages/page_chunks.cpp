// The page container in chunks: a list "dids" with one chunk "drst". Every group ends with the
// number after its begin tag; the rest are sized values.
//
//   0x80000020 container   properties, current page (0x20), pages
//   0x80000030 page        styled part, setup, data (0x30), matrix (0x34), layers
//   0x80000032 setup       one value (0x31)
//   0x80000040 layer       styled part, symbols
//   0x80000042 styled part properties, style mask (0x40), styles
#include "model/pages/page.h"
#include "model/records/chunk_items.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"

namespace
{

// The tags of nested groups are even, which leaves the number after each free for its end: a layer
// begins with 0x80000040 and ends with 0x80000041, just below the styled part.
enum PAGECHUNK : uint32_t {
    CHUNK_CONTENT_PROPERTIES = 0x80000000,
    CHUNK_CONTAINER = 0x80000020,
    CHUNK_PAGE = 0x80000030,
    CHUNK_SETUP = 0x80000032,
    CHUNK_LAYER = 0x80000040,
    CHUNK_STYLED_PART = 0x80000042
};
enum PAGEITEM : uint32_t {
    ITEM_CURRENT_PAGE = 0x20,
    ITEM_PAGE_DATA = 0x30,
    ITEM_SETUP = 0x31,
    ITEM_MATRIX = 0x34,
    ITEM_STYLE_MASK = 0x40
};
constexpr FOURCC kPagesChunk = MakeFourCC('d', 'r', 's', 't');

// The sizes are the sums of what the lambdas below read and write. Page data: two shorts, two
// 32-bit values, a short and two points, 2 + 2 + 8 + 2 + 16 = 30. Setup: two shorts, a size and a
// rectangle, 2 + 2 + 8 + 16 = 28. A field added there has to be counted here too.
constexpr uint32_t kPageDataSize = 30, kSetupSize = 28;

// Numbers that the file keeps in 16 bits.
template <class Number> bool ReadShort(CChunkStream& stream, Number& number)
{
    // The stored number is signed, so 0xFFFF becomes -1 in an index, which is how a page without a
    // current layer comes back. In an unsigned 32-bit field the same bits become 0xFFFFFFFF. If
    // reading fails, the target keeps its value.
    int16_t stored = 0;
    if (!stream.ReadValue(stored)) return false;
    number = Number(stored);
    return true;
}
template <class Number> bool WriteShort(CChunkStream& stream, Number number)
{
    // Only the low 16 bits are written, so -1 goes out as 0xFFFF and ReadShort turns it into -1
    // again.
    return stream.WriteValue(int16_t(number));
}

} // namespace

bool CStyledContainer::ReadPartChunk(CChunkStream& stream)
{
    // Items are told apart by their tags, so reading does not depend on the order in which
    // WritePartChunk puts them. A style mask that does not occur leaves the member as it was.
    return ChunkReadGroup(stream, CHUNK_STYLED_PART, [&](uint32_t tag) {
        switch (tag) {
        case SYMCHUNK_PROPERTIES:
            return ReadPropertiesChunk(stream);
        case ITEM_STYLE_MASK:
            return ChunkReadFixed(stream, sizeof styleMask,
                                  [&] { return stream.ReadValue(styleMask); });
        case kStylesTag:
            return SymReadStylesChunk(stream, STYLE_ALL, styles);
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
}

bool CStyledContainer::WritePartChunk(CChunkStream& stream)
{
    // The group helper frames what the lambda writes. The first part that fails ends the chain,
    // and its false is handed up through layer, page and container.
    return ChunkWriteGroup(stream, CHUNK_STYLED_PART, [&] {
        return WritePropertiesChunk(stream) &&
               ChunkWriteSized(stream, ITEM_STYLE_MASK, sizeof styleMask,
                               [&] { return stream.WriteValue(styleMask); }) &&
               SymWriteStylesChunk(stream, styles);
    });
}

bool CLayer::ReadChunk(CChunkStream& stream)
{
    // The begin tag of the layer has been read by the page, whose switch chose this method by it.
    // In the same way the tag read here selects who reads the nested group.
    return ChunkReadGroup(stream, CHUNK_LAYER, [&](uint32_t tag) {
        return tag == CHUNK_STYLED_PART ? ReadPartChunk(stream)
               : tag == SYMCHUNK_LIST   ? symbols.ReadChunk(stream)
                                        : ChunkSkipUnknown(stream, tag);
    });
}

bool CLayer::WriteChunk(CChunkStream& stream)
{
    return ChunkWriteGroup(stream, CHUNK_LAYER,
                           [&] { return WritePartChunk(stream) && symbols.WriteChunk(stream); });
}

bool CPageSetup::ReadChunk(CChunkStream& stream)
{
    return ChunkReadGroup(stream, CHUNK_SETUP, [&](uint32_t tag) {
        if (tag != ITEM_SETUP) return ChunkSkipUnknown(stream, tag);
        // All four fields form one item of fixed size without tags of their own, so their order
        // and widths have to match WriteChunk exactly.
        return ChunkReadFixed(stream, kSetupSize, [&] {
            return ReadShort(stream, custom) && ReadShort(stream, mode) && stream.ReadValue(size) &&
                   stream.ReadValue(margins);
        });
    });
}

bool CPageSetup::WriteChunk(CChunkStream& stream) const
{
    return ChunkWriteGroup(stream, CHUNK_SETUP, [&] {
        return ChunkWriteSized(stream, ITEM_SETUP, kSetupSize, [&] {
            return WriteShort(stream, custom) && WriteShort(stream, mode) &&
                   stream.WriteValue(size) && stream.WriteValue(margins);
        });
    });
}

bool CPage::ReadChunk(CChunkStream& stream)
{
    return ChunkReadGroup(stream, CHUNK_PAGE, [&](uint32_t tag) {
        switch (tag) {
        case CHUNK_STYLED_PART:
            return ReadPartChunk(stream);
        case CHUNK_SETUP:
            return setup.ReadChunk(stream);
        case CHUNK_LAYER:
            // The layer joins the page before it is read. If reading fails halfway, the layer
            // stays with what it has got so far, and the container may still keep the page. Layers
            // come in the order of the file, which is the drawing order.
            return AddLayer().ReadChunk(stream);
        case ITEM_PAGE_DATA:
            return ChunkReadFixed(stream, kPageDataSize, [&] {
                // The order differs from that of the records: here the current layer precedes the
                // flag, and the second index follows the two values.
                return ReadShort(stream, currentLayer) && ReadShort(stream, flag) &&
                       stream.ReadValue(values) && ReadShort(stream, secondIndex) &&
                       stream.ReadValue(points);
            });
        case ITEM_MATRIX:
            return ChunkReadFixed(stream, sizeof matrix, [&] {
                // Chunks store no flag for this; the presence of the item stands for it.
                hasMatrix = true;
                return stream.ReadValue(matrix);
            });
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
}

bool CPage::WriteChunk(CChunkStream& stream)
{
    // This mirrors the page data in ReadChunk field by field and has to add up to kPageDataSize.
    const auto writeData = [&] {
        return WriteShort(stream, currentLayer) && WriteShort(stream, flag) &&
               stream.WriteValue(values) && WriteShort(stream, secondIndex) &&
               stream.WriteValue(points);
    };
    return ChunkWriteGroup(stream, CHUNK_PAGE, [&] {
        // The page's own parts go out first and the layers last. No count of layers is written:
        // each one is a group of its own, and the reader adds a layer for each begin tag it meets.
        if (!WritePartChunk(stream) || !setup.WriteChunk(stream) ||
            !ChunkWriteSized(stream, ITEM_PAGE_DATA, kPageDataSize, writeData) ||
            !ChunkWriteSized(stream, ITEM_MATRIX, sizeof matrix,
                             [&] { return stream.WriteValue(matrix); })) {
            return false;
        }
        for (const auto& layer : layers) {
            if (!layer->WriteChunk(stream)) return false;
        }
        return true;
    });
}

bool CPageContainer::ReadChunk(CChunkStream& stream, FOURCC)
{
    bool isList = false;
    FOURCC id = 0;
    uint32_t begin = 0;
    // Only the inner chunk is entered here, so the list around it has to be entered before the
    // call. The begin tag of the container is read by hand, since ChunkReadGroup starts behind it.
    // A mismatch up to this point fails without marking the stream as damaged.
    if (stream.Descend(isList, id) != CHUNK_ENTERED || isList || id != kPagesChunk ||
        !stream.ReadValue(begin) || begin != CHUNK_CONTAINER) {
        return false;
    }
    const bool isRead = ChunkReadGroup(stream, CHUNK_CONTAINER, [&](uint32_t tag) {
        switch (tag) {
        case CHUNK_CONTENT_PROPERTIES:
            return ReadPropertiesChunk(stream);
        case ITEM_CURRENT_PAGE:
            return ChunkReadFixed(stream, sizeof currentPage,
                                  [&] { return stream.ReadValue(currentPage); });
        case CHUNK_PAGE:
            // As with layers, the page is added first, so that a page broken off in the middle is
            // among those that are left.
            return AddPage().ReadChunk(stream);
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
    if (isRead) return true;
    stream.SetDamaged();
    // A fault in the third page still answers true, with two whole pages and the beginning of the
    // third. A fault before the first page answers false, and so does an overgrown stream, however
    // many pages there are.
    return !pages.empty() && !stream.IsOvergrown(); // what was read before the fault is left
}

bool CPageContainer::WriteChunk(CChunkStream& stream)
{
    // Writing opens both levels, first the list with the tag of the content kind, then the plain
    // chunk inside it. The flag and the tag are set anew before the second call, because Descend
    // takes them from the same variables.
    bool isList = true;
    FOURCC id = ContentTagOfKind(CONTENT_PAGES);
    if (stream.Descend(isList, id) != CHUNK_ENTERED) return false;
    isList = false;
    id = kPagesChunk;
    if (stream.Descend(isList, id) != CHUNK_ENTERED) return false;
    return ChunkWriteGroup(stream, CHUNK_CONTAINER, [&] {
        if (!WritePropertiesChunk(stream) ||
            !ChunkWriteSized(stream, ITEM_CURRENT_PAGE, sizeof currentPage,
                             [&] { return stream.WriteValue(currentPage); })) {
            return false;
        }
        for (const auto& page : pages) {
            if (!page->WriteChunk(stream)) return false;
        }
        return true;
    });
}
