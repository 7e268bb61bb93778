// One object is made at a time, so walking a few records costs less than hashing one.
#include "engine/device/gdi_object_cache.h"

#include "raster/dithering.h"

#include <algorithm>
#include <cstring>

namespace
{

HGDIOBJ MakeObject(const LOGPEN& pen)
{
    return CreatePenIndirect(&pen);
}

HGDIOBJ MakeObject(const LOGBRUSH& brush)
{
    const bool isDithered = brush.lbStyle == BS_SOLID && brush.lbHatch == kDithered;
    return isDithered ? DibCreateColorBrush(brush.lbColor) : CreateBrushIndirect(&brush);
}

HGDIOBJ MakeObject(const LOGFONTA& font)
{
    return CreateFontIndirectA(&font);
}

template <class Record> void ReleaseData(const Record&) {}

// A brush has its own copy of the pixels. The packed DIB was handed over with the record, the
// bitmap of a BS_PATTERN brush belongs to its image.
void ReleaseData(const LOGBRUSH& brush)
{
    if (brush.lbStyle == BS_DIBPATTERN)
        GlobalFree(static_cast<HGLOBAL>(HandleFromValue(brush.lbHatch)));
}

} // namespace

template <class Record> bool CGdiObjectCache<Record>::Select(HDC dc, const Record& record)
{
    const HGDIOBJ object = Acquire(record);
    return object && SelectObject(dc, object);
}

template <class Record> HGDIOBJ CGdiObjectCache<Record>::Acquire(const Record& record)
{
    const auto found = std::find_if(entries.rbegin(), entries.rend(), [&](const ENTRY& entry) {
        return std::memcmp(&entry.record, &record, sizeof record) == 0;
    });
    if (found != entries.rend()) {
        std::rotate(entries.rbegin(), found, found + 1);
        return entries.back().object;
    }
    const bool hasRoom = entries.size() < capacity || Evict(1) == 1;
    const HGDIOBJ object = hasRoom ? MakeObject(record) : nullptr;
    if (object) {
        entries.push_back({record, object});
    } else {
        ReleaseData(record);
    }
    return object;
}

template <class Record> size_t CGdiObjectCache<Record>::Evict(size_t count)
{
    size_t deleted = 0;
    std::erase_if(entries, [&](const ENTRY& entry) {
        if (deleted == count || !DeleteObject(entry.object)) return false;
        ReleaseData(entry.record);
        ++deleted;
        return true;
    });
    return deleted;
}

template <class Record> bool CGdiObjectCache<Record>::Clear()
{
    Evict(entries.size());
    return entries.empty();
}

template class CGdiObjectCache<LOGPEN>;
template class CGdiObjectCache<LOGBRUSH>;
template class CGdiObjectCache<LOGFONTA>;
