// Paths come with either separator and leave with "\"; the platform's file calls take both.
#include "storage/services/path_name.h"

#include "platform/platform.h"

#include <utility>

namespace
{

// The place of the backslash that comes after `count` others, or the text's end.
size_t FindBackslash(const std::string& text, int count)
{
    const char* const begin = text.c_str();
    const char* at = begin;
    // CharNextA steps over whole characters, so a second byte that equals a backslash isn't
    // counted as one.
    for (; *at; at = CharNextA(at)) {
        // count drops only at a backslash: with 3, "\\server\share\docs\" gives 14, the place
        // after "share".
        if (*at == '\\' && count-- == 0) break;
    }
    return size_t(at - begin);
}

} // namespace

PATHSTATUS CPathName::Update(uint32_t mode)
{
    switch (mode) {
    case PATH_SPLIT:
        // The parts are made from fullPath, and PATH_JOIN goes the other way. An unknown mode
        // changes neither side.
        Split(fullPath, &drive, &directory, &fileName, &extension);
        return PATH_OK;
    case PATH_JOIN:
        Join();
        return PATH_OK;
    default:
        return PATH_BAD_ARGUMENT;
    }
}

void CPathName::Join()
{
    fullPath = GetParts(true, true, true, true);
}

std::string CPathName::GetParts(bool withDrive, bool withDirectory, bool withFileName,
                                bool withExtension) const
{
    std::string parts;
    // Nothing is put between the parts: the directory brings its separators and the extension its
    // dot.
    if (withDrive) parts += drive;
    if (withDirectory) parts += directory;
    if (withFileName) parts += fileName;
    if (withExtension) parts += extension;
    return parts;
}

void CPathName::Split(const std::string& path, std::string* drive, std::string* directory,
                      std::string* fileName, std::string* extension)
{
    std::string parts[4];
    // _splitpath isn't told any sizes. A part is never longer than the path, so the path's length
    // and a NUL are enough for each.
    for (std::string& part : parts)
        part.resize(path.size() + 1);
    _splitpath(path.c_str(), parts[0].data(), parts[1].data(), parts[2].data(), parts[3].data());
    for (std::string& part : parts) {
        // Cuts off the unused room, which would otherwise put NULs into a joined path.
        part.resize(part.find('\0'));
        PathReplaceChar(part, '/', '\\');
    }

    auto& [drivePart, folder, name, ending] = parts;
    // _splitpath knows only drives with a colon and leaves a share in the folder.
    // "//server/share/docs/a.txt" has backslashes by now, so "\\server\share" becomes the drive
    // and "\docs\" remains.
    if (drivePart.empty() && folder.starts_with("\\\\")) {
        const size_t shareEnd = FindBackslash(folder, 3);
        drivePart = folder.substr(0, shareEnd);
        folder.erase(0, shareEnd);
    }
    // Written only after path has been read, so path may itself be one of the outputs.
    if (drive) *drive = std::move(drivePart);
    if (directory) *directory = std::move(folder);
    if (fileName) *fileName = std::move(name);
    if (extension) *extension = std::move(ending);
}

void PathReplaceChar(std::string& text, char from, char to)
{
    for (char* at = text.data(); *at; at = CharNextA(at)) {
        if (*at == from) *at = to;
    }
}
