// A text of several lines or looks in an older drawing: a table with an entry for each line or
// paragraph, whose words stand in a row of small records (texts/text_runs.cpp).
//
//   head   14 bytes: byte 1 alignment (bits 2 and 3), i16 escapement at 4, font at 6, i16 number of
//          entries at 12
//   entry  31 bytes: i16 start, end and start of the first line; byte 6 alignment (bits 0 and 1),
//          i16 distance of lines at 7, i16 left, top, right, bottom at 15, u16 length of the
//          records at 25, i16 gap before at 27
#pragma once

#include "import/nodes/import_node.h"
#include "import/record_input.h"

struct NODEFONT { // 6 bytes: u8 place in the table, u8 style, i16 width, i16 height
    uint8_t font = 0;
    uint8_t style = 0; // NODE_BOLD and its like
    int16_t height = 0;

    static constexpr size_t kSize = 6;
    static NODEFONT Read(const RecordBody& body, size_t at)
    {
        return {body.Byte(at), body.Byte(at + 1), body.Short(at + 4)};
    }
};

struct NODETEXTENTRY {
    int32_t start = 0, end = 0, firstLine = 0;
    uint8_t alignment = 0;
    int32_t lineDistance = 0;
    RECT box{0, 0, 0, 0};
    int32_t gapBefore = 0, gapAfter = 0;
    POINT offset{0, 0};
    RecordBody runs;
};

struct NODETEXTBLOCK {
    enum FLAG : uint16_t {
        FREE_LINES = 0x10, // else they fill the width of the block
        VERTICAL = 0x20
    };

    uint16_t flags = 0;
    POINT shift{0, 0};
    uint8_t alignment = 0; // as in NODETEXT
    int16_t escapement = 0;
    NODEFONT font; // where no other is chosen
    int16_t tracking = 0, wordSpace = 0;
    bool isOld = false; // lines of each paragraph count from the one before
    std::vector<NODETEXTENTRY> entries;
    std::vector<IMPNODE> objects; // that stand among the words
};
