// Who makes the styles of each kind. The engine makes the plain ones; rooms above it enter theirs
// when the library starts.
#pragma once

#include "engine/styles/effect_style.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_end_style.h"
#include "engine/styles/line_style.h"

#include <array>

template <class Style> using STYLEMAKER = std::unique_ptr<Style> (*)();

struct STYLEMAKERS { // by kind; null: nobody knows it
    std::array<STYLEMAKER<CFillStyle>, FILL_NONE + 1> fills;
    std::array<STYLEMAKER<CLineStyle>, LINE_NONE + 1> lines;
    std::array<STYLEMAKER<CLineEndStyle>, LINEEND_ARROWHEADS + 1> lineEnds;
    std::array<STYLEMAKER<CEffectStyle>, EFFECT_NONE + 1> effects;
};
extern STYLEMAKERS StyleMakers;

template <class Style, class Class> std::unique_ptr<Style> StyleMake()
{
    return std::make_unique<Class>();
}
