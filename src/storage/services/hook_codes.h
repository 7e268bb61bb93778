// The codes under which functions find each other that must not know each other when the library
// is linked: the subject in the high word, the operation in the low one. Beside the codes stand the
// types of their functions, so that those who register and those who call agree.
#pragma once

#include "platform/platform.h"
#include "storage/stream/ref_object.h"

#include <cstdint>
#include <memory>

class CChunkStream;
class CContentObject;
class CDocStream;
class CDrawingDoc;
class CFillStyle;
class CLineEndStyle;
class CRecordImporter;
class CSymbol;

using HOOKCODE = uint32_t;

enum HOOKOPERATION : uint32_t {
    HOOKOP_UNKNOWN_RECORD = 0,  // takes records that the importer doesn't know
    HOOKOP_CREATE_CHUNK = 1,    // makes an object that then reads itself from chunks
    HOOKOP_READ_CHUNK = 2,      // makes a content object and reads it too
    HOOKOP_IMPORT = 3,          // converts a whole foreign drawing
    HOOKOP_QUERY = 4,           // answers 16 bits
    HOOKOP_NOTIFY = 5,          // is told something
    HOOKOP_CREATE_LINE_END = 7, // these two in chunk form
    HOOKOP_CREATE_FILL = 8,
    HOOKOP_CREATE_RECORD = 9, // a content object that then reads itself from a record
    HOOKOP_CREATE_SHAPE = 10, // the rest in record form
    HOOKOP_CREATE_SYMBOL = 11,
    HOOKOP_CREATE_PICTURE = 12,
    HOOKOP_PER_TASK = 0x8000 // a callback that each background task sets for itself
};

constexpr HOOKCODE MakeHookCode(uint32_t subject, HOOKOPERATION operation)
{
    return subject << 16 | operation;
}

enum : HOOKCODE {
    // Creators of the library's own upper rooms.
    HOOK_IMPORT_FILTER = 0x000F0003,            // ImportFilterHook
    HOOK_PAGES_CREATE_CHUNK = 0x000A0001,       // ContentCreator
    HOOK_PAGES_CREATE_RECORD = 0x000A0009,      // ContentCreator
    HOOK_THUMBNAILS_CREATE = 0x00140001,        // ContentCreator
    HOOK_THUMBNAILS_CREATE_RECORD = 0x00140009, // ContentCreator
    HOOK_METAFILE_CREATE_CHUNK = 0x00010001,    // ObjectCreator
    HOOK_METAFILE_CREATE_RECORD = 0x0001000C,   // ObjectCreator
    HOOK_SCENE3D_CREATE_CHUNK = 0x001B0001,     // ObjectCreator
    HOOK_SCENE3D_CREATE_RECORD = 0x001B0009,    // ContentCreator
    HOOK_TILEDFILL_CREATE = 0x00170008,         // FillCreator
    HOOK_ARROWHEADS_CREATE = 0x00180007,        // LineEndCreator

    // Callbacks of the host.
    HOOK_LOAD_PROGRESS = 0x00210005, // NumberHook: bytes just read
    HOOK_LOAD_CANCEL = 0x00120004,   // CancelHook
    HOOK_DRAW_STATUS = 0x001A8000,   // DrawStatusHook

    // Nobody in the library registers these; a host's module may.
    HOOK_STREAM_ERROR = 0x00130005,          // NumberHook: the new status
    HOOK_OBJECT_PROGRESS = 0x00200005,       // ObjectHook
    HOOK_IMPORT_RECORD_QUERY = 0x000D0004,   // ImportRecordHook
    HOOK_IMPORT_FLAGS = 0x00110004,          // CancelHook's type; the answer is flags
    HOOK_IMPORT_UNKNOWN_RECORD = 0x000E0000, // ImportUnknownHook
    HOOK_IMPORT_OBJECT_CREATE = 0x00000027,  // ImportObjectCreator
    HOOK_EMBEDDED_CREATE_CHUNK = 0x006C0001  // ObjectCreator
};

// Creators answer null for what they can't make; the caller then has a way of its own.
using ContentCreator = std::unique_ptr<CContentObject>(CDocStream& stream, uint32_t tag);
using ObjectCreator = CObjectRef(CDocStream& stream);
using FillCreator = std::unique_ptr<CFillStyle>(CChunkStream& stream);
using LineEndCreator = std::unique_ptr<CLineEndStyle>(CChunkStream& stream);

// The last three are 0 for a file. A block of global memory comes with an empty path, its
// HandleValue, the most bytes that it may have (0: no limit), and whether nine bytes stand before
// the drawing.
using ImportFilterHook = bool(CDrawingDoc& document, const char* path, uint32_t block,
                              uint32_t mostBytes, uint32_t hasHead);
using ImportRecordHook = uint16_t(CRecordImporter& importer, uint32_t type, uint32_t flag);
using ImportUnknownHook = int(CRecordImporter& importer); // nonzero: it took the record
// Makes a symbol of another program's data, which lie in a memory file; null when it can't.
using ImportObjectCreator = CRefHandle<CSymbol>(HMMIO file, CDrawingDoc& document, double scale);

using CancelHook = uint16_t(); // nonzero: stop
using DrawStatusHook = int();  // 0: stop
using NumberHook = void(uint32_t number);
using ObjectHook = void(); // after each object of a list
