// Rows are sampled into lines of pixel values, made into the target's and combined there. Plain
// copies between equal formats move bytes.
#include "platform/pixels/pixel_transfer.h"

#include "platform/device/device_context.h"
#include "platform/pixels/pixel_conversion.h"
#include "platform/pixels/raster_operations.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

namespace
{

// The first position in a stretch at which the condition doesn't hold any more.
template <class Condition> int32_t EndOf(int32_t from, int32_t to, const Condition& holdsAt)
{
    // Halves the stretch, so the condition must hold for a leading part and fail for all the rest,
    // as it does for sources that only rise or only fall. If it holds throughout, the end is
    // returned.
    while (from < to) {
        const int32_t middle = std::midpoint(from, to);
        if (holdsAt(middle)) {
            from = middle + 1;
        } else {
            to = middle;
        }
    }
    return from;
}

// Which source pixel each target pixel shows, in one direction.
class Sampling
{
public:
    // Either pair may run backwards: one alone mirrors, both cancel out. The members are 64 bits
    // wide so that differences of 32-bit edges fit. The size is computed from first, which must
    // stay declared before it.
    Sampling(int32_t from, int32_t to, int32_t sourceFrom, int32_t sourceTo)
        : first(std::min(from, to)), size(std::max(from, to) - first),
          sourceFirst(std::min(sourceFrom, sourceTo)),
          sourceSize(std::max(sourceFrom, sourceTo) - sourceFirst),
          isMirrored((from > to) != (sourceFrom > sourceTo))
    {
    }
    bool IsEmpty() const { return size == 0 || sourceSize == 0; }
    bool IsPlain() const { return size == sourceSize && !isMirrored; }
    bool IsEnlarging() const { return size > sourceSize; }
    // Takes the source under the middle of the position: 4 target pixels over 2 sources show 0, 0,
    // 1, 1, and 2 over 4 show 1 and 3. The position must lie within the box and the size be above
    // 0, for the arithmetic is unsigned and divides by it.
    int64_t SourceOf(int position) const
    {
        const int64_t i = isMirrored ? first + size - 1 - position : position - first;
        return sourceFirst +
               int64_t(uint64_t(2 * i + 1) * uint64_t(sourceSize) / uint64_t(2 * size));
    }
    // Narrows a stretch of the target to what shows source pixels 0 to limit - 1.
    void Narrow(int32_t& from, int32_t& to, int limit) const
    {
        // Sources rise along the target, or fall when mirrored, so the limit that is met first
        // changes sides. With a box from 0 to 10 over sources -3 to 7 and a limit of 5, the
        // stretch from 3 to 8 is left.
        const auto isBefore = [&](int position) {
            return isMirrored ? SourceOf(position) >= limit : SourceOf(position) < 0;
        };
        const auto isBeforeEnd = [&](int position) {
            return isMirrored ? SourceOf(position) >= 0 : SourceOf(position) < limit;
        };
        from = EndOf(from, to, isBefore);
        to = EndOf(from, to, isBeforeEnd);
    }
    // The source pixels that this stretch of the target shows.
    void Read(int from, int to, int32_t& low, int32_t& high) const
    {
        // The two ends are enough, for the sources between them lie between theirs. The stretch
        // must not be empty.
        const auto a = int32_t(SourceOf(from)), b = int32_t(SourceOf(to - 1));
        low = std::min(a, b);
        high = std::max(a, b) + 1;
    }
    // For when a cut-out replaces the source: its pixels count from the corner of the cut.
    void MoveSource(int by) { sourceFirst += by; }

private:
    int64_t first, size, sourceFirst, sourceSize;
    bool isMirrored;
};

// Lines of the source as the target shows them. Enlarging shows the same line again and again.
class SampledLines
{
public:
    SampledLines(const Surface& source, const Sampling& across, const RECT& seen,
                 PixelConversion& conversion)
        : source(source), across(across), conversion(conversion), first(seen.left),
          places(across.IsPlain() ? 0 : size_t(seen.right - seen.left)),
          line(size_t(seen.right - seen.left))
    {
        // The places are worked out once for all rows, so MoveSource must have been called before,
        // and the seen columns must already be narrowed to the source.
        const int step = source.GetStep();
        for (size_t i = 0; i < places.size(); ++i) {
            places[i] = int(across.SourceOf(first + int(i))) * step;
        }
    }
    const uint32_t* Line(int left, int right, int row)
    {
        // The kept line is already converted: shown three times as high, a source row is read once
        // for three target rows. The pointer holds the line only until the next call.
        if (left == lineLeft && right == lineRight && row == lineRow) return line.data();
        lineLeft = left;
        lineRight = right;
        lineRow = row;
        Read(left, right, row, line.data());
        conversion.Convert(std::span(line).first(size_t(right - left)));
        return line.data();
    }
    // Reads pixels as the source has them.
    void Read(int left, int right, int row, uint32_t* pixels) const
    {
        const int count = right - left;
        if (places.empty()) {
            source.ReadPixels(int(across.SourceOf(left)), row, count, pixels);
        } else {
            const auto shown = std::span(places).subspan(size_t(left - first), size_t(count));
            source.ReadPlaces(shown, row, pixels);
        }
    }

private:
    const Surface& source;
    const Sampling& across;
    PixelConversion& conversion;
    const int first;
    std::vector<int> places; // in a row; none when they follow each other
    std::vector<uint32_t> line;
    int lineLeft = 0, lineRight = 0, lineRow = -1;
};

// The part of a surface that a blit onto the same surface reads.
Surface Cut(const Surface& surface, const RECT& box)
{
    // Pixel values move unchanged and the source's colour table isn't taken along, so colours must
    // still be asked of the original surface.
    Surface part(box.right - box.left, box.bottom - box.top, 1, surface.bits);
    std::vector<uint32_t> row(size_t(part.width));
    for (int y = 0; y < part.height; ++y) {
        surface.ReadPixels(box.left, box.top + y, part.width, row.data());
        part.WritePixels(0, y, part.width, row.data());
    }
    return part;
}

// Some pixels at the ends of rows whose pixels share bytes.
void CopyFew(const Surface& source, int sourceX, int sourceY, Surface& target, int x, int y,
             int count)
{
    // Callers pass less than a byte's worth of pixels, at most 7 of one bit, so 8 places are
    // enough.
    std::array<uint32_t, 8> pixels;
    source.ReadPixels(sourceX, sourceY, count, pixels.data());
    target.WritePixels(x, y, count, pixels.data());
}

// Moves bytes; the columns must begin at the same bit of theirs.
void CopyRow(const Surface& source, int sourceX, int sourceY, Surface& target, int x, int y,
             int count)
{
    const int bits = target.bits;
    if (bits == 32 && source.isShared) { // the fourth byte becomes 0
        const uint8_t* from = source.Row(sourceY) + ptrdiff_t{sourceX} * 4;
        auto* to = reinterpret_cast<uint32_t*>(target.Row(y)) + x;
        for (int i = 0; i < count; ++i) {
            uint32_t pixel;
            std::memcpy(&pixel, from + ptrdiff_t{i} * 4, 4);
            to[i] = pixel & 0xFFFFFF;
        }
        return;
    }
    if (bits < 8) {
        // At one bit per pixel, 20 pixels from x = 3 on split into a head of 5 up to the byte's
        // edge, a tail of 7, and one whole byte between them for memcpy. Without the split,
        // neighbours in the shared bytes would be overwritten.
        const int perByte = 8 / bits;
        const int head = std::min(count, (perByte - x % perByte) % perByte);
        const int tail = (count - head) % perByte;
        CopyFew(source, sourceX, sourceY, target, x, y, head);
        CopyFew(source, sourceX + count - tail, sourceY, target, x + count - tail, y, tail);
        sourceX += head;
        x += head;
        count -= head + tail;
    }
    std::memcpy(target.Row(y) + int64_t{x} * bits / 8,
                source.Row(sourceY) + int64_t{sourceX} * bits / 8,
                size_t(int64_t{count} * bits / 8));
}

// Rows that fill both surfaces lie together in memory and move as one.
bool CopyWholeRows(const Surface& source, int sourceX, int sourceY, Surface& target,
                   const RECT& box)
{
    if (sourceX != 0 || box.left != 0 || box.right != target.width ||
        source.width != target.width || source.stride != target.stride ||
        (target.bits == 32 && source.isShared)) {
        return false;
    }
    // With a negative stride the last row lies lowest in memory, and the block starts there. The
    // strides are equal, so both surfaces run the same way.
    const int rows = box.bottom - box.top, lowest = target.stride < 0 ? rows - 1 : 0;
    std::memcpy(target.Row(box.top + lowest), source.Row(sourceY + lowest),
                size_t(rows) * size_t(std::abs(target.stride)));
    return true;
}

// Calls paint(left, right, y) for each piece of a row that can be seen. Memory is read fastest
// forwards: rows that lie the other way round go from the bottom up.
template <class Paint>
void ForEachRow(const PixelRegion& clip, const RECT& seen, bool upwards, Paint paint)
{
    for (const pixman_box32_t& visible : clip.Boxes()) {
        const RECT part = Intersect(seen, {visible.x1, visible.y1, visible.x2, visible.y2});
        if (IsEmpty(part)) continue;
        for (int i = 0; i < part.bottom - part.top; ++i) {
            paint(part.left, part.right, upwards ? part.bottom - 1 - i : part.top + i);
        }
    }
}

// What the target shows of the source: narrowed in both directions, empty when it shows nothing.
RECT FindSeen(const PixelRegion& clip, const PixelTransfer& transfer, const Sampling& across,
              const Sampling& down)
{
    const pixman_box32_t& bounds = clip.Bounds();
    RECT seen = Intersect(InOrder(transfer.box), {bounds.x1, bounds.y1, bounds.x2, bounds.y2});
    // Emptiness is settled before Narrow is called, because SourceOf divides by the size.
    if (across.IsEmpty() || down.IsEmpty() || IsEmpty(seen)) return {0, 0, 0, 0};
    across.Narrow(seen.left, seen.right, transfer.source.width);
    down.Narrow(seen.top, seen.bottom, transfer.source.height);
    return seen;
}

} // namespace

void TransferPixels(DeviceContext& context, const PixelRegion& clip, const PixelTransfer& transfer)
{
    const RECT &box = transfer.box, &sourceBox = transfer.sourceBox;
    Sampling across(box.left, box.right, sourceBox.left, sourceBox.right);
    Sampling down(box.top, box.bottom, sourceBox.top, sourceBox.bottom);
    const RECT seen = FindSeen(clip, transfer, across, down);
    if (IsEmpty(seen)) return;

    Surface& target = *context.Pixels();
    const Surface* source = &transfer.source;
    std::optional<Surface> cut;
    // Where the parts read and written overlap, pixels already written would be read again. Only
    // then is the part to be read copied, and both samplings count from its corner afterwards.
    if (source == &target) {
        RECT read;
        across.Read(seen.left, seen.right, read.left, read.right);
        down.Read(seen.top, seen.bottom, read.top, read.bottom);
        if (!IsEmpty(Intersect(read, seen))) {
            source = &cut.emplace(Cut(target, read));
            across.MoveSource(-read.left);
            down.MoveSource(-read.top);
        }
    }

    const bool upwards = source->stride < 0;
    const ContextState& state = context.state;
    const uint32_t operation = transfer.operation;
    const bool copies = operation >> 16 == SRCCOPY >> 16;
    // Made from the original source even after a cut, since the cut lacks its colours.
    PixelConversion conversion(transfer.source, target, ResolveColor(context, state.textColor),
                               ResolveColor(context, state.backgroundColor), transfer.key,
                               operation >> 16 == SRCAND >> 16);
    const int sourceX = int(across.SourceOf(seen.left));
    // Identity alone isn't enough, for it also holds between 24 and 32 bits, whose bytes differ.
    // The columns must begin at the same bit too: at one bit per pixel, source column 10 can go to
    // 2 but not to 3.
    if (copies && conversion.IsIdentity() && across.IsPlain() && source->bits == target.bits &&
        (sourceX - seen.left) * target.bits % 8 == 0) {
        const int sourceY = int(down.SourceOf(seen.top));
        // One block can't leave out what lies between several clip boxes, so it needs a single
        // one.
        if (down.IsPlain() && clip.Boxes().size() == 1 &&
            CopyWholeRows(*source, sourceX, sourceY, target, seen)) {
            return;
        }
        return ForEachRow(clip, seen, upwards, [&](int left, int right, int y) {
            CopyRow(*source, sourceX + left - seen.left, int(down.SourceOf(y)), target, left, y,
                    right - left);
        });
    }

    SampledLines lines(*source, across, seen, conversion);
    // With nothing to convert, lines go straight into the target's row. Enlarging is left to the
    // next branch, where the kept line spares reading it anew.
    if (copies && conversion.IsIdentity() && target.bits == 32 && !down.IsEnlarging()) {
        return ForEachRow(clip, seen, upwards, [&](int left, int right, int y) {
            lines.Read(left, right, int(down.SourceOf(y)),
                       reinterpret_cast<uint32_t*>(target.Row(y)) + left);
        });
    }
    if (copies) {
        return ForEachRow(clip, seen, upwards, [&](int left, int right, int y) {
            const uint32_t* line = lines.Line(left, right, int(down.SourceOf(y)));
            target.WritePixels(left, y, right - left, line);
        });
    }

    // An empty ink stands in when the operation uses no pattern, so that only a brush without ink
    // ends the work here.
    const std::optional<Ink> ink =
        UsesPattern(operation) ? BrushInk(context, target, *state.brush) : Ink{};
    if (!ink) return;
    std::vector<uint32_t> patterns(size_t(seen.right - seen.left)), targets(patterns.size());
    ForEachRow(clip, seen, upwards, [&](int left, int right, int y) {
        const int count = right - left;
        const uint32_t* line = lines.Line(left, right, int(down.SourceOf(y)));
        ReadInk(*ink, left, y, count, patterns.data());
        // The target's own pixels are an operand, so they are read first, and the result takes
        // their place in the buffer.
        target.ReadPixels(left, y, count, targets.data());
        CombineTernary(operation, patterns.data(), line, targets.data(), count);
        target.WritePixels(left, y, count, targets.data());
    });
}

RECT InOrder(const RECT& box)
{
    return {std::min(box.left, box.right), std::min(box.top, box.bottom),
            std::max(box.left, box.right), std::max(box.top, box.bottom)};
}

// Both boxes must be in order. If they don't meet, an edge comes out on or past its opposite, so
// ask IsEmpty before using the width or height.
RECT Intersect(const RECT& a, const RECT& b)
{
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
            std::min(a.bottom, b.bottom)};
}
