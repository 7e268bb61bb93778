/*
 * Turns the text of a symbol into curves. SymTextToSymbol has the text laid out in a measuring
 * context, which yields contours and style runs; JoinLetters then cuts the contours into letters
 * and puts these together. Runs and contours are tied by index alone: a run covers the contours
 * below its end that no earlier run covers. Text of one run ends as one shape that is styled last,
 * while several runs make a group whose letters are styled one by one.
 */
#include "model/conversion/text_to_symbol.h"

#include "engine/measuring_context.h"
#include "engine/render_context.h"
#include "model/paths/compound_shape.h"
#include "model/paths/poly_curve_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"
#include "model/symbols/text_object.h"

#include <algorithm>

namespace
{

using Contours = std::span<const SHAPEREC>;

// A single contour becomes a plain curve shape. Several, such as the outer and inner ring of an
// "o", become members of one compound shape, so that the letter stays one symbol with one style.
CSymbolRef MakeLetter(Contours contours)
{
    const auto makePath = [](const SHAPEREC& contour) -> CSymbolRef {
        return MakeRef<CShapeSymbol>(
            MakeRef<CPolyCurveShape>(CURVE_BEZIER, contour.points, contour.closed).Get());
    };
    if (contours.size() == 1) return makePath(contours.front());
    const auto compound = MakeRef<CCompoundShape>();
    const CSymbolRef letter = MakeRef<CShapeSymbol>(compound.Get());
    for (const SHAPEREC& contour : contours)
        compound->members.AddTail(makePath(contour).Get());
    return letter;
}

// Takes the first letter off the contours.
Contours TakeLetter(Contours& contours)
{
    // The first contour is taken whatever its groupStart says, so each call shortens the rest and
    // the caller's loop ends. The contours must not be empty. With groupStart 1, 0, 1 the first
    // call takes two and leaves one.
    size_t count = 1;
    while (count < contours.size() && contours[count].groupStart == 0)
        ++count;
    const Contours letter = contours.first(count);
    contours = contours.subspan(count);
    return letter;
}

CSymbolRef JoinLetters(const TEXTOUTLINES& text)
{
    const bool hasStyles = text.runs.size() > 1;
    CSymbolList letters;
    auto run = text.runs.begin();
    for (Contours left = text.contours.shapes; !left.empty();) {
        // The index of the letter's first contour: with 5 contours in all and 2 left it is 3. It
        // must be worked out before TakeLetter shortens what is left.
        const size_t first = text.contours.shapes.size() - left.size();
        // A loop, since runs without contours have to be passed too: with ends 0, 3, 3, 5 contour
        // 3 belongs to the last run.
        while (run != text.runs.end() && run->end <= first)
            ++run;
        const CSymbolRef letter = MakeLetter(TakeLetter(left));
        letters.AddTail(letter.Get());
        if (!hasStyles || run == text.runs.end()) continue;
        letter->SetFillStyle(run->fill.get(), 0);
        letter->SetLineStyle(run->line.get(), 0);
    }
    if (letters.GetCount() == 1) return letters.GetHead()->symbol;
    if (hasStyles) return MakeRef<CGroupSymbol>(letters);
    const auto compound = MakeRef<CCompoundShape>();
    const CSymbolRef joined = MakeRef<CShapeSymbol>(compound.Get());
    for (CSymbol& letter : letters)
        compound->members.AddTail(&letter);
    return joined;
}

} // namespace

CSymbolRef SymTextToSymbol(const CSymbol& symbol)
{
    CTextObject* const text = symbol.GetTextObject();
    if (!text) return {};
    // Letters in a frame come with their place on the page, others get that of the symbol.
    const bool isInFrame = text->GetFrameShape() && !text->IsOnPath();
    TEXTOUTLINES outlines;
    bool isDone = false;
    GreMeasure([&](CRenderContext& context) {
        // A text in a frame is measured under the symbol's transform, so that its contours are
        // already in place; for that reason the transform is not set again below.
        const TransformLevel level(context, isInFrame ? symbol.GetTransform() : XFORMENTRY());
        isDone = text->GetOutlines(context, outlines);
    });
    if (!isDone || outlines.contours.shapes.empty()) return {};
    const CSymbolRef letters = JoinLetters(outlines);
    const auto hasLetters = [](const TEXTOUTLINES::RUN& run) { return run.end > 0; };
    // Runs that end at 0 cover no contour, so their styles would show on no letter. The search
    // relies on a run that ends above 0 whenever there are contours.
    const TEXTOUTLINES::RUN& first = *std::ranges::find_if(outlines.runs, hasLetters);
    letters->SetLineStyle(first.line.get(), 0);
    letters->SetFillStyle(first.fill.get(), 0);
    if (!isInFrame) letters->SetTransform(symbol.GetTransform());
    return letters;
}
