// The display accelerator's errors by name.
#include "styles/gradients/surface_writer.h"

#include <algorithm>
#include <iterator>

namespace
{

// Looks up a DirectDraw error code in a fixed table and puts its name, with the place that the
// caller passes in, into a message of two lines. DdFormatError is the only way in. Nothing here
// changes after the start, so several threads can call it at once.
struct ERRORNAME {
    // Signed, so codes from 0x80000000 up are negative numbers here.
    int32_t code;
    // Without the prefix DDERR_, which DdFormatError puts before it.
    const char* name;
};

// Negative as an int32_t, so adding one of the offsets can't overflow and just fills the low bits:
// kFamily + 150 is 0x88760096.
constexpr int32_t kFamily = int32_t(0x88760000); // of the accelerator's own codes

// The first five stand outside the family and have their whole codes. A code should appear once
// only, since the search stops at the first match; apart from that the order has no effect, and a
// new entry can go anywhere.
constexpr ERRORNAME kErrors[] = {
    {DDERR_GENERIC, "GENERIC"},
    {int32_t(0x80004001), "UNSUPPORTED"},
    {int32_t(0x80070057), "INVALIDPARAMS"},
    {int32_t(0x8007000E), "OUTOFMEMORY"},
    {int32_t(0x800401F0), "NOTINITIALIZED"},
    {kFamily + 5, "ALREADYINITIALIZED"},
    {kFamily + 10, "CANNOTATTACHSURFACE"},
    {kFamily + 20, "CANNOTDETACHSURFACE"},
    {kFamily + 40, "CURRENTLYNOTAVAIL"},
    {kFamily + 55, "EXCEPTION"},
    {kFamily + 90, "HEIGHTALIGN"},
    {kFamily + 95, "INCOMPATIBLEPRIMARY"},
    {kFamily + 100, "INVALIDCAPS"},
    {kFamily + 110, "INVALIDCLIPLIST"},
    {kFamily + 120, "INVALIDMODE"},
    {kFamily + 130, "INVALIDOBJECT"},
    {kFamily + 145, "INVALIDPIXELFORMAT"},
    {kFamily + 150, "INVALIDRECT"},
    {kFamily + 160, "LOCKEDSURFACES"},
    {kFamily + 170, "NO3D"},
    {kFamily + 180, "NOALPHAHW"},
    {kFamily + 205, "NOCLIPLIST"},
    {kFamily + 210, "NOCOLORCONVHW"},
    {kFamily + 212, "NOCOOPERATIVELEVELSET"},
    {kFamily + 215, "NOCOLORKEY"},
    {kFamily + 220, "NOCOLORKEYHW"},
    {kFamily + 222, "NODIRECTDRAWSUPPORT"},
    {kFamily + 225, "NOEXCLUSIVEMODE"},
    {kFamily + 230, "NOFLIPHW"},
    {kFamily + 240, "NOGDI"},
    {kFamily + 250, "NOMIRRORHW"},
    {kFamily + 255, "NOTFOUND"},
    {kFamily + 260, "NOOVERLAYHW"},
    {kFamily + 280, "NORASTEROPHW"},
    {kFamily + 290, "NOROTATIONHW"},
    {kFamily + 310, "NOSTRETCHHW"},
    {kFamily + 316, "NOT4BITCOLOR"},
    {kFamily + 317, "NOT4BITCOLORINDEX"},
    {kFamily + 320, "NOT8BITCOLOR"},
    {kFamily + 330, "NOTEXTUREHW"},
    {kFamily + 335, "NOVSYNCHW"},
    {kFamily + 340, "NOZBUFFERHW"},
    {kFamily + 350, "NOZOVERLAYHW"},
    {kFamily + 360, "OUTOFCAPS"},
    {kFamily + 380, "OUTOFVIDEOMEMORY"},
    {kFamily + 382, "OVERLAYCANTCLIP"},
    {kFamily + 384, "OVERLAYCOLORKEYONLYONEACTIVE"},
    {kFamily + 387, "PALETTEBUSY"},
    {kFamily + 400, "COLORKEYNOTSET"},
    {kFamily + 410, "SURFACEALREADYATTACHED"},
    {kFamily + 420, "SURFACEALREADYDEPENDENT"},
    {kFamily + 430, "SURFACEBUSY"},
    {kFamily + 435, "CANTLOCKSURFACE"},
    {kFamily + 440, "SURFACEISOBSCURED"},
    {kFamily + 450, "SURFACELOST"},
    {kFamily + 460, "SURFACENOTATTACHED"},
    {kFamily + 470, "TOOBIGHEIGHT"},
    {kFamily + 480, "TOOBIGSIZE"},
    {kFamily + 490, "TOOBIGWIDTH"},
    {kFamily + 510, "UNSUPPORTEDFORMAT"},
    {kFamily + 520, "UNSUPPORTEDMASK"},
    {kFamily + 537, "VERTICALBLANKINPROGRESS"},
    {kFamily + 540, "WASSTILLDRAWING"},
    {kFamily + 560, "XALIGN"},
    {kFamily + 561, "INVALIDDIRECTDRAWGUID"},
    {kFamily + 562, "DIRECTDRAWALREADYCREATED"},
    {kFamily + 563, "NODIRECTDRAWHW"},
    {kFamily + 564, "PRIMARYSURFACEALREADYEXISTS"},
    {kFamily + 565, "NOEMULATION"},
    {kFamily + 566, "REGIONTOOSMALL"},
    {kFamily + 567, "CLIPPERISUSINGHWND"},
    {kFamily + 568, "NOCLIPPERATTACHED"},
    {kFamily + 569, "NOHWND"},
    {kFamily + 570, "HWNDSUBCLASSED"},
    {kFamily + 571, "HWNDALREADYSET"},
    {kFamily + 572, "NOPALETTEATTACHED"},
    {kFamily + 573, "NOPALETTEHW"},
    {kFamily + 574, "BLTFASTCANTCLIP"},
    {kFamily + 575, "NOBLTHW"},
    {kFamily + 576, "NODDROPSHW"},
    {kFamily + 577, "OVERLAYNOTVISIBLE"},
    {kFamily + 578, "NOOVERLAYDEST"},
    {kFamily + 579, "INVALIDPOSITION"},
    {kFamily + 580, "NOTAOVERLAYSURFACE"},
    {kFamily + 581, "EXCLUSIVEMODEALREADYSET"},
    {kFamily + 582, "NOTFLIPPABLE"},
    {kFamily + 583, "CANTDUPLICATE"},
    {kFamily + 584, "NOTLOCKED"},
    {kFamily + 585, "CANTCREATEDC"},
    {kFamily + 586, "NODC"},
    {kFamily + 587, "WRONGMODE"},
    {kFamily + 588, "IMPLICITLYCREATED"},
    {kFamily + 589, "NOTPALETTIZED"},
    {kFamily + 590, "UNSUPPORTEDMODE"},
};

} // namespace

std::string DdFormatError(int32_t code, const char* file, int line)
{
    // Goes through the table from its start, and gives its end for a code without an entry. DD_OK
    // has none either.
    const auto* const known = std::ranges::find(kErrors, code, &ERRORNAME::code);
    // The prefix has to be a std::string, because two character pointers can't be added. The entry
    // is read only when one was found.
    const std::string name =
        known == std::end(kErrors) ? "Unknown Error" : std::string("DDERR_") + known->name;
    return "DirectDraw Error " + name + "\nin file " + file + " at line " + std::to_string(line);
}
