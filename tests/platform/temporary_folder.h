// A folder for the files of one test, removed with them at its end.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

class TemporaryFolder
{
public:
    TemporaryFolder()
    {
        // mkdtemp writes the final name over the six X, so it needs a string that may be changed.
        std::string name = std::filesystem::temp_directory_path() / "qvx-test-XXXXXX";
        folder = mkdtemp(name.data());
    }
    // A copy's destructor would remove the folder under the other object.
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;
    ~TemporaryFolder()
    {
        // With an error code remove_all doesn't throw on failures of the file system, which would
        // end the program from a destructor.
        std::error_code ignored;
        std::filesystem::remove_all(folder, ignored);
    }

    std::string Path(const std::string& name) const { return folder / name; }
    size_t CountFiles() const
    {
        using Iterator = std::filesystem::directory_iterator;
        return size_t(std::distance(Iterator(folder), Iterator()));
    }

private:
    std::filesystem::path folder;
};

inline std::string ReadWholeFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    // A file that can't be opened gives an empty string.
    return {std::istreambuf_iterator<char>(file), {}};
}

inline void WriteWholeFile(const std::string& path, const std::string& bytes)
{
    std::ofstream(path, std::ios::binary) << bytes;
}
