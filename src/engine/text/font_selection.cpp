// From the font that a caller wants to the one that the device gets: its size in pixels, a face
// that exists, and who draws it. Texts that follow each other in one face cost no search.
#include "colour/engine_settings.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/text/face_matching.h"
#include "engine/text/font_list.h"
#include "engine/text/text_measure.h"
#include "engine/text/text_output.h"
#include "engine/value_guard.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"

#include <cstdlib>
#include <cstring>
#include <utility>

namespace
{

// Turns the context's requested font into its realised one and decides whether the device draws it
// or its outlines do. GreSelectFont maps the size, then keeps the last face, finds nothing
// changed, or searches anew through FindFont, which may substitute a face. The context carries the
// state between calls: searchedFont holds what was asked for, realisedFont what was found, and
// fontClass and textRoute how it is drawn. Device queries about the font rely on GreSelectFont
// having pointed the device at realisedFont first.
bool HasCaps(const CRenderContext& context, uint32_t caps)
{
    return context.GetDevice() && context.GetDevice()->info.caps & caps;
}

// Lines of vertical fonts run down the page.
SIZE MapFontSize(const CRenderContext& context, const FONTREC& font, SIZE size, ANGLE10 angle)
{
    const bool isVertical = font.flags & FONT_VERTICAL && TxtIsDbcsCharset(font.charSet);
    POINT vector{size.cx, size.cy};
    // The width of a vertical font lies along y while it is mapped. If the mapping doubles x only,
    // 10 by 20 becomes 20 by 20 for a normal font, but 10 by 40 for a vertical one.
    if (isVertical) std::swap(vector.x, vector.y);
    XformTransformVectors(GreGetTextMapping(context, angle), {&vector, 1});
    if (isVertical) std::swap(vector.x, vector.y);
    return {vector.x, vector.y};
}

bool HasSameFace(const FONTREC& a, const FONTREC& b)
{
    // Case counts, as it does in FontListFind.
    return a.charSet == b.charSet && std::strncmp(a.face, b.face, FONTREC::kFaceSize) == 0;
}

// Whether the device has the realised face in about the right size.
bool IsFontOfDevice(const CRenderContext& context)
{
    const FONTREC& font = context.realisedFont;
    if (!HasCaps(context, DEVCAPS_OWN_FONTS) ||
        (font.escapement && !HasCaps(context, DEVCAPS_ROTATES_OWN_FONTS)))
        return false;
    GRETEXTMETRIC metrics;
    if (!context.GetDevice()->GetTextMetrics(metrics)) return false;
    const int64_t wanted = std::abs(int64_t(font.height));
    // The height without internal leading is that of the em. For a wanted height of 100, anything
    // from 75 to 101 is accepted; the name must agree as well, since a device may answer with
    // another face.
    const int64_t found = int64_t(metrics.height) - metrics.internalLeading;
    char face[FONTREC::kFaceSize] = "";
    return found <= wanted + 1 && found >= 3 * wanted / 4 &&
           context.GetDevice()->GetTextFace(sizeof face, face) > 0 &&
           std::strncmp(face, font.face, sizeof face) == 0;
}

// The platform knows some families by other names too.
bool FindFamilyName(FONTREC& font)
{
    // The visitor stops at the first family by answering false, so a false result means that one
    // was found and its name copied.
    return !FontEnumFamilies(GreMeasureDC, font.face, [&font](const FONTLISTENTRY& family) {
        std::memcpy(font.face, family.font.face, sizeof font.face);
        return false;
    });
}

void SubstituteFace(FONTREC& font)
{
    if (!TxtIsDbcsCharset(font.charSet)) {
        if (!FindFamilyName(font)) FontUseDefaultFace(font);
        return;
    }
    // A double-byte face that the platform can make is kept, even though the list doesn't have it.
    if (FontFaceExists(FontRecToLogFont(font))) return;
    LOGFONTA other{};
    other.lfCharSet = font.charSet;
    // With no face given, FontMatchLogFont chooses one by this pitch and family within the same
    // character set.
    other.lfPitchAndFamily = uint8_t(FIXED_PITCH) | FF_MODERN;
    FontMatchLogFont(GetDesktopWindow(), other);
    // Read before the name is overwritten, so that the substitute gets the "@" only if the old
    // name had it.
    const bool hasPrefix = font.face[0] == '@';
    std::memcpy(font.face, other.lfFaceName, sizeof font.face);
    FontSetVerticalPrefix(font.face, font.charSet, hasPrefix);
}

struct FONTKIND {
    FONTCLASS fontClass;
    uint32_t caps; // of devices that draw such fonts
};
// Every bit is set, so HasCaps accepts a device with at least one capability.
constexpr uint32_t kEveryDevice = ~0u;

// What the realised font turns out to be.
FONTKIND ClassifyFont(CRenderContext& context)
{
    // Provisional: GreSelectFont sets the final route from the capabilities returned here.
    context.textRoute = HasCaps(context, DEVCAPS_TEXT_METRICS) ? TEXT_BY_DEVICE : TEXT_AS_OUTLINES;
    GRETEXTMETRIC metrics;
    GreGetTextMetrics(context, metrics, false);
    // Asked first, so a font with both flags counts as TrueType.
    if (metrics.flags & METRIC_TRUETYPE) return {FONT_TRUETYPE, DEVCAPS_DRAWS_TRUETYPE};
    if (metrics.flags & METRIC_DEVICE) return {FONT_DEVICE, DEVCAPS_OWN_FONTS};
    return {FONT_GDI, DEVCAPS_DRAWS_GDI_FONTS};
}

// The kind of a face that can be shown as it is; else another one takes its place.
FONTKIND FindFont(CRenderContext& context, bool outlines)
{
    FONTREC& font = context.realisedFont;
    const FONTTECH technology = FontListFind(GreGetFontList(), font.face);
    if (technology == FONTTECH_TRUETYPE) return {FONT_TRUETYPE, DEVCAPS_DRAWS_TRUETYPE};
    // Outlines can be had from TrueType faces only, so other faces go straight to substitution.
    if (!outlines) {
        const bool isVector = technology == FONTTECH_VECTOR;
        if (isVector && HasCaps(context, DEVCAPS_DRAWS_GDI_FONTS))
            return {FONT_GDI, DEVCAPS_DRAWS_GDI_FONTS};
        // Faces that aren't in the list come here too, since a device may have fonts that the
        // screen lacks.
        if (!isVector && (GreSettings.dontFilterDeviceFonts || IsFontOfDevice(context)))
            return {FONT_DEVICE, kEveryDevice};
    }
    SubstituteFace(font);
    return ClassifyFont(context);
}

// Whether the face that was found last serves the wanted font too.
bool KeepsFace(const CRenderContext& context, const FONTREC& wanted, bool outlines)
{
    // Compares with the font that was searched for, not the realised one: if "Foo" was replaced by
    // "Arial", the next "Foo" gets "Arial" again without a search.
    if (context.textRoute == TEXT_NOT_SELECTED || !HasSameFace(context.searchedFont, wanted))
        return false;
    if (outlines) return context.fontClass == FONT_TRUETYPE;
    // A device font was accepted for its size, so another size needs a new check, except when
    // rotated on a device that can rotate its own fonts.
    return context.fontClass != FONT_DEVICE ||
           (wanted.escapement && HasCaps(context, DEVCAPS_ROTATES_OWN_FONTS));
}

// At the realised height, since fonts round it to whole pixels: any other number would squeeze or
// stretch their letters.
int32_t MeasureNaturalWidth(CRenderContext& context)
{
    const ValueGuard requested(context.requestedFont);
    context.requestedFont.width = 0;
    context.requestedFont.height = context.realisedFont.height;
    GRETEXTMETRIC metrics;
    GreGetTextMetrics(context, metrics, false);
    // An average width of 1 from such a font is taken as no answer; 0 leaves the width natural.
    const bool isUnknown = context.fontClass == FONT_GDI && metrics.averageWidth == 1;
    return isUnknown ? 0 : metrics.averageWidth;
}

// How much wider than high the view shows letters.
double GetStretch(const CRenderContext& context, const FONTREC& font, ANGLE10 angle)
{
    constexpr int32_t kLength = 1 << 20; // keeps the rounding small
    const SIZE size = MapFontSize(context, font, {kLength, kLength}, angle);
    // A view that doubles x gives 2097152 / 1048576 = 2. Mirrored views count like plain ones, and
    // a height of 0 gives 1 rather than a division by zero.
    return size.cy == 0 ? 1 : std::abs(double(size.cx) / size.cy);
}

} // namespace

TEXTROUTE GreSelectFont(CRenderContext& context, bool outlines, ANGLE10 angle)
{
    COutputDevice* const device = context.GetDevice();
    // The device gets a pointer, not a copy, so later changes to realisedFont reach it without
    // another call.
    if (device) device->font = &context.realisedFont;
    FONTREC wanted = context.requestedFont;
    const bool isMapped = context.IsInputInModelSpace() && !outlines;
    if (isMapped) {
        const SIZE size = MapFontSize(context, wanted, {wanted.width, wanted.height}, angle);
        // 0 stands for the natural width and must stay 0 for the step at the end.
        if (wanted.width != 0) wanted.width = size.cx;
        wanted.height = size.cy;
    }
    // Also reached when mapping shrinks the height to 0. The font found last stays as it was.
    if (wanted.height == 0) return TEXT_NOTHING;
    if (!outlines)
        wanted.escapement = uint16_t((wanted.escapement + GeoAngleNormalize(angle)) % 3600);

    if (KeepsFace(context, wanted, outlines)) {
        // Face, character set and technology are left alone, since a substitution may have changed
        // them.
        context.realisedFont.width = wanted.width;
        context.realisedFont.height = wanted.height;
        context.realisedFont.weight = wanted.weight;
        context.realisedFont.escapement = wanted.escapement;
        context.realisedFont.flags = wanted.flags;
    } else if (context.textRoute != TEXT_NOT_SELECTED && !outlines &&
               context.realisedFont == wanted) {
        // KeepsFace refuses an unrotated device font, but if nothing at all differs the last
        // search still holds.
        return context.textRoute;
    } else {
        // Both start equal; FindFont works on realisedFont and may put another face there, while
        // searchedFont remembers the request.
        context.realisedFont = context.searchedFont = wanted;
        const FONTKIND kind = FindFont(context, outlines);
        context.fontClass = kind.fontClass;
        context.textRoute = HasCaps(context, kind.caps) ? TEXT_BY_DEVICE : TEXT_AS_OUTLINES;
    }
    if (device && !outlines && wanted.width == 0) {
        const double stretch = isMapped ? GetStretch(context, wanted, angle) : 1;
        // Needs the realised height and the font class, so it comes after the search. A natural
        // width of 7 in a view that stretches letters twofold gives 14.
        context.realisedFont.width = GeoRound(MeasureNaturalWidth(context) * stretch);
    }
    return context.textRoute;
}

int GreGetTextFace(CRenderContext& context, int size, char* face)
{
    if (!context.GetDevice()) return 0;
    // Selecting first makes the device answer for the current request instead of an earlier font.
    GreSelectFont(context, false, 0);
    return context.GetDevice()->GetTextFace(size, face);
}

bool GreEnumFonts(const CRenderContext& context, const char* face, FontVisitor visit)
{
    COutputDevice* const device = context.GetDevice();
    if (face) return !device || device->EnumFonts(face, visit);
    const bool isDisplay = device && device->info.kind == DEVKIND_DISPLAY;
    // A limit on the FONTTECH order: displays get everything, devices that draw GDI fonts stop at
    // vector fonts, and the others get no vector or raster fonts.
    const FONTTECH last = isDisplay                                   ? FONTTECH_RASTER
                          : HasCaps(context, DEVCAPS_DRAWS_GDI_FONTS) ? FONTTECH_VECTOR
                                                                      : FONTTECH_MANAGED;
    for (const FONTLISTENTRY& entry : GreGetFontList().entries)
        if (entry.font.technology <= last && !visit(entry)) return false;
    // HasCaps is false without a device, so the pointer is used only when there is one. A display
    // has been served by the list already.
    return isDisplay || !HasCaps(context, DEVCAPS_OWN_FONTS) || device->EnumFonts(nullptr, visit);
}
