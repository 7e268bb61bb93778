// Lengths as text, and the styles that they are shown with as files store them.
#pragma once

#include "model/annotations/measure_units.h"

#include <string_view>

class CChunkStream;
class CDocStream;

std::string DimFormatValue(const DIMSTYLE& style, double value); // without the unit
// The rest of a compound length is a whole number, or a value as the style has it.
std::string DimFormatMeasure(const DIMSTYLE& style, int32_t length, bool showsRestAsValue);
double DimParseValue(std::string_view text); // a number, or a fraction

std::string DimStyleToString(const DIMSTYLE& style);
bool DimStyleFromString(DIMSTYLE& style, std::string_view text); // false: the text is empty

bool DimStyleReadChunk(DIMSTYLE& style, CChunkStream& stream); // with its tag
bool DimStyleWriteChunk(const DIMSTYLE& style, CChunkStream& stream);
bool DimStyleReadRecord(DIMSTYLE& style, CDocStream& stream);
bool DimStyleWriteRecord(const DIMSTYLE& style, CDocStream& stream);

// A length of an older drawing, in one of that drawing's formats (from 1 on). False: `text` is
// empty. A format that nobody knows leaves it as it was.
bool DimLoadFormat(std::string& text, int32_t value, int32_t multiplier, int8_t format,
                   double divisor, bool isMetric);
