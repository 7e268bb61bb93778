// The target of a render context: primitives in device pixels come in, pixels, drawing calls or
// escapes go out. Every operation has a default, so that a device that only implements SetPixel
// can show everything.
#pragma once

#include "colour/colour_value.h"
#include "engine/device/device_info.h"
#include "engine/text/font_list.h"
#include "geometry/geometry_types.h"

#include <cstdint>

class CFillStyle;
struct CRaster;
class CLineStyle;
class CRenderContext;
struct GREPATH;

enum : uint32_t { NATIVE_FILL = 0x1, NATIVE_LINE = 0x2, NATIVE_BOTH = 0x3 }; // of CanDrawNatively

enum class PAINTEDPART { // of a figure
    Bare,                // by its fill, when it has no line
    Under,               // by its fill, when a line comes around it later
    Whole,               // by its fill and a thin line around it
    Inside               // by its fill alone, when it has such a line
};

class COutputDevice
{
public:
    COutputDevice() = default;
    virtual ~COutputDevice() = default;

    virtual COutputDevice* Clone() const; // held by nobody yet; null when it can't be made
    virtual bool IsValid() const { return true; }
    virtual bool HasRoom() const { return true; } // false: nobody will see what comes now
    // Whether a mixture of colours shows as such.
    virtual bool HasManyColors() const { return int64_t(info.bitsPixel) * info.planes > 8; }
    virtual bool HasGreys() const { return int64_t(info.bitsPixel) * info.planes >= 8; }
    bool HasBlackInkOnly() const
    {
        return info.kind == DEVKIND_PRINTER && int64_t(info.bitsPixel) * info.planes == 1;
    }
    virtual void SetObjectTag(uint32_t) {}
    virtual void SetObjectSubTag(uint32_t) {}
    virtual void BeginTaggedGroup() {}
    virtual void EndTaggedGroup() {}
    virtual uint32_t CanDrawNatively(const CFillStyle* /*fill*/, const CLineStyle* /*line*/,
                                     bool /*combined*/)
    {
        return 0;
    }
    virtual uint32_t RealizePalette() { return 0; }
    // Not where others draw what was recorded, or where printers know the figures themselves.
    bool KnowsPixels() const
    {
        return info.kind != DEVKIND_METAFILE && !(info.caps & DEVCAPS_CLIP_TO_PATH);
    }
    virtual bool DrawShapes(const SHAPELIST& shapes);
    virtual bool DrawPolyline(std::span<const POINT> points, bool closed);
    // The outlines of pixels that the device itself paints for these shapes, so that others can do
    // so too. False: they are those of the shapes themselves.
    virtual bool TracePixels(const SHAPELIST&, PAINTEDPART, SHAPELIST& /*traced*/) const
    {
        return false;
    }
    // The same for a small letter without a line, whose points are in 64ths of a pixel: rounded to
    // whole ones, it would lose strokes. Upright: its stems run straight down.
    bool TraceLetter(SHAPELIST letter, bool isUpright, SHAPELIST& traced) const;
    // The points of the line that the device draws around a shape, or along it.
    virtual bool AppendOutline(const SHAPEREC& shape, POINTBUF& outline) const;
    virtual void PlayMetafile(HMETAFILE, const RECT& /*box*/, const RECT* /*frame*/) {}
    virtual bool DrawPath(GREPATH& path);
    virtual void FillRect(const PIXELBOX& box);
    // With options of ExtTextOutA.
    virtual bool TextOut(POINT, std::span<const char> /*text*/, const int32_t* /*advances*/,
                         const CFillStyle* /*background*/, uint32_t /*options*/)
    {
        return false;
    }
    virtual bool BeginClipPath(GREPATH&) { return false; } // false: clip in software
    virtual bool EndClipPath() { return false; }
    virtual HBITMAP CreateBitmap(COutputDevice* /*like*/, int32_t /*width*/, int32_t /*height*/)
    {
        return nullptr;
    }
    virtual bool PatBlt(const PIXELBOX&, uint32_t /*rop*/) { return false; }
    virtual COLORVALUE GetPixel(POINT) { return GreWhite; }
    virtual void SetPixel(POINT, const COLORVALUE&) {}
    virtual bool BitBlt(const RECT&, uint32_t /*rop*/, COutputDevice* /*source*/,
                        const POINT* /*origin*/)
    {
        return true;
    }
    // Stretched images.
    virtual bool StretchBlt(const PIXELBOX&, uint32_t /*rop*/, COutputDevice* /*source*/,
                            const PIXELBOX& /*part*/)
    {
        return true;
    }
    // The part fills the box, of which only a piece is painted.
    virtual bool StretchRaster(const PIXELBOX& /*box*/, uint32_t /*rop*/, const CRaster&,
                               const PIXELBOX& /*part*/, const PIXELBOX& /*piece*/)
    {
        return true;
    }
    virtual PIXELBOX GetClipBox() { return kInfinitePixels; }
    virtual SIZE GetTextExtent(std::span<const char>) { return {0, 0}; }
    virtual int GetTextFace(int /*size*/, char* /*face*/) { return 0; }
    virtual bool GetTextMetrics(GRETEXTMETRIC&) { return false; }
    virtual bool EnumFonts(const char* /*face*/, FontVisitor) { return false; }
    virtual bool StartDoc(const char* /*document*/, const char* /*output*/) { return true; }
    virtual bool StartPage() { return true; }
    virtual bool EndPage() { return true; }
    virtual bool EndDoc() { return true; }
    virtual bool AbortDoc() { return true; }

    const COLORVALUE& GetFillColor() const; // white without a fill
    const COLORVALUE& GetLineColor() const;

    // Contexts hold the device; the last one that lets go deletes it.
    void AddHolder() { ++holders; }
    void ReleaseHolder()
    {
        if (--holders == 0) delete this;
    }

    DEVICEINFO info;
    // What the next primitive is drawn with, set by the drawing core and borrowed.
    CFillStyle* fill = nullptr;
    CLineStyle* line = nullptr;
    const FONTREC* font = nullptr;
    uint32_t rop2 = R2_COPYPEN;
    uint32_t fillMode = ALTERNATE;
    CRenderContext* context = nullptr; // the one that is drawing; null in a clone
    bool silhouette = false;           // draws shapes without their own colours
    bool drawsDots = false;            // images as dots of black ink, in all of their pieces
    bool drawsNearest = false;         // images in the nearest colours, without patterns of them
    // A metafile has as many pixels as coordinates. Whoever clips more rows of it than these, some
    // seconds of work, gives it up.
    int64_t rowsToClip = 100'000'000;
    int64_t dashesToRecord = 1 << 18; // 4 MB: what comes then is left to dashed pens

protected:
    COutputDevice(const COutputDevice& other); // capabilities and modes, no borrowed pointers

private:
    int holders = 0;
};
