// A file that is written beside another one and then takes its place, so that a failure costs
// nothing that was there.
#pragma once

#include <string>

// Makes an empty file, which only the user can read. Its name, with the folder, begins like this.
// Empty: there is none. GetLastError tells why.
std::string MakeTemporaryFile(const std::string& start);

class TemporaryFile
{
public:
    // Makes it. Its name begins like the other one's.
    explicit TemporaryFile(const std::string& other);
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;
    ~TemporaryFile(); // deletes the file, unless it has taken another one's place

    const std::string& Path() const { return path; } // empty when there is none: GetLastError
    bool PutInPlaceOf(const std::string& target);    // with its owner and permissions

private:
    std::string path;
};
