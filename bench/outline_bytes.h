// What a large drawing consists of: points of outlines, whose neighbours are close to each other
// and whose low bytes are noise.
#pragma once

#include <cstdint>
#include <cstring>
#include <random>
#include <vector>

constexpr size_t kDrawingSize = 100 << 20;

inline std::vector<uint8_t> MakeOutlineBytes()
{
    std::vector<uint8_t> bytes(kDrawingSize);
    std::minstd_rand random(1);
    int32_t point[2] = {100000, 100000};
    for (size_t i = 0; i < bytes.size(); i += sizeof point) {
        for (int32_t& side : point)
            side += int32_t(random() % 512) - 256;
        std::memcpy(&bytes[i], point, sizeof point);
    }
    return bytes;
}
