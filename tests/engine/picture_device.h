// A device that can only set pixels, and shows them as lines of letters.
#pragma once

#include "engine/device/output_device.h"

#include <string>
#include <vector>

// Turns each pixel into a letter for its first nonzero channel, red before green before blue, so
// that tests can compare drawings as text.
class CPictureDevice : public COutputDevice
{
public:
    CPictureDevice(int width, int height) : rows(size_t(height), std::string(size_t(width), '.')) {}

    void SetPixel(POINT point, const COLORVALUE& color) override
    {
        // Testing y first keeps rows[0] from being read when there are no rows.
        if (point.y < 0 || point.y >= int(rows.size()) || point.x < 0 ||
            point.x >= int(rows[0].size()))
            return;
        char& pixel = rows[size_t(point.y)][size_t(point.x)];
        pixel = color.rgb.r ? 'r' : color.rgb.g ? 'g' : color.rgb.b ? 'b' : '#';
    }
    std::string GetPicture() const
    {
        std::string picture;
        for (const std::string& row : rows)
            picture += row + '\n';
        return picture;
    }

    std::vector<std::string> rows;
};
