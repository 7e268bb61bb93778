// The clip in force: polygons, combined by what they have in common, together or apart.
#pragma once

#include "engine/clipper/scan_sweep.h"

#include <optional>

class CClipTree
{
public:
    // Answer the new node.
    int32_t AddLeaf(POLYVIEW polygons, bool winding);
    int32_t Combine(int32_t first, int32_t second, CLIPOPERATION operation);

    int32_t SetCurrent(int32_t node); // -1: everything shows; answers the node before
    void DropLater();                 // the nodes that came after the current one
    const RECT& GetBox() const;       // nothing shows outside
    // Whatever shows of these pixels on a row or column of the box, and perhaps more; valid until
    // the next call.
    std::span<const SPAN> GetVisible(int32_t line, bool byColumns, SPAN pixels);

private:
    struct Leaf {
        std::vector<POINTLIST> polygons;
        bool winding;
        std::optional<CScanSweep> rows, columns; // made when they are asked for
    };
    struct Node {
        uint32_t operation;    // 0: a leaf
        int32_t first, second; // nodes, or the number of the leaf
        RECT box;
    };
    // Scan lines of the current node that are known already.
    struct Known {
        struct Line {
            uint32_t begin, count;
        };
        std::vector<Line> lines;
        SPANLIST spans;
    };

    void Evaluate(int32_t node, int32_t line, bool byColumns, SPANLIST& out);

    std::vector<Leaf> leaves;
    std::vector<Node> nodes;
    int32_t current = -1;
    Known knownRows, knownColumns;
};
