// Geometries in record files in memory, and as text, so that a failed comparison shows both.
#pragma once

#include "geometry/point_text.h"
#include "model/paths/poly_curve_shape.h"
#include "storage/stream/record_stream.h"

#include <gtest/gtest.h>

class RecordMemory
{
public:
    template <class Write> RecordMemory(uint16_t version, Write write)
    {
        CRecordStream stream(RECORD_MEMORY | RECORD_RAW_BODY, {}, version);
        std::string path;
        HGLOBAL block = nullptr;
        EXPECT_EQ(stream.Create(path), 0);
        EXPECT_TRUE(write(stream));
        EXPECT_TRUE(stream.Close(true, &block));
        const auto* const data = static_cast<const uint8_t*>(GlobalLock(block));
        bytes.assign(data, data + GlobalSize(block));
        GlobalUnlock(block);
        GlobalFree(block);
    }

    // Answers what `read` answers. The status is that of the stream afterwards.
    template <class Read> bool ReadBack(Read read, uint32_t* status = nullptr) const
    {
        const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
        std::copy(bytes.begin(), bytes.end(), static_cast<uint8_t*>(GlobalLock(block)));
        GlobalUnlock(block);
        CRecordStream stream(RECORD_MEMORY);
        std::string path;
        EXPECT_EQ(stream.Open(path, block), 0);
        const bool isRead = read(stream);
        if (status) *status = stream.GetStatusCode();
        stream.Close(false);
        return isRead;
    }

    std::vector<uint8_t> bytes;
};

inline std::string ByteText(std::span<const uint8_t> bytes)
{
    static constexpr char digits[] = "0123456789abcdef";
    std::string text;
    for (const uint8_t byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

inline std::string FlagText(const CPolyCurveShape& path)
{
    std::string text;
    for (uint32_t i = 0; i < path.GetPointCount(); ++i)
        text += (i ? " " : "") + std::to_string(path.GetPointFlags(i));
    return text;
}

// Everything that a geometry tells about itself.
inline std::string ShapeText(const CShape& shape)
{
    POINT points[64];
    const uint32_t count = shape.GetKeyPoints(points);
    std::string text =
        std::to_string(shape.GetKind()) + (shape.IsClosed() ? " closed " : " open ") +
        std::to_string(shape.GetNodeCount()) + " nodes, " + PointText({points, count}) + ":";
    SHAPELIST outline;
    shape.AppendToShapeList(outline, true, 1);
    for (const SHAPEREC& part : outline.shapes)
        text += " [" + PointText(part.points) + "]";
    return text;
}
