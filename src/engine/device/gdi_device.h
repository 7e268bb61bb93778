// Draws on a device context: the screen, a bitmap, a printer or a metafile. What the context can
// draw by itself goes there as it is, the rest as polygons.
#pragma once

#include "colour/device_guards.h"
#include "engine/device/output_device.h"

#include <vector>

// Binds a borrowed device context to a CDCState and draws through it. AttachDC comes first: it
// acquires the state and copies the device's description, on which the choice between native
// drawing and polygons rests. Callers ask CanDrawNatively about the next fill and line, and the
// Apply methods then select clip, mode, brush and pen through the state. SetClipRegion merely
// notes a region, which reaches the context when something is drawn or the clip box is asked for.
// Clones share the context and the clip but acquire the state for themselves.
class CDCState;

class CGdiDevice final : public COutputDevice
{
public:
    CGdiDevice() = default;
    ~CGdiDevice() override;

    // Can be called again to move to another context; the former one is released first, even if
    // the new one fails.
    bool AttachDC(HDC dc); // borrowed; false: it is no context
    HDC GetDC() const;
    void SetClipRegion(HRGN region); // borrowed; null: none
    bool HasClipRegion() const { return clipRegion != nullptr; }
    bool FillRegion(const COLORVALUE& color, HRGN region);
    bool Scroll(HWND window, POINT offset, const RECT* area, const RECT* clip, HRGN bare,
                RECT& bareBox); // widened by what the window has to repaint

    // The caller owns the clone; null if the context's state can't be acquired again.
    COutputDevice* Clone() const override;
    bool IsValid() const override { return state != nullptr; }
    bool HasRoom() const override;
    bool HasManyColors() const override;
    bool HasGreys() const override;
    // The styles asked about are the arguments, not the ones set in the device, so a caller can
    // ask before it sets them.
    uint32_t CanDrawNatively(const CFillStyle* fill, const CLineStyle* line,
                             bool combined) override;
    uint32_t RealizePalette() override;
    bool DrawShapes(const SHAPELIST& shapes) override;
    bool DrawPolyline(std::span<const POINT> points, bool closed) override;
    bool TracePixels(const SHAPELIST& shapes, PAINTEDPART part, SHAPELIST& traced) const override;
    bool AppendOutline(const SHAPEREC& shape, POINTBUF& line) const override;
    // Without a frame the metafile's coordinates are those of the box. An empty box draws nothing.
    void PlayMetafile(HMETAFILE metafile, const RECT& box, const RECT* frame) override;
    bool DrawPath(GREPATH& path) override;
    void FillRect(const PIXELBOX& box) override;
    bool BeginClipPath(GREPATH& path) override;
    bool EndClipPath() override;
    HBITMAP CreateBitmap(COutputDevice* like, int32_t width, int32_t height) override;
    bool PatBlt(const PIXELBOX& box, uint32_t rop) override;
    COLORVALUE GetPixel(POINT point) override;
    void SetPixel(POINT point, const COLORVALUE& color) override;
    bool BitBlt(const RECT& box, uint32_t rop, COutputDevice* source, const POINT* origin) override;
    bool StretchBlt(const PIXELBOX& box, uint32_t rop, COutputDevice* source,
                    const PIXELBOX& part) override;
    bool StretchRaster(const PIXELBOX& box, uint32_t rop, const CRaster& image,
                       const PIXELBOX& part, const PIXELBOX& piece) override;
    PIXELBOX GetClipBox() override;
    bool TextOut(POINT position, std::span<const char> text, const int32_t* advances,
                 const CFillStyle* background, uint32_t options) override;
    SIZE GetTextExtent(std::span<const char> text) override;
    int GetTextFace(int size, char* face) override;
    bool GetTextMetrics(GRETEXTMETRIC& metrics) override;
    bool EnumFonts(const char* face, FontVisitor visit) override; // null: all that only it has
    bool StartDoc(const char* document, const char* output) override;
    bool StartPage() override;
    bool EndPage() override;
    bool EndDoc() override;
    bool AbortDoc() override;

private:
    // The two handles differ in ownership: previous is a bare handle like clipRegion, while own is
    // held by a guard.
    struct CLIPLEVEL {
        HRGN previous;    // what clipped before
        UNIQUEREGION own; // what has clipped since
    };

    // Takes over neither the clip levels nor the reused buffers, which start empty in the copy. It
    // is private because the state may come back null, which Clone checks.
    CGdiDevice(const CGdiDevice& other); // on the same context and in the same clip

    void Detach();
    void ApplyClipAndMode();
    // With closed false the null brush is selected, whatever the fill is.
    void ApplyBrush(bool closed);
    void ApplyPen();
    // False both for a missing line and for one of kind LINE_NONE; ApplyPen then selects the null
    // pen.
    bool HasPen() const;
    bool DrawFigures(const SHAPELIST& shapes);
    bool RecordCovered(const SHAPELIST& shapes, const POLYLIST& covered);
    bool DrawFigure(const SHAPEREC& shape);
    bool NeedsPoints(const SHAPEREC& shape) const;
    bool DrawByPoints(const SHAPEREC& shape);
    void ShowThinBox(const RECT& box);
    bool DrawBox(const SHAPEREC& shape);
    bool DrawArc(const SHAPEREC& shape);
    bool DrawCurve(const SHAPEREC& shape);
    bool DrawBezier(const SHAPEREC& shape);
    bool DrawPolyPolygon(const SHAPELIST& shapes);
    bool RecordJoined();
    size_t AppendFigure(std::span<const POINT> points, bool closed);
    bool ReachesEnd() const;
    bool DrawPoints(std::span<const POINT> points, bool closed, bool reachesEnd = false);
    bool TakesWhole(const PIXELBOX& box, const CRaster& image, const PIXELBOX& part) const;
    bool NeedsDithering(const CRaster& image) const;
    void DrawWhole(const PIXELBOX& box, uint32_t rop, const CRaster& image, const PIXELBOX& part);
    void DrawPiece(const PIXELBOX& box, uint32_t rop, const CRaster& image, const PIXELBOX& part,
                   const PIXELBOX& piece);
    void RecordPiece(const PIXELBOX& box, uint32_t rop, const CRaster& image, const PIXELBOX& part,
                     const PIXELBOX& piece);
    void ThinPolygons();
    bool SendPath(const GREPATH& path, bool asClip);
    bool ClipByEscape(const GREPATH& path);
    bool ClipByRegion(const GREPATH& path);

    // Acquired by AttachDC or the copy constructor and given back by Detach. Null means that no
    // context is attached, and IsValid tells just that.
    CDCState* state = nullptr;
    HRGN clipRegion = nullptr; // borrowed, also by clones; null: none
    std::vector<CLIPLEVEL> clipLevels;
    // Reused from one primitive to the next.
    std::vector<POINT> clamped;
    std::vector<int> counts;
    POINTBUF outline;
};
