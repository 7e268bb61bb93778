// The family of lines: what strokes the outlines of shapes.
#pragma once

#include "engine/colour/colour_value.h"
#include "geometry/geometry_types.h"

#include <memory>

class CRenderContext;

enum LINEKIND : uint32_t { LINE_SOLID = 2, LINE_STROKED = 4, LINE_NONE = 5 };

class CLineStyle
{
public:
    explicit CLineStyle(uint32_t kind) : kind(kind) {}
    virtual ~CLineStyle() = default;

    virtual std::unique_ptr<CLineStyle> Clone() const = 0;
    virtual bool IsEqual(const CLineStyle& other) const { return kind == other.kind; }
    // Shapes come in device coordinates.
    virtual bool StrokeShapes(CRenderContext& context, const SHAPELIST& shapes) = 0;
    virtual const COLORVALUE& GetColor1() const { return GreWhite; }
    virtual const COLORVALUE& GetColor2() const { return GreWhite; }
    virtual bool SetColor1(const COLORVALUE&) { return false; }
    virtual bool SetColor2(const COLORVALUE&) { return false; }

    virtual uint32_t GetChunkSize() const { return 2; }
    virtual bool ReadChunk(CChunkStream& stream); // the kind has been read
    virtual bool WriteChunk(CChunkStream& stream) const;
    virtual bool ReadRecord(CDocStream& stream); // inside the record, after the kind
    virtual bool WriteRecord(CDocStream& stream) const;

    const uint32_t kind; // LINEKIND

protected:
    CLineStyle(const CLineStyle&) = default;
};
