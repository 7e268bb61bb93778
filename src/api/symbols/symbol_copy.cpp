// Groups share their members with their copies, all but texts. Here each gets its own.
#include "api/symbols/symbol_copy.h"

#include "api/symbols/groups_around.h"
#include "api/symbols/symbol_walk.h"
#include "model/symbols/text_object.h"

namespace
{

// The copy has the same texts in the same places. Answers whether there are linked frames: without
// all others, their lines may break elsewhere, so the copy is measured anew.
bool CollectTexts(CSymbol& symbol, CSymbol& copy, TEXTCOPIES& copies)
{
    const CTextObject* const text = symbol.GetTextObject();
    if (text) copies.emplace(text, copy.GetTextObject());
    bool isLinked = text && text->IsLinked();
    CGroupSymbol *const group = ApiGroupOf(&symbol), *const copiedGroup = ApiGroupOf(&copy);
    if (group && copiedGroup) {
        auto copied = copiedGroup->children.begin();
        for (CSymbol& member : group->children)
            isLinked |= CollectTexts(member, *copied++, copies);
    }
    if (isLinked) copy.Changed();
    return isLinked;
}

// Linked frames inside it are linked again. `hasLinked` becomes true where there are some.
CSymbolRef CloneWithTexts(CSymbol& symbol, bool& hasLinked)
{
    CSymbolRef copy = symbol.CloneSymbol();
    TEXTCOPIES copies;
    hasLinked |= CollectTexts(symbol, *copy, copies);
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
    bool hasLinked = false;
    CSymbolRef copy = CloneWithTexts(symbol, hasLinked);
    SeparateAllMembers(*copy);
    return copy;
}

// What is attached to other symbols goes on with them.
void ApiSeparateMembers(const DRAWINGVIEW& view, CGroupSymbol& group)
{
    bool hasLinked = false;
    for (auto* node = group.children.GetHead(); node; node = node->next) {
        CSymbol* const member = node->symbol.Get();
        if (!member || member->GetRefCount() == 1 || member->GetAttachedCount() > 0 ||
            WasGiven(view, *member, group)) {
            continue;
        }
        group.children.Replace(node, CloneWithTexts(*member, hasLinked).Get());
    }
    if (!hasLinked) return;
    group.Changed();
    ApiGroupsChanged(view, group);
}
