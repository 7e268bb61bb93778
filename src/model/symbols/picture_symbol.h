// An image on a page, within a box that the symbol's transform may turn and slant.
#pragma once

#include "model/contents/picture_handle.h"
#include "model/shapes/shape.h"
#include "model/symbols/symbol.h"

#include <array>
#include <optional>

class CPictureSymbol final : public CSymbol
{
public:
    CPictureSymbol() : CSymbol(SYMTYPE_PICTURE) {}
    // A part of the image fills the box.
    CPictureSymbol(CPictureHandle* picture, const PIXELBOX& part, const RECT& box,
                   uint32_t rop = SRCCOPY);
    CPictureSymbol(const CPictureSymbol& other); // shares the image

    void SetPictureHandle(CPictureHandle* other);
    CPictureHandle* GetPictureHandle() const { return picture.Get(); }
    void SetBoundaryRect(const RECT& box);
    // In the symbol's own coordinates. Sides that mirror the picture are swapped.
    RECT GetBoundaryBounds() const;

    CSymbolRef CloneSymbol() const override { return MakeRef<CPictureSymbol>(*this); }
    void CalcBounds(CRenderContext& context, RECT& out, int mode, uint32_t drawMask) override;
    bool DrawGeometry(CRenderContext& context, uint32_t drawMask) override;
    bool IsEqual(const CSymbol& other) const override; // whatever their images show
    uint32_t GetContentFlags() const override { return CONTENTFLAGS_PICTURE; }
    uint32_t GetDrawWeight() const override { return 5; } // as a rectangle that is filled

    CFillStyle* GetFillStyle() const override { return styles.fill.get(); }
    void SetFillStyle(const CFillStyle* fill, uint32_t mask) override
    {
        StoreStyle(styles.fill, fill, mask, STYLEMASK_FILL);
    }

    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) override;
    bool ReadRecord(CDocStream& stream, uint32_t remaining) override;
    bool WriteRecord(CDocStream& stream) override;

private:
    // Top left, bottom left, bottom right, top right; nothing without a boundary.
    std::optional<std::array<POINT, 4>> GetCorners() const;
    void SetBoundary(const RECT& box); // the bounds that were read stay valid
    bool DrawImage(CRenderContext& context) const;
    void DrawPlaceholder(CRenderContext& context) const;
    bool ReadPicture(CDocStream& stream);
    bool NeedsRendering(const CDocStream& stream) const;
    int32_t GetResolution() const; // to render it with

    CPictureHandleRef picture;
    PIXELBOX part{0, 0, 0, 0};
    uint32_t rop = SRCCOPY;
    STYLESET styles; // a fill
    CShapeRef boundary;
};
