#include "import/metafile/metafile_converter.h"

#include "import/metafile/metafile_reader.h"
#include "import/node_converter.h"
#include "model/symbols/group_symbol.h"

#include <algorithm>

CSymbolRef ImpConvertMetafile(HMETAFILE metafile, SIZE extents, SIZE size)
{
    constexpr double kSize = 480.0 / 2540; // objects come as if a unit were 1/480 inch
    std::vector<LOGFONTA> fonts;
    std::vector<IMPNODE> nodes;
    if (!ImpReadMetafile(metafile, extents, size, fonts, nodes)) return {};
    OLDERTABLES tables;
    for (const LOGFONTA& font : fonts) {
        const char* const face = font.lfFaceName;
        tables.fonts.push_back(
            {{face, std::find(face, face + sizeof font.lfFaceName, 0)}, font.lfCharSet, true});
    }
    const auto group = MakeRef<CGroupSymbol>();
    CNodeConverter(tables).ConvertAll(nodes, group->children);
    group->Scale({0, 0}, kSize, kSize);
    return group;
}
