// Progress in percent: the streams tell how many bytes they have read.
#include "api/host_callbacks.h"

#include "api/drawing_lookup.h"
#include "storage/services/hook_registry.h"

#include <algorithm>

namespace
{

struct LOADPROGRESS {
    LoadStatusProc callback = nullptr;
    uintptr_t userValue = 0;
    uint32_t step = 0;         // percent; 0: each read is reported
    uint64_t consumed = 0;     // bytes, never more than there are
    uint64_t total = 0;        // 0: unknown
    uint32_t lastReported = 0; // percent, a multiple of the step
    // The callback's last answer. Anything but 0 cancels the load and stays until the next Begin,
    // so it can still be asked for after End.
    int32_t cancelAnswer = 0;
};
LOADPROGRESS progress;

DrawStatusProc drawCallback = nullptr;
uintptr_t drawUserValue = 0;

void ApiLoadProgress(uint32_t bytes)
{
    if (!progress.callback) return;
    progress.consumed += bytes;
    if (progress.total != 0) progress.consumed = std::min(progress.consumed, progress.total);
    // The byte count at which the next step is reached: with 2000 bytes, a step of 10 and 20
    // reported, 400 + 200 = 600. An unknown total makes it 0, so each read is reported.
    const uint64_t due =
        progress.lastReported * progress.total / 100 + progress.step * progress.total / 100;
    if (progress.step != 0 && progress.consumed < due) return;
    // Without a total there is no true percentage; the number just runs round from 0 to 99.
    const uint64_t percent =
        progress.total != 0 ? progress.consumed * 100 / progress.total : progress.consumed % 100;
    if (progress.step != 0) {
        // Rounded down to a step, so that a large read doesn't shift the later ones: 37 percent
        // with a step of 10 is kept as 30.
        progress.lastReported = uint32_t(percent / progress.step * progress.step);
    }
    // After a cancelling answer the callback isn't called again, and the answer can't be
    // overwritten.
    if (progress.cancelAnswer != 0) return;
    progress.cancelAnswer = progress.callback(uint32_t(percent), progress.userValue);
}

uint16_t ApiLoadCancel()
{
    return uint16_t(progress.cancelAnswer);
}

int ApiDrawStatus()
{
    return drawCallback ? drawCallback(drawUserValue) : 0;
}

} // namespace

void LoadReport::Begin(int64_t fileSize)
{
    // Reset even without a callback, since IsCancelled would otherwise report the cancellation of
    // an earlier load.
    progress.consumed = 0;
    progress.lastReported = 0;
    progress.cancelAnswer = 0;
    if (progress.callback) progress.total = uint64_t(std::max<int64_t>(fileSize, 0));
}

bool LoadReport::IsCancelled() const
{
    return progress.cancelAnswer != 0;
}

void LoadReport::End()
{
    // Makes a second End harmless, such as the destructor's after an explicit one.
    if (!progress.callback) return;
    HookRegister<NumberHook>(HOOK_LOAD_PROGRESS, nullptr);
    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, nullptr);
    progress.callback = nullptr;
}

void SetLoadStatusCallback(LoadStatusProc callback, uintptr_t userValue, uint32_t stepPercent)
{
    ApiCall(0, [&] {
        // Null changes nothing: a callback set earlier stays. For drawing, null removes it.
        if (!callback) return 0;
        progress = {callback, userValue, stepPercent};
        HookRegister<NumberHook>(HOOK_LOAD_PROGRESS, ApiLoadProgress);
        HookRegister<CancelHook>(HOOK_LOAD_CANCEL, ApiLoadCancel);
        return 1;
    });
}

void SetDrawStatusCallback(DrawStatusProc callback, uintptr_t userValue)
{
    ApiCall(0, [&] {
        drawCallback = callback;
        drawUserValue = userValue;
        HookRegister<DrawStatusHook>(HOOK_DRAW_STATUS, callback ? ApiDrawStatus : nullptr);
        return 1;
    });
}
