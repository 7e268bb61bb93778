// File names and errors, for all rooms of the layer that use the system's files.
#pragma once

#include <string>

// The name as the system takes it: "\" becomes "/", unless it is the second byte of a character.
// Empty for null.
std::string NativePath(const char* path);

// Turns errno into the thread's last error, telling a missing folder from a missing file. Answers
// false, so that a failing call can return at once.
bool FailWithErrno(const std::string& path);
