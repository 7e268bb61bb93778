// The sectors of a compound file: its tree of members read, and a new file written from a tree.
#pragma once

#include "platform/documents/buffered_file.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

// The bytes of a stream, wherever they are.
class StreamBytes
{
public:
    virtual ~StreamBytes() = default;
    virtual int64_t Size() const = 0;

    // Answers the bytes moved. Callers stay within the size, so fewer than asked for means that
    // the rest can't be read.
    virtual uint32_t Read(int64_t at, void* data, uint32_t size) = 0;
};

// A storage or a stream.
struct StorageMember {
    std::u16string name; // empty: others leave members without one
    std::array<uint8_t, 16> classId{};
    uint32_t stateBits = 0;
    std::array<uint32_t, 4> times{};                     // made and changed, kept as they came
    std::shared_ptr<StreamBytes> bytes;                  // null: a storage
    std::vector<std::shared_ptr<StorageMember>> members; // in the order of CompareMemberNames
};

constexpr size_t kLongestMemberName = 31;
constexpr int64_t kLargestStream = INT32_MAX;

// Shorter names first, then letter by letter without case: the order that readers search by.
int CompareMemberNames(const std::u16string& a, const std::u16string& b);

// The storage code for the last error of a file call.
int32_t StorageResultOfLastError();

int32_t FindCompoundSignature(FileHandle& file); // STG_NOT_A_STORAGE: there is none

// Reads the directory into an empty root. The streams stay in the file and keep it open.
int32_t ReadCompoundFile(std::shared_ptr<FileHandle> file, StorageMember& root);

// Writes a whole file from its start.
int32_t WriteCompoundFile(BufferedFile& file, const StorageMember& root);
