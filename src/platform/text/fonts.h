// A font as a context shows it: its face, its sizes in pixels, and the letters met so far.
#pragma once

#include "platform/device/device_context.h"
#include "platform/text/glyph_shapes.h"

#include <array>
#include <atomic>
#include <memory>
#include <span>
#include <unordered_map>

// What a record asks for of a face with these measures, in pixels.
struct FontSizes {
    FontSizes(const LOGFONTA& record, const FaceMeasures& measures);

    int em, ascent, descent;
    int averageWidth, maximumWidth;
    double widthScale; // against the natural width

    int Height() const { return ascent + descent; }
};

// The average width of the record's letters as their face has them, whatever width it asks for; 0
// where no font is installed. Callers hold FontLock.
int NaturalWidth(const LOGFONTA& record);

struct FontLetter {
    uint32_t glyph = 0;
    int advance = 0;
    char32_t code = 0;
    bool isElsewhere = false; // in the font's otherFace
    bool standsUp = false;    // a pair of a face with a leading "@"
    // Each is made when it is first drawn; from then on every thread reads it without a lock.
    std::atomic<const GlyphImage*> images = nullptr;

    const GlyphImage* FindImage(GlyphShift shift) const
    {
        const GlyphImage* image = images.load(std::memory_order_acquire);
        while (image && image->shift != shift) {
            image = image->next;
        }
        return image;
    }
};

class RealizedFont
{
public:
    // Callers hold FontLock.
    RealizedFont(const LOGFONTA& record, int codePage, const FontFamily& family);
    // Another that differs in its angle only knows the same letters.
    RealizedFont(const LOGFONTA& record, const RealizedFont& turned);

    // Takes the next letter off the front of a text that isn't empty.
    uint32_t TakeCharacter(std::span<const char>& text) const
    {
        const uint8_t lead = uint8_t(text[0]);
        const bool isPair =
            lead >= 0x80 && hasPairs && text.size() > 1 && text[1] != 0 && IsDBCSLeadByte(lead);
        const uint32_t character = isPair ? uint32_t(lead) << 8 | uint8_t(text[1]) : lead;
        text = text.subspan(isPair ? 2 : 1);
        return character;
    }

    // Letters are numbered by their byte, pairs by lead x 256 + trail.
    FontLetter& Letter(uint32_t character)
    {
        return character < letters.size() ? letters[character] : PairLetter(character);
    }
    const GlyphImage& Image(FontLetter& letter, GlyphShift shift = {})
    {
        const GlyphImage* image = letter.FindImage(shift);
        return image ? *image : MakeImage(letter, shift);
    }

    FontFace& FaceOf(const FontLetter& letter) const
    {
        return letter.isElsewhere ? otherFace : face;
    }
    GlyphStyle LetterStyle(const FontLetter& letter) const;

    // How high so many font units are.
    int InPixels(int units) const
    {
        return RoundToPixel(double(units) * sizes.em / measures.unitsPerEm);
    }

    const LOGFONTA record; // its sizes are device pixels
    const int codePage;
    const FontFamily& family;
    FontFace& face;
    const FaceMeasures measures;
    const FontSizes sizes;
    const GlyphStyle style;
    const bool hasPairs; // letters of two bytes, where the system's code page does
    FontFace& otherFace; // for Japanese letters and signs, where the face lacks them

private:
    FontLetter& PairLetter(uint32_t character);
    const GlyphImage& MakeImage(FontLetter& letter, GlyphShift shift);
    void SetLetter(FontLetter& letter, FaceLetter found) const;

    std::array<FontLetter, 256> letters;
    std::unordered_map<uint32_t, FontLetter> pairs;
    std::vector<std::unique_ptr<const GlyphImage>> images;
};

// The selected font at the context's scale; null where no font is installed.
std::shared_ptr<RealizedFont> RealizeFont(const DeviceContext& context);

// A logical width, such as a letter's advance, as the context shows it. Text is never mirrored.
int MapTextWidth(const CoordinateMapping& mapping, int width);
inline int WidthInPixels(const DeviceContext& context, int width)
{
    const CoordinateMapping& mapping = context.state.mapping;
    return mapping.mode == MM_TEXT ? width : MapTextWidth(mapping, width);
}
