// Labels: where their letters stand, how they look in the files, and that a host can change them.
#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "geometry/points/rectangles.h"
#include "model/records/record_file.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/symbols/symbol_list.h"
#include "model/symbols/text_symbol.h"
#include "storage/chunk_memory.h"
#include "styles/basic/solid_fill.h"
#include "text/object/drawing_text.h"

namespace
{

class Labels : public testing::Test
{
protected:
    Labels() { TxtRegisterTexts(); }
    ~Labels() override { SymRegisterTextMaker(nullptr); }

    static CTextObjectRef MakeLabel(std::string_view words, POINT anchor = {10000, 20000})
    {
        auto* const label = new CDrawingText;
        const CTextObjectRef held(label);
        FONTREC font;
        font.height = 4000;
        std::strcpy(font.face, "Liberation Sans");
        const CSolidFill ink(GreBlue);
        label->SetFontRecord(&font);
        label->SetFillStyle(&ink);
        label->SetText(words);
        label->anchor = anchor;
        return held;
    }

    static RECT BoundsOf(CTextObject& text)
    {
        CDCRenderContext context("display", nullptr, nullptr, nullptr);
        RECT box = kEmptyRect;
        text.GetBounds(context, box, BOUNDS_DRAWING, 0);
        return box;
    }

private:
    const CGreStartCounter engine;
};

TEST_F(Labels, StandBesideTheirAnchorPoint)
{
    const CTextObjectRef label = MakeLabel("Hamburgefonts");
    const RECT left = BoundsOf(*label);
    const int32_t width = left.right - left.left, height = left.bottom - left.top;
    EXPECT_NEAR(left.left, 10000, 400); // the letter begins behind its edge
    EXPECT_NEAR(left.top, 20000, 1500);
    EXPECT_NEAR(width, 26000, 4000);

    const struct {
        uint32_t alignment, fitMode;
        int32_t dx, dy;
    } cases[] = {{TEXTALIGN_CENTRE, TEXTFIT_BELOW, -width / 2, 0},
                 {TEXTALIGN_RIGHT, TEXTFIT_BELOW, -width, 0},
                 {TEXTALIGN_LEFT, TEXTFIT_MIDDLE, 0, -height / 2},
                 {TEXTALIGN_LEFT, TEXTFIT_ABOVE, 0, -height}};
    for (const auto& c : cases) {
        label->SetAlignment(c.alignment);
        label->SetFitMode(c.fitMode);
        const RECT moved = BoundsOf(*label);
        EXPECT_NEAR(moved.left - left.left, c.dx, 600) << c.alignment;
        EXPECT_NEAR(moved.top - left.top, c.dy, 900) << c.fitMode;
    }
}

TEST_F(Labels, ComeBackFromBothFormsAndStayShared)
{
    const CTextObjectRef words = MakeLabel("ship's wheel \xE4");
    const CSolidFill paper(GreLightGrey);
    words->SetBackgroundFill(&paper);
    words->SetAlignment(TEXTALIGN_CENTRE);
    CSymbolList list;
    list.AddTail(new CTextSymbol(words.Get()));
    list.AddTail(new CTextSymbolG(words.Get()));
    list.GetTail()->symbol->MoveBy({5000, 0});

    const auto expectSame = [&](const CSymbolList& read) {
        ASSERT_EQ(read.GetCount(), 2u);
        CTextObject* const first = read.GetHead()->symbol->GetTextObject();
        ASSERT_NE(first, nullptr);
        EXPECT_EQ(read.GetTail()->symbol->GetTextObject(), first);
        EXPECT_EQ(read.GetTail()->symbol->GetContentFlags(), 0x1Cu);
        EXPECT_EQ(first->GetText(), words->GetText());
        EXPECT_TRUE(first->GetBackgroundFill()->IsEqual(paper));
        EXPECT_EQ(BoundsOf(*first), BoundsOf(*words));
    };
    for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
        SCOPED_TRACE(version);
        RecordFile file(WriteRecordFile(
            version, [&](CRecordStream& stream) { return list.WriteRecord(stream); }));
        CSymbolList read;
        ASSERT_TRUE(read.ReadRecord(file.stream));
        expectSame(read);
    }
    const ChunkMemory chunks([&](CChunkStream& stream) { return list.WriteChunk(stream); });
    CSymbolList read;
    ASSERT_TRUE(chunks.ReadBack([&](CChunkStream& stream) {
        uint32_t tag = 0;
        return stream.ReadValue(tag) && read.ReadChunk(stream);
    }));
    expectSame(read);

    // A copy of the symbol has words of its own.
    const CSymbolRef copy(list.GetHead()->symbol->CloneSymbol());
    copy->GetTextObject()->SetText("anchor");
    EXPECT_EQ(words->GetText(), "ship's wheel \xE4");
    EXPECT_EQ(copy->GetTextObject()->owner, copy.Get());
}

TEST_F(Labels, BecomeOutlinesLetterByLetter)
{
    CDCRenderContext context("display", nullptr, nullptr, nullptr);
    TEXTOUTLINES outlines;
    ASSERT_TRUE(MakeLabel("io")->GetOutlines(context, outlines));
    const std::vector<SHAPEREC>& contours = outlines.contours.shapes;
    ASSERT_EQ(contours.size(), 4u); // dot and stem, ring and hole
    EXPECT_TRUE(contours[0].groupStart && !contours[1].groupStart && contours[2].groupStart);
    ASSERT_EQ(outlines.runs.size(), 1u);
    EXPECT_EQ(outlines.runs[0].end, 4u);
}

} // namespace
