// Installed fonts for descriptions whose face is missing or unknown.
#pragma once

#include "engine/text/font_record.h"

// Completes the record with what is shown for it: face, size, style, pitch and character set. A
// face that isn't given is chosen by pitch and family. False: no font of its kind is installed.
bool FontMatchLogFont(HWND window, LOGFONTA& font);

// A face with outlines of this pitch, family and character set, else any of the character set.
// Without a pitch or a family any will do; character set 0 is that of the system font. False: the
// face is empty.
bool FontFaceForFamily(uint8_t pitchAndFamily, uint8_t charSet, char (&face)[FONTREC::kFaceSize]);

// A face with outlines of the record's character set, pitch and family. False: nothing changed.
bool FontFaceFallback(HWND window, LOGFONTA& font);

uint8_t FontSystemCharset();
