// The process as the library sees it: who it is, the last error, its clock, locks, and the
// libraries it has loaded.
#include "platform/system/descriptor.h"
#include "platform/system/handle_table.h"

#include <atomic>
#include <chrono>
#include <cstring>
#include <dlfcn.h>
#include <filesystem>
#include <link.h>
#include <map>
#include <mutex>
#include <string>

namespace
{

thread_local uint32_t lastError = 0;
std::atomic<uint32_t> errorMode{0};
// Null stands for the steady clock.
std::atomic<uint32_t (*)()> tickSource{nullptr};

// A library, known by its full path. Its handle lasts as long as the process, so a library that is
// unloaded and loaded again keeps it.
class Module final : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::Module;
    explicit Module(std::string path) : HandleObject(kKind), path(std::move(path)) {}

    const std::string path;
    std::atomic<int> loads{0}; // calls of LoadLibraryA without their FreeLibrary
};

struct CloseLibrary {
    void operator()(void* library) const { dlclose(library); }
};
using OpenLibrary = std::unique_ptr<void, CloseLibrary>;

std::string FullPath(const std::string& path)
{
    std::error_code error;
    // Works on the text alone, without following links: "/a/./b/../c.so" becomes "/a/c.so". This
    // lets one library reached by differently written paths have one handle. On an error the
    // result is empty, which ModuleOfPath refuses.
    return std::filesystem::absolute(path, error).lexically_normal().string();
}

const std::string& ProgramPath()
{
    static const auto& path = *new std::string([] { // still there when the last objects go
        std::error_code error;
        return std::filesystem::read_symlink("/proc/self/exe", error).string();
    }());
    return path;
}

HMODULE ModuleOfPath(const std::string& path)
{
    static std::mutex lock;
    static auto* const modules = new std::map<std::string, HMODULE>; // as lasting as the handles
    if (path.empty()) return nullptr;
    std::lock_guard guard(lock);
    HMODULE& module = (*modules)[path];
    // The map holds null for a new path, and also for one whose handle couldn't be made, so a
    // later call tries again. Whether a library really stands at the path is for the caller to
    // know.
    if (!module) module = HandleMakeAs<HMODULE>(std::make_unique<Module>(path));
    return module;
}

} // namespace

HANDLE GetCurrentProcess(void)
{
    // Not an entry of the handle table: as a 64-bit value it is above UINT32_MAX, so HandleFind
    // answers null for it.
    return reinterpret_cast<HANDLE>(intptr_t{-1});
}

HANDLE GetCurrentThread(void)
{
    return reinterpret_cast<HANDLE>(intptr_t{-2});
}

uint32_t GetVersion(void)
{
    return 0x05650004; // below 0x80000000: the family that has no 16-bit limits
}

uint32_t GetLastError(void)
{
    return lastError;
}

void SetLastError(uint32_t error)
{
    lastError = error;
}

uint32_t SetErrorMode(uint32_t mode)
{
    return errorMode.exchange(mode);
}

uint32_t GetTickCount(void)
{
    if (const auto source = tickSource.load()) return source();
    using namespace std::chrono;
    // The cut to 32 bits wraps after about 49.7 days. Unsigned differences stay right across the
    // wrap: from 0xFFFFFFF0 to 0x10 is 32 ms.
    return uint32_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void SetTickSource(uint32_t (*source)(void))
{
    tickSource = source;
}

HMODULE GetModuleHandleA(const char* name)
{
    if (!name) return ModuleOfPath(ProgramPath());
    // The callback must be a plain function without captures, so name and result travel through
    // its data pointer.
    struct Search {
        const char* name;
        std::string path;
    } search{name, {}};
    const auto look = [](dl_phdr_info* library, size_t, void* data) {
        auto& search = *static_cast<Search*>(data);
        const char* const slash = std::strrchr(library->dlpi_name, '/');
        // Compares just the file name, without regard to case, so a `name` that contains a folder
        // never matches. Entries without a slash, such as the program itself with its empty name,
        // are passed over.
        if (!slash || _stricmp(slash + 1, search.name) != 0) return 0;
        search.path = library->dlpi_name;
        // Anything but 0 ends the walk and becomes the result of dl_iterate_phdr, so the first
        // match wins.
        return 1;
    };
    return dl_iterate_phdr(look, &search) ? ModuleOfPath(FullPath(search.path)) : nullptr;
}

HMODULE ModuleOfAddress(const void* address)
{
    Dl_info info;
    link_map* library = nullptr;
    if (!dladdr1(address, &info, reinterpret_cast<void**>(&library), RTLD_DL_LINKMAP) || !library) {
        return nullptr;
    }
    // The loader gives the program itself an empty name.
    return ModuleOfPath(library->l_name[0] ? FullPath(library->l_name) : ProgramPath());
}

uint32_t GetModuleFileNameA(HMODULE handle, char* path, uint32_t size)
{
    if (!path || size == 0) return 0;
    path[0] = 0;
    const Module* module = HandleFindAs<Module>(handle);
    // A path is never cut short: one of 20 characters needs a size of 21 for its NUL. Otherwise
    // the answer is 0 and the text stays empty.
    if (!module || module->path.size() >= size) return 0;
    std::memcpy(path, module->path.c_str(), module->path.size() + 1);
    return uint32_t(module->path.size());
}

// A bare name would be looked up along a search path, where anybody may have put a library.
HMODULE LoadLibraryA(const char* name)
{
    const std::string path = NativePath(name);
    if (path.find('/') == std::string::npos) return nullptr;
    const std::string fullPath = FullPath(path);
    // RTLD_NOW makes a library with an unresolved symbol fail here instead of at some later call.
    // Until the release below, each early return closes the library again.
    OpenLibrary library(dlopen(fullPath.c_str(), RTLD_LOCAL | RTLD_NOW));
    if (!library) return nullptr;
    const HMODULE module = ModuleOfPath(fullPath);
    if (!module) return nullptr;
    ++HandleFindAs<Module>(module)->loads;
    (void)library.release(); // stays open until FreeLibrary
    return module;
}

int FreeLibrary(HMODULE handle)
{
    Module* module = HandleFindAs<Module>(handle);
    if (!module) return 0;
    // The count is lowered only from above 0, so callers can't close more openings than
    // LoadLibraryA made. A library merely found by GetModuleHandleA has none to give back.
    int loads = module->loads;
    while (loads > 0 && !module->loads.compare_exchange_weak(loads, loads - 1)) {
    }
    if (loads <= 0) return 0;
    // Opened once more and closed twice: the first closing is the one of LoadLibraryA.
    const OpenLibrary library(dlopen(module->path.c_str(), RTLD_LAZY | RTLD_NOLOAD));
    // dlclose gives back the opening of LoadLibraryA, and the destructor of `library` the one made
    // just above. The module object and its handle stay for a later load.
    return library && dlclose(library.get()) == 0;
}

void* GetProcAddress(HMODULE handle, const char* name)
{
    const Module* module = HandleFindAs<Module>(handle);
    if (!module || !name) return nullptr;
    // dlopen takes null for the program itself.
    const char* const path = module->path == ProgramPath() ? nullptr : module->path.c_str();
    const OpenLibrary library(dlopen(path, RTLD_LAZY | RTLD_NOLOAD));
    // The extra opening ends on return, so the address found holds only as long as something else
    // keeps the library loaded.
    return library ? dlsym(library.get(), name) : nullptr;
}

void InitializeCriticalSection(CRITICAL_SECTION* section)
{
    // The mutex is recursive, so a thread may enter a section it already holds; it must then leave
    // as often as it entered.
    if (section) section->lock = std::make_unique<std::recursive_mutex>().release();
}

void EnterCriticalSection(CRITICAL_SECTION* section)
{
    if (section && section->lock) static_cast<std::recursive_mutex*>(section->lock)->lock();
}

void LeaveCriticalSection(CRITICAL_SECTION* section)
{
    if (section && section->lock) static_cast<std::recursive_mutex*>(section->lock)->unlock();
}

void DeleteCriticalSection(CRITICAL_SECTION* section)
{
    if (!section) return;
    // The nameless unique_ptr destroys the mutex at the end of this statement. No thread may hold
    // the section or wait for it by then.
    std::unique_ptr<std::recursive_mutex>(static_cast<std::recursive_mutex*>(section->lock));
    section->lock = nullptr;
}

int32_t MulDiv(int32_t a, int32_t b, int32_t c)
{
    if (c == 0) return -1;
    const int64_t product = int64_t{a} * b;
    const bool isNegative = (product < 0) != (c < 0);
    const uint64_t divisor = uint64_t(std::abs(int64_t{c}));
    // Adding half the divisor rounds halves away from zero: 7 * 3 / 2 gives (21 + 1) / 2 = 11, and
    // -7 * 3 / 2 gives -11. The absolute values are taken in 64 bits because that of INT32_MIN
    // doesn't fit into 32.
    const uint64_t quotient = (uint64_t(std::abs(product)) + divisor / 2) / divisor;
    // The negative side reaches one further, to 2147483648. Anything beyond answers -1, as does a
    // zero divisor, though -1 can be a true result as well.
    if (quotient > uint64_t{INT32_MAX} + isNegative) return -1;
    return int32_t(isNegative ? -int64_t(quotient) : int64_t(quotient));
}
