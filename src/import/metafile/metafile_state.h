// What a metafile draws with. A device context keeps its mapping, colours and current position.
// Pens, brushes and fonts are never made: only their records are kept, and what the clip shows.
#pragma once

#include "engine/dc_render_context.h"
#include "import/metafile/metafile_clip.h"
#include "platform/metafile/letter_widths.h"
#include "raster/raster.h"

#include <variant>

struct METAFILETOOLS {
    LOGPEN pen;
    LOGBRUSH brush; // of a pattern its colour from afar, and its place in the table
    int32_t font;   // its place in the table
    CMetafileClip clip{};
};

class CMetafileState
{
public:
    // The picture's extents fill so many device units until it sets a window of its own. Clips
    // along its edges end that far behind them.
    CMetafileState(std::span<const uint8_t> records, SIZE extents, SIZE units, uint16_t objectLimit,
                   std::vector<LOGFONTA>& fonts, int32_t edge);

    bool Change(const MetafileRecord& record); // whether it is a record that draws nothing

    HDC GetDC() const { return dc.get(); }
    const METAFILETOOLS& GetTools() const { return tools; }
    const LOGFONTA& GetFont() const { return fonts[size_t(tools.font)]; }
    const CRaster& GetPattern(const LOGBRUSH& brush) const { return patterns[brush.lbHatch]; }
    void MapPoints(std::span<POINT> points) const
    {
        LPtoDP(dc.get(), points.data(), int(points.size()));
    }
    SIZE MapSize(SIZE size) const; // never below 0
    int32_t MapWidth(int32_t width) const
    {
        return width < 0 ? -MapSize({width, 0}).cx : MapSize({width, 0}).cx;
    }
    RECT MapBox(const MetafileRecord::Arguments& corners) const;
    // One as devices had them, with its rows from that word on. No image: it can't be one.
    CRaster ReadBitmap(const MetafileRecord& record, size_t first, size_t firstRow) const;

private:
    struct UNUSABLE { // a palette, or what a damaged record left
    };
    struct FONTPLACE {
        int32_t index;
    };
    using OBJECT = std::variant<std::monostate, UNUSABLE, LOGPEN, LOGBRUSH, FONTPLACE>;

    FONTPLACE AddFont(LOGFONTA font);
    LOGBRUSH AddPattern(CRaster&& pattern);
    OBJECT ReadObject(const MetafileRecord& record);
    void CreateObject(const MetafileRecord& record);
    void SelectObjectIn(size_t slot);
    void ForgetObject(size_t slot);
    bool ChangeViewport(const MetafileRecord& record);
    RECT KeepEdges(RECT clip) const;
    void Save();
    void Restore(int level);

    const UNIQUEDC dc;
    const SIZE extents, units;
    const int32_t edge;
    std::vector<LOGFONTA>& fonts;
    std::vector<CRaster> patterns;
    METAFILETOOLS tools;
    std::vector<METAFILETOOLS> saved; // with each saved state of the context
    LetterWidths letterWidths;
    ObjectSlots slots;
    std::vector<OBJECT> objects; // by slot
};
