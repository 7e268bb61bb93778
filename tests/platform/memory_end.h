// An allocator for test programs that can refuse. Those with the address sanitizer have its own.
#pragma once

#ifndef __SANITIZE_ADDRESS__
extern int allocationsLeft; // below 0: no end
extern bool endsForAMoment; // the next allocation succeeds again
#endif
