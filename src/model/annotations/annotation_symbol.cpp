/*
 * Keeps what an annotation shows on the page in step with its styles, its points and the
 * transforms above it. A change just sets needsUpdate; the rebuilding waits until UpdateFor gets a
 * matrix, which EnterPageSpace takes from the context before the transforms come off. The rest
 * handles the part of both file forms that annotations share, and turns plain arrowheads into
 * custom ones when they are set or read.
 */
#include "model/annotations/annotation_symbol.h"

#include "engine/render_context.h"
#include "model/arrowheads/custom_arrowheads.h"
#include "model/records/chunk_items.h"
#include "model/records/style_list_record.h"
#include "model/records/styles_chunk.h"
#include "model/records/symbol_chunk.h"

#include <cstring>

namespace
{

// Annotations ask their arrowheads how far to draw lines back, which plain ones don't know.
std::unique_ptr<CLineEndStyle> ToCustom(const CLineEndStyle& lineEnd)
{
    // The cast below holds for LINEEND_ARROWHEADS alone; other kinds, custom ones among them, are
    // cloned as they are.
    if (lineEnd.kind != LINEEND_ARROWHEADS) return lineEnd.Clone();
    return std::make_unique<CCustomArrowheads>(static_cast<const CArrowheads&>(lineEnd));
}

} // namespace

void CAnnotationSymbol::SetLineEndStyle(const CLineEndStyle* lineEnd, uint32_t mask)
{
    // The converted copy belongs to this call and is gone when it returns. Null stays null.
    const std::unique_ptr<CLineEndStyle> custom = lineEnd ? ToCustom(*lineEnd) : nullptr;
    CStyledSymbol::SetLineEndStyle(custom.get(), mask);
}

void CAnnotationSymbol::Changed()
{
    needsUpdate = true;
    CStyledSymbol::Changed();
}

void CAnnotationSymbol::Transform(const XFORMENTRY& after)
{
    CStyledSymbol::Transform(after);
    Changed();
}

const CCustomArrowheads* CAnnotationSymbol::GetArrowheads() const
{
    // The kind vouches for the cast. Other line ends give null, just like none at all.
    const CLineEndStyle* const lineEnd = styles.lineEnd.get();
    return lineEnd && lineEnd->kind == LINEEND_SYMBOLS
               ? static_cast<const CCustomArrowheads*>(lineEnd)
               : nullptr;
}

void CAnnotationSymbol::UpdateFor(const AFFINEMATRIX& toPage)
{
    // The matrices are compared byte by byte, so a mere rounding difference leads to a rebuild.
    // Before the first update needsUpdate is true, and pageMatrix isn't looked at.
    if (!needsUpdate && std::memcmp(&toPage, &pageMatrix, sizeof toPage) == 0) return;
    pageMatrix = toPage;
    UpdateLabel();
    // Cleared last, so that a call of Changed from within UpdateLabel doesn't leave the flag set.
    needsUpdate = false;
}

ExchangedStack CAnnotationSymbol::EnterPageSpace(CRenderContext& context)
{
    // The composite has to be read first: once the stack is exchanged, it no longer tells where
    // the symbol lies.
    UpdateFor(context.GetStackComposite());
    return ExchangedStack(context);
}

// ---- file forms: the part of all symbols, and the styles ----

bool CAnnotationSymbol::ReadAnnotationChunk(CChunkStream& stream)
{
    const bool isRead = ChunkReadGroup(stream, kAnnotationTag, [&](uint32_t tag) {
        if (tag == SYMCHUNK_BASE) return CSymbol::ReadChunk(stream);
        return tag == kStylesTag ? SymReadStylesChunk(stream, STYLE_ALL, styles)
                                 : ChunkSkipUnknown(stream, tag);
    });
    // Files may hold plain arrowheads, which GetArrowheads would report as none.
    if (styles.lineEnd) styles.lineEnd = ToCustom(*styles.lineEnd);
    return isRead;
}

bool CAnnotationSymbol::WriteAnnotationChunk(CChunkStream& stream)
{
    return ChunkWriteGroup(stream, kAnnotationTag, [&] {
        return CSymbol::WriteChunk(stream) && SymWriteStylesChunk(stream, styles);
    });
}

bool CAnnotationSymbol::ReadAnnotationRecord(CDocStream& stream)
{
    if (!CSymbol::ReadRecord(stream, 0) || !SymReadStylesRecord(stream, STYLE_ALL, styles)) {
        return false;
    }
    if (styles.lineEnd) styles.lineEnd = ToCustom(*styles.lineEnd);
    return true;
}

bool CAnnotationSymbol::WriteAnnotationRecord(CDocStream& stream)
{
    return CSymbol::WriteRecord(stream) && SymWriteStylesRecord(stream, styles);
}
