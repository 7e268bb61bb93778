/* The drawing library: load, draw, query, edit and save vector drawings.
 *
 * Texts and paths are bytes; texts are in the code page (1252 unless SetCodePage says otherwise).
 * Functions answer 0 or null for failure unless they say another value: a null handle, a null
 * pointer or a number out of range fails and changes nothing. A symbol handle must be live;
 * IsValidSymbol tells. Call the library from one thread at a time.
 * Points and rectangles are in device units (pixels) of the last DrawPage, unless a name ends in
 * Logical: those are in document units, 1/25400 inch. Page and layer numbers count from 1. */
#ifndef QVXRDR32_H
#define QVXRDR32_H

#include "qvxplatform.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef struct QVX_DRAWING* HDRAWING;
typedef struct QVX_SYMBOL* HSYMBOL;

/* Points are row vectors: x' = a x + c y + tx, y' = b x + d y + ty. */
#ifdef QVX_INTERNAL_NAMES
struct AFFINEMATRIX; /* the same six doubles */
#else
typedef struct AFFINEMATRIX {
    double a, b, c, d, tx, ty;
} AFFINEMATRIX;
#endif

/* ---- loading and saving ---- */
typedef struct LOADDRAWINGPARAMS {
    uint16_t size; /* of this record */
    const char* path;
    int32_t createIfMissing; /* a missing or empty file gives a new drawing */
} LOADDRAWINGPARAMS;

/* Nonzero asks the load to stop. A callback serves one load. */
typedef int32_t (*LoadStatusProc)(uint32_t percent, uintptr_t userValue);
/* Called after each symbol; zero asks the drawing to stop. */
typedef int32_t (*DrawStatusProc)(uintptr_t userValue);

enum { /* SaveDrawing options; without 1 and 2: a record file */
       SAVE_VERSION_1 = 1,
       SAVE_VERSION_2 = 2,
       SAVE_RUN_LENGTH = 0x10 /* a smaller record file */
};

HDRAWING LoadDrawing(const char* path);
HDRAWING LoadDrawingEx(const LOADDRAWINGPARAMS* params);
HDRAWING LoadThumbnail(const char* path); /* only the thumbnails, for DrawThumbnail */
int32_t SaveDrawing(HDRAWING drawing, const char* newPath, uint32_t options);
int32_t FreeDrawing(HDRAWING drawing);
int32_t FreeAllDrawings(void);
int32_t GetDrawingVersion(HDRAWING drawing); /* 1, 2, or 4 for record files */
void SetLoadStatusCallback(LoadStatusProc callback, uintptr_t userValue, uint32_t stepPercent);
void SetDrawStatusCallback(DrawStatusProc callback, uintptr_t userValue); /* null removes it */
uint32_t GetQVXRenderVersion(void);

/* ---- drawing ---- */
enum {                            /* DrawPage options; DrawLayer and DrawSymbol know the first */
       DRAWOPTION_OWN_STYLES = 1, /* paint the page's fill and draw all styles; else hairlines */
       DRAWOPTION_BACKGROUND = 2, /* with the drawing's background page */
       DRAWOPTION_VIEW_ONLY = 4   /* compute and keep the view, draw nothing */
};
enum { /* VIEWFLAGS of DrawPage */
       VIEW_FIT = 1,
       VIEW_ACTUAL_SIZE = 2,
       VIEW_PERCENTAGE = 4,
       VIEW_CENTRE = 8,
       VIEW_STORED_SCALE = 32,
       VIEW_KEEP_STORED = 128, /* the next VIEW_STORED_SCALE still finds the earlier view */
       VIEW_HIDDEN_SYMBOLS = 0x100
};
int32_t DrawPage(HDRAWING drawing, HDC dc, const RECT* target, const RECT* clip,
                 const POINT* offset, uint32_t options, uint32_t viewFlags, uint32_t percentage);
int32_t DrawLayer(HDRAWING drawing, HDC dc, int32_t layer, const RECT* target, uint32_t options,
                  int32_t drawHidden);
int32_t DrawSymbol(HDRAWING drawing, HSYMBOL symbol, HDC dc, const RECT* target, uint32_t options,
                   uint32_t placement, int32_t drawHidden); /* placement 32: the stored view */
int32_t DrawThumbnail(HDRAWING drawing, HDC dc, const RECT* target, intptr_t unused1,
                      intptr_t unused2, intptr_t unused3, intptr_t unused4, intptr_t unused5);
HGLOBAL DrawPageAsMetafile(HDRAWING drawing, HSYMBOL symbol); /* a METAFILEPICT; null: the page */
int32_t GetCurrentScalePercentage(HDRAWING drawing);
int32_t GetCurrentViewOffset(HDRAWING drawing, POINT* offset); /* document units */
int32_t GetSymbolUnion(HDRAWING drawing, HDC dc, RECT* box, uint32_t* dotsPerInch,
                       int32_t includeHidden); /* size of the page's content at actual size */
int32_t GetSymbolUnionLogical(HDRAWING drawing, RECT* box, int32_t includeHidden);
int32_t GetSymbolRect(HDRAWING drawing, HSYMBOL symbol, RECT* box);
int32_t GetSymbolRectLogical(HDRAWING drawing, HSYMBOL symbol, RECT* box);

/* ---- pages and layers: counts and numbers answer -1 for failure ---- */
int32_t GetNumberOfPages(HDRAWING drawing);
int32_t GetNumberOfLayers(HDRAWING drawing); /* of the current page */
int32_t GetCurrentPage(HDRAWING drawing);
int32_t SetCurrentPage(HDRAWING drawing, int32_t page);
int32_t GetCurrentLayer(HDRAWING drawing);
int32_t SetCurrentLayer(HDRAWING drawing, int32_t layer);
int32_t GetPageName(HDRAWING drawing, int32_t page, char* name, int32_t size);
int32_t GetLayerName(HDRAWING drawing, int32_t layer, char* name, int32_t size);
int32_t GetLayerVisibleFlag(HDRAWING drawing, int32_t layer);
int32_t SetLayerVisibleFlag(HDRAWING drawing, int32_t layer, int32_t visible);
int32_t GetCurrentLayerVisibleFlag(HDRAWING drawing);
int32_t SetCurrentLayerVisibleFlag(HDRAWING drawing, int32_t visible);
int32_t SetAllLayerVisibleFlags(HDRAWING drawing, int32_t visible);
enum { FILL_KIND_SOLID = 2, FILL_KIND_GRADIENT = 5, FILL_KIND_NONE = 6 };
int32_t GetPageColor(HDRAWING drawing, uint32_t* fillKind, COLORREF* color1, COLORREF* color2);
int32_t SetPageColor(HDRAWING drawing, uint32_t fillKind, COLORREF color1, COLORREF color2);
HPALETTE GetDrawingPalette(void); /* the caller deletes it */

/* ---- finding symbols ---- */
enum { /* walk flags */
       WALK_CURRENT_LAYER = 1,
       WALK_CURRENT_PAGE = 2,
       WALK_ALL_PAGES = 4,
       WALK_REVERSE = 8, /* topmost first */
       WALK_HIDDEN_LAYERS = 16,
       WALK_HIDDEN_SYMBOLS = 32
};
typedef int32_t (*EnumSymbolsProc)(HSYMBOL symbol, uintptr_t userValue); /* nonzero stops */
HSYMBOL EnumSymbols(HDRAWING drawing, EnumSymbolsProc callback, uintptr_t userValue,
                    uint32_t walkFlags); /* the symbol at which the callback stopped */
int32_t EnumGroupedSymbol(HDRAWING drawing, HSYMBOL group, EnumSymbolsProc callback,
                          uintptr_t userValue, uint32_t walkFlags); /* 1: none stopped it */
int32_t IsValidSymbol(HDRAWING drawing, HSYMBOL symbol);            /* top-level symbols only */
int32_t IsGroupedSymbol(HDRAWING drawing, HSYMBOL symbol);
int32_t GetGroupedSymbolCount(HDRAWING drawing, HSYMBOL group, uint32_t flags); /* -1: no group */
int32_t GetDrawingSymbolCount(HDRAWING drawing, uint32_t walkFlags);
int32_t GetPageSymbolCount(HDRAWING drawing, int32_t page, uint32_t walkFlags);
int32_t GetLayerSymbolCount(HDRAWING drawing, int32_t page, int32_t layer, uint32_t walkFlags);
enum { /* GetSymType */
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
int32_t GetSymType(HDRAWING drawing, HSYMBOL symbol, uint32_t* type);
HSYMBOL SymbolFromID(HDRAWING drawing, int32_t id);
HSYMBOL SymbolFromName(HDRAWING drawing, const char* name);
/* Flags: in 2 all layers, 4 hidden symbols too; out the layer's number when 2 was given. A symbol
 * to start after makes the search go on below it. */
HSYMBOL SymbolFromPoint(HDRAWING drawing, const POINT* point, uint32_t* flags, HSYMBOL after);
HSYMBOL ChildSymbolFromPoint(HDRAWING drawing, HSYMBOL group, const POINT* point, uint32_t* flags);

/* ---- attributes; lengths answer -1 for failure ---- */
int32_t GetSymbolVisibleFlag(HDRAWING drawing, HSYMBOL symbol);
int32_t SetSymbolVisibleFlag(HDRAWING drawing, HSYMBOL symbol, int32_t visible);
int32_t SetAllSymbolVisibleFlags(HDRAWING drawing, int32_t visible); /* of the current layer */
int32_t GetSymbolName(HDRAWING drawing, HSYMBOL symbol, char* name, int32_t size);
int32_t GetSymbolNameLength(HDRAWING drawing, HSYMBOL symbol);
int32_t SetSymbolName(HDRAWING drawing, HSYMBOL symbol, const char* name); /* null removes it */
int32_t GetProperty(HDRAWING drawing, HSYMBOL symbol, const char* property, char* value,
                    int32_t size);
int32_t GetPropertyLength(HDRAWING drawing, HSYMBOL symbol, const char* property);
int32_t SetProperty(HDRAWING drawing, HSYMBOL symbol, const char* property, const char* value);
int32_t GetSymbolID(HDRAWING drawing, HSYMBOL symbol, uint32_t* id);
int32_t SetSymbolID(HDRAWING drawing, HSYMBOL symbol, int32_t id);
int32_t GetSymbolText(HDRAWING drawing, HSYMBOL symbol, char* text, int32_t size);
int32_t GetSymbolTextLength(HDRAWING drawing, HSYMBOL symbol);
int32_t SetSymbolText(HDRAWING drawing, HSYMBOL symbol, const char* text);

typedef struct GRADIENTFILLINFO {
    COLORREF startColor, endColor;
    uint32_t type; /* 0 linear, 1 radial, 2 rectangular, 3 conical */
    uint16_t angle, unused;
    uint32_t parameter1, parameter2, parameter3; /* low bytes */
} GRADIENTFILLINFO;
/* `own` marks the style as the symbol's own: what an enclosing group passes on doesn't replace it.
 */
int32_t GetSymbolFillType(HDRAWING drawing, HSYMBOL symbol, uint32_t* fillKind);
int32_t GetSolidSymbolFill(HDRAWING drawing, HSYMBOL symbol, COLORREF* color);
int32_t SetSolidSymbolFill(HDRAWING drawing, HSYMBOL symbol, COLORREF color, int32_t own);
int32_t GetGradientSymbolFill(HDRAWING drawing, HSYMBOL symbol, GRADIENTFILLINFO* gradient);
int32_t SetGradientSymbolFill(HDRAWING drawing, HSYMBOL symbol, const GRADIENTFILLINFO* gradient,
                              int32_t own);
int32_t SetInvisibleSymbolFill(HDRAWING drawing, HSYMBOL symbol, int32_t own);
int32_t GetSymbolLineColor(HDRAWING drawing, HSYMBOL symbol, COLORREF* color);
int32_t SetSymbolLineColor(HDRAWING drawing, HSYMBOL symbol, COLORREF color, int32_t own);

/* ---- transforms; angles in tenths of a degree, counter-clockwise ---- */
int32_t GetTransform(HDRAWING drawing, HSYMBOL symbol, AFFINEMATRIX* matrix);
int32_t SetTransform(HDRAWING drawing, HSYMBOL symbol, const AFFINEMATRIX* matrix);
int32_t MoveSymbol(HDRAWING drawing, HSYMBOL symbol, const POINT* offset);
int32_t RotateSymbol(HDRAWING drawing, HSYMBOL symbol, int32_t angle, const POINT* centre);
int32_t ScaleSymbol(HDRAWING drawing, HSYMBOL symbol, const POINT* centre, double sx, double sy);
int32_t ShearSymbol(HDRAWING drawing, HSYMBOL symbol, int32_t angle, const POINT* centre,
                    int32_t horizontal);

/* ---- order and structure ---- */
int32_t MoveSymbolToTop(HDRAWING drawing, HSYMBOL symbol); /* within the current layer */
int32_t MoveSymbolToBottom(HDRAWING drawing, HSYMBOL symbol);
int32_t StepSymbolUp(HDRAWING drawing, HSYMBOL symbol);
int32_t StepSymbolDown(HDRAWING drawing, HSYMBOL symbol);
int32_t InsertSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol,
                     HSYMBOL below); /* directly above `below`, or on top of the layer */
int32_t AppendSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol);
int32_t RemoveSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol);
int32_t ReplaceSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL oldSymbol,
                      HSYMBOL newSymbol, int32_t fit);
HSYMBOL CopySymbol(HSYMBOL symbol); /* in no layer yet */

/* ---- decimal numbers ---- */
const char* StrToInt(const char* text, int32_t* value);          /* the first byte not read */
int32_t IntToStr(int32_t value, char* text, int32_t fieldWidth); /* bytes written */
int32_t LongToStr(int32_t value, char* text, int32_t fieldWidth);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
