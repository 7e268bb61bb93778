/*
 * Keeps the styles of a text as runs sorted by position, each reaching to the start of the next,
 * the first at 0. The edits may leave runs that are empty, repeated or behind the end, and
 * TeRunsNormalize then clears them away. A position between two characters takes the style of the
 * character before it, while ranges ask for the run that holds a character.
 */
#include "textengine/content/run_array.h"

#include <algorithm>

namespace
{

// The run that holds a character.
size_t RunOfCell(const TERUNARRAY& runs, int32_t cell)
{
    return TeRunsFind(runs, cell + 1);
}

} // namespace

size_t TeRunsFind(const TERUNARRAY& runs, int32_t position)
{
    // Finds the last run that begins before the position. With runs at 0 and 5, position 5 gives
    // the first, but RunOfCell(5) the second.
    const auto next = std::ranges::lower_bound(runs, position, {}, &TERUN::position);
    return next == runs.begin() ? 0 : size_t(next - runs.begin()) - 1;
}

TESTYLE* TeRunArrayLookup(const TERUNARRAY& runs, int32_t position)
{
    return runs.empty() ? nullptr : runs[TeRunsFind(runs, position)].value;
}

void TeRunsSetRange(TERUNARRAY& runs, int32_t length, int32_t start, int32_t end, TESTYLE* value)
{
    if (length == 0) {
        runs[0].value = value; // of what will be typed
        return;
    }
    if (start >= end) return;
    // The style at the end is read before the runs there are erased. With A at 0 and B at 5,
    // setting C from 3 to 7 gives A at 0, C at 3, B at 7.
    const TERUN range[] = {{start, value}, {end, runs[RunOfCell(runs, end)].value}};
    const auto first = std::ranges::lower_bound(runs, start, {}, &TERUN::position);
    const auto last = std::ranges::upper_bound(runs, end, {}, &TERUN::position);
    runs.insert(runs.erase(first, last), std::begin(range), std::end(range));
    TeRunsNormalize(runs, length);
}

void TeRunsDeleteRange(TERUNARRAY& runs, int32_t newLength, int32_t start, int32_t end)
{
    for (TERUN& run : runs) {
        // Runs that began inside the gap all land on its start, where normalizing keeps the last.
        // With A at 0, B at 4 and C at 6, deleting 3 to 7 leaves A at 0 and C at 3.
        if (run.position > start) run.position = std::max(run.position - (end - start), start);
    }
    TeRunsNormalize(runs, newLength);
}

void TeRunsInsert(TERUNARRAY& runs, int32_t length, std::span<const TERUN> inserted,
                  int32_t insertedLength, int32_t at)
{
    const size_t split = TeRunsFind(runs, at) + 1;
    // Splits the run at the insertion point, so that its style goes on behind the new text. Four
    // characters of B put at 3 into a text of A give A at 0, B at 3, A at 7.
    runs.insert(runs.begin() + ptrdiff_t(split), {at, runs[split - 1].value});
    for (size_t i = split; i < runs.size(); ++i)
        runs[i].position += insertedLength;
    // The inserted runs must not belong to this same array, which may move as it grows.
    const auto first =
        runs.insert(runs.begin() + ptrdiff_t(split), inserted.begin(), inserted.end());
    for (size_t i = 0; i < inserted.size(); ++i)
        first[ptrdiff_t(i)].position += at;
    TeRunsNormalize(runs, length + insertedLength);
}

void TeRunsShift(TERUNARRAY& runs, int32_t from, int32_t delta)
{
    // A single run covers the whole text and must stay at 0.
    if (runs.size() == 1) return;
    for (TERUN& run : runs) {
        if (run.position >= from) run.position = std::max(run.position + delta, 0);
    }
    // Only a shift to the left can make runs meet. The length is not known here, and TE_END cuts
    // nothing off.
    if (delta < 0) TeRunsNormalize(runs, TE_END);
}

void TeRunsNormalize(TERUNARRAY& runs, int32_t length)
{
    size_t count = 1;
    for (size_t i = 1; i < runs.size(); ++i) {
        const TERUN run = runs[i];
        if (run.position >= std::max(length, 1)) break;        // an emptied text keeps its last run
        if (run.position <= runs[count - 1].position) --count; // which was empty
        // Compared only after an empty run is gone, since its neighbours may now be equal: A at 0,
        // B at 3, A at 3 becomes one run. The count can be 0 here, when the first run was the
        // empty one.
        if (count > 0 && runs[count - 1].value == run.value) continue;
        runs[count++] = run;
    }
    runs.resize(count);
    runs[0].position = 0;
}

TERUNARRAY TeRunsExtract(const TERUNARRAY& runs, int32_t start, int32_t end)
{
    TERUNARRAY part;
    for (size_t i = RunOfCell(runs, start); i < runs.size(); ++i) {
        // The first run is taken even for an empty range, so the part always has a style.
        if (!part.empty() && runs[i].position >= end) break;
        part.push_back({std::max(runs[i].position - start, 0), runs[i].value});
    }
    TeRunsNormalize(part, end - start);
    return part;
}

// ---- the runs of a node ----
TESTYLE* TeNodeFirstRunValue(const TENODE& node)
{
    return node.runs.front().value;
}

TESTYLE* TeNodeRunValue(const TENODE& node, int32_t position)
{
    return TeRunArrayLookup(node.runs, position);
}

TESTYLE* TeNodeLastRunValue(const TENODE& node)
{
    return node.runs.back().value;
}

bool TeNodeHasRunValue(const TENODE& node, const TESTYLE* value)
{
    return std::ranges::find(node.runs, value, &TERUN::value) != node.runs.end();
}

void TeAddToStyleSet(std::vector<TESTYLE*>& set, TESTYLE* value)
{
    if (std::ranges::find(set, value) == set.end()) set.push_back(value);
}

void TeAddRangeToStyleSet(std::vector<TESTYLE*>& set, const TENODE& node, int32_t from, int32_t to)
{
    from = std::max(from, 0);
    to = std::min(to, node.Length());
    // An empty range adds nothing, whereas TeAddNodeToStyleSet takes the style of an empty node
    // too.
    if (from >= to) return;
    for (size_t i = RunOfCell(node.runs, from); i < node.runs.size(); ++i) {
        if (node.runs[i].position >= to) break;
        TeAddToStyleSet(set, node.runs[i].value);
    }
}

void TeAddNodeToStyleSet(std::vector<TESTYLE*>& set, const TENODE& node)
{
    for (const TERUN& run : node.runs)
        TeAddToStyleSet(set, run.value);
}

void TeAddNodeStyleChanges(std::vector<TESTYLECHANGE>& changes, TENODE& chain, const TENODE& node,
                           int32_t from, int32_t to)
{
    from = std::clamp(from, 0, node.Length());
    to = std::clamp(to, 0, node.Length());
    // An empty range has no character to ask, so the style before the position counts.
    size_t run = from < to ? RunOfCell(node.runs, from) : TeRunsFind(node.runs, from);
    changes.push_back({&chain, node.nodeNumber, from, node.runs[run].value});
    while (++run < node.runs.size() && node.runs[run].position < to) {
        changes.push_back({&chain, node.nodeNumber, node.runs[run].position, node.runs[run].value});
    }
    // A null style closes the range. With A at 0 and B at 5, the range 3 to 8 gives A at 3, B at 5
    // and null at 8.
    changes.push_back({&chain, node.nodeNumber, to, nullptr});
}
