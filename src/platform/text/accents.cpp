/*
 * Finds the plain letter and the pixel pictures for an accented one, and puts a picture above the
 * plain letter's pixels. FindAccentedLetter comes first; its result goes to AddAccent with an
 * image of the plain letter, not of the accented one. Each strip there is a row of pixels whose
 * lowest bit is the leftmost column, so shifting left moves the letter to the right.
 */
#include "platform/text/accents.h"

#include <algorithm>
#include <bit>
#include <functional>

namespace
{

struct Accent {
    std::u32string_view letters; // each followed by the plain one
    std::string_view odd, even, bold;
};
constexpr Accent kAccents[] = {
    {U"ÁAáaĆCćcÉEéeÍIíıĹLĺlŃNńnÓOóoŔRŕrŚSśsÚUúuÝYýyŹZźzάαέεήηίιόούυώωЃГѓгЌКќк", "..#/.#./",
     ".#/#./", ".##/##./"},
    {U"ÀAàaÈEèeÌIìıÒOòoÙUùu", "#../.#./", "#./.#/", "##./.##/"},
    {U"ÂAâaÊEêeÎIîıÔOôoÛUûu", ".#./#.#/", ".##./#..#/", ".##./#..#/"},
    {U"ĂAăaČCčcĎDĚEěeĞGğgŇNňnŘRřrŠSšsŤTŽZžzЙИйиЎУўу", "#.#/.#./", "#..#/.##./", "#..#/.##./"},
    {U"ÄAäaËEëeÏIïıÖOöoÜUüuŸYÿyΪΙϊιΫΥϋυЁЕёеЇІїı", "#.#/", "#..#/", "##.##/"},
    {U"ÃAãaÑNñnÕOõo", ".#..#/#.##./", ".#..#/#.##./", ".##.#/#.##./"},
    {U"ŐOőoŰUűu", ".#..#/#..#./", ".#..#/#..#./", ".##.##/##.##./"},
    {U"åaůu", ".#./#.#/.#./", ".##./#..#/.##./", ".##./#..#/.##./"},
    {U"ÅAŮU", ".#./#.#/.#.", ".##./#..#/.##.", ".##./#..#/.##."},
    {U"ĀAāaĒEēeĪIīıŌOōoŪUūu", "###/", "####/", "####/"},
    {U"ĖEėeİIŻZżz", "#/", "#/", "##/"},
};

} // namespace

std::optional<AccentedLetter> FindAccentedLetter(const GlyphStyle& style)
{
    constexpr int kSmallestEm = 8, kLargestEm = 17; // larger accents have three rows
    constexpr double kMostStretched = 1.5;          // and these more columns
    if (style.code < U'À' || style.em < kSmallestEm || style.em > kLargestEm ||
        style.widthScale > kMostStretched) {
        return std::nullopt;
    }
    for (const auto& [letters, odd, even, bold] : kAccents) {
        // Steps by pairs, so a plain letter is never taken for an accented one.
        for (size_t i = 0; i < letters.size(); i += 2) {
            if (letters[i] == style.code) return AccentedLetter{letters[i + 1], odd, even, bold};
        }
    }
    return std::nullopt;
}

void AddAccent(const AccentedLetter& letter, bool isBold, GlyphImage& image)
{
    constexpr int kWidest = 50; // its strips have columns free on both sides
    std::vector<uint64_t>& rows = image.strips;
    const auto top = std::ranges::find_if(rows, std::identity());
    if (top == rows.end() || image.box.right - image.box.left > kWidest) return;

    // The first row alone may be no more than the ear of a g.
    const uint64_t head = *top | *std::min(top + 1, rows.end() - 1);
    // A head of 0b0111100 gives left 2 and width 6 - 2 = 4.
    const int left = std::countr_zero(head), width = int(std::bit_width(head)) - left;
    std::string_view picture = isBold ? letter.bold : width % 2 != 0 ? letter.odd : letter.even;
    if (int(picture.find('/')) > image.advance) picture = letter.odd; // on an i
    const int accentWidth = int(picture.find('/'));
    // A stem 1 wide in column 0 under a picture 3 wide gives start -1: room 1 then moves the
    // letter over, and the picture begins in column 0.
    const int start = left + (width - accentWidth) / 2, room = std::max(-start, 0);

    rows.erase(rows.begin(), top);
    for (uint64_t& row : rows) {
        row <<= room;
    }
    // One slash makes two rows, the picture's and a free one; a ring without a last slash fills
    // all three of its rows.
    rows.insert(rows.begin(), size_t(std::ranges::count(picture, '/')) + 1, 0);
    auto row = rows.begin();
    int x = start + room;
    for (const char sign : picture) {
        if (sign == '/') {
            ++row;
            x = start + room;
        } else {
            *row |= uint64_t{sign == '#'} << x++;
        }
    }
    image.box.top = image.box.bottom - int(rows.size());
    // Before box.left moves, since start counts from the old one.
    image.box.right = std::max(image.box.right, image.box.left + start + accentWidth);
    image.box.left -= room;
}
