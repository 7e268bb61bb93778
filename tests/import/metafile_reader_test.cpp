// Metafiles as nodes: each call that draws, in the state that the calls before it left.
#include "import/metafile/metafile_reader.h"
#include "platform/platform.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <random>
#include <sstream>

namespace
{

// Tests a metafile reader by recording GDI calls and checking the nodes it makes of them. Record
// runs a drawing callback on a memory metafile and returns its bytes, and Read turns those bytes
// into a metafile again and passes it to ImpReadMetafile, so a test can alter the bytes in
// between. Describe and DescribeLook then turn a node's geometry and its line and fill into short
// strings to compare with expected ones. The remaining helpers select pens and fonts or supply
// images, and the last tests feed in damaged bytes.
constexpr size_t kEndRecord = 6;
constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

// The first GetMetaFileBitsEx call has no buffer and only returns the size; the second fills a
// vector of that size. The metafile can then be deleted, as the caller gets a copy of its bytes.
std::vector<uint8_t> Record(void (*draw)(HDC))
{
    const HDC dc = CreateMetaFileA(nullptr);
    draw(dc);
    const HMETAFILE metafile = CloseMetaFile(dc);
    std::vector<uint8_t> bytes(GetMetaFileBitsEx(metafile, 0, nullptr));
    GetMetaFileBitsEx(metafile, uint32_t(bytes.size()), bytes.data());
    DeleteMetaFile(metafile);
    return bytes;
}

// The two lists belong together: a text node holds an index into fonts, not a font of its own.
struct READ {
    std::vector<LOGFONTA> fonts;
    std::vector<IMPNODE> nodes;
};

// Compares the handle count before and after, so each test that reads a metafile also checks that
// the reader released the pens, brushes, fonts and bitmaps it made. The metafile must be deleted
// before the second count, or it would be counted as a leak itself. The first size passed on is
// the picture's extents, the second the units that the nodes are measured in.
READ Read(const std::vector<uint8_t>& bytes, SIZE units = {1000, -1000})
{
    READ read{};
    const int32_t handles = HandleCount();
    const HMETAFILE metafile = SetMetaFileBitsEx(uint32_t(bytes.size()), bytes.data());
    ImpReadMetafile(metafile, {1000, -1000}, units, read.fonts, read.nodes);
    DeleteMetaFile(metafile);
    EXPECT_EQ(HandleCount(), handles);
    return read;
}

// Type, place, then what the type has: box, points, or children.
std::string Describe(const IMPNODE& node)
{
    std::ostringstream text;
    text << int{node.type} << " at " << node.origin.x << ',' << node.origin.y;
    const RECT& box = node.box;
    // A box whose right edge is 0 is not printed, even if its other sides are set, so an expected
    // string can't show such a box.
    if (box.right != 0) {
        text << " box " << box.left << ',' << box.top << ',' << box.right << ',' << box.bottom;
    }
    for (const POINT point : node.points) {
        text << ' ' << point.x << ',' << point.y;
    }
    for (const IMPNODE& child : node.children) {
        text << " (" << Describe(child) << ')';
    }
    return text.str();
}

std::string DescribeLook(const IMPNODE& node)
{
    std::ostringstream text;
    // std::hex stays in force for what follows it: flags and width are decimal, but line colour,
    // fill and fill colour are hexadecimal. A COLORREF has red in its lowest byte, so red prints
    // as ff and blue as ff0000.
    text << "line " << int{node.flags} << ' ' << node.lineWidth << std::hex << ' ' << node.lineColor
         << " fill " << int{node.fill} << ' ' << node.fillColor;
    return text.str();
}

void Select(HDC dc, uint32_t style, int width, COLORREF color)
{
    const LOGPEN pen{style, {width, 0}, color};
    SelectObject(dc, CreatePenIndirect(&pen));
}

void SelectFont(HDC dc, int escapement)
{
    SelectObject(dc, CreateFontA(-100, 0, escapement, 0, FW_BOLD, 0, 1, 0, 0, 0, 0, 0, 0, "Arial"));
}

void DrawImage(HDC dc)
{
    const BITMAPINFO info{{40, 2, 1, 1, 24, BI_RGB, 0, 0, 0, 0, 0}, {}};
    // Bytes are in the order blue, green, red: 0, 0, 255 is a red pixel and 255, 0, 0 a blue one.
    // The two pixels take 6 bytes, and two zeros fill the row up to a multiple of 4.
    const uint8_t pixels[8] = {0, 0, 255, 255};
    StretchDIBits(dc, 10, 20, 200, 100, 0, 0, 2, 1, pixels, &info, DIB_RGB_COLORS, SRCCOPY);
}

// A device bitmap of 16 x 2 pixels, of which the right half of the lower row is shown. No metafile
// context writes such records.
void AppendBitmap(std::vector<uint8_t>& bytes)
{
    // The first two words are the record's length in words, 20, which must match the array. The
    // numbers after the raster operation are in the reverse order of the call's arguments: source
    // height 1, width 8, y 1, x 8, then target height 100, width 200, y 20, x 10. The bitmap
    // follows with its width of 16, height of 2 and one word of pixels for each row.
    const uint16_t record[] = {20,  0,  0x0B23, 0x0020, 0x00CC, 1, 8, 1,      8,      100,
                               200, 20, 10,     0,      16,     2, 2, 0x0101, 0xFFFF, 0xFF00};
    const auto* const first = reinterpret_cast<const uint8_t*>(record);
    // The new record has to come before the end record, which is the last 6 bytes, because reading
    // stops there.
    bytes.insert(bytes.end() - kEndRecord, first, first + sizeof record);
}

} // namespace

// Rectangle leaves out its right and lower edges, so 0,0,10,10 becomes 0,0,9,9, and swapped
// corners are put in order first. A rectangle one unit wide keeps its size instead of shrinking to
// nothing. Ellipses and PatBlt areas keep their edges as given.
TEST(MetafileReader, MakesANodeOfEachFigure)
{
    const struct {
        void (*draw)(HDC);
        const char* expected;
    } kCases[] = {
        {[](HDC dc) { Rectangle(dc, 0, 0, 10, 10); }, "10 at 0,0 box 0,0,9,9"},
        {[](HDC dc) { Rectangle(dc, 30, 40, 10, 10); }, "10 at 0,0 box 10,10,29,39"},
        {[](HDC dc) { Rectangle(dc, 5, 5, 6, 6); }, "10 at 0,0 box 5,5,6,6"},
        {[](HDC dc) { Ellipse(dc, 1, 2, 11, 22); }, "3 at 0,0 box 1,2,11,22"},
        {[](HDC dc) { PatBlt(dc, 10, 10, -50, 60, PATCOPY); }, "10 at 0,0 box -40,10,10,70"},
        {[](HDC dc) { Arc(dc, 0, 0, 20, 10, 20, 5, 0, 5); }, "0 at 0,0 box 0,0,20,10 20,5 0,5"},
        {[](HDC dc) { Pie(dc, 0, 0, 20, 10, 20, 5, 0, 5); }, "9 at 0,0 box 0,0,20,10 20,5 0,5"},
        {[](HDC dc) { Chord(dc, 0, 0, 20, 10, 20, 5, 0, 5); }, "13 at 0,0 box 0,0,20,10 20,5 0,5"},
        {[](HDC dc) {
             // Points of a line are relative to its origin: from 3,4 to 5,9 gives 2,5. The second
             // line starts where the first one ended, which shows that LineTo moves the current
             // position.
             MoveToEx(dc, 3, 4, nullptr);
             LineTo(dc, 5, 9);
             LineTo(dc, 0, 0);
         },
         "6 at 3,4 0,0 2,5; 6 at 5,9 0,0 -5,-9"},
        {[](HDC dc) {
             const POINT points[] = {{1, 1}, {5, 1}, {5, 5}};
             // A polyline of one point makes no node, one of two points becomes a plain line, and
             // longer ones keep absolute points with the origin at 0,0.
             Polyline(dc, points, 1);
             Polyline(dc, points, 2);
             Polyline(dc, points, 3);
             Polygon(dc, points, 3);
         },
         "6 at 1,1 0,0 4,0; 8 at 0,0 1,1 5,1 5,5; 1 at 0,0 1,1 5,1 5,5"},
        {[](HDC dc) {
             const POINT points[] = {{1, 1}, {5, 1}, {5, 5}, {7, 7}, {9, 7}, {9, 9}};
             const int counts[] = {3, 3};
             PolyPolygon(dc, points, counts, 2);
         },
         "17 at 0,0 (1 at 0,0 1,1 5,1 5,5) (1 at 0,0 7,7 9,7 9,9)"},
        {[](HDC dc) { // twice as large, and upside down
             // With 1000 units across a window of 500, x becomes (x + 100) * 2, so -100 to 0 turns
             // into 0 to 200. The negative height makes y (y + 50) * -2, so -50 to 0 turns into 0
             // to -100, and the box is sorted again.
             SetWindowOrgEx(dc, -100, -50, nullptr);
             SetWindowExtEx(dc, 500, -500, nullptr);
             Ellipse(dc, -100, -50, 0, 0);
         },
         "3 at 0,0 box 0,-100,200,0"},
    };
    for (const auto& [draw, expected] : kCases) {
        const READ read = Read(Record(draw), {1000, 1000});
        std::string found;
        for (const IMPNODE& node : read.nodes) {
            found += (found.empty() ? "" : "; ") + Describe(node);
        }
        EXPECT_EQ(found, expected);
    }
}

// Each rectangle is the same, so only the selected state can tell the nodes apart. The background
// mode stays transparent throughout, and hasGaps is expected under both polygon fill modes.
TEST(MetafileReader, DrawsWithWhatIsSelectedThen)
{
    const READ read = Read(Record([](HDC dc) {
        SetBkMode(dc, TRANSPARENT);
        Select(dc, PS_INSIDEFRAME, 254, kRed);
        SelectObject(dc, CreateSolidBrush(kBlue));
        SetPolyFillMode(dc, WINDING);
        Rectangle(dc, 0, 0, 10, 10);
        SaveDC(dc);
        const LOGBRUSH hatch{BS_HATCHED, kRed, 3};
        SelectObject(dc, CreateBrushIndirect(&hatch));
        Select(dc, PS_DOT, 9, kBlue); // dashes are hairlines
        SetPolyFillMode(dc, ALTERNATE);
        Rectangle(dc, 0, 0, 10, 10);
        // Has to bring back both the pen and the brush, so the third expected look equals the
        // first.
        RestoreDC(dc, -1);
        Rectangle(dc, 0, 0, 10, 10);
        SelectObject(dc, GetStockObject(NULL_BRUSH));
        SelectObject(dc, GetStockObject(NULL_PEN));
        // Halving the window doubles what is drawn from here on: the pen of 254 selected below
        // comes out 508 wide.
        SetWindowExtEx(dc, 500, 500, nullptr);
        Rectangle(dc, 0, 0, 10, 10);
        Select(dc, PS_DASH, 254, kRed); // too wide for dashes
        Rectangle(dc, 0, 0, 10, 10);
        // Half of the bits in each row are set, so the pattern is expected as a solid fill of the
        // mean colour: (255 + 0) / 2 is 127, or 7f, for both red and blue.
        constexpr uint16_t kRows[] = {0xAAAA, 0x5555}; // of red and blue
        const HBITMAP pattern = CreateBitmap(16, 2, 1, 1, kRows);
        SetTextColor(dc, kRed);
        SetBkColor(dc, kBlue);
        // The temporary array lives until the end of the whole statement, long enough for
        // CreateBrushIndirect to read the LOGBRUSH through the pointer.
        SelectObject(dc, CreateBrushIndirect(
                             std::array{LOGBRUSH{BS_PATTERN, 0, HandleValue(pattern)}}.data()));
        Rectangle(dc, 0, 0, 10, 10);
    }));
    const char* const kExpected[] = {
        "line 8 254 ff fill 40 ff0000", "line 2 0 ff0000 fill c3 ff",
        "line 8 254 ff fill 40 ff0000", "line 13 0 0 fill 0 0",
        "line 8 508 ff fill 0 0",       "line 8 508 ff fill 40 7f007f",
    };
    ASSERT_EQ(read.nodes.size(), std::size(kExpected));
    for (size_t i = 0; i < std::size(kExpected); ++i) {
        EXPECT_EQ(DescribeLook(read.nodes[i]), kExpected[i]) << i;
        EXPECT_TRUE(read.nodes[i].hasGaps);
    }
}

// A metafile names its objects by slot, and a new object takes the lowest free one. Red gets slot
// 0 and blue slot 1; deleting red frees slot 0 without moving blue, and the last pen goes into
// slot 0 again. A reader that closed the gap or only appended would pick a wrong pen here.
TEST(MetafileReader, FindsObjectsAfterOthersAreDeleted)
{
    const READ read = Read(Record([](HDC dc) {
        const LOGPEN red{PS_SOLID, {0, 0}, kRed}, blue{PS_SOLID, {0, 0}, kBlue};
        const HPEN first = CreatePenIndirect(&red), second = CreatePenIndirect(&blue);
        SelectObject(dc, first);
        SelectObject(dc, second);
        DeleteObject(first);
        SelectObject(dc, GetStockObject(NULL_PEN));
        SelectObject(dc, second);
        Ellipse(dc, 0, 0, 9, 9);
        SelectObject(dc, CreatePenIndirect(&red)); // where the first one was
        Ellipse(dc, 0, 0, 9, 9);
    }));
    ASSERT_EQ(read.nodes.size(), 2u);
    EXPECT_EQ(read.nodes[0].lineColor, kBlue);
    EXPECT_EQ(read.nodes[1].lineColor, kRed);
}

TEST(MetafileReader, PutsTextsWhereTheyAreDrawn)
{
    READ read = Read(Record([](HDC dc) {
        const RECT box{0, 0, 900, 900};
        SetTextColor(dc, kRed);
        SelectFont(dc, 0);
        ExtTextOutA(dc, 10, 20, 0, nullptr, "top", 3, nullptr);
        // Makes two nodes, the filled box and then the text over it, while the empty text below
        // makes none. That is how six visible texts lead to seven nodes.
        ExtTextOutA(dc, 10, 20, ETO_OPAQUE, &box, "boxed", 5, nullptr);
        ExtTextOutA(dc, 10, 20, 0, nullptr, "", 0, nullptr);
        SetTextAlign(dc, TA_BASELINE | TA_RIGHT);
        ExtTextOutA(dc, 10, 20, 0, nullptr, "base", 4, nullptr);
        SelectFont(dc, -2700); // a quarter turn: its lower edge is on the right
        ExtTextOutA(dc, 10, 20, 0, nullptr, "up", 2, nullptr);
        SelectFont(dc, 0);
        // Replaces the whole alignment, so baseline and right no longer apply. From here on texts
        // start at the current position, their own 0,0 is ignored, and each one moves the position
        // to its end.
        SetTextAlign(dc, TA_UPDATECP);
        MoveToEx(dc, 100, 100, nullptr);
        ExtTextOutA(dc, 0, 0, 0, nullptr, "one", 3, nullptr);
        ExtTextOutA(dc, 0, 0, 0, nullptr, "two", 3, nullptr);
    }));
    ASSERT_EQ(read.nodes.size(), 7u);
    EXPECT_EQ(Describe(read.nodes[1]), "10 at 0,0 box 0,0,900,900");
    EXPECT_EQ(DescribeLook(read.nodes[1]), "line 5 0 0 fill 40 ffffff");
    // Takes out the background box, so that the loop and the names below deal with text nodes
    // only.
    read.nodes.erase(read.nodes.begin() + 1);
    for (const IMPNODE& node : read.nodes) {
        EXPECT_EQ(node.type, NODE_TEXT);
        EXPECT_EQ(node.text.height, 100);
        EXPECT_EQ(node.lineColor, kRed);
        EXPECT_EQ(node.flags, NODE_BOLD | NODE_UNDERLINE | NODE_OPAQUE);
        // A negative index becomes a huge number when cast to size_t and fails here, before it is
        // used on the list.
        ASSERT_LT(size_t(node.text.font), read.fonts.size());
        EXPECT_STREQ(read.fonts[size_t(node.text.font)].lfFaceName, "Arial");
    }
    const IMPNODE &top = read.nodes[0], &boxed = read.nodes[1], &base = read.nodes[2],
                  &up = read.nodes[3], &one = read.nodes[4], &two = read.nodes[5];
    EXPECT_EQ(top.text.characters, "top");
    EXPECT_EQ(top.origin, (POINT{10, 11})); // letters are higher than what is above their baseline
    EXPECT_EQ(boxed.text.characters, "boxed");
    EXPECT_EQ(base.text.alignment, 2 | 8);
    EXPECT_EQ(base.origin.x, 10);
    EXPECT_GT(base.origin.y, 30);
    // -2700 tenths of a degree is the same direction as 900, a full turn being 3600.
    EXPECT_EQ(up.rotation, 900);
    // The turn moves the distance between baseline and lower edge from y to x, so it must equal
    // that of the unturned text.
    EXPECT_EQ(up.origin.x - 10, base.origin.y - 20);
    EXPECT_EQ(up.origin.y, 20);
    EXPECT_EQ(one.origin, (POINT{100, 91}));
    EXPECT_GT(two.origin.x, 200);
    EXPECT_EQ(two.origin.y, 91);
}

TEST(MetafileReader, KeepsImages)
{
    const READ read = Read(Record(DrawImage));
    ASSERT_EQ(read.nodes.size(), 1u);
    const IMPNODE& node = read.nodes[0];
    // An image's box counts its pixels with the last one included, so 2 x 1 pixels give 0,0,1,0.
    // Its place in the picture is in bounds instead: 10 + 200 and 20 + 100.
    EXPECT_EQ(Describe(node), "26 at 10,20 box 0,0,1,0");
    EXPECT_EQ(node.bounds, (RECT{10, 20, 210, 120}));
    EXPECT_EQ(ColorToColorRef(RasterGetPixel(node.image, {0, 0})), kRed);
    EXPECT_EQ(ColorToColorRef(RasterGetPixel(node.image, {1, 0})), kBlue);
}

// As spreadsheets have it at their end.
TEST(MetafileReader, LeavesOutAPixelThatChangesNothing)
{
    const READ read = Read(Record([](HDC dc) {
        const BITMAPINFO info{{40, 1, 1, 1, 24, BI_RGB, 0, 0, 0, 0, 0}, {}};
        const uint32_t black = 0;
        // A black pixel is all zeros: combining by OR or XOR leaves the target as it was, but AND
        // turns it black. Only that last call may leave a node.
        for (const uint32_t operation : {SRCPAINT, SRCINVERT, SRCAND}) {
            StretchDIBits(dc, 0, 0, 200, 100, 0, 0, 1, 1, &black, &info, DIB_RGB_COLORS, operation);
        }
    }));
    ASSERT_EQ(read.nodes.size(), 1u);
    EXPECT_EQ(read.nodes[0].rasterOperation, SRCAND);
}

TEST(MetafileReader, ShowsThePartOfADeviceBitmap)
{
    std::vector<uint8_t> bytes = Record([](HDC dc) { SetTextColor(dc, kRed); });
    AppendBitmap(bytes);
    const READ read = Read(bytes);
    ASSERT_EQ(read.nodes.size(), 1u);
    const IMPNODE& node = read.nodes[0];
    EXPECT_EQ(Describe(node), "26 at 10,20 box 8,1,15,1");
    EXPECT_EQ(node.bounds, (RECT{10, 20, 210, 120}));
    // In a bitmap of one bit per pixel, 0 takes the text colour and 1 the background colour, white
    // by default. The word 0xFF00 is stored low byte first, so the left 8 pixels are 0 and the
    // right 8 are 1. Pixel 0 lies outside the box from 8 to 15 but is still there: the image is
    // kept whole.
    EXPECT_EQ(ColorToColorRef(RasterGetPixel(node.image, {0, 1})), kRed);
    EXPECT_EQ(ColorToColorRef(RasterGetPixel(node.image, {8, 1})), RGB(255, 255, 255));
}

TEST(MetafileReader, MeasuresViewportsInThePicturesExtents)
{
    // Both cases set the same mapping in opposite orders and must give the same box. A viewport
    // unit is 3000 / 1000 = 3 units across and 2000 / 1000 = 2 down, so the origin 200,100 lands
    // at 600,200. The ellipse is 20 * 500 / 100 = 100 viewport units wide, which makes 300, and 50
    // high, which makes 100.
    constexpr void (*kCases[])(HDC) = {
        [](HDC dc) {
            SetWindowExtEx(dc, 100, 100, nullptr);
            SetViewportExtEx(dc, 500, 500, nullptr);
            SetViewportOrgEx(dc, 200, 100, nullptr);
            Ellipse(dc, 0, 0, 20, 10);
        },
        [](HDC dc) {
            SetViewportOrgEx(dc, 200, 100, nullptr);
            SetViewportExtEx(dc, 500, 500, nullptr);
            SetWindowExtEx(dc, 100, 100, nullptr);
            Ellipse(dc, 0, 0, 20, 10);
        },
    };
    for (const auto draw : kCases) {
        const READ read = Read(Record(draw), {3000, 2000});
        ASSERT_EQ(read.nodes.size(), 1u);
        EXPECT_EQ(Describe(read.nodes[0]), "3 at 0,0 box 600,200,900,300");
    }
}

TEST(MetafileReader, ReadsWhatComesBeforeTheDamage)
{
    std::vector<uint8_t> bytes = Record([](HDC dc) {
        // Makes the reader create a font before it meets the damage, so the handle count in Read
        // also covers giving up halfway.
        SelectFont(dc, 0);
        Rectangle(dc, 0, 0, 10, 10);
    });
    bytes[bytes.size() - kEndRecord] = 200; // longer than the metafile
    const READ read = Read(bytes);
    EXPECT_EQ(read.nodes.size(), 1u);
}

// The seed is fixed; set QVX_FUZZ_ROUNDS to a large number to look for new faults.
TEST(MetafileReader, DamagedRecordsDoNoHarm)
{
    std::vector<uint8_t> whole = Record([](HDC dc) {
        const POINT points[] = {{1, 1}, {5, 1}, {5, 5}, {7, 7}, {9, 7}, {9, 9}};
        const int counts[] = {3, 3};
        const int32_t advances[] = {9, 9, 9};
        SetWindowOrgEx(dc, -100, -50, nullptr);
        SetWindowExtEx(dc, 500, -500, nullptr);
        SaveDC(dc);
        Select(dc, PS_DASH, 20, kRed);
        SelectObject(dc, CreateSolidBrush(kBlue));
        PolyPolygon(dc, points, counts, 2);
        Polygon(dc, points, 6);
        Pie(dc, 0, 0, 20, 10, 20, 5, 0, 5);
        RoundRect(dc, 0, 0, 20, 10, 4, 4);
        LineTo(dc, 5, 9);
        RestoreDC(dc, -1);
        SelectFont(dc, 450);
        SetTextAlign(dc, TA_UPDATECP | TA_BASELINE);
        ExtTextOutA(dc, 0, 0, 0, nullptr, "one", 3, advances);
        DrawImage(dc);
    });
    AppendBitmap(whole);
    const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS");
    // A value that atol reads as 0 runs no rounds, and the check at the end then fails, as 0 is
    // not greater than 0.
    const long rounds = wanted ? std::atol(wanted) : 2000;
    // Limits of signed and unsigned words, where sizes, counts and indexes are likeliest to
    // overflow or change sign. About half of the changes use these, the rest arbitrary words.
    constexpr uint16_t kValues[] = {0, 1, 2, 0xFF, 0x7FFF, 0x8000, 0xFFFF};
    std::minstd_rand random(1);
    long read = 0;
    for (long round = 0; round < rounds; ++round) {
        std::vector<uint8_t> bytes = whole;
        for (uint32_t times = 1 + random() % 4; times > 0; --times) {
            // Any word can be hit, those of the header included.
            const size_t word = random() % (bytes.size() / 2);
            // Both branches are uint16_t, so value is too; a wider type would make the memcpy
            // below write past the end when the last word is chosen.
            const auto value =
                random() % 2 ? kValues[random() % std::size(kValues)] : uint16_t(random());
            std::memcpy(&bytes[2 * word], &value, sizeof value);
        }
        read += !Read(bytes).nodes.empty();
    }
    // A reader that refused everything would pass the rounds above, so more than a quarter of them
    // must still give nodes, over 500 of the usual 2000.
    EXPECT_GT(read, rounds / 4);
}
