// Geometries in record files in memory, and as text, so that a failed comparison shows both.
#pragma once

#include "geometry/point_text.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/record_file.h"

class RecordMemory
{
public:
    RecordMemory(uint16_t version, const std::function<bool(CRecordStream&)>& write)
        : bytes(WriteRecordFile(version, write))
    {
    }

    // Answers what `read` answers. The status is that of the stream afterwards.
    template <class Read> bool ReadBack(Read read, uint32_t* status = nullptr) const
    {
        RecordFile file(bytes);
        const bool isRead = read(file.stream);
        if (status) *status = file.stream.GetStatusCode();
        return isRead;
    }

    const std::vector<uint8_t> bytes;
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
