// A set of pixels as boxes, sorted by row and then by column; right and bottom lie outside. Where
// memory is short, copies and cuts throw and leave the region as it was.
#pragma once

#include "platform/platform.h"

#include <new>
#include <pixman.h>
#include <span>
#include <utility>

// Owns a pixman region and gives it value semantics, so that copies, moves and cuts never share or
// leak its boxes. Whatever may fail is built in a separate object and swapped in once whole, and
// the destructor of that object then frees the old boxes.
class PixelRegion
{
public:
    PixelRegion() { pixman_region32_init(&region); }
    explicit PixelRegion(const RECT& box)
    {
        if (box.right > box.left && box.bottom > box.top) {
            const pixman_box32_t extents{box.left, box.top, box.right, box.bottom};
            pixman_region32_init_with_extents(&region, &extents);
        } else {
            pixman_region32_init(&region);
        }
    }
    // Delegating makes the object complete before the copy starts, so its destructor still runs
    // when the copy throws.
    PixelRegion(const PixelRegion& other) : PixelRegion()
    {
        if (!pixman_region32_copy(&region, &other.region)) throw std::bad_alloc();
    }
    PixelRegion(PixelRegion&& other) noexcept : PixelRegion() { std::swap(region, other.region); }
    PixelRegion& operator=(PixelRegion other) noexcept
    {
        std::swap(region, other.region);
        return *this;
    }
    ~PixelRegion() { pixman_region32_fini(&region); }

    void Intersect(const PixelRegion& other) { Combine(pixman_region32_intersect, other); }
    void Subtract(const PixelRegion& other) { Combine(pixman_region32_subtract, other); }

    std::span<const pixman_box32_t> Boxes() const
    {
        int count = 0;
        // The boxes belong to the region, so the span holds only until the region changes or goes.
        const pixman_box32_t* boxes =
            pixman_region32_rectangles(const_cast<pixman_region32_t*>(&region), &count);
        return {boxes, size_t(count)};
    }
    const pixman_box32_t& Bounds() const { return region.extents; }
    bool IsEmpty() const { return Boxes().empty(); }

    // Open to direct pixman calls, which must leave it initialised, since the destructor finishes
    // it.
    pixman_region32_t region;

private:
    template <class Operation> void Combine(Operation operation, const PixelRegion& other)
    {
        PixelRegion result;
        if (!operation(&result.region, &region, &other.region)) throw std::bad_alloc();
        std::swap(region, result.region);
    }
};
