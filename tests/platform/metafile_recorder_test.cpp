// What metafile contexts write: the bytes of each form of record, and which calls write none.
#include "selected_font.h"
#include "temporary_folder.h"
#include "test_fonts.h"

#include <gtest/gtest.h>

#include <climits>
#include <csignal>
#include <sys/resource.h>
#include <unistd.h>
#include <vector>

namespace
{

using Words = std::vector<uint16_t>;

// The words of a metafile that is deleted at once.
Words TakeWords(HMETAFILE metafile)
{
    // The call without a buffer gives the size in bytes, and half of that is the number of 16-bit
    // words to make room for.
    Words words(GetMetaFileBitsEx(metafile, 0, nullptr) / 2);
    GetMetaFileBitsEx(metafile, uint32_t(words.size() * 2), words.data());
    DeleteMetaFile(metafile);
    return words;
}

// Records begin after these nine words, which are 18 bytes in a file.
constexpr size_t kHeaderWords = 9;

// The records of a drawing without the end record.
template <class Draw> Words Record(Draw&& draw)
{
    // Without a file name the metafile is kept in memory, so its bytes can be taken as soon as it
    // is closed.
    const HDC dc = CreateMetaFileA(nullptr);
    draw(dc);
    Words words = TakeWords(CloseMetaFile(dc));
    // Anything shorter than a header and an end record has nothing to cut out, and the iterators
    // below would leave the vector.
    if (words.size() < kHeaderWords + 3) return {};
    // The end record is its own size of three words, low word first, and function 0. It is checked
    // here once for all drawings, so the expected records leave it out.
    EXPECT_EQ(Words(words.end() - 3, words.end()), Words({3, 0, 0}));
    return {words.begin() + kHeaderWords, words.end() - 3};
}

// The third point lies beyond 16 bits on both axes and is expected as 0x7FFF and 0x8000, the
// nearest values a record can hold.
constexpr POINT kPoints[] = {{1, 2}, {3, -4}, {40000, -40000}, {7, 8}};
// The counts add up to the four points above. PolyPolygon writes the number of polygons, then the
// counts, then the points: 3 + 1 + 2 + 8 = 14 words.
constexpr int kCounts[] = {1, 3};
constexpr RECT kBox = {5, 6, 7, 8};
constexpr int32_t kAdvances[] = {9, 10, 11};

// This is -4 as a 16-bit two's complement word, the way coordinates below 0 are stored.
constexpr uint16_t kMinusFour = 0xFFFC;

// The arguments of all calls differ, so that none can be mistaken for another.
const struct {
    const char* name;
    void (*draw)(HDC dc);
    // What is expected between header and end record. A record is its size in words (low word,
    // high word), its function, and then the arguments, as a rule last one first: Rectangle with
    // 1, 2, 3, 4 gives 3 + 4 = 7 words that end in 4, 3, 2, 1. Points of polygons keep their
    // order.
    Words records;
} kRecordings[] = {
    {"nothing", [](HDC) {}, {}},
    {"rectangle", [](HDC dc) { Rectangle(dc, 1, 2, 3, 4); }, {7, 0, 0x041B, 4, 3, 2, 1}},
    {"no arguments, and one below 0",
     [](HDC dc) {
         SaveDC(dc);
         // The argument -1 is written as 0xFFFF, while SaveDC has no arguments and is the bare
         // three words.
         RestoreDC(dc, -1);
     },
     {3, 0, 0x001E, 4, 0, 0x0127, 0xFFFF}},
    {"arc",
     [](HDC dc) { Arc(dc, 1, 2, 3, 4, 5, 6, INT_MAX, INT_MIN); },
     {11, 0, 0x0817, 0x8000, 0x7FFF, 6, 5, 4, 3, 2, 1}},
    {"colours",
     [](HDC dc) {
         // A colour takes two words, the low one first, and its top byte is kept: 0x02345678
         // becomes 0x5678, 0x0234.
         SetBkColor(dc, 0x02345678);
         SetPixel(dc, 1, 2, 0x89ABCD);
         // The raster operation is split like a colour and comes before the size and the place,
         // which are again written backwards.
         PatBlt(dc, 1, 2, 3, 4, PATCOPY);
     },
     {5, 0, 0x0201, 0x5678, 0x0234, 7,      0, 0x041F, 0xABCD, 0x0089, 2,
      1, 9, 0,      0x061D, 0x0021, 0x00F0, 4, 3,      2,      1}},
    {"polygon, beyond 16 bits",
     [](HDC dc) { Polygon(dc, kPoints, 4); },
     {12, 0, 0x0324, 4, 1, 2, 3, kMinusFour, 0x7FFF, 0x8000, 7, 8}},
    {"polygons",
     [](HDC dc) { PolyPolygon(dc, kPoints, kCounts, 2); },
     {14, 0, 0x0538, 2, 1, 3, 1, 2, 3, kMinusFour, 0x7FFF, 0x8000, 7, 8}},
    {"plain text",
     [](HDC dc) { ExtTextOutA(dc, 1, 2, 0, &kBox, "abc", 3, nullptr); },
     {9, 0, 0x0A32, 2, 1, 3, 0, 'a' | 'b' << 8, 'c'}},
    {"text in a box with advances",
     [](HDC dc) { ExtTextOutA(dc, 1, 2, ETO_CLIPPED, &kBox, "abc", 3, kAdvances); },
     {16, 0, 0x0A32, 2, 1, 3, 4, 5, 6, 7, 8, 'a' | 'b' << 8, 'c', 9, 10, 11}},
    {"comment",
     [](HDC dc) { Escape(dc, MFCOMMENT, 3, "xyz", nullptr); },
     {7, 0, 0x0626, 15, 3, 'x' | 'y' << 8, 'z'}},
    {"objects: made once, selected, deleted, and their place used again",
     [](HDC dc) {
         // The width of 70000 does not fit a word and is expected as 0x7FFF.
         const LOGPEN pen{PS_DOT, {70000, 3}, 0x123456};
         const LOGBRUSH hatch{BS_HATCHED, 0x345678, 5};
         const HPEN dotted = CreatePenIndirect(&pen);
         const HBRUSH hatched = CreateBrushIndirect(&hatch), unseen = CreateSolidBrush(0);
         // Creating the pen wrote nothing. Its first selection writes two records, one that makes
         // it in place 0 and one that selects that place.
         SelectObject(dc, dotted);
         // Stock objects have no number of their own in a metafile, so this one is made like any
         // other and gets place 1.
         SelectObject(dc, GetStockObject(NULL_PEN));
         // The pen is already in place 0, so a select record of four words is enough.
         SelectObject(dc, dotted);
         SelectObject(dc, GetStockObject(NULL_PEN));
         // Another pen is selected by now, so the deletion succeeds, and it writes a delete record
         // that frees place 0.
         EXPECT_EQ(DeleteObject(dotted), 1);
         // This brush was never selected and so has no place. Deleting it leaves no trace in the
         // records.
         EXPECT_EQ(DeleteObject(unseen), 1);
         // The brush takes place 0, which the dotted pen left free, rather than place 2.
         SelectObject(dc, hatched);
         EXPECT_EQ(DeleteObject(hatched), 0) << "it is selected";
         // Places 0 and 1 are taken by the hatched brush and the empty pen, so this brush gets
         // place 2.
         SelectObject(dc, GetStockObject(NULL_BRUSH));
         // Now that it is no longer selected, the brush can go, and its delete record names place
         // 0.
         EXPECT_EQ(DeleteObject(hatched), 1);
     },
     {8, 0, 0x02FA, 2, 0x7FFF, 3,      0x3456, 0x0012, 4, 0,      0x012D, 0, // dotted
      8, 0, 0x02FA, 5, 0,      0,      0,      0,      4, 0,      0x012D, 1, // no pen
      4, 0, 0x012D, 0, 4,      0,      0x012D, 1,      4, 0,      0x01F0, 0, //
      7, 0, 0x02FC, 2, 0x5678, 0x0034, 5,      4,      0, 0x012D, 0,         // hatched
      7, 0, 0x02FC, 1, 0,      0,      0,      4,      0, 0x012D, 2,         // no brush
      4, 0, 0x01F0, 0}},
    {"font",
     [](HDC dc) {
         LOGFONTA record = FontRecord("Face", -12);
         record.lfWeight = FW_BOLD;
         record.lfItalic = 1;
         // Single bytes share words, the earlier field in the low half. The character set 2
         // follows the strikeout byte and so appears as 0x0200, and the pitch and family 0x22
         // follow the quality as 0x2200.
         record.lfCharSet = SYMBOL_CHARSET;
         record.lfPitchAndFamily = 0x22;
         const HFONT font = CreateFontIndirectA(&record);
         SelectObject(dc, font);
         // The stock font is written out in full as well and takes place 1. It also frees the
         // first font from being selected, so that the deletion below writes its record for place
         // 0.
         SelectObject(dc, GetStockObject(SYSTEM_FONT));
         DeleteObject(font);
     },
     {15,
      0,
      0x02FB,
      0xFFF4,
      0,
      0,
      0,
      700,
      1,
      0x0200,
      0,
      0x2200,
      'F' | 'a' << 8,
      'c' | 'e' << 8,
      0,
      4,
      0,
      0x012D,
      0, //
      18,
      0,
      0x02FB,
      16,
      0, // of their natural width, which follows the face
      0,
      0,
      700,
      0,
      0,
      0,
      0x2200,
      'S' | 'y' << 8,
      's' | 't' << 8,
      'e' | 'm' << 8,
      0,
      7,
      0xFFF8,
      4,
      0,
      0x012D,
      1,
      4,
      0,
      0x01F0,
      0}},
};

TEST(MetafileRecorder, WritesEachFormOfRecord)
{
    for (const auto& test : kRecordings) {
        EXPECT_EQ(Record(test.draw), test.records) << test.name;
    }
}

// Other programs compare what is recorded with another font.
TEST(MetafileRecorder, KeepsOnlyWidthsThatAreNotNatural)
{
    // Widths up to 8 away from 441 are expected as 0, which stands for the natural width. 451 is
    // 10 away and is kept, as is 300.
    for (const auto& [width, recorded] :
         {std::pair{441, 0}, {449, 0}, {433, 0}, {451, 451}, {300, 300}}) {
        LOGFONTA record = FontRecord("Arial", -1000);
        record.lfWidth = width;
        const HFONT font = CreateFontIndirectA(&record);
        const Words words = Record([font](HDC dc) { SelectObject(dc, font); });
        DeleteObject(font);
        // Word 4 is the width, after size, function and height. Shorter records must stop the test
        // before it is read.
        ASSERT_GT(words.size(), 4u);
        EXPECT_EQ(int16_t(words[4]), recorded) << width;
    }
}

// A bitmap of 2 x 2 pixels: the lower row black, the upper white and red.
HBITMAP MakeSmallBitmap()
{
    // Rows run from the top, and each pixel is blue, green, red, so 0, 0, 0xFF is red. A row of
    // two pixels is six bytes, which is even and needs no filling up.
    constexpr uint8_t kRows[] = {0xFF, 0xFF, 0xFF, 0, 0, 0xFF, 0, 0, 0, 0, 0, 0};
    return CreateBitmap(2, 2, 1, 24, kRows);
}

// The same picture as a DIB of 28 words: 20 of header and 8 of pixels. Its rows run from the
// bottom, so the black one comes first, and each is filled up from six bytes to eight, which gives
// the image size of 16.
const Words kSmallDib = {40, 0, 2, 0, 2, 0, 1, 24, 0, 0, 16,     0,      0,      0,
                         0,  0, 0, 0, 0, 0, 0, 0,  0, 0, 0xFFFF, 0x00FF, 0xFF00, 0};

// The first list is taken by value, so it can be a braced list and can grow in place.
Words Join(Words first, const Words& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

TEST(MetafileRecorder, WritesBitmapsAsDibs)
{
    const HBITMAP bitmap = MakeSmallBitmap();
    // A pattern brush carries the handle of its bitmap in the field that holds the hatch of other
    // brushes.
    const LOGBRUSH pattern{BS_PATTERN, 0, HandleValue(bitmap)};
    const HBRUSH brush = CreateBrushIndirect(&pattern);
    // The record has 3 + 2 + 28 = 33 words, and the select record follows. The brush outlives the
    // recording, so no delete record is expected.
    const Words brushRecord = Record([brush](HDC dc) { SelectObject(dc, brush); });
    EXPECT_EQ(brushRecord, Join(Join({33, 0, 0x0142, 5, 0}, kSmallDib), {4, 0, 0x012D, 0}));
    DeleteObject(brush);

    const HDC source = CreateCompatibleDC(nullptr);
    SelectObject(source, bitmap);
    // Rows -3 to 1 and columns 0 to 3 are asked for, which include the whole 2 x 2 bitmap. So the
    // image is complete, while the source place and size are written as given, with -3 as 0xFFFD.
    const Words blit = Record([source](HDC dc) { BitBlt(dc, 1, 2, 4, 5, source, 0, -3, SRCAND); });
    // The image is cut to the part that is read; its rows count from the top.
    EXPECT_EQ(blit, Join({41, 0, 0x0B41, 0x00C6, 0x0088, 5, 4, 0xFFFD, 0, 5, 4, 2, 1}, kSmallDib));
    // The context goes before the bitmap, which is still selected into it.
    DeleteDC(source);
    DeleteObject(bitmap);

    const Words stretched = Record([](HDC dc) {
        // The expected words serve as input too: the header is at their start and the rows follow
        // it 20 words later.
        const auto* info = reinterpret_cast<const BITMAPINFO*>(kSmallDib.data());
        const auto* rows = kSmallDib.data() + sizeof(BITMAPINFOHEADER) / 2;
        // The part asked for starts at 5, 6, outside the 2 x 2 image, yet the DIB is expected
        // whole and the numbers unchanged.
        StretchDIBits(dc, 1, 2, 3, 4, 5, 6, 7, 8, rows, info, DIB_RGB_COLORS, SRCCOPY);
    });
    EXPECT_EQ(stretched,
              Join({42, 0, 0x0F43, 0x0020, 0x00CC, 0, 8, 7, 6, 5, 4, 3, 2, 1}, kSmallDib));
}

TEST(MetafileRecorder, FillsTheHeaderInAtTheEnd)
{
    const HDC empty = CreateMetaFileA(nullptr);
    // Nine words of header and three of end record make the length of 12. With nothing drawn, the
    // end record is also the largest, so that field is 3.
    EXPECT_EQ(TakeWords(CloseMetaFile(empty)), Words({1, 9, 0x300, 12, 0, 0, 3, 0, 0, 3, 0, 0}));

    const HDC dc = CreateMetaFileA(nullptr);
    for (int i = 0; i < 5; ++i) { // two objects at once: this brush and the one before
        const HBRUSH brush = CreateSolidBrush(uint32_t(i));
        // SelectObject hands back the brush before, which is deleted only after the new one has
        // been made. So five brushes never need more than two places.
        DeleteObject(SelectObject(dc, brush));
    }
    Rectangle(dc, 1, 2, 3, 4);
    // Eight arguments make this 11 words, more than the 7 of a brush or a rectangle.
    Arc(dc, 1, 2, 3, 4, 5, 6, 7, 8);
    const HGDIOBJ last = SelectObject(dc, GetStockObject(WHITE_BRUSH));
    const Words words = TakeWords(CloseMetaFile(dc));
    // The length is a double word, low half first, and counts the header as well.
    EXPECT_EQ(words[3] | words[4] << 16, int(words.size()));
    EXPECT_EQ(words[5], 2) << "most objects at once";
    EXPECT_EQ(words[6], 11) << "the largest record";
    DeleteObject(last);
}

TEST(MetafileRecorder, CallsWithoutARecordFail)
{
    const HRGN region = CreateRectRgn(0, 0, 5, 5);
    const HBITMAP bitmap = MakeSmallBitmap();
    const auto brush = static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH));
    // A record holds the number of points in a signed word, which ends at 32767.
    std::vector<POINT> many(40000);
    const Words records = Record([&](HDC dc) {
        EXPECT_EQ(PolyBezier(dc, kPoints, 4), 0);
        EXPECT_EQ(Polygon(dc, many.data(), int(many.size())), 0) << "more than a record counts";
        EXPECT_EQ(BeginPath(dc), 0);
        EXPECT_EQ(EndPath(dc), 0);
        EXPECT_EQ(StrokeAndFillPath(dc), 0);
        EXPECT_EQ(FillRgn(dc, region, brush), 0);
        EXPECT_EQ(SelectClipRgn(dc, region), 0);
        EXPECT_EQ(FillRect(dc, &kBox, brush), 0);
        EXPECT_EQ(InvertRect(dc, &kBox), 0);
        EXPECT_EQ(ScrollDC(dc, 1, 1, nullptr, nullptr, nullptr, nullptr), 0);
        EXPECT_EQ(SetTextCharacterExtra(dc, 2), 0);
        EXPECT_EQ(SetBrushOrgEx(dc, 1, 1, nullptr), 0);
        EXPECT_EQ(OffsetWindowOrgEx(dc, 1, 1, nullptr), 0);
        EXPECT_EQ(ScaleWindowExtEx(dc, 2, 1, 2, 1, nullptr), 0);
        EXPECT_EQ(Escape(dc, BEGIN_PATH, 0, nullptr, nullptr), 0);
        // Pens, brushes and fonts can be selected while recording; a bitmap or a region gives null
        // and leaves no record.
        EXPECT_EQ(SelectObject(dc, bitmap), nullptr);
        EXPECT_EQ(SelectObject(dc, region), nullptr);
        EXPECT_EQ(SelectPalette(dc, static_cast<HPALETTE>(GetStockObject(DEFAULT_PALETTE)), 0),
                  nullptr);
        // A metafile context has no pixels, so it can neither be a source here nor answer GetPixel
        // below.
        EXPECT_EQ(BitBlt(dc, 0, 0, 1, 1, dc, 0, 0, SRCCOPY), 0);
        EXPECT_EQ(GetPixel(dc, 0, 0), CLR_INVALID);
        EXPECT_EQ(CreateCompatibleDC(dc), nullptr);
        EXPECT_EQ(GetDeviceCaps(dc, TECHNOLOGY), DT_METAFILE);
        EXPECT_EQ(GetDeviceCaps(dc, LOGPIXELSX), 0);
    });
    // The failed calls must also have left nothing half written.
    EXPECT_EQ(records, Words());
    DeleteObject(region);
    DeleteObject(bitmap);
}

// The library measures on a metafile context while it records.
TEST(MetafileRecorder, MeasuresLikeAMemoryContext)
{
    const HDC metafile = CreateMetaFileA(nullptr), memory = CreateCompatibleDC(nullptr);
    const SelectedFont recorded(metafile, FontRecord(kBoxFont, -8));
    const SelectedFont measured(memory, FontRecord(kBoxFont, -8));
    TEXTMETRICA metrics[2];
    SIZE sizes[2];
    POINT positions[2], mapped[2];
    char faces[2][32];
    for (int i = 0; i < 2; ++i) {
        const HDC dc = i == 0 ? metafile : memory;
        EXPECT_EQ(SetROP2(dc, R2_NOT), R2_COPYPEN);
        EXPECT_EQ(GetROP2(dc), R2_NOT);
        // With this alignment text starts at the current position, ignores the 0, 0 it is given,
        // and moves the position on by its width.
        EXPECT_EQ(SetTextAlign(dc, TA_UPDATECP), 0);
        EXPECT_EQ(MoveToEx(dc, 5, 6, nullptr), 1);
        EXPECT_EQ(ExtTextOutA(dc, 0, 0, 0, nullptr, "Ago", 3, nullptr), 1);
        EXPECT_EQ(GetCurrentPositionEx(dc, &positions[i]), 1);
        EXPECT_GT(GetTextMetricsA(dc, &metrics[i]), 0);
        EXPECT_GT(GetTextExtentPointA(dc, "Ago", 3, &sizes[i]), 0);
        EXPECT_GT(GetTextFaceA(dc, sizeof faces[i], faces[i]), 0);
        mapped[i] = {70, 80};
        EXPECT_EQ(LPtoDP(dc, &mapped[i], 1), 1);
        // Written down, but what is measured stays in pixels.
        if (i == 0) {
            // This comes after the measuring above, so that both contexts are compared under the
            // same mapping.
            EXPECT_EQ(SetMapMode(dc, MM_ANISOTROPIC), MM_TEXT);
            EXPECT_EQ(SetWindowExtEx(dc, 100, 100, nullptr), 1);
            SIZE size;
            GetTextExtentPointA(dc, "Ago", 3, &size);
            EXPECT_EQ(size.cx, sizes[0].cx);
        }
    }
    // The position on the metafile is checked against the width from the memory context: text from
    // 5 must end at 5 plus that width.
    EXPECT_EQ(positions[0].x, 5 + sizes[1].cx);
    EXPECT_EQ(positions[0].x, positions[1].x);
    EXPECT_EQ(mapped[0].x, 70);
    EXPECT_EQ(metrics[0].tmAscent, metrics[1].tmAscent);
    EXPECT_EQ(metrics[0].tmAveCharWidth, metrics[1].tmAveCharWidth);
    // Fonts are measured at 96 dots per inch although GetDeviceCaps gives 0 for a metafile
    // context.
    EXPECT_EQ(metrics[0].tmDigitizedAspectX, 96);
    EXPECT_STREQ(faces[0], faces[1]);
    DeleteDC(memory);
    DeleteDC(metafile);
}

TEST(MetafileRecorder, GivesUpWhatNobodyCouldPlay)
{
    const HDC dc = CreateMetaFileA(nullptr);
    const std::vector<char> comment(INT16_MAX);
    const int32_t code = MFCOMMENT;
    const auto hasRoom = [&] { return Escape(dc, QUERYESCSUPPORT, sizeof code, &code, nullptr); };
    int comments = 0;
    // The query turns 0 once the recorder has given up. The bound of 10000 ends the loop even if
    // that never happens.
    while (hasRoom() && comments < 10000)
        comments += Escape(dc, MFCOMMENT, INT16_MAX, comment.data(), nullptr);
    // A comment of 32767 bytes takes about 32 KiB with its record, so 4096 of them are about 128
    // MiB.
    EXPECT_NEAR(comments, 4096, 2);
    EXPECT_EQ(Rectangle(dc, 1, 2, 3, 4), 0);
    // What was recorded before the limit is given up too, so closing yields no metafile at all.
    EXPECT_EQ(CloseMetaFile(dc), nullptr);
}

TEST(MetafileRecorder, WritesFiles)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path("drawing.wmf");
    const int32_t before = HandleCount();
    const HDC dc = CreateMetaFileA(path.c_str());
    Rectangle(dc, 1, 2, 3, 4);
    const HMETAFILE metafile = CloseMetaFile(dc);
    // The first call ended the context, so its handle is no longer valid.
    EXPECT_EQ(CloseMetaFile(dc), nullptr);
    const std::string file = ReadWholeFile(path);
    std::string bytes(GetMetaFileBitsEx(metafile, 0, nullptr), 0);
    EXPECT_EQ(GetMetaFileBitsEx(metafile, uint32_t(bytes.size()), bytes.data()), bytes.size());
    EXPECT_EQ(file, bytes);
    // Header, one rectangle of seven words, and the end record, in bytes.
    EXPECT_EQ(file.size(), 18u + 14 + 6);
    EXPECT_EQ(file[0], 1) << "which other programs know metafiles by";
    DeleteMetaFile(metafile);

    for (const char* nowhere : {"", "/no/such/folder/drawing.wmf"}) {
        const HDC lost = CreateMetaFileA(nowhere);
        // A path that cannot be written does not disturb the drawing. The failure shows when the
        // metafile is closed.
        EXPECT_EQ(Rectangle(lost, 1, 2, 3, 4), 1);
        EXPECT_EQ(CloseMetaFile(lost), nullptr);
    }
    // The failed recordings must not leave handles behind either.
    EXPECT_EQ(HandleCount(), before);
}

TEST(MetafileRecorder, AFullDiskLeavesTheOldFileWhole)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path("drawing.wmf"), link = folder.Path("link.wmf");
    const std::string newPath = folder.Path("new.wmf");
    std::filesystem::create_symlink(path, link);
    // Tells whether the file was written: a failed CloseMetaFile gives null, for which this
    // expects DeleteMetaFile to return 0.
    const auto writeTo = [](const std::string& target) {
        const HDC dc = CreateMetaFileA(target.c_str());
        Rectangle(dc, 1, 2, 3, 4);
        return DeleteMetaFile(CloseMetaFile(dc)) != 0;
    };
    WriteWholeFile(path, "a picture that nobody has elsewhere");
    std::filesystem::permissions(path, std::filesystem::perms(0640));

    const auto writeOnFullDisk = [&] {
        // Writing past the limit would otherwise end the process with this signal. Ignored, it
        // makes the write itself fail.
        signal(SIGXFSZ, SIG_IGN);
        // Twenty bytes have room for the header of 18 but not for the whole file of 38, so writing
        // fails partway.
        const rlimit limit = {20, 20};
        setrlimit(RLIMIT_FSIZE, &limit);
        // The exit code is 0 only if both writes fail, the one over an old file and the one to a
        // new name.
        _exit(writeTo(path) || writeTo(newPath));
    };
    // The limit cannot be raised again, so it is set in a child process that ends with it.
    EXPECT_EXIT(writeOnFullDisk(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(ReadWholeFile(path), "a picture that nobody has elsewhere");

    // Writing through the link must replace the contents of its target, keep the target's
    // permissions and leave the link a link.
    EXPECT_TRUE(writeTo(link));
    EXPECT_EQ(ReadWholeFile(path).size(), 18u + 14 + 6);
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0640));
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    // The drawing and the link are left, so the failed writes left neither new.wmf nor a temporary
    // file.
    EXPECT_EQ(folder.CountFiles(), 2u);
}

} // namespace
