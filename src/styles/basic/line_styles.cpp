// What lines, line ends and effects have in common: they draw nothing of their own, and only their
// kind is stored.
#include "styles/basic/effect_style.h"
#include "styles/basic/line_end_style.h"
#include "styles/basic/line_style.h"

#include "storage/stream/chunk_stream.h"
#include "styles/basic/style_record.h"

namespace
{

// True, because StyleWriteRecord closes the record only after its body has succeeded.
bool HasNoBody()
{
    return true;
}

} // namespace

bool CLineStyle::ReadChunk(CChunkStream&)
{
    return true;
}

bool CLineStyle::WriteChunk(CChunkStream& stream) const
{
    // Two bytes in chunks, where StyleWriteRecord stores the kind in one.
    return stream.WriteValue(uint16_t(kind));
}

bool CLineStyle::ReadRecord(CDocStream&)
{
    // The kind was read before the object existed, and nothing follows it, so the stream stays
    // where it is.
    return true;
}

bool CLineStyle::WriteRecord(CDocStream& stream) const
{
    return StyleWriteRecord(stream, kind, HasNoBody);
}

bool CLineEndStyle::GetShortening(CRenderContext&, const LINEENDS&, const CLineStyle&,
                                  int32_t& start, int32_t& end)
{
    // Both results are set, so a caller may use them without looking at the kind of line end.
    start = end = 0;
    return true;
}

bool CLineEndStyle::Draw(CRenderContext&, const LINEENDS&, const CLineStyle&, bool)
{
    return true;
}

bool CLineEndStyle::ReadChunk(CChunkStream&)
{
    return true;
}

bool CLineEndStyle::WriteChunk(CChunkStream& stream) const
{
    // CArrowheads calls this first and appends its own fields.
    return stream.WriteValue(uint16_t(kind));
}

bool CLineEndStyle::ReadRecord(CDocStream&)
{
    return true;
}

bool CLineEndStyle::WriteRecord(CDocStream& stream) const
{
    return StyleWriteRecord(stream, kind, HasNoBody);
}

bool CEffectStyle::DrawEffect(CRenderContext&, SHAPELIST&)
{
    // Drawing nothing counts as success.
    return true;
}

bool CEffectStyle::ReadChunk(CChunkStream&)
{
    return true;
}

bool CEffectStyle::WriteChunk(CChunkStream& stream) const
{
    // These are the two bytes of the base's GetChunkSize. CTransformEffect builds on both, so they
    // have to change together.
    return stream.WriteValue(uint16_t(kind));
}

bool CEffectStyle::ReadRecord(CDocStream&)
{
    return true;
}

bool CEffectStyle::WriteRecord(CDocStream& stream) const
{
    return StyleWriteRecord(stream, kind, HasNoBody);
}
