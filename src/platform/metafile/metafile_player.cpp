// Playing metafiles: each record makes the call that it was made by. Records come from anywhere, so
// one that lacks something is skipped, and the first whose size can't be ends the metafile.
#include "platform/device/device_context.h"
#include "platform/drawing/figure_painter.h"
#include "platform/metafile/letter_widths.h"
#include "platform/metafile/metafile_recorder.h"
#include "platform/metafile/thin_polygons.h"
#include "platform/pixels/blits.h"
#include "platform/pixels/dib_transfer.h"
#include "platform/pixels/raster_operations.h"

#include <algorithm>
#include <new>

namespace
{

// The objects that a metafile made. What is left in the end is deleted.
class OwnedObjects
{
public:
    OwnedObjects() = default;
    explicit OwnedObjects(size_t count) : handles(count) {}
    OwnedObjects(const OwnedObjects&) = delete;
    OwnedObjects& operator=(const OwnedObjects&) = delete;
    ~OwnedObjects()
    {
        for (const HGDIOBJ object : handles) {
            if (object) DeleteObject(object);
        }
    }

    std::vector<HGDIOBJ> handles;
};

// Puts back what was selected, the clip too, and the number of saved states.
class StateKeeper
{
public:
    explicit StateKeeper(const DeviceContext& context)
        : dc(static_cast<HDC>(context.handle)), clip(context.state.clip),
          palette(static_cast<HPALETTE>(context.state.palette->handle)),
          selected{context.state.pen->handle, context.state.brush->handle,
                   context.state.font->handle},
          savedStates(context.saved.size())
    {
    }
    StateKeeper(const StateKeeper&) = delete;
    StateKeeper& operator=(const StateKeeper&) = delete;
    ~StateKeeper()
    {
        DeviceContext* context = FindContext(dc);
        if (!context) return;
        if (context->saved.size() > savedStates) RestoreDC(dc, int(savedStates) + 1);
        const ContextState& state = context->state;
        const DrawingObject* const now[] = {state.pen, state.brush, state.font};
        for (size_t i = 0; i < selected.size(); ++i) {
            if (now[i]->handle != selected[i]) SelectObject(dc, selected[i]);
        }
        if (state.palette->handle != palette) SelectPalette(dc, palette, 0);
        context->state.clip = std::move(clip);
        context->ClipChanged();
    }

    const std::optional<PixelRegion>& GetClip() const { return clip; }

private:
    const HDC dc;
    std::optional<PixelRegion> clip;
    const HPALETTE palette;
    const std::array<HGDIOBJ, 3> selected;
    const size_t savedStates;
};

// Stands in a slot whose object could not be made. Never a handle.
const HGDIOBJ kNoObject = INVALID_HANDLE_VALUE;

HGDIOBJ MakePen(const MetafileRecord& record)
{
    const std::optional<LOGPEN> pen = ReadPenRecord(record);
    return pen ? CreatePenIndirect(&*pen) : nullptr;
}

HGDIOBJ MakeBrush(const MetafileRecord& record)
{
    const std::optional<LOGBRUSH> brush = ReadBrushRecord(record);
    return brush ? CreateBrushIndirect(&*brush) : nullptr;
}

HGDIOBJ MakeDibBrush(const MetafileRecord& record)
{
    const std::span<const uint8_t> dib = record.From(kPatternHeadWords);
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, dib.size());
    if (!block) return nullptr;
    std::ranges::copy(dib, static_cast<uint8_t*>(GlobalLock(block)));
    const LOGBRUSH brush{BS_DIBPATTERN, record.Unsigned(1), HandleValue(block)};
    const HBRUSH made = CreateBrushIndirect(&brush);
    GlobalFree(block);
    return made;
}

// Through a memory context, so that one-bit bitmaps take the colours of the target.
void BlitBitmap(HDC dc, const DibPlace& place, HBITMAP bitmap)
{
    if (!bitmap) return;
    const HDC source = CreateCompatibleDC(nullptr);
    SelectObject(source, bitmap);
    StretchBlt(dc, place.x, place.y, place.width, place.height, source, place.sourceX,
               place.sourceY, place.sourceWidth, place.sourceHeight, place.operation);
    DeleteDC(source);
    DeleteObject(bitmap);
}

HGDIOBJ MakeBitmapBrush(const MetafileRecord& record)
{
    const HBITMAP bitmap = MakeRecordedBitmap(record, 0, kPatternRowsWord);
    const LOGBRUSH brush{BS_PATTERN, 0, HandleValue(bitmap)};
    const HBRUSH made = CreateBrushIndirect(&brush);
    DeleteObject(bitmap);
    return made;
}

HGDIOBJ MakePalette(const MetafileRecord& record)
{
    if (record.Words() < 2 + 2 * size_t{record.Unsigned(1)}) return nullptr;
    return CreatePalette(reinterpret_cast<const LOGPALETTE*>(record.From(0).data()));
}

HGDIOBJ MakeObject(const MetafileRecord& record)
{
    switch (record.Function()) {
    case META_CREATEPENINDIRECT:
        return MakePen(record);
    case META_CREATEBRUSHINDIRECT:
        return MakeBrush(record);
    case META_DIBCREATEPATTERNBRUSH:
        return MakeDibBrush(record);
    case META_CREATEPATTERNBRUSH:
        return MakeBitmapBrush(record);
    case META_CREATEPALETTE:
        return MakePalette(record);
    default:
        return nullptr;
    }
}

// ---- calls whose arguments are all numbers ----

using Arguments = MetafileRecord::Arguments;

// The others are kStateCalls.
constexpr MetafileCall kFigureCalls[] = {
    {META_LINETO, [](HDC dc, const Arguments& a) { LineTo(dc, a[0], a[1]); }},
    {META_RECTANGLE, [](HDC dc, const Arguments& a) { Rectangle(dc, a[0], a[1], a[2], a[3]); }},
    {META_ELLIPSE, [](HDC dc, const Arguments& a) { Ellipse(dc, a[0], a[1], a[2], a[3]); }},
    {META_ROUNDRECT,
     [](HDC dc, const Arguments& a) { RoundRect(dc, a[0], a[1], a[2], a[3], a[4], a[5]); }},
    {META_ARC,
     [](HDC dc, const Arguments& a) { Arc(dc, a[0], a[1], a[2], a[3], a[4], a[5], a[6], a[7]); }},
    {META_PIE,
     [](HDC dc, const Arguments& a) { Pie(dc, a[0], a[1], a[2], a[3], a[4], a[5], a[6], a[7]); }},
    {META_CHORD,
     [](HDC dc, const Arguments& a) { Chord(dc, a[0], a[1], a[2], a[3], a[4], a[5], a[6], a[7]); }},
    {META_SETPIXEL,
     [](HDC dc, const Arguments& a) { SetPixel(dc, a[0], a[1], JoinWords(a[2], a[3])); }},
    {META_REALIZEPALETTE, [](HDC dc, const Arguments&) { RealizePalette(dc); }},
};

// Metafile contexts don't write these down when they are called. From one metafile to the next,
// such records go over as they are.
constexpr uint16_t kOnlyPlayed[] = {
    META_SETTEXTCHAREXTRA,  META_OFFSETWINDOWORG,  META_OFFSETVIEWPORTORG,
    META_SCALEWINDOWEXT,    META_SCALEVIEWPORTEXT, META_EXCLUDECLIPRECT,
    META_INTERSECTCLIPRECT, META_SELECTCLIPREGION, META_SETDIBTODEV};

// Where the boxes that a metafile fills begin and end, either across or down. Many programs draw
// lines as boxes: these stay a pixel wide, however small the picture gets. Areas come in thin
// boxes, too, but each begins where those before ended: made wider, they would stick out. In tables
// lines begin where others ended, too, but these ran the other way.
class BoxSides
{
public:
    // The ends on the device, which may have fallen on one pixel, even on a hidden one. The length
    // is that of the box.
    void Fit(int from, int extent, int length, int& begin, int& end, int hidden)
    {
        constexpr int kLeastLength = 8; // of lines, in widths
        const auto [low, high] = std::minmax({from, from + extent});
        if (low != row.low || high != row.high) before = std::exchange(row, {low, high});
        length = std::abs(length);
        const bool turns =
            before.length <= before.high - before.low && length >= kLeastLength * (high - low);
        const bool isLine = !before.isThin || low > before.high || high < before.low || turns;
        if (isLine && extent != 0 && begin == end) begin == hidden ? --begin : ++end;
        row.isThin = std::abs(end - begin) <= 1;
        row.length = std::max(row.length, length);
    }

private:
    struct ROW { // boxes with the same ends
        int low = 0, high = 0;
        int length = 0; // of the longest
        bool isThin = false;
    };
    ROW before, row;
};

class Player
{
public:
    Player(DeviceContext& context, std::span<const uint8_t> metafile)
        : context(context), dc(static_cast<HDC>(context.handle)), savedBefore(context.saved.size()),
          slots(ReadMetafileHeader(metafile)->mtNoObjects), atStart(context),
          thinPolygons(metafile.subspan(sizeof(METAHEADER))),
          letterWidths(metafile.subspan(sizeof(METAHEADER)),
                       ReadMetafileHeader(metafile)->mtNoObjects)
    {
    }

    void Play(const MetafileRecord& record);

private:
    using PLACE = ThinPolygons::PLACE;

    PLACE GetScale() const // in pixels of a unit
    {
        const SIZE& window = context.state.mapping.windowExtent;
        const SIZE& viewport = context.state.mapping.viewportExtent;
        return {double(viewport.cx) / window.cx, double(viewport.cy) / window.cy};
    }
    POINT GetHiddenPixel();
    void SaveState();
    void RestoreState(int level);
    void CreateObject(const MetafileRecord& record);
    HGDIOBJ MakeFont(const MetafileRecord& record);
    void ForgetObject(uint32_t slot);
    void PlayPoints(const MetafileRecord& record);
    bool IsPlainFill() // of figures
    {
        const ContextState& state = context.state;
        return !context.Recorder() && state.rop2 == R2_COPYPEN &&
               state.pen->record.lopnStyle == PS_NULL;
    }
    void PlayLine(POINT to);
    void KeepSides();
    bool PlayDot();
    bool PlayPlainPolygon();
    bool PlayThinPolygon();
    void PlayPolyPolygon(const MetafileRecord& record);
    void PlayComment(const MetafileRecord& record);
    void PlayText(const MetafileRecord& record);
    void PlayFill(Arguments a, uint32_t operation);
    void PlayBareRectangle(const Arguments& a);
    void PlayBox(const Arguments& a, const Brush& brush, uint32_t operation);
    void PlayBlit(const MetafileRecord& record, size_t words);
    void PlayDib(const MetafileRecord& record);
    void PlayDibRows(const MetafileRecord& record);
    HGDIOBJ ObjectIn(uint32_t slot) const
    {
        return slot < objects.handles.size() ? objects.handles[slot] : nullptr;
    }

    DeviceContext& context;
    const HDC dc;
    const size_t savedBefore;
    ObjectSlots slots;
    OwnedObjects objects; // by slot, null where it is free
    OwnedObjects deleted; // but selected at that time
    StateKeeper atStart;  // goes before them, so that none stays selected
    std::vector<POINT> points;
    POINT lastPixel{INT32_MIN, INT32_MIN}; // where the last line ended
    BoxSides across, down;
    FlatBoxes flatBoxes;
    ThinPolygons thinPolygons;
    LetterWidths letterWidths;
};

void Player::Play(const MetafileRecord& record)
{
    const uint16_t function = record.Function();
    if (MetafileRecorder* recorder = context.Recorder()) {
        if (std::ranges::find(kOnlyPlayed, function) != std::end(kOnlyPlayed)) {
            recorder->Copy(record);
            return;
        }
    }
    if (TakesSlot(function)) return CreateObject(record);
    switch (function) {
    case META_POLYGON:
    case META_POLYLINE:
        return PlayPoints(record);
    case META_POLYPOLYGON:
        return PlayPolyPolygon(record);
    case META_TEXTOUT:
    case META_EXTTEXTOUT:
        return PlayText(record);
    case META_ESCAPE:
        return PlayComment(record);
    case META_BITBLT:
    case META_DIBBITBLT:
        return PlayBlit(record, kBlitWords);
    case META_STRETCHBLT:
    case META_DIBSTRETCHBLT:
        return PlayBlit(record, kStretchWords);
    case META_STRETCHDIB:
        return PlayDib(record);
    case META_SETDIBTODEV:
        return PlayDibRows(record);
    }

    const size_t words = function == META_SELECTPALETTE ? 1 : function >> 8;
    if (record.Words() < words) return;
    const Arguments a = record.ArgumentsOf(words);
    const uint32_t slot = record.Unsigned(0);
    switch (function) {
    case META_SAVEDC:
        return SaveState();
    case META_RESTOREDC:
        return RestoreState(a[0]);
    case META_SELECTOBJECT:
        SelectObject(dc, ObjectIn(slot));
        return;
    case META_SELECTPALETTE:
        SelectPalette(dc, static_cast<HPALETTE>(ObjectIn(slot)), 0);
        return;
    case META_DELETEOBJECT:
        return ForgetObject(slot);
    case META_PATBLT:
        return PlayFill(a, record.Long(0));
    case META_LINETO:
        if (!context.Recorder()) return PlayLine({a[0], a[1]});
        break;
    case META_RECTANGLE:
        if (IsPlainFill()) return PlayBareRectangle(a);
        break;
    case META_INTERSECTCLIPRECT:
    case META_EXCLUDECLIPRECT:
        return context.CutClip(context.state.mapping.ToDevice(RECT{a[0], a[1], a[2], a[3]}),
                               function == META_EXCLUDECLIPRECT);
    case META_SELECTCLIPREGION:
        if (slot != 0) return; // no regions are made here
        context.state.clip = atStart.GetClip();
        return context.ClipChanged();
    }
    if (!PlayCall(kStateCalls, dc, record)) PlayCall(kFigureCalls, dc, record);
}

// ---- saved states and objects ----

void Player::SaveState()
{
    if (context.saved.size() - savedBefore < kMostSavedStates) SaveDC(dc);
}

// Only states that the metafile saved itself.
void Player::RestoreState(int level)
{
    const int saved = int(context.saved.size() - savedBefore);
    const int index = level < 0 ? saved + level : level - 1;
    if (index >= 0 && index < saved) RestoreDC(dc, int(savedBefore) + index + 1);
}

void Player::CreateObject(const MetafileRecord& record)
{
    if (!slots.HasFree()) return;
    const uint16_t slot = slots.Take();
    if (slot >= objects.handles.size()) objects.handles.resize(slot + size_t{1});
    const bool isFont = record.Function() == META_CREATEFONTINDIRECT;
    const HGDIOBJ made = isFont ? MakeFont(record) : MakeObject(record);
    objects.handles[slot] = made ? made : kNoObject;
}

HGDIOBJ Player::MakeFont(const MetafileRecord& record)
{
    const PLACE scale = GetScale();
    const double proportion = context.Recorder() ? 1 : std::abs(scale.x / scale.y);
    const LOGFONTA font = letterWidths.ReadFont(record, proportion);
    return CreateFontIndirectA(&font);
}

void Player::ForgetObject(uint32_t slot)
{
    const HGDIOBJ object = ObjectIn(slot);
    if (!object) return;
    if (!DeleteObject(object)) deleted.handles.push_back(object);
    objects.handles[slot] = nullptr;
    slots.Release(uint16_t(slot));
}

// ---- figures ----

void Player::PlayPoints(const MetafileRecord& record)
{
    if (!ReadFigureRecord(record, points)) return;
    const bool isPolygon = record.Function() == META_POLYGON;
    if (isPolygon && PlayPlainPolygon()) return;
    if (!isPolygon) thinPolygons.NoteHairline(points);
    if (!context.Recorder()) {
        KeepSides();
        if (!isPolygon && PlayDot()) return;
    }
    const int count = int(points.size());
    isPolygon ? Polygon(dc, points.data(), count) : Polyline(dc, points.data(), count);
}

void Player::PlayLine(POINT to)
{
    points = {context.state.position, to};
    KeepSides();
    if (!PlayDot()) {
        MoveToEx(dc, points[0].x, points[0].y, nullptr);
        LineTo(dc, points[1].x, points[1].y);
    }
    MoveToEx(dc, to.x, to.y, nullptr);
}

// The last units of a picture that is shown smaller fall on the pixel behind it. Where a clip hides
// that, frames lose their sides. Fills end before it, and lose nothing.
POINT Player::GetHiddenPixel()
{
    const CoordinateMapping& mapping = context.state.mapping;
    const pixman_box32_t& clip = context.VisibleRegion().Bounds();
    const auto find = [](int32_t end, int64_t origin, int32_t extent) {
        return extent > 0 && end == origin + extent ? end : INT32_MAX;
    };
    return {find(clip.x2, mapping.viewportOrigin.x, mapping.viewportExtent.cx),
            find(clip.y2, mapping.viewportOrigin.y, mapping.viewportExtent.cy)};
}

void Player::KeepSides()
{
    const CoordinateMapping& mapping = context.state.mapping;
    const POINT hidden = GetHiddenPixel();
    const bool isBare = context.state.pen->record.lopnStyle == PS_NULL;
    if (isBare || (hidden.x == INT32_MAX && hidden.y == INT32_MAX)) return;
    const int64_t right = int64_t{mapping.windowOrigin.x} + mapping.windowExtent.cx;
    const int64_t bottom = int64_t{mapping.windowOrigin.y} + mapping.windowExtent.cy;
    const POINT last = mapping.ToLogical({hidden.x - 1, hidden.y - 1});
    bool wasRight = false, wasBottom = false;
    for (size_t i = 0; i < points.size(); ++i) {
        const auto [x, y] = points[i];
        const bool isRight = x > last.x && x < right && mapping.ToDevice(points[i]).x == hidden.x;
        const bool isBottom = y > last.y && y < bottom && mapping.ToDevice(points[i]).y == hidden.y;
        if (isRight && wasRight) points[i - 1].x = points[i].x = last.x;
        if (isBottom && wasBottom) points[i - 1].y = points[i].y = last.y;
        wasRight = isRight;
        wasBottom = isBottom;
    }
}

// A line that falls on one pixel shows it, but not close to the line before: fine dashes would
// become solid. False: it is longer, or a wide pen shows it.
bool Player::PlayDot()
{
    if (points.empty()) return false;
    const CoordinateMapping& mapping = context.state.mapping;
    const auto areApart = [](POINT a, POINT b) { return a.x != b.x || a.y != b.y; };
    const POINT from = mapping.ToDevice(points.front()), to = mapping.ToDevice(points.back());
    const POINT before = std::exchange(lastPixel, to);
    const bool isWide = std::abs(mapping.WidthToDevice(context.state.pen->record.lopnWidth.x)) > 1;
    const bool isDot = std::ranges::all_of(
        points, [&](POINT point) { return !areApart(mapping.ToDevice(point), from); });
    if (isWide || !isDot || !areApart(points.front(), points.back())) return false;
    if (std::abs(int64_t{from.x} - before.x) > 1 || std::abs(int64_t{from.y} - before.y) > 1)
        PaintPolyline(context, {&from, 1}, FigureEnds::WithLastPixel);
    return true;
}

// Many programs draw lines as polygons, too, and fill them alone. False: it is another polygon.
bool Player::PlayPlainPolygon()
{
    if (!IsPlainFill()) return false;
    const Brush& brush = *context.state.brush;
    const std::optional<RECT> box = GetPolygonBox(points);
    if (!box) return brush.record.lbStyle == BS_SOLID && PlayThinPolygon();
    PlayBox({box->left, box->top, box->right - box->left, box->bottom - box->top}, brush, PATCOPY);
    return true;
}

// As a line of one pixel, where it is one. Parts of areas that reach under each other share no
// sides, but have the winding rule.
bool Player::PlayThinPolygon()
{
    constexpr double kMostThickness = 1.5;
    if (context.state.fillMode == WINDING) return false;
    const CoordinateMapping& mapping = context.state.mapping;
    const PLACE scale = GetScale();
    const ThinPolygons::LINE* const line = thinPolygons.FindLine(points, scale, kMostThickness);
    if (!line) return false;
    // Like boxes, which begin at the pixel that is nearest to their side, and end before one.
    const double toFirstSide = (1 - line->thickness) / 2;
    const PLACE origin{toFirstSide - mapping.windowOrigin.x * scale.x,
                       toFirstSide - mapping.windowOrigin.y * scale.y};
    const auto toPixel = [&](PLACE at, PLACE next) {
        const double x = next.x - at.x, y = next.y - at.y;
        const double part = 0.5 / std::max({std::abs(x), std::abs(y), 1.0});
        return POINT{ClampToDevice(int64_t(std::floor(at.x + part * x + origin.x)) +
                                   mapping.viewportOrigin.x),
                     ClampToDevice(int64_t(std::floor(at.y + part * y + origin.y)) +
                                   mapping.viewportOrigin.y)};
    };
    const std::vector<PLACE>& middle = line->middle;
    points.clear();
    for (const PLACE& place : middle)
        points.push_back(toPixel(place, place));
    if (points.size() > 1) {
        points.front() = toPixel(middle[0], middle[1]);
        points.back() = toPixel(middle.back(), middle[middle.size() - 2]);
    }
    PaintBrushLine(context, points);
    return true;
}

void Player::PlayPolyPolygon(const MetafileRecord& record)
{
    std::vector<int> counts;
    if (!ReadFiguresRecord(record, points, counts)) return;
    if (counts.size() == 1 && PlayPlainPolygon()) return;
    PolyPolygon(dc, points.data(), counts.data(), int(counts.size()));
}

// ---- comments ----

// Other escapes speak to some device that the metafile was made for.
void Player::PlayComment(const MetafileRecord& record)
{
    const int count = record.Word(1);
    if (record.Word(0) != MFCOMMENT || count < 0 || 2 + WordsFor(size_t(count)) > record.Words()) {
        return;
    }
    Escape(dc, MFCOMMENT, count, record.From(2).data(), nullptr);
}

// Texts without letters are boxes, too.
void Player::PlayText(const MetafileRecord& record)
{
    std::optional<RecordedText> text = ReadTextRecord(record);
    if (!text) return;
    if (text->options & ETO_OPAQUE && !context.Recorder()) {
        const RECT& box = text->box;
        PlayBox({box.left, box.top, box.right - box.left, box.bottom - box.top},
                Brush({BS_SOLID, context.state.backgroundColor, 0}), PATCOPY);
        text->options &= ~ETO_OPAQUE;
    }
    if (!context.Recorder()) text->options |= ETO_EVEN;
    text->Write(dc);
}

// ---- blits: the operation, the other arguments, and the bitmap ----

void Player::PlayFill(Arguments a, uint32_t operation)
{
    if (Rop2OfTernary(operation) == R2_NOP) return; // other programs show a box
    if (context.Recorder()) {
        PatBlt(dc, a[0], a[1], a[2], a[3], operation);
        return;
    }
    if (operation == PATCOPY) flatBoxes.Widen(a[2], a[3]);
    if (!UsesSource(operation)) PlayBox(a, *context.state.brush, operation);
}

// Its last column and row of units belong to the pen, which it lacks.
void Player::PlayBareRectangle(const Arguments& a)
{
    const auto [left, right] = std::minmax(a[0], a[2]);
    const auto [top, bottom] = std::minmax(a[1], a[3]);
    if (left == right || top == bottom) return;
    PlayBox({left, top, right - left - 1, bottom - top - 1}, *context.state.brush, PATCOPY);
}

void Player::PlayBox(const Arguments& a, const Brush& brush, uint32_t operation)
{
    RECT box = context.state.mapping.BoxToDevice(a[0], a[1], a[2], a[3]);
    const POINT hidden = GetHiddenPixel();
    across.Fit(a[0], a[2], a[3], box.left, box.right, hidden.x);
    down.Fit(a[1], a[3], a[2], box.top, box.bottom, hidden.y);
    FillBox(context, box, brush, operation);
}

void Player::PlayBlit(const MetafileRecord& record, size_t words)
{
    const uint32_t operation = record.Long(0);
    // Without a bitmap, a word that means nothing stands in its place.
    const bool isBare = record.Words() == words + 1;
    const Arguments a = record.ArgumentsOf(isBare ? words + 1 : words);
    if (isBare || !UsesSource(operation)) {
        if (record.Words() > words) PlayFill(a, operation);
        return;
    }
    DibPlace place{a[0], a[1], a[2], a[3], a[4], a[5], a[2], a[3], DIB_RGB_COLORS, operation};
    if (words == kStretchWords) {
        place.sourceWidth = a[6];
        place.sourceHeight = a[7];
    }
    if (record.Function() == META_DIBBITBLT || record.Function() == META_DIBSTRETCHBLT) {
        place.countsFromTop = true;
        StretchPackedDib(context, place, record.From(words));
    } else {
        BlitBitmap(dc, place, MakeRecordedBitmap(record, words, words + kBitmapHeadWords));
    }
}

void Player::PlayDib(const MetafileRecord& record)
{
    const Arguments a = record.ArgumentsOf(kDibWords);
    StretchPackedDib(
        context, {a[0], a[1], a[2], a[3], a[4], a[5], a[6], a[7], uint32_t(a[8]), record.Long(0)},
        record.From(kDibWords));
}

void Player::PlayDibRows(const MetafileRecord& record)
{
    const Arguments a = record.ArgumentsOf(kDibRowsWords);
    PaintDibRows(context, {a[0], a[1], a[2], a[3], a[4], a[5], a[2], a[3], uint32_t(a[8])},
                 record.From(kDibRowsWords), a[6], a[7]);
}

// Calls visit(record) for each record up to the end. False when the visitor stops, or at a record
// whose size can't be.
template <class Visit> bool ForEachRecord(const Metafile::Bytes& metafile, Visit&& visit)
{
    std::span<const uint8_t> rest = std::span(metafile).subspan(sizeof(METAHEADER));
    while (!rest.empty()) {
        const std::optional<MetafileRecord> record = MetafileRecord::Take(rest);
        if (!record) return false;
        if (record->Function() == META_EOF) break;
        if (!visit(*record)) return false;
    }
    return true;
}

} // namespace

int PlayMetaFile(HDC dc, HMETAFILE metafile)
try {
    DeviceContext* context = FindContext(dc);
    const auto* found = HandleFindAs<Metafile>(metafile);
    if (!context || !found) return 0;
    const std::shared_ptr<const Metafile::Bytes> bytes = found->bytes;
    Player player(*context, *bytes);
    return ForEachRecord(*bytes, [&player](const MetafileRecord& record) {
        player.Play(record);
        return true;
    });
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int EnumMetaFile(HDC dc, HMETAFILE metafile, MFENUMPROC callback, LPARAM value)
try {
    const DeviceContext* context = FindContext(dc);
    const auto* found = HandleFindAs<Metafile>(metafile);
    if (!context || !found || !callback) return 0;
    const std::shared_ptr<const Metafile::Bytes> bytes = found->bytes;
    const int count = ReadMetafileHeader(*bytes)->mtNoObjects;
    OwnedObjects objects(size_t(std::max(count, 1)));
    const StateKeeper atStart(*context);
    auto* const table = reinterpret_cast<HANDLETABLE*>(objects.handles.data());
    return ForEachRecord(*bytes, [&](const MetafileRecord& record) {
        return callback(dc, table, record.Raw(), count, value) != 0;
    });
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return 0;
}

int DeleteMetaFile(HMETAFILE metafile)
{
    return HandleFindAs<Metafile>(metafile) && HandleTake(metafile);
}

uint32_t GetMetaFileBitsEx(HMETAFILE metafile, uint32_t size, void* bits)
{
    const auto* found = HandleFindAs<Metafile>(metafile);
    if (!found) return 0;
    const Metafile::Bytes& bytes = *found->bytes;
    if (!bits) return uint32_t(bytes.size());
    size = std::min(size, uint32_t(bytes.size()));
    std::copy_n(bytes.begin(), size, static_cast<uint8_t*>(bits));
    return size;
}

HMETAFILE SetMetaFileBitsEx(uint32_t size, const uint8_t* bits)
try {
    if (!bits || !ReadMetafileHeader({bits, size})) return nullptr;
    return HandleMakeAs<HMETAFILE>(std::make_unique<Metafile>(Metafile::Bytes(bits, bits + size)));
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}
