/* A host that follows a click: names what lies under a pixel of a drawing, from the top down.
 *
 *   click drawing x y */
#include <qvxrdr32.h>

#include <stdio.h>
#include <stdlib.h>

enum { WIDTH = 800, HEIGHT = 600 };

/* Indents by two blanks for each depth, through the width given to an empty string. The type is
   preset, so there is a defined value to print even if GetSymType stores none. */
static void PrintSymbol(HDRAWING drawing, HSYMBOL symbol, int depth)
{
    char name[80];
    uint32_t type = SYMBOL_OTHER;
    GetSymType(drawing, symbol, &type);
    GetSymbolName(drawing, symbol, name, sizeof name); /* empty when it has none */
    printf("%*ssymbol of type %u%s%s\n", depth * 2, "", type, *name ? ": " : "", name);
}

/* Groups are hit wherever a member is. */
static void PrintMembers(HDRAWING drawing, HSYMBOL symbol, const POINT* point)
{
    /* Goes one level down in each round, with the member under the point taking the place of its
       group. It ends at a symbol that is no group, or where no member is hit. */
    for (int depth = 1; IsGroupedSymbol(drawing, symbol); ++depth) {
        symbol = ChildSymbolFromPoint(drawing, symbol, point, NULL);
        if (!symbol) return;
        PrintSymbol(drawing, symbol, depth);
    }
}

int main(int argc, char** argv)
{
    if (argc != 4) {
        fprintf(stderr, "usage: %s drawing x y\n", argv[0]);
        return 2;
    }
    HDRAWING drawing = LoadDrawing(argv[1]);
    if (!drawing) {
        fprintf(stderr, "%s can't be loaded: error %u\n", argv[1], GetLastError());
        return 1;
    }

    const RECT target = {0, 0, WIDTH, HEIGHT};
    const POINT point = {atoi(argv[2]), atoi(argv[3])};
    HDC dc = CreateCompatibleDC(NULL);
    HBITMAP bitmap = CreateBitmap(WIDTH, HEIGHT, 1, 32, NULL);
    HGDIOBJ previous = SelectObject(dc, bitmap);
    /* SymbolFromPoint gets a pixel but neither target nor view, so the page is drawn first, into
       the 800 by 600 area in which x and y are counted. */
    DrawPage(drawing, dc, &target, NULL, NULL, DRAWOPTION_OWN_STYLES, VIEW_FIT | VIEW_CENTRE, 0);

    /* The search takes no layer as an argument, so the loop makes one layer after another the
       current one and the old choice is put back at the end. Layers count from 1; the highest
       number comes first. */
    const int32_t current = GetCurrentLayer(drawing);
    for (int32_t layer = GetNumberOfLayers(drawing); layer > 0; --layer) {
        if (!GetLayerVisibleFlag(drawing, layer)) continue;
        SetCurrentLayer(drawing, layer);
        /* NULL as the last argument starts at the top; passing the symbol just found goes on
           beneath it. */
        HSYMBOL first = SymbolFromPoint(drawing, &point, NULL, NULL);
        HSYMBOL symbol = first;
        while (symbol) {
            PrintSymbol(drawing, symbol, 0);
            PrintMembers(drawing, symbol, &point);
            symbol = SymbolFromPoint(drawing, &point, NULL, symbol);
            if (symbol == first) break; /* it begins again at the top */
        }
    }
    SetCurrentLayer(drawing, current);

    SelectObject(dc, previous);
    DeleteObject(bitmap);
    DeleteDC(dc);
    FreeDrawing(drawing);
    return 0;
}
