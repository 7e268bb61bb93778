/*
 * Collects the places in one word where a hyphen may stand. The walk skips to the first letter,
 * then gathers lowercase letters together with the cells they came from. A soft hyphen on the way
 * hands the whole word to SoftHyphens; otherwise the host marks the letters, and the marks are
 * mapped back to cells.
 */
#include "textengine/line/hyphenation.h"

#include "textengine/content/character_classes.h"
#include "textengine/content/character_codes.h"
#include "textengine/engine_instance.h"

#include <algorithm>
#include <array>

namespace
{

constexpr int32_t kFewestLetters = 4;         // of a word that is hyphenated
constexpr int32_t kLettersBeforeAndAfter = 2; // a hyphen
constexpr size_t kMostLetters = 63;

bool IsLetter(const TECELL& cell)
{
    return cell.code < 256 && TeIsCharAlpha(cell.code);
}

std::vector<TEHYPHENPOINT> SoftHyphens(const TENODE& node, int32_t from, int32_t to)
{
    std::vector<TEHYPHENPOINT> points;
    int32_t cell = from;
    for (; cell < to; ++cell) {
        const TECELL& letter = node.cells[size_t(cell)];
        // A minus also discards the points found before it.
        if (letter.code == TE_CH_MINUS) return {};
        const bool isEnd = (TeCharClass(letter.code) & TE_CC_BLANK) && !TeIsMarkCode(letter.code);
        if (isEnd) break;
        if ((letter.flags & TE_CELL_SOFTHYPHEN) && cell + 1 - from >= kLettersBeforeAndAfter) {
            points.push_back({cell + 1, 1});
        }
    }
    // The end of the word is known only now. If it ends before cell 6, point 4 leaves two cells
    // and stays, while point 5 goes.
    std::erase_if(points, [&](const TEHYPHENPOINT& point) {
        return point.cell > cell - kLettersBeforeAndAfter;
    });
    return points;
}

} // namespace

std::vector<TEHYPHENPOINT> TeHyphenationPoints(TEINSTANCE& te, const TENODE& node, int32_t from,
                                               int32_t to)
{
    while (from < to && !IsLetter(node.cells[size_t(from)]))
        ++from;
    std::u16string word;
    std::vector<int32_t> letterCells;
    for (int32_t cell = from; cell < to; ++cell) {
        const TECELL& letter = node.cells[size_t(cell)];
        if (letter.code == TE_CH_MINUS) return {};
        if (letter.flags & TE_CELL_SOFTHYPHEN) return SoftHyphens(node, from, to);
        // Marks are left out of the word, so a letter's index can differ from its cell;
        // letterCells keeps the link.
        if (TeIsMarkCode(letter.code)) continue;
        if (!IsLetter(letter)) break;
        // Further letters are not passed on, but the walk continues, since a minus or soft hyphen
        // may still follow.
        if (word.size() == kMostLetters) continue;
        word += char16_t(TeCharLower(letter.code));
        letterCells.push_back(cell);
    }

    std::array<uint8_t, kMostLetters + 1> marks{};
    const int32_t length = int32_t(word.size());
    if (length < kFewestLetters || !te.host.Hyphenate(word, marks)) return {};
    std::vector<TEHYPHENPOINT> points;
    // Mark i belongs to a hyphen behind letter i. With six letters, i runs from 1 to 3, which
    // leaves at least two on either side.
    for (int32_t i = kLettersBeforeAndAfter - 1; i < length - kLettersBeforeAndAfter; ++i) {
        const int mark = marks[size_t(i)] & 0x3F;
        if (mark < 1 || mark > 3) continue;
        // Quality 1 is kept for soft hyphens, so the host's marks 1 and 2 both become 2.
        points.push_back({letterCells[size_t(i)] + 1, uint16_t(mark == 3 ? 3 : 2)});
    }
    return points;
}
