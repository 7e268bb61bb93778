// Writes over a file that no other can replace. At any moment it holds the old drawing or the new
// one whole, also when the process is killed: the next load finds it.
#pragma once

#include "storage/document/temporary_file.h"

#include <string>

// On an SMB share a lock keeps others from reading, too, and a file that is open is deleted when
// another one shall take its place. So files there are written over, and locked only meanwhile.
bool IsOnShare(const Descriptor& file);

// On a share it waits for others.
bool WriteOverFile(const Descriptor& file, const Descriptor& source);

// The file to read: a copy in place of one that a killed save has left half written. On a share
// others wait to write it as long as this one lives.
class CWholeFile
{
public:
    explicit CWholeFile(const std::string& path);
    const std::string& GetPath() const { return path; }

private:
    Descriptor file;
    CTemporaryPath copy;
    std::string path;
};
