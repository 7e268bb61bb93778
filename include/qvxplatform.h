/* The platform layer: device contexts, drawing objects, bitmaps, fonts, metafiles and memory
 * blocks that a host shares with the drawing library.
 *
 * Texts are bytes in the code page (1252 unless SetCodePage says otherwise), not UTF-8.
 * The fourth byte of 32-bit pixels is always 0; it is not opacity.
 * Calls answer 0 or null for failure; a null, stale or foreign handle fails and never crashes. */
#ifndef QVXPLATFORM_H
#define QVXPLATFORM_H

#include <stddef.h>
#include <stdint.h>

/* The library itself binds to labels of its own, so that a host function that happens to be
 * called Polygon or Escape can't take over its calls. Hosts use the plain names. */
#ifdef QVX_INTERNAL_NAMES
#define QVX_NAME(name) __asm__("qvx_" #name)
#else
#define QVX_NAME(name)
#endif

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* ---- handles: 32-bit values in pointer types that are never followed ---- */
typedef void* HANDLE;
typedef void* HGDIOBJ;
typedef struct QVX_HGLOBAL* HGLOBAL;
typedef struct QVX_HDC* HDC;
typedef struct QVX_HPEN* HPEN;
typedef struct QVX_HBRUSH* HBRUSH;
typedef struct QVX_HFONT* HFONT;
typedef struct QVX_HBITMAP* HBITMAP;
typedef struct QVX_HPALETTE* HPALETTE;
typedef struct QVX_HRGN* HRGN;
typedef struct QVX_HMETAFILE* HMETAFILE;

typedef uint32_t COLORREF; /* 0x00BBGGRR; high byte 1: palette index, 2: nearest in the palette */
typedef intptr_t LPARAM;

#define RGB(r, g, b)                                                                               \
    ((COLORREF)(((uint32_t)(uint8_t)(r)) | ((uint32_t)(uint8_t)(g) << 8) |                         \
                ((uint32_t)(uint8_t)(b) << 16)))
#define CLR_INVALID 0xFFFFFFFFu

/* ---- records ---- */
typedef struct POINT {
    int32_t x, y;
} POINT;
typedef struct SIZE {
    int32_t cx, cy;
} SIZE;
typedef struct RECT {
    int32_t left, top, right, bottom;
} RECT;

typedef struct LOGPEN {
    uint32_t lopnStyle;
    POINT lopnWidth; /* x is the width; y is not used */
    COLORREF lopnColor;
} LOGPEN;
typedef struct LOGBRUSH {
    uint32_t lbStyle;
    COLORREF lbColor;
    uint32_t lbHatch; /* HandleValue of the pattern, or a hatch from 0 to 5: - | \ / + x */
} LOGBRUSH;
typedef struct LOGFONTA {
    /* lfEscapement turns the text, in tenths of a degree counter-clockwise. */
    int32_t lfHeight, lfWidth, lfEscapement, lfOrientation, lfWeight;
    uint8_t lfItalic, lfUnderline, lfStrikeOut, lfCharSet;
    uint8_t lfOutPrecision, lfClipPrecision, lfQuality, lfPitchAndFamily;
    char lfFaceName[32]; /* in the code page */
} LOGFONTA;

typedef struct BITMAPINFOHEADER {
    uint32_t biSize;
    int32_t biWidth, biHeight;
    uint16_t biPlanes, biBitCount;
    uint32_t biCompression, biSizeImage;
    int32_t biXPelsPerMeter, biYPelsPerMeter;
    uint32_t biClrUsed, biClrImportant;
} BITMAPINFOHEADER;
typedef struct RGBQUAD {
    uint8_t rgbBlue, rgbGreen, rgbRed, rgbReserved;
} RGBQUAD;
typedef struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    RGBQUAD bmiColors[1];
} BITMAPINFO;
typedef struct BITMAP {
    int32_t bmType, bmWidth, bmHeight, bmWidthBytes;
    uint16_t bmPlanes, bmBitsPixel;
    void* bmBits; /* only for bitmaps of CreateDIBSection */
} BITMAP;

typedef struct PALETTEENTRY {
    uint8_t peRed, peGreen, peBlue, peFlags;
} PALETTEENTRY;
typedef struct LOGPALETTE {
    uint16_t palVersion, palNumEntries;
    PALETTEENTRY palPalEntry[1];
} LOGPALETTE;

typedef struct TEXTMETRICA {
    int32_t tmHeight, tmAscent, tmDescent, tmInternalLeading, tmExternalLeading;
    int32_t tmAveCharWidth, tmMaxCharWidth, tmWeight, tmOverhang;
    int32_t tmDigitizedAspectX, tmDigitizedAspectY;
    uint8_t tmFirstChar, tmLastChar, tmDefaultChar, tmBreakChar;
    uint8_t tmItalic, tmUnderlined, tmStruckOut, tmPitchAndFamily, tmCharSet;
} TEXTMETRICA;

#pragma pack(push, 2)
typedef struct METAHEADER {
    uint16_t mtType, mtHeaderSize, mtVersion;
    uint32_t mtSize;
    uint16_t mtNoObjects;
    uint32_t mtMaxRecord;
    uint16_t mtNoParameters;
} METAHEADER;
typedef struct METARECORD {
    uint32_t rdSize; /* in words, with these six bytes */
    uint16_t rdFunction;
    uint16_t rdParm[1];
} METARECORD;
#pragma pack(pop)
/* A metafile that fits any box. DrawPageAsMetafile answers one in a block. To play it into a box:
 *
 *     SetMapMode(dc, MM_ANISOTROPIC);
 *     SetViewportOrgEx(dc, left, top, NULL);
 *     SetViewportExtEx(dc, width, height, NULL);
 *     PlayMetaFile(dc, picture->hMF); */
typedef struct METAFILEPICT {
    int32_t mm;         /* MM_ANISOTROPIC */
    int32_t xExt, yExt; /* the size that it was drawn for, in 1/100 millimetre */
    HMETAFILE hMF;
} METAFILEPICT;
typedef struct HANDLETABLE {
    HGDIOBJ objectHandle[1];
} HANDLETABLE;

/* A device made to order, for hosts without a printer driver and for tests. The first seven numbers
 * are needed, such as DT_RASPRINTER, 2480, 3508, 300, 300, 1, 24; the rest may be 0. With one bit,
 * each colour is black or white, and only photographs become dots: hosts that want greys describe
 * 24 bits, and make the dots of their printer themselves. */
typedef struct DEVICEDESCRIPTION {
    int32_t technology, width, height, dpiX, dpiY, planes, bitsPerPixel;
    int32_t paletteSize, reservedColors, deviceFonts; /* paletteSize > 0 adds the palette bit */
    uint32_t curveCaps, lineCaps, polygonalCaps, rasterCaps;
    int32_t pageWidth, pageHeight, offsetX, offsetY; /* physical page, printing offset, pixels */
    const char* technologyText;                      /* "PostScript", "WPS", null */
    const int32_t* escapes;
    int32_t escapeCount;
    uint32_t pathCaps;
} DEVICEDESCRIPTION;
typedef struct ESCAPELOGENTRY {
    int32_t code, size;
    uint8_t input[64]; /* the first bytes of the input, the rest 0 */
} ESCAPELOGENTRY;

/* ---- constants ---- */
/* GlobalAlloc */
enum { GMEM_FIXED = 0, GMEM_MOVEABLE = 0x2, GMEM_ZEROINIT = 0x40, GMEM_SHARE = 0x2000 };
/* GetDeviceCaps */
enum {
    TECHNOLOGY = 2,
    HORZSIZE = 4,
    VERTSIZE = 6,
    HORZRES = 8,
    VERTRES = 10,
    BITSPIXEL = 12,
    PLANES = 14,
    NUMFONTS = 22,
    NUMCOLORS = 24,
    CURVECAPS = 28,
    LINECAPS = 30,
    POLYGONALCAPS = 32,
    RASTERCAPS = 38,
    ASPECTX = 40,
    ASPECTY = 42,
    LOGPIXELSX = 88,
    LOGPIXELSY = 90,
    SIZEPALETTE = 104,
    NUMRESERVED = 106,
    COLORRES = 108
};
enum { DT_PLOTTER = 0, DT_RASDISPLAY = 1, DT_RASPRINTER = 2, DT_METAFILE = 5 }; /* TECHNOLOGY */
enum { CC_CHORD = 4, CC_ELLIPSES = 8, CC_ROUNDRECT = 0x100 };                   /* CURVECAPS */
enum { LC_POLYLINE = 2 };                                                       /* LINECAPS */
enum { PC_RECTANGLE = 2 };                                                      /* POLYGONALCAPS */
enum { RC_BITBLT = 1, RC_PALETTE = 0x100 };                                     /* RASTERCAPS */
enum { TRANSPARENT = 1, OPAQUE = 2 };                                           /* SetBkMode */
enum { ALTERNATE = 1, WINDING = 2 };                              /* SetPolyFillMode */
enum { R2_NOT = 6, R2_XORPEN = 7, R2_NOP = 11, R2_COPYPEN = 13 }; /* SetROP2 */
enum { COLORONCOLOR = 3 };                                        /* SetStretchBltMode */
/* SetTextAlign */
enum {
    TA_NOUPDATECP = 0,
    TA_UPDATECP = 1,
    TA_LEFT = 0,
    TA_RIGHT = 2,
    TA_CENTER = 6,
    TA_TOP = 0,
    TA_BOTTOM = 8,
    TA_BASELINE = 24
};
/* SetMapMode. From MM_LOMETRIC to MM_TWIPS y grows upwards. */
enum {
    MM_TEXT = 1,   /* pixels */
    MM_LOMETRIC,   /* 1/10 millimetre */
    MM_HIMETRIC,   /* 1/100 millimetre */
    MM_LOENGLISH,  /* 1/100 inch */
    MM_HIENGLISH,  /* 1/1000 inch */
    MM_TWIPS,      /* 1/1440 inch */
    MM_ISOTROPIC,  /* as SetWindowExtEx and SetViewportExtEx say, the same both ways */
    MM_ANISOTROPIC /* as they say */
};
/* LOGPEN styles */
enum { PS_SOLID = 0, PS_DASH, PS_DOT, PS_DASHDOT, PS_DASHDOTDOT, PS_NULL, PS_INSIDEFRAME };
enum { BS_SOLID = 0, BS_NULL = 1, BS_HATCHED = 2, BS_PATTERN = 3, BS_DIBPATTERN = 5 };
/* GetStockObject */
enum {
    WHITE_BRUSH = 0,
    LTGRAY_BRUSH,
    GRAY_BRUSH,
    DKGRAY_BRUSH,
    BLACK_BRUSH,
    NULL_BRUSH,
    WHITE_PEN,
    BLACK_PEN,
    NULL_PEN,
    OEM_FIXED_FONT = 10,
    ANSI_FIXED_FONT = 11,
    ANSI_VAR_FONT = 12,
    SYSTEM_FONT = 13,
    DEVICE_DEFAULT_FONT = 14,
    DEFAULT_PALETTE = 15,
    SYSTEM_FIXED_FONT = 16
};
enum { RGN_ERROR = 0, NULLREGION = 1, SIMPLEREGION = 2, COMPLEXREGION = 3 };
enum { RGN_AND = 1, RGN_OR = 2, RGN_DIFF = 4, RGN_COPY = 5 };
enum { DIB_RGB_COLORS = 0, DIB_PAL_COLORS = 1 };
enum { BI_RGB = 0, BI_RLE8 = 1, BI_RLE4 = 2, BI_BITFIELDS = 3 };
enum { ETO_OPAQUE = 2, ETO_CLIPPED = 4 };
enum { FW_NORMAL = 400, FW_BOLD = 700 };
enum { ANSI_CHARSET = 0, DEFAULT_CHARSET = 1, SYMBOL_CHARSET = 2, SHIFTJIS_CHARSET = 128 };
enum { DEFAULT_PITCH = 0, FIXED_PITCH = 1, VARIABLE_PITCH = 2 };
enum { FF_DONTCARE = 0, FF_ROMAN = 0x10, FF_SWISS = 0x20, FF_MODERN = 0x30 };
#define SRCCOPY 0x00CC0020u
#define SRCPAINT 0x00EE0086u
#define SRCAND 0x008800C6u
#define SRCINVERT 0x00660046u
#define PATCOPY 0x00F00021u
#define PATINVERT 0x005A0049u
#define DSTINVERT 0x00550009u
#define BLACKNESS 0x00000042u
#define WHITENESS 0x00FF0062u

/* ---- handles ---- */

/* Tells a handle's 32 bits, as LOGBRUSH holds them. */
uint32_t HandleValue(HANDLE handle) QVX_NAME(HandleValue);
/* Makes a handle of them again. */
HANDLE HandleFromValue(uint32_t value) QVX_NAME(HandleFromValue);
/* Counts the live handles of all kinds, for hosts that look for leaks. The library keeps some of
 * its own: compare the counts after the same work done twice. */
int32_t HandleCount(void) QVX_NAME(HandleCount);

/* ---- errors ---- */

/* Answers of GetLastError. */
enum {
    ERROR_FILE_NOT_FOUND = 2,
    ERROR_PATH_NOT_FOUND = 3, /* there is no such folder */
    ERROR_ACCESS_DENIED = 5,  /* not allowed, or a folder */
    ERROR_NOT_ENOUGH_MEMORY = 8,
    ERROR_INVALID_DATA = 13, /* damaged, or no drawing */
    ERROR_WRITE_PROTECT = 19,
    ERROR_SHARING_VIOLATION = 32, /* another drawing or program holds the file */
    ERROR_NOT_SUPPORTED = 50,     /* the file's form can't hold the drawing */
    ERROR_DISK_FULL = 112,
    ERROR_CANCELLED = 1223 /* by a callback */
};
/* Tells why this thread's last load or save failed. Ask directly after the failure: calls that
 * succeed may change it, and most others that fail leave it as it was. */
uint32_t GetLastError(void) QVX_NAME(GetLastError);

/* ---- global memory: movable blocks, counted locks ---- */

/* Makes a block. Its bytes are zeros only with GMEM_ZEROINIT. */
HGLOBAL GlobalAlloc(uint32_t flags, size_t size) QVX_NAME(GlobalAlloc);
/* Tells where a block's bytes are, until as many calls of GlobalUnlock. */
void* GlobalLock(HGLOBAL block) QVX_NAME(GlobalLock);
/* Ends a lock. Nonzero while others are left. */
int GlobalUnlock(HGLOBAL block) QVX_NAME(GlobalUnlock);
/* Changes a block's size; its bytes may move. Null leaves it as it was. */
HGLOBAL GlobalReAlloc(HGLOBAL block, size_t size, uint32_t flags) QVX_NAME(GlobalReAlloc);
/* Ends a block, a locked one too. Null for success. */
HGLOBAL GlobalFree(HGLOBAL block) QVX_NAME(GlobalFree);
/* Tells the size that was asked for. */
size_t GlobalSize(HGLOBAL block) QVX_NAME(GlobalSize);
/* Finds the block that begins at an address. */
HGLOBAL GlobalHandle(const void* address) QVX_NAME(GlobalHandle);

/* ---- device contexts ---- */

/* Makes a context on the screen, which is memory too. The driver is "display"; the rest is null. */
HDC CreateDCA(const char* driver, const char* device, const char* port, const void* mode)
    QVX_NAME(CreateDCA);
/* Makes one that measures and draws nothing. */
HDC CreateICA(const char* driver, const char* device, const char* port, const void* mode)
    QVX_NAME(CreateICA);
/* Makes a context that draws into memory: into the bitmap that SelectObject gives it. Null makes it
 * like the screen. */
HDC CreateCompatibleDC(HDC like) QVX_NAME(CreateCompatibleDC);
/* Ends a context, but not what was selected into it. */
int DeleteDC(HDC dc) QVX_NAME(DeleteDC);
/* Keeps a context's state. Answers its level, from 1. */
int SaveDC(HDC dc) QVX_NAME(SaveDC);
/* Takes the state of a level back, or goes back so many levels when it is negative. */
int RestoreDC(HDC dc, int level) QVX_NAME(RestoreDC);
/* Tells what a device is and can do. */
int GetDeviceCaps(HDC dc, int index) QVX_NAME(GetDeviceCaps);
/* Makes a device to order, such as a printer: white, and GetPixel and BitBlt read it. */
HDC CreateDescribedDC(const DEVICEDESCRIPTION* description) QVX_NAME(CreateDescribedDC);
/* Replaces the screen; null brings the usual one back. Call it before the first call of the drawing
 * library, which asks the screen once. */
int SetScreenDescription(const DEVICEDESCRIPTION* description) QVX_NAME(SetScreenDescription);
/* Copies what a described device was told apart from drawing. Answers the number of all entries. */
int32_t ReadEscapeLog(HDC dc, ESCAPELOGENTRY* entries, int32_t capacity) QVX_NAME(ReadEscapeLog);

/* ---- drawing state: setters answer the old value, and 0 for one that there isn't ---- */

/* What lies between letters, dashes and hatches: OPAQUE gives it the background colour. */
int SetBkMode(HDC dc, int mode) QVX_NAME(SetBkMode);
int GetBkMode(HDC dc) QVX_NAME(GetBkMode);
/* What is inside of outlines that cross: every second part, or all for WINDING. */
int SetPolyFillMode(HDC dc, int mode) QVX_NAME(SetPolyFillMode);
int GetPolyFillMode(HDC dc) QVX_NAME(GetPolyFillMode);
/* How pens and brushes mix with what is there. */
int SetROP2(HDC dc, int operation) QVX_NAME(SetROP2);
int GetROP2(HDC dc) QVX_NAME(GetROP2);
/* Kept for the host: every mode stretches as COLORONCOLOR does. */
int SetStretchBltMode(HDC dc, int mode) QVX_NAME(SetStretchBltMode);
int GetStretchBltMode(HDC dc) QVX_NAME(GetStretchBltMode);
/* Room behind each letter. */
int SetTextCharacterExtra(HDC dc, int extra) QVX_NAME(SetTextCharacterExtra);
int GetTextCharacterExtra(HDC dc) QVX_NAME(GetTextCharacterExtra);
/* Which point of a text is given to ExtTextOutA. */
int SetTextAlign(HDC dc, int alignment) QVX_NAME(SetTextAlign);
int GetTextAlign(HDC dc) QVX_NAME(GetTextAlign);
/* The colour of gaps and backgrounds, and that of one bits in bitmaps of one bit. */
COLORREF SetBkColor(HDC dc, COLORREF color) QVX_NAME(SetBkColor);
COLORREF GetBkColor(HDC dc) QVX_NAME(GetBkColor);
/* The colour of texts, and that of zero bits in bitmaps of one bit. */
COLORREF SetTextColor(HDC dc, COLORREF color) QVX_NAME(SetTextColor);
COLORREF GetTextColor(HDC dc) QVX_NAME(GetTextColor);
/* The unit of all coordinates that a context gets: pixels at first. */
int SetMapMode(HDC dc, int mode) QVX_NAME(SetMapMode);
/* The point in these units that lies at the viewport's origin, which is in pixels. */
int SetWindowOrgEx(HDC dc, int x, int y, POINT* old) QVX_NAME(SetWindowOrgEx);
int SetViewportOrgEx(HDC dc, int x, int y, POINT* old) QVX_NAME(SetViewportOrgEx);
/* In MM_ISOTROPIC and MM_ANISOTROPIC, so many units are as long as so many pixels. */
int SetWindowExtEx(HDC dc, int x, int y, SIZE* old) QVX_NAME(SetWindowExtEx);
int SetViewportExtEx(HDC dc, int x, int y, SIZE* old) QVX_NAME(SetViewportExtEx);

/* ---- drawing objects ---- */

/* Makes a context draw with a pen, brush or font, or into a bitmap. Answers the one before. */
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object) QVX_NAME(SelectObject);
/* Ends a pen, brush, font, bitmap, palette or region. 0 while a context holds it. */
int DeleteObject(HGDIOBJ object) QVX_NAME(DeleteObject);
/* Answers a pen, brush or font that needs no end, such as WHITE_BRUSH. */
HGDIOBJ GetStockObject(int index) QVX_NAME(GetStockObject);
/* Copies the LOGPEN, LOGBRUSH, LOGFONTA or BITMAP of an object. Answers the bytes copied. */
int GetObjectA(HGDIOBJ object, int size, void* record) QVX_NAME(GetObjectA);
/* Makes a pen. A width of 0 is one pixel in any unit; dashes need that. */
HPEN CreatePenIndirect(const LOGPEN* pen) QVX_NAME(CreatePenIndirect);
/* Makes a brush of one colour, a hatch or a pattern, whose pixels it copies. Devices with more dots
 * to the inch than a usual screen show them larger. */
HBRUSH CreateBrushIndirect(const LOGBRUSH* brush) QVX_NAME(CreateBrushIndirect);
/* Makes a brush of one colour, as RGB(255, 0, 0). */
HBRUSH CreateSolidBrush(COLORREF color) QVX_NAME(CreateSolidBrush);
/* Makes a palette of 1 to 1024 colours; its version is 0x300. */
HPALETTE CreatePalette(const LOGPALETTE* palette) QVX_NAME(CreatePalette);
/* Copies colours out of a palette. Answers their number. */
uint32_t GetPaletteEntries(HPALETTE palette, uint32_t first, uint32_t count, PALETTEENTRY* entries)
    QVX_NAME(GetPaletteEntries);
/* Changes colours of a palette. Answers their number. */
uint32_t SetPaletteEntries(HPALETTE palette, uint32_t first, uint32_t count,
                           const PALETTEENTRY* entries) QVX_NAME(SetPaletteEntries);
/* Does the same, but only with entries whose peFlags are 1. */
uint32_t AnimatePalette(HPALETTE palette, uint32_t first, uint32_t count,
                        const PALETTEENTRY* entries) QVX_NAME(AnimatePalette);
/* Gives a context a palette. Answers the one before. */
HPALETTE SelectPalette(HDC dc, HPALETTE palette, int background) QVX_NAME(SelectPalette);
/* Gives a palette device the colours of its context. Answers how many changed. */
uint32_t RealizePalette(HDC dc) QVX_NAME(RealizePalette);

/* ---- regions and the clip, in device pixels; right and bottom lie outside ---- */

/* Makes a region of a rectangle. */
HRGN CreateRectRgn(int left, int top, int right, int bottom) QVX_NAME(CreateRectRgn);
/* Makes one of the pixels that a polygon fills. */
HRGN CreatePolygonRgn(const POINT* points, int count, int mode) QVX_NAME(CreatePolygonRgn);
/* Puts the combination of two regions into a third one, which may be one of them. Answers its kind,
 * as the next three do: NULLREGION is empty. */
int CombineRgn(HRGN out, HRGN a, HRGN b, int how) QVX_NAME(CombineRgn);
/* Tells the box around a region. */
int GetRgnBox(HRGN region, RECT* box) QVX_NAME(GetRgnBox);
/* Tells the box around what a context can paint, in its units. */
int GetClipBox(HDC dc, RECT* box) QVX_NAME(GetClipBox);
/* Lets a context paint only inside a region, which it copies; null: everywhere. */
int SelectClipRgn(HDC dc, HRGN region) QVX_NAME(SelectClipRgn);

/* ---- shapes: the pen draws the outline, the brush fills it ---- */

/* Draws a polygon, which closes itself. */
int Polygon(HDC dc, const POINT* points, int count) QVX_NAME(Polygon);
/* Draws a line through points. Screens and bitmaps leave out its last pixel. */
int Polyline(HDC dc, const POINT* points, int count) QVX_NAME(Polyline);
/* Draws polygons as one figure: where they overlap, the fill mode decides. */
int PolyPolygon(HDC dc, const POINT* points, const int* counts, int figures) QVX_NAME(PolyPolygon);
/* Draws Bezier curves: a start, and three points for each. */
int PolyBezier(HDC dc, const POINT* points, uint32_t count) QVX_NAME(PolyBezier);
/* Draws a rectangle. Its right and bottom lie outside, as those of all boxes below. */
int Rectangle(HDC dc, int left, int top, int right, int bottom) QVX_NAME(Rectangle);
/* Draws the ellipse in a box. */
int Ellipse(HDC dc, int left, int top, int right, int bottom) QVX_NAME(Ellipse);
/* Draws a rectangle with round corners; an ellipse of this width and height fits into each. */
int RoundRect(HDC dc, int left, int top, int right, int bottom, int width, int height)
    QVX_NAME(RoundRect);
/* Draws the part of an ellipse from one ray to another, counter-clockwise. Each ray leads from the
 * centre through a point. */
int Arc(HDC dc, int left, int top, int right, int bottom, int xStart, int yStart, int xEnd,
        int yEnd) QVX_NAME(Arc);
/* Draws the same, closed by a straight line and filled. */
int Chord(HDC dc, int left, int top, int right, int bottom, int xStart, int yStart, int xEnd,
          int yEnd) QVX_NAME(Chord);
/* Draws the same, closed through the centre and filled. */
int Pie(HDC dc, int left, int top, int right, int bottom, int xStart, int yStart, int xEnd,
        int yEnd) QVX_NAME(Pie);

/* ---- bitmaps and device-independent bitmaps ----
 * 32-bit pixels are blue, green, red and 0: the fourth byte is not opacity. */

/* Makes a bitmap: one plane of 32 bits fits every host. Without data it is black. Rows begin with
 * the top one, and each is padded to an even number of bytes. */
HBITMAP CreateBitmap(int width, int height, uint32_t planes, uint32_t bits, const void* data)
    QVX_NAME(CreateBitmap);
/* Makes a bitmap of a context's depth: that of a new memory context is one bit. */
HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height) QVX_NAME(CreateCompatibleBitmap);
/* Makes a bitmap whose pixels stay at *bits, so that a host needs no copy. Rows go upwards unless
 * biHeight is negative. The section is null, the offset 0. */
HBITMAP CreateDIBSection(HDC dc, const BITMAPINFO* info, uint32_t usage, void** bits,
                         HANDLE section, uint32_t offset) QVX_NAME(CreateDIBSection);
/* Copies the pixels, in rows as CreateBitmap takes them. Answers the bytes copied. */
int32_t GetBitmapBits(HBITMAP bitmap, int32_t size, void* bits) QVX_NAME(GetBitmapBits);
/* Replaces them by such rows. */
int32_t SetBitmapBits(HBITMAP bitmap, uint32_t size, const void* bits) QVX_NAME(SetBitmapBits);
/* Draws a part of a DIB at any size. Answers the part's height. sourceY counts from the lowest row,
 * or from the top one where biHeight is negative. */
int StretchDIBits(HDC dc, int x, int y, int width, int height, int sourceX, int sourceY,
                  int sourceWidth, int sourceHeight, const void* bits, const BITMAPINFO* info,
                  uint32_t usage, uint32_t operation) QVX_NAME(StretchDIBits);
/* Copies rows of a DIB into a bitmap that no context holds. Answers their number. */
int SetDIBits(HDC dc, HBITMAP bitmap, uint32_t first, uint32_t rows, const void* bits,
              const BITMAPINFO* info, uint32_t usage) QVX_NAME(SetDIBits);
/* Copies rows of such a bitmap, lowest first, in the depth that the header asks for: 1, 4, 8, 24 or
 * 32 bits. Without bits it only completes the header. */
int GetDIBits(HDC dc, HBITMAP bitmap, uint32_t first, uint32_t rows, void* bits, BITMAPINFO* info,
              uint32_t usage) QVX_NAME(GetDIBits);
/* Answers 1: what was drawn is always there at once. */
int GdiFlush(void) QVX_NAME(GdiFlush);

/* ---- blits and pixels ---- */

/* Copies pixels from one context to another, or within one. */
int BitBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
           uint32_t operation) QVX_NAME(BitBlt);
/* Copies them at another size; negative sizes mirror. */
int StretchBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
               int sourceWidth, int sourceHeight, uint32_t operation) QVX_NAME(StretchBlt);
/* Paints a box with the selected brush, or white or black for WHITENESS and BLACKNESS. */
int PatBlt(HDC dc, int x, int y, int width, int height, uint32_t operation) QVX_NAME(PatBlt);
/* Tells a pixel's colour. CLR_INVALID where the context can't paint. */
COLORREF GetPixel(HDC dc, int x, int y) QVX_NAME(GetPixel);
/* Paints a pixel. Answers the colour that it got. */
COLORREF SetPixel(HDC dc, int x, int y, COLORREF color) QVX_NAME(SetPixel);
/* Tells which colour a device shows for this one. */
COLORREF GetNearestColor(HDC dc, COLORREF color) QVX_NAME(GetNearestColor);
/* Paints a rectangle; its right and bottom lie outside. */
int FillRect(HDC dc, const RECT* box, HBRUSH brush) QVX_NAME(FillRect);
/* Inverts its pixels. */
int InvertRect(HDC dc, const RECT* box) QVX_NAME(InvertRect);

/* ---- fonts and text: bytes in the code page, 1252 unless SetCodePage says otherwise ---- */

/* Makes a font. A face that isn't installed gives the one nearest to it. Negative heights are the
 * size of the letters, positive ones that of a line. */
HFONT CreateFontIndirectA(const LOGFONTA* font) QVX_NAME(CreateFontIndirectA);
/* Does the same. */
HFONT CreateFontA(int height, int width, int escapement, int orientation, int weight,
                  uint32_t italic, uint32_t underline, uint32_t strikeout, uint32_t charset,
                  uint32_t outPrecision, uint32_t clipPrecision, uint32_t quality, uint32_t pitch,
                  const char* face) QVX_NAME(CreateFontA);
/* Measures the selected font. */
int GetTextMetricsA(HDC dc, TEXTMETRICA* metrics) QVX_NAME(GetTextMetricsA);
/* Copies the name of the family that it really is. Answers the bytes copied. */
int GetTextFaceA(HDC dc, int size, char* face) QVX_NAME(GetTextFaceA);
/* Measures a text, as if it were not turned. */
int GetTextExtentPointA(HDC dc, const char* text, int count, SIZE* size)
    QVX_NAME(GetTextExtentPointA);
/* Draws a text. The box is needed for ETO_OPAQUE and ETO_CLIPPED; the advances, one for each byte,
 * may be null. */
int ExtTextOutA(HDC dc, int x, int y, uint32_t options, const RECT* box, const char* text,
                uint32_t count, const int32_t* advances) QVX_NAME(ExtTextOutA);
/* Says how all texts are coded: 1252 for Western European, 932 for Japanese ones. */
void SetCodePage(int codePage) QVX_NAME(SetCodePage);

/* ---- metafiles: recorded calls ---- */

/* Nonzero goes on. */
typedef int (*MFENUMPROC)(HDC dc, HANDLETABLE* table, METARECORD* record, int objects,
                          LPARAM value);

/* Makes a context that records what is drawn: into a file, or in memory for null. FillRect,
 * InvertRect, PolyBezier, SetTextCharacterExtra, palettes and clips can't be recorded and answer 0.
 * Coordinates have 16 bits: what is further away is recorded at -32768 or 32767. */
HDC CreateMetaFileA(const char* path) QVX_NAME(CreateMetaFileA);
/* Ends such a context, and makes a metafile of it. */
HMETAFILE CloseMetaFile(HDC dc) QVX_NAME(CloseMetaFile);
/* Ends a metafile, but no file. */
int DeleteMetaFile(HMETAFILE metafile) QVX_NAME(DeleteMetaFile);
/* Copies a metafile's bytes, or tells their number when bits is null. */
uint32_t GetMetaFileBitsEx(HMETAFILE metafile, uint32_t size, void* bits)
    QVX_NAME(GetMetaFileBitsEx);
/* Makes a metafile of such bytes. */
HMETAFILE SetMetaFileBitsEx(uint32_t size, const uint8_t* bits) QVX_NAME(SetMetaFileBitsEx);
/* Draws a metafile. 0 when it is damaged; what came before that stays. */
int PlayMetaFile(HDC dc, HMETAFILE metafile) QVX_NAME(PlayMetaFile);
/* Calls back for each record. 0 when a call stopped it, or the metafile is damaged. */
int EnumMetaFile(HDC dc, HMETAFILE metafile, MFENUMPROC callback, LPARAM value)
    QVX_NAME(EnumMetaFile);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
