/*
 * Checks the compact list that says which style holds from which character on. Strings stand in
 * for styled text, one letter for each character, and helpers turn letters into runs and runs into
 * letters. A long random test applies the same edit to both forms and compares them. Smaller tests
 * fix what a position between two styles means, what an empty text remembers and how the styles of
 * a range are listed.
 */
#include "textengine/content/run_array.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

namespace
{

TESTYLE styles[26];

TERUNARRAY Runs(const char* letters) // one letter for each character: its style
{
    TERUNARRAY runs;
    for (int32_t i = 0; letters[i]; ++i) {
        TESTYLE* style = &styles[letters[i] - 'A'];
        // A run is added only where the style changes: "AAB" gives {0, A} and {2, B}. Neighbours
        // of one style would make the comparisons below fail.
        if (runs.empty() || runs.back().value != style) runs.push_back({i, style});
    }
    // Even an empty text has one run, since it must have a style for what is typed next.
    if (runs.empty()) runs.push_back({0, &styles[0]});
    return runs;
}

std::string Letters(const TERUNARRAY& runs, size_t length)
{
    std::string letters;
    for (size_t i = 0; i < length; ++i) {
        letters += char('A' + (TeRunArrayLookup(runs, int32_t(i) + 1) - styles));
    }
    return letters;
}

} // namespace

// Against a text that has a style for each character.
TEST(RunArray, FollowsEveryEdit)
{
    std::mt19937 random(3);
    std::string letters = "AAABBBCC";
    TERUNARRAY runs = Runs(letters.c_str());
    for (int step = 0; step < 5000; ++step) {
        const size_t length = letters.size();
        const size_t start = random() % (length + 1);
        const size_t end = start + random() % (length + 1 - start);
        const char style = char('A' + random() % 4);
        switch (random() % 3) {
        case 0:
            // The string cannot show the style of an empty text, so that case is left to the next
            // test.
            if (length == 0) break;
            TeRunsSetRange(runs, int32_t(length), int32_t(start), int32_t(end),
                           &styles[style - 'A']);
            letters.replace(start, end - start, end - start, style);
            break;
        case 1:
            if (length < 6) break;
            letters.erase(start, end - start);
            // Takes the length after the deletion, so the string is shortened first. The insertion
            // below takes the length before it.
            TeRunsDeleteRange(runs, int32_t(letters.size()), int32_t(start), int32_t(end));
            break;
        default: {
            const std::string more =
                std::string(1 + random() % 3, style) + char('A' + random() % 4);
            TeRunsInsert(runs, int32_t(length), Runs(more.c_str()), int32_t(more.size()),
                         int32_t(start));
            letters.insert(start, more);
        }
        }
        ASSERT_EQ(Letters(runs, letters.size()), letters);
        // An empty string has lost the style that the runs still remember, and cutting out from 1
        // needs a second character.
        if (letters.size() < 2) continue;
        ASSERT_EQ(runs, Runs(letters.c_str()));
        // What is cut out counts from 0 again, whatever run it starts in.
        ASSERT_EQ(TeRunsExtract(runs, 1, int32_t(letters.size())), Runs(letters.c_str() + 1));
    }
}

TEST(RunArray, TypedTextLooksLikeWhatItFollows)
{
    const TERUNARRAY runs = Runs("AAAAABBBBB");
    EXPECT_EQ(TeRunArrayLookup(runs, 0), &styles[0]);
    EXPECT_EQ(TeRunArrayLookup(runs, 5), &styles[0]);
    EXPECT_EQ(TeRunArrayLookup(runs, 6), &styles[1]);

    TERUNARRAY empty{{0, &styles[0]}};
    TeRunsSetRange(empty, 0, 0, 0, &styles[2]);
    EXPECT_EQ(empty[0].value, &styles[2]);
    empty = Runs("AB");
    TeRunsDeleteRange(empty, 0, 0, 2);
    // Of a text deleted as a whole, the style of its last character remains.
    EXPECT_EQ(empty, (TERUNARRAY{{0, &styles[1]}}));
}

TEST(RunArray, ListsTheStylesOfARange)
{
    TENODE node;
    node.cells.resize(11);
    node.runs = Runs("AAAAABBBCC");
    std::vector<TESTYLE*> set;
    // The end is not included: characters 5 to 7 are all B, and the C that starts at 8 stays out.
    TeAddRangeToStyleSet(set, node, 5, 8);
    TeAddRangeToStyleSet(set, node, 6, 7);
    EXPECT_EQ(set, (std::vector<TESTYLE*>{&styles[1]}));
    TeAddRangeToStyleSet(set, node, TE_START, TE_END);
    EXPECT_EQ(set.size(), 3u);

    std::vector<TESTYLECHANGE> changes;
    TeAddNodeStyleChanges(changes, node, node, 2, 9);
    std::string text;
    for (const TESTYLECHANGE& change : changes) {
        text += std::to_string(change.position);
        text += change.value ? char('A' + (change.value - styles)) : '.';
    }
    // The range opens with the style in force at 2, then each run start inside it follows, and an
    // entry without a style closes it at 9.
    EXPECT_EQ(text, "2A5B8C9.");
}
