// The section's name decides where it lies: a few are the machine's, all others the user's.
#include "storage/services/settings.h"

#include <algorithm>
#include <memory>

namespace
{

// Reads settings from the Windows registry. A section's name is looked up in a small table, which
// decides both the root and the path of its key. GetDword and GetString open that key, compare the
// value's type and then leave the reading to the query functions; a failure on the way ends in the
// caller's default. Keys opened for one call are closed by OpenKey, while OpenSectionKey hands out
// a bare key.
constexpr const char* kProductKey = "Software\\Vantorelle\\Tavoline\\7.1";
constexpr const char* kSharedKey = "Software\\Vantorelle\\Shared Tools";
constexpr const char* kMakerKey = "Software\\Vantorelle";
constexpr uint32_t kQueryAccess = 1;

struct MACHINESECTION {
    const char* name;
    const char* base;
};
constexpr MACHINESECTION kMachineSections[] = {
    {"Settings", kProductKey},
    {"Qvx Font Aliases", kProductKey},
    {"Qvx Font Adjust", kProductKey},
    {"Qvxfma\\7.9", kProductKey},
    {"Quenzel", kSharedKey},
    {"Rendering Engine", kSharedKey},
    {"User", kMakerKey},
};

const MACHINESECTION* FindMachineSection(const char* section)
{
    const auto found = std::ranges::find_if(kMachineSections, [section](const auto& known) {
        // Case is ignored, as the registry does with key names, so "user" and "User" lead to the
        // same place.
        return _stricmp(known.name, section) == 0;
    });
    return found == std::end(kMachineSections) ? nullptr : found;
}

HKEY SettingsGetRootKey(const char* section)
{
    // Uses the same table as SettingsGetKeyPath. A section added there changes its root and its
    // base together.
    return FindMachineSection(section) ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER;
}

std::string SettingsGetKeyPath(const char* section)
{
    const MACHINESECTION* const known = FindMachineSection(section);
    // A section that isn't in the table goes below the product's key, in the user's root.
    return std::string(known ? known->base : kProductKey) + '\\' + section;
}

// unique_ptr doesn't call this for a null key, so a section that couldn't be opened needs no test
// before it is let go.
struct CloseKey {
    void operator()(HKEY key) const { RegCloseKey(key); }
};
using OpenKey = std::unique_ptr<std::remove_pointer_t<HKEY>, CloseKey>;

HKEY OpenPath(const char* section, const std::string& path)
{
    HKEY key = nullptr;
    const int32_t result =
        RegOpenKeyExA(SettingsGetRootKey(section), path.c_str(), 0, kQueryAccess, &key);
    return result == ERROR_SUCCESS ? key : nullptr;
}

OpenKey OpenSection(const char* section)
{
    return OpenKey(OpenPath(section, SettingsGetKeyPath(section)));
}

bool HasType(HKEY key, const char* name, uint32_t wanted)
{
    uint32_t type = 0;
    // Asks for the type alone, without data. The query functions don't look at types, so this has
    // to come first; a REG_EXPAND_SZ value, for one, is not taken for REG_SZ.
    return key && RegQueryValueExA(key, name, nullptr, &type, nullptr, nullptr) == ERROR_SUCCESS &&
           type == wanted;
}

} // namespace

uint32_t CSettings::GetDword(const char* section, const char* name, uint32_t otherwise)
{
    const OpenKey key = OpenSection(section);
    return HasType(key.get(), name, REG_DWORD) ? SettingsQueryDword(key.get(), name, otherwise)
                                               : otherwise;
}

std::string CSettings::GetString(const char* section, const char* name, const char* otherwise)
{
    const OpenKey key = OpenSection(section);
    return HasType(key.get(), name, REG_SZ) ? SettingsQueryString(key.get(), name, otherwise)
                                            : otherwise;
}

std::vector<std::string> CSettings::GetValueNames(const char* section)
{
    std::vector<std::string> names;
    const OpenKey key = OpenSection(section);
    if (!key) return names;
    for (;;) {
        char name[261];
        // Set again in each round, because RegEnumValueA replaces it with the length of the name
        // it found.
        uint32_t size = sizeof name - 1; // longer names end the list
        // The number of names found so far is also the index of the next value. The end of the
        // list and a real failure look alike here: the names collected until then are returned.
        if (RegEnumValueA(key.get(), uint32_t(names.size()), name, &size, nullptr, nullptr, nullptr,
                          nullptr) != ERROR_SUCCESS) {
            return names;
        }
        names.emplace_back(name);
    }
}

HKEY CSettings::OpenSectionKey(const char* section)
{
    // The path is always below the product's key; only the root still follows the table.
    return OpenPath(section, std::string(kProductKey) + '\\' + section);
}

uint32_t SettingsQueryDword(HKEY key, const char* name, uint32_t otherwise)
{
    // Four bytes are offered, so a longer value fails and gives the default. A shorter one fills
    // the low bytes, and the zero set here stays in the others.
    uint32_t value = 0, size = sizeof value;
    const int32_t result =
        RegQueryValueExA(key, name, nullptr, nullptr, reinterpret_cast<uint8_t*>(&value), &size);
    return result == ERROR_SUCCESS ? value : otherwise;
}

std::string SettingsQueryString(HKEY key, const char* name, const char* otherwise)
{
    uint32_t size = 0;
    // The first call only asks for the size in bytes. If the value grows before the second call,
    // that one fails and the default is returned.
    if (RegQueryValueExA(key, name, nullptr, nullptr, nullptr, &size) != ERROR_SUCCESS) {
        return otherwise;
    }
    std::string text(size, 0);
    if (RegQueryValueExA(key, name, nullptr, nullptr, reinterpret_cast<uint8_t*>(text.data()),
                         &size) != ERROR_SUCCESS) {
        return otherwise;
    }
    // The stored bytes may lack a NUL or have some to spare. The string's own terminator ends the
    // text in the first case, and the copy stops early in the second.
    return text.c_str(); // up to its NUL
}
