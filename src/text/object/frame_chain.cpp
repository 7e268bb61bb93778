// Linked frames: a text that one can't hold goes on in the next. They share one host.
#include "text/object/drawing_text.h"

// A new frame has no letters, and brings no paragraphs.
bool CDrawingText::FlowInto(CDrawingText& next, bool endsInParagraph)
{
    // Asked before any conversion, so that a label refused here stays a label.
    if (IsPlacedFree() || next.IsPlacedFree()) return false;
    ConvertToRich();
    next.ConvertToRich();
    for (CDrawingText* text : {this, &next}) // what has no room there goes on
        if (text->DoesFrameFollow()) text->SetFrame(*text->frameShape, text->frameTransform);
    Engine();
    TEINSTANCE& engine = next.Engine();
    const TENODE* following = next.frame->block->content;
    int64_t length = 0;
    TeGetChainTextLength(engine, following, length);
    if (length == 0) following = nullptr;
    // Nodes count from 0: a last paragraph with the number 2 makes 3 paragraphs to find room for.
    const int64_t paragraphs = following ? TeListLast(following)->nodeNumber + 1 : 0;
    return host->HasRoomFor(paragraphs) && Link(next, following, endsInParagraph);
}

bool CDrawingText::Link(CDrawingText& next, const TENODE* following, bool endsInParagraph)
{
    TEINSTANCE& engine = Engine();
    // A frame can only be added behind the last one of a chain, and only while it is in no chain
    // itself.
    if (next.IsLinked() || &next == this || frame->block->next) return false;

    TEDAMAGES damage;
    const LayoutPause pause(engine);
    // The text of next still lies in the engine of its old host, so block and text are copied
    // before next leaves that host below.
    TEBLOCK* const block = host->MakeBlockLike(*next.frame->block, *next.frame);
    if (TENODE* const copy = host->CopyText(following)) {
        TxtCheckMemory(TeAppendContentChain(engine, block, copy, damage));
    }
    next.format = TEXTFORMAT(Head().format); // which any of them may have to tell one day
    next.host->Leave(next);
    next.host = host;
    next.frame->block = block;
    host->Join(next);
    const auto link = endsInParagraph ? TeLinkBlocksJoin : TeLinkBlocks;
    const TESTATUS status = link(engine, frame->block, block, damage);
    block->defaultStyle = frame->block->defaultStyle;
    TxtCheckMemory(status);
    return status == TE_OK;
}

void CDrawingText::LinkCopies(const TEXTCOPIES& copies) const
{
    // One call links the copies of the whole chain, so a call for another member usually ends
    // here. The map must hold this text itself.
    if (!IsLinked() || copies.at(this)->IsLinked()) return;
    CDrawingText* last = nullptr;
    bool endsInParagraph = false;
    for (const CDrawingText* member : host->members) {
        const auto found = copies.find(member);
        // A member without a copy breaks the chain: of A, B, C and D without B, the copy of A
        // stays alone while those of C and D are linked.
        auto* const copy =
            found != copies.end() ? static_cast<CDrawingText*>(found->second) : nullptr;
        if (copy && last) last->Link(*copy, copy->frame->block->content, endsInParagraph);
        last = copy;
        const TELINE* const line = member->frame->block->lastLine;
        // Read in the next round, when the following copy is linked to this one. A frame without
        // lines passes on the value from before it.
        if (line) endsInParagraph = !line->lastInParagraph;
    }
}

void CDrawingText::LeavePage()
{
    if (!IsLinked()) return;
    LeaveEngine();
    frameShape.Release();
}

// Takes an empty frame of the same shape along.
void CDrawingText::LeaveChain()
{
    TEDAMAGES damage;
    const CRefHandle<CTextEngineHost> shared = host;
    const CRefHandle<CTextEngineHost> own(new CTextEngineHost);
    // Head() looks into the shared host, so the format is fetched while this text still belongs to
    // it.
    format = TEXTFORMAT(Head().format);
    TEBLOCK* const block = own->MakeBlockLike(*frame->block, *frame);
    TeDestroyBlock(shared->GetEngine(), frame->block, damage);
    frame->block = nullptr;
    shared->Leave(*this);
    host = own;
    host->Join(*this);
    frame->block = block;
}

bool CDrawingText::HasOverflow() const
{
    if (!host) return false;
    std::vector<TELINEINFO> lines;
    bool overflow = false;
    TEINSTANCE& engine = Engine();
    // What is left over shows at the end of the chain, so each linked frame gives the same answer.
    TEBLOCK* last = frame->block;
    while (last->next)
        last = last->next;
    TeGetLineArray(engine, last, lines, overflow);
    return overflow;
}
