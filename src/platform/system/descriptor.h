// File names, errors and open files, for whoever uses the system's files without a handle.
#pragma once

#include <cerrno>
#include <string>
#include <sys/types.h>
#include <utility>

// The name as the system takes it: "\" becomes "/", unless it is the second byte of a character.
// Empty for null.
std::string NativePath(const char* path);
// Begins at the root, so that it leads to the same file when the process has changed its folder.
std::string AbsolutePath(const char* path);
// The file behind all links, so that a new file replaces it and not a link to it.
std::string RealPath(const char* path);

// Turns errno into the thread's last error; with a path, telling a missing folder from a missing
// file. Answers false, so that a failing call can return at once.
bool FailWithErrno();
bool FailWithErrno(const std::string& path);

// Moves bytes with read or write, until all are moved or `move` answers 0.
template <class Move, class Bytes>
bool MoveAll(Move move, int file, Bytes* data, size_t size, size_t& done)
{
    while (done < size) {
        const ssize_t moved = move(file, data + done, size - done);
        if (moved == 0) break;
        if (moved > 0) {
            done += size_t(moved);
        } else if (errno != EINTR) {
            return FailWithErrno();
        }
    }
    return true;
}

// An open file of the system.
class Descriptor
{
public:
    static constexpr mode_t kUsualMode = 0666; // less what the user's mask takes away
    static constexpr mode_t kUserAlone = 0600;

    Descriptor() = default;
    explicit Descriptor(int opened); // owns it from now on, under another number if need be
    Descriptor(const std::string& path, int flags, mode_t mode = kUsualMode);
    Descriptor(Descriptor&& other) noexcept : number(std::exchange(other.number, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept
    {
        std::swap(number, other.number);
        return *this;
    }
    ~Descriptor() { Close(); }

    explicit operator bool() const { return number >= 0; }
    int Number() const { return number; }

    // False when the last data could not be written. An interrupted close has closed.
    bool Close();
    // Keeps others out until the file is closed: LOCK_EX or LOCK_SH. A file system without locks is
    // used without them, and one that wants it has the file opened for writing.
    bool Lock(int how);
    // Copies all of it over another file, which then is as long. GetLastError tells why not.
    bool CopyTo(const Descriptor& other) const;

private:
    int number = -1;
};
