/* A host in C that has functions of its own called Polygon and Escape. The library must go on using
 * its own: the metafile below paints its polygon and its comment through them. And calls that no
 * host knows of must not take the place of another library's. */
#include "qvxplatform.h"

#include <dlfcn.h>
#include <stdio.h>

static int taken;

int Polygon(HDC dc, const POINT* points, int count)
{
    (void)dc;
    (void)points;
    (void)count;
    ++taken;
    return 0;
}

void Escape(void)
{
    ++taken;
}

static const uint16_t kMetafile[] = {1,  9, 0x300,  0,  0, 1, 0, 0, 0, /* header: one object */
                                     7,  0, 0x02FC, 0,  0, 0, 0,       /* a black brush */
                                     4,  0, 0x012D, 0,                 /* selected */
                                     5,  0, 0x0626, 15, 0,             /* a comment */
                                     12, 0, 0x0324, 4,  0, 0, 8, 0, 8, 8, 0, 8, /* a square */
                                     3,  0, 0};

int main(void)
{
    const HDC dc = CreateCompatibleDC(NULL);
    const HBITMAP bitmap = CreateBitmap(16, 16, 1, 32, NULL);
    const HMETAFILE metafile = SetMetaFileBitsEx(sizeof kMetafile, (const uint8_t*)kMetafile);
    const int32_t handles = HandleCount();
    SelectObject(dc, bitmap);
    PatBlt(dc, 0, 0, 16, 16, WHITENESS);
    const int played = PlayMetaFile(dc, metafile);
    const COLORREF inside = GetPixel(dc, 4, 4), outside = GetPixel(dc, 12, 12);
    printf("played %d, inside %06X, outside %06X, taken over %d\n", played, inside, outside, taken);
    return !(played && inside == 0 && outside == 0xFFFFFF && taken == 0 &&
             HandleCount() == handles && !dlsym(dlopen(NULL, RTLD_NOW), "ReadFile"));
}
