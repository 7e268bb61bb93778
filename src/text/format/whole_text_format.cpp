/*
 * Copies chosen fields from one paragraph, character or font record to another, and tells which
 * fields of two paragraph or font records differ. Each bit of a mask stands for one field or for a
 * few that go together, so what a comparison returns can serve as the mask of a copy. The form for
 * a whole text format changes a copy of the font in force by way of the form for fonts.
 */
#include "text/format/whole_text_format.h"

#include "text/format/run_style.h"

#include <algorithm>

namespace
{

// Only an upper limit: 300'000'000 becomes 250'000'000, while negative indents pass as they are.
constexpr int32_t kWidestIndent = 250'000'000;
// The value of TXT_CH_OBJECT_BESIDE, so HasObjectInText() is false for an object that is set here.
constexpr uint32_t kObjectFlags = 15;

} // namespace

void TxtCopyFields(PARAFORMATREC& to, const PARAFORMATREC& from, uint32_t fields)
{
    if (fields & PARAFIELD_RIGHT_INDENT) to.rightIndent = std::min(from.rightIndent, kWidestIndent);
    if (fields & PARAFIELD_LEFT_INDENT) to.leftIndent = std::min(from.leftIndent, kWidestIndent);
    if (fields & PARAFIELD_ALIGNMENT) to.alignment = from.alignment;
    if (fields & PARAFIELD_EXTRA) to.extra = from.extra;
    // Settled before the gap, which takes the line height when it is 0. With both bits and a new
    // height of 240, a gap of 0 becomes 240; with the gap's bit alone, it takes the height that
    // the paragraph already had.
    const int32_t lineHeight = fields & PARAFIELD_LINE_HEIGHT ? from.lineHeight : to.lineHeight;
    if (fields & PARAFIELD_GAP_BEFORE) {
        to.gapBefore = from.gapBefore != 0 ? from.gapBefore : lineHeight;
    }
    if (fields & PARAFIELD_GAP_AFTER) to.gapAfter = from.gapAfter;
    to.lineHeight = lineHeight;
    if (fields & PARAFIELD_OBJECT) { // a copy: the host may go on changing its own
        to.object = from.object ? RefAs<CGroupSymbol>(from.object->CloneSymbol()) : nullptr;
        // Without an object, place, gap and flags go to 0 and not to the defaults of the record.
        to.objectPlace = from.object ? from.objectPlace : 0;
        to.objectGap = from.object ? from.objectGap : 0;
        to.objectFlags = from.object ? kObjectFlags : 0;
    }
    if (fields & PARAFIELD_TABS) to.tabs = from.tabs;
    if (fields & PARAFIELD_FIRST_LINES) to.firstLines = from.firstLines;
    if (fields & PARAFIELD_FIRST_LINES_INDENT) to.firstLinesIndent = from.firstLinesIndent;
}

void TxtCopyFields(CHARFORMATREC& to, const CHARFORMATREC& from, uint32_t fields)
{
    if (fields & CHARFIELD_WORD_SPACE) to.wordSpace = from.wordSpace;
    if (fields & CHARFIELD_TRACKING) to.tracking = from.tracking;
    if (fields & CHARFIELD_TRACKING_KIND) to.trackingKind = from.trackingKind;
    if (fields & CHARFIELD_FONT) to.font = from.font;
    if (fields & CHARFIELD_FLAGS) to.flags = from.flags;
}

void TxtCopyFields(FONTREC& to, const FONTREC& from, uint32_t fields)
{
    if (fields & FONTFIELD_HEIGHT) to.height = from.height;
    if (fields & FONTFIELD_WIDTH) to.width = from.width;
    if (fields & FONTFIELD_WEIGHT) to.weight = from.weight;
    if (fields & FONTFIELD_ESCAPEMENT) to.escapement = from.escapement;
    uint16_t flags = 0;
    if (fields & FONTFIELD_ITALIC) flags |= FONT_ITALIC;
    if (fields & FONTFIELD_UNDERLINE) flags |= FONT_UNDERLINE;
    if (fields & FONTFIELD_STRIKEOUT) flags |= FONT_STRIKEOUT;
    if (fields & FONTFIELD_FACE) {
        flags |= FONT_VERTICAL;
        std::memcpy(to.face, from.face, sizeof to.face);
        to.technology = from.technology;
    }
    // Only the bits named in the mask change: asked for italic alone, an upright source clears
    // FONT_ITALIC and leaves FONT_UNDERLINE.
    to.flags = uint16_t((to.flags & ~flags) | (from.flags & flags));
    if (fields & FONTFIELD_CHARSET) to.charSet = from.charSet;
}

void TxtCopyFields(TEXTFORMAT& to, const FONTREC& from, uint32_t fields)
{
    // A copy, as GetFont() may give the system's font, which isn't this format's to change.
    FONTREC font = to.GetFont();
    TxtCopyFields(font, from, fields);
    to.styles.font = StyleCopy(&font);
    // The letter's own font takes the face at most; its height, weight and the rest stay.
    if (to.character.font) TxtCopyFields(*to.character.font, from, fields & FONTFIELD_FACE);
}

uint32_t TxtDifferingFields(const PARAFORMATREC& a, const PARAFORMATREC& b)
{
    uint32_t fields = 0;
    if (a.rightIndent != b.rightIndent) fields |= PARAFIELD_RIGHT_INDENT;
    if (a.leftIndent != b.leftIndent) fields |= PARAFIELD_LEFT_INDENT;
    if (a.alignment != b.alignment) fields |= PARAFIELD_ALIGNMENT;
    if (a.extra != b.extra) fields |= PARAFIELD_EXTRA;
    // Can still differ after a copy, as TxtCopyFields() puts the line height in place of 0.
    if (a.gapBefore != b.gapBefore) fields |= PARAFIELD_GAP_BEFORE;
    if (a.gapAfter != b.gapAfter) fields |= PARAFIELD_GAP_AFTER;
    if (a.lineHeight != b.lineHeight) fields |= PARAFIELD_LINE_HEIGHT;
    // Asks whether there are objects, not whether they are one: a copy gets a clone, so comparing
    // pointers would report a difference after it.
    if (bool(a.object) != bool(b.object) || a.objectPlace != b.objectPlace ||
        a.objectGap != b.objectGap || a.objectFlags != b.objectFlags) {
        fields |= PARAFIELD_OBJECT;
    }
    if (a.tabs != b.tabs) fields |= PARAFIELD_TABS;
    if (a.firstLines != b.firstLines) fields |= PARAFIELD_FIRST_LINES;
    if (a.firstLinesIndent != b.firstLinesIndent) fields |= PARAFIELD_FIRST_LINES_INDENT;
    return fields;
}

uint32_t TxtDifferingFields(const FONTREC& a, const FONTREC& b)
{
    const int flags = a.flags ^ b.flags;
    uint32_t fields = 0;
    if (a.height != b.height) fields |= FONTFIELD_HEIGHT;
    if (a.width != b.width) fields |= FONTFIELD_WIDTH;
    if (a.weight != b.weight) fields |= FONTFIELD_WEIGHT;
    if (a.escapement != b.escapement) fields |= FONTFIELD_ESCAPEMENT;
    if (flags & FONT_ITALIC) fields |= FONTFIELD_ITALIC;
    if (flags & FONT_UNDERLINE) fields |= FONTFIELD_UNDERLINE;
    if (flags & FONT_STRIKEOUT) fields |= FONTFIELD_STRIKEOUT;
    if (std::memcmp(a.face, b.face, sizeof a.face) != 0) fields |= FONTFIELD_FACE;
    if (a.charSet != b.charSet) fields |= FONTFIELD_CHARSET;
    return fields;
}
