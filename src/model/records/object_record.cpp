// Shared objects are written once, and what nests too deep to be read again isn't written.
#include "model/records/object_record.h"

bool SymWriteObjectRecord(CDocStream& stream, CRefObject& object, RECORDFRAME frame,
                          uint8_t classByte, FunctionRef<bool()> body)
{
    const int32_t id = stream.GetIdToWrite(&object);
    const OpenObject level(stream, id < 0 ? nullptr : &object);
    return !level.IsTooDeep() && stream.WriteFramed(frame, [&] {
        return stream.WriteValue(id) && (id < 0 || (stream.WriteValue(classByte) && body()));
    });
}
