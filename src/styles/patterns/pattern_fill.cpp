// Patterns: u8 flags (bit 0 a brush of the device may serve, bit 1 scales with the symbol; in
// chunks u16, and bit 1 the other way round), u16 scale, image.
#include "styles/patterns/pattern_fill.h"

#include "colour/engine_settings.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "engine/styles/shape_clip.h"
#include "engine/value_guard.h"
#include "geometry/points/fixed_angles.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/transforms/affine_matrix.h"
#include "raster/packed_dib.h"
#include "raster/raster_sampling.h"
#include "raster/raster_shrinking.h"
#include "storage/stream/chunk_stream.h"

#include <algorithm>

namespace
{

// Fills shapes with repeated copies of an image and carries such fills to and from files.
// FillShapes clips the context to the covered shapes and passes the bounds of the shapes to
// DrawTiles, which gets the pixel size from GetTileSize and lays tiles in step with the box's top
// left corner over its visible part. RepeatSources serves to join small tiles into one block, so
// that fewer images are drawn. Chunks and records each put the pattern's fields after the data of
// the base class, so a reader and its writer must change together.
enum PATTERNFLAG : uint8_t { PATTERN_IS_BRUSH = 1, PATTERN_SCALES = 2 };

constexpr int32_t kBlockSide = 256; // pixels that small tiles fill together

// For each pixel of a row of tiles, as long as the room or a block, the pixel of the image that
// shows there.
std::vector<int32_t> RepeatSources(int32_t size, int32_t extent, int32_t last, int64_t room)
{
    // Pixels 0 to last of a tile stand for the whole image. For frames last is the tile's size
    // itself, one more than i % size reaches, because their tiles extend onto the neighbour.
    const SAMPLING sampling{0, last, 0, extent - 1};
    // Whole tiles only, so that blocks can follow each other in step: size 16 with room for 40
    // pixels gives min(16, 3) = 3 tiles, which makes 48 entries.
    const int64_t count = std::min<int64_t>(kBlockSide / size, (room + size - 1) / size);
    std::vector<int32_t> sources;
    for (int32_t i = 0; i < count * size; ++i) {
        sources.push_back(sampling.SourceOf(i % size));
    }
    return sources;
}

} // namespace

bool CPatternFill::SetColor(size_t place, const COLORVALUE& value)
{
    // Without a palette of exactly two entries nothing changes, and false says so. Otherwise place
    // must be 0 or 1.
    if (!HasColors()) return false;
    image.palette[place] = value;
    return true;
}

std::unique_ptr<CFillStyle> CPatternFill::Clone() const
{
    return std::make_unique<CPatternFill>(*this);
}

bool CPatternFill::IsEqual(const CFillStyle& other) const
{
    if (!CFillStyle::IsEqual(other)) return false;
    // The cast needs a pattern on the other side too, so the comparison of the base class has to
    // come first.
    const auto& pattern = static_cast<const CPatternFill&>(other);
    return scale == pattern.scale && scalesWithSymbol == pattern.scalesWithSymbol &&
           mayBeBrush == pattern.mayBeBrush && image.kind == pattern.image.kind &&
           (!image || RasterIsEqual(image, pattern.image));
}

// ---- drawing ----

const CRaster* CPatternFill::GetDevicePattern() const
{
    // Frames, masks and images without unpacked pixels give null. The pointer leads to the member
    // itself, so it is good only while this fill lives and keeps its image.
    const bool isPlain = image.kind == RASTER_DIB && image.HasPixels() && !image.IsMask();
    return mayBeBrush && isPlain ? &image : nullptr;
}

SIZE CPatternFill::GetTileSize(const CRenderContext& context) const
{
    constexpr int32_t kUsualResolution = 96, kLeast = 10, kMost = 2540;
    const bool isFrame = image.kind == RASTER_FRAME;
    int32_t resolution = isFrame ? image.head.resolution : kUsualResolution;
    // Resolutions of 10 and less or 2540 and more are taken as unusable, the two limits included.
    if (resolution <= kLeast || resolution >= kMost) resolution = kUsualResolution;
    const DEVICEINFO& info = context.GetDevice()->info;
    // One inch of device pixels, taken back through the mapping, tells how many units make an
    // inch. Its width then serves both directions.
    RECT inch{0, 0, info.logPixelsX, info.logPixelsY};
    XformInverseTransformRectLinear(context.GetDeviceMapping(), inch);
    // With 1440 units to the inch, 48 pixels at 96 to the inch make 720 units, and 360 at a scale
    // of 50. Frames count one pixel less, since neighbours share an edge.
    const auto toUnits = [&](int32_t pixels) {
        const int32_t size = GeoMulDivRound(pixels - isFrame, inch.right - inch.left, resolution);
        return GeoMulDivRound(size, int32_t(scale ? scale : 96), 100);
    };
    const SIZE size{toUnits(image.width), toUnits(image.height)};
    RECT tile{0, 0, size.cx, size.cy};
    if (scalesWithSymbol) {
        CoordMapModelToDeviceVectorRect(context, tile);
    } else {
        XformTransformRectLinear(context.GetPageToDevice(), tile);
    }
    // A side that rounds to nothing gets one pixel, because the growth below divides by the
    // smaller side.
    if (tile.right == 0) tile.right = 1;
    if (tile.bottom == 0) tile.bottom = 1;
    GeoNormalizeRect(tile);
    const auto [width, height] = GeoRectExtent(tile);

    // Few pixels would show one colour of many: tiles that are shown small grow, though not beyond
    // their actual size. An odd number takes even and odd pixels of the image.
    constexpr double kFewest = 5;
    const double actual =
        double(std::min(size.cx, size.cy)) * kUsualResolution / (inch.right - inch.left);
    // Both sides grow by one factor, never below 1, so the proportions stay. An actual side of 8
    // shown as 2 by 4 pixels gives min(5, 8) / 2 = 2.5, hence 5 by 10; an actual side of 3 would
    // only give 1.5.
    const double growth = std::max(std::min(kFewest, actual) / std::min(width, height), 1.0);
    return {GeoRound(width * growth), GeoRound(height * growth)};
}

// From the top left corner of the shapes, as far as the clip shows them. Small tiles are painted
// many at once, but for metafiles, which may be played larger.
bool CPatternFill::DrawTiles(CRenderContext& context, const RECT& box) const
{
    const auto [width, height] = GetTileSize(context);
    // The unpacked copy is local, and tile may refer to it, so it has to live until the last tile
    // is drawn.
    const CRaster unpacked = image.HasPixels() ? CRaster() : RasterUnpack(image);
    const CRaster& tile = unpacked ? unpacked : image;
    if (width == 0 || height == 0 || !tile.HasPixels()) return true;
    PIXELBOX shown;
    if (!GeoIntersectRect(GeoPixelsUnder(box), context.GetVisiblePixels(), shown)) return true;
    // Steps back to the start of the tile under the first visible pixel, so the pattern does not
    // shift with the clip: with the box at 10, a width of 30 and 110 visible first, 100 % 30 = 10
    // and the tiles start at 100.
    const int64_t left = shown.left - (int64_t{shown.left} - box.left) % width;
    const int64_t top = shown.top - (int64_t{shown.top} - box.top) % height;

    const int gap = image.kind == RASTER_FRAME ? 0 : 1; // frames lie over their neighbours' edge
    CRaster block;
    // Sides up to 128 let at least two tiles fit into a block in each direction.
    if (std::max(width, height) <= kBlockSide / 2 &&
        context.GetDevice()->info.kind != DEVKIND_METAFILE) {
        const PIXELBOX whole{0, 0, tile.width - 1, tile.height - 1};
        const PIXELBOX place{0, 0, width - gap, height - gap};
        CRaster shrunk;
        if (!tile.IsMask() && GreMergesPixels(context, SRCCOPY, tile, whole, GeoCountPixels(place)))
            shrunk = RasterShrink(tile, whole, place, place);
        // The sources are counted in the image that is really picked from, so width and height
        // must come from the shrunk one where there is one.
        const CRaster& source = shrunk ? shrunk : tile;
        block = RasterPick(
            source, RepeatSources(width, source.width, width - gap, shown.right - left + 1),
            RepeatSources(height, source.height, height - gap, shown.bottom - top + 1));
    }
    const CRaster& painted = block ? block : tile;
    const int32_t across = block ? block.width : width, down = block ? block.height : height;
    // A place includes its last pixel, so a tile 20 wide at 0 ends at 19, or at 20 for a frame. In
    // a block the frames are already merged, so blocks simply adjoin.
    const int overlap = block ? 1 : gap;
    // Counted in 64 bits, so that the step past the last tile cannot overflow near the end of the
    // coordinates.
    for (int64_t y = top; y <= shown.bottom; y += down) {
        for (int64_t x = left; x <= shown.right; x += across) {
            const PIXELBOX place{int32_t(x), int32_t(y), GeoSaturate(x + across - overlap),
                                 GeoSaturate(y + down - overlap)};
            GreDrawImage(context, place, SRCCOPY, painted, nullptr);
            // An interrupted drawing is the one case that returns false; a pattern with nothing to
            // show returns true.
            if (!context.ContinueDrawing()) return false;
        }
    }
    return true;
}

bool CPatternFill::FillShapes(CRenderContext& context, const SHAPELIST& shapes,
                              const SHAPELIST& covered)
{
    const COutputDevice* const device = context.GetDevice();
    if (!image || !device || !(context.outputFlags & OUTPUT_ON)) return true;
    RECT box = kEmptyRect;
    ShapeListGetBounds(shapes, box);
    // The box goes on as device coordinates, and the guard restores the flags on each way out. It
    // is made before the clip and thus outlives it.
    const ValueGuard onDevice(context.outputFlags, context.outputFlags | OUTPUT_DEVICE_SPACE);
    const ShapeClip clip(context, covered);
    if (device->info.kind != DEVKIND_METAFILE || GreSettings.wmfImageFill) {
        return DrawTiles(context, box);
    }
    // Metafiles get a plain grey box in place of the tiles unless the settings allow images there.
    const StyleGuard noLine(context.line, GreNoLine); // the shapes have it
    const StyleGuard grey(context.fill, GreGreyFill);
    context.DrawRect(box);
    return true;
}

// ---- file forms ----

uint32_t CPatternFill::GetChunkSize() const
{
    // Has to agree with what WriteChunk writes: two 16-bit values and the image after the base's
    // part.
    return CFillStyle::GetChunkSize() + 2 * sizeof(uint16_t) + RasterGetStreamSize(image);
}

bool CPatternFill::ReadChunk(CChunkStream& stream)
{
    uint16_t flags = 0, percent = 0;
    // The pattern's own fields are set only after both values were read, so a stream that ends
    // here leaves them as they were.
    if (!CFillStyle::ReadChunk(stream) || !stream.ReadValue(flags) || !stream.ReadValue(percent)) {
        return false;
    }
    mayBeBrush = flags & PATTERN_IS_BRUSH;
    scalesWithSymbol = !(flags & PATTERN_SCALES);
    scale = percent;
    return RasterRead(image, stream);
}

bool CPatternFill::WriteChunk(CChunkStream& stream) const
{
    // A brush that scales with the symbol gives 1, a pattern that does neither gives 2.
    const auto flags =
        uint16_t((mayBeBrush ? PATTERN_IS_BRUSH : 0) | (scalesWithSymbol ? 0 : PATTERN_SCALES));
    return CFillStyle::WriteChunk(stream) && stream.WriteValue(flags) &&
           stream.WriteValue(uint16_t(scale)) && RasterWrite(image, stream);
}

bool CPatternFill::ReadRecord(CDocStream& stream)
{
    uint8_t flags = 0;
    uint16_t percent = 0;
    if (!CFillStyle::ReadRecord(stream) || !stream.ReadValue(flags) || !stream.ReadValue(percent)) {
        return false;
    }
    mayBeBrush = flags & PATTERN_IS_BRUSH;
    scalesWithSymbol = flags & PATTERN_SCALES;
    scale = percent;
    return RasterReadRecord(image, stream);
}

bool CPatternFill::WriteRecordBody(CDocStream& stream) const
{
    // Here the brush that scales gives 3 and the pattern that does neither gives 0, so the flags
    // of a chunk cannot be copied over.
    const auto flags =
        uint8_t((mayBeBrush ? PATTERN_IS_BRUSH : 0) | (scalesWithSymbol ? PATTERN_SCALES : 0));
    return CFillStyle::WriteRecordBody(stream) && stream.WriteValue(flags) &&
           stream.WriteValue(uint16_t(scale)) && RasterWriteRecord(image, stream);
}
