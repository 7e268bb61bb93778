// The structure of a drawing: a container of pages, pages of layers, layers of symbols. The files
// keep more about a page than anybody here reads; it is carried along.
#pragma once

#include "geometry/geometry_types.h"
#include "model/lists/symbol_list.h"
#include "model/pages/styled_container.h"
#include "storage/document/content_object.h"

#include <memory>
#include <vector>

enum PAGEROLE : uint16_t { // PROPID_ROLE of a container
    PAGEROLE_PAGES = 1,
    PAGEROLE_BACKGROUND = 3 // its first page lies behind all others
};

class CLayer final : public CStyledContainer
{
public:
    CLayer() = default;
    ~CLayer() override;

    bool Draw(CRenderContext& context, uint32_t drawFlags) override;

    bool ReadChunk(CChunkStream& stream); // after the begin tag
    bool WriteChunk(CChunkStream& stream);
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream);

    CSymbolList symbols;
};

class CPageSetup
{
public:
    // A new page: US Letter, with margins of half an inch.
    static constexpr SIZE kLetter{215900, 279400};
    static constexpr RECT kLetterMargins{12700, 12700, 203200, 266700};

    // Custom is what differs from the reference.
    void Set(uint32_t newMode, SIZE newSize, const RECT& newMargins, const CPageSetup& reference);

    bool ReadChunk(CChunkStream& stream); // after the begin tag
    bool WriteChunk(CChunkStream& stream) const;
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream) const;

    uint32_t custom = 0;
    uint32_t mode = 0; // records keep only whether it is 0
    SIZE size = kLetter;
    RECT margins = kLetterMargins;
};

class CPage final : public CStyledContainer
{
public:
    CPage() = default;
    CPage(const CPage&) = delete;
    CPage& operator=(const CPage&) = delete;

    bool Draw(CRenderContext& context, uint32_t drawFlags) override;
    CLayer& AddLayer() { return *layers.emplace_back(std::make_unique<CLayer>()); }
    CLayer* GetCurrentLayer() const // null: the index names none
    {
        return size_t(currentLayer) < layers.size() ? layers[size_t(currentLayer)].get() : nullptr;
    }

    bool ReadChunk(CChunkStream& stream); // after the begin tag
    bool WriteChunk(CChunkStream& stream);
    bool ReadRecord(CDocStream& stream);
    bool WriteRecord(CDocStream& stream);

    CPageSetup setup;
    std::vector<std::unique_ptr<CLayer>> layers; // in drawing order
    int32_t currentLayer = -1;

private:
    uint32_t flag = 0;
    uint32_t values[2] = {0, 0};
    POINT points[2] = {{0, 0}, {0, 0}};
    int32_t secondIndex = -1;
    bool hasMatrix = false;
    AFFINEMATRIX matrix;
};

class CPageContainer final : public CContentObject
{
public:
    static constexpr uint16_t kNoPage = 0xFFFF;

    CPageContainer() : CContentObject(CONTENT_PAGES) {}

    CPage& AddPage() { return *pages.emplace_back(std::make_unique<CPage>()); }
    CPage* GetCurrentPage() const // null: the index names none
    {
        return currentPage < pages.size() ? pages[currentPage].get() : nullptr;
    }

    bool ReadChunk(CChunkStream& stream, FOURCC tag) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CRecordStream& stream, FOURCC tag) override;
    bool WriteRecord(CRecordStream& stream) override;

    std::vector<std::unique_ptr<CPage>> pages;
    uint16_t currentPage = kNoPage;
};
