// Groups share their members with their copies, all but texts. Here each gets its own.
#include "api/symbols/symbol_copy.h"

#include "api/symbols/symbol_walk.h"
#include "model/symbols/text_object.h"

namespace
{

// The copy has the same texts in the same places.
void CollectTexts(CSymbol& symbol, CSymbol& copy, TEXTCOPIES& copies)
{
    if (const CTextObject* const text = symbol.GetTextObject()) {
        copies.emplace(text, copy.GetTextObject());
    }
    CGroupSymbol *const group = ApiGroupOf(&symbol), *const copiedGroup = ApiGroupOf(&copy);
    if (!group || !copiedGroup) return;
    auto copied = copiedGroup->children.begin();
    for (CSymbol& member : group->children)
        CollectTexts(member, *copied++, copies);
}

// Linked frames inside it are linked again.
CSymbolRef CloneWithTexts(CSymbol& symbol)
{
    CSymbolRef copy = symbol.CloneSymbol();
    TEXTCOPIES copies;
    CollectTexts(symbol, *copy, copies);
    for (const auto& [text, copied] : copies)
        text->LinkCopies(copies);
    return copy;
}

void SeparateAllMembers(CSymbol& symbol)
{
    CGroupSymbol* const group = ApiGroupOf(&symbol);
    if (!group) return;
    for (auto* node = group->children.GetHead(); node; node = node->next) {
        if (!node->symbol) continue;
        if (node->symbol->GetRefCount() > 1) {
            group->children.Replace(node, node->symbol->CloneSymbol().Get());
        }
        SeparateAllMembers(*node->symbol);
    }
}

bool WasGiven(const DRAWINGVIEW& view, const CSymbol& member, const CGroupSymbol& group)
{
    const auto found = view.members.find(&member);
    return found != view.members.end() && found->second.member.Get() &&
           found->second.group.Get() == &group;
}

} // namespace

CSymbolRef ApiCopySymbol(CSymbol& symbol)
{
    CSymbolRef copy = CloneWithTexts(symbol);
    SeparateAllMembers(*copy);
    return copy;
}

// What is attached to other symbols goes on with them.
void ApiSeparateMembers(const DRAWINGVIEW& view, CGroupSymbol& group)
{
    for (auto* node = group.children.GetHead(); node; node = node->next) {
        CSymbol* const member = node->symbol.Get();
        if (!member || member->GetRefCount() == 1 || member->GetAttachedCount() > 0 ||
            WasGiven(view, *member, group)) {
            continue;
        }
        group.children.Replace(node, CloneWithTexts(*member).Get());
    }
}
