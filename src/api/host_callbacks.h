// The host's functions that hear of long loads and drawings and may stop them.
#pragma once

#include <cstdint>

void ApiStartProgress(uint64_t fileSize); // a load begins
bool ApiIsLoadCancelled();
void ApiEndProgress(); // a callback serves one load
