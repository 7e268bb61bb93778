// What the benchmarks of texts have Pango do beside us, in the same font without kerning, and the
// words for both.
#pragma once

#include <pango/pangocairo.h>

#include <cstdint>
#include <random>
#include <string>

// Makes filler text from the caller's generator and lays text out through one reusable
// PangoLayout, which the constructor sets up once and each LayOut call gives new text. The
// conversion to PangoLayout* lets that same layout go straight to Pango's own functions.
constexpr char kTextFace[] = "Liberation Sans";

inline std::string RandomWords(std::minstd_rand& random, size_t length)
{
    std::string text;
    while (text.size() < length) {
        for (uint32_t letters = 1 + random() % 9; letters > 0; --letters)
            text += char('a' + random() % 26);
        text += ' ';
    }
    // The loop stops at the length or past it, so the last word may be cut: for 5, words of 3 and
    // 6 letters make 11 characters with their spaces, of which 5 stay.
    text.resize(length);
    return text;
}

class CPangoText
{
public:
    // With lines of any length when the width is -1.
    CPangoText(cairo_t* cairo, int fontSize, int lineWidth)
        : layout(pango_cairo_create_layout(cairo))
    {
        PangoFontDescription* font = pango_font_description_from_string(kTextFace);
        pango_font_description_set_absolute_size(font, double(fontSize) * PANGO_SCALE);
        pango_layout_set_font_description(layout, font);
        // The layout has taken its own copy.
        pango_font_description_free(font);
        PangoAttrList* attributes = pango_attr_list_new();
        pango_attr_list_insert(attributes, pango_attr_font_features_new("kern 0, liga 0"));
        pango_layout_set_attributes(layout, attributes);
        pango_attr_list_unref(attributes);
        pango_layout_set_width(layout, lineWidth < 0 ? -1 : lineWidth * PANGO_SCALE);
    }
    CPangoText(const CPangoText&) = delete;
    CPangoText& operator=(const CPangoText&) = delete;
    ~CPangoText() { g_object_unref(layout); }

    int LayOut(const std::string& text)
    {
        pango_layout_set_text(layout, text.data(), int(text.size()));
        // Pango lays out lazily; asking for the line count is what makes it do the work.
        return pango_layout_get_line_count(layout);
    }
    operator PangoLayout*() const { return layout; }

private:
    PangoLayout* const layout;
};
