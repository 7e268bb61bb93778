// What a context holds: its device, the way from document units to pixels, the clip rectangles and
// the current styles.
#include "engine/render_context.h"

#include "engine/device/device_clipper.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"

namespace
{

// Document units across the device, to the nearest one; 0 when the device can't tell its size.
int64_t CountUnits(int32_t pixels, int32_t pixelsPerInch, uint32_t unitsPerInch, bool perCentimetre)
{
    // An inch is 2.54 centimetres, kept in whole numbers as 254 over 100. For 600 pixels at 300
    // per inch and 100 units per centimetre, perInch is 30000 and across is 152400, so the result
    // is (15240000 + 15000) / 30000 = 508.
    const int64_t perInch = int64_t(perCentimetre ? 100 : 1) * pixelsPerInch;
    const int64_t across = int64_t(perCentimetre ? 254 : 1) * pixels;
    // Half the divisor is added so that the division rounds to the nearest unit. The tests come
    // first, so a resolution of zero never becomes a divisor.
    return pixels > 0 && perInch > 0 ? (across * unitsPerInch + perInch / 2) / perInch : 0;
}

template <class Style>
void SetStyle(StyleSlot<Style>& slot, Style* style, Style* standard, bool copy)
{
    // Null ignores the copy flag. A borrowed style still belongs to its owner and has to outlive
    // its use here; only a clone belongs to the slot.
    if (!style) return slot.Borrow(standard);
    if (!copy) return slot.Borrow(style);
    if (!slot->IsEqual(*style)) slot.Own(style->Clone());
}

} // namespace

CRenderContext::CRenderContext(RCKIND kind)
    : kind(kind), line(GreBlackHairline), lineEnd(GreNoLineEnd), fill(GreNoFill),
      effect(GreNoEffect), requestedFont(GreSystemFontRec), searchedFont(GreSystemFontRec),
      realisedFont(GreSystemFontRec)
{
}

// The mapping starts afresh, while both clip rectangles are taken over as they stand until a
// matrix is set. The software clip flag is masked out because the clipper isn't copied, and
// DrawsFrontFirst would otherwise reverse the drawing order without one.
CRenderContext::CRenderContext(const CRenderContext& other)
    : COORDMAP(), kind(other.kind), rop2(other.rop2),
      outputFlags(other.outputFlags & ~OUTPUT_SOFTWARE_CLIP),
      shortenAtLineEnds(other.shortenAtLineEnds), abortCallback(other.abortCallback),
      requestedFont(other.requestedFont), searchedFont(other.searchedFont),
      realisedFont(other.realisedFont), fontClass(other.fontClass), textRoute(other.textRoute),
      isDeviceClipPrimary(other.isDeviceClipPrimary), deviceClip(other.deviceClip),
      logicalClip(other.logicalClip)
{
    line.Own(other.line->Clone());
    lineEnd.Own(other.lineEnd->Clone());
    fill.Own(other.fill->Clone());
    effect.Own(other.effect->Clone());
    if (other.device) AttachDevice(other.device->Clone());
}

CRenderContext::~CRenderContext()
{
    // Other holders may keep the device alive, so its pointer back to this context has to be
    // cleared here.
    DetachDevice();
}

// ---- device and mapping ----

bool CRenderContext::AttachDevice(COutputDevice* other)
{
    if (other) other->AddHolder(); // before the old one goes: it may be the same
    DetachDevice();
    device = other;
    return device != nullptr;
}

bool CRenderContext::DetachDevice()
{
    if (!device) return false;
    EndSoftwareClip(); // it draws on the device
    // HandStylesToDevice leaves this pointer behind. If another context has drawn on the device
    // since, the pointer is that one's and stays.
    if (device->context == this) device->context = nullptr;
    // The member is null before the reference is given up, so it never points to a device that may
    // be gone.
    std::exchange(device, nullptr)->ReleaseHolder();
    return true;
}

bool CRenderContext::SetResolution(uint32_t unitsPerInch, bool perCentimetre)
{
    if (!device) return false;
    const DEVICEINFO& info = device->info;
    const int64_t across = CountUnits(info.horzRes, info.logPixelsX, unitsPerInch, perCentimetre);
    const int64_t down = CountUnits(info.vertRes, info.logPixelsY, unitsPerInch, perCentimetre);
    if (across == 0 || down == 0) return false;
    // The scale comes from the rounded unit counts, so the device spans a whole number of units:
    // 600 pixels over 508 units make about 1.18 pixels per unit. The offset is in pixels; with 50,
    // unit 0 lands on pixel -50.
    SetDeviceMatrix({double(info.horzRes) / double(across), 0, 0,
                     double(info.vertRes) / double(down), -double(info.printingOffset.x),
                     -double(info.printingOffset.y)});
    return true;
}

void CRenderContext::SetDeviceMatrix(const AFFINEMATRIX& matrix)
{
    SetDeviceMapping(matrix);
    // This has to follow the new mapping, since the clips are derived through it.
    RederiveClips();
}

void CRenderContext::SetWorldMatrix(const AFFINEMATRIX& matrix)
{
    SetWorld(matrix);
    RederiveClips();
}

void CRenderContext::RederiveClips()
{
    // Only the rectangle that was set last is a source; the other is computed from it again. Its
    // own value therefore doesn't drift, however often the mapping changes.
    if (isDeviceClipPrimary) {
        SetDeviceClipRect(deviceClip);
    } else {
        SetClipRect(logicalClip);
    }
}

void CRenderContext::SetClipRect(const RECT& box)
{
    // RederiveClips passes the member itself as the box, so both copies are made before either is
    // transformed, and the box isn't read after that.
    logicalClip = deviceClip = box;
    XformTransformRect(GetPageToDevice(), deviceClip);
    isDeviceClipPrimary = false;
}

void CRenderContext::SetDeviceClipRect(const RECT& box)
{
    deviceClip = logicalClip = box;
    XformInverseTransformRect(GetPageToDevice(), logicalClip);
    isDeviceClipPrimary = true;
}

PIXELBOX CRenderContext::GetVisiblePixels() const
{
    PIXELBOX box = GetDeviceClipRect();
    if (device) GeoIntersectRect(box, device->GetClipBox(), box);
    return box;
}

// ---- bounds: nothing drawn has none in any space ----

void CRenderContext::SetBounds(const RECT& box)
{
    bounds = box;
    // Input flagged as device space is stored unconverted.
    if (IsInputInModelSpace()) CoordMapModelToPageRect(*this, bounds);
}

void CRenderContext::SetBoundsToPoint(POINT point)
{
    if (IsInputInModelSpace()) CoordMapModelToPagePoint(*this, point);
    bounds = {point.x, point.y, point.x, point.y};
}

RECT CRenderContext::GetBoundsInDevice() const
{
    RECT box = bounds;
    if (!GeoRectIsEmpty(box)) XformTransformRect(GetPageToDevice(), box);
    return box;
}

RECT CRenderContext::GetBoundsInModel() const
{
    RECT box = bounds;
    if (!GeoRectIsEmpty(box)) CoordMapPageToModelRect(*this, box);
    return box;
}

RECT CRenderContext::GetBoundsInLogical() const
{
    RECT box = bounds;
    // Only the world matrix is applied, not the page-to-device mapping.
    if (!GeoRectIsEmpty(box)) XformTransformRect(GetWorld(), box);
    return box;
}

bool CRenderContext::ContinueDrawing()
{
    // A device without room ends the drawing before the callback is asked. With neither a device
    // nor a callback, drawing goes on.
    return (!device || device->HasRoom()) && (!abortCallback || abortCallback(*this));
}

// ---- marks ----

void CRenderContext::SetObjectTag(uint32_t tag)
{
    // Without a device, marks are dropped, not kept for one that is attached later.
    if (device) device->SetObjectTag(tag);
}

void CRenderContext::SetObjectSubTag(uint32_t tag)
{
    if (device) device->SetObjectSubTag(tag);
}

void CRenderContext::BeginTaggedGroup()
{
    if (device) device->BeginTaggedGroup();
}

void CRenderContext::EndTaggedGroup()
{
    if (device) device->EndTaggedGroup();
}

// ---- styles ----

void CRenderContext::SetLineStyle(CLineStyle* style, bool copy)
{
    SetStyle(line, style, GreBlackHairline, copy);
}

void CRenderContext::SetLineEndStyle(CLineEndStyle* style, bool copy)
{
    SetStyle(lineEnd, style, GreNoLineEnd, copy);
}

void CRenderContext::SetFillStyle(CFillStyle* style, bool copy)
{
    // Null gives a black fill here, whereas a new context starts with no fill at all.
    SetStyle(fill, style, GreBlackFill, copy);
}

void CRenderContext::SetEffectStyle(CEffectStyle* style, bool copy)
{
    SetStyle(effect, style, GreNoEffect, copy);
}
