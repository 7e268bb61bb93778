// Record files with any contents, and a place for the files of the tests that load and save them.
#pragma once

#include "platform/temporary_folder.h"
#include "storage/document/drawing_document.h"
#include "storage/stream/record_stream.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

struct CONTENT {
    uint8_t code;
    std::string bytes;
    bool operator==(const CONTENT&) const = default;
};
using Contents = std::vector<CONTENT>;

inline std::string Noise(size_t size)
{
    std::string bytes(size, '\0');
    uint32_t number = uint32_t(size);
    for (char& byte : bytes)
        byte = char((number = number * 1664525 + 1013904223) >> 29);
    return bytes;
}

inline const Contents kUnknown = {
    {40, "0123456789"}, {41, "!"}, {200, Noise(3000)}, {28, Noise(300000)}};

inline void WriteRecordFile(std::string path, const Contents& contents, uint16_t version = 0x300,
                            uint32_t body = RECORD_RAW_BODY)
{
    CRecordStream stream(RECORD_PLAIN_FILE | body, {}, version);
    CPropertySet properties;
    properties.SetText(PROPID_DOCTEXT, "a drawing");
    properties.SetNumber(PROPID_FORMAT_VERSION, 0x37D); // a lie that the header corrects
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
inline Contents ContentsOf(const CDrawingDoc& drawing)
{
    Contents contents;
    for (const auto& object : drawing.contents) {
        const std::span<const uint8_t> data = object->GetData();
        contents.push_back({uint8_t(object->GetKind()), {data.begin(), data.end()}});
    }
    return contents;
}

inline Contents AsRaw(Contents contents)
{
    for (CONTENT& content : contents)
        content.code = CONTENT_RAW;
    return contents;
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
