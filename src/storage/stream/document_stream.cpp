// What all streams have in common: the status, the host's three callbacks, the shared objects.
#include "storage/stream/document_stream.h"

#include "platform/platform.h"
#include "storage/services/hook_registry.h"

#include <algorithm>
#include <new>
#include <utility>

// The hooks are looked up once here, so one registered later isn't heard by this stream. Each may
// be null and is tested before its call.
CDocStream::CDocStream(const STREAMOPTIONS& options)
    : options(options), cancelHook(HookLookup<::CancelHook>(HOOK_LOAD_CANCEL)),
      errorHook(HookLookup<::NumberHook>(HOOK_STREAM_ERROR)),
      progressHook(HookLookup<::NumberHook>(HOOK_LOAD_PROGRESS))
{
}

CDocStream::~CDocStream()
{
    // The derived stream is already gone here, so a waiting action must not use it.
    ClearObjects();
}

void CDocStream::ClearObjects()
{
    objects.Clear();
    // The list is emptied before the actions run, so one that calls AtClear adds to a new list and
    // doesn't disturb this loop.
    for (const std::function<void()>& action : std::exchange(atClear, {}))
        action();
}

bool CDocStream::ReadBytes(uint32_t size, std::vector<uint8_t>& bytes)
{
    constexpr uint32_t kPortion = 1 << 16;

    bytes.clear();
    while (bytes.size() < size) {
        const size_t done = bytes.size();
        // 150000 bytes come as 65536, 65536 and 18928, so a false size costs at most one portion
        // too much.
        const uint32_t portion = std::min(size - uint32_t(done), kPortion);
        bytes.resize(done + portion);
        if (!Read(&bytes[done], portion)) return false;
    }
    return true;
}

int32_t CDocStream::AddObject(int32_t id, CRefObject* object, bool raw)
try {
    return objects.Add(id, object, raw);
} catch (const std::bad_alloc&) {
    SetNoMemory();
    return 0;
}

int32_t CDocStream::FindOrAddObject(CRefObject* object, bool raw)
try {
    return objects.FindOrAdd(object, raw);
} catch (const std::bad_alloc&) {
    SetNoMemory();
    return 0;
}

int32_t CDocStream::GetIdToWrite(CRefObject* object)
{
    if (object->GetRefCount() <= 1) return 0;
    const int32_t id = FindOrAddObject(object);
    // Not below 0: the object is new to the stream and must now be written in full, under this id
    // if it is positive.
    if (id >= 0) return id;
    const uint32_t weight = object->GetDrawWeight();
    const bool isVaried =
        rewritten + weight <= kMostRepeated && object->VariesWithPlace(formatVersion);
    // With 3600000 symbols repeated, a weight of 50000 may still be named, but 100000 would pass
    // kMostNamed, 3670016, and is written again. An object that is the only one is named
    // regardless.
    if ((isVaried || !CanRepeat(weight)) && !object->IsOnlyOne()) {
        rewritten += weight;
        if (rewritten > kMostRewritten) isOvergrown = true;
        return 0;
    }
    // Naming it counts as a reader will count it.
    CountLevels(objects.GetHeight(object) + 1);
    CountRepeated(weight);
    return id;
}

// ---- objects in objects ----

bool CDocStream::IsBeingRead(const CRefObject* object) const
{
    return object && std::any_of(openLevels.begin(), openLevels.end(),
                                 [&](const OpenLevel& level) { return level.object == object; });
}

void CDocStream::EnterObject(const CRefObject* object)
{
    // The level is pushed even when too deep, because the guard's destructor pops one in any case.
    openLevels.push_back({object, 0});
    if (openLevels.size() > kMostLevels) isOvergrown = true;
}

void CDocStream::LeaveObject()
{
    const OpenLevel closed = openLevels.back();
    openLevels.pop_back();
    if (closed.object && closed.object->GetRefCount() > 1) { // others may refer to it
        objects.SetHeight(closed.object, closed.height);
    }
    // The level is popped by now, so this goes to the parent: a child with nothing inside gives it
    // height 1.
    CountLevels(closed.height + 1);
}

void CDocStream::CountLevels(uint32_t height)
{
    if (!openLevels.empty()) openLevels.back().height = std::max(openLevels.back().height, height);
    // With 200 levels open, a height of 56 still fits and 57 doesn't.
    if (openLevels.size() + height > kMostLevels) isOvergrown = true;
}

bool CDocStream::CountRepeated(const CRefObject& object)
{
    CountLevels(objects.GetHeight(&object) + 1);
    return CountRepeated(object.GetDrawWeight());
}

bool CDocStream::CountRepeated(uint64_t drawWeight)
{
    // The cap keeps a huge weight from wrapping the sum, yet one such weight is enough to pass the
    // limit.
    repeated += std::min(drawWeight, kMostRepeated + 1);
    if (repeated > kMostRepeated) isOvergrown = true;
    return !isOvergrown;
}

void CDocStream::SetStatus(uint32_t newStatus)
{
    // Only the upper 16 bits are compared, so of several codes of one severity the first stays.
    // The hook hears the new one before it is stored.
    if (newStatus >> 16 <= status >> 16) return;
    if (errorHook) errorHook(newStatus);
    status = newStatus;
}

// The status alone can't tell it from a damaged file, whose symbols are of kinds that nobody makes.
void CDocStream::SetNoMemory()
{
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    SetStatus(DOCSTATUS_NO_MEMORY);
}

void CDocStream::ForgetErrors(uint32_t earlierStatus)
{
    // Set directly, since SetStatus takes only rises; the error hook isn't told.
    if (GetStatus() <= DOCSEVERITY_ERROR && status != DOCSTATUS_NO_MEMORY) status = earlierStatus;
}

bool CDocStream::AskCancelled()
{
    // After the first answer other than 0 the host isn't asked again.
    if (cancelled == 0 && cancelHook) cancelled = cancelHook();
    return cancelled != 0;
}

void CDocStream::ReportProgress(uint32_t size)
{
    if (progressHook) progressHook(size);
}
