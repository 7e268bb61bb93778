// Writes drawings of the older format, which no program writes any more: for the sample and the
// tests.
#pragma once

#include "geometry/geometry_types.h"

#include <string>
#include <string_view>
#include <vector>

class OlderBytes // little-endian fields, one after the other or at a place
{
public:
    OlderBytes() = default;
    explicit OlderBytes(size_t size) : bytes(size, '\0') {}

    OlderBytes& Byte(uint32_t value) { return Put(bytes.size(), value, 1); }
    OlderBytes& Word(int32_t value) { return Put(bytes.size(), uint32_t(value), 2); }
    OlderBytes& Long(uint32_t value) { return Put(bytes.size(), value, 4); }
    OlderBytes& Byte(size_t at, uint32_t value) { return Put(at, value, 1); }
    OlderBytes& Word(size_t at, int32_t value) { return Put(at, uint32_t(value), 2); }
    OlderBytes& Long(size_t at, uint32_t value) { return Put(at, value, 4); }
    OlderBytes& Box(size_t at, const RECT& box)
    {
        return Word(at, box.left)
            .Word(at + 2, box.top)
            .Word(at + 4, box.right)
            .Word(at + 6, box.bottom);
    }

    std::string bytes;

private:
    OlderBytes& Put(size_t at, uint32_t value, size_t size)
    {
        if (bytes.size() < at + size) bytes.resize(at + size);
        for (size_t i = 0; i < size; ++i) {
            bytes[at + i] = char(value >> 8 * i);
        }
        return *this;
    }
};

// The first record of an object. Its figure is measured from the top left corner of its box.
inline OlderBytes OlderObject(uint32_t type, const RECT& box)
{
    OlderBytes object(83);
    object.Byte(0, type).Word(2, box.left).Word(4, box.top).Box(6, box);
    return object;
}

// One that has an outline and a solid fill.
inline OlderBytes OlderFigure(uint32_t type, const RECT& box, COLORREF fill)
{
    const RECT inside{0, 0, box.right - box.left, box.bottom - box.top};
    return OlderObject(type, box).Byte(34, 0x40).Long(35, fill).Box(39, inside);
}

// ---- texts with several lines or looks ----

inline OlderBytes OlderFont(uint32_t font, uint32_t style, int height)
{
    return OlderBytes().Byte(font).Byte(style).Word(0).Word(height);
}

class OlderRuns // the words of a line or paragraph
{
public:
    OlderRuns& Add(uint8_t code, std::string_view body = {})
    {
        OlderBytes head;
        bytes += head.Byte(uint32_t{code}).Word(int(body.size())).bytes;
        bytes += body;
        return *this;
    }
    OlderRuns& Font(uint32_t font, uint32_t style, int height)
    {
        return Add(1, OlderFont(font, style, height).bytes);
    }
    OlderRuns& Color(uint32_t color) { return Add(6, OlderBytes().Long(color).bytes); }
    OlderRuns& Words(std::string_view words)
    {
        return Add(4, OlderBytes(12).Word(int(words.size())).bytes + std::string(words));
    }
    OlderRuns& EndParagraph() { return Add(3, std::string(9, '\0')); }

    std::string bytes;
};

struct OlderEntry {
    RECT box;
    OlderRuns runs;
    uint32_t alignment = 0;       // 1 centre, 2 right
    int start = 0, firstLine = 0; // where its lines begin, from the left of the box
};

enum OLDERLINES { LINES_FREE, LINES_FRAMED, LINES_NEITHER };

class OlderDrawing
{
public:
    explicit OlderDrawing(uint8_t version = 2) : version(version)
    {
        bytes = {1, char(255), char(version)};
    }

    OlderDrawing& Add(uint8_t type, const OlderBytes& body) { return Add(type, body.bytes); }
    OlderDrawing& Add(uint8_t type, std::string_view body)
    {
        const bool isLong = body.size() >= 255;
        bytes += char(isLong ? 255 : body.size());
        if (isLong) {
            bytes += {char(body.size()), char(body.size() >> 8)};
            if (version == 1) bytes += std::string(2, '\0');
        }
        bytes += char(type);
        const bool isPacked = version == 2 && (type < 96 || type > 160);
        bytes += isPacked ? Pack(body) : std::string(body);
        return *this;
    }
    // The record of a polyline or the like, and its points.
    OlderDrawing& AddPoints(OlderBytes object, std::initializer_list<POINT> points)
    {
        OlderBytes list;
        for (const POINT point : points) {
            list.Word(point.x).Word(point.y);
        }
        return Add(7, object.Word(41, int32_t(points.size()))).Add(6, list);
    }

    // The object is of type 25, or 29 with its points before. The alignment is 4 for the middle of
    // its box, and 8 for the foot.
    OlderDrawing& AddTextBlock(OlderBytes object, const std::vector<OlderEntry>& entries,
                               OLDERLINES lines = LINES_FREE, uint32_t alignment = 0)
    {
        OlderBytes table(14);
        table.Byte(1, alignment);
        table.Word(10, 160).Word(12, int(entries.size()));
        for (const OlderEntry& entry : entries) {
            OlderBytes line(31);
            const int left = entry.box.left;
            line.Word(0, left + entry.start)
                .Word(2, entry.box.right)
                .Word(4, left + entry.firstLine);
            line.Byte(6, entry.alignment).Box(15, entry.box);
            table.bytes += line.Word(25, int(entry.runs.bytes.size())).bytes;
        }
        if (lines == LINES_FRAMED) object.Byte(1, object.bytes[1] | 1);
        if (lines == LINES_FREE) object.Word(42, object.bytes[42] | 0x10);
        Add(7, object).Add(31, table);
        for (const OlderEntry& entry : entries) {
            Add(34, entry.runs.bytes);
        }
        return *this;
    }

    std::string bytes;

private:
    static std::string Pack(std::string_view body)
    {
        constexpr size_t kLongestRun = 255, kWorthwhile = 4;
        std::string packed;
        for (size_t i = 0; i < body.size();) {
            size_t run = 1;
            while (run < kLongestRun && i + run < body.size() && body[i + run] == body[i]) {
                ++run;
            }
            if (run < kWorthwhile && body[i] != char(255)) run = 0;
            if (run > 0) packed += {char(255), char(run)};
            packed += body[i];
            i += run > 0 ? run : 1;
        }
        return packed;
    }

    const uint8_t version;
};
