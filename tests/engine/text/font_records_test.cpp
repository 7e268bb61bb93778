// Fonts in record files.
#include "engine/text/font_record.h"

#include "geometry/memory_stream.h"
#include "storage/chunk_memory.h"

#include <gtest/gtest.h>

namespace
{

// Values that a record could damage: a negative width, a height that needs two bytes, an
// escapement just below the full turn of 3600. The face must have at most 31 characters, as strcpy
// adds its NUL.
FONTREC MakeFont(const char* face)
{
    FONTREC font;
    font.width = -3;
    font.height = 9000;
    font.weight = 700;
    font.escapement = 3599;
    font.charSet = 2;
    font.flags = FONT_ITALIC | FONT_VERTICAL;
    font.technology = 3;
    strcpy(font.face, face);
    return font;
}

} // namespace

TEST(FontRecords, FontsComeBack)
{
    // Besides a usual name the shortest and the longest that the array holds.
    for (const char* face : {"Arial", "", "A name of exactly 31 characters"}) {
        const FONTREC font = MakeFont(face);
        MemoryStream stream;
        std::unique_ptr<FONTREC> back;
        ASSERT_TRUE(FontWriteRecord(font, stream));
        // The fixed fields take 19 bytes and the name follows without its NUL: 24 bytes for
        // "Arial", 50 for the longest.
        EXPECT_EQ(stream.bytes.size(), 19 + strlen(face));
        ASSERT_TRUE(FontReadRecord(stream, back));
        EXPECT_EQ(*back, font);
        // Takes a letter of the name, or, where the name is empty, the last byte of the fixed
        // fields. Both must be noticed.
        stream.bytes.pop_back();
        stream.position = 0;
        EXPECT_FALSE(FontReadRecord(stream, back));
    }
}

TEST(FontRecords, FacesFromFilesAlwaysEnd)
{
    FONTREC font = MakeFont("Arial");
    MemoryStream stream;
    ASSERT_TRUE(FontWriteRecord(font, stream));
    // The record ends with the five letters of the name, so the third byte from the end is the i,
    // and "Ar" remains.
    stream.bytes[stream.bytes.size() - 3] = 0; // a NUL in the middle of the name
    std::unique_ptr<FONTREC> back;
    ASSERT_TRUE(FontReadRecord(stream, back));
    EXPECT_EQ(*back, MakeFont("Ar"));

    // Leaves no NUL in the whole array. Writing must not run past it, and what is read back has 31
    // letters and an end.
    memset(font.face, 'x', sizeof font.face);
    // The stream stands at its end after reading, so its bytes and its position are both reset
    // before it is used again.
    stream.bytes.clear();
    stream.position = 0;
    ASSERT_TRUE(FontWriteRecord(font, stream));
    ASSERT_TRUE(FontReadRecord(stream, back));
    EXPECT_EQ(std::string(back->face), std::string(31, 'x'));
}

TEST(FontRecords, ChunksMarkVerticalFontsInTheName)
{
    // A stored "@" turns into the vertical flag and leaves the name, even if the flag wasn't set
    // before. A vertical font without "@" comes back just as it was.
    struct {
        const char* stored;
        uint16_t flags;
        const char* face;
        uint16_t readFlags;
    } const cases[] = {
        {"Arial", FONT_ITALIC, "Arial", FONT_ITALIC},
        {"@Mincho", FONT_ITALIC, "Mincho", FONT_ITALIC | FONT_VERTICAL},
        {"Mincho", FONT_VERTICAL, "Mincho", FONT_VERTICAL},
    };
    for (const auto& c : cases) {
        FONTREC font = MakeFont(c.stored);
        font.flags = c.flags;
        const ChunkMemory chunk([&](CChunkStream& stream) { return FontWriteChunk(font, stream); });
        FONTREC back;
        uint32_t size;
        EXPECT_TRUE(chunk.ReadBack(
            [&](CChunkStream& stream) { return FontReadChunk(back, stream); }, &size));
        // The chunk has the same size for short and long names, unlike the record, which grows
        // with the name.
        EXPECT_EQ(size, FontGetChunkSize());
        // The other fields come from MakeFont on both sides, so nothing but the name and the flags
        // may change.
        FONTREC expected = MakeFont(c.face);
        expected.flags = c.readFlags;
        EXPECT_EQ(back, expected);
    }
}
