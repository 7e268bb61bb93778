// What a user can name or mark on a drawing, its contents and its symbols: two flags, and texts and
// numbers by id. Every symbol carries a set, so an empty one is one word and one pointer.
#pragma once

#include "storage/document/property_names.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>

class CChunkStream;
class CDocStream;

enum PROPID : uint32_t {
    PROPID_FLAG1 = 1,
    PROPID_VISIBLE = 2, // of symbols, layers and pages
    PROPID_NAME = 5,
    PROPID_LAYER_13 = 13,   // 65535: left out when marked layers are
    PROPID_DOCTEXT = 112,   // a text of the drawing
    PROPID_ROLE = 113,      // of a content object
    PROPID_STYLE_119 = 119, // read when neither 136 nor 137 is there
    PROPID_FORMAT_VERSION = 133,
    PROPID_STYLE_136 = 136,
    PROPID_STYLE_137 = 137,
    PROPID_IMPORT_201 = 201,     // to 210: what an imported drawing had
    PROPID_FIRST_NAMED = 0x10000 // from here on: names, as property_names.h issues them
};

constexpr uint32_t PROPSET_BEGIN = 0x80000010;   // the tag before a set in a chunk
constexpr uint32_t kLongestPropertyText = 65535; // in files, of names too

struct PROPVALUE {
    std::string text;
    int32_t number = 0;
    bool isText = false;
};

// Built-in ids by number, then names by their letters: the same values are stored in the same order
// whatever names the process met before.
struct PROPORDER {
    using is_transparent = void; // looking for an id doesn't hold its name
    bool operator()(uint32_t a, uint32_t b) const;
};

class CPropertySet
{
public:
    CPropertySet() = default;
    CPropertySet(const CPropertySet& other);
    CPropertySet(CPropertySet&& other) noexcept = default;
    CPropertySet& operator=(const CPropertySet& other);
    CPropertySet& operator=(CPropertySet&& other) noexcept = default;

    // What isn't there answers false and leaves the result alone. A number has a text too; a text
    // is no number. Only GetWord and SetNumber know the two flags.
    bool GetWord(uint16_t id, uint16_t& value) const; // the low 16 bits of a number
    bool GetText(uint16_t id, std::string& text) const { return GetTextRaw(id, text); }
    bool GetTextRaw(uint32_t id, std::string& text) const;
    bool GetTextByName(const char* name, std::string& text) const;

    // A null text takes the value out.
    bool SetNumber(uint16_t id, int32_t value);
    bool SetNumberRaw(uint32_t id, int32_t value);
    bool SetNumberByName(const char* name, int32_t value);
    bool SetText(uint16_t id, const char* text) { return SetTextRaw(id, text); }
    bool SetTextRaw(uint32_t id, const char* text);
    bool SetTextByName(const char* name, const char* text);

    // The ids of all values, flags aside. `next` is 0 after the last one.
    uint32_t GetFirstId(uint32_t& next) const;
    uint32_t GetNextId(uint32_t& next) const;

    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream) const;
    bool ReadChunk(CChunkStream& stream); // after the begin tag
    bool WriteChunk(CChunkStream& stream) const;

private:
    using Values = std::map<CPropertyId, PROPVALUE, PROPORDER>;

    const PROPVALUE* Find(uint32_t id) const;
    bool Store(uint32_t id, PROPVALUE value); // false: an id of names that no name has
    bool ReadEntry(CDocStream& stream, uint8_t kind);
    bool WriteEntries(CDocStream& stream) const;
    bool ReadChunkEntry(CChunkStream& stream, uint32_t begin);
    uint16_t GetChunkFlags() const;

    bool flag1 = false;
    bool visible = true;
    std::unique_ptr<Values> values; // null while there are none
};
