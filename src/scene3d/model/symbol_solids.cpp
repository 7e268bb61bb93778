// Stored behind the part of a shape node as one block and the symbol in its own chunk form:
//
//   0x1120   u16 built, i32 depth, double taper x, y, double shear x, y, u16 0
//   0x1130   u16 built, i16 axis, i16 carried along, i32 axis offset, i16 sweep
#include "scene3d/model/symbol_solids.h"

#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "geometry/points/rectangles.h"
#include "geometry/shapes/shape_list.h"
#include "geometry/shapes/shape_record.h"
#include "geometry/transforms/affine_matrix.h"
#include "model/records/chunk_items.h"
#include "model/records/symbol_chunk.h"
#include "model/shapes/shape.h"
#include "model/symbols/text_object.h"
#include "scene3d/geometry/extruded_outline.h"
#include "scene3d/geometry/lathe.h"
#include "scene3d/model/node_archive.h"

#include <numbers>

namespace
{

// The fields listed above add up to these: 2 + 4 + 4 * 8 + 2 = 40 and 2 + 2 + 2 + 4 + 2 = 12. Both
// Read methods turn down a block of any other size.
constexpr uint32_t kExtrusionSize = 40, kRevolutionSize = 12;
constexpr int32_t kFirstDetail = 1200;
constexpr int32_t kThin = 3; // outlines below that become bars

bool GetShapeOutline(const CSymbol& symbol, SHAPELIST& outline)
{
    const CShape* const shape = symbol.GetShape();
    if (!shape || !shape->AppendToShapeList(outline, true, 1)) return false;
    ShapeListTransformByEntry(outline, symbol.GetTransform(), false, false);
    return true;
}

// A frame has a place of its own.
bool GetTextOutline(const CSymbol& symbol, SHAPELIST& outline)
{
    CTextObject* const text = symbol.GetTextObject();
    TEXTOUTLINES letters;
    bool isDone = false;
    if (!text) return false;
    GreMeasure([&](CRenderContext& context) { isDone = text->GetOutlines(context, letters); });
    outline = std::move(letters.contours);
    if (!text->GetFrameShape() || text->IsOnPath())
        ShapeListTransformByEntry(outline, symbol.GetTransform(), false, false);
    return isDone;
}

RECT GetBox(const SHAPELIST& outline)
{
    RECT box = kEmptyRect;
    ShapeListGetBounds(outline, box);
    return box;
}

// Ends less than kThin apart become two units apart about their middle: 5 and 5 turn into 4 and 6.
// The difference is taken in 64 bits, as ends far apart would overflow 32.
void Thicken(int32_t& low, int32_t& high)
{
    if (int64_t(high) - low >= kThin) return;
    const int32_t centre = GeoMiddle(low, high);
    low = centre - 1;
    high = centre + 1;
}

// Changes the box along with the outline, since both Build methods place the solid by it
// afterwards. A side that is long enough keeps its length: 0 by 500 becomes 2 by 500.
void MakeBar(SHAPELIST& outline, RECT& box)
{
    Thicken(box.left, box.right);
    Thicken(box.top, box.bottom);
    outline = ShapeListInitSingle(ShapeInitBox(SHAPE_RECT, box));
}

} // namespace

uint32_t CS3dSymbolSolid::GetDrawWeight() const
{
    return symbol ? GeoSaturate(int64_t(1) + symbol->GetDrawWeight()) : 1;
}

// Builds on the first call after a new symbol, form or axis or after a read. A failed build isn't
// remembered, so each later call tries again.
bool CS3dSymbolSolid::GetLocalBounds(S3DBOUNDS& bounds, S3DBUDGET& budget)
{
    isBuilt = isBuilt || Build();
    return isBuilt && CS3dShapeNode::GetLocalBounds(bounds, budget);
}

bool CS3dSymbolSolid::Render(S3DRENDERSTATE& state)
{
    isBuilt = isBuilt || Build();
    return isBuilt && CS3dShapeNode::Render(state);
}

bool CS3dSymbolSolid::ReadSymbol(CS3dArchive& archive)
{
    uint32_t tag = 0;
    // The flag in the file is read but not used: the geometry is made anew from the symbol.
    isBuilt = false;
    if (!ChunkPeek(archive.stream, tag)) return false;
    // WriteSymbol writes nothing for a missing symbol, so another tag here is no error. It is only
    // peeked at and stays in the stream for whoever reads next.
    return tag != SYMCHUNK_SYMBOL ||
           (archive.stream.ReadValue(tag) && SymReadSymbolChunk(archive.stream, symbol));
}

bool CS3dSymbolSolid::WriteSymbol(CS3dArchive& archive)
{
    return !symbol || symbol->WriteChunk(archive.stream);
}

// ---- drawn out into depth ----

bool CS3dSymbolExtrusion::Build()
{
    SHAPELIST outline;
    if (!symbol) return false;
    const bool isShape = symbol->GetType() == SYMTYPE_SHAPE;
    if (!(isShape ? GetShapeOutline : GetTextOutline)(*symbol, outline)) return false;
    RECT box = GetBox(outline);
    if (GeoRectIsEmpty(box)) return false;
    const SIZE size = GeoRectExtent(box);
    if (isShape && (size.cx < kThin || size.cy < kThin)) MakeBar(outline, box);
    // The middle of the front is the origin.
    const DPOINT centre{(double(box.left) + box.right) / 2, (double(box.top) + box.bottom) / 2};
    // Turns y over so that it grows upward: in a box from 10 to 30 the top goes to 10 and the
    // bottom to -10.
    ShapeListTransform(outline, {1, 0, 0, -1, -centre.x, centre.y});
    // The back lies at negative z: a depth of 100 without shear gives (0, 0, -100). The depth
    // becomes a double before its sign changes, so the lowest integer doesn't overflow.
    SetGeometry(new CS3dExtrudedOutline(std::move(outline), kFirstDetail,
                                        S3dVecSet(form.shearX, form.shearY, -double(form.depth)),
                                        form.taperX, form.taperY));
    GetGeometry()->SetDetail(GetDetail());
    return true;
}

bool CS3dSymbolExtrusion::Read(CS3dArchive& archive)
{
    uint32_t tag = 0, size = 0;
    uint16_t built = 0, spare = 0;
    CChunkStream& stream = archive.stream;
    return CS3dShapeNode::Read(archive) && archive.ReadBegin(tag, size) &&
           tag == S3DKIND_SYMBOL_EXTRUSION && size == kExtrusionSize && stream.ReadValue(built) &&
           stream.ReadValue(form.depth) && stream.ReadValue(form.taperX) &&
           stream.ReadValue(form.taperY) && stream.ReadValue(form.shearX) &&
           stream.ReadValue(form.shearY) && stream.ReadValue(spare) && ReadSymbol(archive);
}

bool CS3dSymbolExtrusion::Write(CS3dArchive& archive)
{
    CChunkStream& stream = archive.stream;
    return CS3dShapeNode::Write(archive) &&
           archive.WriteBegin(S3DKIND_SYMBOL_EXTRUSION, kExtrusionSize) &&
           stream.WriteValue(uint16_t(isBuilt)) && stream.WriteValue(form.depth) &&
           stream.WriteValue(form.taperX) && stream.WriteValue(form.taperY) &&
           stream.WriteValue(form.shearX) && stream.WriteValue(form.shearY) &&
           stream.WriteValue(uint16_t(0)) && WriteSymbol(archive);
}

// ---- turned about an axis ----

bool CS3dSymbolRevolution::Build()
{
    SHAPELIST outline;
    if (!symbol || !GetShapeOutline(*symbol, outline)) return false;
    RECT box = GetBox(outline);
    if (GeoRectIsEmpty(box)) return false;
    const bool isLying = axis == S3DAXIS_BOTTOM || axis == S3DAXIS_TOP;
    const bool isMirrored = axis == S3DAXIS_BOTTOM || axis == S3DAXIS_RIGHT;
    const SIZE size = GeoRectExtent(box);
    // The axis may be any number from a file. An unknown one is treated like the left side, but
    // its outline isn't made a bar.
    const bool isKnown = isLying || isMirrored || axis == S3DAXIS_LEFT;
    if (isKnown && (isLying ? size.cx : size.cy) < kThin) MakeBar(outline, box);
    if (isLying) {
        constexpr double quarterTurn = 1.5707963268794; // a little more than that
        const POINT centre = GeoRectCentre(box);
        AFFINEMATRIX turn;
        XformRotateAbout(turn, {double(centre.x), double(centre.y)}, quarterTurn);
        ShapeListTransform(outline, turn);
        // A box of 300 by 100 is now 100 by 300, and the shifts below need its new sides.
        box = GetBox(outline);
    }
    // The axis is x = 0, and y grows upward around the middle.
    if (isMirrored) {
        const double middle = (double(box.top) + box.bottom) / 2;
        // A half turn that takes the right side to x = 1: in a box from 10 to 50, 50 goes to 1 and
        // 10 to 41. Without it, 10 goes to 0 and 50 to 40.
        ShapeListTransform(outline, {-1, 0, 0, -1, double(box.right) + 1, middle});
    } else {
        const double middle = GeoMiddle(box.top, box.bottom);
        ShapeListTransform(outline, {1, 0, 0, -1, -double(box.left), middle});
    }
    // The turn is a full one whatever the sweep says.
    SetGeometry(
        new CS3dLatheGeometry(std::move(outline), kFirstDetail, 2 * std::numbers::pi, axisOffset));
    GetGeometry()->SetDetail(GetDetail());
    return true;
}

bool CS3dSymbolRevolution::Read(CS3dArchive& archive)
{
    uint32_t tag = 0, size = 0;
    uint16_t built = 0;
    int16_t side = 0, value = 0, angle = 0;
    CChunkStream& stream = archive.stream;
    // The axis, the carried value and the sweep go through 16-bit locals and are kept only once
    // the whole block has been read; the axis offset is replaced straight away.
    if (!CS3dShapeNode::Read(archive) || !archive.ReadBegin(tag, size) ||
        tag != S3DKIND_SYMBOL_REVOLUTION || size != kRevolutionSize || !stream.ReadValue(built) ||
        !stream.ReadValue(side) || !stream.ReadValue(value) || !stream.ReadValue(axisOffset) ||
        !stream.ReadValue(angle))
        return false;
    axis = side;
    carried = value;
    sweep = angle;
    return ReadSymbol(archive);
}

bool CS3dSymbolRevolution::Write(CS3dArchive& archive)
{
    CChunkStream& stream = archive.stream;
    // The casts lose nothing: the sweep and the carried value come from their defaults or from 16
    // bits in Read, and the axis from there or from S3DAXIS.
    return CS3dShapeNode::Write(archive) &&
           archive.WriteBegin(S3DKIND_SYMBOL_REVOLUTION, kRevolutionSize) &&
           stream.WriteValue(uint16_t(isBuilt)) && stream.WriteValue(int16_t(axis)) &&
           stream.WriteValue(int16_t(carried)) && stream.WriteValue(axisOffset) &&
           stream.WriteValue(int16_t(sweep)) && WriteSymbol(archive);
}
