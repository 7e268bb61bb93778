// The fonts used last stay at the front of a short list.
#include "text/host/font_metrics_cache.h"

#include "engine/dc_render_context.h"
#include "engine/engine_start.h"
#include "engine/text/text_output.h"

#include <algorithm>
#include <array>
#include <list>
#include <optional>
#include <unordered_map>

namespace
{

constexpr size_t kMostFonts = 10;
constexpr SIZE kNotMeasured{-1, -1};

class CFontMetricsCache
{
public:
    CFontMetricsCache() : screen("display", nullptr, nullptr, nullptr)
    {
        screen.outputFlags |= OUTPUT_DEVICE_SPACE; // a font's size is its size in pixels
    }

    GRETEXTMETRIC GetMetrics(const FONTREC& font)
    {
        ENTRY& entry = Find(font);
        if (!entry.metrics) {
            screen.SetFontRecord(font);
            GRETEXTMETRIC metrics;
            if (!GreGetTextMetrics(screen, metrics)) return metrics;
            entry.metrics = metrics;
        }
        return *entry.metrics;
    }

    SIZE GetExtent(uint16_t code, const FONTREC& font)
    {
        ENTRY& entry = Find(font);
        SIZE& extent = code < entry.letters.size()
                           ? entry.letters[code]
                           : entry.pairs.try_emplace(code, kNotMeasured).first->second;
        if (extent.cx == kNotMeasured.cx) {
            const char bytes[] = {char(code), char(code >> 8)};
            extent = Measure(std::span(bytes).first(code > 0xFF ? 2 : 1), font);
        }
        return extent;
    }

    SIZE Measure(std::span<const char> text, const FONTREC& font)
    {
        screen.SetFontRecord(font);
        return GreMeasureText(screen, text);
    }

private:
    struct ENTRY {
        ENTRY(const FONTREC& font, bool hasPairs) : font(font), hasPairs(hasPairs)
        {
            letters.fill(kNotMeasured);
        }

        FONTREC font;
        bool hasPairs; // in the code page, which tells what each byte stands for
        std::optional<GRETEXTMETRIC> metrics;
        std::array<SIZE, 256> letters;
        std::unordered_map<uint16_t, SIZE> pairs;
    };

    ENTRY& Find(const FONTREC& font)
    {
        const bool hasPairs = GetSystemMetrics(SM_DBCSENABLED) != 0; // hosts may change it
        const auto found = std::ranges::find_if(entries, [&](const ENTRY& entry) {
            return entry.font == font && entry.hasPairs == hasPairs;
        });
        if (found != entries.end()) {
            entries.splice(entries.begin(), entries, found);
        } else {
            if (entries.size() == kMostFonts) entries.pop_back();
            entries.emplace_front(font, hasPairs);
        }
        return entries.front();
    }

    const CGreStartCounter engine;
    CDCRenderContext screen;
    std::list<ENTRY> entries;
};

CFontMetricsCache& GetCache()
{
    static CFontMetricsCache cache;
    return cache;
}

} // namespace

void TxtOpenFontMetrics()
{
    GetCache();
}

GRETEXTMETRIC TxtGetFontMetrics(const FONTREC& font)
{
    return GetCache().GetMetrics(font);
}

SIZE TxtGetCharExtent(uint16_t code, const FONTREC& font)
{
    return GetCache().GetExtent(code, font);
}

SIZE TxtGetTextExtent(std::span<const char> text, const FONTREC& font)
{
    return GetCache().Measure(text, font);
}

bool TxtIsFontDbcs(const FONTREC& font)
{
    return TxtIsDbcsCharset(TxtGetFontMetrics(font).charSet);
}
