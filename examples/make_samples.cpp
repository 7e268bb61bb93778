// Draws the sample drawings and saves them: make_samples [folder]. Each is a drawing file that a
// host can load; the pictures are made by the library's own classes.
#include "sample_parts.h"

#include "engine/engine_start.h"
#include "model/thumbnails/thumbnail_set.h"
#include "storage/document/drawing_document.h"
#include "storage/stream/record_stream.h"
#include "styles/style_kinds.h"

#include <cstdio>
#include <filesystem>

namespace
{

// Builds one drawing around the pages that draw fills, saves it and reports the outcome both in
// print and as the result. The version goes into the drawing's properties before saving; only the
// scenes ask for another than the default.
bool SaveSample(const std::filesystem::path& file, void (*draw)(CPageContainer& pages),
                uint16_t version = 0x500)
{
    CDrawingDoc drawing;
    drawing.SetPath(file.c_str());
    drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
    auto pages = std::make_unique<CPageContainer>();
    pages->properties.SetNumber(PROPID_ROLE, PAGEROLE_PAGES);
    draw(*pages);
    auto thumbnails = std::make_unique<CThumbnailSet>();
    // The thumbnails are attached while the pages are still at hand. Moving the pointers
    // afterwards doesn't move the container itself, so a reference to it stays valid.
    thumbnails->Attach(*pages, nullptr);
    drawing.contents.Insert(std::move(thumbnails));
    drawing.contents.Insert(std::move(pages));
    const bool isSaved = drawing.Save(RECORD_PACKED_BODY);
    std::printf("%s %s\n", isSaved ? "Made" : "Could not make", file.c_str());
    return isSaved;
}

} // namespace

int main(int count, char** arguments)
{
    const std::filesystem::path folder = count > 1 ? arguments[1] : ".";
    // Must outlive every drawing made below, hence a local of main that stands before the first
    // use of the library.
    const CGreStartCounter engine;
    StyleRegisterKinds();
    // The chain stops at the first sample that fails: those after it are not made, and the program
    // returns 1.
    const bool areSaved = WriteOlderSample((folder / "older.qvx").c_str()) &&
                          SaveSample(folder / "shapes.qvx", DrawShapesSample) &&
                          SaveSample(folder / "plan.qvx", DrawPlanSample) &&
                          SaveSample(folder / "symbols.qvx", DrawSymbolsSample) &&
                          SaveSample(folder / "texts.qvx", DrawTextsSample) &&
                          SaveSample(folder / "scenes.qvx", DrawScenesSample, 0x200);
    return areSaved ? 0 : 1;
}
