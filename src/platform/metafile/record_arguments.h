// What the records of metafiles hold, for those who play them and those who read them: both judge a
// record alike. Readers answer nothing, or false, when a record is damaged.
#pragma once

#include "platform/metafile/metafile_format.h"

inline constexpr size_t kMostSavedStates = 256;

// ---- calls whose arguments are all numbers ----

struct MetafileCall {
    uint16_t function;
    void (*call)(HDC dc, const MetafileRecord::Arguments& a);
};

constexpr uint32_t JoinWords(int high, int low)
{
    return uint32_t(high) << 16 | uint16_t(low);
}

// The calls that draw nothing.
inline constexpr MetafileCall kStateCalls[] = {
    {META_SETBKMODE, [](HDC dc, const auto& a) { SetBkMode(dc, a[0]); }},
    {META_SETMAPMODE, [](HDC dc, const auto& a) { SetMapMode(dc, a[0]); }},
    {META_SETROP2, [](HDC dc, const auto& a) { SetROP2(dc, a[0]); }},
    {META_SETPOLYFILLMODE, [](HDC dc, const auto& a) { SetPolyFillMode(dc, a[0]); }},
    {META_SETSTRETCHBLTMODE, [](HDC dc, const auto& a) { SetStretchBltMode(dc, a[0]); }},
    {META_SETTEXTCHAREXTRA, [](HDC dc, const auto& a) { SetTextCharacterExtra(dc, a[0]); }},
    {META_SETTEXTALIGN, [](HDC dc, const auto& a) { SetTextAlign(dc, a[0]); }},
    {META_SETBKCOLOR, [](HDC dc, const auto& a) { SetBkColor(dc, JoinWords(a[0], a[1])); }},
    {META_SETTEXTCOLOR, [](HDC dc, const auto& a) { SetTextColor(dc, JoinWords(a[0], a[1])); }},
    {META_SETWINDOWORG, [](HDC dc, const auto& a) { SetWindowOrgEx(dc, a[0], a[1], nullptr); }},
    {META_SETWINDOWEXT, [](HDC dc, const auto& a) { SetWindowExtEx(dc, a[0], a[1], nullptr); }},
    {META_SETVIEWPORTORG, [](HDC dc, const auto& a) { SetViewportOrgEx(dc, a[0], a[1], nullptr); }},
    {META_SETVIEWPORTEXT, [](HDC dc, const auto& a) { SetViewportExtEx(dc, a[0], a[1], nullptr); }},
    {META_OFFSETWINDOWORG,
     [](HDC dc, const auto& a) { OffsetWindowOrgEx(dc, a[0], a[1], nullptr); }},
    {META_OFFSETVIEWPORTORG,
     [](HDC dc, const auto& a) { OffsetViewportOrgEx(dc, a[0], a[1], nullptr); }},
    {META_SCALEWINDOWEXT,
     [](HDC dc, const auto& a) { ScaleWindowExtEx(dc, a[0], a[1], a[2], a[3], nullptr); }},
    {META_SCALEVIEWPORTEXT,
     [](HDC dc, const auto& a) { ScaleViewportExtEx(dc, a[0], a[1], a[2], a[3], nullptr); }},
    {META_MOVETO, [](HDC dc, const auto& a) { MoveToEx(dc, a[0], a[1], nullptr); }},
};

// Whether the record is one of the calls. It is not made when arguments are missing.
inline bool PlayCall(std::span<const MetafileCall> calls, HDC dc, const MetafileRecord& record)
{
    const auto found = std::ranges::find(calls, record.Function(), &MetafileCall::function);
    if (found == calls.end()) return false;
    const size_t words = record.Function() >> 8;
    if (record.Words() >= words) found->call(dc, record.ArgumentsOf(words));
    return true;
}

// ---- objects ----

// Also those of kinds that are not known here: the objects after them count on it.
constexpr bool TakesSlot(uint16_t function)
{
    return function == META_DIBCREATEPATTERNBRUSH ||
           (function & 0xFF) >= (META_CREATEPALETTE & 0xFF);
}

inline std::optional<LOGPEN> ReadPenRecord(const MetafileRecord& record)
{
    // Higher bits of the style tell of ends and joins, which are always round here.
    const uint32_t style = record.Unsigned(0) & 0xF;
    if (record.Words() < kPenWords || style > PS_INSIDEFRAME) return std::nullopt;
    const int width = int(std::min<uint32_t>(record.Unsigned(1), INT16_MAX));
    return LOGPEN{style, {width, 0}, record.Long(3)};
}

inline std::optional<LOGBRUSH> ReadBrushRecord(const MetafileRecord& record)
{
    if (record.Words() < kBrushWords) return std::nullopt;
    return LOGBRUSH{record.Unsigned(0), record.Long(1), record.Unsigned(3)};
}

inline LOGFONTA ReadFontRecord(const MetafileRecord& record)
{
    LOGFONTA font{};
    font.lfHeight = record.Word(0);
    font.lfWidth = record.Word(1);
    font.lfEscapement = record.Word(2);
    font.lfOrientation = record.Word(3);
    font.lfWeight = record.Word(4);
    // Single bytes and the face, as they lie in the font's own record.
    const std::span<const uint8_t> rest = record.From(5);
    const size_t first = offsetof(LOGFONTA, lfItalic);
    std::copy_n(rest.begin(), std::min(rest.size(), sizeof font - first),
                reinterpret_cast<uint8_t*>(&font) + first);
    const size_t faceBytes = strnlen(font.lfFaceName, sizeof font.lfFaceName - 1) + 1;
    const size_t natural = kFirstFace + WordsFor(faceBytes);
    if (font.lfWidth == 0 && record.Words() == natural + kNaturalWidthWords &&
        record.Word(natural) == ~record.Word(natural + 1)) {
        font.lfWidth = record.Word(natural);
    }
    return font;
}

// ---- figures ----

inline void ReadPoints(const MetafileRecord& record, size_t first, size_t count,
                       std::vector<POINT>& points)
{
    points.resize(count);
    for (POINT& point : points) {
        point = {record.Word(first), record.Word(first + 1)};
        first += 2;
    }
}

inline bool ReadFigureRecord(const MetafileRecord& record, std::vector<POINT>& points)
{
    const int count = record.Word(0);
    if (count < 0 || 1 + 2 * size_t(count) > record.Words()) return false;
    ReadPoints(record, 1, size_t(count), points);
    return true;
}

inline bool ReadFiguresRecord(const MetafileRecord& record, std::vector<POINT>& points,
                              std::vector<int>& counts)
{
    const int figures = record.Word(0);
    if (figures < 0 || 1 + size_t(figures) > record.Words()) return false;
    counts.resize(size_t(figures));
    size_t total = 0;
    for (size_t i = 0; i < counts.size(); ++i) {
        counts[i] = record.Word(1 + i);
        if (counts[i] < 0) return false;
        total += size_t(counts[i]);
    }
    const size_t first = 1 + counts.size();
    if (first + 2 * total > record.Words()) return false;
    ReadPoints(record, first, total, points);
    return true;
}

// The upright box that a polygon of a record fills. Nothing: it is another figure, or one that goes
// round more than once.
inline std::optional<RECT> GetPolygonBox(std::span<const POINT> points)
{
    if (points.empty()) return std::nullopt;
    RECT box{points[0].x, points[0].y, points[0].x, points[0].y};
    for (const POINT& point : points) {
        box = {std::min(box.left, point.x), std::min(box.top, point.y),
               std::max(box.right, point.x), std::max(box.bottom, point.y)};
    }
    POINT last = points.back();
    int64_t area = 0; // twice
    for (const POINT& point : points) {
        const bool isDown = point.x == last.x && (point.x == box.left || point.x == box.right);
        const bool isAcross = point.y == last.y && (point.y == box.top || point.y == box.bottom);
        if (!isDown && !isAcross) return std::nullopt;
        area += int64_t{last.x} * point.y - int64_t{point.x} * last.y;
        last = point;
    }
    const int64_t whole = int64_t{box.right - box.left} * (box.bottom - box.top);
    return whole != 0 && std::abs(area) == 2 * whole ? std::optional(box) : std::nullopt;
}

// Word processors draw the lines of tables as boxes. Where the metafile's units are coarse, many of
// these are 0 wide: they count as one unit, like their neighbours, and so do the corners between
// them. Elsewhere boxes as small as corners are empty.
class FlatBoxes
{
public:
    void Widen(int& width, int& height)
    {
        if (width != 0 && height != 0) return;
        if (std::max(std::abs(width), std::abs(height)) > 1) areLines = true;
        if (!areLines) return;
        if (width == 0) width = 1;
        if (height == 0) height = 1;
    }

private:
    bool areLines = false;
};

// ---- text ----

struct RecordedText {
    POINT place{0, 0};
    uint32_t options = 0; // ETO_OPAQUE and ETO_CLIPPED, which have a box
    RECT box{0, 0, 0, 0};
    std::span<const char> letters;
    std::vector<int32_t> advances; // one for each letter, or none

    int Write(HDC dc) const
    {
        return ExtTextOutA(dc, place.x, place.y, options, options != 0 ? &box : nullptr,
                           letters.data(), uint32_t(letters.size()),
                           advances.empty() ? nullptr : advances.data());
    }
};

inline std::optional<RecordedText> ReadTextRecord(const MetafileRecord& record)
{
    const auto lettersAt = [&record](size_t word, int count) {
        const auto* const text = reinterpret_cast<const char*>(record.From(word).data());
        return std::span(text, size_t(count));
    };
    RecordedText text;
    if (record.Function() == META_TEXTOUT) { // count, letters, y, x
        const int count = record.Word(0);
        if (count < 0 || 3 + WordsFor(size_t(count)) > record.Words()) return std::nullopt;
        const size_t place = 1 + WordsFor(size_t(count));
        text.place = {record.Word(place + 1), record.Word(place)};
        text.letters = lettersAt(1, count);
        return text;
    }
    // Y, x, count, options, with some options a box, letters, and perhaps an advance for each.
    const int count = record.Word(2);
    text.options = record.Unsigned(3) & (ETO_OPAQUE | ETO_CLIPPED);
    const size_t first = text.options != 0 ? 8 : 4;
    if (count < 0 || first + WordsFor(size_t(count)) > record.Words()) return std::nullopt;
    text.place = {record.Word(1), record.Word(0)};
    text.box = {record.Word(4), record.Word(5), record.Word(6), record.Word(7)};
    text.letters = lettersAt(first, count);
    const size_t end = first + WordsFor(size_t(count));
    if (end + size_t(count) <= record.Words()) {
        for (size_t i = 0; i < size_t(count); ++i) {
            text.advances.push_back(record.Word(end + i));
        }
    }
    return text;
}

// ---- images: so many words, the last ones the place that is drawn on, then the bitmap ----

inline constexpr size_t kBlitWords = 8, kStretchWords = 10;
inline constexpr size_t kDibWords = 11, kDibRowsWords = 9;
inline constexpr size_t kBitmapHeadWords = 5;
inline constexpr size_t kPatternRowsWord = 16; // of brushes: other words stand between

// A bitmap as devices had them: type, width, height and bytes of a row, one word each; planes and
// bits per pixel, one byte each; and the rows, top row first.
inline HBITMAP MakeRecordedBitmap(const MetafileRecord& record, size_t first, size_t firstRow)
{
    const int width = record.Word(first + 1), height = record.Word(first + 2);
    const uint32_t form = record.Unsigned(first + 4), planes = form & 0xFF, bits = form >> 8;
    const std::span<const uint8_t> rows = record.From(firstRow);
    if (width < 1 || height < 1) return nullptr;
    const uint64_t rowBytes = (uint64_t(width) * bits + 15) / 16 * 2;
    if (rowBytes * planes * uint64_t(height) > rows.size()) return nullptr;
    return CreateBitmap(width, height, planes, bits, rows.data());
}
