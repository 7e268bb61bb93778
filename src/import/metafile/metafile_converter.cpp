/*
 * Reads a metafile into nodes, joins icons with their masks if the use asks for it, and converts
 * the nodes into one group. Joining must come before the conversion, because it works on the
 * images of neighbouring nodes.
 */
#include "import/metafile/metafile_converter.h"

#include "import/metafile/icon_mask.h"
#include "import/metafile/metafile_reader.h"
#include "import/node_converter.h"
#include "model/symbol_makers.h"
#include "model/symbols/group_symbol.h"

#include <algorithm>

namespace
{

void JoinMasks(std::vector<IMPNODE>& nodes)
{
    for (size_t i = 0; i < nodes.size(); ++i) {
        JoinMasks(nodes[i].children);
        // The mask stays in the list without its image, so that the indexes still fit.
        if (i > 0 && ImpTakeMask(nodes[i - 1], nodes[i])) nodes[i - 1].image = {};
    }
}

} // namespace

CSymbolRef ImpConvertMetafile(HMETAFILE metafile, SIZE extents, SIZE size, uint32_t use)
{
    constexpr double kSize = 480.0 / 2540; // objects come as if a unit were 1/480 inch
    std::vector<LOGFONTA> fonts;
    std::vector<IMPNODE> nodes;
    if (!ImpReadMetafile(metafile, extents, size, fonts, nodes, use)) return {};
    if (use & METAFILE_IN_PIECES) JoinMasks(nodes);
    OLDERTABLES tables;
    for (const LOGFONTA& font : fonts) {
        const char* const face = font.lfFaceName;
        // A name that fills its field has no zero at the end.
        tables.fonts.push_back(
            {{face, std::find(face, face + sizeof font.lfFaceName, 0)}, font.lfCharSet, true});
    }
    const auto group = MakeRef<CGroupSymbol>();
    CNodeConverter(tables).ConvertAll(nodes, group->children);
    group->Scale({0, 0}, kSize, kSize);
    return group;
}
