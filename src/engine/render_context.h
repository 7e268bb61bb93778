// The drawing port: everything that draws, draws through one. It maps model units to device
// pixels, holds the current styles, and sends shapes to its output device. Images have their
// functions in engine/image_drawing.h, texts theirs in engine/text/text_output.h.
#pragma once

#include "engine/recorded_path.h"
#include "engine/styles/effect_style.h"
#include "engine/styles/fill_style.h"
#include "engine/styles/line_end_style.h"
#include "engine/styles/line_style.h"
#include "engine/styles/style_slot.h"
#include "engine/text/font_record.h"
#include "geometry/points/function_ref.h"
#include "geometry/points/rectangles.h"
#include "geometry/transforms/coordinate_map.h"

#include <memory>
#include <vector>

class CDeviceClipper;
class COutputDevice;
struct DRAWREC;

enum RCKIND : uint32_t { RC_DC = 0, RC_RASTER = 2 };

enum OUTPUTFLAG : uint32_t {
    OUTPUT_ON = 0x1,
    OUTPUT_BOUNDS = 0x2,        // gather the bounds of what is drawn, in page space
    OUTPUT_SOFTWARE_CLIP = 0x8, // set by BeginSoftwareClip only
    OUTPUT_LINE_ENDS = 0x10,
    OUTPUT_DEVICE_SPACE = 0x20,  // what comes in is in device pixels already
    OUTPUT_PIXEL_BOUNDS = 0x40,  // gather the bounds of the pixels that show lines and fills
    OUTPUT_SLANTED_SHADOW = 0x80 // distorts line ends as it does their line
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
    bool AttachDevice(COutputDevice* other); // in place of the one attached before
    bool DetachDevice();                     // false: there was none
    COutputDevice* GetDevice() const { return device; }
    bool SetResolution(uint32_t unitsPerInch, bool perCentimetre = false);
    void SetDeviceMatrix(const AFFINEMATRIX& matrix);
    void SetWorldMatrix(const AFFINEMATRIX& matrix);
    void SetClipRect(const RECT& box);       // page space; it stays when the mapping changes
    void SetDeviceClipRect(const RECT& box); // device pixels; likewise
    RECT GetClipRect() const { return logicalClip; }
    PIXELBOX GetDeviceClipRect() const { return GeoPixelsUnder(deviceClip); }
    PIXELBOX GetVisiblePixels() const; // what the device shows of them; an empty box for none
    void SetBounds(const RECT& box);   // model space
    void SetBoundsToPoint(POINT point);
    void AddMeasured(RECT box); // in device space, or in what stands for it while measuring
    RECT GetBoundsInDevice() const;
    RECT GetBoundsInModel() const;
    RECT GetBoundsInLogical() const;
    bool IsInputInModelSpace() const { return !(outputFlags & OUTPUT_DEVICE_SPACE); }
    bool ContinueDrawing(); // asks the device, too

    // ---- marks for devices that tell objects apart ----
    void SetObjectTag(uint32_t tag);
    void SetObjectSubTag(uint32_t tag);
    void BeginTaggedGroup();
    void EndTaggedGroup();

    // ---- styles: null installs the engine's default; copies are made only of unequal styles ----
    void SetLineStyle(CLineStyle* style, bool copy);
    void SetLineEndStyle(CLineEndStyle* style, bool copy);
    void SetFillStyle(CFillStyle* style, bool copy);
    void SetEffectStyle(CEffectStyle* style, bool copy);
    void SetFontRecord(const FONTREC& font) { requestedFont = font; }

    // ---- shapes ----
    bool DrawShapes(SHAPELIST& shapes);        // uses the list up: it is mapped in place
    bool DrawShapes(const SHAPELIST& shapes);  // draws a copy
    bool ApplyEffect(const SHAPELIST& shapes); // without the shapes themselves
    void HandStylesToDevice(CFillStyle& with, CLineStyle& around); // before it draws by itself
    // The bounds of the shape list that is being drawn, in model units; kEmptyRect when there is
    // none, or when it came in device space.
    RECT GetShapeBounds() const { return boundsStack.empty() ? kEmptyRect : boundsStack.back(); }
    bool DrawArc(const ARCREC& arc);
    bool DrawArc3P(POINT start, POINT end, POINT through, bool closed, bool otherSide, bool pie);
    bool DrawBezier(std::span<const POINT> points, bool closed, uint32_t degree);
    bool DrawCurve(std::span<const POINT> points, bool closed, uint32_t splineMode);
    bool DrawBSpline(std::span<const POINT> points, bool closed, uint32_t splineParameter,
                     uint32_t splineMode);
    bool DrawCircle(POINT centre, int32_t radius);
    bool DrawCircle2P(POINT a, POINT b); // the ends of a diameter
    bool DrawEllipse(const RECT& box);
    bool DrawEllipse3P(POINT a, POINT b, POINT c); // the circle through three points
    bool DrawPolyline(std::span<const POINT> points, bool closed);
    bool DrawRotatedPoints(std::span<const POINT> pattern, POINT centre, uint32_t copies,
                           bool smooth);
    bool DrawRegularPolygon(POINT centre, POINT corner, uint32_t corners, bool around);
    bool DrawStar(POINT centre, POINT corner, uint32_t corners, int32_t innerRadius);
    bool DrawRect(const RECT& box);
    bool DrawSquare(POINT centre, POINT corner);
    bool DrawRoundRect(const RECT& box, int32_t cornerWidth, int32_t cornerHeight);
    void FillRect(const RECT& box, CFillStyle* with); // null: with the current fill
    void InvertPolyline(std::span<const POINT> points, bool closed);
    void InvertRect(const RECT& box);

    // ---- paths and clips ----
    uint32_t BeginPath(uint32_t mode, bool asClip); // the path's depth; 0 without a path
    bool EndPath(bool discard);
    bool EndClip();
    bool IsRecordingPath() const { return path != nullptr; }
    bool PathToPolygons(SHAPELIST& out, bool asBeziers, uint32_t tolerance);
    bool PathToOutlines(SHAPELIST& out) const; // as the device draws them with the current line
    bool BeginSoftwareClip(); // what is drawn hides what is drawn after it in the same place
    bool EndSoftwareClip();
    bool DrawsFrontFirst() const { return outputFlags & OUTPUT_SOFTWARE_CLIP; }
    CDeviceClipper* GetClipper() const { return clipper.get(); }

    const RCKIND kind;
    StyleSlot<CLineStyle> line;
    StyleSlot<CLineEndStyle> lineEnd;
    StyleSlot<CFillStyle> fill;
    StyleSlot<CEffectStyle> effect;
    uint32_t rop2 = R2_COPYPEN;
    uint32_t outputFlags = OUTPUT_ON;
    RECT bounds = kEmptyRect; // page space
    bool shortenAtLineEnds = true;
    uint32_t nesting = 0; // DrawShapes calls in progress
    // Asked by long drawings; false stops them. Null never stops.
    bool (*abortCallback)(CRenderContext& context) = nullptr;
    bool wasStopped = false; // by the host, between two symbols

    FONTREC requestedFont; // model units; callers set it before they draw or measure text
    FONTREC searchedFont;  // as it stood when the font list was last searched
    FONTREC realisedFont;  // as the device gets it
    FONTCLASS fontClass = FONT_DEVICE;
    TEXTROUTE textRoute = TEXT_NOT_SELECTED;

private:
    static constexpr RECT kEveryPixel{-32767, -32767, 32767, 32767};

    class PageSpaceGuard;
    struct OPENENDS { // of the shapes being drawn
        bool drawn = false;
        bool shortened = false; // the line makes room for them
        LINEENDS ends;
    };

    void RederiveClips();
    bool DrawPrimitive(FunctionRef<void(SHAPEREC& shape)> describe);
    bool DrawsLineEnds() const;
    OPENENDS FindOpenEnds(const SHAPELIST& shapes) const;
    bool OutputShapes(SHAPELIST& shapes, const OPENENDS& ends);
    bool ShortenAtEnds(SHAPEREC& shape, const LINEENDS& ends);
    bool DrawLineEnds(const OPENENDS& ends);
    void PrepareDraw(DRAWREC& record, SHAPELIST* shapes);
    bool FillAndStroke(DRAWREC& record, bool strokeFirst);
    bool Stroke(DRAWREC& record);
    bool Fill(DRAWREC& record);
    bool DrawNatively(const DRAWREC& record);
    bool IsCut(const DRAWREC& record, CFillStyle* fill);
    bool DrawClipped(const DRAWREC& record);
    bool DrawTracedClipped(const DRAWREC& record);
    void MeasureShapes(SHAPELIST& shapes, const OPENENDS& ends);
    void AddPathBounds(const SHAPELIST& shapes);
    void AddPathEnds(const SHAPELIST& shapes);
    bool MeasurePath(const GREPATH& finished, const OPENENDS& ends);
    bool AppendToPath(SHAPELIST& shapes);
    bool PushClipPath(GREPATH& clip);
    void DrawRecordedPath(GREPATH& drawn, const OPENENDS& ends);

    COutputDevice* device = nullptr; // holds one of its references
    std::unique_ptr<GREPATH> path;   // being recorded
    size_t pathStackDepth = 0;       // transforms that were on the stack when recording began
    std::unique_ptr<CDeviceClipper> clipper; // null while the device clips
    std::vector<RECT> boundsStack;   // one for each open recording and DrawShapes output level
    SHAPELIST spareList;             // its memory serves one primitive after the other
    bool isDeviceClipPrimary = true; // the clip rectangle that was set last stays
    RECT deviceClip = kEveryPixel;
    RECT logicalClip = kInfiniteRect;
};

// Records what would be drawn, for a look at it, and drops that at the end of the scope.
class PathRecording
{
public:
    PathRecording(CRenderContext& context, uint32_t mode, bool asClip) : context(context)
    {
        context.BeginPath(mode, asClip);
    }
    PathRecording(const PathRecording&) = delete;
    PathRecording& operator=(const PathRecording&) = delete;
    ~PathRecording() { context.EndPath(true); }

private:
    CRenderContext& context;
};
