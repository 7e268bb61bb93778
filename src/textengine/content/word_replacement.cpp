/*
 * Goes through a node word by word, asks a callback about words of a fitting length and writes its
 * answers into the cells. TeReplaceNodeWords finds the words and keeps the end of the range in
 * step with the text; ReplaceWord changes cells, runs and widths together. An answer other than
 * the two named leaves the word as it is.
 */
#include "textengine/content/word_replacement.h"

#include "textengine/content/cell_edit.h"
#include "textengine/content/cell_measure.h"
#include "textengine/content/run_array.h"
#include "textengine/engine_instance.h"

#include <algorithm>

namespace
{

constexpr int32_t kShortestWord = 2, kLongestWord = 63; // others aren't handed out

enum { REPLACE = 0, REPLACE_AND_STOP = 2 }; // answers of the callback

std::u16string WordOf(const TENODE& node, int32_t start, int32_t end)
{
    std::u16string word;
    for (int32_t i = start; i < end; ++i)
        word += char16_t(node.cells[size_t(i)].code);
    return word;
}

// Letters beyond the old word take its last style. Answers where the new word ends.
int32_t ReplaceWord(TEINSTANCE& te, TENODE& node, int32_t start, int32_t end,
                    const std::u16string& word)
{
    const int32_t newEnd = start + int32_t(word.size());
    if (newEnd < end) {
        TeDeleteCells(node, newEnd, end);
        // This takes the length after the deletion, so the cells must go first.
        TeRunsDeleteRange(node.runs, node.Length(), newEnd, end);
    } else if (newEnd > end) {
        TeInsertCells(node, std::vector<TECELL>(size_t(newEnd - end)), end);
        // A word from 3 to 6 that gets five letters ends at 8: two cells come in at 6, and the
        // runs behind move by 2.
        TeRunsShift(node.runs, end, newEnd - end);
    }
    for (int32_t i = start; i < newEnd; ++i)
        node.cells[size_t(i)] = {word[size_t(i - start)], 0, 0};
    TeRemeasureRange(te, node, start, newEnd);
    node.flags |= TE_NODE_CHANGED;
    return newEnd;
}

} // namespace

int TeReplaceNodeWords(TEINSTANCE& te, TENODE& node, int32_t from, int32_t& to,
                       const TEWORDCALLBACK& callback)
{
    int answer = REPLACE;
    to = std::min(to, node.Length());
    for (int32_t position = std::max(from, 0); position < to;) {
        const int32_t start = TeLetterStart(te, node, position);
        int32_t end = TeLetterEnd(te, node, position);
        if (end - start >= kShortestWord && end - start <= kLongestWord) {
            // Starts out empty: a callback that answers REPLACE without filling it deletes the
            // word.
            std::u16string replacement;
            answer = callback(WordOf(node, start, end), replacement);
            if (answer == REPLACE || answer == REPLACE_AND_STOP) {
                const int32_t newEnd = ReplaceWord(te, node, start, end, replacement);
                to += newEnd - end;
                end = newEnd;
            }
            if (answer == REPLACE_AND_STOP) break;
        }
        position = end;
        // Steps over what isn't a letter, which also moves the loop on where no word was found.
        while (position < to && TeLetterEnd(te, node, position) == position)
            ++position;
    }
    return answer;
}
