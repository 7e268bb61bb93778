// The example hosts, in C and in Python, run as they are printed and draw what is drawn here.
#include "platform/temporary_folder.h"
#include "qvxrdr32.h"

#include <gtest/gtest.h>

#include <cstdlib>

// Draws a sample page into a bitmap through the library, writes the pixels out as the bytes of a
// binary PPM, and expects two host programs, run by the shell, to leave exactly the same bytes in
// a file. Then a third program is asked what lies at a point, and the names it prints are read
// back. The hosts are judged only by exit status and output, which goes to temporary folders.
TEST(ExampleHosts, WriteThePicture)
{
    const RECT target{0, 0, 800, 600};
    const HDRAWING drawing = LoadDrawing(QVX_SAMPLES "/plan.qvx");
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateBitmap(target.right, target.bottom, 1, 32, nullptr);
    SelectObject(dc, bitmap);
    FillRect(dc, &target, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    EXPECT_EQ(DrawPage(drawing, dc, &target, nullptr, nullptr, DRAWOPTION_OWN_STYLES,
                       VIEW_FIT | VIEW_CENTRE, 0),
              1);
    std::string expected = "P6 800 600 255\n";
    for (int y = 0; y < target.bottom; ++y) {
        for (int x = 0; x < target.right; ++x) {
            const COLORREF color = GetPixel(dc, x, y);
            // A COLORREF keeps red in its lowest byte, so shifts by 0, 8 and 16 give the order PPM
            // wants: RGB(255, 0, 0) is 0x0000FF and becomes FF 00 00.
            expected += {char(color), char(color >> 8), char(color >> 16)};
        }
    }
    DeleteDC(dc);
    DeleteObject(bitmap);
    FreeDrawing(drawing);

    for (const std::string host : {QVX_C_HOST, QVX_PYTHON_HOST}) {
        const TemporaryFolder folder;
        // The host writes picture.ppm where it stands, so it is started inside the folder.
        const std::string command = "cd '" + folder.Path("") + "' && " + host;
        EXPECT_EQ(std::system((command + " '" QVX_SAMPLES "/plan.qvx'").c_str()), 0) << host;
        EXPECT_TRUE(ReadWholeFile(folder.Path("picture.ppm")) == expected) << host;
        EXPECT_NE(std::system((command + " nothing.qvx 2>/dev/null").c_str()), 0) << host;
    }
}

TEST(ExampleHosts, NameWhatLiesUnderAClick)
{
    const TemporaryFolder folder;
    const std::string file = folder.Path("names");
    const std::string command =
        QVX_CLICK_HOST " '" QVX_SAMPLES "/plan.qvx' 250 350 > '" + file + "'";
    EXPECT_EQ(std::system(command.c_str()), 0);
    const std::string names = ReadWholeFile(file);
    const size_t piano = names.find(": Piano\n"), wood = names.find(": Wood\n");
    // A missing piano is npos, the greatest size_t, and fails here. A missing wood would pass,
    // hence the next check.
    EXPECT_LT(piano, wood) << names;
    EXPECT_NE(wood, std::string::npos) << names;
    EXPECT_EQ(names.find(": Wood\n", wood + 1), std::string::npos) << names;
}
