// One formatter object for each call: it reads a conversion's flags, then writes its argument.
#include "storage/services/number_format.h"

#include "platform/platform.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <string>

namespace
{

constexpr char kGroupSeparator = ',';
constexpr int32_t kMostDigits = 18;       // that a double is good for
constexpr int32_t kLargestNumber = 10000; // for widths and precisions

// Integers with a precision use the value read last. FmtGetDecimalSeparator alone sets it, and
// PrintDouble calls that for each number.
char decimalSeparator = '.';

// Print walks the format, ReadFlags sets the flag fields for one conversion, and the printing
// methods read them from there. What doesn't fit is dropped without an error.
class Formatter
{
public:
    // Size 0 sets the limit to INT32_MAX bytes. Otherwise one byte is held back for the NUL, so
    // the buffer needs at least one byte even for empty output.
    Formatter(char* buffer, uint32_t size, std::span<const void* const> arguments)
        : next(buffer), room(size == 0 ? INT32_MAX : int64_t{size} - 1), arguments(arguments)
    {
    }

    char* Print(const char* format); // answers the place of the NUL

private:
    void ReadFlags(const char*& at);
    void PrintArgument(char letter, const void* argument);
    void PrintInteger(uint32_t value, int base, bool isNegative = false);
    void PrintSigned(int32_t value);
    void PrintNumbers(const char* brackets, int count, const void* argument);
    void PrintFarPointer(const void* argument);
    void PrintDouble(double value);
    void PrintText(const char* text);

    void Put(char byte) { Put(1, byte); }
    void Put(int64_t count, char byte);
    void PutCharacter(const char*& at);
    void PutText(std::string_view text);

    char* next;
    int64_t room;
    const std::span<const void* const> arguments;

    // The flags of the conversion at hand.
    bool isAlternate = false, isLeft = false, isGrouped = false;
    char pad = ' ', modifier = 0;
    int32_t width = 0, precision = 0;
};

int32_t ReadNumber(const char*& at)
{
    int32_t number = 0;
    for (; *at >= '0' && *at <= '9'; ++at) {
        // Capped at each digit, so a long row of them can't overflow; all are still consumed.
        number = std::min(number * 10 + (*at - '0'), kLargestNumber);
    }
    return number;
}

bool Take(const char*& at, char wanted)
{
    if (*at != wanted) return false;
    ++at;
    return true;
}

// Copies bytes, so the address needs no alignment. A null address, which also stands for a missing
// argument, reads as 0.
template <class T> T ValueAt(const void* address, size_t offset = 0)
{
    T value{};
    if (address) std::memcpy(&value, static_cast<const uint8_t*>(address) + offset, sizeof value);
    return value;
}

char* Formatter::Print(const char* format)
{
    for (size_t running = 0; *format;) {
        if (*format != '%') {
            PutCharacter(format);
            continue;
        }
        if (*++format == '%') {
            PutCharacter(format);
            continue;
        }
        // The running index moves on even where brackets name another argument: in "%u %[0]u %u"
        // the last conversion takes argument 2.
        size_t index = running++;
        if (Take(format, '[')) {
            index = size_t(ReadNumber(format));
            if (*format) ++format;
        }
        ReadFlags(format);
        if (!*format) break;
        PrintArgument(*format++, index < arguments.size() ? arguments[index] : nullptr);
    }
    *next = 0;
    return next;
}

// Flags count only in this order: # - 0 width , . precision , and then N or l. Each field is set
// anew, so nothing of the last conversion remains, not even the width and pad that PrintFarPointer
// changes.
void Formatter::ReadFlags(const char*& at)
{
    isAlternate = Take(at, '#');
    isLeft = Take(at, '-');
    pad = Take(at, '0') ? '0' : ' ';
    if (pad == ' ') Take(at, ' ');
    width = ReadNumber(at);
    isGrouped = Take(at, ',');
    precision = Take(at, '.') ? ReadNumber(at) : 0;
    if (Take(at, ',')) isGrouped = true;
    modifier = *at == 'N' || *at == 'l' ? *at++ : 0;
}

void Formatter::PrintArgument(char letter, const void* argument)
{
    // Without l only two bytes are read, so the format must fit the size of the caller's variable.
    const auto number = [&] {
        return modifier == 'l' ? ValueAt<uint32_t>(argument) : ValueAt<uint16_t>(argument);
    };
    switch (letter) {
    case 'i':
        return PrintSigned(ValueAt<int32_t>(argument));
    case 'u':
        return PrintInteger(number(), 10);
    case 'x':
        return PrintInteger(number(), 16);
    case 'b':
        return PrintInteger(number(), 2);
    case 'd':
        return PrintDouble(ValueAt<double>(argument));
    case 's':
        return PrintText(static_cast<const char*>(argument));
    case 'c':
        if (const auto* character = static_cast<const char*>(argument)) PutCharacter(character);
        return;
    case 'P':
        return PrintNumbers("()", 2, argument);
    case 'R':
    case 'r':
        return PrintNumbers("[]", 4, argument);
    case 'p':
        return PrintFarPointer(argument);
    default:
        Put('%');
        Put(letter);
    }
}

void Formatter::PrintSigned(int32_t value)
{
    if (value < 0) {
        // Negating as unsigned works for the lowest value too: -2147483648 becomes 2147483648.
        PrintInteger(-uint32_t(value), 10, true);
    } else {
        PrintInteger(uint32_t(value), 10);
    }
}

void Formatter::PrintInteger(uint32_t value, int base, bool isNegative)
{
    char digits[32];
    std::string text(digits, std::to_chars(digits, std::end(digits), value, base).ptr);
    const auto length = int32_t(text.size());
    int32_t padding = width - isNegative;
    if (base == 16) {
        std::ranges::transform(text, text.begin(),
                               [](char c) { return c < 'a' ? c : c - 'a' + 'A'; });
        if (isAlternate) PutText("0x"); // not part of the field
    }
    if (base == 10) {
        int32_t whole = length;
        if (precision > 0) {
            // Zeros are added until one digit stands before the separator: 5 with precision 2
            // becomes 005 and then 0.05.
            if (length <= precision) text.insert(0, size_t(precision - length + 1), '0');
            whole = int32_t(text.size()) - precision;
            text.insert(size_t(whole), 1, decimalSeparator);
        }
        // From right to left, so that the places still to come don't shift: 1234567 with precision
        // 2 has whole = 5 and becomes 12,345.67.
        for (int32_t at = whole - 3; isGrouped && at > 0; at -= 3) {
            text.insert(size_t(at), 1, kGroupSeparator);
        }
    }
    if (base == 2) { // the field is filled first, then the digits up to their full number
        const int32_t bits = modifier == 'l' ? 32 : 16;
        // For "%#20b" and the value 5 this writes 20 - 16 - 1 = 3 spaces; 13 zeros, 101 and b
        // follow.
        Put(width - bits - isAlternate, pad);
        pad = '0';
        padding = bits;
    }
    padding -= int32_t(text.size());

    // Zeros go between sign and digits, spaces before the sign: -42 in a width of 5 is -0042, or
    // two spaces and -42.
    if (isNegative && !isLeft && pad != ' ') {
        Put('-');
        isNegative = false;
    }
    if (!isLeft) Put(padding, pad);
    if (isNegative) Put('-');
    PutText(text);
    if (base == 2 && isAlternate) Put('b');
    if (isLeft) Put(padding, ' ');
}

// The argument points to count 32-bit integers in a row. Width and the other flags apply to each
// number, not to the group.
void Formatter::PrintNumbers(const char* brackets, int count, const void* argument)
{
    Put(brackets[0]);
    for (int i = 0; i < count; ++i) {
        if (i > 0) Put(',');
        const auto number = ValueAt<int32_t>(argument, size_t(i) * sizeof(int32_t));
        if (isAlternate) {
            PrintInteger(uint32_t(number), 16);
        } else {
            PrintSigned(number);
        }
    }
    Put(brackets[1]);
}

// The part at byte 4 comes first, then the one at byte 0: 0x1F and 0x12 give 001F:0012. N leaves
// the first out, and l reads four bytes of each instead of two.
void Formatter::PrintFarPointer(const void* argument)
{
    width = 4;
    pad = '0';
    const auto print = [&](size_t offset) {
        PrintInteger(modifier == 'l' ? ValueAt<uint32_t>(argument, offset)
                                     : ValueAt<uint16_t>(argument, offset),
                     16);
    };
    if (modifier != 'N') {
        print(4);
        Put(':');
    }
    print(0);
}

// A value below 1 has no digit before the separator.
void Formatter::PrintDouble(double value)
{
    const int32_t decimals = precision < 1 ? 6 : precision;
    int whole, isNegative; // digits before the separator; below 0, zeros behind it
    std::string_view digits = _ecvt(value, kMostDigits, &whole, &isNegative);
    // The second call rounds at the last decimal shown, which can add a digit in front: 9.996 with
    // two decimals has whole = 1, so 3 digits are asked for, and 100 with whole = 2 comes back,
    // which prints as 10.00.
    if (decimals + whole > 0) {
        digits = _ecvt(value, std::min(decimals + whole, kMostDigits), &whole, &isNegative);
    }

    // Seven digits before the separator take (7 - 1) / 3 = 2 commas, which the padding must leave
    // room for.
    const int32_t groups = isGrouped && whole > 0 ? (whole - 1) / 3 : 0;
    const int32_t padding = width - std::max(whole, 0) - 1 - decimals - (isNegative != 0) - groups;
    if (isNegative && pad == '0') Put('-');
    if (!isLeft) Put(padding, pad);
    if (isNegative && pad != '0') Put('-');

    const auto putDigit = [&] {
        Put(digits.empty() ? '0' : digits[0]);
        if (!digits.empty()) digits.remove_prefix(1);
    };
    for (int left = whole; left > 0; --left) {
        putDigit();
        if (isGrouped && left > 1 && left % 3 == 1) Put(kGroupSeparator);
    }
    Put(FmtGetDecimalSeparator());
    int32_t left = decimals;
    // 0.006 with two decimals has whole = -2: the first place gets 0 and the second 1, so .01 is
    // printed. 0.004 gives .00.
    for (; whole < 0 && left > 0; ++whole, --left) {
        // The digits were not rounded to the last place; its neighbour decides.
        Put(whole == -1 && left == 1 && digits[0] >= '5' ? '1' : '0');
    }
    for (; left > 0; --left)
        putDigit();
    if (isLeft) Put(padding, ' ');
}

// Precision cuts the text to that many bytes; 0 shows all of it.
void Formatter::PrintText(const char* text)
{
    std::string_view shown = text ? text : "(NULL)";
    if (precision > 0) shown = shown.substr(0, size_t(precision));
    const int64_t padding = width - int64_t(shown.size());
    if (!isLeft) Put(padding, ' ');
    PutText(shown);
    if (isLeft) Put(padding, ' ');
}

// A negative count, from text wider than its field, writes nothing. Room never falls below 0,
// which the casts in PutText rely on.
void Formatter::Put(int64_t count, char byte)
{
    count = std::clamp<int64_t>(count, 0, room);
    next = std::fill_n(next, count, byte);
    room -= count;
}

void Formatter::PutText(std::string_view text)
{
    const size_t count = std::min<size_t>(text.size(), size_t(room));
    next = std::copy_n(text.data(), count, next);
    room -= int64_t(count);
}

// A character of two bytes that doesn't fit ends the output.
void Formatter::PutCharacter(const char*& at)
{
    // The address of a lone character may have nothing behind it.
    const char* const end = at + (IsDBCSLeadByte(uint8_t(at[0])) && at[1] ? 2 : 1);
    // Giving up the remaining room keeps shorter text from being written after the gap.
    if (end - at > room) room = 0;
    PutText({at, end});
    at = end;
}

} // namespace

int32_t FmtPrintV(char* buffer, uint32_t size, const char* format,
                  std::span<const void* const> arguments)
{
    return int32_t(Formatter(buffer, size, arguments).Print(format) - buffer);
}

char FmtGetDecimalSeparator()
{
    char text[3];
    GetProfileStringA("Intl", "sDecimal", ".", text, sizeof text);
    // Only the first character counts, and an empty setting means a point.
    decimalSeparator = text[0] ? text[0] : '.';
    return decimalSeparator;
}

double FmtParseNumber(std::string_view text)
{
    // from_chars accepts neither leading blanks nor a plus sign. Text of blanks alone becomes
    // empty.
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    if (text.starts_with('+')) text.remove_prefix(1);
    double value = 0;
    // Expects a point whatever the decimal separator is, and ignores what follows the number.
    // Without a number, or with one out of range, value stays 0.
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}
