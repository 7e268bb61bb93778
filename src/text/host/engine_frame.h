// The frame of a text in the text engine, and the values that files keep with it.
#pragma once

#include "geometry/geometry_types.h"
#include "geometry/points/rectangles.h"
#include "text/path/path_placement.h"
#include "textengine/engine_types.h"

#include <memory>

class CChunkStream;
class CDocStream;
struct TEREGION;

// How a text lies along the outline of its frame shape.
struct TEXTPATHREC {
    enum SIDE : int32_t { SIDE_OUTER = 0, SIDE_INNER = 1, SIDE_BASELINE = 2, SIDE_LIFTED = 3 };
    static constexpr uint32_t kNoVertex = 0xFFFFFFFF;

    bool isOnPath = false;
    int32_t side = SIDE_OUTER; // above an open path
    int32_t distance = 0;      // from the path, in hundredths of the letters' ascent
    uint32_t mode = 0;         // TEXTPATHMODE
    uint32_t startVertex = 0;  // of a closed path
    uint32_t flag = 0; // set: clockwise, or away from the page's corner; else the other way round
    POINT start = kNoPathStart;
    XFORMENTRY transform;

    // How high the tops of the letters lie over the path, in hundredths of their ascent. On the
    // outer and the inner side, a distance of 0 follows the tallest letters instead.
    int32_t GetLift() const;
    POINT GetStart() const // kNoPathStart: the path's own
    {
        return startVertex == kNoVertex || start == POINT{0, 0} ? kNoPathStart : start;
    }
    bool IsAbove() const { return (side == SIDE_OUTER) == (flag != 0); } // as the letters see it
    bool IsBeside() const { return side == SIDE_OUTER || side == SIDE_INNER; }
};

struct TEXTFRAMEREC : TEFRAME {
    TEBLOCK* block = nullptr; // of the host's engine
    RECT rect{0, 0, 0, 0};    // right and bottom outside; the engine measures from its corner

    // What files hold beside: carried along.
    uint32_t words[2] = {0, 0};
    uint32_t collectsBounds = 0;
    RECT drawnBounds = kEmptyRect;
    uint32_t value = 0; // "reserved" of the layout
    TEXTPATHREC path;

    uint32_t storedPlace = 0; // among linked frames, from 1; 0: the file doesn't tell
    bool isOfChunks = false;  // the file has the chunk form
    // Other programs store an address in place of the number.
    bool IsFromOthers() const { return storedPlace > UINT16_MAX; }

    static constexpr uint32_t kChunkTag = 0x80000084;
    bool ReadChunk(CChunkStream& stream); // behind the tag
    bool WriteChunk(CChunkStream& stream) const;
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream) const;
};

// The area inside an outline, measured from its corner, and the box of the outline. An upright
// rectangle, or the box of a line that isn't closed, is no region: null.
std::shared_ptr<const TEREGION> TxtRegionOfOutline(const SHAPELIST& outline, RECT& box);
