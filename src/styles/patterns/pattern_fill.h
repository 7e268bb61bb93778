// An image in tiles.
#pragma once

#include "engine/styles/fill_style.h"
#include "raster/raster.h"

// Holds an image with its scale and two switches, and offers them as a fill style that can be
// drawn, compared, copied and stored. Drawing runs from FillShapes through DrawTiles to
// GetTileSize and changes none of the fields, while the read methods replace them. The colour
// methods work on the image's own palette.
class CPatternFill final : public CFillStyle
{
public:
    // Every argument has a default, so a pattern can be made empty and then filled by ReadChunk or
    // ReadRecord. The parameter hides the member of the same name, so the move takes the argument.
    explicit CPatternFill(CRaster image = {}, uint32_t scale = 100, bool scalesWithSymbol = false,
                          bool mayBeBrush = false)
        : CFillStyle(FILL_PATTERN, FILLRULE_ALTERNATE), image(std::move(image)), scale(scale),
          scalesWithSymbol(scalesWithSymbol), mayBeBrush(mayBeBrush)
    {
    }

    bool FillShapes(CRenderContext& context, const SHAPELIST& shapes,
                    const SHAPELIST& covered) override;
    std::unique_ptr<CFillStyle> Clone() const override;
    bool IsEqual(const CFillStyle& other) const override;
    const CRaster* GetDevicePattern() const override;
    // The two colours of a one-bit image.
    const COLORVALUE& GetColor1() const override
    {
        // Images without exactly two colours, and frames, answer with black here and white below.
        return HasColors() ? image.palette[0] : GreBlack;
    }
    const COLORVALUE& GetColor2() const override
    {
        return HasColors() ? image.palette[1] : GreWhite;
    }
    bool SetColor1(const COLORVALUE& value) override { return SetColor(0, value); }
    bool SetColor2(const COLORVALUE& value) override { return SetColor(1, value); }
    uint32_t GetDrawWeight() const override { return kElaborateFill; }
    uint32_t GetChunkSize() const override;
    bool ReadChunk(CChunkStream& stream) override;
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override;

    CRaster image;
    uint32_t scale;        // percent of the image's natural size; 0: 96
    bool scalesWithSymbol; // the tiles follow the symbol's own transform
    bool mayBeBrush;       // of the device

private:
    // SetColor and both getters index the palette only after this test.
    bool HasColors() const { return image.kind != RASTER_FRAME && image.palette.size() == 2; }
    bool SetColor(size_t place, const COLORVALUE& value);
    bool DrawTiles(CRenderContext& context, const RECT& box) const;
    SIZE GetTileSize(const CRenderContext& context) const; // in pixels
    bool WriteRecordBody(CDocStream& stream) const override;
};
