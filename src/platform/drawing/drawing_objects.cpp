// Pens and brushes, the stock objects, and what all drawing objects have in common: they are
// described and deleted by one call each.
#include "platform/drawing/drawing_objects.h"

#include "platform/device/device_context.h"
#include "platform/pixels/dib_format.h"

#include <algorithm>
#include <array>
#include <new>

namespace
{

// Builds the stock objects once, in a table by index, and creates, describes and deletes drawing
// objects through their handles. Stock objects are in the same handle table as the others and
// differ by a mark that makes deletion pass them by. Deleting and describing first go through one
// lookup that refuses handles of other kinds. A patterned brush gets a surface of its own when it
// is made, so it doesn't depend on the bitmap or memory block it came from.
constexpr int kStockObjects = SYSTEM_FIXED_FONT + 1;
constexpr uint32_t kHatches = 6;
constexpr int kFixedModern = int{FIXED_PITCH} | FF_MODERN;
constexpr int kVariableSwiss = int{VARIABLE_PITCH} | FF_SWISS;

template <class T> T* MakeStock(std::unique_ptr<T> object)
{
    object->isStock = true;
    // The handle table owns the object now, so the pointer comes back by way of the handle. It
    // stays valid because DeleteObject never removes what is marked as stock.
    return HandleFindAs<T>(HandleMake(std::move(object)));
}

Font* MakeStockFont(int height, int width, int weight, int pitchAndFamily, const char* face)
{
    LOGFONTA record{};
    record.lfHeight = height;
    record.lfWidth = width;
    record.lfWeight = weight;
    record.lfPitchAndFamily = uint8_t(pitchAndFamily);
    // The record starts as zeros and its last byte is never written, so even a face name that is
    // too long stays terminated.
    std::strncpy(record.lfFaceName, face, sizeof record.lfFaceName - 1);
    return MakeStock(std::make_unique<Font>(record));
}

// The twenty colours that every palette device shows.
std::vector<PALETTEENTRY> DefaultPalette()
{
    return {{0, 0, 0, 0},       {128, 0, 0, 0},     {0, 128, 0, 0},     {128, 128, 0, 0},
            {0, 0, 128, 0},     {128, 0, 128, 0},   {0, 128, 128, 0},   {192, 192, 192, 0},
            {192, 220, 192, 0}, {166, 202, 240, 0}, {255, 251, 240, 0}, {160, 160, 164, 0},
            {128, 128, 128, 0}, {255, 0, 0, 0},     {0, 255, 0, 0},     {255, 255, 0, 0},
            {0, 0, 255, 0},     {255, 0, 255, 0},   {0, 255, 255, 0},   {255, 255, 255, 0}};
}

struct StockObjects {
    // Indices that the constructor doesn't fill stay null, and GetStockObject answers null for
    // them. The bitmap has no index and is reached through StockBitmap.
    std::array<DrawingObject*, kStockObjects> objects{};
    Bitmap* bitmap;

    StockObjects()
    {
        constexpr int kGreys[] = {0xFF, 0xC0, 0x80, 0x40, 0};
        for (int i = WHITE_BRUSH; i <= BLACK_BRUSH; ++i) {
            const int grey = kGreys[i];
            objects[size_t(i)] =
                MakeStock(std::make_unique<Brush>(LOGBRUSH{BS_SOLID, RGB(grey, grey, grey), 0}));
        }
        objects[NULL_BRUSH] = MakeStock(std::make_unique<Brush>(LOGBRUSH{BS_NULL, 0, 0}));
        objects[WHITE_PEN] =
            MakeStock(std::make_unique<Pen>(LOGPEN{PS_SOLID, {0, 0}, RGB(255, 255, 255)}));
        objects[BLACK_PEN] = MakeStock(std::make_unique<Pen>(LOGPEN{PS_SOLID, {0, 0}, 0}));
        objects[NULL_PEN] = MakeStock(std::make_unique<Pen>(LOGPEN{PS_NULL, {0, 0}, 0}));
        for (const int index : {OEM_FIXED_FONT, ANSI_FIXED_FONT, SYSTEM_FIXED_FONT}) {
            objects[size_t(index)] = MakeStockFont(13, 8, FW_NORMAL, kFixedModern, "Courier New");
        }
        objects[ANSI_VAR_FONT] = MakeStockFont(13, 5, FW_NORMAL, kVariableSwiss, "Arial");
        for (const int index : {SYSTEM_FONT, DEVICE_DEFAULT_FONT}) {
            objects[size_t(index)] = MakeStockFont(16, 7, FW_BOLD, kVariableSwiss, "System");
        }
        objects[DEFAULT_PALETTE] = MakeStock(std::make_unique<Palette>(DefaultPalette()));
        bitmap = MakeStock(std::make_unique<Bitmap>(Surface(1, 1, 1, 1)));
    }
};

const StockObjects& AllStockObjects()
{
    // A static inside the function is made by whichever call comes first, even one from another
    // initialiser during load. The constructor must not lead back here, since the object isn't
    // finished then.
    static const StockObjects stock;
    return stock;
}

// Made at load, so that a count of live handles taken before the first drawing still holds after.
[[maybe_unused]] const StockObjects& madeAtLoad = AllStockObjects();

template <class T> int CopyRecord(const T& from, int size, void* to)
{
    // A short buffer gets the beginning of the record, and of a long one the rest stays untouched.
    // The size must not be negative, which GetObjectA sees to.
    size = std::min(size, int(sizeof from));
    std::memcpy(to, &from, size_t(size));
    return size;
}

BITMAP DescribeBitmap(const Bitmap& bitmap)
{
    const Surface& surface = bitmap.surface;
    BITMAP record{};
    record.bmWidth = surface.width;
    record.bmHeight = surface.height;
    record.bmPlanes = uint16_t(surface.planes);
    // The surface counts the bits of all planes together: 4 bits in 4 planes are reported as 1 bit
    // per pixel.
    record.bmBitsPixel = uint16_t(surface.bits / surface.planes);
    // Rows of sections fill up to 4 bytes, those of other bitmaps to 2: 9 pixels of 1 bit take 4
    // and 2 bytes.
    record.bmWidthBytes =
        int32_t(RowBytes(surface.width, record.bmBitsPixel, bitmap.isSection ? 4 : 2));
    if (bitmap.isSection) record.bmBits = const_cast<Surface&>(surface).Memory();
    return record;
}

// The pattern in a block of global memory; null when it is damaged.
std::shared_ptr<const Surface> ReadDibPattern(const LOGBRUSH& record)
{
    const auto block = static_cast<HGLOBAL>(HandleFromValue(record.lbHatch));
    const auto* bytes = static_cast<const uint8_t*>(GlobalLock(block));
    if (!bytes) return nullptr;
    // There is no context yet whose palette the indices could mean.
    const Palette* palette =
        record.lbColor == DIB_PAL_COLORS ? StockObject<Palette>(DEFAULT_PALETTE) : nullptr;
    std::optional<Surface> pixels = DibReadPacked({bytes, GlobalSize(block)}, palette);
    std::shared_ptr<const Surface> pattern;
    // Pixels that the surface holds itself can be moved over; the others need a copy, made while
    // the block is still locked.
    if (pixels && pixels->Memory()) {
        pattern = std::make_shared<Surface>(std::move(*pixels));
    } else if (pixels) { // still in the block, which the caller may change or free at once
        pattern = std::make_shared<Surface>(*pixels);
    }
    GlobalUnlock(block);
    return pattern;
}

} // namespace

DrawingObject* FindDrawingObject(HGDIOBJ object)
{
    HandleObject* found = HandleFind(object);
    // The comparison needs the kinds of drawing objects to stand together in HandleKind, from Pen
    // to Region; one added outside that range wouldn't be found.
    if (!found || found->kind < HandleKind::Pen || found->kind > HandleKind::Region) return nullptr;
    return static_cast<DrawingObject*>(found);
}

Bitmap* StockBitmap()
{
    return AllStockObjects().bitmap;
}

HGDIOBJ GetStockObject(int index)
{
    if (index < 0 || index >= kStockObjects) return nullptr;
    const DrawingObject* object = AllStockObjects().objects[size_t(index)];
    return object ? object->handle : nullptr;
}

int DeleteObject(HGDIOBJ object)
{
    DrawingObject* found = FindDrawingObject(object);
    if (!found) return 0;
    // Deleting a stock object reports success but does nothing, while an object that is still
    // selected is refused.
    if (found->isStock) return 1;
    if (found->selections != 0) return 0;
    // Must come before HandleTake, as the metafiles are given the object itself, which is gone
    // after the next line.
    if (found->inMetafile) TellMetafilesOfDeletion(*found);
    return HandleTake(object) != nullptr;
}

int GetObjectA(HGDIOBJ object, int size, void* record)
{
    const DrawingObject* found = FindDrawingObject(object);
    if (!found || !record || size <= 0) return 0;
    switch (found->kind) {
    case HandleKind::Pen:
        return CopyRecord(static_cast<const Pen*>(found)->record, size, record);
    case HandleKind::Brush:
        return CopyRecord(static_cast<const Brush*>(found)->record, size, record);
    case HandleKind::Font:
        return CopyRecord(static_cast<const Font*>(found)->record, size, record);
    case HandleKind::Bitmap:
        return CopyRecord(DescribeBitmap(*static_cast<const Bitmap*>(found)), size, record);
    // Palettes and regions have no record here and answer 0 bytes.
    default:
        return 0;
    }
}

int UnrealizeObject(HGDIOBJ object)
{
    // Changes nothing; the answer only says whether the handle belongs to a drawing object.
    return FindDrawingObject(object) != nullptr;
}

HPEN CreatePenIndirect(const LOGPEN* pen)
try {
    if (!pen || pen->lopnStyle > PS_INSIDEFRAME) return nullptr;
    return HandleMakeAs<HPEN>(std::make_unique<Pen>(*pen));
} catch (const std::bad_alloc&) {
    // The exception ends here, so callers see only a null handle and the last error.
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

HBRUSH CreateBrushIndirect(const LOGBRUSH* record)
try {
    if (!record) return nullptr;
    auto brush = std::make_unique<Brush>(*record);
    switch (record->lbStyle) {
    case BS_SOLID:
    case BS_NULL:
        break;
    case BS_HATCHED:
        // For this style lbHatch is a number from 0 to 5; for the two pattern styles below, the
        // same field carries a handle.
        if (record->lbHatch >= kHatches) return nullptr;
        break;
    case BS_PATTERN: {
        const auto* bitmap = HandleFindAs<Bitmap>(HandleFromValue(record->lbHatch));
        if (!bitmap) return nullptr;
        // A copy, so that the bitmap can be drawn on or deleted without changing the brush.
        brush->pattern = std::make_shared<Surface>(bitmap->surface);
        break;
    }
    case BS_DIBPATTERN:
        brush->pattern = ReadDibPattern(*record);
        if (!brush->pattern) return nullptr;
        break;
    default:
        return nullptr;
    }
    return HandleMakeAs<HBRUSH>(std::move(brush));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

HBRUSH CreateSolidBrush(COLORREF color)
{
    const LOGBRUSH record{BS_SOLID, color, 0};
    return CreateBrushIndirect(&record);
}
