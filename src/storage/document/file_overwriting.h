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

// Finds the file to read: the copy in place of one that a killed save has left half written.
std::string FindWholeFile(const std::string& path, CTemporaryPath& copy);
