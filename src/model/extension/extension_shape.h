// A shape of a kind that nobody here knows: it draws nothing, and a save gives it back.
#pragma once

#include "model/extension/tagged_pair_list.h"

inline constexpr uint8_t kExtensionByte = 'e'; // its kind in records

// All that the shape knows lies in its pair list. The drawing methods report success with nothing
// done, so that one such shape doesn't make the drawing of its neighbours fail.
class CExtDataShape final : public CShape
{
public:
    explicit CExtDataShape(uint32_t tag) : CShape(SHAPETYPE_EXTENSION), data(tag) {}

    // The copy gets a pair list of its own through that list's copy constructor.
    CShapeRef CloneShape() const override { return MakeRef<CExtDataShape>(*this); }
    void GetBounds(CRenderContext&, RECT& out, int, uint32_t) override { out = kEmptyRect; }
    uint32_t GetNodeCount() const override { return 0; }
    uint32_t GetKeyPointCount() const override { return 0; }
    uint32_t GetKeyPoints(std::span<POINT>) const override { return 0; }
    bool AppendToShapeList(SHAPELIST&, bool, uint32_t) const override { return true; }
    bool Render(CRenderContext&, uint32_t) override { return true; }
    void Transform(const AFFINEMATRIX&) override {}

    // The shape passes itself as owner, so that references to the id in its data lead to the shape
    // and not to the list inside it.
    bool ReadChunk(CChunkStream& stream) override { return data.ReadChunk(stream, this); }
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t) override { return data.ReadRecord(stream); }
    bool WriteRecord(CDocStream& stream) override;

private:
    CTaggedPairList data;
};
