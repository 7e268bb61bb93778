// Placeable files carry this header in front of the metafile; all numbers are little-endian.
//  0  u32 key 0x9AC6CDD7, u16 handle 0
//  6  i16 left, top, right, bottom (these two excluded)
// 14  u16 units per inch, u32 reserved 0
// 20  u16 exclusive or of the ten words before it
#include "engine/device/metafile_render_context.h"

#include "engine/device/output_device.h"
#include "geometry/points/rectangles.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{

// Records drawing calls through a metafile device context and can save the result with a placeable
// header. Open creates the context and records the mapping; Close takes the device off, turns the
// recording into a handle and, if a placeable file was named, writes header and bits to it.
// DetachMetafile and the destructor both go through Close, so either one finishes an open
// recording. The handle belongs to this object until DetachMetafile gives it away.
constexpr char kCreator[] = "QVXI: created by Vantorelle, Inc. Rezuro v1.00";
constexpr double kMillimetresPerInch = 25.4;

uint16_t ToWord(int64_t coordinate)
{
    // Clamped, 40000 becomes 32767; the cast alone would wrap it to -25536.
    return uint16_t(std::clamp<int64_t>(coordinate, INT16_MIN, INT16_MAX));
}

using PLACEABLEHEADER = std::array<uint16_t, 11>;

PLACEABLEHEADER DescribePlace(const RECT& bounds, uint32_t resolution)
{
    // The bounds include their last row and column, the header doesn't: 0 to 99 is written as 0
    // and 100. The sum is 64-bit because the edge may be the largest int32. Words not listed start
    // as zero, as the reserved field and the checksum need.
    PLACEABLEHEADER words{0xCDD7,
                          0x9AC6,
                          0,
                          ToWord(bounds.left),
                          ToWord(bounds.top),
                          ToWord(int64_t(bounds.right) + 1),
                          ToWord(int64_t(bounds.bottom) + 1),
                          uint16_t(std::min<uint32_t>(resolution, UINT16_MAX))};
    for (size_t i = 0; i + 1 < words.size(); ++i)
        words.back() ^= words[i];
    return words;
}

bool WriteAll(HANDLE file, const void* data, size_t size)
{
    // WriteFile can succeed with fewer bytes than asked for, hence the second test.
    uint32_t done = 0;
    return WriteFile(file, data, uint32_t(size), &done, nullptr) && done == size;
}

} // namespace

CMetafileRenderContext::CMetafileRenderContext(const char* file)
{
    Open(file);
}

CMetafileRenderContext::CMetafileRenderContext(const char* placeableFile, uint32_t resolution,
                                               const RECT& bounds)
    : bounds(bounds), resolution(resolution), placeableFile(placeableFile)
{
    // Recorded in memory, because the header has to stand in front of the bits in the file.
    if (!Open(nullptr)) return;
    DEVICEINFO& info = GetDevice()->info;
    const SIZE extent = GeoRectExtent(bounds);
    info.horzRes = extent.cx;
    info.vertRes = extent.cy;
    info.logPixelsX = info.logPixelsY = GeoSaturate(resolution);
    // 1200 units at 300 per inch are 101.6 mm.
    info.horzSize = GeoTruncate(info.horzRes * kMillimetresPerInch / info.logPixelsX);
    info.vertSize = GeoTruncate(info.vertRes * kMillimetresPerInch / info.logPixelsY);
    info.aspectX = info.aspectY = 1;
}

CMetafileRenderContext::~CMetafileRenderContext()
{
    Close();
    if (metafile) DeleteMetaFile(metafile);
}

bool CMetafileRenderContext::Open(const char* file)
{
    if (dc) return true;
    if (!AttachOwnDC(UNIQUEDC(CreateMetaFileA(file)))) return false;
    GetDevice()->info.playedToScale = true;
    Escape(dc, MFCOMMENT, sizeof kCreator, kCreator, nullptr);
    // Has to come before the extent, which GDI ignores in the fixed mapping modes.
    SetMapMode(dc, MM_ANISOTROPIC);
    SetWindowOrgEx(dc, bounds.left, bounds.top, nullptr);
    SetWindowExtEx(dc, GeoSaturate(int64_t(bounds.right) - bounds.left + 1),
                   GeoSaturate(int64_t(bounds.bottom) - bounds.top + 1), nullptr);
    return true;
}

bool CMetafileRenderContext::Close()
{
    if (!dc) return false;
    DetachDevice(); // takes its objects out of the recording
    if (metafile) DeleteMetaFile(metafile);
    dc = nullptr;
    // CloseMetaFile uses up the device context, so the owner releases it instead of deleting it
    // again.
    metafile = CloseMetaFile(ownDC.release());
    return metafile && (placeableFile.empty() || WritePlaceableFile());
}

HMETAFILE CMetafileRenderContext::DetachMetafile()
{
    Close();
    return std::exchange(metafile, nullptr);
}

bool CMetafileRenderContext::WritePlaceableFile() const
{
    std::vector<uint8_t> bits(GetMetaFileBitsEx(metafile, 0, nullptr));
    GetMetaFileBitsEx(metafile, uint32_t(bits.size()), bits.data());

    const PLACEABLEHEADER header = DescribePlace(bounds, resolution);
    const HANDLE file = CreateFileA(placeableFile.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS,
                                    FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE) return false;
    const bool written =
        WriteAll(file, header.data(), sizeof header) && WriteAll(file, bits.data(), bits.size());
    // A failed close counts as a failed write, and what was written is deleted. The handle must be
    // closed first: it was opened without sharing, which would block the deletion.
    if (CloseHandle(file) && written) return true;
    DeleteFileA(placeableFile.c_str());
    return false;
}
