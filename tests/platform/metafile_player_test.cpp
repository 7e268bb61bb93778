// Metafiles played: the same pixels as drawing directly, records that only others write, and
// damaged ones.
#include "canvas.h"
#include "selected_font.h"
#include "test_fonts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <span>
#include <vector>

namespace
{

class OwnedMetafile
{
public:
    explicit OwnedMetafile(HMETAFILE metafile) : metafile(metafile) {}
    explicit OwnedMetafile(std::span<const uint8_t> bytes)
        : metafile(SetMetaFileBitsEx(uint32_t(bytes.size()), bytes.data()))
    {
    }
    OwnedMetafile(const OwnedMetafile&) = delete;
    ~OwnedMetafile() { DeleteMetaFile(metafile); }
    operator HMETAFILE() const { return metafile; }

    std::vector<uint8_t> Bytes() const
    {
        std::vector<uint8_t> bytes(GetMetaFileBitsEx(metafile, 0, nullptr));
        GetMetaFileBitsEx(metafile, uint32_t(bytes.size()), bytes.data());
        return bytes;
    }

private:
    const HMETAFILE metafile;
};

// A square of so many units, on the whole canvas.
std::string PlayScaled(HMETAFILE metafile, int units, int width, int height)
{
    const Canvas canvas(width, height);
    // The mode comes first, since extents count only in the scalable modes. With 100 units on 30
    // pixels a unit is 0.3 of a pixel, which is how the tests get lines thinner than a pixel.
    SetMapMode(canvas.dc, MM_ANISOTROPIC);
    SetWindowExtEx(canvas.dc, units, units, nullptr);
    SetViewportExtEx(canvas.dc, width, height, nullptr);
    PlayMetaFile(canvas.dc, metafile);
    SetMapMode(canvas.dc, MM_TEXT);
    return canvas.Picture();
}

// Runs draw on a recording context and closes it, which ends the context. The metafile belongs to
// the caller, who has to delete it or give it to an OwnedMetafile.
template <class Draw> HMETAFILE Record(Draw&& draw)
{
    const HDC dc = CreateMetaFileA(nullptr);
    draw(dc);
    return CloseMetaFile(dc);
}

// Selects a new object, which belongs to the context from then on: drawing goes on after this.
class Objects
{
public:
    // The destructor goes back to this state with -1, the newest one, so a drawing has to restore
    // what it saves itself.
    explicit Objects(HDC dc) : dc(dc) { SaveDC(dc); }
    Objects(const Objects&) = delete;
    ~Objects()
    {
        // Restoring comes first: it selects the former objects again, and an object should not be
        // deleted while it is selected.
        RestoreDC(dc, -1);
        for (const HGDIOBJ object : made) {
            DeleteObject(object);
        }
    }
    void Pen(uint32_t style, int width, COLORREF color)
    {
        const LOGPEN pen{style, {width, 0}, color};
        Select(CreatePenIndirect(&pen));
    }
    void Brush(const LOGBRUSH& brush) { Select(CreateBrushIndirect(&brush)); }
    void Select(HGDIOBJ object)
    {
        SelectObject(dc, object);
        made.push_back(object);
    }

private:
    const HDC dc;
    std::vector<HGDIOBJ> made;
};

constexpr uint32_t kRed = RGB(255, 0, 0), kGreen = RGB(0, 255, 0), kBlue = RGB(0, 0, 255);
// Goes to every second corner of the star, so its lines cross: alternate filling leaves the middle
// empty, winding fills it.
constexpr POINT kStar[] = {{20, 1}, {32, 38}, {1, 14}, {39, 14}, {8, 38}};
constexpr POINT kTwoBoxes[] = {{2, 2}, {30, 2}, {30, 20}, {2, 20}, {9, 9}, {35, 9}, {35, 35}};
constexpr int kTwoCounts[] = {4, 3};

// A picture in three colours; as bitmap and as packed DIB.
HBITMAP MakePicture(uint32_t bits)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(13, 9, 1, bits, nullptr);
    // What was selected before is kept, so that the bitmap can leave the context again: it can be
    // selected in one context at a time.
    const HGDIOBJ none = SelectObject(dc, bitmap);
    PatBlt(dc, 0, 0, 13, 9, WHITENESS);
    SetPixel(dc, 1, 1, kRed);
    PatBlt(dc, 3, 2, 8, 5, BLACKNESS);
    SetPixel(dc, 12, 8, kBlue);
    SelectObject(dc, none);
    DeleteDC(dc);
    return bitmap;
}

void BlitPicture(HDC dc, uint32_t bits)
{
    const HBITMAP bitmap = MakePicture(bits);
    const HDC source = CreateCompatibleDC(nullptr);
    const HGDIOBJ none = SelectObject(source, bitmap);
    // For the one-bit picture these colours matter: its black pixels take the text colour and its
    // white ones the background colour.
    SetTextColor(dc, kBlue);
    SetBkColor(dc, kGreen);
    // Asks for rows 2 to 21 of a picture with 9, so the copy runs past the source.
    EXPECT_EQ(BitBlt(dc, 1, 1, 11, 20, source, 1, 2, SRCCOPY), 1);
    EXPECT_EQ(StretchBlt(dc, 14, 2, 24, 16, source, 1, 1, 11, 6, SRCCOPY), 1);
    // Negative sizes mirror the picture, and 17 source columns from -2 on reach two beyond each
    // side of its 13.
    EXPECT_EQ(StretchBlt(dc, 38, 38, -30, -18, source, -2, 0, 17, 9, SRCINVERT), 1);
    SelectObject(source, none);
    DeleteDC(source);
    DeleteObject(bitmap);
}

void StretchPicture(HDC dc, bool isTopDown)
{
    struct {
        BITMAPINFOHEADER header;
        RGBQUAD colors[2];
        uint8_t rows[5][4];
    } dib{};
    dib.header = {40, 8, isTopDown ? -5 : 5, 1, 1, BI_RGB, 0, 0, 0, 0, 0};
    // RGBQUAD starts with blue, so the first colour is blue and the second red.
    dib.colors[0] = {255, 0, 0, 0};
    dib.colors[1] = {0, 0, 255, 0};
    for (int y = 0; y < 5; ++y) {
        // The rows begin with FF, FE, FC, F8 and F0, a staircase that looks different upside down.
        // Each is padded to 4 bytes.
        dib.rows[y][0] = uint8_t(0xFF << y);
    }
    const auto* info = reinterpret_cast<const BITMAPINFO*>(&dib.header);
    EXPECT_EQ(StretchDIBits(dc, 2, 3, 30, 30, 1, 2, 6, 3, dib.rows, info, 0, SRCCOPY), 3);
    EXPECT_EQ(StretchDIBits(dc, 30, 1, 8, 5, 0, 0, 8, 5, dib.rows, info, 0, SRCAND), 5);
}

// Everything that can be recorded.
constexpr struct {
    const char* name;
    void (*draw)(HDC dc, Objects& objects);
} kDrawings[] = {
    {"polygon, alternate and winding, and what is restored",
     [](HDC dc, Objects& objects) {
         objects.Brush({BS_SOLID, kGreen, 0});
         // The winding mode and the missing pen last until RestoreDC, so the star is filled in
         // alternate mode and keeps its outline.
         SaveDC(dc);
         SetPolyFillMode(dc, WINDING);
         SelectObject(dc, GetStockObject(NULL_PEN));
         RestoreDC(dc, -1);
         Polygon(dc, kStar, 5);
         // Box and triangle turn the same way, so winding fills their overlap, where alternate
         // would leave a hole.
         SetPolyFillMode(dc, WINDING);
         SetROP2(dc, R2_XORPEN);
         PolyPolygon(dc, kTwoBoxes, kTwoCounts, 2);
     }},
    {"lines",
     [](HDC dc, Objects& objects) {
         objects.Pen(PS_DASHDOT, 0, kRed);
         SetBkColor(dc, kGreen);
         Polyline(dc, kStar, 5);
         SetBkMode(dc, TRANSPARENT);
         MoveToEx(dc, 0, 20, nullptr);
         LineTo(dc, 30, 22);
         LineTo(dc, 39, 2);
         objects.Pen(PS_SOLID, 4, kBlue);
         LineTo(dc, 30, 36);
     }},
    {"boxes",
     [](HDC dc, Objects& objects) {
         objects.Brush({BS_HATCHED, kBlue, 3});
         objects.Pen(PS_INSIDEFRAME, 3, kRed);
         SetBkColor(dc, kGreen);
         Rectangle(dc, 1, 2, 17, 15);
         RoundRect(dc, 20, 1, 39, 19, 9, 13);
         SelectObject(dc, GetStockObject(NULL_PEN));
         Ellipse(dc, 3, 16, 36, 39);
     }},
    {"arcs",
     [](HDC dc, Objects& objects) {
         objects.Brush({BS_SOLID, kGreen, 0});
         Arc(dc, 1, 2, 20, 18, 19, 3, 2, 2);
         Pie(dc, 20, 2, 39, 21, 39, 12, 20, 30);
         Chord(dc, 2, 20, 37, 38, 9, 9, 30, 39);
     }},
    {"text",
     [](HDC dc, Objects& objects) {
         constexpr int32_t kAdvances[] = {9, 12, 2};
         constexpr RECT kBox{3, 12, 30, 20};
         const LOGFONTA font = FontRecord(kBoxFont, -8);
         objects.Select(CreateFontIndirectA(&font));
         SetTextColor(dc, kRed);
         SetBkColor(dc, kGreen);
         ExtTextOutA(dc, 1, 1, 0, nullptr, "Ago", 3, nullptr);
         SetBkMode(dc, TRANSPARENT);
         // The advances put the second letter 9 and the third 21 units after the first, and what
         // lies outside kBox is cut off.
         ExtTextOutA(dc, 2, 11, ETO_OPAQUE | ETO_CLIPPED, &kBox, "oAg", 3, kAdvances);
         // From here the text starts at the current position: the 0, 0 of the calls is ignored,
         // and the g follows the A.
         SetTextAlign(dc, TA_UPDATECP | TA_BASELINE);
         MoveToEx(dc, 2, 32, nullptr);
         ExtTextOutA(dc, 0, 0, 0, nullptr, "A", 1, nullptr);
         ExtTextOutA(dc, 0, 0, 0, nullptr, "g", 1, nullptr);
     }},
    {"patterns",
     [](HDC dc, Objects& objects) {
         SetTextColor(dc, kRed);
         SetBkColor(dc, kBlue);
         for (const uint32_t bits : {1, 8, 24}) {
             const HBITMAP bitmap = MakePicture(bits);
             // The brush needs its own copy of the picture, as the bitmap is deleted before the
             // brush is used.
             objects.Brush({BS_PATTERN, 0, HandleValue(bitmap)});
             DeleteObject(bitmap);
             PatBlt(dc, int(bits), int(bits), 14, 14, PATCOPY);
         }
         PatBlt(dc, 5, 5, 30, 30, PATINVERT);
         PatBlt(dc, 10, 10, 10, 10, DSTINVERT);
     }},
    {"pixels",
     [](HDC dc, Objects&) {
         EXPECT_EQ(SetPixel(dc, 3, 4, kRed), kRed);
         SetPixel(dc, 39, 39, kGreen);
     }},
    {"blits of one bit", [](HDC dc, Objects&) { BlitPicture(dc, 1); }},
    {"blits of 4 bits", [](HDC dc, Objects&) { BlitPicture(dc, 4); }},
    {"blits of 16 bits", [](HDC dc, Objects&) { BlitPicture(dc, 16); }},
    {"blits of 32 bits", [](HDC dc, Objects&) { BlitPicture(dc, 32); }},
    {"image", [](HDC dc, Objects&) { StretchPicture(dc, false); }},
    {"image, top row first", [](HDC dc, Objects&) { StretchPicture(dc, true); }},
    {"mapping",
     [](HDC dc, Objects& objects) {
         objects.Pen(PS_SOLID, 20, kRed);
         SetMapMode(dc, MM_ANISOTROPIC);
         SetWindowOrgEx(dc, -100, -50, nullptr);
         // A unit becomes 0.1 pixels across and 0.075 down, so the pen of 20 units is about 2
         // pixels wide. The rectangle's left edge lands at (0 + 100) * 0.1 + 3 = 13.
         SetWindowExtEx(dc, 400, 800, nullptr);
         SetViewportExtEx(dc, 40, 60, nullptr);
         SetViewportOrgEx(dc, 3, -2, nullptr);
         Rectangle(dc, 0, 0, 200, 300);
         const LOGFONTA font = FontRecord(kBoxFont, -100);
         objects.Select(CreateFontIndirectA(&font));
         ExtTextOutA(dc, -50, 0, 0, nullptr, "Ag", 2, nullptr);
     }},
    {"letters that are stretched with their page, narrow ones and those of their natural width",
     [](HDC dc, Objects& objects) {
         // A face name field has 32 bytes, so 31 letters and the ending zero just fit.
         constexpr char kLongest[] = "A name of 31 letters, for Arial";
         SetMapMode(dc, MM_ANISOTROPIC);
         // A unit is 0.2 pixels across but 0.1 down, so letters come out twice as wide for their
         // height as their record says.
         SetWindowExtEx(dc, 200, 400, nullptr);
         SetViewportExtEx(dc, 40, 40, nullptr);
         int top = 0;
         for (const auto& [face, width] :
              {std::pair{kBoxFont, 25}, {kBoxFont, 50}, {kLongest, 44}}) {
             LOGFONTA font = FontRecord(face, -100);
             font.lfWidth = width;
             objects.Select(CreateFontIndirectA(&font));
             ExtTextOutA(dc, 0, top, 0, nullptr, "Ag", 2, nullptr);
             top += 130;
         }
     }},
};

// Draws each case three times: straight on a canvas, from a metafile, and from a second metafile
// made by playing the first on a recording context. The three pictures must agree.
TEST(MetafilePlayer, PaintsWhatTheCallsPaint)
{
    const int32_t before = HandleCount();
    for (const auto& test : kDrawings) {
        const Canvas direct(40, 40), played(40, 40), playedTwice(40, 40);
        const auto draw = [&test](HDC dc) {
            // Lives inside draw, so that restoring and deleting happen while the recording is
            // still open, and the objects are gone before the metafile is played.
            Objects objects(dc);
            test.draw(dc, objects);
        };
        draw(direct.dc);
        const OwnedMetafile metafile(Record(draw));
        EXPECT_EQ(PlayMetaFile(played.dc, metafile), 1);
        EXPECT_EQ(played.Picture(), direct.Picture()) << test.name;
        // Guards against a case that paints nothing, where agreement would prove nothing.
        EXPECT_NE(played.Picture(), Canvas(40, 40).Picture()) << test.name;

        const OwnedMetafile copy(Record([&metafile](HDC dc) { PlayMetaFile(dc, metafile); }));
        EXPECT_EQ(PlayMetaFile(playedTwice.dc, copy), 1);
        EXPECT_EQ(playedTwice.Picture(), direct.Picture()) << test.name << ", by way of another";
    }
    EXPECT_EQ(HandleCount(), before);
}

using Words = std::vector<int>;

Words operator+(Words first, const Words& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// A metafile put together record by record, without an end.
class Records
{
public:
    // The header is nine words. Its size fields stay 0, so a player has to rely on the sizes of
    // the records; objects is the number of places for brushes, pens and the like.
    explicit Records(int objects) : words{1, 9, 0x300, 0, 0, uint16_t(objects), 0, 0, 0} {}

    // A record's size counts words and includes its own two words and the function: four
    // parameters make 7.
    Records& Add(uint16_t function, const Words& parameters)
    {
        return AddSized(uint32_t(parameters.size() + 3), function, parameters);
    }
    // The size is written low word first and need not be true, which the tests with damaged sizes
    // use.
    Records& AddSized(uint32_t size, uint16_t function, const Words& parameters)
    {
        words.insert(words.end(), {uint16_t(size), uint16_t(size >> 16), function});
        for (const int word : parameters) {
            words.push_back(uint16_t(word));
        }
        return *this;
    }
    // After the two words of the operation, the parameters stand in the reverse order of a call:
    // height and width first, then y, then x.
    Records& Fill(int x, int y, int width, int height)
    {
        return Add(0x061D, {0x0021, 0x00F0, height, width, y, x});
    }
    std::span<const uint8_t> Bytes() const
    {
        // A view into words: it ends with this object and with the next Add, which may move the
        // vector.
        return {reinterpret_cast<const uint8_t*>(words.data()), 2 * words.size()};
    }

private:
    std::vector<uint16_t> words;
};

// With a black brush selected.
Records BlackRecords()
{
    // The first record puts the brush in place 0 and the second selects place 0. Two places are
    // left for what a test adds.
    return Records(3).Add(0x02FC, {0, 0, 0, 0}).Add(0x012D, {0});
}

// Black and red, as a device-independent bitmap of the given height.
Words PackedDib(int height)
{
    // 32-bit fields take two words, low word first. The one row is 8 bytes: black as 00 00 00, red
    // as 00 00 FF in the order blue, green, red, and 2 bytes to fill up. There is one row however
    // large height is, so for larger heights the image is cut short.
    const Words header{40, 0, 2, 0, height, 0, 1, 24, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    return header + Words{0, 0, 0xFF00, 0};
}

// Two rows of a pixel: red above, black below.
Words RedAboveBlack(bool isTopDown)
{
    // The high word of a negative height must be -1, or -2 would be read as 65534. With it the
    // rows are stored from the top, so red comes first.
    const Words header{40, 0, 1, 0, isTopDown ? -2 : 2, isTopDown ? -1 : 0, 1, 24};
    const Words red{0, 0x00FF}, black{0, 0};
    return header + Words(12) + (isTopDown ? red + black : black + red);
}

constexpr int kCopyLow = 0x0020, kCopyHigh = 0x00CC;

TEST(MetafilePlayer, UnderstandsRecordsThatOnlyOthersWrite)
{
    // The last case fills a table of 3 places: two unknown objects take 0 and 1, the red brush 2,
    // and the green one is dropped. After 1 and 0 are freed, the black brush gets 0, the lowest
    // free place. Selecting 3 or the empty place 1 changes nothing, so four pixels stay red.
    const struct {
        const char* name;
        // In the first case the two offsets move a box at (0, 0) to (3, 1): they add 1 and 2 to x,
        // and the first adds 1 to y. Where {10, 10} follows the mapping mode, ten units make a
        // pixel, so a box 1 unit wide covers a tenth of one.
        Records records;
        const char* picture;
    } cases[] = {
        {"offsets", BlackRecords().Add(0x020F, {-1, -1}).Add(0x0211, {0, 2}).Fill(0, 0, 2, 2),
         "......\n...##.\n...##.\n......\n"},
        {"scales, by 0 too",
         BlackRecords()
             .Add(0x0103, {MM_ANISOTROPIC})
             .Add(0x0412, {1, 2, 1, 6})
             .Add(0x0410, {2, 2, 1, 3})
             .Add(0x0412, {0, 1, 1, 1})
             .Add(0x0410, {1, 0, 1, 1})
             .Fill(0, 0, 2, 1),
         "####..\n####..\n......\n......\n"},
        {"clip boxes",
         BlackRecords().Add(0x0416, {3, 5, 0, 1}).Add(0x0415, {2, 3, 1, 2}).Fill(0, 0, 6, 4),
         ".####.\n.#.##.\n.####.\n......\n"},
        {"everything but a box", BlackRecords().Add(0x0415, {3, 5, 1, 1}).Fill(0, 0, 6, 4),
         "######\n#....#\n#....#\n######\n"},
        {"a clip that is taken back, and a region that nobody made",
         BlackRecords()
             .Add(0x0416, {3, 2, 1, 0})
             .Add(0x012C, {1})
             .Fill(0, 0, 6, 4)
             .Add(0x012C, {0})
             .Fill(4, 0, 2, 4),
         "....##\n##..##\n##..##\n....##\n"},
        {"short text with wider letters",
         Records(1)
             .Add(0x02FB, {-4, 0, 0, 0, 0, 0, 0, 0, 0, 'T' | 'e' << 8, 's' | 't' << 8,
                           ' ' | 'B' << 8, 'o' | 'x' << 8, 'e' | 's' << 8})
             .Add(0x012D, {0})
             .Add(0x0102, {TRANSPARENT})
             .Add(0x0108, {1})
             .Add(0x0521, {2, 'A' | 'A' << 8, 0, 0}),
         "......\n##..##\n##..##\n##..##\n"},
        {"a face that is followed by what happened to lie there, such as a width of 1 and its bits",
         Records(1)
             .Add(0x02FB, Words{-4, 0, 0, 0, 0, 0, 0, 0, 0, 'T' | 'e' << 8, 's' | 't' << 8,
                                ' ' | 'B' << 8, 'o' | 'x' << 8, 'e' | 's' << 8, 0, 1, -2} +
                              Words(8))
             .Add(0x012D, {0})
             .Add(0x0102, {TRANSPARENT})
             .Add(0x0521, {2, 'A' | 'A' << 8, 0, 0}),
         "......\n##.##.\n##.##.\n##.##.\n"},
        {"image without stretching",
         Records(0).Add(0x0940, Words{kCopyLow, kCopyHigh, 0, 0, 1, 2, 1, 3} + PackedDib(1)),
         "......\n...#r.\n......\n......\n"},
        {"the upper half of an image, also stored top row first, and both upside down",
         Records(0)
             .Add(0x0940, Words{kCopyLow, kCopyHigh, 0, 0, 1, 1, 0, 0} + RedAboveBlack(false))
             .Add(0x0B41, Words{kCopyLow, kCopyHigh, 1, 1, 0, 0, 1, 2, 1, 1} + RedAboveBlack(false))
             .Add(0x0B41, Words{kCopyLow, kCopyHigh, 1, 1, 0, 0, 1, 1, 2, 3} + RedAboveBlack(true))
             .Add(0x0B41,
                  Words{kCopyLow, kCopyHigh, -2, 1, 2, 0, 2, 1, 0, 4} + RedAboveBlack(false))
             .Add(0x0B41,
                  Words{kCopyLow, kCopyHigh, -2, 1, 2, 0, 2, 1, 2, 5} + RedAboveBlack(true)),
         "r...#.\n.rr.r.\n...r.#\n.....r\n"},
        {"lines as boxes thinner than a pixel or without a width, and an empty box before them",
         BlackRecords()
             .Add(0x0103, {MM_ANISOTROPIC})
             .Add(0x020C, {10, 10})
             .Fill(20, 10, 1, 0)
             .Fill(12, 40, -1, -40)
             .Add(0x0201, {0, 0})
             .Add(0x0A32, {0, 0, 0, ETO_OPAQUE, 31, 0, 34, 40})
             .Add(0x0940, {0x0021, 0x00F0, 0, 0, 0, 2, 60, 21, 0})
             .Fill(50, 0, 0, 40)
             .Fill(0, 0, 60, 0),
         "######\n.#.#.#\n######\n.#.#.#\n"},
        {"lines as polygons thinner than a pixel",
         BlackRecords()
             .Add(0x02FA, {PS_NULL, 0, 0, 0, 0})
             .Add(0x012D, {1})
             .Add(0x0103, {MM_ANISOTROPIC})
             .Add(0x020C, {10, 10})
             .Add(0x0324, {5, 12, 0, 14, 0, 14, 40, 12, 40, 12, 0})
             .Add(0x0324, {6, 0, 33, 0, 36, 60, 36, 60, 34, 60, 33, 20, 33}),
         ".#....\n.#....\n.#....\n######\n"},
        {"lines as boxes without a pen",
         BlackRecords()
             .Add(0x02FA, {PS_NULL, 0, 0, 0, 0})
             .Add(0x012D, {1})
             .Add(0x0103, {MM_ANISOTROPIC})
             .Add(0x020C, {10, 10})
             .Add(0x041B, {41, 15, 0, 12})
             .Add(0x041B, {36, 61, 33, 0}),
         ".#....\n.#....\n.#....\n######\n"},
        {"a triangle that is drawn twice, and a box, which is empty then",
         BlackRecords()
             .Add(0x02FA, {PS_NULL, 0, 0, 0, 0})
             .Add(0x012D, {1})
             .Add(0x0324, {8, 4, 0, 6, 0, 6, 4, 4, 4, 4, 0, 6, 0, 6, 4, 4, 4})
             .Add(0x0106, {WINDING})
             .Add(0x0324, {6, 0, 0, 4, 4, 0, 4, 0, 0, 4, 4, 0, 4}),
         "......\n#.....\n##....\n###...\n"},
        {"areas as thin boxes, and a line as two",
         BlackRecords()
             .Add(0x0103, {MM_ANISOTROPIC})
             .Add(0x020C, {10, 10})
             .Fill(0, 3, 20, 7)
             .Fill(0, 10, 20, 7)
             .Fill(0, 17, 20, 7)
             .Fill(33, 0, 7, 40)
             .Fill(40, 0, 7, 40)
             .Fill(47, 0, 7, 40)
             .Fill(0, 33, 10, 1)
             .Fill(10, 33, 10, 1),
         "##.##.\n##.##.\n...##.\n##.##.\n"},
        {"a line across that begins where short ones down end, behind a corner",
         BlackRecords()
             .Add(0x0103, {MM_ANISOTROPIC})
             .Add(0x020C, {10, 10})
             .Fill(0, 13, 1, 3)
             .Fill(50, 13, 1, 3)
             .Fill(0, 11, 1, 2)
             .Fill(1, 11, 49, 2),
         "......\n######\n......\n......\n"},
        {"one row of an image",
         Records(0)
             .Add(0x0103, {MM_ANISOTROPIC})
             .Add(0x020E, {4, 4})
             .Add(0x0D33, Words{0, 1, 2, 0, 0, 4, 2, 0, 1} + PackedDib(4)),
         "......\n....#r\n......\n......\n"},
        {"black and red merged where they share a pixel, but not where they darken what is there",
         Records(0)
             .Add(0x0F43, Words{kCopyLow, kCopyHigh, 0, 1, 2, 0, 0, 1, 1, 1, 1} + PackedDib(1))
             .Add(0x0F43, Words{0x00C6, 0x0088, 0, 1, 2, 0, 0, 1, 1, 1, 3} + PackedDib(1)),
         "......\n.?.r..\n......\n......\n"},
        {"device bitmap",
         Records(0)
             .Add(0x0209, {0x00FF, 0})
             .Add(0x0922,
                  {kCopyLow, kCopyHigh, 0, 0, 2, 3, 1, 2, /**/ 0, 3, 2, 2, 0x0101, 0x0040, 0x00A0}),
         "......\n..r.r.\n...r..\n......\n"},
        {"device bitmap stretched",
         Records(0).Add(0x0B23, {kCopyLow, kCopyHigh, 1, 1, 0, 0, 2, 3, 0, 1, /**/ 0, 1, 1, 4,
                                 0x1801, 0, 0x00FF}),
         ".rrr..\n.rrr..\n......\n......\n"},
        {"blits without a bitmap",
         BlackRecords()
             .Add(0x0940, {0x0021, 0x00F0, 0, 0, 0, 1, 2, 0, 0})
             .Add(0x0922, {0x0009, 0x0055, 0, 0, 0, 1, 2, 1, 1})
             .Add(0x0B23, {0x0021, 0x00F0, 9, 9, 0, 0, 0, 1, 2, 2, 2})
             .Add(0x0B41, {0x0021, 0x00F0, 9, 9, 0, 0, 0, 1, 2, 3, 3})
             .Add(0x0922, {kCopyLow, kCopyHigh, 0, 0, 0, 4, 6, 0, 0}),
         "##....\n.##...\n..##..\n...##.\n"},
        {"pattern",
         Records(1)
             .Add(0x01F9, {0, 2, 2, 2, 0x0101, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x0080, 0x0040})
             .Add(0x012D, {0})
             .Fill(0, 0, 6, 3),
         ".#.#.#\n#.#.#.\n.#.#.#\n......\n"},
        {"objects of unknown kinds take their place, and places are used again",
         Records(3)
             .Add(0x06FF, {})
             .Add(0x00F8, {1})
             .Add(0x02FC, {0, 0x00FF, 0, 0})
             .Add(0x02FC, {0, 0xFF00, 0, 0}) // no place is left
             .Add(0x012D, {2})
             .Add(0x01F0, {1})
             .Add(0x01F0, {0})
             .Add(0x01F0, {0})
             .Add(0x02FC, {0, 0, 0, 0})
             .Fill(0, 0, 2, 1)
             .Add(0x012D, {3})
             .Add(0x012D, {1})
             .Fill(2, 0, 2, 1)
             .Add(0x012D, {0})
             .Fill(4, 0, 2, 1),
         "rrrr##\n......\n......\n......\n"},
    };
    const int32_t before = HandleCount();
    for (const auto& test : cases) {
        const OwnedMetafile metafile(test.records.Bytes());
        // The rewritten metafile is held to the same picture, so a wrong rewriting shows even
        // where playing is right.
        const OwnedMetafile copy(Record([&metafile](HDC dc) { PlayMetaFile(dc, metafile); }));
        for (const HMETAFILE played : {HMETAFILE(metafile), HMETAFILE(copy)}) {
            const Canvas canvas(6, 4);
            SaveDC(canvas.dc); // modes and mapping stay as the metafile leaves them
            EXPECT_EQ(PlayMetaFile(canvas.dc, played), 1) << test.name;
            RestoreDC(canvas.dc, -1);
            EXPECT_EQ(canvas.Picture(), test.picture)
                << test.name << (played == copy ? ", by way of another metafile" : "");
        }
    }
    EXPECT_EQ(HandleCount(), before);
}

// Wherever they lie between the pixels.
TEST(MetafilePlayer, ShowsThinPolygonsAsLinesButAreasOfThemAsTheyAre)
{
    constexpr int kUnits = 1000, kSide = 50; // pixels of 20 units
    // Each strip crosses the canvas from left to right and falls by 300 units on the way, 15
    // pixels, so its edges meet the pixels at changing places.
    const auto play = [](std::initializer_list<int> tops, int thickness) {
        const OwnedMetafile metafile(Record([&](HDC dc) {
            SelectObject(dc, GetStockObject(NULL_PEN));
            SelectObject(dc, GetStockObject(BLACK_BRUSH));
            for (const int top : tops) {
                const int end = top + 300, below = top + thickness;
                const POINT strip[] = {{0, top}, {1000, end}, {1000, end + thickness}, {0, below}};
                Polygon(dc, strip, 4);
            }
        }));
        return PlayScaled(metafile, kUnits, kSide, kSide);
    };
    // The strips are 0.4, 0.8 and 1.2 pixels thick and begin at seven places within one pixel.
    // Alone, a strip is to show one black pixel in each of the 50 columns.
    for (const int thickness : {8, 16, 24}) {
        for (int top = 300; top < 320; top += 3) {
            SCOPED_TRACE(testing::Message() << thickness << ' ' << top);
            const std::string line = play({top}, thickness);
            EXPECT_EQ(std::count(line.begin(), line.end(), '#'), kSide) << line;
            const int second = top + thickness, third = second + thickness;
            // Four strips that touch, drawn out of order, must look like a single one of four
            // times the thickness; if each were widened to a line, the area would grow.
            EXPECT_EQ(play({second, third + thickness, third, top}, thickness),
                      play({top}, 4 * thickness));
        }
    }
}

TEST(MetafilePlayer, KeepsFramesDotsAndFillsInSmallPictures)
{
    // A unit is 0.3 pixels, so lines one unit wide are thinner than a pixel and could vanish
    // between pixel centres.
    constexpr int kUnits = 100, kLast = kUnits - 1, kSize = 30;
    constexpr void (*kFrames[])(HDC) = {
        [](HDC dc) {
            const POINT frame[] = {{0, 0}, {kLast, 0}, {kLast, kLast}, {0, kLast}, {0, 0}};
            Polyline(dc, frame, 5);
        },
        [](HDC dc) {
            // LineTo goes on from the current position, which is (0, 0) on a new context.
            for (const POINT& to : {POINT{kLast, 0}, {kLast, kLast}, {0, kLast}, {0, 0}})
                LineTo(dc, to.x, to.y);
        },
        [](HDC dc) {
            PatBlt(dc, 0, 0, kUnits, 1, BLACKNESS);
            PatBlt(dc, 0, kLast, kUnits, 1, BLACKNESS);
            PatBlt(dc, 0, 0, 1, kUnits, BLACKNESS);
            PatBlt(dc, kLast, 0, 1, kUnits, BLACKNESS);
        }};
    for (const auto drawFrame : kFrames) {
        const OwnedMetafile metafile(Record([&](HDC dc) {
            drawFrame(dc);
            for (int x = 10; x < 90; x += 10) { // dots, one in three pixels
                const POINT dot[] = {{x, 50}, {x + 1, 50}};
                Polyline(dc, dot, 2);
            }
        }));
        const std::string picture = PlayScaled(metafile, kUnits, kSize, kSize);
        // A closed frame on 30 by 30 pixels has 4 * 29 = 116, with each corner counted once, and x
        // from 10 to 80 gives 8 dots: 124 in all.
        EXPECT_EQ(std::count(picture.begin(), picture.end(), '#'), 4 * (kSize - 1) + 8) << picture;
    }
    const OwnedMetafile fill(Record([](HDC dc) {
        SelectObject(dc, GetStockObject(NULL_PEN));
        SelectObject(dc, GetStockObject(BLACK_BRUSH));
        // 99 units lie at 29.7 pixels, within the last pixel of the row, which the fill must reach
        // although the polygon has no outline.
        const POINT corner[] = {{kLast, 0}, {kLast, kLast}, {0, kLast}};
        Polygon(dc, corner, 3);
    }));
    const std::string picture = PlayScaled(fill, kUnits, kSize, kSize);
    EXPECT_TRUE(picture.ends_with("##\n")) << picture;
}

// Other programs would show a box.
TEST(MetafilePlayer, RecordsNothingThatChangesNothing)
{
    constexpr uint32_t kMergePaint = 0xBB0226;
    const Words pixel = Words{40, 0, 1, 0, 1, 0, 1, 24} + Words(12);
    const Words black = pixel + Words{0, 0}, white = pixel + Words{-1, 0xFF};
    // Its pixel is index 0, and the first entry of the colour table is white: the bits alone would
    // look like black.
    const Words whiteByIndex =
        Words{40, 0, 1, 0, 1, 0, 1, 1} + Words(12) + Words{-1, 0xFF, 0, 0, 0, 0};
    // Two black pixels. This image is recorded although black changes nothing with SRCPAINT; a
    // single black pixel is dropped.
    const Words blackIcon = Words{40, 0, 2, 0, 1, 0, 1, 24} + Words(12 + 4);
    const struct {
        uint32_t operation;
        Words dib;
        // False where the image may be left out: black adds nothing with SRCPAINT or SRCINVERT,
        // white takes nothing away with SRCAND, and kMergePaint inverts the image first, so there
        // it is white that does nothing.
        bool changes;
    } cases[] = {
        {SRCPAINT, black, false},       {SRCPAINT, white, true},
        {SRCPAINT, whiteByIndex, true}, {SRCPAINT, PackedDib(1), true},
        {SRCPAINT, blackIcon, true}, // the other half of its mask
        {SRCINVERT, black, false},      {SRCINVERT, white, true},
        {SRCAND, black, true},          {SRCAND, white, false},
        {SRCAND, whiteByIndex, false},  {SRCCOPY, black, true},
        {kMergePaint, white, false},    {kMergePaint, black, true},
    };
    // Plays the records on a recording context and returns the bytes written; an image that was
    // left out gives the same bytes as an empty metafile.
    const auto record = [](const Records& records) {
        const OwnedMetafile metafile(records.Bytes());
        return OwnedMetafile(Record([&metafile](HDC dc) { PlayMetaFile(dc, metafile); })).Bytes();
    };
    const std::vector<uint8_t> nothing = record(Records(0));
    for (const auto& test : cases) {
        const Words operation{int(test.operation & 0xFFFF), int(test.operation >> 16)};
        const Words part{1, 1, 0, 0}, place{4, 6, 0, 0};
        // The same image in three kinds of record, which differ in the words between the operation
        // and the image. The message gives the index of the kind that failed.
        const Records images[] = {
            Records(0).Add(0x0940, operation + Words(2) + place + test.dib),
            Records(0).Add(0x0B41, operation + part + place + test.dib),
            Records(0).Add(0x0F43, operation + Words(1) + part + place + test.dib)};
        for (const Records& image : images) {
            EXPECT_EQ(record(image) != nothing, test.changes)
                << std::hex << test.operation << ' ' << &image - images;
        }
    }
    const Records boxes = Records(0)
                              .Add(0x061D, {0x0029, 0x00AA, 4, 6, 0, 0})
                              .Add(0x0940, {0x0029, 0x00AA, 0, 0, 0, 4, 6, 0, 0});
    EXPECT_EQ(record(boxes), nothing);
}

TEST(MetafilePlayer, SpacesSmallWordsEvenly)
{
    // The metafile is recorded without ETO_EVEN and must still come out as if the words had been
    // drawn with it.
    const auto draw = [](HDC dc, uint32_t options) {
        const SelectedFont font(dc, FontRecord("Liberation Sans", -11));
        SetBkMode(dc, TRANSPARENT);
        ExtTextOutA(dc, 2, 2, options, nullptr, "received in the middle", 22, nullptr);
    };
    const Canvas played(160, 20), even(160, 20), torn(160, 20);
    const OwnedMetafile metafile(Record([&](HDC dc) { draw(dc, 0); }));
    PlayMetaFile(played.dc, metafile);
    draw(even.dc, ETO_EVEN);
    draw(torn.dc, 0);
    EXPECT_EQ(played.Picture(), even.Picture());
    // If both ways of spacing gave one picture, the check above would show nothing.
    EXPECT_NE(played.Picture(), torn.Picture());
}

// Some programs give fonts a stretch for a width, as large as the height where there is none.
TEST(MetafilePlayer, MakesLettersAsWideAsTheirPlacesTell)
{
    constexpr int32_t kAdvances[] = {300, 300, 300};
    // Draws a large letter and a row of small ones; the advances of the small ones stay at 300
    // units whatever width the fonts ask for.
    const auto play = [&](int bigWidth, int width, int canvasWidth) {
        const OwnedMetafile metafile(Record([&](HDC dc) {
            LOGFONTA big = FontRecord(kBoxFont, -800), small = FontRecord(kBoxFont, -400);
            big.lfWidth = bigWidth;
            small.lfWidth = width;
            {
                const SelectedFont font(dc, big);
                ExtTextOutA(dc, 0, 0, 0, nullptr, "A", 1, nullptr);
            }
            const SelectedFont font(dc, small);
            ExtTextOutA(dc, 0, 1000, 0, nullptr, "AAA", 3, kAdvances);
        }));
        return PlayScaled(metafile, 2000, canvasWidth, 100);
    };
    // Widths of 800 and 400 equal the heights, so they must count as no stretch and look like a
    // width of 0.
    EXPECT_EQ(play(800, 400, 100), play(0, 0, 100));
    // The small font's width of 0 has to come out as 200 for its height of 400, the same
    // proportion as the large font's 400 for 800.
    EXPECT_EQ(play(400, 0, 50), play(400, 200, 50)) << "resized out of proportion";
}

TEST(MetafilePlayer, KeepsTheEdgesOfColumns)
{
    constexpr int kSize = 100, kUnits = 1000, kAdvance = 57;
    // Tenths of a degree, so the text runs right, up, left and down.
    for (const int escapement : {0, 900, 1800, 2700}) {
        const auto play = [&](int letters) { // which end in one place, however many they are
            const std::string text(size_t(letters), 'A');
            const std::vector<int32_t> advances(size_t(letters), kAdvance);
            // The text starts letters * 57 units before the middle and so ends in the middle: 8
            // letters begin at 44, one letter at 443.
            const int begin = kUnits / 2 - letters * kAdvance, end = kUnits - begin;
            const POINT starts[] = {{begin, 500}, {500, end}, {end, 500}, {500, begin}};
            const POINT start = starts[escapement / 900];
            const OwnedMetafile metafile(Record([&](HDC dc) {
                LOGFONTA record = FontRecord(kBoxFont, -40);
                record.lfEscapement = escapement;
                const SelectedFont font(dc, record);
                SetBkMode(dc, TRANSPARENT);
                ExtTextOutA(dc, start.x, start.y, 0, nullptr, text.data(), uint32_t(letters),
                            advances.data());
            }));
            return PlayScaled(metafile, kUnits, kSize, kSize);
        };
        // Holds the letters of the shorter texts at the same places, so a black pixel of a shorter
        // one that is white here means that a letter moved with the length of its text.
        const std::string longest = play(8);
        for (int letters = 1; letters < 8; ++letters) {
            SCOPED_TRACE(testing::Message() << escapement << ' ' << letters);
            const std::string picture = play(letters);
            for (size_t i = 0; i < picture.size(); ++i) {
                ASSERT_TRUE(picture[i] != '#' || longest[i] == '#') << picture << longest;
            }
        }
    }
}

TEST(MetafilePlayer, KeepsTurnedWordsTogetherOnStretchedPages)
{
    constexpr int kUnits = 1000, kWidth = 100, kHeight = 300, kAdvance = 60;
    const std::vector<int32_t> advances(4, kAdvance);
    const OwnedMetafile metafile(Record([&](HDC dc) {
        LOGFONTA record = FontRecord(kBoxFont, -40);
        record.lfEscapement = 900;
        const SelectedFont font(dc, record);
        ExtTextOutA(dc, 500, 900, 0, nullptr, "AAAA", 4, advances.data());
    }));
    const std::string picture = PlayScaled(metafile, kUnits, kWidth, kHeight);
    // A row takes kWidth characters and a line break, so the distance between the first and the
    // last black pixel gives rows when divided by 101.
    const size_t rows = (picture.rfind('#') - picture.find('#')) / (kWidth + 1);
    // 4 * 60 * 100 / 1000 = 24 rows, the length of the word at the scale across. At the scale
    // down, 0.3 pixels a unit, it would be 72 and the letters would fall apart.
    EXPECT_LE(rows, 4u * kAdvance * kWidth / kUnits);
}

TEST(MetafilePlayer, SelectsPalettes)
{
    // The palette has two entries, the second blue. The brush's colour 0x01000001 names entry 1
    // instead of a colour, so the box turns blue only if the palette is selected and looked up.
    const Records records = Records(2)
                                .Add(0x00F7, {0x300, 2, 0, 0, 0, 0x00FF})
                                .Add(0x0234, {0})
                                .Add(0x0035, {})
                                .Add(0x02FC, {0, 1, 0x0100, 0}) // the palette's second colour
                                .Add(0x012D, {1})
                                .Fill(0, 0, 2, 1);
    const Canvas canvas(3, 1);
    const OwnedMetafile metafile(records.Bytes());
    EXPECT_EQ(PlayMetaFile(canvas.dc, metafile), 1);
    EXPECT_EQ(canvas.Picture(), "bb.\n");
    const auto palette = static_cast<HPALETTE>(GetStockObject(DEFAULT_PALETTE));
    // SelectPalette answers the palette selected before: the default one has to be back after
    // playing.
    EXPECT_EQ(SelectPalette(canvas.dc, palette, 0), palette);
}

TEST(MetafilePlayer, PutsSelectionAndSavedStatesBack)
{
    const Canvas canvas(4, 1);
    const int32_t before = HandleCount();
    const HBRUSH red = CreateSolidBrush(kRed);
    // State 1 belongs to the caller. The later answer of 2 shows that the player left no state of
    // its own behind.
    EXPECT_EQ(SaveDC(canvas.dc), 1);
    SelectObject(canvas.dc, red);
    Records records = BlackRecords();
    records.Add(0x0127, {-1}).Add(0x0127, {1}); // states of the caller, out of reach
    records.Fill(0, 0, 1, 1);
    // Saves, empties place 0 while its black brush is selected, and puts a green brush there.
    records.Add(0x001E, {}).Add(0x01F0, {0}).Add(0x02FC, {0, 0xFF00, 0, 0}).Add(0x012D, {0});
    records.Fill(1, 0, 1, 1);
    // Restoring brings the black brush back though its place now holds the green one, hence the
    // third pixel is black.
    records.Add(0x0127, {1}).Fill(2, 0, 1, 1); // its own first state
    records.Add(0x0416, {0, 0, 0, 0});         // hides everything from now on
    // Saved states without a restore; the player has to drop them by itself.
    for (int i = 0; i < 1000; ++i) {
        records.Add(0x001E, {});
    }
    const OwnedMetafile metafile(records.Bytes());
    EXPECT_EQ(PlayMetaFile(canvas.dc, metafile), 1);
    EXPECT_EQ(canvas.Picture(), "#g#.\n");
    // SelectObject answers the object selected before, so red must be the caller's brush again.
    // Selecting another one lets go of it before it is deleted.
    EXPECT_EQ(SelectObject(canvas.dc, GetStockObject(NULL_BRUSH)), red);
    EXPECT_EQ(SaveDC(canvas.dc), 2);
    EXPECT_EQ(RestoreDC(canvas.dc, 1), 1);
    DeleteObject(red);
    EXPECT_EQ(HandleCount(), before + 1) << "only the metafile itself";
}

// ---- enumerating ----

struct Visit {
    std::vector<uint16_t> functions;
    int objects = 0;
    int stopAfter = 100;
    HMETAFILE metafile = nullptr; // deleted while it is enumerated
};

int VisitRecord(HDC dc, HANDLETABLE* table, METARECORD* record, int objects, LPARAM value)
{
    auto& visit = *reinterpret_cast<Visit*>(value);
    EXPECT_GT(GetROP2(dc), 0);
    if (visit.functions.empty()) {
        for (int i = 0; i < objects; ++i) {
            EXPECT_EQ(table->objectHandle[i], nullptr);
        }
        // An object that the callback puts in the table is left to the enumeration: the handle
        // count at the end shows that it gets deleted.
        table->objectHandle[objects - 1] = CreateSolidBrush(0);
        SelectObject(dc, table->objectHandle[objects - 1]);
        // The enumeration has to go on through the records although their handle is gone.
        DeleteMetaFile(visit.metafile);
    }
    visit.functions.push_back(record->rdFunction);
    visit.objects = objects;
    // Nonzero goes on, so 7 does as well as 1; 0 stops the enumeration, which then answers 0
    // itself.
    return int(visit.functions.size()) < visit.stopAfter ? 7 : 0;
}

TEST(MetafilePlayer, EnumeratesUpToTheEnd)
{
    const Canvas canvas(2, 2);
    const int32_t before = HandleCount();
    // The record with function 0 is the end: the box after it must not be visited.
    const Records records = BlackRecords().Fill(0, 0, 2, 2).Add(0, {}).Add(0x041B, {1, 2, 3, 4});
    const auto enumerate = [&](const Records& from, Visit& visit) {
        const std::span<const uint8_t> bytes = from.Bytes();
        visit.metafile = SetMetaFileBitsEx(uint32_t(bytes.size()), bytes.data());
        return EnumMetaFile(canvas.dc, visit.metafile, VisitRecord, LPARAM(&visit));
    };
    Visit all, some, cut;
    some.stopAfter = 2;
    EXPECT_NE(enumerate(records, all), 0);
    EXPECT_EQ(all.functions, std::vector<uint16_t>({0x02FC, 0x012D, 0x061D}));
    EXPECT_EQ(all.objects, 3);
    EXPECT_EQ(enumerate(records, some), 0);
    EXPECT_EQ(some.functions.size(), 2u);
    // The last record claims 9 words where 7 are there, so it is not visited and the enumeration
    // fails after the first two.
    EXPECT_EQ(enumerate(BlackRecords().AddSized(9, 0x041B, {1, 2, 3, 4}), cut), 0);
    EXPECT_EQ(cut.functions.size(), 2u);
    EXPECT_EQ(HandleCount(), before);
    EXPECT_EQ(canvas.Picture(), "..\n..\n");
}

// ---- damaged metafiles ----

TEST(MetafilePlayer, StopsAtRecordsWithoutASoundSize)
{
    // 0 and 2 are less than the three words that a record begins with, 8 is one more than the 7
    // present, and 0x80000003 words, doubled to bytes in 32 bits, wrap round to 6.
    for (const uint32_t size : {0u, 2u, 8u, 0x80000003u, 0xFFFFFFFFu}) {
        const Canvas canvas(4, 1);
        Records records = BlackRecords().Fill(0, 0, 1, 1);
        records.AddSized(size, 0x041B, {1, 3, 0, 2});
        const OwnedMetafile metafile(records.Bytes());
        // Playing fails here, but what the records before have painted stays.
        EXPECT_EQ(PlayMetaFile(canvas.dc, metafile), 0) << size;
        EXPECT_EQ(canvas.Picture(), "#...\n") << size;
    }
}

TEST(MetafilePlayer, SkipsRecordsThatLackSomething)
{
    const Words core{12, 0, 2, 2, 1, 8}; // a bitmap whose colours and rows are missing
    const struct {
        // The size of the record is right, but its contents fall short of what they announce: {3,
        // 0, 0, 4, 0, 4} promises three points and has numbers for two and a half. Others announce
        // a negative count.
        uint16_t function;
        Words parameters;
    } cases[] = {
        {0x041B, {4, 4, 0}},
        {0x0201, {0}},
        {0x0324, {3, 0, 0, 4, 0, 4}},
        {0x0324, {-3, 0, 0, 4, 0, 4, 4}},
        {0x0325, {}},
        {0x0538, {2, 3, 3, 0, 0, 4, 0, 4, 4}},
        {0x0538, {2, 5, -2, 0, 0, 4, 0, 4, 4}},
        {0x0538, {30000}},
        {0x0521, {3, 'A' | 'A' << 8, 0, 0}},
        {0x0A32, {0, 0, 5, 0, 'A' | 'A' << 8, 'A' | 'A' << 8}},
        {0x0A32, {0, 0, 0, ETO_OPAQUE, 0, 0, 4}},
        {0x0A32, {0, 0, -1, 0}},
        {0x0626, {15, 9, 0}},
        {0x0F43, Words{kCopyLow, kCopyHigh, 0, 2, 2, 0, 0, 4, 4, 0, 0} + core},
        {0x0F43, {0x0042, 0}},
        {0x0B41, Words{kCopyLow, kCopyHigh, 2, 2, 0, 0, 4, 4, 0, 0} + core},
        {0x0D33, Words{0, 3, 0, 0, 0, 4, 4, 0, 0} + PackedDib(2)},
        {0x0D33, Words{0, 2, 0, 0, 0, 4, 4, 0, 0} + PackedDib(2)},
        {0x0922, {kCopyLow, kCopyHigh, 0, 0, 4, 4, 0, 0, 0, 4, 4, 2, 0x0101, 0, 0, 0}},
        {0x0922, {kCopyLow, kCopyHigh, 0, 0, 4, 4, 0, 0, 0, 4, 4, 2, 0x0701, 0, 0, 0}},
        {0x0922, {0x0042, 0, 0, 0, 4, 4}},
    };
    for (const auto& test : cases) {
        const Canvas canvas(4, 4);
        // The bad record stands between the brush and a box in the last corner, which must still
        // be painted: a record that lacks something is skipped, whereas a wrong size ends the
        // playing.
        const Records records = BlackRecords().Add(test.function, test.parameters).Fill(3, 3, 1, 1);
        const OwnedMetafile metafile(records.Bytes());
        EXPECT_EQ(PlayMetaFile(canvas.dc, metafile), 1);
        EXPECT_EQ(canvas.Picture(), "....\n....\n....\n...#\n") << std::hex << test.function;
    }
}

TEST(MetafilePlayer, RefusesWhatIsNoMetafile)
{
    // An empty recording: the header of 18 bytes and the record that ends it, 24 in all.
    const std::vector<uint8_t> sound = OwnedMetafile(Record([](HDC) {})).Bytes();
    constexpr struct {
        // size is the number of bytes handed over; at and value replace one byte. The first case
        // leaves the byte as it is and is refused because 17 bytes are fewer than the header has.
        // The others spoil the type, the size of the header or the version.
        size_t size, at;
        uint8_t value;
    } kCases[] = {{17, 0, 1}, {24, 0, 3}, {24, 2, 8}, {24, 5, 2}, {24, 4, 1}};
    for (const auto& test : kCases) {
        std::vector<uint8_t> bytes = sound;
        bytes[test.at] = test.value;
        EXPECT_EQ(SetMetaFileBitsEx(uint32_t(test.size), bytes.data()), nullptr);
    }
    EXPECT_EQ(SetMetaFileBitsEx(24, nullptr), nullptr);
    const Canvas canvas(1, 1);
    // The header alone is enough: without an end record the playing ends with the bytes.
    const OwnedMetafile metafile(std::span<const uint8_t>(sound).first(18));
    EXPECT_EQ(PlayMetaFile(canvas.dc, metafile), 1) << "without a single record";
    EXPECT_EQ(PlayMetaFile(nullptr, metafile), 0);
    // The context and the bitmap are live handles of another kind; the calls have to tell the
    // kinds apart.
    EXPECT_EQ(PlayMetaFile(canvas.dc, reinterpret_cast<HMETAFILE>(canvas.dc)), 0);
    EXPECT_EQ(EnumMetaFile(canvas.dc, metafile, nullptr, 0), 0);
    EXPECT_EQ(DeleteMetaFile(reinterpret_cast<HMETAFILE>(canvas.bitmap)), 0);
    EXPECT_EQ(GetMetaFileBitsEx(nullptr, 0, nullptr), 0u);
    EXPECT_EQ(CloseMetaFile(canvas.dc), nullptr);
}

// Real drawings with a few words changed: whatever they are, nothing breaks and nothing is left.
TEST(MetafilePlayer, SurvivesDamage)
{
    std::vector<std::vector<uint8_t>> metafiles;
    for (const auto& test : kDrawings) {
        const OwnedMetafile metafile(Record([&test](HDC dc) {
            Objects objects(dc);
            test.draw(dc, objects);
        }));
        metafiles.push_back(metafile.Bytes());
    }
    constexpr uint16_t kValues[] = {0, 1, 2, 3, 0xFF, 0x7FFF, 0x8000, 0xFFFF};
    // The fixed seed gives the same damage in every run, so a round that fails can be run again.
    std::mt19937 random(11);
    const auto below = [&random](size_t limit) { return random() % limit; };
    const Canvas canvas(40, 40);
    const int32_t before = HandleCount();
    for (int round = 0; round < 20000; ++round) {
        std::vector<uint8_t> bytes = metafiles[below(metafiles.size())];
        for (size_t changes = 1 + below(4); changes > 0; --changes) {
            // Picks a word from 9 on, so the header stays whole and the bytes are accepted as a
            // metafile; the damage falls on the records.
            const size_t word = 9 + below(bytes.size() / 2 - 9);
            // About half of the values are limits, where signs and sums go wrong most easily; the
            // rest are random. Both sides are uint16_t, so two bytes are copied.
            const auto value = below(2) ? kValues[below(std::size(kValues))] : uint16_t(random());
            std::memcpy(bytes.data() + 2 * word, &value, sizeof value);
        }
        const OwnedMetafile metafile(bytes);
        ASSERT_EQ(SaveDC(canvas.dc), 1) << round;
        PlayMetaFile(canvas.dc, metafile);
        // State 1 must still be there: a damaged record may not use up the state that the caller
        // saved.
        ASSERT_EQ(RestoreDC(canvas.dc, 1), 1) << round;
        // The one more is the metafile of this round; a brush or bitmap left behind by the player
        // would add to it.
        ASSERT_EQ(HandleCount(), before + 1) << round;
    }
}

} // namespace
