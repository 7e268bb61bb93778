// A fill that repeats a small drawing, the tile: in rows, in columns, or only once.
#pragma once

#include "engine/styles/fill_style.h"
#include "model/symbols/owned_group.h"

#include <optional>

enum TILERECOLOR : uint16_t { TILE_RECOLOR_LINE = 1, TILE_RECOLOR_FILL = 2 };
enum TILELAYOUT : uint16_t { TILE_ROWS = 0, TILE_COLUMNS = 1, TILE_SINGLE = 2 };
enum TILEFLIP : uint16_t { // which tiles are mirrored
    TILEFLIP_NONE = 0,
    TILEFLIP_ALL = 1,
    TILEFLIP_CHECKER = 2,
    TILEFLIP_ALTERNATE = 3 // every other row or column
};
enum TILEMIRROR : uint16_t { TILE_MIRROR_Y = 1, TILE_MIRROR_X = 2 }; // the coordinate that turns

// Both stored forms hold it as it is. Sizes and distances are percentages of the tile's size.
struct TILEPLACING {
    uint16_t scaleX = 100, scaleY = 100;
    int16_t gapX = 0, gapY = 0;       // between neighbours
    int16_t stagger = 0;              // of a row against the one before, or of a column
    int16_t offsetX = 0, offsetY = 0; // of a single tile: percentages of the area
    ANGLE10 angle = 0;

    bool operator==(const TILEPLACING&) const = default;
};

struct TILESETTINGS {
    uint16_t recolor = TILE_RECOLOR_LINE | TILE_RECOLOR_FILL;
    uint16_t layout = TILE_SINGLE;
    TILEPLACING placing{};
    uint16_t rotatesEach = 1; // 0: the pattern turns as a whole
    uint16_t flip = TILEFLIP_NONE;
    uint16_t mirror = 0; // TILEMIRROR
    bool hasBackground = true;
    bool isInModelSpace = true; // else the tiles stay as they are when the object is transformed

    bool operator==(const TILESETTINGS&) const = default;
};

// How far a tile reaches out of its bounds, stretched like this.
struct TILEREACH {
    LINEARMATRIX stretch;
    int64_t beyond = 0;
};

class CTiledFill final : public CFillStyle, public TILESETTINGS
{
public:
    CTiledFill() : CFillStyle(FILL_TILED, FILLRULE_ALTERNATE) {}

    void SetTile(const CSymbolRef& symbol); // keeps a copy about the origin; null: no tile

    bool FillShapes(CRenderContext& context, const SHAPELIST& shapes,
                    const SHAPELIST& covered) override;
    std::unique_ptr<CFillStyle> Clone() const override;
    bool IsEqual(const CFillStyle& other) const override;
    void FillRect(CRenderContext& context, RECT& box, CLineStyle* line) override;
    const COLORVALUE& GetColor1() const override { return fillColor; }
    const COLORVALUE& GetColor2() const override { return backColor; }
    bool SetColor1(const COLORVALUE& value) override;
    bool SetColor2(const COLORVALUE& value) override;
    uint32_t GetDrawWeight() const override
    {
        return tile ? kElaborateFill + tile->GetDrawWeight() : 0;
    }

    bool ReadChunk(CChunkStream& stream) override; // behind the begin tag and the creator's code
    bool WriteChunk(CChunkStream& stream) const override;
    bool ReadRecord(CDocStream& stream) override; // inside the frame, behind the kind
    bool WriteRecord(CDocStream& stream) const override;

    COLORVALUE fillColor = GreBlack, backColor = GreWhite, lineColor = GreBlack;

private:
    void TakeTile(const CSymbolRef& read);
    void RecolorTile();
    const RECT& GetTileBounds();
    bool HasOtherLineColor() const; // than one for line and fill
    CTiledFill WithPaintedLine() const;

    OwnedGroup tile;
    std::optional<RECT> tileBounds; // found once
    std::optional<TILEREACH> reach; // when it was last drawn
};
