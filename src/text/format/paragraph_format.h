// What a paragraph looks like beside its letters: indents, gaps, alignment, tab stops, and an
// object that stands before its first line.
#pragma once

#include "model/symbols/group_symbol.h"

#include <cstdint>
#include <vector>

class CChunkStream;
class CDocStream;

struct TABSTOP {
    int32_t position = 0; // document units
    int32_t kind = 0;
    int32_t leader = ' ';

    bool operator==(const TABSTOP&) const = default;
};

enum PARAALIGNMENT : int32_t { // that fills the width of lines
    PARAALIGN_JUSTIFIED = 3,
    PARAALIGN_ALL_JUSTIFIED = 6 // the last one of a paragraph, too
};

struct PARAFORMATREC {
    static constexpr uint32_t kBeginTag = 0x80000080;
    enum OBJECTPLACE : uint32_t { // one of the first three and one of the others
        OBJECT_LEFT = 0x01,
        OBJECT_CENTRE = 0x02,
        OBJECT_RIGHT = 0x04,
        OBJECT_COLUMNS = 0x07,
        OBJECT_TOP = 0x10,
        OBJECT_MIDDLE = 0x20,
        OBJECT_BOTTOM = 0x40,
        OBJECT_ROWS = 0x70
    };

    uint32_t objectPlace = OBJECT_CENTRE | OBJECT_MIDDLE;
    int32_t objectGap = 0;
    uint32_t objectFlags = 0; // 15 in files when there is an object
    int32_t leftIndent = 0;
    int32_t lineHeight = 0; // 0: that of the font
    int32_t rightIndent = 0;
    int32_t gapAfter = 0;  // between this paragraph's last baseline and the next one's first
    int32_t gapBefore = 0; // the same for the paragraph before; 0: one line height
    int32_t firstLinesIndent = 0;
    // PARAALIGNMENT, or 0 centred, 1 and 5 left, 2 and 4 right
    int32_t alignment = 5;
    uint32_t firstLines = 0; // so many take the indent of first lines
    // Copies share it: it never changes.
    CRefHandle<CGroupSymbol> object;
    uint32_t extra = 0; // carried along
    std::vector<TABSTOP> tabs;

    bool IsEqual(const PARAFORMATREC& other) const; // without object and tabs
    // Files have an object of its own for each paragraph, and what lies in several objects once.
    CRefHandle<CGroupSymbol> CopyObject() const;

    bool ReadChunk(CChunkStream& stream); // behind kBeginTag
    bool WriteChunk(CChunkStream& stream) const;
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream) const;
};
