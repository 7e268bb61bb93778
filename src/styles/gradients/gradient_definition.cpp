// The colours of a gradient, and both stored forms:
//
//   record                     chunk
//   u8 centre x, u8 centre y   u16 type, u16 options
//   u8 resolution              u16 angle
//   u8 type, u8 options        u8 resolution, u8 number of stops
//   u16 angle                  u8 centre x, u8 centre y
//   start and end colour       start and end colour
//   var number of stops
//   var position, colour       colour, i16 position    of each stop
#include "styles/gradients/gradient_definition.h"

#include "engine/styles/style.h"
#include "geometry/points/rounding.h"
#include "storage/stream/chunk_stream.h"
#include "storage/stream/format_versions.h"

#include <algorithm>
#include <cstdlib>

namespace
{

// Turns a gradient's definition into lists of colours and reads and writes its two stored forms.
// The ramp is central: the average and the contrast are taken from samples of it, so stops count
// in them too. Each reader takes the fields in the order in which its writer puts them, with the
// stops last because their number must be known first. A read that fails midway leaves the
// definition partly changed.
constexpr int32_t kWholeWay = 100; // percent

// A part of the way from one colour to the other, channel by channel.
COLORVALUE Blend(const COLORVALUE& from, const COLORVALUE& to, int64_t way, int64_t wholeWay)
{
    // Adding half of the whole way rounds the result: from 0 to 255, 1 of 2 gives 128. The divisor
    // is at least 1 because two stops may share a position, which makes the whole way 0.
    const auto blend = [=](int a, int b) {
        return uint8_t(a + (way * (b - a) + wholeWay / 2) / std::max<int64_t>(wholeWay, 1));
    };
    const COLORVALUE::RGBPARTS a = ColorGetRGB(from), b = ColorGetRGB(to);
    return ColorRGB(blend(a.r, b.r), blend(a.g, b.g), blend(a.b, b.b));
}

std::vector<COLORVALUE> MakeStopRamp(const GRADIENTDEF& definition, uint32_t count)
{
    // The start colour goes in first and the sort is stable, so it stays ahead of other stops at
    // 0, and stops at one position keep their given order.
    std::vector<GRADIENTSTOP> stops{{definition.start, 0}};
    stops.insert(stops.end(), definition.stops.begin(), definition.stops.end());
    std::ranges::stable_sort(stops, {}, &GRADIENTSTOP::position);
    // Added after the sort, so that the end colour is last even behind stops beyond 100.
    stops.push_back({definition.end, kWholeWay});

    std::vector<COLORVALUE> ramp(count);
    auto stop = stops.begin();
    for (uint32_t i = 0; i < count; ++i) {
        // Needs a count of at least 2, which the caller ensures. Five colours lie at 0, 25, 50, 75
        // and 100.
        const auto position = int32_t(uint64_t(i) * kWholeWay / (count - 1));
        // Positions never exceed 100, where the last entry lies, so stop[1] always exists. A
        // colour exactly at a stop still belongs to the stretch before it and gets the full colour
        // of that stop.
        while (stop[1].position < position)
            ++stop;
        const int64_t start = stop->position;
        ramp[i] = Blend(stop->color, stop[1].color, position - start, stop[1].position - start);
    }
    return ramp;
}

bool ReadStopRecord(GRADIENTSTOP& stop, CDocStream& stream)
{
    uint32_t position;
    if (!stream.ReadVarUInt(position)) return false;
    stop.position = int32_t(position);
    return ColorReadRecord(stop.color, stream);
}

bool WriteStopRecord(const GRADIENTSTOP& stop, CDocStream& stream)
{
    return stream.WriteVarUInt(uint32_t(stop.position)) && ColorWriteRecord(stop.color, stream);
}

// The stop is appended before it is read, so after a failure the list ends with an incomplete one.
template <class Stream> bool ReadStops(std::vector<GRADIENTSTOP>& stops, uint8_t count,
                                       Stream& stream, bool (*read)(GRADIENTSTOP&, Stream&))
{
    stops.clear();
    while (stops.size() < count) {
        if (!read(stops.emplace_back(), stream)) return false;
    }
    return true;
}

} // namespace

// Stops are compared in their stored order: the same ones in another order count as different,
// though the ramp sorts them.
bool GradientDefIsEqual(const GRADIENTDEF& a, const GRADIENTDEF& b)
{
    const auto areEqual = [](const GRADIENTSTOP& a, const GRADIENTSTOP& b) {
        return a.position == b.position && ColorIsEqual(a.color, b.color);
    };
    return a.type == b.type && a.options == b.options && a.angle == b.angle &&
           a.resolution == b.resolution && a.centreX == b.centreX && a.centreY == b.centreY &&
           ColorIsEqual(a.start, b.start) && ColorIsEqual(a.end, b.end) &&
           std::ranges::equal(a.stops, b.stops, areEqual);
}

POINT GradientDefGetCentre(const GRADIENTDEF& definition, const RECT& bounds)
{
    // Works in 64 bits, so wide bounds do not overflow, and rounds: 25 percent of 0 to 10 is 3.
    // Above 100 percent the centre lies outside the bounds.
    const auto place = [](int64_t from, int64_t to, int64_t percent) {
        return GeoSaturate(from + ((to - from) * percent + 50) / 100);
    };
    return {place(bounds.left, bounds.right, definition.centreX),
            place(bounds.top, bounds.bottom, definition.centreY)};
}

std::vector<COLORVALUE> GradientDefColorRamp(const GRADIENTDEF& definition, uint32_t count)
{
    // Up to two colours leave no room for stops. A single colour is the start colour, and a count
    // of 0 gives an empty ramp.
    if (!definition.stops.empty() && count > 2) return MakeStopRamp(definition, count);
    std::vector<COLORVALUE> ramp(count, definition.end);
    if (count > 0) ramp[0] = definition.start;
    for (uint32_t i = 1; i + 1 < count; ++i)
        ramp[i] = Blend(definition.start, definition.end, i, count - 1);
    return ramp;
}

COLORVALUE GradientDefGetAverage(const GRADIENTDEF& definition)
{
    // Nine samples at equal distances, both ends included. From black to white each channel adds
    // up to 1148, which gives 127.
    constexpr uint32_t kCount = 9;
    uint32_t red = 0, green = 0, blue = 0;
    for (const COLORVALUE& color : GradientDefColorRamp(definition, kCount)) {
        const COLORVALUE::RGBPARTS rgb = ColorGetRGB(color);
        red += rgb.r;
        green += rgb.g;
        blue += rgb.b;
    }
    return ColorRGB(uint8_t(red / kCount), uint8_t(green / kCount), uint8_t(blue / kCount));
}

int32_t GradientDefGetContrast(const GRADIENTDEF& definition)
{
    int32_t contrast = 0;
    COLORVALUE::RGBPARTS last = ColorGetRGB(definition.start);
    // With 101 samples each percent has its own, so a stop at a whole percent is met exactly. Only
    // the channel that changes most counts in each step: black to white and back to black gives
    // 510.
    for (const COLORVALUE& color : GradientDefColorRamp(definition, kWholeWay + 1)) {
        const COLORVALUE::RGBPARTS next = ColorGetRGB(color);
        contrast += std::max(
            {std::abs(next.r - last.r), std::abs(next.g - last.g), std::abs(next.b - last.b)});
        last = next;
    }
    return contrast;
}

// ---- record files ----

// Nobody wrote more than 255 stops. Older files tell where the gradient ends all the same.
bool GradientDefReadRecord(GRADIENTDEF& definition, CDocStream& stream)
{
    // Both take one byte here, while the definition holds 32 bits, so they are read into locals
    // first.
    uint8_t type, options;
    uint32_t count;
    if (!stream.ReadValue(definition.centreX) || !stream.ReadValue(definition.centreY) ||
        !stream.ReadValue(definition.resolution) || !stream.ReadValue(type) ||
        !stream.ReadValue(options) || !stream.ReadValue(definition.angle) ||
        !ColorReadRecord(definition.start, stream) || !ColorReadRecord(definition.end, stream) ||
        !stream.ReadVarUInt(count)) {
        return false;
    }
    definition.type = type;
    definition.options = options;
    // Newer files with more stops are refused. In older ones only the low byte of the number
    // counts: 300 means 44 stops.
    if (count > UINT8_MAX && stream.GetFormatVersion() >= FORMAT_RECORDS_5) return false;
    return ReadStops(definition.stops, uint8_t(count), stream, ReadStopRecord);
}

// Only the low bytes of type and options are kept in this form; chunks keep two bytes of each.
bool GradientDefWriteRecord(const GRADIENTDEF& definition, CDocStream& stream)
{
    const auto write = [&](const GRADIENTSTOP& stop) { return WriteStopRecord(stop, stream); };
    return stream.WriteValue(definition.centreX) && stream.WriteValue(definition.centreY) &&
           stream.WriteValue(definition.resolution) &&
           stream.WriteValue(uint8_t(definition.type)) &&
           stream.WriteValue(uint8_t(definition.options)) && stream.WriteValue(definition.angle) &&
           ColorWriteRecord(definition.start, stream) && ColorWriteRecord(definition.end, stream) &&
           stream.WriteVarUInt(uint32_t(definition.stops.size())) &&
           std::ranges::all_of(definition.stops, write);
}

// ---- chunk files ----

uint32_t GradientDefGetChunkSize(const GRADIENTDEF& definition)
{
    // Three values of two bytes and four of one byte. It must change together with the fields in
    // GradientDefWriteChunk.
    constexpr uint32_t kSettingsSize = 10;
    uint32_t size =
        kSettingsSize + ColorGetStreamSize(definition.start) + ColorGetStreamSize(definition.end);
    for (const GRADIENTSTOP& stop : definition.stops)
        size += GradientStopGetChunkSize(stop);
    return size;
}

bool GradientDefReadChunk(GRADIENTDEF& definition, CChunkStream& stream)
{
    uint16_t type, options;
    uint8_t count;
    if (!stream.ReadValue(type) || !stream.ReadValue(options) ||
        !stream.ReadValue(definition.angle) || !stream.ReadValue(definition.resolution) ||
        !stream.ReadValue(count) || !stream.ReadValue(definition.centreX) ||
        !stream.ReadValue(definition.centreY) || !ColorRead(definition.start, stream) ||
        !ColorRead(definition.end, stream)) {
        return false;
    }
    definition.type = type;
    definition.options = options;
    return ReadStops(definition.stops, count, stream, GradientStopReadChunk);
}

// The number of stops takes one byte, so the definition must not hold more than 255.
bool GradientDefWriteChunk(const GRADIENTDEF& definition, CChunkStream& stream)
{
    const auto write = [&](const GRADIENTSTOP& stop) {
        return GradientStopWriteChunk(stop, stream);
    };
    return stream.WriteValue(uint16_t(definition.type)) &&
           stream.WriteValue(uint16_t(definition.options)) && stream.WriteValue(definition.angle) &&
           stream.WriteValue(definition.resolution) &&
           stream.WriteValue(uint8_t(definition.stops.size())) &&
           stream.WriteValue(definition.centreX) && stream.WriteValue(definition.centreY) &&
           ColorWrite(definition.start, stream) && ColorWrite(definition.end, stream) &&
           std::ranges::all_of(definition.stops, write);
}

uint32_t GradientStopGetChunkSize(const GRADIENTSTOP& stop)
{
    return ColorGetStreamSize(stop.color) + sizeof(int16_t);
}

// The colour comes before the position here, the other way round than in a record. The position
// has 16 bits in the file and keeps its sign.
bool GradientStopReadChunk(GRADIENTSTOP& stop, CChunkStream& stream)
{
    int16_t position;
    if (!ColorRead(stop.color, stream) || !stream.ReadValue(position)) return false;
    stop.position = position;
    return true;
}

bool GradientStopWriteChunk(const GRADIENTSTOP& stop, CChunkStream& stream)
{
    // Positions must fit into 16 bits.
    return ColorWrite(stop.color, stream) && stream.WriteValue(int16_t(stop.position));
}
