// What every device made to order needs. Tests add the rest.
#pragma once

#include "qvxplatform.h"

inline DEVICEDESCRIPTION DescribeDevice(int32_t technology, SIZE size, int32_t dotsPerInch,
                                        int32_t bitsPerPixel)
{
    DEVICEDESCRIPTION device{};
    device.technology = technology;
    device.width = size.cx;
    device.height = size.cy;
    device.dpiX = device.dpiY = dotsPerInch;
    device.planes = 1;
    device.bitsPerPixel = bitsPerPixel;
    return device;
}
