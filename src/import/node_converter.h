// Objects of older drawings and metafiles as symbols.
#pragma once

#include "import/nodes/import_node.h"
#include "import/older_tables.h"
#include "model/shapes/shape.h"
#include "model/symbols/symbol.h"

class CNodeConverter
{
public:
    explicit CNodeConverter(const OLDERTABLES& tables) : tables(tables) {}

    // With its styles and in its place, but without its name. Null when there is nothing to show.
    CSymbolRef Convert(const IMPNODE& node);
    static void Name(CSymbol& symbol, const IMPNODE& node);

    bool HasLeftOut() const { return hasLeftOut; } // something that no symbol can show

private:
    CSymbolRef MakeSymbol(const IMPNODE& node);
    CSymbolRef MakeGroup(const IMPNODE& node);
    CSymbolRef MakePicture(const IMPNODE& node) const;
    CShapeRef MakeShape(const IMPNODE& node);
    CShapeRef MakeCurve(const IMPNODE& node, uint8_t mode, bool isClosed) const;
    CShapeRef MakeCompound(const IMPNODE& node);
    XFORMENTRY MakeTransform(const IMPNODE& node, CSymbol& symbol) const;

    const OLDERTABLES& tables;
    bool hasLeftOut = false;
};
