// The host's functions that hear of long loads and drawings and may stop them.
#pragma once

#include <cstdint>

// A load, as the host's callback hears of it. A callback serves one load.
class LoadReport
{
public:
    LoadReport() = default;
    ~LoadReport() { End(); }
    LoadReport(const LoadReport&) = delete;
    LoadReport& operator=(const LoadReport&) = delete;

    void Begin(int64_t fileSize); // 0 and less: unknown
    void End();                   // the callback hears of no more readings
    bool IsCancelled() const;
};
