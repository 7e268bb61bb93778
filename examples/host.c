/* The smallest host: draws the current page of a drawing into picture.ppm.
 *
 *   host drawing */
#include <qvxrdr32.h>

#include <stdio.h>

enum { WIDTH = 800, HEIGHT = 600 };

int main(int argc, char** argv)
{
    /* Static because 800 * 600 * 4 bytes, nearly two megabytes, are a lot for a stack. */
    static uint8_t pixels[WIDTH * HEIGHT][4]; /* blue, green, red and 0 */
    const RECT target = {0, 0, WIDTH, HEIGHT};
    const char* path = argc > 1 ? argv[1] : "plan.qvx";
    HDRAWING drawing = LoadDrawing(path);
    if (!drawing) {
        fprintf(stderr, "%s can't be loaded: error %u\n", path, GetLastError());
        return 1;
    }

    HDC dc = CreateCompatibleDC(NULL);
    HBITMAP bitmap = CreateBitmap(WIDTH, HEIGHT, 1, 32, NULL);
    HGDIOBJ previous = SelectObject(dc, bitmap);
    /* Gives a white ground to whatever the page leaves uncovered when it is fitted and centred. */
    FillRect(dc, &target, GetStockObject(WHITE_BRUSH));
    DrawPage(drawing, dc, &target, NULL, NULL, DRAWOPTION_OWN_STYLES, VIEW_FIT | VIEW_CENTRE, 0);
    /* The pixels must be copied out while the bitmap still exists; the file is written from this
       copy after everything else is freed. */
    GetBitmapBits(bitmap, sizeof pixels, pixels);
    SelectObject(dc, previous);
    DeleteObject(bitmap);
    DeleteDC(dc);
    FreeDrawing(drawing);

    FILE* picture = fopen("picture.ppm", "wb");
    if (!picture) {
        perror("picture.ppm");
        return 1;
    }
    fprintf(picture, "P6 %d %d 255\n", WIDTH, HEIGHT);
    for (int i = 0; i < WIDTH * HEIGHT; ++i) {
        /* PPM wants red, green, blue, so the order is turned round and the fourth byte dropped:
           {255, 0, 0, 0} is written as 0, 0, 255. */
        const uint8_t color[] = {pixels[i][2], pixels[i][1], pixels[i][0]};
        fwrite(color, sizeof color, 1, picture);
    }
    /* Closing writes out what is still buffered, so a full disk may show only here. */
    return fclose(picture) == 0 ? 0 : 1;
}
