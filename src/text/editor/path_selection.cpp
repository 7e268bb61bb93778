// Selecting in a text along a path, whose letters stand one by one.
#include "geometry/transforms/affine_matrix.h"
#include "text/editor/text_editor.h"
#include "text/host/font_metrics_cache.h"
#include "text/path/path_letters.h"
#include "textengine/text_engine.h"

#include <algorithm>
#include <array>

namespace
{

// The left and the right corner of a letter's cell, at its bottom or its top.
std::array<POINT, 2> GetEdge(const PATHLETTER& letter, bool isTop)
{
    const GRETEXTMETRIC metrics = TxtGetFontMetrics(letter.style->format.GetFont());
    // With the baseline at 0, an ascent of 800 and a descent of 200, the top lies at -800 and the
    // bottom at 200. The corners are then placed along the path together, so the edge leans with
    // the letter.
    const int32_t y =
        GeoSaturate(int64_t{letter.baseline} + (isTop ? -metrics.ascent : metrics.descent));
    std::array<POINT, 2> edge{POINT{0, y}, POINT{letter.glyph.advanceX, y}};
    XformTransformPoints(letter.place, edge);
    return edge;
}

double SquareDistance(POINT a, POINT b)
{
    // In doubles, since the difference of two coordinates may not fit 32 bits. The root is left
    // out because distances are only compared.
    const double dx = double(a.x) - b.x, dy = double(a.y) - b.y;
    return dx * dx + dy * dy;
}

} // namespace

// An empty text has a letter without width, for the caret.
std::vector<PATHLETTER> CTextEditor::PlacePathLetters()
{
    std::vector<PATHLETTER> letters = text->CollectPathLetters();
    if (letters.empty()) letters.push_back({GetContent(), 0, host->GetFirstStyle(), {}, {}});
    text->PlaceOnPath(letters);
    return letters;
}

std::vector<POINT> CTextEditor::GetPathHighlight()
{
    const std::vector<PATHLETTER> letters = PlacePathLetters();
    // Counts the letters before a caret. The position of a letter is the offset behind it: at
    // offset 2 the letters 1 and 2 lie before the caret, and 3 is the first behind it. Letters
    // must be in the order of the text.
    const auto countBefore = [&](const TECARET& caret) {
        const auto behind = std::ranges::find_if(letters, [&](const PATHLETTER& letter) {
            return letter.node->nodeNumber > caret.nodeNumber ||
                   (letter.node == caret.node && letter.position > caret.offset);
        });
        return behind - letters.begin();
    };
    const TESELECTION range = TeNormalized(*selection);
    const ptrdiff_t first = countBefore(range.anchor), last = countBefore(range.caret);
    // A caret is a line of two points, at the right side of the letter before it or, with none
    // before, at the left side of the first.
    if (first == last) {
        const PATHLETTER& beside = letters[size_t(std::max<ptrdiff_t>(first - 1, 0))];
        const size_t side = first > 0;
        return {GetEdge(beside, false)[side], GetEdge(beside, true)[side]};
    }
    // One ring round the letters: along the bottoms forwards, then back along the tops. Counts of
    // 1 and 3 take two letters and give eight points.
    std::vector<POINT> outline;
    for (ptrdiff_t i = first; i < last; ++i) {
        const auto [left, right] = GetEdge(letters[size_t(i)], false);
        outline.insert(outline.end(), {left, right});
    }
    for (ptrdiff_t i = last; i-- > first;) {
        const auto [left, right] = GetEdge(letters[size_t(i)], true);
        outline.insert(outline.end(), {right, left});
    }
    return outline;
}

// Before the letter whose corner is nearest, or behind the last one.
TEPOSITION CTextEditor::FindOnPath(POINT point)
{
    const std::vector<PATHLETTER> letters = PlacePathLetters();
    const auto distanceTo = [&](const PATHLETTER& letter, size_t side) {
        return SquareDistance(GetEdge(letter, false)[side], point);
    };
    const auto nearest = std::ranges::min_element(
        letters, {}, [&](const PATHLETTER& letter) { return distanceTo(letter, 0); });
    // The right corner matters for the last letter alone, since a place behind any other is the
    // one before its follower.
    const bool isBehind =
        nearest + 1 == letters.end() && distanceTo(*nearest, 1) < distanceTo(*nearest, 0);
    TEPOSITION found;
    found.chain = GetContent();
    if (isBehind) {
        found.nodeNumber = nearest->node->nodeNumber;
        found.offset = nearest->position;
    } else if (nearest != letters.begin()) {
        // The place before a letter is given as that behind its predecessor: if the third letter
        // is nearest, the offset is the position of the second. Before the first letter the number
        // and offset keep their initial values.
        found.nodeNumber = nearest[-1].node->nodeNumber;
        found.offset = nearest[-1].position;
    }
    return found;
}
