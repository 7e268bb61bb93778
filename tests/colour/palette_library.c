/* A palette library for the tests. It serves as many palettes as the eighth letter of its file name
 * tells, two for the special library. */
#define _GNU_SOURCE
#include <dlfcn.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

static char GetLetter(void)
{
    Dl_info info;
    dladdr((void*)GetLetter, &info);
    return strrchr(info.dli_fname, '/')[8];
}

#define EXPORT __attribute__((visibility("default")))

EXPORT int32_t GetNumSpotPals(void)
{
    return GetLetter() == 'P' ? 2 : GetLetter() - '0';
}

EXPORT const char* GetSpotPalName(int32_t palette)
{
    static char name[32];
    snprintf(name, sizeof name, "%c/%d", GetLetter(), palette);
    return name;
}

/* 31 and up, 51 and up; the special library repeats 32. */
EXPORT uint32_t GetSpotPalGREId(int32_t palette)
{
    const int first = GetLetter() == 'P' ? 32 : (GetLetter() - '0') * 10 + 1;
    return first + palette * (GetLetter() == 'P' ? 29 : 1);
}

EXPORT int32_t GetNumSpotPalColors(int32_t palette)
{
    return 4 + palette;
}

EXPORT int32_t GetSpotPalColor(int32_t palette, uint32_t model, int32_t color, uint32_t* value)
{
    if (color < 0 || color >= 4 + palette) abort(); /* nobody may ask for it */
    *value = model == 3 ? 0x28140A00u + color : 0xC86400u + color;
    return 1;
}
