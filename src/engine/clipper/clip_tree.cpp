// Rows are worked out in bands, so that the search for the edges of a polygon pays for many rows.
#include "engine/clipper/clip_tree.h"

#include "geometry/points/rectangles.h"

#include <utility>

namespace
{

constexpr size_t kMostColumns = size_t(1) << 22; // an area that has more begins anew

PIXELBOX CombineBoxes(const PIXELBOX& a, const PIXELBOX& b, CLIPOPERATION operation)
{
    // Difference and copy keep the box of the first area. A box is only a bound: what a difference
    // leaves may be smaller.
    PIXELBOX box = a;
    if (operation == CLIP_INTERSECTION) {
        GeoIntersectRect(a, b, box);
    } else if (operation != CLIP_DIFFERENCE && operation != CLIP_COPY) {
        GeoUnionRect(a, b, box);
    }
    return box;
}

} // namespace

int32_t CClipTree::AddPolygons(POLYVIEW polygons, bool winding, SCANAREA area)
{
    auto polygon = std::make_unique<CClipPolygon>();
    polygon->Assign(polygons, winding, byColumns);
    // The box comes from the polygon after Assign, so by columns it has x and y exchanged like the
    // edges.
    const PIXELBOX box = GeoPixelsUnder(polygon->GetBox());
    nodes.push_back({box, std::move(polygon), -1, -1, CLIP_UNION, area, {}});
    return int32_t(nodes.size()) - 1;
}

int32_t CClipTree::Combine(int32_t first, int32_t second, CLIPOPERATION operation)
{
    const PIXELBOX box = CombineBoxes(GetBox(first), GetBox(second), operation);
    nodes.push_back({box, nullptr, first, second, operation, SCANAREA::Whole, {}});
    return int32_t(nodes.size()) - 1;
}

void CClipTree::ForgetAfter(int32_t node)
{
    // A combination refers only to nodes made before it, so cutting off the end leaves no node
    // without its parts. With -1 everything goes.
    nodes.erase(nodes.begin() + (node + 1), nodes.end());
}

PIXELROWVIEW CClipTree::GetRow(int32_t node, int32_t row)
{
    // Rows count from the lowest coordinate, which keeps the place from being negative. Place 130
    // is row 2 of band 2, with 64 rows to a band.
    const size_t place = size_t(row - kLowestCoordinate);
    return GetBand(node, place / kBandRows).GetRow(place % kBandRows);
}

const CClipTree::BAND& CClipTree::GetBand(int32_t index, size_t bandIndex)
{
    NODE& node = nodes[size_t(index)];
    // Nodes that are never drawn through do not even get their list of bands.
    if (node.bands.empty()) node.bands.resize(kBands);
    if (node.bands[bandIndex]) return *node.bands[bandIndex];

    auto band = std::make_unique<BAND>();
    if (node.polygon) {
        ScanBand(node, kLowestCoordinate + int32_t(bandIndex) * kBandRows, *band);
    } else {
        const BAND& first = GetBand(node.first, bandIndex);
        // The first band survives this call: a node throws out its bands only while it makes one
        // that it lacks, and the first node already has this one.
        const BAND& second = GetBand(node.second, bandIndex);
        for (size_t i = 0; i < kBandRows; ++i) {
            band->starts[i] = band->columns.size();
            RowAppendCombined(band->columns, first.GetRow(i), second.GetRow(i), node.operation);
        }
    }
    // One more start closes the last row, since each row ends where the next begins.
    band->starts[kBandRows] = band->columns.size();

    // This happens before the new band is stored, so the reference returned stays good, while rows
    // handed out earlier from this node may be gone. The count may pass the limit by one band.
    if (node.keptColumns > kMostColumns) {
        for (std::unique_ptr<BAND>& kept : node.bands)
            kept.reset();
        node.keptColumns = 0;
    }
    node.keptColumns += band->columns.size();
    node.bands[bandIndex] = std::move(band);
    return *node.bands[bandIndex];
}

void CClipTree::ScanBand(const NODE& node, int32_t firstRow, BAND& band)
{
    // The last row is included, and ScanRow must then be called once for each of the 64 rows, in
    // order.
    sweep.Start(*node.polygon, node.area, firstRow, firstRow + kBandRows - 1);
    for (size_t i = 0; i < kBandRows; ++i) {
        band.starts[i] = band.columns.size();
        const PIXELROWVIEW row = sweep.ScanRow();
        band.columns.insert(band.columns.end(), row.begin(), row.end());
    }
}
