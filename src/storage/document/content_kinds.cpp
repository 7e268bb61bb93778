/*
 * Translates between the kind byte of record files and the list type of chunk files by searching
 * one table in either direction.
 */
#include "storage/document/content_kinds.h"

namespace
{

struct KINDTAG {
    uint32_t kind;
    FOURCC tag;
};
// No kind or tag may stand here twice, or the searches would no longer undo each other: 10 gives
// 'dids', which gives 10.
constexpr KINDTAG kKindTags[] = {
    {2, MakeFourCC('d', 'i', 'p', 'l')},  {CONTENT_PAGES, MakeFourCC('d', 'i', 'd', 's')},
    {11, MakeFourCC('d', 'i', 'd', 'g')}, {12, MakeFourCC('d', 'i', 's', 't')},
    {16, MakeFourCC('d', 'i', 'd', 'c')}, {CONTENT_THUMBNAILS, MakeFourCC('d', 'i', 't', 'n')},
    {22, MakeFourCC('d', 'i', 'l', 't')}, {25, MakeFourCC('d', 'i', 'f', 'l')},
    {28, MakeFourCC('d', 'i', 'm', 't')}, {30, MakeFourCC('d', 'i', 'p', 's')},
    {37, MakeFourCC('d', 'i', 't', 'b')},
};

} // namespace

FOURCC ContentTagOfKind(uint32_t kind)
{
    for (const KINDTAG& pair : kKindTags) {
        if (pair.kind == kind) return pair.tag;
    }
    return 0;
}

uint32_t ContentKindOfTag(FOURCC tag)
{
    for (const KINDTAG& pair : kKindTags) {
        if (pair.tag == tag) return pair.kind;
    }
    // CONTENT_RAW has no row itself: 9 gives tag 0, and 0 ends up here again.
    return CONTENT_RAW;
}
