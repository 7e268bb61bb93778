// Whole drawings: what goes into their files comes out again, whoever understands it.
#include "platform/memory_end.h"
#include "storage/services/hook_registry.h"
#include "storage/stream/chunk_stream.h"
#include "storage/test_drawings.h"

#include <algorithm>
#include <cstdlib>
#include <new>

namespace
{

std::string DocTextOf(const CDrawingDoc& drawing)
{
    std::string text;
    drawing.properties.GetText(PROPID_DOCTEXT, text);
    return text;
}

// Loads a drawing, and saves it elsewhere in another form.
void Convert(const std::string& from, const std::string& to, uint16_t version, uint32_t body)
{
    // A failed assertion in here leaves this function but not the test that called it. The author
    // is set on each conversion, so that a property known by name travels along with the contents.
    CDrawingDoc drawing;
    drawing.SetPath(from.c_str());
    ASSERT_TRUE(drawing.Load());
    drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
    drawing.properties.SetTextByName("author", "someone");
    drawing.SetPath(to.c_str());
    ASSERT_TRUE(drawing.Save(body));
}

// Goes through 64 pairs of forms, as each of the eight can be the source and the target. The file
// at path is written once and only read afterwards; first holds the source form while second is
// overwritten for each target.
TEST_F(DrawingFiles, UnknownContentsPassThroughEveryForm)
{
    const struct {
        uint16_t version;
        uint32_t body;
    } forms[] = {
        {0x100, CHUNK_PLAIN_BLOCKS}, {0x200, CHUNK_RUN_LENGTH_BLOCKS}, {0x300, RECORD_RAW_BODY},
        {0x300, RECORD_PACKED_BODY}, {0x400, RECORD_RAW_BODY},         {0x400, RECORD_PACKED_BODY},
        {0x500, RECORD_RAW_BODY},    {0x500, RECORD_PACKED_BODY},
    };
    const std::string first = folder.Path("first.qvx"), second = folder.Path("second.qvx");
    WriteRecordFile(path, kUnknown);
    for (const auto& from : forms) {
        Convert(path, first, from.version, from.body);
        for (const auto& to : forms) {
            SCOPED_TRACE(testing::Message() << std::hex << from.version << " to " << to.version);
            Convert(first, second, to.version, to.body);
            CDrawingDoc drawing;
            drawing.SetPath(second.c_str());
            ASSERT_TRUE(drawing.Load());
            EXPECT_EQ(drawing.GetFormatVersion(), to.version);
            EXPECT_EQ(ContentsOf(drawing), AsRaw(kUnknown));
            EXPECT_EQ(DocTextOf(drawing), "a drawing");
            std::string author;
            EXPECT_TRUE(drawing.properties.GetTextByName("author", author));
            EXPECT_EQ(author, "someone");
        }
    }
}

#ifndef __SANITIZE_ADDRESS__
TEST_F(DrawingFiles, ASoundFileIsNoDamagedOneWhereMemoryEnds)
{
    WriteRecordFile(path, kUnknown, 0x500, RECORD_PACKED_BODY);
    // The drawing is made in here so that its own allocations count too. The error is cleared
    // first, or one left by an earlier round could pass for the answer of this one.
    const auto load = [this] {
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        SetLastError(0);
        return drawing.Load();
    };
    for (const bool isMoment : {false, true}) {
        endsForAMoment = isMoment;
        bool isLoaded = false;
        // Each round grants one allocation more than the last, so memory ends at each step of the
        // load in turn, until a count suffices and the load succeeds. A failure on the way must
        // name memory as its cause, not a damaged file.
        for (int given = 0; !isLoaded; ++given) {
            SCOPED_TRACE(given);
            allocationsLeft = given;
            try {
                isLoaded = load();
            } catch (const std::bad_alloc&) {
                // An exception is as good an answer as a refusal with this error, so both are
                // brought to the same form for the check below.
                SetLastError(ERROR_NOT_ENOUGH_MEMORY);
            }
            // Takes the limit away before the expectation, which may need memory itself.
            allocationsLeft = -1;
            EXPECT_TRUE(isLoaded || GetLastError() == ERROR_NOT_ENOUGH_MEMORY);
        }
    }
    endsForAMoment = false;
}
#endif

// Contents of a kind that the library only half understands.
class CHalfKnown final : public CContentObject
{
public:
    CHalfKnown() : CContentObject(40) {}
    bool ReadRecord(CRecordStream& stream, FOURCC tag) override
    {
        // The bytes are still read as the base class reads them, and the load succeeds. This call
        // alone makes the later saves fail.
        stream.SetIncomplete();
        return CContentObject::ReadRecord(stream, tag);
    }
};
std::unique_ptr<CContentObject> CreateHalfKnown(CDocStream&, uint32_t)
{
    return std::make_unique<CHalfKnown>();
}

// Here even a save to another file is refused, unlike that of a chunk file with unreadable
// contents, whose rest may be rescued. Neither the old file may change nor a new one appear.
TEST_F(DrawingFiles, ADrawingThatCouldNotBeReadWholeIsNeverSaved)
{
    HookCreateContext();
    HookRegister<ContentCreator>(MakeHookCode(40, HOOKOP_CREATE_RECORD), CreateHalfKnown);
    WriteRecordFile(path, kUnknown);
    const std::string before = ReadWholeFile(path);
    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    ASSERT_TRUE(drawing.Load());
    EXPECT_FALSE(drawing.Save(RECORD_RAW_BODY));
    const std::string other = folder.Path("other.qvx");
    EXPECT_FALSE(drawing.Save(RECORD_RAW_BODY, other.c_str()));
    EXPECT_EQ(ReadWholeFile(path), before);
    EXPECT_FALSE(std::filesystem::exists(other));
    HookDestroyContext();
}

TEST_F(DrawingFiles, UnknownRecordsAndListsKeepTheirBytes)
{
    const std::string saved = folder.Path("saved.qvx");
    WriteRecordFile(path, {{40, "0123456789"}, {41, ""}});
    {
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        drawing.SetPath(saved.c_str());
        ASSERT_TRUE(drawing.Save(RECORD_RAW_BODY | RECORD_PLAIN_FILE));
    }
    const std::string records = ReadWholeFile(saved);
    // The kinds 40 and 41 have become 9. Then comes the length, 10, with its ten digits, and the
    // second content is a 9 with length 0: 14 bytes, counted by hand because of the zero at the
    // end. The literal is split because the digits would otherwise be read as part of the
    // hexadecimal escape before them.
    EXPECT_TRUE(records.ends_with(std::string("\x09\x0A"
                                              "0123456789\x09\0",
                                              14)));

    // A list of a type that nobody knows, whose content isn't even chunks.
    {
        CChunkStream stream(0, {}, 0x200);
        ASSERT_TRUE(stream.Create(path.c_str()));
        // Only the name that begins with w becomes a list; prop is a plain chunk before it.
        for (const char* id : {"prop", "what"}) {
            bool isList = *id == 'w';
            FOURCC type = MakeFourCC(id[0], id[1], id[2], id[3]);
            ASSERT_EQ(stream.Descend(isList, type), CHUNK_ENTERED);
            // The length is odd on purpose. Chunks are padded to even lengths, and the padding
            // must not turn up as a 28th byte of the content.
            if (isList) mmioWrite(stream.GetFile(), "twelve bytes and an odd one", 27);
            ASSERT_TRUE(stream.Ascend(0));
        }
        ASSERT_TRUE(stream.Close(true));
    }
    CDrawingDoc drawing;
    drawing.SetPath(path.c_str());
    ASSERT_TRUE(drawing.Load());
    EXPECT_EQ(ContentsOf(drawing), (Contents{{CONTENT_RAW, "twelve bytes and an odd one"}}));
    const auto clone = drawing.contents.RemoveTail()->Clone();
    EXPECT_EQ(clone->GetData().size(), 27u);
    // The list held one object, so taking another from it gives null. What goes back in is a copy
    // of the copy, which has to carry the same bytes as the list that was read.
    EXPECT_EQ(drawing.contents.RemoveTail(), nullptr);
    drawing.contents.Insert(clone->Clone());
    drawing.properties.SetNumber(PROPID_FORMAT_VERSION, 0x200);
    drawing.SetPath(saved.c_str());
    ASSERT_TRUE(drawing.Save(CHUNK_PLAIN_BLOCKS));
    // Compared from the list onwards, since the header and the properties before it may differ.
    const std::string before = ReadWholeFile(path), after = ReadWholeFile(saved);
    EXPECT_EQ(after.substr(after.find("LIST")), before.substr(before.find("LIST")));

    // What is left of a file that was cut short is no whole content.
    WriteWholeFile(path, before.substr(0, before.size() - 9));
    CDrawingDoc cut;
    cut.SetPath(path.c_str());
    // The load succeeds although the only content was dropped, so its result doesn't tell that
    // something is missing. The refused save does.
    EXPECT_TRUE(cut.Load());
    EXPECT_EQ(ContentsOf(cut), Contents());
    EXPECT_FALSE(cut.Save(CHUNK_PLAIN_BLOCKS));
}

// Thumbnails are known by name only, and readers that do understand them would stumble over bytes
// of another form.
TEST_F(DrawingFiles, KnownContentsKeepTheirKindOnlyWhereTheirBytesStayReadable)
{
    HookCreateContext();
    constexpr ContentCreator* create = [](CDocStream&, uint32_t) {
        return std::make_unique<CContentObject>(CONTENT_THUMBNAILS);
    };
    HookRegister<ContentCreator>(HOOK_THUMBNAILS_CREATE_RECORD, create);
    // The kind survives while the version stays the same, except for a packed body in 0x500. In
    // the other two cases the bytes are kept but marked as raw, so that no reader takes them for
    // thumbnails in its own form.
    const struct {
        uint16_t from, to;
        uint32_t body;
        uint32_t kind;
    } cases[] = {{0x300, 0x300, RECORD_RAW_BODY, CONTENT_THUMBNAILS},
                 {0x300, 0x300, RECORD_PACKED_BODY, CONTENT_THUMBNAILS},
                 {0x500, 0x500, RECORD_RAW_BODY, CONTENT_THUMBNAILS},
                 {0x500, 0x300, RECORD_RAW_BODY, CONTENT_RAW},
                 {0x500, 0x500, RECORD_PACKED_BODY, CONTENT_RAW}};
    for (const auto& [from, to, body, kind] : cases) {
        // Convert saves over this file, so each case begins with a new one.
        WriteRecordFile(path, {{CONTENT_THUMBNAILS, "thumbnails"}}, from);
        Convert(path, path, to, body);
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        EXPECT_EQ(ContentsOf(drawing), (Contents{{uint8_t(kind), "thumbnails"}}));
    }
    HookDestroyContext();
}

// ---- contents that someone understands ----

// Reads itself from either form; a text of "bad" is refused.
class CTestPages final : public CContentObject
{
public:
    CTestPages() : CContentObject(CONTENT_PAGES) {}
    explicit CTestPages(std::string text) : CContentObject(CONTENT_PAGES), text(std::move(text)) {}

    bool ReadRecord(CRecordStream& stream, FOURCC) override
    {
        // The kind isn't read here though WriteRecord puts it first: it has been taken from the
        // stream already, to choose the creator. What follows is a record with a length of four
        // bytes that holds the properties and then the text.
        uint32_t record, length;
        if (!stream.BeginReadRecord(record, 4, &length) || !ReadPropertiesRecord(stream))
            return false;
        return ReadText(stream) && stream.EndReadRecord(record);
    }
    bool WriteRecord(CRecordStream& stream) override
    {
        uint32_t record;
        return stream.WriteValue(uint8_t{CONTENT_PAGES}) && stream.BeginWriteRecord(record, 4) &&
               WritePropertiesRecord(stream) && WriteText(stream) && stream.EndWriteRecord(record);
    }
    bool ReadChunk(CChunkStream& stream, FOURCC) override
    {
        // Descends once where WriteChunk descends twice, because the stream already stands inside
        // the list. The four bytes before the properties are read to get past them, and their
        // value isn't used.
        bool isList = false;
        FOURCC id = 0;
        uint32_t begin;
        return stream.Descend(isList, id) == CHUNK_ENTERED && stream.ReadValue(begin) &&
               ReadPropertiesChunk(stream) && ReadText(stream);
    }
    bool WriteChunk(CChunkStream& stream) override
    {
        // A plain chunk inside a list of the type for pages. Its id, drst, is what a matching
        // filter compares. Neither level is left again here; that falls to the caller.
        bool isList = true, isInner = false;
        FOURCC type = ContentTagOfKind(CONTENT_PAGES), id = MakeFourCC('d', 'r', 's', 't');
        return stream.Descend(isList, type) == CHUNK_ENTERED &&
               stream.Descend(isInner, id) == CHUNK_ENTERED && WritePropertiesChunk(stream) &&
               WriteText(stream);
    }

    std::string text;

private:
    bool ReadText(CDocStream& stream)
    {
        // The size is a single byte, so a text may have 255 characters at most. The word bad is
        // refused after its bytes were read, which makes it a sound content that its own object
        // rejects, not a damaged stream.
        uint8_t size;
        if (!stream.ReadValue(size)) return false;
        text.resize(size);
        return stream.Read(text.data(), size) && text != "bad";
    }
    bool WriteText(CDocStream& stream)
    {
        return stream.WriteValue(uint8_t(text.size())) &&
               stream.Write(text.data(), uint32_t(text.size()));
    }
};

// With creators of pages, as the document model registers them.
class DrawingContents : public DrawingFiles
{
protected:
    DrawingContents()
    {
        HookCreateContext();
        constexpr ContentCreator* create = [](CDocStream&, uint32_t) {
            // The pointer is converted to the base class by hand, as a lambda becomes a plain
            // function pointer only if its return type is exactly that of the creator.
            return std::unique_ptr<CContentObject>(std::make_unique<CTestPages>());
        };
        HookRegister<ContentCreator>(HOOK_PAGES_CREATE_RECORD, create);
        HookRegister<ContentCreator>(HOOK_PAGES_CREATE_CHUNK, create);
    }
    ~DrawingContents() override { HookDestroyContext(); }

    // Thumbnails and two kinds without a creator, with pages before and behind.
    void WriteDrawing(uint16_t version, const char* lastPages = "last")
    {
        // The first three contents come back from the file as raw ones, having no creator here.
        // Insert adds to the end, so the order is thumbnails, twelve, thirty, last, more.
        WriteRecordFile(path, {{CONTENT_THUMBNAILS, "thumbnails"}, {12, "twelve"}, {30, "thirty"}});
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        drawing.contents.Insert(std::make_unique<CTestPages>(lastPages));
        drawing.contents.Insert(std::make_unique<CTestPages>("more"));
        drawing.contents.GetHeadObject()->properties.SetNumber(PROPID_ROLE, 3);
        drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        ASSERT_TRUE(drawing.Save(RECORD_RAW_BODY));
    }
};

// Puts a space behind each content, so that one comparison covers the texts, their number and
// their order. Pages give their text, other contents their bytes.
std::string TextsOf(const CDrawingDoc& drawing)
{
    std::string texts;
    for (const auto& object : drawing.contents) {
        const auto* pages = dynamic_cast<const CTestPages*>(object.get());
        const std::span<const uint8_t> data = object->GetData();
        texts += (pages ? pages->text : std::string(data.begin(), data.end())) + " ";
    }
    return texts;
}

TEST_F(DrawingContents, AFilterChoosesWhatIsRead)
{
    // Saved as unknown records, the raw contents have lost their kinds: all of them are 9.
    const FOURCC drst = MakeFourCC('d', 'r', 's', 't'), other = MakeFourCC('d', 'r', 'a', 'd');
    // An exclusion leaves the other kinds alone, but naming a kind to load shuts out those not
    // named. From chunks, the raw contents don't pass as CONTENT_RAW, so one of each gives just
    // the pages. Records have no id to match, so a matching filter finds nothing in them, and in
    // chunks it takes the first match alone.
    const struct {
        const char* what;
        std::vector<LOADFILTER> filter;
        const char *fromRecords, *fromChunks;
    } cases[] = {
        {"everything",
         {},
         "thumbnails twelve thirty last more ",
         "thumbnails twelve thirty last more "},
        {"no pages",
         {{CONTENT_PAGES, LOAD_EXCLUDED}},
         "thumbnails twelve thirty ",
         "thumbnails twelve thirty "},
        {"pages", {{CONTENT_PAGES, LOAD_ALWAYS}}, "last more ", "last more "},
        {"the first pages", {{CONTENT_PAGES, LOAD_ONCE}}, "last ", "last "},
        {"one of each",
         {{CONTENT_RAW, LOAD_ONCE}, {CONTENT_PAGES, LOAD_ONCE}},
         "thumbnails last ",
         "last "},
        {"pages that begin so", {{CONTENT_PAGES, LOAD_MATCHING, drst}}, "", "last "},
        {"pages that begin otherwise", {{CONTENT_PAGES, LOAD_MATCHING, other}}, "", ""},
    };
    for (const uint16_t version : {0x300, 0x200}) {
        WriteDrawing(version);
        for (const auto& [what, filter, fromRecords, fromChunks] : cases) {
            SCOPED_TRACE(testing::Message() << what << std::hex << " from " << version);
            CDrawingDoc drawing;
            drawing.SetPath(path.c_str());
            // Load takes a filter that it can change, so it gets a copy. Afterwards the states
            // must be as they were, or a caller could not use the same filter for a second
            // drawing.
            std::vector<LOADFILTER> used = filter;
            ASSERT_TRUE(drawing.Load(used));
            const char* const expected = version == 0x300 ? fromRecords : fromChunks;
            EXPECT_EQ(TextsOf(drawing), expected);
            for (size_t i = 0; i < used.size(); ++i)
                EXPECT_EQ(used[i].state, filter[i].state);
            const std::string other = folder.Path("other.qvx"); // a part never replaces the whole
            EXPECT_EQ(drawing.Save(RECORD_RAW_BODY, other.c_str()), filter.empty());
        }
    }
}

TEST_F(DrawingContents, ContentsThatCannotReadThemselves)
{
    // Records and chunks differ here: one content that refuses itself makes the whole record file
    // fail, while a chunk file loads without it.
    WriteDrawing(0x300, "bad");
    {
        CDrawingDoc records;
        records.SetPath(path.c_str());
        EXPECT_FALSE(records.Load());
    }

    WriteDrawing(0x200, "bad"); // chunk files leave them out
    CDrawingDoc chunks;
    chunks.SetPath(path.c_str());
    EXPECT_TRUE(chunks.Load());
    EXPECT_EQ(TextsOf(chunks), "thumbnails twelve thirty more ");
    EXPECT_FALSE(chunks.Save(RECORD_RAW_BODY)); // or they would be lost for good
    const std::string link = folder.Path("link.qvx"), other = folder.Path("other.qvx");
    // The drawing's own file must be recognised under another name too. Comparing the paths as
    // text would let both of these saves through, and the refused pages would be overwritten.
    std::filesystem::create_symlink(path, link);
    EXPECT_FALSE(chunks.Save(RECORD_RAW_BODY, link.c_str()));
    std::string foreign = path; // slashes may lean to either side
    std::ranges::replace(foreign, '/', '\\');
    EXPECT_FALSE(chunks.Save(RECORD_RAW_BODY, foreign.c_str()));
    EXPECT_TRUE(chunks.Save(RECORD_RAW_BODY, other.c_str())); // the rest is rescued
    CDrawingDoc rescued;
    rescued.SetPath(other.c_str());
    EXPECT_TRUE(rescued.Load());
    EXPECT_EQ(TextsOf(rescued), TextsOf(chunks));
}

TEST_F(DrawingContents, SomeFormsLeaveContentsOut)
{
    // A drawing stays modified when the form dropped something unasked, as 0x200 does with the
    // thumbnails and 0x510 with whatever isn't pages. With the flag the caller wanted them gone,
    // so the save counts as complete.
    const struct {
        uint16_t version;
        uint32_t flags;
        const char* texts;
        bool isStillModified;
    } cases[] = {
        {0x300, 0, "twelve raw pages thumbnails ", false},
        {0x300, SAVE_WITHOUT_THUMBNAILS, "twelve raw pages ", false},
        {0x200, 0, "twelve raw pages ", true},
        {0x510, 0, "pages ", true},
    };
    for (const auto& [version, flags, texts, isStillModified] : cases) {
        WriteRecordFile(path, {{12, "twelve"}, {99, "raw"}});
        CDrawingDoc drawing, saved;
        drawing.SetPath(path.c_str());
        ASSERT_TRUE(drawing.Load());
        drawing.contents.Insert(std::make_unique<CTestPages>("pages"));
        // A set of thumbnails that its creator made: an object of its own kind.
        class CTestThumbnails final : public CContentObject
        {
        public:
            CTestThumbnails() : CContentObject(CONTENT_THUMBNAILS) {}
            bool WriteRecord(CRecordStream& stream) override
            {
                // The 10 is the length of the text. No creator of thumbnails is registered here,
                // so the record is read back as raw bytes, which TextsOf shows as they are.
                uint32_t record;
                return stream.WriteValue(uint8_t{CONTENT_THUMBNAILS}) &&
                       stream.BeginWriteRecord(record, 4) && stream.Write("thumbnails", 10) &&
                       stream.EndWriteRecord(record);
            }
        };
        drawing.contents.Insert(std::make_unique<CTestThumbnails>());
        drawing.properties.SetNumber(PROPID_FORMAT_VERSION, version);
        drawing.SetModified(true);
        EXPECT_TRUE(drawing.Save(RECORD_RAW_BODY | flags));
        EXPECT_EQ(drawing.IsModified(), isStillModified);
        saved.SetPath(path.c_str());
        EXPECT_TRUE(saved.Load());
        EXPECT_EQ(TextsOf(saved), texts);
    }
}

// ---- other hooks ----

TEST_F(DrawingContents, ForeignFilesGoToTheImportFilterUnlessTheHostStopped)
{
    // Hooks are plain function pointers, so their lambdas can't capture anything and share static
    // variables with the test. Those outlive a run and are set anew at the start.
    static std::string imported;
    static bool isStopped;
    imported.clear();
    isStopped = false;
    HookRegister<ImportFilterHook>(
        HOOK_IMPORT_FILTER,
        +[](CDrawingDoc& drawing, const char* file, uint32_t, uint32_t, uint32_t) {
            imported = file;
            drawing.contents.Insert(std::make_unique<CTestPages>("imported"));
            return true;
        });
    HookRegister<CancelHook>(HOOK_LOAD_CANCEL, +[]() -> uint16_t { return isStopped; });
    const auto load = [&](std::vector<LOADFILTER> filter = {}) {
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        return drawing.Load(filter) ? TextsOf(drawing) : "(refused)";
    };
    WriteWholeFile(path, "an older drawing, or something else");
    // With a filter, the foreign file is refused without the import; the same file without one is
    // imported.
    EXPECT_EQ(load({{CONTENT_THUMBNAILS, LOAD_ONCE}}), "(refused)");
    EXPECT_EQ(load(), "imported ");
    EXPECT_EQ(imported, path);

    // Stopped at the first bytes, or somewhere in the middle.
    imported.clear();
    isStopped = true;
    // A sound drawing this time, so that nothing but the stop can refuse it. A stopped load must
    // not be taken for a foreign file either, which the empty name at the end shows.
    WriteRecordFile(path, kUnknown);
    EXPECT_EQ(load(), "(refused)");
    isStopped = false;
    static int piecesLeft;
    piecesLeft = 100;
    // The flag goes up at the hundredth call, and a further call would take it down again, so the
    // load has to ask for it in between.
    HookRegister<NumberHook>(HOOK_LOAD_PROGRESS, +[](uint32_t) { isStopped = --piecesLeft == 0; });
    EXPECT_EQ(load(), "(refused)");
    EXPECT_EQ(imported, "");
    HookRegister<ImportFilterHook>(HOOK_IMPORT_FILTER, nullptr);
}

// The seed is fixed; set QVX_FUZZ_ROUNDS to a large number to look for new faults.
TEST_F(DrawingContents, DamagedDrawingsAreRefusedOrGoOnWhole)
{
    constexpr uint16_t kVersions[] = {0x200, 0x300, 0x500};
    std::string files[std::size(kVersions)];
    for (size_t i = 0; i < std::size(files); ++i) {
        WriteDrawing(kVersions[i]);
        const std::string packed = folder.Path("packed.qvx");
        // A plain file, so that the wrong bytes fall on the drawing itself and not on a compound
        // file around it.
        Convert(path, packed, kVersions[i], RECORD_PACKED_BODY | RECORD_PLAIN_FILE);
        files[i] = ReadWholeFile(packed);
    }
    const char* const wanted = std::getenv("QVX_FUZZ_ROUNDS");
    // The 900 rounds give 300 to each version. A value that isn't a number counts as 0 and runs
    // none.
    const long rounds = wanted ? std::atol(wanted) : 900;
    uint32_t random = 1;
    const auto next = [&](size_t limit) {
        // The product wraps at 32 bits, as unsigned numbers may. The lowest eight bits are dropped
        // because they repeat soonest in such a sequence. The first call turns 1 into 1015568748,
        // shifted 3967065, which modulo 3 is 0, so the first round changes one byte. The limit
        // must not be 0.
        return ((random = random * 1664525 + 1013904223) >> 8) % limit;
    };
    for (long round = 0; round < rounds; ++round) {
        std::string file = files[size_t(round) % std::size(files)];
        // Changes one to three places. A third of the new bytes are 255 outright, as extreme
        // lengths and counts are otherwise rare.
        for (size_t times = 1 + next(3); times > 0; --times)
            file[next(file.size())] = char(next(3) ? next(256) : 255);
        // One file in five is cut as well, perhaps down to nothing, which is why this comes after
        // the changes that need a byte to hit.
        if (next(5) == 0) file.resize(next(file.size()));
        WriteWholeFile(path, file);
        CDrawingDoc drawing;
        drawing.SetPath(path.c_str());
        if (!drawing.Load() || drawing.GetFormatVersion() == 0x510) continue; // which is only pages
        // Refusing to load or to save is a fair answer to damage. But once a save has succeeded,
        // its file must load again with the same contents.
        if (!drawing.Save(RECORD_RAW_BODY)) continue;
        CDrawingDoc saved;
        saved.SetPath(path.c_str());
        EXPECT_TRUE(saved.Load());
        EXPECT_EQ(TextsOf(saved), TextsOf(drawing));
    }
}

} // namespace
