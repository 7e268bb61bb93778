// The pixels of small letters that come as polygons, as FreeType finds them.
#include "platform/text/font_faces.h"

#include <algorithm>
#include <climits>
#include <new>
#include <type_traits>

#include FT_OUTLINE_H

int GetLetterPixels(const POINT* points, const int* counts, int polygons, uint64_t* rows,
                    int height)
try {
    std::vector<FT_Vector> places; // a little aside: FreeType's edges own pixels on both sides
    std::vector<std::remove_pointer_t<decltype(FT_Outline::contours)>> ends;
    for (int i = 0; i < polygons; points += counts[i++]) {
        if (counts[i] <= 0) continue;
        for (int j = 0; j < counts[i]; ++j) { // where curves meet, points come more than once
            const POINT point = points[j], before = points[std::max(j - 1, 0)];
            if (j > 0 && point.x == before.x && point.y == before.y) continue;
            places.push_back({point.x + 1, height * LETTER_FRACTION - point.y - 1});
        }
        if (places.size() > SHRT_MAX) return 0;
        ends.push_back(short(places.size() - 1));
    }
    std::vector<std::remove_pointer_t<decltype(FT_Outline::tags)>> tags(places.size(),
                                                                        FT_CURVE_TAG_ON);
    FT_Outline outline{};
    outline.n_points = short(places.size());
    outline.n_contours = short(ends.size());
    outline.points = places.data();
    outline.contours = ends.data();
    outline.tags = tags.data();

    uint8_t pixels[LETTER_SIDE][LETTER_SIDE / 8] = {};
    FT_Bitmap bitmap{};
    bitmap.rows = unsigned(height);
    bitmap.width = LETTER_SIDE;
    bitmap.pitch = sizeof pixels[0];
    bitmap.buffer = pixels[0];
    bitmap.pixel_mode = FT_PIXEL_MODE_MONO;
    const std::lock_guard guard(FontLock());
    const FT_Library library = OpenFreeType();
    // A dot between the middles of pixels covers none of them, but shows all the same.
    for (const int stubs : {0, FT_OUTLINE_INCLUDE_STUBS}) {
        outline.flags = FT_OUTLINE_HIGH_PRECISION | FT_OUTLINE_SMART_DROPOUTS | stubs;
        if (FT_Outline_Get_Bitmap(library, &outline, &bitmap) != 0) return 0;
        uint64_t all = 0;
        for (int y = 0; y < height; ++y) {
            rows[y] = 0;
            for (const uint8_t byte : pixels[y]) {
                rows[y] = rows[y] << 8 | byte;
            }
            all |= rows[y];
        }
        if (all != 0) return 1;
    }
    return 0;
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}
