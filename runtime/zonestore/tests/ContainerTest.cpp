/*
 * Checks the sorted array containers, keyed by number or by name without case, and the bit mask of
 * collision states. A container first gets its storage, from construct, setData or a load;
 * getDataForNextInsertion then hands out the free slots and insert files them under their keys.
 * The place in an iteration is kept in the container itself, so getNext, getCurrentIndex and
 * getCurrentName depend on the calls made before them.
 */
#include "runtime/zonestore/ArrayContainer.h"
#include "runtime/zonestore/CollisionMask.h"
#include "testkit/Errors.h"
#include "testkit/Streams.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct Element : X_LevelDBObjectBase {
    // The fewest bytes one element takes in a file, which bounds the count that a load can accept.
    static constexpr unsigned SmallestSize = 2;
    void loadBase(R_MemoryFile& file) override { file >> value; }
    void saveBase(R_MemoryFile& file) const override { file << value; }
    int value = 0;
};
using Indexed = X_LevelDBArrayContainer<X_LevelDBIndexedObjectContainer<Element>>;
using Named = X_LevelDBArrayContainer<X_LevelDBNamedObjectContainer<Element>>;

template <class Container> void fill(Container& container, auto... keys) {
    container.construct(sizeof...(keys));
    const auto add = [&](auto key) {
        Element* const element = container.getDataForNextInsertion();
        // The count is read before the insertion, so the value is the key's place among the
        // arguments: the keys 0, 5, 2 get the values 0, 1, 2.
        element->value = container.getCount();
        container.insert(key, element);
    };
    (add(keys), ...);
}
// Puts the value behind the name as one digit, which tells equal names apart; it works for up to
// ten elements.
std::vector<std::string> namesIn(const Named& container) {
    std::vector<std::string> names;
    for (const Element* element = container.getFirst(); element; element = container.getNext())
        names.emplace_back(*container.getCurrentName() + char('0' + element->value));
    return names;
}

TEST(LevelDBContainerTest, GivesTheNumberBehindTheLargest) {
    Indexed stored, container;
    fill(stored, 0, 5, 2);
    const std::string bytes = testkit::written([&](R_MemoryFile& file) { stored.save(file); });
    // The second round loads over a container that still holds the elements of the first, and must
    // replace them.
    for (const auto load : {&X_LevelDBObjectBase::loadBase, &X_LevelDBObjectBase::load}) {
        testkit::Reading file(bytes);
        (container.*load)(file);
        EXPECT_EQ(container.getFirst()->value, 0);
        EXPECT_EQ(container.getNext()->value, 2); // of key 2, which came last
        EXPECT_EQ(container.getCurrentIndex(), 2);
        Element more;
        // Without a key, insert takes the largest key plus one: 5 + 1 = 6, although 2 was the last
        // one inserted.
        EXPECT_EQ(container.insert(&more), 6);
        EXPECT_EQ(container.find(6), &more);
        EXPECT_EQ(container.getObjectIterationIndex(&more), 3);
        EXPECT_EQ(*container.keyForPtr(&more), 6);
        EXPECT_EQ(container.getDataForNextInsertion(), nullptr);
    }
    // The length is passed because the second byte is zero, where a plain literal would end. The
    // two bytes load as a count of none.
    testkit::Reading none(std::string_view("\x14\0", 2));
    container.loadBase(none);
    EXPECT_EQ(container.getFirst(), nullptr);
    EXPECT_EQ(container.getCurrentIndex(), -1);
    Element first;
    EXPECT_EQ(container.insert(&first), 0);
}

// Each search begins where the last one ended.
TEST(LevelDBContainerTest, FindsKeysInAnyOrder) {
    constexpr int Count = 21;
    Indexed container;
    container.construct(Count);
    // The keys go in from 40 down to 0, so each insertion lands in front of all earlier ones.
    for (int i = Count; i-- > 0;) container.insert(2 * i, container.getDataForNextInsertion());
    for (int last = 0; last < 2 * Count; last += 2)
        for (int key = -1; key <= 2 * Count; ++key) {
            container.find(last);
            const Element* const found = container.find(key);
            // Odd keys fall between two neighbours, -1 and 42 outside both ends; all of these must
            // miss from any starting point.
            const bool exists = key >= 0 && key < 2 * Count && key % 2 == 0;
            ASSERT_EQ(found != nullptr, exists) << last << " " << key;
            ASSERT_TRUE(!found || *container.keyForPtr(found) == key);
        }
}

TEST(LevelDBContainerTest, SortsNamesWithoutTheirCase) {
    Named container;
    fill(container, "b", "A", "c", "_", "a", "", "ab", "1");
    // Names compare in lower case: "_" is 95 and "a" is 97, so "_" comes first, while "A" as 65
    // would precede it. Equal names keep the order of their insertion, A1 before a4.
    EXPECT_THAT(namesIn(container), ElementsAre("5", "17", "_3", "A1", "a4", "ab6", "b0", "c2"));
    EXPECT_EQ(container.getCurrentName(), nullptr);
    EXPECT_EQ(container.find("B")->value, 0);
    EXPECT_EQ(container.find("a")->value, 1); // the first of both
    EXPECT_EQ(container.find("abc"), nullptr);

    Named copy;
    const std::string bytes = testkit::written([&](R_MemoryFile& file) { container.saveBase(file); });
    testkit::Reading file(bytes);
    copy.loadBase(file);
    EXPECT_EQ(namesIn(copy), namesIn(container));
}

TEST(LevelDBContainerTest, RefusesCountsThatTheFileCannotHold) {
    // A negative count, one too large for the two numbers behind it, and one that overflows an int
    // as soon as it is multiplied.
    for (const int count : {-1, 1000, 0x7FFFFFFF}) {
        Indexed container;
        const std::string bytes = testkit::written([&](R_MemoryFile& file) { file << count << 1 << 1; });
        testkit::Reading file(bytes);
        EXPECT_NE(testkit::errorOf<R_MemoryFileException_DataError>([&] { container.load(file); }), "");
        EXPECT_EQ(container.getCount(), 0);
    }
}

TEST(LevelDBContainerTest, TakesAndGivesBackBlocksMadeElsewhere) {
    Named container;
    const int deleted = R_Memory::getDeleteCount();
    Element* const block = R_newArray<Element>(2);
    container.setData(2, block, block, sizeof(Element));
    container.insert("b", container.getDataForNextInsertion());
    EXPECT_EQ(container.getDataForNextInsertion(), block + 1);
    // The second slot becomes the first element, since sorting orders the keys and leaves the
    // elements where they are in the block.
    container.insert("a", block + 1);
    EXPECT_EQ(container.getFirst(), block + 1);
    container.destruct();
    EXPECT_FALSE(container.isConstructed());
    EXPECT_GT(R_Memory::getDeleteCount(), deleted);
}

TEST(CollisionMaskTest, HasABitForEachState) {
    const X_CollisionMask::StateType first{0}, fourth{4};
    // The fifth flag does not set the bit of state 4: the two flags give 0x01 and 0x20, while
    // state 4 is 1 << 4 = 0x10.
    EXPECT_EQ(X_CollisionMask(true, false, false, false, true, false).getMask(), 0x21u);
    EXPECT_EQ(X_CollisionMask(fourth).getMask(), 0x10u);
    EXPECT_TRUE(X_CollisionMask::getCollideAll() & X_CollisionMask(first));
    EXPECT_FALSE(X_CollisionMask::getCollideNone() & X_CollisionMask());
    EXPECT_EQ(~X_CollisionMask::getCollideAll(), X_CollisionMask::getCollideNone());
}

} // namespace
