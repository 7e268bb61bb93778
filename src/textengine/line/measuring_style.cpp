#include "textengine/line/measuring_style.h"

#include "textengine/arithmetic.h"
#include "textengine/content/character_codes.h"
#include "textengine/engine_instance.h"

#include <algorithm>

namespace
{

// What letters may cover around their place on the baseline. Heights are thousandths of the font
// size, but never nothing; what lies along the line is taken as it is.
void MeasureFontBox(TEMEASURING& measuring)
{
    const auto& [left, top, right, bottom] = measuring.format.fontBox;
    const int64_t em = std::max<int64_t>((int64_t(measuring.format.fontSize) + 500) / 1000, 1);
    if (measuring.mode.IsVertical()) {
        measuring.left = TeSaturate(-int64_t(top));
        measuring.right = bottom;
        measuring.top = TeSaturate(-right * em);
        measuring.bottom = TeSaturate(-left * em);
    } else {
        measuring.left = left;
        measuring.right = right;
        measuring.top = TeSaturate(-top * em);
        measuring.bottom = TeSaturate(-bottom * em);
    }
}

} // namespace

bool TeSetMeasuringStyle(TEINSTANCE& te, TESTYLE* style)
{
    TEMEASURING& measuring = te.measuring;
    if (!style) style = measuring.defaultStyle;
    if (!style) return false;
    if (style == measuring.style) return true;

    measuring.style = nullptr; // should the host throw
    measuring.format = te.host.GetStyleFormat(style);
    measuring.hyphenWidth = te.host.GetCharWidth(style, TE_CH_MINUS);
    measuring.widths.fill(TE_START);
    MeasureFontBox(measuring);
    measuring.style = style;
    return true;
}

void TeForgetStyle(TEINSTANCE& te, const TESTYLE* style)
{
    if (te.measuring.style == style) te.measuring.style = nullptr;
}

void TeSetOrientation(TEINSTANCE& te, const TEBLOCK& block)
{
    te.measuring.mode = block.mode;
    te.measuring.defaultStyle = block.defaultStyle;
    te.measuring.style = nullptr;
    te.host.SetOrientation(block.mode);
}

TESTYLEFORMAT TeStyleFormat(TEINSTANCE& te, TESTYLE* style)
{
    if (!style) style = te.measuring.defaultStyle;
    if (!style) return {};
    return style == te.measuring.style ? te.measuring.format : te.host.GetStyleFormat(style);
}
