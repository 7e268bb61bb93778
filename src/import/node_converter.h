// Objects of older drawings and metafiles as symbols.
#pragma once

#include "import/nodes/import_node.h"
#include "import/older_tables.h"
#include "model/shapes/shape.h"
#include "model/symbols/group_symbol.h"

class CNodeConverter
{
public:
    explicit CNodeConverter(const OLDERTABLES& tables);

    // With their styles and in their place, but without the name. The second is there when tiles
    // cover the fill; both are null when there is nothing to show.
    using SYMBOLS = std::array<CSymbolRef, 2>;
    SYMBOLS Convert(const IMPNODE& node);
    void ConvertAll(const std::vector<IMPNODE>& nodes, CSymbolList& list); // with their names
    static void Name(CSymbol& symbol, const IMPNODE& node);
    // One that stands among words. Texts may name it again; null: too often.
    CRefHandle<CGroupSymbol> ConvertForText(const IMPNODE& node, bool isRepeated);

    const bool measuresTexts; // to align them, not the symbols that they have become

private:
    CSymbolRef MakeSymbol(const IMPNODE& node);
    CSymbolRef MakeGroup(const IMPNODE& node);
    CSymbolRef MakeClippedGroup(const IMPNODE& node);
    CSymbolRef LayTiles(const IMPNODE& node, CSymbol& symbol);
    CSymbolRef MakePicture(const IMPNODE& node) const;
    CShapeRef MakeShape(const IMPNODE& node);
    CShapeRef MakeCurve(const IMPNODE& node, uint8_t mode, bool isClosed) const;
    CShapeRef MakeCompound(const IMPNODE& node);
    XFORMENTRY MakeTransform(const IMPNODE& node, CSymbol& symbol) const;

    const OLDERTABLES& tables;
    size_t repeatedBytes = 0;
};
