/*
 * Stores a region as a head and a list of bands, and reads it back. Writing splits merged bands
 * into single rows and pads the list with zeros up to a rounded capacity. Reading gathers the
 * bands into rows again, and adding those rows merges the ones that are alike. A list that is out
 * of order yields no region but is still read to its end, so the stream stands behind it.
 */
#include "textengine/region/region_stream.h"

#include "textengine/arithmetic.h"
#include "textengine/stream_bytes.h"

#include <array>

// offset  size  field
//      0     4  mark
//      4    16  frame: x, y, width, height
//     20    16  bounds of the bands
//     36     8  offset of the bands
//     44     4  grid
//     48     2  band count
//     50     2  capacity: so many bands follow
//     52     4  1
//     56        bands: left, right, y

namespace
{

constexpr uint32_t kMark = 0x7FFFFFFF;
constexpr size_t kHeadSize = 56, kBandSize = 12;

// Puts stored bands together into rows. False when they are out of order.
class CRowCollector
{
public:
    explicit CRowCollector(TEREGION& region) : region(region) {}

    bool Add(int64_t left, int64_t right, int64_t y)
    {
        const TESPAN span{TeSaturate(left), TeSaturate(right)};
        const bool isNewRow = spans.empty() || y != top;
        if (isNewRow) {
            // With a grid of 10, a row at 20 may be followed by one at 30 or further down, but not
            // at 25, where the two would overlap.
            if (!spans.empty() && y < top + region.grid) return false;
            Finish();
            top = y;
        } else if (span.left < spans.back().right) {
            return false;
        }
        spans.push_back(span);
        return span.left < span.right;
    }
    // A row is handed on only when the next one begins, so this has to be called once more after
    // the last band.
    void Finish()
    {
        if (!spans.empty()) {
            TeRegionAddRows(region, TeSaturate(top), TeSaturate(top + region.grid), spans);
        }
        spans.clear();
    }

private:
    TEREGION& region;
    int64_t top = 0;
    std::vector<TESPAN> spans;
};

} // namespace

uint32_t TeRegionBandCount(const TEREGION& region)
{
    int64_t count = 0;
    for (const TEBAND& band : region.bands) {
        // A merged band counts once for each row: 0 to 30 with a grid of 10 makes three.
        count += (int64_t(band.bottom) - band.top) / region.grid;
    }
    return uint32_t(std::min<int64_t>(count, TE_MAX_BANDS + 1));
}

uint32_t TeRegionCapacity(uint32_t bandCount)
{
    // 0 to 64 bands give 64, and 65 give 128. The largest count allowed, 32767, gives 32768, which
    // still fits the 16 bits of its field.
    return std::max<uint32_t>((bandCount + 63) / 64 * 64, 64);
}

uint32_t TeRegionStreamSize(const TEREGION& region)
{
    return uint32_t(kHeadSize + TeRegionCapacity(TeRegionBandCount(region)) * kBandSize);
}

bool TeRegionWrite(CBytesToWrite& out, const TEREGION& region)
{
    const uint32_t count = TeRegionBandCount(region);
    // Checked before the first byte, so a refusal leaves the output as it was.
    if (count > TE_MAX_BANDS) return false;
    out.Add32(kMark);
    out.AddRect(region.frame);
    out.AddRect(TeRegionBounds(region));
    // The offset is zero because the bands are written with their full coordinates.
    out.AddZeros(8);
    out.Add32(uint32_t(region.grid));
    out.Add16(count);
    out.Add16(TeRegionCapacity(count));
    out.Add32(1);
    for (auto row = TeRegionRowAt(region, INT64_MIN); !row.empty();
         row = TeRegionNextRow(region, row)) {
        for (int64_t y = row[0].top; y < row[0].bottom; y += region.grid) {
            for (const TEBAND& band : row) {
                out.Add32(uint32_t(band.left));
                out.Add32(uint32_t(band.right));
                out.Add32(uint32_t(y));
            }
        }
    }
    out.AddZeros((TeRegionCapacity(count) - count) * kBandSize);
    return true;
}

bool TeRegionRead(CTextHost& host, std::shared_ptr<const TEREGION>& region)
{
    region = nullptr;
    std::array<uint8_t, kHeadSize> head;
    if (!ReadRecord(host, head)) return false;
    CBytesRead in(head.data() + 4);
    auto read = std::make_shared<TEREGION>();
    read->frame = in.TakeRect();
    in.Skip(16);
    const int64_t offsetX = in.TakeInt(), offsetY = in.TakeInt();
    read->grid = in.TakeInt();
    const uint32_t count = in.Take16(), capacity = in.Take16();

    // With a grid below 1 the rows would have no height.
    bool makesSense = read->grid >= 1 && count <= capacity;
    CRowCollector rows(*read);
    uint32_t index = 0;
    const bool isWhole = ReadEntries(host, capacity, kBandSize, [&](CBytesRead band) {
        const int64_t left = offsetX + band.TakeInt(), right = offsetX + band.TakeInt();
        // Entries behind the count are padding. They are taken from the stream, but their values
        // don't matter.
        if (index++ >= count || !makesSense) return;
        makesSense = rows.Add(left, right, offsetY + band.TakeInt());
    });
    if (makesSense) {
        rows.Finish();
        region = std::move(read);
    }
    // Tells only whether all bytes came; whether they made sense shows in the region being set or
    // null.
    return isWhole;
}
