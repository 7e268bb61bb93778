// Visibility, names, ids, named properties, and the words of text symbols.
#include "api/symbols/groups_around.h"
#include "api/symbols/symbol_walk.h"
#include "model/symbols/envelope_fit.h"
#include "model/symbols/text_object.h"

#include <cstring>
#include <string>

namespace
{

// The exports for names pass this on to those for properties, so names follow the same path and
// the same checks.
constexpr char kNameProperty[] = "Name";

// Null for a handle that isn't found and for symbols of any other type, even if they have a text
// object. The exports for text thus need a single test.
CTextObject* TextOf(HDRAWING drawing, HSYMBOL handle)
{
    const CSymbol* const symbol = ApiSymbolOf(drawing, handle);
    return symbol && symbol->GetType() == SYMTYPE_TEXT ? symbol->GetTextObject() : nullptr;
}

// "Name" in any case is the symbol's name.
bool FindProperty(const CSymbol& symbol, const char* property, std::string& text)
{
    return _stricmp(property, kNameProperty) == 0
               ? symbol.GetProperties().GetText(PROPID_NAME, text)
               : symbol.GetProperties().GetTextByName(property, text);
}

bool IsTooLong(const char* text) // a file would hold only its beginning
{
    // The terminating zero isn't counted, and a text of exactly kLongestPropertyText characters
    // still passes. Null is not too long, so SetProperty has to test its property for null itself.
    return text && std::strlen(text) > kLongestPropertyText;
}

} // namespace

int32_t GetSymbolVisibleFlag(HDRAWING drawing, HSYMBOL handle)
{
    return ApiCall(0, [&] {
        const CSymbol* symbol = ApiSymbolOf(drawing, handle);
        // A hidden symbol and an unknown handle both give 0.
        return symbol && symbol->IsVisible();
    });
}

int32_t SetSymbolVisibleFlag(HDRAWING drawing, HSYMBOL handle, int32_t visible)
{
    return ApiCall(0, [&] {
        CSymbol* symbol = ApiSymbolOf(drawing, handle);
        if (!symbol) return false;
        symbol->SetVisible(visible != 0);
        return true;
    });
}

int32_t SetAllSymbolVisibleFlags(HDRAWING drawing, int32_t visible)
{
    return ApiCall(0, [&] {
        if (!ApiDrawing(drawing)) return false;
        // Hidden symbols are asked for explicitly, since they are the ones that a call with a
        // nonzero flag has to reach. Other layers keep their state.
        ApiWalkDrawing(
            drawing,
            [&](CSymbol& symbol) {
                symbol.SetVisible(visible != 0);
                // The answer is false for each symbol so that the walk doesn't stop at the first
                // one.
                return false;
            },
            WALK_CURRENT_LAYER | WALK_HIDDEN_SYMBOLS);
        return true;
    });
}

int32_t GetProperty(HDRAWING drawing, HSYMBOL handle, const char* property, char* value,
                    int32_t size)
{
    return ApiCall(0, [&] {
        const CSymbol* symbol = ApiSymbolOf(drawing, handle);
        std::string text;
        if (!symbol || !property || !value) return false;
        const bool isThere = FindProperty(*symbol, property, text);
        // The copy is made before the result is looked at, so the buffer is written for a missing
        // property too. Only the return value tells that case from an empty text.
        lstrcpynA(value, text.c_str(), size);
        return isThere;
    });
}

int32_t GetPropertyLength(HDRAWING drawing, HSYMBOL handle, const char* property)
{
    return ApiCall(-1, [&] {
        const CSymbol* symbol = ApiSymbolOf(drawing, handle);
        std::string text;
        if (!symbol || !property || !FindProperty(*symbol, property, text)) return -1;
        // The terminating zero isn't included: for a value of 5 characters GetProperty needs a
        // size of 6. An empty value gives 0, a missing property -1.
        return int32_t(text.size());
    });
}

int32_t SetProperty(HDRAWING drawing, HSYMBOL handle, const char* property, const char* value)
{
    return ApiCall(0, [&] {
        CSymbol* symbol = ApiSymbolOf(drawing, handle);
        // Both lengths are checked before ChangeProperties is called, so a refused call leaves the
        // symbol untouched.
        if (!symbol || !property || IsTooLong(property) || IsTooLong(value)) return false;
        return std::strcmp(property, kNameProperty) == 0
                   ? symbol->ChangeProperties().SetText(PROPID_NAME, value)
                   : symbol->ChangeProperties().SetTextByName(property, value);
    });
}

int32_t GetSymbolName(HDRAWING drawing, HSYMBOL symbol, char* name, int32_t size)
{
    return GetProperty(drawing, symbol, kNameProperty, name, size);
}

int32_t GetSymbolNameLength(HDRAWING drawing, HSYMBOL symbol)
{
    return GetPropertyLength(drawing, symbol, kNameProperty);
}

int32_t SetSymbolName(HDRAWING drawing, HSYMBOL symbol, const char* name)
{
    return SetProperty(drawing, symbol, kNameProperty, name);
}

int32_t GetSymbolID(HDRAWING drawing, HSYMBOL handle, uint32_t* id)
{
    return ApiCall(0, [&] {
        // Once the pointer is known to be good, the id is cleared ahead of the lookup: each
        // failure below then leaves 0 and not an old value.
        if (!id) return false;
        *id = 0;
        const CSymbol* symbol = ApiSymbolOf(drawing, handle);
        std::string text;
        if (!symbol || !symbol->GetProperties().GetTextByName(kSymbolIdProperty, text) ||
            text.empty()) {
            // An empty text counts as no id, just like a missing property.
            return false;
        }
        *id = ApiSymbolIdOf(text);
        return true;
    });
}

int32_t SetSymbolID(HDRAWING drawing, HSYMBOL handle, uint32_t id)
{
    return ApiCall(0, [&] {
        CSymbol* symbol = ApiSymbolOf(drawing, handle);
        // Ids are written as signed numbers: 7 becomes "7", but 4294967295 becomes "-1".
        const std::string text = std::to_string(int32_t(id));
        return symbol && symbol->ChangeProperties().SetTextByName(kSymbolIdProperty, text.c_str());
    });
}

int32_t GetSymbolText(HDRAWING drawing, HSYMBOL symbol, char* text, int32_t size)
{
    // Emptied before anything can fail, so that the host finds a terminated string even then. The
    // size is tested because a buffer of size 0 has no room for the zero.
    if (text && size > 0) text[0] = 0;
    return ApiCall(0, [&] {
        const CTextObject* const object = TextOf(drawing, symbol);
        if (!object || !text) return false;
        lstrcpynA(text, object->GetText().c_str(), size);
        return true;
    });
}

int32_t GetSymbolTextLength(HDRAWING drawing, HSYMBOL symbol)
{
    return ApiCall(-1, [&] {
        const CTextObject* const object = TextOf(drawing, symbol);
        // 0 is the length of an empty text; -1 means that the handle has no text symbol.
        return object ? int32_t(object->GetText().size()) : -1;
    });
}

int32_t SetSymbolText(HDRAWING drawing, HSYMBOL handle, const char* text)
{
    return ApiCall(0, [&] {
        CTextObject* const object = TextOf(drawing, handle);
        if (!object) return false;
        // The handle can be used without a test here because TextOf has already found its symbol.
        CSymbol& symbol = *ApiSymbolFromHandle(handle);
        const DRAWINGVIEW* const view = ApiLookupView(drawing);
        const auto groups = view ? ApiGroupsAround(*view, symbol) : std::vector<CGroupSymbol*>();
        bool isSet = false;
        SymChangeInPlace(symbol, groups, [&] {
            // ApiLookChanges marks the groups around it and the symbols that show a shared or
            // linked text. A symbol whose text is its own isn't among them, so it is marked here.
            symbol.Changed();
            ApiLookChanges(drawing, symbol); // first: a linked frame leaves the others now
            // Null empties the text. The result is carried out of the lambda in isSet.
            isSet = object->SetText(text ? text : "");
        });
        return isSet;
    });
}
