// Damaged drawings are refused, or read as far as they make sense; what was read can be drawn and
// saved. The seed is fixed; set QVX_FUZZ_ROUNDS to a large number to look for new faults.
#include "storage/damage.h"
#include "storage/stream/chunk_stream.h"
#include "whole_drawing.h"

namespace
{

constexpr struct {
    uint16_t version;
    uint32_t flags;
} kForms[] = {{0x200, CHUNK_PLAIN_BLOCKS},
              {0x300, RECORD_PLAIN_FILE | RECORD_RAW_BODY},
              {0x400, RECORD_PLAIN_FILE | RECORD_PACKED_BODY},
              {0x500, RECORD_PLAIN_FILE | RECORD_RAW_BODY},
              {0x510, RECORD_PLAIN_FILE | RECORD_RAW_BODY}};

TEST_F(WholeDrawings, DamagedFilesDoNoHarm)
{
    std::string files[std::size(kForms)];
    for (size_t i = 0; i < std::size(kForms); ++i) {
        CDrawingDoc drawing;
        FillDrawing(drawing, kForms[i].version);
        PagesOf(drawing).pages.resize(1);
        AddPictures(PagesOf(drawing).pages[0]->layers[0]->symbols);
        ASSERT_TRUE(drawing.Save(kForms[i].flags, path.c_str()));
        files[i] = ReadWholeFile(path);
    }
    const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS");
    const long rounds = wanted ? std::atol(wanted) : 400;
    std::minstd_rand random(1);
    long loaded = 0;
    for (long round = 0; round < rounds; ++round) {
        std::string file = files[round % std::size(kForms)];
        Damage(file, random);
        WriteWholeFile(path, file);
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        if (!drawing.Load() || drawing.contents.GetCount() == 0) continue;
        ++loaded;
        auto* const pages = dynamic_cast<CPageContainer*>(drawing.contents.GetHeadObject());
        if (!pages) continue;
        for (const auto& page : pages->pages)
            PictureOf(*page);
        const std::string copy = folder.Path("saved.qvx");
        if (!drawing.Save(kForms[round % std::size(kForms)].flags, copy.c_str())) continue;
        CDrawingDoc saved;
        saved.SetPath(copy.c_str());
        ASSERT_TRUE(saved.Load() && saved.contents.GetCount() > 0) << "round " << round;
        EXPECT_EQ(PagesOf(saved).pages.size(), pages->pages.size()) << "round " << round;
    }
    EXPECT_GT(loaded, rounds / 4);
}

} // namespace
