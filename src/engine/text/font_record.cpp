// Fonts as the platform wants them described, and the face that stands in for missing ones.
#include "engine/text/font_record.h"

#include "engine/text/window_font.h"
#include "geometry/points/rounding.h"

#include <array>
#include <cstring>

namespace
{

// Converts between the engine's font record and the platform's, and keeps the face used for
// missing ones. A vertical font is a flag in the engine but an "@" before the name on the
// platform, so both conversions go through FontSetVerticalPrefix. Whether a character set is
// double-byte is asked of the platform once and then remembered.
constexpr uint32_t kDoubleByte = 0x1; // of GetFontLanguageInfo

struct DEFAULTFACE {
    char face[FONTREC::kFaceSize] = "Arial";
    uint8_t charSet = ANSI_CHARSET;
};
constinit DEFAULTFACE defaultFace; // set when the first static object starts the engine

LOGFONTA DescribeFace(const char* face, uint8_t charSet)
{
    LOGFONTA font{};
    font.lfCharSet = charSet;
    // Cuts longer names to 31 characters and a NUL; the record was zeroed, so the bytes behind
    // stay 0.
    lstrcpynA(font.lfFaceName, face, sizeof font.lfFaceName);
    return font;
}

} // namespace

LOGFONTA FontRecToLogFont(const FONTREC& font)
{
    LOGFONTA record = DescribeFace(font.face, font.charSet);
    // Height 12 becomes -12. Negating in 64 bits keeps the lowest 32-bit value from overflowing.
    record.lfHeight = GeoSaturate(-int64_t(font.height)); // below 0: the em's
    record.lfWidth = font.width;
    // Through int16_t, a stored 65436 comes out as -100, the value FontRecFromLogFont had put in.
    record.lfEscapement = record.lfOrientation = int16_t(font.escapement);
    record.lfWeight = font.weight;
    record.lfItalic = (font.flags & FONT_ITALIC) != 0;
    record.lfUnderline = (font.flags & FONT_UNDERLINE) != 0;
    record.lfStrikeOut = (font.flags & FONT_STRIKEOUT) != 0;
    FontSetVerticalPrefix(record.lfFaceName, font.charSet, font.flags & FONT_VERTICAL);
    return record;
}

FONTREC FontRecFromLogFont(const LOGFONTA& source)
{
    FONTREC font;
    font.width = source.lfWidth;
    // The sign is kept, so a record made by FontRecToLogFont from height 12 comes back with -12.
    font.height = source.lfHeight;
    font.weight = uint16_t(source.lfWeight);
    font.escapement = uint16_t(source.lfEscapement);
    font.charSet = source.lfCharSet;
    font.flags = (source.lfItalic ? FONT_ITALIC : 0) | (source.lfUnderline ? FONT_UNDERLINE : 0) |
                 (source.lfStrikeOut ? FONT_STRIKEOUT : 0);
    lstrcpynA(font.face, source.lfFaceName, FONTREC::kFaceSize);
    if (FontSetVerticalPrefix(font.face, font.charSet, false)) font.flags |= FONT_VERTICAL;
    return font;
}

bool FontSetVerticalPrefix(char (&face)[FONTREC::kFaceSize], uint8_t charSet, bool vertical)
{
    // 30 bytes move either way. A name of 31 characters loses its last one to the "@".
    constexpr size_t kept = FONTREC::kFaceSize - 2; // one byte for the "@", one for the NUL
    const bool hasPrefix = face[0] == '@';
    if (vertical && !hasPrefix && TxtIsDbcsCharset(charSet)) {
        std::memmove(face + 1, face, kept);
        face[0] = '@';
    } else if (!vertical && hasPrefix) {
        std::memmove(face, face + 1, kept);
        face[kept] = 0;
    } else {
        return false;
    }
    face[kept + 1] = 0;
    return true;
}

bool TxtIsDbcsCharset(int32_t charSet)
{
    enum ANSWER : uint8_t { NOT_ASKED, SINGLE_BYTE, DOUBLE_BYTE };
    static constinit std::array<ANSWER, 257> answers{};
    if (charSet < 0 || charSet >= int32_t(answers.size())) return false;
    // An answer holds until the program ends, also the single-byte one given when no font could be
    // made.
    ANSWER& answer = answers[size_t(charSet)];
    if (answer == NOT_ASKED) {
        const CWindowFont font(GetDesktopWindow(), DescribeFace("", uint8_t(charSet)));
        const bool isDouble = font.GetDC() && GetFontLanguageInfo(font.GetDC()) & kDoubleByte;
        answer = isDouble ? DOUBLE_BYTE : SINGLE_BYTE;
    }
    return answer == DOUBLE_BYTE;
}

// The platform finds a face for every name, so that a font which can be made exists.
bool FontFaceExists(const LOGFONTA& font)
{
    return CWindowFont(nullptr, font).GetDC() != nullptr;
}

void FontSetDefaultFace(const std::string& face)
{
    if (face.empty()) {
        // Without a name the face goes back to "Arial", but the character set found earlier stays.
        defaultFace = {.charSet = defaultFace.charSet};
        return;
    }
    const LOGFONTA record = DescribeFace(face.c_str(), DEFAULT_CHARSET);
    const CWindowFont font(nullptr, record);
    TEXTMETRICA metrics;
    // Reset before the check, so a face that can't be measured leaves "Arial" with ANSI_CHARSET.
    defaultFace = {};
    if (!font.GetDC() || !GetTextMetricsA(font.GetDC(), &metrics)) return;
    std::memcpy(defaultFace.face, record.lfFaceName, sizeof defaultFace.face);
    // The font was asked for with DEFAULT_CHARSET; the metrics tell which set it really got.
    defaultFace.charSet = metrics.tmCharSet;
}

void FontUseDefaultFace(FONTREC& font)
{
    std::memcpy(font.face, defaultFace.face, sizeof font.face);
    // A Russian text stays one: the other sets tell what bytes mean in every face.
    if (font.charSet <= SYMBOL_CHARSET) font.charSet = defaultFace.charSet;
    // The old technology belonged to the face that was just replaced.
    font.technology = FONTTECH_UNKNOWN;
}
