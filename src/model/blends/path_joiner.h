// The outline of one symbol as a list of paths, whose points a blend can pair with those of
// another: members of compound paths stand for themselves, letters are paths, transforms are
// applied, and open members are joined.
#pragma once

#include "model/paths/compound_shape.h"
#include "model/paths/poly_curve_shape.h"

#include <vector>

class CPathJoiner
{
public:
    // False, and no subpaths, for symbols without an outline. `convert` makes every subpath a
    // general path; envelopes and turns do so in any case. `allCubic` leaves them no straight line.
    bool Build(const CSymbol& symbol, bool convert, bool allCubic = false);

    // Subpaths share their shape with whoever gave it until they are asked for one of their own.
    // A closed path among them has its first point at the end once more.
    uint32_t GetCount() const { return uint32_t(subpaths.size()); }
    CShape& GetShape(uint32_t index) const { return *subpaths[index]; }
    CPolyCurveShape* GetPath(uint32_t index) const { return subpaths[index]->AsPolyCurve(); }
    CPolyCurveShape* GetPrivatePath(uint32_t index); // to be changed; null for other shapes
    void SetShape(uint32_t index, CShape* shape);
    void Append(CShape* shape);

    // All subpaths as one shape. Null without any, and for one that is a single point.
    CShapeRef GetResult() const;

private:
    bool AddShape(CShape& shape, const XFORMENTRY& entry, bool convert);
    bool AddCompound(const CCompoundShape& compound, bool convert);
    bool AddMember(const CSymbol& member, bool convert);
    bool JoinOpenSubpaths(uint32_t first, bool close);
    void TransformSubpath(uint32_t index, const XFORMENTRY& entry, bool convert);

    std::vector<CShapeRef> subpaths;
    bool isClosed = true; // the result, as far as it is compound
    bool allCubic = false;
};
