/*
 * Imports meshes from scene text made here, refreshes them after the text has changed, and checks
 * the entities against its numbers. mesh and scene make the text, import writes it to scene.asi
 * and runs the import command, and refreshing reads the file again for the selected meshes. What a
 * refresh does therefore depends on the text written last and on the selection. Comparing state
 * before and after shows whether an undo or a refused file left anything behind.
 */
#include "kavro/edits/tests/Level.h"
#include "kavro/imports/TriMeshCommands.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "testkit/Streams.h"

#include <cstdlib>
#include <random>

namespace {

std::string material(const std::string& name) {
    return " Name: \"" + name +
           "\"\n Category: \"Wood and stone\"\n AdultContent: 0\n TwoSided: 1\n"
           " DiffuseTexture: \"\"\n AlphaCompare: 1\n AlphaEdgeBlend: 0\n AlphaReference: 128\n "
           "SlowAlphaBlend: 0\n"
           " Additive: 1\n Detail: 0\n DetailTexture: \"\"\n Reflection: 0\n ReflectionTexture: \"\"\n "
           "Gloss: 0\n"
           " GlossTexture: \"\"\n";
}

// A square of two triangles, that many metres wide.
std::string mesh(const std::string& name, const std::string& width = "2") {
    const std::string colours = " Color:[[1,2,3],[4,5,6],[7,8,9]]";
    // Indices count from 1. Both triangles use the diagonal from vertex 1 to vertex 3, and the
    // last row of the matrix places the mesh at 10, 0, 5.
    return " Name: \"" + name +
           "\"\n Matrix:[[1,0,0],[0,1,0],[0,0,1],[10,0,5]]\n Dynamic: 0\n CastNoShadows: 1\n"
           " DoNotRender: 0\n Collisions: 1\n DO_BulletCollisions: 0\n DO_CharacterCollisions: 1\n"
           " DO_BlockExplosions: 0\n Vertices:4\n  Vertex1:[0,0,0]\n  Vertex2:[" +
           width + ",0,0]\n  Vertex3:[" + width +
           ",1,0]\n  Vertex4:[0,1,0]\n UVs:3\n  UV1:[0,0]\n  UV2:[1,0]\n  UV3:[1,1]\n Triangles:2\n"
           "  Triangle1 Vertices:[1,2,3] UVs:[1,2,3] Material:1 SmoothingGroup:1" +
           colours +
           "\n"
           "  Triangle2 Vertices:[1,3,4] UVs:[1,3,3] Material:2 SmoothingGroup:1" +
           colours + "\n";
}

std::string scene(const std::vector<std::string>& meshes) {
    // There are two materials whatever the meshes, so Material:1 is Oak, Material:2 is Slate and 3
    // is out of range.
    std::string text = "# written by hand\nVersion: 3\nMaterials:2\n" + material("Oak") + material("Slate") +
                       "Meshes:" + std::to_string(meshes.size()) + "\n";
    for (const std::string& each : meshes) text += each;
    return text;
}

class TriMeshTest : public LevelTest {
protected:
    KV_CommandResult import(const std::string& text) {
        // The same file is overwritten each time, even if the import is then refused, so a later
        // refresh reads this text. params holds only the address of the list, which must outlive
        // execute.
        const std::vector<CString> files = {folder.write("scene.asi", text).c_str()};
        KV_CommandParams params;
        params.files = &files;
        const KV_CommandResult result = importing.execute(&params);
        document.endStep(result == KV_DOCUMENT_CHANGED); // as after each command
        return result;
    }
    // Null when nothing has this path, and also when what has it is no mesh.
    KV_LevelEntityTriMesh* find(const char* path) {
        return dynamic_cast<KV_LevelEntityTriMesh*>(
            const_cast<KV_LevelEntity*>(document.getLevel()->mapNameToObject(path)));
    }
    int steps() { return document.getUndoStack()->getStepCount(); }
    // The level as it would be saved, and what its materials are used for.
    std::string state() {
        std::string text = testkit::written([&](R_MemoryFile& file) { document.getDocument()->save(file); });
        for (const KV_MaterialsCategory& category : document.getMaterials()->categories())
            for (const KV_Material* each : category.accessList())
                text += each->name() + " " + std::to_string(each->getUseCount()) + " ";
        return text;
    }

    testkit::TemporaryFolder folder;
    KV_ImportTriMeshCommand importing;
    KV_RefreshTriMeshCommand refreshing;
};

TEST_F(TriMeshTest, ImportsMeshesWhereTheyBelong) {
    addBox(document.accessLevel(), "Hall", {3, 0, 0}, {20, 3, 20});
    document.getGrid()->origin = {0, 0, 0};
    const std::string before = state();
    struct Label : KV_SelectionObserver { // in the toolbar
        explicit Label(KV_Selection& selection) : selection(selection) { selection.registerObserver(this); }
        ~Label() override { selection.unregisterObserver(this); }
        // shown moves only with a notification, so a command that changes the selection without
        // telling its observers leaves a stale number here.
        void selectionChangedNotification(KV_SelectionObserver*) override { shown = selection.getCount(); }
        KV_Selection& selection;
        int shown = 0;
    } label(*document.accessSelection());
    ASSERT_EQ(import(scene({mesh("Table"), mesh("Hall::Chair"), mesh("Nowhere::Lamp")})),
              KV_DOCUMENT_CHANGED);
    EXPECT_EQ(label.shown, 3);
    ASSERT_NE(find("::Table"), nullptr);
    // There is no Nowhere in the level, so Lamp goes directly under the root.
    ASSERT_NE(find("::Lamp"), nullptr);
    const KV_LevelEntityTriMesh* const chair = find("::Hall::Chair");
    ASSERT_NE(chair, nullptr);
    // Hall stands at 3, 0, 0 and the matrix adds 10, 0, 5: a mesh below another entity is placed
    // relative to it.
    EXPECT_EQ(chair->getWorldPosition(), M_Vector3d(13, 0, 5));
    // The source name keeps the whole path from the file, though the entity itself is just Chair.
    EXPECT_EQ(chair->getSourceObjectName(), "Hall::Chair");
    EXPECT_TRUE(chair->getMeshProperties().castNoShadows);
    EXPECT_FALSE(chair->getMeshProperties().bulletCollisions);
    EXPECT_EQ(document.accessSelection()->getCount(), 3);

    // The corners of the diagonal are shared but for the one whose texture coordinates differ.
    ASSERT_EQ(chair->getTriangles().size(), 2u);
    EXPECT_EQ(chair->getVertices().size(), 4u);
    EXPECT_EQ(chair->getVertices()[1].m_position, M_Vector3d(2, 1, 0)); // the other way round
    EXPECT_EQ(chair->getVertices()[1].m_color, G_Color(4, 5, 6));
    // In the file's order the first triangle has the edges 2, 0, 0 and 2, 1, 0, whose cross
    // product 0, 0, 2 points to +z. The import swaps two corners, so the normal points to -z.
    EXPECT_EQ(chair->getVertices()[0].m_normal, M_Vector3d(0, 0, -1));
    const KV_Material* const oak = chair->getTriangles()[0].getMaterial();
    EXPECT_EQ(oak->name(), "Oak");
    EXPECT_EQ(oak->getBlendType(), BLEND_ADD); // the last one that is set
    EXPECT_EQ(oak->getParent()->name(), "Wood and stone");
    // One use for each of the three meshes, as each has one triangle of Oak.
    EXPECT_EQ(oak->getUseCount(), 3);

    ASSERT_EQ(import(scene({mesh("Table")})), KV_DOCUMENT_CHANGED); // its materials are there
    EXPECT_EQ(oak->getParent()->numMaterials(), 2);
    ASSERT_EQ(steps(), 2);
    undo();
    undo();
    EXPECT_EQ(label.shown, 0);
    EXPECT_EQ(state(), before);
}

TEST_F(TriMeshTest, ABrokenMeshChangesNothing) {
    ASSERT_EQ(import(scene({mesh("A"), mesh("B"), mesh("C")})), KV_DOCUMENT_CHANGED);
    const std::string before = state();
    const std::string whole = mesh("C", "3");
    // Each part is replaced where it first occurs in mesh C and must occur there, since replace
    // throws when find has no result. The bad indices lie just outside their ranges: UV 4 of
    // three, vertex 0 where counting begins at 1, material 3 of two. Vertices:[1,3,3] stays in
    // range, but makes a triangle without area.
    const struct {
        const char *part, *broken;
    } cases[] = {
        {"  Vertex3:", "  Corner3:"},
        {"  Vertex1:[0,0,0]", "  Vertex1:[nan,0,0]"},
        {"  UV2:[1,0]\n", ""},
        {"UVs:[1,3,3]", "UVs:[1,3,4]"},
        {"Vertices:[1,3,4]", "Vertices:[1,0,4]"},
        {"Material:2", "Material:3"},
        {"Vertices:[1,3,4]", "Vertices:[1,3,3]"},
        {"Triangles:2", "Triangles:2000000000"},
        {" Matrix", " Metrics"},
        {" Collisions: 1\n", ""},
        {"[10,0,5]]", "[10,inf,5]]"},
        {" Name: \"C\"", " Nom: \"C\""},
    };
    for (const auto& each : cases) {
        std::string broken = whole;
        broken.replace(broken.find(each.part), std::strlen(each.part), each.broken);
        // The next mesh must not lend what this one lacks.
        const std::string text = scene({mesh("A", "3"), mesh("B", "3"), broken, mesh("D", "3")});
        // A and B are sound and 3 m wide instead of 2, so taking them over before C fails would
        // show in state.
        EXPECT_EQ(import(text), KV_NOT_EXECUTED) << each.broken;
        EXPECT_EQ(state(), before) << each.broken;
        // The refused import has already overwritten scene.asi, and the meshes of the first import
        // are still selected, so this refresh meets the same broken text.
        refreshing.execute(nullptr);
        EXPECT_EQ(state(), before) << each.broken;
        EXPECT_EQ(steps(), 1);
    }
    // A blank in one name refuses the whole file, the sound A included.
    EXPECT_EQ(import(scene({mesh("A"), mesh("no blanks")})), KV_NOT_EXECUTED);
    EXPECT_EQ(state(), before);
}

TEST_F(TriMeshTest, RefreshesCopiesAlike) {
    ASSERT_EQ(import(scene({mesh("A"), mesh("B"), mesh("Gone")})), KV_DOCUMENT_CHANGED);
    ASSERT_EQ(import(scene({mesh("A")})), KV_DOCUMENT_CHANGED);
    std::vector<KV_LevelEntityTriMesh*> all;
    document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        if (auto* const each = dynamic_cast<KV_LevelEntityTriMesh*>(entity)) all.push_back(each);
    });
    ASSERT_EQ(all.size(), 4u);
    // Rebuilt by hand so that all four are refreshed, whatever the second import left selected.
    document.accessSelection()->clear();
    for (KV_LevelEntityTriMesh* each : all) document.accessSelection()->add(each);
    const std::string before = state();
    // b has to refresh B, so case does not count, and neither does the order in the file. Both
    // imports of A take their new width from the one A here.
    folder.write("scene.asi", scene({mesh("b", "7"), mesh("A", "5")}));
    ASSERT_TRUE(refreshing.canExecute());
    refreshing.execute(nullptr);
    const auto width = [](const KV_LevelEntityTriMesh* each) {
        return each->getObjectBBoxMax().x - each->getObjectBBoxMin().x;
    };
    EXPECT_EQ(width(all[0]), 5);
    EXPECT_EQ(width(all[1]), 7);
    EXPECT_EQ(width(all[2]), 2); // is in the file no more
    EXPECT_EQ(width(all[3]), 5);
    undo();
    EXPECT_EQ(state(), before);
}

// Entities are only moved and turned: neither clicks nor the game would meet others.
TEST_F(TriMeshTest, TakesWhatIsScaledAndMirrored) {
    // The corner is vertex 2, 1, 0 times the rows of the matrix: in the third case 2 * (0, 0, 1) +
    // 1 * (0, 3, 0) = (0, 3, 2), and the normal 0, 0, -1 turns into 1, 0, 0. The second and fourth
    // matrices have negative determinants, so they mirror.
    const struct {
        const char* matrix;
        M_Vector3d corner, normal; // of the square's far corner, in the level
    } cases[] = {
        {"[2,0,0],[0,2,0],[0,0,2]", {4, 2, 0}, {0, 0, -1}},
        {"[-1,0,0],[0,1,0],[0,0,1]", {-2, 1, 0}, {0, 0, -1}},
        {"[0,0,1],[0,3,0],[-1,0,0]", {0, 3, 2}, {1, 0, 0}},
        {"[0,0,0.001],[0,0.001,0],[0.001,0,0]", {0, 0.001, 0.002}, {-1, 0, 0}},
    };
    document.getGrid()->origin = {0, 0, 0};
    for (const auto& [matrix, corner, normal] : cases) {
        SCOPED_TRACE(matrix);
        std::string text = mesh("A");
        // 23 is the length of the three identity rows; the fourth row, with the position, stays.
        text.replace(text.find("[1,0,0],[0,1,0],[0,0,1]"), 23, matrix);
        ASSERT_EQ(import(scene({text})), KV_DOCUMENT_CHANGED);
        // Scale and mirroring must end up in the vertices, which leaves a pure rotation for the
        // entity.
        EXPECT_NEAR(find("::A")->getRotation().determinant(), 1, 1e-9);
        // The first letter picks the round: i looks at the fresh import, r refreshes from the
        // unchanged file, and f puts a scale of 3 into the rotation before it refreshes.
        for (const char* const state : {"imported", "read again", "from an older level"}) {
            SCOPED_TRACE(state);
            KV_LevelEntityTriMesh& made = *find("::A");
            if (*state == 'f') made.setRotation(made.getRotation() * 3);
            if (*state != 'i') refreshing.execute(nullptr);
            const M_Matrix3d& turn = made.getRotation();
            EXPECT_NEAR(turn.determinant(), 1, 1e-9);
            const KV_TMTriangle& face = made.getTriangles()[0];
            const auto vertex = [&](int i) { return made.getVertices()[std::size_t(face.m_vertices[i])]; };
            // Turned but not moved, so the matrix's 10, 0, 5 stays out of the comparison with
            // corner.
            const auto at = [&](int i) { return vertex(i).m_position * turn; };
            // The far corner may be the second or the third, because a mirroring matrix reverses
            // the order of the corners.
            EXPECT_LT(std::min((at(1) - corner).length(), (at(2) - corner).length()), 1e-6);
            EXPECT_LT(((vertex(0).m_normal * turn).normalize() - normal).length(), 1e-6);
            // The winding must agree with the stored normal. In the first case the corners 4, 2, 0
            // and 4, 0, 0 give the cross product 0, 0, -8, and its dot product with 0, 0, -1 is 8.
            // A mirrored mesh whose corners kept their order would come out negative.
            EXPECT_GT(((at(1) - at(0)) ^ (at(2) - at(0))).dot(normal), 0);
        }
        // Takes back the last refresh only, which returns the rotation scaled by 3 with its
        // determinant 3 * 3 * 3 = 27. The two undos after it are for the first refresh and the
        // import, so that the next case begins without ::A.
        undo();
        EXPECT_NEAR(find("::A")->getRotation().determinant(), 27, 1e-6);
        for (int i = 0; i < 2; ++i) undo();
    }
}

TEST_F(TriMeshTest, WhatHangsOnSomethingScaledGoesAlong) {
    document.getGrid()->origin = {0, 0, 0};
    std::string table = mesh("Table"), vase = mesh("Table::Vase");
    table.replace(table.find("[1,0,0],[0,1,0],[0,0,1]"), 23, "[2,0,0],[0,2,0],[0,0,2]");
    ASSERT_EQ(import(scene({table, vase})), KV_DOCUMENT_CHANGED);
    KV_LevelEntityTriMesh& made = *find("::Table::Vase");
    // It stands at 10, 0, 5 of the table, and is 2 m wide there.
    for (const char* const state : {"imported", "read again", "from an older level"}) {
        SCOPED_TRACE(state);
        if (*state == 'f') { // where the table is scaled by its placement
            // The import had to store 20, 0, 10, because the table's rotation holds no scale. Here
            // the plain position and a doubled table rotation stand in its place, and the refresh
            // has to arrive at the same result.
            made.setPosition({10, 0, 5});
            find("::Table")->setRotation(find("::Table")->getRotation() * 2);
        }
        if (*state != 'i') refreshing.execute(nullptr);
        // The table stands at 10, 0, 5 and doubles what hangs on it: 10 + 2 * 10 = 30 and 5 + 2 *
        // 5 = 15. The vase becomes 2 * 2 = 4 m wide and so ends at 34.
        EXPECT_LT((made.worldTransform({}) - M_Vector3d(30, 0, 15)).length(), 1e-6);
        EXPECT_NEAR(made.worldTransform(made.getObjectBBoxMax()).x, 34, 1e-6);
    }
}

TEST_F(TriMeshTest, WhatHangsOnTheSecondOfTwoStaysThere) {
    // On the second import the name Table is taken and the new one becomes Table01. Table::Vase
    // must then follow the table from its own file, not the one that already had the name.
    for (const char* const path : {"::Table::Vase", "::Table01::Vase"}) {
        document.getGrid()->origin.x += 20;
        ASSERT_EQ(import(scene({mesh("Table"), mesh("Table::Vase")})), KV_DOCUMENT_CHANGED);
        EXPECT_TRUE(find(path)) << path;
    }
}

TEST_F(TriMeshTest, LightStaysWhileTheShapeDoes) {
    ASSERT_EQ(import(scene({mesh("A"), mesh("B")})), KV_DOCUMENT_CHANGED);
    KV_LightmapPool& lightmaps = *document.getDocument()->accessLightmapPool();
    for (const char* path : {"::A", "::B"}) {
        KV_LevelEntityTriMesh& lit = *find(path);
        const std::uint32_t id = lightmaps.getNextFreeID();
        lightmaps.allocateNew(id)->setValidLightmap(GI::ImageF(8, 8));
        lightmaps.referenceLightmap(id);
        lit.setLightmapID(id);
        // No UV in the file has 0.25, so finding it after the refresh proves that the old
        // coordinates were kept and not made anew.
        lit.accessTriangles()[1].m_texture[2] = {0.5f, 0.25f};
    }
    const std::string before = state();
    // A is unchanged and keeps its lightmap; B grows from 2 m to 3, so its light no longer fits
    // and is dropped.
    folder.write("scene.asi", scene({mesh("A"), mesh("B", "3")}));
    refreshing.execute(nullptr);
    EXPECT_NE(lightmaps.getLightmap(find("::A")->getLightmapID()), nullptr);
    EXPECT_EQ(find("::A")->getTriangles()[1].m_texture[2].y, 0.25f);
    EXPECT_EQ(find("::B")->getLightmapID(), KV_LightmapMapping::NoLightmap);
    undo();
    EXPECT_EQ(state(), before);

    // In an older level, where the placement scales it.
    KV_LevelEntityTriMesh& lit = *find("::A");
    // Halved vertices under a doubled rotation leave the shape in the level alone: x = 2 is stored
    // as 1 and still stands at 2. Comparing stored vertices without the placement would wrongly
    // drop the light.
    for (KV_TMVertex& vertex : lit.accessVertices()) vertex.m_position /= 2;
    lit.setRotation(lit.getRotation() * 2);
    refreshing.execute(nullptr);
    EXPECT_NEAR(lit.getRotation().determinant(), 1, 1e-9);
    EXPECT_NE(lightmaps.getLightmap(lit.getLightmapID()), nullptr);
}

// What hangs in one is selected with it, after Ctrl+A for one.
TEST_F(TriMeshTest, ClosedPrefabsStayAsTheyAre) {
    auto* const prefab = document.accessLevel()->addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, "Desk");
    prefab->createPrefabContent();
    prefab->setEditable(true);
    // The path leads into the prefab only while it is editable, so Top has to be imported before
    // it is closed.
    ASSERT_EQ(import(scene({mesh("Desk::prefab::Top"), mesh("Lamp")})), KV_DOCUMENT_CHANGED);
    const KV_LevelEntityTriMesh* const top = find("::Desk::prefab::Top");
    ASSERT_NE(top, nullptr);
    prefab->setEditable(false);
    folder.write("scene.asi", scene({mesh("Desk::prefab::Top", "5"), mesh("Lamp", "5")}));
    // Both meshes are selected and 5 m wide in the file, but only Lamp may change.
    refreshing.execute(nullptr);
    EXPECT_EQ(top->getObjectBBoxMax().x, 2);
    EXPECT_EQ(find("::Lamp")->getObjectBBoxMax().x, 5);
    document.accessSelection()->remove(find("::Lamp"));
    // Top alone is left in the selection, and a mesh in a closed prefab is nothing to refresh.
    EXPECT_FALSE(refreshing.canExecute());

    ASSERT_EQ(import(scene({mesh("Desk::prefab::Drawer")})), KV_DOCUMENT_CHANGED);
    // A closed prefab takes in nothing new either, so Drawer goes under the root.
    EXPECT_NE(find("::Drawer"), nullptr);
}

// RANDOM_FILES tries more.
TEST_F(TriMeshTest, DamagedFilesLeaveALevelThatOpens) {
    std::mt19937 random;
    const auto upTo = [&](std::size_t count) { return random() % count; };
    const std::string whole = scene({mesh("A"), mesh("B"), mesh("A")});
    const std::string before = state();
    const char* const setting = std::getenv("RANDOM_FILES");
    int imported = 0;
    for (int i = setting ? std::atoi(setting) : 1000; i > 0; --i) {
        std::string text = whole;
        for (std::size_t changes = upTo(4) + 1; changes > 0; --changes) {
            const std::size_t at = upTo(text.size()), length = upTo(30);
            switch (upTo(4)) {
            case 0:
                text.resize(at + 1);
                break;
            case 1:
                text.erase(at, length);
                break;
            case 2:
                // Copies a piece of the text to another place, which can double lines or put
                // counts out of step with their lists.
                text.insert(at, text, upTo(text.size()), length);
                break;
            default:
                // 21 includes the zero that ends the literal, so the last index is still inside
                // it.
                text[at] = "0123456789-.,:[]\"\n\0e"[upTo(21)];
            }
        }
        if (import(text) == KV_DOCUMENT_CHANGED) {
            ++imported;
            // Text that was accepted must give a level that a fresh document can load. The undo
            // then clears the way for the next round.
            const std::string saved =
                testkit::written([&](R_MemoryFile& file) { document.getDocument()->save(file); });
            testkit::Reading file(saved);
            const testkit::Messages quiet;
            KV_Document().load(file);
            undo();
        }
        // Holds either way: refused text changed nothing, and accepted text has been undone.
        ASSERT_EQ(state(), before) << text;
    }
    EXPECT_GT(imported, 20);
}

} // namespace
