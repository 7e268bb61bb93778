#include "import/metafile/metafile_clip.h"

#include <algorithm>

namespace
{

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
    CMetafileClip clip;
    clip.boxes.clear();
    for (const RECT& shown : boxes)
        clip.Add(Share(shown, box));
    return clip;
}

// Each box draws everything again. Where there would be too many, what is excluded shows.
CMetafileClip CMetafileClip::Without(const RECT& box) const
{
    constexpr size_t kMostBoxes = 8;
    CMetafileClip clip;
    clip.boxes.clear();
    for (const RECT& shown : boxes) {
        const RECT hole = Share(shown, box);
        if (!HasInside(hole)) {
            clip.Add(shown);
            continue;
        }
        clip.Add({shown.left, shown.top, shown.right, hole.top});
        clip.Add({shown.left, shown.top, hole.left, shown.bottom});
        clip.Add({hole.right, shown.top, shown.right, shown.bottom});
        clip.Add({shown.left, hole.bottom, shown.right, shown.bottom});
    }
    return clip.boxes.size() <= kMostBoxes ? clip : *this;
}
