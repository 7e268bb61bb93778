// File names and errors, for all rooms of the layer that use the system's files.
#pragma once

#include <string>

// The name as the system takes it: "\" becomes "/", unless it is the second byte of a character.
// Empty for null.
std::string NativePath(const char* path);

// These turn errno into the thread's last error and answer false, to be returned at once.
bool FailWithErrno();
bool FailWithErrno(const std::string& path); // tells a missing folder from a missing file
