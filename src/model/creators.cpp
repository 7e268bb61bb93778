// Which codes of files the drawing model answers for.
#include "model/creators.h"

#include "model/arrowheads/custom_arrowheads.h"
#include "model/contents/metafile_picture.h"
#include "model/pages/page.h"
#include "model/thumbnails/thumbnail_set.h"
#include "storage/services/hook_registry.h"

namespace
{

std::unique_ptr<CContentObject> CreatePages(CDocStream&, uint32_t)
{
    return std::make_unique<CPageContainer>();
}

CRefObject* CreateMetafilePicture(CDocStream&)
{
    return new CMetafilePicture;
}

std::unique_ptr<CContentObject> CreateThumbnails(CDocStream&, uint32_t)
{
    return std::make_unique<CThumbnailSet>();
}

std::unique_ptr<CLineEndStyle> CreateArrowheads(CChunkStream& stream)
{
    auto arrowheads = std::make_unique<CCustomArrowheads>();
    if (!arrowheads->ReadChunk(stream)) return nullptr;
    return arrowheads;
}

} // namespace

void SymRegisterCreators(HOOKCONTEXT& context)
{
    HookRegisterInContext<ContentCreator>(context, HOOK_PAGES_CREATE_CHUNK, CreatePages);
    HookRegisterInContext<ContentCreator>(context, HOOK_PAGES_CREATE_RECORD, CreatePages);
    HookRegisterInContext<ContentCreator>(context, HOOK_THUMBNAILS_CREATE, CreateThumbnails);
    HookRegisterInContext<ContentCreator>(context, HOOK_THUMBNAILS_CREATE_RECORD, CreateThumbnails);
    HookRegisterInContext<LineEndCreator>(context, HOOK_ARROWHEADS_CREATE, CreateArrowheads);
    HookRegisterInContext<ObjectCreator>(context, HOOK_METAFILE_CREATE_CHUNK,
                                         CreateMetafilePicture);
    HookRegisterInContext<ObjectCreator>(context, HOOK_METAFILE_CREATE_RECORD,
                                         CreateMetafilePicture);
}
