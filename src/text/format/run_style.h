// What letters look like: their styles, font, paragraph and tracking. A text has one such format,
// and each of its runs in the text engine names a run style.
#pragma once

#include "model/symbols/style_set.h"
#include "text/format/character_format.h"
#include "text/format/paragraph_format.h"
#include "textengine/engine_types.h"

class CChunkStream;
class CDocStream;

struct TEXTFORMAT {
    STYLESET styles;     // without a line end
    STYLESET background; // a fill behind the letters, or none
    PARAFORMATREC paragraph;
    CHARFORMATREC character;

    const FONTREC& GetFont() const; // the system's when there is none
    uint32_t GetDrawWeight() const; // of the symbols in it
};

enum : uint16_t { // letters that stand for the paragraph's object
    TXT_CH_OBJECT = 14,
    TXT_CH_OBJECT_BESIDE = 15
};

// The run value of the text engine. It belongs to the host of its text.
class CTextStyle final : public TESTYLE
{
public:
    CTextStyle() = default;
    explicit CTextStyle(const TEXTFORMAT& format) : format(format) {}

    // The paragraph's object stands beside its first line, or in the text in place of the letter
    // TXT_CH_OBJECT.
    bool HasObject() const { return bool(format.paragraph.object); }
    bool HasObjectInText() const
    {
        return HasObject() && format.paragraph.objectFlags == TXT_CH_OBJECT;
    }
    int32_t GetObjectAdvance() const;
    // The corner of the object's box, beside a line that starts at this point and is so high.
    POINT PlaceObject(POINT line, int32_t height) const;

    // The form in which files keep the styles of runs. The chunk form begins behind its tag.
    static constexpr uint32_t kChunkTag = 0x8000008A;
    // A record that isn't there is that of the whole text.
    bool ReadChunk(CChunkStream& stream, uint32_t& id, const TEXTFORMAT& ofText);
    bool WriteChunk(CChunkStream& stream, uint32_t id) const;
    bool ReadRecord(CDocStream& stream, uint32_t& id);
    bool WriteRecord(CDocStream& stream, uint32_t id) const;

    TEXTFORMAT format;
};
