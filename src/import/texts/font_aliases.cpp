/*
 * Builds the font record for an entry in an older drawing's font table, with the face, height and
 * line shift that the installation's settings may change. ImpMakeFontRecord looks up the
 * adjustment by the face that the drawing names, and only afterwards swaps that face for its
 * alias. Both settings sections are read at first use and then kept, so later changes to them
 * aren't seen.
 */
#include "import/texts/font_aliases.h"

#include "import/nodes/import_node.h"
#include "storage/services/number_format.h"
#include "storage/services/settings.h"

#include <algorithm>
#include <map>

namespace
{

struct ADJUSTMENT {
    double factor = 1, shift = 0;
};

// Both sections are read once, and stay as long as the library.
std::optional<std::map<std::string, std::string>> aliases;
std::optional<std::map<std::string, ADJUSTMENT>> adjustments;

const std::map<std::string, std::string>& GetAliases()
{
    if (aliases) return *aliases;
    constexpr const char* section = "Qvx Font Aliases";
    std::map<std::string, std::string> found;
    for (const std::string& face : CSettings::GetValueNames(section)) {
        found[face] = CSettings::GetString(section, face.c_str());
    }
    return aliases.emplace(std::move(found));
}

// By face and style: a factor of the height, and perhaps a comma and a shift.
const std::map<std::string, ADJUSTMENT>& GetAdjustments()
{
    if (adjustments) return *adjustments;
    constexpr const char* section = "Qvx Font Adjust";
    std::map<std::string, ADJUSTMENT> found;
    for (const std::string& name : CSettings::GetValueNames(section)) {
        const std::string text = CSettings::GetString(section, name.c_str());
        // Makes the entry before the text is looked at, so an empty value still leaves a factor of
        // 1 and a shift of 0.
        ADJUSTMENT& adjustment = found[name];
        if (text.empty()) continue;
        adjustment.factor = FmtParseNumber(text);
        const size_t comma = text.find(',');
        if (comma != std::string::npos) adjustment.shift = FmtParseNumber(&text[comma + 1]);
    }
    return adjustments.emplace(std::move(found));
}

ADJUSTMENT FindAdjustment(const std::string& face, uint8_t style)
{
    constexpr char kAdjustedFace = '\xB7'; // their first letter
    if (face[0] != kAdjustedFace) return {};
    std::string name = face;
    // Bold comes before italic, so a face with both is looked up with " Bold Italic" at its end.
    // Without that exact name there is no adjustment: the plain face isn't tried instead.
    if (style & NODE_BOLD) name += " Bold";
    if (style & NODE_ITALIC) name += " Italic";
    const auto found = GetAdjustments().find(name);
    return found == GetAdjustments().end() ? ADJUSTMENT() : found->second;
}

} // namespace

std::optional<IMPORTEDFONT> ImpMakeFontRecord(const OLDERTABLES& tables, int32_t font,
                                              int32_t height, uint8_t style, int16_t escapement)
{
    constexpr uint16_t kBold = 700;
    // A negative number means no font and gives nothing, while a number past the end of the table
    // gives a record without a face, at the height asked for.
    if (font < 0) return std::nullopt;
    IMPORTEDFONT made;
    FONTREC& record = made.record;
    record.height = height;
    record.escapement = uint16_t(escapement);
    if (style & NODE_BOLD) record.weight = kBold;
    record.flags = uint16_t((style & NODE_ITALIC ? FONT_ITALIC : 0) |
                            (style & NODE_UNDERLINE ? FONT_UNDERLINE : 0) |
                            (style & NODE_STRIKEOUT ? FONT_STRIKEOUT : 0));
    if (size_t(font) >= tables.fonts.size() || tables.fonts[size_t(font)].face.empty()) return made;

    const OLDERFONT& entry = tables.fonts[size_t(font)];
    const ADJUSTMENT adjustment = FindAdjustment(entry.face, style);
    record.height = GeoTruncate(adjustment.factor * height);
    made.shift = adjustment.shift;
    const auto alias = GetAliases().find(entry.face);
    const std::string& face = alias == GetAliases().end() ? entry.face : alias->second;
    // The last place of the field is never written, however long the face is.
    std::copy_n(face.begin(), std::min(face.size(), FONTREC::kFaceSize - 1), record.face);
    record.charSet = entry.charSet;
    if (entry.isOutlined) record.technology = FONTTECH_TRUETYPE;
    return made;
}
