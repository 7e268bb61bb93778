// What a metafile context writes: one record for each drawing call. Shape, text and state calls
// hand their logical arguments on; everything that has no record answers 0.
#pragma once

#include "platform/platform.h"

#include <initializer_list>
#include <span>

class DrawingObject;

class MetafileRecorder
{
public:
    virtual ~MetafileRecorder() = default;

    // Arguments in the order of the call; the record holds the last one first, cut to 16 bits.
    virtual int Record(uint16_t function, std::initializer_list<int> arguments) = 0;
    virtual int RecordColor(uint16_t function, COLORREF color) = 0;
    virtual int RecordPoints(uint16_t function, std::span<const POINT> points) = 0;
    virtual int RecordPolyPolygon(std::span<const POINT> points, std::span<const int> counts) = 0;
    virtual int RecordText(int x, int y, uint32_t options, const RECT* box,
                           std::span<const char> text, const int32_t* advances) = 0;
    virtual int RecordEscape(int code, std::span<const uint8_t> data) = 0;
    // The object's own record at its first select, then the select.
    virtual int RecordSelect(DrawingObject& object) = 0;
    virtual void ObjectDeleted(DrawingObject& object) = 0;
    // Source bits as a packed device-independent bitmap follow the arguments.
    virtual int RecordDib(uint16_t function, uint32_t operation,
                          std::initializer_list<int> arguments, std::span<const uint8_t> dib) = 0;
};

enum : uint16_t { // record functions
    META_SAVEDC = 0x001E,
    META_RESTOREDC = 0x0127,
    META_SETBKMODE = 0x0102,
    META_SETMAPMODE = 0x0103,
    META_SETROP2 = 0x0104,
    META_SETPOLYFILLMODE = 0x0106,
    META_SETSTRETCHBLTMODE = 0x0107,
    META_SETTEXTCHAREXTRA = 0x0108,
    META_SETTEXTALIGN = 0x012E,
    META_SETBKCOLOR = 0x0201,
    META_SETTEXTCOLOR = 0x0209,
    META_SETWINDOWORG = 0x020B,
    META_SETWINDOWEXT = 0x020C,
    META_SETVIEWPORTORG = 0x020D,
    META_SETVIEWPORTEXT = 0x020E,
    META_OFFSETWINDOWORG = 0x020F,
    META_OFFSETVIEWPORTORG = 0x0211,
    META_SCALEWINDOWEXT = 0x0410,
    META_SCALEVIEWPORTEXT = 0x0412,
    META_MOVETO = 0x0214,
    META_LINETO = 0x0213,
    META_POLYGON = 0x0324,
    META_POLYLINE = 0x0325,
    META_POLYPOLYGON = 0x0538,
    META_RECTANGLE = 0x041B,
    META_ELLIPSE = 0x0418,
    META_ROUNDRECT = 0x061C,
    META_ARC = 0x0817,
    META_PIE = 0x081A,
    META_CHORD = 0x0830,
    META_PATBLT = 0x061D,
    META_SETPIXEL = 0x041F,
    META_EXTTEXTOUT = 0x0A32,
    META_TEXTOUT = 0x0521,
    META_ESCAPE = 0x0626,
    META_DIBSTRETCHBLT = 0x0B41,
    META_STRETCHDIB = 0x0F43,
    META_CREATEPENINDIRECT = 0x02FA,
    META_CREATEFONTINDIRECT = 0x02FB,
    META_CREATEBRUSHINDIRECT = 0x02FC,
    META_DIBCREATEPATTERNBRUSH = 0x0142,
    META_SELECTOBJECT = 0x012D,
    META_DELETEOBJECT = 0x01F0
};
