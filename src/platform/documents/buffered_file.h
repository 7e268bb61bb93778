// An open file whose callers name the place of every access, so that nobody depends on where
// somebody else left it; and the same with a window of 64 KB for many small accesses.
#pragma once

#include "platform/platform.h"

#include <utility>
#include <vector>

class FileHandle
{
public:
    explicit FileHandle(HANDLE file) : file(file) {} // owns it from now on
    FileHandle(FileHandle&& other) noexcept : file(std::exchange(other.file, nullptr)) {}
    FileHandle& operator=(FileHandle&&) = delete;
    ~FileHandle();

    // False for an error, with its code in GetLastError. At the end of the file a read succeeds
    // with fewer bytes than asked for.
    bool Read(int64_t at, void* data, uint32_t size, uint32_t& done);
    bool Write(int64_t at, const void* data, uint32_t size);
    int64_t Size() const { return GetFileSize(file); }
    bool FlushToDisk() { return FlushFileBuffers(file) != 0; }
    bool Close();

private:
    HANDLE file;
};

class BufferedFile
{
public:
    static constexpr uint32_t kWindowSize = 65536;

    explicit BufferedFile(FileHandle&& file) : file(std::move(file)) {}

    bool Read(int64_t at, void* data, uint32_t size, uint32_t& done);
    bool Write(int64_t at, const void* data, uint32_t size);
    int64_t Size() const;
    bool Flush(); // hands the waiting bytes to the system
    bool FlushToDisk() { return Flush() && file.FlushToDisk(); }
    bool Close(); // false when any byte did not reach the file; without it waiting bytes are lost

private:
    FileHandle file;
    std::vector<uint8_t> window;
    int64_t start = 0;    // of the window in the file
    uint32_t filled = 0;  // valid bytes in the window
    bool waiting = false; // the window holds bytes that the file has not
};
