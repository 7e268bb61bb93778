// A Windows metafile in an embedded object. Devices play it; what can't, draws the symbols that it
// is converted into.
#pragma once

#include "model/contents/object_content.h"
#include "platform/platform.h"

#include <memory>
#include <optional>
#include <type_traits>

class CMetafilePicture final : public CObjectContent
{
public:
    CMetafilePicture() = default;
    // Takes the metafile. The extents are in 0.01 mm.
    CMetafilePicture(HMETAFILE metafile, SIZE extents, const RECT& bounds);

    CObjectRef Clone() override { return nullptr; } // all holders share it
    void GetBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool Draw(CRenderContext& context, uint32_t drawMask) override;
    uint32_t GetContentFlags() const override { return CONTENTFLAGS_METAFILE; }
    uint32_t GetDrawWeight() const override;

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream) override;
    bool WriteRecord(CDocStream& stream) override;

private:
    struct Deleter {
        void operator()(HMETAFILE handle) const { DeleteMetaFile(handle); }
    };
    std::vector<uint8_t> GetBits() const;
    bool SetBits(const std::vector<uint8_t>& bits);
    bool ReadHeader(CDocStream& stream);
    bool WriteHeader(CDocStream& stream) const;

    int32_t mapMode = MM_ANISOTROPIC; // carried along
    SIZE extents{0, 0};
    std::unique_ptr<std::remove_pointer_t<HMETAFILE>, Deleter> metafile;
    std::optional<SIZE> viewport; // none: the metafile sets none
    RECT bounds = kEmptyRect;     // in the symbol's own coordinates
};
