// What texts are made of, and who makes them. A change of format goes to every run.
#include "text/object/drawing_text.h"

CDrawingText::CDrawingText(const CDrawingText& other)
    : CTextObject(other), format(other.Head().format), anchor(other.anchor),
      anchorMode(other.anchorMode), text(other.text), fitMode(other.fitMode),
      frameShape(other.frameShape), frameTransform(other.frameTransform)
{
    owner = other.owner;
    if (other.host) CopyRichText(other);
}

CDrawingText::~CDrawingText()
{
    if (host) host->Leave(*this);
}

CTextObjectRef CDrawingText::CopyAlone(CSymbol* newOwner) const
{
    CTextObjectRef copy = Duplicate();
    copy->owner = newOwner;
    return copy;
}

void CDrawingText::ChangeFormat(FunctionRef<void(TEXTFORMAT&)> change)
{
    change(format);
    if (!host) return;
    Engine();
    for (CDrawingText* member : host->members) {
        if (member != this) change(member->format);
    }
    host->ChangeStyles(change);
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
    ChangeFormat([&](TEXTFORMAT& changed) { changed.styles.font = StyleCopy(font); });
}

void CDrawingText::SetAlignment(uint32_t kind)
{
    ChangeFormat([&](TEXTFORMAT& changed) { changed.paragraph.alignment = int32_t(kind); });
}

void CDrawingText::SetFitMode(uint32_t mode)
{
    fitMode = mode;
    if (!host) return;
    TEDAMAGES damage;
    TEINSTANCE& engine = Engine();
    TeDisableReflow(engine);
    FitFrame();
    TeEnableReflow(engine, damage);
    PlaceFrameless();
}

void TxtRegisterTexts()
{
    SymRegisterTextMaker([]() -> CTextObjectRef { return new CDrawingText; });
}
