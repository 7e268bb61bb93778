// The engine's font description and text metrics, copied by value.
#pragma once

#include "platform/platform.h"

#include <cstdint>
#include <cstring>
#include <memory>
#include <string>

class CChunkStream;
class CDocStream;

enum FONTFLAG : uint16_t {
    FONT_ITALIC = 0x1,
    FONT_UNDERLINE = 0x2,
    FONT_STRIKEOUT = 0x4,
    FONT_VERTICAL = 0x8 // the vertical form of a double-byte face
};
enum FONTTECH : uint32_t {
    FONTTECH_UNKNOWN = 0,
    FONTTECH_TRUETYPE = 1,
    FONTTECH_MANAGED = 2,
    FONTTECH_VECTOR = 3,
    FONTTECH_RASTER = 4
};

struct FONTREC {
    static constexpr size_t kFaceSize = 32; // with the NUL that is always there

    int32_t width = 0;  // average character width; 0: natural
    int32_t height = 0; // of the em; 0: nothing can be drawn
    uint16_t weight = 400;
    uint16_t escapement = 0; // tenths of a degree, counter-clockwise
    uint8_t charSet = 0;
    uint16_t flags = 0;        // FONTFLAG
    char face[kFaceSize] = {}; // every byte after the NUL is 0
    uint32_t technology = FONTTECH_UNKNOWN;

    bool operator==(const FONTREC& other) const
    {
        return width == other.width && height == other.height && weight == other.weight &&
               escapement == other.escapement && charSet == other.charSet && flags == other.flags &&
               technology == other.technology && std::memcmp(face, other.face, kFaceSize) == 0;
    }
};

// The record form makes a new font, which starts as the engine's system font.
bool FontReadRecord(CDocStream& stream, std::unique_ptr<FONTREC>& font);
bool FontWriteRecord(const FONTREC& font, CDocStream& stream);
uint32_t FontGetChunkSize();
bool FontReadChunk(FONTREC& font, CChunkStream& stream);
bool FontWriteChunk(const FONTREC& font, CChunkStream& stream);

enum TEXTMETRICFLAG : uint32_t {
    METRIC_ITALIC = 0x1,
    METRIC_UNDERLINED = 0x2,
    METRIC_STRUCK_OUT = 0x4,
    METRIC_PITCH_BIT = 0x8,
    METRIC_VECTOR = 0x10,
    METRIC_TRUETYPE = 0x20,
    METRIC_DEVICE = 0x40,
    METRIC_MANAGED = 0x80
};
struct GRETEXTMETRIC {
    int32_t height = 0, ascent = 0, descent = 0, internalLeading = 0, externalLeading = 0;
    int32_t averageWidth = 0, maximumWidth = 0, weight = 0;
    uint32_t flags = 0; // TEXTMETRICFLAG
    uint8_t family = 0;
    uint8_t firstCharacter = 0, lastCharacter = 0, defaultCharacter = 0, breakCharacter = 0;
    uint8_t charSet = 0;
    int32_t overhang = 0, digitizedAspectX = 0, digitizedAspectY = 0;
    uint32_t trueTypeFlags = 0, emSize = 0, cellHeight = 0, fontAverageWidth = 0;
};

// The record that fonts are made from: every byte after the face's NUL is 0. Its height is that of
// the em.
LOGFONTA FontRecToLogFont(const FONTREC& font);

// Vertical forms of double-byte faces have an "@" before their name. Puts it there or takes it
// away; false: the name was right already.
bool FontSetVerticalPrefix(char (&face)[FONTREC::kFaceSize], uint8_t charSet, bool vertical);
bool TxtIsDbcsCharset(int32_t charSet); // whether its fonts have letters of two bytes
bool FontFaceExists(const LOGFONTA& font);

// What is drawn in place of faces that nobody has: "Arial" without a name. Set by the engine's
// start.
void FontSetDefaultFace(const std::string& face);
void FontUseDefaultFace(FONTREC& font);
