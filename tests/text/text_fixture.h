// Texts in one font, measured as on a screen.
#pragma once

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "geometry/points/rectangles.h"
#include "model/lists/symbol_list.h"
#include "model/records/record_file.h"
#include "model/records/symbol_chunk.h"
#include "model/records/symbol_record.h"
#include "model/shapes/rect_shape.h"
#include "model/symbol_makers.h"
#include "model/symbols/text_symbol.h"
#include "storage/chunk_memory.h"
#include "text/object/drawing_text.h"

// Builds texts of known font, fill and anchor, alone, in frames or in linked chains, and gives
// tests the means to measure them and read them back. A text comes out of MakeText, may get its
// frame from PutInFrame and new words from Fill, and is then compared by its bounds, outlines or
// words. Measuring opens a screen context of its own, so no context is shared between calls.
constexpr std::string_view kLongText =
    "one one one one one one one one one two two two two two two two two two two three three three "
    "three three three three three three three three";

class TextTest : public testing::Test
{
protected:
    using TextRef = CRefHandle<CDrawingText>;

    TextTest() { TxtRegisterTexts(); }
    // The maker is global and outlives the fixture, so it is cleared here and registered anew by
    // the next constructor.
    ~TextTest() override { SymMakers.makeText = nullptr; }

    static TextRef MakeText(std::string_view words, POINT anchor = {10000, 20000})
    {
        const TextRef text(new CDrawingText);
        FONTREC font;
        font.height = 4000;
        std::strcpy(font.face, "Liberation Sans");
        const CSolidFill ink(GreBlue);
        text->SetFontRecord(&font);
        text->SetFillStyle(&ink);
        text->anchor = anchor;
        text->SetText(words);
        return text;
    }

    static RECT BoundsOf(CTextObject& text)
    {
        CDCRenderContext context("display", nullptr, nullptr, nullptr);
        RECT box = kEmptyRect;
        text.GetBounds(context, box, BOUNDS_DRAWING, 0);
        return box;
    }

    static void ReadChunks(const ChunkMemory& file, CSymbolList& read)
    {
        // The tag stands before the list's own data and must be read first, though its value is
        // not compared. A failed assertion leaves just this function, so ReadBack still goes on to
        // its check.
        ASSERT_TRUE(file.ReadBack([&](CChunkStream& stream) {
            uint32_t tag = 0;
            return stream.ReadValue(tag) && read.ReadChunk(stream);
        }));
    }

    // Every letter in its place.
    static void ExpectSameLetters(CTextObject& text, CTextObject& expected)
    {
        CDCRenderContext context("display", nullptr, nullptr, nullptr);
        TEXTOUTLINES drawn, letters;
        ASSERT_TRUE(text.GetOutlines(context, drawn) && expected.GetOutlines(context, letters));
        // Equal counts make the index below valid for both texts. Contours are compared by
        // position, so their order counts, too.
        ASSERT_EQ(drawn.contours.shapes.size(), letters.contours.shapes.size());
        for (size_t i = 0; i < letters.contours.shapes.size(); ++i)
            ASSERT_EQ(drawn.contours.shapes[i].points, letters.contours.shapes[i].points);
    }

    // Through every version of the record form, and through the chunk form.
    template <class Check> static void ReadBack(CSymbolList& list, const Check& check)
    {
        for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
            SCOPED_TRACE(version);
            RecordFile file(WriteRecordFile(
                version, [&](CRecordStream& stream) { return list.WriteRecord(stream); }));
            // A fresh list for each version, or symbols of the last round would reach the check.
            CSymbolList read;
            ASSERT_TRUE(read.ReadRecord(file.stream));
            check(read);
        }
        const ChunkMemory chunks([&](CChunkStream& stream) { return list.WriteChunk(stream); });
        CSymbolList read;
        ReadChunks(chunks, read);
        check(read);
    }

    // Three lines high, and some words wide.
    static void PutInFrame(CDrawingText& text, int32_t left)
    {
        text.SetFrame(*new CRectShape({left, 0, left + 30000, 15000}));
    }

    // What a frame shows of its text.
    static std::string Shown(CTextObject& text) { return text.Duplicate()->GetText(); }

    // Frames start empty and lie side by side with gaps of 10000: 0 to 30000, 40000 to 70000,
    // 80000 to 110000. Each is linked from the one before it once it has its own rectangle.
    static std::vector<TextRef> MakeChain(CSymbolList& list)
    {
        std::vector<TextRef> frames;
        for (int i = 0; i < 3; ++i) {
            frames.push_back(MakeText(""));
            PutInFrame(*frames.back(), i * 40000);
            if (i > 0) frames[size_t(i) - 1]->FlowInto(*frames.back());
            list.AddTail(new CTextSymbol(frames.back().Get()));
        }
        return frames;
    }

    // As a host sets the text of a frame, but the whole chain's.
    static void Fill(CDrawingText& text, std::string_view words)
    {
        const TEXTRUN runs[] = {{words, text.format}};
        text.SetRuns(runs);
    }

private:
    // As a member it is constructed before the constructor's body registers the texts, and
    // destroyed after the destructor's body has run.
    const CGreStartCounter engine;
};
