// The words of each entry stand in a row of small records, which also change their look:
//
//   u8 what, i16 length, so many bytes
#include "import/texts/text_runs.h"

#include "engine/engine_start.h"
#include "engine/styles/solid_fill.h"
#include "geometry/points/rectangles.h"
#include "import/texts/font_aliases.h"
#include "import/texts/text_nodes.h"
#include "text/host/font_metrics_cache.h"

#include <algorithm>

namespace
{

enum RUNCODE : uint8_t {
    RUN_FONT = 1,
    RUN_PARAGRAPH_END = 3,
    RUN_WORDS = 4, // 12 bytes, i16 number of letters, the letters
    RUN_COLOR = 6,
    RUN_BACKGROUND = 7,
    RUN_FIRST_FONT = 8, // that of the block, as the next two
    RUN_FIRST_COLOR = 9,
    RUN_FIRST_BACKGROUND = 10,
    RUN_OBJECT = 12,  // i16 its number, u8 place at 4, i16 x at 5
    RUN_SPACING = 16, // i16 tracking, i16 word space
    RUN_FIRST_SPACING = 17
};

constexpr uint8_t kFramed = 1; // a flag of the node
// A bit above the 24 of the colour, so that one value holds both the colour and whether it is to
// be painted.
constexpr uint32_t kNoBackground = 1 << 24;
constexpr char kLineEnd = '\r';

// Where the first line of an entry lies that stands free, or else the others.
int32_t GetStart(const NODETEXTBLOCK& block, const NODETEXTENTRY& entry)
{
    return block.flags & NODETEXTBLOCK::FREE_LINES ? entry.firstLine : entry.start;
}

// Plays the records of a block in order and cuts its words into pieces of one look. Font, colours
// and spacing are state that goes on from one entry to the next until another record changes it;
// the paragraph is made anew for each entry. AddPiece freezes the state into a piece, so a change
// of look only affects the pieces after it. Read moves the pieces out, so a reader serves for one
// reading.
class CRunReader
{
public:
    CRunReader(const IMPNODE& node, const OLDERTABLES& tables, CNodeConverter& converter)
        : node(node), block(*node.block), tables(tables), converter(converter),
          box(ImpGetBlockBox(node, tables, false)), isPlaced(block.objects.size())
    {
        SelectFont(block.font);
        // SelectFont has set this, but no run has chosen the font. The first words without a font
        // run therefore select the block's font again, which also drops a spacing that was set
        // before them.
        hasChosenFont = false;
    }

    std::vector<BLOCKPIECE> Read()
    {
        for (const NODETEXTENTRY& entry : block.entries) {
            // Objects later in the entry can still raise paragraph.gapAfter after earlier pieces
            // have copied it, so the pieces from here on get the final value below.
            const size_t first = pieces.size();
            ReadEntry(entry);
            // The member is emptied before the call. Otherwise AddPiece would take the object for
            // a mark beside a paragraph instead of a letter.
            if (object) AddObject(entry, std::exchange(object, {})); // it came before no words
            // Words before a high object need its room below them, too.
            for (size_t i = first; i < pieces.size(); ++i)
                pieces[i].format.paragraph.gapAfter = paragraph.gapAfter;
        }
        return std::move(pieces);
    }

private:
    void ReadEntry(const NODETEXTENTRY& entry)
    {
        constexpr size_t kHeadSize = 3;
        const std::vector<uint8_t>& bytes = entry.runs.bytes;
        started = nullptr;
        for (size_t at = 0; at < bytes.size();) {
            const int length = entry.runs.Short(at + 1);
            // A negative length ends the entry, as the next record can't be found from it. With
            // any other length the loop goes on by at least the three bytes of the head.
            if (length < 0) return;
            const size_t begin = std::min(at + kHeadSize, bytes.size());
            // The body is cut where the bytes end, but the step to the next record uses the full
            // length, so a record that is cut short is the last. One at 0 with a length of 4 has
            // its body at 3 to 6, and the next begins at 7.
            const size_t end = std::min(begin + size_t(length), bytes.size());
            const RecordBody body{
                {bytes.begin() + ptrdiff_t(begin), bytes.begin() + ptrdiff_t(end)}};
            Apply(entry, entry.runs.Byte(at), body);
            at = begin + size_t(length);
        }
    }

    // Records that are too short for their values, and codes without a case, change nothing.
    void Apply(const NODETEXTENTRY& entry, uint8_t code, const RecordBody& body)
    {
        constexpr size_t kWordsHead = 14, kObjectSize = 9, kValueSize = 4;
        const size_t size = body.bytes.size();
        switch (code) {
        case RUN_FONT:
            if (size >= NODEFONT::kSize) SelectFont(NODEFONT::Read(body, 0));
            break;
        case RUN_FIRST_FONT:
            SelectFont(block.font);
            break;
        case RUN_PARAGRAPH_END:
            AddPiece(entry, {kLineEnd});
            break;
        case RUN_WORDS: {
            if (size < kWordsHead) break;
            if (!hasChosenFont) SelectFont(block.font); // which takes back the spacing
            // A negative count gives no letters, and one that is too large is cut to the body: 20
            // bytes with a count of 10 hold only 6 letters after the head of 14.
            const auto count = size_t(std::max<int>(body.Short(12), 0));
            const auto* const letters =
                reinterpret_cast<const char*>(body.bytes.data()) + kWordsHead;
            AddPiece(entry, MakePrintable({letters, std::min(count, size - kWordsHead)}));
            break;
        }
        case RUN_COLOR:
            if (size >= kValueSize) color = body.Long(0);
            break;
        case RUN_FIRST_COLOR:
            color = node.lineColor;
            break;
        case RUN_BACKGROUND:
            // Replaces the whole value, so the mark for no background goes unless the record sets
            // it itself.
            if (size >= kValueSize) background = body.Long(0);
            break;
        case RUN_FIRST_BACKGROUND:
            background = node.secondColor | kNoBackground;
            break;
        case RUN_OBJECT:
            if (size >= kObjectSize) PlaceObject(entry, body);
            break;
        case RUN_SPACING:
            if (size >= kValueSize) {
                tracking = body.Short(0);
                wordSpace = body.Short(2);
            }
            break;
        case RUN_FIRST_SPACING:
            UseFirstSpacing();
            break;
        }
    }

    void UseFirstSpacing()
    {
        tracking = block.tracking;
        wordSpace = block.wordSpace;
    }

    // Letters have whole points.
    void SelectFont(const NODEFONT& chosen)
    {
        // Rounds the height to the nearest point, with the units of an inch in hundredths to keep
        // their fraction. At 576 units to the inch, a height of 100 is 12.5 points and becomes 13.
        // The sign of the height is dropped.
        constexpr int64_t kPoints = 72;
        const int64_t unitsPerInch = GeoRound(100 * kUnitsPerInch / tables.scale); // hundredths
        const int64_t height = std::abs(int{chosen.height});
        const int64_t points = (height * 100 * kPoints + unitsPerInch / 2) / unitsPerInch;
        const std::optional<IMPORTEDFONT> made =
            ImpMakeFontRecord(tables, chosen.font, GeoSaturate(points * kUnitsPerInch / kPoints),
                              chosen.style, block.escapement);
        font = made->record;
        // The shift is a share of the height that the record has now, after the installation's
        // adjustment.
        lineShift = made->shift * font.height;
        if (block.flags & NODETEXTBLOCK::VERTICAL) font.flags |= FONT_VERTICAL;
        // Choosing a font brings back the spacing of the block, so a spacing record only lasts if
        // it comes after the font record.
        UseFirstSpacing();
        hasChosenFont = true;
    }

    std::string MakePrintable(std::string_view letters) const
    {
        const bool hasPairs = TxtIsFontDbcs(font);
        std::string words(letters);
        for (size_t at = 0; at < words.size();) {
            const uint16_t code = TxtNextCode(std::span(words).subspan(at), hasPairs);
            // Pairs are stepped over as one code, so their second byte isn't judged by itself. A
            // 13 among the letters becomes a full stop, too, which leaves the line ends to the
            // paragraph records and AddPiece.
            if (code < ' ') words[at] = '.';
            at += TxtCodeSize(code);
        }
        return words;
    }

    // A mark, left of the line that it comes before, or one of the letters.
    void PlaceObject(const NODETEXTENTRY& entry, const RecordBody& body)
    {
        const size_t number = body.Word(0);
        if (number >= block.objects.size()) return;
        if (object) AddObject(entry, std::exchange(object, {})); // only one has room there
        const CRefHandle<CGroupSymbol> placed =
            converter.ConvertForText(block.objects[number], isPlaced[number]);
        isPlaced[number] = true;
        const int32_t x = entry.offset.x + body.Short(5);
        // The order of the tests matters: only when this entry has been started is there surely a
        // last piece to look at. A piece that holds nothing but a line end counts as no words, so
        // a mark may also stand before a later line of the entry.
        const bool beginsLine = started != &entry || !pieces.back().HasWords();
        if (beginsLine && x < GetStart(block, entry)) {
            const uint8_t place = body.Byte(4);
            // Turns each pair of alignment bits into one flag of 1, 2 or 4 for start, middle and
            // end, with those for down four bits higher. A place of 9 is the middle across and the
            // bottom, and gives 2 | 4 << 4, which is 66.
            const auto pick = [](int value, int middle) {
                return value == 0 ? 1u : value == middle ? 2u : 4u;
            };
            object = placed;
            objectPlace = pick(place & 3, 1) | pick(place & 12, 4) << 4;
        } else if (placed) {
            AddObject(entry, placed);
        }
    }

    void AddObject(const NODETEXTENTRY& entry, const CRefHandle<CGroupSymbol>& placed)
    {
        // AddPiece fills the paragraph's object from the member, which is empty by now, so this
        // object is put into the finished piece afterwards.
        AddPiece(entry, {char(TXT_CH_OBJECT)});
        pieces.back().format.paragraph.object = placed;
        pieces.back().format.paragraph.objectFlags = TXT_CH_OBJECT;
        // It hangs from the top of its line, and needs room below where it is higher.
        const int64_t height = GeoRectExtent(placed->GetBounds()).cy;
        // The gap only grows, up to what the highest object needs: one of 500 in a font of 200
        // needs at least 300.
        paragraph.gapAfter =
            GeoSaturate(std::max(int64_t{paragraph.gapAfter}, height - font.height));
    }

    // An entry begins a paragraph.
    void AddPiece(const NODETEXTENTRY& entry, std::string words)
    {
        BLOCKPIECE piece;
        piece.entry = &entry;
        TEXTFORMAT& format = piece.format;
        const bool isFirst = started != &entry;
        // MakeParagraph looks at the waiting object to find room for it, so this must come before
        // the object is handed over below. Only the first piece after a mark carries it.
        if (isFirst || object) paragraph = MakeParagraph(entry);
        format.paragraph = paragraph;
        format.paragraph.object = std::exchange(object, {});
        if (isFirst) {
            started = &entry;
            // Its own line end may say so; before the first paragraph there is nothing to end.
            const bool hasLineEnd = words.starts_with(kLineEnd);
            // A line end at the start of an entry belongs to the paragraph before. Entries with
            // "ab" and "cd" become "ab" with a line end, and "cd"; where the second entry brings
            // its own line end, that is a piece between them and none is added.
            if (pieces.empty()) {
                if (hasLineEnd) words.clear();
            } else if (!hasLineEnd) {
                pieces.back().words += kLineEnd;
            }
        }
        piece.words = std::move(words);
        format.character.tracking = tables.ToUnits(tracking);
        format.character.wordSpace = tables.ToUnits(wordSpace);
        // The piece needs a copy, as later records go on changing this font.
        format.styles.font = StyleCopy(&font);
        format.styles.fill = std::make_unique<CSolidFill>(ImpToColor(color));
        format.styles.line = StyleCopy(GreNoLine);
        if (node.flags & NODE_OPAQUE || !(background & kNoBackground)) {
            format.background.fill = std::make_unique<CSolidFill>(ImpToColor(background));
        }
        pieces.push_back(std::move(piece));
    }

    PARAFORMATREC MakeParagraph(const NODETEXTENTRY& entry) const
    {
        constexpr int32_t kStep = 176; // in which lines without a distance grow apart
        const bool isFree = block.flags & NODETEXTBLOCK::FREE_LINES;
        PARAFORMATREC made;
        made.alignment = int32_t(ImpToParagraphAlignment(entry.alignment));
        made.gapBefore = tables.ToUnits(entry.gapBefore);
        made.gapAfter = tables.ToUnits(entry.gapAfter);
        // With neither a distance nor a shift, the line height stays as the format has it. Without
        // a shift, a fifth of the font's height is rounded to whole steps: 1000 gives (200 + 88) /
        // 176, which is one step, and 400 gives none.
        if (entry.lineDistance != 0 || lineShift != 0) {
            const int32_t more = lineShift != 0 ? GeoTruncate(lineShift)
                                                : (font.height / 5 + kStep / 2) / kStep * kStep;
            made.lineHeight =
                GeoTruncate(entry.lineDistance * tables.scale + font.height + double(more));
        }
        if (!isFree) {
            made.firstLines = 1;
            // The boxes of level lines tell their place, unless they are measured.
            if (!ImpIsFramed(node) && (converter.measuresTexts || !ImpIsLevel(node))) {
                made.leftIndent = box.left;
                made.rightIndent = box.right;
            }
        }
        if (ImpIsLevel(node) && entry.alignment == 0) {
            // Never negative, since the left edge is the least of these starts and of the boxes.
            // The indent is added to that of the box, where one was set above.
            const int32_t indent = tables.ToUnits(GetStart(block, entry) - leftEdge);
            made.leftIndent = GeoSaturate(int64_t{made.leftIndent} + indent);
        }
        if (object) {
            AddRoomForObject(made);
        } else {
            // Where lines aren't free, the first line is indented against the others: 60 with a
            // start of 100 gives -40, so it hangs out to the left.
            made.firstLinesIndent = tables.ToUnits(entry.firstLine - (isFree ? 0 : entry.start));
        }
        if (block.isOld && node.flags & kFramed) {
            made.gapBefore = GeoSaturate(int64_t{made.gapBefore} + GetLineHeight());
        }
        return made;
    }

    // A font of an older drawing is as high as the cells of its letters. The metrics are those of
    // letters that are as high as the font.
    int32_t GetLineHeight() const
    {
        const GRETEXTMETRIC metrics = TxtGetFontMetrics(font);
        const int64_t sum =
            int64_t{metrics.height} + metrics.internalLeading + metrics.externalLeading;
        // Scales the sum to the font: metrics of 100 with leadings of 10 and 5, in a font of 200,
        // give 230. Metrics without a height give 0 rather than a division by zero.
        return metrics.height > 0 ? GeoSaturate(sum * font.height / metrics.height) : 0;
    }

    void AddRoomForObject(PARAFORMATREC& made) const
    {
        made.objectPlace = objectPlace;
        made.objectFlags = TXT_CH_OBJECT_BESIDE;
        const int64_t height = GeoRectExtent(object->GetBounds()).cy;
        const int32_t lineHeight = GetLineHeight();
        if (!(node.flags & kFramed) || height <= lineHeight) return;
        const int64_t half = height / 2, letters = font.height;
        // Shares out what the object is higher than a line. For an object of 600, a line of 230
        // and a font of 200, 270 goes before and 100 after, together the 370 that are missing.
        made.gapBefore = GeoSaturate(made.gapBefore + half - lineHeight + letters);
        made.gapAfter = GeoSaturate(made.gapAfter + half - letters);
    }

    // These are references, so the reader must not outlive what it was given. They also have to
    // stay above the members below, some of which take their first values from them.
    const IMPNODE& node;
    const NODETEXTBLOCK& block;
    const OLDERTABLES& tables;
    CNodeConverter& converter;
    const RECT box;
    const int32_t leftEdge = ImpGetLeftEdge(block);
    std::vector<BLOCKPIECE> pieces;

    FONTREC font;
    bool hasChosenFont = false; // by a run
    double lineShift = 0;
    COLORREF color = node.lineColor;
    uint32_t background = node.secondColor | kNoBackground;
    int16_t tracking = 0, wordSpace = 0;
    const NODETEXTENTRY* started = nullptr; // the entry that has pieces
    PARAFORMATREC paragraph;                // of that entry

    CRefHandle<CGroupSymbol> object; // for the next paragraph
    uint32_t objectPlace = 0;
    // By the object's number: whether it has been converted for this text before, which the
    // converter is told.
    std::vector<bool> isPlaced;
};

} // namespace

bool ImpIsFramed(const IMPNODE& node)
{
    // The block is only looked at when the flag is set, so a node with this flag must have one.
    return node.flags & kFramed && !(node.block->flags & NODETEXTBLOCK::FREE_LINES);
}

bool ImpIsLevel(const IMPNODE& node)
{
    // The type comes first, as the block is only read for a node that is a text block.
    return node.type == NODE_TEXT_BLOCK && node.block->escapement == 0 &&
           !(node.block->flags & NODETEXTBLOCK::VERTICAL);
}

int32_t ImpGetLeftEdge(const NODETEXTBLOCK& block)
{
    // Stays at INT32_MAX for a block without entries, so callers have to rule that out or use the
    // result only for an entry.
    int32_t left = INT32_MAX;
    for (const NODETEXTENTRY& entry : block.entries)
        left = std::min({left, entry.box.left, GetStart(block, entry)});
    return left;
}

RECT ImpGetBlockBox(const IMPNODE& node, const OLDERTABLES& tables, bool hasRoomBelow)
{
    RECT box = kEmptyRect;
    int32_t tallest = 0;
    for (const NODETEXTENTRY& entry : node.block->entries) {
        // Across, the entry's start and end count, and only its top and bottom come from its box.
        // The left edge is set afterwards, to take in first lines and boxes that reach further
        // out.
        GeoUnionRect(box, {entry.start, entry.box.top, entry.end, entry.box.bottom}, box);
        tallest = std::max(tallest, entry.box.bottom - entry.box.top);
    }
    if (GeoRectIsEmpty(box)) return {0, 0, 0, 0};
    box.left = ImpGetLeftEdge(*node.block);
    // A third of the tallest entry: 90 adds 30.
    if (hasRoomBelow) box.bottom += tallest / 3;
    if (!(node.block->flags & NODETEXTBLOCK::FREE_LINES)) {
        // Lines that aren't free are moved across by the way from the node's bounds to its origin.
        // This is still in the drawing's own units, so it has to come before the conversion.
        GeoMoveRect(box, {GeoSaturate(int64_t{node.origin.x} - node.bounds.left), 0});
    }
    return tables.ToUnits(box);
}

std::vector<BLOCKPIECE> ImpReadRuns(const IMPNODE& node, const OLDERTABLES& tables,
                                    CNodeConverter& converter)
{
    return CRunReader(node, tables, converter).Read();
}
