/*
 * Decides for single bytes whether they are letters or capitals and which capital they have, by
 * the character set of the font. Ranges without case are ruled out first, then a table of small
 * letters is searched, and the system's own functions answer for the rest. FontIsCapital builds on
 * FontCapitalOf, and FontIsLetter on both, so a change in the tables reaches all three. Nothing is
 * kept between calls.
 */
#include "engine/text/letter_case.h"

#include "platform/platform.h"

#include <algorithm>
#include <span>

namespace
{

// Small letters from `first` to `last`, and the capital of the first one, in the sets that have
// them elsewhere than the system's code page. Accents that follow their letter are made for small
// letters, which small capitals are as high as: they count as capitals of their own.
struct SMALLLETTERS {
    // A range maps onto its capitals by one offset, so both must run in the same order without
    // gaps.
    uint8_t charSet, first, last, capital;
};
constexpr uint8_t kGreek = 161, kTurkish = 162, kBaltic = 186, kRussian = 204, kCentral = 238;
constexpr uint8_t kVietnamese = 163, kHebrew = 177, kArabic = 178, kThai = 222;
constexpr uint8_t kJapanese = 128;
constexpr SMALLLETTERS kSmallLetters[] = {
    {kGreek, 0xDC, 0xDC, 0xA2},      {kGreek, 0xDD, 0xDF, 0xB8},   {kGreek, 0xE1, 0xF1, 0xC1},
    {kGreek, 0xF2, 0xF2, 0xD3},      {kGreek, 0xF3, 0xFB, 0xD3},   {kGreek, 0xFC, 0xFC, 0xBC},
    {kGreek, 0xFD, 0xFE, 0xBE},      {kGreek, 0xC0, 0xC0, 0xDA},   {kGreek, 0xE0, 0xE0, 0xDB},
    {kTurkish, 'i', 'i', 0xDD},      {kTurkish, 0xFD, 0xFD, 'I'},  {kBaltic, 0xB8, 0xB8, 0xA8},
    {kBaltic, 0xBA, 0xBA, 0xAA},     {kBaltic, 0xBF, 0xBF, 0xAF},  {kRussian, 0x83, 0x83, 0x81},
    {kRussian, 0x90, 0x90, 0x80},    {kRussian, 0x9C, 0x9F, 0x8C}, {kRussian, 0xA2, 0xA2, 0xA1},
    {kRussian, 0xB3, 0xB3, 0xB2},    {kRussian, 0xB4, 0xB4, 0xA5}, {kRussian, 0xB8, 0xB8, 0xA8},
    {kRussian, 0xBA, 0xBA, 0xAA},    {kRussian, 0xBC, 0xBC, 0xA3}, {kRussian, 0xBE, 0xBE, 0xBD},
    {kRussian, 0xBF, 0xBF, 0xAF},    {kRussian, 0xE0, 0xFF, 0xC0}, {kCentral, 0x9C, 0x9F, 0x8C},
    {kCentral, 0xB3, 0xB3, 0xA3},    {kCentral, 0xB9, 0xB9, 0xA5}, {kCentral, 0xBA, 0xBA, 0xAA},
    {kCentral, 0xBE, 0xBE, 0xBC},    {kCentral, 0xBF, 0xBF, 0xAF}, {kVietnamese, 0xEC, 0xEC, 0xEC},
    {kVietnamese, 0xF2, 0xF2, 0xF2},
};

// Signs and the letters of some languages are neither small nor large.
struct CASELESS {
    uint8_t charSet, first, last;
};
constexpr CASELESS kCaseless[] = {
    {SYMBOL_CHARSET, 0, 0xFF}, {kHebrew, 0x80, 0xFF},     {kArabic, 0x80, 0xFF},
    {kThai, 0x80, 0xFF},       {kVietnamese, 0xFE, 0xFE}, {kBaltic, 0x8E, 0x8E},
    {kBaltic, 0x9E, 0x9E},     {kBaltic, 0xFF, 0xFF},     {kCentral, 0xFF, 0xFF},
};

// Letters without case where other sets have signs.
constexpr CASELESS kCaselessLetters[] = {
    {kArabic, 0x81, 0x81}, {kArabic, 0x8A, 0x8A}, {kArabic, 0x8D, 0x90},
    {kArabic, 0x98, 0x98}, {kArabic, 0x9A, 0x9A}, {kArabic, 0x9D, 0x9F},
    {kArabic, 0xAA, 0xAA}, {kThai, 0xA1, 0xBF},   {kJapanese, 0xA6, 0xBF},
};

// Both ends of a range belong to it, and a range counts for its own character set alone.
bool IsAmong(std::span<const CASELESS> ranges, uint8_t letter, uint8_t charSet)
{
    return std::ranges::any_of(ranges, [=](const CASELESS& range) {
        return range.charSet == charSet && letter >= range.first && letter <= range.last;
    });
}

bool HasCase(uint8_t letter, uint8_t charSet)
{
    return !IsAmong(kCaseless, letter, charSet);
}

} // namespace

bool FontIsCapital(uint8_t letter, uint8_t charSet)
{
    // Small letters with a capital drop out here. Digits and signs are their own capitals as well,
    // so passing this test isn't enough.
    if (!HasCase(letter, charSet) || FontCapitalOf(letter, charSet) != letter) return false;
    // The table is read backwards for capitals the system doesn't know as such: Greek 0xE1 to 0xF1
    // make 0xC1 to 0xD1 capitals.
    return IsCharUpperA(letter) || std::ranges::any_of(kSmallLetters, [=](const auto& small) {
               return small.charSet == charSet && letter >= small.capital &&
                      letter - small.capital <= small.last - small.first;
           });
}

uint8_t FontCapitalOf(uint8_t letter, uint8_t charSet)
{
    if (!HasCase(letter, charSet)) return letter;
    // The table goes before the system, so that an entry which maps to itself, such as Vietnamese
    // 0xEC, keeps CharUpperA from changing the letter.
    for (const SMALLLETTERS& small : kSmallLetters) {
        if (small.charSet == charSet && letter >= small.first && letter <= small.last) {
            // Russian 0xE5 is 5 after 0xE0, which gives 0xC5.
            return uint8_t(small.capital + letter - small.first);
        }
    }
    // CharUpperA changes a string in place and needs the zero at its end.
    char text[] = {char(letter), 0};
    return uint8_t(*CharUpperA(text));
}

bool FontIsLetter(uint8_t character, uint8_t charSet)
{
    // These have to be asked first: Thai 0xA1 is a letter, but HasCase turns it down.
    if (IsAmong(kCaselessLetters, character, charSet)) return true;
    return HasCase(character, charSet) &&
           (IsCharAlphaA(character) || FontCapitalOf(character, charSet) != character ||
            FontIsCapital(character, charSet));
}
