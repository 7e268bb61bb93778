// The drawing port: everything that draws, draws through one. It maps model units to device
// pixels, holds the current styles, and sends primitives to its output device.
#pragma once

#include "engine/device/output_device.h"
#include "engine/text/font_record.h"
#include "geometry/transforms/coordinate_map.h"
#include "styles/basic/effect_style.h"
#include "styles/basic/fill_style.h"
#include "styles/basic/line_end_style.h"
#include "styles/basic/line_style.h"
#include "styles/basic/style_slot.h"

#include <memory>
#include <vector>

class CDeviceClipper;
struct DRAWREC;

enum RCKIND : uint32_t { RC_DC = 0, RC_RASTER = 2 };

enum OUTPUTFLAG : uint32_t {
    OUTPUT_ON = 0x1,
    OUTPUT_BOUNDS = 0x2,        // gather the bounds of what is drawn, in page space
    OUTPUT_SOFTWARE_CLIP = 0x8, // set by BeginSoftwareClip only: it turns the drawing order round
    OUTPUT_LINE_ENDS = 0x10,
    OUTPUT_DEVICE_SPACE = 0x20 // what comes in is in device pixels already
};

enum FONTCLASS : uint32_t { FONT_TRUETYPE = 0, FONT_MANAGED = 1, FONT_GDI = 2, FONT_DEVICE = 3 };
enum TEXTROUTE : uint32_t {
    TEXT_NOT_SELECTED = 0,
    TEXT_BY_DEVICE = 1,
    TEXT_AS_OUTLINES = 2,
    TEXT_NOTHING = 3
};

class CRenderContext : public COORDMAP
{
public:
    explicit CRenderContext(RCKIND kind);
    // Clones of the styles and the device; identity matrices, no path and no clipper.
    CRenderContext(const CRenderContext& other);
    CRenderContext& operator=(const CRenderContext&) = delete;
    ~CRenderContext();

    // ---- device and mapping ----
    bool AttachDevice(COutputDevice* device);
    bool DetachDevice();
    COutputDevice* GetDevice() const { return device; }
    bool SetResolution(uint32_t unitsPerInch, bool perCentimetre = false);
    bool SetDeviceMatrix(const AFFINEMATRIX& matrix);
    bool SetWorldMatrix(const AFFINEMATRIX& matrix);
    bool SetClipRect(const RECT& box);       // page space; it stays when the mapping changes
    bool SetDeviceClipRect(const RECT& box); // device pixels; likewise
    RECT GetClipRect() const { return logicalClip; }
    RECT GetDeviceClipRect() const { return deviceClip; }
    void SetBounds(const RECT& box); // model space
    void SetBoundsToPoint(POINT point);
    RECT GetBoundsInDevice() const;
    RECT GetBoundsInModel();
    RECT GetBoundsInLogical() const;
    bool IsInputInModelSpace() const { return !(outputFlags & OUTPUT_DEVICE_SPACE); }

    // ---- styles: null installs the engine's default; copies are made only of unequal styles ----
    bool SetLineStyle(CLineStyle* style, bool copy);
    bool SetLineEndStyle(CLineEndStyle* style, bool copy);
    bool SetFillStyle(CFillStyle* style, bool copy);
    bool SetEffectStyle(CEffectStyle* style, bool copy);

    // ---- shapes: the list is mapped to device space in place ----
    bool DrawShapes(SHAPELIST& shapes);
    bool DrawArc(const RECT& box, POINT start, POINT end, bool closed, bool clockwise, bool pie);
    bool DrawBezier(std::span<const POINT> points, bool closed, uint32_t degree);
    bool DrawCurve(std::span<const POINT> points, bool closed, uint32_t splineMode);
    bool DrawBSpline(std::span<const POINT> points, bool closed, uint32_t splineParameter,
                     uint32_t splineMode);
    bool DrawCircle(POINT centre, int32_t radius);
    bool DrawEllipse(const RECT& box);
    bool DrawPolyline(std::span<const POINT> points, bool closed);
    bool DrawRect(const RECT& box);
    bool DrawRoundRect(const RECT& box, int32_t cornerWidth, int32_t cornerHeight);
    void FillRect(const RECT& box, CFillStyle* fill);
    void InvertPolyline(std::span<const POINT> points, bool closed);
    void InvertRect(const RECT& box);
    bool DrawMetafile(HMETAFILE metafile, const RECT& box, uint32_t resolution);
    void PrepareDraw(DRAWREC& record, SHAPELIST* shapes);

    // ---- paths and clips ----
    uint32_t BeginPath(uint32_t mode, bool asClip); // the path's depth; 0 without a path
    bool EndPath(bool discard);
    bool EndClip();
    bool IsRecording() const { return path != nullptr; }
    bool PathToPolygons(SHAPELIST& out, bool asBeziers, uint32_t tolerance);
    bool BeginSoftwareClip();
    bool EndSoftwareClip();
    CDeviceClipper* GetClipper() const { return clipper.get(); }

    // ---- text: the requested font is set first; texts are bytes in the code page ----
    bool DrawText(POINT position, std::span<const char> text, const int32_t* advances,
                  const CFillStyle* background, bool unrotated);
    SIZE MeasureText(std::span<const char> text);
    bool GetTextMetrics(GRETEXTMETRIC& metrics) { return QueryTextMetrics(metrics, true); }
    bool QueryTextMetrics(GRETEXTMETRIC& metrics, bool select);
    bool TextToShapes(SHAPELIST& out, POINT origin, std::span<const char> text,
                      const int32_t* advances, bool asBeziers, bool unrotated);
    TEXTROUTE SelectFont(bool outlines, ANGLE10 angle);

    // ---- images: inclusive rectangles when stretched, exclusive ones 1:1 ----
    bool DrawRaster(const RECT& box, uint32_t rop, const CImageHolder& image, const POINT* origin);
    bool DrawImage(const RECT& box, uint32_t rop, const CImageHolder& image, const RECT* part);
    bool PatBlt(const RECT& box, uint32_t rop);
    bool FillPixel(POINT point, const COLORVALUE& color);
    COLORVALUE GetPixel(POINT point);

    const RCKIND kind;
    StyleSlot<CLineStyle> line;
    StyleSlot<CLineEndStyle> lineEnd;
    StyleSlot<CFillStyle> fill;
    StyleSlot<CEffectStyle> effect;
    uint32_t rop2 = R2_COPYPEN;
    uint32_t outputFlags = OUTPUT_ON;
    RECT bounds = kEmptyRect; // page space
    LINEENDS lineEnds;        // of the shapes being drawn
    bool shortenAtLineEnds = true;
    uint32_t nesting = 0; // DrawShapes calls in progress
    // Asked by long drawings; false stops them. Null never stops.
    bool (*abortCallback)(CRenderContext& context) = nullptr;
    uint8_t gradientResolution = 0;

    FONTREC requestedFont; // model units; callers set it before they draw or measure text
    FONTREC searchedFont;  // as it stood when the font list was last searched
    FONTREC realisedFont;  // as the device gets it
    uint32_t fontClass = FONT_DEVICE;
    uint32_t textRoute = TEXT_NOT_SELECTED;

private:
    bool RederiveClips();
    bool ApplyEffect(const SHAPELIST& shapes);
    bool FillAndStroke(SHAPELIST& shapes, bool strokeFirst);
    bool MeasureShapes(const SHAPELIST& shapes);
    bool DrawLineEnds(const SHAPELIST& shapes);
    bool Stroke(DRAWREC& record);
    bool Fill(DRAWREC& record);
    bool DrawNatively(DRAWREC& record);
    bool DrawClipped(DRAWREC& record);
    bool AppendToPath(SHAPELIST& shapes);
    bool PushClipPath(GREPATH& clip);
    bool PopSoftwareClip();
    bool DrawRecordedPath(GREPATH& drawn);
    bool DrawDeviceText(POINT position, std::span<const char> text, const int32_t* advances,
                        const CFillStyle* background);
    bool DrawTextOutlines(POINT position, std::span<const char> text, const int32_t* advances,
                          bool unrotated);

    COutputDevice* device = nullptr; // holds one of its references
    std::unique_ptr<GREPATH> path;   // being recorded
    std::unique_ptr<CDeviceClipper> clipper;
    std::vector<RECT> boundsStack;   // one for each open recording and DrawShapes output level
    bool isDeviceClipPrimary = true; // the clip rectangle that was set last stays
    RECT deviceClip{-32767, -32767, 32767, 32767};
    RECT logicalClip = kInfiniteRect;
    int32_t pathTransformMark = -1; // top stack entry when recording began
    bool hasPathTransformMark = false;
};
