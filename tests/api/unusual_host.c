/* A host in C that has functions of its own called like some of the library's, that stops at
 * divisions by zero, and that draws and saves when its process ends. The library must go on using
 * its own functions, its own arithmetic and the memory of its threads.
 *
 *   unusual_host drawing copy */
#define _GNU_SOURCE
#include "qvxrdr32.h"

#include <fenv.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

static int taken;

int32_t GetProperty(HDRAWING drawing, HSYMBOL symbol, const char* property, char* value,
                    int32_t size)
{
    (void)drawing, (void)symbol, (void)property, (void)value, (void)size;
    return ++taken;
}

int32_t InsertSymbol(HDRAWING drawing, int32_t page, int32_t layer, HSYMBOL symbol, HSYMBOL below)
{
    (void)drawing, (void)page, (void)layer, (void)symbol, (void)below;
    return ++taken;
}

static HDRAWING drawing;

static void Check(int holds, const char* what)
{
    if (holds) return;
    fprintf(stderr, "%s\n", what);
    _exit(1);
}

static void DrawAndSave(void)
{
    const RECT target = {0, 0, 400, 300};
    const HDC dc = CreateCompatibleDC(NULL);
    const HBITMAP bitmap = CreateBitmap(target.right, target.bottom, 1, 32, NULL);
    SelectObject(dc, bitmap);
    Check(DrawPage(drawing, dc, &target, NULL, NULL, DRAWOPTION_OWN_STYLES, VIEW_FIT | VIEW_CENTRE,
                   0),
          "can't be drawn");
    DeleteDC(dc);
    DeleteObject(bitmap);
    Check(SaveDrawing(drawing, NULL, 0), "can't be saved");
}

int main(int argc, char** argv)
{
    char name[] = "Piano";
    if (argc != 3) return 2;
    remove(argv[2]);
    feenableexcept(FE_DIVBYZERO | FE_INVALID | FE_OVERFLOW);
    /* What the library makes after its first call ends before the handler runs. */
    FreeAllDrawings();
    atexit(DrawAndSave);
    const LOADDRAWINGPARAMS made = {sizeof made, argv[2], 1};
    const HDRAWING parts = LoadDrawing(argv[1]);
    drawing = LoadDrawingEx(&made);
    Check(parts && drawing, "can't be opened");

    const HGLOBAL block = DrawPageAsMetafile(drawing, NULL); /* of an empty page */
    Check(block != NULL, "can't be copied");
    DeleteMetaFile(((const METAFILEPICT*)GlobalLock(block))->hMF);
    GlobalFree(block);

    const HSYMBOL symbol = CopySymbol(SymbolFromName(parts, name));
    memset(name, 0, sizeof name);
    Check(AppendSymbol(drawing, 1, 1, symbol) && SymbolFromName(drawing, "Piano") == symbol,
          "a symbol isn't there");
    Check(GetSymbolName(drawing, symbol, name, sizeof name) && strcmp(name, "Piano") == 0,
          "a name isn't there");
    Check(taken == 0, "functions were taken over");
    DrawAndSave();
    return 0;
}
