// Palettes, and how they reach the colour table of devices that have one.
#include "platform/device/device_context.h"

#include <algorithm>
#include <new>
#include <span>

namespace
{

// Makes palettes from a caller's entries, reads and changes them, and writes the selected one into
// the colour table of a surface. Changing a palette touches its own entries alone; a surface takes
// the new colours when RealizePalette runs for a context that has the palette selected. Reading
// and writing share one clipping to the palette's size, and writing also turns stock palettes
// away. The counts returned are of entries really copied or changed.
constexpr int kMostEntries = 1024;
constexpr uint8_t kReserved = 1; // flag of entries that may be animated

// The entries from `first` on, as far as the palette has them.
std::span<PALETTEENTRY> EntriesWithin(Palette* palette, uint32_t first, uint32_t count)
{
    // The start is checked before the count is cut, so first + count is never formed and cannot
    // overflow. Of 256 entries, first 250 and count 10 give 6, and first 256 gives none.
    if (!palette || first >= palette->entries.size()) return {};
    const std::span entries = std::span(palette->entries).subspan(first);
    return entries.first(std::min<size_t>(count, entries.size()));
}

// Stock palettes are everybody's and stay as they are.
std::span<PALETTEENTRY> ChangeableEntries(HPALETTE palette, uint32_t first, uint32_t count)
{
    auto* found = HandleFindAs<Palette>(palette);
    return found && !found->isStock ? EntriesWithin(found, first, count)
                                    : std::span<PALETTEENTRY>();
}

bool IsSameColor(const PALETTEENTRY& entry, const RGBQUAD& color)
{
    return entry.peRed == color.rgbRed && entry.peGreen == color.rgbGreen &&
           entry.peBlue == color.rgbBlue;
}

} // namespace

HPALETTE CreatePalette(const LOGPALETTE* palette)
try {
    if (!palette || palette->palVersion != 0x300 || palette->palNumEntries == 0 ||
        palette->palNumEntries > kMostEntries) {
        return nullptr;
    }
    // The structure declares one entry and the others follow it in memory, so the caller must
    // supply as many as palNumEntries says.
    const PALETTEENTRY* first = palette->palPalEntry;
    return HandleMakeAs<HPALETTE>(
        std::make_unique<Palette>(std::vector(first, first + palette->palNumEntries)));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

uint32_t GetPaletteEntries(HPALETTE palette, uint32_t first, uint32_t count, PALETTEENTRY* entries)
{
    if (!entries) return 0;
    const auto found = EntriesWithin(HandleFindAs<Palette>(palette), first, count);
    std::ranges::copy(found, entries);
    return uint32_t(found.size());
}

uint32_t SetPaletteEntries(HPALETTE palette, uint32_t first, uint32_t count,
                           const PALETTEENTRY* entries)
{
    if (!entries) return 0;
    const auto found = ChangeableEntries(palette, first, count);
    std::copy_n(entries, found.size(), found.begin());
    return uint32_t(found.size());
}

uint32_t AnimatePalette(HPALETTE palette, uint32_t first, uint32_t count,
                        const PALETTEENTRY* entries)
{
    if (!entries) return 0;
    uint32_t changed = 0;
    for (PALETTEENTRY& entry : ChangeableEntries(palette, first, count)) {
        // Moves on for skipped entries too, so that both arrays stay in step: with first 3 and
        // only entry 5 reserved, that entry takes entries[2].
        const PALETTEENTRY& wanted = *entries++;
        if (!(entry.peFlags & kReserved)) continue;
        // The flags come along, so an entry that arrives without kReserved cannot be animated
        // again until SetPaletteEntries gives it the flag back.
        entry = wanted;
        ++changed;
    }
    return changed;
}

HPALETTE SelectPalette(HDC dc, HPALETTE palette, int /*background*/)
{
    DeviceContext* context = FindContext(dc);
    auto* chosen = HandleFindAs<Palette>(palette);
    if (!context || !chosen || context->Recorder()) return nullptr;
    return static_cast<HPALETTE>(context->Select(context->state.palette, *chosen));
}

uint32_t RealizePalette(HDC dc)
{
    DeviceContext* context = FindContext(dc);
    Surface* pixels = context ? context->Pixels() : nullptr;
    if (!pixels || context->state.palette->isStock) return 0;
    if (!(context->driver->Capability(RASTERCAPS) & RC_PALETTE)) return 0;
    const std::vector<PALETTEENTRY>& entries = context->state.palette->entries;
    uint32_t changed = 0;
    // The shorter table sets the end: 256 entries on a surface of 16 colours change 16 at most.
    for (size_t i = 0; i < std::min(entries.size(), pixels->colors.size()); ++i) {
        const PALETTEENTRY& entry = entries[i];
        if (IsSameColor(entry, pixels->colors[i])) continue;
        pixels->colors[i] = QuadOf(entry);
        ++changed;
    }
    return changed;
}
