// Faces are found by their exact names, case included.
#include "engine/text/font_list.h"

#include "engine/text/text_measure.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace
{

// Turns the platform's font enumeration into entries of the engine. FontEnumFamilies passes each
// one to a visitor as it comes, and GreEnumScreenFonts collects them into a sorted list, which
// FontListFind then searches by face.
enum : uint32_t { RASTER_FONTTYPE = 1, DEVICE_FONTTYPE = 2 };

FONTTECH TechnologyOf(uint32_t fontType)
{
    // Outlines win over the other bits: 4 or 6 gives TrueType, 1 or 2 raster, and 0 vector.
    if (fontType & TRUETYPE_FONTTYPE) return FONTTECH_TRUETYPE;
    return fontType & (RASTER_FONTTYPE | DEVICE_FONTTYPE) ? FONTTECH_RASTER : FONTTECH_VECTOR;
}

int FontListEnumProc(const ENUMLOGFONTA* font, const NEWTEXTMETRICA* metrics, uint32_t fontType,
                     LPARAM value)
{
    FONTLISTENTRY entry{
        FontRecFromLogFont(font->elfLogFont), {}, {}, GreConvertMetrics(metrics->tm)};
    entry.font.technology = TechnologyOf(fontType);
    if (fontType & TRUETYPE_FONTTYPE) {
        entry.fullName = font->elfFullName;
        entry.style = font->elfStyle;
    }
    entry.metrics.trueTypeFlags = metrics->ntmFlags;
    entry.metrics.emSize = metrics->ntmSizeEM;
    entry.metrics.cellHeight = metrics->ntmCellHeight;
    entry.metrics.fontAverageWidth = metrics->ntmAvgWidth;
    // The visitor's answer goes straight back to the platform, so false stops the enumeration and
    // becomes its result.
    return (*reinterpret_cast<FontVisitor*>(value))(entry);
}

} // namespace

bool FontEnumFamilies(HDC dc, const char* face, FontVisitor visit)
{
    return EnumFontFamiliesA(dc, face, FontListEnumProc, reinterpret_cast<LPARAM>(&visit)) != 0;
}

FONTLIST GreEnumScreenFonts(HDC screen)
{
    FONTLIST list;
    const bool isWhole = FontEnumFamilies(screen, nullptr, [&list](const FONTLISTENTRY& entry) {
        const bool isListedItself = entry.font.flags & FONT_VERTICAL; // without its "@"
        if (!isListedItself) list.entries.push_back(entry);
        return true;
    });
    // The visitor above always answers true, so a false result can only mean that the enumeration
    // itself failed.
    if (!isWhole) throw std::bad_alloc();
    // TrueType comes first, and equal technologies keep the platform's order. FontListFind takes
    // the first match, so a name that exists in two technologies counts as the lower one.
    std::ranges::stable_sort(list.entries, {},
                             [](const FONTLISTENTRY& entry) { return entry.font.technology; });
    return list;
}

FONTTECH FontListFind(const FONTLIST& list, const char* face)
{
    const auto found = std::ranges::find_if(list.entries, [face](const FONTLISTENTRY& entry) {
        return std::strcmp(entry.font.face, face) == 0;
    });
    return found == list.entries.end() ? FONTTECH_UNKNOWN : FONTTECH(found->font.technology);
}
