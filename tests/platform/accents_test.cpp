// What the accents of small letters look like.
#include "drawn_letter.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace
{

// The columns of pixels in a row, without a gap or with one.
struct Row {
    size_t first, last;
    bool hasGap;
};

// Reads each text row of the drawn letter for its first and last '#'. A gap is a '.' after the
// first '#' that comes before the last one. A row without '#' keeps npos in both fields and counts
// as having no gap.
std::vector<Row> RowsOf(const LOGFONTA& record, char letter)
{
    std::vector<Row> rows;
    for (const std::string& row : DrawLetter(letter, record)) {
        const size_t first = row.find('#'), last = row.rfind('#');
        rows.push_back({first, last, row.find('.', first) < last});
    }
    return rows;
}

// In rows from the top.
std::vector<Row> AccentOf(const LOGFONTA& record, char letter, char plain)
{
    std::vector<Row> rows = RowsOf(record, letter);
    // The accented letter has the rows of the plain one plus those above it, so dropping as many
    // rows from the bottom as the plain letter has leaves the accent. The accented letter must not
    // have fewer rows, or the unsigned difference wraps.
    rows.resize(rows.size() - RowsOf(record, plain).size());
    return rows;
}

} // namespace

TEST(Accents, OfSmallLettersCanBeToldApart)
{
    // The values are -1, 0 and 1, so comparing one with 0 gives the same ordering as comparing the
    // upper row's column with the lower row's. {kRight, kLeft} thus means that the upper row is
    // narrower at both ends.
    enum { kLeft = -1, kMiddle, kRight };
    const struct {
        char letter, plain;
        int top[2]; // where the upper row begins and ends, as seen from the lower one
    } kStrokes[] = {
        {'\xE8', 'e', {kLeft, kLeft}},   {'\xC8', 'E', {kLeft, kLeft}},
        {'\xE9', 'e', {kRight, kRight}}, {'\xDA', 'U', {kRight, kRight}},
        {'\xEA', 'e', {kRight, kLeft}},  {'\xD4', 'O', {kRight, kLeft}},
        {'\x9A', 's', {kLeft, kRight}},  {'\x8E', 'Z', {kLeft, kRight}},
    };
    for (const char* const face : {"Liberation Sans", "Liberation Serif", "Liberation Mono"}) {
        for (int em = 8; em <= 17; ++em) {
            for (const auto& [weight, width] : {std::pair(400, 0), {700, 0}, {400, em / 2}}) {
                SCOPED_TRACE(testing::Message() << face << ' ' << em << ' ' << weight);
                LOGFONTA record = FontRecord(face, -em);
                record.lfWeight = weight;
                record.lfWidth = width;
                for (const auto& [letter, plain, top] : kStrokes) {
                    const std::vector<Row> accent = AccentOf(record, letter, plain);
                    // This must stop the test on failure, since both rows are indexed next.
                    ASSERT_EQ(accent.size(), 2u) << plain;
                    EXPECT_EQ(accent[0].first <=> accent[1].first, top[0] <=> 0) << plain;
                    EXPECT_EQ(accent[0].last <=> accent[1].last, top[1] <=> 0) << plain;
                }
                for (const auto& [letter, plain] : {std::pair('\xFC', 'u'), {'\xD6', 'O'}}) {
                    const std::vector<Row> dots = AccentOf(record, letter, plain);
                    ASSERT_EQ(dots.size(), 1u) << plain;
                    EXPECT_TRUE(dots[0].hasGap) << plain;
                }
            }
        }
    }
}
