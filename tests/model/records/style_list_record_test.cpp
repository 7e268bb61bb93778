// The list of an object's styles in record files: its codes, and items that the reader has no use
// for.
#include "engine/styles/none_styles.h"
#include "engine/styles/solid_fill.h"
#include "model/records/record_file.h"
#include "model/records/style_list_record.h"
#include "model/records/styles_chunk.h"
#include "model/symbols/symbol.h"
#include "styles/gradients/gradient_fill.h"

#include "storage/chunk_memory.h"

namespace
{

// Writes lists of styles into record files and reads lists made by hand, at version 0x500, where a
// list is a bare row of codes and fields, and at 0x400, where the list and its items carry
// lengths. WriteStyles gives the bytes of a list without what the file puts before it, so tests
// can compare them directly. In the other direction a test asks for the line alone, with other
// items before it. The line is found only if the reader gets past those correctly.
Bytes WriteStyles(uint16_t version, const STYLESET& styles)
{
    constexpr size_t kHeaderSize = 16;
    Bytes file = WriteRecordFile(
        version, [&](CRecordStream& stream) { return SymWriteStylesRecord(stream, styles); });
    file.erase(file.begin(), file.begin() + kHeaderSize);
    return file;
}

TEST(StyleListRecord, MarksTheLastStyle)
{
    STYLESET styles;
    // Even an empty list takes a byte here: 0xE3 has the top bit, 0x80, which marks the last item.
    // The older form needs no mark, as its length is 0.
    EXPECT_EQ(WriteStyles(0x500, styles), Bytes{0xE3});
    EXPECT_EQ(WriteStyles(0x400, styles), Bytes{0});
    styles.line = std::make_unique<CNoLine>();
    EXPECT_EQ(WriteStyles(0x500, styles), (Bytes{0x80, LINE_NONE}));
    styles.lineEnd = std::make_unique<CNoLineEnd>();
    styles.fill = std::make_unique<CNoFill>();
    styles.effect = std::make_unique<CNoEffect>();
    // The codes are 0 for the line, 1 for its ends, 2 for the fill and 3 for the effect. The last
    // one in the list gets 0x80 added, so the effect's 3 becomes 0x83, while the line, which was
    // last above, goes back to 0.
    EXPECT_EQ(WriteStyles(0x500, styles), (Bytes{0, LINE_NONE, 1, LINEEND_NONE, 2, FILL_NONE,
                                                 FILLRULE_ALTERNATE, 0x83, EFFECT_NONE}));
    // There, the list and each style have a length.
    EXPECT_EQ(WriteStyles(0x400, styles),
              (Bytes{13, 0, 1, LINE_NONE, 1, 1, LINEEND_NONE, 2, 2, FILL_NONE, FILLRULE_ALTERNATE,
                     0x83, 1, EFFECT_NONE}));
}

TEST(StyleListRecord, HoldsTheStartOfConicalGradientsInOlderFiles)
{
    STYLESET conical, solid;
    conical.fill = std::make_unique<CGradientFill>(
        GRADIENTDEF{.type = GRADIENT_CONICAL, .start = GreRed, .end = GreBlue}, FILLRULE_WINDING);
    solid.fill = std::make_unique<CSolidFill>(GreRed, FILLRULE_WINDING);
    // The older form keeps the start colour, red, and the fill rule, so the bytes are those of a
    // solid fill. Blue, the end colour, is lost.
    EXPECT_EQ(WriteStyles(0x400, conical), WriteStyles(0x400, solid));
    EXPECT_NE(WriteStyles(0x500, conical), WriteStyles(0x500, solid));

    const ChunkMemory chunk([&](CChunkStream& stream) {
        return SymWriteStylesChunk(stream, nullptr, nullptr, conical.fill.get(), nullptr, nullptr);
    });
    STYLESET back;
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) {
        // The reader of the styles starts behind the tag, so the tag has to be taken off first.
        uint32_t tag;
        return stream.ReadValue(tag) && SymReadStylesChunk(stream, STYLE_FILL, back);
    }));
    ASSERT_TRUE(back.fill);
    EXPECT_TRUE(back.fill->IsEqual(*solid.fill));
}

TEST(StyleListRecord, PassesOverWhatNobodyAsksFor)
{
    // Without lengths an unknown code or fill ends the reading, as nothing tells how far to go.
    // With them it may go on: after code 50 comes the length 0x80, or 128, which leads out of a
    // list of four bytes. The line is lost then, but the end of the list is still known.
    const struct {
        const char* name;
        uint16_t version;
        Bytes list;
        bool isRead, hasLine;
    } cases[] = {
        {"a fill before the line", 0x500, {2, FILL_NONE, 1, 0x80, LINE_NONE}, true, true},
        {"a fill before the line", 0x400, {7, 2, 2, FILL_NONE, 1, 0x80, 1, LINE_NONE}, true, true},
        {"an unknown code", 0x500, {50, 0x80, LINE_NONE}, false, false},
        {"an unknown code", 0x400, {4, 50, 0x80, 1, LINE_NONE}, true, false},
        {"a list without a last item", 0x400, {3, 0, 1, LINE_NONE}, true, true},
        {"arrowheads that break off", 0x400, {7, 102, 2, 9, 9, 0x80, 1, LINE_NONE}, false, false},
        {"a list that breaks off", 0x500, {0}, false, false},
        {"a fill that nobody knows", 0x500, {2, 7, 0x80, LINE_NONE}, false, false},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(std::string(test.name) + std::to_string(test.version));
        constexpr uint8_t kBehind = 200;
        Bytes bytes = test.list;
        // A byte with a known value follows the list where reading should succeed. Finding it
        // shows that the stream stands exactly behind the list, even if items in it were given up.
        if (test.isRead) bytes.push_back(kBehind);
        RecordFile file(WriteRecordFile(test.version, [&](CRecordStream& stream) {
            return stream.Write(bytes.data(), uint32_t(bytes.size()));
        }));
        STYLESET styles;
        // Only the line is asked for, so a fill in the list has to be passed over and not handed
        // out.
        EXPECT_EQ(SymReadStylesRecord(file.stream, STYLE_LINE, styles), test.isRead);
        EXPECT_EQ(bool(styles.line), test.hasLine);
        EXPECT_FALSE(styles.fill);
        EXPECT_EQ(file.stream.IsDamaged(), test.isRead && !test.hasLine); // it lies in the rest
        uint8_t next = 0;
        EXPECT_TRUE(!test.isRead || (file.stream.ReadValue(next) && next == kBehind));
    }
}

// Nothing tells where most of these end: every field has to be read. Others may refer to the
// symbols in them.
TEST(StyleListRecord, FindsTheStyleBehindEveryOther)
{
    const struct {
        const char *name, *list;
        // The id of a symbol inside the style, which stands in the digits with its lowest byte
        // first, as 07000000 for 7. Zero means that there is none.
        int32_t symbol = 0;
    } cases[] = {
        {"hatch",
         "02 03 01  03 6400 0000 60010000  00 000000  00 FFFFFF  01 06 00 1E00 0000 C201 C8000000"},
        {"pattern", "02 04 01  02 6400  02 01 00 00 00 00000000 0000000000000000 21000000 01000000 "
                    " 00 000000 00 FFFFFF  0000000000000000"},
        {"pattern with a mask", "02 04 01  02 6400  06 01  18 00 00 00 04000000 0000000000000000 "
                                "01000000 01000000 00000000  01000000 01000000 04000000 00000000"},
        {"pattern of a frame",
         "02 04 01  02 6400  03 03 03 03000000 48000000 01000000 01000000  01 010203  070707"},
        {"arrowheads",
         "01 02  03 02 05 00 01  6400 6400 0000 0000 0000 9600 7800 F6FF 0500 6400 3306 0400"},
        {"shadow", "03 02  02 00  06 01  05"},
        {"tiles",
         "65 2F 65 07  00 02 01 00 00 6400 6400 0000 0000 0000 0000 0000 0000  00 000000 00 FFFFFF "
         " 0B 07000000 05 C0 00 00 0F E3 00  00 00FF00",
         7},
        {"arrowheads of symbols",
         "66 2A 66 04  00 00 00 00 6400 6400 0000 0000 0000 6400 6400 0000 0000 0000 3306 0400  0B "
         "08000000 05 C0 00 00 0F E3 00",
         8},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        Bytes bytes;
        // Two digits make a byte. The second one is skipped at the end of the body, so a pair must
        // not be split by a space.
        for (const char* digits = test.list; *digits; ++digits) {
            if (*digits == ' ') continue;
            bytes.push_back(uint8_t(std::stoi(std::string(digits, 2), nullptr, 16)));
            ++digits;
        }
        // The line follows as the last item. One byte too many or too few read before it would
        // make the reader take something else for its code.
        bytes.insert(bytes.end(), {0x80, LINE_NONE});
        RecordFile file(WriteRecordFile(0x500, [&](CRecordStream& stream) {
            return stream.Write(bytes.data(), uint32_t(bytes.size()));
        }));
        STYLESET styles;
        EXPECT_TRUE(SymReadStylesRecord(file.stream, STYLE_LINE, styles));
        EXPECT_TRUE(styles.line);
        // A negative number looks up an id: the symbol has to be known to the stream although its
        // style wasn't asked for.
        EXPECT_EQ(bool(file.stream.GetObjectAs<CSymbol>(-test.symbol)), test.symbol != 0);
    }
}

} // namespace
