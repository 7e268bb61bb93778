// The units of measure. Some count in others: a mile is 1760 yards. Those of time are for drawings
// on which a length stands for a duration.
#include "model/annotations/measure_units.h"

#include "geometry/points/rounding.h"
#include "resources/measure_texts.h"

#include <cmath>
#include <string_view>

namespace
{

// Turns lengths in document units into numbers of a chosen unit. DimLoadUnit() joins a row of the
// table below with the texts at the same index into a style, which callers may then alter.
// DimUnitFactor() works out the factor from such a style, DimToUnits() applies and rounds it, and
// DimSplitCompound() divides the result into whole units and a rest.
struct UNIT {
    double numerator, denominator;
    uint8_t flags;
    int32_t subUnits;
    uint8_t precision;
};

constexpr uint8_t kLength = DIMSTYLE_LENGTH;
constexpr uint8_t kPair = DIMSTYLE_LENGTH | DIMSTYLE_COMPOUND;
constexpr uint8_t kChain = DIMSTYLE_LENGTH | DIMSTYLE_CHAINED | DIMSTYLE_CHAINED_LENGTH;
constexpr uint8_t kChainPair = kChain | DIMSTYLE_COMPOUND;

// The order is fixed, as stored styles name a unit by its index. The low four bits of the flags
// are the row's own index in the first 13 rows, and in the chained ones that of the base unit. A
// mile, {1, 1760}, is based on row 9, the yard of 914400 document units.
constexpr UNIT kUnits[] = {
    {1, 25400, 0 | kLength, 0, 2},
    {2.54, 25400, 1 | kLength, 0, 2},
    {25.4, 25400, 2 | kLength, 0, 1},
    {72, 25400, 3 | kLength, 0, 2},
    {6, 25400, 4 | kLength, 0, 2},
    {6, 25400, 5 | kPair, 12, 0},
    {1, 4511.04, 6 | kLength, 0, 2},
    {1, 375.92, 7 | kLength, 0, 2},
    {1, 304800, 8 | kLength, 0, 3},
    {1, 914400, 9 | kLength, 0, 3},
    {0.0254, 25400, 10 | kLength, 0, 3},
    {1, 10, 11, 0, 1},
    {6.283185307179586, 3600, 12, 0, 2},
    {1, 1, 8 | kChainPair, 12, 2},
    {1, 1, 9 | kChainPair, 3, 2},
    {1, 1760, 9 | kChain, 0, 3},
    {1, 1, 0 | kChain, 0, 2},
    {1, 1000, 10 | kChain, 0, 2},
    {1, 1, 1 | kChain, 0, 2},
    {1, 1, 2 | kChain, 0, 2},
    {6, 1, 1 | kChain, 0, 2},
    {6, 1, 1 | kChainPair, 60, 2},
    {3.6, 1, 10 | kChain, 0, 2},
    {3.6, 1, 10 | kChainPair, 60, 2},
    {86.4, 1, 10 | kChain, 0, 2},
    {86.4, 1, 10 | kChainPair, 24, 2},
    {604.8, 1, 10 | kChain, 0, 2},
    {604.8, 1, 10 | kChainPair, 7, 2},
    {1, 1, 1 | kChain, 0, 2},
    {12, 1, 1 | kChain, 0, 2},
    {12, 1, 1 | kChainPair, 12, 2},
    {120, 1, 1 | kChain, 0, 2},
    {120, 1, 1 | kChainPair, 10, 2},
    {1200, 1, 1 | kChain, 0, 2},
    {1200, 1, 1 | kChainPair, 10, 2},
};
static_assert(std::size(kUnits) == UNIT_COUNT && std::size(kUnitTexts) == UNIT_COUNT);

} // namespace

DIMSTYLE DimLoadUnit(int32_t index)
{
    if (index < 0 || index >= UNIT_COUNT) index = UNIT_INCHES;
    const UNIT& unit = kUnits[index];
    const std::string_view texts = kUnitTexts[index];
    const size_t first = texts.find('~'), second = texts.find('~', first + 1);
    DIMSTYLE style;
    style.name = texts.substr(0, first);
    style.abbreviation = texts.substr(first + 1, second - first - 1);
    style.subUnitAbbreviation = texts.substr(second + 1);
    style.numerator = unit.numerator;
    style.denominator = unit.denominator;
    style.subUnits = unit.subUnits;
    style.precision = unit.precision;
    style.flags = unit.flags;
    return style;
}

// A style that was never given a unit has no denominator either.
double DimUnitFactor(const DIMSTYLE& style)
{
    const double factor = style.denominator != 0 ? style.numerator / style.denominator : 0;
    if (!(style.flags & DIMSTYLE_CHAINED)) return factor;
    // The recursion ends: the index is 15 at most, and of those rows only 13 to 15 are chained, to
    // 8 and 9.
    return factor * DimUnitFactor(DimLoadUnit(style.flags & DIMSTYLE_BASE_UNIT));
}

double DimToUnits(const DIMSTYLE& style, int32_t length)
{
    return DimRoundDecimals(length * DimUnitFactor(style), 4);
}

int32_t DimSplitCompound(const DIMSTYLE& style, int32_t length, double& remainder)
{
    // Rounding comes before the split, so that 4.99999 counts as 5 and not as 4 with nearly a
    // whole unit left. With 12 sub-units, 5.5 gives 5 and a remainder of 6.
    const double units = DimToUnits(style, length);
    const int32_t whole = GeoTruncate(units);
    remainder = (units - whole) * style.subUnits;
    return whole;
}

double DimRoundDecimals(double value, int32_t decimals)
{
    double factor = 1;
    for (; decimals > 0; --decimals)
        factor *= 10;
    // Adding the half with the value's sign and cutting off the rest rounds 2.5 to 3 and -2.5 to
    // -3.
    const double scaled = value * factor;
    // So large a value has no digits there.
    return std::isfinite(scaled) ? std::trunc(scaled + (value > 0 ? 0.5 : -0.5)) / factor : value;
}
