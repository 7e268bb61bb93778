// The engine's font description, copied by value.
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

enum FONTCLASS : uint32_t { FONT_TRUETYPE = 0, FONT_MANAGED = 1, FONT_GDI = 2, FONT_DEVICE = 3 };
enum TEXTROUTE : uint32_t { // how texts in a selected font are drawn
    TEXT_NOT_SELECTED = 0,
    TEXT_BY_DEVICE = 1,
    TEXT_AS_OUTLINES = 2,
    TEXT_NOTHING = 3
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

// The record that fonts are made from: every byte after the face's NUL is 0. Its height is that of
// the em.
LOGFONTA FontRecToLogFont(const FONTREC& font);
FONTREC FontRecFromLogFont(const LOGFONTA& source); // as wide and high as the record says

// Vertical forms of double-byte faces have an "@" before their name. Puts it there or takes it
// away; false: the name was right already.
bool FontSetVerticalPrefix(char (&face)[FONTREC::kFaceSize], uint8_t charSet, bool vertical);
bool TxtIsDbcsCharset(int32_t charSet); // whether its fonts have letters of two bytes
bool FontFaceExists(const LOGFONTA& font);

// What is drawn in place of faces that nobody has: "Arial" without a name. Set by the engine's
// start.
void FontSetDefaultFace(const std::string& face);
void FontUseDefaultFace(FONTREC& font);
