// A text of a million characters in 10,000 paragraphs, broken into lines of one width, and a letter
// typed in its middle. Beside the text engine Pango does the same, in the same font without
// kerning; the counter tells that both make about as many lines. Run with
// --benchmark_repetitions=5 and compare the medians.
#include "cairo_page.h"
#include "pango_text.h"
#include "platform/platform.h"
#include "textengine/text_engine.h"

#include <array>
#include <benchmark/benchmark.h>

namespace
{

constexpr int kParagraphs = 10'000, kLetters = 100; // in each of them
constexpr int32_t kFontSize = 1000, kLineWidth = 30'000;

std::string Paragraph(std::minstd_rand& random)
{
    return RandomWords(random, kLetters - 1);
}

std::string WholeText()
{
    std::minstd_rand random(1);
    std::string text = Paragraph(random);
    for (int i = 1; i < kParagraphs; ++i)
        text += '\x12' + Paragraph(random);
    return text;
}

// Answers with the widths of the layer's font.
class CMeasuredHost : public CTextHost
{
public:
    TESTYLE style;

    CMeasuredHost()
    {
        const HDC dc = CreateCompatibleDC(nullptr);
        const HFONT font = CreateFontA(-kFontSize, 0, 0, 0, FW_NORMAL, 0, 0, 0, ANSI_CHARSET, 0, 0,
                                       0, 0, kTextFace);
        SelectObject(dc, font);
        for (int code = 0; code < 256; ++code) {
            const char letter = char(code);
            SIZE size{};
            GetTextExtentPointA(dc, &letter, 1, &size);
            widths[size_t(code)] = size.cx;
        }
        DeleteDC(dc);
        DeleteObject(font);
    }

    TESTYLEFORMAT GetStyleFormat(TESTYLE*) override
    {
        TESTYLEFORMAT format;
        format.fontSize = kFontSize;
        format.lineHeight = format.gapBefore = 1150;
        format.minWordSpace = format.wordSpace = format.maxWordSpace = widths[' '];
        return format;
    }
    int32_t GetCharWidth(TESTYLE*, uint16_t code) override { return widths[code & 0xFF]; }

private:
    std::array<int32_t, 256> widths{};
};

class CEngineText
{
public:
    explicit CEngineText(CMeasuredHost& host) : te(TeCreate(host))
    {
        TeCreateBlock(*te, nullptr, block, kLineWidth, 0);
        TeSetHeightFollowsText(*te, block, damage);
        TeAppendContent(*te, block, {WholeText(), {{0, &host.style}}}, damage);
    }

    TEINSTANCEPTR te;
    TEBLOCK* block = nullptr;
    TEDAMAGES damage;
};

void LayOutWithEngine(benchmark::State& state)
{
    CMeasuredHost host;
    for (auto _ : state) {
        const CEngineText text(host);
        state.counters["lines"] = double(text.block->lines.Count());
    }
}

void TypeWithEngine(benchmark::State& state)
{
    CMeasuredHost host;
    CEngineText text(host);
    TESELECTION* selection;
    TeSelectNode(*text.te, text.block->content, kParagraphs / 2, selection);
    TeMoveCaret(*text.te, selection, 14); // to the paragraph's start
    TEEDITCMD commands[2];
    for (auto _ : state) {
        commands[0] = commands[1] = {};
        commands[0].code = 'x';
        commands[1].code = 6; // and a backspace
        for (TEEDITCMD& command : commands) {
            TeApplyEdit(*text.te, selection, {&command, 1}, text.damage);
        }
    }
}

void LayOutWithPango(benchmark::State& state)
{
    const CCairoPage cairo(1, 1);
    CPangoText pango(cairo, kFontSize, kLineWidth);
    for (auto _ : state) {
        std::minstd_rand random(1);
        int lines = 0;
        for (int i = 0; i < kParagraphs; ++i)
            lines += pango.LayOut(Paragraph(random));
        state.counters["lines"] = lines;
    }
}

// Pango lays out whole texts only, so an editor keeps one for each paragraph.
void TypeWithPango(benchmark::State& state)
{
    const CCairoPage cairo(1, 1);
    CPangoText pango(cairo, kFontSize, kLineWidth);
    std::minstd_rand random(1);
    const std::string text = Paragraph(random), longer = 'x' + text;
    for (auto _ : state) {
        pango.LayOut(longer);
        pango.LayOut(text);
    }
}

BENCHMARK(LayOutWithEngine)->Unit(benchmark::kMillisecond);
BENCHMARK(LayOutWithPango)->Unit(benchmark::kMillisecond);
BENCHMARK(TypeWithEngine)->Unit(benchmark::kMicrosecond);
BENCHMARK(TypeWithPango)->Unit(benchmark::kMicrosecond);

} // namespace
