// A list of symbols with all that they can have: styles, a transform, properties, attached symbols;
// in groups, clipped, and shared.
#pragma once

#include "engine/styles/solid_fill.h"
#include "engine/styles/solid_line.h"
#include "model/shapes/rect_shape.h"
#include "model/symbols/group_symbol.h"
#include "model/symbols/shape_symbol.h"

#include <gtest/gtest.h>

// Fills a list with three symbols and, in ExpectSamples, compares a list that was read back with
// it. The first is a plain rectangle, the second has styles, a transform, a property and an
// attached symbol, and the third is a group that holds the second once more and clips with the
// shape of the first. ExpectSamples finds them by their place in the list and in the group, so
// both functions have to change together.
inline void FillWithSamples(CSymbolList& list)
{
    const CSolidLine line(3, GreGreen);
    const CSolidFill fill(GreBlue);
    FONTREC font;
    font.height = 500;
    auto* const plain = new CShapeSymbol(new CRectShape);
    list.AddTail(plain);

    auto* const styled = new CShapeSymbol(new CRectShape);
    list.AddTail(styled);
    styled->SetLineStyle(&line, STYLEMASK_LINE);
    styled->SetFillStyle(&fill, 0);
    styled->SetFontRecord(&font, 0);
    styled->Rotate({100, 100}, 300);
    styled->SetVisible(false);
    styled->ChangeProperties().SetText(PROPID_NAME, "styled");
    styled->AddAttached(new CClipGroupSymbol({1, 2, 3, 4}));
    styled->Changed();

    auto* const group = new CGroupSymbol;
    list.AddTail(group);
    group->SetFillStyle(&fill, 0x30000000);
    // The same object as in the list, not a copy, so a file has to store it once and refer to it
    // the second time.
    group->children.AddTail(styled);
    group->children.AddTail(new CClipShapeSymbol(plain->GetShape(), {0, 0, 9, 9}));
    group->children.AddTail(new CClipShapeSymbol);
    group->GetBounds();
    group->GetGeometryBounds();
}

inline void ExpectSamples(const CSymbolList& read, const CSymbolList& samples)
{
    // The lines below follow the head, its neighbour and the tail without asking, so they need the
    // count to be right.
    ASSERT_EQ(read.GetCount(), 3u);
    const CSymbol& plain = *read.GetHead()->symbol;
    const CSymbol& styled = *read.GetHead()->next->symbol;
    const CSymbol& original = *samples.GetHead()->next->symbol;
    const auto& group = static_cast<CGroupSymbol&>(*read.GetTail()->symbol);
    EXPECT_TRUE(original.IsEqual(styled));
    EXPECT_TRUE(samples.GetTail()->symbol->IsEqual(group));
    EXPECT_FALSE(styled.IsVisible());
    std::string name;
    EXPECT_TRUE(styled.GetProperties().GetText(PROPID_NAME, name));
    EXPECT_EQ(name, "styled");
    EXPECT_EQ(styled.GetAttachedCount(), 1u);
    EXPECT_EQ(styled.GetFontRecord()->height, 500);
    EXPECT_EQ(styled.GetTransform().b, original.GetTransform().b);
    // Equal contents wouldn't do here: what was one object before has to be one object again, both
    // for this symbol and for the shape below.
    EXPECT_EQ(group.children.GetHead()->symbol.Get(), &styled);
    EXPECT_EQ(group.children.GetHead()->next->symbol->GetShape(), plain.GetShape());
}
