// A host changes the words of a drawing: they come in the old place, and stay when it is saved.
#include "platform/described_device.h"
#include "platform/temporary_folder.h"
#include "qvxrdr32.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <sys/resource.h>
#include <unistd.h>
#include <vector>

namespace
{

// Changes symbols of sample drawings by name and compares their words and boxes before, after, and
// once the file is loaded again. The other tests draw: in bands against a whole page, with a
// callback that wants to change the text being drawn, and with no files left to open. Two tests
// run in a child process, because they end it or need a library that has opened no fonts yet.
std::string TextOf(HDRAWING drawing, const char* name)
{
    const HSYMBOL symbol = SymbolFromName(drawing, name);
    // One more than the length, for the zero at the end that GetSymbolText writes. It is taken off
    // again below, so the result compares with plain strings.
    std::string text(size_t(GetSymbolTextLength(drawing, symbol) + 1), 0);
    EXPECT_EQ(GetSymbolText(drawing, symbol, text.data(), int32_t(text.size())), 1);
    text.pop_back();
    return text;
}

RECT BoxOf(HDRAWING drawing, const char* name)
{
    RECT box{};
    EXPECT_EQ(GetSymbolRectLogical(drawing, SymbolFromName(drawing, name), &box), 1);
    return box;
}

TEST(HostTexts, TakeNewWordsInTheOldPlace)
{
    // What is read differs from what was set where lines break: \r and \r\n both come back as
    // \x12. The literal for "9" and "10" is in two parts because a hex escape takes all digits
    // that follow, and would swallow the 10.
    const struct {
        const char *name, *words, *read;
        bool keepsHeight;
    } changes[] = {{"Texts", "Words", "Words", true},
                   {"0123456789", "9\r10",
                    "9\x12"
                    "10",
                    false}, // ends at the same edge
                   {"Formula", "x", "x", false},
                   {"List", "first\r\nsecond", "first\x12second", true},
                   {"Column", "alone", "alone", true}};
    const TemporaryFolder folder;
    for (const uint32_t options : {0u, uint32_t{SAVE_VERSION_2}, uint32_t{SAVE_VERSION_1}}) {
        SCOPED_TRACE(options);
        const std::string file = folder.Path("changed.qvx");
        // Loaded anew for each format, so that every round starts with the old words.
        const HDRAWING drawing = LoadDrawing(QVX_SAMPLES "/texts.qvx");
        ASSERT_NE(drawing, nullptr);
        std::vector<RECT> boxes;
        for (const auto& change : changes) {
            SCOPED_TRACE(change.name);
            const RECT before = BoxOf(drawing, change.name);
            EXPECT_EQ(SetSymbolText(drawing, SymbolFromName(drawing, change.name), change.words),
                      1);
            boxes.push_back(BoxOf(drawing, change.name));
            const RECT& after = boxes.back();
            // Only the name made of digits begins with 0. That text keeps its right edge, where
            // the others keep the left one.
            const bool isRight = change.name[0] == '0';
            EXPECT_NEAR(isRight ? after.right : after.left, isRight ? before.right : before.left,
                        300);
            EXPECT_NEAR(after.top, before.top, 300);
            // This holds both ways: where keepsHeight is false, the lower edge has to move.
            EXPECT_EQ(after.bottom == before.bottom, change.keepsHeight);
        }
        EXPECT_EQ(SaveDrawing(drawing, file.c_str(), options), 1);
        FreeDrawing(drawing);

        const HDRAWING saved = LoadDrawing(file.c_str());
        ASSERT_NE(saved, nullptr);
        // Compared with the boxes after the change, not with those of the sample: the loaded text
        // must stand where the host last saw it.
        for (size_t i = 0; i < std::size(changes); ++i) {
            SCOPED_TRACE(changes[i].name);
            EXPECT_EQ(TextOf(saved, changes[i].name), changes[i].read);
            const RECT box = BoxOf(saved, changes[i].name);
            EXPECT_NEAR(box.left, boxes[i].left, 2);
            EXPECT_NEAR(box.top, boxes[i].top, 2);
            EXPECT_NEAR(box.right, boxes[i].right, 2);
            EXPECT_NEAR(box.bottom, boxes[i].bottom, 2);
        }
        FreeDrawing(saved);
    }
}

// Pens and letters don't simply grow with their symbol. A turn by nothing has it measured anew.
TEST(HostTexts, AndShapesTellTheirBoxAfterEveryCall)
{
    const POINT centre{100, 100};
    const GRADIENTFILLINFO gradient{RGB(255, 0, 0), RGB(0, 0, 255), 0, 900, 0, 8, 30, 100};
    const std::pair<const char*, const char*> symbols[] = {{"texts.qvx", "Texts"},
                                                           {"texts.qvx", "Circle"},
                                                           {"plan.qvx", "Lawn"},
                                                           {"plan.qvx", "Down"}};
    for (const auto& [file, name] : symbols) {
        SCOPED_TRACE(name);
        const HDRAWING drawing = LoadDrawing((std::string(QVX_SAMPLES "/") + file).c_str());
        const HSYMBOL symbol = SymbolFromName(drawing, name);
        // The call is made before this runs, as its answer is an argument. The box is asked for
        // first, then the turn by 0 has it measured, and both must agree to within 1.
        const auto expectTrueBox = [&](const char* call, int32_t answer) {
            EXPECT_EQ(answer, 1) << call;
            const RECT told = BoxOf(drawing, name);
            EXPECT_EQ(RotateSymbol(drawing, symbol, 0, &centre), 1);
            const RECT box = BoxOf(drawing, name);
            EXPECT_NEAR(told.left, box.left, 1) << call;
            EXPECT_NEAR(told.top, box.top, 1) << call;
            EXPECT_NEAR(told.right, box.right, 1) << call;
            EXPECT_NEAR(told.bottom, box.bottom, 1) << call;
        };
        // Asks once before any call, so that a box remembered from here would show up as wrong
        // later.
        BoxOf(drawing, name);
        expectTrueBox("grow", ScaleSymbol(drawing, symbol, &centre, 3, 2));
        expectTrueBox("mirror", ScaleSymbol(drawing, symbol, &centre, -1, 1));
        // The second mirror undoes the first, and the gradient then meets the symbol as it was
        // grown.
        expectTrueBox("back", ScaleSymbol(drawing, symbol, &centre, -1, 1));
        expectTrueBox("gradient", SetGradientSymbolFill(drawing, symbol, &gradient, 1));
        FreeDrawing(drawing);
    }
}

// Letters and circles that the edge of a band cuts are the printer's own, too.
TEST(HostTexts, AndShapesPrintInBandsAsOnWholePages)
{
    constexpr int kWidth = 900, kHeight = 640, kBands = 4;
    DEVICEDESCRIPTION printer = DescribeDevice(DT_RASPRINTER, {kWidth, kHeight}, 75, 24);
    // The page is exactly as large as the surface, so pixels and page agree.
    printer.pageWidth = kWidth;
    printer.pageHeight = kHeight;
    printer.rasterCaps = RC_BITBLT;
    const RECT page{0, 0, kWidth, kHeight};
    for (const char* file : {"/shapes.qvx", "/symbols.qvx", "/texts.qvx"}) {
        const HDRAWING drawing = LoadDrawing((QVX_SAMPLES + std::string(file)).c_str());
        const HDC whole = CreateDescribedDC(&printer), banded = CreateDescribedDC(&printer);
        // The page rectangle is the same for every band, which keeps place and scale. Only the
        // part to be drawn changes.
        const auto print = [&](HDC dc, const RECT* band) {
            EXPECT_EQ(DrawPage(drawing, dc, &page, band, nullptr, DRAWOPTION_OWN_STYLES,
                               VIEW_FIT | VIEW_CENTRE, 0),
                      1);
        };
        print(whole, nullptr);
        // Four bands of 160 rows, from 0, 160, 320 and 480. They meet without a gap or overlap, so
        // together they must give the whole page.
        for (int top = 0; top < kHeight; top += kHeight / kBands) {
            const RECT band{0, top, kWidth, top + kHeight / kBands};
            print(banded, &band);
        }
        int different = 0;
        for (int y = 0; y < kHeight; ++y) {
            for (int x = 0; x < kWidth; ++x)
                different += GetPixel(whole, x, y) != GetPixel(banded, x, y);
        }
        EXPECT_EQ(different, 0) << file;
        DeleteDC(whole);
        DeleteDC(banded);
        FreeDrawing(drawing);
    }
}

// Paragraphs may begin with a symbol, but half a text is none: the host isn't asked in between.
TEST(HostTexts, AreDrawnWholeBeforeACallbackChangesThem)
{
    const HDC dc = CreateCompatibleDC(nullptr);
    const RECT target{0, 0, 100, 100};
    static HDRAWING drawing;
    static HSYMBOL list;
    drawing = LoadDrawing(QVX_SAMPLES "/texts.qvx");
    list = SymbolFromName(drawing, "List");
    const std::string words = TextOf(drawing, "List");
    // Whenever it is asked, the callback tries to replace the very text that is being drawn.
    SetDrawStatusCallback([](uintptr_t) { return SetSymbolText(drawing, list, "x"); }, 0);
    EXPECT_EQ(DrawSymbol(drawing, list, dc, &target, DRAWOPTION_OWN_STYLES, 0, 1), 1);
    SetDrawStatusCallback(nullptr, 0);
    // The words are still the old ones, so no change came in while the text was drawn.
    EXPECT_EQ(TextOf(drawing, "List"), words);
    FreeDrawing(drawing);
    DeleteDC(dc);
}

TEST(HostTexts, MayBeOpenWhenTheHostEnds)
{
    const auto end = [] {
        LoadDrawing(QVX_SAMPLES "/texts.qvx");
        // Unlike _exit, this runs the destructors of static objects, with the drawing still open.
        std::exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

#ifndef __SANITIZE_ADDRESS__ // whose checks open files
// In a process of its own: fonts that were used once stay open.
TEST(HostTexts, ComeBackAfterAMomentWithoutFilesToSpare)
{
    // This style starts the program again for the child instead of just forking, so fonts that
    // earlier tests opened aren't open there.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto draw = [] {
        const HDRAWING drawing = LoadDrawing(QVX_SAMPLES "/plan.qvx");
        const HDC dc = CreateDCA("display", nullptr, nullptr, nullptr);
        const RECT target{0, 0, 800, 600};
        rlimit usual;
        getrlimit(RLIMIT_NOFILE, &usual);
        const auto drawWith = [&](rlim_t files) {
            // Only the soft limit goes down. The hard one stays, or the process could not raise it
            // again.
            const rlimit limit{files, usual.rlim_max};
            setrlimit(RLIMIT_NOFILE, &limit);
            return DrawPage(drawing, dc, &target, nullptr, nullptr, DRAWOPTION_OWN_STYLES, VIEW_FIT,
                            0);
        };
        // The order matters, and declarators run from left to right: first a drawing that can open
        // nothing and must fail, then the same one with the usual limit, which must succeed. Files
        // that are open already stay usable at a limit of 0.
        const int32_t without = drawWith(0), with = drawWith(usual.rlim_cur);
        _exit(without == 0 && with == 1 ? 0 : 1);
    };
    EXPECT_EXIT(draw(), testing::ExitedWithCode(0), "");
}
#endif

} // namespace
