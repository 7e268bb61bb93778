// What layers and pages have in common: properties, and styles for everything that is drawn inside.
#pragma once

#include "model/symbols/styled_object.h"

class CStyledContainer : public OwnsStyles<CStyledObject>
{
protected:
    bool ReadPartChunk(CChunkStream& stream); // after its begin tag
    bool WritePartChunk(CChunkStream& stream);
    bool ReadPartRecord(CDocStream& stream);
    bool WritePartRecord(CDocStream& stream);
};
