// The engine's process-wide objects: from start-up to shut-down they belong to the engine, and
// everybody else borrows them.
#pragma once

#include "engine/device/device_info.h"
#include "engine/text/font_record.h"
#include "geometry/geometry_types.h"

class CDCState;
class CEffectStyle;
class CFillStyle;
class CGlyphCache;
class CLineEndStyle;
class CLineStyle;
struct FONTLIST;

// Nested starts count; the last stop takes everything down.
void GreEngineInit();
void GreEngineTerm();

// Holds the engine up for its own lifetime.
class CGreStartCounter
{
public:
    CGreStartCounter() { GreEngineInit(); }
    CGreStartCounter(const CGreStartCounter&) = delete;
    CGreStartCounter& operator=(const CGreStartCounter&) = delete;
    ~CGreStartCounter() { GreEngineTerm(); }
};

inline const XFORMENTRY GreIdentity;

extern FONTREC GreSystemFontRec;
extern FONTREC GreSystemFixedFontRec;
extern FONTREC GreOemFixedFontRec;
extern FONTREC GreAnsiFixedFontRec;
extern FONTREC GreAnsiVarFontRec;
extern FONTREC GreDeviceDefaultFontRec;

extern CLineStyle* GreNoLine;
extern CLineEndStyle* GreNoLineEnd;
extern CFillStyle* GreNoFill;
extern CEffectStyle* GreNoEffect;
extern CLineStyle* GreBlackHairline;
extern CLineStyle* GreWhiteHairline;
extern CFillStyle* GreBlackFill;
extern CFillStyle* GreBlackWindingFill;
extern CFillStyle* GreDarkGreyFill;
extern CFillStyle* GreGreyFill;
extern CFillStyle* GreLightGreyFill;
extern CFillStyle* GreWhiteFill;

extern DEVICEINFO GreScreenInfo;
extern HPALETTE GreEnginePalette; // null unless the screen has a palette
extern HDC GreMeasureDC;          // measures text
extern CDCState* GreMeasureState; // of GreMeasureDC
extern CGlyphCache* GreGlyphCache;

const FONTLIST& GreGetFontList(); // of the screen; read again as long as it is empty
