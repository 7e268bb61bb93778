// Where the dashes of a thin line begin and end, in pixels of a device from the start of the line.
#pragma once

#include <cstdint>
#include <span>

class CDashRuler
{
public:
    struct RUN {
        int64_t first, end; // the end lies outside
        bool isDrawn;
    };

    CDashRuler(uint32_t pattern, int32_t pixelsPerInch); // 0: nobody knows

    bool IsSolid() const { return runs.empty(); }
    int64_t GetPeriod() const { return period; }

    // The run around a pixel of a line that isn't solid.
    const RUN& FindRun(int64_t pixel)
    {
        if (pixel < run.first || pixel >= run.end) Find(pixel);
        return run;
    }

private:
    int64_t GetLength(size_t index) const;
    void Find(int64_t pixel);

    std::span<const uint8_t> runs;
    int32_t pixelsPerInch;
    int64_t period = 0;
    RUN run{0, 0, false}; // the last one that was asked for
};
