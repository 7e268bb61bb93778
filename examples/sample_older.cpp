// A drawing of two pages in the older format: each kind of figure, line, line end and fill.
#include "sample_parts.h"

#include "import/older_writer.h"

#include <fstream>

namespace
{

// Puts a drawing together in memory as a run of records and writes it to a file in one go. An
// object is a block of bytes whose fields are set by their offsets; helpers make the fields that
// many objects share, and the callers chain on those of their own kind. Order carries meaning: an
// object's text, pixels or parts are the records right after it, and the layout, gradients,
// pattern and font are written before the objects. Most samples stand in cells of a grid with
// eight columns, a row for each topic.
enum : uint8_t { // records
    RECORD_NAME = 4,
    RECORD_LAYER = 5,
    RECORD_OBJECT = 7,
    RECORD_TEXT = 8,
    RECORD_FONT = 21,
    RECORD_LAYER_NAME = 23,
    RECORD_LAYOUT = 27,
    RECORD_PATTERN = 28,
    RECORD_GRADIENT = 30,
    RECORD_PIXELS = 32,
    RECORD_GROUP = 60
};
enum : uint8_t { // objects
    ARC = 0,
    POLYGON = 1,
    ELLIPSE = 3,
    TEXT = 5,
    LINE = 6,
    PIE = 9,
    RECTANGLE = 10,
    ROUND_RECTANGLE = 11,
    CHORD = 13,
    SPLINE = 16,
    BEZIER = 23,
    TEXT_BLOCK = 25,
    BITMAP = 26,
    TILED = 27,
    TILED_IN_PLACE = 28
};

constexpr COLORREF kInk = RGB(38, 55, 74), kSea = RGB(42, 157, 143), kSand = RGB(233, 196, 106),
                   kClay = RGB(231, 111, 81), kPaper = RGB(244, 239, 230);
// That makes a page of 8 by 6 inches.
constexpr int kWidth = 3840, kHeight = 2880; // 480 to the inch
// Eight columns end at 200 + 7 * 440 + 340 = 3620, inside the width of 3840. The fifth row ends at
// 2520, which leaves the space below it for the text blocks.
constexpr int kStep = 440, kSize = 340, kLeft = 200;

RECT Cell(int column, int row)
{
    const int left = kLeft + column * kStep, top = 420 + row * kStep;
    return {left, top, left + kSize, top + kSize};
}

OlderBytes Figure(uint32_t type, const RECT& box, COLORREF fill = kSand)
{
    // The result comes back by value, so that a caller can go on setting the fields that its own
    // type needs.
    return OlderFigure(type, box, fill).Long(20, kInk).Long(56, kPaper).Word(60, 8);
}

void AddText(OlderDrawing& drawing, POINT at, int height, std::string_view text)
{
    OlderBytes object = OlderObject(TEXT, {at.x, at.y, at.x + 1000, at.y + height});
    // The length at offset 37 has to match the text record that follows.
    object.Long(20, kInk).Word(37, int(text.size())).Word(39, height);
    drawing.Add(RECORD_OBJECT, object).Add(RECORD_TEXT, text);
}

void AddFigures(OlderDrawing& drawing)
{
    // The column runs on through both loops: the boxes take 0 to 2, the arcs 3 to 5, the polygon 6
    // and the spline 7.
    int column = 0;
    for (const uint8_t type : {RECTANGLE, ROUND_RECTANGLE, ELLIPSE}) {
        drawing.Add(RECORD_OBJECT, Figure(type, Cell(column++, 0)).Word(47, 120));
    }
    for (const uint8_t type : {ARC, PIE, CHORD}) { // three quarters
        OlderBytes arc = Figure(type, Cell(column++, 0));
        // Two points, measured from the corner of the cell: the middle of the right side, {340,
        // 170}, and the middle of the bottom, {170, 340}. Counter-clockwise from the first to the
        // second is the long way round.
        arc.Word(39, kSize).Word(41, kSize / 2).Word(43, kSize / 2).Word(45, kSize);
        drawing.Add(RECORD_OBJECT, arc.Box(47, {0, 0, kSize, kSize}));
    }
    // The points are measured from the corner of the box, not of the page, and here span the whole
    // cell.
    drawing.AddPoints(Figure(POLYGON, Cell(column++, 0)), {{0, 340}, {170, 0}, {340, 340}});
    drawing.AddPoints(Figure(SPLINE, Cell(column, 0)),
                      {{0, 170}, {90, 0}, {170, 170}, {340, 120}, {250, 340}});
}

void AddFills(OlderDrawing& drawing)
{
    // A code is a base for the kind of fill with a number added to it. There are eight codes, one
    // for each column of the row.
    constexpr uint32_t kGradient = 0x41, kPattern = 0x80, kOwnPattern = 0xA0, kHatch = 0xC0;
    constexpr uint32_t fills[] = {kGradient,   kGradient + 1, kGradient + 2, kPattern + 6,
                                  kOwnPattern, kHatch + 2,    kHatch + 5,    0x40};
    int column = 0;
    for (const uint32_t fill : fills) {
        OlderBytes box = Figure(RECTANGLE, Cell(column++, 1), kSea);
        if (fill == 0x40) box.Word(14, 150); // turned by 15 degrees
        drawing.Add(RECORD_OBJECT, box.Byte(34, fill));
    }
}

void AddLines(OlderDrawing& drawing)
{
    for (int i = 0; i < 8; ++i) {
        const RECT box = Cell(i, 2);
        OlderBytes line = OlderObject(LINE, box);
        // The line goes from one corner of its cell to the opposite one, so its extent is kSize
        // both ways.
        line.Byte(1, uint32_t(i % 5)).Word(38, kSize).Word(40, kSize);
        // Multiplying by 0x10 and adding i puts the same number into both halves of the byte, one
        // for each end: i = 3 gives 0x33. The width grows by 4 with each line, from 0 to 28.
        line.Long(20, i % 2 ? kClay : kInk).Word(60, 4 * i).Byte(62, uint32_t(i * 0x10 + i));
        drawing.Add(RECORD_OBJECT, line);
    }
}

void AddGroupAndImage(OlderDrawing& drawing)
{
    const RECT box = Cell(0, 3);
    // The 2 is the number of objects that belong to the group. They have to be the next two
    // records, so whoever adds a part must raise it.
    drawing.Add(RECORD_GROUP, OlderBytes(36)
                                  .Word(0, 2)
                                  .Long(4, uint32_t(box.left))
                                  .Long(8, uint32_t(box.top))
                                  .Long(12, uint32_t(box.right))
                                  .Long(16, uint32_t(box.bottom)));
    drawing.Add(RECORD_OBJECT, Figure(ELLIPSE, box, kClay));
    drawing.Add(RECORD_OBJECT,
                Figure(RECTANGLE,
                       {box.left + 100, box.top + 100, box.right - 100, box.bottom - 100}, kPaper));

    OlderBytes image = OlderObject(BITMAP, Cell(1, 3)).Box(36, {0, 0, 7, 7});
    image.Byte(1, 0x80).Long(20, kPaper).Long(56, kInk);
    image.Word(44, 1).Word(46, 2).Word(48, 1).Word(50, 8).Word(52, 8);
    constexpr uint8_t smile[] = {0x3C, 0x42, 0xA5, 0x81, 0xA5, 0x99, 0x42, 0x3C};
    // Eight bytes come before the rows. Eight pixels fit one byte, and the zero after it pads the
    // row to an even length.
    OlderBytes pixels(8);
    for (const uint8_t row : smile) {
        pixels.Byte(row).Byte(0u);
    }
    drawing.Add(RECORD_OBJECT, image).Add(RECORD_PIXELS, pixels);
    // The wave starts in the third column and ends 900 beyond the right edge of the first page, so
    // it runs on into the second. Its seven points are a start and two segments of three.
    const RECT wave{Cell(2, 3).left, Cell(2, 3).top, kWidth + 900, Cell(2, 3).bottom};
    drawing.AddPoints(
        OlderObject(BEZIER, wave).Long(20, kSea).Word(60, 24),
        {{0, 170}, {600, -500}, {1200, 900}, {1800, 170}, {2400, -500}, {3000, 900}, {3600, 170}});
}

// Each has an outline and a tile, both measured from its corner.
void AddTiles(OlderDrawing& drawing)
{
    constexpr uint32_t kHatch = 0xC2;
    const RECT inside{0, 0, kSize, kSize}, dot{30, 30, 110, 110};
    // Each call writes three records that must stay together: the tiled object in its cell, then
    // the outline, which is as large as the cell, and then the dot, 80 across, that is repeated.
    // The last two begin near {0, 0} because they don't count from the page.
    const auto add = [&](int column, uint32_t type, uint32_t fill) {
        drawing.Add(RECORD_OBJECT, Figure(type, Cell(column, 4)).Byte(34, fill).Word(43, 1));
        drawing.Add(RECORD_OBJECT, Figure(ELLIPSE, inside));
        drawing.Add(RECORD_OBJECT, Figure(ELLIPSE, dot, kClay).Byte(1, 5));
    };
    add(0, TILED_IN_PLACE, 0);
    add(1, TILED_IN_PLACE, 0x40);
    add(2, TILED_IN_PLACE, kHatch);
    add(3, TILED, 0x40);
}

void AddMeasuredLines(OlderDrawing& drawing)
{
    constexpr int kInches = 1, kArrows = 0x11;
    const POINT ends[] = {{1000, 0}, {340, 340}, {0, 340}};
    const POINT starts[] = {{0, 170}, {1040, 0}, {1500, 0}};
    // The starts count from one cell, {1960, 2180}, so the three lines spread over the rest of the
    // row. The first is 1000 units long, which at 480 to the inch is about 2.08 inches.
    for (size_t i = 0; i < std::size(ends); ++i) {
        const RECT cell = Cell(4, 4);
        const POINT at{cell.left + starts[i].x, cell.top + starts[i].y};
        OlderBytes line = OlderObject(LINE, {at.x, at.y, at.x + ends[i].x, at.y + ends[i].y});
        // The extent is stored in addition to the box, and both have to agree.
        line.Word(38, ends[i].x).Word(40, ends[i].y).Byte(42, kInches).Word(43, 1);
        drawing.Add(RECORD_OBJECT,
                    line.Long(20, kInk).Long(56, kPaper).Word(60, 4).Byte(62, kArrows));
    }
}

// A paragraph that fills its box, and lines that stand free.
void AddTextBlocks(OlderDrawing& drawing)
{
    const auto object = [](const RECT& box) {
        return OlderObject(TEXT_BLOCK, box).Long(20, kInk).Long(56, kPaper);
    };
    // Inside this function kHeight is the height of a text block and hides the height of the page.
    // A block ends at 2870, just above the page's lower edge at 2880.
    constexpr int kTop = 2590, kHeight = 280;
    const int middle = Cell(4, 0).left, right = Cell(7, 0).right;
    OlderRuns paragraph;
    // A font holds for the words after it until another is set, so the plain one has to be set
    // again after the slanted words.
    paragraph.Font(0, 0, 80)
        .Words("Words of an older drawing keep their ")
        .Font(0, 1, 80)
        .Words("weight");
    paragraph.Font(0, 2, 80).Words(", their slant").Font(0, 0, 80).Words(" and their ");
    paragraph.Color(kClay).Words("colour").Add(9).Words(", and lines break where the box ends.");
    // 1960 - 200 - 100 = 1660, which leaves a gap of 100 before the free lines.
    const int width = middle - kLeft - 100;
    drawing.AddTextBlock(object({kLeft, kTop, kLeft + width, kTop + kHeight}),
                         {{{0, 0, width, kHeight}, paragraph}}, LINES_FRAMED);

    std::vector<OlderEntry> lines;
    for (const int height : {60, 80, 120}) {
        // Each line begins where the one before ends: 0 to 60, 60 to 140 and 140 to 260, within
        // the block's 280.
        const int top = lines.empty() ? 0 : lines.back().box.bottom;
        lines.push_back({{0, top, right - middle, top + height},
                         OlderRuns().Font(0, 0, height).Color(kSea).Words("Free lines"),
                         2});
    }
    drawing.AddTextBlock(object({middle, kTop, right, kTop + kHeight}), lines);
}

} // namespace

bool WriteOlderSample(const char* file)
{
    OlderDrawing drawing;
    drawing.Add(RECORD_LAYOUT,
                OlderBytes().Word(kWidth).Word(kHeight).Word(120).Word(120).Word(120).Word(120));
    for (uint32_t i = 1; i < 4; ++i) {
        drawing.Add(RECORD_GRADIENT,
                    OlderBytes().Byte(i).Byte(i - 1).Byte(50u).Byte(50u).Word(450));
    }
    OlderBytes pattern = OlderBytes().Byte(32u);
    for (const int row : {0x11, 0x22, 0x44, 0x88, 0x11, 0x22, 0x44, 0xFF}) {
        pattern.Word(row);
    }
    drawing.Add(RECORD_PATTERN, pattern);
    OlderBytes font(51);
    // Five bytes are replaced by five, so the record keeps its 51 bytes and the fields after the
    // name stay at their offsets. Another name has to replace as many bytes as it has letters.
    font.bytes.replace(19, 5, "Arial");
    drawing.Add(RECORD_FONT, font).Add(RECORD_LAYER_NAME, "drawn long ago");
    AddText(drawing, {kLeft, 120}, 160, "An older drawing");
    AddFigures(drawing);
    AddFills(drawing);
    AddLines(drawing);
    AddGroupAndImage(drawing);
    AddTiles(drawing);
    AddMeasuredLines(drawing);
    AddTextBlocks(drawing);
    // A file that can't be opened leaves the stream in a failed state, nothing is written, and the
    // result is false. Binary mode keeps Windows from putting a carriage return before bytes of
    // value 10.
    return bool(std::ofstream(file, std::ios::binary) << drawing.bytes);
}
