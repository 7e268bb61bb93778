// The records of the text engine. Styled text lies in content nodes, one for each paragraph; the
// nodes of a text form a chain. Blocks are the frames that a text flows into, linked in reading
// order, and layout leaves in each block the lines that it shows. Lengths are in the units of the
// font size.
#pragma once

#include "textengine/object_store.h"

#include "platform/platform.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

struct TEBLOCK;
struct TELINE;
struct TENODE;
struct TEREGION;

enum TESTATUS : int16_t {
    TE_OK = 0,
    TE_UNCHANGED = 1,     // there was nothing to do or to find
    TE_DAMAGED = 2,       // the bytes are: what stands before the damage was read
    TE_ERR_STATE = -1,    // the object is in a state that forbids the call
    TE_ERR_IO = -2,       // the host moved fewer bytes than asked, or the bytes make no sense
    TE_ERR_NOMEM = -3,    // memory has ended
    TE_ERR_KIND = -4,     // no object of this instance, or one of another kind
    TE_ERR_LINK = -5,     // a block or node in the wrong place of its chain
    TE_ERR_NOTFOUND = -6, // no text at a point, or two chains that don't match
    TE_ERR_ARG = -7,      // an argument is missing or out of range
    TE_ERR_NOHIT = -8,    // no text at a point for a selection by word, line or node
};

// In place of a position in a node: its start and its end. In place of a coordinate: before
// everything, behind everything, and none.
constexpr int32_t TE_START = INT32_MIN;
constexpr int32_t TE_END = INT32_MAX;

// ---- values of the host ----
// The host derives its own records from these two. The engine compares their addresses and hands
// them back; it never looks inside.
struct TESTYLE { // a run value: all that characters look like
};
struct TEFRAME { // the host's record of a block
};

// ---- rectangles and directions ----
struct TERECT {
    int32_t x = 0, y = 0, width = 0, height = 0;

    bool operator==(const TERECT&) const = default;
};

// Which way lines and letters run. No other pairs than these two are taken.
struct TEMODE {
    uint16_t lineFlow = 3, charFlow = 1;

    bool operator==(const TEMODE&) const = default;
    bool IsVertical() const { return lineFlow == 2 && charFlow == 3; }
};
constexpr TEMODE TE_HORIZONTAL{3, 1};
constexpr TEMODE TE_VERTICAL{2, 3};

// ---- what lines, nodes and blocks have in common ----
enum TEKIND : int16_t { TE_KIND_END = 0, TE_KIND_LINE = 1, TE_KIND_NODE = 2, TE_KIND_BLOCK = 3 };

struct TEOBJECT {
    const TEKIND kind;
    uint16_t objectNumber = 0; // while a text is written or read
    uint32_t flags = 0;
    size_t storeIndex = 0; // its place in the store that owns it

protected:
    explicit TEOBJECT(TEKIND kind) : kind(kind) {}
    TEOBJECT(const TEOBJECT&) = default;
};
template <class T> struct TELINKED : TEOBJECT {
    T* next = nullptr;
    T* prev = nullptr;

protected:
    using TEOBJECT::TEOBJECT;
};

// ---- text ----
enum : uint16_t {                // flags of a cell
    TE_CELL_BREAKMARK = 0x0003,  // the line breaks inside a word after this cell, with a hyphen
    TE_CELL_SOFTHYPHEN = 0x0004, // the word may be hyphenated after this cell
    TE_CELL_HYPHEN = 0x0007,     // any of the two: at a line's end a hyphen is shown
    TE_CELL_KERNED = 0x0010,     // the width counts an adjustment to the next cell
    TE_CELL_INITIAL = 0x0020,    // the paragraph's large first letter
    TE_CELL_LINEEND = 0x0040,    // the last cell of a line
    TE_CELL_OVER = 0x0080,       // a small letter that stands over the next one of full size
    // The layout finds these anew: files don't keep them.
    TE_CELL_TRANSIENT = TE_CELL_BREAKMARK | TE_CELL_KERNED | TE_CELL_INITIAL | TE_CELL_OVER,
};

struct TECELL {        // one character
    uint16_t code = 0; // a byte, or a double-byte character with its lead byte in the low 8 bits
    uint16_t flags = 0;
    // The advance, tracking included; of TE_CH_FIXEDSPACE and TE_CH_EMSPACE the value.
    int32_t width = 0;
};

struct TERUN { // from here to the next run the characters have this value
    int32_t position = 0;
    TESTYLE* value = nullptr; // null: the default style of the block

    bool operator==(const TERUN&) const = default;
};
using TERUNARRAY = std::vector<TERUN>; // sorted; the first run starts at 0

enum : uint32_t {        // flags of a node
    TE_NODE_MEASURE = 1, // the widths of its cells are out of date
    TE_NODE_CHANGED = 2, // it must be laid out again
};

struct TENODE : TELINKED<TENODE> {
    TENODE() : TELINKED(TE_KIND_NODE) {}

    int32_t Length() const { return int32_t(cells.size()) - 1; }

    TELINE* firstLine = nullptr;         // null while the node is not laid out
    TERUNARRAY runs;                     // never empty
    std::vector<TECELL> cells{TECELL{}}; // the characters and a closing cell of zeros
    uint32_t nodeId = 0;                 // pieces of one node keep its id
    int32_t nodeNumber = 0;              // place in the chain, from 0
};

// ---- lines ----
constexpr uint16_t TE_NO_ALIGNMENT = 65535;

struct TELINE : TELINKED<TELINE> {
    TELINE() : TELINKED(TE_KIND_LINE) {}

    TESTYLE* tallestStyle = nullptr; // gives the line its height
    TEBLOCK* block = nullptr;
    TENODE* node = nullptr;
    int32_t firstCell = 0, endCell = 0; // the cells of the node that it shows
    int32_t lineNumber = 0;             // in its paragraph, from 0
    bool lastInParagraph = false;
    uint16_t storedAlignment = TE_NO_ALIGNMENT; // applied when an auto-width block knows its width
    int32_t x = 0, y = 0;                       // start after indent and alignment; baseline
    int32_t shift = 0; // by which the block's fit moves the line down (in vertical text: left)
    int32_t lineWidth = 0;
    int32_t ownWidth = 0;  // before the line was stretched to that of an auto-width block
    int32_t slotWidth = 0; // of the place it was laid out in
    int32_t letterSpacing = 0;
    uint64_t lettersHash = 0; // of their codes, widths and styles
    TERECT inkRect;
    int32_t topY = 0, bottomY = 0;
    TEMODE mode;
};

// ---- blocks ----
enum : uint32_t {          // flags of a block
    TE_BLOCK_LAYOUT = 16,  // its text must be laid out
    TE_BLOCK_FIT = 32,     // its lines must only be moved to its fit mode
    TE_BLOCK_DAMAGED = 64, // it has changes that no damage list has told yet
};

enum : uint32_t { // frame kinds
    TE_FRAME_FIXED = 0,
    TE_FRAME_PATH = 1, // an outline kept in memory only; nothing sets it
    TE_FRAME_REGION = 4,
    TE_FRAME_AUTO_HEIGHT = 16, // the height follows the text
    TE_FRAME_AUTO_WIDTH = 32,  // the width follows the longest line
};

enum TECROWD : uint8_t { // what a text does without to be shown as a whole
    // Nothing: words stay whole, lines keep off large first letters, upright ones keep to shapes.
    TE_CROWD_NONE,
    TE_CROWD_TORN, // whole words; so are texts laid out that can't be shown as a whole at all
    TE_CROWD_FULL, // all of that
};

enum : int32_t { // fit modes
    TE_FIT_CENTRE = 1,
    TE_FIT_NONE = 2,
    TE_FIT_BOTTOM = 3,
    TE_FIT_SPREAD_FULL = 4, // spread the lines when the text goes on in another block
    TE_FIT_SPREAD = 5,
};

struct TETURNEDREGION { // for the lines of vertical text
    std::shared_ptr<const TEREGION> source, region;
    int32_t blockWidth = 0;
};

struct TEBLOCK : TELINKED<TEBLOCK> {
    TEBLOCK() : TELINKED(TE_KIND_BLOCK) {}

    TEFRAME* hostValue = nullptr;
    TEMODE mode;
    int32_t width = 0, height = 0;
    uint32_t frameKind = TE_FRAME_FIXED;
    int32_t fitMode = 0;
    bool isFitted = false;                  // some of its lines are moved to the fit mode
    bool heedsCrowd = false;                // some of its lines depend on the crowd
    TECROWD crowd = TE_CROWD_NONE;          // the same in the whole chain
    std::shared_ptr<const TEREGION> region; // of frame kind TE_FRAME_REGION; never changed
    TETURNEDREGION turned;
    TERECT textBounds;         // of all lines, each at least 1 wide; see TeTextBounds
    bool hasTextBounds = true; // false: they must be gathered anew
    TERECT damageRect;         // changed since the last damage list
    TERECT changedExtent;      // of the lines marked since then
    TENODE* content = nullptr; // first node of the text, the same in every block of a chain
    TESTYLE* defaultStyle = nullptr;
    int32_t chainIndex = 0; // place in the chain, from 0
    TELINE* firstLine = nullptr;
    TELINE* lastLine = nullptr;
    CObjectStore<TELINE> lines; // owns them; firstLine and next tell their order
};

// ---- what the engine reports ----
struct TEDAMAGE { // a block that looks different now
    TEBLOCK* block = nullptr;
    TEFRAME* hostValue = nullptr;
    int32_t width = 0, height = 0;
    TERECT textBounds;
    TERECT damageRect;     // what to paint again
    TERECT changedExtent;  // of the lines that changed
    bool overflow = false; // the text goes on behind this block
    // The lines that an edit by commands touched, and their rectangle. Else there are none.
    const TELINE* firstLine = nullptr;
    const TELINE* lastLine = nullptr;
    TERECT linesRect;
};
// It belongs to the instance and is good until the next call that changes something.
using TEDAMAGES = std::span<const TEDAMAGE>;

struct TELINEINFO {
    const TELINE* line = nullptr;
    int32_t x = 0, y = 0, lineWidth = 0;
};

struct TETEXTREC {           // plain text with its styles
    std::string bytes;       // a paragraph ends with the byte 18
    std::vector<TERUN> runs; // over the bytes
};

// A range of a text and its run value. The range ends where the next entry starts, and an entry
// without a value only ends the one before it.
struct TESTYLECHANGE {
    TENODE* chain = nullptr; // its first node
    int32_t nodeNumber = 0;
    int32_t position = 0;
    TESTYLE* value = nullptr;

    bool operator==(const TESTYLECHANGE&) const = default;
};

// ---- selections ----
struct TECARET {
    TEBLOCK* block = nullptr; // null while the position is not laid out
    TENODE* node = nullptr;
    TELINE* line = nullptr;
    int32_t blockNumber = 0, nodeNumber = 0, lineNumber = 0;
    int32_t offset = 0; // in the node; for a step TE_START is the line above, TE_END the one below
    int32_t x = 0;      // in vertical text: y
    int32_t goalX = 0;  // where moves up and down aim at
    bool atLineEnd = false; // shown behind the line's last letter, not before the next line's first
};

struct TESELECTION {
    TECARET anchor; // where it began
    TECARET caret;  // its moving end
};

// To the next or previous word, line, paragraph or block, or to the ends of the present one.
enum TECARETCOMMAND { // the first four of each kind select, the others set the caret
    TE_GO_PREVIOUS_WORD,
    TE_GO_NEXT_WORD,
    TE_GO_PREVIOUS_LETTERS, // words of letters only
    TE_GO_NEXT_LETTERS,
    TE_GO_WORD_START,
    TE_GO_WORD_END,
    TE_GO_LINE_UP,
    TE_GO_LINE_DOWN,
    TE_GO_PREVIOUS_LINE,
    TE_GO_NEXT_LINE,
    TE_GO_LINE_START,
    TE_GO_LINE_END,
    TE_GO_PREVIOUS_NODE,
    TE_GO_NEXT_NODE,
    TE_GO_NODE_START,
    TE_GO_NODE_END,
    TE_GO_FIRST_NODE,
    TE_GO_LAST_NODE,
    TE_GO_PREVIOUS_BLOCK,
    TE_GO_NEXT_BLOCK,
    TE_GO_BLOCK_START,
    TE_GO_BLOCK_END,
};

struct TEPOSITION { // a caret that outlives a layout
    TENODE* chain = nullptr;
    int32_t nodeNumber = 0;
    int32_t offset = 0;
    bool atLineEnd = false;
    int32_t goalX = TE_START;
    // The rest tells the host what stands there; the engine doesn't read it back.
    TEFRAME* hostValue = nullptr;
    uint16_t charBefore = 0; // 18 at the start of a node
    int charKind = 0;        // 1 for TE_CH_EMSPACE, else 2
    int32_t charWidth = 0;
    TESTYLE* style = nullptr;
    int32_t fontSize = 0;
    int32_t x = TE_START;
    int32_t lineY = TE_START, lineWidth = TE_START, letterSpacing = TE_START;
    int32_t spaceWidth = 0; // of the nearest space of the line
};

struct TEEDITCMD {       // a typed character or a step of the caret
    uint16_t code = 0;   // 1 left, 2 right, 3 up, 4 down, else a character
    uint16_t result = 0; // the command that takes this one back
    uint32_t value = 0;
    TESTYLE* style = nullptr; // of the characters from here on; null: as before
    bool done = false;        // skipped when the list is applied again
    bool recorded = false;    // position tells where the movement began
    TEPOSITION position;
};

// ---- between line breaking and the flow into blocks ----
enum TEBREAKKIND : int8_t { // why a line ended
    TE_BREAK_END = 0,       // the paragraph ended
    TE_BREAK_FRAME = 1,     // the rest goes into the next block
    TE_BREAK_HYPHENATE = 2, // inside a word, with a hyphen shown
    TE_BREAK_WORD = 3,
    TE_BREAK_LINE = 4,   // a forced line break
    TE_BREAK_HYPHEN = 5, // behind a hyphen of the text
    TE_BREAK_START = 6,  // no line yet
};

constexpr int32_t TE_UNBOUNDED = 0x7FFFEF8B; // width of a line without a right limit

// The place for a line. The flow finds x, y and width; the layout of a paragraph fills in the
// extents of the style at the line's start; the breaker widens them and sets where the line lies.
struct TELINESLOT {
    int32_t x = 0;
    int32_t y = TE_START + 1; // baseline; TE_START + 1: no line of the block is placed, TE_START:
                              // no further line
    int32_t width = 0;
    int32_t lineWidth = 0;
    int32_t lastWidth = TE_START; // of the line placed last in this block
    int32_t leftOverhang = 0, rightExtent = 0;
    int32_t top = 0, bottom = 0; // from the baseline, top negative
    int32_t step = 0;            // the line height, by which the search for room moves down
    TESTYLE* tallestStyle = nullptr;
    uint16_t alignment = 0;
    uint32_t frameKind = TE_FRAME_FIXED;
    TEMODE mode;
};
