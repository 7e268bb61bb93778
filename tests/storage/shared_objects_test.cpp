// Shared objects of a stream: one id each, and no way from a crafted id to a wrong object.
#include "storage/services/hook_registry.h"
#include "storage/stream/record_stream.h"

#include <gtest/gtest.h>

namespace
{

// Counts the living objects in a variable of the test, so that a leak or an early release shows as
// a wrong number. The variable must outlive the objects, clones included.
class Thing : public CRefObject
{
public:
    explicit Thing(int& living) : living(living) { ++living; }
    ~Thing() override { --living; }
    CObjectRef Clone() override { return MakeRef<Thing>(living); }

private:
    int& living;
};
class OtherThing final : public Thing
{
    using Thing::Thing;
};

// A positive result is a new id, a negative one the id of an object already known, and GetObject
// expects the negative form. New ids follow the highest in use, so 1000000000 leads to 1000000001,
// and one object may have several ids.
TEST(SharedObjects, GetOneIdEach)
{
    int living = 0;
    CRefHandle<Thing> first(new Thing(living)), second(new OtherThing(living));
    CRecordStream stream(RECORD_COUNTING);
    EXPECT_EQ(stream.FindOrAddObject(first.Get()), 2); // a fresh stream keeps 1 free
    stream.ClearObjects();
    EXPECT_EQ(stream.FindOrAddObject(first.Get()), 1);
    EXPECT_EQ(stream.FindOrAddObject(second.Get()), 2);
    EXPECT_EQ(stream.FindOrAddObject(first.Get()), -1);
    EXPECT_EQ(stream.AddObject(1000000000, second.Get()), 1000000000);
    EXPECT_EQ(stream.FindOrAddObject(new Thing(living)), 1000000001);

    EXPECT_EQ(stream.GetObject(-2), second.Get());
    EXPECT_EQ(stream.GetObject(-1000000000), second.Get());
    EXPECT_EQ(stream.GetObjectAs<OtherThing>(-2), second.Get());
    // The first object is a plain Thing, so asking for it as the derived type gives null instead
    // of a wrongly cast pointer.
    EXPECT_EQ(stream.GetObjectAs<OtherThing>(-1), nullptr);
    for (const int32_t unknown : {0, -3, INT32_MIN})
        EXPECT_EQ(stream.GetObject(unknown), nullptr);
    for (const int32_t wrong : {0, -1})
        EXPECT_EQ(stream.AddObject(wrong, first.Get()), 0);

    // The third object has no handle here and lives through the stream's reference alone, so
    // ClearObjects destroys it.
    EXPECT_EQ(living, 3);
    stream.ClearObjects();
    EXPECT_EQ(living, 2);
    EXPECT_EQ(first->GetRefCount(), 1u);
}

TEST(SharedObjects, CanBeTakenOutAgainAndReplaced)
{
    int living = 0;
    CRecordStream stream(RECORD_COUNTING);
    {
        Thing unreadable(living);
        stream.AddObject(5, &unreadable, true);
        stream.AddObject(7, &unreadable, true);
        // The object lies on the stack and dies at the end of this scope. It must be taken out
        // under both of its ids before that, or the stream would keep a dangling pointer.
        stream.RemoveObject(&unreadable);
    }
    EXPECT_EQ(stream.GetObject(-5), nullptr);
    EXPECT_EQ(stream.GetObject(-7), nullptr);

    stream.AddObject(5, new Thing(living));
    CRefHandle<Thing> later(new Thing(living));
    stream.AddObject(5, later.Get());
    EXPECT_EQ(living, 1);
    // Adding the same object under the same id again takes no further reference: the 2 are the
    // handle's and the stream's.
    stream.AddObject(5, later.Get());
    EXPECT_EQ(later->GetRefCount(), 2u);
    EXPECT_EQ(stream.FindOrAddObject(later.Get()), -5);
}

// Files name shared objects again only as often as readers take it, and images in any number.
TEST(SharedObjects, AreWrittenAgainOnlyWhenTheirCopiesCostMuch)
{
    class Weight final : public CRefObject
    {
    public:
        Weight(uint32_t elements, bool isOnlyOne) : elements(elements), isOnlyOne(isOnlyOne) {}
        CObjectRef Clone() override { return nullptr; }
        uint32_t GetDrawWeight() const override { return elements; }
        bool IsOnlyOne() const override { return isOnlyOne; }

    private:
        const uint32_t elements;
        const bool isOnlyOne;
    };
    const auto text = MakeRef<Weight>(4'000'000, true), group = MakeRef<Weight>(10, false),
               image = MakeRef<Weight>(0, false);
    const CRefHandle<Weight> holders[] = {text, group, image};
    CRecordStream stream(RECORD_COUNTING);
    // The first request gives every object a new positive id. On the second one a negative id
    // refers back to the first copy, while the group, light and not the only one, gets 0 and so no
    // reference.
    for (const auto& object : holders)
        EXPECT_GT(stream.GetIdToWrite(object.Get()), 0);
    EXPECT_LT(stream.GetIdToWrite(text.Get()), 0);
    EXPECT_EQ(stream.GetIdToWrite(group.Get()), 0);
    EXPECT_LT(stream.GetIdToWrite(image.Get()), 0);
    EXPECT_FALSE(stream.IsOvergrown());
}

TEST(RefHandle, CopiesBeforeItChangesWhatOthersHold)
{
    int living = 0;
    CRefHandle<Thing> one(new Thing(living)), other(one);
    Thing* const shared = one.Get();
    // Two handles share the object, so this one gets a clone. That leaves the other as the single
    // holder, and its MakeUnique returns the object itself without copying.
    EXPECT_NE(one.MakeUnique(), shared);
    EXPECT_EQ(one->GetRefCount(), 1u);
    EXPECT_EQ(shared->GetRefCount(), 1u);
    EXPECT_EQ(other.MakeUnique(), shared);
    other = one;
    EXPECT_EQ(living, 1);
}

uint32_t reported;

TEST(DocStream, ReportsOnlyARiseInSeverity)
{
    HookCreateContext();
    HookRegister<NumberHook>(HOOK_STREAM_ERROR, [](uint32_t status) { reported = status; });
    CRecordStream stream(RECORD_COUNTING);
    // The rows build on each other, as the stream keeps its status from one to the next. A status
    // of the same or a lower severity is dropped without a report: the first failure stays, and
    // running out of memory later doesn't replace it.
    const struct {
        uint32_t raised, kept;
        bool isReported;
    } cases[] = {{DOCSTATUS_SKIPPED, DOCSTATUS_SKIPPED, true},
                 {DOCSTATUS_IMPORTED, DOCSTATUS_SKIPPED, false},
                 {DOCSTATUS_READ_FAILED, DOCSTATUS_READ_FAILED, true},
                 {DOCSTATUS_NO_MEMORY, DOCSTATUS_READ_FAILED, false},
                 {DOCSTATUS_SKIPPED, DOCSTATUS_READ_FAILED, false},
                 {DOCSTATUS_CANCELLED, DOCSTATUS_CANCELLED, true}};
    for (const auto& [raised, kept, isReported] : cases) {
        reported = 0;
        stream.SetStatus(raised);
        EXPECT_EQ(stream.GetStatusCode(), kept);
        EXPECT_EQ(reported, isReported ? raised : 0);
    }
    EXPECT_EQ(stream.GetStatus(), DOCSEVERITY_STOP);
    HookDestroyContext();
}

} // namespace
