// Up to 8 bits a table answers for every pixel value. Deeper pixels are shifted into place, or
// looked up among the target's colours; images repeat their colours, so results are kept.
#include "platform/pixels/pixel_conversion.h"

namespace
{

constexpr uint32_t kFoundSlots = 1024;

bool IsDeep(const Surface& surface)
{
    return surface.bits >= 24;
}

} // namespace

PixelConversion::PixelConversion(const Surface& from, const Surface& to, COLORREF text,
                                 COLORREF background, std::optional<COLORREF> key, bool cutsOut)
    : from(from), to(to), cutsOut(cutsOut)
{
    // The key is compared as the source shows it: shallow formats have no pixel of exactly this
    // colour.
    if (key && to.IsMonochrome()) this->key = from.ColorOf(from.PixelOf(*key));
    if (from.HasFormatOf(to) || (IsDeep(from) && IsDeep(to))) {
        way = Way::Same;
    } else if (from.IsMonochrome()) {
        way = Way::Table;
        table = {PixelOf(text), PixelOf(background)};
    } else if (from.bits <= 8) {
        way = Way::Table;
        table.resize(size_t{1} << from.bits);
        for (uint32_t pixel = 0; pixel < table.size(); ++pixel) {
            table[pixel] = PixelOf(from.ColorOf(pixel));
        }
    } else if (from.bits == 16 && IsDeep(to)) {
        way = Way::Widen;
    } else if (to.bits == 16) {
        way = Way::Narrow;
    } else {
        way = Way::Search;
        found.resize(kFoundSlots);
    }
}

uint32_t PixelConversion::PixelOf(COLORREF color) const
{
    if (key) return color == *key;
    if (cutsOut && color == RGB(0, 0, 0)) return 0;
    if (cutsOut && color == RGB(255, 255, 255)) return to.ColorBits();
    return to.PixelOf(color);
}

uint32_t PixelConversion::Find(uint32_t pixel)
{
    Found& slot = found[(pixel ^ pixel >> 7 ^ pixel >> 14) % kFoundSlots];
    if (slot.pixel != pixel) slot = {pixel, PixelOf(from.ColorOf(pixel))};
    return slot.result;
}

void PixelConversion::Convert(std::span<uint32_t> pixels)
{
    switch (way) {
    case Way::Same:
        break;
    case Way::Table:
        for (uint32_t& pixel : pixels) {
            pixel = table[pixel];
        }
        break;
    case Way::Widen:
        for (uint32_t& pixel : pixels) {
            const uint32_t high =
                (pixel & 0x7C00) << 9 | (pixel & 0x03E0) << 6 | (pixel & 0x001F) << 3;
            pixel = high | (high >> 5 & 0x070707);
        }
        break;
    case Way::Narrow:
        for (uint32_t& pixel : pixels) {
            pixel = (pixel >> 9 & 0x7C00) | (pixel >> 6 & 0x03E0) | (pixel >> 3 & 0x001F);
        }
        break;
    case Way::Search:
        for (uint32_t& pixel : pixels) {
            pixel = Find(pixel);
        }
        break;
    }
}
