// Lengths as text, and the styles that say how.
#include "model/annotations/measurement_text.h"

#include "model/records/record_file.h"
#include "storage/chunk_memory.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <unistd.h>

namespace
{

// Lengths are whole thousandths of a millimetre, 25400 to the inch.
constexpr int32_t kInch = 25400;

TEST(MeasurementText, ShowsLengthsInEachUnit)
{
    // The expected texts follow from the length: 147 inches are 12 ft and 3 in left over, 6336
    // inches are a tenth of a mile, and half an inch in unit 21 is 7.62 min, whose rest of 0.62 x
    // 60 shows as 37 sec. A value below 1 has no 0 before the point. A unit number out of range
    // falls back to unit 0.
    const struct {
        int32_t unit, length;
        bool showsRestAsValue;
        const char* text;
    } cases[] = {
        {0, kInch, false, "1.00 in"},
        {0, kInch * 3 / 2, false, "1.50 in"},
        {2, kInch * 10000, false, "254000.0 mm"}, // more than 32 bits of rounded digits
        {4, kInch, false, "6.00 P"},
        {5, kInch / 8, false, "0 P 9 p"},
        {11, 900, false, "90.0"},
        {13, kInch * 147, false, "12 ft 3 in"},
        {13, kInch * 147, true, "12 ft 3.00 in"},
        {15, 6336 * kInch, false, ".100 mi"},
        {21, kInch / 2, false, "7 min 37 sec"},
        {34, kInch * 500, false, "1524000 cent 0 dec"},
        {99, kInch, false, "1.00 in"}, // from a damaged file
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.text);
        EXPECT_EQ(DimFormatMeasure(DimLoadUnit(test.unit), test.length, test.showsRestAsValue),
                  test.text);
    }
    // A style that no unit has filled in gives 0 for any length and has no abbreviation to put
    // after the space.
    EXPECT_EQ(DimFormatMeasure(DIMSTYLE(), kInch, false), ".00 ");
}

TEST(MeasurementText, RoundsHalvesAwayFromZero)
{
    // 2.375 has an exact binary form, so this is a true half. The negative value rules out
    // rounding halves up, which would give -2.37, and 0.5 rules out rounding halves to even, which
    // would give 0.
    EXPECT_EQ(DimRoundDecimals(2.375, 2), 2.38);
    EXPECT_EQ(DimRoundDecimals(-2.375, 2), -2.38);
    EXPECT_EQ(DimRoundDecimals(0.5, 0), 1);
    EXPECT_EQ(DimRoundDecimals(0, 3), 0);
}

TEST(MeasurementText, ReducesFractions)
{
    // The value is rounded to the nearest part and then reduced: 1.5 is 24/16, so 1 8/16 becomes 1
    // 1/2, and 2.999 is nearly 48/16, so it shows as 3. What rounds to 0 loses its minus sign. A
    // denominator of 0 falls back to decimals.
    const struct {
        double value;
        int32_t denominator;
        const char* text;
    } cases[] = {{1.5, 16, "1 1/2"}, {0.25, 16, "1/4"},    {2.999, 16, "3"}, {3, 16, "3"},
                 {0, 16, "0"},       {-1.5, 16, "-1 1/2"}, {-0.01, 16, "0"}, {5, 0, "5.00"}};
    DIMSTYLE style = DimLoadUnit(UNIT_INCHES);
    style.showsFractions = true;
    for (const auto& test : cases) {
        style.fractionDenominator = test.denominator;
        EXPECT_EQ(DimFormatValue(style, test.value), test.text);
    }
    // The denominator is still 0 from the last case, so decimals are used, and without any places
    // 1.5 rounds to 2.
    style.precision = 0;
    EXPECT_EQ(DimFormatValue(style, 1.5), "2");
}

// Factors are compared exactly, so both forms must keep them without loss. A field added to
// DIMSTYLE has to be added here too, or its loss in a file goes unnoticed.
void ExpectSame(const DIMSTYLE& read, const DIMSTYLE& written)
{
    EXPECT_EQ(read.name, written.name);
    EXPECT_EQ(read.abbreviation, written.abbreviation);
    EXPECT_EQ(read.subUnitAbbreviation, written.subUnitAbbreviation);
    EXPECT_EQ(read.numerator, written.numerator);
    EXPECT_EQ(read.denominator, written.denominator);
    EXPECT_EQ(read.subUnits, written.subUnits);
    EXPECT_EQ(read.precision, written.precision);
    EXPECT_EQ(read.fractionDenominator, written.fractionDenominator);
    EXPECT_EQ(read.flags, written.flags);
    EXPECT_EQ(read.showsFractions, written.showsFractions);
}

TEST(MeasurementText, StylesComeBackFromBothForms)
{
    DIMSTYLE inches = DimLoadUnit(UNIT_INCHES);
    inches.precision = 4;
    // A style that keeps its unit's names and factors is written short, with a code in their
    // place. The renamed miles below have to be written out in full.
    EXPECT_EQ(DimStyleToString(inches), "B41~0~\5");
    DIMSTYLE miles = DimLoadUnit(15);
    miles.name = std::string(200, 'm'); // longer than any unit's
    miles.fractionDenominator = 16;
    miles.showsFractions = true;
    EXPECT_TRUE(DimStyleToString(miles).ends_with("~mi~0~~\4~\xE9~16~\3"));

    for (const DIMSTYLE& style : {inches, miles}) {
        DIMSTYLE read;
        const ChunkMemory chunk(
            [&](CChunkStream& stream) { return DimStyleWriteChunk(style, stream); });
        EXPECT_TRUE(
            chunk.ReadBack([&](CChunkStream& stream) { return DimStyleReadChunk(read, stream); }));
        ExpectSame(read, style);

        // Emptied first, so that values left from the chunk can't hide a field missing from the
        // record.
        read = {};
        RecordFile file(WriteRecordFile(
            0x510, [&](CRecordStream& stream) { return DimStyleWriteRecord(style, stream); }));
        EXPECT_TRUE(DimStyleReadRecord(read, file.stream));
        ExpectSame(read, style);
        // The first read has used up the stream. A read that fails must leave the style as it was,
        // which the comparison after it shows.
        EXPECT_FALSE(DimStyleReadRecord(read, file.stream)); // the file has ended
        ExpectSame(read, style);
    }
}

TEST(MeasurementText, StoresFactorsWithAPointWhateverTheUserWrites)
{
    // The process number keeps test runs that go on at the same time from sharing the file.
    const std::string settings = testing::TempDir() + "measures_" + std::to_string(getpid());
    // The unnamed stream is closed at the end of this statement, so the file is complete before
    // anything reads the settings.
    std::ofstream(settings) << "[win.ini\\Intl]\nsDecimal = \",\"\n";
    setenv("QVX_SETTINGS", settings.c_str(), 1);
    DIMSTYLE hours = DimLoadUnit(22), read;
    EXPECT_EQ(DimFormatMeasure(DimLoadUnit(0), kInch, false), "1,00 in");
    EXPECT_EQ(DimParseValue("2,5/0,5"), 5);
    const std::string text = DimStyleToString(hours);
    // A stored style must read the same under any user's settings, so the comma shown in texts may
    // not get into it.
    EXPECT_EQ(text.find(','), std::string::npos);
    EXPECT_TRUE(DimStyleFromString(read, text));
    ExpectSame(read, hours);
    unsetenv("QVX_SETTINGS");
    std::remove(settings.c_str());
    // The point is back at once, so the settings are looked up anew and not kept from the first
    // use.
    EXPECT_EQ(DimFormatMeasure(DimLoadUnit(0), kInch, false), "1.00 in");
}

TEST(MeasurementText, ReadsOlderAndDamagedStyles)
{
    DIMSTYLE style;
    EXPECT_FALSE(DimStyleFromString(style, ""));
    // A bare number stands for a whole unit, here number 12.
    EXPECT_TRUE(DimStyleFromString(style, "12"));
    ExpectSame(style, DimLoadUnit(12));

    // A factor of 0 would divide lengths by it, and a pair of units has at least one sub-unit.
    EXPECT_TRUE(DimStyleFromString(style, "cubits~0~cb~0~hands~\x7F"));
    EXPECT_EQ(style.name, "cubits");
    EXPECT_EQ(style.numerator, 1);
    EXPECT_EQ(style.denominator, 1);
    EXPECT_EQ(style.subUnits, 1);
    EXPECT_EQ(style.flags, 0x7F);

    EXPECT_TRUE(DimStyleFromString(style, "B41~1")); // without precision
    EXPECT_EQ(style.precision, 0);
    // Factors may be written as quotients: 3/4 gives 0.75, while 3/0 has no value and becomes 1.
    EXPECT_TRUE(DimStyleFromString(style, "A41~x~3/4~3/0"));
    EXPECT_EQ(style.numerator, 0.75);
    EXPECT_EQ(style.denominator, 1);
}

TEST(MeasurementText, ShowsLengthsOfOlderDrawings)
{
    // 41275 x 10 are 16.25 inches, which format 3 shows as they are and format 6 as feet, with the
    // rest 0.25 x 12 = 3 in. Format 28 works on the bare number: 100 x 7 / 2 = 350, and a divisor
    // of 0 gives 0.
    const struct {
        int32_t value, multiplier;
        int8_t format;
        double divisor;
        bool isMetric;
        const char* text;
    } cases[] = {
        {41275, 10, 6, 1, false, "16 ft 3.00 in"},
        {41275, 10, 3, 1, false, "16.25\""},
        {kInch, 1, 4, 1, true, "2.54 cm"},
        {kInch, 2, 27, 1, false, "2.00 points"},
        {100, 7, 28, 2, false, "350"},
        {-100, 7, 28, 1, false, "-700"},
        {100, 7, 28, 0, false, "0"},
    };
    // Shared by all the cases on purpose: format 29 below succeeds without touching the text, so
    // it still shows the 0 of the last case.
    std::string text;
    for (const auto& test : cases) {
        EXPECT_TRUE(DimLoadFormat(text, test.value, test.multiplier, test.format, test.divisor,
                                  test.isMetric));
        EXPECT_EQ(text, test.text);
    }
    EXPECT_TRUE(DimLoadFormat(text, 1, 1, 29, 1, false));
    EXPECT_EQ(text, "0"); // as it was
    text.clear();
    EXPECT_FALSE(DimLoadFormat(text, 1, 1, 0, 1, false));
}

} // namespace
