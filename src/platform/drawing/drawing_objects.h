// Pens, brushes, fonts, bitmaps, palettes and regions as they stand behind their handles.
#pragma once

#include "platform/drawing/pixel_region.h"
#include "platform/pixels/surface.h"
#include "platform/system/handle_table.h"

#include <atomic>
#include <memory>
#include <vector>

class DeviceContext;
class RealizedFont; // text/fonts.h

class DrawingObject : public HandleObject
{
public:
    using HandleObject::HandleObject;

    // Stock objects are selected everywhere and never go: nobody counts them.
    void CountSelection(int change)
    {
        if (!isStock) selections.fetch_add(change, std::memory_order_relaxed);
    }

    std::atomic<int> selections = 0; // by contexts and saved states; above 0 it can't be deleted
    bool isStock = false;
    std::atomic<bool> inMetafile = false; // some open metafile context knows it
};

class Pen : public DrawingObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Pen;
    explicit Pen(const LOGPEN& record) : DrawingObject(kKind), record(record) {}

    LOGPEN record;
};

class Brush : public DrawingObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Brush;
    explicit Brush(const LOGBRUSH& record) : DrawingObject(kKind), record(record) {}

    LOGBRUSH record;
    std::shared_ptr<const Surface> pattern; // own copy, taken when the brush was made
};

class Font : public DrawingObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Font;
    explicit Font(const LOGFONTA& record) : DrawingObject(kKind), record(record) {}

    LOGFONTA record;
    std::shared_ptr<RealizedFont> realized; // looked up at first use
};

class Bitmap : public DrawingObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Bitmap;
    explicit Bitmap(Surface&& pixels) : DrawingObject(kKind), surface(std::move(pixels)) {}

    Surface surface;
    bool isSection = false; // made by CreateDIBSection: the caller writes into its pixels
};

class Palette : public DrawingObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Palette;
    explicit Palette(std::vector<PALETTEENTRY>&& entries)
        : DrawingObject(kKind), entries(std::move(entries))
    {
    }

    std::vector<PALETTEENTRY> entries;
};

constexpr RGBQUAD QuadOf(const PALETTEENTRY& color)
{
    return {color.peBlue, color.peGreen, color.peRed, 0};
}

class Region : public DrawingObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Region;
    explicit Region(const PixelRegion& pixels) : DrawingObject(kKind), pixels(pixels) {}

    PixelRegion pixels;
};

// Null for any handle that is no drawing object.
DrawingObject* FindDrawingObject(HGDIOBJ object);

// The object that GetStockObject names; index and kind must fit.
template <class T> T* StockObject(int index)
{
    return static_cast<T*>(FindDrawingObject(GetStockObject(index)));
}
// What memory contexts hold until a bitmap is selected.
Bitmap* StockBitmap();
