// Plain decimal numbers for hosts.
#include "qvxrdr32.h"

#include "platform/platform.h"

#include <limits>

namespace
{

// Turns int32_t values into padded decimal text and back; both printing functions share
// PrintDecimal, and the caller's text must have room for the field or the number, whichever is
// longer, and the NUL.
int32_t PrintDecimal(int32_t value, char* text, int32_t fieldWidth)
{
    char format[16];
    // "%%" leaves one "%", "%i" the width, and the last "i" stays: 6 makes "%6i", -6 makes "%-6i".
    wsprintfA(format, "%%%ii", fieldWidth);
    return wsprintfA(text, format, value);
}

} // namespace

// Stops before the digit that would take the number past the largest, and doesn't know "+".
const char* StrToInt(const char* text, int32_t* value)
{
    if (!text) return nullptr;
    while (*text == ' ')
        ++text;
    const bool isNegative = *text == '-';
    if (isNegative) ++text;
    constexpr int32_t kLargest = std::numeric_limits<int32_t>::max();
    int32_t number = 0;
    for (; *text >= '0' && *text <= '9'; ++text) {
        const int32_t digit = *text - '0';
        // Tested before multiplying, so number never overflows: "2147483648" stops at 214748364
        // with text left on the "8".
        if (number > (kLargest - digit) / 10) break;
        number = number * 10 + digit;
    }
    if (value) *value = isNegative ? -number : number;
    return text;
}

int32_t IntToStr(int32_t value, char* text, int32_t fieldWidth)
{
    return PrintDecimal(value, text, fieldWidth);
}

int32_t LongToStr(int32_t value, char* text, int32_t fieldWidth)
{
    return PrintDecimal(value, text, fieldWidth);
}
