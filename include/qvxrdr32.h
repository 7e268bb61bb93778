/* The drawing library: load, draw, query, edit and save vector drawings.
 *
 * Functions answer 0 or null for failure unless they say another value: a null handle, a null
 * pointer or a number out of range fails and changes nothing. GetLastError tells the thread that
 * called why a file could not be read or written. Paths are bytes, and \ parts folders as / does;
 * texts are bytes in the code page (1252 unless SetCodePage says otherwise).
 *
 * Call from one thread at a time. Callbacks return: an exception or a longjmp that leaves one keeps
 * the drawing in use for good. Save before the process ends: handlers for its end that were set up
 * before the first drawing was opened run too late, and saves fail there. No other thread may be
 * within a call when it ends.
 *
 * Points and rectangles are in pixels of the last DrawPage, and before the first one in those of a
 * page at actual size with 96 dots per inch. After one on a printer they are still 96 to the inch:
 * at 300 dots, a clip is 300 / 96 times as large. Where a name ends in Logical they are in document
 * units, 1/25400 inch. Page and layer numbers count from 1, and layers are those of the current
 * page.
 *
 * A drawing lives until it is freed, and its symbols live with it. A symbol handle must be live;
 * IsValidSymbol tells, but for members of groups. */
#ifndef QVXRDR32_H
#define QVXRDR32_H

#include "qvxplatform.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef struct QVX_DRAWING* HDRAWING;
typedef struct QVX_SYMBOL* HSYMBOL;

/* ---- loading and saving ---- */

typedef struct LOADDRAWINGPARAMS {
    uint16_t size; /* of this record */
    const char* path;
    int32_t createIfMissing; /* a missing or empty file gives a new drawing */
} LOADDRAWINGPARAMS;

/* Nonzero asks the load to stop. */
typedef int32_t (*LoadStatusProc)(uint32_t percent, uintptr_t userValue);
/* Zero asks the drawing to stop. The callback may change and remove symbols, but not free the
 * drawing, and leaves the device context as it found it. */
typedef int32_t (*DrawStatusProc)(uintptr_t userValue);

/* Options of SaveDrawing. Without the first two it writes a record file. What GetDrawingVersion
 * answers, given as options, keeps the file's form. */
enum {
    SAVE_VERSION_1 = 1,
    SAVE_VERSION_2 = 2,
    SAVE_RUN_LENGTH = 0x10 /* a smaller record file */
};

/* Opens a drawing of any version. GetLastError says 0 when all of it could be read, and 13
 * (ERROR_INVALID_DATA) when some of it is missing: the file is damaged, is still being copied, or
 * holds parts that the library doesn't know. SaveDrawing then refuses to replace it. */
HDRAWING LoadDrawing(const char* path);
/* Does the same, or makes a drawing with an empty page: one upright Letter sheet with one layer.
 * Hosts can't add pages, layers or groups. Only SaveDrawing makes its file. */
HDRAWING LoadDrawingEx(const LOADDRAWINGPARAMS* params);
/* Opens only the thumbnails of a file, for DrawThumbnail. FreeDrawing ends them. Null also for a
 * drawing that has none, as those of versions 1 and 2: GetLastError then says 0. */
HDRAWING LoadThumbnail(const char* path);
/* Writes the drawing to its path, or to a new one, which is its path from then on. A drawing that
 * was loaded keeps other drawings from writing to its file, but not on SMB shares, nor in the
 * network places of desktops (gvfs). When two people load one drawing and save it one after the
 * other, the second save replaces the first. On an SMB share a save and all other loads and saves
 * of that file wait for each other, for up to half a minute.
 *
 * The file can be read by older programs, so it can't hold all that newer drawings do: pictures
 * lose their masks, blends and callouts become groups, gradients and outlines that older programs
 * don't know become simpler ones. Besides,
 * - record files can't hold 3D scenes: the answer is 0 then, and versions 1 and 2 can. Nor do they
 *   hold how pictures mix with what lies below them, and turned pictures become upright ones with
 *   white corners;
 * - versions 1 and 2 leave out symbols of unknown kinds and the thumbnails, and keep 16 bits of
 *   numbers that are properties. Drawings that were once saved so, or are older, have no thumbnails
 *   in record files either;
 * - versions 1 and 2 can't hold outlines of more than 65,535 points: the answer is 0 then. Nor have
 *   they room for what other programs keep beside the drawing in its file, such as the data of
 *   embedded objects; record files keep that;
 * - version 1 gives arrowheads a size that follows their line, makes groups of dimension lines, and
 *   parts linked frames, each with the words that it shows.
 *
 * 0 when something would be lost that is still in the old file: where that is damaged, another path
 * may be given; where it holds parts that the library can't keep, only a copy of the file has them.
 */
int32_t SaveDrawing(HDRAWING drawing, const char* newPath, uint32_t options);
/* Ends a drawing and its symbols, or thumbnails. 0 when it has ended already, or when a call that
 * works on it is still running: in the host's callbacks. */
int32_t FreeDrawing(HDRAWING drawing);
/* Ends all drawings but those that a running call works on. 0 when there were none. */
int32_t FreeAllDrawings(void);
/* Tells the form of the drawing's file: 1, 2, or 4 for record files. */
int32_t GetDrawingVersion(HDRAWING drawing);
/* Reports the progress of the next load in steps, or each read when the step is 0. Thumbnails that
 * are loaded before it report theirs, too; one that is stopped takes the place of that load. Null
 * takes no earlier callback back. */
void SetLoadStatusCallback(LoadStatusProc callback, uintptr_t userValue, uint32_t stepPercent);
/* Reports each symbol that is drawn, until another callback or null is set. */
void SetDrawStatusCallback(DrawStatusProc callback, uintptr_t userValue);
/* Answers 0x10000. */
uint32_t GetQVXRenderVersion(void);

/* ---- drawing: the device context gets its state back, and its own units, origin, clip, colours
 * and modes don't count ---- */

/* Options of DrawPage. DrawLayer and DrawSymbol know the first. */
enum {
    DRAWOPTION_OWN_STYLES = 1, /* paint the page's fill and draw all styles; else hairlines */
    DRAWOPTION_BACKGROUND = 2, /* with the drawing's background page */
    DRAWOPTION_VIEW_ONLY = 4   /* compute and keep the view, draw nothing, answer 0 */
};
/* The view of DrawPage: a scale, and where the content goes. VIEW_FIT only says how large it is: to
 * lie within the target it needs VIEW_CENTRE, too. To paint parts of a fitted page again after a
 * change, take VIEW_STORED_SCALE without an offset: fitted anew, all could lie elsewhere. */
enum {
    VIEW_FIT = 1, /* as large as the content fits into the target; huge when there is none */
    VIEW_ACTUAL_SIZE = 2,
    VIEW_PERCENTAGE = 4,
    VIEW_CENTRE = 8, /* in the target; the offset doesn't count */
    VIEW_STORED_SCALE = 32,
    VIEW_KEEP_STORED = 128,     /* VIEW_STORED_SCALE and clicks still mean the earlier view */
    VIEW_HIDDEN_SYMBOLS = 0x100 /* belong to the content */
};

/* Draws the current page. The offset moves the page on the device, in 1/25400 inch there, from the
 * corner of the context and not of the target; null leaves it where it was. What sticks out of the
 * target is drawn too, unless a clip cuts it off. The clip may be null; its right and bottom lie
 * outside. To paint or print a page in parts, change only the clip from call to call: then the
 * parts join. The page's fill belongs to the target and doesn't move with the offset: to scroll,
 * draw all of the target again, for copied pixels don't join. Lines and pictures along the right or
 * the lower edge of a fitted page take the last pixels of the target, and the page is one smaller:
 * also where the target has the size that GetSymbolUnion tells. */
int32_t DrawPage(HDRAWING drawing, HDC dc, const RECT* target, const RECT* clip,
                 const POINT* offset, uint32_t options, uint32_t viewFlags, uint32_t percentage);
/* Draws a layer in the stored view. A number out of range draws the current one. */
int32_t DrawLayer(HDRAWING drawing, HDC dc, int32_t layer, const RECT* target, uint32_t options,
                  int32_t drawHidden);
/* Draws a symbol as large as it fits, or in the stored view for VIEW_STORED_SCALE. The view that it
 * used is the stored one from then on. To go on with the page's, call DrawPage once more as before,
 * with DRAWOPTION_VIEW_ONLY. */
int32_t DrawSymbol(HDRAWING drawing, HSYMBOL symbol, HDC dc, const RECT* target, uint32_t options,
                   uint32_t placement, int32_t drawHidden);
/* Draws the thumbnail that LoadThumbnail found, or a crossed box for null. Always answers 0. The
 * image has 100 x 75 pixels, with the page in its middle, and fills the target: one of 4 to 3 keeps
 * the page's proportions, a square one stretches it. Drawings of LoadDrawing may show nothing:
 * DrawPage draws them. */
int32_t DrawThumbnail(HDRAWING drawing, HDC dc, const RECT* target, intptr_t unused1,
                      intptr_t unused2, intptr_t unused3, intptr_t unused4, intptr_t unused5);
/* Makes a METAFILEPICT of a symbol, or of the page for null. qvxplatform.h says how to play it. The
 * caller ends the metafile with DeleteMetaFile, and then the block with GlobalFree. Null also when
 * that would take more than 128 MB or some seconds. The page's fill is left out, and what shows a
 * picture becomes one image of 96 dots to the inch, with all its lines and texts.
 *
 * The metafile's bytes (GetMetaFileBitsEx) are a .wmf file as they are. Where a program wants the
 * 22 bytes of a placeable header before them, its box is the metafile's window, which the last
 * SetWindowExt record tells: 300 units to the inch, fewer on pages wider or higher than 2.7 m. With
 * xExt and yExt there the page would show at an eighth of its size.
 *
 * DrawPage can record into a context of CreateMetaFileA as well, and keeps fill, lines and texts.
 * There the context's own units count. They have to grow downwards: in MM_HIMETRIC the page stands
 * on its head. The target should be thousands of them wide: each step of a gradient takes 4. */
HGLOBAL DrawPageAsMetafile(HDRAWING drawing, HSYMBOL symbol);
/* For hosts that exchange symbols with other programs: makes a copy of such a block of symbols, in
 * which flat outlines stand for the 3D scenes, but for those in groups. The caller frees both. No
 * other function makes or takes such blocks, and DrawPage draws scenes as they are. */
HGLOBAL ReadAndConvert3DScene(HGLOBAL symbols);
/* Tells the stored scale, rounded. */
int32_t GetCurrentScalePercentage(HDRAWING drawing);
/* Tells the stored offset with its signs turned. */
int32_t GetCurrentViewOffset(HDRAWING drawing, POINT* offset);
/* Measures the page's content at actual size on a device. The box begins at 0, 0. The resolution
 * may be null. */
int32_t GetSymbolUnion(HDRAWING drawing, HDC dc, RECT* box, uint32_t* dotsPerInch,
                       int32_t includeHidden);
/* Does the same in document units. */
int32_t GetSymbolUnionLogical(HDRAWING drawing, RECT* box, int32_t includeHidden);
/* Tells where a symbol is. What it paints may reach two pixels farther on each side: a clip needs
 * them to paint all of it again. */
int32_t GetSymbolRect(HDRAWING drawing, HSYMBOL symbol, RECT* box);
/* Tells the same on the page. */
int32_t GetSymbolRectLogical(HDRAWING drawing, HSYMBOL symbol, RECT* box);

/* ---- pages and layers ---- */

/* Counts the pages. -1 for failure. */
int32_t GetNumberOfPages(HDRAWING drawing);
/* Counts the layers. -1 for failure. */
int32_t GetNumberOfLayers(HDRAWING drawing);
/* Tells the current page's number; 0 for none, -1 for failure. */
int32_t GetCurrentPage(HDRAWING drawing);
/* Makes a page the current one, on which most functions work. */
int32_t SetCurrentPage(HDRAWING drawing, int32_t page);
/* Tells the current layer's number; 0 for none, -1 for failure. */
int32_t GetCurrentLayer(HDRAWING drawing);
/* Makes a layer the current one of its page. */
int32_t SetCurrentLayer(HDRAWING drawing, int32_t layer);
/* Copies a page's name, cut to size - 1 bytes. 0 when it has none, and nothing is copied. */
int32_t GetPageName(HDRAWING drawing, int32_t page, char* name, int32_t size);
/* Copies a layer's name in the same way. */
int32_t GetLayerName(HDRAWING drawing, int32_t layer, char* name, int32_t size);
/* Tells whether a layer is visible. */
int32_t GetLayerVisibleFlag(HDRAWING drawing, int32_t layer);
/* Shows a layer for 1, hides it for 0. */
int32_t SetLayerVisibleFlag(HDRAWING drawing, int32_t layer, int32_t visible);
/* Tells whether the current layer is visible. */
int32_t GetCurrentLayerVisibleFlag(HDRAWING drawing);
/* Shows or hides the current layer. */
int32_t SetCurrentLayerVisibleFlag(HDRAWING drawing, int32_t visible);
/* Shows or hides all layers. */
int32_t SetAllLayerVisibleFlags(HDRAWING drawing, int32_t visible);

/* Answers of GetPageColor and GetSymbolFillType. SetPageColor knows solid, gradient and none, and
 * takes the page's fill away for others. */
enum {
    FILL_KIND_TILES = 0, /* a group, repeated */
    FILL_KIND_SOLID = 2,
    FILL_KIND_HATCH = 3,
    FILL_KIND_PATTERN = 4, /* an image, repeated */
    FILL_KIND_GRADIENT = 5,
    FILL_KIND_NONE = 6
};

/* Tells how the current page is filled. FILL_KIND_NONE and an answer of 0 both mean: not at all. */
int32_t GetPageColor(HDRAWING drawing, uint32_t* fillKind, COLORREF* color1, COLORREF* color2);
/* Fills the current page. Only gradients need the second colour. */
int32_t SetPageColor(HDRAWING drawing, uint32_t fillKind, COLORREF color1, COLORREF color2);
/* Makes a palette of the colours that drawings use on devices with few. The caller deletes it. */
HPALETTE GetDrawingPalette(void);

/* ---- finding symbols: those in groups are found by EnumGroupedSymbol and ChildSymbolFromPoint
 * only ---- */

/* Where EnumSymbols looks: it needs one of the first three. The others say in which order, and what
 * it and the counts don't pass over. */
enum {
    WALK_CURRENT_LAYER = 1,
    WALK_CURRENT_PAGE = 2,
    WALK_ALL_PAGES = 4,
    WALK_REVERSE = 8, /* topmost first */
    WALK_HIDDEN_LAYERS = 16,
    WALK_HIDDEN_SYMBOLS = 32
};
/* Nonzero stops the walk. The callback may remove and move symbols, but not free the drawing. */
typedef int32_t (*EnumSymbolsProc)(HSYMBOL symbol, uintptr_t userValue);

/* Calls back for each symbol. Answers the one at which the callback stopped. */
HSYMBOL EnumSymbols(HDRAWING drawing, EnumSymbolsProc callback, uintptr_t userValue,
                    uint32_t walkFlags);
/* Calls back for each member of a group. 0 when the callback stopped. */
int32_t EnumGroupedSymbol(HDRAWING drawing, HSYMBOL group, EnumSymbolsProc callback,
                          uintptr_t userValue, uint32_t walkFlags);
/* Tells whether this is a symbol of any page. 0 also for members of groups, however live. */
int32_t IsValidSymbol(HDRAWING drawing, HSYMBOL symbol);
/* Tells whether a symbol is a group. */
int32_t IsGroupedSymbol(HDRAWING drawing, HSYMBOL symbol);
/* Counts a group's members, hidden ones too. -1 when it is no group. */
int32_t GetGroupedSymbolCount(HDRAWING drawing, HSYMBOL group, uint32_t unused);
/* Counts the symbols of all pages. */
int32_t GetDrawingSymbolCount(HDRAWING drawing, uint32_t walkFlags);
/* Counts the symbols of a page, or of the current one when the number is out of range. */
int32_t GetPageSymbolCount(HDRAWING drawing, int32_t page, uint32_t walkFlags);
/* Counts the symbols of a visible layer. Numbers out of range mean the current ones. */
int32_t GetLayerSymbolCount(HDRAWING drawing, int32_t page, int32_t layer, uint32_t walkFlags);

/* Answers of GetSymType. */
enum {
    SYMBOL_OTHER = 0,
    SYMBOL_SHAPE = 1,
    SYMBOL_TEXT = 2,
    SYMBOL_PICTURE = 3,
    SYMBOL_OBJECT = 4,
    SYMBOL_GROUP = 5,
    SYMBOL_SCENE3D = 6,
    SYMBOL_ANNOTATION = 7,
    SYMBOL_BLEND = 8,
    SYMBOL_DATA = 109
};
/* Flags of SymbolFromPoint. Without them it looks at the visible symbols of the current layer. */
enum { HIT_ALL_LAYERS = 2, HIT_HIDDEN_SYMBOLS = 4 };

/* Tells a symbol's kind. */
int32_t GetSymType(HDRAWING drawing, HSYMBOL symbol, uint32_t* type);
/* Finds the first visible symbol with a number that SetSymbolID gave. */
HSYMBOL SymbolFromID(HDRAWING drawing, uint32_t id);
/* Finds the first symbol of a name, hidden or not. */
HSYMBOL SymbolFromName(HDRAWING drawing, const char* name);
/* Finds the topmost symbol at a point, or the next one of its layer below `after`. Below the lowest
 * one the search begins again at the top, so a loop ends when the first symbol comes back.
 *
 * The flags may be null. With HIT_ALL_LAYERS they become the number of the layer, so set them
 * before each call; and the search never gets below the topmost layer where it hits. To see all
 * symbols at a point, make one layer after the other the current one, as examples/click.c does.
 *
 * Shapes are hit on their lines and where they are filled, but not on arrowheads and shadows;
 * texts, pictures and other symbols anywhere in the box that GetSymbolRect tells, but for what the
 * styles of groups, layers and pages add to it, and for the tips of letters that lean out of their
 * places. */
HSYMBOL SymbolFromPoint(HDRAWING drawing, const POINT* point, uint32_t* flags, HSYMBOL after);
/* Finds the topmost visible member of a group at a point. */
HSYMBOL ChildSymbolFromPoint(HDRAWING drawing, HSYMBOL group, const POINT* point, uint32_t* unused);

/* ---- names, properties and texts of symbols ---- */

/* Tells whether a symbol is visible. */
int32_t GetSymbolVisibleFlag(HDRAWING drawing, HSYMBOL symbol);
/* Shows or hides a symbol. */
int32_t SetSymbolVisibleFlag(HDRAWING drawing, HSYMBOL symbol, int32_t visible);
/* Shows or hides all symbols of the current layer, if that is visible. */
int32_t SetAllSymbolVisibleFlags(HDRAWING drawing, int32_t visible);
/* Copies a symbol's name, cut to size - 1 bytes. 0 and an empty text when it has none. */
int32_t GetSymbolName(HDRAWING drawing, HSYMBOL symbol, char* name, int32_t size);
/* Tells the length of a symbol's name. -1 when it has none. */
int32_t GetSymbolNameLength(HDRAWING drawing, HSYMBOL symbol);
/* Names a symbol; null removes the name. 0 for more than 65,535 bytes, which no file could hold. */
int32_t SetSymbolName(HDRAWING drawing, HSYMBOL symbol, const char* name);
/* Copies a property like a name. "Name", in any case, is the symbol's name. */
int32_t GetProperty(HDRAWING drawing, HSYMBOL symbol, const char* property, char* value,
                    int32_t size);
/* Tells the length of a property. -1 when there is none. */
int32_t GetPropertyLength(HDRAWING drawing, HSYMBOL symbol, const char* property);
/* Sets a property; null removes it. "Name", written so, is the symbol's name. 0 when the property's
 * name or the value has more than 65,535 bytes. */
int32_t SetProperty(HDRAWING drawing, HSYMBOL symbol, const char* property, const char* value);
/* Tells a symbol's number. 0, and the number 0, when it has none. */
int32_t GetSymbolID(HDRAWING drawing, HSYMBOL symbol, uint32_t* id);
/* Gives a symbol a number for SymbolFromID. */
int32_t SetSymbolID(HDRAWING drawing, HSYMBOL symbol, uint32_t id);
/* Copies the text of a text symbol, cut to size - 1 bytes. Byte 18 separates paragraphs, byte 10
 * lines within them. Each of linked frames has the whole text. */
int32_t GetSymbolText(HDRAWING drawing, HSYMBOL symbol, char* text, int32_t size);
/* Tells the length of a text symbol's text. -1 for other symbols. */
int32_t GetSymbolTextLength(HDRAWING drawing, HSYMBOL symbol);
/* Replaces the text of a text symbol, which keeps the format of its beginning. Byte 13 separates
 * paragraphs too. One of linked frames is on its own from then on. In an envelope, such as that of
 * a curved headline, the new words fill the place of the old ones. */
int32_t SetSymbolText(HDRAWING drawing, HSYMBOL symbol, const char* text);

/* ---- fills and lines of symbols: a group hands its colour on to its members with `own`, also to
 * texts, and shows nothing of it without. Layers of older drawings may do so, too. In both, a new
 * colour of what lies inside doesn't show, unless the symbol keeps its own, as empty frames do.
 * Linked frames take a new colour together: paint all of them again ---- */

enum {
    GRADIENT_KIND_LINEAR = 0,
    GRADIENT_KIND_RADIAL = 1,
    GRADIENT_KIND_RECTANGULAR = 2,
    GRADIENT_KIND_CONICAL = 3 /* files keep only its start colour */
};
typedef struct GRADIENTFILLINFO {
    COLORREF startColor, endColor;
    uint32_t type;          /* GRADIENT_KIND_LINEAR and so on; others draw nothing */
    uint16_t angle, unused; /* tenths of a degree; 0 runs from the top down, 900 to the right */
    uint32_t parameter1;    /* the width of a band in pixels; 0: chosen. A byte, like the others */
    /* Where the start colour lies, in percent across and down: 50 is the middle. Linear ones know
     * only parameter3, which is 0 for those that run from one side to the other. */
    uint32_t parameter2, parameter3;
} GRADIENTFILLINFO;

/* Tells a fill's kind, also FILL_KIND_NONE. 0 when the symbol has no fill of its own. */
int32_t GetSymbolFillType(HDRAWING drawing, HSYMBOL symbol, uint32_t* fillKind);
/* Tells the colour of a solid fill. 0 for others. */
int32_t GetSolidSymbolFill(HDRAWING drawing, HSYMBOL symbol, COLORREF* color);
/* Fills a symbol with a colour. 0 when its kind refuses fills, as pictures do and groups that hold
 * one. Open lines, dimension lines and callouts without a label, and embedded objects without a
 * picture have no inside: there the answer is 1, and nothing changes. */
int32_t SetSolidSymbolFill(HDRAWING drawing, HSYMBOL symbol, COLORREF color, int32_t own);
/* Tells what a gradient is made of, but for colours between the first and the last: to set what was
 * told loses these. 0 for other fills. */
int32_t GetGradientSymbolFill(HDRAWING drawing, HSYMBOL symbol, GRADIENTFILLINFO* gradient);
/* Fills a symbol with a gradient of two colours. In a group, members with a solid fill take the
 * first one. */
int32_t SetGradientSymbolFill(HDRAWING drawing, HSYMBOL symbol, const GRADIENTFILLINFO* gradient,
                              int32_t own);
/* Leaves a symbol's inside open. With `own` the members of a group turn white instead: they hide
 * what lies below, and gradients of more than two colours keep the middle ones as stripes. */
int32_t SetInvisibleSymbolFill(HDRAWING drawing, HSYMBOL symbol, int32_t own);
/* Tells the colour of a symbol's line, white for an invisible one. 0 when it has no line. */
int32_t GetSymbolLineColor(HDRAWING drawing, HSYMBOL symbol, COLORREF* color);
/* Colours a symbol's line, or the start of the gradient that it is painted with. 0 when it has no
 * line, as many groups: colour their members then. An invisible line stays so, and the answer is 1.
 */
int32_t SetSymbolLineColor(HDRAWING drawing, HSYMBOL symbol, COLORREF color, int32_t own);

/* ---- transforms: angles in tenths of a degree, counter-clockwise. A member of a group follows the
 * group's own directions: in a mirrored one it turns clockwise, and in one that was turned by 90
 * degrees ScaleSymbol(2, 1) makes it taller. Dimension lines and callouts keep their words,
 * whatever is stretched. Those that measure a width or a height stay level or upright when their
 * drawing is turned ---- */

/* Points are row vectors: x' = a x + c y + tx, y' = b x + d y + ty. */
#ifdef QVX_INTERNAL_NAMES
struct AFFINEMATRIX; /* the same six doubles */
#else
typedef struct AFFINEMATRIX {
    double a, b, c, d, tx, ty;
} AFFINEMATRIX;
#endif

/* Tells a symbol's own transform, without those of groups around it. Only tx and ty are in pixels.
 */
int32_t GetTransform(HDRAWING drawing, HSYMBOL symbol, AFFINEMATRIX* matrix);
/* Replaces it. What GetTransform told changes nothing. This and the moves count in whole pixels of
 * the last view, so that parts miss each other by up to one: to join them, compute a large view
 * first, with DRAWOPTION_VIEW_ONLY. */
int32_t SetTransform(HDRAWING drawing, HSYMBOL symbol, const AFFINEMATRIX* matrix);
/* Moves a symbol. */
int32_t MoveSymbol(HDRAWING drawing, HSYMBOL symbol, const POINT* offset);
/* Turns a symbol about a point. Pictures refuse, but SetTransform turns them. */
int32_t RotateSymbol(HDRAWING drawing, HSYMBOL symbol, int32_t angle, const POINT* centre);
/* Scales a symbol about a point. */
int32_t ScaleSymbol(HDRAWING drawing, HSYMBOL symbol, const POINT* centre, double sx, double sy);
/* Slants a symbol about a point, clockwise: what stands leans to the right when `horizontal`, else
 * what lies sinks to the right. The slope is the angle in radians: 450 slants by 38 degrees. */
int32_t ShearSymbol(HDRAWING drawing, HSYMBOL symbol, int32_t angle, const POINT* centre,
                    int32_t horizontal);

/* ---- order: visible symbols of the current layer; 0 when there is no way to go ---- */

/* Draws a symbol after all others. */
int32_t MoveSymbolToTop(HDRAWING drawing, HSYMBOL symbol);
/* Draws a symbol before all others. */
int32_t MoveSymbolToBottom(HDRAWING drawing, HSYMBOL symbol);
/* Trades places with the symbol above. */
int32_t StepSymbolUp(HDRAWING drawing, HSYMBOL symbol);
/* Trades places with the symbol below. */
int32_t StepSymbolDown(HDRAWING drawing, HSYMBOL symbol);

/* ---- structure: old symbols are looked for on all layers of the page. New ones come from
 * CopySymbol: one that is on a page already would be there twice, and change in both places ---- */

/* Puts a new symbol directly above another one, or on top of the layer for null and for members of
 * groups. */
int32_t InsertSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol, HSYMBOL below);
/* Puts a new symbol on top of a layer. */
int32_t AppendSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol);
/* Takes a symbol off its page and ends it. 0 for members of groups: to take back what changed in a
 * group, copy all of it before. */
int32_t RemoveSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol);
/* Puts a new symbol in an old one's place, middle on middle, and ends that one; `fit` scales it
 * into the old one's box, so that in place of a level line it becomes tiny. To take a change back
 * with a copy that was made before it, use InsertSymbol and RemoveSymbol: they leave the copy where
 * it was. That doesn't suit linked frames: the others show the words of one that is gone. */
int32_t ReplaceSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL oldSymbol,
                      HSYMBOL newSymbol, int32_t fit);
/* Makes a new symbol for the functions above. It ends with the drawing that takes it, or with the
 * library when none does. To end it earlier, put it on a page and remove it. The copy of one of
 * linked frames is on its own, with the words that the frame shows. */
HSYMBOL CopySymbol(HSYMBOL symbol);

/* ---- decimal numbers ---- */

/* Reads a number. Answers the first byte that doesn't belong to it. */
const char* StrToInt(const char* text, int32_t* value);
/* Writes a number, filled with blanks to a width. Answers the bytes written. */
int32_t IntToStr(int32_t value, char* text, int32_t fieldWidth);
/* Does the same. */
int32_t LongToStr(int32_t value, char* text, int32_t fieldWidth);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
