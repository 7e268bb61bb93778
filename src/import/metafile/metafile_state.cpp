/*
 * Replays the state records of a metafile without drawing anything. Mapping and text colours live
 * in an information context, while pen, brush, font and clip are plain values in tools. Change
 * takes the records one by one, in file order, and returns false for those it leaves to the
 * caller. Creation records fill numbered slots, selection copies from a slot into tools, and
 * saving keeps the context and tools in step. Fonts and patterns are referred to by their index in
 * a list.
 */
#include "import/metafile/metafile_state.h"

#include "geometry/points/rectangles.h"
#include "raster/device_bitmap.h"
#include "raster/dithering.h"
#include "raster/packed_dib.h"

#include <cstdlib>

namespace
{

template <class Record> Record StockRecord(int index)
{
    Record record;
    GetObjectA(GetStockObject(index), sizeof record, &record);
    return record;
}

// Widened first, since the lowest 32-bit number has no positive counterpart in 32 bits.
SIZE Magnitude(SIZE size)
{
    return {GeoSaturate(std::abs(int64_t{size.cx})), GeoSaturate(std::abs(int64_t{size.cy}))};
}

} // namespace

// The stock pen, brush and font are what a new device context starts with, so texts before the
// first selection already have an entry in the font list.
CMetafileState::CMetafileState(std::span<const uint8_t> records, SIZE extents, SIZE units,
                               uint16_t objectLimit, std::vector<LOGFONTA>& fonts, int32_t edge)
    : dc(CreateICA("display", nullptr, nullptr, nullptr)), extents(Magnitude(extents)),
      units(Magnitude(units)), edge(edge), fonts(fonts),
      tools{StockRecord<LOGPEN>(BLACK_PEN), StockRecord<LOGBRUSH>(WHITE_BRUSH),
            AddFont(StockRecord<LOGFONTA>(SYSTEM_FONT)).index},
      letterWidths(records, objectLimit), slots(objectLimit)
{
    // The mode comes first, because extents are ignored in fixed modes. With extents 1000 by 500
    // and units 200 by 200, x shrinks to a fifth and y to two fifths.
    SetMapMode(dc.get(), MM_ANISOTROPIC);
    SetWindowExtEx(dc.get(), this->extents.cx, this->extents.cy, nullptr);
    SetViewportExtEx(dc.get(), this->units.cx, this->units.cy, nullptr);
}

bool CMetafileState::Change(const MetafileRecord& record)
{
    const uint16_t function = record.Function();
    // Even an unreadable creation record takes its slot, as later records count on the numbering.
    if (TakesSlot(function)) {
        CreateObject(record);
        return true;
    }
    if (ChangeViewport(record) || PlayCall(kStateCalls, dc.get(), record)) return true;
    constexpr size_t kBoxWords = 4;
    // Records too short for their arguments are used up without effect.
    const bool isWhole = record.Words() > 0, hasBox = record.Words() >= kBoxWords;
    switch (function) {
    case META_SAVEDC:
        Save();
        return true;
    case META_RESTOREDC:
        if (isWhole) Restore(record.Word(0));
        return true;
    case META_SELECTOBJECT:
        if (isWhole) SelectObjectIn(record.Unsigned(0));
        return true;
    case META_DELETEOBJECT:
        if (isWhole) ForgetObject(record.Unsigned(0));
        return true;
    case META_INTERSECTCLIPRECT:
        // The box is mapped now, so later changes of the mapping don't move the clip.
        if (hasBox)
            tools.clip = tools.clip.Within(KeepEdges(MapBox(record.ArgumentsOf(kBoxWords))));
        return true;
    case META_EXCLUDECLIPRECT:
        if (hasBox) tools.clip.Exclude(MapBox(record.ArgumentsOf(kBoxWords)));
        return true;
    case META_SELECTCLIPREGION:
        if (isWhole && record.Word(0) == 0) tools.clip = {}; // no regions are made here
        return true;
    }
    return false;
}

// Lines along the picture's edges may fall on the pixel behind it.
RECT CMetafileState::KeepEdges(RECT clip) const
{
    // With units.cx 200 and edge 1, a clip from 0 to 200 becomes -1 to 201, but one from 10 to 150
    // stays.
    if (clip.left == 0) clip.left -= edge;
    if (clip.top == 0) clip.top -= edge;
    if (clip.right == units.cx) clip.right += edge;
    if (clip.bottom == units.cy) clip.bottom += edge;
    return clip;
}

// Viewports that a metafile sets are measured in the picture's extents, however large it is shown.
bool CMetafileState::ChangeViewport(const MetafileRecord& record)
{
    constexpr size_t kWords = 2;
    if (record.Words() < kWords) return false;
    const MetafileRecord::Arguments a = record.ArgumentsOf(kWords);
    // With extents.cx 1000 and units.cx 200, a viewport x of 500 becomes 100.
    const int x = MulDiv(a[0], units.cx, extents.cx), y = MulDiv(a[1], units.cy, extents.cy);
    switch (record.Function()) {
    case META_SETVIEWPORTORG:
        SetViewportOrgEx(dc.get(), x, y, nullptr);
        return true;
    case META_SETVIEWPORTEXT:
        SetViewportExtEx(dc.get(), x, y, nullptr);
        return true;
    case META_OFFSETVIEWPORTORG:
        OffsetViewportOrgEx(dc.get(), x, y, nullptr);
        return true;
    }
    return false;
}

SIZE CMetafileState::MapSize(SIZE size) const
{
    POINT window, viewport, mapped{size.cx, size.cy};
    // Both origins go to 0 so that only the scale counts, and come back afterwards. At a fifth,
    // 200 gives 40; a window origin of 100 would make it 20.
    SetWindowOrgEx(dc.get(), 0, 0, &window);
    SetViewportOrgEx(dc.get(), 0, 0, &viewport);
    MapPoints({&mapped, 1});
    SetWindowOrgEx(dc.get(), window.x, window.y, nullptr);
    SetViewportOrgEx(dc.get(), viewport.x, viewport.y, nullptr);
    return Magnitude({mapped.x, mapped.y});
}

RECT CMetafileState::MapBox(const MetafileRecord::Arguments& corners) const
{
    POINT points[] = {{corners[0], corners[1]}, {corners[2], corners[3]}};
    MapPoints(points);
    RECT box{points[0].x, points[0].y, points[1].x, points[1].y};
    // A mirrored axis swaps the corners.
    GeoNormalizeRect(box);
    return box;
}

// One bit takes the colours of texts.
CRaster CMetafileState::ReadBitmap(const MetafileRecord& record, size_t first,
                                   size_t firstRow) const
{
    const auto toValue = [](COLORREF color) {
        COLORVALUE value;
        ColorFromColorRef(value, color);
        return value;
    };
    const UNIQUEBITMAP bitmap(MakeRecordedBitmap(record, first, firstRow));
    return RasterFromBitmap(bitmap.get(), toValue(GetTextColor(dc.get())),
                            toValue(GetBkColor(dc.get())));
}

// ---- saved states: only those that the metafile saved itself can come back ----

void CMetafileState::Save()
{
    // Tools are pushed only if the context was saved too, so saved[i] belongs to context level i +
    // 1.
    if (saved.size() < kMostSavedStates && SaveDC(dc.get())) saved.push_back(tools);
}

void CMetafileState::Restore(int level)
{
    // Negative levels count back from the newest: with three saved, -1 gives index 2 and level 2
    // gives index 1. Level 0 gives -1 and is ignored.
    const int count = int(saved.size()), index = level < 0 ? count + level : level - 1;
    if (index < 0 || index >= count) return;
    RestoreDC(dc.get(), index + 1);
    tools = saved[size_t(index)];
    // The restored state and those above it are gone, as in the context.
    saved.resize(size_t(index));
}

// ---- objects ----

CMetafileState::FONTPLACE CMetafileState::AddFont(LOGFONTA font)
{
    // A name that fills the whole field has no end of its own.
    font.lfFaceName[sizeof font.lfFaceName - 1] = 0;
    fonts.push_back(font);
    return {int32_t(fonts.size() - 1)};
}

// Each figure gets a copy of its pattern: of large ones only the colour stays.
LOGBRUSH CMetafileState::AddPattern(CRaster&& pattern)
{
    constexpr int32_t kMostSide = 8;
    if (!pattern) return {BS_SOLID, RGB(0, 0, 0), 0};
    const PIXELBOX whole{0, 0, pattern.width - 1, pattern.height - 1};
    // The whole pattern is brought down to one pixel, whose colour stands in for it.
    const CRaster mixed = DibConvertRows(pattern, whole, {1, 1}, 24, {0, 0}, true);
    const COLORREF color = ColorToColorRef(RasterGetPixel(mixed, {0, 0}));
    const SIZE size{pattern.width, pattern.height};
    if (std::max(size.cx, size.cy) > kMostSide || !pattern.HasPlainPixels())
        return {BS_SOLID, color, 0};
    patterns.push_back(DibConvertRows(pattern, whole, size, 24, {0, 0}));
    // lbHatch holds an index into patterns here, not a bitmap handle.
    return {BS_PATTERN, color, uint32_t(patterns.size() - 1)};
}

CMetafileState::OBJECT CMetafileState::ReadObject(const MetafileRecord& record)
{
    constexpr uint32_t kHatches = 6;
    switch (record.Function()) {
    case META_CREATEPENINDIRECT:
        if (const std::optional<LOGPEN> pen = ReadPenRecord(record)) return *pen;
        break;
    case META_CREATEBRUSHINDIRECT:
        if (const std::optional<LOGBRUSH> brush = ReadBrushRecord(record)) {
            const bool isHatch = brush->lbStyle == BS_HATCHED && brush->lbHatch < kHatches;
            if (isHatch || brush->lbStyle == BS_SOLID || brush->lbStyle == BS_NULL) return *brush;
        }
        break;
    case META_CREATEFONTINDIRECT: {
        constexpr int32_t kFar = 1 << 15;
        // A large size keeps the rounding small: scales of 1/5 and 2/5 give 6554 and 13107, a
        // proportion of about 0.5.
        const SIZE shown = MapSize({kFar, kFar});
        const double proportion = double(shown.cx) / std::max(shown.cy, 1);
        return AddFont(letterWidths.ReadFont(record, proportion));
    }
    case META_CREATEPATTERNBRUSH:
        return AddPattern(ReadBitmap(record, 0, kPatternRowsWord));
    case META_DIBCREATEPATTERNBRUSH:
        return AddPattern(RasterFromPackedDib(record.From(kPatternHeadWords)));
    }
    // Differs from an empty slot: it stays taken until deleted, and selecting it changes nothing.
    return UNUSABLE{};
}

void CMetafileState::CreateObject(const MetafileRecord& record)
{
    if (!slots.HasFree()) return;
    const uint16_t slot = slots.Take();
    if (slot >= objects.size()) objects.resize(slot + size_t{1});
    objects[slot] = ReadObject(record);
}

void CMetafileState::SelectObjectIn(size_t slot)
{
    if (slot >= objects.size()) return;
    // Tools get a copy, so deleting the object later leaves the current tool as it is.
    const OBJECT& object = objects[slot];
    if (const auto* const pen = std::get_if<LOGPEN>(&object)) tools.pen = *pen;
    if (const auto* const brush = std::get_if<LOGBRUSH>(&object)) tools.brush = *brush;
    if (const auto* const font = std::get_if<FONTPLACE>(&object)) tools.font = font->index;
}

void CMetafileState::ForgetObject(size_t slot)
{
    // An empty slot is skipped, so deleting twice releases it once.
    if (slot >= objects.size() || std::holds_alternative<std::monostate>(objects[slot])) return;
    // Its font or pattern stays in the list, which keeps other indices valid.
    objects[slot] = {};
    slots.Release(uint16_t(slot));
}
