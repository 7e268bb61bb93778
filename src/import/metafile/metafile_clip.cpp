/*
 * Keeps what shows as boxes, none of which lies within another. Within and Exclude return or store
 * a list built anew through Add, which drops empty boxes and those that others contain.
 * GetPartsFor derives parts without overlap from that list when they are needed.
 */
#include "import/metafile/metafile_clip.h"

#include <algorithm>

namespace
{

// Boxes that don't meet give one with swapped or equal sides, which HasInside rejects.
constexpr RECT Share(const RECT& a, const RECT& b)
{
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
            std::min(a.bottom, b.bottom)};
}

constexpr bool HasInside(const RECT& box)
{
    return box.left < box.right && box.top < box.bottom;
}

} // namespace

bool CMetafileClip::HidesNothing() const
{
    return boxes.size() == 1 && boxes[0] == kEverywhere;
}

// One box that has the whole area, or bands from top to bottom, each from left to right.
std::vector<RECT> CMetafileClip::GetPartsFor(const RECT& area) const
{
    const auto isAround = [&](const RECT& box) { return Share(box, area) == area; };
    const auto whole = std::ranges::find_if(boxes, isAround);
    if (whole != boxes.end()) return {*whole};

    std::vector<RECT> fromLeft = boxes, parts;
    std::ranges::sort(fromLeft, {}, &RECT::left);
    std::vector<int32_t> bands;
    for (const RECT& box : boxes)
        bands.insert(bands.end(), {box.top, box.bottom});
    std::ranges::sort(bands);
    for (size_t i = 1; i < bands.size(); ++i) {
        const int32_t top = bands[i - 1], bottom = bands[i];
        // How far the band is covered from the left: boxes from 0 to 10 and from 6 to 20 give
        // parts from 0 to 10 and from 10 to 20.
        int32_t reached = -kReach;
        for (const RECT& box : fromLeft) {
            const RECT part{std::max(box.left, reached), top, box.right, bottom};
            if (box.top > top || box.bottom < bottom || !HasInside(part)) continue;
            parts.push_back(part);
            reached = part.right;
        }
    }
    return parts;
}

// Unless others show all of it.
void CMetafileClip::Add(const RECT& box)
{
    const auto isAround = [&](const RECT& other) { return Share(other, box) == box; };
    if (!HasInside(box) || std::ranges::any_of(boxes, isAround)) return;
    std::erase_if(boxes, [&](const RECT& other) { return Share(other, box) == other; });
    boxes.push_back(box);
}

CMetafileClip CMetafileClip::Within(const RECT& box) const
{
    CMetafileClip clip = *this;
    clip.boxes.clear();
    for (const RECT& shown : boxes)
        clip.Add(Share(shown, box));
    return clip;
}

// Each box draws everything again. Where there would be too many, only images lack what is
// excluded.
void CMetafileClip::Exclude(const RECT& box)
{
    constexpr size_t kMostBoxes = 8, kMostHoles = 4096;
    CMetafileClip clip;
    clip.boxes.clear();
    for (const RECT& shown : boxes) {
        const RECT hole = Share(shown, box);
        if (!HasInside(hole)) {
            clip.Add(shown);
            continue;
        }
        // The strips share their corners. A hole from 40 to 60 both ways in a box of 100 leaves
        // strips of 40 along its four sides.
        clip.Add({shown.left, shown.top, shown.right, hole.top});
        clip.Add({shown.left, shown.top, hole.left, shown.bottom});
        clip.Add({hole.right, shown.top, shown.right, shown.bottom});
        clip.Add({shown.left, hole.bottom, shown.right, shown.bottom});
    }
    // Noted even while the boxes suffice, since GetHoles needs the earlier ones too once there are
    // too many.
    if (holes.size() < kMostHoles) holes.push_back(box);
    if (clip.boxes.size() > kMostBoxes) {
        hasTooMany = true;
    } else {
        boxes = std::move(clip.boxes);
    }
}
