// What all streams have in common: the status, the host's three callbacks, the shared objects.
#include "storage/stream/document_stream.h"

#include "storage/services/hook_registry.h"

#include <algorithm>
#include <new>

CDocStream::CDocStream(const STREAMOPTIONS& options)
    : options(options), cancelHook(HookLookup<::CancelHook>(HOOK_LOAD_CANCEL)),
      errorHook(HookLookup<::NumberHook>(HOOK_STREAM_ERROR)),
      progressHook(HookLookup<::NumberHook>(HOOK_LOAD_PROGRESS))
{
}

CDocStream::~CDocStream() = default;

int32_t CDocStream::AddObject(int32_t id, CRefObject* object, bool raw)
try {
    return objects.Add(id, object, raw);
} catch (const std::bad_alloc&) {
    SetStatus(DOCSTATUS_NO_MEMORY);
    return 0;
}

int32_t CDocStream::FindOrAddObject(CRefObject* object, bool raw)
try {
    return objects.FindOrAdd(object, raw);
} catch (const std::bad_alloc&) {
    SetStatus(DOCSTATUS_NO_MEMORY);
    return 0;
}

CRefObject* CDocStream::GetObject(int32_t id) const
{
    return objects.Get(id);
}

void CDocStream::RemoveObject(const CRefObject* object)
{
    objects.Remove(object);
}

void CDocStream::ClearObjects()
{
    objects.Clear();
}

bool CDocStream::IsBeingRead(const CRefObject* object) const
{
    return object && std::find(openObjects.begin(), openObjects.end(), object) != openObjects.end();
}

void CDocStream::SetStatus(uint32_t newStatus)
{
    if (newStatus >> 16 <= status >> 16) return;
    if (errorHook) errorHook(newStatus);
    status = newStatus;
}

bool CDocStream::AskCancelled()
{
    if (cancelled == 0 && cancelHook) cancelled = cancelHook();
    return cancelled != 0;
}

void CDocStream::ReportProgress(uint32_t size)
{
    if (progressHook) progressHook(size);
}
