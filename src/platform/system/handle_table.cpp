// The handle table: pages of entries that never move, so that a look-up can read them while
// another thread makes handles.
#include "platform/system/handle_table.h"

#include <array>
#include <atomic>
#include <mutex>
#include <utility>

namespace
{

constexpr uint32_t kIndexBits = 20;
constexpr uint32_t kIndexEnd = 1u << kIndexBits;
// Must stay above 0, because TakeIndex answers 0 for a full table.
constexpr uint32_t kFirstIndex = 16;
// Stopping short of 0xFFF keeps 0xFFFFFFFF and 0xFFFFFFFE, the 32-bit forms of -1 and -2, from
// ever being made as handles.
constexpr uint32_t kLastGeneration = 0xFFE;
constexpr uint32_t kPageBits = 10;
constexpr uint32_t kPageSize = 1u << kPageBits;
constexpr size_t kFreeReserve = 1024; // entries rest this long before their index is used again

struct Entry {
    std::atomic<HandleObject*> object{nullptr};
    // The generation of the handle now in use or, while the entry is free, of the next one. It is
    // atomic, like `object`, because look-ups read both without the lock.
    std::atomic<uint32_t> generation{1};
    uint32_t nextFreed = 0;
};
using Page = std::array<Entry, kPageSize>;

struct Table {
    std::mutex lock;
    std::array<std::atomic<Page*>, kIndexEnd / kPageSize> pages{};
    // Oldest first. The entries link themselves: freeing must not need memory.
    uint32_t firstFreed = 0, lastFreed = 0;
    // At 0, `firstFreed` and `lastFreed` hold leftovers and mean nothing; HandleTake then sets
    // both anew.
    size_t freedCount = 0;
    uint32_t nextIndex = kFirstIndex;
    std::atomic<int32_t> live{0};
};

// Never destroyed: objects with static lifetime may free their handles after this file's end.
Table& HandleTable()
{
    static Table* const table = new Table;
    return *table;
}

Entry* EntryAt(uint32_t index)
{
    // Pairs with the release store in TakeIndex, so a page that is seen is seen fully built. Index
    // 2100 is entry 52 of page 2.
    Page* page = HandleTable().pages[index >> kPageBits].load(std::memory_order_acquire);
    return page ? &(*page)[index & (kPageSize - 1)] : nullptr;
}

Entry* EntryOf(HANDLE handle)
{
    const auto value = reinterpret_cast<uintptr_t>(handle);
    // Without this test a wider value would pass by its low half. The first handle made is
    // 0x00100010: index 16, generation 1.
    if (value > UINT32_MAX) return nullptr;
    const auto index = uint32_t(value) & (kIndexEnd - 1);
    Entry* entry = EntryAt(index);
    return entry && entry->generation.load(std::memory_order_acquire) == value >> kIndexBits
               ? entry
               : nullptr;
}

// 0 when the table is full.
uint32_t TakeIndex(Table& table)
{
    const bool isUsedUp = table.nextIndex == kIndexEnd;
    // While fresh indexes remain, a freed one waits until 1024 have gathered, so a stale handle's
    // index isn't soon in use again. Once they run out, a single freed entry will do.
    if (table.freedCount >= (isUsedUp ? 1 : kFreeReserve)) {
        --table.freedCount;
        return std::exchange(table.firstFreed, EntryAt(table.firstFreed)->nextFreed);
    }
    if (isUsedUp) return 0;
    std::atomic<Page*>& page = table.pages[table.nextIndex >> kPageBits];
    if (!page.load(std::memory_order_relaxed)) page.store(new Page, std::memory_order_release);
    return table.nextIndex++;
}

} // namespace

HANDLE HandleMake(std::unique_ptr<HandleObject> object)
{
    Table& table = HandleTable();
    std::lock_guard guard(table.lock);
    const uint32_t index = TakeIndex(table);
    if (index == 0) return nullptr;
    Entry& entry = *EntryAt(index);
    const uint32_t value = entry.generation.load(std::memory_order_relaxed) << kIndexBits | index;
    object->handle = HandleFromValue(value);
    // Comes after `handle` is set: a thread that finds the object through HandleFind then sees its
    // handle too.
    entry.object.store(object.release(), std::memory_order_release);
    ++table.live;
    return HandleFromValue(value);
}

HandleObject* HandleFind(HANDLE handle)
{
    Entry* entry = EntryOf(handle);
    // The pointer is borrowed. It holds until some thread takes the handle out and destroys the
    // object, which no lock here prevents.
    return entry ? entry->object.load(std::memory_order_acquire) : nullptr;
}

std::unique_ptr<HandleObject> HandleTake(HANDLE handle)
{
    Table& table = HandleTable();
    std::lock_guard guard(table.lock);
    Entry* entry = EntryOf(handle);
    if (!entry) return nullptr;
    std::unique_ptr<HandleObject> object(entry->object.exchange(nullptr));
    if (!object) return nullptr;
    const uint32_t generation = entry->generation.load(std::memory_order_relaxed);
    // Makes the old handle stale. The step from 4094 goes back to 1, not 0, so null and other
    // values below 0x00100000 never match an entry.
    entry->generation.store(generation == kLastGeneration ? 1 : generation + 1,
                            std::memory_order_release);
    const uint32_t index = HandleValue(handle) & (kIndexEnd - 1);
    (table.freedCount++ == 0 ? table.firstFreed : EntryAt(table.lastFreed)->nextFreed) = index;
    table.lastFreed = index;
    --table.live;
    // The caller destroys the object after the lock is released, so a destructor may itself use
    // the table without a deadlock.
    return object;
}

uint32_t HandleValue(HANDLE handle)
{
    return uint32_t(reinterpret_cast<uintptr_t>(handle));
}

HANDLE HandleFromValue(uint32_t value)
{
    return reinterpret_cast<HANDLE>(uintptr_t{value});
}

int32_t HandleCount(void)
{
    return HandleTable().live;
}
