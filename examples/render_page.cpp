// A host of the drawing library: loads a drawing, draws its current page as large as it fits, and
// writes the picture. Nothing but the public headers, and libpng for the file.
//
//   render_page drawing picture.png [width height]
#include <qvxrdr32.h>

#include <png.h>

#include <cstdio>
#include <cstdlib>
#include <vector>

namespace
{

// 32-bit pixels are blue, green, red and a byte that is always 0.
bool WritePng(const char* path, const std::vector<uint8_t>& pixels, int width, int height)
{
    // The braces zero the whole structure: libpng's simplified interface wants its opaque pointer
    // null and the fields that aren't set here at 0.
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(width);
    image.height = png_uint_32(height);
    image.format = PNG_FORMAT_BGR;
    std::vector<uint8_t> colors;
    // Three bytes are kept of each four, so 1024 by 768 pixels shrink from 3145728 bytes to
    // 2359296 and the vector never has to grow.
    colors.reserve(pixels.size() / 4 * 3);
    for (size_t i = 0; i < pixels.size(); i += 4) {
        // The fourth byte is dropped. The other three keep their order, which is why the format
        // above is BGR and nothing has to be swapped.
        colors.insert(colors.end(), &pixels[i], &pixels[i] + 3);
    }
    // A row stride of 0 tells libpng that the rows follow each other without padding, as the loop
    // has packed them.
    return png_image_write_to_file(&image, path, 0, colors.data(), 0, nullptr) != 0;
}

const char* DescribeError(uint32_t error)
{
    switch (error) {
    case ERROR_FILE_NOT_FOUND:
    case ERROR_PATH_NOT_FOUND:
        return "there is no such file";
    case ERROR_ACCESS_DENIED:
        return "it may not be read";
    case ERROR_SHARING_VIOLATION:
        return "another program holds it";
    case ERROR_INVALID_DATA:
        return "it is damaged, or no drawing";
    default:
        return "the system refuses it";
    }
}

} // namespace

int main(int argc, char** argv)
{
    // At this limit a picture takes 16000 * 16000 * 4 = 1024000000 bytes, which still fits the
    // int32_t that GetBitmapBits is given below.
    constexpr int kLongestSide = 16000;
    // atoi yields 0 for words that aren't numbers, so the check for less than 1 turns those away
    // too.
    const int width = argc == 5 ? std::atoi(argv[3]) : 1024;
    const int height = argc == 5 ? std::atoi(argv[4]) : 768;
    if ((argc != 3 && argc != 5) || width < 1 || width > kLongestSide || height < 1 ||
        height > kLongestSide) {
        std::fprintf(stderr, "usage: %s drawing picture.png [width height]\n", argv[0]);
        return 2;
    }
    const RECT page{0, 0, width, height};
    const int margin = width / 40;
    const RECT target{margin, margin, width - margin, height - margin};

    const HDRAWING drawing = LoadDrawing(argv[1]);
    if (!drawing) {
        std::fprintf(stderr, "%s can't be loaded: %s\n", argv[1], DescribeError(GetLastError()));
        return 1;
    }
    const HDC dc = CreateCompatibleDC(nullptr);
    // A new memory DC holds a bitmap of a single pixel, so one of the real size has to be selected
    // before anything is drawn. Its depth is fixed at 32 bits, whatever the screen has, because
    // the pixels are read back as four bytes each. It starts with undefined contents, hence the
    // white fill.
    const HBITMAP bitmap = CreateBitmap(width, height, 1, 32, nullptr);
    const HGDIOBJ previous = SelectObject(dc, bitmap);
    FillRect(dc, &page, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    const bool isDrawn =
        DrawPage(drawing, dc, &target, nullptr, nullptr,
                 DRAWOPTION_OWN_STYLES | DRAWOPTION_BACKGROUND, VIEW_FIT | VIEW_CENTRE, 0) != 0;

    std::vector<uint8_t> pixels(size_t(width) * size_t(height) * 4);
    GetBitmapBits(bitmap, int32_t(pixels.size()), pixels.data());
    // When drawing failed, WritePng isn't called, and no file is made.
    const bool isWritten = isDrawn && WritePng(argv[2], pixels, width, height);
    if (isWritten) {
        std::printf("%s: page %d of %d, %d symbols, at %d %%\n", argv[2], GetCurrentPage(drawing),
                    GetNumberOfPages(drawing),
                    GetPageSymbolCount(drawing, GetCurrentPage(drawing), 0),
                    GetCurrentScalePercentage(drawing));
    } else {
        std::fprintf(stderr, "%s could not be %s\n", argv[2], isDrawn ? "written" : "drawn");
    }

    FreeDrawing(drawing);
    // GDI doesn't delete a bitmap that is still selected into a DC, so the previous one goes back
    // first.
    SelectObject(dc, previous);
    DeleteObject(bitmap);
    DeleteDC(dc);
    return isWritten ? 0 : 1;
}
