// Shapes in the record form.
//
//   length   var-uint, not in files of version 0x510
//   id       i32: 0 not shared, above 0 the first one, below 0 the one that was read before
//   kind     u8: SHAPETYPE, or 'e' for kept data; this and all that follows for an id of 0 or above
//   payload  each kind's own
#include "model/shapes/shape_storage.h"

#include "geometry/shapes/shape_conversion.h"
#include "model/extension/extension_shape.h"
#include "model/records/known_object.h"
#include "model/records/symbol_record.h"
#include "model/symbol_classes.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/format_versions.h"

namespace
{

// Null: nobody can make or keep such a shape.
CShapeRef NewShape(CDocStream& stream, uint8_t kindByte)
{
    if (const SHAPECLASS* const known = SymFindRecordShape(kindByte)) return known->create();
    if (const auto create =
            HookLookupCreator<ObjectCreator>(MakeHookCode(kindByte, HOOKOP_CREATE_SHAPE))) {
        return RefAs<CShape>(create(stream));
    }
    if (stream.GetFormatVersion() == FORMAT_PAGES) return nullptr;
    return MakeRef<CExtDataShape>(kindByte);
}

} // namespace

bool SymCreateShapeFromRecord(CDocStream& stream, CShapeRef& shape)
{
    shape.Release();
    const bool isFramed = stream.GetFormatVersion() != FORMAT_PAGES;
    uint32_t record = 0, length = 0, start = 0, end = 0;
    int32_t id = 0;
    uint8_t kindByte = 0;
    if (!stream.BeginReadRecord(record, RECORDFRAME_SHAPE, &length)) return false;
    stream.GetPosition(&start);
    if ((isFramed && length < sizeof id) || !stream.ReadValue(id)) return false;
    if (id < 0) return SymFindKnown(stream, id, false, shape) && stream.EndReadRecord(record);

    const uint32_t headSize = sizeof id + sizeof kindByte;
    if ((isFramed && length < headSize) || !stream.ReadValue(kindByte)) return false;
    CShapeRef created = NewShape(stream, kindByte);
    if (!created) {
        stream.SetStatus(DOCSTATUS_NO_MEMORY);
        return false;
    }
    const OpenObject level(stream, created.Get());
    if (level.IsTooDeep() || !created->ReadRecord(stream, isFramed ? length - headSize : 0)) {
        return false;
    }
    stream.GetPosition(&end);
    if (isFramed && end - start > length) return false;
    if (id > 0) stream.AddObject(id, created.Get());
    shape = std::move(created);
    return stream.EndReadRecord(record);
}

bool SymAppendEngineShape(SHAPELIST& list, SHAPEREC&& shape, bool asBeziers)
{
    if (!(asBeziers ? ShapeToBezier(shape) : ShapeFlatten(shape))) return false;
    list.shapes.push_back(std::move(shape));
    return true;
}
