// Settings, read from one text file that the user writes and that is never written here:
//   [HKEY_CURRENT_USER\Software\...]   a section, with its full name
//   Name = 300                         a number, decimal or 0x
//   Name = "text"                      in which \" and \\ stand for " and \ themselves
//   # comment
#include "platform/system/handle_table.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <vector>

namespace
{

constexpr size_t kLongestLine = 65536;

struct CaselessLess {
    bool operator()(const std::string& a, const std::string& b) const
    {
        // Names that differ only in case count as one key, for sections and for values.
        return _stricmp(a.c_str(), b.c_str()) < 0;
    }
};

struct Value {
    std::string name;
    uint32_t type;
    std::string data; // as callers get it: a text with its NUL, or the four bytes of a number
};

struct Section {
    std::vector<Value> values; // in file order
    // Maps a name to its position in `values`. Values are replaced but never removed or moved, so
    // the positions stay right.
    std::map<std::string, size_t, CaselessLess> places;
};
using Settings = std::map<std::string, Section, CaselessLess>;

std::string_view Trim(std::string_view text)
{
    // The carriage return is among the blanks so that files with CR LF line ends read the same.
    // The result is a view into `text` and must not outlive it.
    constexpr const char* kBlanks = " \t\r";
    const size_t first = text.find_first_not_of(kBlanks);
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

bool IsEndOfLine(std::string_view rest)
{
    rest = Trim(rest);
    return rest.empty() || rest[0] == '#';
}

std::optional<Value> ParseText(std::string_view text)
{
    Value value{{}, REG_SZ, {}};
    // Starts behind the opening quote, which AddValue has already seen.
    for (size_t i = 1; i < text.size(); ++i) {
        if (text[i] == '"') {
            // Anything but blanks or a comment behind the closing quote spoils the whole value.
            if (!IsEndOfLine(text.substr(i + 1))) return {};
            value.data += '\0';
            return value;
        }
        // A backslash before any other character stands for itself, so "C:\dir" keeps its one
        // backslash and "C:\\dir" gives the same text. An escaped quote doesn't end the text.
        const bool isEscape =
            text[i] == '\\' && i + 1 < text.size() && (text[i + 1] == '"' || text[i + 1] == '\\');
        if (isEscape) ++i;
        value.data += text[i];
    }
    return {};
}

std::optional<Value> ParseNumber(std::string_view text)
{
    const int base = text.starts_with("0x") ? 16 : 10;
    // from_chars doesn't accept the prefix itself.
    if (base == 16) text.remove_prefix(2);
    uint32_t number;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number, base);
    // Signs and numbers above 4294967295 are refused by from_chars for this type, and "300px" by
    // what follows the digits. "300 # wide" passes.
    if (error != std::errc() || !IsEndOfLine({end, text.end()})) return {};
    Value value{{}, REG_DWORD, std::string(sizeof number, 0)};
    std::memcpy(value.data.data(), &number, sizeof number);
    return value;
}

void AddValue(Section& section, std::string_view line)
{
    const size_t equals = line.find('=');
    // A '#' before the '=' makes the line a comment. One behind it may belong to a quoted text, so
    // the parsers deal with it.
    if (equals == line.npos || line.find('#') < equals) return;
    const std::string_view name = Trim(line.substr(0, equals));
    const std::string_view text = Trim(line.substr(equals + 1));
    if (name.empty() || text.empty()) return;
    std::optional<Value> value = text[0] == '"' ? ParseText(text) : ParseNumber(text);
    // A line that can't be read leaves an earlier value of the same name in force.
    if (!value) return;
    value->name = name;
    // A new name gets the position that push_back is about to fill: with two values present, 2. A
    // known name keeps the position it has.
    const auto [place, isNew] = section.places.try_emplace(value->name, section.values.size());
    if (isNew) {
        section.values.push_back(std::move(*value));
    } else {
        // The last line for a name wins, but stays at the first one's place in the order that
        // RegEnumValueA shows.
        section.values[place->second] = std::move(*value);
    }
}

Settings ParseSettings(std::istream& file)
{
    Settings settings;
    // Null until a good section line comes, so values above the first one are ignored.
    Section* section = nullptr;
    for (std::string text; std::getline(file, text);) {
        const std::string_view line = Trim(text);
        const bool isTooLong = text.size() > kLongestLine;
        if (line.starts_with('[')) {
            // Values below a damaged section line belong to no section, not to the one before.
            const size_t end = isTooLong ? line.npos : line.find(']');
            const bool isSection = end != line.npos && IsEndOfLine(line.substr(end + 1));
            // A section that appears twice goes on where it left off. The pointer stays good while
            // others are added, because map entries don't move.
            section = isSection ? &settings[std::string(line.substr(1, end - 1))] : nullptr;
        } else if (section && !isTooLong) {
            AddValue(*section, line);
        }
    }
    return settings;
}

std::string SettingsPath()
{
    if (const char* path = std::getenv("QVX_SETTINGS")) return path;
    const char* const folder = std::getenv("XDG_CONFIG_HOME");
    // Unlike the variable above, this one counts only if it isn't empty.
    if (folder && *folder) return std::string(folder) + "/qvx/settings";
    const char* const home = std::getenv("HOME");
    return std::string(home ? home : "") + "/.config/qvx/settings";
}

// The settings as the file has them now. It is read anew only when its time or size has changed.
std::shared_ptr<const Settings> CurrentSettings()
{
    struct Cache {
        std::mutex lock;
        std::string path;
        timespec time;
        off_t size;
        std::shared_ptr<const Settings> settings;
    };
    static Cache& cache = *new Cache; // still there when the last static objects go
    // Held while the file is read too, so threads that notice the same change don't each parse it.
    std::lock_guard guard(cache.lock);

    // Asked anew at each call, so a change of the environment takes effect, and a different path
    // counts as a changed file.
    const std::string path = SettingsPath();
    struct stat info;
    // Without a regular file there are no settings, and that is no error. The cache is left alone,
    // so the same file coming back unchanged isn't read again.
    if (stat(path.c_str(), &info) != 0 || !S_ISREG(info.st_mode)) {
        static const auto& none = *new auto(std::make_shared<const Settings>());
        return none;
    }
    const bool isSame = cache.settings && path == cache.path && info.st_size == cache.size &&
                        info.st_mtim.tv_sec == cache.time.tv_sec &&
                        info.st_mtim.tv_nsec == cache.time.tv_nsec;
    if (!isSame) {
        std::ifstream file(path, std::ios::binary);
        // A new object replaces the old one instead of changing it: open keys still point into the
        // old settings, which live until the last of those keys is closed.
        cache.settings = std::make_shared<const Settings>(ParseSettings(file));
        cache.path = path;
        // Time and size were taken before the reading. If the file changes in between, they no
        // longer fit at the next call and it is read again.
        cache.time = info.st_mtim;
        cache.size = info.st_size;
    }
    return cache.settings;
}

// A section found in the settings, which it keeps alive.
std::shared_ptr<const Section> FindSection(const std::string& name)
{
    std::shared_ptr<const Settings> settings = CurrentSettings();
    const auto section = settings->find(name);
    if (section == settings->end()) return nullptr;
    // The pointer aims at the section but shares ownership of the whole settings, so the section
    // lives on after the cache has moved to newer ones.
    return {std::move(settings), &section->second};
}

const Value* FindValue(const Section& section, const char* name)
{
    const auto place = name ? section.places.find(name) : section.places.end();
    return place == section.places.end() ? nullptr : &section.values[place->second];
}

class SettingsKey final : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::SettingsKey;
    SettingsKey(std::string name, std::shared_ptr<const Section> section)
        : HandleObject(kKind), name(std::move(name)), section(std::move(section))
    {
    }

    // The full name from the root on, to which RegOpenKeyExA appends the path of a key below.
    const std::string name;
    const std::shared_ptr<const Section> section; // as it was when the key was opened
};

// `size` is the room at `data` and becomes the value's size; without data only that is told.
int32_t GiveValue(const Value& value, uint32_t* type, uint8_t* data, uint32_t* size)
{
    if (type) *type = value.type;
    // The room is read before `*size` is overwritten. Data without a size counts as no room and
    // ends in ERROR_MORE_DATA.
    const uint32_t room = size ? *size : 0;
    if (size) *size = uint32_t(value.data.size());
    if (!data) return ERROR_SUCCESS;
    // By now `*size` tells the need, so the caller can try again: "text" with room for 4 fails and
    // reports 5, its NUL included.
    if (value.data.size() > room) return ERROR_MORE_DATA;
    std::memcpy(data, value.data.data(), value.data.size());
    return ERROR_SUCCESS;
}

} // namespace

int32_t RegOpenKeyExA(HKEY root, const char* path, uint32_t, uint32_t, HKEY* key)
{
    if (!key) return ERROR_FILE_NOT_FOUND;
    *key = nullptr;
    std::string name;
    if (root == HKEY_CURRENT_USER) {
        name = "HKEY_CURRENT_USER";
    } else if (root == HKEY_LOCAL_MACHINE) {
        name = "HKEY_LOCAL_MACHINE";
    } else if (const SettingsKey* parent = HandleFindAs<SettingsKey>(root)) {
        name = parent->name;
    } else {
        return ERROR_FILE_NOT_FOUND;
    }
    // A null or empty path opens the section of `root` itself.
    if (path && *path) name.append("\\").append(path);
    // Looks in the file as it is now, not in the parent's older state. Only a section with its own
    // line is found: [HKEY_CURRENT_USER\Software\A] alone doesn't make HKEY_CURRENT_USER\Software
    // a key.
    std::shared_ptr<const Section> section = FindSection(name);
    if (!section) return ERROR_FILE_NOT_FOUND;
    *key = HandleMakeAs<HKEY>(std::make_unique<SettingsKey>(std::move(name), std::move(section)));
    return *key ? ERROR_SUCCESS : int32_t(ERROR_NOT_ENOUGH_MEMORY);
}

int32_t RegCloseKey(HKEY key)
{
    // The kind is tested first so that a handle of another kind stays in the table. The object
    // taken out is destroyed within the condition, which lets go of its section.
    if (!HandleFindAs<SettingsKey>(key) || !HandleTake(key)) return ERROR_FILE_NOT_FOUND;
    return ERROR_SUCCESS;
}

int32_t RegQueryValueExA(HKEY key, const char* name, uint32_t*, uint32_t* type, uint8_t* data,
                         uint32_t* size)
{
    const SettingsKey* open = HandleFindAs<SettingsKey>(key);
    const Value* value = open ? FindValue(*open->section, name) : nullptr;
    if (!value) return ERROR_FILE_NOT_FOUND;
    return GiveValue(*value, type, data, size);
}

int32_t RegEnumValueA(HKEY key, uint32_t index, char* name, uint32_t* nameSize, uint32_t*,
                      uint32_t* type, uint8_t* data, uint32_t* size)
{
    const SettingsKey* open = HandleFindAs<SettingsKey>(key);
    if (!open || !name || !nameSize) return ERROR_FILE_NOT_FOUND;
    // Callers count up from 0 until this answer. The key's section never changes, so no value is
    // skipped or shown twice, even if the file is edited meanwhile.
    if (index >= open->section->values.size()) return ERROR_NO_MORE_ITEMS;
    const Value& value = open->section->values[index];
    // The name needs room for its NUL as well: "Name" takes 5 bytes.
    if (value.name.size() >= *nameSize) return ERROR_MORE_DATA;
    std::memcpy(name, value.name.c_str(), value.name.size() + 1);
    *nameSize = uint32_t(value.name.size()); // without the NUL
    // The name is already written here, even if the value then turns out not to fit.
    return GiveValue(value, type, data, size);
}

uint32_t GetProfileStringA(const char* section, const char* key, const char* otherwise, char* out,
                           uint32_t size)
{
    if (!out || size == 0) return 0;
    std::string text = otherwise ? otherwise : "";
    // The section "Fonts" stands in the file as [win.ini\Fonts]. `values` must live as long as
    // `value`, which points into it.
    const auto values = section ? FindSection(std::string("win.ini\\") + section) : nullptr;
    if (const Value* value = values ? FindValue(*values, key) : nullptr) {
        uint32_t number = 0;
        if (value->type == REG_DWORD) std::memcpy(&number, value->data.data(), sizeof number);
        // A number is given as decimal text, even if the file has it in hexadecimal. c_str leaves
        // out the NUL that is stored with a text.
        text = value->type == REG_DWORD ? std::to_string(number) : value->data.c_str();
    }
    // Too long a text is cut to leave room for the NUL: "300" with a size of 3 gives "30" and
    // answers 2.
    const size_t length = std::min<size_t>(text.size(), size - 1);
    text.copy(out, length);
    out[length] = 0;
    return uint32_t(length);
}
