// Thumbnails in files.
//
//   record  u8 20; record: properties, var-uint images, each in a record
//   chunk   'thnl': 0x80000200, properties, u32 0x200 and their number, of each 0x201, u32 size,
//           image; 0x80000201
#include "model/thumbnails/thumbnail_set.h"

#include "engine/dc_render_context.h"
#include "engine/device/output_device.h"
#include "engine/engine_start.h"
#include "engine/image_drawing.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/conversion/bitmap_renderer.h"
#include "model/pages/page.h"
#include "model/records/chunk_items.h"
#include "model/thumbnails/thumbnail_dither.h"
#include "storage/stream/record_stream.h"

#include <algorithm>

namespace
{

constexpr uint32_t kBeginTag = 0x80000200, kPropertiesTag = 0x80000000;
enum ITEM : uint32_t { ITEM_COUNT = 0x200, ITEM_IMAGE = 0x201 };
constexpr uint32_t kMostPages = 1 << 16;

// The images that a reader wants; the others are passed over.
class WantedPages
{
public:
    // No start means from the first image, and a count of 0 asks for all that follow.
    explicit WantedPages(const CDocStream& stream)
        : first(stream.GetThumbnailStart() ? *stream.GetThumbnailStart() : 0),
          count(stream.GetThumbnailCount() ? stream.GetThumbnailCount() : UINT32_MAX)
    {
    }
    // The subtraction comes second, so it can't wrap, and there is no sum of first and count that
    // could overflow. With first 2 and count 3, the pages 2 to 4 are wanted.
    bool Has(uint32_t page) const { return page >= first && page - first < count; }

private:
    const uint32_t first, count;
};

bool HasFill(const CPage& page)
{
    const CFillStyle* const fill = page.GetFillStyle();
    return fill && fill->kind != FILL_NONE;
}

// The whole page in the middle of the image. The side that leaves room there takes whole pixels.
AFFINEMATRIX FitPage(SIZE page, SIZE image)
{
    const auto fit = [](int32_t side, int32_t longer, int32_t pixels) {
        return int32_t(int64_t{side} * pixels / longer);
    };
    // Compares the proportions by cross products in 64 bits. A page of 850 by 1100 in an image of
    // 100 by 75 gives 110000 >= 63750, so the height fills the image: the width is 850 * 75 / 1100
    // = 57 pixels, 21 from the left. Both sides of the page must be above 0, which RenderPage
    // checks.
    if (int64_t{page.cy} * image.cx >= int64_t{page.cx} * image.cy) {
        const int32_t width = fit(page.cx, page.cy, image.cy);
        return AFFINEMATRIX(double(width) / page.cx, 0, 0, double(image.cy) / page.cy,
                            (image.cx - width) / 2, 0);
    }
    const int32_t height = fit(page.cy, page.cx, image.cx);
    return AFFINEMATRIX(double(image.cx) / page.cx, 0, 0, double(height) / page.cy, 0,
                        (image.cy - height) / 2);
}

// Displays with 256 colours show images as they can by themselves.
CRaster FitToDisplay(CRaster image)
{
    const CDCRenderContext screen("display", nullptr, nullptr, nullptr);
    const DEVICEINFO& info = screen.GetDevice()->info;
    if (info.bitsPixel == 8) return image;
    return ThumbDither(std::move(image), uint32_t(info.bitsPixel * info.planes));
}

} // namespace

// The images that were read are out of date, and stay until there are new ones.
void CThumbnailSet::Attach(CPageContainer& container, CPage* behind)
{
    pages = &container;
    background = behind;
    entries.resize(container.pages.size());
    for (size_t i = 0; i < entries.size(); ++i) {
        entries[i].isValid = false;
        // The images of layers are dropped here, unlike those of pages. A layer that is added
        // later has no entry until the next call.
        entries[i].layers.assign(container.pages[i]->layers.size(), {});
    }
}

CThumbnailSet::ENTRY* CThumbnailSet::FindEntry(int32_t page, int32_t layer)
{
    // A negative page becomes a huge number here and fails the same check. The pointer that is
    // returned holds until entries is resized.
    if (size_t(page) >= entries.size()) return nullptr;
    ENTRY& entry = entries[size_t(page)];
    if (layer < 0) return &entry;
    return size_t(layer) < entry.layers.size() ? &entry.layers[size_t(layer)] : nullptr;
}

const CPage* CThumbnailSet::GetPage(int32_t page) const
{
    // Null before Attach too, when entries may already hold images from a file.
    return pages && size_t(page) < pages->pages.size() ? pages->pages[size_t(page)].get() : nullptr;
}

// ---- images ----

const CRaster* CThumbnailSet::GetImage(int32_t page, int32_t layer)
{
    ENTRY* const entry = FindEntry(page, layer);
    if (!entry) return nullptr;
    // An image from a file is valid and is handed out without any drawing. When RenderPage gives
    // nothing, the entry stays invalid: this call returns the earlier image, if there is one, and
    // the next call tries again.
    if (!entry->isValid) {
        CRaster image = RenderPage(page, layer);
        entry->isValid = bool(image);
        if (image) entry->image = std::move(image);
    }
    return entry->image ? &entry->image : nullptr;
}

CRaster CThumbnailSet::RenderPage(int32_t number, int32_t layer, SIZE size) const
{
    const CPage* const constPage = GetPage(number);
    if (!constPage) return {};
    CPage& page = *pages->pages[size_t(number)];
    return SymRenderPixels(size, false, [&](CRenderContext& context) {
        const SIZE sheet = page.setup.size;
        // FitPage would divide by these sides. A page without a size leaves the image unpainted
        // and still counts as drawn.
        if (sheet.cx <= 0 || sheet.cy <= 0) return true;
        const StyleGuard noLine(context.line, GreNoLine);
        context.SetResolution(kUnitsPerInch); // by which patterns are as large as on other pages
        // The device mapping comes after the world matrix, so its inverse cancels it, and page
        // units land on image pixels as FitPage puts them.
        context.SetWorldMatrix(
            XformMultiply(FitPage(sheet, size), XformInvert(context.GetDeviceMapping())));
        const RECT& margins = page.setup.margins;
        // Margins that cross leave no area to fill, so the whole sheet is taken.
        const bool isInverted = margins.right < margins.left || margins.bottom < margins.top;
        const CPage* const painted = HasFill(page)                        ? &page
                                     : background && HasFill(*background) ? background
                                                                          : nullptr;
        context.FillRect(isInverted ? RECT{0, 0, sheet.cx, sheet.cy} : margins,
                         painted ? painted->GetFillStyle() : GreWhiteFill);
        if (background) background->Draw(context, 0);
        if (layer < 0) {
            page.Draw(context, 0);
        } else if (size_t(layer) < page.layers.size()) {
            if (layer > 0) page.layers[0]->Draw(context, 0);
            page.layers[size_t(layer)]->Draw(context, 0);
        }
        // When the drawing was stopped, the half-done image must not count, so that GetImage keeps
        // the earlier one.
        return !context.wasStopped;
    });
}

bool CThumbnailSet::Draw(CRenderContext& context, const RECT& target, uint32_t rop, int32_t page,
                         int32_t layer)
{
    const CRaster* const image = GetImage(page, layer);
    return image && GreDrawImage(context, GeoPixelsOf(target), rop, *image, nullptr);
}

void CThumbnailSet::UpdatePage(int32_t page, int32_t layer)
{
    ENTRY* const entry = FindEntry(page, kWholePage);
    if (!entry) return;
    // The image of the page shows all layers, so it is out of date whichever of them changed.
    entry->isValid = false;
    for (size_t i = 0; i < entry->layers.size(); ++i) {
        if (layer == kWholePage || size_t(layer) == i) entry->layers[i].isValid = false;
    }
}

// ---- file forms ----

// Images are kept as the display can show them.
void CThumbnailSet::KeepImage(uint32_t page, CRaster image)
{
    if (!image) return;
    if (entries.size() <= page) entries.resize(page + 1);
    // Valid at once, so it can be shown even before Attach, which then marks it invalid and makes
    // room for the layers.
    entries[page] = {true, FitToDisplay(std::move(image)), {}};
}

// Images that can't be read are made anew, and the records tell where the next ones and the pages
// are. So no error in here is one of the drawing.
bool CThumbnailSet::ReadRecord(CRecordStream& stream, FOURCC)
{
    // Only errors that come up inside the frame are forgotten; what went wrong before it stays. If
    // the frame itself can't be passed, its errors stay too and the answer is false.
    const uint32_t earlierStatus = stream.GetStatusCode();
    const bool isPassed = stream.ReadFramed(RECORDFRAME_CONTENT, [&] {
        ReadImages(stream);
        return true;
    });
    if (isPassed) stream.ForgetErrors(earlierStatus);
    return isPassed;
}

void CThumbnailSet::ReadImages(CRecordStream& stream)
{
    const WantedPages wanted(stream);
    uint32_t count = 0;
    if (!ReadPropertiesRecord(stream) || !stream.ReadVarUInt(count) || count > kMostPages) return;
    for (uint32_t page = 0; page < count; ++page) {
        CRaster image;
        bool isRead = false;
        // The callback answers true for an unwanted or unreadable image too, so that the frame
        // leads on to the next one and the page numbers stay in step. An image is kept only once
        // its frame is passed.
        if (!stream.ReadFramed(RECORDFRAME_THUMBNAIL, [&] {
                isRead = wanted.Has(page) && RasterReadRecord(image, stream);
                return true;
            })) {
            return;
        }
        if (isRead) KeepImage(page, std::move(image));
    }
}

bool CThumbnailSet::WriteRecord(CRecordStream& stream)
{
    return stream.WriteValue(uint8_t(CONTENT_THUMBNAILS)) &&
           stream.WriteFramed(RECORDFRAME_CONTENT, [&] {
               const auto count = uint32_t(entries.size());
               if (!WritePropertiesRecord(stream) || !stream.WriteVarUInt(count)) return false;
               for (uint32_t page = 0; page < count; ++page) {
                   // May draw the page now, if its image is out of date. A page without an image
                   // gets an empty one, for readers know pages by their order alone.
                   const CRaster* const image = GetImage(int32_t(page));
                   const CRaster none;
                   if (!stream.WriteFramed(RECORDFRAME_THUMBNAIL, [&] {
                           return RasterWriteRecord(image ? *image : none, stream);
                       })) {
                       return false;
                   }
               }
               return true;
           });
}

bool CThumbnailSet::ReadChunk(CChunkStream& stream, FOURCC)
{
    const WantedPages wanted(stream);
    uint32_t tag = 0, page = 0;
    bool isList = false;
    FOURCC id = 0;
    if (stream.Descend(isList, id) != CHUNK_ENTERED || !stream.ReadValue(tag) || tag != kBeginTag) {
        return false;
    }
    return ChunkReadGroup(stream, kBeginTag, [&](uint32_t item) {
        if (item == kPropertiesTag) return ReadPropertiesChunk(stream);
        // The number is read past and not used: images are counted as they come.
        if (uint32_t count; item == ITEM_COUNT) return stream.ReadValue(count);
        if (item != ITEM_IMAGE || page == kMostPages) return stream.SkipTag(item);
        // Unwanted images are counted as well, so that the later ones keep their numbers.
        const uint32_t number = page++;
        if (!wanted.Has(number)) return stream.SkipTag(item);
        return ChunkReadSized(stream, [&](uint32_t) {
            CRaster image;
            if (RasterRead(image, stream)) KeepImage(number, std::move(image));
            return true;
        });
    });
}
