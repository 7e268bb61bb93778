// Labels become text in the engine, and copies of such texts get engines of their own.
#include "text/host/font_metrics_cache.h"
#include "text/object/drawing_text.h"

#include <algorithm>

TEINSTANCE& CDrawingText::Engine() const
{
    host->Complete();
    return host->GetEngine();
}

void CDrawingText::StartRich()
{
    frame = std::make_unique<TEXTFRAMEREC>();
    host = MakeRef<CTextEngineHost>();
    host->Join(*this);
}

void CDrawingText::ConvertToRich()
{
    if (host) return;
    const GRETEXTMETRIC metrics = TxtGetFontMetrics(format.GetFont());
    const bool isFitted = fitMode == TEXTFIT_MIDDLE || fitMode == TEXTFIT_ABOVE;
    const bool hasLetters = !text.empty();
    const POINT start = hasLetters ? GetSimpleStart() : anchor;
    if (anchorMode != 0) { // there the cell of the letters hangs from the anchor point
        anchor.y = GeoSaturate(int64_t{anchor.y} + metrics.ascent + metrics.internalLeading -
                               metrics.height);
        anchorMode = 0;
    }
    try {
        StartRich();
        Engine();
        FillFrame({text, {{0, host->AddStyle(format)}}});
    } catch (...) {
        LeaveEngine();
        throw;
    }
    text.clear();

    // Labels are fitted by the cells of their letters, lines by their baselines. Where texts are
    // aligned, the blanks at the end count in labels only.
    const TELINE* const line = frame->block->firstLine;
    if (!hasLetters || !line) return;
    const int64_t x = int64_t{frame->rect.left} + line->x;
    const int64_t y = isFitted ? int64_t{frame->rect.top} + line->y + line->shift : start.y;
    if (x == start.x && y == start.y) return;
    anchor = {GeoSaturate(int64_t{anchor.x} + start.x - x),
              GeoSaturate(int64_t{anchor.y} + start.y - y)};
    PlaceFrameless();
}

void CDrawingText::LeaveEngine()
{
    if (host) host->Leave(*this);
    host = {};
    frame.reset();
}

void CDrawingText::ChangeParagraph(TENODE& paragraph,
                                   FunctionRef<void(TEXTFORMAT&, uint16_t firstLetter)> change)
{
    for (TERUN& run : paragraph.runs) {
        if (!run.value) continue;
        TEXTFORMAT look(static_cast<const CTextStyle&>(*run.value).format);
        change(look, paragraph.cells[size_t(run.position)].code);
        run.value = host->AddStyle(look);
    }
}

// A paragraph that begins in the frame before has its large letter, the object beside it and some
// of its first lines there.
void CDrawingText::GoOnWith(TENODE& paragraph, int32_t linesBefore)
{
    ChangeParagraph(paragraph, [&](TEXTFORMAT& look, uint16_t firstLetter) {
        look.character.font.reset();
        if (firstLetter != TXT_CH_OBJECT) look.paragraph.object = {};
        look.paragraph.firstLines -= std::min(look.paragraph.firstLines, uint32_t(linesBefore));
    });
}

// The last line of a paragraph that goes on elsewhere is as wide as the others, and keeps the
// hyphen of a word that does so, too.
void CDrawingText::EndLikeLine(const TELINE& line)
{
    TENODE* const last = TeListLast(frame->block->content);
    if (!last) return;
    if (line.node->cells[size_t(line.endCell) - 1].flags & TE_CELL_HYPHEN) {
        last->cells.insert(last->cells.end() - 1, {TE_CH_MINUS});
        last->flags |= TE_NODE_MEASURE;
    }
    ChangeParagraph(*last, [](TEXTFORMAT& look, uint16_t) {
        int32_t& alignment = look.paragraph.alignment;
        if (alignment == PARAALIGN_JUSTIFIED) alignment = PARAALIGN_ALL_JUSTIFIED;
    });
}

// A linked frame gives its copy what it shows, the last one also what no frame has room for.
void CDrawingText::CopyRichText(const CDrawingText& other)
{
    TEINSTANCE& source = other.Engine();
    StartRich();
    *frame = *other.frame;
    frame->block = nullptr;

    TEDAMAGES damage;
    TENODE* content = nullptr;
    const auto getText = other.IsLinked() ? TeCopyShownText : TeGetBlockContent;
    TxtCheckMemory(getText(source, other.frame->block, content));
    const LayoutPause pause(host->GetEngine());
    frame->block = host->MakeBlockLike(*other.frame->block, *frame);
    if (TENODE* const copy = host->CopyText(content)) {
        const TELINE* const start = other.frame->block->firstLine;
        if (other.IsLinked() && start && start->firstCell > 0) GoOnWith(*copy, start->lineNumber);
        TxtCheckMemory(TeAppendContentChain(host->GetEngine(), frame->block, copy, damage));
    }
    if (other.IsLinked()) TeDestroyObject(source, content);
    if (!frame->block->defaultStyle) frame->block->defaultStyle = host->AddStyle(format);
}
