// Finds, loads and asks the palette libraries. Their palettes are numbered through in the order of
// the libraries' names; those of the special library come last and are not counted.
#include "colour/spot_palettes.h"

#include "platform/platform.h"
#include "storage/services/path_name.h"

#include <algorithm>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

namespace
{

// Looks for palette libraries in the folder of its own module, loads them on the first question
// and passes questions on to them. Everything hangs on `palettes`: GetPalettes fills it once
// through Scan, FindLibrary maps a running palette number to a library, and Ask calls that
// library's export with the library's own number. Where a palette or an export is missing, callers
// get a neutral answer instead of an error. SpotPalUnloadAll puts the state back to the beginning,
// and the next question scans again.
constexpr char kPattern[] = "QVXSPTC*.DLL";
constexpr char kSpecialLibrary[] = "QVXSPTCP.DLL";
constexpr int32_t kMostPalettes = 65536; // beyond any library that tells the truth

// The exports of a palette library. All but the first take a palette of this library, from 0 on.
struct ENTRYPOINTS {
    int32_t (*getCount)();
    const char* (*getName)(int32_t palette);
    uint32_t (*getGREId)(int32_t palette);
    int32_t (*getColorCount)(int32_t palette);
    int32_t (*getColor)(int32_t palette, uint32_t model, int32_t color, uint32_t* value);
    const char* (*getColorName)(int32_t palette, uint32_t selector, int32_t color);
};

struct UnloadLibrary {
    void operator()(HMODULE module) const { FreeLibrary(module); }
};
using LIBRARY = std::unique_ptr<std::remove_pointer_t<HMODULE>, UnloadLibrary>;

// Covers the palette numbers from `base` to `base + count - 1`. The entries point into the module
// that `library` holds, so they may be called only as long as this element exists.
struct PALETTELIBRARY {
    LIBRARY library;
    int32_t base; // number of its first palette
    int32_t count;
    ENTRYPOINTS entries; // null where the library has none
};

struct PALETTES {
    bool isScanned = false;
    std::vector<PALETTELIBRARY> libraries;
    int32_t regularCount = 0;
    int32_t specialCount = 0;
    std::vector<uint32_t> engineIds; // of every palette, once they have been asked for
};
PALETTES palettes;

// The field's type alone decides how the export will be called; nothing checks it against the
// library. A missing export leaves null, which Ask tests for.
template <class Function> void Find(Function& entry, HMODULE module, const char* name)
{
    entry = reinterpret_cast<Function>(GetProcAddress(module, name));
}

ENTRYPOINTS FindEntryPoints(HMODULE module)
{
    ENTRYPOINTS entries;
    Find(entries.getCount, module, "GetNumSpotPals");
    Find(entries.getName, module, "GetSpotPalName");
    Find(entries.getGREId, module, "GetSpotPalGREId");
    Find(entries.getColorCount, module, "GetNumSpotPalColors");
    Find(entries.getColor, module, "GetSpotPalColor");
    Find(entries.getColorName, module, "GetSpotPalColorName");
    return entries;
}

// Adds the library's palettes to `total`, behind all others there are.
void LoadPalettes(const std::string& path, int32_t& total)
{
    LIBRARY library(LoadLibraryA(path.c_str()));
    if (!library) return;
    const ENTRYPOINTS entries = FindEntryPoints(library.get());
    // Both counters together give the next free number, so `total` has to be one of them. After 12
    // palettes a library with 5 gets the numbers 12 to 16.
    const int32_t base = palettes.regularCount + palettes.specialCount;
    const int32_t count = entries.getCount ? entries.getCount() : 0;
    // Subtracting on the right keeps a huge count from overflowing a sum. A library refused here
    // is released again on return.
    if (count <= 0 || count > kMostPalettes - base) return;
    palettes.libraries.push_back({std::move(library), base, count, entries});
    total += count;
}

std::string GetOwnFolder()
{
    char path[1024];
    // The address of this very function finds the module that contains this code, which need not
    // be the program's own file.
    GetModuleFileNameA(ModuleOfAddress(reinterpret_cast<const void*>(&GetOwnFolder)), path,
                       sizeof path);
    CPathName own;
    own.fullPath = path;
    own.Update(PATH_SPLIT);
    const std::string folder = own.GetParts(true, true, false, false);
    return folder.ends_with('\\') ? folder : folder + '\\';
}

void Scan()
{
    // Set before the search, so that a folder without libraries isn't searched again at every
    // question.
    palettes.isScanned = true;
    const std::string folder = GetOwnFolder();
    std::vector<std::string> names;
    WIN32_FIND_DATAA found;
    const HANDLE search = FindFirstFileA((folder + kPattern).c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return;
    do {
        names.push_back(found.cFileName);
    } while (FindNextFileA(search, &found));
    FindClose(search);

    // The search promises no order, but the palette numbers depend on it.
    std::sort(names.begin(), names.end());
    const auto isRegular = [](const std::string& name) {
        return _stricmp(name.c_str(), kSpecialLibrary) != 0;
    };
    // Puts the special library last and keeps the others sorted. The regular palettes thus have
    // the numbers from 0 to SpotPalCount() - 1, and the special ones follow.
    const auto special = std::stable_partition(names.begin(), names.end(), isRegular);
    for (auto name = names.begin(); name != names.end(); ++name)
        LoadPalettes(folder + *name,
                     name < special ? palettes.regularCount : palettes.specialCount);
}

PALETTES& GetPalettes()
{
    if (!palettes.isScanned) Scan();
    return palettes;
}

// Null for numbers that no library has, among them -1, the answer of SpotPalIndexFromGREId for an
// unknown id.
const PALETTELIBRARY* FindLibrary(int32_t palette)
{
    for (const PALETTELIBRARY& library : GetPalettes().libraries) {
        if (palette >= library.base && palette - library.base < library.count) return &library;
    }
    return nullptr;
}

// Calls an entry point of the library that has the palette, or answers `missing`.
template <class Result, class... Parameters, class... Arguments>
Result Ask(Result (*ENTRYPOINTS::*entry)(int32_t, Parameters...), Result missing, int32_t palette,
           Arguments... arguments)
{
    const PALETTELIBRARY* library = FindLibrary(palette);
    if (!library || !(library->entries.*entry)) return missing;
    // Libraries count their own palettes from 0: number 14 in a library with base 12 is its
    // palette 2.
    return (library->entries.*entry)(palette - library->base, arguments...);
}

} // namespace

int32_t SpotPalCount()
{
    return GetPalettes().regularCount;
}

int32_t SpotPalIndexFromGREId(uint32_t engineId)
{
    // GetPalettes has to run before the counts are read, because it may still have to scan. The
    // loop asks the libraries only the first time; afterwards the list is complete.
    std::vector<uint32_t>& ids = GetPalettes().engineIds;
    const int32_t count = palettes.regularCount + palettes.specialCount;
    for (int32_t palette = int32_t(ids.size()); palette < count; ++palette)
        ids.push_back(SpotPalGetGREId(palette));
    // Where two palettes share an id, the one with the lower number wins.
    const auto found = std::find(ids.begin(), ids.end(), engineId);
    return found == ids.end() ? -1 : int32_t(found - ids.begin());
}

const char* SpotPalGetName(int32_t palette)
{
    return Ask(&ENTRYPOINTS::getName, "", palette);
}

uint32_t SpotPalGetGREId(int32_t palette)
{
    return Ask(&ENTRYPOINTS::getGREId, 0u, palette);
}

// An unknown palette has 0 colours, so no index passes the range checks built on this.
int32_t SpotPalGetColorCount(int32_t palette)
{
    return Ask(&ENTRYPOINTS::getColorCount, 0, palette);
}

const char* SpotPalGetColorName(int32_t palette, uint32_t selector, int32_t color)
{
    return Ask(&ENTRYPOINTS::getColorName, "", palette, selector, color);
}

int32_t SpotPalGetColor(int32_t palette, uint32_t model, int32_t color, uint32_t& value)
{
    constexpr uint32_t kBlackInk = 0x64000000; // 100 percent in the highest byte
    // Set before the call, so that without a library or export the value is still black: 100
    // percent black ink, or 0 in the other models.
    value = model == 0 || model == SPOTMODEL_CMYK ? kBlackInk : 0;
    return Ask(&ENTRYPOINTS::getColor, 0, palette, model, color, &value);
}

void SpotPalUnloadAll()
{
    // Dropping the list releases every library. The ids go with it, since a new scan may number
    // the palettes differently. Names handed out earlier may point into a released library and
    // must not be used any more.
    palettes = {};
}
