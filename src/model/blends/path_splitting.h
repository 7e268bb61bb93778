// Outlines piece by piece. A piece is a straight line, or cubic segments up to the next corner; it
// is cut where its length says, or beside another one until both have the same points.
#pragma once

#include "model/paths/poly_curve_shape.h"

#include <array>
#include <vector>

struct PATHSEGMENT {
    static constexpr uint32_t kCubic = 3;

    std::array<POINT, 4> points; // a line has the first and the last
    bool isCurve;
    uint8_t endFlag; // a POINTFLAG
    double end;      // of the piece's length: 1 at its end, 0 everywhere without a length

    uint32_t GetStep() const { return isCurve ? kCubic : 1; } // points behind the first
};
using PATHPIECE = std::vector<PATHSEGMENT>;

PATHPIECE BlendReadPiece(const CPolyCurveShape& path, uint32_t from, uint32_t to);

// Both append to a path that ends with the piece's first point.
void BlendSubdividePiece(PATHPIECE piece, uint32_t cuts, CPolyCurveShape& out);
void BlendAlignPieces(PATHPIECE a, CPolyCurveShape& outA, PATHPIECE b, CPolyCurveShape& outB);
