// Texts in both file forms: frames, paths and styles come back, and damage takes little with it.
#include "text_fixture.h"

#include "geometry/transforms/affine_matrix.h"
#include "model/paths/poly_curve_shape.h"
#include "model/shapes/ellipse_shape.h"
#include "model/shapes/rect_shape.h"
#include "textengine/region/band_region.h"

#include <algorithm>
#include <array>

namespace
{

using StoredTexts = TextTest;

TEST_F(StoredTexts, ComeBackFromBothForms)
{
    // Four kinds of text go through the files together: a free one with several formats, one in a
    // round frame, one in a turned frame and one on a path. They are compared by their order in
    // the list.
    CSymbolList list;
    const TextRef free = MakeText("free\rtext");
    const TextRef round = MakeText(kLongText, {0, 0});
    round->SetAlignment(3);
    round->SetFrame(*new CEllipseShape({0, 0, 60000, 60000}));
    TEXTFORMAT small(free->format);
    small.character.flags = CHAR_SMALL_CAPITALS;
    small.paragraph.tabs = {{9000, 0, '.'}};
    const CSolidFill paper(GreLightGrey);
    free->SetBackgroundFill(&paper);
    // The middle run differs in character and paragraph format from its neighbours, which share
    // one. Runs joined or shifted by a letter would therefore change the letters compared at the
    // end.
    const TEXTRUN runs[] = {{"two\r", free->format}, {"kinds\tof ", small}, {"runs", free->format}};
    free->SetRuns(runs);
    const TextRef turned = MakeText(kLongText);
    // The matrix turns without scaling, as 0.8 * 0.8 + 0.6 * 0.6 = 1, so the frame keeps its size.
    turned->SetFrame(*new CRectShape({0, 0, 60000, 40000}),
                     AFFINEMATRIX(0.8, 0.6, -0.6, 0.8, 0, 0));
    const TextRef onPath = MakeText("around");
    TEXTPATHREC path;
    path.mode = TEXTPATH_TURNED | TEXTPATH_CENTRED;
    path.side = TEXTPATHREC::SIDE_INNER;
    // A value below zero shows whether the sign survives in both forms.
    path.distance = -30;
    path.flag = 1;
    path.startVertex = 3;
    path.start = {30000, 500};
    onPath->SetPath(*new CEllipseShape({0, 0, 60000, 60000}), path);
    const TextRef texts[] = {free, round, turned, onPath};
    for (const TextRef& text : texts)
        list.AddTail(new CTextSymbol(text.Get()));

    ReadBack(list, [&](CSymbolList& read) {
        ASSERT_EQ(read.GetCount(), std::size(texts));
        size_t i = 0;
        for (CSymbol& symbol : read) {
            SCOPED_TRACE(i);
            CDrawingText& written = *texts[i++];
            CTextObject& text = *symbol.GetTextObject();
            EXPECT_EQ(text.GetText(), written.GetText());
            EXPECT_EQ(text.GetAlignment(), written.GetAlignment());
            EXPECT_EQ(text.IsFrameless(), written.IsFrameless());
            EXPECT_EQ(BoundsOf(text), BoundsOf(written));
            EXPECT_EQ(bool(text.GetBackgroundFill()), bool(written.GetBackgroundFill()));
            // The path record is a member of CDrawingText, not reached through CTextObject. The
            // cast holds only while reading makes texts of that class.
            const TEXTPATHREC& readPath = static_cast<CDrawingText&>(text).frame->path;
            const TEXTPATHREC& writtenPath = written.frame->path;
            EXPECT_EQ(readPath.isOnPath, writtenPath.isOnPath);
            EXPECT_EQ(readPath.side, writtenPath.side);
            EXPECT_EQ(readPath.distance, writtenPath.distance);
            EXPECT_EQ(readPath.mode, writtenPath.mode);
            EXPECT_EQ(readPath.startVertex, writtenPath.startVertex);
            EXPECT_EQ(readPath.start, writtenPath.start);
            // Equal boxes are not enough: letters can stand differently within the same bounds.
            ExpectSameLetters(text, written);
        }
    });
}

// The oldest files have frames in page coordinates. What that would change keeps its transform.
TEST_F(StoredTexts, StandOnThePageInTheOldestFiles)
{
    enum { MOVED, TURNED, FRAME_MOVED };
    for (const int how : {MOVED, TURNED, FRAME_MOVED}) {
        SCOPED_TRACE(how);
        const bool isTurned = how == TURNED;
        CSymbolList list;
        const TextRef text = MakeText(kLongText); // an editor may hold it, too
        // The three cases put the change in different places: in the symbol as a move, in the
        // symbol as a move and a turn, or in the transform of the frame, where the symbol itself
        // stays unmoved.
        const AFFINEMATRIX shift(1, 0, 0, 1, how == FRAME_MOVED ? 9000 : 0, 0);
        text->SetFrame(*new CRectShape({0, 0, 30000, 15000}), shift);
        list.AddTail(new CTextSymbol(text.Get()));
        CSymbol& symbol = *list.begin();
        if (how != FRAME_MOVED) symbol.MoveBy({70000, 5000});
        if (isTurned) symbol.Rotate({0, 0}, 300);
        const ChunkMemory file([&](CChunkStream& stream) { return list.WriteChunk(stream); },
                               0x100);
        CSymbolList read;
        ReadChunks(file, read);
        CSymbol& found = *read.begin();
        // Moves are worked into the page coordinates of the frame, so only the turned symbol still
        // has a transform after reading. The frame's own transform is gone in all three cases.
        EXPECT_EQ(found.HasIdentityTransform(), !isTurned);
        EXPECT_TRUE(XformIsIdentity(found.GetTextObject()->GetFrameTransform()));
        found.Changed();
        EXPECT_EQ(found.GetBounds(), symbol.GetBounds());
        CDCRenderContext context("display", nullptr, nullptr, nullptr);
        TEXTOUTLINES drawn, expected;
        // The symbol's transform is in force in the context only while the level lives. This makes
        // outlines comparable although one side has the move in its symbol and the other in its
        // frame. A failing ASSERT leaves only this lambda, not the test.
        const auto getOutlines = [&](CSymbol& of, TEXTOUTLINES& outlines) {
            const TransformLevel level(context, of.GetTransform());
            ASSERT_TRUE(of.GetTextObject()->GetOutlines(context, outlines));
        };
        getOutlines(found, drawn);
        getOutlines(symbol, expected);
        // The counts must agree before the loop, which uses one index for both lists.
        ASSERT_EQ(drawn.contours.shapes.size(), expected.contours.shapes.size());
        for (size_t i = 0; i < expected.contours.shapes.size(); ++i)
            ASSERT_EQ(drawn.contours.shapes[i].points, expected.contours.shapes[i].points);
    }
}

// Others change only the outline there.
TEST_F(StoredTexts, StandInTheOutlineOfTheirFrameInTheOldestFiles)
{
    // A move, a change of size and a turn with a move. The second makes the frame of 40000 by
    // 30000 into one of 60000 by 18000, so lines break elsewhere and a layout kept from the old
    // outline would show.
    const AFFINEMATRIX changes[] = {
        {1, 0, 0, 1, 30000, 7000}, {1.5, 0, 0, 0.6, 0, 0}, {0.8, 0.6, -0.6, 0.8, 20000, 0}};
    for (const AFFINEMATRIX& change : changes) {
        for (const uint32_t fitMode : {TEXTFIT_BELOW, TEXTFIT_MIDDLE}) {
            SCOPED_TRACE(testing::Message() << change.a << ' ' << fitMode);
            const TextRef text = MakeText(kLongText.substr(0, 40));
            const CPolyCurveRef outline(CRectShape({0, 0, 40000, 30000}).ToPolyCurve());
            text->SetFrame(*outline);
            text->SetFitMode(fitMode);
            // Changed without another SetFrame, so that the text is written while its layout still
            // belongs to the old outline.
            outline->Transform(change);
            CSymbolList list, read;
            list.AddTail(new CTextSymbol(text.Get()));
            const ChunkMemory file([&](CChunkStream& stream) { return list.WriteChunk(stream); },
                                   0x100);
            ReadChunks(file, read);
            // Only now, after writing, is the text laid out in the changed outline. Done earlier,
            // the file would already agree with it and the test would show nothing.
            text->SetFrame(*outline);
            ExpectSameLetters(*(*read.begin()).GetTextObject(), *text);
        }
    }
}

// Their lines may be moved as in any rectangle.
TEST_F(StoredTexts, KeepTheirHeightInBoxesWithRoundCorners)
{
    const TextRef text = MakeText("word");
    text->SetFrame(*new CRectShape({0, 0, 30000, 40000}, 3000));
    // Taken before the fit mode changes, as the block may not keep its region then. The pointer
    // holds the rows alive until they are put back below.
    const std::shared_ptr<const TEREGION> rows = text->frame->block->region;
    text->SetFitMode(TEXTFIT_ABOVE);
    CSymbolList list;
    list.AddTail(new CTextSymbol(text.Get()));
    (*list.begin()).MoveBy({9000, 7000});
    const auto check = [](CSymbolList& read) {
        auto& found = static_cast<CDrawingText&>(*(*read.begin()).GetTextObject());
        CDCRenderContext context("display", nullptr, nullptr, nullptr);
        TEXTOUTLINES outlines;
        ASSERT_TRUE(found.GetOutlines(context, outlines));
        // The frame is 40000 high, so the word must stand in its lowest quarter. Measuring from
        // the top of the frame that was read makes the check hold whether the move by 7000 went
        // into the frame or stayed in the symbol.
        for (const SHAPEREC& letter : outlines.contours.shapes)
            EXPECT_GT(GeoPointsBounds(letter.points).top, found.frame->rect.top + 30000);
    };
    const ChunkMemory oldest([&](CChunkStream& stream) { return list.WriteChunk(stream); }, 0x100);
    CSymbolList read;
    ReadChunks(oldest, read);
    check(read);

    // The region and the kind belong together: the kind says that the block takes its shape from
    // the region. The fit mode stays TEXTFIT_ABOVE, and the word must still stand at the bottom.
    text->frame->block->region = rows; // as others store it
    text->frame->block->frameKind = TE_FRAME_REGION;
    ReadBack(list, check);
}

// As others write them.
TEST_F(StoredTexts, TakeFramesAtTheirWord)
{
    // Writes the text, replaces the first match of some bytes and reads the result. The new bytes
    // must be as many as the old ones, as they are copied over them without a check and more would
    // overwrite what follows. The pattern must also be long enough to match nothing earlier in the
    // file.
    const auto readChanged = [](CDrawingText& text, Bytes from, Bytes to, const auto& check) {
        CSymbolList list, read;
        list.AddTail(new CTextSymbol(&text));
        Bytes bytes =
            WriteRecordFile(0x500, [&](CRecordStream& stream) { return list.WriteRecord(stream); });
        const auto found = std::ranges::search(bytes, from);
        ASSERT_FALSE(found.empty());
        std::ranges::copy(to, found.begin());
        RecordFile file(bytes);
        ASSERT_TRUE(read.ReadRecord(file.stream));
        check(*(*read.begin()).GetTextObject());
    };
    const TextRef free = MakeText("two\rlines", {10000, 20000}), framed = MakeText(kLongText);
    const RECT box = BoundsOf(*free);
    // Left, top and right edge as they stand in the file, lowest byte first. The cast to unsigned
    // gives negative edges well-defined bytes.
    const auto edges = [](int32_t right) {
        Bytes bytes;
        for (const int32_t edge : {10000, 20000, right}) {
            for (int shift = 0; shift < 32; shift += 8)
                bytes.push_back(uint8_t(uint32_t(edge) >> shift));
        }
        return bytes;
    };
    // The right edge has left the numbers; the width tells where it is.
    readChanged(*free, edges(2'000'010'000), edges(-2'000'000'000), [&](CTextObject& read) {
        EXPECT_EQ(read.GetText(), "two\x12lines");
        EXPECT_EQ(BoundsOf(read), box);
    });
    // Paragraphs in frames have their own alignment, whatever the layout says.
    framed->SetAlignment(3);
    PutInFrame(*framed, 0);
    // Only the third byte differs, the alignment in the layout, which goes from 3 to 5. The
    // paragraphs still say 3, and that is what must be read.
    readChanged(*framed, {8, 0, 3, 2, 0, 0, 0, 0}, {8, 0, 5, 2, 0, 0, 0, 0},
                [](CTextObject& read) { EXPECT_EQ(read.GetAlignment(), 3u); });

    CSymbolList list;
    list.AddTail(new CTextSymbol(framed.Get()));
    // The left edge is beyond the right one and the top below the bottom. No letter has room
    // there, yet the words must come back whole.
    framed->frame->rect = {5000, 5000, 4000, 3000}; // inside out
    ReadBack(list, [&](CSymbolList& read) {
        EXPECT_EQ((*read.begin()).GetTextObject()->GetText(), kLongText);
    });
}

// Others change the area of a frame that is resized, but not the size, and store an address where
// ours have a small number. Record files may keep the area, which ours always do.
TEST_F(StoredTexts, FillFramesThatOthersHaveResized)
{
    constexpr uint32_t kMark = 0x5A5A5A5A;
    constexpr int32_t kWidth = 30000, kHeight = 20500;
    // Each number is one combination: the lowest two bits choose the fit mode, the next four are
    // one flag each. For example, 21 is 16 + 4 + 1: the second fit mode, vertical, in the chunk
    // form, written by others.
    for (int i = 0; i < 64; ++i) {
        const uint32_t fitMode = std::array{1, 2, 3, 5}[size_t(i % 4)];
        const bool isVertical = i & 4, isRound = i & 8, isChunk = i & 16, isOurs = i & 32;
        SCOPED_TRACE(testing::Message() << fitMode << isVertical << isRound << isChunk << isOurs);
        const auto make = [&](int32_t cornerSize) {
            const TextRef text = MakeText(kLongText.substr(0, 40));
            text->SetVertical(isVertical);
            text->SetFrame(*new CRectShape({0, 0, kWidth, kHeight}, cornerSize));
            text->SetFitMode(fitMode);
            return text;
        };
        // The expected text has square corners even when the other has round ones, since the area
        // put into the block below is the whole rectangle.
        const TextRef text = make(isRound ? 3000 : 0), expected = make(0);
        const auto area = std::make_shared<TEREGION>();
        ASSERT_EQ(TeRegionFromRect(*area, {0, 0, kWidth, kHeight}), TE_OK);
        TEBLOCK& block = *text->frame->block;
        block.region = area;
        block.frameKind = TE_FRAME_REGION;
        // The stale size of a frame resized by others: the area covers 30000 by 20500, while the
        // block still says 9000 both ways. Whoever trusts the block breaks the lines too early.
        if (!isOurs) block.width = block.height = 9000;
        text->frame->words[1] = kMark;
        CSymbolList list, read;
        list.AddTail(new CTextSymbol(text.Get()));
        // The mark written into the frame's words makes its place in the file findable. For files
        // of others, the third byte behind it is set, which makes the number stored there, lowest
        // byte first, at least 0x400000, as large as an address.
        const auto storePlace = [&](std::span<uint8_t> bytes) {
            const Bytes mark(4, uint8_t(kMark));
            const auto found = std::ranges::search(bytes, mark);
            ASSERT_FALSE(found.empty());
            if (!isOurs) found.end()[2] = 0x40;
        };
        if (isChunk) {
            ChunkMemory file([&](CChunkStream& stream) { return list.WriteChunk(stream); }, 0x200);
            file.ChangeBytes(storePlace);
            ReadChunks(file, read);
        } else {
            Bytes bytes = WriteRecordFile(
                0x400, [&](CRecordStream& stream) { return list.WriteRecord(stream); });
            storePlace(bytes);
            RecordFile file(bytes);
            ASSERT_TRUE(read.ReadRecord(file.stream));
        }
        auto& found = static_cast<CDrawingText&>(*(*read.begin()).GetTextObject());
        // An area stays only with TEXTFIT_BELOW. Ours then always do; those of others stay only in
        // horizontal text, and in the chunk form only with round corners. A square, horizontal
        // frame of others thus keeps its area from a record file and loses it from a chunk file.
        const bool keepsArea =
            fitMode == TEXTFIT_BELOW && (isOurs || (!isVertical && (isRound || !isChunk)));
        EXPECT_EQ(bool(found.frame->block->region), keepsArea);
        // Both texts change their mode, so that the comparison covers a frame that has just given
        // up its area and must fall back on its true size.
        if (keepsArea) {
            found.SetFitMode(TEXTFIT_ABOVE); // which it can't have in an area
            expected->SetFitMode(TEXTFIT_ABOVE);
        }
        ExpectSameLetters(found, *expected);
    }
}

TEST_F(StoredTexts, StandFreeWhereverTheirSizeFollowedThem)
{
    // The kinds are bits, and 48 is 16 and 32 together. All are combined with alignment and
    // direction, which decide on which side of its anchor a text lies.
    for (const uint32_t kind : {16u, 32u, 48u}) { // TE_FRAME_AUTO_HEIGHT, TE_FRAME_AUTO_WIDTH, both
        for (const uint32_t alignment : {TEXTALIGN_LEFT, TEXTALIGN_CENTRE, TEXTALIGN_RIGHT}) {
            for (const bool isVertical : {false, true}) {
                SCOPED_TRACE(testing::Message() << kind << ' ' << alignment << isVertical);
                const TextRef text = MakeText("two\rlines");
                text->SetVertical(isVertical);
                text->SetAlignment(alignment);
                // Measured while the text is still free. The kind and the size of 9000, which fits
                // nothing, are set afterwards and must have no effect on what is read.
                const RECT box = BoundsOf(*text);
                text->frame->block->frameKind = kind;
                text->frame->block->width = text->frame->block->height = 9000;
                CSymbolList list;
                list.AddTail(new CTextSymbol(text.Get()));
                ReadBack(list, [&](CSymbolList& read) {
                    EXPECT_EQ(BoundsOf(*(*read.begin()).GetTextObject()), box);
                });
            }
        }
    }
}

TEST_F(StoredTexts, GiveTheirFormatsToRunsWithoutAny)
{
    const TextRef text = MakeText("");
    PutInFrame(*text, 0);
    // These go into the text's own format before it is filled. All three change where letters
    // stand, so a run that falls back on some other format cannot pass.
    text->format.paragraph.alignment = 2;
    text->format.paragraph.leftIndent = 3000;
    text->format.character.tracking = 500;
    Fill(*text, "two lines of words");

    CSymbolList list, read;
    list.AddTail(new CTextSymbol(text.Get()));
    ChunkMemory file([&](CChunkStream& stream) { return list.WriteChunk(stream); }, 0x200);
    file.ChangeBytes([](std::span<uint8_t> bytes) {
        auto at = bytes.begin();
        // The search goes on from the last find, so the run comes first and then the start and end
        // of each of its records. The order of the tags must be that of the file.
        for (const uint8_t tag : {0x8A, 0x80, 0x81, 0x86, 0x87}) { // a run and its two records
            const uint8_t stored[] = {tag, 0, 0, 0x80};
            at = std::search(at, bytes.end(), std::begin(stored), std::end(stored));
            ASSERT_NE(at, bytes.end());
            // The lowest bit is kept, so that a start stays a start and an end an end: 0x86
            // becomes 0xF0 and 0x87 becomes 0xF1. Without this the nesting of the chunks would
            // break.
            if (tag != 0x8A) *at = 0xF0 | (tag & 1); // which readers pass over
        }
    });
    ReadChunks(file, read);
    ExpectSameLetters(*(*read.begin()).GetTextObject(), *text);

    const TextRef plain = MakeText("");
    PutInFrame(*plain, 0);
    TEXTFORMAT fontless(plain->format);
    // Only the first run loses its font. It must be given the one of its text, so that both runs
    // together look like the same words in a single format.
    fontless.styles.font.reset();
    const TEXTRUN runs[] = {{"two lines", fontless}, {" of words", plain->format}};
    plain->SetRuns(runs);
    CSymbolList fontlessList;
    fontlessList.AddTail(new CTextSymbol(plain.Get()));
    const TextRef expected = MakeText("two lines of words");
    PutInFrame(*expected, 0);
    ReadBack(fontlessList, [&](CSymbolList& back) {
        ExpectSameLetters(*(*back.begin()).GetTextObject(), *expected);
    });
}

TEST_F(StoredTexts, KeepTheirFramesInOrder)
{
    CSymbolList list, turned;
    const std::vector<TextRef> frames = MakeChain(list);
    Fill(*frames[0], kLongText);
    // Symbols now lie in another order than the text runs through them. The links must follow the
    // text: the first symbol read shows what the third frame shows.
    for (const size_t i : {2, 0, 1}) // the last one lies at the bottom now
        turned.AddTail(new CTextSymbol(frames[i].Get()));

    ReadBack(turned, [&](CSymbolList& read) {
        std::vector<CTextObject*> texts;
        for (CSymbol& symbol : read)
            texts.push_back(symbol.GetTextObject());
        ASSERT_EQ(texts.size(), 3u);
        EXPECT_TRUE(texts[0]->IsLinked());
        EXPECT_EQ(Shown(*texts[0]), Shown(*frames[2]));
        EXPECT_EQ(Shown(*texts[1]), Shown(*frames[0]));
        EXPECT_EQ(Shown(*texts[2]), Shown(*frames[1]));
    });

    // A block for exchange may hold some of the frames only: they have the whole text.
    CSymbolList part;
    part.AddTail(new CTextSymbol(frames[1].Get()));
    part.AddTail(new CTextSymbol(frames[0].Get()));
    ReadBack(part, [&](CSymbolList& read) {
        CTextObject& second = *read.GetHead()->symbol->GetTextObject();
        CTextObject& first = *read.GetTail()->symbol->GetTextObject();
        EXPECT_EQ(second.GetText(), kLongText);
        EXPECT_EQ(Shown(first), Shown(*frames[0]));
        // Without the third frame, the second is the end of the chain and takes over what the
        // third would show.
        EXPECT_EQ(Shown(second), Shown(*frames[1]) + Shown(*frames[2]));
    });
}

TEST_F(StoredTexts, StayLinkedInDrawingsThatRepeatAllThatReadersTake)
{
    CSymbolList list;
    // One text of a million letters in five symbols makes five million if each repeats it. The
    // linked frames come after them in the list, so they are read when most has already been
    // taken.
    const TextRef large = MakeText(std::string(1'000'000, 'x'));
    for (int i = 0; i < 5; ++i)
        list.AddTail(new CTextSymbol(large.Get()));
    const std::vector<TextRef> frames = MakeChain(list);
    Fill(*frames[0], kLongText);
    ReadBack(list, [&](CSymbolList& read) {
        CTextObject& last = *read.GetTail()->symbol->GetTextObject();
        EXPECT_EQ(last.GetText(), kLongText);
        EXPECT_EQ(Shown(last), Shown(*frames[2]));
    });
}

// Each of them names the text in a file, but all together draw it once.
TEST_F(StoredTexts, AreStoredInLinkedFramesHoweverLongTheyAre)
{
    CSymbolList list;
    const std::vector<TextRef> frames = MakeChain(list);
    // With the text stored once for each of the three frames, nine million letters would be
    // written. The lambda reports failure if the stream has overgrown.
    Fill(*frames[0], std::string(3'000'000, 'x'));
    WriteRecordFile(0x510, [&](CRecordStream& stream) {
        return list.WriteRecord(stream) && !stream.IsOvergrown();
    });
}

// One wrong bit, and a letter takes more bytes than before, or a frame is no longer the one that
// others name. The frames go on as they were.
TEST_F(StoredTexts, KeepTheWordsBeforeDamage)
{
    CSymbolList list;
    const std::vector<TextRef> frames = MakeChain(list);
    frames[1]->SetFrame(*new CEllipseShape({40000, 0, 80000, 20000}));
    Fill(*frames[0], std::string(kLongText) + "\x12" + "7 words\x12lost");
    // What to look for in the files: the letter 7, which begins the words behind the long text,
    // and the number by which a frame is named.
    const Bytes letter{0, '7', 0, 0}, frameNumber{0, 136, 0, 1};
    for (const uint16_t version : {0x300, 0x400, 0x500, 0x510}) {
        const Bytes whole = WriteRecordFile(
            version, [&](CRecordStream& stream) { return list.WriteRecord(stream); });
        for (const bool losesWords : {true, false}) {
            SCOPED_TRACE(version + losesWords);
            Bytes bytes = whole;
            const auto found = std::ranges::search(bytes, losesWords ? letter : frameNumber);
            ASSERT_FALSE(found.empty());
            // One bit changes in a fresh copy each time. The letter 0x37 becomes 0x17, a control
            // code, while the frame's number gets a value that names another frame or none.
            found[losesWords ? 1 : 2] ^= 0x20;
            RecordFile file(bytes);
            CSymbolList read;
            ASSERT_TRUE(read.ReadRecord(file.stream));
            // Only the changed letter puts the stream out of step. A wrong frame number is still
            // well-formed, so reading it does not count as damage.
            EXPECT_EQ(file.stream.IsDamaged(), losesWords);
            ASSERT_EQ(read.GetCount(), frames.size());
            size_t i = 0;
            for (CSymbol& symbol : read) {
                CTextObject& text = *symbol.GetTextObject();
                EXPECT_TRUE(text.GetText().starts_with(kLongText));
                // Only the beginning is compared, as the words behind the damage may be missing
                // and later lines may differ.
                EXPECT_EQ(Shown(text).substr(0, 50), Shown(*frames[i++]).substr(0, 50));
            }
        }
    }
}

TEST_F(StoredTexts, SurviveDamagedFiles)
{
    CSymbolList list;
    const std::vector<TextRef> frames = MakeChain(list);
    Fill(*frames[0], "some words\rin frames");
    const Bytes whole =
        WriteRecordFile(0x400, [&](CRecordStream& stream) { return list.WriteRecord(stream); });
    constexpr size_t behindHeader = 64;
    // Every third byte behind the first 64 is inverted, one per reading, so each file has a single
    // damaged place and its start stays whole.
    for (size_t i = behindHeader; i < whole.size(); i += 3) {
        Bytes damaged = whole;
        damaged[i] ^= 0xFF;
        RecordFile file(damaged);
        CSymbolList read;
        // The result is left aside: reading may fail or not. What counts is that all texts it
        // leaves behind can still be measured and shown without a crash.
        read.ReadRecord(file.stream);
        for (CSymbol& symbol : read) {
            // Damage can leave a symbol without a text, so the pointer is tested first.
            if (CTextObject* const text = symbol.GetTextObject()) {
                BoundsOf(*text);
                Shown(*text);
            }
        }
    }
}

} // namespace
