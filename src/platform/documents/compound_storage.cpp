// Storages and streams as a tree in memory. Streams that came with a file stay there until they
// are written to; the file itself changes only when a commit replaces it as a whole.
#include "platform/documents/compound_file.h"
#include "platform/system/descriptor.h"
#include "platform/system/temporary_file.h"

#include <algorithm>
#include <climits>
#include <cstring>

namespace
{

// Holds a storage as two trees: the working one, which streams change, and the committed one, to
// which a revert returns. Both may share the same bytes, so a stream copies its bytes before the
// first change and the committed tree never sees it. A commit to a path writes the working tree to
// a new file beside the old one, reads that file back, puts it in place and points the working
// tree at the bytes in it. An open stream works on a member taken from the working tree and keeps
// the storage alive by a reference.
constexpr int64_t kMostInMemory = 1024 * 1024; // longer written streams go to a temporary file
constexpr uint32_t kCopySize = 1u << 18;
constexpr uint32_t kCommitToDisk = 1;
constexpr const char* kTemporaryPrefix = "qvx";

// Bytes that were written: in memory, or in a temporary file that has no name any more. That lies
// beside the storage's own, where a commit needs room too.
class WrittenBytes final : public StreamBytes
{
public:
    explicit WrittenBytes(const std::string& storage) : storage(storage) {}
    int64_t Size() const override { return size; }
    uint32_t Read(int64_t at, void* data, uint32_t count) override;
    int32_t Write(int64_t at, const void* data, uint32_t count);
    int32_t SetSize(int64_t newSize);

private:
    int32_t MoveToFile();

    const std::string storage; // its path; empty: it has none
    int64_t size = 0;
    std::vector<uint8_t> memory;
    std::unique_ptr<BufferedFile> file; // holds all bytes once it is there
};

uint32_t WrittenBytes::Read(int64_t at, void* data, uint32_t count)
{
    // Memory always yields the full count, since callers stay within the size; a file corrects the
    // number when it falls short.
    uint32_t done = count;
    if (file) {
        file->Read(at, data, count, done);
    } else if (count > 0) {
        memcpy(data, memory.data() + at, count);
    }
    return done;
}

int32_t WrittenBytes::Write(int64_t at, const void* data, uint32_t count)
{
    const int64_t end = at + count;
    // A write beyond the end fills the gap with zeros first. At 100 in a stream of 40 bytes,
    // SetSize clears 40 to 99 before the data goes in.
    int32_t result = at > size ? SetSize(at) : STG_OK;
    // SetSize saw only where the write starts, so its end needs a test of its own. The move comes
    // before the write, while memory still holds every byte.
    if (result == STG_OK && end > kMostInMemory && !file) result = MoveToFile();
    if (result != STG_OK) return result;
    if (file) {
        if (!file->Write(at, data, count)) return StorageResultOfLastError();
    } else if (count > 0) {
        if (end > size) memory.resize(size_t(end));
        memcpy(memory.data() + at, data, count);
    }
    size = std::max(size, end);
    return STG_OK;
}

int32_t WrittenBytes::SetSize(int64_t newSize)
{
    if (newSize > kMostInMemory && !file) {
        if (const int32_t result = MoveToFile(); result != STG_OK) return result;
    }
    // Once there is a file the bytes stay in it, even when the stream shrinks below the limit
    // again; then only the size changes.
    if (!file) memory.resize(size_t(newSize));
    // The temporary file may still hold bytes from before the stream was cut.
    static constexpr uint8_t zeros[4096] = {};
    // Growing in the file overwrites the new range. Cut from 5000 to 100 and set back to 5000, it
    // writes 4096 zeros at 100 and 804 at 4196. In memory the resize has already added them.
    for (int64_t at = size; file && at < newSize; at += sizeof zeros) {
        const auto part = uint32_t(std::min<int64_t>(newSize - at, sizeof zeros));
        if (!file->Write(at, zeros, part)) return StorageResultOfLastError();
    }
    size = newSize;
    return STG_OK;
}

int32_t WrittenBytes::MoveToFile()
{
    char folder[PATH_MAX];
    if (storage.empty() && !GetTempPathA(sizeof folder, folder)) return StorageResultOfLastError();
    const TemporaryFile temporary(storage.empty() ? std::string(folder) + kTemporaryPrefix
                                                  : storage);
    if (temporary.Path().empty()) return StorageResultOfLastError();
    HANDLE handle = CreateFileA(temporary.Path().c_str(), GENERIC_READ | GENERIC_WRITE, 0, nullptr,
                                OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (handle == INVALID_HANDLE_VALUE) return StorageResultOfLastError();
    // Filled before it becomes the member, so that a failed write leaves the bytes in memory whole
    // and in use. Memory never grows past kMostInMemory, so its size fits 32 bits.
    auto newFile = std::make_unique<BufferedFile>(FileHandle(handle));
    if (!newFile->Write(0, memory.data(), uint32_t(memory.size())))
        return StorageResultOfLastError();
    file = std::move(newFile);
    memory = {};
    return STG_OK;
}

// Copies the first bytes only, as many as size says, which may be fewer than the source has.
// 600,000 bytes go as 262,144 twice and then 75,712. After a failure the copy is incomplete and
// must be dropped.
int32_t CopyBytes(StreamBytes& source, int64_t size, const std::string& storage,
                  std::shared_ptr<WrittenBytes>& copy)
{
    copy = std::make_shared<WrittenBytes>(storage);
    std::vector<uint8_t> buffer(size_t(std::min<int64_t>(size, kCopySize)));
    for (int64_t at = 0; at < size; at += kCopySize) {
        const auto part = uint32_t(std::min<int64_t>(size - at, kCopySize));
        if (source.Read(at, buffer.data(), part) < part) return STG_FAILED;
        const int32_t result = copy->Write(at, buffer.data(), part);
        if (result != STG_OK) return result;
    }
    return STG_OK;
}

// Nobody can ask for members without a name, and they never take each other's place.
bool HasName(const StorageMember& member, const std::u16string& name)
{
    return !name.empty() && CompareMemberNames(member.name, name) == 0;
}

// Null when there is none of that name.
std::shared_ptr<StorageMember> FindMember(const StorageMember& storage, const std::u16string& name)
{
    for (const auto& member : storage.members)
        if (HasName(*member, name)) return member;
    return nullptr;
}

// In the place of those with the same name, or where the order wants it. Members that came with a
// file keep that file's order.
void PutMember(StorageMember& storage, std::shared_ptr<StorageMember> member)
{
    std::erase_if(storage.members, [&](auto& other) { return HasName(*other, member->name); });
    // Looks at one after another, because a list that came with a file need not be sorted our way.
    // Among "b" and "aa", a new "c" goes between them, as shorter names come first.
    const auto next =
        std::find_if(storage.members.begin(), storage.members.end(), [&](auto& other) {
            return CompareMemberNames(other->name, member->name) > 0;
        });
    storage.members.insert(next, std::move(member));
}

// Another tree over the same bytes.
StorageMember CopyTree(const StorageMember& member)
{
    // This copies the pointer to the bytes and so raises their count of owners, which is how
    // MakeWritable learns that they are shared. The members inside are replaced by new ones, so
    // that the two trees can change apart.
    StorageMember copy = member;
    for (auto& inner : copy.members)
        inner = std::make_shared<StorageMember>(CopyTree(*inner));
    return copy;
}

bool IsReadable(StreamBytes& bytes)
{
    // Reading every byte once is the test, so this takes as long as copying the stream would.
    if (bytes.Size() > kLargestStream) return false; // no file of ours holds it
    std::vector<uint8_t> buffer(size_t(std::min<int64_t>(bytes.Size(), kCopySize)));
    for (int64_t at = 0; at < bytes.Size(); at += kCopySize) {
        const auto part = uint32_t(std::min<int64_t>(bytes.Size() - at, kCopySize));
        if (bytes.Read(at, buffer.data(), part) < part) return false;
    }
    return true;
}

// False when others had to go.
bool KeepReadableStreams(StorageMember& storage)
{
    const auto isDamaged = [](auto& member) {
        return member->bytes && !IsReadable(*member->bytes);
    };
    bool isWhole = std::erase_if(storage.members, isDamaged) == 0;
    // The call stands before the && so that it still runs for the remaining members after
    // something was removed.
    for (const auto& member : storage.members)
        isWhole = KeepReadableStreams(*member) && isWhole;
    return isWhole;
}

// Lets a tree read its streams from the file that was written from it.
void TakeBytes(StorageMember& member, const StorageMember& written)
{
    // Goes by index, so both trees must have the same members in the same order. The member
    // objects stay, and streams open on them go on with the new bytes.
    member.bytes = written.bytes;
    for (size_t i = 0; i < member.members.size(); ++i)
        TakeBytes(*member.members[i], *written.members[i]);
}

template <class Interface> class Counted : public Interface
{
public:
    uint32_t AddRef() final { return ++references; }
    uint32_t Release() final
    {
        // Objects start with one reference, which belongs to whoever made them. The last release
        // hands the object to a unique_ptr that deletes it on return, so nothing may touch it
        // after that.
        if (references > 1) return --references;
        const std::unique_ptr<Counted> last(this);
        return 0;
    }

private:
    uint32_t references = 1;
};

class CompoundStorage final : public Counted<IStorage>
{
public:
    // Without a path the storage is temporary. A new file goes again when nothing is committed.
    CompoundStorage(std::string path, uint32_t mode, std::shared_ptr<FileHandle> file, bool isNew)
        : path(std::move(path)), mode(mode), file(std::move(file)), isNew(isNew)
    {
    }
    ~CompoundStorage() override
    {
        if (isNew) DeleteFileA(path.c_str());
    }
    int32_t ReadTree();
    void SetClass(const uint8_t id[16])
    {
        std::copy_n(id, root.classId.size(), root.classId.begin());
    }

    const std::string& GetPath() const { return path; } // empty: none

    int32_t CreateStream(const char* name, uint32_t mode, IStream** stream) override;
    int32_t OpenStream(const char* name, uint32_t mode, IStream** stream) override;
    int32_t Commit(uint32_t flags) override;
    int32_t Revert() override;
    int32_t CopyTo(IStorage* target) override;

private:
    const std::string path;
    const uint32_t mode;
    std::shared_ptr<FileHandle> file; // keeps the file locked
    // True only from making a file that wasn't there until the first commit that succeeds. An
    // existing file that is to be replaced starts with false, so giving up leaves it alone.
    bool isNew;
    // Streams and the class id change root; committed changes only when the file is read and when
    // a commit succeeds.
    StorageMember root, committed;
};

class CompoundStream final : public Counted<IStream>
{
public:
    CompoundStream(CompoundStorage& storage, std::shared_ptr<StorageMember> member)
        : storage(storage), member(std::move(member))
    {
        storage.AddRef();
    }
    ~CompoundStream() override { storage.Release(); }

    int32_t Read(void* data, uint32_t size, uint32_t* done) override;
    int32_t Write(const void* data, uint32_t size, uint32_t* done) override;
    int32_t Seek(int64_t offset, uint32_t origin, int64_t* position) override;
    int32_t SetSize(int64_t size) override;
    int64_t Size() override { return member->bytes->Size(); }

private:
    int32_t MakeWritable(int64_t kept, WrittenBytes*& bytes);

    CompoundStorage& storage;
    const std::shared_ptr<StorageMember> member;
    int64_t position = 0;
};

int32_t CompoundStream::Read(void* data, uint32_t size, uint32_t* done)
{
    // The position may lie beyond the end, after a seek or a cut; then nothing is wanted and the
    // answer is still STG_OK. At 90 in a stream of 100, asking for 20 moves 10.
    const auto wanted = uint32_t(std::clamp<int64_t>(Size() - position, 0, size));
    const uint32_t moved = data ? member->bytes->Read(position, data, wanted) : 0;
    position += moved;
    if (done) *done = moved;
    return moved == wanted ? STG_OK : STG_FAILED;
}

int32_t CompoundStream::Write(const void* data, uint32_t size, uint32_t* done)
{
    if (done) *done = 0;
    // The size is subtracted on the right, because a seek can bring the position close to
    // INT64_MAX, where adding to it would overflow.
    if ((!data && size > 0) || position > kLargestStream - int64_t{size}) return STG_FAILED;
    WrittenBytes* bytes;
    int32_t result = MakeWritable(Size(), bytes);
    if (result == STG_OK) result = bytes->Write(position, data, size);
    if (result != STG_OK) return result;
    position += size;
    if (done) *done = size;
    return STG_OK;
}

int32_t CompoundStream::Seek(int64_t offset, uint32_t origin, int64_t* newPosition)
{
    // An unknown origin gets the end as its base here, but is refused below before the position
    // changes.
    const int64_t base = origin == FILE_BEGIN ? 0 : origin == FILE_CURRENT ? position : Size();
    int64_t target;
    if (origin > FILE_END || __builtin_add_overflow(base, offset, &target) || target < 0)
        return STG_FAILED;
    // Places beyond the end are allowed; a later write fills the gap.
    position = target;
    if (newPosition) *newPosition = position;
    return STG_OK;
}

int32_t CompoundStream::SetSize(int64_t size)
{
    if (size < 0 || size > kLargestStream) return STG_FAILED;
    WrittenBytes* bytes;
    // Only what survives the cut is worth copying: shortening a stream in the file to 100 bytes
    // reads just those 100.
    const int32_t result = MakeWritable(std::min(size, Size()), bytes);
    return result == STG_OK ? bytes->SetSize(size) : result;
}

// Bytes that lie in a file, or that the last commit holds too, are copied before they change.
int32_t CompoundStream::MakeWritable(int64_t kept, WrittenBytes*& bytes)
{
    bytes = dynamic_cast<WrittenBytes*>(member->bytes.get());
    // One owner means that no committed tree and no other storage holds these bytes. After a
    // commit without a path there are two, so the next write copies, and those after it go
    // straight in.
    if (bytes && member->bytes.use_count() == 1) return STG_OK;
    std::shared_ptr<WrittenBytes> copy;
    const int32_t result = CopyBytes(*member->bytes, kept, storage.GetPath(), copy);
    if (result != STG_OK) return result;
    // Taken before the move empties copy. Had copying failed, the member would still have its old
    // bytes.
    bytes = copy.get();
    member->bytes = std::move(copy);
    return STG_OK;
}

// Each byte is one letter. Empty for names that no member may have.
std::u16string MemberName(const char* name)
{
    const std::string_view letters = name ? name : "";
    if (letters.size() > kLongestMemberName || letters.find_first_of("/\\:!") != letters.npos)
        return {};
    std::u16string wide;
    // The cast to uint8_t matters where char is signed: byte 0xE9 becomes U+00E9, and without it
    // U+FFE9.
    for (const char letter : letters)
        wide += char16_t(uint8_t(letter));
    return wide;
}

int32_t CompoundStorage::CreateStream(const char* name, uint32_t streamMode, IStream** stream)
{
    const std::u16string memberName = MemberName(name);
    if (!stream || memberName.empty()) return STG_FAILED;
    std::shared_ptr<StorageMember> member = FindMember(root, memberName);
    const bool isReplaceable = member && member->bytes && (streamMode & STGM_CREATE);
    if (member && !isReplaceable) return STG_EXISTS; // a storage is never lost to a stream

    auto bytes = std::make_shared<WrittenBytes>(path);
    if (!member) {
        member = std::make_shared<StorageMember>();
        member->name = memberName;
        PutMember(root, member);
    }
    // Moved, so that the member is the only owner and the first write needs no copy. A member that
    // was there before is kept, so streams already open on it see the emptied bytes too.
    member->bytes = std::move(bytes);
    *stream = std::make_unique<CompoundStream>(*this, member).release();
    return STG_OK;
}

int32_t CompoundStorage::OpenStream(const char* name, uint32_t, IStream** stream)
{
    if (!stream) return STG_FAILED;
    // A name that isn't allowed becomes empty, matches no member and ends as STG_MISSING. Streams
    // opened twice by one name share the bytes, but each has its own position.
    const std::shared_ptr<StorageMember> member = FindMember(root, MemberName(name));
    if (!member || !member->bytes) return STG_MISSING;
    *stream = std::make_unique<CompoundStream>(*this, member).release();
    return STG_OK;
}

// Null when it fails; callers then ask for the last error, so no other call may come in between.
std::shared_ptr<FileHandle> OpenFile(const char* path, uint32_t mode, uint32_t disposition)
{
    const uint32_t access = mode & STGM_READWRITE ? GENERIC_READ | GENERIC_WRITE : GENERIC_READ;
    const uint32_t share = mode & STGM_SHARE_EXCLUSIVE ? 0 : FILE_SHARE_READ | FILE_SHARE_WRITE;
    HANDLE file =
        CreateFileA(path, access, share, nullptr, disposition, FILE_ATTRIBUTE_NORMAL, nullptr);
    return file == INVALID_HANDLE_VALUE ? nullptr : std::make_shared<FileHandle>(FileHandle(file));
}

int32_t CompoundStorage::ReadTree()
{
    const int32_t result = ReadCompoundFile(file, committed);
    if (result == STG_OK) root = CopyTree(committed);
    return result;
}

int32_t WriteTree(const char* path, const StorageMember& root, bool toDisk)
{
    HANDLE handle = CreateFileA(path, GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                                OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (handle == INVALID_HANDLE_VALUE) return StorageResultOfLastError();
    BufferedFile file{FileHandle(handle)};
    const int32_t result = WriteCompoundFile(file, root);
    if (result != STG_OK) return result;
    // A failure to flush or close counts like a failed write, so that the commit stops before it
    // replaces anything.
    const bool isWhole = (!toDisk || file.FlushToDisk()) && file.Close();
    return isWhole ? STG_OK : StorageResultOfLastError();
}

// The new file is whole, open and locked before it takes the place of the old one.
int32_t CompoundStorage::Commit(uint32_t flags)
{
    // Without a path the commit is just a snapshot in memory, and it needs no write mode.
    if (path.empty()) {
        committed = CopyTree(root);
        return STG_OK;
    }
    if (!(mode & STGM_READWRITE)) return STG_DENIED;

    // Until PutInPlaceOf succeeds, each failure returns with the old file, both trees and the
    // handle as they were.
    TemporaryFile beside(path);
    if (beside.Path().empty()) return StorageResultOfLastError();
    int32_t result = WriteTree(beside.Path().c_str(), root, flags & kCommitToDisk);
    if (result != STG_OK) return result;
    auto newFile = OpenFile(beside.Path().c_str(), mode, OPEN_EXISTING);
    if (!newFile) return StorageResultOfLastError();
    StorageMember written;
    // Reading the new file back gives the trees their bytes in it, and stops the commit if it
    // can't be read as a storage.
    result = ReadCompoundFile(newFile, written);
    if (result != STG_OK) return result;

    if (!beside.PutInPlaceOf(path)) return StorageResultOfLastError();
    // Must come before the move, which empties written.
    TakeBytes(root, written);
    committed = std::move(written);
    file = std::move(newFile);
    isNew = false;
    return STG_OK;
}

int32_t CompoundStorage::Revert()
{
    // Streams that are open keep their old members, which are no longer in the tree, so what they
    // write from now on isn't committed.
    root = CopyTree(committed);
    return STG_OK;
}

// What the other one has already stays as it is. Streams that can't be read are left out, for no
// commit could write them; then the answer is STG_FAILED.
int32_t CompoundStorage::CopyTo(IStorage* target)
{
    auto* other = dynamic_cast<CompoundStorage*>(target);
    if (!other) return STG_FAILED;
    if (other == this) return STG_OK;
    // Starts from this tree, so the target also takes over its class id. With A and B here and B
    // and C there, the target ends with A from here and its own B and C. A storage inside it
    // replaces one of the same name as a whole; the two aren't merged.
    StorageMember copy = CopyTree(root);
    for (const auto& member : other->root.members)
        PutMember(copy, member);
    const bool isWhole = KeepReadableStreams(copy);
    other->root = std::move(copy);
    return isWhole ? STG_OK : STG_FAILED;
}

} // namespace

int32_t StgIsStorageFile(const char* path)
{
    const auto file = OpenFile(path, STGM_READ, OPEN_EXISTING);
    return file ? FindCompoundSignature(*file) : StorageResultOfLastError();
}

int32_t StgOpenStorage(const char* path, uint32_t mode, IStorage** storage)
{
    if (!path || !storage) return STG_FAILED;
    auto file = OpenFile(path, mode, OPEN_EXISTING);
    if (!file) return StorageResultOfLastError();
    auto opened = std::make_unique<CompoundStorage>(RealPath(path), mode, std::move(file), false);
    const int32_t result = opened->ReadTree();
    if (result == STG_OK) *storage = opened.release();
    return result;
}

int32_t StgCreateDocfile(const char* path, uint32_t mode, IStorage** storage)
{
    if (!storage) return STG_FAILED;
    if (!path) {
        *storage = std::make_unique<CompoundStorage>("", mode, nullptr, false).release();
        return STG_OK;
    }
    auto file = OpenFile(path, mode | STGM_READWRITE, CREATE_NEW);
    // Noted before the second attempt, which fills file as well but must not make the storage
    // delete a file that was there before.
    const bool isNew = file != nullptr;
    // The old content is neither read nor cut: the tree starts empty, and the file keeps its bytes
    // until a commit replaces it.
    if (!isNew && GetLastError() == ERROR_FILE_EXISTS && (mode & STGM_CREATE))
        file = OpenFile(path, mode | STGM_READWRITE, OPEN_EXISTING);
    if (!file) return StorageResultOfLastError();
    *storage = std::make_unique<CompoundStorage>(RealPath(path), mode | STGM_READWRITE,
                                                 std::move(file), isNew)
                   .release();
    return STG_OK;
}

int32_t WriteClassStg(IStorage* storage, const uint8_t id[16])
{
    auto* compound = dynamic_cast<CompoundStorage*>(storage);
    if (!compound || !id) return STG_FAILED;
    // This changes the working tree only, so the id reaches the file with the next commit.
    compound->SetClass(id);
    return STG_OK;
}
