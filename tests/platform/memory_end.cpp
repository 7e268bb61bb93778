/*
 * Replaces malloc: allocationsLeft set to 3 lets two requests through to glibc's allocator and
 * refuses the third, and later ones unless endsForAMoment is set.
 */
#include "platform/memory_end.h"

#include <cstddef>

#ifndef __SANITIZE_ADDRESS__
int allocationsLeft = -1;
bool endsForAMoment = false;

extern "C" void* __libc_malloc(size_t size);
extern "C" [[gnu::visibility("default")]] void* malloc(size_t size)
{
    if (allocationsLeft > 0) --allocationsLeft;
    if (allocationsLeft != 0) return __libc_malloc(size);
    if (endsForAMoment) allocationsLeft = -1;
    return nullptr;
}
#endif
