// The base of every drawing object: its transform, properties, cached bounds and attached symbols,
// and the operations through which everything is drawn, measured, moved, copied and stored without
// knowing its kind.
#pragma once

#include "geometry/geometry_types.h"
#include "model/symbols/content_flags.h"
#include "model/symbols/styled_object.h"
#include "storage/stream/ref_object.h"

#include <memory>

class CChunkStream;
class CDocStream;
class CShape;
class CSymbolList;
class CTextObject;

enum SYMTYPE : uint32_t {
    SYMTYPE_OTHER = 0,
    SYMTYPE_SHAPE = 1,
    SYMTYPE_TEXT = 2,
    SYMTYPE_PICTURE = 3,
    SYMTYPE_OBJECT = 4,
    SYMTYPE_GROUP = 5,
    SYMTYPE_SCENE3D = 6,
    SYMTYPE_ANNOTATION = 7,
    SYMTYPE_BLEND = 8,
    SYMTYPE_DATA = 109
};

enum BOUNDSMODE { BOUNDS_GEOMETRY = 0, BOUNDS_DRAWING = 1 };

// How symbols turn and shear: a shear takes the radians themselves as its factor. The constant is
// not quite that of a tenth of a degree, but stored matrices have been made with it.
constexpr double SymTenthsToRadians(ANGLE10 angle)
{
    return (angle > 1800 ? angle - 3600 : angle) * 0.0017453292520882224;
}

bool SymMovesOnly(const XFORMENTRY& transform); // or does nothing

class CSymbol;
using CSymbolRef = CRefHandle<CSymbol>;

class CSymbol : public CRefObject, public CStyledObject
{
public:
    explicit CSymbol(uint32_t type);
    CSymbol(const CSymbol& other); // shares the attached symbols
    CSymbol& operator=(const CSymbol&) = delete;
    ~CSymbol() override;

    // Its line keeps all else. False: it has none.
    virtual bool SetLineColor(const COLORVALUE& color, uint32_t mask);

    // Copy on write: a symbol with attached symbols answers itself and is never copied.
    CObjectRef Clone() final;
    bool IsOnlyOne() const final { return GetAttachedCount() > 0; }
    virtual CSymbolRef CloneSymbol() const = 0;

    // In page coordinates of the context, with the transform and styles that are current there.
    virtual void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) = 0;
    virtual void CalcStyledBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawFlags);
    bool Draw(CRenderContext& context, uint32_t drawFlags) override;
    virtual bool DrawGeometry(CRenderContext&, uint32_t /*drawMask*/) { return true; }
    virtual bool IsEqual(const CSymbol& other) const;
    virtual bool IsShapeList() const { return false; }
    virtual uint32_t GetDrawCost() const;
    virtual uint32_t GetContentFlags() const { return 0; }
    uint32_t GetDrawWeight() const override { return 1; }

    // The whole symbol in both file forms; the base has only the part that all symbols have. The
    // chunk form is read after its block's tag. `remaining` counts the unread bytes of the record,
    // 0 where it has no length.
    virtual bool ReadChunk(CChunkStream& stream);
    virtual bool WriteChunk(CChunkStream& stream);
    virtual bool ReadRecord(CDocStream& stream, uint32_t remaining);
    virtual bool WriteRecord(CDocStream& stream);

    virtual const XFORMENTRY& GetTransform() const { return transform; }
    // What has moved, turned and stretched the symbol, in one matrix. Envelopes keep their shape:
    // whoever notes the matrix can put it back later.
    AFFINEMATRIX GetMatrix() const;
    void SetMatrix(const AFFINEMATRIX& matrix);
    virtual bool HasIdentityTransform() const;
    virtual void Transform(const XFORMENTRY& after);
    virtual void ClearTransform();
    virtual void ClearTransformKeepBounds();
    virtual void Rotate(DPOINT centre, ANGLE10 angle);
    virtual void Scale(DPOINT centre, double sx, double sy);
    virtual void SetTransform(const XFORMENTRY& other);
    virtual void MoveToExact(DPOINT position);
    virtual void MoveTo(POINT position);
    virtual void Shear(DPOINT centre, ANGLE10 angle, bool horizontal);
    virtual void MoveByExact(DPOINT offset);
    virtual void MoveBy(POINT offset);

    uint32_t GetType() const { return type; }
    const RECT& GetBounds(); // as drawn with all styles
    const RECT& GetGeometryBounds();
    // How far sharp corners of wide lines and leaning letters may reach out of the bounds. These
    // were measured on the page, where pixels don't turn edges, and by the cells of letters.
    int32_t GetTipReach();
    void ComputeBounds(CRenderContext& context, RECT& out, uint32_t drawFlags);
    virtual void Changed(); // after each change of geometry or styles
    void InvalidateBounds();

    // For the indexes of lists, which learn from CChangeLog when what they know has changed.
    void NoteIndexed() { stateFlags |= STATE_INDEXED; }

    void AddAttached(CSymbol* symbol);
    virtual void ForgetAllAttached(); // those of its members and of what was attached, too
    uint32_t GetAttachedCount() const;
    const CSymbolList* GetAttached() const { return attached.get(); }
    void UpdateAttachedFlag();

    virtual CShape* GetShape() const { return nullptr; }           // of SYMTYPE_SHAPE
    virtual CTextObject* GetTextObject() const { return nullptr; } // of SYMTYPE_TEXT

protected:
    enum : uint32_t {
        STATE_GEOMETRY_STALE = 1,
        STATE_DRAWING_STALE = 2,
        STATE_ATTACHED = 4,
        STATE_INDEXED = 8,
        STATE_GEOMETRY_STORED = 16, // files may hold these bounds
        STATE_DRAWING_STORED = 32,
        STATE_READ = 64 // from a file, and not changed since
    };

    // Stored bounds may be older than what they lie around, or measured with other fonts. So they
    // are measured anew when they are first asked for. Until then they are saved as they came;
    // what is measured of symbols that were read is left out, so that each reader measures its own.
    void MarkStale(uint32_t staleBit, bool isStored = false)
    {
        SetState(staleBit, true);
        SetState(staleBit * kStoredOfStale, isStored);
    }
    bool SavesBounds(uint32_t staleBit) const
    {
        return stateFlags & staleBit * kStoredOfStale || !(stateFlags & (staleBit | STATE_READ));
    }

    virtual int32_t FindTipReach(); // before the transform

    static constexpr uint8_t kUnknownReach = 0xFF;
    static constexpr uint32_t kStoredOfStale = STATE_GEOMETRY_STORED / STATE_GEOMETRY_STALE;

    const uint16_t type; // SYMTYPE
    uint8_t stateFlags = STATE_GEOMETRY_STALE | STATE_DRAWING_STALE;
    uint8_t tipReach = kUnknownReach;                             // how many bits it has
    POINT origin{0, 0};                                           // carried along
    RECT geometryBounds = kEmptyRect, drawingBounds = kEmptyRect; // page coordinates
    XFORMENTRY transform;
    std::unique_ptr<CSymbolList> attached;

private:
    void SetState(uint32_t bit, bool isSet)
    {
        stateFlags = isSet ? stateFlags | bit : stateFlags & ~bit;
    }
    // Whether the bounds are those of its members, which need not be measured once more.
    virtual bool UniteMembers(RECT& /*out*/, int /*mode*/) { return false; }
    virtual bool KeepsStoredBounds() const { return false; } // and measures none
    bool ReadFramedParts(CDocStream& stream);                // of older records
    bool WriteFramedParts(CDocStream& stream) const;
    const RECT& RefreshBounds(RECT& cache, uint32_t staleBit, int mode);
    void ReplacePosition(DPOINT position);
    void MapBounds(const XFORMENTRY& after);
    void OffsetBounds(int32_t dx, int32_t dy);
    void TellIndexes();
    void PropertiesChange() final { TellIndexes(); }
};
