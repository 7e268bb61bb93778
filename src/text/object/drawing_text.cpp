// What texts are made of, and who makes them.
#include "text/object/drawing_text.h"

CTextObjectRef CDrawingText::CopyAlone(CSymbol* newOwner) const
{
    CTextObjectRef copy = Duplicate();
    copy->owner = newOwner;
    return copy;
}

bool CDrawingText::SetText(std::string_view characters)
{
    text = characters;
    return true;
}

void TxtRegisterTexts()
{
    SymRegisterTextMaker([]() -> CTextObjectRef { return new CDrawingText; });
}
