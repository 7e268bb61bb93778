// Clips in software: whatever is drawn leaves in the pieces that show. Pixels are exact: areas and
// lines cover the ones that they would cover without a clip.
#pragma once

#include "engine/clipper/clip_tree.h"
#include "engine/clipper/edge_dashes.h"
#include "engine/clipper/pixel_chain.h"
#include "engine/device/device_info.h"
#include "geometry/points/function_ref.h"

#include <optional>

class CFillStyle;
class CLineStyle;

class CPolyClipper
{
public:
    static constexpr int32_t kNoClip = -1;

    // Front to back: what is drawn hides what is drawn after it in the same place.
    CPolyClipper(const DEVICEINFO& info, bool frontToBack);
    CPolyClipper(const CPolyClipper&) = delete;
    CPolyClipper& operator=(const CPolyClipper&) = delete;
    virtual ~CPolyClipper() = default;

    // Clips are known by numbers that grow.
    int32_t AddClipPolygons(POLYVIEW polygons, bool winding, SCANAREA area = SCANAREA::Whole);
    int32_t CombineClip(int32_t first, int32_t second, CLIPOPERATION operation);
    int32_t SetCurrentClip(int32_t clip); // answers the one before
    void ForgetClipsAfter(int32_t clip);

    // Whether all of a box shows, with so many pixels around it. What stays there needs no
    // clipper.
    bool ShowsWhole(const PIXELBOX& box, int32_t margin);
    bool ShowsAny(const PIXELBOX& box);   // of its pixels
    bool CutToShown(PIXELBOX& box) const; // to the bounds of what shows; false: nothing does

    void DrawPolyPolygon(POLYVIEW polygons, CFillStyle& fill, CLineStyle& line);
    void DrawPolygon(std::span<const POINT> points, CFillStyle& fill, CLineStyle& line);
    void DrawRect(const PIXELBOX& box, CFillStyle& fill, CLineStyle& line);
    void DrawPolyline(std::span<const POINT> points, CLineStyle& line);
    // Hands the visible pieces of a box to `copy`, which answers whether it could.
    bool Blit(const PIXELBOX& box, FunctionRef<bool(const PIXELBOX& piece)> copy);

protected:
    virtual void OutPolyline(std::span<const POINT> points, bool closed) = 0;
    virtual void OutFillRect(const PIXELBOX& box) = 0;
    // Whether the device dashes whole lines of this style by itself.
    virtual bool KnowsDashes(const CLineStyle&) const { return false; }
    // What the pieces are drawn with.
    virtual void SetOutFill(CFillStyle* fill) = 0;
    virtual void SetOutLine(CLineStyle* line) = 0;
    // Nothing shows outside it.
    virtual PIXELBOX GetDeviceBox() const { return kInfinitePixels; }
    // Told for each row that is clipped for a metafile.
    virtual void CountWork(size_t /*columns*/) {}

private:
    using RectCallback = FunctionRef<void(const PIXELBOX& box)>;
    struct RUN {
        POINT begin, end;
    };
    class StyleScope;
    class CRectOutput;
    class COutlineOutput;

    bool CutToDevice(PIXELBOX& box) const;
    bool CutToVisible(PIXELBOX& box, bool byColumns) const;
    PIXELROWVIEW TakeVisible(int32_t row, PIXELROWVIEW wanted, bool byColumns);

    void FillPolygons(POLYVIEW polygons, CFillStyle& fill, SCANAREA area);
    void ScanAsRects(const PIXELBOX& box, bool byColumns, FunctionRef<PIXELROWVIEW()> scanRow,
                     RectCallback draw);
    void ScanAsLines(const PIXELBOX& box);

    void StrokePolygons(POLYVIEW polygons, CLineStyle& line);
    void StrokeEdges(const PIXELBOX& box, CLineStyle& line, bool edgesMeet,
                     FunctionRef<void()> strokeEach);
    bool BeginStroke(const PIXELBOX& box, bool edgesMeet);
    void BeginDashes(const CLineStyle& line);
    void StrokeEdge(POINT from, POINT to, bool withEnd);
    void AddRun(POINT from, POINT to, bool isStroke);
    void FinishChain(bool isStroke);

    const int32_t deviceKind;
    const bool isMetafile;
    const bool playedToScale;
    const int32_t pixelsPerInch;
    const bool frontToBack;
    CClipTree clips{false};
    std::optional<CClipTree> clipsByColumns; // where tall areas are scanned by columns
    int32_t currentClip = kNoClip;

    // What is painted once stays: by an edge of the line that is being drawn, or, front to back, by
    // anything.
    bool paintsOnce;
    std::vector<PIXELROW> painted;
    int32_t firstPaintedRow = kLowestCoordinate;

    // Reused from one primitive to the next.
    CClipPolygon subject;
    CScanSweep sweep;
    PIXELROW unclipped, visible;
    CPixelChain chain;
    PIXELBOX strokeBox{0, 0, 0, 0};
    std::vector<RUN> runs;    // of an edge
    bool straightens = false; // straight lines take the place of staircases
    CEdgeDashes dashes;       // of the line that is being drawn
};
