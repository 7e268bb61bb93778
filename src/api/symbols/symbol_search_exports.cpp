// Symbols by enumeration, number, name and id, and how many there are.
#include "api/current_choice.h"
#include "api/symbols/groups_around.h"
#include "api/symbols/symbol_copy.h"
#include "api/symbols/symbol_walk.h"

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace
{

// Lets a host enumerate, count and find symbols. The walk flags first select lists through
// ApiListsOf and then filter the symbols in them. Enumeration hands each symbol to the host's
// callback, counting visits them without calling out, and searches by id or name compare a 32-bit
// key before a last test on the symbol. Members of a group are separated from other groups and
// remembered before the host sees them. The types are asserted equal because GetSymType passes
// them on unconverted.
static_assert(SYMBOL_OTHER == uint32_t{SYMTYPE_OTHER} && SYMBOL_SHAPE == uint32_t{SYMTYPE_SHAPE} &&
              SYMBOL_TEXT == uint32_t{SYMTYPE_TEXT} &&
              SYMBOL_PICTURE == uint32_t{SYMTYPE_PICTURE} &&
              SYMBOL_OBJECT == uint32_t{SYMTYPE_OBJECT} &&
              SYMBOL_GROUP == uint32_t{SYMTYPE_GROUP} &&
              SYMBOL_SCENE3D == uint32_t{SYMTYPE_SCENE3D} &&
              SYMBOL_ANNOTATION == uint32_t{SYMTYPE_ANNOTATION} &&
              SYMBOL_BLEND == uint32_t{SYMTYPE_BLEND} && SYMBOL_DATA == uint32_t{SYMTYPE_DATA});

// The flags that counts take over from a host. Others are masked out, so a caller cannot change
// which pages or layers are counted.
constexpr uint32_t kHiddenFlags = WALK_HIDDEN_LAYERS | WALK_HIDDEN_SYMBOLS;

CSymbol* CallHost(std::span<CSymbolList* const> lists, EnumSymbolsProc callback,
                  uintptr_t userValue, uint32_t walkFlags)
{
    for (CSymbolList* list : lists) {
        // The host's callback may change the list, which ApiWalkSymbolList forbids its visitors,
        // so the list's own walk is used here.
        CSymbolList::Walk walk(*list, walkFlags & WALK_REVERSE);
        while (CSymbol* const symbol = walk.GetNext()) {
            // Only symbols are tested here; hidden layers were left out when the lists were
            // gathered.
            if (!(walkFlags & WALK_HIDDEN_SYMBOLS || symbol->IsVisible())) continue;
            // Any answer but 0 stops the whole enumeration, not just this list, and the symbol
            // becomes the result.
            if (callback(ApiHandle(symbol), userValue) != 0) return symbol;
        }
    }
    return nullptr;
}

int32_t CountSymbols(std::span<CSymbolList* const> lists, uint32_t walkFlags)
{
    int32_t count = 0;
    for (CSymbolList* list : lists) {
        // The comma counts and then answers false, so the walk goes on to the end. It does not
        // descend into groups: a group of five members counts as one.
        const auto visit = [&](CSymbol&) { return ++count, false; };
        ApiWalkSymbolList(*list, visit, walkFlags);
    }
    return count;
}

int32_t CountSymbols(HDRAWING drawing, uint32_t walkFlags)
{
    return CountSymbols(ApiListsOf(drawing, walkFlags), walkFlags);
}

std::optional<uint32_t> IdOf(const CSymbol& symbol)
{
    std::string text;
    if (!symbol.GetProperties().GetTextByName(kSymbolIdProperty, text)) return std::nullopt;
    // Stored as signed decimal text: "-1" gives 4294967295. Text without a leading number gives 0.
    return ApiSymbolIdOf(text);
}
// Different names may share a hash, so a match has to be confirmed by the name itself.
uint32_t HashOf(std::string_view name)
{
    return uint32_t(std::hash<std::string_view>()(name));
}
std::optional<uint32_t> HashName(const CSymbol& symbol)
{
    std::string name;
    if (!symbol.GetProperties().GetText(PROPID_NAME, name)) return std::nullopt;
    return HashOf(name);
}

CSymbol* FindByKey(HDRAWING drawing, CSymbolList::KeyOf keyOf, uint32_t key, uint32_t walkFlags,
                   FunctionRef<bool(const CSymbol&)> isWanted)
{
    // Lists are tried in the order of the walk, and the first one with a match ends the search.
    for (CSymbolList* list : ApiListsOf(drawing, walkFlags)) {
        if (CSymbol* const found = list->FindByKey(keyOf, key, isWanted)) return found;
    }
    return nullptr;
}

} // namespace

HSYMBOL EnumSymbols(HDRAWING drawing, EnumSymbolsProc callback, uintptr_t userValue,
                    uint32_t walkFlags)
{
    return ApiCall(HSYMBOL{}, [&]() -> HSYMBOL {
        if (!callback) return nullptr;
        return ApiHandle(CallHost(ApiListsOf(drawing, walkFlags), callback, userValue, walkFlags));
    });
}

int32_t EnumGroupedSymbol(HDRAWING drawing, HSYMBOL handle, EnumSymbolsProc callback,
                          uintptr_t userValue, uint32_t walkFlags)
{
    return ApiCall(0, [&] {
        CGroupSymbol* group = ApiGroupOf(ApiSymbolOf(drawing, handle));
        DRAWINGVIEW* view = ApiLookupView(drawing);
        if (!view || !group || !callback) return false;
        const CSymbolRef held(group); // the host may remove it
        CSymbolList* const children = &group->children;
        // Before the loop below, so that the copies are remembered and not the shared members they
        // replace. A member remembered for this group is not copied again at the next enumeration,
        // and handles that the host has stay good for it.
        ApiSeparateMembers(*view, *group);
        // Hidden members are remembered too, whatever the flags, and all of them before the first
        // callback.
        for (const auto* node = children->GetHead(); node; node = node->next) {
            if (node->symbol) ApiRememberMember(*view, *node->symbol, *group);
        }
        // 1 means that the host saw all it asked for, which an empty group gives too; 0 also means
        // that the callback stopped the walk.
        return CallHost({&children, 1}, callback, userValue, walkFlags) == nullptr;
    });
}

int32_t IsValidSymbol(HDRAWING drawing, HSYMBOL handle)
{
    return ApiCall(0, [&] {
        const CSymbol* const wanted = ApiSymbolFromHandle(handle);
        // Every page with its hidden layers, since a symbol that is not shown is still valid.
        const auto lists = ApiListsOf(drawing, WALK_ALL_PAGES | kHiddenFlags);
        return wanted &&
               std::ranges::any_of(lists, [&](CSymbolList* list) { return list->Find(wanted); });
    });
}

int32_t IsGroupedSymbol(HDRAWING drawing, HSYMBOL handle)
{
    return ApiCall(0, [&] { return ApiGroupOf(ApiSymbolOf(drawing, handle)) != nullptr; });
}

int32_t GetGroupedSymbolCount(HDRAWING drawing, HSYMBOL handle, uint32_t)
{
    return ApiCall(-1, [&] {
        CGroupSymbol* group = ApiGroupOf(ApiSymbolOf(drawing, handle));
        // -1 tells what is no group from a group without members, which gives 0.
        if (!group) return -1;
        CSymbolList* const members = &group->children;
        // Hidden members always count; the flags in the last parameter are ignored.
        return CountSymbols({&members, 1}, WALK_HIDDEN_SYMBOLS);
    });
}

int32_t GetDrawingSymbolCount(HDRAWING drawing, uint32_t walkFlags)
{
    return ApiCall(
        0, [&] { return CountSymbols(drawing, WALK_ALL_PAGES | (walkFlags & kHiddenFlags)); });
}

int32_t GetPageSymbolCount(HDRAWING drawing, int32_t page, uint32_t walkFlags)
{
    return ApiCall(0, [&] {
        // Has to live until the count is done, because ApiListsOf asks for the current page.
        const PageChoice chosen(drawing, page);
        return CountSymbols(drawing, WALK_CURRENT_PAGE | (walkFlags & kHiddenFlags));
    });
}

int32_t GetLayerSymbolCount(HDRAWING drawing, int32_t page, int32_t layer, uint32_t walkFlags)
{
    return ApiCall(0, [&] {
        const PageChoice chosenPage(drawing, page);
        const LayerChoice chosenLayer(drawing, layer);
        // WALK_HIDDEN_LAYERS is not taken over, so a hidden layer yields no list and counts 0 even
        // when the host passes that flag.
        return CountSymbols(drawing, WALK_CURRENT_LAYER | (walkFlags & WALK_HIDDEN_SYMBOLS));
    });
}

int32_t GetSymType(HDRAWING drawing, HSYMBOL handle, uint32_t* type)
{
    return ApiCall(0, [&] {
        const CSymbol* symbol = ApiSymbolOf(drawing, handle);
        if (!symbol || !type) return false;
        *type = symbol->GetType();
        return true;
    });
}

HSYMBOL SymbolFromID(HDRAWING drawing, uint32_t id)
{
    return ApiCall(HSYMBOL{}, [&]() -> HSYMBOL {
        // Finds visible symbols on visible layers only, unlike SymbolFromName, which passes the
        // hidden flags.
        return ApiHandle(FindByKey(drawing, IdOf, id, WALK_ALL_PAGES,
                                   [](const CSymbol& symbol) { return symbol.IsVisible(); }));
    });
}

HSYMBOL SymbolFromName(HDRAWING drawing, const char* name)
{
    return ApiCall(HSYMBOL{}, [&]() -> HSYMBOL {
        if (!name) return nullptr;
        std::string text;
        // Decides among symbols with the same hash. The text is kept outside so that its memory
        // serves all comparisons.
        const auto isCalledSo = [&](const CSymbol& symbol) {
            return symbol.GetProperties().GetText(PROPID_NAME, text) && text == name;
        };
        return ApiHandle(
            FindByKey(drawing, HashName, HashOf(name), WALK_ALL_PAGES | kHiddenFlags, isCalledSo));
    });
}
