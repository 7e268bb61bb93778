// A path as one text and as its four parts, which join into it again. Folders end in "\".
#pragma once

#include <cstdint>
#include <string>

enum PATHUPDATE : uint32_t { PATH_SPLIT = 0, PATH_JOIN = 1 };
enum PATHSTATUS : uint32_t { PATH_OK = 0, PATH_BAD_ARGUMENT = 2 };

class CPathName
{
public:
    std::string fullPath;
    std::string drive;     // "C:", or "\\server\share"
    std::string directory; // with the separators around it
    std::string fileName;
    std::string extension; // with its dot

    PATHSTATUS Update(uint32_t mode); // one side from the other
    void Join();
    std::string GetParts(bool withDrive, bool withDirectory, bool withFileName,
                         bool withExtension) const;

    // Parts that nobody wants may be null.
    static void Split(const std::string& path, std::string* drive, std::string* directory,
                      std::string* fileName, std::string* extension);
};

// Leaves the second bytes of double-byte characters alone.
void PathReplaceChar(std::string& text, char from, char to);
