// Links that know when their object is gone. Few objects have any, so they are kept apart.
#include "storage/stream/ref_object.h"

#include <unordered_map>

namespace
{

using LinkMap = std::unordered_map<const CRefObject*, std::weak_ptr<CRefObject*>>;

LinkMap& Links()
{
    static auto* const links = new LinkMap; // objects may die after static ones
    return *links;
}

} // namespace

CWeakRef::CWeakRef(CRefObject* object)
{
    if (!object) return;
    std::weak_ptr<CRefObject*>& known = Links()[object];
    link = known.lock();
    if (link) return;
    link = std::make_shared<CRefObject*>(object);
    known = link;
    object->isLinked = 1;
}

void CRefObject::CutLinks()
{
    const auto found = Links().find(this);
    if (const auto link = found->second.lock()) *link = nullptr;
    Links().erase(found);
}
