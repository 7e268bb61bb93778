// Lists of outlines: two ways to draw them, and what each file form makes of them.
#include "model/symbols/shape_list_symbol.h"

#include "engine/engine_start.h"
#include "engine/render_context.h"
#include "engine/styles/solid_fill.h"
#include "engine/styles/stroked_line.h"
#include "model/records/record_file.h"
#include "model/records/style_list_record.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/shapes/path_device.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "storage/chunk_memory.h"

#include <numeric>

namespace
{

// Draws a shape list on a path device that notes the outlines as text, and then takes a list
// written by hand through records and chunks. FillList gives both tests the same children, a moved
// rectangle and an empty group. Versions 0x500 and 0x510 have to give back the record byte for
// byte, while version 0x400 and the chunk form turn the list into a group, which ExpectGroup
// examines. The engine is started by this static object, before the tests run.
const CGreStartCounter engine;

void FillList(CSymbolList& list)
{
    auto* const moved = new CShapeSymbol(new CRectShape({0, 0, 10, 10}));
    // The move tells the two ways of drawing apart: with the symbol's transform the rectangle
    // stands at 20 to 30, as a bare outline at 0 to 10.
    moved->MoveBy({20, 0});
    list.AddTail(moved);
    // It draws nothing and adds nothing to the bounds, but it counts as a child.
    list.AddTail(new CGroupSymbol);
}

TEST(ShapeList, DrawsSymbolsOrTheirOutlinesAlone)
{
    CRenderContext context(RC_DC);
    auto* const device = new CPathDevice;
    context.AttachDevice(device);
    CStrokedLine wide;
    // If the list's line counted, the bounds would grow by half the pen, 3 on each side.
    wide.penSize = {6, 6};
    CShapeListSymbol list;
    FillList(list.children);
    list.SetLineStyle(&wide, 0); // which never shows
    // The order is fixed: the loop draws the symbols first and switches to outlines at its end.
    const std::pair<const char*, RECT> cases[] = {{"closed rect 20,0 30,10", {20, 0, 30, 10}},
                                                  {"closed rect 0,0 10,10", {0, 0, 10, 10}}};
    for (const auto& [drawn, bounds] : cases) {
        EXPECT_TRUE(list.Draw(context, 0));
        // Emptying the calls here lets the group's drawing below be compared by itself.
        EXPECT_EQ(std::exchange(device->calls, {}), drawn);
        EXPECT_EQ(list.GetBounds(), bounds);
        EXPECT_TRUE(list.ToGroup()->Draw(context, 0)); // looks the same
        EXPECT_EQ(std::exchange(device->calls, {}), drawn);
        EXPECT_EQ(list.ToGroup()->GetBounds(), bounds);
        list.outlinesOnly = 1;
        // The bounds have been asked for already, and a field set directly doesn't tell the symbol
        // that they are out of date.
        list.Changed();
    }

    const CSymbolRef copy(list.CloneSymbol());
    auto& copied = static_cast<CShapeListSymbol&>(*copy).children;
    EXPECT_EQ(copied.GetCount(), 2u);
    EXPECT_NE(copied.GetHead()->symbol.Get(), list.children.GetHead()->symbol.Get());
}

// All that its maker stored with it, in bytes that tell where they stand.
bool WriteByHand(CDocStream& stream)
{
    constexpr uint8_t reserved[3] = {};
    std::array<uint8_t, 24> params;
    std::array<uint8_t, 28> entry;
    std::array<uint8_t, 144> rest;
    // The three runs hold 1 to 24, 30 to 57 and 60 to 203. No value occurs twice, so a byte that
    // is lost or moved shows up, along with the place it came from.
    std::iota(params.begin(), params.end(), 1);
    std::iota(entry.begin(), entry.end(), 30);
    std::iota(rest.begin(), rest.end(), 60);
    const CSolidFill fill(GreGreen);
    CGroupSymbol base;
    base.ChangeProperties().SetText(PROPID_NAME, "list");
    CSymbolList children;
    FillList(children);
    uint32_t record = 0;
    // The order of the calls is the layout of the record, and the first failure ends it.
    // CSymbol::WriteRecord is named in full to write the part common to symbols, without what a
    // group would add. `record` carries what BeginWriteRecord noted to EndWriteRecord.
    return stream.BeginWriteRecord(record, 32) && stream.WriteValue(int32_t{0}) &&
           stream.WriteValue(uint8_t{'m'}) && base.CSymbol::WriteRecord(stream) &&
           SymWriteStylesRecord(stream, nullptr, nullptr, &fill, nullptr, nullptr) &&
           stream.WriteValue(params) && stream.WriteValue(uint8_t{0}) &&
           stream.WriteValue(uint8_t{1}) && stream.WriteValue(uint8_t{7}) &&
           stream.WriteValue(reserved) && stream.WriteValue(entry) && stream.WriteValue(rest) &&
           CShapeSymbol(new CRectShape).WriteRecord(stream) && children.WriteRecord(stream) &&
           stream.EndWriteRecord(record);
}

void ExpectGroup(const CSymbolRef& symbol)
{
    // A failed ASSERT leaves only this function, and the calling test goes on.
    ASSERT_TRUE(symbol && symbol->GetType() == SYMTYPE_GROUP);
    std::string name;
    EXPECT_TRUE(symbol->GetProperties().GetText(PROPID_NAME, name));
    EXPECT_EQ(name, "list");
    const CSymbolList& children = static_cast<CGroupSymbol&>(*symbol).children;
    ASSERT_EQ(children.GetCount(), 2u);
    ASSERT_TRUE(symbol->GetFillStyle());
    EXPECT_TRUE(ColorIsEqual(symbol->GetFillStyle()->GetColor1(), GreGreen));
    // FillList moved the rectangle by 20, and a group would draw it there. The move has to be
    // dropped for the picture to stay the same.
    EXPECT_EQ(children.GetHead()->symbol->GetTransform().tx, 0); // where the list showed it
}

TEST(ShapeList, KeepsWhatItsMakerStored)
{
    CSymbolRef list;
    for (const uint16_t version : {0x500, 0x510}) {
        const Bytes written = WriteRecordFile(version, WriteByHand);
        RecordFile file(written);
        // Each round replaces the list, so the older forms below are written from the one read in
        // version 0x510.
        ASSERT_TRUE(SymCreateFromRecord(file.stream, list));
        ASSERT_TRUE(list && list->IsShapeList());
        EXPECT_TRUE(list->GetFillStyle());
        const auto write = [&](CDocStream& stream) { return list->WriteRecord(stream); };
        EXPECT_EQ(WriteRecordFile(version, write), written);
    }

    CSymbolRef group;
    RecordFile older(
        WriteRecordFile(0x400, [&](CRecordStream& stream) { return list->WriteRecord(stream); }));
    EXPECT_TRUE(SymCreateFromRecord(older.stream, group));
    ExpectGroup(group);
    const ChunkMemory chunk([&](CChunkStream& stream) { return list->WriteChunk(stream); });
    EXPECT_TRUE(chunk.ReadBack([&](CChunkStream& stream) {
        uint32_t tag = 0;
        // The tag has to be read first, since SymReadSymbolChunk starts behind it.
        return stream.ReadValue(tag) && SymReadSymbolChunk(stream, group);
    }));
    ExpectGroup(group);
}

} // namespace
