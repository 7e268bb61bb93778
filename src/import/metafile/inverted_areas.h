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

    explicit CInvertedAreas(PLACENODE place) : place(std::move(place)) {} // called in order

    // Figures with SRCINVERT invert what lies below them.
    void Add(IMPNODE&& node, const CMetafileClip& clip);
    void Finish();

private:
    struct CLIPPEDNODE {
        IMPNODE node;
        CMetafileClip clip;
    };

    bool SetFigure(const IMPNODE& node);
    void PlaceFigure();
    bool CutToFigure(IMPNODE& area);
    bool TakeRoom(POLYVIEW polygons);

    const PLACENODE place;
    std::vector<CLIPPEDNODE> waiting; // areas, and perhaps the figure
    POLYLIST figure;                  // none yet: no polygons
    size_t filled = 0;                // areas that were inverted again
    int64_t room = int64_t{1} << 24;  // for sides that may cross each other
};
