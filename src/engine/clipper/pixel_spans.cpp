// Two lines are combined border by border: where one of them begins or ends, the result may.
#include "engine/clipper/pixel_spans.h"

#include "engine/device/coordinate_clamp.h"

#include <algorithm>

namespace
{

// For each operation, a bit for being in neither, in the first, in the second and in both.
constexpr uint32_t kResults[] = {0, 0b1000, 0b1110, 0b0110, 0b0010};

// Each span has two borders: its first pixel, and the one after its last.
class BorderWalk
{
public:
    explicit BorderWalk(std::span<const SPAN> spans) : spans(spans) { Find(); }

    int64_t GetNext() const { return next; } // beyond all pixels at the end
    bool IsInside() const { return inside; }
    void PassUpTo(int64_t place)
    {
        if (next != place) return;
        index += inside;
        inside = !inside;
        Find();
    }

private:
    void Find()
    {
        next = index == spans.size() ? INT64_MAX
               : inside              ? int64_t(spans[index].last) + 1
                                     : spans[index].first;
    }

    std::span<const SPAN> spans;
    size_t index = 0;
    bool inside = false;
    int64_t next;
};

void AddSpan(SPANLIST& line, SPAN span)
{
    // Those from `begin` to `end` touch it and become one with it.
    const auto begin = std::lower_bound(line.begin(), line.end(), span.first,
                                        [](SPAN a, int32_t first) { return a.last + 1 < first; });
    auto end = begin;
    for (; end != line.end() && end->first - 1 <= span.last; ++end) {
        span.first = std::min(span.first, end->first);
        span.last = std::max(span.last, end->last);
    }
    if (begin == end) {
        line.insert(begin, span);
    } else {
        *begin = span;
        line.erase(begin + 1, end);
    }
}

} // namespace

void ClipCombineSpans(std::span<const SPAN> first, std::span<const SPAN> second,
                      CLIPOPERATION operation, SPANLIST& out)
{
    out.clear();
    BorderWalk a(first), b(second);
    bool inside = false;
    int64_t begin = 0;
    for (;;) {
        const int64_t place = std::min(a.GetNext(), b.GetNext());
        if (place == INT64_MAX) return;
        a.PassUpTo(place);
        b.PassUpTo(place);
        const bool isInside = kResults[operation] >> (a.IsInside() + 2 * b.IsInside()) & 1;
        if (isInside == inside) continue;
        if (inside) out.push_back({int32_t(begin), int32_t(place - 1)});
        begin = place;
        inside = isInside;
    }
}

void CPixelSet::Add(int32_t line, std::span<const SPAN> spans)
{
    if (spans.empty()) return;
    const size_t index = size_t(line - kLowestCoordinate);
    if (index >= lines.size()) lines.resize(index + 1);
    firstUsed = std::min(firstUsed, index);
    for (const SPAN& span : spans)
        AddSpan(lines[index], span);
}

void CPixelSet::Clear()
{
    for (; firstUsed < lines.size(); ++firstUsed)
        lines[firstUsed].clear();
    firstUsed = SIZE_MAX;
}

std::span<const SPAN> CPixelSet::GetLine(int32_t line) const
{
    const size_t index = size_t(line - kLowestCoordinate);
    return index < lines.size() ? std::span<const SPAN>(lines[index]) : std::span<const SPAN>();
}
