// Single fields of formats, for changes that leave the others as they are in every run.
#pragma once

#include "text/format/character_format.h"
#include "text/format/paragraph_format.h"

struct TEXTFORMAT;

enum PARAFIELD : uint16_t {
    PARAFIELD_RIGHT_INDENT = 0x0001,
    PARAFIELD_LEFT_INDENT = 0x0002,
    PARAFIELD_ALIGNMENT = 0x0004,
    PARAFIELD_EXTRA = 0x0008,
    PARAFIELD_GAP_BEFORE = 0x0010, // 0 gives the fixed line height that the paragraph had
    PARAFIELD_GAP_AFTER = 0x0020,
    PARAFIELD_LINE_HEIGHT = 0x0040,
    PARAFIELD_OBJECT = 0x0800, // with its place and gap
    PARAFIELD_TABS = 0x1000,
    PARAFIELD_FIRST_LINES = 0x2000,
    PARAFIELD_FIRST_LINES_INDENT = 0x4000,
    PARAFIELD_ALL = 0x787F
};
enum CHARFIELD : uint8_t {
    CHARFIELD_WORD_SPACE = 0x01,
    CHARFIELD_TRACKING = 0x02,
    CHARFIELD_TRACKING_KIND = 0x04,
    CHARFIELD_FONT = 0x08,
    CHARFIELD_FLAGS = 0x10,
    CHARFIELD_ALL = 0x1F
};
enum FONTFIELD : uint16_t {
    FONTFIELD_HEIGHT = 0x0001,
    FONTFIELD_WIDTH = 0x0002,
    FONTFIELD_WEIGHT = 0x0004,
    FONTFIELD_ESCAPEMENT = 0x0008,
    FONTFIELD_ITALIC = 0x0010,
    FONTFIELD_UNDERLINE = 0x0020,
    FONTFIELD_STRIKEOUT = 0x0040,
    FONTFIELD_FACE = 0x0080,
    FONTFIELD_CHARSET = 0x0100,
    FONTFIELD_ALL = 0x01FF
};

void TxtCopyFields(PARAFORMATREC& to, const PARAFORMATREC& from, uint32_t fields);
void TxtCopyFields(CHARFORMATREC& to, const CHARFORMATREC& from, uint32_t fields);
void TxtCopyFields(FONTREC& to, const FONTREC& from, uint32_t fields);
void TxtCopyFields(TEXTFORMAT& to, const FONTREC& from,
                   uint32_t fields); // a letter's own font, too

// Paragraphs have the same object when it takes the same place.
uint32_t TxtDifferingFields(const PARAFORMATREC& a, const PARAFORMATREC& b);
uint32_t TxtDifferingFields(const FONTREC& a, const FONTREC& b);
