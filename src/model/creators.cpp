// Which codes of files the drawing model answers for.
#include "model/creators.h"

#include "model/arrowheads/custom_arrowheads.h"
#include "model/contents/metafile_picture.h"
#include "model/pages/page.h"
#include "model/thumbnails/thumbnail_set.h"
#include "model/tiles/tiled_fill.h"
#include "storage/services/hook_registry.h"

namespace
{

// Hands out an empty container and leaves the stream untouched, which is why one function can
// serve both the chunk and the record code.
std::unique_ptr<CContentObject> CreatePages(CDocStream&, uint32_t)
{
    return std::make_unique<CPageContainer>();
}

CObjectRef CreateMetafilePicture(CDocStream&)
{
    return MakeRef<CMetafilePicture>();
}

std::unique_ptr<CContentObject> CreateThumbnails(CDocStream&, uint32_t)
{
    return std::make_unique<CThumbnailSet>();
}

// Unlike the creators above, this one reads the style at once, and only in the chunk form. When
// reading fails the half-read style is destroyed and the caller gets null. Class has to derive
// from Style, as the result is handed on as a pointer to the base.
template <class Style, class Class> std::unique_ptr<Style> CreateStyle(CChunkStream& stream)
{
    auto style = std::make_unique<Class>();
    if (!style->ReadChunk(stream)) return nullptr;
    return style;
}

} // namespace

// Ties each code to a creator in the given context. Pages, thumbnails and metafile pictures have
// two codes with the same creator, whereas the two styles have one each.
void SymRegisterCreators(HOOKCONTEXT& context)
{
    HookRegisterInContext<ContentCreator>(context, HOOK_PAGES_CREATE_CHUNK, CreatePages);
    HookRegisterInContext<ContentCreator>(context, HOOK_PAGES_CREATE_RECORD, CreatePages);
    HookRegisterInContext<ContentCreator>(context, HOOK_THUMBNAILS_CREATE, CreateThumbnails);
    HookRegisterInContext<ContentCreator>(context, HOOK_THUMBNAILS_CREATE_RECORD, CreateThumbnails);
    HookRegisterInContext<LineEndCreator>(context, HOOK_ARROWHEADS_CREATE,
                                          CreateStyle<CLineEndStyle, CCustomArrowheads>);
    HookRegisterInContext<FillCreator>(context, HOOK_TILEDFILL_CREATE,
                                       CreateStyle<CFillStyle, CTiledFill>);
    HookRegisterInContext<ObjectCreator>(context, HOOK_METAFILE_CREATE_CHUNK,
                                         CreateMetafilePicture);
    HookRegisterInContext<ObjectCreator>(context, HOOK_METAFILE_CREATE_RECORD,
                                         CreateMetafilePicture);
}
