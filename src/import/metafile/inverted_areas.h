// Areas that metafiles invert, which nodes can't do. Many programs fill a figure with a gradient
// so: they invert an area with its colours, draw the figure in black, and invert the area again.
// What lies around the figure is then as before, and the figure has the colours.
#pragma once

#include "import/metafile/metafile_clip.h"
#include "import/nodes/import_node.h"

#include <functional>
#include <vector>

class CInvertedAreas
{
public:
    using PLACENODE = std::function<void(IMPNODE&& node, const CMetafileClip& clip)>;

    // The picture fills so many device units. Nodes are placed in order.
    CInvertedAreas(SIZE units, PLACENODE place);

    // Figures with SRCINVERT invert what lies below them.
    void Add(IMPNODE&& node, const CMetafileClip& clip);
    void Finish();

private:
    struct AREA {
        IMPNODE node;
        CMetafileClip clip;
        RECT box;
        bool isInvertedAgain = false;
    };

    bool InvertAgain(const RECT& box);
    bool SetFigure(const IMPNODE& node);
    bool CutToFigure(IMPNODE& area, const IMPNODE* next);
    bool TakeRoom(POLYVIEW polygons);

    const int32_t rounding; // how far a side may lie elsewhere the second time
    const PLACENODE place;
    std::vector<AREA> waiting;       // and perhaps the figure
    POLYLIST figure;                 // none yet: no polygons
    int64_t room = int64_t{1} << 24; // for sides that may cross each other
};
