/*
 * Sorts characters by a table of 256 class entries, filled at compile time from a list of ranges,
 * and answers from it what belongs to a word and how a letter changes case. The questions about
 * the system's letters go to Windows instead, so the two can differ on accented letters.
 */
#include "textengine/content/character_classes.h"

#include "platform/platform.h"

#include <array>

namespace
{

struct CODERANGE {
    uint8_t first, last;
    uint16_t classes;
};
// Codes in no range, such as 0 to 6, 8 and 12, keep class 0.
constexpr CODERANGE kRanges[] = {
    {7, 7, 0x0003},     {9, 11, 0x0003},    {13, 13, 0x0003},   {16, 16, 0x4000},
    {18, 18, 0x0001},   {19, 23, 0x0003},   {24, 24, 0x2001},   {25, 25, 0x0003},
    {26, 26, 0x0001},   {27, 32, 0x0003},   {'!', '!', 0x0805}, {'"', '"', 0x0005},
    {'#', '#', 0x0041}, {'$', '$', 0x0441}, {'%', '%', 0x0841}, {'&', '&', 0x0041},
    {39, 39, 0x0005},   {'(', '(', 0x1441}, {')', ')', 0x1841}, {'*', '+', 0x0041},
    {',', ',', 0x0805}, {'-', '-', 0x0005}, {'.', '.', 0x0805}, {'/', '/', 0x0041},
    {'0', '9', 0x0009}, {':', ';', 0x0805}, {'<', '>', 0x0041}, {'?', '?', 0x0805},
    {'@', '@', 0x0041}, {'A', 'Z', 0x0111}, {'[', '[', 0x1441}, {'\\', '\\', 0x0041},
    {']', ']', 0x1841}, {'^', '_', 0x0041}, {'`', '`', 0x0021}, {'a', 'z', 0x0091},
    {'{', '{', 0x1441}, {'|', '|', 0x0041}, {'}', '}', 0x1841}, {'~', '~', 0x0041},
    {127, 191, 0x0040}, {192, 223, 0x0110}, {224, 255, 0x0090},
};

constexpr std::array<uint16_t, 256> kClasses = [] {
    std::array<uint16_t, 256> classes{};
    for (const CODERANGE& range : kRanges) {
        // The counter is an int because the last range ends at 255, where a uint8_t would wrap to
        // 0 and never leave the loop.
        for (int code = range.first; code <= range.last; ++code)
            classes[code] = range.classes;
    }
    return classes;
}();

} // namespace

uint16_t TeCharClass(uint16_t code)
{
    return code < 256 ? kClasses[code] : 0;
}

bool TeIsWordChar(uint16_t code)
{
    // TE_CC_WORD includes the join bit, so code 24 is part of a word too.
    return code >= 256 || (TeCharClass(code) & TE_CC_WORD);
}

bool TeIsCharAlpha(uint16_t code)
{
    return IsCharAlphaA(uint8_t(code));
}

bool TeIsCharLower(uint16_t code)
{
    return IsCharLowerA(uint8_t(code));
}

bool TeIsCharUpper(uint16_t code)
{
    return IsCharUpperA(uint8_t(code));
}

uint16_t TeCharLower(uint16_t code)
{
    // CharLowerA changes a string in place, hence the local buffer with its end mark.
    char text[] = {char(code), 0};
    return uint8_t(*CharLowerA(text));
}

uint16_t TeCharUpper(uint16_t code)
{
    char text[] = {char(code), 0};
    return uint8_t(*CharUpperA(text));
}

// Not by the code page: accented letters lie 32 apart, and the two last small letters that have no
// capitals stand for each other.
uint16_t TeToggleCase(uint16_t code)
{
    if (code == 0xDF || code == 0xFF) return 0xDF + 0xFF - code;
    if (code == 0xD7 || code == 0xF7) return code;
    const uint16_t classes = TeCharClass(code);
    return classes & TE_CC_LOWER ? code - 32 : classes & TE_CC_UPPER ? code + 32 : code;
}
