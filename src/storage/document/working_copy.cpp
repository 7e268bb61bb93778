#include "storage/document/working_copy.h"

#include "storage/services/path_name.h"

#include <cstdio>
#include <filesystem>
#include <random>
#include <utility>

namespace
{

constexpr const char* kPrefix = "qvx";

// The file itself, also where the last name is a link to one that isn't there yet.
std::string FollowLinks(std::string path)
{
    constexpr int kMostLinks = 40; // a ring of links is no file
    PathReplaceChar(path, '\\', '/');
    std::filesystem::path file = path;
    std::error_code error;
    for (int i = 0; i < kMostLinks && std::filesystem::is_symlink(file, error); ++i)
        file = file.parent_path() / std::filesystem::read_symlink(file, error);
    return file.string();
}

HANDLE OpenForWriting(const std::string& path)
{
    return CreateFileA(path.c_str(), GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, nullptr,
                       OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
}

bool FlushFile(const std::string& path)
{
    HANDLE file = OpenForWriting(path);
    if (file == INVALID_HANDLE_VALUE) return false;
    const bool isFlushed = FlushFileBuffers(file);
    return CloseHandle(file) && isFlushed;
}

} // namespace

CTemporaryFile::CTemporaryFile(CTemporaryFile&& other) noexcept
    : path(std::exchange(other.path, {}))
{
}

CTemporaryFile& CTemporaryFile::operator=(CTemporaryFile&& other) noexcept
{
    Delete();
    path = std::exchange(other.path, {});
    return *this;
}

bool CTemporaryFile::Create()
{
    Delete();
    char folder[260], name[260];
    if (!GetTempPathA(sizeof folder, folder) || !GetTempFileNameA(folder, kPrefix, 0, name))
        return false;
    path = name;
    return true;
}

bool CTemporaryFile::CreateBeside(const std::string& target)
{
    Delete();
    const std::string folder = target.substr(0, target.rfind('/') + 1);
    for (std::random_device random;;) {
        char name[32];
        std::snprintf(name, sizeof name, "%s%08x.tmp", kPrefix, random());
        const std::string wanted = folder + name;
        HANDLE file = CreateFileA(wanted.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW,
                                  FILE_ATTRIBUTE_NORMAL, nullptr);
        if (file != INVALID_HANDLE_VALUE) {
            CloseHandle(file);
            path = wanted;
            return true;
        }
        if (GetLastError() != ERROR_FILE_EXISTS) return false;
    }
}

void CTemporaryFile::Delete()
{
    if (!path.empty()) DeleteFileA(path.c_str());
    path.clear();
}

bool CTemporaryFile::MoveTo(const std::string& target)
{
    if (!MoveFileA(path.c_str(), target.c_str())) return false;
    path.clear();
    return true;
}

void CFileLock::Lock(const std::string& path)
{
    Release();
    file = OpenForWriting(path);
}

void CFileLock::Release()
{
    if (IsHeld()) CloseHandle(std::exchange(file, INVALID_HANDLE_VALUE));
}

bool CFileReplacement::Begin(const std::string& newTarget)
{
    if (newTarget.empty()) return false;
    target = FollowLinks(newTarget);
    HANDLE probe = OpenForWriting(target);
    const bool isThere = probe != INVALID_HANDLE_VALUE;
    if (!isThere && GetLastError() != ERROR_FILE_NOT_FOUND) return false;
    if (isThere) CloseHandle(probe);

    std::error_code error;
    const std::filesystem::file_status status = std::filesystem::status(target, error);
    if (!isThere || std::filesystem::is_regular_file(status)) {
        isBeside = written.CreateBeside(target);
        if (isBeside && isThere)
            std::filesystem::permissions(written.GetPath(), status.permissions(), error);
        if (isBeside || !isThere || GetLastError() != ERROR_ACCESS_DENIED) return isBeside;
    }
    return written.Create();
}

bool CFileReplacement::Commit()
{
    if (isBeside) return FlushFile(written.GetPath()) && written.MoveTo(target);
    return CopyFileA(written.GetPath().c_str(), target.c_str(), 0) && FlushFile(target);
}
