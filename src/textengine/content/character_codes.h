// The codes that mean more to the engine than a letter, and how characters come in and go out.
#pragma once

#include <cstdint>

enum : uint16_t {
    TE_CH_INDENTHERE = 7, // the lines below are indented to here
    TE_CH_TAB = 9,
    TE_CH_LINEBREAK = 10,
    TE_CH_FRAMEBREAK = 11,
    TE_CH_MARKER = 16,       // stands before an initial letter
    TE_CH_PARAGRAPH = 18,    // ends a paragraph in plain text
    TE_CH_BREAK_CENTRE = 19, // line breaks that align the line they end
    TE_CH_BREAK_LEFT = 20,
    TE_CH_BREAK_RIGHT = 21,
    TE_CH_BREAK_JUSTIFY = 22,
    TE_CH_FIXEDSPACE = 23, // its cell holds its width
    TE_CH_EMSPACE = 24,    // its cell holds its width in thousandths of the font size
    TE_CH_FILL = 25,       // the free width of a line is shared by its fills
    TE_CH_HYPHEN = 26,
    TE_CH_SOFTHYPHEN = 27, // typed or read, it marks the character before it
    TE_CH_FIGURESPACE = 28,
    TE_CH_SPACE_167 = 29, // spaces of so many units
    TE_CH_SPACE_500 = 30,
    TE_CH_SPACE_1000 = 31,
    TE_CH_SPACE = 32,
    TE_CH_MINUS = 45,
};

enum : uint16_t { // edit commands that are no characters
    TE_CMD_LEFT = 1,
    TE_CMD_RIGHT = 2,
    TE_CMD_UP = 3,
    TE_CMD_DOWN = 4,
    TE_CMD_PARAGRAPH = 5,
    TE_CMD_BACKSPACE = 6,
    TE_CMD_DELETE = 12,
};

constexpr bool TeIsMarkCode(uint16_t code) // characters that hold a value
{
    return code == TE_CH_FIXEDSPACE || code == TE_CH_EMSPACE;
}

uint16_t TeNormalizeChar(uint16_t code);        // a character of incoming text
constexpr uint16_t TeDisplayCode(uint16_t code) // what is drawn for it
{
    if (code >= TE_CH_SPACE) return code;
    if (code == TE_CH_HYPHEN) return TE_CH_MINUS;
    const bool isSpace = (code >= 8 && code <= 11) || (code >= 19 && code <= 25) ||
                         (code >= TE_CH_FIGURESPACE && code <= TE_CH_SPACE_1000);
    return isSpace ? uint16_t(TE_CH_SPACE) : code;
}
constexpr bool TeIsTextCommand(uint16_t command) // not a step of the caret
{
    return command == 0 || command > TE_CMD_DOWN;
}

// Where lines may not end or begin in a text that breaks between any two characters.
bool TeNoBreakAfter(uint16_t code);
bool TeNoBreakBefore(uint16_t code);
