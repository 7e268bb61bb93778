// Device-independent bitmaps: every form shows the same picture, damaged ones are refused.
#include "canvas.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <vector>

namespace
{

using Bytes = std::vector<uint8_t>;

// Each word goes out lowest byte first, the order a bitmap header uses whatever the host's own
// order is. That lets one word stand for two neighbouring 16-bit fields.
void Append(Bytes& bytes, std::initializer_list<uint32_t> words)
{
    for (const uint32_t word : words) {
        for (int shift = 0; shift < 32; shift += 8) {
            bytes.push_back(uint8_t(word >> shift));
        }
    }
}

// Builds the 40-byte header alone; colour tables and masks are added by With. A negative height,
// which means that the top row is stored first, survives the cast to unsigned as the same 32 bits.
Bytes Header(int width, int height, int bits, uint32_t compression = BI_RGB, uint32_t size = 0,
             uint32_t colors = 0)
{
    Bytes header;
    // The fourth word packs two fields: one plane in the low half and the bits per pixel in the
    // high half, so 24 bits give 0x00180001.
    Append(header, {40, uint32_t(width), uint32_t(height), 1 | uint32_t(bits) << 16, compression,
                    size, 0, 0, colors, 0});
    return header;
}

// The first part is taken by value, so the caller's own bytes stay as they are.
Bytes Join(Bytes first, const Bytes& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// These are colours as the bitmap stores them, 0xRRGGBB with blue in the lowest byte. A COLORREF
// has red lowest, so they can't be swapped for RGB() values.
constexpr uint32_t kBlue = 0x0000FF, kGreen = 0x00FF00, kRed = 0xFF0000, kWhite = 0xFFFFFF;

// Header with colours, and rows apart, as the calls take them.
struct Dib {
    // Shown when a check fails, but also compared in EveryFormShowsTheSamePicture, where "1 bit"
    // selects another expected picture. Renaming that form breaks the test.
    const char* name;
    // The info bytes are the header followed directly by its colours or masks. They stay apart
    // from the rows because StretchDIBits takes two pointers; the brush test joins them into one
    // packed block.
    Bytes info, rows;
};

Bytes With(Bytes info, std::initializer_list<uint32_t> words)
{
    Append(info, words);
    return info;
}

// Red and green above blue and white, in every form there is.
std::vector<Dib> AllForms()
{
    const std::initializer_list<uint32_t> colors = {kRed, kGreen, kBlue, kWhite};
    // The 12-byte header has 16-bit fields for width 2, height 2, one plane and 4 bits. Its
    // colours take three bytes each, blue first, so 0, 0, 255 is red.
    Bytes core = {12, 0, 0, 0, 2, 0, 2, 0, 1, 0, 4, 0, 0, 0, 255, 0, 255, 0, 255, 0, 0};
    // This header has no field for a colour count, so 4 bits need all 16 entries. Filling with 255
    // also makes entry 3 the white that the picture uses.
    core.resize(12 + 16 * 3, 255);
    // Rows are stored bottom first unless the height is negative, and padded to four bytes. With
    // the shared colours, 0x23 is therefore the lower row, blue and white, and 0x01 the upper one,
    // red and green. In the run forms a count and a value make a run, 0 0 ends a row and 0 1 ends
    // the picture. The run of 9 in a row 2 wide must be cut at its end, while four literal pixels
    // without a row end go on into the next row.
    return {
        {"1 bit", With(Header(2, -1, 1), {kGreen, kRed}), {0x80, 0, 0, 0}},
        {"4 bits", With(Header(2, 2, 4, BI_RGB, 0, 4), colors), {0x23, 0, 0, 0, 0x01, 0, 0, 0}},
        {"4 bits, old header", core, {0x23, 0, 0, 0, 0x01, 0, 0, 0}},
        {"8 bits", With(Header(2, 2, 8, BI_RGB, 0, 4), colors), {2, 3, 0, 0, 0, 1, 0, 0}},
        {"top row first", With(Header(2, -2, 8, BI_RGB, 0, 4), colors), {0, 1, 0, 0, 2, 3, 0, 0}},
        {"16 bits", Header(2, 2, 16), {0x1F, 0, 0xFF, 0x7F, 0, 0x7C, 0xE0, 3}},
        {"16 bits, 6 of them green",
         With(Header(2, 2, 16, BI_BITFIELDS), {0xF800, 0x07E0, 0x001F}),
         {0x1F, 0, 0xFF, 0xFF, 0, 0xF8, 0xE0, 7}},
        {"24 bits", Header(2, 2, 24), {255, 0, 0, 255, 255, 255, 0, 0, 0, 0, 255, 0, 255, 0, 0, 0}},
        {"32 bits", Header(2, 2, 32), With({}, {kBlue, 0xFF000000 | kWhite, kRed, kGreen})},
        {"32 bits, red lowest",
         With(Header(2, 2, 32, BI_BITFIELDS), {0x0000FF, 0x00FF00, 0xFF0000}),
         With({}, {kRed, kWhite, kBlue, kGreen})},
        {"8 bits, runs",
         With(Header(2, 2, 8, BI_RLE8, 10, 4), colors),
         {1, 2, 9, 3, 0, 0, 1, 0, 1, 1}},
        {"4 bits, runs",
         With(Header(2, 2, 4, BI_RLE4, 12, 4), colors),
         {2, 0x23, 0, 0, 0, 3, 0x01, 0x10, 0, 1, 0, 0}},
        {"8 bits, rows without ends",
         With(Header(2, 2, 8, BI_RLE8, 8, 4), colors),
         {0, 4, 2, 3, 0, 1, 0, 1}},
        {"4 bits, rows without ends",
         With(Header(2, 2, 4, BI_RLE4, 6, 4), colors),
         {0, 4, 0x23, 0x01, 0, 1}},
    };
}

// Source and destination get the same size, so nothing is scaled. The result is what StretchDIBits
// returns, which these tests expect to be the number of rows, or 0 for a refused bitmap.
int Stretch(HDC dc, const Dib& dib, int width, int height)
{
    return StretchDIBits(dc, 0, 0, width, height, 0, 0, width, height, dib.rows.data(),
                         reinterpret_cast<const BITMAPINFO*>(dib.info.data()), DIB_RGB_COLORS,
                         SRCCOPY);
}

TEST(Dib, EveryFormShowsTheSamePicture)
{
    for (const Dib& dib : AllForms()) {
        // The canvas is one column wider than the picture, so a pixel written past the end of a
        // row would show in the third column.
        Canvas canvas(3, 2);
        // The 1-bit form has a single row, yet two are asked for and the answer is still 2.
        EXPECT_EQ(Stretch(canvas.dc, dib, 2, 2), 2) << dib.name;
        const char* expected = "rg.\nb..\n";
        // The missing second row of that form leaves the canvas as it was, white.
        if (!std::strcmp(dib.name, "1 bit")) expected = "rg.\n...\n";
        EXPECT_EQ(canvas.Picture(), expected) << dib.name;
    }
}

// Plain stretches, moves, and runs that go beyond the row; what no run reaches is black.
TEST(Dib, RunLengthsStayWithinThePicture)
{
    const std::initializer_list<uint32_t> colors = {kWhite, kRed, kGreen, kBlue};
    // With white, red, green and blue as 0 to 3, the bottom row is the literals 1 2 3 and then a
    // run of 200 cut to the two pixels left: rgbrr. After the row end, 0 2 1 1 moves one right and
    // one up, skipping the middle row, and two blue pixels follow at column 1 of the top row. The
    // last pair, 9 9, lies behind the end mark and must not be drawn.
    const Dib eight{"",
                    With(Header(5, 3, 8, BI_RLE8, 20, 4), colors),
                    {0, 3, 1, 2, 3, 0, 200, 1, 0, 0, 0, 2, 1, 1, 2, 3, 0, 1, 9, 9}};
    // Five literal pixels need three bytes and a fourth as padding to an even count. The run 3
    // 0x12 alternates its two halves, giving red, green, red. The move 0 2 0 1 goes straight up
    // from column 3, so the run of 9 fills only columns 3 and 4.
    const Dib four{"",
                   With(Header(5, 3, 4, BI_RLE4, 18, 4), colors),
                   {0, 5, 0x12, 0x30, 0x10, 0, 0, 0, 3, 0x12, 0, 2, 0, 1, 9, 0x33, 0, 1}};
    Canvas canvas(5, 3);
    EXPECT_EQ(Stretch(canvas.dc, eight, 5, 3), 3);
    EXPECT_EQ(canvas.Picture(), "#bb##\n#####\nrgbrr\n");
    // Drawn over the first picture on purpose: its blue pixels in the top row must turn black,
    // which shows that skipped pixels are painted and not left alone.
    EXPECT_EQ(Stretch(canvas.dc, four, 5, 3), 3);
    EXPECT_EQ(canvas.Picture(), "###bb\nrgr##\nrgb.r\n");
}

TEST(Dib, RefusesDamagedHeaders)
{
    // Each case overwrites one 32-bit word of a sound header: offset 0 is its size, 4 the width, 8
    // the height, 12 planes and bits together, 16 the compression. So 0x20001 means one plane of 2
    // bits. The height 0x80000000 is the one negative value that has no positive counterpart in 32
    // bits.
    constexpr struct {
        const char* what;
        size_t offset;
        uint32_t value;
    } kCases[] = {
        {"header size", 0, 39},
        {"width 0", 4, 0},
        {"width below 0", 4, 0x80000000},
        {"height 0", 8, 0},
        {"height without a positive", 8, 0x80000000},
        {"too many bytes", 8, 0x7FFFFFFF},
        {"2 bits", 12, 0x20001},
        {"unknown compression", 16, 4},
        {"runs of 24 bits", 16, BI_RLE8},
        {"masks for 24 bits", 16, BI_BITFIELDS},
    };
    // Two pixels of three bytes are padded to 8, so 16 bytes hold both rows. Only the altered word
    // can be the reason for a refusal.
    const Dib sound{"", Header(2, 2, 24), Bytes(16)};
    Canvas canvas(2, 2);
    for (const auto& test : kCases) {
        Dib dib = sound;
        std::memcpy(dib.info.data() + test.offset, &test.value, 4);
        EXPECT_EQ(Stretch(canvas.dc, dib, 2, 2), 0) << test.what;
    }
    // One bit can only select entries 0 and 1, so a count of three is refused even though the
    // three entries are there.
    EXPECT_EQ(Stretch(canvas.dc, {"", With(Header(2, 2, 1, 0, 0, 3), {0, 0, 0}), Bytes(8)}, 2, 2),
              0)
        << "more colours than pixel values";
    EXPECT_EQ(Stretch(canvas.dc, {"", With(Header(2, 2, 8, BI_RLE8, 0, 1), {0}), Bytes(8)}, 2, 2),
              0)
        << "runs without a size could go on for ever";
    // The header claims 400 million pixels while the runs have 8 bytes. The size must be weighed
    // against the data before memory is taken for it.
    const Dib huge{"", With(Header(20000, 20000, 8, BI_RLE8, 8, 1), {kRed}), Bytes(8)};
    EXPECT_EQ(Stretch(canvas.dc, huge, 2, 2), 0) << "a few bytes take no gigabyte";
    EXPECT_EQ(StretchDIBits(canvas.dc, 0, 0, 2, 2, 0, 0, 2, 2, nullptr, nullptr, 0, SRCCOPY), 0);
    // After all these refusals the canvas is still white, so no call painted anything before it
    // gave up.
    EXPECT_EQ(canvas.Picture(), "..\n..\n");
}

// Rows of every length, whole and every second pixel of them; no byte beyond the last one is read.
TEST(Dib, PixelsOfThreeBytesArriveOneByOne)
{
    constexpr int kRows = 4;
    // Each position has a colour of its own, so a pixel taken from the wrong place is noticed. Up
    // to x = 19 and y = 3 no byte overflows into the next: the red one reaches 0x10 + 19 * 5 =
    // 111.
    const auto colorAt = [](int x, int y) { return uint32_t(0x102030 + x * 0x050301 + y); };
    for (int width = 1; width <= 20; ++width) {
        for (const int direction : {1, -1}) {
            // Rows are rounded up to a multiple of four bytes: a width of 3 takes 9 and gets 12, a
            // width of 4 needs exactly 12.
            const size_t rowSize = size_t(width * 3 + 3) / 4 * 4;
            // There is no slack behind the last row. Where the width is a multiple of 4 there is
            // no padding either, so the last pixel ends on the last byte of the block.
            Bytes rows(rowSize * kRows);
            for (int i = 0; i < kRows * width; ++i) {
                const int x = i % width, y = i / width;
                // With a positive height the first stored row is the lowest, so stored row 0 gets
                // the colours of picture row 3.
                const uint32_t color = colorAt(x, direction < 0 ? y : kRows - 1 - y);
                // Copies the low three bytes, which on a little-endian host are blue, green and
                // red in the order of the format.
                std::memcpy(&rows[size_t(y) * rowSize + size_t(x) * 3], &color, 3);
            }
            const Bytes info = Header(width, direction * kRows, 24);
            for (const int step : {1, 2}) {
                Canvas canvas(width, kRows);
                // Rounded up, so that at step 2 an odd width asks for a column that isn't there: 5
                // wide shows 3 columns and names 6 source columns. The check below covers only the
                // columns whose source pixels all exist.
                const int shown = (width + step - 1) / step;
                StretchDIBits(canvas.dc, 0, 0, shown, kRows / step, 0, 0, shown * step, kRows,
                              rows.data(), reinterpret_cast<const BITMAPINFO*>(info.data()),
                              DIB_RGB_COLORS, SRCCOPY);
                for (int i = 0; i < kRows / step * (width / step); ++i) {
                    const int x = i % (width / step), y = i / (width / step);
                    // At step 2 each shown pixel is the second of its pair in both directions: x =
                    // 0 comes from source column 1, and x = 1 from column 3.
                    const uint32_t color = colorAt(x * step + step / 2, y * step + step / 2);
                    ASSERT_EQ(GetPixel(canvas.dc, x, y), RGB(color >> 16, color >> 8, color))
                        << width << " wide, pixel " << x << ", " << y << ", step " << step;
                }
            }
        }
    }
}

TEST(Dib, SourceRowsCountFromTheBottom)
{
    // Three rows of one pixel, each padded to four bytes, with the indices 0, 1 and 2 for red,
    // green and blue.
    const Bytes rows = {0, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0};
    for (const bool topDown : {false, true}) {
        const Bytes info =
            With(Header(1, topDown ? -3 : 3, 8, BI_RGB, 0, 3), {kRed, kGreen, kBlue});
        // Draws on a fresh canvas and returns its one column as text from top to bottom. A dot is
        // a pixel that the call left alone.
        const auto stretch = [&](int height, int sourceY, int sourceHeight) {
            Canvas canvas(1, 3);
            StretchDIBits(canvas.dc, 0, 0, 1, height, 0, sourceY, 1, sourceHeight, rows.data(),
                          reinterpret_cast<const BITMAPINFO*>(info.data()), 0, SRCCOPY);
            std::string picture = canvas.Picture();
            std::erase(picture, '\n');
            return picture;
        };
        EXPECT_EQ(stretch(3, 0, 3), topDown ? "rgb" : "bgr");
        // The source row counts from the row that is stored first. Rows 0 and 1 are red and green:
        // the lowest two of a bottom-up bitmap, with green above red, but the top two of a
        // top-down one.
        EXPECT_EQ(stretch(2, 0, 2), topDown ? "rg." : "gr.");
        // Row 2 is the last, so the second row asked for is missing. Its place stays white, above
        // the blue pixel when bottom-up and below it when top-down.
        EXPECT_EQ(stretch(2, 2, 2), topDown ? "b.." : ".b.");
        // A negative source height walks back from row 3 and turns the picture upside down.
        EXPECT_EQ(stretch(3, 3, -3), topDown ? "bgr" : "rgb");
    }
}

TEST(Dib, ColorsMayBePaletteIndices)
{
    LOGPALETTE* palette;
    // LOGPALETTE already has room for one entry of four bytes; the 8 more make room for the other
    // two.
    Bytes memory(sizeof(LOGPALETTE) + 8);
    palette = reinterpret_cast<LOGPALETTE*>(memory.data());
    palette->palVersion = 0x300;
    palette->palNumEntries = 3;
    const PALETTEENTRY entries[] = {{0, 0, 0, 0}, {255, 0, 0, 0}, {0, 0, 255, 0}};
    std::memcpy(palette->palPalEntry, entries, sizeof entries);
    const HPALETTE handle = CreatePalette(palette);
    Canvas canvas(4, 1);
    const HPALETTE old = SelectPalette(canvas.dc, handle, 0);
    EXPECT_EQ(old, GetStockObject(DEFAULT_PALETTE));
    // With DIB_PAL_COLORS the table holds 16-bit indices into the selected palette: here 2, 1, 99
    // and 0.
    const Bytes info = Join(Header(4, 1, 4, BI_RGB, 0, 4), {2, 0, 1, 0, 99, 0, 0, 0});
    // The pixels 0, 1, 2, 3 look up those indices and show blue, red, black and black, since 99
    // lies beyond the three palette entries. The literal's own final zero completes the row of
    // four bytes.
    StretchDIBits(canvas.dc, 0, 0, 4, 1, 0, 0, 4, 1, "\x01\x23\0",
                  reinterpret_cast<const BITMAPINFO*>(info.data()), DIB_PAL_COLORS, SRCCOPY);
    EXPECT_EQ(canvas.Picture(), "br##\n");
    // A 1 in the top byte makes the value a palette index, so this is entry 1, red.
    SetPixel(canvas.dc, 0, 0, 0x01000001);
    EXPECT_EQ(canvas.Picture(), "rr##\n");
    // A palette can't be deleted while it is selected. The old one has to go back into the context
    // first, and then the same call succeeds.
    EXPECT_EQ(DeleteObject(handle), 0);
    SelectPalette(canvas.dc, old, 0);
    EXPECT_EQ(DeleteObject(handle), 1);
}

// A packed bitmap in a memory block is a brush; its length is known, so nothing beyond is read.
TEST(Dib, DamagedPatternsAreRefusedOrPartOfAPicture)
{
    // A fixed seed gives the same damage in every run, so a failure can be repeated.
    std::mt19937 random(7);
    Canvas canvas(8, 8);
    const RECT all{0, 0, 8, 8};
    int made = 0;
    for (const Dib& form : AllForms()) {
        const Bytes sound = Join(form.info, form.rows);
        for (int round = 0; round < 400; ++round) {
            Bytes dib = sound;
            // Odd rounds cut the block to a random length, which may be 0 and is always shorter
            // than the sound one.
            if (round % 2 == 1) dib.resize(random() % dib.size());
            // Round 0 stays sound and round 1 is only cut; from round 2 on up to three bytes are
            // overwritten as well.
            for (size_t i = round < 2 ? 0 : random() % 4; i > 0 && !dib.empty(); --i) {
                dib[random() % dib.size()] = uint8_t(random());
            }
            const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, dib.size());
            if (!dib.empty()) std::memcpy(GlobalLock(block), dib.data(), dib.size());
            const LOGBRUSH record{BS_DIBPATTERN, DIB_RGB_COLORS, HandleValue(block)};
            const HBRUSH brush = CreateBrushIndirect(&record);
            // The block is freed before the brush paints, so the brush must not depend on that
            // memory any more.
            GlobalFree(block);
            // Only the sound block has to become a brush. For damaged ones either answer will do,
            // as long as creating and painting stay within the memory.
            EXPECT_TRUE(brush || round != 0) << form.name;
            if (!brush) continue;
            ++made;
            FillRect(canvas.dc, &all, brush);
            DeleteObject(brush);
        }
    }
    // The 14 sound forms alone give 14 brushes, so this makes sure that many damaged ones were
    // painted too.
    EXPECT_GT(made, 100);
}

TEST(Bitmaps, BytesComeBackAsTheyWereGiven)
{
    // Here rows are padded to two bytes and not to four, and rowBytes counts all planes together.
    // Nine pixels of 1 bit take 2 bytes in each of 4 planes, so 8; three pixels of 24 bits take 9,
    // so 10.
    constexpr struct {
        uint32_t planes, bits;
        int width, rowBytes;
    } kCases[] = {{1, 1, 17, 4}, {4, 1, 9, 8},   {1, 4, 5, 4}, {1, 8, 3, 4},
                  {1, 16, 3, 6}, {1, 24, 3, 10}, {1, 32, 2, 8}};
    for (const auto& test : kCases) {
        const int32_t size = test.rowBytes * 2;
        // The four extra bytes of 0xEE stand guard: a copy that goes beyond the bitmap's own size
        // would change them.
        Bytes bits(size_t(size), 0), read(size_t(size) + 4, 0xEE);
        bits[0] = 0xA5 & 0x7F;
        bits[size_t(test.rowBytes)] = 0x80;
        const HBITMAP bitmap = CreateBitmap(test.width, 2, test.planes, test.bits, bits.data());
        BITMAP record;
        ASSERT_EQ(GetObjectA(bitmap, sizeof record, &record), int(sizeof record));
        // The width in bytes is that of a single plane, so it is multiplied by the planes to get
        // the whole row.
        EXPECT_EQ(record.bmWidthBytes * record.bmPlanes, test.rowBytes);
        EXPECT_EQ(record.bmPlanes, test.planes);
        EXPECT_EQ(record.bmBitsPixel, test.bits);
        // Asking for four bytes more than there are returns the true size.
        EXPECT_EQ(GetBitmapBits(bitmap, size + 4, read.data()), size);
        EXPECT_EQ(read[size_t(size)], 0xEE);
        read.resize(size_t(size));
        EXPECT_EQ(read, bits) << test.planes << " x " << test.bits;
        EXPECT_EQ(SetBitmapBits(bitmap, 1, "\x11"), 1);
        EXPECT_EQ(GetBitmapBits(bitmap, 1, read.data()), 1);
        EXPECT_EQ(read[0], 0x11);
        DeleteObject(bitmap);
    }
    // Refused are an empty width, two planes, two bits per pixel, and a size whose product doesn't
    // fit into 32 bits.
    EXPECT_EQ(CreateBitmap(0, 1, 1, 1, nullptr), nullptr);
    EXPECT_EQ(CreateBitmap(1, 1, 2, 1, nullptr), nullptr);
    EXPECT_EQ(CreateBitmap(1, 1, 1, 2, nullptr), nullptr);
    EXPECT_EQ(CreateBitmap(0x7FFFFFFF, 0x7FFFFFFF, 1, 32, nullptr), nullptr);
    EXPECT_EQ(GetBitmapBits(nullptr, 4, Bytes(4).data()), 0);
}

TEST(Bitmaps, FourPlanesMakeSixteenColors)
{
    // One row of 16 pixels: pixel i has the value i, its bits spread over the planes.
    const uint8_t planes[] = {0x55, 0x55, 0x33, 0x33, 0x0F, 0x0F, 0x00, 0xFF};
    // Each plane takes two bytes for the 16 pixels, and the planes follow one another from the
    // lowest bit to the highest.
    const HBITMAP bitmap = CreateBitmap(16, 1, 4, 1, planes);
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, bitmap);
    EXPECT_EQ(GetPixel(dc, 0, 0), RGB(0, 0, 0));
    // Value 1 has only the lowest bit, which is dark red. Value 12 is 8 + 4, the bright form of
    // blue.
    EXPECT_EQ(GetPixel(dc, 1, 0), RGB(128, 0, 0));
    EXPECT_EQ(GetPixel(dc, 12, 0), RGB(0, 0, 255));
    EXPECT_EQ(GetPixel(dc, 15, 0), RGB(255, 255, 255));
    DeleteDC(dc);
    DeleteObject(bitmap);
}

TEST(Bitmaps, SectionsShareTheirPixels)
{
    for (const int height : {2, -2}) {
        const Bytes info = Header(2, height, 32);
        void* memory = nullptr;
        const HBITMAP section =
            CreateDIBSection(nullptr, reinterpret_cast<const BITMAPINFO*>(info.data()),
                             DIB_RGB_COLORS, &memory, nullptr, 0);
        ASSERT_NE(memory, nullptr);
        auto* pixels = static_cast<uint32_t*>(memory);
        const HDC dc = CreateCompatibleDC(nullptr);
        SelectObject(dc, section);
        // The top byte isn't part of the colour, so the pixel must still read as plain red.
        pixels[0] = 0xAA000000 | kRed;
        // The first stored row is the lower one for a positive height and the upper one for a
        // negative height.
        const int firstRow = height > 0 ? 1 : 0;
        EXPECT_EQ(GetPixel(dc, 0, firstRow), RGB(255, 0, 0));
        SetPixel(dc, 1, 1 - firstRow, RGB(0, 0, 255));
        // Whichever way the rows run, this pixel is the second of the second stored row, so index
        // 3 in memory.
        EXPECT_EQ(pixels[3], kBlue);
        BitBlt(dc, 1, firstRow, 1, 1, dc, 0, firstRow, SRCCOPY);
        EXPECT_EQ(pixels[1], kRed) << "the fourth byte is 0";
        BITMAP record;
        GetObjectA(section, sizeof record, &record);
        EXPECT_EQ(record.bmBits, memory);
        DeleteDC(dc);
        DeleteObject(section);
    }
}

TEST(Bitmaps, TellTheColorThatTheyShow)
{
    for (const uint32_t bits : {1u, 4u, 8u, 16u, 32u}) {
        const Canvas canvas(1, 1, bits);
        // The colour foretold must equal the one that SetPixel reports after storing it, at each
        // of these depths.
        for (const COLORREF color : {RGB(0, 0, 0), RGB(201, 190, 180), RGB(3, 130, 250)})
            EXPECT_EQ(GetNearestColor(canvas.dc, color), SetPixel(canvas.dc, 0, 0, color)) << bits;
    }
    EXPECT_EQ(GetNearestColor(nullptr, 0), CLR_INVALID);
}

TEST(Bitmaps, AreHandedOutAtAnyDepth)
{
    Canvas canvas(3, 2);
    const char* letters = "rgbcm.";
    const COLORREF colors[] = {RGB(255, 0, 0),   RGB(0, 255, 0),   RGB(0, 0, 255),
                               RGB(0, 255, 255), RGB(255, 0, 255), RGB(255, 255, 255)};
    for (int i = 0; i < 6; ++i) {
        SetPixel(canvas.dc, i % 3, i / 3, colors[i]);
        // Ties the letters to the colours, so that the pictures expected below really stand for
        // what was drawn.
        ASSERT_EQ(LetterOf(colors[i]), letters[i]);
    }
    for (const int bits : {0, 4, 8, 24, 32}) {
        Bytes info = Header(0, 0, bits);
        // Leaves room for 256 colours of four bytes. It has to be done before the pointer is
        // taken, since resizing may move the bytes.
        info.resize(info.size() + 1024);
        auto* record = reinterpret_cast<BITMAPINFO*>(info.data());
        // Without a buffer the call only fills in the header. The depth 0 asks for the bitmap's
        // own, which comes back as 32, and biSizeImage then tells how large the buffer must be.
        ASSERT_EQ(GetDIBits(canvas.dc, canvas.bitmap, 0, 2, nullptr, record, 0), 2);
        EXPECT_EQ(record->bmiHeader.biBitCount, bits ? bits : 32);
        Bytes rows(record->bmiHeader.biSizeImage);
        // Nine rows are asked for, but the answer counts the two that exist.
        ASSERT_EQ(GetDIBits(canvas.dc, canvas.bitmap, 0, 9, rows.data(), record, 0), 2);
        Canvas back(3, 2);
        Stretch(back.dc, {"", info, rows}, 3, 2);
        EXPECT_EQ(back.Picture(), "rgb\ncm.\n") << bits;
        Canvas set(3, 2);
        EXPECT_EQ(SetDIBits(set.dc, set.bitmap, 0, 1, rows.data(), record, 0), 1); // the lowest
        EXPECT_EQ(set.Picture(), "...\ncm.\n") << bits;
        // One row alone, from the second one of the bottom on.
        ASSERT_EQ(GetDIBits(canvas.dc, canvas.bitmap, 1, 5, rows.data(), record, 0), 1);
        // The buffer now starts with a single row, so the header has to say so before it is drawn
        // again.
        record->bmiHeader.biHeight = 1;
        Stretch(back.dc, {"", info, rows}, 3, 1);
        // The upper row is drawn over itself and nothing changes. Had the lower row been fetched,
        // the first line would read cm.
        EXPECT_EQ(back.Picture(), "rgb\ncm.\n") << bits;
    }
}

} // namespace
