// A host that makes every mistake: it calls each exported function with one null after another,
// with a drawing that it has freed and with numbers out of range, gets the failure's answer, and
// its drawing stays as it was. It sees nothing but the public headers and the shared library.
#include "platform/temporary_folder.h"
#include "qvxrdr32.h"

#include <gtest/gtest.h>

#include <limits>
#include <stdexcept>
#include <tuple>
#include <utility>

namespace
{

// Each test starts with the sample loaded and drawn once, the stale handle `freed`, and a snapshot
// in `before` that calls bound to fail must leave unchanged.
class HostMistakes : public testing::Test
{
protected:
    HostMistakes()
    {
        SelectObject(dc, bitmap);
        Draw(); // bounds that drawing finds out are saved too
        FreeDrawing(freed);
        before = Everything();
    }
    ~HostMistakes() override
    {
        // Tests leave other drawings loaded or free `drawing` themselves, so everything goes at
        // once instead of one handle.
        FreeAllDrawings();
        // A bitmap cannot be deleted while a device context has it selected, so the context goes
        // first.
        DeleteDC(dc);
        DeleteObject(bitmap);
    }

    int32_t Draw()
    {
        return DrawPage(drawing, dc, &box, nullptr, nullptr, DRAWOPTION_OWN_STYLES,
                        VIEW_FIT | VIEW_CENTRE, 0);
    }

    // The drawing as a file, and its view.
    std::string Everything()
    {
        const std::string file = folder.Path("state.qvx");
        POINT offset{0, 0};
        EXPECT_EQ(SaveDrawing(drawing, file.c_str(), 0), 1);
        EXPECT_EQ(GetCurrentViewOffset(drawing, &offset), 1);
        return ReadWholeFile(file) + std::to_string(GetCurrentScalePercentage(drawing)) + " " +
               std::to_string(offset.x) + " " + std::to_string(offset.y);
    }

    // Calls with each pointer in turn as null, and with a drawing that is gone. What is null in
    // `good` may be null.
    template <class Result, class... Parameters>
    void NeedsAll(const char* name, std::type_identity_t<Result> failure,
                  Result (*function)(Parameters...),
                  const std::type_identity_t<std::tuple<Parameters...>>& good)
    {
        // Every call has one pointer null or stale, so the good set as a whole is never passed.
        // That is why FreeDrawing or RemoveSymbol can be listed with the real drawing. For
        // GetSymbolRect with drawing, lawn and &box it makes four calls: null drawing, freed
        // drawing, null symbol, null rectangle.
        auto arguments = good;
        const auto tryWithout = [&](auto& argument) {
            // Numbers are passed over; function pointers count as pointers, so callbacks are tried
            // too.
            if constexpr (std::is_pointer_v<std::remove_reference_t<decltype(argument)>>) {
                const auto kept = std::exchange(argument, nullptr);
                // Null in the good set already means optional, and there is nothing to put back.
                if (!kept) return;
                EXPECT_EQ(std::apply(function, arguments), failure) << name;
                if constexpr (std::is_same_v<decltype(kept), const HDRAWING>) {
                    // A handle whose drawing is gone must get the same answer as null.
                    argument = freed;
                    EXPECT_EQ(std::apply(function, arguments), failure) << name;
                }
                EXPECT_TRUE(Everything() == before) << name;
                argument = kept;
            }
        };
        std::apply([&](auto&... each) { (tryWithout(each), ...); }, arguments);
    }

    const TemporaryFolder folder;
    const HDRAWING drawing = LoadDrawing(QVX_SAMPLES "/plan.qvx");
    const HDRAWING freed = LoadDrawing(QVX_SAMPLES "/plan.qvx");
    const HSYMBOL lawn = SymbolFromName(drawing, "Lawn"), piano = SymbolFromName(drawing, "Piano");
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(80, 60, 1, 32, nullptr);
    RECT box{0, 0, 80, 60};
    POINT point{40, 30};
    uint32_t number = 0;
    char text[16] = "";
    std::string before;
};

// NeedsAll deduces its types from the function alone, and the braces build a tuple of exactly
// those parameter types, so 0, nullptr and text convert without casts.
#define NEEDS_ALL(failure, function, ...) NeedsAll(#function, failure, function, {__VA_ARGS__})

// The good value for callback arguments. NEEDS_ALL expects the failure before any symbol is
// visited, so it should not run there.
int32_t Stop(HSYMBOL, uintptr_t)
{
    return 1;
}

TEST_F(HostMistakes, NullsWhileLoadingAndDrawing)
{
    const LOADDRAWINGPARAMS nowhere{sizeof nowhere, nullptr, 1};
    EXPECT_EQ(LoadDrawingEx(&nowhere), nullptr);
    SetLoadStatusCallback(nullptr, 0, 10);
    SetDrawStatusCallback(nullptr, 0);
    NEEDS_ALL(nullptr, LoadDrawing, text);
    NEEDS_ALL(nullptr, LoadDrawingEx, &nowhere);
    NEEDS_ALL(nullptr, LoadThumbnail, text);
    NEEDS_ALL(0, SaveDrawing, drawing, nullptr, 0);
    NEEDS_ALL(0, FreeDrawing, drawing);
    NEEDS_ALL(0, GetDrawingVersion, drawing);

    NEEDS_ALL(0, DrawPage, drawing, dc, &box, nullptr, nullptr, 1, VIEW_FIT, 0);
    NEEDS_ALL(0, DrawLayer, drawing, dc, 1, &box, 1, 1);
    NEEDS_ALL(0, DrawSymbol, drawing, lawn, dc, &box, 1, 0, 1);
    NEEDS_ALL(0, DrawThumbnail, drawing, dc, &box, 0, 0, 0, 0, 0);
    NEEDS_ALL(nullptr, DrawPageAsMetafile, drawing, nullptr);
    // A null symbol stands for the whole page, so NEEDS_ALL skips it; this adds a real symbol
    // without a drawing.
    EXPECT_EQ(DrawPageAsMetafile(nullptr, lawn), nullptr);
    EXPECT_EQ(ReadAndConvert3DScene(nullptr), nullptr);
    NEEDS_ALL(0, GetCurrentScalePercentage, drawing);
    NEEDS_ALL(0, GetCurrentViewOffset, drawing, &point);
    NEEDS_ALL(0, GetSymbolUnion, drawing, dc, &box, nullptr, 0);
    NEEDS_ALL(0, GetSymbolUnionLogical, drawing, &box, 0);
    NEEDS_ALL(0, GetSymbolRect, drawing, lawn, &box);
    NEEDS_ALL(0, GetSymbolRectLogical, drawing, lawn, &box);
}

TEST_F(HostMistakes, NullsForPagesAndSearches)
{
    COLORREF color1, color2;
    // The failure's answer differs: -1 for the page and layer numbers and GetGroupedSymbolCount,
    // but 0 for the symbol counts of a drawing, page or layer.
    NEEDS_ALL(-1, GetNumberOfPages, drawing);
    NEEDS_ALL(-1, GetNumberOfLayers, drawing);
    NEEDS_ALL(-1, GetCurrentPage, drawing);
    NEEDS_ALL(0, SetCurrentPage, drawing, 1);
    NEEDS_ALL(-1, GetCurrentLayer, drawing);
    NEEDS_ALL(0, SetCurrentLayer, drawing, 1);
    NEEDS_ALL(0, GetPageName, drawing, 1, text, sizeof text);
    NEEDS_ALL(0, GetLayerName, drawing, 1, text, sizeof text);
    NEEDS_ALL(0, GetLayerVisibleFlag, drawing, 1);
    NEEDS_ALL(0, SetLayerVisibleFlag, drawing, 1, 0);
    NEEDS_ALL(0, GetCurrentLayerVisibleFlag, drawing);
    NEEDS_ALL(0, SetCurrentLayerVisibleFlag, drawing, 0);
    NEEDS_ALL(0, SetAllLayerVisibleFlags, drawing, 0);
    NEEDS_ALL(0, GetPageColor, drawing, &number, &color1, &color2);
    NEEDS_ALL(0, SetPageColor, drawing, FILL_KIND_NONE, 0, 0);

    NEEDS_ALL(nullptr, EnumSymbols, drawing, Stop, 0, WALK_ALL_PAGES);
    NEEDS_ALL(0, EnumGroupedSymbol, drawing, piano, Stop, 0, 0);
    NEEDS_ALL(0, IsValidSymbol, drawing, lawn);
    NEEDS_ALL(0, IsGroupedSymbol, drawing, piano);
    NEEDS_ALL(-1, GetGroupedSymbolCount, drawing, piano, 0);
    NEEDS_ALL(0, GetDrawingSymbolCount, drawing, 0);
    NEEDS_ALL(0, GetPageSymbolCount, drawing, 1, 0);
    NEEDS_ALL(0, GetLayerSymbolCount, drawing, 1, 1, 0);
    NEEDS_ALL(0, GetSymType, drawing, lawn, &number);
    NEEDS_ALL(nullptr, SymbolFromID, drawing, 1);
    NEEDS_ALL(nullptr, SymbolFromName, drawing, "Lawn");
    NEEDS_ALL(nullptr, SymbolFromPoint, drawing, &point, nullptr, nullptr);
    NEEDS_ALL(nullptr, ChildSymbolFromPoint, drawing, piano, &point, nullptr);
}

TEST_F(HostMistakes, NullsForSymbols)
{
    COLORREF color;
    GRADIENTFILLINFO gradient{};
    AFFINEMATRIX matrix{1, 0, 0, 1, 0, 0};
    NEEDS_ALL(0, GetSymbolVisibleFlag, drawing, lawn);
    NEEDS_ALL(0, SetSymbolVisibleFlag, drawing, lawn, 0);
    NEEDS_ALL(0, SetAllSymbolVisibleFlags, drawing, 0);
    NEEDS_ALL(0, GetSymbolName, drawing, lawn, text, sizeof text);
    NEEDS_ALL(-1, GetSymbolNameLength, drawing, lawn);
    NEEDS_ALL(0, SetSymbolName, drawing, lawn, nullptr);
    NEEDS_ALL(0, GetProperty, drawing, lawn, "Name", text, sizeof text);
    NEEDS_ALL(-1, GetPropertyLength, drawing, lawn, "Name");
    NEEDS_ALL(0, SetProperty, drawing, lawn, "Name", nullptr);
    NEEDS_ALL(0, GetSymbolID, drawing, lawn, &number);
    NEEDS_ALL(0, SetSymbolID, drawing, lawn, 1);
    NEEDS_ALL(0, GetSymbolText, drawing, lawn, text, sizeof text);
    NEEDS_ALL(-1, GetSymbolTextLength, drawing, lawn);
    NEEDS_ALL(0, SetSymbolText, drawing, lawn, text);
    NEEDS_ALL(0, GetSymbolFillType, drawing, lawn, &number);
    NEEDS_ALL(0, GetSolidSymbolFill, drawing, lawn, &color);
    NEEDS_ALL(0, SetSolidSymbolFill, drawing, lawn, 0, 1);
    NEEDS_ALL(0, GetGradientSymbolFill, drawing, lawn, &gradient);
    NEEDS_ALL(0, SetGradientSymbolFill, drawing, lawn, &gradient, 1);
    NEEDS_ALL(0, SetInvisibleSymbolFill, drawing, lawn, 1);
    NEEDS_ALL(0, GetSymbolLineColor, drawing, lawn, &color);
    NEEDS_ALL(0, SetSymbolLineColor, drawing, lawn, 0, 1);

    NEEDS_ALL(0, GetTransform, drawing, lawn, &matrix);
    NEEDS_ALL(0, SetTransform, drawing, lawn, &matrix);
    NEEDS_ALL(0, MoveSymbol, drawing, lawn, &point);
    NEEDS_ALL(0, RotateSymbol, drawing, lawn, 900, &point);
    NEEDS_ALL(0, ScaleSymbol, drawing, lawn, &point, 2, 2);
    NEEDS_ALL(0, ShearSymbol, drawing, lawn, 100, &point, 1);
    SetCurrentLayer(drawing, 2); // that of the lawn
    // The switch of layers may itself show in the snapshot, so it is taken anew; with the old one
    // NeedsAll would blame the next call.
    before = Everything();
    NEEDS_ALL(0, MoveSymbolToTop, drawing, lawn);
    NEEDS_ALL(0, MoveSymbolToBottom, drawing, lawn);
    NEEDS_ALL(0, StepSymbolUp, drawing, lawn);
    NEEDS_ALL(0, StepSymbolDown, drawing, lawn);
    NEEDS_ALL(0, InsertSymbol, drawing, 1, 1, piano, nullptr);
    NEEDS_ALL(0, AppendSymbol, drawing, 1, 1, piano);
    NEEDS_ALL(0, RemoveSymbol, drawing, 1, 1, lawn);
    NEEDS_ALL(0, ReplaceSymbol, drawing, 1, 1, lawn, piano, 0);
    NEEDS_ALL(nullptr, CopySymbol, lawn);

    EXPECT_EQ(StrToInt(nullptr, nullptr), nullptr);
    EXPECT_EQ(IntToStr(5, nullptr, 0), 0);
    EXPECT_EQ(LongToStr(5, nullptr, 0), 0);
}

TEST_F(HostMistakes, NumbersOutOfRange)
{
    // Pages and layers count from 1, so 0 and -1 lie below the first. At INT32_MIN, taking off 1
    // for an index would overflow.
    for (const int32_t wrong : {0, -1, 99, INT32_MIN, INT32_MAX}) {
        EXPECT_EQ(SetCurrentPage(drawing, wrong), 0);
        EXPECT_EQ(SetCurrentLayer(drawing, wrong), 0);
        EXPECT_EQ(GetPageName(drawing, wrong, text, sizeof text), 0);
        EXPECT_EQ(GetLayerName(drawing, wrong, text, sizeof text), 0);
        EXPECT_EQ(GetLayerVisibleFlag(drawing, wrong), 0);
        EXPECT_EQ(SetLayerVisibleFlag(drawing, wrong, 0), 0);
        // Only one of the two is wrong each time, first (99, 1) and then (1, 99), so a check
        // missing for either page or layer is noticed.
        for (const auto& [page, layer] : {std::pair{wrong, 1}, {1, wrong}}) {
            EXPECT_EQ(InsertSymbol(drawing, page, layer, piano, nullptr), 0);
            EXPECT_EQ(AppendSymbol(drawing, page, layer, piano), 0);
            EXPECT_EQ(RemoveSymbol(drawing, page, layer, lawn), 0);
            EXPECT_EQ(ReplaceSymbol(drawing, page, layer, lawn, piano, 1), 0);
            GetLayerSymbolCount(drawing, page, layer, 0); // counts the current ones
        }
        DrawLayer(drawing, dc, wrong, &box, 1, 0); // draws the current one
    }
    // Comparisons with NaN are false, so a check for too large a value would stop infinity but let
    // NaN through.
    for (const double wrong :
         {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
        const AFFINEMATRIX matrix{1, 0, wrong, 1, 0, 0};
        EXPECT_EQ(SetTransform(drawing, lawn, &matrix), 0);
        EXPECT_EQ(ScaleSymbol(drawing, lawn, &point, 1, wrong), 0);
    }
    // With no room not even the terminating null may be written, and a negative size must not turn
    // into a huge unsigned one. A changed 'x' would show either.
    for (const int32_t noRoom : {0, -1, INT32_MIN}) {
        text[0] = 'x';
        GetPageName(drawing, 1, text, noRoom);
        GetSymbolName(drawing, lawn, text, noRoom);
        GetProperty(drawing, lawn, "material", text, noRoom);
        GetSymbolText(drawing, lawn, text, noRoom);
        EXPECT_EQ(text[0], 'x');
    }
    EXPECT_TRUE(Everything() == before);
}

TEST_F(HostMistakes, RepeatedChangesStopBeforeTheNumbersEnd)
{
    constexpr int kEnough = 2000;
    int slants = 0;
    // 1e200 fits a double, which ends near 1.8e308, but applied twice it would make 1e400, so the
    // second call has to be refused.
    EXPECT_EQ(ScaleSymbol(drawing, lawn, &point, 1e200, 1e200), 1);
    EXPECT_EQ(ScaleSymbol(drawing, lawn, &point, 1e200, 1e200), 0);
    // The sign and the last argument alternate, -1700 with 0 and then 1700 with 1, so the slants
    // build on each other until a call is refused; kEnough ends the loop if none is.
    while (slants < kEnough &&
           ShearSymbol(drawing, lawn, slants % 2 ? 1700 : -1700, &point, slants % 2))
        ++slants;
    EXPECT_LT(slants, kEnough);
    // Even at the limit, the matrix that the library tells must be one that it takes back.
    AFFINEMATRIX told;
    EXPECT_EQ(GetTransform(drawing, lawn, &told), 1);
    EXPECT_EQ(SetTransform(drawing, lawn, &told), 1);
}

TEST_F(HostMistakes, DrawingsFreedWhileInUse)
{
    // Callbacks are plain function pointers and cannot capture, so they reach these as statics.
    // Their values outlive a run of the test, hence the reset of freedOthers below.
    static HDRAWING shown, other;
    static int freedOthers;
    shown = drawing;
    const auto freeAll = [](uintptr_t) -> int32_t {
        EXPECT_EQ(FreeDrawing(shown), 0);
        other = LoadDrawing(QVX_SAMPLES "/plan.qvx");
        EXPECT_EQ(GetNumberOfPages(other), GetNumberOfPages(shown));
        // Takes `other`, which is not in use, and passes over the drawing that is being drawn. The
        // second release of `other` then gives 0, and the callback answers 1.
        freedOthers += FreeAllDrawings();
        return FreeDrawing(other) == 0;
    };
    freedOthers = 0;
    SetDrawStatusCallback(freeAll, 0);
    EXPECT_EQ(Draw(), 1);
    // The callback belongs to no drawing, so left in place it would run when the next fixture
    // draws in its constructor.
    SetDrawStatusCallback(nullptr, 0);
    // Without this the checks inside the callback could pass by never running.
    EXPECT_GT(freedOthers, 0);
    // Only `drawing` is loaded now and the walk is using it, so FreeAllDrawings has none to free
    // and gives 0; the walk goes on to its end and answers null.
    EXPECT_EQ(EnumSymbols(
                  drawing, [](HSYMBOL, uintptr_t) { return FreeAllDrawings(); }, 0, WALK_ALL_PAGES),
              nullptr);
    EXPECT_TRUE(Everything() == before);
    EXPECT_EQ(FreeDrawing(drawing), 1);
}

TEST_F(HostMistakes, FilesThatFailAndWhy)
{
    const std::string damaged = folder.Path("damaged.qvx"), cut = folder.Path("cut.qvx");
    std::string bytes = ReadWholeFile(QVX_SAMPLES "/plan.qvx");
    WriteWholeFile(damaged, std::string(bytes.size(), 'x'));
    WriteWholeFile(cut, bytes.substr(0, bytes.size() / 2));
    const std::string held = folder.Path("held.qvx");
    EXPECT_EQ(SaveDrawing(drawing, held.c_str(), 0), 1);
    const struct {
        std::string path;
        uint32_t error;
    } cases[] = {{folder.Path("nothing.qvx"), ERROR_FILE_NOT_FOUND},
                 {folder.Path("no/folder.qvx"), ERROR_PATH_NOT_FOUND},
                 {folder.Path(""), ERROR_ACCESS_DENIED},
                 {damaged, ERROR_INVALID_DATA},
                 {cut, ERROR_INVALID_DATA}};
    for (const auto& [path, error] : cases) {
        for (const auto load : {LoadDrawing, LoadThumbnail}) {
            EXPECT_EQ(load(path.c_str()), nullptr) << path;
            EXPECT_EQ(GetLastError(), error) << path;
        }
    }
    const std::string chunks = folder.Path("chunks.qvx");
    // The drawing loaded from held.qvx stays loaded until the destructor; while it does, saving
    // onto that file has to end in ERROR_SHARING_VIOLATION below.
    EXPECT_EQ(SaveDrawing(LoadDrawing(held.c_str()), chunks.c_str(), SAVE_VERSION_2), 1);
    for (const std::string& sound : {chunks, std::string(QVX_SAMPLES "/older.qvx")}) {
        // Null with error 0 stands for a sound file without a thumbnail; only the error tells it
        // from a damaged one.
        EXPECT_EQ(LoadThumbnail(sound.c_str()), nullptr) << sound;
        EXPECT_EQ(GetLastError(), 0u) << sound;
    }

    const HDRAWING scenes = LoadDrawing(QVX_SAMPLES "/scenes.qvx");
    const std::string other = folder.Path("other.qvx");
    // With options 0 the scenes are not supported, while SAVE_VERSION_2 gets as far as the file.
    // /dev/full can be opened but refuses each write for want of space.
    const struct {
        const char* path;
        uint32_t options, error;
    } saves[] = {{other.c_str(), 0, ERROR_NOT_SUPPORTED},
                 {"", 0, ERROR_FILE_NOT_FOUND},
                 {held.c_str(), SAVE_VERSION_2, ERROR_SHARING_VIOLATION},
                 {"/dev/full", SAVE_VERSION_2, ERROR_DISK_FULL}};
    for (const auto& [path, options, error] : saves) {
        EXPECT_EQ(SaveDrawing(scenes, path, options), 0) << path;
        EXPECT_EQ(GetLastError(), error) << path;
    }
}

// C++ hosts only: what their callbacks throw ends in the library.
TEST_F(HostMistakes, ExceptionsInCallbacks)
{
    // The return type is spelled out because a lambda that only throws would be deduced as void
    // and not fit the callback type.
    EXPECT_EQ(EnumSymbols(
                  drawing, [](HSYMBOL, uintptr_t) -> int32_t { throw std::runtime_error(""); }, 0,
                  WALK_ALL_PAGES),
              nullptr);
    SetDrawStatusCallback([](uintptr_t) -> int32_t { throw std::runtime_error(""); }, 0);
    EXPECT_EQ(Draw(), 0);
    SetDrawStatusCallback(nullptr, 0);
    // The drawing that was broken off must leave nothing behind that hinders the next one.
    EXPECT_EQ(Draw(), 1);
    EXPECT_TRUE(Everything() == before);
}

} // namespace
