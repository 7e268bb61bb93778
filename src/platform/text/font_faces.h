// Installed fonts: the families under the names that find them, and their faces. A face's
// measures are read straight from its file; FreeType opens the file when a letter is first needed.
#pragma once

#include "platform/platform.h"

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <new>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include <ft2build.h>
#include FT_FREETYPE_H

// In font units. Ascent and descent are those of the cell (winAscent, winDescent).
struct FaceMeasures {
    int unitsPerEm = 1000;
    int ascent = 800, descent = 200;
    int externalLeading = 0;
    int averageWidth = 500, maximumWidth = 1000;
    int underlineTop = -100, underlineSize = 50; // top edges, above the baseline
    int strikeoutTop = 250, strikeoutSize = 50;
    uint8_t family = FF_SWISS; // FF_ROMAN, FF_SWISS or FF_MODERN
};

// What a face has for a character, and how far that takes a line, in font units.
struct FaceLetter {
    uint32_t glyph = 0; // 0: the missing one
    int advance = 0;
    char32_t code = 0; // in Unicode
};

// What the hints of a face make of a small size, in pixels.
struct SmallHints {
    bool hasThinStems;         // one pixel wide
    int digitLeft, digitRight; // where a zero begins, and where the next one does
};

// One style of a family.
class FontFace
{
public:
    std::string path;
    int index = 0; // within the file
    int weight = FW_NORMAL;
    int stretch = 100; // percent of the normal width
    bool isItalic = false;
    bool isFixed = false;
    bool isSymbol = false;        // has signs in place of letters: at 0xF000 + byte,
    bool isUnicodeSymbol = false; // or where Unicode has those of the font Symbol
    int averageWidth = 0;         // in 1/1000 em; 0: as its file counts it
    bool isStandIn = false;       // of a base family, which counts the average of small letters
    std::shared_ptr<FontFace> otherSigns;                // has those that such a face lacks
    std::map<std::array<int, 3>, SmallHints> smallHints; // see glyph_shapes.cpp; needs FontLock
    std::optional<int> looseStem;                        // see stem_fitting.cpp; likewise

    // Callers hold FontLock, also while they use the open face: FreeType serves one thread at a
    // time.
    const FaceMeasures& Measures();
    FT_Face Open(); // null when the file is gone
    // Characters are numbered by their byte, pairs by lead x 256 + trail.
    FaceLetter FindLetter(uint32_t character, uint8_t characterSet);
    const std::array<FaceLetter, 256>& SingleLetters(uint8_t characterSet);

private:
    std::optional<FaceMeasures> measures;
    // By the code page of the system and the character sets that have another.
    std::map<std::pair<int, uint8_t>, std::array<FaceLetter, 256>> singleLetters;
    std::optional<FT_Face> open;
};

struct FontFamily {
    std::string name; // at most 31 bytes, as a LOGFONTA holds it
    std::vector<std::shared_ptr<FontFace>> faces;

    // The nearest style: what is asked for and missing can be made, what is there can't be undone.
    FontFace& Face(int weight, bool italic) const;
};

// Sorted by name. Read once: fonts installed later are not seen. Only as long as there are none,
// they are looked for again, at most once a second.
const std::vector<FontFamily>& FontFamilies();

// The family of that name, without case and leading "@", or for some names another one whose
// letters are as wide; null when there is none.
const FontFamily* FindFontFamily(const char* name);

// The same, or else Courier New for a fixed pitch, Times New Roman for the roman family, Arial for
// all others; null only where no font is installed.
const FontFamily* MatchFontFamily(const char* name, uint8_t pitchAndFamily);

// One with Japanese letters, where such a font is installed, else any other. Some font is; callers
// hold FontLock.
const FontFamily& FindJapaneseFamily(bool hasSerifs);

std::mutex& FontLock();
FT_Library OpenFreeType(); // the one of all faces; callers hold FontLock

// Throws where memory is short: FreeType would leave out parts of itself for good, or crash in a
// font's program.
void CheckRoomForFreeType();

// A glyph that there was no memory for is no blank one: the next call tries again.
inline bool Succeeds(FT_Error error)
{
    if (error == FT_Err_Out_Of_Memory) throw std::bad_alloc();
    return error == 0;
}

constexpr bool IsBold(int weight)
{
    return weight > 550;
}
