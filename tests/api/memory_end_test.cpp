// A host whose memory ends in the middle of a call: the call answers that it failed, and its
// drawing stays sound. This program has an allocator of its own, which can refuse.
#include "api/host_settings.h"
#include "platform/run_command.h"
#include "platform/temporary_folder.h"
#include "qvxrdr32.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <map>
#include <new>
#include <string>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace
{

// Replaces the program's operator new with one that refuses after a given number of allocations,
// and runs the library's calls against it. The first tests fork a child for each case, since only
// a fresh process can show what a failed first call leaves behind; the child's exit status stands
// for the picture it draws afterwards. The others share a fixture whose Try repeats a call with a
// little more memory each time, until nothing is refused. Its checks run with memory back, and
// have to restore what the next round needs.
int allocationsLeft = -1; // below 0: no end
// With endsForAMoment a single allocation is refused and the next ones succeed again; otherwise
// all fail until the count is reset. hasEnded remembers that a refusal took place, which the count
// alone can't tell once it is back at -1.
bool endsForAMoment = false, hasEnded = false;

// The allocation that brings the count to 0 is itself refused. With 3 left, two succeed and the
// third fails, so a count of 1 refuses the very first one.
void* Allocate(size_t size)
{
    if (allocationsLeft > 0) --allocationsLeft;
    // malloc may answer null for 0 bytes, which would look like a refusal, so at least one byte is
    // asked for.
    if (allocationsLeft != 0) return std::malloc(size > 0 ? size : 1);
    hasEnded = true;
    if (endsForAMoment) allocationsLeft = -1;
    return nullptr;
}

} // namespace

// The standard array form of new calls this one, so it is counted too. Code that calls malloc
// directly isn't.
void* operator new(size_t size)
{
    if (void* const memory = Allocate(size)) return memory;
    throw std::bad_alloc();
}
void* operator new(size_t size, const std::nothrow_t&) noexcept
{
    return Allocate(size);
}
// All memory handed out above comes from malloc, so free must take it back.
[[gnu::noinline]] void operator delete(void* memory) noexcept
{
    std::free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept
{
    std::free(memory);
}

namespace
{

constexpr int kSide = 200;

// The answer goes unchecked, because this also runs while memory or files are short. The picture
// drawn afterwards is what tells.
void DrawTexts(HDC dc)
{
    const RECT box{0, 0, kSide, kSide};
    DrawPage(LoadDrawing(QVX_SAMPLES "/texts.qvx"), dc, &box, nullptr, nullptr,
             DRAWOPTION_OWN_STYLES, VIEW_FIT, 0);
}

// Stand before the tests that start the library themselves. Each first call has its own process,
// and what that sees later is its answer.
template <class Call> pid_t StartLook(const Call& firstCall)
{
    // The child starts with a copy of this process, and so with whatever state the library has
    // here. The parent gets the process number at once, and several children can run side by side
    // until EndLook waits for them.
    const pid_t child = fork();
    if (child != 0) return child;
    firstCall();
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(kSide, kSide, 1, 32, nullptr);
    SelectObject(dc, bitmap);
    // Drawn after firstCall has ended, so this shows what the process is left with, not what it
    // got during the shortage.
    DrawTexts(dc);
    std::string pixels(size_t{kSide} * kSide * 4, 0);
    GetBitmapBits(bitmap, int32_t(pixels.size()), pixels.data());
    // An exit status has only eight bits, so the picture is reduced to a number from 0 to 255.
    // _exit leaves out the exit handlers and output buffers that were copied from the parent.
    _exit(int(std::hash<std::string>()(pixels) % 256));
}

int EndLook(pid_t child)
{
    int state = 0;
    waitpid(child, &state, 0);
    // The raw state, not just the exit code: a child that was killed by a signal differs from
    // every one that ended by itself.
    return state;
}

TEST(FirstCall, StartsAllOrNothing)
{
    const auto look = [](int given) {
        return EndLook(StartLook([&] {
            // Set in the child only, so the parent's allocator goes on without a limit.
            endsForAMoment = true;
            allocationsLeft = given;
            FreeDrawing(LoadDrawing(QVX_SAMPLES "/texts.qvx"));
            // Loading may need fewer allocations than were given. The rest of the count must not
            // run out later, in the drawing that is compared.
            allocationsLeft = -1;
        }));
    };
    // A negative count never runs out, which gives the picture to compare with.
    const int whole = look(-1);
    // One refusal in each child, at the first allocation, then at the second, and so on up to the
    // 29th.
    for (int given = 1; given < 30; ++given)
        EXPECT_EQ(look(given), whole) << given;
}

#ifndef __SANITIZE_ADDRESS__ // which needs more memory than these limits leave
rlim_t GetAddressSpace()     // that the process has taken, in bytes
{
    rlim_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    // The first number in statm counts pages, so it is multiplied by their size.
    return pages * rlim_t(sysconf(_SC_PAGESIZE));
}

TEST(FirstCall, NeedsNoRoomForFontsWhereThereAreNoTexts)
{
    const pid_t child = fork();
    if (child == 0) {
        // Measured in the child: 16 MiB beyond what it has taken already, which has to do for
        // loading and drawing shapes.
        const rlimit limit{GetAddressSpace() + (16 << 20), RLIM_INFINITY};
        setrlimit(RLIMIT_AS, &limit);
        const RECT box{0, 0, kSide, kSide};
        const HDRAWING drawing = LoadDrawing(QVX_SAMPLES "/shapes.qvx");
        _exit(DrawPage(drawing, CreateCompatibleDC(nullptr), &box, nullptr, nullptr,
                       DRAWOPTION_OWN_STYLES, VIEW_FIT, 0) == 1
                  ? 0
                  : 1);
    }
    EXPECT_EQ(EndLook(child), 0);
}

// Neither in that process nor, by way of the cache of fonts, in others. The limits are the
// system's: it has no more to give, or no more files to open.
TEST(FirstCall, LosesNoFontsWhereTheSystemIsShortOfSomething)
{
    const TemporaryFolder folder;
    // Gives each case a cache of its own, so that none profits from fonts another has found. The
    // setting is in the environment, which children inherit, so this has to be called before
    // StartLook.
    const auto useCache = [&](const std::string& name) {
        const std::string file = folder.Path(name + ".conf");
        WriteWholeFile(file, "<fontconfig><dir>/usr/share/fonts</dir><cachedir>" +
                                 folder.Path(name) + "</cachedir></fontconfig>");
        setenv("FONTCONFIG_FILE", file.c_str(), 1);
    };
    const auto drawWith = [](int resource, rlim_t most) {
        rlimit usual;
        getrlimit(resource, &usual);
        // The hard limit stays as it is, so the usual one can be restored below, before StartLook
        // draws again.
        const rlimit limit{most, usual.rlim_max};
        setrlimit(resource, &limit);
        DrawTexts(CreateCompatibleDC(nullptr));
        setrlimit(resource, &usual);
        sleep(1); // fonts are looked for so often
    };
    // Asks for the measures of a font, so that the fonts are looked for while there is still
    // enough of everything.
    const auto findFonts = [] {
        const HDC dc = CreateCompatibleDC(nullptr);
        TEXTMETRICA metrics;
        GetTextMetricsA(dc, &metrics);
        DeleteDC(dc);
    };
    std::map<std::string, pid_t> looks;
    // From 0 to 4 MiB in steps of 256 KiB, which makes 17 limits, each with and without fonts
    // found before. All 34 children are started before any is waited for, as each of them sleeps
    // for a second.
    for (rlim_t more = 0; more <= 4 << 20; more += 1 << 18) {
        for (const bool hasFonts : {false, true}) {
            const std::string name = std::to_string(more) + (hasFonts ? " with fonts" : "");
            useCache(name);
            looks[name] = StartLook([&] {
                if (hasFonts) findFonts();
                // The space is measured here, in the child and after the fonts were found, so
                // `more` is what is really left for drawing.
                drawWith(RLIMIT_AS, GetAddressSpace() + more);
            });
        }
    }
    for (rlim_t more = 0; more < 4; ++more) {
        const std::string name = std::to_string(more) + " files";
        useCache(name);
        // An undisturbed look fills the cache and is waited for. Emptying its files then leaves a
        // cache that exists but has to be made anew.
        EndLook(StartLook([] {}));
        for (const auto& cache : std::filesystem::directory_iterator(folder.Path(name)))
            std::filesystem::resize_file(cache, 0); // it is open while a new one is made
        looks[name] = StartLook([&] {
            // dup takes the lowest free number, and the limit is one above the highest number
            // allowed. If next is 5, then 0 more lets nothing open, and 2 more allow 5 and 6.
            const int next = dup(STDOUT_FILENO);
            close(next);
            drawWith(RLIMIT_NOFILE, rlim_t(next) + more);
        });
    }
    const int whole = EndLook(StartLook([] {}));
    for (const auto& [name, child] : looks) {
        // Waits for the child first, so that its cache is finished when another process uses it
        // below. That one has no shortage, and fails only if the cache was left incomplete.
        EXPECT_EQ(EndLook(child), whole) << name;
        useCache(name);
        EXPECT_EQ(EndLook(StartLook([] {})), whole) << "another one after " << name;
    }
}
#endif

class EndOfMemory : public testing::Test
{
protected:
    // Frees the drawings that tests leave open as well. The flag is global, so it has to go back
    // for the next test; Try sees to the count itself.
    ~EndOfMemory() override
    {
        FreeAllDrawings();
        endsForAMoment = false;
    }

    // With less memory than the call needs, and a little more each time. `check` gets the answer.
    template <class Call, class Check>
    static void Try(const Call& call, const Check& check, int step = 1)
    {
        // Only lets the loop begin. After that, the first round in which nothing was refused is
        // the last.
        hasEnded = true;
        // Larger steps skip some points of failure to save time: with 7, the counts are 1, 8, 15
        // and so on.
        for (int given = 1; hasEnded; given += step) {
            hasEnded = false;
            allocationsLeft = given;
            const auto answer = call();
            // Memory is back before the check, which may load, draw and save as it likes.
            allocationsLeft = -1;
            check(answer);
            // A call may fail only if something was refused. It may succeed in spite of that,
            // where it can do without.
            EXPECT_TRUE(hasEnded || answer);
        }
    }

    std::string TextOf(HSYMBOL symbol) const
    {
        // Unlike a plain string, the result keeps the zero at the end, and comparisons have to
        // count it.
        std::string text(size_t(GetSymbolTextLength(drawing, symbol) + 1), 0);
        GetSymbolText(drawing, symbol, text.data(), int32_t(text.size()));
        return text;
    }

    template <class Draw> static std::vector<uint32_t> Look(const Draw& draw)
    {
        const RECT box{0, 0, 200, 200};
        const HDC dc = CreateCompatibleDC(nullptr);
        const HBITMAP bitmap = CreateBitmap(box.right, box.bottom, 1, 32, nullptr);
        SelectObject(dc, bitmap);
        draw(dc, box);
        std::vector<uint32_t> pixels(size_t(box.right * box.bottom));
        GetBitmapBits(bitmap, int32_t(pixels.size() * sizeof pixels[0]), pixels.data());
        DeleteDC(dc);
        DeleteObject(bitmap);
        return pixels;
    }

    static auto CountOpenFiles()
    {
        // The iterator has a file open itself, but it does so in every count, and only counts are
        // compared.
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
    }

    // Loaded before the test begins, while memory has no limit.
    const HDRAWING drawing = LoadDrawing(QVX_SAMPLES "/texts.qvx");
};

TEST_F(EndOfMemory, LeavesTextsWhole)
{
    for (const char* const name : {"Texts", "Formula", "List"}) { // a label, and composed ones
        SCOPED_TRACE(name);
        const HSYMBOL symbol = SymbolFromName(drawing, name);
        const std::string old = TextOf(symbol);
        // A copy is either null or has all the words; one that lacks some would fail here.
        Try([&] { return CopySymbol(symbol); },
            [&](HSYMBOL copy) {
                if (!copy) return;
                EXPECT_EQ(TextOf(copy), old);
                AppendSymbol(drawing, 1, 1, copy);
            });
        Try([&] { return SetSymbolText(drawing, symbol, "two\rlines"); },
            [&](int32_t isSet) { // the words may have come in, but not their lines
                const std::string text = TextOf(symbol);
                // The length 10 is nine characters and the zero that TextOf keeps. The new words
                // pass with either answer, the old ones only if the call said it failed.
                EXPECT_TRUE(text == std::string("two\x12lines", 10) || (!isSet && text == old));
                // Puts the old words back, so that each round changes the same text.
                SetSymbolText(drawing, symbol, old.c_str());
            });
    }
}

TEST_F(EndOfMemory, LaysOutTextsAfterAChangeThatFailed)
{
    const HSYMBOL symbol = SymbolFromName(drawing, "Formula"), copy = CopySymbol(symbol);
    AppendSymbol(drawing, 1, 1, copy);
    // The fill may fail halfway. Afterwards both symbols get the same words, and the copy, whose
    // fill was never touched, shows how wide they should be.
    Try([&] { return SetSolidSymbolFill(drawing, symbol, 0xFF, 0); },
        [&](int32_t) {
            RECT box, expected;
            for (const HSYMBOL changed : {symbol, copy})
                SetSymbolText(drawing, changed, "one two three\rfour");
            GetSymbolRectLogical(drawing, symbol, &box);
            GetSymbolRectLogical(drawing, copy, &expected);
            EXPECT_EQ(box.right, expected.right);
        });
}

// A save that failed is no reason for the next one to forget what others keep in the file.
TEST_F(EndOfMemory, SavesNothingOrAll)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path("saved.qvx"), inFolder = "cd " + folder.Path("") + " && ";
    const int32_t count = GetDrawingSymbolCount(drawing, WALK_ALL_PAGES);
    SaveDrawing(drawing, folder.Path("first.qvx").c_str(), 0);
    // Takes the drawing's stream out of the saved file and builds a new compound file from it,
    // with a second stream, note, that the library knows nothing of.
    RunCommand(inFolder + "gsf cat first.qvx TavolineDoc >TavolineDoc && printf kept >note && " +
               "gsf createole with_note.qvx TavolineDoc note 2>&1");
    const HDRAWING withNote = LoadDrawing(folder.Path("with_note.qvx").c_str());
    Try([&] { return SaveDrawing(withNote, path.c_str(), 0); },
        [&](int32_t isSaved) {
            // A save that fails must not leave even part of a file behind.
            EXPECT_EQ(std::filesystem::exists(path), isSaved != 0);
            if (!isSaved) {
                EXPECT_EQ(GetLastError(), ERROR_NOT_ENOUGH_MEMORY);
                return;
            }
            const HDRAWING saved = LoadDrawing(path.c_str());
            EXPECT_EQ(GetDrawingSymbolCount(saved, WALK_ALL_PAGES), count);
            FreeDrawing(saved);
            // The foreign stream must come through the save that succeeds after all those that
            // failed.
            EXPECT_EQ(RunCommand(inFolder + "gsf cat saved.qvx note"), "kept");
        });
}

TEST_F(EndOfMemory, SavesTheSameWhereMemoryEndsForAMoment)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path("saved.qvx");
    const auto save = [&] { return SaveDrawing(drawing, path.c_str(), 0); };
    save();
    const std::string whole = ReadWholeFile(path);
    endsForAMoment = true;
    // With a single refusal the save may recover and succeed. Then the file must be equal to the
    // byte, with nothing left out without a word.
    Try(save, [&](int32_t isSaved) { EXPECT_TRUE(!isSaved || ReadWholeFile(path) == whole); });
}

// Some are drawn anew for it.
TEST_F(EndOfMemory, SavesNoPicturesThatLackSomething)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path("saved.qvx");
    const HDRAWING pictures = LoadDrawing(QVX_SAMPLES "/symbols.qvx");
    const auto save = [&] { return SaveDrawing(pictures, path.c_str(), 0); };
    const auto look = [&] {
        const HDRAWING saved = LoadDrawing(path.c_str());
        const auto pixels = Look([&](HDC dc, const RECT& box) {
            DrawPage(saved, dc, &box, nullptr, nullptr, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0);
        });
        FreeDrawing(saved);
        return pixels;
    };
    save();
    const std::vector<uint32_t> whole = look();
    endsForAMoment = true;
    constexpr int kStep = 7;
    // The answer doesn't matter here: after a failed save the file from before must still be
    // there, and after a good one the new file must look the same.
    const auto check = [&](int32_t) { EXPECT_TRUE(look() == whole); };
    Try(save, check, kStep);
}

// Long lists have indexes, which learn of each change.
TEST_F(EndOfMemory, LeavesLongListsWhole)
{
    const HSYMBOL label = SymbolFromName(drawing, "Texts");
    // More than enough symbols to make the list a long one.
    for (int i = 0; i < 200; ++i)
        AppendSymbol(drawing, 1, 1, CopySymbol(label));
    ASSERT_EQ(SymbolFromName(drawing, "nobody"), nullptr);
    HSYMBOL last = nullptr, next = CopySymbol(label);
    // Runs only in the checks, with memory back. The symbol just taken in becomes the one to
    // replace, and a fresh copy waits for the next round.
    const auto goOn = [&] {
        last = next;
        next = CopySymbol(label);
    };
    Try([&] { return AppendSymbol(drawing, 1, 1, next); },
        [&](int32_t isAppended) {
            // The list and the answer must agree exactly. After a failure the same symbol is tried
            // again.
            EXPECT_EQ(IsValidSymbol(drawing, next), isAppended);
            if (isAppended) goOn();
        });
    // The first Try ends with a success, so last is set by now. Exactly one of the two symbols may
    // belong to the drawing afterwards, whichever way the call ends.
    Try([&] { return ReplaceSymbol(drawing, 1, 1, last, next, 1); },
        [&](int32_t isReplaced) {
            EXPECT_EQ(IsValidSymbol(drawing, next), isReplaced);
            EXPECT_EQ(IsValidSymbol(drawing, last), !isReplaced);
            if (isReplaced) goOn();
        });
}

// What a file shares is held by others, too, while it is read. None of these files is damaged: the
// drawing can be saved there.
TEST_F(EndOfMemory, LoadsNothingOrAll)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path("loaded.qvx");
    for (const char* const file : {"/texts.qvx", "/scenes.qvx", "/older.qvx"}) {
        const auto makeFile = [&] {
            // copy_file refuses to write over a file that exists, so the old one goes first.
            std::filesystem::remove(path);
            std::filesystem::copy_file(QVX_SAMPLES + std::string(file), path);
        };
        makeFile();
        const HDRAWING whole = LoadDrawing(path.c_str());
        const int32_t count = GetDrawingSymbolCount(whole, WALK_ALL_PAGES);
        FreeDrawing(whole);
        const auto check = [&](HDRAWING loaded) {
            if (!loaded) {
                // Tells a lack of memory from a damaged file, which a host would treat
                // differently.
                EXPECT_EQ(GetLastError(), ERROR_NOT_ENOUGH_MEMORY);
                return;
            }
            EXPECT_EQ(GetDrawingSymbolCount(loaded, WALK_ALL_PAGES), count);
            // Saves over the file it was loaded from, so makeFile has to bring back the original
            // for the next round.
            EXPECT_TRUE(SaveDrawing(loaded, nullptr, SAVE_VERSION_2)); // which holds scenes
            FreeDrawing(loaded);
            makeFile();
        };
        // Counted after the first drawing was freed. Loads that fail must close what they had
        // opened.
        const auto openFiles = CountOpenFiles();
        for (const bool isMoment : {false, true}) {
            endsForAMoment = isMoment;
            Try([&] { return LoadDrawing(path.c_str()); }, check);
        }
        EXPECT_EQ(CountOpenFiles(), openFiles);
    }
}

TEST_F(EndOfMemory, OpensNoThumbnailsWithoutTheirImages)
{
    const auto look = [](HDRAWING thumbnails) {
        const auto pixels = Look(
            [&](HDC dc, const RECT& box) { DrawThumbnail(thumbnails, dc, &box, 0, 0, 0, 0, 0); });
        FreeDrawing(thumbnails);
        return pixels;
    };
    const auto load = [] { return LoadThumbnail(QVX_SAMPLES "/symbols.qvx"); };
    const std::vector<uint32_t> whole = look(load());
    for (const bool isMoment : {false, true}) {
        endsForAMoment = isMoment;
        // Null is fine and is never drawn. Thumbnails that do open must show the same pixels as
        // those loaded without a shortage.
        Try(load, [&](HDRAWING loaded) { EXPECT_TRUE(!loaded || look(loaded) == whole); });
    }
}

TEST_F(EndOfMemory, GivesContextsTheirSettingsBack)
{
    const RECT box{0, 0, 200, 200}, clip{20, 20, 90, 90};
    const HDRAWING shapes = LoadDrawing(QVX_SAMPLES "/shapes.qvx");
    const HDRAWING thumbnails = LoadThumbnail(QVX_SAMPLES "/shapes.qvx");
    const HSYMBOL label = SymbolFromName(drawing, "Texts");
    // Try takes 0 for a failure, so each call must answer otherwise when it succeeds. That is why
    // 1 is added to the answer of DrawThumbnail.
    const std::function<int32_t(HDC dc)> calls[] = {
        [&](HDC dc) {
            return DrawPage(shapes, dc, &box, &clip, nullptr, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0);
        },
        [&](HDC dc) { return DrawLayer(drawing, dc, 1, &box, DRAWOPTION_OWN_STYLES, 0); },
        [&](HDC dc) { return DrawSymbol(drawing, label, dc, &box, DRAWOPTION_OWN_STYLES, 0, 0); },
        [&](HDC dc) { return 1 + DrawThumbnail(thumbnails, dc, &box, 0, 0, 0, 0, 0); },
        [&](HDC dc) {
            RECT content;
            return GetSymbolUnion(drawing, dc, &content, nullptr, 0);
        },
    };
    const HBITMAP bitmap = CreateBitmap(box.right, box.bottom, 1, 32, nullptr);
    const HRGN region = CreateRectRgn(5, 6, 150, 140);
    const auto open = [&](bool isMetafile) {
        const HDC dc = isMetafile ? CreateMetaFileA(nullptr) : CreateCompatibleDC(nullptr);
        // Only the memory context gets a bitmap, a clip region and units of its own. Both kinds
        // get the changed settings.
        if (!isMetafile) {
            SelectObject(dc, bitmap);
            SelectClipRgn(dc, region);
            SetMapMode(dc, MM_ANISOTROPIC);
            SetWindowExtEx(dc, 3, 2, nullptr);
            SetViewportOrgEx(dc, 9, 10, nullptr);
        }
        ChangeSettings(dc);
        return dc;
    };
    const auto close = [](HDC dc) {
        // One way to close both kinds: for a memory context there is no metafile to delete, so
        // DeleteDC takes over.
        if (!DeleteMetaFile(CloseMetaFile(dc))) DeleteDC(dc);
    };
    for (const bool isMetafile : {false, true}) {
        for (const auto& call : calls) {
            HDC dc = open(isMetafile);
            const std::vector<uint32_t> settings = SettingsOf(dc);
            call(dc); // what the library keeps is there now
            close(dc);
            // Counted after a call without shortage and with its context closed, so that whatever
            // the library holds on to is included and only a leak can add to it.
            const int32_t handles = HandleCount();
            dc = open(isMetafile);
            Try([&] { return call(dc); },
                [&](int32_t) {
                    EXPECT_EQ(SettingsOf(dc), settings);
                    // The context has to be closed before handles are counted, as it was for the
                    // first count, and a new one is opened for the next round.
                    close(dc);
                    EXPECT_EQ(HandleCount(), handles);
                    dc = open(isMetafile);
                });
            close(dc);
        }
    }
    DeleteObject(bitmap);
    DeleteObject(region);
}

// Else the host's own RestoreDC would bring back too little where the metafile is played.
TEST_F(EndOfMemory, RecordsNoStateThatWasNotKept)
{
    const auto close = [](HDC dc) {
        const HMETAFILE metafile = CloseMetaFile(dc);
        // Without a buffer the call only tells the size.
        const uint32_t size = GetMetaFileBitsEx(metafile, 0, nullptr);
        DeleteMetaFile(metafile);
        return size;
    };
    const uint32_t empty = close(CreateMetaFileA(nullptr));
    HDC dc = CreateMetaFileA(nullptr);
    Try([&] { return SaveDC(dc); },
        [&](int level) {
            // The metafile has grown if and only if SaveDC gave a level. A record without a level,
            // or a level without a record, fails.
            EXPECT_EQ(close(dc) > empty, level > 0);
            dc = CreateMetaFileA(nullptr);
        });
    close(dc);
}

TEST_F(EndOfMemory, MakesWholeMetafilesOrNone)
{
    for (const char* const file : {"/shapes.qvx", "/symbols.qvx"}) { // the second one has pictures
        const HDRAWING drawn = LoadDrawing((QVX_SAMPLES + std::string(file)).c_str());
        const auto make = [&] { return DrawPageAsMetafile(drawn, nullptr); };
        // Reads the records, then frees both metafile and block, so that calls can be compared by
        // content and leave no handles. No block gives an empty string.
        const auto end = [](HGLOBAL block) {
            std::string records;
            if (block) {
                const HMETAFILE metafile = static_cast<METAFILEPICT*>(GlobalLock(block))->hMF;
                records.resize(GetMetaFileBitsEx(metafile, 0, nullptr));
                GetMetaFileBitsEx(metafile, uint32_t(records.size()), records.data());
                DeleteMetaFile(metafile);
            }
            GlobalFree(block);
            return records;
        };
        const std::string whole = end(make());
        const int32_t handles = HandleCount();
        const auto check = [&](HGLOBAL block) {
            // Either nothing at all or the same records to the byte, so no metafile may lack a
            // part of the page.
            EXPECT_TRUE(!block || end(block) == whole);
            EXPECT_EQ(HandleCount(), handles);
        };
        constexpr int kStep = 23;
        for (const bool isMoment : {false, true}) {
            endsForAMoment = isMoment;
            // With steps of 23 the counts are 1, 24, 47 and so on, as a page takes many
            // allocations.
            Try(make, check, kStep);
        }
        FreeDrawing(drawn);
    }
}

TEST_F(EndOfMemory, EndsDrawings)
{
    const RECT box{0, 0, 200, 200};
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(box.right, box.bottom, 1, 32, nullptr);
    SelectObject(dc, bitmap);
    const auto draw = [&](HDRAWING drawn) {
        return DrawPage(drawn, dc, &box, nullptr, nullptr, DRAWOPTION_OWN_STYLES, VIEW_FIT, 0);
    };
    const HDRAWING plan = LoadDrawing(QVX_SAMPLES "/plan.qvx"); // with tiles
    // Nothing is compared here. The call must come back each time, and succeed once memory
    // suffices.
    Try([&] { return draw(plan); }, [](int32_t) {});

    // Scenes keep what they have made for the next drawing.
    const auto look = [&](HDRAWING drawn) {
        std::vector<uint32_t> pixels(size_t(box.right * box.bottom));
        draw(drawn);
        GetBitmapBits(bitmap, int32_t(pixels.size() * sizeof pixels[0]), pixels.data());
        return pixels;
    };
    constexpr int kStep = 29;
    HDRAWING scenes = LoadDrawing(QVX_SAMPLES "/scenes.qvx");
    // The picture from a drawing that never ran short, taken with the same drawing that the first
    // round then uses.
    const std::vector<uint32_t> whole = look(scenes);
    Try([&] { return draw(scenes); },
        [&](int32_t) {
            // Draws once more with memory back. Anything half made that was kept from the failed
            // drawing would show now.
            EXPECT_TRUE(look(scenes) == whole);
            // Loaded again so that the next round has to make everything itself, instead of using
            // what this look has completed.
            FreeDrawing(scenes);
            scenes = LoadDrawing(QVX_SAMPLES "/scenes.qvx");
        },
        kStep);
    DeleteDC(dc);
    DeleteObject(bitmap);
}

} // namespace
