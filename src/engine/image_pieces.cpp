/*
 * Cuts an image into rectangles that a device can stretch, and hands them to a sink from top to
 * bottom. Upright images go in runs between their holes; turned ones go row by row, or in blocks
 * where they are enlarged. Shrunk ones are first brought to their size in bands, and mixed with
 * what lies below if they have holes. The sink has to use the samples before it returns, since
 * buffers are filled again. False comes from the sink alone and ends the cutting, while a lack of
 * memory leaves something out and answers true.
 */
#include "engine/image_pieces.h"

#include "geometry/points/rectangles.h"
#include "geometry/points/rounding.h"
#include "raster/packed_dib.h"
#include "raster/pixel_reader.h"
#include "raster/raster_sampling.h"
#include "raster/raster_shrinking.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace
{

// Bands and pieces include their last row, so the next one begins one further. The sum is pressed
// into range instead of overflowing.
constexpr int32_t After(int32_t last)
{
    return GeoSaturate(int64_t(last) + 1);
}

// As much as is kept at once.
template <class Draw> bool CutBands(const PIXELBOX& visible, int32_t rows, Draw draw)
{
    // The last band takes the rest: with 64 rows at once, 0 to 149 becomes 0 to 63, 64 to 127 and
    // 128 to 149.
    PIXELBOX band = visible;
    for (; band.top <= visible.bottom; band.top = After(band.bottom)) {
        band.bottom = std::min(GeoSaturate(int64_t(band.top) + rows - 1), visible.bottom);
        if (!draw(band)) return false;
    }
    return true;
}

// The pixels of a row from `first` on.
void SampleRow(const CRaster& image, const CPixelReader& reader, const TURNEDROW& row,
               int32_t first, std::span<uint8_t> to)
{
    // The size of the buffer tells how many pixels are wanted. They must lie between the row's
    // left and right, for the fast way below doesn't check whether it is still inside the image.
    const size_t count = to.size() / sizeof(BGR);
    if (image.bitsPerPixel != 24) {
        for (size_t i = 0; i < count; ++i) {
            const BGR color = reader.Read(row.SourceOf(first + int32_t(i)));
            std::memcpy(&to[i * sizeof color], &color, sizeof color);
        }
        return;
    }
    // The commonest images, and the largest ones.
    constexpr int64_t kHalf = int64_t(1) << (TURNEDROW::kFractionBits - 1);
    // Does what SourceOf does, but by adding fixed-point steps. The half turns the cut of the
    // shift into rounding: 3.6 becomes 4.1 and then 4.
    const int64_t skipped = int64_t(first) - row.left;
    int64_t column = row.column + skipped * row.columnStep + kHalf;
    int64_t line = row.line + skipped * row.lineStep + kHalf;
    const uint8_t* const top = image.Row(0);
    const int64_t rowSize = image.bytesPerRow;
    uint8_t* out = to.data();
    for (size_t i = 0; i < count; ++i, out += sizeof(BGR)) {
        std::memcpy(out,
                    top - (line >> TURNEDROW::kFractionBits) * rowSize +
                        (column >> TURNEDROW::kFractionBits) * int64_t(sizeof(BGR)),
                    sizeof(BGR));
        column += row.columnStep;
        line += row.lineStep;
    }
}

bool CutRows(const CTurnedPlace& place, const CRaster& image, const PIXELBOX& visible,
             bool keepsMask, ImagePieceSink draw)
{
    // With a mask to send, a row goes out whole; with holes but without that, it is split at them.
    const bool hasHoles = image.IsMask(), sendsMask = hasHoles && keepsMask;
    const CPixelReader reader(image);
    const CHoleReader holes(image);
    // One row, used again for each. Sample i belongs to column left + i, also where a run begins
    // later.
    CRaster samples = RasterMake(visible.right - visible.left + 1, 1, 24);
    if (!samples) return true;
    if (sendsMask) RasterInitMask(samples, true);

    TURNEDROW row;
    for (int32_t y = visible.top; y <= visible.bottom && place.FindRow(y, row); ++y) {
        const int32_t left = std::max(row.left, visible.left);
        const int32_t count = std::min(row.right, visible.right) - left + 1;
        if (count <= 0) continue;
        // Just the runs that go out are sampled, so hidden pixels cost nothing but the question
        // for their hole.
        const auto send = [&](int32_t from, int32_t to) { // the first one, and that after the last
            if (from == to) return true;
            const PIXELBOX box{left + from, y, left + to - 1, y};
            uint8_t* const first = samples.Row(0) + size_t(from) * sizeof(BGR);
            SampleRow(image, reader, row, box.left, {first, size_t(to - from) * sizeof(BGR)});
            return draw(box, samples, {from, 0, to - 1, 0}, box);
        };
        // With holes at 3 and 4 of 10 pixels, 0 to 2 go out at the first hole, nothing at the
        // second, and 5 to 9 after the loop.
        int32_t sent = 0; // and holes passed
        for (int32_t i = 0; i < count && hasHoles; ++i) {
            const bool isClear = holes.IsClear(row.SourceOf(left + i));
            if (sendsMask) {
                // Written for clear and opaque pixels alike, so that no bit of the row before
                // stays behind.
                RasterSetMaskBit(samples, {i, 0}, !isClear);
            } else if (isClear) {
                if (!send(sent, i)) return false;
                sent = i + 1;
            }
        }
        if (!send(sent, count)) return false;
    }
    return true;
}

// Where an image is enlarged, a block of pixels shows one of its own. The image's edges cut through
// blocks: what all rows of a block have goes at once, the rest row by row.
class CBlockCutter
{
public:
    // The origin steps back to where a block begins: with the box at 100, blocks of 4 and 105 as
    // the first visible column it is 104. The 2 added to the count makes room for a cut block at
    // either end. Members are set up in the order of their declaration, so `size` must stand
    // before `origin`, and `samples` before `isClear`.
    CBlockCutter(const CTurnedPlace& place, const CRaster& image, const PIXELBOX& visible,
                 ImagePieceSink draw)
        : place(place), image(image), visible(visible), draw(draw), reader(image), holes(image),
          size(place.GetBlockSize()),
          origin(visible.left - (visible.left - place.GetBox().left) % size),
          samples(RasterMake((visible.right - visible.left) / size + 2, 1, 24)),
          isClear(size_t(samples.width))
    {
    }

    bool Cut();

private:
    int32_t StartOf(int32_t block) const { return GeoSaturate(origin + int64_t(block) * size); }
    bool Sample(int64_t top);
    bool FindShared(PIXELBOX& shared);
    bool SendRows(PIXELBOX shared) const;
    bool Send(const PIXELBOX& piece) const;

    // References to what the caller owns, so a cutter may not outlive the call that made it.
    const CTurnedPlace& place;
    const CRaster& image;
    const PIXELBOX& visible;
    const ImagePieceSink draw;
    const CPixelReader reader;
    const CHoleReader holes;
    const int32_t size, origin; // the first block may begin beside what is visible
    // Of the blocks side by side that are being drawn:
    CRaster samples;
    std::vector<bool> isClear;
    std::vector<TURNEDROW> rows; // those that are visible
    int32_t left, right;         // the first and the last visible column of any
};

bool CBlockCutter::Cut()
{
    // For each row of blocks, FindShared comes first, because Sample needs its `left` and `right`,
    // and SendRows its `rows`. Sending comes last, as it reads the samples.
    if (!samples) return true;
    // May lie above what is visible, so that blocks keep the same borders however the image is
    // clipped.
    int64_t top = visible.top - (visible.top - place.GetBox().top) % size;
    for (; top <= visible.bottom; top += size) {
        PIXELBOX shared{visible.left, std::max(int32_t(top), visible.top), visible.right,
                        std::min(GeoSaturate(top + size - 1), visible.bottom)};
        if (!FindShared(shared) || !Sample(top)) return true;
        if (!Send(shared) || !SendRows(shared)) return false;
    }
    return true;
}

// Leaves the columns that all rows have. False: a row is none.
bool CBlockCutter::FindShared(PIXELBOX& shared)
{
    // Narrows `shared` to what the rows have in common and widens `left` and `right` to what any
    // has. Rows from 10 to 20 and from 13 to 25 share 13 to 20 and span 10 to 25. Without a common
    // column, `shared` ends up with its left beyond its right.
    rows.resize(size_t(shared.bottom - shared.top + 1));
    left = visible.right;
    right = visible.left;
    for (size_t i = 0; i < rows.size(); ++i) {
        if (!place.FindRow(shared.top + int32_t(i), rows[i])) return false;
        left = std::min(left, std::max(rows[i].left, visible.left));
        right = std::max(right, std::min(rows[i].right, visible.right));
        shared.left = std::max(shared.left, rows[i].left);
        shared.right = std::min(shared.right, rows[i].right);
    }
    return true;
}

// Under the middle of each block. Where the image's edge cuts through it, the middle row may end
// far away; then the first or the last one comes nearer.
bool CBlockCutter::Sample(int64_t top)
{
    const bool hasHoles = image.IsMask();
    const int32_t middle = size / 2;
    // The middle row stands first, so that it wins when distances are equal.
    struct {
        int32_t offset;
        TURNEDROW row;
    } candidates[] = {{middle, {}}, {0, {}}, {size - 1, {}}};
    for (auto& [offset, row] : candidates) {
        const int64_t y = std::min<int64_t>(top + offset, place.GetBox().bottom);
        if (!place.FindRow(int32_t(y), row)) return false;
    }
    for (int32_t i = (left - origin) / size; i <= (right - origin) / size; ++i) {
        const int32_t column = GeoSaturate(int64_t(StartOf(i)) + middle);
        int64_t nearest = INT64_MAX;
        POINT source{};
        for (const auto& [offset, row] : candidates) {
            // The nearest pixel of the row that belongs to the image. With blocks of 8, a middle
            // row that ends 14 columns short gives 14 * 14 = 196, while the last row, 3 lower and
            // 1 column short, gives 1 + 9 = 10 and is taken.
            const int32_t x = std::clamp(column, row.left, row.right);
            const int64_t across = int64_t(x) - column, down = offset - middle;
            const int64_t distance = across * across + down * down;
            if (distance >= nearest) continue;
            nearest = distance;
            source = row.SourceOf(x);
            if (distance == 0) break; // as in most blocks
        }
        const BGR color = reader.Read(source);
        std::memcpy(samples.Row(0) + size_t(i) * sizeof color, &color, sizeof color);
        isClear[size_t(i)] = hasHoles && holes.IsClear(source);
    }
    return true;
}

// What lies beside the shared columns.
bool CBlockCutter::SendRows(PIXELBOX shared) const
{
    if (shared.left > shared.right) { // none: each row goes whole
        // Now the left piece below reaches to the end of its row, and the right one begins beyond
        // what is visible and is empty.
        shared.right = visible.right;
        shared.left = After(shared.right);
    }
    for (int32_t y = shared.top; y <= shared.bottom; ++y) {
        const TURNEDROW& row = rows[size_t(y - shared.top)];
        const int32_t left = std::max(row.left, visible.left);
        const int32_t right = std::min(row.right, visible.right);
        if (!Send({left, y, std::min(right, shared.left - 1), y}) ||
            !Send({shared.right + 1, y, right, y}))
            return false;
    }
    return true;
}

// Blocks that are cut go by themselves, so that the others keep their size.
bool CBlockCutter::Send(const PIXELBOX& piece) const
{
    // Empty pieces are usual here: rows without anything beside the shared columns, and blocks
    // without shared ones.
    if (piece.left > piece.right) return true;
    const auto isWhole = [&](int32_t i) {
        return StartOf(i) >= piece.left && StartOf(i + 1) - 1 <= piece.right;
    };
    // With blocks of 4 from 100 on, the piece from 102 to 111 sends 102 to 103 alone and then 104
    // to 111 as two blocks. Sent together, the device would spread three samples evenly over ten
    // pixels. Clear blocks are passed over and end a run.
    const int32_t end = (piece.right - origin) / size + 1;
    int32_t from = (piece.left - origin) / size, to;
    for (; from < end; from = to) {
        to = from + 1;
        if (isClear[size_t(from)]) continue;
        while (to < end && isWhole(from) && isWhole(to) && !isClear[size_t(to)])
            ++to;
        const PIXELBOX box{std::max(StartOf(from), piece.left), piece.top,
                           std::min(StartOf(to) - 1, piece.right), piece.bottom};
        if (!draw(box, samples, {from, 0, to - 1, 0}, box)) return false;
    }
    return true;
}

} // namespace

bool GreCutTurnedImage(const CTurnedPlace& place, const CRaster& image, const PIXELBOX& visible,
                       bool keepsMask, ImagePieceSink draw)
{
    // A block of one pixel means that the image isn't enlarged.
    return place.GetBlockSize() == 1 ? CutRows(place, image, visible, keepsMask, draw)
                                     : CBlockCutter(place, image, visible, draw).Cut();
}

bool GreCutUprightImage(const PIXELBOX& box, const CRaster& image, const PIXELBOX& part,
                        const PIXELBOX& visible, ImagePieceSink draw)
{
    // The pieces leave out the holes, so what is sent needs no mask. The holes are still looked up
    // in `image`.
    CRaster opaque = image;
    opaque.mask.clear();
    opaque.onesAreClear = false;
    if (opaque.kind == RASTER_MASK) opaque.kind = RASTER_DIB;
    const SAMPLING columns{box.left, box.right, part.left, part.right};
    const SAMPLING rows{box.top, box.bottom, part.top, part.bottom};
    PIXELBOX piece = visible;
    for (; piece.top <= visible.bottom; piece.top = After(piece.bottom)) {
        const int32_t source = rows.SourceOf(piece.top);
        // Enlarged three times, an image has three rows with the same holes, which go out as one
        // piece.
        piece.bottom = piece.top; // and the rows that show the same
        while (piece.bottom < visible.bottom && rows.SourceOf(piece.bottom + 1) == source)
            ++piece.bottom;
        piece.left = visible.left;
        // Runs one column too far, so that the end closes the last run just as a hole does. With 0
        // to 9 visible and a hole at 3, the pieces are 0 to 2 and 4 to 9.
        for (int32_t x = visible.left; x <= visible.right + 1; ++x) {
            if (x <= visible.right && !RasterIsMaskPixel(image, {columns.SourceOf(x), source}))
                continue;
            piece.right = x - 1;
            if (piece.left < x && !draw(box, opaque, part, piece)) return false;
            piece.left = x + 1;
        }
    }
    return true;
}

namespace
{

// Adds what shows through where the opacity is not white. False: an image is missing.
bool AddBelow(CRaster& shown, const CRaster& opacity, const CRaster& below)
{
    // A band that couldn't be read or shrunk is empty and fails here by its size, before anything
    // is read beyond its end.
    const size_t size = shown.pixels.size();
    if (size == 0 || opacity.pixels.size() != size || below.pixels.size() != size) return false;
    for (size_t i = 0; i < size; ++i) {
        // `shown` must be weighed by its opacity already, so that the sum stays within 255. Where
        // the opacity is 155 and 200 lies below, (200 * 100 + 127) / 255 = 78 is added.
        const int clear = 255 - opacity.pixels[i];
        shown.pixels[i] = uint8_t(shown.pixels[i] + (below.pixels[i] * clear + 127) / 255);
    }
    return true;
}

// What a band shows of a turned image, and black beside it.
CRaster Turn(const CTurnedPlace& place, const CRaster& image, const PIXELBOX& band)
{
    // Both an image and its opacity are turned like this. Beside the image both stay black, so
    // AddBelow puts in there what lies below, unchanged.
    const auto [width, height] = GeoCountPixels(band);
    CRaster turned = RasterMake(width, height, 24);
    if (!turned || !image) return {};
    CutRows(place, image, band, false,
            [&](const PIXELBOX& box, const CRaster& row, const PIXELBOX& part, const PIXELBOX&) {
                std::memcpy(turned.Row(box.top - band.top) +
                                sizeof(BGR) * size_t(box.left - band.left),
                            row.Row(0) + sizeof(BGR) * size_t(part.left),
                            sizeof(BGR) * size_t(GeoCountPixels(box).cx));
                return true;
            });
    return turned;
}

} // namespace

// First it is brought to its size there, and then turned.
bool GreCutShrunkTurnedImage(const std::array<POINT, 4>& corners, const CRaster& image,
                             const PIXELBOX& part, const PIXELBOX& visible, PixelSource below,
                             ImagePieceSink draw)
{
    constexpr int32_t kRows = 2048;    // more than most screens have, for neighbours need the same
    constexpr int32_t kMixedRows = 64; // few, so that all take the same memory
    // The size that the image has along its own sides. `whole` stands for the shrunk image, which
    // takes the place of the part from here on.
    const SIZE size = CTurnedPlace(corners, part).GetSize();
    const PIXELBOX whole{0, 0, size.cx - 1, size.cy - 1};
    const CRaster opacity = image.IsMask() ? RasterGetOpacity(image) : CRaster();
    return CutBands(visible, kRows, [&](const PIXELBOX& band) {
        // Just the section that the band needs is shrunk. The place is told where it begins, since
        // the raster starts there and not at 0, 0.
        const PIXELBOX shown = CTurnedPlace(corners, whole).FindSources(band);
        const CRaster shrunk = RasterShrink(image, part, whole, shown);
        const CTurnedPlace place(corners, whole, {shown.left, shown.top});
        if (!opacity) return !shrunk || CutRows(place, shrunk, band, false, draw);
        const CRaster shrunkOpacity = RasterShrink(opacity, part, whole, shown);
        // Sends full rectangles, with the background beside the image mixed in. What lies below is
        // read before its piece is drawn, and the pieces don't overlap.
        return CutBands(band, kMixedRows, [&](const PIXELBOX& piece) {
            CRaster turned = Turn(place, shrunk, piece);
            return !AddBelow(turned, Turn(place, shrunkOpacity, piece), below(piece)) ||
                   draw(piece, turned, {0, 0, turned.width - 1, turned.height - 1}, piece);
        });
    });
}

bool GreCutShrunkUprightImage(const PIXELBOX& box, const CRaster& image, const PIXELBOX& part,
                              const PIXELBOX& visible, PixelSource below, ImagePieceSink draw)
{
    constexpr int32_t kRows = 128;
    const CRaster opacity = image.IsMask() ? RasterGetOpacity(image) : CRaster();
    return CutBands(visible, kRows, [&](const PIXELBOX& band) {
        // Needs no turning, so the band is shrunk straight into its place on the device. If the
        // mixing fails, this band is left out and the next one follows.
        CRaster shrunk = RasterShrink(image, part, box, band);
        if (opacity && !AddBelow(shrunk, RasterShrink(opacity, part, box, band), below(band)))
            return true;
        return !shrunk || draw(band, shrunk, {0, 0, shrunk.width - 1, shrunk.height - 1}, band);
    });
}
