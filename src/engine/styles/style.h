// What the four families of styles have in common: a kind, colours, and two stored forms that both
// begin with the kind. Styles are values; their holders own them, clone them on assignment and
// compare them with IsEqual.
#pragma once

#include "colour/colour_value.h"

#include <cstdint>

class CChunkStream;
class CDocStream;

class CStyle
{
public:
    explicit CStyle(uint32_t kind) : kind(kind) {}
    virtual ~CStyle() = default;

    virtual bool IsNone() const { return false; }  // draws nothing
    virtual bool IsPlain() const { return false; } // one colour, which every device can draw

    // A style without colours is white and takes none.
    virtual const COLORVALUE& GetColor1() const { return GreWhite; }
    virtual const COLORVALUE& GetColor2() const { return GreWhite; }
    virtual bool SetColor1(const COLORVALUE&) { return false; }
    virtual bool SetColor2(const COLORVALUE&) { return false; }
    // What brings them: to a wide line, its fill. Null: there are none.
    virtual const CStyle* GetColorSource() const { return this; }

    // What drawing costs beyond a plain colour, in symbols and points.
    virtual uint32_t GetDrawWeight() const { return 0; }

    // Reading begins after the kind, writing with it.
    virtual uint32_t GetChunkSize() const { return sizeof(uint16_t); } // with the kind
    virtual bool ReadChunk(CChunkStream&) { return true; }
    virtual bool WriteChunk(CChunkStream& stream) const;
    virtual bool ReadRecord(CDocStream&) { return true; }
    // Styles that hold symbols frame their records themselves.
    virtual bool WriteRecord(CDocStream& stream) const;

    const uint32_t kind; // of its family's enumeration

protected:
    CStyle(const CStyle&) = default;

    virtual bool WriteRecordBody(CDocStream&) const { return true; } // what ReadRecord reads
};
