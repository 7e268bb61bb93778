// Loading, making, saving and freeing drawings.
#include "api/drawing_lookup.h"
#include "api/host_callbacks.h"
#include "engine/engine_start.h"
#include "engine/value_guard.h"
#include "import/record_input.h"
#include "storage/stream/format_versions.h"
#include "storage/stream/record_stream.h"

#include <algorithm>
#include <filesystem>
#include <memory>
#include <utility>

namespace
{

// 0 also when there is no such file; -1 when there is one that can't be opened.
int64_t SizeOfFile(const char* path)
{
    const HANDLE file = CreateFileA(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                                    OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE) {
        const uint32_t error = GetLastError();
        return error == ERROR_FILE_NOT_FOUND || error == ERROR_PATH_NOT_FOUND ? 0 : -1;
    }
    const int64_t size = GetFileSize(file);
    CloseHandle(file);
    return size;
}

// A container with one visible page that has one visible, empty layer.
void ApiCreatePageContainer(CDrawingDoc& drawing, PAGEROLE role)
{
    auto container = std::make_unique<CPageContainer>();
    CPage& page = container->AddPage();
    page.AddLayer();
    page.SetFillStyle(GreNoFill, 0);
    page.currentLayer = 0;
    container->currentPage = 0;
    container->properties.SetNumber(PROPID_ROLE, role);
    drawing.contents.Insert(std::move(container));
}

std::filesystem::file_time_type GetTimeOfChange(const std::string& path)
{
    std::error_code error;
    return std::filesystem::last_write_time(path, error);
}

// A file that another process writes over in the meantime is read again. Null for a failure; where
// neither the host nor the system has a reason for that, the bytes are it.
std::unique_ptr<CDrawingDoc> Load(const LoadReport& report, const std::string& path,
                                  std::span<LOADFILTER> filter = {},
                                  const uint32_t* thumbnailStart = nullptr,
                                  uint32_t thumbnailCount = 0)
{
    constexpr int kMostReadings = 8; // it may do so without end
    for (int readings = 1;; ++readings) {
        const auto changed = GetTimeOfChange(path);
        auto drawing = std::make_unique<CDrawingDoc>();
        drawing->SetPath(path.c_str());
        SetLastError(0);
        const bool isLoaded = drawing->Load(filter, thumbnailStart, thumbnailCount);
        if (report.IsCancelled()) {
            SetLastError(ERROR_CANCELLED);
            return nullptr;
        }
        if (readings < kMostReadings && GetTimeOfChange(path) != changed) continue;
        if (isLoaded) return drawing;
        if (GetLastError() == 0) SetLastError(ERROR_INVALID_DATA);
        return nullptr;
    }
}

// Beside those that only lie behind others.
bool HasPages(const CDrawingDoc& drawing)
{
    return std::ranges::any_of(drawing.contents, [](const auto& content) {
        const auto* const container = dynamic_cast<const CPageContainer*>(content.get());
        uint16_t role = PAGEROLE_PAGES;
        if (container) container->properties.GetWord(PROPID_ROLE, role);
        return container && role != PAGEROLE_BACKGROUND && !container->pages.empty();
    });
}

// Whether a wrong bit in their name has made pages contents that nobody knows. What follows the
// first layer may be damaged too.
bool HidesPages(CContentObject& content)
{
    CPageContainer pages;
    const bool isWhole = content.GetKind() == CONTENT_RAW && content.ReadAgain(pages);
    return !pages.pages.empty() && (isWhole || !pages.pages[0]->layers.empty());
}

bool HasLostPages(const CDrawingDoc& drawing)
{
    return !HasPages(drawing) &&
           (drawing.IsDamaged() || std::ranges::any_of(drawing.contents, [](const auto& content) {
                return HidesPages(*content);
            }));
}

// Nothing, or thumbnails of pages that aren't there, may be what is left of a longer file.
bool IsPerhapsCutShort(const CDrawingDoc& drawing)
{
    const auto holds = [&](uint32_t kind) {
        return std::ranges::any_of(drawing.contents,
                                   [&](const auto& content) { return content->GetKind() == kind; });
    };
    return drawing.contents.GetCount() == 0 || (holds(CONTENT_THUMBNAILS) && !holds(CONTENT_PAGES));
}

void AttachThumbnails(HDRAWING drawing)
{
    CThumbnailSet* const thumbnails = ApiGetThumbnails(drawing);
    CPageContainer* const pages = ApiGetPageContainer(drawing);
    if (thumbnails && pages) thumbnails->Attach(*pages, ApiGetBackgroundPage(drawing));
}

} // namespace

HDRAWING LoadDrawing(const char* path)
{
    const LOADDRAWINGPARAMS params{sizeof params, path, 0};
    return LoadDrawingEx(&params);
}

HDRAWING LoadDrawingEx(const LOADDRAWINGPARAMS* params)
{
    return ApiCall(HDRAWING{}, [&]() -> HDRAWING {
        LoadReport report;
        if (!params || !params->path) return nullptr;
        const int64_t size = SizeOfFile(params->path);
        std::unique_ptr<CDrawingDoc> drawing;
        report.Begin(size);
        if (!params->createIfMissing || size != 0) {
            drawing = Load(report, AbsolutePath(params->path));
            if (!drawing) return nullptr;
            report.End(); // some contents are read a second time
            if (HasLostPages(*drawing)) {
                SetLastError(ERROR_INVALID_DATA);
                return nullptr;
            }
            if (IsPerhapsCutShort(*drawing)) drawing->SetDamaged();
        } else {
            drawing = std::make_unique<CDrawingDoc>();
            drawing->SetPath(params->path);
            drawing->contents.Insert(std::make_unique<CThumbnailSet>()); // DrawThumbnail's place
            ApiCreatePageContainer(*drawing, PAGEROLE_PAGES);
            ApiCreatePageContainer(*drawing, PAGEROLE_BACKGROUND);
        }
        CDrawingApp& app = *CDrawingApp::Get();
        const bool isWhole = drawing->IsWhole();
        const HDRAWING handle = ApiHandle(app.Register(std::move(drawing)));
        try {
            const CDrawingApp::RunningCall attaching(app); // which then uses it no more
            AttachThumbnails(handle);
        } catch (...) { // nobody else could free it
            app.Free(handle);
            throw;
        }
        SetLastError(isWhole ? 0 : uint32_t{ERROR_INVALID_DATA});
        return handle;
    });
}

HDRAWING LoadThumbnail(const char* path)
{
    return ApiCall(HDRAWING{}, [&]() -> HDRAWING {
        LoadReport report(true);
        if (!path) return nullptr;
        report.Begin(SizeOfFile(path));
        LOADFILTER onlyThumbnails[] = {{CONTENT_THUMBNAILS, 2}};
        const uint32_t firstPage = 0;
        std::unique_ptr<CDrawingDoc> drawing =
            Load(report, AbsolutePath(path), onlyThumbnails, &firstPage, 1);
        if (!drawing) {
            const bool isOlder = !report.IsCancelled() && CRecordInput().OpenFile(path);
            if (isOlder) SetLastError(0); // they have none
            return nullptr;
        }
        if (GetLastError() == ERROR_NOT_ENOUGH_MEMORY) return nullptr; // images may be missing
        SetLastError(0);
        const auto* const head = drawing->contents.GetHeadObject();
        if (drawing->contents.GetCount() != 1 || head->GetKind() != CONTENT_THUMBNAILS) {
            return nullptr;
        }
        drawing->ReleaseWorkingCopy(); // the images are in memory: others may write the file
        return ApiHandle(CDrawingApp::Get()->Register(std::move(drawing), false));
    });
}

int32_t SaveDrawing(HDRAWING drawing, const char* newPath, uint32_t options)
{
    return ApiCall(0, [&] {
        CDrawingDoc* const document = ApiDrawing(drawing);
        if (!document) return false;
        const uint16_t version = options & SAVE_VERSION_1   ? FORMAT_CHUNKS_1
                                 : options & SAVE_VERSION_2 ? FORMAT_CHUNKS_2
                                                            : FORMAT_RECORDS_3;
        if (CThumbnailSet* const thumbnails = ApiGetThumbnails(drawing)) thumbnails->UpdatePage(0);
        const uint32_t flags = options & SAVE_RUN_LENGTH ? RECORD_PACKED_BODY : RECORD_RAW_BODY;
        CPropertySet properties = document->properties;
        properties.SetNumber(PROPID_FORMAT_VERSION, version);
        std::string path = newPath ? AbsolutePath(newPath) : document->GetPath();
        {
            const ValueGuard untilSaved(document->properties, properties); // it may fail
            if (!document->Save(flags, newPath)) return false;
        }
        // The file is in place: what follows needs no memory.
        document->properties = std::move(properties);
        document->SetPath(std::move(path));
        return true;
    });
}

int32_t FreeDrawing(HDRAWING drawing)
{
    return ApiCall(0, [&] { return CDrawingApp::Get()->Free(drawing); });
}

int32_t FreeAllDrawings(void)
{
    return ApiCall(0, [] { return CDrawingApp::Get()->FreeAll(); });
}

int32_t GetDrawingVersion(HDRAWING drawing)
{
    return ApiCall(0, [&] {
        const CDrawingDoc* const document = ApiDrawing(drawing);
        if (!document) return 0;
        const uint16_t version = document->GetFormatVersion();
        return version >= FORMAT_RECORDS_3  ? 4
               : version >= FORMAT_CHUNKS_2 ? 2
                                            : version >= FORMAT_CHUNKS_1;
    });
}

uint32_t GetQVXRenderVersion(void)
{
    return 0x10000;
}
