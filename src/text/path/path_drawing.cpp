// Draws a text letter by letter along its path. The engine has measured the letters.
#include "engine/render_context.h"
#include "text/host/font_metrics_cache.h"
#include "text/object/drawing_text.h"
#include "textengine/content/character_codes.h"

#include <algorithm>

namespace
{

struct PATHLETTERS {
    std::vector<TEGLYPH> glyphs;
    std::vector<int32_t> advances;
    std::vector<CTextStyle*> styles;

    void Add(CTextEngineHost& host, CTextStyle* style, uint16_t code, int32_t advance)
    {
        code = std::max<uint16_t>(TeDisplayCode(code), TE_CH_SPACE);
        if (code == TE_CH_SPACE && advance == 0) advance = host.GetCharWidth(style, TE_CH_SPACE);
        glyphs.push_back({code, advance, 0});
        advances.push_back(advance);
        styles.push_back(style);
    }
};

// Lines follow one another, with a space between them.
PATHLETTERS CollectLetters(CTextEngineHost& host, const TEBLOCK& block)
{
    PATHLETTERS letters;
    for (const TELINE* line = block.firstLine; line; line = line->next) {
        const TENODE& node = *line->node;
        const int32_t end = std::min(line->endCell, node.Length());
        size_t run = 0;
        CTextStyle* style = nullptr;
        for (int32_t i = line->firstCell; i < end; ++i) {
            while (run + 1 < node.runs.size() && node.runs[run + 1].position <= i)
                ++run;
            TESTYLE* const value = node.runs[run].value;
            style = static_cast<CTextStyle*>(value ? value : block.defaultStyle);
            const TECELL& cell = node.cells[size_t(i)];
            if (cell.code == TE_CH_MARKER) continue;
            if (!TeIsMarkCode(cell.code)) {
                letters.Add(host, style, cell.code, cell.width);
            } else if (!letters.advances.empty()) {
                const int64_t width =
                    cell.code == TE_CH_FIXEDSPACE
                        ? cell.width
                        : int64_t{cell.width} * style->format.GetFont().height / 1000;
                letters.advances.back() = GeoSaturate(letters.advances.back() + width);
            }
        }
        if (style && line->lastInParagraph && line->next) {
            letters.Add(host, style, TE_CH_SPACE, 0);
        }
    }
    return letters;
}

} // namespace

bool CDrawingText::DrawOnPath(TEXTDRAWING& drawing)
{
    const std::vector<POINT> outline = GetPathOutline();
    if (outline.empty()) return false;
    const TEXTPATHREC& path = frame->path;
    const PATHLETTERS letters = CollectLetters(*host, *frame->block);
    const std::vector<AFFINEMATRIX> places = PathTextPlace(
        outline, path.mode, path.startVertex == path.kNoVertex ? kNoPathStart : path.start,
        letters.advances);

    int32_t ascent = 0, descent = 0; // of the tallest letters
    for (size_t i = 0; i < places.size(); ++i) {
        if (i > 0 && letters.styles[i] == letters.styles[i - 1]) continue;
        const GRETEXTMETRIC metrics = TxtGetFontMetrics(letters.styles[i]->format.GetFont());
        ascent = std::max(ascent, metrics.ascent);
        descent = std::max(descent, metrics.descent);
    }
    const auto baselineOf = [&](const CTextStyle& style) -> int64_t { // below the path
        if (path.side == TEXTPATHREC::SIDE_BASELINE) return 0;
        if (path.IsBeside() && path.distance == 0) return path.IsAbove() ? -descent : ascent;
        const int64_t own = TxtGetFontMetrics(style.format.GetFont()).ascent;
        return own - own * path.GetLift() / 100;
    };

    TEGLYPHRUN run;
    run.block = frame->block;
    run.x = GeoSaturate(-int64_t{frame->rect.left});
    for (size_t i = 0; i < places.size() && drawing.goesOn; ++i) {
        const bool isSameStyle = i > 0 && letters.styles[i] == letters.styles[i - 1];
        if (!isSameStyle) {
            run.style = letters.styles[i];
            run.y = GeoSaturate(baselineOf(*letters.styles[i]) - frame->rect.top);
        }
        run.glyphs = {&letters.glyphs[i], 1};
        bool startsParagraph = false;
        const TransformLevel level(drawing.context, places[i]);
        host->DrawGlyphs(run, startsParagraph);
        if (isSameStyle && drawing.outlines) { // which go on with the letters before
            auto& runs = drawing.outlines->runs;
            runs.erase(runs.end() - 2);
        }
    }
    return true;
}
