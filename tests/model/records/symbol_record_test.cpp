// Symbols in record files of every version: what comes back, and what is left of damaged ones.
#include "model/records/named_again.h"
#include "model/records/record_file.h"
#include "model/records/sample_symbols.h"
#include "model/records/symbol_record.h"
#include "model/symbols/box_symbol.h"

namespace
{

// Writes symbols into record files in memory, reads them back and compares the symbols, and often
// the bytes of a second writing as well. Records made by hand show which symbols are kept, left
// out or make reading fail, and whether the stream finds the next record afterwards. Symbols that
// occur more than once are stored in full once and then named by an id, which is looked up in the
// stream's table of objects. The later tests take this to its limits: groups nested deeply,
// symbols attached to each other, and groups that double at each level.
constexpr uint16_t kVersions[] = {0x300, 0x400, 0x500, 0x510};

Bytes WriteList(CSymbolList& list, uint16_t version)
{
    return WriteRecordFile(version,
                           [&](CRecordStream& stream) { return list.WriteRecord(stream); });
}

TEST(SymbolRecord, EveryVersionGivesBackWhatItTook)
{
    const Screen screen;
    for (const uint16_t version : kVersions) {
        SCOPED_TRACE(version);
        CSymbolList list;
        FillWithSamples(list);
        const Bytes first = WriteList(list, version);
        RecordFile file(first);
        CSymbolList read;
        ASSERT_TRUE(read.ReadRecord(file.stream));
        ExpectSamples(read, list);
        // The reading stream gives up its table of objects before the list is written again. Equal
        // bytes then prove more than ExpectSamples, which looks at a few fields.
        file.stream.ClearObjects();
        EXPECT_EQ(WriteList(read, version), first);
        EXPECT_FALSE(file.stream.IsIncomplete());
    }
}

TEST(SymbolRecord, BoundsMayOutliveTheTransform)
{
    const Screen screen;
    CGroupSymbol group;
    group.children.AddTail(new CShapeSymbol(new CRectShape({0, 0, 100, 100})));
    group.MoveBy({500, 0});
    const RECT box = group.GetBounds();
    RecordFile file(
        WriteRecordFile(0x510, [&](CRecordStream& stream) { return group.WriteRecord(stream); }));
    CSymbolRef read;
    ASSERT_TRUE(SymCreateFromRecord(file.stream, read));
    // Worked out anew from the child, the box would now lie 500 further to the left. It has to be
    // the one from before, although the transform is gone.
    read->ClearTransformKeepBounds();
    EXPECT_TRUE(read->HasIdentityTransform());
    EXPECT_EQ(read->GetBounds(), box);
}

// Writes a symbol record by hand.
bool WriteSymbol(CRecordStream& stream, int32_t id, uint8_t classByte, const Bytes& body)
{
    uint32_t record;
    // A negative id only names a symbol written earlier, so neither class nor body follows it. The
    // record is closed in both cases, with the value that its beginning gave.
    return stream.BeginWriteRecord(record, 32) && stream.WriteValue(id) &&
           (id < 0 ||
            (stream.WriteValue(classByte) && stream.Write(body.data(), uint32_t(body.size())))) &&
           stream.EndWriteRecord(record);
}

// Each stands between two groups.
TEST(SymbolRecord, DamagedAndUnknownSymbols)
{
    // Kept gives a symbol. LeftOut and Missing succeed without one, and Missing also marks the
    // stream as incomplete. Fails means that reading itself answers false.
    enum Outcome { Kept, LeftOut, Missing, Fails };
    const Bytes junk{1, 127, 127, 127, 127, 127, 127, 127};
    const struct {
        const char* name;
        int32_t id;
        uint8_t classByte;
        // Here nothing tells where an unknown or damaged body ends, so reading can't go on behind
        // it. The name of a symbol that nobody has is still just left out, since no body follows
        // it.
        Outcome outcome, lengthless; // the latter at version 0x510
    } cases[] = {
        {"unknown class", 0, 'l', Kept, Fails},
        {"unknown class, shared", 77, 'l', Kept, Fails},
        {"text", 0, RECORDCLASS_TEXT, Missing, Fails},
        {"damaged group", 0, RECORDCLASS_GROUP, LeftOut, Fails},
        {"damaged shared group", 77, RECORDCLASS_GROUP, Fails, Fails},
        {"nobody has this id", -77, 0, LeftOut, LeftOut},
    };
    for (const uint16_t version : {0x300, 0x500, 0x510}) {
        for (const auto& test : cases) {
            SCOPED_TRACE(std::to_string(version) + test.name);
            CGroupSymbol group;
            const Bytes written = WriteRecordFile(version, [&](CRecordStream& stream) {
                return group.WriteRecord(stream) &&
                       WriteSymbol(stream, test.id, test.classByte, junk) &&
                       group.WriteRecord(stream);
            });
            RecordFile file(written);
            CSymbolRef before, symbol, after;
            ASSERT_TRUE(SymCreateFromRecord(file.stream, before));
            const Outcome outcome = version == 0x510 ? test.lengthless : test.outcome;
            ASSERT_EQ(SymCreateFromRecord(file.stream, symbol), outcome != Fails);
            EXPECT_EQ(bool(symbol), outcome == Kept);
            EXPECT_EQ(file.stream.IsIncomplete(), outcome == Missing);
            // After a failure nothing is said about where the stream stands, so the second group
            // isn't looked for.
            if (outcome == Fails) continue;
            ASSERT_TRUE(SymCreateFromRecord(file.stream, after));
            // The second group comes back whole only if the stream went to the exact end of the
            // record before it.
            EXPECT_TRUE(after->IsEqual(group));
            // An unknown symbol has to be written back byte for byte. The one with id 77 isn't
            // compared, as a new file need not give it the same id.
            if (outcome != Kept || test.id != 0) continue;
            EXPECT_EQ(WriteRecordFile(version,
                                      [&](CRecordStream& stream) {
                                          return before->WriteRecord(stream) &&
                                                 symbol->WriteRecord(stream) &&
                                                 after->WriteRecord(stream);
                                      }),
                      written);
        }
    }
}

// A length inside the symbol leads into the next one, but nothing is read there.
TEST(SymbolRecord, EndsWhereItSays)
{
    RecordFile file(WriteRecordFile(0x300, [](CRecordStream& stream) {
        return WriteSymbol(stream, 0, RECORDCLASS_GROUP, {20, 127, 0, 0}) &&
               CGroupSymbol().WriteRecord(stream);
    }));
    CSymbolRef symbol;
    EXPECT_TRUE(SymCreateFromRecord(file.stream, symbol));
    EXPECT_FALSE(symbol);
    EXPECT_TRUE(file.stream.IsDamaged());
    // The first record was given up, but its own length still leads to the start of the next,
    // where an intact group is found.
    EXPECT_TRUE(SymCreateFromRecord(file.stream, symbol));
    ASSERT_TRUE(symbol);
    EXPECT_EQ(symbol->GetType(), SYMTYPE_GROUP);
}

TEST(SymbolRecord, LeavesOutShapesWithoutAnOutline)
{
    // A shape symbol without a shape is dropped, whether it stands in the list once or is shared
    // by two entries. Of four entries the group alone remains, and the status tells that something
    // was skipped.
    for (const uint16_t version : kVersions) {
        CSymbolList list, read;
        const CSymbolRef shared(new CShapeSymbol);
        list.AddTail(new CShapeSymbol);
        list.AddTail(shared.Get());
        list.AddTail(shared.Get());
        list.AddTail(new CGroupSymbol);
        RecordFile file(WriteList(list, version));
        ASSERT_TRUE(read.ReadRecord(file.stream));
        ASSERT_EQ(read.GetCount(), 1u);
        EXPECT_EQ(read.GetHead()->symbol->GetType(), SYMTYPE_GROUP);
        EXPECT_EQ(file.stream.GetStatusCode(), DOCSTATUS_SYMBOL_SKIPPED);
    }
}

// Groups that hold the group before them, one inside the other or by its name.
TEST(SymbolRecord, NestsOnlySoDeep)
{
    // One depth lies below the limit of 256 and one above it.
    for (const int32_t depth : {250, 300}) {
        std::vector<CSymbolRef> groups;
        for (int32_t i = 0; i < depth; ++i) {
            auto* const group = new CGroupSymbol;
            // Each group holds the one before it, so the last one in the vector is the outermost
            // and is as deep as the vector is long.
            if (i > 0) group->children.AddTail(groups.back().Get());
            groups.emplace_back(group);
        }
        CRecordStream counting(RECORD_COUNTING, {}, 0x300);
        std::string none;
        ASSERT_EQ(counting.Create(none), 0);
        // Written in full, one inside the other, 250 groups pass, while 300 are refused by the
        // writer itself.
        EXPECT_EQ(groups.back()->WriteRecord(counting), depth < 256);

        RecordFile file(WriteRecordFile(0x300, [&](CRecordStream& stream) {
            bool isWritten = true;
            for (int32_t i = 0; i < depth && isWritten; ++i) {
                stream.ClearObjects(); // the stream forgets how deep they are
                // With the group before it entered under the id i, the next group names its child
                // instead of writing it in full. No record is deep by itself, so the writer lets
                // all 300 pass.
                if (i > 0) stream.AddObject(i, groups[i - 1].Get());
                isWritten = groups[i]->WriteRecord(stream);
            }
            return isWritten;
        }));
        int32_t readGroups = 0;
        for (CSymbolRef group; readGroups < depth && SymCreateFromRecord(file.stream, group);)
            ++readGroups;
        // The reader still has to add up the depth through the names: of 250 groups all are read,
        // of 300 the first 256.
        EXPECT_EQ(readGroups, std::min(depth, 256));
    }
}

TEST(SymbolRecord, SymbolsMayBeAttachedToEachOther)
{
    for (const uint16_t version : kVersions) {
        CSymbolList list, read;
        auto* const first = new CGroupSymbol;
        list.AddTail(first);
        CSymbol* const second = list.AddTail(new CGroupSymbol)->symbol.Get();
        // The two groups refer to each other, and a child of the first refers back to the group
        // around it. A reader or writer that followed these links without noting where it had been
        // would not come to an end.
        first->AddAttached(second);
        second->AddAttached(first);
        first->children.AddTail(new CGroupSymbol)->symbol->AddAttached(first);
        const Bytes written = WriteList(list, version);
        RecordFile file(written);
        ASSERT_TRUE(read.ReadRecord(file.stream));
        ASSERT_EQ(read.GetTail()->symbol->GetAttachedCount(), 1u);
        // The attached symbol has to be the very object that stands in the list, not a second
        // group like it.
        EXPECT_EQ(read.GetTail()->symbol->GetAttached()->GetHead()->symbol.Get(),
                  read.GetHead()->symbol.Get());
        file.stream.ClearObjects();
        EXPECT_EQ(WriteList(read, version), written);
        list.ForgetAllAttached(); // or nobody ever frees them
        read.ForgetAllAttached();
    }
}

// Each group holds the one before it twice: forty of them stand for a million million rectangles.
TEST(SymbolRecord, DoesNotGrowWithoutEnd)
{
    // The loop below starts at 1, so there are levels - 1 doublings: 20 levels stand for 2^19,
    // about half a million innermost groups, and 40 for 2^39.
    for (const uint32_t levels : {20, 40}) {
        CSymbolRef outer(new CGroupSymbol);
        for (uint32_t i = 1; i < levels; ++i) {
            auto* const group = new CGroupSymbol;
            // The order matters: the first child is written in full and gets its id there, which
            // the second then names. So the file grows by a little at each level while its
            // contents double.
            group->children.AddTail(outer.Get());
            group->children.AddTail(new CNamedAgain(outer));
            outer.Assign(group);
        }
        CSymbolRef read;
        RecordFile file(WriteRecordFile(
            0x300, [&](CRecordStream& stream) { return outer->WriteRecord(stream); }));
        // Both files are small, so their size can't tell them apart. The reader has to count what
        // the names stand for, and accept 20 levels but refuse 40.
        EXPECT_EQ(SymCreateFromRecord(file.stream, read), levels == 20);
    }
}

} // namespace
