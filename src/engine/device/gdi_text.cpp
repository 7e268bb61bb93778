// Texts that the device context draws and measures itself, in the font that font selection chose.
#include "engine/device/dc_state.h"
#include "engine/device/gdi_device.h"
#include "engine/styles/fill_style.h"
#include "engine/text/text_measure.h"

#include <set>
#include <string>

using FACENAMESET = std::set<std::string>;

bool CGdiDevice::TextOut(POINT position, std::span<const char> text, const int32_t* advances,
                         const CFillStyle* background, uint32_t options)
{
    if (!state || !font) return false;
    // A fill that paints nothing counts as drawn: neither letters nor background come out, and the
    // caller sees no failure.
    if (fill && fill->kind == FILL_NONE) return true;
    ApplyClipAndMode();
    if (fill && fill->kind == FILL_SOLID) state->SetTextColor(ColorToColorRef(fill->GetColor1()));
    // With a background that isn't solid, or none, what is already there shows between the
    // letters.
    const bool isOpaque = background && background->kind == FILL_SOLID;
    if (isOpaque) state->SetBkColor(ColorToColorRef(background->GetColor1()));
    state->SetBkMode(isOpaque ? OPAQUE : TRANSPARENT);
    GreSelectFont(*state, *font);
    return ExtTextOutA(GetDC(), position.x, position.y, options, nullptr, text.data(),
                       uint32_t(text.size()), advances);
}

SIZE CGdiDevice::GetTextExtent(std::span<const char> text)
{
    return state && font ? GreGetTextExtent(*state, *font, text) : SIZE{1, 1};
}

int CGdiDevice::GetTextFace(int size, char* face)
{
    if (!state || !font) return 0;
    // GDI names the face of the font selected in its context, so the chosen one goes in first.
    GreSelectFont(*state, *font);
    return GetTextFaceA(GetDC(), size, face);
}

bool CGdiDevice::GetTextMetrics(GRETEXTMETRIC& metrics)
{
    return state && font && GreGetTextMetrics(*state, *font, metrics);
}

// Each face once.
bool CGdiDevice::EnumFonts(const char* face, FontVisitor visit)
{
    FACENAMESET shown;
    return FontEnumFamilies(GetDC(), face, [&](const FONTLISTENTRY& entry) {
        // Without a given face, only raster fonts are listed.
        const bool isOwn = face || entry.font.technology == FONTTECH_RASTER;
        // Entries passed over stay out of the set, so they can't hide a raster font of the same
        // name. Of a face listed in three sizes, the first goes to the visitor.
        return !isOwn || !shown.insert(entry.font.face).second || visit(entry);
    });
}
