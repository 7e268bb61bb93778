// Metafile pictures in both file forms.
//
//   record  u8 1, i32 id; record: i16 mapping mode, width and height, rectangle, var-uint size,
//           bits
//   chunk   u32 0x10001, i32 id, group 0x800000A0:
//             160  the three i16, a word of no meaning
//             163  rectangle
//             161  bits, unless there is no metafile
#include "model/contents/metafile_picture.h"

#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/render_context.h"
#include "engine/value_guard.h"
#include "geometry/points/rounding.h"
#include "geometry/transforms/affine_matrix.h"
#include "geometry/transforms/value_records.h"
#include "model/records/chunk_items.h"
#include "model/symbol_makers.h"
#include "platform/metafile/metafile_format.h"
#include "storage/services/hook_codes.h"

#include <cmath>

namespace
{

constexpr uint32_t kPictureTag = 0x800000A0;
enum ITEM : uint32_t { ITEM_HEADER = 160, ITEM_BITS = 161, ITEM_BOUNDS = 163 };
constexpr uint32_t kHeaderSize = 4 * sizeof(int16_t);
constexpr uint8_t kRecordKind = 1;
constexpr int32_t kUnitsOfExtent = 10; // an extent is 0.01 mm

// Whether the picture is turned, mirrored, bent or clipped by software, which players don't know.
// Its images reach the device in pieces.
bool IsTakenApart(const CRenderContext& context)
{
    ANGLE10 angle = 0;
    const AFFINEMATRIX& view = context.GetModelToDevice();
    return context.GetClipper() || context.HasMeshes() || view.a <= 0 || view.d <= 0 ||
           XformClassifyEx(view, angle) > XFORM_SCALE_TRANSLATION;
}

// Players make black blots of photographs where there is only black ink.
bool CanPlay(const CRenderContext& context)
{
    const COutputDevice* const device = context.GetDevice();
    return device && device->info.caps & DEVCAPS_PLAYS_METAFILES && !device->HasBlackInkOnly() &&
           !IsTakenApart(context);
}

bool IsRecorded(const CRenderContext& context)
{
    const COutputDevice* const device = context.GetDevice();
    return device && device->info.kind == DEVKIND_METAFILE;
}

bool IsSlanted(const CRenderContext& context)
{
    constexpr double kStraight = 0.001;
    const AFFINEMATRIX& view = context.GetModelToDevice();
    const auto [low, high] = std::minmax({std::abs(view.a), std::abs(view.b)});
    return context.HasMeshes() || low > kStraight * high;
}

// The window of metafiles that set none. Pictures may tell no extents, or only their proportions,
// below 0.
SIZE GetWindowExtents(SIZE extents, const RECT& bounds)
{
    if (extents.cx != 0 && extents.cy != 0) return {std::abs(extents.cx), std::abs(extents.cy)};
    return {GeoSaturate((int64_t(bounds.right) - bounds.left) / kUnitsOfExtent),
            GeoSaturate((int64_t(bounds.bottom) - bounds.top) / kUnitsOfExtent)};
}

// The size of the viewport that the metafile sets, which players would take for a place on the
// device. The first one with a size is as large as the picture; 0: none has one.
std::optional<SIZE> FindViewport(std::span<const uint8_t> metafile)
{
    if (metafile.size() < sizeof(METAHEADER)) return {};
    std::optional<SIZE> found;
    std::span<const uint8_t> rest = metafile.subspan(sizeof(METAHEADER));
    while (const std::optional<MetafileRecord> record = MetafileRecord::Take(rest)) {
        const uint16_t function = record->Function();
        if (function == META_EOF) break;
        if (function == META_SETVIEWPORTORG || function == META_OFFSETVIEWPORTORG) found = {0, 0};
        const SIZE size{std::abs(record->Word(1)), std::abs(record->Word(0))};
        if (function == META_SETVIEWPORTEXT && size.cx != 0 && size.cy != 0) return size;
    }
    return found;
}

// The size that the view gives the picture, in hundredths of a millimetre of a screen: players put
// each point on its pixel, however small the picture once was, and give letters and pens the form
// that fits its place. Metafiles have finer pixels than the screens on which they are played.
SIZE GetShownExtents(const CRenderContext& context, const RECT& bounds)
{
    constexpr double kMost = 1 << 16;
    const double ofPixel =
        2540.0 / (IsRecorded(context) ? context.GetDevice()->info.logPixelsX : kScreenResolution);
    const AFFINEMATRIX& view = context.GetModelToDevice();
    const double across = std::hypot(view.a, view.b);
    if (across == 0) return {0, 0};
    const double down = std::abs(view.a * view.d - view.b * view.c) / across; // slanted or not
    const auto giveDirection = [](double length, double x, double y) {
        return std::copysign(length, std::abs(x) > std::abs(y) ? x : y);
    };
    const double width =
        (double(bounds.right) - bounds.left) * giveDirection(across, view.a, view.b) * ofPixel;
    const double height =
        (double(bounds.bottom) - bounds.top) * giveDirection(down, view.c, view.d) * ofPixel;
    const double scale = std::min(kMost / std::max(std::abs(width), std::abs(height)), 1.0);
    const auto toExtent = [scale](double size) {
        const int32_t extent = GeoRound(size * scale);
        return extent != 0 ? extent : 1;
    };
    return {toExtent(width), toExtent(height)};
}

// The metafile in the place of its picture. Null: it can't be read.
CSymbolRef MakeSymbols(HMETAFILE metafile, SIZE extents, SIZE shown, const RECT& bounds,
                       uint32_t use)
{
    const double width = double(kUnitsOfExtent) * std::abs(shown.cx);
    const double height = double(kUnitsOfExtent) * std::abs(shown.cy);
    if (!SymMakers.convertMetafile || width == 0 || height == 0) return {};
    const CSymbolRef group = SymMakers.convertMetafile(metafile, extents, shown, use);
    if (!group) return {};
    group->Scale({0, 0}, (double(bounds.right) - bounds.left) / width,
                 (double(bounds.bottom) - bounds.top) / height);
    group->MoveBy({bounds.left, bounds.top});
    return group;
}

void MeasureBox(CRenderContext& context, const RECT& box)
{
    const StyleGuard line(context.line, GreBlackHairline);
    const StyleGuard lineEnd(context.lineEnd, GreNoLineEnd);
    const StyleGuard fill(context.fill, GreBlackFill);
    const StyleGuard effect(context.effect, GreNoEffect);
    const ValueGuard measuring(context.outputFlags,
                               (context.outputFlags & ~OUTPUT_ON) | OUTPUT_BOUNDS);
    context.DrawRect(box);
}

} // namespace

CMetafilePicture::CMetafilePicture(HMETAFILE metafile, SIZE extents, const RECT& bounds)
    : extents(extents), metafile(metafile), viewport(FindViewport(GetBits())), bounds(bounds)
{
}

// ---- drawing ----

void CMetafilePicture::GetBounds(CRenderContext& context, RECT& out, int, uint32_t)
{
    out = bounds;
    if (out.left > out.right) return;
    if (context.HasMeshes()) { // which bend its sides
        MeasureBox(context, bounds);
        out = context.bounds;
    } else {
        CoordMapModelToPageRect(context, out);
    }
}

bool CMetafilePicture::Draw(CRenderContext& context, uint32_t drawMask)
{
    if (!metafile) return true;
    const SIZE window =
        viewport && viewport->cx != 0 ? *viewport : GetWindowExtents(extents, bounds);
    if (!viewport && CanPlay(context))
        return GreDrawMetafile(context, metafile.get(), bounds, window);
    if (context.outputFlags & OUTPUT_BOUNDS) MeasureBox(context, bounds);
    if (context.outputFlags & OUTPUT_ON) {
        const SIZE shown = GetShownExtents(context, bounds);
        const uint32_t use = IsTakenApart(context) * METAFILE_IN_PIECES |
                             IsRecorded(context) * METAFILE_RECORDED |
                             IsSlanted(context) * METAFILE_SLANTED;
        const CSymbolRef group = MakeSymbols(metafile.get(), window, shown, bounds, use);
        // Players know no styles of groups around the picture.
        if (group) group->Draw(context, drawMask & ~(DRAW_NO_STYLES | DRAW_NO_FONT));
    }
    return true;
}

uint32_t CMetafilePicture::GetDrawWeight() const
{
    constexpr uint32_t kBytesOfSymbol = 64; // a few short calls
    return metafile ? GetMetaFileBitsEx(metafile.get(), 0, nullptr) / kBytesOfSymbol : 0;
}

// ---- what both forms store ----

std::vector<uint8_t> CMetafilePicture::GetBits() const
{
    std::vector<uint8_t> bits(metafile ? GetMetaFileBitsEx(metafile.get(), 0, nullptr) : 0);
    const auto size = uint32_t(bits.size());
    if (size > 0) bits.resize(GetMetaFileBitsEx(metafile.get(), size, bits.data()));
    return bits;
}

bool CMetafilePicture::SetBits(const std::vector<uint8_t>& bits)
{
    metafile.reset();
    viewport = FindViewport(bits);
    if (bits.empty()) return true;
    metafile.reset(SetMetaFileBitsEx(uint32_t(bits.size()), bits.data()));
    return metafile != nullptr;
}

bool CMetafilePicture::ReadHeader(CDocStream& stream)
{
    int16_t mode = 0, width = 0, height = 0;
    if (!stream.ReadValue(mode) || !stream.ReadValue(width) || !stream.ReadValue(height)) {
        return false;
    }
    mapMode = mode;
    extents = {width, height};
    return true;
}

bool CMetafilePicture::WriteHeader(CDocStream& stream) const
{
    return stream.WriteValue(int16_t(mapMode)) && stream.WriteValue(int16_t(extents.cx)) &&
           stream.WriteValue(int16_t(extents.cy));
}

// ---- file forms ----

bool CMetafilePicture::ReadChunk(CChunkStream& stream)
{
    int32_t id = 0;
    uint32_t tag = 0;
    if (!stream.ReadValue(id)) return false;
    if (id > 0) stream.AddObject(id, this);
    if (!stream.ReadValue(tag)) return false;
    if (tag != kPictureTag) return true; // of a form that nobody knows

    const auto readBits = [&](uint32_t length) {
        std::vector<uint8_t> bits;
        return stream.ReadBytes(length, bits) && SetBits(bits);
    };
    return ChunkReadGroup(stream, kPictureTag, [&](uint32_t item) {
        switch (item) {
        case ITEM_HEADER:
            return ChunkReadFixed(stream, kHeaderSize, [&] { return ReadHeader(stream); });
        case ITEM_BITS:
            return ChunkReadSized(stream, readBits);
        case ITEM_BOUNDS:
            return ChunkReadFixed(stream, sizeof bounds, [&] { return stream.ReadValue(bounds); });
        default:
            return ChunkSkipUnknown(stream, item);
        }
    });
}

bool CMetafilePicture::WriteChunk(CChunkStream& stream)
{
    const int32_t id = stream.GetIdToWrite(this);
    if (!stream.WriteValue(uint32_t{HOOK_METAFILE_CREATE_CHUNK}) || !stream.WriteValue(id)) {
        return false;
    }
    if (id < 0) return true;
    const std::vector<uint8_t> bits = GetBits();
    const auto size = uint32_t(bits.size());
    const auto writeHeader = [&] { return WriteHeader(stream) && stream.WriteValue(int16_t{0}); };
    const auto writeBounds = [&] { return stream.WriteValue(bounds); };
    const auto writeBits = [&] { return stream.Write(bits.data(), size); };
    return ChunkWriteGroup(stream, kPictureTag, [&] {
        return ChunkWriteSized(stream, ITEM_HEADER, kHeaderSize, writeHeader) &&
               ChunkWriteSized(stream, ITEM_BOUNDS, sizeof bounds, writeBounds) &&
               (size == 0 || ChunkWriteSized(stream, ITEM_BITS, size, writeBits));
    });
}

bool CMetafilePicture::ReadRecord(CDocStream& stream)
{
    return stream.ReadFramed(RECORDFRAME_PART, [&] {
        uint32_t size = 0;
        std::vector<uint8_t> bits;
        if (!ReadHeader(stream) || !GeoRectRead(bounds, stream) || !stream.ReadVarUInt(size)) {
            return false;
        }
        if (stream.ReadBytes(size, bits) && SetBits(bits)) return true;
        stream.SetStatus(DOCSTATUS_NO_MEMORY);
        return false;
    });
}

bool CMetafilePicture::WriteRecord(CDocStream& stream)
{
    const auto writeData = [&] {
        const std::vector<uint8_t> bits = GetBits();
        const auto size = uint32_t(bits.size());
        return WriteHeader(stream) && GeoRectWrite(bounds, stream) && stream.WriteVarUInt(size) &&
               stream.Write(bits.data(), size);
    };
    return WriteFront(stream, kRecordKind,
                      [&] { return stream.WriteFramed(RECORDFRAME_PART, writeData); });
}
