// Searching a folder for the names that fit a pattern.
#include "platform/system/descriptor.h"
#include "platform/system/handle_table.h"

#include <algorithm>
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

namespace
{

// Changes ASCII letters alone, whatever the locale; other bytes have to be equal to fit.
char Capital(char letter)
{
    return letter >= 'a' && letter <= 'z' ? char(letter - ('a' - 'A')) : letter;
}

// `*` stands for any letters or none, `?` for one. Each star first takes nothing, then one letter
// more whenever the rest does not fit; only the last star ever has to give way.
bool FitsPattern(const char* name, const char* pattern)
{
    // `star` is the pattern behind the last star, `starName` the place in the name where that star
    // stops taking letters. With "abac" and "*ac" the star takes nothing, then "a", then "ab", and
    // the rest "ac" fits.
    const char *star = nullptr, *starName = nullptr;
    while (*name) {
        if (*pattern == '*') {
            star = ++pattern;
            starName = name;
        } else if (*pattern == '?' || (*pattern && Capital(*pattern) == Capital(*name))) {
            ++pattern;
            ++name;
        } else if (star) {
            pattern = star;
            name = ++starName;
        } else {
            return false;
        }
    }
    // The name is used up. Stars that are left can stand for nothing, but another letter or `?`
    // cannot: "a" fits "a**" and not "a?".
    while (*pattern == '*')
        ++pattern;
    return !*pattern;
}

// The name in capitals when it has at most eight letters, a dot and three; else the first six
// letters and "~1".
std::string ShortName(const std::string& name)
{
    std::string capitals(name);
    std::transform(name.begin(), name.end(), capitals.begin(), Capital);
    // Without a dot this is the whole length, and afterDot becomes 0. "readme.txt" has 6 and 3 and
    // gives "README.TXT"; "drawings.data" has 8 and 4 and gives "DRAWIN~1".
    const size_t dot = std::min(name.find('.'), name.size());
    const size_t afterDot = name.size() - std::min(dot + 1, name.size());
    const bool fits = dot >= 1 && dot <= 8 && afterDot <= 3 &&
                      name.find('.', dot + 1) == std::string::npos &&
                      name.find(' ') == std::string::npos;
    return fits ? capitals : capitals.substr(0, 6) + "~1";
}

struct CloseFolder {
    void operator()(DIR* folder) const { closedir(folder); }
};

// What a search keeps between calls: the open folder remembers how far it has been read, and
// closes when the handle's object is destroyed.
class FileSearch final : public HandleObject
{
public:
    static constexpr HandleKind kKind = HandleKind::FileSearch;
    explicit FileSearch(std::string pattern) : HandleObject(kKind), pattern(std::move(pattern)) {}

    std::unique_ptr<DIR, CloseFolder> folder; // none when the name was a plain one
    const std::string pattern;
};

bool Describe(int folder, const std::string& path, const std::string& name, WIN32_FIND_DATAA& found)
{
    struct stat info;
    // Follows links: a link to a folder counts as a folder, and one that leads nowhere fails.
    if (fstatat(folder, path.c_str(), &info, 0) != 0) return false;
    const bool isFolder = S_ISDIR(info.st_mode);
    // Clearing it first also ends the names, since string::copy writes no NUL and stops one byte
    // before the end of each array.
    found = {};
    found.dwFileAttributes = isFolder ? FILE_ATTRIBUTE_DIRECTORY : FILE_ATTRIBUTE_NORMAL;
    found.nFileSize = isFolder ? 0 : info.st_size;
    name.copy(found.cFileName, sizeof found.cFileName - 1);
    const std::string shortName = ShortName(name);
    shortName.copy(found.cAlternateFileName, sizeof found.cAlternateFileName - 1);
    return true;
}

bool FindNext(FileSearch& search, WIN32_FIND_DATAA& found)
{
    while (const dirent* entry = search.folder ? readdir(search.folder.get()) : nullptr) {
        const std::string name = entry->d_name;
        if (name == "." || name == ".." || !FitsPattern(name.c_str(), search.pattern.c_str())) {
            continue;
        }
        // Looked up from the open folder, so a change of the process's folder does no harm. An
        // entry that cannot be described, perhaps deleted meanwhile, is passed over.
        if (Describe(dirfd(search.folder.get()), name, name, found)) return true;
    }
    SetLastError(ERROR_NO_MORE_FILES);
    return false;
}

} // namespace

HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found)
{
    const std::string path = NativePath(pattern);
    const size_t nameStart = path.rfind('/') + 1; // 0 without a folder
    auto search = std::make_unique<FileSearch>(path.substr(nameStart));
    bool isFound = false;
    if (!found || search->pattern.empty()) {
        SetLastError(ERROR_FILE_NOT_FOUND);
    } else if (search->pattern.find_first_of("*?") == std::string::npos) {
        // A plain name is asked for directly, so the file system decides about capitals, whereas
        // FitsPattern ignores them.
        isFound = Describe(AT_FDCWD, path, search->pattern, *found) || FailWithErrno(path);
    } else {
        search->folder.reset(opendir(nameStart == 0 ? "." : path.substr(0, nameStart).c_str()));
        if (!search->folder) {
            SetLastError(ERROR_PATH_NOT_FOUND);
        } else if (!(isFound = FindNext(*search, *found))) {
            // Replaces the ERROR_NO_MORE_FILES of FindNext, which is meant for later calls.
            SetLastError(ERROR_FILE_NOT_FOUND);
        }
    }
    const HANDLE handle = isFound ? HandleMake(std::move(search)) : nullptr;
    return handle ? handle : INVALID_HANDLE_VALUE;
}

int FindNextFileA(HANDLE handle, WIN32_FIND_DATAA* found)
{
    FileSearch* search = HandleFindAs<FileSearch>(handle);
    return search && found && FindNext(*search, *found);
}

int FindClose(HANDLE handle)
{
    // The kind is checked before the handle is taken, so that a file's handle stays valid here.
    // The object taken is destroyed at once, which closes the folder.
    return HandleFindAs<FileSearch>(handle) && HandleTake(handle);
}
