// A host that loads the library and unloads it again, while it goes on itself.
#include "drawing_fixture.h"

#include <dlfcn.h>

// Draws a packed drawing through functions found with dlsym, then expects the process to hold as
// many handles after dlclose as before dlopen. The baseline is counted once the file is written,
// so what saving it makes is left out.
TEST_F(HostDrawing, LeavesNoHandlesWhenItsLibraryIsUnloaded)
{
    const std::string deflated = folder.Path("deflated.qvx");
    CDrawingDoc copy;
    copy.SetPath(path.c_str());
    ASSERT_TRUE(copy.Load());
    copy.properties.SetNumber(PROPID_FORMAT_VERSION, 0x500);
    ASSERT_TRUE(copy.Save(RECORD_PACKED_BODY, deflated.c_str()));

    const int32_t before = HandleCount();
    void* const library = dlopen(QVX_LIBRARY, RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(library) << dlerror();
    const auto load = reinterpret_cast<decltype(&LoadDrawing)>(dlsym(library, "LoadDrawing"));
    const auto end = reinterpret_cast<decltype(&FreeDrawing)>(dlsym(library, "FreeDrawing"));
    const auto draw = reinterpret_cast<decltype(&DrawPage)>(dlsym(library, "DrawPage"));
    const HDRAWING opened = load(deflated.c_str());
    EXPECT_TRUE(opened);
    EXPECT_TRUE(draw(opened, dc, &target, nullptr, nullptr, DRAWOPTION_OWN_STYLES,
                     VIEW_FIT | VIEW_CENTRE, 0));
    EXPECT_GT(HandleCount(), before);
    EXPECT_TRUE(end(opened));
    dlclose(library);
    // RTLD_NOLOAD loads nothing and gives null for a library no longer in memory, so this tells
    // that dlclose really unloaded it.
    EXPECT_FALSE(dlopen(QVX_LIBRARY, RTLD_NOW | RTLD_NOLOAD));
    EXPECT_EQ(HandleCount(), before);
}
