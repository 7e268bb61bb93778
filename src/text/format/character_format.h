// What letters look like beside their font and styles: raised, lowered or as small capitals, and
// how far apart.
#pragma once

#include "engine/text/font_record.h"

#include <optional>

class CChunkStream;
class CDocStream;

enum CHARFLAG : uint8_t { CHAR_SUPERSCRIPT = 1, CHAR_SUBSCRIPT = 2, CHAR_SMALL_CAPITALS = 4 };

struct CHARFORMATREC {
    static constexpr uint32_t kBeginTag = 0x80000086;

    uint8_t flags = 0;               // CHARFLAG
    uint32_t value2 = 0, value3 = 0; // carried along
    int32_t wordSpace = 0;           // 0: that of the font
    int32_t tracking = 0;            // added to the advance of every letter
    int32_t trackingKind = 0;        // 1, 2, 4, 5: so does a part of the font's size
    std::optional<FONTREC> font;     // in place of that of the run

    // Two fonts of their own never count as equal.
    bool IsEqual(const CHARFORMATREC& other) const;

    bool ReadChunk(CChunkStream& stream); // behind kBeginTag
    bool WriteChunk(CChunkStream& stream) const;
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream) const;
};
