// Writes over a file that no other can replace. At any moment it holds the old drawing or the new
// one whole, also when the process is killed: the next load finds it.
#pragma once

#include "storage/document/temporary_file.h"

#include <string>

bool WriteOverFile(const Descriptor& file, const Descriptor& source);

// Finds the file to read: the copy in place of one that a killed save has left half written.
std::string FindWholeFile(const std::string& path, CTemporaryPath& copy);
