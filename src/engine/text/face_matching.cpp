// The first installed family that fits is taken.
#include "engine/text/face_matching.h"

#include "engine/text/window_font.h"
#include "geometry/points/function_ref.h"

#include <cstring>

namespace
{

// Looks for installed faces by enumerating families through a callback. The lookups for a family
// and for a fallback each build a test, and FindFace runs it over the families and copies the
// first name that passes. FontMatchLogFont is the way in for a whole record: it fills a missing
// face, lets the platform realise the font, and reads back what was really chosen.
constexpr uint8_t kPitchBits = 0x0F, kFamilyBits = 0xF0;

using FaceTest = FunctionRef<bool(const LOGFONTA& installed, bool hasOutlines)>;

struct FACESEARCH {
    FaceTest fits;
    char (&face)[FONTREC::kFaceSize];
    bool found = false;
};

int TryFace(const ENUMLOGFONTA* font, const NEWTEXTMETRICA*, uint32_t fontType, LPARAM value)
{
    FACESEARCH& search = *reinterpret_cast<FACESEARCH*>(value);
    const LOGFONTA& installed = font->elfLogFont;
    // True asks the platform for the next family, false ends the enumeration, so the first fit
    // wins.
    if (!search.fits(installed, fontType & TRUETYPE_FONTTYPE)) return true;
    std::memcpy(search.face, installed.lfFaceName, sizeof search.face);
    search.found = true;
    return false;
}

bool FindFace(HWND window, char (&face)[FONTREC::kFaceSize], FaceTest fits)
{
    // The search lives on this stack frame, which is enough because the enumeration is over before
    // the call returns.
    FACESEARCH search{fits, face};
    const HDC dc = GetDC(window);
    EnumFontFamiliesA(dc, nullptr, TryFace, reinterpret_cast<LPARAM>(&search));
    ReleaseDC(window, dc);
    return search.found;
}

// A pitch or a family of 0 fits every one.
bool FitsPitchAndFamily(uint8_t installed, uint8_t wanted)
{
    // Wanted 0x31 needs both 0x01 and 0x30 in the installed font; wanted 0x30 leaves the pitch
    // open.
    const auto fits = [=](uint8_t bits) {
        return !(wanted & bits) || (wanted & bits) == (installed & bits);
    };
    return fits(kPitchBits) && fits(kFamilyBits);
}

} // namespace

bool FontMatchLogFont(HWND window, LOGFONTA& font)
{
    if (font.lfPitchAndFamily && !font.lfFaceName[0])
        FontFaceForFamily(font.lfPitchAndFamily, font.lfCharSet, font.lfFaceName);
    const CWindowFont shown(window, font);
    TEXTMETRICA metrics;
    if (!window || !shown.GetDC() || !GetTextMetricsA(shown.GetDC(), &metrics))
        return FontFaceFallback(window, font);

    // GetTextFaceA writes only the name and its NUL; clearing first keeps the bytes after it 0.
    std::memset(font.lfFaceName, 0, sizeof font.lfFaceName);
    GetTextFaceA(shown.GetDC(), sizeof font.lfFaceName, font.lfFaceName);
    font.lfHeight = metrics.tmHeight;
    font.lfWidth = metrics.tmAveCharWidth;
    font.lfWeight = metrics.tmWeight;
    font.lfItalic = metrics.tmItalic;
    font.lfUnderline = metrics.tmUnderlined;
    font.lfStrikeOut = metrics.tmStruckOut;
    font.lfPitchAndFamily = metrics.tmPitchAndFamily;
    font.lfCharSet = metrics.tmCharSet;
    return true;
}

bool FontFaceForFamily(uint8_t pitchAndFamily, uint8_t charSet, char (&face)[FONTREC::kFaceSize])
{
    const uint8_t wantedSet = charSet ? charSet : FontSystemCharset();
    const auto find = [&](uint8_t wanted, bool withOutlines) {
        return FindFace(nullptr, face, [=](const LOGFONTA& installed, bool hasOutlines) {
            return (hasOutlines || !withOutlines) && installed.lfCharSet == wantedSet &&
                   FitsPitchAndFamily(installed.lfPitchAndFamily, wanted);
        });
    };
    // FindFace writes only on success, so the face stays empty if all three passes fail.
    std::memset(face, 0, sizeof face);
    // Each pass asks for less: first pitch and family are dropped, then the need for outlines. The
    // character set is never given up.
    return find(pitchAndFamily, true) || find(0, true) || find(0, false);
}

bool FontFaceFallback(HWND window, LOGFONTA& font)
{
    const uint8_t charSet = font.lfCharSet, pitchAndFamily = font.lfPitchAndFamily;
    return FindFace(window, font.lfFaceName, [=](const LOGFONTA& installed, bool hasOutlines) {
        return hasOutlines && installed.lfCharSet == charSet &&
               installed.lfPitchAndFamily == pitchAndFamily;
    });
}

uint8_t FontSystemCharset()
{
    LOGFONTA system{};
    GetObjectA(GetStockObject(SYSTEM_FONT), sizeof system, &system);
    return system.lfCharSet;
}
