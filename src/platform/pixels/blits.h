// Filled boxes in device pixels, for those who map them themselves.
#pragma once

#include "platform/platform.h"

class Brush;
class DeviceContext;

// The sides may be swapped. Operations without a source do the same as figures painted with some
// ROP2.
int FillBox(DeviceContext& context, const RECT& box, const Brush& brush, uint32_t operation);
