// Solids made from the flat symbols of a drawing: a shape or a text that is drawn out into depth,
// or a shape that is turned about an axis. They are made when they are first seen.
#pragma once

#include "model/symbols/symbol.h"
#include "scene3d/model/shape_node.h"

class CS3dSymbolSolid : public CS3dShapeNode
{
public:
    uint32_t GetDrawWeight() const override;
    bool GetLocalBounds(S3DBOUNDS& bounds, S3DBUDGET& budget) override;

    void SetSymbol(CSymbol* other)
    {
        symbol.Assign(other);
        isBuilt = false;
    }

protected:
    CS3dSymbolSolid() : CS3dShapeNode(1) {}
    CS3dSymbolSolid(const CS3dSymbolSolid&) = default; // shares symbol and geometry

    bool Render(S3DRENDERSTATE& state) override;
    virtual bool Build() = 0; // false: the symbol has no outline

    bool ReadSymbol(CS3dArchive& archive);
    bool WriteSymbol(CS3dArchive& archive);

    CSymbolRef symbol;
    bool isBuilt = false;
};

class CS3dSymbolExtrusion final : public CS3dSymbolSolid
{
public:
    CObjectRef Clone() override { return MakeRef<CS3dSymbolExtrusion>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_SYMBOL_EXTRUSION; }

    struct FORM {
        int32_t depth = 1;
        double taperX = 1, taperY = 1; // the size of the back
        double shearX = 0, shearY = 0; // and its place
    };
    void SetForm(const FORM& other)
    {
        form = other;
        isBuilt = false;
    }

private:
    bool Build() override;

    FORM form;
};

enum S3DAXIS : int32_t { // which side of the outline lies on the axis
    S3DAXIS_BOTTOM = 0,
    S3DAXIS_LEFT = 1,
    S3DAXIS_RIGHT = 2,
    S3DAXIS_TOP = 3
};

class CS3dSymbolRevolution final : public CS3dSymbolSolid
{
public:
    CObjectRef Clone() override { return MakeRef<CS3dSymbolRevolution>(*this); }
    bool Read(CS3dArchive& archive) override;
    bool Write(CS3dArchive& archive) override;
    uint32_t GetTypeId() const override { return S3DKIND_SYMBOL_REVOLUTION; }

    void SetAxis(S3DAXIS side, int32_t offset)
    {
        axis = side;
        axisOffset = offset;
        isBuilt = false;
    }

private:
    bool Build() override;

    int32_t axis = S3DAXIS_LEFT; // whatever a file says
    int32_t axisOffset = 0;
    int32_t carried = 0; // this and the sweep are kept for files
    int32_t sweep = 360;
};
