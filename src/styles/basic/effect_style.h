// The family of effects: drawings derived from the shapes, drawn before the shapes themselves.
#pragma once

#include "geometry/geometry_types.h"

#include <memory>

class CChunkStream;
class CDocStream;
class CRenderContext;

enum EFFECTKIND : uint32_t { EFFECT_TRANSFORM = 2, EFFECT_NONE = 4 };

class CEffectStyle
{
public:
    explicit CEffectStyle(uint32_t kind) : kind(kind) {}
    virtual ~CEffectStyle() = default;

    // Shapes in model coordinates, a copy that the effect may change.
    virtual bool DrawEffect(CRenderContext& context, SHAPELIST& shapes);
    virtual std::unique_ptr<CEffectStyle> Clone() const = 0;
    virtual bool IsEqual(const CEffectStyle& other) const { return kind == other.kind; }

    virtual uint32_t GetChunkSize() const { return 2; }
    virtual bool ReadChunk(CChunkStream& stream); // the kind has been read
    virtual bool WriteChunk(CChunkStream& stream) const;
    virtual bool ReadRecord(CDocStream& stream); // inside the record, after the kind
    virtual bool WriteRecord(CDocStream& stream) const;

    const uint32_t kind; // EFFECTKIND

protected:
    CEffectStyle(const CEffectStyle&) = default;
};
