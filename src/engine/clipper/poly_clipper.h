// Clips in software: whatever is drawn leaves in the pieces that show. The clip is made of
// polygons; besides, what was drawn can hide what is drawn later.
#pragma once

#include "engine/clipper/clip_tree.h"
#include "engine/clipper/segment_output.h"
#include "engine/device/device_info.h"

class CFillStyle;
class CLineStyle;
class CSpanRegionCollector;

enum CLIPPERMODES : uint32_t {
    CLIPPER_AREAS = 0x01, // solid fills leave as rectangles, else as lines of their colour
    CLIPPER_DISPLAY = 0x02,
    CLIPPER_PATHS = 0x10,       // only the clip hides
    CLIPPER_FRONT_FIRST = 0x20, // so does everything drawn before
    CLIPPER_EDGE_BY_EDGE = 0x40 // outlines of polygons follow their edges
};

class CPolyClipper
{
public:
    explicit CPolyClipper(const DEVICEINFO& info);
    virtual ~CPolyClipper() = default;

    void SetModes(uint32_t value);
    uint32_t GetModes() const { return modes; }

    // Nodes of the clip tree; -1: none.
    int32_t AddClipPolygons(POLYVIEW polygons, bool winding);
    int32_t CombineClip(int32_t first, int32_t second, CLIPOPERATION operation);
    int32_t SetCurrentClip(int32_t node);       // answers the one before
    void DropLaterClips() { clip.DropLater(); } // than the one in force

    // To a metafile, areas leave as few outlines in place of many rectangles.
    void DrawPolyPolygon(POLYVIEW polygons, CFillStyle& fill, CLineStyle& line, bool toMetafile);
    void DrawPolyline(std::span<const POINT> points, CLineStyle& line);
    // Of an image whose pixel `source` belongs at the top left of the box. Right and bottom lie
    // outside.
    void Blit(const RECT& box, POINT source, uint32_t rop, bool stretched);

protected:
    // The pieces. Right and bottom lie outside.
    virtual void OutPolyline(std::span<const POINT> points, bool closed) = 0;
    virtual void OutFillRect(const RECT& box) = 0;
    virtual void OutBlit(const RECT& box, POINT source, uint32_t rop) = 0;
    virtual void OutStretchBlit(const RECT& box, uint32_t rop) = 0;
    // What the next ones are drawn with.
    virtual void SetOutFill(CFillStyle* fill) = 0;
    virtual void SetOutLine(CLineStyle* line) = 0;

private:
    class CRegionOutput;
    class StyleScope;
    enum class PIECES { LINES, FILL_LINES, OUTLINES, RECTS, BLITS, STRETCHED_BLITS };

    bool BeginDrawing(const RECT& box);
    void FillSubject(CFillStyle& fill, uint32_t parts, bool toMetafile);
    void StrokeEdges(POLYVIEW polygons);
    void StrokeEdge(POINT from, POINT to, bool withEnd);
    void SweepSubject(PIECES kind, uint32_t parts);
    void ShowLine(int32_t line, std::span<const SPAN> covered, bool forward);
    void FlushSegments();
    void FlushChain(std::span<POINT> chain);
    void FlushRect(const RECT& box);
    bool IsChain() const { return pieces == PIECES::LINES || pieces == PIECES::FILL_LINES; }

    const int32_t deviceKind;
    uint32_t modes = 0;
    CClipTree clip;
    CPixelSet painted; // shows no more

    // Of the primitive that is being drawn.
    RECT area{0, 0, 0, 0}; // the part of its box that can show
    bool byColumns = false;
    bool paintsOnce = false;
    CScanSweep subject;
    CSegmentOutput segments;
    PIECES pieces = PIECES::LINES;
    CSpanRegionCollector* regions = nullptr;
    uint32_t blitRop = 0;
    POINT blitOffset{0, 0}; // from target to source
    SPANLIST visible, spare;
};
