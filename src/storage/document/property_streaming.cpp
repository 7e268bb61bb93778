// Property sets in both file forms. Names are stored as text: ids of names hold for one process.
//
// Record form: entries, each after a code byte; bit 7 marks the last one. Below version 0x500 the
// whole is a record of its own. Texts are a length and their bytes.
//   1  u8: 1 flag1, 2 hidden         64  nothing: an empty set
//   2  name, text                     4  u16 id, text
//   3  name, u16                      5  u16 id, u16
//   6  name, u32                      7  u16 id, u32
//
// Chunk form: between 0x80000010 and 0x80000011 the flags (0x10), and entries of a key (0x11) and a
// value (0x12). Its numbers have 16 bits.
#include "storage/document/property_names.h"
#include "storage/document/property_set.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

#include <algorithm>

namespace
{

enum PROPENTRY : uint8_t {
    ENTRY_FLAGS = 1,
    ENTRY_NAMED_TEXT = 2,
    ENTRY_NAMED_WORD = 3,
    ENTRY_TEXT = 4,
    ENTRY_WORD = 5,
    ENTRY_NAMED_NUMBER = 6,
    ENTRY_NUMBER = 7,
    ENTRY_NONE = 64,
    ENTRY_LAST = 0x80 // beside the others
};
constexpr uint8_t kFlag1 = 1, kHidden = 2;

enum : uint32_t { // tags
    PROPS_END = PROPSET_BEGIN | TAG_MARKER_END,
    PROPS_FLAGS = 0x10,
    PROPS_KEY = 0x11,
    PROPS_VALUE = 0x12,
    PROPS_NAMED_TEXT = 0x80000012, // each ends with the same plus one
    PROPS_NAMED_NUMBER = 0x80000014,
    PROPS_TEXT = 0x80000016,
    PROPS_NUMBER = 0x80000018
};
constexpr uint16_t kVisible = 2; // here the flag isn't inverted

// Longer texts are cut: of 70000 bytes the first 65535 are stored. The minimum is taken as size_t,
// before a huge size could wrap in 32 bits.
uint32_t GetStoredSize(const std::string& text)
{
    return uint32_t(std::min<size_t>(text.size(), kLongestPropertyText));
}

bool ReadBytes(CDocStream& stream, std::string& text, uint32_t size)
{
    // Refused before the text grows, so that a damaged length can't ask for gigabytes. The writers
    // cut at the same limit, so their texts pass.
    if (size > kLongestPropertyText) return false;
    text.resize(size);
    return stream.Read(text.data(), size);
}

bool ReadText(CDocStream& stream, std::string& text)
{
    uint32_t size;
    return stream.ReadVarUInt(size) && ReadBytes(stream, text, size);
}

bool WriteText(CDocStream& stream, const std::string& text)
{
    const uint32_t size = GetStoredSize(text);
    return stream.WriteVarUInt(size) && stream.Write(text.data(), size);
}

// In chunks: a tag, a length and the bytes.
bool ReadSizedText(CChunkStream& stream, std::string& text)
{
    uint32_t size;
    return stream.ReadValue(size) && ReadBytes(stream, text, size);
}

bool WriteSizedText(CChunkStream& stream, uint32_t tag, const std::string& text)
{
    const uint32_t size = GetStoredSize(text);
    return stream.WriteValue(tag) && stream.WriteValue(size) && stream.Write(text.data(), size);
}

bool WriteSizedWord(CChunkStream& stream, uint32_t tag, uint16_t word)
{
    return stream.WriteValue(tag) && stream.WriteValue(uint32_t{sizeof word}) &&
           stream.WriteValue(word);
}

bool WriteChunkEntry(CChunkStream& stream, uint32_t id, const PROPVALUE& value)
{
    // An entry is its begin tag, key, value and end tag. A number keeps its low 16 bits: 70000 is
    // stored as 4464, and -1 comes back as 65535.
    const bool isNamed = id >= PROPID_FIRST_NAMED;
    const uint32_t begin = value.isText ? (isNamed ? PROPS_NAMED_TEXT : PROPS_TEXT)
                                        : (isNamed ? PROPS_NAMED_NUMBER : PROPS_NUMBER);
    // Looked up before the begin tag is written, so that a missing name leaves no entry half done
    // in the stream.
    const std::string* const name = isNamed ? PropDictGetName(id) : nullptr;
    if (isNamed && !name) return false;
    return stream.WriteValue(begin) &&
           (isNamed ? WriteSizedText(stream, PROPS_KEY, *name)
                    : WriteSizedWord(stream, PROPS_KEY, uint16_t(id))) &&
           (value.isText ? WriteSizedText(stream, PROPS_VALUE, value.text)
                         : WriteSizedWord(stream, PROPS_VALUE, uint16_t(value.number))) &&
           stream.WriteValue(begin | TAG_MARKER_END);
}

} // namespace

// ---- records ----

bool CPropertySet::ReadRecord(CDocStream& stream)
{
    // Entries go over what the set already holds; values and flags that the record doesn't mention
    // stay.
    const bool isFramed = stream.GetFormatVersion() < FORMAT_RECORDS_5;
    uint32_t record = 0, length = 0;
    if (isFramed) {
        if (!stream.BeginReadRecord(record, RECORDFRAME_PROPERTIES, &length)) return false;
        // WriteRecord leaves the frame empty for a set with nothing in it, so there is no code
        // byte to read.
        if (length == 0) return stream.EndReadRecord(record);
    }
    uint8_t code;
    bool isRead;
    // 0xC0, the whole of an empty set, is kind 64 with bit 7: ReadEntry takes nothing more, and
    // the loop ends.
    do {
        isRead = stream.ReadValue(code) && ReadEntry(stream, code & ~ENTRY_LAST);
    } while (isRead && !(code & ENTRY_LAST));
    // The record is closed also after a failed entry, hence EndReadRecord stands first in the
    // condition.
    return isFramed ? stream.EndReadRecord(record) && isRead : isRead;
}

bool CPropertySet::ReadEntry(CDocStream& stream, uint8_t kind)
{
    if (kind == ENTRY_NONE) return true;
    if (kind == ENTRY_FLAGS) {
        uint8_t flags;
        if (!stream.ReadValue(flags)) return false;
        flag1 = flags & kFlag1;
        visible = !(flags & kHidden);
        return true;
    }
    // Entries carry no length of their own, so an unknown kind can't be passed over and the read
    // fails, unlike an unknown tag in a chunk.
    if (kind < ENTRY_NAMED_TEXT || kind > ENTRY_NUMBER) return false;

    const bool isNamed =
        kind == ENTRY_NAMED_TEXT || kind == ENTRY_NAMED_WORD || kind == ENTRY_NAMED_NUMBER;
    std::string name, text;
    uint16_t id, word;
    if (!(isNamed ? ReadText(stream, name) : stream.ReadValue(id))) return false;
    if (kind == ENTRY_NAMED_TEXT || kind == ENTRY_TEXT) {
        if (!ReadText(stream, text)) return false;
        return isNamed ? SetTextByName(name.c_str(), text.c_str()) : SetText(id, text.c_str());
    }
    int32_t number;
    if (kind == ENTRY_NAMED_NUMBER || kind == ENTRY_NUMBER) {
        if (!stream.ReadValue(number)) return false;
    } else {
        if (!stream.ReadValue(word)) return false;
        // Widened without a sign: a stored 65535 stays 65535 and doesn't become -1. Negative
        // numbers are written with 32 bits.
        number = word;
    }
    // SetNumber sends ids 1 and 2 to the flags, so a number entry with such an id changes them and
    // adds no value.
    return isNamed ? SetNumberByName(name.c_str(), number) : SetNumber(id, number);
}

bool CPropertySet::WriteRecord(CDocStream& stream) const
{
    if (stream.GetFormatVersion() >= FORMAT_RECORDS_5) {
        // A hidden set without values isn't empty, since sets begin visible. An empty one still
        // takes a byte, 0xC0, because ReadRecord expects at least one code.
        const bool isEmpty = !values && !flag1 && visible;
        return isEmpty ? stream.WriteValue(uint8_t(ENTRY_NONE | ENTRY_LAST)) : WriteEntries(stream);
    }
    uint32_t record;
    if (!stream.BeginWriteRecord(record, RECORDFRAME_PROPERTIES)) return false;
    const bool isWritten = WriteEntries(stream);
    return stream.EndWriteRecord(record) && isWritten;
}

bool CPropertySet::WriteEntries(CDocStream& stream) const
{
    // Flags come first, and are left out when they are those of a new set. A hidden set without
    // values becomes 0x81 and 0x02; with values the code is 0x01, and the last value carries bit
    // 7.
    if (flag1 || !visible) {
        const uint8_t entry[] = {uint8_t(ENTRY_FLAGS | (values ? 0 : ENTRY_LAST)),
                                 uint8_t((flag1 ? kFlag1 : 0) | (visible ? 0 : kHidden))};
        if (!stream.Write(entry, sizeof entry)) return false;
    }
    if (!values) return true;
    for (const auto& [id, value] : *values) {
        const bool isNamed = id >= PROPID_FIRST_NAMED;
        // As unsigned, -1 is 4294967295 and needs the 32-bit form, as does 70000, while 7 fits the
        // word.
        const bool isWide = uint32_t(value.number) > UINT16_MAX;
        const uint8_t kind = value.isText ? (isNamed ? ENTRY_NAMED_TEXT : ENTRY_TEXT)
                             : isWide     ? (isNamed ? ENTRY_NAMED_NUMBER : ENTRY_NUMBER)
                                          : (isNamed ? ENTRY_NAMED_WORD : ENTRY_WORD);
        // A map that is there has a last entry. The number 7 alone under id 5 gives the code 0x85,
        // then 5 and 7 as words.
        const bool isLast = id == values->rbegin()->first;
        if (!stream.WriteValue(uint8_t(kind | (isLast ? ENTRY_LAST : 0)))) return false;

        const std::string* const name = isNamed ? PropDictGetName(id) : nullptr;
        if (isNamed && !name) return false;
        if (!(isNamed ? WriteText(stream, *name) : stream.WriteValue(uint16_t(id)))) return false;
        const bool isWritten = value.isText ? WriteText(stream, value.text)
                               : isWide     ? stream.WriteValue(value.number)
                                            : stream.WriteValue(uint16_t(value.number));
        if (!isWritten) return false;
    }
    return true;
}

// ---- chunks ----

uint16_t CPropertySet::GetChunkFlags() const
{
    // A new set gives 2 here but 0 in a record, as the same bit says visible in one form and
    // hidden in the other.
    return uint16_t((flag1 ? kFlag1 : 0) | (visible ? kVisible : 0));
}

bool CPropertySet::ReadChunk(CChunkStream& stream)
{
    for (;;) {
        uint32_t tag;
        if (!stream.ReadValue(tag)) return false;
        uint16_t flags = GetChunkFlags(); // kept when fewer bytes are stored
        bool isRead;
        switch (tag) {
        case PROPS_END:
            return true;
        case PROPS_FLAGS:
            isRead = stream.ReadSizedBlock(&flags, sizeof flags, true);
            flag1 = flags & kFlag1;
            visible = flags & kVisible;
            break;
        case PROPS_NAMED_TEXT:
        case PROPS_NAMED_NUMBER:
        case PROPS_TEXT:
        case PROPS_NUMBER:
            isRead = ReadChunkEntry(stream, tag);
            break;
        default:
            isRead = ChunkSkipUnknown(stream, tag);
        }
        if (!isRead) return false;
    }
}

bool CPropertySet::ReadChunkEntry(CChunkStream& stream, uint32_t begin)
{
    // Collects key and value, in either order, until the end tag that belongs to the begin tag,
    // and stores them only then.
    const bool isNamed = begin == PROPS_NAMED_TEXT || begin == PROPS_NAMED_NUMBER;
    const bool isText = begin == PROPS_NAMED_TEXT || begin == PROPS_TEXT;
    std::string name, text;
    // Zero at the start, so that a shorter block leaves the rest 0, and a number entry without a
    // value stores 0.
    uint16_t id = 0, number = 0;
    bool hasKey = false, hasValue = false;
    for (;;) {
        uint32_t tag;
        if (!stream.ReadValue(tag)) return false;
        if (tag == (begin | TAG_MARKER_END)) break;
        bool isRead;
        if (tag == PROPS_KEY) {
            isRead =
                isNamed ? ReadSizedText(stream, name) : stream.ReadSizedBlock(&id, sizeof id, true);
            hasKey = true;
        } else if (tag == PROPS_VALUE) {
            isRead = isText ? ReadSizedText(stream, text)
                            : stream.ReadSizedBlock(&number, sizeof number, true);
            hasValue = true;
        } else {
            isRead = ChunkSkipUnknown(stream, tag);
        }
        if (!isRead) return false;
    }
    // An entry without a key has no place in the set and is dropped, without failing the read.
    if (!hasKey) return true;
    if (!isText) return isNamed ? SetNumberByName(name.c_str(), number) : SetNumber(id, number);
    // A text entry without a value tag takes the value of that key out, while an empty stored text
    // is kept as an empty value.
    const char* const value = hasValue ? text.c_str() : nullptr;
    return isNamed ? SetTextByName(name.c_str(), value) : SetText(id, value);
}

bool CPropertySet::WriteChunk(CChunkStream& stream) const
{
    const bool hasFlags = flag1 || !visible;
    // A set like a new one leaves no trace, not even the begin tag.
    if (!values && !hasFlags) return true;
    if (!stream.WriteValue(PROPSET_BEGIN)) return false;
    // Written only when they differ from those of a new set: hidden alone gives 0, flag1 on a
    // visible set gives 3.
    if (hasFlags && !WriteSizedWord(stream, PROPS_FLAGS, GetChunkFlags())) return false;
    if (values) {
        for (const auto& [id, value] : *values) {
            if (!WriteChunkEntry(stream, id, value)) return false;
        }
    }
    return stream.WriteValue(uint32_t{PROPS_END});
}
