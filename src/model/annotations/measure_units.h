// How a length is shown as text: its unit of measure, and with which digits. Lengths are in
// document units, angles in tenths of a degree.
#pragma once

#include <cstdint>
#include <string>

enum UNITINDEX : int32_t {
    UNIT_INCHES = 0,
    UNIT_CENTIMETRES = 1,
    UNIT_DEGREES = 11,
    UNIT_COUNT = 35
};

enum DIMSTYLEFLAG : uint8_t {
    DIMSTYLE_BASE_UNIT = 0x0F, // a unit's index
    DIMSTYLE_COMPOUND = 0x10,  // a whole number of units, the rest in the sub-unit
    DIMSTYLE_LENGTH = 0x20,    // not an angle
    DIMSTYLE_CHAINED = 0x40,   // the factor is one of the base unit
    DIMSTYLE_CHAINED_LENGTH = 0x80
};

struct DIMSTYLE {
    std::string name;
    double numerator = 0, denominator = 0; // of the units in a document unit
    std::string abbreviation;
    int32_t subUnits = 0; // in a unit; 0 without sub-unit
    std::string subUnitAbbreviation;
    uint8_t precision = 2; // decimals; 0: whole numbers
    int32_t fractionDenominator = 0;
    uint8_t flags = 0; // DIMSTYLEFLAG
    bool showsFractions = false;
};

DIMSTYLE DimLoadUnit(int32_t index); // inches for an index that no unit has

double DimUnitFactor(const DIMSTYLE& style);              // units in a document unit
double DimToUnits(const DIMSTYLE& style, int32_t length); // rounded to 4 decimals
int32_t DimSplitCompound(const DIMSTYLE& style, int32_t length, double& remainder);
double DimRoundDecimals(double value, int32_t decimals); // half away from zero
