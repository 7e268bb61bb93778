// The window moves only when an access leaves it, and large accesses go past it.
#include "platform/documents/buffered_file.h"

#include <algorithm>
#include <cstring>
#include <utility>

// Gives file access by explicit position, once straight on a system handle and once through a
// single movable window that serves both reads and writes. An access that leaves the window first
// hands the waiting bytes to the file, so a later direct read or a refill finds them there. Close
// clears the handle, so the destructor can follow an explicit Close without closing twice.
FileHandle::~FileHandle()
{
    Close();
}

bool FileHandle::Read(int64_t at, void* data, uint32_t size, uint32_t& done)
{
    done = 0;
    return SetFilePointer(file, at, FILE_BEGIN) == at && ReadFile(file, data, size, &done, nullptr);
}

bool FileHandle::Write(int64_t at, const void* data, uint32_t size)
{
    uint32_t done = 0;
    return SetFilePointer(file, at, FILE_BEGIN) == at &&
           WriteFile(file, data, size, &done, nullptr) && done == size;
}

bool FileHandle::Close()
{
    return !file || CloseHandle(std::exchange(file, nullptr));
}

bool BufferedFile::Read(int64_t at, void* data, uint32_t size, uint32_t& done)
{
    auto* out = static_cast<uint8_t*>(data);
    done = 0;
    while (done < size) {
        const int64_t place = at + done;
        uint32_t part = size - done;
        // Waiting bytes count as filled, so a read sees what was written before it without a
        // flush.
        if (place >= start && place < start + filled) {
            const auto skip = uint32_t(place - start);
            part = std::min(part, filled - skip);
            memcpy(out + done, window.data() + skip, part);
        } else if (!Flush()) {
            return false;
        } else if (part >= kWindowSize) {
            if (!file.Read(place, out + done, part, part)) return false;
            done += part;
            return true;
        } else {
            window.resize(kWindowSize);
            start = place;
            if (!file.Read(place, window.data(), kWindowSize, filled)) return false;
            if (filled == 0) return true;
            continue;
        }
        done += part;
    }
    return true;
}

bool BufferedFile::Write(int64_t at, const void* data, uint32_t size)
{
    if (size == 0) return true;
    // No gap may arise, since filled counts bytes without holes: with start 0 and filled 100, a
    // write at 100 joins the window and one at 101 moves it.
    const bool follows = at >= start && at <= start + filled && at + size <= start + kWindowSize;
    if (!follows) {
        if (!Flush()) return false;
        // Emptied even for a write that goes past the window, or later reads would find the old
        // bytes there.
        start = at;
        filled = 0;
    }
    if (size > kWindowSize) return file.Write(at, data, size);

    window.resize(kWindowSize);
    const auto skip = uint32_t(at - start);
    memcpy(window.data() + skip, data, size);
    filled = std::max(filled, skip + size);
    waiting = true;
    return true;
}

int64_t BufferedFile::Size() const
{
    const int64_t size = file.Size();
    return waiting ? std::max(size, start + filled) : size;
}

bool BufferedFile::Flush()
{
    if (waiting && !file.Write(start, window.data(), filled)) return false;
    waiting = false;
    return true;
}

bool BufferedFile::Close()
{
    // Flushed first but judged last, so that the handle is closed even when the flush fails.
    const bool flushed = Flush();
    return file.Close() && flushed;
}
