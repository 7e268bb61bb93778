// One fill-and-stroke pass over a list of shapes.
#pragma once

#include "engine/recorded_path.h"
#include "styles/basic/fill_style.h"
#include "styles/basic/line_style.h"

#include <memory>

class COORDMAP;
class CStrokedLine;

struct DRAWREC {
    SHAPELIST* shapes = nullptr; // in device pixels once prepared; null for text
    GREPATH* path = nullptr;     // the same figures as recorded, for the device to draw itself
    CFillStyle* fill = nullptr;
    CLineStyle* line = nullptr;             // the context's, or the one below
    std::unique_ptr<CLineStyle> fittedLine; // made for the device
    uint32_t native = 0;                    // answer of CanDrawNatively
};

// A wide line as the device shows it: a hairline when its pen is under two pixels, else a copy
// whose pen is measured in pixels. Null when the line serves as it is. Who plays a metafile has
// other pixels, so that lines keep their width in one.
std::unique_ptr<CLineStyle> GreFitLineToDevice(const COORDMAP& map, const CStrokedLine& line,
                                               bool toMetafile = false);
