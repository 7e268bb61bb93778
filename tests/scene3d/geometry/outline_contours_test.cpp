// Outlines that lie in one another.
#include "scene3d/geometry/outline_contours.h"

#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_record.h"

#include <gtest/gtest.h>

namespace
{

// A wall with rows of windows, each with a pane in it that has a hole of its own. The members come
// in no order.
TEST(OutlineContours, AreHolesInOneAnotherByTurns)
{
    SHAPELIST outline;
    const auto add = [&](const RECT& box) {
        outline.shapes.push_back(ShapeInitBox(SHAPE_RECT, box));
    };
    constexpr int32_t columns = 12, rows = 5, size = 100;
    for (const int32_t border : {40, 20, 30}) {
        for (int32_t i = 0; i < columns * rows; ++i) {
            const int32_t x = i % columns * size, y = i / columns * size;
            add({x + border, y + border, x + size - border, y + size - border});
        }
        if (border == 40) add({0, 0, columns * size, rows * size});
    }
    outline.shapes[0].groupStart = 1;

    const std::vector<S3DCONTOURSET> sets = S3dFindContours(outline, 1);
    ASSERT_EQ(sets.size(), size_t(1 + columns * rows));
    EXPECT_EQ(sets[0].holes.size(), size_t(columns * rows)) << "the windows of the wall";
    for (size_t i = 1; i < sets.size(); ++i) {
        const RECT pane = GeoPointsBounds(sets[i].outer.points);
        ASSERT_EQ(sets[i].holes.size(), 1u);
        EXPECT_EQ(GeoPointsBounds(sets[i].holes[0].points),
                  (RECT{pane.left + 10, pane.top + 10, pane.right - 10, pane.bottom - 10}));
    }
}

} // namespace
