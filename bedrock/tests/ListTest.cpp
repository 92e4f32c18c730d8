/*
 * Compares R_DLList with a std::vector that undergoes the same edits, then moves elements between
 * lists and checks that their addresses stay the same. Two things matter throughout: the position
 * remembered by index access must stay right after each change, and an element's node must be
 * found from a reference alone.
 */
#include "bedrock/List.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

using namespace testing;

namespace {

using List = R_DLList<std::string>;

List listOf(std::initializer_list<const char*> elements) {
    List list;
    for (const char* element : elements) list.append(element);
    return list;
}

TEST(List, positionsStayRightWhileElementsComeAndGo) {
    List list;
    std::vector<std::string> expected;
    const auto check = [&] {
        ASSERT_EQ(list.count(), static_cast<int>(expected.size()));
        for (int start : {0, 3, 7}) // jumps between ends and the position asked for last
            for (int i = start; i < list.count(); i += 2) EXPECT_EQ(list[i], expected[i]);
    };
    for (int i = 0; i < 10; ++i) {
        list.append(std::to_string(i));
        expected.push_back(std::to_string(i));
    }
    check();
    // Takes the element itself, not its index or value, so the node comes from the reference.
    list.remove(list[4]);
    expected.erase(expected.begin() + 4);
    check();
    // Position 6 holds "7" by now; "new" goes in front of it and ends up at 7 after the prepend.
    list.insert(list.at(list[6]), "new");
    expected.insert(expected.begin() + 6, "new");
    list.prepend("first");
    expected.insert(expected.begin(), "first");
    check();
    EXPECT_EQ(list.indexOf("new"), 7);
    EXPECT_EQ(list.indexOf("4"), -1);
}

TEST(List, handsElementsOverWithoutMovingThem) {
    List from = listOf({"a", "b", "c"}), to = listOf({"1", "2"});
    const std::string *a = &from.front(), *c = &from.back();
    // The take below puts an element in front, which makes this remembered position wrong unless
    // the list corrects it.
    to[1]; // a remembered position
    to.take(to.begin(), from, from.at(*c));
    to.takeAll(from);
    // Taking from an empty list changes nothing.
    to.takeAll(from);
    EXPECT_THAT(to, ElementsAre("c", "1", "2", "a", "b"));
    EXPECT_THAT(from, IsEmpty());
    // Equal addresses prove that nodes were relinked; a copy would have equal text elsewhere.
    EXPECT_EQ(&to[0], c);
    EXPECT_EQ(&to[3], a);

    from.append("again");
    List moved = std::move(to);
    to = from;
    from = std::move(moved);
    EXPECT_THAT(to, ElementsAre("again"));
    EXPECT_EQ(&from[3], a);
    EXPECT_EQ(*--from.end(), "b");
}

// The distance from an element to its node depends on the element's type, so the widest padding
// and the smallest element are both tried.
TEST(List, findsTheNodeOfAnElementWhateverItsAlignment) {
    struct alignas(64) Wide {
        int value;
    };
    R_DLList<Wide> wide;
    R_DLList<char> narrow;
    for (int i = 0; i < 3; ++i) {
        wide.append(i);
        narrow.append(static_cast<char>('a' + i));
    }
    wide.remove(wide[1]);
    narrow.remove(narrow[1]);
    EXPECT_EQ(wide.back().value, 2);
    EXPECT_THAT(narrow, ElementsAre('a', 'c'));
}

} // namespace
