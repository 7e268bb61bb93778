// One fill-and-stroke pass over a list of shapes.
#pragma once

#include "engine/recorded_path.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_style.h"

#include <memory>

struct DRAWREC {
    SHAPELIST* shapes = nullptr; // in device pixels once prepared; null for text
    GREPATH* path = nullptr;     // the same figures as recorded, for the device to draw itself
    CFillStyle* fill = nullptr;
    CLineStyle* line = nullptr;             // the context's, or the one below
    std::unique_ptr<CLineStyle> fittedLine; // made for the device
    uint32_t native = 0;                    // answer of CanDrawNatively
};
