/*
 * Checks what a selection holds, in which order, whom it tells of changes and how it is stored.
 * The fixture builds one small tree and works on the selection that belongs to its document. Most
 * tests change that selection and compare the names in it, so a single list shows both membership
 * and order. The order matters: an entity stands behind a selected ancestor, and one without such
 * an ancestor goes to the front.
 */
#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Selection : LevelFixture {
    Selection() {
        document.createKavroLevelEntities(); // with the player as the first child
        level = document.accessLevel();
        room = add(level, KV_TYPE_MESH, "Room");
        lamp = add(room, KV_TYPE_MESH, "Lamp");
        chair = add(room, KV_TYPE_MESH, "Chair");
        other = add(level, KV_TYPE_MESH, "Other");
    }

    std::vector<std::string> names() const {
        std::vector<std::string> names;
        for (const KV_LevelEntity* entity : selection.getEntities())
            names.push_back(entity->getName().GetString());
        return names;
    }

    KV_Document document;
    // A reference into the document above it. Members are initialised in the order of their
    // declaration, so the document has to stay declared first.
    KV_Selection& selection = *document.accessSelection();
    KV_LevelEntity *level, *room, *lamp, *chair, *other;
};

} // namespace

TEST_F(Selection, HoldsAncestorsBeforeWhatLiesBelowThem) {
    // The cast gives the braced list one element type, without which the loop does not compile.
    // Neither the second room nor the null pointer may lengthen the selection.
    for (KV_LevelEntity* entity : {room, other, lamp, room, static_cast<KV_LevelEntity*>(nullptr)})
        selection.add(entity);
    EXPECT_THAT(names(), ElementsAre("Other", "Room", "Lamp"));
    // Chair lands directly behind Room and so before Lamp, which was selected earlier.
    selection.add(chair);
    EXPECT_THAT(names(), ElementsAre("Other", "Room", "Chair", "Lamp"));
    selection.add(level);
    EXPECT_THAT(names(), ElementsAre("World_Group", "Other", "Room", "Chair", "Lamp"));

    // The copy has its own list: it keeps all five entities while the original loses Room.
    // Removing Room a second time must do no harm.
    const KV_Selection copy = selection;
    selection.remove(room);
    selection.remove(room);
    EXPECT_FALSE(selection.isInSelection(room));
    EXPECT_TRUE(copy.isInSelection(room));
    EXPECT_EQ(copy.getCount(), 5);

    // With false the call takes the level and what lies below it out of the selection, though Room
    // is already gone. With true it adds Room, Lamp and Chair, which makes three.
    selection.addSubTrees(false, level);
    EXPECT_THAT(names(), IsEmpty());
    selection.addSubTrees(true, room);
    EXPECT_EQ(selection.getCount(), 3);
}

TEST_F(Selection, TakesPrefabsWithTheirContent) {
    auto* prefab = add<KV_LevelEntityPrefab>(level, KV_TYPE_PREFAB, "Prefab");
    KV_LevelEntity* inside = add(prefab->createPrefabContent(), KV_TYPE_MESH, "Inside");
    prefab->setEditable(false);
    selection.add(prefab);
    // Inside was never added by itself; it comes and goes with its prefab.
    EXPECT_TRUE(selection.isInSelection(inside));
    selection.remove(prefab);
    EXPECT_THAT(names(), IsEmpty());
}

TEST_F(Selection, KnowsWhetherItKeepsToItsRooms) {
    // This local hides the fixture's member of the same name, so the rest of the test works on the
    // sample and not on the small tree.
    const std::unique_ptr<KV_Document> level = read(sample());
    KV_Selection& selected = *level->accessSelection();
    EXPECT_TRUE(selected.areAllSelectedParantedToSelectedRoom());
    KV_LevelEntity* hall = level->accessLevel()->hasChildNamed("Hall");
    // Lamp without its room breaks the rule, and selecting Hall as well mends it.
    selected.add(hall->hasChildNamed("Lamp"));
    EXPECT_FALSE(selected.areAllSelectedParantedToSelectedRoom());
    selected.add(hall);
    EXPECT_TRUE(selected.areAllSelectedParantedToSelectedRoom());
    selected.add(level->accessPlayer()); // who stands in no room
    EXPECT_FALSE(selected.areAllSelectedParantedToSelectedRoom());
}

TEST_F(Selection, ListsChildrenThatAreNotSelected) {
    add(room, KV_TYPE_POLYGON_GROUP); // belongs to the mesh itself
    selection.add(room);
    selection.add(lamp);
    // The vector starts with an entity in it to show that the call appends and does not clear. Of
    // Room's children, Chair alone is added: Lamp is selected and the polygon group does not
    // count.
    std::vector<KV_LevelEntity*> children{other};
    selection.getListOfNonSelectedChildren(children);
    EXPECT_THAT(children, ElementsAre(other, chair));
}

TEST_F(Selection, TellsItsObserversOnceEach) {
    struct Observer : KV_SelectionObserver {
        void selectionChangedNotification(KV_SelectionObserver* sender) override {
            senders.push_back(sender);
        }
        std::vector<KV_SelectionObserver*> senders;
    } first, second;
    // Registrations are not merged. The second observer is entered twice and therefore hears one
    // notification twice.
    for (KV_SelectionObserver* observer : {&first, &second, &second}) selection.registerObserver(observer);
    selection.registerObserver(nullptr);
    selection.add(room);
    // Changing the selection tells nobody; observers hear of it when notifyObservers is called.
    // The sender is not left out, as the first observer gets its own notification.
    EXPECT_THAT(first.senders, IsEmpty());
    selection.notifyObservers(&first);
    EXPECT_THAT(first.senders, ElementsAre(&first));
    EXPECT_THAT(second.senders, ElementsAre(&first, &first));
}

// Files count a parent before its children and the last child first: level, Other, Room, Chair, Lamp, player.
TEST_F(Selection, IsStoredByPlaceInTheTree) {
    const auto load = [this](R_MemoryFile& file) {
        file.toRead();
        selection.load(file, &document);
        // Loading has to use up the file exactly, or whatever is stored behind the selection would
        // be read from the wrong place.
        EXPECT_EQ(file.getRemaining(), 0u);
        return names();
    };
    selection.add(level);
    selection.add(lamp);
    document.setAutoSelectChildren(false);
    R_MemoryFile file(256), old(256), empty(256);
    selection.save(file, &document);
    // The setting is flipped after saving, so that finding it false again proves that it came from
    // the file.
    document.setAutoSelectChildren(true);
    EXPECT_THAT(load(file), ElementsAre("World_Group", "Lamp"));
    EXPECT_FALSE(document.getAutoSelectChildren());

    // Older ones hold signed numbers alone; some count entities that are gone.
    old << std::uint8_t(1) << std::vector<int>{1, 4, 300};
    // Place 1 is Other and place 4 is Lamp, while 300 lies beyond the six entities and is passed
    // over. Lamp is added last and has no selected ancestor, so it comes out in front.
    EXPECT_THAT(load(old), ElementsAre("Lamp", "Other"));
    empty << std::uint8_t(0);
    EXPECT_THAT(load(empty), IsEmpty());
    EXPECT_FALSE(document.getAutoSelectChildren());
}
