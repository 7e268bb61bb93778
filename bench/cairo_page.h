// A page on which cairo draws what we draw, without antialiasing, as we do.
#pragma once

#include <cairo.h>

class CCairoPage
{
public:
    CCairoPage(int width, int height)
        : surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height)),
          cairo(cairo_create(surface))
    {
        cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    }
    CCairoPage(const CCairoPage&) = delete;
    CCairoPage& operator=(const CCairoPage&) = delete;
    ~CCairoPage()
    {
        cairo_destroy(cairo);
        cairo_surface_destroy(surface);
    }
    operator cairo_t*() const { return cairo; }
    void Finish() const { cairo_surface_flush(surface); }

private:
    cairo_surface_t* const surface;
    cairo_t* const cairo;
};
