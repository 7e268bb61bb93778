// Stored as a block 0x100A: u32 whether there is a style, then the style in its own chunk form.
#include "scene3d/model/line_attribute.h"

#include "engine/styles/style_factory.h"
#include "scene3d/model/node_archive.h"

bool CS3dLineAttribute::Read(CS3dArchive& archive)
{
    uint32_t hasStyle = 0;
    style.reset();
    return archive.ReadBegin() && archive.stream.ReadValue(hasStyle) &&
           (!hasStyle || StyleReadLineChunk(archive.stream, style));
}

bool CS3dLineAttribute::Write(CS3dArchive& archive)
{
    return archive.WriteBegin(S3DKIND_LINE_ATTRIBUTE, style ? style->GetChunkSize() : 0) &&
           archive.stream.WriteValue(uint32_t(style != nullptr)) &&
           (!style || style->WriteChunk(archive.stream));
}
