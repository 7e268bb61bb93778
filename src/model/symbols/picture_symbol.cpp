// Pictures in both file forms.
//
//   record  the fill; record of u8 flags (bit 0 an image, bit 1 a boundary), the part shown, the
//           boundary's box; the image; the boundary
//   chunk   item 83: u32 raster operation, the part shown, the boundary's box; the fill; the image
//
// Files up to version 0x300 know upright pictures only: others are stored as pictures of
// themselves.
#include "model/symbols/picture_symbol.h"

#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/mesh_list.h"
#include "geometry/transforms/value_records.h"
#include "model/conversion/bitmap_renderer.h"
#include "model/paths/poly_curve_shape.h"
#include "model/records/chunk_items.h"
#include "model/records/known_object.h"
#include "model/records/object_record.h"
#include "model/records/style_list_record.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "storage/stream/format_versions.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr uint32_t kPlaceItem = 83;
// ReadRecord learns from these bits whether an image and a boundary follow, so WriteRecord has to
// set them by the same conditions under which it writes the two.
enum RECORDFLAG : uint8_t { RECORD_HAS_PICTURE = 1, RECORD_HAS_BOUNDARY = 2 };

// Goes through the stream as one raw value, and ReadChunk asks for exactly sizeof(PLACE) bytes:
// order and size of the fields are those of the file.
struct PLACE { // as chunks have it
    uint32_t rop;
    PIXELBOX part;
    RECT box;
};

// Down the left side first, then across and up: a box from 0, 0 to 10, 20 gives (0,0), (0,20),
// (10,20), (10,0). GetBoundaryBounds and NeedsRendering compare corners with this result point by
// point, so another order would make upright pictures look turned.
std::array<POINT, 4> CornersOf(const RECT& box)
{
    return {{{box.left, box.top},
             {box.left, box.bottom},
             {box.right, box.bottom},
             {box.right, box.top}}};
}

} // namespace

CPictureSymbol::CPictureSymbol(CPictureHandle* picture, const PIXELBOX& part, const RECT& box,
                               uint32_t rop)
    : CSymbol(SYMTYPE_PICTURE), picture(picture), part(part), rop(rop)
{
    SetBoundary(box);
}

CPictureSymbol::CPictureSymbol(const CPictureSymbol& other) = default;

void CPictureSymbol::SetPictureHandle(CPictureHandle* other)
{
    picture.Assign(other);
    Changed();
}

// ---- the boundary ----

void CPictureSymbol::SetBoundary(const RECT& box)
{
    // Puts a new closed shape in place of the old one instead of moving its points. Changed() is
    // left to the caller, since the readers come here too.
    boundary.Assign(new CPolyCurveShape(CURVE_PLAIN, CornersOf(box), true));
}

void CPictureSymbol::SetBoundaryRect(const RECT& box)
{
    SetBoundary(box);
    Changed();
}

// Gives nothing as well for a boundary of another kind of shape or with fewer than four points. Of
// a longer path the first four points count.
std::optional<std::array<POINT, 4>> CPictureSymbol::GetCorners() const
{
    const CPolyCurveShape* const path = boundary ? boundary->AsPolyCurve() : nullptr;
    if (!path || path->GetPointCount() < 4) return std::nullopt;
    std::array<POINT, 4> corners;
    std::ranges::copy(path->GetPoints().first(4), corners.begin());
    return corners;
}

RECT CPictureSymbol::GetBoundaryBounds() const
{
    const auto corners = GetCorners();
    if (!corners) return kEmptyRect;
    const auto& [topLeft, bottomLeft, bottomRight, topRight] = *corners;
    const RECT box{topLeft.x, topLeft.y, bottomRight.x, bottomRight.y};
    // Corners that match a box exactly give that box with its sides as they are, even swapped:
    // (10,0), (10,5), (0,5), (0,0) gives left 10 and right 0, so that a mirrored picture is still
    // mirrored after a save. Corners that are turned or slanted don't match, and give the upright
    // box around them.
    return *corners == CornersOf(box) ? box : GeoPointsBounds(*corners);
}

// ---- drawing ----

bool CPictureSymbol::DrawImage(CRenderContext& context) const
{
    const auto corners = GetCorners();
    // Having no image or no corners counts as success: there is nothing to draw, and that must not
    // end the drawing of a page.
    return !picture || !corners ||
           GreDrawImageTransformed(context, *corners, rop, picture->image, &part);
}

void CPictureSymbol::CalcBounds(CRenderContext& context, RECT& out, int, uint32_t)
{
    out = kEmptyRect;
    if (!picture || !GetCorners()) return;
    // Measures by a drawing that puts nothing out: with OUTPUT_BOUNDS in place of OUTPUT_ON it
    // gathers its extent in context.bounds. The guard gives the flags back at the end;
    // context.bounds is overwritten and keeps the result.
    const ValueGuard<uint32_t> measuring(context.outputFlags,
                                         (context.outputFlags & ~OUTPUT_ON) | OUTPUT_BOUNDS);
    context.bounds = kEmptyRect;
    DrawImage(context);
    out = context.bounds;
}

// A box with its diagonals.
void CPictureSymbol::DrawPlaceholder(CRenderContext& context) const
{
    // The frame has to look the same in any group, so all four styles are replaced until the end
    // of the scope, whatever the groups around have set.
    const StyleGuard line(context.line, GreBlackHairline);
    const StyleGuard lineEnd(context.lineEnd, GreNoLineEnd);
    const StyleGuard fill(context.fill, GreNoFill);
    const StyleGuard effect(context.effect, GreNoEffect);
    const auto corners = GetCorners();
    if (!corners) return;
    const auto& [topLeft, bottomLeft, bottomRight, topRight] = *corners;
    const POINT falling[] = {topLeft, bottomRight}, rising[] = {bottomLeft, topRight};
    context.DrawPolyline(*corners, true);
    context.DrawPolyline(falling, false);
    context.DrawPolyline(rising, false);
}

bool CPictureSymbol::DrawGeometry(CRenderContext& context, uint32_t drawMask)
{
    // The placeholder stands in for the image: with this bit set, the image isn't drawn at all.
    if (!(drawMask & DRAW_PICTURE_PLACEHOLDER)) return DrawImage(context);
    DrawPlaceholder(context);
    return true;
}

bool CPictureSymbol::IsEqual(const CSymbol& other) const
{
    if (!CSymbol::IsEqual(other)) return false;
    const auto& symbol = static_cast<const CPictureSymbol&>(other);
    // Two symbols without a boundary have the same shape; one with and one without don't.
    const bool hasSameShape = boundary && symbol.boundary ? boundary->IsEqual(*symbol.boundary)
                                                          : !boundary && !symbol.boundary;
    return rop == symbol.rop && part == symbol.part && hasSameShape &&
           styles.IsEqualButEffect(symbol.styles);
}

// ---- chunk form ----

bool CPictureSymbol::ReadChunk(CChunkStream& stream)
{
    const auto readPlace = [&] {
        PLACE place;
        if (!stream.ReadValue(place)) return false;
        rop = place.rop;
        part = place.part;
        SetBoundary(place.box);
        return true;
    };
    // The id is only peeked at, because a handle that reads itself expects to find it still in the
    // stream. A negative id names a picture that the stream knows already, so there is no body to
    // read and the rest of the block is skipped.
    const auto readPicture = [&] {
        int32_t id = 0;
        if (!ChunkPeek(stream, id)) return false;
        if (id < 0) {
            return SymFindKnown(stream, id, false, picture) &&
                   stream.SkipTag(CPictureHandle::kBeginTag);
        }
        const CPictureHandleRef read(new CPictureHandle);
        if (!read->ReadChunk(stream)) {
            // The handle may have entered itself in the stream's list while it was read. It goes
            // away with this scope, so a later reference must not find it there.
            stream.RemoveObject(read.Get());
            return false;
        }
        picture = read;
        return true;
    };
    // Items are taken by their tags, in whatever order they come, and unknown ones are skipped.
    return SymReadSymbolBlock(stream, *this, CHUNKKIND_PICTURE, [&](uint32_t tag) {
        switch (tag) {
        case kPlaceItem:
            return ChunkReadFixed(stream, sizeof(PLACE), readPlace);
        case kStylesTag:
            return SymReadStylesChunk(stream, STYLE_FILL, styles);
        case CPictureHandle::kBeginTag:
            return readPicture();
        default:
            return ChunkSkipUnknown(stream, tag);
        }
    });
}

bool CPictureSymbol::WriteChunk(CChunkStream& stream)
{
    // The item has room for a box but not for four free corners: of a boundary that isn't upright,
    // the box around it is written.
    const PLACE place{rop, part, GetBoundaryBounds()};
    return SymWriteSymbolBlock(stream, *this, CHUNKKIND_PICTURE, [&] {
        return ChunkWriteSized(stream, kPlaceItem, sizeof place,
                               [&] { return stream.WriteValue(place); }) &&
               SymWriteStylesChunk(stream, styles) && (!picture || picture->WriteChunk(stream));
    });
}

// ---- record form ----

bool CPictureSymbol::ReadPicture(CDocStream& stream)
{
    // A negative id refers to a picture that was read before, and no image follows. A positive one
    // is the number under which later records may refer to this picture. With 0 the image is read
    // too, but nothing can refer to it.
    return stream.ReadFramed(RECORDFRAME_PART, [&] {
        int32_t id = 0;
        if (!stream.ReadValue(id)) return false;
        if (id < 0) return SymFindKnown(stream, id, false, picture);
        const CPictureHandleRef read(new CPictureHandle);
        // Comes before AddObject, so that the stream never lists a picture whose image failed to
        // load.
        if (!RasterReadRecord(read->image, stream)) return false;
        if (id > 0) stream.AddObject(id, read.Get());
        picture = read;
        return true;
    });
}

bool CPictureSymbol::ReadRecord(CDocStream& stream, uint32_t remaining)
{
    uint8_t flags = 0;
    RECT shown = GeoBoundsOf(part), box = kEmptyRect;
    const auto readPlace = [&] {
        return stream.ReadValue(flags) && GeoRectRead(shown, stream) && GeoRectRead(box, stream);
    };
    // The order is that of the file, and the first failure ends the reading. The flags have to be
    // known before the last two conditions, which take a missing image or boundary for success.
    if (!CSymbol::ReadRecord(stream, remaining) ||
        !SymReadStylesRecord(stream, STYLE_FILL, styles) ||
        !stream.ReadFramed(RECORDFRAME_PART, readPlace) ||
        (flags & RECORD_HAS_PICTURE && !ReadPicture(stream)) ||
        (flags & RECORD_HAS_BOUNDARY && !SymCreateShapeFromRecord(stream, boundary))) {
        return false;
    }
    // The record holds the part as a RECT, made by GeoBoundsOf; this is the way back to pixels.
    part = GeoPixelsUnder(shown);
    if (!GetCorners()) SetBoundary(box); // a file may hold any other shape there
    return true;
}

// Whether the file can't hold it as it is.
bool CPictureSymbol::NeedsRendering(const CDocStream& stream) const
{
    if (!picture || !picture->image) return false;
    const uint16_t version = stream.GetFormatVersion();
    // From this version on a record holds the boundary itself, so turned pictures fit. What is
    // left is FORMAT_PAGES, where images of more than 8 bits per pixel are rendered if the symbol
    // is output as an image.
    if (version >= FORMAT_RECORDS_4) {
        return version == FORMAT_PAGES && picture->image.bitsPerPixel > 8 &&
               SymIsOutputAsImage(*this);
    }
    const auto corners = GetCorners();
    const RECT box = GetBoundaryBounds();
    // An older record has nothing but the box, so the boundary must be equal to the corners of its
    // own bounds. A mirrored one passes, as GetBoundaryBounds keeps swapped sides; one turned by
    // its points fails even if the transform is plain.
    return XformClassify(transform) > XFORM_SCALE_TRANSLATION ||
           !MeshListIsEmpty(transform.meshes) || !corners || *corners != CornersOf(box);
}

// As many dots per inch as the image has on its page, or a screen where that is more.
int32_t CPictureSymbol::GetResolution() const
{
    auto corners = GetCorners();
    if (!corners) return kScreenResolution;
    // Sizes count as they are on the page: the same image scaled to half its size needs twice the
    // density.
    XformTransformPoints(GetMatrix(), *corners);
    const auto [origin, below, opposite, right] = *corners;
    const auto getDensity = [](POINT from, POINT to, int32_t pixels) {
        const double length = std::hypot(double(to.x) - from.x, double(to.y) - from.y);
        // A side of no length counts as one unit, which avoids a division by zero. 600 pixels
        // along a side of 2 * kUnitsPerInch give 300.
        return pixels * double(kUnitsPerInch) / std::max(length, 1.0);
    };
    const SIZE shown = GeoCountPixels(part);
    // The denser direction decides, so that neither loses dots. The part may reach beyond the
    // image, where there are no pixels to keep, hence the smaller of the two counts.
    const double density =
        std::max(getDensity(origin, right, std::min(shown.cx, picture->image.width)),
                 getDensity(origin, below, std::min(shown.cy, picture->image.height)));
    return int32_t(
        std::clamp(std::ceil(density), double(kScreenResolution), double(kMostResolution)));
}

bool CPictureSymbol::WriteRecord(CDocStream& stream)
{
    if (NeedsRendering(stream)) {
        // Holds while the picture is rendered and its replacement written; afterwards the symbol
        // has its own operation again.
        const ValueGuard copied(rop, uint32_t{SRCCOPY}); // records hold no raster operation
        // One that can't be rendered is written as it is.
        const uint32_t depth = picture->image.bitsPerPixel;
        // Pages take screen resolution and a fixed depth. Older records keep the density of the
        // image and, up to 8 bits, its depth; anything deeper becomes 24, so 32 turns into 24
        // while 4 stays 4.
        const CSymbolRef rendered =
            stream.GetFormatVersion() == FORMAT_PAGES
                ? SymRenderAsPicture(*this, kScreenResolution, true, kOutputImageBits)
                : SymRenderAsPicture(*this, GetResolution(), true, depth > 8 ? 24 : depth);
        if (rendered) return rendered->WriteRecord(stream);
    }
    // Older files get the box alone, from which ReadRecord builds the boundary anew.
    const bool hasBoundary = boundary && stream.GetFormatVersion() >= FORMAT_RECORDS_4;
    const auto flags =
        uint8_t((picture ? RECORD_HAS_PICTURE : 0) | (hasBoundary ? RECORD_HAS_BOUNDARY : 0));
    const auto writePlace = [&] {
        return stream.WriteValue(flags) && GeoRectWrite(GeoBoundsOf(part), stream) &&
               GeoRectWrite(GetBoundaryBounds(), stream);
    };
    return SymWriteObjectRecord(stream, *this, RECORDFRAME_SYMBOL, RECORDCLASS_PICTURE, [&] {
        return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles) &&
               stream.WriteFramed(RECORDFRAME_PART, writePlace) &&
               (!picture || picture->WriteRecord(stream)) &&
               (!hasBoundary || boundary->WriteRecord(stream));
    });
}
