// The host's functions that hear of long loads and drawings and may stop them.
#pragma once

#include <cstdint>

// A load, as the host's callback hears of it. A callback serves one drawing. A thumbnail leaves it
// to the next load, unless the callback has stopped it.
class LoadReport
{
public:
    explicit LoadReport(bool isThumbnail = false) : isThumbnail(isThumbnail) {}
    ~LoadReport()
    {
        if (!isThumbnail || IsCancelled()) End();
    }
    LoadReport(const LoadReport&) = delete;
    LoadReport& operator=(const LoadReport&) = delete;

    void Begin(int64_t fileSize); // 0 and less: unknown
    void End();                   // the callback hears of no more readings
    bool IsCancelled() const;

private:
    const bool isThumbnail;
};
