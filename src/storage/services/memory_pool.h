// The engine's own pool of memory, for those who need to know whether a block is theirs. Any thread
// may use it.
#pragma once

#include <cstddef>

void* GrePoolAlloc(size_t size); // not cleared; null for size 0 and when memory is short
void* GrePoolRealloc(void* block, size_t size); // null: the block is as it was
int GrePoolFree(void* block);                   // 0 for what is no live block; null is fine
int GrePoolFreeAll(); // gives what no pool of the process uses to the system
