// zlib's state while a deflated body is read or written.
#pragma once

#include <zlib.h>

struct DEFLATESTATE {
    explicit DEFLATESTATE(bool isReading);
    DEFLATESTATE(const DEFLATESTATE&) = delete;
    DEFLATESTATE& operator=(const DEFLATESTATE&) = delete;
    ~DEFLATESTATE();

    z_stream zlib{};
    const bool isReading;
    bool isReady;          // zlib has the memory that it needs
    bool hasEnded = false; // the stream that is read
};
