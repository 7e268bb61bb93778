// Styles of record files that have no class yet. Their records have no length since version 0x500,
// so what follows the kind is read field by field and forgotten.
#pragma once

#include <cstdint>

class CDocStream;

// False also for a kind that nobody knows: nothing tells where it ends.
bool StylePassFill(CDocStream& stream, uint32_t kind);
bool StylePassLineEnd(CDocStream& stream, uint32_t kind);
bool StylePassEffect(CDocStream& stream, uint32_t kind);
