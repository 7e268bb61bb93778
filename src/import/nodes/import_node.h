// A drawn object on its way from an older drawing or a metafile into the document: what their
// records say of it, in their own units.
#pragma once

#include "geometry/geometry_types.h"
#include "raster/raster.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

enum NODETYPE : uint8_t { // as older drawings number them
    NODE_ARC = 0,         // open, counter-clockwise
    NODE_POLYGON = 1,
    NODE_GROUP = 2,
    NODE_ELLIPSE = 3,
    NODE_TEXT = 5,
    NODE_LINE = 6,
    NODE_POLYLINE = 8,
    NODE_PIE = 9,
    NODE_RECT = 10,
    NODE_ROUND_RECT = 11,
    NODE_OLD_TEXT = 12,
    NODE_CHORD = 13,
    NODE_ARC_CLOCKWISE = 14,
    NODE_CLOSED_CURVE = 15, // through three points, like 18
    NODE_CLOSED_SPLINE = 16,
    NODE_COMPOUND = 17,
    NODE_CURVE = 18,
    NODE_SPLINE = 19,
    NODE_OPEN_COMPOUND = 20,
    NODE_DEVICE_BITMAP = 22,
    NODE_BEZIER = 23,
    NODE_CLOSED_BEZIER = 24,
    NODE_TEXT_BLOCK = 25,
    NODE_BITMAP = 26,
    NODE_TILED = 27, // compounds that are filled with tiles
    NODE_TILED_IN_PLACE = 28,
    NODE_PATH_TEXT = 29
};

enum NODEFLAG : uint8_t {
    NODE_DASH_MASK = 7, // kNoLine or a dash pattern
    NODE_WINDING = 8,
    NODE_NUMBER_AS_NAME = 0x40,
    NODE_OPAQUE = 0x80, // of one-bit images: both colours show
    // of texts
    NODE_BOLD = 1,
    NODE_ITALIC = 2,
    NODE_STRIKEOUT = 4,
    NODE_UNDERLINE = 8
};
inline constexpr uint8_t kNoLine = 5; // a dash pattern

enum NODEFILL : uint8_t { // the high bits; the rest is an index
    NODEFILL_MASK = 0xC0,
    NODEFILL_COLOR = 0x40, // with an index a gradient
    NODEFILL_PATTERN = 0x80,
    NODEFILL_HATCH = 0xC0
};

struct NODETEXT {
    std::string characters;
    int32_t font = -1; // its place in the table
    int32_t height = 0;
    int16_t escapement = 0;
    POINT offset{0, 0};
    int32_t lineHeight = 0;
    uint8_t alignment = 0; // bits 0 and 1: left, centre, right; 2 and 3: top, middle, bottom
    std::optional<COLORREF> ground{}; // behind the letters
    int32_t letterWidth = 0;          // on average; 0: as the font has it
    std::vector<int32_t> advances{};  // how far each byte takes the line; none: as its font says
    int32_t letterSpace = 0;          // added to what the font says
};

struct NODETEXTBLOCK;

struct IMPNODE {
    uint8_t type = NODE_GROUP;
    uint8_t flags = 0;
    POINT origin{0, 0}; // all but the bounds is measured from here
    RECT bounds{0, 0, 0, 0};
    uint16_t rotation = 0;                       // tenths of a degree
    int16_t widthStretch = 0, heightStretch = 0; // what the object lost since it was drawn
    POINT offset{0, 0};
    uint16_t number = 0; // in place of a name
    std::string name;

    std::vector<POINT> points; // of lines and curves; where an arc starts and ends
    RECT box{0, 0, 0, 0};      // around ellipses and rectangles, inside groups; pixels of an image
    int32_t cornerSize = 0;
    std::vector<IMPNODE> children;
    std::vector<RECT> clip;    // the boxes of a group that show; none: everything does
    std::vector<IMPNODE> tile; // none or one, measured from the same origin as the children
    NODETEXT text;
    std::shared_ptr<NODETEXTBLOCK> block; // of texts with several lines or looks
    CRaster image;                        // or a pattern that fills a figure
    uint32_t rasterOperation = SRCCOPY;   // of the image with what lies below

    uint8_t fill = 0;     // NODEFILL
    bool hasGaps = false; // between the lines of a hatch, where no second colour shows
    COLORREF fillColor = 0, lineColor = 0, secondColor = 0;
    uint8_t secondColorFlag = 0;
    int32_t lineWidth = 0;  // 0: a hairline
    uint16_t penHeight = 0; // 0: the line's width
    uint16_t penAngle = 0;
    bool isLineScaled = false; // with its symbol
    uint8_t strokeStyle = 0;   // low digit cap, high digit join
    uint8_t arrowheads = 0;    // high digit start, low digit end
    uint8_t arrowheadExtent = 0;
    RECT margins{0, 0, 0, 0};    // what the line adds to the bounds on each side
    uint8_t dimensionFormat = 0; // of lines with their length beside them; 0: none
    uint16_t dimensionFactor = 0;
};

constexpr bool ImpIsStrokedType(uint8_t type)
{
    switch (type) {
    case NODE_GROUP:
    case NODE_TEXT:
    case NODE_DEVICE_BITMAP:
    case NODE_TEXT_BLOCK:
    case NODE_BITMAP:
    case NODE_PATH_TEXT:
    case 30:
        return false;
    }
    return true;
}

constexpr bool ImpIsClosedType(uint8_t type)
{
    switch (type) {
    case NODE_POLYGON:
    case NODE_ELLIPSE:
    case NODE_PIE:
    case NODE_RECT:
    case NODE_ROUND_RECT:
    case NODE_CHORD:
    case NODE_CLOSED_CURVE:
    case NODE_CLOSED_SPLINE:
    case NODE_COMPOUND:
    case NODE_CLOSED_BEZIER:
    case NODE_TILED:
    case NODE_TILED_IN_PLACE:
        return true;
    }
    return false;
}
