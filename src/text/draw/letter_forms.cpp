/*
 * Works out the font, the character and the baseline shift for one letter from its flags. It
 * changes a copy, so the font passed in keeps its height.
 */
#include "text/draw/letter_forms.h"

#include "engine/text/letter_case.h"
#include "text/format/character_format.h"

namespace
{

constexpr int64_t kScriptSize = 5830, kCapitalSize = 7000; // of 10,000
constexpr int64_t kRaise = 400, kLower = -500;             // thousandths of the smaller letters

void Shrink(FONTREC& font, int64_t size)
{
    font.height = int32_t(font.height * size / 10000);
}

} // namespace

LETTERFORM TxtLetterForm(const FONTREC& font, uint8_t flags, uint16_t code)
{
    LETTERFORM letter{font, code, 0};
    if (flags & (CHAR_SUPERSCRIPT | CHAR_SUBSCRIPT)) {
        Shrink(letter.font, kScriptSize);
        const int64_t rise = flags & CHAR_SUPERSCRIPT ? kRaise : kLower;
        // The shift comes from the height already shrunk: 1000 becomes 583, so a superscript gets
        // 233 and a subscript -291.
        letter.rise = int32_t(letter.font.height * rise / 1000);
    }
    if (flags & CHAR_SMALL_CAPITALS) {
        // Small capitals stay on the baseline even with a script flag, but keep its smaller
        // height: 1000 becomes 583 and then 408.
        letter.rise = 0;
        if (code < 256 && !FontIsCapital(uint8_t(code), font.charSet)) {
            Shrink(letter.font, kCapitalSize);
            letter.code = FontCapitalOf(uint8_t(code), font.charSet);
        }
    }
    return letter;
}
