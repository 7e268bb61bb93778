#include "platform/text/letter_spacing.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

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
    constexpr uint32_t kFirstForeign = 0xC0, kSignPage = 0x20; // of quotation marks and dashes
    return (character | 0x20) - 'a' < 26 ||
           (character >= kFirstForeign && character >> 8 != kSignPage);
}

bool IsSign(uint32_t character)
{
    return !IsLetter(character) && !IsDigit(character);
}

// A bit for each letter.
consteval uint32_t SetOf(std::string_view letters)
{
    uint32_t set = 0;
    for (const char letter : letters) {
        set |= 1U << (letter - 'a');
    }
    return set;
}

// Pairs that look like other letters even where only their ends touch: cl like d, rn like m, and on
// like an.
bool IsMistakable(uint32_t left, uint32_t right, int em)
{
    constexpr int kSmallestOpen = 12; // below it, there is no room for a free column behind each o
    uint32_t behind = 0;
    if (left == 'c') behind = SetOf("bhkl");
    if (left == 'r') behind = SetOf("imnu");
    if (left == 'o' && em >= kSmallestOpen) behind = SetOf("imnpru");
    return right - 'a' < 26 && (behind >> (right - 'a') & 1) != 0;
}

// Where two letters come closest, as far apart as their hints want.
struct Narrows {
    int columns; // that are free
    size_t rows;
};

Narrows FindNarrows(const GlyphImage& left, const GlyphImage& right)
{
    std::array<uint8_t, LetterSides::kRows> gaps;
    uint8_t columns = UINT8_MAX, rows = 0;
    for (size_t row = 0; row < gaps.size(); ++row) {
        gaps[row] = uint8_t(left.sides.behind[row] + right.sides.before[row]);
        columns = std::min(columns, gaps[row]);
    }
    for (const uint8_t gap : gaps) {
        rows = uint8_t(rows + (gap == columns));
    }
    return {columns - 2 * LetterSides::kZero, rows};
}

// Goes along a line and finds, of all ways to move its letters, the one that costs least. Each
// letter has three places, and keeps for each of them the place of the letter before that is on the
// best way there.
class EvenSpacing
{
public:
    explicit EvenSpacing(RealizedFont& font)
        : font(font), wordGap(float(font.sizes.em) / 4 + 1.5f), letterGap(float(font.sizes.em) / 12)
    {
    }

    // False: the text is spaced on purpose.
    bool Add(PlacedLetter& placed, int advance)
    {
        const GlyphImage& image = ImageOf(placed);
        // Fonts are stretched to whole pixels on average, which wide letters feel most.
        const int natural = placed.letter->advance;
        const bool isStretched = std::abs(advance - natural) > 1 + natural / 8;
        if (image.strips.empty()) {
            placed.before = {0, 1, 2}; // leads to the letter before
            const bool endsWord = blanks == 0;
            blanks += isStretched ? 2 : 1;
            distance += isStretched ? advance : image.advance;
            // The blank where a line was wrapped has no room, and columns may be those of numbers.
            const bool endsStraight = isStretched && (advance <= 0 || advance > font.sizes.em);
            if (endsStraight || costs[0] >= kNever) {
                costs = {kNever, 0, kNever};
            } else if (endsWord) {
                SettleWord(placed.start + advance);
            }
            return true;
        }
        if (isStretched) return false;
        const int moving = Stays(placed) ? kNever : kUnit; // of equal ways the one with fewer moves
        std::array next{moving, 0, moving};
        const std::array moves = CostsOfMoves(placed, image);
        for (size_t place = 0; place < next.size(); ++place) {
            const int best = std::min({costs[0] + moves[place + 2], costs[1] + moves[place + 1] + 1,
                                       costs[2] + moves[place] + 2});
            placed.before[place] = uint8_t(best & (kUnit - 1));
            next[place] += best & -kUnit;
        }
        costs = next;
        last = &placed;
        lastImage = &image;
        lastRight = image.right;
        distance = image.advance;
        blanks = 0;
        return true;
    }

    // That of the last letter: it stays where it ends the text.
    size_t LastPlace() const { return blanks > 0 && costs[0] < costs[1] ? 0 : 1; }

private:
    static constexpr int kUnit = 4; // of costs; what is below it tells a place
    static constexpr int kNever = 1 << 20;

    // Earlier words stand still while somebody types. So each takes the places that suit it best if
    // an n comes next, whatever does, and ends where it belongs or a pixel before. Its own gaps
    // count twice, since the next word may make room, too.
    void SettleWord(int next)
    {
        const PlacedLetter letter{&font.Letter('n'), 'n', next};
        const MoveCosts moves = CostsOfMoves(letter, font.Image(*letter.letter));
        const bool endsBefore = 2 * costs[0] + moves[3] < 2 * costs[1] + moves[2];
        costs = {endsBefore ? 0 : kNever, endsBefore ? kNever : 0, kNever};
    }

    // Leaders do, and words behind a wide gap.
    bool Stays(const PlacedLetter& placed) const
    {
        const bool isFirst = blanks == 0 && last == &kStart;
        if (isFirst || blanks > 1 || IsDigit(placed.character)) return true;
        if (placed.character == '(') return false; // a part of the word behind it
        return IsSign(placed.character) && (blanks > 0 || IsSign(last->character));
    }

    // All digits count as zeros, so that the points between them stand in one column.
    const GlyphImage& ImageOf(const PlacedLetter& placed) const
    {
        return font.Image(IsDigit(placed.character) ? font.Letter('0') : *placed.letter);
    }

    // What a gap costs, times the squares of the pixels by which its letters stand beside their
    // places, by which it differs from most gaps, and by which it is too tight, four at most.
    // Between words, the last is cubed: a pixel less hardly shows, but with two less they run
    // together.
    struct GapCosts {
        float aside, uneven, tight;
    };
    static constexpr GapCosts kBetweenWords{3, 4, 80}, kBesideSign{8, 8, 200};
    // By the rows in which two letters come closest: one, two or more. Serifs may touch, but
    // letters that touch along their sides look like others, too: lo like b.
    static constexpr std::array<GapCosts, 3> kBetweenLetters{
        {{8, 8, 60}, {8, 8, 100}, {8, 8, 350}}};
    static constexpr GapCosts kMistakable{8, 8, 450};
    // Points stand in the middle between digits, and commas close to those before them.
    static constexpr GapCosts kBesideDigit{0, 8, 200};

    // Those of a letter that comes nearer to the one before by two pixels, by one, not at all and
    // so on.
    using MoveCosts = std::array<int, 8>;
    MoveCosts CostsOfMoves(const PlacedLetter& placed, const GlyphImage& image) const
    {
        const uint32_t left = last->character, right = placed.character;
        int gap = distance + image.left - lastRight;
        GapCosts each = kBesideSign;
        if (blanks > 0) {
            each = kBetweenWords;
        } else if ((IsDigit(left) && IsSign(right)) || (IsSign(left) && IsDigit(right))) {
            each = kBesideDigit;
        } else if (IsMistakable(left, right, font.sizes.em)) {
            each = kMistakable;
        } else if (IsLetter(left) && IsLetter(right)) {
            const Narrows narrows = FindNarrows(*lastImage, image);
            each = kBetweenLetters[std::min<size_t>(narrows.rows, kBetweenLetters.size()) - 1];
            if (left == 't' && right == 'o') each = kMistakable; // it would read as b
            gap = narrows.columns;
        }
        gap = std::clamp(gap, -16, 16);
        const int off = std::clamp(placed.start - last->start - distance, -8, 8);
        const float usual = blanks > 0 ? wordGap : letterGap, wanted = blanks > 0 ? wordGap : 1;
        MoveCosts costs;
        for (int i = 0; i < int(costs.size()); ++i) { // eight at once are as fast as one
            const float aside = float(off + i - 2), open = aside + float(gap);
            const float uneven = open - usual, tight = std::clamp(wanted - open, 0.0f, 4.0f);
            costs[size_t(i)] = int(each.aside * aside * aside + each.uneven * uneven * uneven +
                                   each.tight * tight * (blanks > 0 ? tight * tight : tight)) *
                               kUnit;
        }
        return costs;
    }

    RealizedFont& font;
    const float wordGap, letterGap; // of most pairs
    // A text that begins with a blank goes on behind one in another font, which may end there.
    static constexpr PlacedLetter kStart{};
    const PlacedLetter* last = &kStart;
    const GlyphImage* lastImage = nullptr;
    int lastRight = 0;
    int distance = 0, blanks = 0;                // from the last letter on, as hints want it
    std::array<int, 3> costs{kNever, 0, kNever}; // of the best way to each of its places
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
    size_t place = spacing.LastPlace();
    for (size_t i = letters.size(); i-- > 0;) {
        letters[i].start += int(place) - 1;
        place = letters[i].before[place];
    }
}
