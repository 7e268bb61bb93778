// The family of line ends: what is drawn at both ends of open lines.
#pragma once

#include "engine/colour/colour_value.h"
#include "geometry/geometry_types.h"

#include <memory>

class CLineStyle;
class CRenderContext;

enum LINEENDKIND : uint32_t { LINEEND_NONE = 1, LINEEND_ARROWHEADS = 2 };

class CLineEndStyle
{
public:
    explicit CLineEndStyle(uint32_t kind) : kind(kind) {}
    virtual ~CLineEndStyle() = default;

    virtual std::unique_ptr<CLineEndStyle> Clone() const = 0;
    virtual bool IsEqual(const CLineEndStyle& other) const { return kind == other.kind; }
    // By how much the line is to be shortened at its start and end.
    virtual bool GetShortening(CRenderContext& context, const LINEENDS& ends,
                               const CLineStyle& line, int32_t& start, int32_t& end);
    virtual bool Draw(CRenderContext& context, const LINEENDS& ends, const CLineStyle& line,
                      bool shortened);
    virtual const COLORVALUE& GetColor1() const { return GreWhite; }
    virtual const COLORVALUE& GetColor2() const { return GreWhite; }
    virtual bool SetColor1(const COLORVALUE&) { return false; }
    virtual bool SetColor2(const COLORVALUE&) { return false; }

    virtual uint32_t GetChunkSize() const { return 2; }
    virtual bool ReadChunk(CChunkStream& stream); // the kind has been read
    virtual bool WriteChunk(CChunkStream& stream) const;
    virtual bool ReadRecord(CDocStream& stream); // inside the record, after the kind
    virtual bool WriteRecord(CDocStream& stream) const;

    const uint32_t kind; // LINEENDKIND

protected:
    CLineEndStyle(const CLineEndStyle&) = default;
};
