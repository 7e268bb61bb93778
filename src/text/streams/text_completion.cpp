// What both readers share: linked frames find each other, and a text that is whole goes into the
// engine.
#include "storage/stream/document_stream.h"
#include "storage/stream/format_versions.h"
#include "text/object/drawing_text.h"

// The text of frames that were read before, whose ids are below 0. An id that names nothing leaves
// the frame alone. Nor may a text join the one whose styles it stands in, which would be drawn
// without end: it takes the paragraph's object of the frame that was read before any could.
bool CDrawingText::JoinStored(CDocStream& stream, int32_t id)
{
    auto* const shared = stream.GetObjectAs<CTextEngineHost>(id);
    if (!shared) stream.SetDamaged();
    if (!shared || shared == host.Get() || shared->members.empty() || stream.IsBeingRead(shared)) {
        return true;
    }
    format.paragraph.object = shared->members.front()->format.paragraph.object;
    host->Leave(*this);
    host.Assign(shared);
    host->Join(*this);
    return true;
}

void CDrawingText::EndRead(CDocStream& stream)
{
    if (!host) return;
    if (IsOnPath() && GetPathOutline().empty()) LeavePath();
    if (host->members.size() < host->announcedMembers) return;
    if (!host->Complete()) stream.SetDamaged();
    if (stream.GetFormatVersion() != FORMAT_CHUNKS_1 || IsPlacedFree()) return;

    // The oldest files have the outline of a frame where it was moved to, but not the frame.
    RECT box;
    TxtRegionOfOutline(GetFrameOutline(), box);
    if (!GeoRectIsEmpty(box) && box != frame->rect) SetFrame(*frameShape, frameTransform);
}
