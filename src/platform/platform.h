// Every call of the platform layer that the drawing library uses: the public ones of
// qvxplatform.h, and below them those that only the library and the tests need. The few files that
// both libraries hold are named in CMakeLists.txt.
#pragma once

#include "qvxplatform.h"

#pragma GCC visibility push(default)
extern "C" {

using HWND = struct QVX_HWND*;
using HMODULE = struct QVX_HMODULE*;
using HMMIO = struct QVX_HMMIO*;
using HPOOL = struct QVX_HPOOL*;
using HKEY = struct QVX_HKEY*;

uint32_t GlobalFlags(HGLOBAL block) QVX_NAME(GlobalFlags); // low byte: the lock count

// ---- memory pools: they refuse foreign pointers, and their owners lock them ----
HPOOL PoolCreate(uint32_t options) QVX_NAME(PoolCreate);
int PoolDestroy(HPOOL pool) QVX_NAME(PoolDestroy);
void* PoolAlloc(HPOOL pool, size_t size, int zeroed) QVX_NAME(PoolAlloc);
void* PoolResize(HPOOL pool, void* block, size_t size, int zeroed) QVX_NAME(PoolResize);
int PoolFree(HPOOL pool, void* block) QVX_NAME(PoolFree);
HPOOL PoolNext(HPOOL pool) QVX_NAME(PoolNext); // null starts the walk
int PoolTrim(HPOOL pool) QVX_NAME(PoolTrim);

// ---- process, modules, clock, locks ----
enum : uint32_t { // beside those that hosts know
    ERROR_NO_MORE_FILES = 18,
    ERROR_NOT_READY = 21,
    ERROR_FILE_EXISTS = 80
};
struct CRITICAL_SECTION {
    void* lock;
};
HANDLE GetCurrentProcess(void) QVX_NAME(GetCurrentProcess);
HANDLE GetCurrentThread(void) QVX_NAME(GetCurrentThread);
uint32_t GetVersion(void) QVX_NAME(GetVersion);
void SetLastError(uint32_t error) QVX_NAME(SetLastError);
HMODULE GetModuleHandleA(const char* name) QVX_NAME(GetModuleHandleA);
HMODULE ModuleOfAddress(const void* address) QVX_NAME(ModuleOfAddress);
uint32_t GetModuleFileNameA(HMODULE module, char* path, uint32_t size) QVX_NAME(GetModuleFileNameA);
HMODULE LoadLibraryA(const char* path) QVX_NAME(LoadLibraryA);
int FreeLibrary(HMODULE module) QVX_NAME(FreeLibrary);
void* GetProcAddress(HMODULE module, const char* name) QVX_NAME(GetProcAddress);
uint32_t SetErrorMode(uint32_t mode) QVX_NAME(SetErrorMode);
uint32_t GetTickCount(void) QVX_NAME(GetTickCount);
void SetTickSource(uint32_t (*source)(void)) QVX_NAME(SetTickSource); // null: the real clock
void InitializeCriticalSection(CRITICAL_SECTION* section) QVX_NAME(InitializeCriticalSection);
void EnterCriticalSection(CRITICAL_SECTION* section) QVX_NAME(EnterCriticalSection);
void LeaveCriticalSection(CRITICAL_SECTION* section) QVX_NAME(LeaveCriticalSection);
void DeleteCriticalSection(CRITICAL_SECTION* section) QVX_NAME(DeleteCriticalSection);
int32_t MulDiv(int32_t a, int32_t b, int32_t c) QVX_NAME(MulDiv);

// ---- files: names are bytes as given, "\" and "/" both separate folders ----
enum : uint32_t { GENERIC_READ = 0x80000000, GENERIC_WRITE = 0x40000000 };
enum : uint32_t { FILE_SHARE_READ = 1, FILE_SHARE_WRITE = 2 };
enum : uint32_t { CREATE_NEW = 1, CREATE_ALWAYS = 2, OPEN_EXISTING = 3, OPEN_ALWAYS = 4 };
enum : uint32_t { FILE_BEGIN = 0, FILE_CURRENT = 1, FILE_END = 2 };
enum : uint32_t { FILE_ATTRIBUTE_DIRECTORY = 0x10, FILE_ATTRIBUTE_NORMAL = 0x80 };
#define INVALID_HANDLE_VALUE (reinterpret_cast<HANDLE>(intptr_t{-1}))
struct WIN32_FIND_DATAA {
    uint32_t dwFileAttributes;
    int64_t nFileSize;
    char cFileName[260];
    char cAlternateFileName[14];
};
HANDLE CreateFileA(const char* path, uint32_t access, uint32_t share, void* security,
                   uint32_t disposition, uint32_t attributes, HANDLE like) QVX_NAME(CreateFileA);
int ReadFile(HANDLE file, void* data, uint32_t size, uint32_t* done, void* overlapped)
    QVX_NAME(ReadFile);
int WriteFile(HANDLE file, const void* data, uint32_t size, uint32_t* done, void* overlapped)
    QVX_NAME(WriteFile);
int64_t SetFilePointer(HANDLE file, int64_t offset, uint32_t origin) QVX_NAME(SetFilePointer);
int64_t GetFileSize(HANDLE file) QVX_NAME(GetFileSize);
int FlushFileBuffers(HANDLE file) QVX_NAME(FlushFileBuffers);
int CloseHandle(HANDLE file) QVX_NAME(CloseHandle);
HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found) QVX_NAME(FindFirstFileA);
int FindNextFileA(HANDLE search, WIN32_FIND_DATAA* found) QVX_NAME(FindNextFileA);
int FindClose(HANDLE search) QVX_NAME(FindClose);
int CopyFileA(const char* from, const char* to, int failIfExists) QVX_NAME(CopyFileA);
int MoveFileA(const char* from, const char* to) QVX_NAME(MoveFileA); // renames and replaces
int DeleteFileA(const char* path) QVX_NAME(DeleteFileA);
int SetFileAttributesA(const char* path, uint32_t attributes) QVX_NAME(SetFileAttributesA);
uint32_t GetTempPathA(uint32_t size, char* path) QVX_NAME(GetTempPathA);
uint32_t GetTempFileNameA(const char* folder, const char* prefix, uint32_t unique, char* path)
    QVX_NAME(GetTempFileNameA); // path holds 260 bytes

// ---- settings store ----
#define HKEY_CURRENT_USER (reinterpret_cast<HKEY>(uintptr_t{0x80000001}))
#define HKEY_LOCAL_MACHINE (reinterpret_cast<HKEY>(uintptr_t{0x80000002}))
enum : uint32_t { REG_SZ = 1, REG_DWORD = 4 };
enum : int32_t { ERROR_SUCCESS = 0, ERROR_MORE_DATA = 234, ERROR_NO_MORE_ITEMS = 259 };
int32_t RegOpenKeyExA(HKEY root, const char* path, uint32_t options, uint32_t access, HKEY* key)
    QVX_NAME(RegOpenKeyExA);
int32_t RegCloseKey(HKEY key) QVX_NAME(RegCloseKey);
int32_t RegQueryValueExA(HKEY key, const char* name, uint32_t* reserved, uint32_t* type,
                         uint8_t* data, uint32_t* size) QVX_NAME(RegQueryValueExA);
int32_t RegEnumValueA(HKEY key, uint32_t index, char* name, uint32_t* nameSize, uint32_t* reserved,
                      uint32_t* type, uint8_t* data, uint32_t* size) QVX_NAME(RegEnumValueA);
uint32_t GetProfileStringA(const char* section, const char* key, const char* otherwise, char* out,
                           uint32_t size) QVX_NAME(GetProfileStringA);

// ---- RIFF I/O ----
using FOURCC = uint32_t;
constexpr FOURCC MakeFourCC(char a, char b, char c, char d)
{
    return uint32_t(uint8_t(a)) | uint32_t(uint8_t(b)) << 8 | uint32_t(uint8_t(c)) << 16 |
           uint32_t(uint8_t(d)) << 24;
}
constexpr FOURCC FOURCC_RIFF = MakeFourCC('R', 'I', 'F', 'F');
constexpr FOURCC FOURCC_LIST = MakeFourCC('L', 'I', 'S', 'T');
constexpr FOURCC FOURCC_MEM = MakeFourCC('M', 'E', 'M', ' ');
enum : uint32_t { // mmioOpenA
    MMIO_READ = 0,
    MMIO_WRITE = 1,
    MMIO_READWRITE = 2,
    MMIO_DENYWRITE = 0x20,
    MMIO_DELETE = 0x200,
    MMIO_CREATE = 0x1000
};
enum : uint32_t { // mmioDescend
    MMIO_FINDCHUNK = 0x10,
    MMIO_FINDRIFF = 0x20,
    MMIO_FINDLIST = 0x40
};
enum : uint32_t { MMIO_CREATERIFF = 0x20, MMIO_CREATELIST = 0x40 }; // mmioCreateChunk
enum : uint32_t {
    MMIOERR_OUTOFMEMORY = 258,
    MMIOERR_CANNOTREAD = 261,
    MMIOERR_CANNOTWRITE = 262,
    MMIOERR_CANNOTSEEK = 263,
    MMIOERR_CHUNKNOTFOUND = 265
};
struct MMIOINFO {
    FOURCC fccIOProc;   // FOURCC_MEM: a memory file over the buffer below
    uint8_t* pchBuffer; // a locked global block when the file may grow
    int64_t cchBuffer;
    uint32_t adwInfo[3]; // [0]: growth step, 0 = fixed
};
struct MMCKINFO {
    FOURCC ckid;
    uint32_t cksize;
    FOURCC fccType;        // of RIFF and LIST chunks
    uint32_t dwDataOffset; // where the data (for RIFF and LIST: the type word) begins
    uint32_t dwFlags;
};
HMMIO mmioOpenA(const char* path, MMIOINFO* info, uint32_t flags) QVX_NAME(mmioOpenA);
int32_t mmioRead(HMMIO file, void* data, int32_t size) QVX_NAME(mmioRead);
int32_t mmioWrite(HMMIO file, const void* data, int32_t size) QVX_NAME(mmioWrite);
int64_t mmioSeek(HMMIO file, int64_t offset, int origin) QVX_NAME(mmioSeek);
uint32_t mmioFlush(HMMIO file, uint32_t flags) QVX_NAME(mmioFlush);
uint32_t mmioGetInfo(HMMIO file, MMIOINFO* info, uint32_t flags) QVX_NAME(mmioGetInfo);
uint32_t mmioClose(HMMIO file, uint32_t flags) QVX_NAME(mmioClose);
uint32_t mmioDescend(HMMIO file, MMCKINFO* chunk, const MMCKINFO* parent, uint32_t how)
    QVX_NAME(mmioDescend);
uint32_t mmioCreateChunk(HMMIO file, MMCKINFO* chunk, uint32_t how) QVX_NAME(mmioCreateChunk);
uint32_t mmioAscend(HMMIO file, MMCKINFO* chunk, uint32_t flags) QVX_NAME(mmioAscend);

// ---- more of device contexts, objects and regions ----
struct DOCINFOA {
    int32_t cbSize;
    const char* lpszDocName;
    const char* lpszOutput;
};
enum : int { // Escape codes
    QUERYESCSUPPORT = 8,
    GETPHYSPAGESIZE = 12,
    GETPRINTINGOFFSET = 13,
    MFCOMMENT = 15,
    GETTECHNOLOGY = 20,
    BEGIN_PATH = 4096,
    CLIP_TO_PATH = 4097,
    END_PATH = 4098,
    EXT_DEVICE_CAPS = 4099,
    SET_POLY_MODE = 4104
};
// The part of CreatePolygonRgn's region that lies in a box. Rows beside it cost nothing.
HRGN CreatePolygonRgnIn(const POINT* points, int count, int mode, const RECT* box)
    QVX_NAME(CreatePolygonRgnIn);
HDC GetDC(HWND window) QVX_NAME(GetDC);
HDC GetWindowDC(HWND window) QVX_NAME(GetWindowDC);
int ReleaseDC(HWND window, HDC dc) QVX_NAME(ReleaseDC);
HWND WindowFromDC(HDC dc) QVX_NAME(WindowFromDC);
int Escape(HDC dc, int code, int inSize, const void* in, void* out) QVX_NAME(Escape);
int ExtEscape(HDC dc, int code, int inSize, const void* in, int outSize, void* out)
    QVX_NAME(ExtEscape);
int StartDocA(HDC dc, const DOCINFOA* document) QVX_NAME(StartDocA);
int StartPage(HDC dc) QVX_NAME(StartPage);
int EndPage(HDC dc) QVX_NAME(EndPage);
int EndDoc(HDC dc) QVX_NAME(EndDoc);
int AbortDoc(HDC dc) QVX_NAME(AbortDoc);
int SetBrushOrgEx(HDC dc, int x, int y, POINT* old) QVX_NAME(SetBrushOrgEx);
int GetBrushOrgEx(HDC dc, POINT* origin) QVX_NAME(GetBrushOrgEx);
int GetWindowOrgEx(HDC dc, POINT* origin) QVX_NAME(GetWindowOrgEx);
int GetViewportOrgEx(HDC dc, POINT* origin) QVX_NAME(GetViewportOrgEx);
int OffsetWindowOrgEx(HDC dc, int dx, int dy, POINT* old) QVX_NAME(OffsetWindowOrgEx);
int OffsetViewportOrgEx(HDC dc, int dx, int dy, POINT* old) QVX_NAME(OffsetViewportOrgEx);
// Extents are multiplied first, then divided.
int ScaleWindowExtEx(HDC dc, int xFactor, int xDivisor, int yFactor, int yDivisor, SIZE* old)
    QVX_NAME(ScaleWindowExtEx);
int ScaleViewportExtEx(HDC dc, int xFactor, int xDivisor, int yFactor, int yDivisor, SIZE* old)
    QVX_NAME(ScaleViewportExtEx);
int LPtoDP(HDC dc, POINT* points, int count) QVX_NAME(LPtoDP);
int MoveToEx(HDC dc, int x, int y, POINT* old) QVX_NAME(MoveToEx);
int GetCurrentPositionEx(HDC dc, POINT* position) QVX_NAME(GetCurrentPositionEx);
int LineTo(HDC dc, int x, int y) QVX_NAME(LineTo); // leaves out its end on every device
int UnrealizeObject(HGDIOBJ object) QVX_NAME(UnrealizeObject);
int FillRgn(HDC dc, HRGN region, HBRUSH brush) QVX_NAME(FillRgn);
int BeginPath(HDC dc) QVX_NAME(BeginPath);
int EndPath(HDC dc) QVX_NAME(EndPath);
int StrokeAndFillPath(HDC dc) QVX_NAME(StrokeAndFillPath);
int ScrollDC(HDC dc, int dx, int dy, const RECT* scroll, const RECT* clip, HRGN bare, RECT* bareBox)
    QVX_NAME(ScrollDC);

// ---- more of fonts ----
struct ENUMLOGFONTA {
    LOGFONTA elfLogFont;
    char elfFullName[64];
    char elfStyle[32];
};
struct NEWTEXTMETRICA {
    TEXTMETRICA tm;
    uint32_t ntmFlags;
    uint32_t ntmSizeEM, ntmCellHeight, ntmAvgWidth; // in font units
};
using FONTENUMPROCA = int (*)(const ENUMLOGFONTA* font, const NEWTEXTMETRICA* metrics,
                              uint32_t type, LPARAM value);
enum : uint32_t { TRUETYPE_FONTTYPE = 4 };
enum : uint32_t { GGO_NATIVE = 2 };
enum : uint32_t { GDI_ERROR = 0xFFFFFFFF };
enum : uint8_t { TMPF_VARIABLE_PITCH = 1, TMPF_VECTOR = 2, TMPF_TRUETYPE = 4 };
struct FIXED { // 16.16, low word first
    uint16_t fract;
    int16_t value;
};
struct MAT2 {
    FIXED eM11, eM12, eM21, eM22;
};
struct GLYPHMETRICS {
    uint32_t gmBlackBoxX, gmBlackBoxY;
    POINT gmptGlyphOrigin;
    int16_t gmCellIncX, gmCellIncY;
};
struct POINTFX {
    FIXED x, y;
};
struct TTPOLYGONHEADER { // one contour: this header, then curves up to cb bytes
    uint32_t cb, dwType; // type 24
    POINTFX pfxStart;
};
struct TTPOLYCURVE {
    uint16_t wType, cpfx; // type 1 lines, 2 quadratic curves
    POINTFX apfx[1];
};
enum : uint32_t { TT_POLYGON_TYPE = 24 };
enum : uint16_t { TT_PRIM_LINE = 1, TT_PRIM_QSPLINE = 2 };
struct TEXTLINEMETRICS { // the lines under and through letters, in pixels; tops above the baseline
    int32_t underlineTop, underlineSize, strikeoutTop, strikeoutSize;
};
enum : uint32_t { // options of ExtTextOutA beside those that hosts know
    // Small letters may move by a pixel, so that words don't look torn. Metafiles have them where
    // they belong.
    ETO_EVEN = 0x10000,
    // The position and the advances are in quarters of a pixel, where turned letters may stand. The
    // context isn't scaled, and has pixels.
    ETO_QUARTERS = 0x20000,
    // The position is on the baseline, in place of the context's alignment downwards.
    ETO_BASELINE = 0x40000
};
int GetTextLineMetrics(HDC dc, TEXTLINEMETRICS* metrics) QVX_NAME(GetTextLineMetrics);
int EnumFontFamiliesA(HDC dc, const char* face, FONTENUMPROCA callback, LPARAM value)
    QVX_NAME(EnumFontFamiliesA);
uint32_t GetGlyphOutlineA(HDC dc, uint32_t character, uint32_t format, GLYPHMETRICS* metrics,
                          uint32_t size, void* outline, const MAT2* matrix)
    QVX_NAME(GetGlyphOutlineA);
// The pixels of a letter that no font has in the form that is wanted: a bent, slanted or stretched
// one. Its polygons are in 64ths of a pixel, and lie within as many rows as are given and 64
// columns; the leftmost of these is the highest bit. Thin strokes stay whole, though they lie
// between the middles of pixels. 0: there are none.
enum : int { LETTER_SIDE = 64, LETTER_FRACTION = 64 };
int GetLetterPixels(const POINT* points, const int* counts, int polygons, uint64_t* rows,
                    int height) QVX_NAME(GetLetterPixels);
uint32_t GetFontLanguageInfo(HDC dc) QVX_NAME(GetFontLanguageInfo);

// ---- the one window ----
struct PAINTSTRUCT {
    HDC hdc;
    int fErase;
    RECT rcPaint;
};
enum : int {
    SM_CXSCREEN = 0,
    SM_CYSCREEN = 1,
    SM_CXBORDER = 5,
    SM_CYBORDER = 6,
    SM_DBCSENABLED = 42
};
HWND GetDesktopWindow(void) QVX_NAME(GetDesktopWindow);
int GetClientRect(HWND window, RECT* box) QVX_NAME(GetClientRect);
int GetWindowRect(HWND window, RECT* box) QVX_NAME(GetWindowRect);
int GetUpdateRgn(HWND window, HRGN region, int erase) QVX_NAME(GetUpdateRgn);
int GetUpdateRect(HWND window, RECT* box, int erase) QVX_NAME(GetUpdateRect);
HDC BeginPaint(HWND window, PAINTSTRUCT* paint) QVX_NAME(BeginPaint);
int EndPaint(HWND window, const PAINTSTRUCT* paint) QVX_NAME(EndPaint);
int GetSystemMetrics(int index) QVX_NAME(GetSystemMetrics);

// ---- characters ----
int IsDBCSLeadByte(uint8_t byte) QVX_NAME(IsDBCSLeadByte);
char* CharNextA(const char* text) QVX_NAME(CharNextA);
int IsCharAlphaA(uint8_t character) QVX_NAME(IsCharAlphaA);
int IsCharAlphaNumericA(uint8_t character) QVX_NAME(IsCharAlphaNumericA);
int IsCharUpperA(uint8_t character) QVX_NAME(IsCharUpperA);
int IsCharLowerA(uint8_t character) QVX_NAME(IsCharLowerA);
char* CharUpperA(char* text) QVX_NAME(CharUpperA); // in place
char* CharLowerA(char* text) QVX_NAME(CharLowerA);
char* lstrcpynA(char* out, const char* text, int size) QVX_NAME(lstrcpynA);
int wsprintfA(char* out, const char* format, ...) QVX_NAME(wsprintfA);
int _stricmp(const char* a, const char* b) QVX_NAME(_stricmp);
int lstrcmpA(const char* a, const char* b) QVX_NAME(lstrcmpA); // only equality counts
void _splitpath(const char* path, char* drive, char* folder, char* name, char* extension)
    QVX_NAME(_splitpath);
char* _ecvt(double value, int digits, int* point, int* sign) QVX_NAME(_ecvt);

} // extern "C"

// ---- compound storage: results are 32-bit codes, 0 = success ----
enum : int32_t {
    STG_OK = 0,
    STG_NOT_A_STORAGE = 1, // StgIsStorageFile only
    STG_FAILED = int32_t(0x80030001),
    STG_MISSING = int32_t(0x80030002),
    STG_DENIED = int32_t(0x80030005),
    STG_READ_ONLY_DISK = int32_t(0x80030013),
    STG_IN_USE = int32_t(0x80030020),
    STG_EXISTS = int32_t(0x80030050),
    STG_DISK_FULL = int32_t(0x80030070),
    STG_NOT_READY = int32_t(0x80070015)
};
enum : uint32_t {
    STGM_READ = 0,
    STGM_READWRITE = 2,
    STGM_SHARE_EXCLUSIVE = 0x10,
    STGM_CREATE = 0x1000,
    STGM_TRANSACTED = 0x10000
};

class IStream
{
public:
    virtual int32_t Read(void* data, uint32_t size, uint32_t* done) = 0;
    virtual int32_t Write(const void* data, uint32_t size, uint32_t* done) = 0;
    virtual int32_t Seek(int64_t offset, uint32_t origin, int64_t* position) = 0;
    virtual int32_t SetSize(int64_t size) = 0;
    virtual int64_t Size() = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;

protected:
    virtual ~IStream() = default;
};

class IStorage
{
public:
    virtual int32_t CreateStream(const char* name, uint32_t mode, IStream** stream) = 0;
    virtual int32_t OpenStream(const char* name, uint32_t mode, IStream** stream) = 0;
    virtual int32_t Commit(uint32_t flags) = 0; // 1: flushed to the disk
    virtual int32_t Revert() = 0;
    virtual int32_t CopyTo(IStorage* target) = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;

protected:
    virtual ~IStorage() = default;
};

extern "C" {
int32_t StgIsStorageFile(const char* path) QVX_NAME(StgIsStorageFile);
int32_t StgOpenStorage(const char* path, uint32_t mode, IStorage** storage)
    QVX_NAME(StgOpenStorage);
int32_t StgCreateDocfile(const char* path, uint32_t mode, IStorage** storage)
    QVX_NAME(StgCreateDocfile);
int32_t WriteClassStg(IStorage* storage, const uint8_t id[16]) QVX_NAME(WriteClassStg);
}

// ---- keyed surfaces: pixels in memory that go to the screen without those of one colour ----
struct GUID {
    uint32_t id;
};
inline constexpr GUID CLSID_DirectDraw{1}, CLSID_DirectDrawClipper{2};
inline constexpr GUID IID_IDirectDraw{3}, IID_IDirectDrawClipper{4};
enum : uint32_t { DDSCL_NORMAL = 0x8, DDCKEY_SRCBLT = 0x8 };
enum : uint32_t { DDSD_CAPS = 0x1, DDSD_HEIGHT = 0x2, DDSD_WIDTH = 0x4 };
enum : uint32_t {
    DDSCAPS_OFFSCREENPLAIN = 0x40,
    DDSCAPS_PRIMARYSURFACE = 0x200, // the screen itself
    DDSCAPS_SYSTEMMEMORY = 0x800
};
enum : uint32_t { DDLOCK_WAIT = 0x1, DDLOCK_WRITEONLY = 0x20 };
enum : uint32_t { DDBLT_KEYSRC = 0x8000, DDBLT_WAIT = 0x1000000 };
enum : int32_t { DD_OK = 0, DDERR_GENERIC = int32_t(0x80004005) };
struct DDPIXELFORMAT {
    uint32_t dwRGBBitCount, dwRBitMask, dwGBitMask, dwBBitMask;
};
struct DDSURFACEDESC {
    uint32_t dwFlags, dwHeight, dwWidth;
    int32_t lPitch;
    void* lpSurface;
    uint32_t dwCaps;
};
struct DDCOLORKEY {
    uint32_t dwLow, dwHigh;
};

class IDirectDrawClipper
{
public:
    virtual int32_t SetHWnd(uint32_t flags, HWND window) = 0;
    virtual uint32_t Release() = 0;

protected:
    virtual ~IDirectDrawClipper() = default;
};

class IDirectDrawSurface
{
public:
    virtual int32_t GetPixelFormat(DDPIXELFORMAT* format) = 0;
    virtual int32_t IsLost() = 0; // not DD_OK: the screen has changed since
    virtual int32_t SetClipper(IDirectDrawClipper* clipper) = 0;
    virtual int32_t SetColorKey(uint32_t flags, const DDCOLORKEY* key) = 0;
    virtual int32_t Lock(const RECT* box, DDSURFACEDESC* surface, uint32_t flags, HANDLE event) = 0;
    virtual int32_t Unlock(void* pixels) = 0;
    virtual int32_t Blt(const RECT* to, IDirectDrawSurface* source, const RECT* from,
                        uint32_t flags, void* effects) = 0; // 1:1
    virtual uint32_t Release() = 0;

protected:
    virtual ~IDirectDrawSurface() = default;
};

class IDirectDraw
{
public:
    virtual int32_t SetCooperativeLevel(HWND window, uint32_t flags) = 0;
    virtual int32_t CreateSurface(const DDSURFACEDESC* wanted, IDirectDrawSurface** surface,
                                  void* outer) = 0;
    virtual uint32_t Release() = 0;

protected:
    virtual ~IDirectDraw() = default;
};

extern "C" int32_t CoCreateInstance(const GUID& kind, void* outer, uint32_t context,
                                    const GUID& wanted, void** made) QVX_NAME(CoCreateInstance);
#pragma GCC visibility pop
