// What other programs put beside the drawing in a compound file.
#include "platform/run_command.h"
#include "storage/test_drawings.h"

namespace
{

// Places in the directory entry of a member, which begins with its name.
constexpr size_t kNameSizePlace = 64, kClassPlace = 80, kSectorPlace = 116;

// Overwrites bytes at an offset from the first place where the name stands, so the file keeps its
// length. The name has to occur in the file, first of all in its own directory entry.
void ChangeMember(std::string& file, std::u16string_view name, size_t place, std::string_view bytes)
{
    const std::string entry(reinterpret_cast<const char*>(name.data()), name.size() * 2);
    file.replace(file.find(entry) + place, bytes.size(), bytes);
}

TEST_F(DrawingFiles, EachSaveKeepsWhatOtherProgramsPutBesideTheDrawing)
{
    // A class id takes 16 bytes in the entry. Both texts have just that length, so nothing behind
    // them is overwritten.
    constexpr std::string_view kClasses[] = {"class of the top", "class of object1"};
    const TemporaryFolder parts;
    WriteRecordFile(parts.Path("TavolineDoc"), {{40, "drawn"}});
    // The note has 5 bytes, large has 8893. A compound file keeps streams below 4096 bytes in
    // small shared sectors and longer ones in ordinary sectors, so both ways are tried.
    RunCommand("cd " + parts.Path("") + " && mkdir -p Object1/Inner && printf small >note && " +
               "seq 2000 >Object1/Inner/large && gsf createole all TavolineDoc note Object1 2>&1");
    std::string sound = ReadWholeFile(parts.Path("all"));
    ChangeMember(sound, u"Root Entry", kClassPlace, kClasses[0]);
    ChangeMember(sound, u"Object1", kClassPlace, kClasses[1]);
    std::string damaged = sound;
    ChangeMember(damaged, u"large", kSectorPlace, "far!"); // behind the end

    const std::string copy = folder.Path("copy.qvx"), other = folder.Path("other.qvx");
    const auto expectMembers = [&](const std::string& file, bool hasLarge) {
        const std::string large = RunCommand("gsf cat " + file + " Object1/Inner/large");
        EXPECT_EQ(large == RunCommand("seq 2000"), hasLarge);
        EXPECT_EQ(RunCommand("gsf cat " + file + " note"), "small");
        for (const std::string_view id : kClasses)
            EXPECT_NE(ReadWholeFile(file).find(id), std::string::npos) << id;
    };
    for (const bool hasRoom : {true, false}) { // for working copies
        for (const bool isSound : {true, false}) {
            SCOPED_TRACE(testing::Message() << hasRoom << isSound);
            setenv("TMPDIR", hasRoom ? temporary.Path("").c_str() : "/missing", 1);
            WriteWholeFile(path, isSound ? sound : damaged);
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            ASSERT_TRUE(drawing.Load());
            // The two forms without room go elsewhere and come between the others, so the last
            // save still has to find the members in the file at path.
            for (const uint16_t version : {0x300, 0x200, 0x510, 0x500}) {
                drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
                if (version == 0x200 || version == 0x510) { // they have no room for them
                    EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY, other.c_str()));
                    continue;
                }
                // A save over its own file is refused when a member can't be carried along, as
                // that would destroy it. Saved elsewhere, the drawing goes through without that
                // member, since the source stays as it is.
                EXPECT_EQ(drawing.Save(RECORD_RAW_BODY), isSound);
                if (isSound) expectMembers(path, true);
                EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY, copy.c_str()));
                expectMembers(copy, isSound);
            }
            EXPECT_EQ(ReadWholeFile(path) == damaged, !isSound);
            drawing.SetPath(copy.c_str()); // which has only sound ones
            EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
        }
    }
}

// Without names, the members can be told apart by their class ids. The test blanks the names,
// saves twice, and puts the names back so that gsf can fetch the contents.
TEST_F(DrawingFiles, MembersWithoutNamesStayBesideTheDrawing)
{
    constexpr struct {
        std::u16string_view name;
        std::string_view id; // finds it again
    } members[] = {{u"Object1", "class of object1"},
                   {u"first", "id of the first."},
                   {u"other", "id of the other."}};
    const TemporaryFolder parts;
    WriteRecordFile(parts.Path("TavolineDoc"), {{40, "drawn"}});
    RunCommand("cd " + parts.Path("") + " && mkdir Object1 && printf 1 >Object1/in && " +
               "printf 2 >first && seq 2000 >other && " +
               "gsf createole all TavolineDoc Object1 first other 2>&1");
    std::string file = ReadWholeFile(parts.Path("all"));
    for (const auto& [name, id] : members) {
        ChangeMember(file, name, kClassPlace, id);
        // The id goes in first because the entry is found by its name, which this line wipes: 64
        // bytes of name and 2 of its size, 66 zeros together.
        ChangeMember(file, name, 0, std::string(kNameSizePlace + sizeof(uint16_t), '\0'));
    }
    WriteWholeFile(path, file);

    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    ASSERT_TRUE(drawing.Load());
    for (int save = 0; save < 2; ++save)
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
    file = ReadWholeFile(path);
    for (const auto& [name, id] : members) {
        // If the id is gone, find gives npos, and npos less 80 is still beyond the size of the
        // file, so the next line catches it.
        const size_t entry = file.find(id) - kClassPlace;
        ASSERT_LT(entry, file.size()) << id;
        // The size is in bytes and counts the closing zero: 16 for Object1, 12 for first.
        const auto size = char((name.size() + 1) * sizeof name[0]);
        file.replace(entry, size_t(size), reinterpret_cast<const char*>(name.data()), size_t(size));
        file[entry + kNameSizePlace] = size;
    }
    WriteWholeFile(path, file);
    EXPECT_EQ(RunCommand("gsf cat " + path + " Object1/in first"), "12");
    EXPECT_EQ(RunCommand("gsf cat " + path + " other"), RunCommand("seq 2000"));
}

// Else the next load would find the drawing as it was before, or none could be saved.
TEST_F(DrawingFiles, DamagedNamesBesideTheDrawingCostNothing)
{
    const TemporaryFolder parts;
    WriteRecordFile(parts.Path("TavolineDoc"), {{40, "one"}});
    WriteRecordFile(parts.Path("TavolineDob"), {{40, "another"}});
    RunCommand("cd " + parts.Path("") + " && printf kept >note && " +
               "gsf createole all TavolineDoc TavolineDob note 2>&1");
    std::string file = ReadWholeFile(parts.Path("all"));
    // Makes the second drawing a namesake of the first. The name takes 22 bytes, but the last one
    // is zero already, so 21 are enough.
    ChangeMember(file, u"TavolineDob", 0, {"T\0a\0v\0o\0l\0i\0n\0e\0D\0o\0c", 21});
    // Three bytes are one and a half UTF-16 units, so the name is later found as n.
    ChangeMember(file, u"note", kNameSizePlace, "\3");
    WriteWholeFile(path, file);

    CDrawingDoc drawing, saved;
    drawing.SetPath(path.c_str());
    saved.SetPath(path.c_str());
    ASSERT_TRUE(drawing.Load());
    EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
    ASSERT_TRUE(saved.Load());
    EXPECT_EQ(ContentsOf(saved), ContentsOf(drawing));
    EXPECT_EQ(RunCommand("gsf cat " + path + " n"), "kept");
}

TEST_F(DrawingFiles, AFileThatCantBeReadAgainKeepsWhatLiesBesideTheDrawing)
{
    setenv("TMPDIR", "/missing", 1); // where the working copy would be
    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    WriteRecordFile(path, {{40, "drawn"}});
    ASSERT_TRUE(drawing.Load());
    ASSERT_TRUE(drawing.Save(RECORD_RAW_BODY));
    const std::string sound = ReadWholeFile(path);
    std::string damaged = sound;
    damaged[30] = 0; // the size of its sectors
    // The damage comes after the load, so the save is the first to meet it. The refusal must leave
    // the file alone, and must not stick to the drawing once the sound file is back.
    WriteWholeFile(path, damaged);
    EXPECT_FALSE(drawing.Save(RECORD_RAW_BODY));
    EXPECT_EQ(ReadWholeFile(path), damaged);
    WriteWholeFile(path, sound);
    EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY));
}

} // namespace
