// The device of a metafile context: it writes one record for each drawing call. Shape, text and
// state calls hand their logical arguments on; everything that has no record answers 0.
#pragma once

#include "platform/device/device_driver.h"
#include "platform/metafile/metafile_records.h"

#include <initializer_list>
#include <mutex>
#include <string>
#include <unordered_map>

class DeviceContext;
class DrawingObject;

class MetafileRecorder final : public DeviceDriver
{
public:
    explicit MetafileRecorder(const char* path); // null: in memory

    int Capability(int index) const override { return index == TECHNOLOGY ? DT_METAFILE : 0; }
    MetafileRecorder* Recorder() override { return this; }

    bool HasRoom(); // false once a record found none: the metafile is lost, and drawing may stop
    // All answer 0 when the record can't be written; nothing is, then.
    // Arguments in the order of the call. What is beyond 16 bits becomes the furthest number.
    int Record(uint16_t function, std::initializer_list<int> arguments);
    int RecordColor(uint16_t function, COLORREF color);
    int RecordPoints(uint16_t function, std::span<const POINT> points);
    int RecordPolyPolygon(std::span<const POINT> points, std::span<const int> counts);
    int RecordText(int x, int y, uint32_t options, const RECT* box, std::span<const char> text,
                   const int32_t* advances);
    int RecordEscape(int code, std::span<const uint8_t> data);
    // A packed device-independent bitmap follows the arguments.
    int RecordDib(uint16_t function, uint32_t operation, std::initializer_list<int> arguments,
                  std::span<const uint8_t> dib);
    // The object's own record at its first select, then the select.
    int RecordSelect(DrawingObject& object, const DeviceContext& context);
    void ObjectDeleted(const DrawingObject& object);
    int Copy(const MetafileRecord& record);

    // The metafile, after the last call; null when a record or its file can't be written.
    std::unique_ptr<Metafile> Finish();

private:
    uint16_t* Add(uint16_t function, size_t words);
    bool AddObject(const DrawingObject& object, const DeviceContext& context);
    bool WriteFile() const;

    const std::optional<std::string> path;
    std::mutex lock; // objects may be deleted by any thread
    Metafile::Bytes bytes;
    size_t largestRecord = 0; // words
    bool isFull = false;
    std::unordered_map<const DrawingObject*, uint16_t> objects;
    ObjectSlots slots;
};
