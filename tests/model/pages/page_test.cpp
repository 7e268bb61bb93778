// Pages and layers: what they are when new, what they draw, and what their forms in files make of
// values that are shorter than they should be.
#include "model/records/chunk_items.h"
#include "storage/chunk_memory.h"
#include "whole_drawing.h"

namespace
{

// A layer that covers one field of a row, so that a picture tells which layers were drawn.
CLayer& AddField(CPage& page, int place, const COLORVALUE& color)
{
    const CSolidFill fill(color);
    CLayer& layer = page.AddLayer();
    auto* const field =
        new CShapeSymbol(new CRectShape({place * 1000, 0, place * 1000 + 999, 999}));
    layer.symbols.AddTail(field);
    // This passes the address of a local that is gone when the function returns, while pictures
    // are drawn later, so the symbol must not go on pointing at it.
    field->SetFillStyle(&fill, 0);
    return layer;
}

// The colours in the middle of the fields, as letters; a dot is paper.
std::string FieldsOf(CPage& page, uint32_t drawFlags = 0)
{
    const std::vector<uint32_t> pixels = PictureOf(page, drawFlags);
    std::string fields;
    for (int i = 0; i < 4; ++i) {
        // Row 19, columns 19, 57, 95 and 133: PictureOf makes a field of 1000 units about 38
        // pixels wide, so these are the middles of places 0 to 3. The mask drops the top byte,
        // which isn't colour.
        const uint32_t pixel = pixels[19 * 200 + 19 + i * 38] & 0xFFFFFF;
        // Black has a sign of its own because PictureOf returns zeros when it can't read the
        // bitmap: that shows as "####", not as paper.
        fields += pixel == 0xFF0000   ? 'r'
                  : pixel == 0x00FF00 ? 'g'
                  : pixel == 0x0000FF ? 'b'
                  : pixel == 0        ? '#'
                                      : '.';
    }
    return fields;
}

TEST_F(WholeDrawings, FlagsTellWhichLayersAreDrawn)
{
    CPage page;
    EXPECT_EQ(FieldsOf(page), "....");
    AddField(page, 0, GreRed);
    AddField(page, 1, GreGreen).SetVisible(false);
    AddField(page, 2, GreBlue).ChangeProperties().SetNumber(PROPID_LAYER_13, 65535);
    AddField(page, 3, GreRed).ChangeProperties().SetNumber(PROPID_LAYER_13, 1);
    AddField(page, 0, GreBlue);
    EXPECT_EQ(FieldsOf(page), "b.br");
    EXPECT_EQ(FieldsOf(page, DRAW_REVERSE), "r.br");
    EXPECT_EQ(FieldsOf(page, DRAW_HIDDEN), "bgbr");
    // Only the layer with 65535 in PROPID_LAYER_13 drops out; the 1 in field 3 doesn't count as a
    // mark, though it isn't zero.
    EXPECT_EQ(FieldsOf(page, DRAW_SKIP_MARKED), "b..r");
    page.SetVisible(false);
    EXPECT_EQ(FieldsOf(page), "....");
    EXPECT_EQ(FieldsOf(page, DRAW_HIDDEN), "bgbr");
}

TEST_F(WholeDrawings, StylesOfPagesAndLayersReachTheirSymbols)
{
    const CSolidFill green(GreGreen);
    CPage page;
    AddField(page, 0, GreRed);
    CLayer& layer = AddField(page, 1, GreRed);
    layer.SetFillStyle(&green, 0x30000000); // the symbols take it in place of theirs
    EXPECT_EQ(FieldsOf(page), "rg..");
    EXPECT_EQ(FieldsOf(page, DRAW_NO_FILL), "....");
    // A null style with the mask still set lets the page's green through to field 1, while field
    // 0, whose layer has no mask, keeps its red.
    layer.SetFillStyle(nullptr, 0x30000000);
    page.SetFillStyle(&green, 0);
    EXPECT_EQ(FieldsOf(page), "rg..");
    layer.SetFillStyle(nullptr, 0);
    EXPECT_EQ(FieldsOf(page), "rr..");

    const CLayer copy(layer);
    // The copy has a list of its own but shares the symbols, so a change to one shows in both
    // layers.
    EXPECT_EQ(copy.symbols.GetHead()->symbol.Get(), layer.symbols.GetHead()->symbol.Get());
    EXPECT_EQ(copy.symbols.GetHead()->symbol->GetRefCount(), 2u);
}

TEST(PageSetup, OnlyWhatDiffersIsCustom)
{
    CPageSetup setup;
    const auto isCustom = [&](uint32_t mode, SIZE size, const RECT& margins) {
        setup.Set(mode, size, margins, CPageSetup());
        return setup.custom;
    };
    const RECT margins = CPageSetup::kLetterMargins;
    EXPECT_EQ(isCustom(0, {215900, 279400}, margins), 0u);
    // One unit is enough to differ. Margins are positions of edges, not widths: 215900 - 12700 =
    // 203200.
    EXPECT_EQ(isCustom(0, {215901, 279400}, margins), 1u);
    EXPECT_EQ(isCustom(1, {215900, 279400}, margins), 1u);
    EXPECT_EQ(isCustom(0, {215900, 279400}, {12700, 12700, 203200, 266701}), 1u);
}

// Values that are too short are as if they weren't there; longer ones may bring news.
TEST_F(WholeDrawings, ChunksMayHoldMoreOrLess)
{
    const auto writeBytes = [](CChunkStream& stream, uint32_t tag, std::vector<uint8_t> bytes) {
        return ChunkWriteSized(stream, tag, uint32_t(bytes.size()),
                               [&] { return stream.Write(bytes.data(), uint32_t(bytes.size())); });
    };
    CChunkStream out(CHUNK_MEMORY | CHUNK_PLAIN_BLOCKS, {}, 0x200);
    bool isList = false;
    FOURCC id = MakeFourCC('d', 'r', 's', 't');
    ASSERT_TRUE(out.Create() && out.Descend(isList, id) == CHUNK_ENTERED);
    EXPECT_TRUE(ChunkWriteGroup(out, 0x80000020, [&] {
        // One byte is too short for the current page, so the 7 must not come through. The later
        // chunk with this tag is long enough, and its third byte, which would make 65536, is left
        // out.
        return writeBytes(out, 0x20, {7}) &&
               ChunkWriteGroup(
                   out, 0x80000030,
                   [&] {
                       std::vector<uint8_t> data(34);
                       data[0] = 5; // current layer
                       // The 40 bytes of 0xFF are too few for a page setup, so the size stays
                       // Letter; 34 bytes are enough for the current layer.
                       return writeBytes(out, 0x34, std::vector<uint8_t>(40, 0xFF)) &&
                              writeBytes(out, 0x30, data) && writeBytes(out, 0x77, {1, 2, 3}) &&
                              ChunkWriteGroup(out, 0x80000032, [&] {
                                  return writeBytes(out, 0x31, std::vector<uint8_t>(27, 9));
                              });
                   }) &&
               writeBytes(out, 0x20, {0, 0, 1});
    }));
    HGLOBAL block = nullptr;
    ASSERT_TRUE(out.Close(true, &block));

    CPageContainer pages;
    {
        CChunkStream in(CHUNK_MEMORY);
        ASSERT_TRUE(in.Open(nullptr, block) && in.Ascend(0) && pages.ReadChunk(in, 0));
        EXPECT_FALSE(in.IsDamaged());
    }
    // Close handed the block to the test, which frees it only after the inner scope has ended the
    // stream reading from it.
    GlobalFree(block);
    ASSERT_EQ(pages.pages.size(), 1u);
    EXPECT_EQ(pages.currentPage, 0);
    const CPage& page = *pages.pages[0];
    EXPECT_EQ(page.currentLayer, 5);
    EXPECT_EQ(page.setup.size.cx, CPageSetup::kLetter.cx);
}

} // namespace
