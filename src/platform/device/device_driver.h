// All that tells one device from another: what it answers, what drawing paints on, or what it is
// written to.
#pragma once

#include "platform/platform.h"

#include <span>

class MetafileRecorder;
class Surface;

enum class JobStep { StartDoc, StartPage, EndPage, EndDoc, AbortDoc };

class DeviceDriver
{
public:
    virtual ~DeviceDriver() = default;
    virtual int Capability(int index) const = 0;             // GetDeviceCaps
    virtual Surface* Pixels() { return nullptr; }            // what drawing paints on
    virtual MetafileRecorder* Recorder() { return nullptr; } // what drawing is written to
    virtual int Escape(int /*code*/, std::span<const uint8_t> /*in*/, std::span<uint8_t> /*out*/)
    {
        return 0;
    }
    virtual int Job(JobStep /*step*/, const DOCINFOA* /*document*/) { return -1; }
};
