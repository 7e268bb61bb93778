// What texts are made of, and who makes them. A change of format goes to every run.
#include "text/object/drawing_text.h"

#include "model/symbol_makers.h"
#include "text/format/whole_text_format.h"
#include "text/host/font_metrics_cache.h"

// Copies a text, and carries a change of look to all that shares it. Most setters hand a small
// function to ChangeFormat, which runs it on this object's format, on those of the other linked
// frames and on the styles in the host, then places the texts again. The getters read the first
// member's format, so the members' copies have to stay alike. A label has no host, and its change
// ends with its own format.
CDrawingText::CDrawingText(const CDrawingText& other)
    : CTextObject(other), format(other.Head().format), anchor(other.anchor),
      anchorMode(other.anchorMode), text(other.text), fitMode(other.fitMode),
      frameShape(other.frameShape), frameTransform(other.frameTransform)
{
    if (other.host) CopyRichText(other);
}

CDrawingText::~CDrawingText()
{
    if (host) host->Leave(*this);
}

CTextObjectRef CDrawingText::CopyAlone(CSymbol* newOwner) const
{
    const CRefHandle<CDrawingText> copy(new CDrawingText(*this));
    copy->owner = newOwner;
    // IsLinked comes first because a label has no frame to look into. The last frame of a chain
    // has no next block, and its copy keeps its ending.
    const bool goesOn = IsLinked() && frame->block->next;
    const TELINE* const last = goesOn ? frame->block->lastLine : nullptr;
    if (last && !last->lastInParagraph) copy->EndLikeLine(*last);
    return copy;
}

void CDrawingText::ChangeFormat(FunctionRef<void(TEXTFORMAT&)> change)
{
    change(format);
    if (!host) return;
    Engine();
    for (CDrawingText* member : host->members) {
        // This object's format was changed above; a second run would count twice for a change that
        // builds on the old value.
        if (member != this) change(member->format);
    }
    ChangeLines([&] { host->ChangeStyles(change); });
    for (CDrawingText* member : host->members)
        member->PlaceFrameless();
}

void CDrawingText::SetLineStyle(const CLineStyle* line)
{
    ChangeFormat([&](TEXTFORMAT& changed) { changed.styles.line = StyleCopy(line); });
}

void CDrawingText::SetFillStyle(const CFillStyle* fill)
{
    ChangeFormat([&](TEXTFORMAT& changed) { changed.styles.fill = StyleCopy(fill); });
}

void CDrawingText::SetBackgroundFill(const CFillStyle* fill)
{
    ChangeFormat([&](TEXTFORMAT& changed) { changed.background.fill = StyleCopy(fill); });
}

void CDrawingText::SetEffectStyle(const CEffectStyle* effect)
{
    ChangeFormat([&](TEXTFORMAT& changed) { changed.styles.effect = StyleCopy(effect); });
}

void CDrawingText::SetFontRecord(const FONTREC* font)
{
    // Written past ChangeFormat, which would reach the runs too. Each member gets a copy because
    // GetFontRecord asks the first one, which need not be this.
    format.styles.font = StyleCopy(font);
    if (!host) return;
    for (CDrawingText* member : host->members)
        member->format.styles.font = StyleCopy(font);
}

void CDrawingText::SetAlignment(uint32_t kind)
{
    PARAFORMATREC record;
    record.alignment = int32_t(kind);
    if (host) {
        ApplyParaFormat(record, PARAFIELD_ALIGNMENT);
    } else {
        format.paragraph.alignment = record.alignment;
    }
}

uint32_t CDrawingText::GetFittingFields(const PARAFORMATREC& record, uint32_t fields) const
{
    const bool isJustified =
        record.alignment == PARAALIGN_JUSTIFIED || record.alignment == PARAALIGN_ALL_JUSTIFIED;
    return IsPlacedFree() && isJustified ? fields & ~uint32_t{PARAFIELD_ALIGNMENT} : fields;
}

bool CDrawingText::Refuses(const CHARFORMATREC& record, uint32_t fields) const
{
    // Needs a frame, so ApplyCharFormat converts a label first. At a frame height of 500, a font
    // of 500 is taken and one of 501 refused.
    return fields & CHARFIELD_FONT && record.font &&
           record.font->height > GeoRectExtent(frame->rect).cy;
}

void CDrawingText::ApplyParaFormat(const PARAFORMATREC& record, uint32_t fields)
{
    ConvertToRich();
    fields = GetFittingFields(record, fields);
    ChangeFormat([&](TEXTFORMAT& changed) { TxtCopyFields(changed.paragraph, record, fields); });
}

bool CDrawingText::ApplyCharFormat(const CHARFORMATREC& record, uint32_t fields)
{
    ConvertToRich();
    // Decided once, before the change can alter the frame's size, so that runs and members all get
    // the same answer.
    const bool isTooHigh = Refuses(record, fields);
    ChangeFormat([&](TEXTFORMAT& changed) {
        TxtCopyFields(changed.character, record, fields);
        // A refused font also clears the one that the letters had; the record's other fields stay
        // applied.
        if (isTooHigh) changed.character.font.reset();
    });
    return !isTooHigh;
}

void CDrawingText::ApplyFont(const FONTREC& font, uint32_t fields)
{
    ChangeFormat([&](TEXTFORMAT& changed) { TxtCopyFields(changed, font, fields); });
}

void CDrawingText::SetFitMode(uint32_t mode)
{
    fitMode = mode;
    if (!host) return;
    {
        // The pause ends with this block, before PlaceFrameless, which goes by the height of the
        // text in the new mode.
        const LayoutPause pause(Engine());
        FitFrame();
    }
    PlaceFrameless();
}

void TxtRegisterTexts()
{
    TxtOpenFontMetrics(); // drawings that are open to the end lay out what is left of their texts
    SymMakers.makeText = []() -> CTextObjectRef { return MakeRef<CDrawingText>(); };
}
