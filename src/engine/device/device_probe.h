// What a device is and can do, found out from its capabilities and its driver's escapes.
#pragma once

#include "engine/device/device_info.h"

// A metafile can't be asked: it is as large as the screen, at the resolution of the settings.
DEVICEINFO GreGetDeviceInfo(HDC dc, int32_t kind); // a DEVKIND

bool GreQueryEscape(HDC dc, int32_t escape); // whether the driver has it
bool GreQueryExtEscape(HDC dc, int32_t escape);
uint32_t GreExtDeviceCaps(HDC dc, int32_t query); // 0 when the driver doesn't answer
bool GreIsPostScriptTechnology(HDC dc);
bool GreIsWpsTechnology(HDC dc);

// Drivers that the user keeps from PostScript output.
bool GreIsExcludedDriver(const char* driver);
bool GreIsPostScriptPrinter(HDC dc, const char* driver);
