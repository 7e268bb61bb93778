#include "engine/text/letter_case.h"

#include "platform/platform.h"

#include <algorithm>

namespace
{

// Small letters from `first` to `last`, and the capital of the first one, in the sets that have
// them elsewhere than the system's code page.
struct SMALLLETTERS {
    uint8_t charSet, first, last, capital;
};
constexpr uint8_t kGreek = 161, kTurkish = 162, kBaltic = 186, kRussian = 204, kCentral = 238;
constexpr uint8_t kHebrew = 177, kArabic = 178, kThai = 222;
constexpr SMALLLETTERS kSmallLetters[] = {
    {kGreek, 0xDC, 0xDC, 0xA2},   {kGreek, 0xDD, 0xDF, 0xB8},   {kGreek, 0xE1, 0xF1, 0xC1},
    {kGreek, 0xF2, 0xF2, 0xD3},   {kGreek, 0xF3, 0xFB, 0xD3},   {kGreek, 0xFC, 0xFC, 0xBC},
    {kGreek, 0xFD, 0xFE, 0xBE},   {kGreek, 0xC0, 0xC0, 0xDA},   {kGreek, 0xE0, 0xE0, 0xDB},
    {kTurkish, 'i', 'i', 0xDD},   {kTurkish, 0xFD, 0xFD, 'I'},  {kBaltic, 0xB8, 0xB8, 0xA8},
    {kBaltic, 0xBA, 0xBA, 0xAA},  {kBaltic, 0xBF, 0xBF, 0xAF},  {kRussian, 0x83, 0x83, 0x81},
    {kRussian, 0x90, 0x90, 0x80}, {kRussian, 0x9C, 0x9F, 0x8C}, {kRussian, 0xA2, 0xA2, 0xA1},
    {kRussian, 0xB3, 0xB3, 0xB2}, {kRussian, 0xB4, 0xB4, 0xA5}, {kRussian, 0xB8, 0xB8, 0xA8},
    {kRussian, 0xBA, 0xBA, 0xAA}, {kRussian, 0xBC, 0xBC, 0xA3}, {kRussian, 0xBE, 0xBE, 0xBD},
    {kRussian, 0xBF, 0xBF, 0xAF}, {kRussian, 0xE0, 0xFF, 0xC0}, {kCentral, 0x9C, 0x9F, 0x8C},
    {kCentral, 0xB3, 0xB3, 0xA3}, {kCentral, 0xB9, 0xB9, 0xA5}, {kCentral, 0xBA, 0xBA, 0xAA},
    {kCentral, 0xBE, 0xBE, 0xBC}, {kCentral, 0xBF, 0xBF, 0xAF},
};

// Signs and the letters of some languages are neither small nor large.
bool HasCapitals(uint8_t letter, uint8_t charSet)
{
    const bool isCaseless = charSet == kHebrew || charSet == kArabic || charSet == kThai;
    return charSet != SYMBOL_CHARSET && (letter < 0x80 || !isCaseless);
}

} // namespace

bool FontIsCapital(uint8_t letter, uint8_t charSet)
{
    if (FontCapitalOf(letter, charSet) != letter) return false;
    return IsCharUpperA(letter) || std::ranges::any_of(kSmallLetters, [=](const auto& small) {
               return small.charSet == charSet && letter >= small.capital &&
                      letter - small.capital <= small.last - small.first;
           });
}

uint8_t FontCapitalOf(uint8_t letter, uint8_t charSet)
{
    if (!HasCapitals(letter, charSet)) return letter;
    for (const SMALLLETTERS& small : kSmallLetters) {
        if (small.charSet == charSet && letter >= small.first && letter <= small.last) {
            return uint8_t(small.capital + letter - small.first);
        }
    }
    char text[] = {char(letter), 0};
    return uint8_t(*CharUpperA(text));
}
