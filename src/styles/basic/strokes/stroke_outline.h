// The outline of a wide line while it grows: its right side forward, its left side back. Long
// outlines go out in pieces that share an edge.
#pragma once

#include "geometry/geometry_types.h"

class CStrokeOutline
{
public:
    virtual ~CStrokeOutline() = default;

    const RECT& GetBounds() const { return bounds; } // of all points since Begin

protected:
    enum class SIDE { right, left };

    explicit CStrokeOutline(bool collect); // false: only the bounds are wanted

    virtual bool EmitPolygon(std::span<const POINT> outline) = 0; // closed; false: stop

    void Begin();
    void Add(SIDE side, DPOINT at, DPOINT offset);
    void MakeRoom(); // for a cap or a join; here the outline may be cut
    void FinishOpen();
    void FinishRing(); // the line has come back to its start
    bool IsStopped() const { return isStopped; }

private:
    void Emit();

    const bool collect;
    bool isStopped = false;
    RECT bounds = kEmptyRect;
    std::vector<POINT> right, left;
    bool isCut = false; // pieces of this outline have gone out
    POINT firstRight{0, 0}, firstLeft{0, 0};
};
