// A font that is selected into a context as long as this object lives.
#pragma once

#include "platform/platform.h"

#include <cstring>

inline LOGFONTA FontRecord(const char* face, int height)
{
    LOGFONTA record{};
    record.lfHeight = height;
    std::strncpy(record.lfFaceName, face, sizeof record.lfFaceName - 1);
    return record;
}

class SelectedFont
{
public:
    SelectedFont(HDC dc, const LOGFONTA& record)
        : dc(dc), font(CreateFontIndirectA(&record)), old(SelectObject(dc, font))
    {
    }
    SelectedFont(const SelectedFont&) = delete;
    SelectedFont& operator=(const SelectedFont&) = delete;
    ~SelectedFont()
    {
        SelectObject(dc, old);
        DeleteObject(font);
    }

private:
    const HDC dc;
    const HFONT font;
    const HGDIOBJ old;
};
