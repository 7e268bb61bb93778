// A compound file is a small file system in sectors of 512 bytes (others also write 4096):
//
//   header, 512 bytes   then sector 0, 1, 2 ...
//   FAT                 for each sector the next one of its chain
//   DIFAT               where the sectors of the FAT are: 109 places in the header, the others in
//                       a chain of sectors of their own
//   directory           entries of 128 bytes; the members of a storage form a binary tree
//   mini stream         streams below 4096 bytes, in sectors of 64 bytes with a FAT of their own
//
// Nothing that a file says is believed: chains are followed only as far as bytes are asked for,
// and each step is checked.
#include "platform/documents/compound_file.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <optional>
#include <unordered_set>

namespace
{

// Turns compound files into trees of StorageMember and back. Reading checks the header and walks
// the directory, but leaves the bytes of the streams in the file; FileStreamBytes fetches them
// later through a SectorChain, which asks the shared CompoundReader for the next sectors. Each
// such stream keeps the reader and its open file alive. Writing goes the other way in two steps:
// CompoundWriter first lists the members and works out the place of everything, then puts out the
// parts in exactly that order, because the sector numbers in the tables rest on it.
constexpr std::array<uint8_t, 8> kSignature = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
constexpr uint16_t kLittleEndian = 0xFFFE;
constexpr uint32_t kSectorShift = 9; // of the files that we write
constexpr uint32_t kLargeSectorShift = 12;
constexpr uint32_t kMiniShift = 6;
constexpr uint32_t kSmallStream = 4096; // shorter streams lie in the mini stream
constexpr uint32_t kHeaderPlaces = 109;
constexpr uint32_t kSectorSize = 1u << kSectorShift;
constexpr uint32_t kPlacesPerDifat = kSectorSize / sizeof(uint32_t) - 1; // and the next sector
constexpr uint32_t kCopySize = 1u << 18;
constexpr uint32_t kFirstRead = 4096; // small streams may lie anywhere

constexpr uint32_t kLastSector = 0xFFFFFFFA; // sector numbers end here; the values above mean:
constexpr uint32_t kDifatSector = 0xFFFFFFFC;
constexpr uint32_t kFatSector = 0xFFFFFFFD;
constexpr uint32_t kEndOfChain = 0xFFFFFFFE;
constexpr uint32_t kFree = 0xFFFFFFFF; // also: no such directory entry

constexpr size_t kMostMembers = 65536;
constexpr int kDeepestLevel = 32;

// Goes to and from the file as raw bytes, so the order and width of the fields are those of the
// file.
struct Header {
    std::array<uint8_t, 8> signature;
    uint8_t classId[16];
    uint16_t minorVersion, majorVersion, byteOrder, sectorShift, miniShift;
    uint8_t reserved[6];
    uint32_t directorySectors, fatSectors, directory, transaction, smallStream;
    uint32_t miniFat, miniFatSectors, difat, difatSectors;
    uint32_t places[kHeaderPlaces]; // of the first FAT sectors
};
static_assert(sizeof(Header) == 512);

enum : uint8_t { kStorageEntry = 1, kStreamEntry = 2, kRootEntry = 5 };
enum : uint8_t { kRed = 0, kBlack = 1 };

// left and right lead to members of the same storage, child to the top of a storage's own tree. In
// the root entry, sector and size describe the mini stream.
struct DirectoryEntry {
    char16_t name[kLongestMemberName + 1];
    uint16_t nameSize; // in bytes, with its NUL
    uint8_t type, color;
    uint32_t left, right, child;
    std::array<uint8_t, 16> classId;
    uint32_t stateBits;
    std::array<uint32_t, 4> times;
    uint32_t sector;
    uint64_t size;
};
static_assert(sizeof(DirectoryEntry) == 128);

class CompoundReader;

// The bytes of one chain, followed no further than they are asked for.
class SectorChain
{
public:
    SectorChain(CompoundReader& file, uint32_t first, int64_t size, bool isMini)
        : size(size), file(file), first(first), isMini(isMini)
    {
    }

    // Small reads go through a window, of 64 KB where one follows another. Fewer bytes than asked
    // for come at the end, and where the chain is damaged.
    uint32_t Read(int64_t at, void* data, uint32_t count);

    // For the directory and the mini FAT this is only an upper limit, the room of all sectors in
    // the file.
    const int64_t size;

private:
    // The chain 7, 8, 9, 20 becomes {0, 7, 3} and {3, 20, 1}: index counts from the start of the
    // chain, while sector is a number in the file, or in the mini stream when isMini is set.
    struct Run { // neighbouring sectors
        uint64_t index;
        uint32_t sector, count;
    };
    const Run* FindRun(uint64_t index, uint64_t count);
    uint32_t ReadSectors(int64_t at, uint8_t* data, uint32_t count);

    // Not owned, so the reader has to outlive the chain. FileStreamBytes sees to that with its
    // shared_ptr; the other chains are members of the reader itself.
    CompoundReader& file;
    const uint32_t first;
    const bool isMini;
    std::vector<Run> runs;
    std::vector<uint8_t> window;
    int64_t start = 0;
    uint32_t filled = 0;
};

// An open compound file: its tables and its directory.
class CompoundReader : public std::enable_shared_from_this<CompoundReader>
{
public:
    explicit CompoundReader(std::shared_ptr<FileHandle> file) : file(std::move(file)) {}

    bool ReadHeader();
    bool ReadTree(StorageMember& root);

    uint32_t SectorShift() const { return sectorShift; }
    uint32_t NextSector(uint32_t sector);
    uint32_t NextMiniSector(uint32_t sector);
    bool IsSector(uint32_t sector) const { return sector < sectorCount; }
    bool IsMiniSector(uint32_t sector) const
    {
        // With a mini stream of 130 bytes, sectors 0 to 2 exist, the last one cut short, and 3
        // does not, as it would begin at 192.
        return int64_t{sector} << kMiniShift < miniStream->size;
    }
    uint32_t ReadSectorBytes(uint32_t sector, int64_t skip, void* data, uint32_t size);
    uint32_t ReadMiniBytes(uint32_t sector, int64_t skip, void* data, uint32_t size);

private:
    bool FindFatSector(uint32_t index, uint32_t& sector);
    bool ReadEntry(uint32_t id, DirectoryEntry& entry);
    bool AddMember(StorageMember& storage, const DirectoryEntry& entry);

    std::shared_ptr<FileHandle> file;
    int64_t fileSize = 0;
    uint32_t sectorShift = 0;
    // At most kLastSector, so IsSector refuses the special marks too and a chain ends at any of
    // them.
    uint32_t sectorCount = 0;
    std::vector<uint32_t> fatPlaces; // as far as they were needed
    uint32_t nextDifat = kEndOfChain;
    std::vector<std::vector<uint32_t>> fat; // a table is empty until it is needed
    // ReadHeader sets the first two. The mini stream has to wait for ReadTree, because its first
    // sector stands in the root entry.
    std::optional<SectorChain> directory, miniFat, miniStream;
    std::unordered_set<uint32_t> seen; // directory entries
    int64_t streamSizes = 0;
};

// A stream that came with a file.
class FileStreamBytes final : public StreamBytes
{
public:
    FileStreamBytes(std::shared_ptr<CompoundReader> file, const DirectoryEntry& entry)
        : file(std::move(file)),
          chain(*this->file, entry.sector, int64_t(entry.size), entry.size < kSmallStream)
    {
    }
    int64_t Size() const override { return chain.size; }
    uint32_t Read(int64_t at, void* data, uint32_t size) override
    {
        return chain.Read(at, data, size);
    }

private:
    // Declared before chain, which takes a reference to the reader: it is ready when chain is
    // built and is released after chain is gone.
    std::shared_ptr<CompoundReader> file;
    SectorChain chain;
};

uint32_t SectorChain::Read(int64_t at, void* data, uint32_t count)
{
    auto* out = static_cast<uint8_t*>(data);
    // A place at or past the end leaves a count of 0.
    count = uint32_t(std::clamp<int64_t>(size - at, 0, count));
    // Also true when all the rest is asked for at once, so a stream read whole needs no window.
    // Mini streams go without one as well, since their bytes come through the window of the mini
    // stream.
    const bool isLarge = count >= std::min<int64_t>(BufferedFile::kWindowSize, size - at);
    if (isMini || isLarge) return ReadSectors(at, out, count);
    uint32_t done = 0;
    while (done < count) {
        const int64_t place = at + done;
        if (place < start || place >= start + filled) {
            // A first read at 100 fetches up to 4096 bytes; if the next one begins at 4196, it
            // follows and fetches up to 64 KB. In a new chain start and filled are 0, so a first
            // read at 0 counts as following too.
            const uint32_t room = place == start + filled ? BufferedFile::kWindowSize : kFirstRead;
            const auto wanted = std::min<int64_t>(room, size - place);
            window.resize(std::max(window.size(), size_t(wanted)));
            start = place;
            filled = ReadSectors(place, window.data(), uint32_t(wanted));
            if (filled == 0) break;
        }
        const auto skip = uint32_t(place - start);
        const uint32_t part = std::min(count - done, filled - skip);
        memcpy(out + done, window.data() + skip, part);
        done += part;
    }
    return done;
}

uint32_t SectorChain::ReadSectors(int64_t at, uint8_t* data, uint32_t count)
{
    const uint32_t shift = isMini ? kMiniShift : file.SectorShift();
    uint32_t done = 0;
    while (done < count) {
        const int64_t place = at + done;
        const uint64_t index = uint64_t(place) >> shift;
        const uint64_t last = uint64_t(at + count - 1) >> shift;
        // For 2000 bytes at 1000 in sectors of 512, sectors 1 to 5 of the chain are wanted. If the
        // run {0, 7, 3} holds the first of them, skip is 1000 and held is 536, so 536 bytes are
        // read and the next round begins at 1536 with sector 3.
        const Run* run = FindRun(index, last - index + 1);
        if (!run) break;
        const int64_t skip = place - int64_t(run->index << shift);
        const int64_t held = (int64_t{run->count} << shift) - skip;
        const auto part = uint32_t(std::min<int64_t>(count - done, held));
        const uint32_t got = isMini ? file.ReadMiniBytes(run->sector, skip, data + done, part)
                                    : file.ReadSectorBytes(run->sector, skip, data + done, part);
        done += got;
        // The file or the mini stream ended early, and what follows would land in the wrong place.
        if (got < part) break;
    }
    return done;
}

// The run that holds a sector of the chain, with as many as possible of the wanted ones.
const SectorChain::Run* SectorChain::FindRun(uint64_t index, uint64_t count)
{
    // The number of chain sectors that the runs cover, without gaps from the first one on. Later
    // calls go on from there instead of from the start of the chain.
    uint64_t known = runs.empty() ? 0 : runs.back().index + runs.back().count;
    // This limit also ends a chain that runs in a circle, as the callers ask for no sector beyond
    // the size of the chain.
    while (known < index + count) {
        uint32_t next = first;
        if (!runs.empty()) {
            const uint32_t sector = runs.back().sector + runs.back().count - 1;
            next = isMini ? file.NextMiniSector(sector) : file.NextSector(sector);
        }
        if (!(isMini ? file.IsMiniSector(next) : file.IsSector(next))) break;
        if (!runs.empty() && next == runs.back().sector + runs.back().count) {
            ++runs.back().count;
        } else if (known > index) {
            // The sector at index is in a run already, and this one would need another run. It is
            // looked up again when the read gets that far.
            break;
        } else {
            runs.push_back({known, next, 1});
        }
        ++known;
    }
    if (known <= index) return nullptr;
    // Finds the first run that begins after index; the one before it holds the sector. With runs
    // at 0, 3 and 10, index 5 gives the one at 3.
    const auto after = std::upper_bound(runs.begin(), runs.end(), index,
                                        [](uint64_t i, const Run& run) { return i < run.index; });
    // Good only until the next call, which may add to runs and move them.
    return &*std::prev(after);
}

bool CompoundReader::ReadHeader()
{
    Header header;
    uint32_t done;
    fileSize = file->Size();
    if (!file->Read(0, &header, sizeof header, done) || done < sizeof header) return false;
    const bool isKnown =
        header.signature == kSignature && header.byteOrder == kLittleEndian &&
        (header.sectorShift == kSectorShift || header.sectorShift == kLargeSectorShift) &&
        header.miniShift == kMiniShift && header.smallStream == kSmallStream;
    if (!isKnown) return false;

    // The header fills the first sector; the last one may be cut short.
    sectorShift = header.sectorShift;
    // 1024 bytes in sectors of 512 give one sector after the header; 1025 bytes give two, the
    // second with a single byte.
    const int64_t sectors = (fileSize - 1) >> sectorShift;
    // Beyond this a sector number could not be told from the special marks.
    if (sectors > kLastSector) return false;
    sectorCount = uint32_t(sectors);
    fatPlaces.assign(std::begin(header.places), std::end(header.places));
    nextDifat = header.difat;

    // These two have no size in bytes: their chains end them.
    directory.emplace(*this, header.directory, sectors << sectorShift, false);
    miniFat.emplace(*this, header.miniFat, sectors << sectorShift, false);
    return true;
}

uint32_t CompoundReader::ReadSectorBytes(uint32_t sector, int64_t skip, void* data, uint32_t size)
{
    uint32_t done;
    // Sector 0 begins after the header, at 512 or 4096, hence the 1. An error is not reported
    // apart: it shows as too few bytes, like the end of the file.
    file->Read(((int64_t{sector} + 1) << sectorShift) + skip, data, size, done);
    return done;
}

uint32_t CompoundReader::ReadMiniBytes(uint32_t sector, int64_t skip, void* data, uint32_t size)
{
    return miniStream->Read((int64_t{sector} << kMiniShift) + skip, data, size);
}

// Only sectors of the file are looked up, so the tables can't outgrow it.
uint32_t CompoundReader::NextSector(uint32_t sector)
{
    // With 512 bytes a table has 128 places, so sector 300 is place 44 of table 2.
    const uint32_t perTable = (1u << sectorShift) / sizeof(uint32_t);
    const uint32_t index = sector / perTable;
    if (index >= fat.size()) fat.resize(index + 1);
    std::vector<uint32_t>& table = fat[index];
    if (table.empty()) {
        // What can't be found or read stays kFree, which ends a chain. The table is then no longer
        // empty, so a damaged one is not tried again.
        table.assign(perTable, kFree);
        uint32_t place;
        if (FindFatSector(index, place)) ReadSectorBytes(place, 0, table.data(), 1u << sectorShift);
    }
    return table[sector % perTable];
}

uint32_t CompoundReader::NextMiniSector(uint32_t sector)
{
    uint32_t next;
    const int64_t at = int64_t{sector} * int64_t{sizeof next};
    // The mini FAT is itself a chain with a window, so following neighbouring entries costs few
    // reads.
    return miniFat->Read(at, &next, sizeof next) == sizeof next ? next : kFree;
}

bool CompoundReader::FindFatSector(uint32_t index, uint32_t& sector)
{
    // For index 300 with sectors of 512 bytes, the 109 places of the header and 127 from each of
    // two DIFAT sectors make 363. A circle among these sectors ends as well, because each round
    // adds places.
    while (index >= fatPlaces.size()) {
        if (!IsSector(nextDifat)) return false;
        std::vector<uint32_t> table((1u << sectorShift) / sizeof(uint32_t), kFree);
        // After a failed read the whole table is still kFree, its last place included, so the
        // DIFAT ends here.
        ReadSectorBytes(nextDifat, 0, table.data(), 1u << sectorShift);
        nextDifat = table.back(); // the last place is the next sector of the chain
        fatPlaces.insert(fatPlaces.end(), table.begin(), table.end() - 1);
    }
    sector = fatPlaces[index];
    return IsSector(sector);
}

bool CompoundReader::ReadEntry(uint32_t id, DirectoryEntry& entry)
{
    const int64_t at = int64_t{id} * int64_t{sizeof entry};
    if (directory->Read(at, &entry, sizeof entry) < sizeof entry) return false;
    if (sectorShift == kSectorShift) entry.size = uint32_t(entry.size); // the rest may be anything
    // An entry that was met before is refused. This stops trees that lead back into themselves or
    // share a branch, and also a link to the root entry.
    return seen.insert(id).second;
}

bool CompoundReader::AddMember(StorageMember& storage, const DirectoryEntry& entry)
{
    const bool isMember = entry.type == kStorageEntry || entry.type == kStreamEntry;
    if (!isMember || entry.nameSize > sizeof entry.name) return false;

    auto member = std::make_shared<StorageMember>();
    // A size of 10 gives 4 letters, and so does 9; a size of 0 gives -1, which becomes an empty
    // name.
    const int letters = (entry.nameSize + 1) / 2 - 1; // damage can make the size odd
    member->name.assign(entry.name, size_t(std::max(letters, 0)));
    member->classId = entry.classId;
    member->stateBits = entry.stateBits;
    member->times = entry.times;
    if (entry.type == kStreamEntry) {
        // All streams together may not claim more than the file holds, even if their chains
        // overlap. The difference can't become negative, as each size is checked before it is
        // added.
        if (entry.size > uint64_t(fileSize - streamSizes)) return false;
        streamSizes += int64_t(entry.size);
        // Only streams get bytes; a storage is known by having none, here and in the writer.
        member->bytes = std::make_shared<FileStreamBytes>(shared_from_this(), entry);
    }
    storage.members.push_back(std::move(member));
    return true;
}

// Each tree is walked from left to right without recursion, so members arrive in the order of the
// tree. On failure root may already hold some of them.
bool CompoundReader::ReadTree(StorageMember& root)
{
    DirectoryEntry entry;
    if (!ReadEntry(0, entry) || entry.type != kRootEntry) return false;
    if (entry.size > uint64_t(fileSize)) return false;
    // Chains of mini sectors read and check against this one, so it has to exist before any small
    // stream is read.
    miniStream.emplace(*this, entry.sector, int64_t(entry.size), false);
    root.classId = entry.classId;
    root.stateBits = entry.stateBits;
    root.times = entry.times;

    struct Storage {
        // Stays valid while its siblings are added: the vector moves its pointers, not the members
        // they own.
        StorageMember* member;
        uint32_t tree;
        int level;
    };
    std::vector<Storage> storages = {{&root, entry.child, 0}};
    std::vector<DirectoryEntry> path; // entries whose left side is being read
    while (!storages.empty()) {
        const Storage storage = storages.back();
        storages.pop_back();
        uint32_t id = storage.tree;
        // The root is level 0. A storage at level 32 may exist, but only an empty one.
        if (id != kFree && storage.level == kDeepestLevel) return false;
        while (id != kFree || !path.empty()) {
            if (id != kFree) {
                if (!ReadEntry(id, entry) || seen.size() > kMostMembers + 1) return false;
                // With 2 on the left and 3 on the right of entry 1, first 1 and then 2 are put on
                // the path. They come off as 2 and 1, and then 3 follows.
                path.push_back(entry);
                id = entry.left;
                continue;
            }
            entry = path.back();
            path.pop_back();
            if (!AddMember(*storage.member, entry)) return false;
            StorageMember* added = storage.member->members.back().get();
            // The child of a stream is ignored. Inner storages wait in the list, so path is empty
            // whenever a new tree begins.
            if (!added->bytes) storages.push_back({added, entry.child, storage.level + 1});
            id = entry.right;
        }
    }
    // The streams may keep this reader for a long time, and the set is needed for the walk alone.
    seen.clear();
    return true;
}

uint64_t CountParts(uint64_t size, uint32_t partShift)
{
    // Rounds up: 1000 bytes take 2 sectors of 512, and 0 bytes take none.
    return (size + (1u << partShift) - 1) >> partShift;
}

// Writes a file from front to back: header, DIFAT, FAT, directory, mini FAT, mini stream, then the
// larger streams. Each lies in one piece.
class CompoundWriter
{
public:
    explicit CompoundWriter(BufferedFile& file) : file(file) {}
    int32_t Write(const StorageMember& root);

private:
    void ListMembers(const StorageMember& root);
    uint32_t LinkMembers(uint32_t first, uint32_t count, int fullLevels);
    bool PlaceStreams();
    void WriteHeader();
    void WriteTables();
    void WriteStreams(bool small);

    void Put(const void* data, uint32_t size);
    void PutSame(uint32_t value, uint64_t count);
    void PutChain(uint64_t sectors);
    void Fill(uint32_t partShift, uint8_t value);

    BufferedFile& file;
    int64_t at = 0;
    int32_t result = STG_OK;
    std::vector<const StorageMember*> members; // in the order of the directory
    std::vector<DirectoryEntry> directory;
    uint64_t difatSectors = 0, fatSectors = 0, directorySectors = 0;
    uint64_t miniFatSectors = 0, miniStreamSectors = 0;
    uint64_t chained = 0; // sectors of the table being written that have their entry
};

int32_t CompoundWriter::Write(const StorageMember& root)
{
    ListMembers(root);
    // Too many members or too much content is refused before the first byte is written.
    if (members.size() > kMostMembers + 1 || !PlaceStreams()) return STG_FAILED;
    WriteHeader();
    WriteTables();
    WriteStreams(true);
    Fill(kSectorShift, 0);
    WriteStreams(false);
    return result;
}

// The members of one storage stand side by side.
void CompoundWriter::ListMembers(const StorageMember& root)
{
    members.push_back(&root);
    // The list grows while it is walked. A root with A and B, and C inside A, gives root, A, B, C,
    // so the members of a storage begin at first and C comes after B.
    for (size_t i = 0; i < members.size(); ++i) {
        const StorageMember& member = *members[i];
        const std::u16string name = i == 0 ? u"Root Entry" : member.name;
        const auto first = uint32_t(members.size());
        for (const auto& inner : member.members)
            members.push_back(inner.get());
        // Has to come before the reference below, which a later resize would leave dangling. New
        // entries are zeroed, so the names end with NUL.
        directory.resize(members.size());

        DirectoryEntry& entry = directory[i];
        std::copy(name.begin(), name.end(), entry.name);
        entry.nameSize = uint16_t((name.size() + 1) * sizeof(char16_t));
        entry.type = i == 0 ? kRootEntry : member.bytes ? kStreamEntry : kStorageEntry;
        entry.classId = member.classId;
        entry.stateBits = member.stateBits;
        entry.times = member.times;
        const auto count = uint32_t(member.members.size());
        // The number of full levels: 3 members fill 2 levels, and 5 members also fill 2, with two
        // red entries below them.
        entry.child = LinkMembers(first, count, std::bit_width(count + 1) - 1);
    }
    // The root entry has no siblings; this makes it black and its left and right kFree. Its child
    // was set in the loop.
    LinkMembers(0, 1, 1);
    while (directory.size() % (kSectorSize / sizeof(DirectoryEntry)) != 0) {
        directory.push_back({});
        // A zero would mean entry 0, the root.
        directory.back().left = directory.back().right = directory.back().child = kFree;
    }
}

// Readers expect a red-black tree. This one is balanced: all its levels are full except the last
// one, whose entries are red. Answers the top.
uint32_t CompoundWriter::LinkMembers(uint32_t first, uint32_t count, int fullLevels)
{
    if (count == 0) return kFree;
    // Nothing is sorted here; the tree keeps the order in which the members stand. For first 1 and
    // count 5 the top is 3, with 2 and 5 below it and the red entries 1 and 4 at the bottom.
    const uint32_t before = count / 2;
    DirectoryEntry& entry = directory[first + before];
    entry.color = fullLevels > 0 ? kBlack : kRed;
    entry.left = LinkMembers(first, before, fullLevels - 1);
    entry.right = LinkMembers(first + before + 1, count - before - 1, fullLevels - 1);
    return first + before;
}

// Counts the sectors of everything and gives each stream its first one.
bool CompoundWriter::PlaceStreams()
{
    uint64_t miniSectors = 0, largeSectors = 0;
    for (size_t i = 1; i < members.size(); ++i) {
        if (!members[i]->bytes) continue;
        const int64_t size = members[i]->bytes->Size();
        if (size > kLargestStream) return false;
        uint64_t& sectors = size < kSmallStream ? miniSectors : largeSectors;
        // The later steps use this size and don't ask the stream again, so the tables and the
        // bytes written agree.
        directory[i].size = uint64_t(size);
        // Small streams get their final number within the mini stream. The larger ones are counted
        // from the first large stream and are moved below, once the room before them is known.
        directory[i].sector = size > 0 ? uint32_t(sectors) : kEndOfChain;
        sectors += CountParts(uint64_t(size), size < kSmallStream ? kMiniShift : kSectorShift);
    }
    directorySectors = CountParts(directory.size() * sizeof(DirectoryEntry), kSectorShift);
    miniFatSectors = CountParts(miniSectors * sizeof(uint32_t), kSectorShift);
    miniStreamSectors = CountParts(miniSectors << kMiniShift, kSectorShift);

    // The FAT also has entries for its own sectors and those of the DIFAT.
    const uint64_t content = directorySectors + miniFatSectors + miniStreamSectors + largeSectors;
    uint64_t total = content, described = 0;
    // More FAT sectors may need more FAT, so this repeats until the total stands still. 128
    // content sectors need 1 FAT sector, which makes 129; these need 2, which makes 130, and that
    // still fits.
    while (described < total) {
        described = total;
        fatSectors = CountParts(total * sizeof(uint32_t), kSectorShift);
        const uint64_t listed = fatSectors - std::min<uint64_t>(fatSectors, kHeaderPlaces);
        difatSectors = (listed + kPlacesPerDifat - 1) / kPlacesPerDifat;
        total = content + fatSectors + difatSectors;
    }
    if (total > kLastSector) return false;

    const uint64_t miniStream = difatSectors + fatSectors + directorySectors + miniFatSectors;
    directory[0].sector = miniSectors > 0 ? uint32_t(miniStream) : kEndOfChain;
    directory[0].size = miniSectors << kMiniShift;
    for (size_t i = 1; i < members.size(); ++i) {
        // Passes over storages and empty streams too, as their size is 0.
        if (directory[i].size < kSmallStream) continue;
        directory[i].sector += uint32_t(miniStream + miniStreamSectors);
    }
    return true;
}

void CompoundWriter::WriteHeader()
{
    Header header = {};
    header.signature = kSignature;
    header.minorVersion = 0x3E;
    header.majorVersion = 3;
    header.byteOrder = kLittleEndian;
    header.sectorShift = kSectorShift;
    header.miniShift = kMiniShift;
    header.smallStream = kSmallStream;
    header.fatSectors = uint32_t(fatSectors);
    header.directory = uint32_t(difatSectors + fatSectors);
    header.miniFat = miniFatSectors ? header.directory + uint32_t(directorySectors) : kEndOfChain;
    header.miniFatSectors = uint32_t(miniFatSectors);
    // The DIFAT comes first in the file, so when there is one it begins at sector 0, and the FAT
    // follows it.
    header.difat = difatSectors ? 0 : kEndOfChain;
    header.difatSectors = uint32_t(difatSectors);
    for (uint32_t i = 0; i < kHeaderPlaces; ++i)
        header.places[i] = i < fatSectors ? uint32_t(difatSectors) + i : kFree;
    Put(&header, sizeof header);
}

void CompoundWriter::WriteTables()
{
    // place runs on through all DIFAT sectors from where the header stopped. With 158 FAT sectors,
    // the single DIFAT sector lists numbers 109 to 157 and leaves the rest kFree.
    for (uint32_t i = 0, place = kHeaderPlaces; i < difatSectors; ++i) {
        uint32_t places[kPlacesPerDifat + 1];
        for (uint32_t j = 0; j < kPlacesPerDifat; ++j, ++place)
            places[j] = place < fatSectors ? uint32_t(difatSectors) + place : kFree;
        places[kPlacesPerDifat] = i + 1 < difatSectors ? i + 1 : kEndOfChain;
        Put(places, sizeof places);
    }

    PutSame(kDifatSector, difatSectors);
    PutSame(kFatSector, fatSectors);
    // From here on the chains have to come in the order in which PlaceStreams laid out their
    // sectors, since an entry belongs to a sector only by its position.
    chained = difatSectors + fatSectors;
    PutChain(directorySectors);
    PutChain(miniFatSectors);
    PutChain(miniStreamSectors);
    for (const DirectoryEntry& entry : directory) {
        if (entry.type == kStreamEntry && entry.size >= kSmallStream)
            PutChain(CountParts(entry.size, kSectorShift));
    }
    // Bytes of 0xFF make the places left over kFree.
    Fill(kSectorShift, 0xFF);

    Put(directory.data(), uint32_t(directory.size() * sizeof(DirectoryEntry)));

    // Mini sectors are numbered from 0 on their own.
    chained = 0;
    for (const DirectoryEntry& entry : directory) {
        if (entry.type == kStreamEntry && entry.size < kSmallStream)
            PutChain(CountParts(entry.size, kMiniShift));
    }
    Fill(kSectorShift, 0xFF);
}

void CompoundWriter::WriteStreams(bool small)
{
    std::vector<uint8_t> buffer(kCopySize);
    for (size_t i = 1; i < members.size() && result == STG_OK; ++i) {
        StreamBytes* bytes = members[i]->bytes.get();
        const auto size = int64_t(directory[i].size);
        if (!bytes || (size < kSmallStream) != small) continue;
        for (int64_t done = 0; done < size && result == STG_OK;) {
            const auto part = uint32_t(std::min<int64_t>(size - done, kCopySize));
            // A stream shorter than it said fails the whole file. Put then drops this part, as it
            // writes nothing once result is set.
            if (bytes->Read(done, buffer.data(), part) < part) result = STG_FAILED;
            Put(buffer.data(), part);
            done += part;
        }
        // The next stream has to begin on a sector of its own, as its number was given by rounding
        // up.
        Fill(small ? kMiniShift : kSectorShift, 0);
    }
}

void CompoundWriter::Put(const void* data, uint32_t size)
{
    if (result != STG_OK) return;
    // The first error is the one that is kept, and it is read at once, before another call can
    // change it.
    if (!file.Write(at, data, size)) result = StorageResultOfLastError();
    at += size;
}

void CompoundWriter::PutSame(uint32_t value, uint64_t count)
{
    for (uint64_t i = 0; i < count; ++i)
        Put(&value, sizeof value);
}

// Entries of neighbouring sectors that end a chain.
void CompoundWriter::PutChain(uint64_t sectors)
{
    for (uint64_t i = 1; i <= sectors; ++i) {
        // Counted up first, so the value is the number of the next sector: with chained at 3,
        // three sectors get 4, 5 and the end mark.
        ++chained;
        PutSame(i < sectors ? uint32_t(chained) : kEndOfChain, 1);
    }
}

void CompoundWriter::Fill(uint32_t partShift, uint8_t value)
{
    // The distance to the next multiple: at 1000 with parts of 512 it is 24, and at 1024 it is 0,
    // so nothing is written.
    const std::vector<uint8_t> filling((-uint64_t(at)) & ((1u << partShift) - 1), value);
    Put(filling.data(), uint32_t(filling.size()));
}

char16_t FoldLetter(char16_t letter)
{
    const bool isSmall =
        (letter >= u'a' && letter <= u'z') || (letter >= 0xE0 && letter <= 0xFE && letter != 0xF7);
    return isSmall ? letter - 0x20 : letter;
}

} // namespace

int CompareMemberNames(const std::u16string& a, const std::u16string& b)
{
    // Length goes before letters, so "Z" stands before "AA".
    if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
    for (size_t i = 0; i < a.size(); ++i) {
        const int difference = FoldLetter(a[i]) - FoldLetter(b[i]);
        if (difference != 0) return difference;
    }
    return 0;
}

int32_t StorageResultOfLastError()
{
    // Has to be asked right after the call that failed, or another error may have taken the place
    // of its code.
    switch (GetLastError()) {
    case ERROR_FILE_NOT_FOUND:
    case ERROR_PATH_NOT_FOUND:
        return STG_MISSING;
    case ERROR_ACCESS_DENIED:
        return STG_DENIED;
    case ERROR_WRITE_PROTECT:
        return STG_READ_ONLY_DISK;
    case ERROR_NOT_READY:
        return STG_NOT_READY;
    case ERROR_SHARING_VIOLATION:
        return STG_IN_USE;
    case ERROR_FILE_EXISTS:
        return STG_EXISTS;
    case ERROR_DISK_FULL:
        return STG_DISK_FULL;
    default:
        return STG_FAILED;
    }
}

int32_t FindCompoundSignature(FileHandle& file)
{
    std::array<uint8_t, kSignature.size()> start;
    uint32_t done;
    if (!file.Read(0, start.data(), uint32_t(start.size()), done))
        return StorageResultOfLastError();
    // A file too short for the signature is no error, just not a storage. The count is compared
    // first, because start is not filled then.
    return done == start.size() && start == kSignature ? STG_OK : STG_NOT_A_STORAGE;
}

int32_t ReadCompoundFile(std::shared_ptr<FileHandle> file, StorageMember& root)
{
    // Must be owned by a shared_ptr, because AddMember hands out shared_from_this to the streams.
    const auto reader = std::make_shared<CompoundReader>(std::move(file));
    return reader->ReadHeader() && reader->ReadTree(root) ? STG_OK : STG_FAILED;
}

int32_t WriteCompoundFile(BufferedFile& file, const StorageMember& root)
{
    // The last bytes may still wait in the window of file, so success is certain only after its
    // Flush or Close.
    return CompoundWriter(file).Write(root);
}
