// What of a metafile shows: boxes in device units that end before their right and bottom.
#pragma once

#include "geometry/geometry_types.h"

#include <span>
#include <vector>

class CMetafileClip
{
public:
    // None: nothing shows. They overlap, so that there are no gaps between them when the picture is
    // turned.
    const std::vector<RECT>& GetBoxes() const { return boxes; }
    // The same for what lies in an area and may be drawn only once: no two overlap there.
    std::vector<RECT> GetPartsFor(const RECT& area) const;
    bool HidesNothing() const;
    // All that is excluded, where the boxes can't tell: only images can be cut out so finely.
    std::span<const RECT> GetHoles() const { return hasTooMany ? holes : std::span<const RECT>(); }

    CMetafileClip Within(const RECT& box) const;
    void Exclude(const RECT& box);

private:
    // Farther than any picture reaches.
    static constexpr int32_t kReach = 1 << 20;
    static constexpr RECT kEverywhere{-kReach, -kReach, kReach, kReach};

    void Add(const RECT& box);

    std::vector<RECT> boxes{kEverywhere}, holes;
    bool hasTooMany = false; // holes
};
