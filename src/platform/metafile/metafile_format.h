// Metafiles as bytes: a header of 18 bytes, then records, all little-endian.
//   u32  size in words, with these six bytes
//   u16  function; 0 ends the metafile
//   u16  parameters, mostly the arguments of a call with the last one first
// All of it is inline, since the drawing library reads records too.
#pragma once

#include "platform/platform.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <optional>
#include <span>
#include <vector>

// The high byte is the number of arguments of the call. Where all of them are numbers, that is also
// the number of parameters.
enum MetafileFunction : uint16_t {
    META_EOF = 0x0000,
    META_SAVEDC = 0x001E,
    META_RESTOREDC = 0x0127,
    META_SELECTCLIPREGION = 0x012C,
    META_SETBKMODE = 0x0102,
    META_SETMAPMODE = 0x0103,
    META_SETROP2 = 0x0104,
    META_SETPOLYFILLMODE = 0x0106,
    META_SETSTRETCHBLTMODE = 0x0107,
    META_SETTEXTCHAREXTRA = 0x0108,
    META_SETTEXTALIGN = 0x012E,
    META_SETBKCOLOR = 0x0201,
    META_SETTEXTCOLOR = 0x0209,
    META_SETWINDOWORG = 0x020B,
    META_SETWINDOWEXT = 0x020C,
    META_SETVIEWPORTORG = 0x020D,
    META_SETVIEWPORTEXT = 0x020E,
    META_OFFSETWINDOWORG = 0x020F,
    META_OFFSETVIEWPORTORG = 0x0211,
    META_SCALEWINDOWEXT = 0x0410,
    META_SCALEVIEWPORTEXT = 0x0412,
    META_EXCLUDECLIPRECT = 0x0415,
    META_INTERSECTCLIPRECT = 0x0416,
    META_MOVETO = 0x0214,
    META_LINETO = 0x0213,
    META_POLYGON = 0x0324,
    META_POLYLINE = 0x0325,
    META_POLYPOLYGON = 0x0538,
    META_RECTANGLE = 0x041B,
    META_ELLIPSE = 0x0418,
    META_ROUNDRECT = 0x061C,
    META_ARC = 0x0817,
    META_PIE = 0x081A,
    META_CHORD = 0x0830,
    META_PATBLT = 0x061D,
    META_SETPIXEL = 0x041F,
    META_EXTTEXTOUT = 0x0A32,
    META_TEXTOUT = 0x0521,
    META_ESCAPE = 0x0626,
    META_BITBLT = 0x0922,
    META_STRETCHBLT = 0x0B23,
    META_DIBBITBLT = 0x0940,
    META_DIBSTRETCHBLT = 0x0B41,
    META_SETDIBTODEV = 0x0D33,
    META_STRETCHDIB = 0x0F43,
    META_CREATEPALETTE = 0x00F7,
    META_CREATEPATTERNBRUSH = 0x01F9,
    META_CREATEPENINDIRECT = 0x02FA,
    META_CREATEFONTINDIRECT = 0x02FB,
    META_CREATEBRUSHINDIRECT = 0x02FC,
    META_DIBCREATEPATTERNBRUSH = 0x0142,
    META_SELECTOBJECT = 0x012D,
    META_SELECTPALETTE = 0x0234,
    META_REALIZEPALETTE = 0x0035,
    META_DELETEOBJECT = 0x01F0
};

inline constexpr size_t kRecordHeadWords = 3; // size and function
inline constexpr size_t kPenWords = 5, kBrushWords = 4;
inline constexpr size_t kPatternHeadWords = 2; // style and usage of the colours, then a bitmap
inline constexpr size_t kFirstFace = 9;        // the word of a font record where its face begins
// Other programs compare the width of a font with the average of another one. So letters of their
// natural width get the width 0. Players that stretch them need it all the same: it follows the
// face, once plain and once with all bits inverted, and ends the record.
inline constexpr size_t kNaturalWidthWords = 2;

// The words that so many bytes take.
constexpr size_t WordsFor(size_t bytes)
{
    return (bytes + 1) / 2;
}

// Nothing when these can't be the bytes of a metafile.
inline std::optional<METAHEADER> ReadMetafileHeader(std::span<const uint8_t> metafile)
{
    METAHEADER header;
    if (metafile.size() < sizeof header) return std::nullopt;
    std::memcpy(&header, metafile.data(), sizeof header);
    const bool isKnown = (header.mtType == 1 || header.mtType == 2) &&
                         header.mtHeaderSize == sizeof header / 2 &&
                         (header.mtVersion == 0x100 || header.mtVersion == 0x300);
    return isKnown ? std::optional(header) : std::nullopt;
}

// A record within the bytes of its metafile. Words beyond its end read as 0.
class MetafileRecord
{
public:
    using Arguments = std::array<int, 9>;

    // Takes the next record off the front of the bytes; nothing when it is damaged.
    static std::optional<MetafileRecord> Take(std::span<const uint8_t>& bytes);

    uint16_t Function() const { return function; }
    // The record as callbacks see it: part of the metafile's own bytes.
    METARECORD* Raw() const;
    size_t Words() const { return parameters.size() / 2; } // parameters
    int Word(size_t index) const
    {
        int16_t word = 0;
        if (index < Words()) std::memcpy(&word, parameters.data() + 2 * index, sizeof word);
        return word;
    }
    uint32_t Long(size_t index) const { return Unsigned(index) | Unsigned(index + 1) << 16; }
    uint32_t Unsigned(size_t index) const { return uint16_t(Word(index)); }
    std::span<const uint8_t> From(size_t index) const; // the bytes of the words from there on
    // The first words as the arguments of a call, in its order.
    Arguments ArgumentsOf(size_t count) const;

private:
    explicit MetafileRecord(std::span<const uint8_t> record);

    uint16_t function;
    std::span<const uint8_t> parameters;
};

inline MetafileRecord::MetafileRecord(std::span<const uint8_t> record)
    : parameters(record.subspan(2 * kRecordHeadWords))
{
    std::memcpy(&function, record.data() + 4, sizeof function);
}

inline std::optional<MetafileRecord> MetafileRecord::Take(std::span<const uint8_t>& bytes)
{
    if (bytes.size() < 2 * kRecordHeadWords) return std::nullopt;
    uint32_t words;
    std::memcpy(&words, bytes.data(), sizeof words);
    if (words < kRecordHeadWords || words > bytes.size() / 2) return std::nullopt;
    const MetafileRecord record(bytes.first(2 * size_t{words}));
    bytes = bytes.subspan(2 * size_t{words});
    return record;
}

inline METARECORD* MetafileRecord::Raw() const
{
    const uint8_t* start = parameters.data() - 2 * kRecordHeadWords;
    return reinterpret_cast<METARECORD*>(const_cast<uint8_t*>(start));
}

inline std::span<const uint8_t> MetafileRecord::From(size_t index) const
{
    return index < Words() ? parameters.subspan(2 * index) : std::span<const uint8_t>();
}

inline MetafileRecord::Arguments MetafileRecord::ArgumentsOf(size_t count) const
{
    Arguments arguments{};
    for (size_t i = 0; i < std::min(count, arguments.size()); ++i) {
        arguments[i] = Word(count - 1 - i);
    }
    return arguments;
}

// Numbers for the objects of a metafile: a new one gets the lowest that is free.
class ObjectSlots
{
public:
    explicit ObjectSlots(uint16_t limit) : limit(limit) { released.reserve(limit); }

    bool HasFree() const { return used < limit || !released.empty(); }
    uint16_t Take();
    void Release(uint16_t slot); // needs no memory
    uint16_t MostAtOnce() const { return used; }

private:
    const uint16_t limit;
    uint16_t used = 0;              // slots from here on were never taken
    std::vector<uint16_t> released; // a heap, the lowest first
};

inline uint16_t ObjectSlots::Take()
{
    if (released.empty()) return used++;
    std::ranges::pop_heap(released, std::greater<>());
    const uint16_t slot = released.back();
    released.pop_back();
    return slot;
}

inline void ObjectSlots::Release(uint16_t slot)
{
    released.push_back(slot);
    std::ranges::push_heap(released, std::greater<>());
}
