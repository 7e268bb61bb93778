// Which codes of files the drawing model answers for.
#include "model/creators.h"

#include "model/contents/metafile_picture.h"
#include "model/pages/page.h"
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

} // namespace

void SymRegisterCreators(HOOKCONTEXT& context)
{
    HookRegisterInContext<ContentCreator>(context, HOOK_PAGES_CREATE_CHUNK, CreatePages);
    HookRegisterInContext<ContentCreator>(context, HOOK_PAGES_CREATE_RECORD, CreatePages);
    HookRegisterInContext<ObjectCreator>(context, HOOK_METAFILE_CREATE_CHUNK,
                                         CreateMetafilePicture);
    HookRegisterInContext<ObjectCreator>(context, HOOK_METAFILE_CREATE_RECORD,
                                         CreateMetafilePicture);
}
