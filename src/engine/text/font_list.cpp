// Faces are found by their exact names, case included.
#include "engine/text/font_list.h"

#include <algorithm>
#include <cstring>

namespace
{

enum : uint32_t { RASTER_FONTTYPE = 1, DEVICE_FONTTYPE = 2 };

FONTTECH TechnologyOf(uint32_t fontType)
{
    if (fontType & TRUETYPE_FONTTYPE) return FONTTECH_TRUETYPE;
    return fontType & (RASTER_FONTTYPE | DEVICE_FONTTYPE) ? FONTTECH_RASTER : FONTTECH_VECTOR;
}

int FontListEnumProc(const ENUMLOGFONTA* font, const NEWTEXTMETRICA*, uint32_t fontType,
                     LPARAM value)
{
    const char* face = font->elfLogFont.lfFaceName;
    if (face[0] == '@') return true; // the vertical form of a face that is listed itself
    FONTLISTENTRY entry{{}, TechnologyOf(fontType)};
    lstrcpynA(entry.face, face, sizeof entry.face);
    reinterpret_cast<FONTLIST*>(value)->entries.push_back(entry);
    return true;
}

} // namespace

FONTLIST GreEnumScreenFonts(HDC screen)
{
    FONTLIST list;
    EnumFontFamiliesA(screen, nullptr, FontListEnumProc, reinterpret_cast<LPARAM>(&list));
    return list;
}

FONTTECH FontListFind(const FONTLIST& list, const char* face)
{
    const auto found = std::ranges::find_if(list.entries, [face](const FONTLISTENTRY& entry) {
        return std::strcmp(entry.face, face) == 0;
    });
    return found == list.entries.end() ? FONTTECH_UNKNOWN : found->technology;
}
