// The pixels of a straight edge, scan line by scan line. Rows and columns give the same pixels, and
// so do both directions; thin lines of device contexts cover them too.
#pragma once

#include "engine/clipper/pixel_spans.h"
#include "geometry/geometry_types.h"

class CEdgeTrace
{
public:
    CEdgeTrace(POINT from, POINT to); // y tells the scan line, x the place on it

    int32_t GetFirstLine() const { return firstLine; }
    int32_t GetLastLine() const { return lastLine; }

    void Enter(int32_t line); // any of its scan lines
    void Advance();           // to the next one
    SPAN GetRun() const { return run; }

private:
    int32_t firstLine, lastLine;
    int32_t start;                 // its place on the first line
    int32_t sign;                  // which way it goes from there
    int64_t lines;                 // that share its width
    int64_t whole, rest;           // width / lines
    int64_t offset = 0, error = 0; // where the next run begins, counted from the start
    SPAN run{0, 0};
};
