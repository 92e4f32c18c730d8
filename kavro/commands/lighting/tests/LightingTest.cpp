/*
 * Runs the lighting commands and setLightmapResolution() directly on a document with two joined
 * boxes, without the editor window. Undo is checked by comparing the whole level with a state
 * taken before the command, and lightmaps by comparing their reference counts with the polygons
 * that use them. Answers to dialogs are queued with inDialogs() before execute(), while a
 * testkit::Messages object answers message boxes as long as it is in scope. Two tests use random
 * commands with a fixed seed, so a failure can be repeated.
 */
#include "kavro/commands/lighting/LightSourceCommands.h"
#include "kavro/commands/lighting/LightingCurveCommand.h"
#include "kavro/commands/lighting/LightingTools.h"
#include "kavro/commands/lighting/LightmapResolution.h"
#include "kavro/commands/lighting/LightmapResolutionCommand.h"
#include "kavro/commands/lighting/tests/Dialogs.h"
#include "kavro/commands/selection/DeleteCommand.h"
#include "kavro/commands/selection/GroupCommands.h"
#include "kavro/commands/transform/SelectionCommands.h"
#include "kavro/edits/tests/Level.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <random>

namespace {

class LightingTest : public LevelTest {
protected:
    static void SetUpTestSuite() {
        KV_addTextDialogs();
        KV_addLightingTools(KV_Contributions::instance());
    }
    LightingTest() { makeLevel(); }
    // Two cubes with sides of 4 that touch at x = 4. Joining them turns the shared side of each
    // into an exit. Calling this again replaces both boxes, so pointers to the former ones must
    // not be kept.
    void makeLevel() {
        clearLevel();
        left = addBox(document.accessLevel(), "Left", {0, 0, 0}, {4, 4, 4});
        right = addBox(document.accessLevel(), "Right", {4, 0, 0}, {8, 4, 4});
        join(left, right);
    }
    KV_LightmapPool& pool() { return *document.getDocument()->accessLightmapPool(); }
    static KV_Polygon& polygon(KV_Mesh* mesh, int index) { return mesh->m_polygons[index]; }
    static int countLights(const KV_Mesh* mesh) {
        int count = 0;
        for (const KV_Polygon& polygon : mesh->m_polygons) count += polygon.isLight();
        return count;
    }
    // 8 texels wide and 4 high, of which each holds its own place.
    std::uint32_t addLightmap(std::initializer_list<KV_Polygon*> polygons) {
        GI::ImageF image(8, 4);
        for (int y = 0; y < 4; ++y)
            for (int x = 0; x < 8; ++x) image.pixel(x, y) = {float(x), float(y), 7};
        // The polygons must have no lightmap yet, because nothing here releases a former one. Each
        // entry of the list adds one reference, so a polygon must not be listed twice.
        const std::uint32_t id = pool().getNextFreeID();
        pool().allocateNew(id)->setValidLightmap(image);
        for (KV_Polygon* polygon : polygons) {
            polygon->m_lightmapMapping.setValidLightmapID(id);
            polygon->referenceLightmap(true);
        }
        return id;
    }
    KV_Lightmap* lightmapOf(const KV_Polygon& polygon) {
        return pool().getLightmap(polygon.m_lightmapMapping.getLightmapID());
    }

    KV_LevelEntityMesh *left, *right;
};

TEST_F(LightingTest, SelectedMeshesGetLightsInOneStep) {
    KV_AssignDefaultLightCommand assign(true);
    KV_RemoveLightSourceCommand remove;
    // A light that is there already must give way to a default one, and come back with undo.
    auto* const old = add<KV_LevelEntityRadiosityLight>(left, "Old");
    old->setRadiosityPolygon(&polygon(left, 0));
    auto* const prefab = add<KV_LevelEntityPrefab>(document.accessLevel(), "Prefab");
    // This box is selected as well, but its prefab is not editable, so it must stay without
    // lights.
    KV_LevelEntityMesh* const inside = addBox(prefab->createPrefabContent(), "Inside", {}, {1, 1, 1});
    prefab->setEditable(false);
    select({left, inside});
    const LevelState before = level();

    ASSERT_TRUE(assign.canExecute());
    EXPECT_EQ(assign.execute(nullptr), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(countLights(left), 5); // all but the exit
    EXPECT_EQ(countLights(inside), 0);
    EXPECT_EQ(old->getParent(), nullptr);
    // The five new lights have become the selection in place of the meshes. Undo has to restore
    // that too.
    EXPECT_EQ(document.accessSelection()->getCount(), 5);
    undo();
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_TRUE(left->selected());

    assign.execute(nullptr);
    select({left, right});
    const LevelState lit = level();
    {
        // In a block of its own, so that this object is gone before the one that answers Yes takes
        // over.
        testkit::Messages no{platform::Answer::No};
        EXPECT_EQ(remove.execute(nullptr), KV_NOT_EXECUTED);
        EXPECT_EQ(no.texts, std::vector<std::string>{"Remove light source from the polygons, are you sure?"});
    }
    const testkit::Messages yes{platform::Answer::Yes};
    remove.execute(nullptr);
    EXPECT_EQ(countLights(left), 0);
    undo();
    EXPECT_EQ(differences(level(), lit), "");
}

TEST_F(LightingTest, NewLightsAreThoseOfThePreferences) {
    KV_AssignDefaultLightCommand assign(true);
    KV_DocumentPreferences& preferences = *document.accessPreferences();
    // Red is in the lowest byte: 0xFF gives 255, 0x80 gives green 128 and 0x00 gives blue 0, hence
    // {255, 128, 0} below.
    preferences.defaultLightColor = 0x0080FF; // orange, as the sheet of the preferences keeps it
    preferences.defaultLightIntensity = 40;
    // A reference to the defaults that the whole program shares. They are put back at the end, or
    // later tests would start with other ones.
    KV_RLightProperties& chosen = KV_LevelEntityRadiosityLight::getDefaultRLightProperties();
    const KV_RLightProperties usual = chosen;
    const auto make = [&] {
        select({left});
        assign.execute(nullptr);
        return polygon(left, 0).getRadiosityLight()->getRLightProperties();
    };
    // As long as the shared defaults are untouched, the preferences provide colour and intensity.
    EXPECT_EQ(make(), (KV_RLightProperties{{255, 128, 0, 255}, 40, 180, 180}));
    // Once the defaults were changed they win over the preferences, even if they are set to plain
    // {} as below.
    chosen.intensity = 7; // "Set default" in the properties of a light
    EXPECT_EQ(make(), chosen);
    chosen = {}; // of a white one
    EXPECT_EQ(make(), chosen);
    chosen = usual;
}

// RANDOM_COMMANDS runs it longer.
TEST_F(LightingTest, UndoAlwaysBringsLightsBack) {
    const testkit::Messages yes;
    KV_AssignDefaultLightCommand assign(true);
    KV_RemoveLightSourceCommand remove;
    KV_DeleteCommand deletion;
    KV_LiftThisCommand lift;
    KV_MirrorSelectionCommand mirror; // puts snapshots of meshes back
    // Assigning is listed twice, so it comes up in two of six draws and there are lights for the
    // others to work on.
    KV_Command* const commands[] = {&assign, &assign, &remove, &deletion, &lift, &mirror};
    std::mt19937 random(1);
    // Gives 0 to count - 1, so count must be above 0.
    const auto upTo = [&](int count) { return int(random() % unsigned(count)); };
    std::vector<LevelState> states;
    const char* const wanted = std::getenv("RANDOM_COMMANDS");
    const int commandCount = wanted ? std::atoi(wanted) : 500;
    for (int i = 0; i < commandCount; ++i) {
        // Starts afresh after 100 commands. The remembered states belong to the old level and go
        // with it.
        if (i % 100 == 0) {
            states.clear();
            makeLevel();
        }
        std::vector<KV_LevelEntity*> all;
        for (KV_PreIterator at = document.accessLevel()->createIterator(); !at.end(); ++at)
            all.push_back(*at);
        document.accessSelection()->clear();
        // Makes one to four picks. The same entity may be picked twice, so the selection can be
        // smaller.
        for (int count = upTo(4); count >= 0 && !all.empty(); --count)
            document.accessSelection()->add(all[std::size_t(upTo(int(all.size())))]);
        KV_Command* const command = commands[upTo(6)];
        // The newest operation shows whether the command left a step. A state is remembered just
        // in that case, which keeps states in line with the undo stack: its last entry is what the
        // next undo must bring back.
        const KV_UndoOperation* const newest = document.getUndoStack()->getLast();
        const LevelState before = level();
        KV_CommandParams params;
        if (command->canExecute()) command->execute(&params);
        if (document.getUndoStack()->getLast() != newest) states.push_back(before);
        // Goes on to undo in about one of five rounds, and then takes back one to ten steps, or
        // fewer if the stack runs out. In the other rounds the steps pile up.
        if (upTo(5)) continue;
        for (int undos = upTo(10); undos >= 0 && !document.getUndoStack()->isEmpty(); --undos) {
            undo();
            ASSERT_EQ(differences(level(), states.back()), "") << "command " << i;
            states.pop_back();
        }
    }
}

TEST_F(LightingTest, ASharedLightmapStaysForTheOthers) {
    KV_Polygon &a = polygon(left, 0), &b = polygon(left, 1), &c = polygon(left, 4);
    const std::uint32_t shared = addLightmap({&a, &b});
    pool().getLightmap(shared)->setPassThrough(true);

    // Polygon a leaves the shared lightmap and gets one of its own, while b keeps the old one, 8
    // wide and now with a single reference.
    setLightmapResolution(a, 1, {KV_NewLightmap::Rescaled, {}});
    EXPECT_NE(lightmapOf(a), lightmapOf(b));
    EXPECT_EQ(lightmapOf(b)->width(), 8);
    EXPECT_EQ(lightmapOf(b)->getRefCount(), 1);
    ASSERT_EQ(lightmapOf(a)->width(), 5);
    ASSERT_EQ(lightmapOf(a)->height(), 5);
    EXPECT_TRUE(lightmapOf(a)->isPassThrough());
    // The corners map onto each other: (4, 4) of 5 by 5 texels is (7, 3) of 8 by 4. Between them
    // the nearest texel is taken: (1, 2) lies at 1 * 7 / 4 = 1.75 and 2 * 3 / 4 = 1.5, which gives
    // (2, 2).
    EXPECT_EQ(lightmapOf(a)->pixel(4, 4), (GI::ColorF{7, 3, 7}));
    EXPECT_EQ(lightmapOf(a)->pixel(1, 2), (GI::ColorF{2, 2, 7}));

    const KV_Lightmap* const own = lightmapOf(a);
    // With no other user the lightmap is changed in place, so the pointer stays the same. A solid
    // colour also ends the pass-through that Rescaled had kept.
    setLightmapResolution(a, 2, {KV_NewLightmap::SolidColor, {1, 2, 3}});
    EXPECT_EQ(lightmapOf(a), own);
    EXPECT_FALSE(own->isPassThrough());
    EXPECT_EQ(own->width(), 8);
    EXPECT_EQ(own->pixel(7, 7), (GI::ColorF{1, 2, 3}));

    // Without a lightmap there is nothing to rescale. The polygon takes the resolution and still
    // gets no lightmap.
    setLightmapResolution(c, 3, {KV_NewLightmap::Rescaled, {}}); // which it has not
    EXPECT_EQ(lightmapOf(c), nullptr);
    EXPECT_EQ(c.m_lightmapMapping.getResolution(), 3);
    // When the last polygon lets go, the lightmap leaves the pool.
    for (KV_Polygon* polygon : {&a, &b}) setLightmapResolution(*polygon, 3, {KV_NewLightmap::None, {}});
    EXPECT_EQ(pool().getCount(), 0);
}

TEST_F(LightingTest, LightmapsAreCounted) {
    std::vector<KV_Polygon*> polygons;
    for (KV_Mesh* mesh : {left, right})
        for (KV_Polygon& polygon : mesh->m_polygons) polygons.push_back(&polygon);
    std::mt19937 random(1);
    const auto upTo = [&](unsigned count) { return random() % count; };
    for (int i = 0; i < 1000; ++i) {
        // The 12 polygons are the six of each box. Both draws may hit the same one.
        KV_Polygon *const a = polygons[upTo(12)], *const b = polygons[upTo(12)];
        const KV_NewLightmap lightmap{KV_NewLightmap::Kind(upTo(3)), {}};
        for (KV_Polygon* polygon : {a, b}) setLightmapResolution(*polygon, float(upTo(9)), lightmap);
        // After None neither polygon has a lightmap, as addLightmap() requires. Equal ones are
        // left out because they would be referenced twice.
        if (lightmap.kind == KV_NewLightmap::None && a != b) addLightmap({a, b});
        // Counts the users from the side of the polygons. The pool must hold no lightmap without a
        // user, and each count must match.
        std::map<const KV_Lightmap*, int> uses;
        for (const KV_Polygon* user : polygons)
            if (const KV_Lightmap* const lightmap = lightmapOf(*user)) ++uses[lightmap];
        ASSERT_EQ(int(uses.size()), pool().getCount());
        for (const auto& [lightmap, count] : uses) ASSERT_EQ(lightmap->getRefCount(), count);
    }
}

TEST_F(LightingTest, SlopesGetAResolutionBetween) {
    KV_SetLightmapResolutionCommand command(KV_SetLightmapResolutionCommand::SelectedMeshesByNormal);
    select({left});
    const auto resolutions = [&] {
        std::vector<float> all;
        for (const KV_Polygon& polygon : left->m_polygons)
            all.push_back(polygon.m_lightmapMapping.getResolution());
        return all;
    };
    const auto press = [](int id) { return [id](CWnd& dialog) { gui::press(dialog, id); }; };
    const auto enter = [](const char* text) {
        return [text](CWnd& dialog) {
            gui::enter(dialog, 1004, text);
            gui::press(dialog, IDOK);
        };
    };
    // Three questions follow one another: for one direction, for the sides and for the opposite
    // direction. Cancel at the last one leaves the mesh and the undo history alone.
    inDialogs({enter("0"), enter("5"), press(IDCANCEL)});
    EXPECT_EQ(command.execute(nullptr), KV_NOT_EXECUTED);
    EXPECT_TRUE(command.keepsUndoHistory());

    // The second dialog is confirmed untouched and offers the 5 from the cancelled run. The 0 of
    // the third is raised to 1, as the result shows.
    inDialogs({enter("9"), press(IDOK), enter("0")}); // "5" is remembered
    EXPECT_EQ(command.execute(nullptr), KV_DOCUMENT_CHANGED);
    EXPECT_FALSE(command.keepsUndoHistory());
    EXPECT_THAT(resolutions(), testing::UnorderedElementsAre(9, 1, 5, 5, 5, 5));

    left->setRotation(M_Matrix3d().makeRotation({1, 0, 0}, 0.5f)); // radians
    left->handleOwnHierarchy();
    // 50,9 counts as 50. The turned faces then lie between the answers: 50 + 40 * 0.8776 = 85, 50
    // - 40 * 0.8776 = 15, 50 + 40 * 0.4794 = 69 and 50 - 40 * 0.4794 = 31. The two faces across
    // the axis of rotation keep 50.
    inDialogs({enter("90"), enter("50,9"), enter("10")}); // as many number pads type it
    command.execute(nullptr);
    // cos 0.5 = 0.8776, sin 0.5 = 0.4794
    EXPECT_THAT(resolutions(), testing::UnorderedElementsAre(85, 15, 50, 50, 69, 31));
}

TEST_F(LightingTest, TheCurveChangesOnlyWhenAllIsConfirmed) {
    KV_SetLightingCurveCommand command;
    const KV_LightmapCurve& curve = *pool().getLightmapCurve();
    const auto enter = [](const char* text) {
        return [text](CWnd& dialog) {
            gui::enter(dialog, 1001, text);
            gui::press(dialog, IDOK);
        };
    };
    // Enters a bad value, expects the message, then enters a good one in the same dialog, which
    // must have stayed open. The Messages object lives inside the act, so it sees the texts of
    // this dialog alone.
    const auto refused = [&](const char* text, const char* instead, const char* fault) {
        return [=](CWnd& dialog) {
            const testkit::Messages messages;
            gui::enter(dialog, 1001, text);
            gui::press(dialog, IDOK);
            EXPECT_EQ(messages.texts, std::vector<std::string>{fault});
            enter(instead)(dialog);
        };
    };
    std::string fault;
    // Too large for a float, so it must be refused and not become infinity.
    EXPECT_FALSE(MFC_LightingFloatValidator(MFC_LightingFloatValidator::OutputMin).validate("1e99", fault));
    // Two values are confirmed before Cancel, yet the curve keeps its minimum of 0: nothing is
    // written until the last dialog is confirmed.
    inDialogs({enter("10"), enter("100"), [](CWnd& dialog) { gui::press(dialog, IDCANCEL); }});
    EXPECT_EQ(command.execute(nullptr), KV_NOT_EXECUTED);
    EXPECT_EQ(curve.getOutputMin(), 0);

    // The bad values lie just outside the limits, and the good ones include the limits 128 and
    // 100. Here the comma counts as a decimal point, so 100,5 is above 100.
    inDialogs({refused("-1", "10", "Minimum output value cannot be < 0!"),
               refused("0", "100", "128-value cannot be <= 0!"),
               refused("127.9", "128", "Maximum output value cannot be > 255 or < 128!"),
               refused("100,5", "100", "Equalization percentage must be 0-100!")});
    EXPECT_EQ(command.execute(nullptr), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(curve.getOutputMin(), 10);
    EXPECT_EQ(curve.getMiddle(), 100);
    EXPECT_EQ(curve.getOutputMax(), 128);
    // Entered as a percentage, kept as a fraction: 100 becomes 1.
    EXPECT_EQ(curve.getEqualization(), 1);
}

} // namespace
