// The page container in chunks: a list "dids" with one chunk "drst". Every group ends with the
// number after its begin tag; the rest are sized values.
//
//   0x80000020 container   properties, current page (0x20), pages
//   0x80000030 page        styled part, setup, data (0x30), matrix (0x34), layers
//   0x80000032 setup       one value (0x31)
//   0x80000040 layer       styled part, symbols
//   0x80000042 styled part properties, style mask (0x40), styles
#include "model/chunks/chunk_items.h"
#include "model/chunks/styles_chunk.h"
#include "model/pages/page.h"
#include "model/records/symbol_chunk.h"

namespace
{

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

// A value as it lies in the file. A shorter one is of a form that nobody knows, and is passed over.
template <class Record> bool ReadItem(CChunkStream& stream, Record& record, bool& isThere)
{
    return ChunkReadSized(stream, [&](uint32_t length) {
        isThere = length >= sizeof record;
        return !isThere || stream.ReadValue(record);
    });
}
template <class Record> bool WriteItem(CChunkStream& stream, uint32_t tag, const Record& record)
{
    return ChunkWriteSized(stream, tag, sizeof record, [&] { return stream.WriteValue(record); });
}

struct SETUPDATA {
    int16_t custom, mode;
    SIZE size;
    RECT margins;
};
struct MATRIXDATA {
    double a, b, c, d, tx, ty;
};
#pragma pack(push, 1)
struct PAGEDATA {
    int16_t currentLayer, flag;
    uint32_t values[2];
    int16_t secondIndex;
    int32_t points[4]; // x and y of both
};
#pragma pack(pop)
static_assert(sizeof(PAGEDATA) == 30 && sizeof(SETUPDATA) == 28 && sizeof(MATRIXDATA) == 48);

} // namespace

bool CStyledContainer::ReadPartChunk(CChunkStream& stream)
{
    return ChunkReadGroup(stream, CHUNK_STYLED_PART, [&](uint32_t tag) {
        bool isThere = false;
        switch (tag) {
        case SYMCHUNK_PROPERTIES:
            return ReadPropertiesChunk(stream);
        case ITEM_STYLE_MASK:
            return ReadItem(stream, styleMask, isThere);
        case kStylesTag:
            return SymReadStylesChunk(stream, STYLE_ALL, styles);
        default:
            return stream.SkipTag(tag);
        }
    });
}

bool CStyledContainer::WritePartChunk(CChunkStream& stream)
{
    return ChunkWriteGroup(stream, CHUNK_STYLED_PART, [&] {
        return WritePropertiesChunk(stream) && WriteItem(stream, ITEM_STYLE_MASK, styleMask) &&
               (styles.IsEmpty() || SymWriteStylesChunk(stream, styles));
    });
}

bool CLayer::ReadChunk(CChunkStream& stream)
{
    return ChunkReadGroup(stream, CHUNK_LAYER, [&](uint32_t tag) {
        return tag == CHUNK_STYLED_PART ? ReadPartChunk(stream)
               : tag == SYMCHUNK_LIST   ? symbols.ReadChunk(stream)
                                        : stream.SkipTag(tag);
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
        SETUPDATA data;
        bool isThere = false;
        if (tag != ITEM_SETUP) return stream.SkipTag(tag);
        if (!ReadItem(stream, data, isThere)) return false;
        if (!isThere) return true;
        custom = uint32_t(int32_t{data.custom});
        mode = uint32_t(int32_t{data.mode});
        size = data.size;
        margins = data.margins;
        return true;
    });
}

bool CPageSetup::WriteChunk(CChunkStream& stream) const
{
    return ChunkWriteGroup(stream, CHUNK_SETUP, [&] {
        return WriteItem(stream, ITEM_SETUP,
                         SETUPDATA{int16_t(custom), int16_t(mode), size, margins});
    });
}

bool CPage::ReadChunk(CChunkStream& stream)
{
    return ChunkReadGroup(stream, CHUNK_PAGE, [&](uint32_t tag) {
        bool isThere = false;
        switch (tag) {
        case CHUNK_STYLED_PART:
            return ReadPartChunk(stream);
        case CHUNK_SETUP:
            return setup.ReadChunk(stream);
        case CHUNK_LAYER:
            return AddLayer().ReadChunk(stream);
        case ITEM_PAGE_DATA: {
            PAGEDATA data;
            if (!ReadItem(stream, data, isThere)) return false;
            if (!isThere) return true;
            currentLayer = data.currentLayer;
            flag = uint32_t(int32_t{data.flag});
            secondIndex = data.secondIndex;
            for (int i = 0; i < 2; ++i) {
                values[i] = data.values[i];
                points[i] = {data.points[2 * i], data.points[2 * i + 1]};
            }
            return true;
        }
        case ITEM_MATRIX: {
            MATRIXDATA data;
            if (!ReadItem(stream, data, isThere)) return false;
            if (!isThere) return true;
            matrix = AFFINEMATRIX(data.a, data.b, data.c, data.d, data.tx, data.ty);
            hasMatrix = true;
            return true;
        }
        default:
            return stream.SkipTag(tag);
        }
    });
}

bool CPage::WriteChunk(CChunkStream& stream)
{
    const PAGEDATA data{int16_t(currentLayer),
                        int16_t(flag),
                        {values[0], values[1]},
                        int16_t(secondIndex),
                        {points[0].x, points[0].y, points[1].x, points[1].y}};
    const MATRIXDATA terms{matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx, matrix.ty};
    return ChunkWriteGroup(stream, CHUNK_PAGE, [&] {
        if (!WritePartChunk(stream) || !setup.WriteChunk(stream) ||
            !WriteItem(stream, ITEM_PAGE_DATA, data) || !WriteItem(stream, ITEM_MATRIX, terms)) {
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
    if (stream.Descend(isList, id) != CHUNK_ENTERED || isList || id != kPagesChunk ||
        !stream.ReadValue(begin) || begin != CHUNK_CONTAINER) {
        return false;
    }
    return ChunkReadGroup(stream, CHUNK_CONTAINER, [&](uint32_t tag) {
        bool isThere = false;
        switch (tag) {
        case CHUNK_CONTENT_PROPERTIES:
            return ReadPropertiesChunk(stream);
        case ITEM_CURRENT_PAGE:
            return ReadItem(stream, currentPage, isThere);
        case CHUNK_PAGE:
            return AddPage().ReadChunk(stream);
        default:
            return stream.SkipTag(tag);
        }
    });
}

bool CPageContainer::WriteChunk(CChunkStream& stream)
{
    bool isList = true;
    FOURCC id = ContentTagOfKind(CONTENT_PAGES);
    if (stream.Descend(isList, id) != CHUNK_ENTERED) return false;
    isList = false;
    id = kPagesChunk;
    if (stream.Descend(isList, id) != CHUNK_ENTERED) return false;
    return ChunkWriteGroup(stream, CHUNK_CONTAINER, [&] {
        if (!WritePropertiesChunk(stream) || !WriteItem(stream, ITEM_CURRENT_PAGE, currentPage)) {
            return false;
        }
        for (const auto& page : pages) {
            if (!page->WriteChunk(stream)) return false;
        }
        return true;
    });
}
