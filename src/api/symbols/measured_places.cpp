// A place is good as long as the symbol, the groups around it and the view are as they were.
#include "api/symbols/measured_places.h"

#include "geometry/transforms/mesh_warp.h"
#include "model/lists/change_log.h"

#include <algorithm>

namespace
{

bool IsSameStack(const XFORMSTACK& a, const XFORMSTACK& b)
{
    return std::ranges::equal(a.entries, b.entries, [](const auto& one, const auto& other) {
        // The cast limits this comparison to the matrix; the meshes of each entry are compared
        // separately, by content.
        return static_cast<const AFFINEMATRIX&>(one) == other &&
               std::ranges::equal(one.meshes.meshes, other.meshes.meshes, MeshIsEqual);
    });
}

} // namespace

RECT CMeasuredPlaces::Get(CSymbol& symbol, const XFORMSTACK& groups, const AFFINEMATRIX& view,
                          FunctionRef<RECT()> measure)
{
    constexpr size_t kMost = 1000;
    const auto forget = [this](const CSymbol* changed) {
        places.erase(changed);
        return true;
    };
    // Changed symbols are dropped one by one. If that fails, or at 1001 places, all go and
    // counting starts afresh.
    if (!CChangeLog::Follow(seen, forget) || places.size() > kMost) {
        places.clear();
        seen = CChangeLog::GetCount();
    }
    const auto found = places.find(&symbol);
    if (found != places.end()) {
        const PLACE& place = found->second;
        // Moving a group around the symbol shows up as another stack, so the old box isn't used.
        // Callers that don't depend on the view pass the same empty one each time.
        if (place.symbol.Get() && IsSameStack(place.groups, groups) && place.view == view)
            return place.box;
    }
    const RECT box = measure();
    places.insert_or_assign(&symbol, PLACE{CWeakRef(&symbol), groups, view, box});
    symbol.NoteIndexed();
    return box;
}
