// The texts of units of measure, and of the lengths that older drawings hold with a format of their
// own.
#pragma once

// Name, abbreviation, and abbreviation of the sub-unit.
inline constexpr const char* kUnitTexts[] = {
    "inches~in~",
    "centimeters~cm~",
    "millimeters~mm~",
    "points~p~",
    "picas~P~",
    "picas, points~P~p",
    "cicero~c~",
    "didot~d~",
    "feet~ft~",
    "yards~yd~",
    "meters~m~",
    "degrees~deg~",
    "radians~rad~",
    "feet, inches~ft~in",
    "yards, feet~yd~ft",
    "miles~mi~",
    "miles (scaled)~mi~",
    "kilometers~km~",
    "kilometers (scaled)~km~",
    "seconds~sec~",
    "minutes~min~",
    "minutes, seconds~min~sec",
    "hours~hr~",
    "hours, minutes~hr~min",
    "days~dy~",
    "days, hours~dy~hr",
    "weeks~wk~",
    "weeks, days~wk~dy",
    "month~mo~",
    "year~yr~",
    "year, month~yr~mo",
    "decade~dec~",
    "decade, year~dec~yr",
    "century~cent~",
    "century, decade~cent~dec",
};

// Formats of FmtPrint. A value with a sub-unit is a whole number and the rest of it.
struct VALUEFORMAT {
    const char* text;
    int subUnits; // in a unit; 0: none
};
inline constexpr VALUEFORMAT kValueFormats[] = {
    {"%.2d'", 0},
    {"%li' %.2d\"", 12},
    {"%.2d\"", 0},
    {"%.2d cm", 0},
    {"%.2d ft", 0},
    {"%li ft %.2d in", 12},
    {"%.2d in", 0},
    {"%.2d km", 0},
    {"%.2d m", 0},
    {"%.2d mi", 0},
    {"%.2d mm", 0},
    {"%.2d yd", 0},
    {"%li yd %.2d ft", 3},
    {"%.2d", 0},
    {"%.2d days", 0},
    {"%.2d hr", 0},
    {"%li hr %.2d min", 60},
    {"%.2d min", 0},
    {"%li min %.2d sec", 60},
    {"%.2d mo", 0},
    {"%.2d sec", 0},
    {"%.2d wk", 0},
    {"%li wk %.2d days", 7},
    {"%.2d yr", 0},
    {"%li yr %.2d mo", 12},
    {"%.2d picas", 0},
    {"%.2d points", 0},
};
inline constexpr const char* kWholeNumberFormat = "%li"; // the one after these
