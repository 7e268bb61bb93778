// How wide the letters of a metafile's fonts are. Programs mean different things by a font's width:
// the average letter, or a stretch, which is none where it is as large as the font's height. And
// letters without a width keep their own one, even where their picture is resized out of
// proportion. Texts that tell the places of their letters show what fits.
#pragma once

#include "platform/metafile/record_arguments.h"

#include <cmath>
#include <map>
#include <numeric>

class LetterWidths
{
public:
    // All records of a metafile, which must outlive this, and the objects that it has at once.
    LetterWidths(std::span<const uint8_t> records, uint16_t objectLimit)
        : records(records), objectLimit(objectLimit)
    {
    }

    // The font that a record makes. Proportion: how wide a unit is shown against its height.
    LOGFONTA ReadFont(const MetafileRecord& record, double proportion);

private:
    struct FONT {
        LOGFONTA font{};
        RecordedText text{}; // the longest that tells places
    };
    struct MEASURES {
        double em = 0, average = 0, text = 0; // of letters with the font's own width
    };

    static MEASURES Measure(LOGFONTA font, std::span<const char> letters);
    void CollectTexts();

    const std::span<const uint8_t> records;
    const uint16_t objectLimit;
    std::map<const METARECORD*, FONT> fonts; // by the record that makes them
    const FONT* longest = nullptr;           // text of a font with a width
};

inline LOGFONTA LetterWidths::ReadFont(const MetafileRecord& record, double proportion)
{
    constexpr double kAlike = 0.05; // stretches
    LOGFONTA font = ReadFontRecord(record);
    const bool isNatural = record.Word(1) == 0; // its width may be known all the same
    if (isNatural && (font.lfWidth != 0 || std::abs(proportion - 1) < kAlike)) return font;
    if (fonts.empty()) CollectTexts();
    const FONT* shown = &fonts[record.Raw()];
    if (shown->text.letters.empty() && !isNatural) shown = longest;
    if (!shown || shown->text.letters.empty()) return font;

    // Behind the last letter there may be any room.
    const size_t last = std::max<size_t>(shown->text.letters.size() - 1, 1);
    const MEASURES measures = Measure(shown->font, shown->text.letters.first(last));
    const auto& advances = shown->text.advances;
    const double told = std::accumulate(advances.begin(), advances.begin() + ptrdiff_t(last), 0.0);
    const auto fitsBetter = [&](double scale, double other) {
        const double places = told / measures.text;
        return std::abs(std::log(places / scale)) < std::abs(std::log(places / other));
    };
    if (!(told > 0 && measures.text > 0)) return font;
    if (isNatural) {
        if (fitsBetter(1, 1 / proportion)) font.lfWidth = int(measures.average);
    } else if (fitsBetter(shown->font.lfWidth / measures.em,
                          shown->font.lfWidth / measures.average)) {
        const MEASURES own = Measure(font, {});
        const double stretch = font.lfWidth / own.em;
        font.lfWidth =
            int(std::lround(own.average * (std::abs(stretch - 1) < kAlike ? 1 : stretch)));
    }
    return font;
}

inline LetterWidths::MEASURES LetterWidths::Measure(LOGFONTA font, std::span<const char> letters)
{
    font.lfWidth = font.lfEscapement = font.lfOrientation = 0;
    const HDC dc = CreateCompatibleDC(nullptr);
    const HFONT made = CreateFontIndirectA(&font);
    SelectObject(dc, made);
    TEXTMETRICA metrics{};
    SIZE size{0, 0};
    GetTextMetricsA(dc, &metrics);
    GetTextExtentPointA(dc, letters.data(), int(letters.size()), &size);
    DeleteDC(dc);
    DeleteObject(made);
    return {double(metrics.tmHeight) - metrics.tmInternalLeading, double(metrics.tmAveCharWidth),
            double(size.cx)};
}

inline void LetterWidths::CollectTexts()
{
    struct OBJECT {
        bool isThere = false;
        FONT* font = nullptr; // null: of another kind
    };
    ObjectSlots slots(objectLimit);
    std::vector<OBJECT> objects;
    std::vector<FONT*> saved;
    FONT* selected = nullptr;
    std::span<const uint8_t> rest = records;
    while (const std::optional<MetafileRecord> record = MetafileRecord::Take(rest)) {
        const uint16_t function = record->Function();
        const uint32_t slot = record->Unsigned(0);
        if (function == META_EOF) break;
        if (TakesSlot(function) && slots.HasFree()) {
            const uint16_t taken = slots.Take();
            if (taken >= objects.size()) objects.resize(taken + size_t{1});
            const bool isFont = function == META_CREATEFONTINDIRECT;
            objects[taken] = {true, isFont ? &fonts[record->Raw()] : nullptr};
            if (isFont) objects[taken].font->font = ReadFontRecord(*record);
        } else if (function == META_SELECTOBJECT && slot < objects.size()) {
            if (objects[slot].font) selected = objects[slot].font;
        } else if (function == META_DELETEOBJECT && slot < objects.size()) {
            if (std::exchange(objects[slot], {}).isThere) slots.Release(uint16_t(slot));
        } else if (function == META_SAVEDC && saved.size() < kMostSavedStates) {
            saved.push_back(selected);
        } else if (function == META_RESTOREDC) {
            const int level = record->Word(0), count = int(saved.size());
            const int index = level < 0 ? count + level : level - 1;
            if (index < 0 || index >= count) continue;
            selected = saved[size_t(index)];
            saved.resize(size_t(index));
        } else if (function == META_EXTTEXTOUT && selected) {
            std::optional<RecordedText> text = ReadTextRecord(*record);
            if (!text || text->advances.empty()) continue;
            const size_t length = text->letters.size();
            if (length > selected->text.letters.size()) selected->text = std::move(*text);
            const bool isLongest = !longest || length > longest->text.letters.size();
            if (selected->font.lfWidth != 0 && isLongest) longest = selected;
        }
    }
}
