// Memory that a thread keeps from one call to the next. Hosts may still draw when the objects of
// their thread have ended, such as in handlers for the end of the process: then it comes anew.
#pragma once

#include <memory>
#include <utility>

template <class Memory> Memory& ThreadMemory()
{
    thread_local constinit Memory* memory = nullptr; // which never ends itself
    if (!memory) {
        memory = std::make_unique<Memory>().release();
        thread_local const struct OWNER {
            ~OWNER() { std::unique_ptr<Memory>(std::exchange(memory, nullptr)); }
        } owner;
    }
    return *memory;
}
