// The outline of a shape symbol, shared between copies and made unique before it changes.
#pragma once

#include "geometry/geometry_types.h"
#include "storage/stream/ref_object.h"

class CChunkStream;
class CCompoundShape;
class CDocStream;
class CLineShape;
class CPolyCurveShape;
class CRenderContext;

enum SHAPETYPE : uint32_t {
    SHAPETYPE_EXTENSION = 0, // of a kind the reader doesn't know, kept as it came
    SHAPETYPE_RECT = 1,
    SHAPETYPE_ELLIPSE = 2,
    SHAPETYPE_POLYGON = 3,
    SHAPETYPE_LINE = 4,
    SHAPETYPE_POLYCURVE = 5,
    SHAPETYPE_COMPOUND = 6,
    SHAPETYPE_POINTLIST = 7
};

class CShape;
using CShapeRef = CRefHandle<CShape>;
using CPolyCurveRef = CRefHandle<CPolyCurveShape>;

class CShape : public CRefObject
{
public:
    explicit CShape(uint32_t kind) : kind(kind) {}

    CObjectRef Clone() final;
    virtual CShapeRef CloneShape() const = 0;

    bool IsEqual(const CShape& other) const;   // by kind and counts; coordinates are not compared
    virtual CPolyCurveRef ToPolyCurve() const; // a new one, or null
    virtual void GetBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawFlags);
    virtual uint32_t GetNodeCount() const = 0;
    virtual uint32_t GetKeyPointCount() const = 0;
    virtual uint32_t GetKeyPoints(std::span<POINT> points) const = 0; // 0 without the room
    virtual bool AppendToShapeList(SHAPELIST& list, bool asBeziers, uint32_t tolerance) const = 0;
    virtual uint32_t GetContentFlags() const { return 0; }
    virtual uint32_t GetDrawnPointCount() const { return GetNodeCount(); } // of all that is drawn
    uint32_t GetDrawWeight() const override;
    virtual bool HasCurves() const { return false; }
    virtual void Offset(POINT delta);
    virtual bool Render(CRenderContext& context, uint32_t drawFlags) = 0;
    virtual void Transform(const AFFINEMATRIX& matrix) = 0;

    virtual bool ReadChunk(CChunkStream& stream) = 0;
    virtual bool WriteChunk(CChunkStream& stream) = 0;
    // The payload; `remaining` counts the unread bytes of the record, 0 where it has no length.
    virtual bool ReadRecord(CDocStream& stream, uint32_t remaining) = 0;
    virtual bool WriteRecord(CDocStream& stream) = 0; // the whole record

    virtual bool IsClosed() const { return true; }
    uint32_t GetKind() const { return kind; }
    CLineShape* AsLine();
    CCompoundShape* AsCompound();
    CPolyCurveShape* AsPolyCurve();

protected:
    CShape(const CShape&) = default;

    const uint32_t kind; // SHAPETYPE
};

// Reads one shape of any kind. Success with null: nothing has the id that the file names.
bool SymCreateShapeFromRecord(CDocStream& stream, CShapeRef& shape);
// After the begin tag 0xC0000070. Success with null when an id names nothing.
bool SymReadShapeChunk(CChunkStream& stream, CShapeRef& shape);
