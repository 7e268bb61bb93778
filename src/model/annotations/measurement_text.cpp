// Files hold a style as a line of text, whose fields end with "~":
//
//   B41  unit index, precision + 1
//   A41  name, numerator, denominator, abbreviation, sub-units, their abbreviation, precision + 1,
//        flags, fraction denominator, 1 or with fractions 3
//        for units that count in others
//
// The precisions, the flags and the last field are single bytes, none of them 0. Older files hold a
// unit's index alone, or without a head the name, one factor, the abbreviation, the sub-units,
// their abbreviation and the flags.
#include "model/annotations/measurement_text.h"

#include "geometry/points/rounding.h"
#include "qvxrdr32.h"
#include "resources/measure_texts.h"
#include "storage/services/number_format.h"
#include "storage/stream/chunk_stream.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace
{

// Writes lengths as text and keeps their styles in files. DimFormatMeasure() converts a length
// with the functions of the units and leaves the digits to DimFormatValue(), which chooses between
// whole numbers, fractions and decimals. Both file forms hold the same line of text, made by
// DimStyleToString() and taken apart by DimStyleFromString() through StyleFields; they differ only
// in what stands before it. DimLoadFormat() stands apart and uses numbered formats instead of a
// style.
constexpr char kSeparator = '~';
constexpr std::string_view kFullForm = "A41", kShortForm = "B41";
constexpr uint32_t kStyleTag = 176;

template <class... Arguments> std::string Print(const char* format, const Arguments&... arguments)
{
    char text[1024]; // the largest double and 255 decimals
    // The addresses of the arguments are passed, so the type of each has to be the one that its
    // place in the format expects: "%i" is used with int32_t here, "%d" with double.
    const int32_t length = FmtPrint(text, sizeof text, format, &arguments...);
    return {text, size_t(length)};
}

std::string PrintDecimals(double value, int32_t decimals)
{
    // The inner call makes the format for the outer one: 2 decimals give "%.2d".
    return Print(Print("%%.%id", decimals).c_str(), value);
}

std::string PrintFraction(double value, int32_t denominator)
{
    const double magnitude = std::abs(value);
    int32_t whole = GeoTruncate(magnitude);
    int32_t numerator = GeoTruncate(DimRoundDecimals((magnitude - whole) * denominator, 0));
    // Rounding can fill up the fraction: 1.99 in eighths is 1 and 7.92, thus 8/8, and is shown as
    // 2. Otherwise 2.374 gives 2 and 3/8, and 0.5 gives 4/8, reduced to 1/2.
    if (numerator >= denominator) {
        numerator = 0;
        whole = GeoSaturate(int64_t{whole} + 1);
    }
    // The sign is decided after rounding, so that -0.01 in eighths shows 0 without a minus.
    std::string text = value < 0 && (whole > 0 || numerator > 0) ? "-" : "";
    if (numerator == 0) return text + Print("%i", whole);
    const int32_t divisor = std::gcd(numerator, denominator);
    if (whole > 0) text += Print("%i ", whole);
    return text + Print("%i/%i", numerator / divisor, denominator / divisor);
}

// Stored factors have a point, whatever the user's separator is.
std::string PrintFactor(double factor)
{
    std::string text = Print("%.16d", factor);
    const size_t separator = text.find(FmtGetDecimalSeparator());
    if (separator != std::string::npos) text[separator] = '.';
    return text;
}

// The fields of a stored style, one after the other. Missing ones are empty.
class StyleFields
{
public:
    explicit StyleFields(std::string_view text) : rest(text) {}

    std::string_view Next()
    {
        // The last field has no separator behind it and reaches to the end. After that the rest is
        // empty, and so is each further field.
        const size_t length = std::min(rest.find(kSeparator), rest.size());
        const std::string_view field = rest.substr(0, length);
        rest.remove_prefix(std::min(length + 1, rest.size()));
        return field;
    }
    int32_t NextInteger()
    {
        int32_t value = 0;
        // A view doesn't end with a null character, hence the copy.
        StrToInt(std::string(Next()).c_str(), &value);
        return value;
    }
    uint8_t NextByte()
    {
        const std::string_view field = Next();
        return field.empty() ? 0 : uint8_t(field[0]);
    }
    uint8_t NextPrecision()
    {
        const uint8_t stored = NextByte();
        // Undoes the 1 added on writing. A missing field counts as 0 and must not wrap round to
        // 255.
        return stored > 0 ? stored - 1 : 0;
    }
    double NextFactor() // units are divided by it
    {
        const double factor = DimParseValue(Next());
        // Zero, almost zero, infinite and NaN become 1, so a damaged factor can't make the
        // division in DimUnitFactor() fail.
        const bool isUsable =
            std::isfinite(factor) && std::abs(factor) > std::numeric_limits<double>::epsilon();
        return isUsable ? factor : 1.0;
    }

private:
    std::string_view rest;
};

bool SetFromBytes(DIMSTYLE& style, const std::vector<uint8_t>& bytes)
{
    return DimStyleFromString(style, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

} // namespace

// ---- lengths as text ----

std::string DimFormatValue(const DIMSTYLE& style, double value)
{
    // Comes before the fractions: a style with precision 0 shows whole numbers even if
    // showsFractions is set.
    if (style.precision == 0) return Print("%li", GeoTruncate(DimRoundDecimals(value, 0)));
    if (style.showsFractions && style.fractionDenominator > 0) {
        return PrintFraction(value, style.fractionDenominator);
    }
    return PrintDecimals(DimRoundDecimals(value, style.precision), style.precision);
}

std::string DimFormatMeasure(const DIMSTYLE& style, int32_t length, bool showsRestAsValue)
{
    if (!(style.flags & DIMSTYLE_COMPOUND)) {
        const std::string value = DimFormatValue(style, DimToUnits(style, length));
        // True for unit 11 itself only. A chained style has another bit set in this comparison
        // even if its base is 11, and gets its abbreviation like the others.
        const bool isAngle =
            (style.flags & (DIMSTYLE_CHAINED | DIMSTYLE_BASE_UNIT)) == UNIT_DEGREES;
        return isAngle ? value : value + " " + style.abbreviation;
    }
    double remainder = 0;
    const int32_t whole = DimSplitCompound(style, length, remainder);
    // The rest is either formatted with the style's own precision or rounded to a whole number of
    // sub-units.
    const std::string rest = showsRestAsValue
                                 ? DimFormatValue(style, remainder)
                                 : Print("%li", GeoTruncate(DimRoundDecimals(remainder, 0)));
    return Print("%li", whole) + " " + style.abbreviation + " " + rest + " " +
           style.subUnitAbbreviation;
}

double DimParseValue(std::string_view text)
{
    std::string number(text);
    const char separator = FmtGetDecimalSeparator();
    if (const size_t first = number.find(separator); first != std::string::npos) {
        number[number.rfind(separator)] = number[first] = '.'; // a fraction has two numbers
    }
    // A fraction is the quotient of its two sides: "3/8" gives 0.375.
    const size_t slash = number.find('/');
    if (slash == std::string::npos) return FmtParseNumber(number);
    return FmtParseNumber(std::string_view(number).substr(0, slash)) /
           FmtParseNumber(std::string_view(number).substr(slash + 1));
}

// ---- stored styles ----

std::string DimStyleToString(const DIMSTYLE& style)
{
    const auto precision = char(style.precision + 1);
    std::string text;
    const auto add = [&](std::string_view field) { text.append(field).push_back(kSeparator); };
    // A style that isn't chained is stored by index and precision alone; the reader takes its
    // other fields from the table of units.
    if (!(style.flags & DIMSTYLE_CHAINED)) {
        add(kShortForm);
        add(std::to_string(style.flags & DIMSTYLE_BASE_UNIT));
        return text + precision;
    }
    add(kFullForm);
    add(style.name);
    add(PrintFactor(style.numerator));
    add(PrintFactor(style.denominator));
    add(style.abbreviation);
    add(std::to_string(style.subUnits));
    add(style.subUnitAbbreviation);
    add({&precision, 1});
    add(std::string(1, char(style.flags)));
    add(std::to_string(style.fractionDenominator));
    // Without a separator behind it. Bit 1 tells of fractions, and bit 0 keeps the byte from being
    // 0.
    return text + char(style.showsFractions ? 3 : 1);
}

bool DimStyleFromString(DIMSTYLE& style, std::string_view text)
{
    if (text.empty()) return false;
    StyleFields fields(text);
    // The forms are told apart by their beginning: no separator at all means an index alone, then
    // come the two heads, and any other first field is already the name in the older form.
    if (text.find(kSeparator) == std::string_view::npos) {
        style = DimLoadUnit(fields.NextInteger());
        return true;
    }
    const std::string_view head = fields.Next();
    if (head == kShortForm) {
        style = DimLoadUnit(fields.NextInteger());
        style.precision = fields.NextPrecision();
        return true;
    }
    const bool isFull = head == kFullForm;
    style.name = isFull ? fields.Next() : head;
    // From here on the order of the calls is the order of the fields in the file, as each one uses
    // up the next field.
    style.numerator = fields.NextFactor();
    style.denominator = isFull ? fields.NextFactor() : 1.0;
    style.abbreviation = fields.Next();
    style.subUnits = fields.NextInteger();
    style.subUnitAbbreviation = fields.Next();
    if (isFull) {
        style.precision = fields.NextPrecision();
        style.flags = fields.NextByte();
        style.fractionDenominator = fields.NextInteger();
        style.showsFractions = fields.NextByte() & 2;
    } else {
        style.precision = 2;
        style.flags = fields.NextByte() & ~DIMSTYLE_CHAINED_LENGTH;
    }
    // With 0 sub-units DimSplitCompound() would multiply each rest by 0 and lose it.
    if (style.flags & DIMSTYLE_COMPOUND && style.subUnits == 0) style.subUnits = 1;
    return true;
}

bool DimStyleReadChunk(DIMSTYLE& style, CChunkStream& stream)
{
    uint32_t tag = 0, length = 0;
    std::vector<uint8_t> bytes;
    // A wrong tag, a failed read or an empty text ends the chain before the style is touched.
    return stream.ReadValue(tag) && tag == kStyleTag && stream.ReadValue(length) &&
           stream.ReadBytes(length, bytes) && SetFromBytes(style, bytes);
}

bool DimStyleWriteChunk(const DIMSTYLE& style, CChunkStream& stream)
{
    const std::string text = DimStyleToString(style);
    const auto length = uint32_t(text.size());
    return stream.WriteValue(kStyleTag) && stream.WriteValue(length) &&
           stream.Write(text.data(), length);
}

bool DimStyleReadRecord(DIMSTYLE& style, CDocStream& stream)
{
    uint32_t length = 0;
    std::vector<uint8_t> bytes;
    return stream.ReadVarUInt(length) && stream.ReadBytes(length, bytes) &&
           SetFromBytes(style, bytes);
}

bool DimStyleWriteRecord(const DIMSTYLE& style, CDocStream& stream)
{
    const std::string text = DimStyleToString(style);
    const auto length = uint32_t(text.size());
    return stream.WriteVarUInt(length) && stream.Write(text.data(), length);
}

// ---- lengths of older drawings ----

bool DimLoadFormat(std::string& text, int32_t value, int32_t multiplier, int8_t format,
                   double divisor, bool isMetric)
{
    // Formats count from 1: the table's entries come first, and the number after the last one
    // means a whole number. Others leave the text as it is, and the result tells whether there is
    // any.
    constexpr int32_t kWholeNumber = std::size(kValueFormats) + 1;
    if (format < 1 || format > kWholeNumber) return !text.empty();
    if (format == kWholeNumber) {
        // Multiplied unsigned, since a product too large for 32 bits then wraps, where a signed
        // one would be undefined.
        const double quotient = uint32_t(multiplier) * uint32_t(value) / divisor;
        // Through 64 bits, which give a negative product back its sign.
        const bool isNumber = std::abs(quotient) < double(INT64_MAX);
        text = Print(kWholeNumberFormat, isNumber ? int32_t(int64_t(quotient)) : 0);
        return true;
    }
    const DIMSTYLE unit = DimLoadUnit(isMetric ? UNIT_CENTIMETRES : UNIT_INCHES);
    const double shown = multiplier * DimToUnits(unit, value);
    const VALUEFORMAT& wanted = kValueFormats[format - 1];
    if (wanted.subUnits == 0) {
        text = Print(wanted.text, shown);
    } else {
        const int32_t whole = GeoTruncate(shown);
        // Entries with sub-units need a format that takes an integer and then a double. With 12 of
        // them, 2.5 is passed as 2 and 6.
        text = Print(wanted.text, whole, (shown - whole) * wanted.subUnits);
    }
    return true;
}
