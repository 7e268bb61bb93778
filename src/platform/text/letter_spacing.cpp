#include "platform/text/letter_spacing.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr int kLargestEm = 32;        // in larger letters nobody sees a pixel
constexpr size_t kLongestLine = 4096; // letters: the costs of more might not fit

bool IsDigit(uint32_t character)
{
    return character >= '0' && character <= '9';
}

bool IsLetter(uint32_t character)
{
    return character >= 0x80 || (character | 0x20) - 'a' < 26;
}

bool IsSign(uint32_t character)
{
    return !IsLetter(character) && !IsDigit(character);
}

// The free columns between two letters where they come closest, as far apart as their hints want.
int GapInWord(const GlyphImage& left, const GlyphImage& right)
{
    uint8_t gap = UINT8_MAX;
    for (size_t row = 0; row < LetterSides::kRows; ++row) {
        gap = std::min(gap, uint8_t(left.sides.behind[row] + right.sides.before[row]));
    }
    return gap - 2 * LetterSides::kZero;
}

// Goes along a line and finds, of all ways to move its letters, the one that costs least. Each
// letter has three places, and keeps for each of them the place of the letter before that is on the
// best way there.
class EvenSpacing
{
public:
    explicit EvenSpacing(RealizedFont& font) : font(font), wordGap(font.sizes.em * 3 / 10 + 1) {}

    // False: the text is spaced on purpose.
    bool Add(PlacedLetter& placed, int advance)
    {
        const GlyphImage& image = ImageOf(placed);
        const bool isStretched = std::abs(advance - placed.letter->advance) > 1;
        if (image.strips.empty()) {
            blanks += isStretched ? 2 : 1;
            distance += isStretched ? advance : image.advance;
            // A column that ends here may be one of numbers, too.
            if (isStretched && advance > font.sizes.em) costs = {kNever, costs[1], kNever};
            return true;
        }
        if (isStretched) return false;
        const int moving = Stays(placed) ? kNever : kUnit; // of equal ways the one with fewer moves
        std::array next{moving, 0, moving};
        if (last) {
            const std::array moves = CostsOfMoves(placed, image);
            for (size_t place = 0; place < next.size(); ++place) {
                const int best =
                    std::min({costs[0] + moves[place + 2], costs[1] + moves[place + 1] + 1,
                              costs[2] + moves[place] + 2});
                placed.before[place] = uint8_t(best & (kUnit - 1));
                next[place] += best & -kUnit;
            }
        }
        costs = next;
        last = &placed;
        distance = image.advance;
        blanks = 0;
        return true;
    }

private:
    static constexpr int kUnit = 4; // of costs; what is below it tells a place
    static constexpr int kNever = 1 << 20;

    // Leaders do, and words behind a wide gap.
    bool Stays(const PlacedLetter& placed) const
    {
        if (!last || blanks > 1 || IsDigit(placed.character)) return true;
        return IsSign(placed.character) && (blanks > 0 || IsSign(last->character));
    }

    // All digits count as zeros, so that the points between them stand in one column.
    const GlyphImage& ImageOf(const PlacedLetter& placed) const
    {
        return font.Image(IsDigit(placed.character) ? font.Letter('0') : *placed.letter);
    }

    // Those of a letter that comes nearer to the one before by two pixels, by one, not at all and
    // so on: for uneven letters, for wide gaps, and most for letters that touch and for words that
    // run together.
    using MoveCosts = std::array<int, 8>;
    MoveCosts CostsOfMoves(const PlacedLetter& placed, const GlyphImage& image) const
    {
        const GlyphImage& before = ImageOf(*last);
        const int off = std::clamp(placed.start - last->start - distance, -8, 8);
        const bool isInWord =
            blanks == 0 && IsLetter(last->character) && IsLetter(placed.character);
        // A point keeps its distance to the digits that follow, whatever stands before it.
        const bool isFree = blanks == 0 && IsDigit(last->character) && IsSign(placed.character);
        const int gap = std::clamp(
            isInWord ? GapInWord(before, image) : distance + image.left - before.right, -16, 16);
        const float evenness = isFree ? 0 : blanks > 0 ? 3 : 8;
        const float closeness = isFree || blanks > 0 ? 0 : 1;
        const float wanted = blanks > 0 ? float(wordGap) : 1;
        MoveCosts costs;
        for (int i = 0; i < int(costs.size()); ++i) { // eight at once are as fast as one
            const float uneven = float(off + i - 2), open = uneven + float(gap);
            const float tight = std::max(wanted - open, 0.0f);
            costs[size_t(i)] =
                int(evenness * uneven * uneven + closeness * open * open + 32 * tight * tight) *
                kUnit;
        }
        return costs;
    }

    RealizedFont& font;
    const int wordGap;
    const PlacedLetter* last = nullptr;
    int distance = 0, blanks = 0; // from the last letter on, as hints want it
    std::array<int, 3> costs{};   // of the best way to each of its places
};

} // namespace

void SpaceEvenly(RealizedFont& font, std::span<PlacedLetter> letters, int width)
{
    if (!font.style.QuarterTurns() || font.face.isFixed || font.sizes.em > kLargestEm ||
        letters.size() > kLongestLine) {
        return;
    }
    EvenSpacing spacing(font);
    for (size_t i = 0; i < letters.size(); ++i) {
        const int next = i + 1 < letters.size() ? letters[i + 1].start : width;
        if (!spacing.Add(letters[i], next - letters[i].start)) return;
    }
    size_t place = 1;
    for (size_t i = letters.size(); i-- > 0;) {
        PlacedLetter& placed = letters[i];
        if (font.Image(*placed.letter).strips.empty()) continue;
        placed.start += int(place) - 1;
        place = placed.before[place];
    }
}
