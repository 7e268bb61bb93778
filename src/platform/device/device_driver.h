// All that tells one device from another: what it answers, what drawing paints on, or what it is
// written to.
#pragma once

#include "platform/platform.h"

#include <memory>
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
    virtual int PolyMode() const { return 1; } // 2: Polygon takes Bezier points

    // A memory device with the same answers; null for metafiles, which have none.
    virtual std::shared_ptr<DeviceDriver> MakeMemoryDevice() const { return nullptr; }
    // Memory devices paint on the bitmap selected last (null: on a pixel of their own); all others
    // take no bitmap.
    virtual bool SelectPixels(Surface* /*pixels*/) { return false; }
};
