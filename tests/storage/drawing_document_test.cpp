// Whole drawings: what goes into their files comes out again, whoever understands it, and a save
// never costs the file that was there.
#include "platform/temporary_folder.h"
#include "storage/document/drawing_document.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/record_stream.h"

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace
{

struct CONTENT {
    uint8_t code;
    std::string bytes;
    bool operator==(const CONTENT&) const = default;
};
using Contents = std::vector<CONTENT>;

std::string Noise(size_t size)
{
    std::string bytes(size, '\0');
    uint32_t number = uint32_t(size);
    for (char& byte : bytes)
        byte = char((number = number * 1664525 + 1013904223) >> 29);
    return bytes;
}

const Contents kUnknown = {{40, "0123456789"}, {41, ""}, {200, Noise(3000)}, {28, Noise(300000)}};

void WriteRecordFile(std::string path, const Contents& contents, uint16_t version = 0x300,
                     uint32_t body = RECORD_RAW_BODY)
{
    CRecordStream stream(RECORD_PLAIN_FILE | body, {}, version);
    CPropertySet properties;
    properties.SetText(PROPID_DOCTEXT, "a drawing");
    uint32_t record;
    ASSERT_EQ(stream.Create(path), 0);
    stream.WriteValue(uint8_t{35});
    stream.BeginWriteRecord(record, 4);
    properties.WriteRecord(stream);
    stream.EndWriteRecord(record);
    for (const auto& [code, bytes] : contents) {
        stream.WriteValue(code);
        stream.BeginWriteRecord(record, 4);
        stream.Write(bytes.data(), uint32_t(bytes.size()));
        stream.EndWriteRecord(record);
    }
    ASSERT_TRUE(stream.Close(true));
}

// The code stands for the object's kind.
Contents ContentsOf(const CDrawingDoc& drawing)
{
    Contents contents;
    for (const auto& object : drawing.contents) {
        const std::span<const uint8_t> data = object->GetData();
        contents.push_back({uint8_t(object->GetKind()), {data.begin(), data.end()}});
    }
    return contents;
}

Contents AsRaw(Contents contents)
{
    for (CONTENT& content : contents)
        content.code = CONTENT_RAW;
    return contents;
}

std::string DocTextOf(const CDrawingDoc& drawing)
{
    std::string text;
    drawing.properties.GetText(PROPID_DOCTEXT, text);
    return text;
}

// Where the library keeps its working copies, so that a test sees whether they go.
class DrawingFiles : public testing::Test
{
protected:
    DrawingFiles() { setenv("TMPDIR", temporary.Path("").c_str(), 1); }
    ~DrawingFiles() override
    {
        EXPECT_EQ(temporary.CountFiles(), 0u);
        unsetenv("TMPDIR");
    }

    const TemporaryFolder temporary;
    const TemporaryFolder folder;
    const std::string path = folder.Path("drawing.qvx");
};

// Loads a drawing, and saves it elsewhere in another form.
void Convert(const std::string& from, const std::string& to, uint16_t version, uint32_t body)
{
    CDrawingDoc drawing;
    drawing.SetPath(from.c_str());
    ASSERT_TRUE(drawing.Load());
    drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
    drawing.properties.SetTextByName("author", "someone");
    drawing.SetPath(to.c_str());
    ASSERT_TRUE(drawing.Save(body));
}

TEST_F(DrawingFiles, UnknownContentsPassThroughEveryForm)
{
    const struct {
        uint16_t version;
        uint32_t body;
    } forms[] = {
        {0x100, CHUNK_PLAIN_BLOCKS}, {0x200, CHUNK_RUN_LENGTH_BLOCKS}, {0x300, RECORD_RAW_BODY},
        {0x300, RECORD_PACKED_BODY}, {0x400, RECORD_RAW_BODY},         {0x400, RECORD_PACKED_BODY},
        {0x500, RECORD_RAW_BODY},    {0x500, RECORD_PACKED_BODY},
    };
    const std::string first = folder.Path("first.qvx"), second = folder.Path("second.qvx");
    WriteRecordFile(path, kUnknown);
    for (const auto& from : forms) {
        Convert(path, first, from.version, from.body);
        for (const auto& to : forms) {
            SCOPED_TRACE(testing::Message() << std::hex << from.version << " to " << to.version);
            Convert(first, second, to.version, to.body);
            CDrawingDoc drawing;
            drawing.SetPath(second.c_str());
            ASSERT_TRUE(drawing.Load());
            EXPECT_EQ(drawing.GetFormatVersion(), to.version);
            EXPECT_EQ(ContentsOf(drawing), AsRaw(kUnknown));
            EXPECT_EQ(DocTextOf(drawing), "a drawing");
            std::string author;
            EXPECT_TRUE(drawing.properties.GetTextByName("author", author));
            EXPECT_EQ(author, "someone");
        }
    }
}

// Contents of a kind that the library only half understands.
class CHalfKnown final : public CContentObject
{
public:
    CHalfKnown() : CContentObject(40) {}
    bool ReadRecord(CRecordStream& stream, FOURCC tag) override
    {
        stream.SetIncomplete();
        return CContentObject::ReadRecord(stream, tag);
    }
};
std::unique_ptr<CContentObject> CreateHalfKnown(CDocStream&, uint32_t)
{
    return std::make_unique<CHalfKnown>();
}

TEST_F(DrawingFiles, ADrawingThatCouldNotBeReadWholeIsNeverSaved)
{
    HookCreateContext();
    HookRegister<ContentCreator>(MakeHookCode(40, HOOKOP_CREATE_RECORD), CreateHalfKnown);
    WriteRecordFile(path, kUnknown);
    const std::string before = ReadWholeFile(path);
    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    ASSERT_TRUE(drawing.Load());
    EXPECT_FALSE(drawing.Save(RECORD_RAW_BODY));
    const std::string other = folder.Path("other.qvx");
    EXPECT_FALSE(drawing.Save(RECORD_RAW_BODY, other.c_str()));
    EXPECT_EQ(ReadWholeFile(path), before);
    EXPECT_EQ(access(other.c_str(), F_OK), -1);
    HookDestroyContext();
}

} // namespace
