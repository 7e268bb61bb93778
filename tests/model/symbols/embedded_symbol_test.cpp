// Embedded objects: metafiles that are played, and contents that nobody knows and a save gives
// back.
#include "model/symbols/embedded_symbol.h"

#include "engine/render_context.h"
#include "model/contents/data_block.h"
#include "model/lists/symbol_list.h"
#include "model/records/record_file.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "storage/chunk_memory.h"
#include "storage/services/hook_registry.h"

namespace
{

// Writes two embedded symbols by hand as chunks, both with a content whose hook code nobody has
// registered, and sends them from chunks through records of four versions and back into chunks.
// The content comes once in a tagged and once in an untagged form, and the list has to keep its
// bytes, the sharing between the two symbols and the place where the next symbol begins. The
// second test registers a creator for the same code whose content refuses to be read, and expects
// both symbols to stay in the list without one.
constexpr FOURCC kContentChunk = MakeFourCC('d', 'r', 'b', 'b');
constexpr FOURCC kGoesOnChunk = MakeFourCC('d', 'r', 'a', 'd');
constexpr uint32_t kUnknownCode = MakeHookCode(77, HOOKOP_CREATE_CHUNK);

// Two symbols that share one content, the second one by its id.
bool WriteForeignObjects(CChunkStream& stream, uint32_t contentTag, bool isContentTagged)
{
    // A failed Ascend keeps Descend from running, and an answer other than CHUNK_ENTERED ends the
    // writing as well.
    const auto enter = [&](FOURCC chunk) {
        bool isList = false;
        return stream.Ascend(-1) && stream.Descend(isList, chunk) == CHUNK_ENTERED;
    };
    bool isWritten = stream.WriteValue(uint32_t{SYMCHUNK_LIST});
    // The id 5 brings the content's bytes along, while -5 only points back to them. The second
    // symbol can therefore get a content only by finding the first one's.
    for (const int32_t id : {5, -5}) {
        const uint32_t front[] = {SYMCHUNK_SYMBOL, 0, CHUNKKIND_EMBEDDED, contentTag};
        isWritten = isWritten && stream.WriteValue(front) && enter(kContentChunk) &&
                    stream.WriteValue(kUnknownCode) && stream.WriteValue(id);
        if (id > 0) {
            constexpr uint32_t tags[] = {0x80000010, 7, 4, 0x11223344, 0x80000011};
            // No length is written before these three bytes, so a reader has to tell from the
            // chunks where they end.
            constexpr uint8_t bytes[] = {9, 8, 7};
            isWritten =
                isWritten && (isContentTagged ? stream.WriteValue(tags) : stream.WriteValue(bytes));
        }
        const uint32_t back[] = {CHUNKKIND_EMBEDDED + 1, SYMCHUNK_SYMBOL + 1};
        // The symbol was interrupted by its content chunk and ends in this one. A reader that
        // doesn't go on here misses the closing tags, which are the opening ones plus one, and the
        // symbol after them.
        isWritten = isWritten && enter(kGoesOnChunk) && stream.WriteValue(back);
    }
    return isWritten && stream.WriteValue(uint32_t{SYMCHUNK_LIST + 1});
}

bool ReadList(CChunkStream& stream, CSymbolList& list)
{
    // The opening tag has to be taken off the stream first, because ReadChunk starts behind it.
    uint32_t tag = 0;
    return stream.ReadValue(tag) && list.ReadChunk(stream);
}

const CObjectContent* ContentOf(const CSymbol& symbol)
{
    // The cast to a reference throws for a symbol of another class, so a null answer means an
    // embedded symbol without content.
    return dynamic_cast<const CEmbeddedSymbol&>(symbol).GetContent();
}

TEST(EmbeddedSymbol, ForeignContentsComeBackFromBothForms)
{
    for (const bool isTagged : {false, true}) {
        SCOPED_TRACE(isTagged);
        const ChunkMemory original([&](CChunkStream& stream) {
            // The two tags differ in the bit 0x08000000 alone, and IsTagged() has to follow it.
            return WriteForeignObjects(stream, isTagged ? 0x28000052 : 0x20000052, isTagged);
        });
        CSymbolList list;
        ASSERT_TRUE(
            original.ReadBack([&](CChunkStream& stream) { return ReadList(stream, list); }));
        ASSERT_EQ(list.GetCount(), 2u);
        const CObjectContent* const shared = ContentOf(*list.GetHead()->symbol);
        ASSERT_NE(shared, nullptr);
        EXPECT_EQ(shared->IsTagged(), isTagged);
        // The same object is expected, not an equal copy.
        EXPECT_EQ(ContentOf(*list.GetTail()->symbol), shared);

        // From chunks to chunks, then through records of every version and back into chunks: what
        // follows the first symbol is always found again.
        for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
            const Bytes file = WriteRecordFile(
                version, [&](CRecordStream& stream) { return list.WriteRecord(stream); });
            RecordFile records(file);
            CSymbolList fromRecords, again;
            ASSERT_TRUE(fromRecords.ReadRecord(records.stream)) << version;
            ASSERT_EQ(fromRecords.GetCount(), 2u);
            EXPECT_EQ(WriteRecordFile(
                          version,
                          [&](CRecordStream& stream) { return fromRecords.WriteRecord(stream); }),
                      file);
            const ChunkMemory chunks(
                [&](CChunkStream& stream) { return fromRecords.WriteChunk(stream); });
            ASSERT_TRUE(
                chunks.ReadBack([&](CChunkStream& stream) { return ReadList(stream, again); }));
            ASSERT_EQ(again.GetCount(), 2u);
            // Reading made new objects, so the two symbols are compared with each other and not
            // with `shared`.
            EXPECT_EQ(ContentOf(*again.GetTail()->symbol), ContentOf(*again.GetHead()->symbol));
        }
    }
}

// A host's content, which refuses to be read.
struct Refusing final : CObjectContent {
    CObjectRef Clone() override { return nullptr; }
    void GetBounds(CRenderContext&, RECT& out, int, uint32_t) override { out = kEmptyRect; }
    bool Draw(CRenderContext&, uint32_t) override { return false; }
    uint32_t GetContentFlags() const override { return 0; }
    bool ReadChunk(CChunkStream&) override { return false; }
    bool WriteChunk(CChunkStream&) override { return false; }
    bool ReadRecord(CDocStream&) override { return false; }
    bool WriteRecord(CDocStream&) override { return false; }
};

TEST(EmbeddedSymbol, ALostContentLeavesTheRestOfThePage)
{
    HookCreateContext();
    // The creator needs the context made above. It has to be gone at the end, because the other
    // test relies on this code being unknown.
    HookRegister<ObjectCreator>(kUnknownCode,
                                [](CDocStream&) -> CObjectRef { return MakeRef<Refusing>(); });
    const ChunkMemory original(
        [&](CChunkStream& stream) { return WriteForeignObjects(stream, 0x20000052, false); });
    CSymbolList list;
    EXPECT_TRUE(original.ReadBack([&](CChunkStream& stream) {
        const bool isRead = ReadList(stream, list);
        // The stream exists only during ReadBack, so its status is checked in here. Reading
        // succeeds, and the warning alone tells of the loss.
        EXPECT_EQ(stream.GetStatusCode(), DOCSTATUS_EMBED_WARNING);
        return isRead;
    }));
    EXPECT_EQ(list.GetCount(), 2u);
    // The second symbol names the lost content by its id and comes out empty too.
    for (const CSymbol& symbol : list)
        EXPECT_EQ(ContentOf(symbol), nullptr);
    HookDestroyContext();
}

} // namespace
