#include "textengine/line/measuring_style.h"

#include "textengine/arithmetic.h"
#include "textengine/content/character_codes.h"
#include "textengine/engine_instance.h"

namespace
{

// What letters may cover around their place on the baseline. Heights are thousandths of the font
// size, rounded to whole thousands unless that leaves nothing; what lies along the line is taken as
// it is.
void MeasureFontBox(TEMEASURING& measuring)
{
    const auto& [left, top, right, bottom] = measuring.format.fontBox;
    const int64_t fontSize = measuring.format.fontSize, em = (fontSize + 500) / 1000;
    const auto up = [&](int64_t height) {
        return TeSaturate(-(em != 0 ? height * em : height * fontSize / 1000));
    };
    if (measuring.mode.IsVertical()) {
        measuring.left = TeSaturate(-int64_t(top));
        measuring.right = bottom;
        measuring.top = up(right);
        measuring.bottom = up(left);
    } else {
        measuring.left = left;
        measuring.right = right;
        measuring.top = up(top);
        measuring.bottom = up(bottom);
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
