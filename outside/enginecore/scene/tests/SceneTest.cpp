/*
 * Renders small scenes with the recording drivers and checks what is drawn, in which order, and
 * how objects are lit, culled, sorted, copied and destroyed. The fixture holds a scene and a
 * camera; start() makes the recorders the running drivers, and what is built before that belongs
 * to the driver that ran earlier. A test adds objects, calls frame() for the full list of calls or
 * rendered() for the draws alone, changes something and looks again. Thing supplies triangles at
 * chosen depths and hooks that run code in the middle of a frame.
 */
#include "outside/enginecore/scene/Scene.h"

#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/LODObject.h"
#include "outside/enginecore/scene/Sprite.h"
#include "outside/enginecore/scene/tests/Recorder.h"
#include "testkit/Errors.h"
#include "testkit/Random.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <sstream>
#include <vector>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const P_VertexFormat meshFormat = P_VertexFormat::constructFromOldVertexFormat(0x30);

void fill(P_TriangleMeshBase& mesh, const std::vector<float>& depths = {0}) {
    mesh.allocate(unsigned(depths.size()), unsigned(depths.size() * 3), false);
    int corner = 0;
    for (const float z : depths) {
        const M_Vector3 corners[] = {{-1, 0, z}, {0, 1, z}, {1, 0, z}};
        for (const M_Vector3& position : corners) mesh.getVertexBuffer().setPosition(corner++, position);
        // Corner has already moved past the three vertices just written. For the second depth it
        // is 6, so triangle 1 gets the vertices 3, 4 and 5.
        mesh.getTriangleBuffer().setVertexIndices(corner / 3 - 1, corner - 3, corner - 2, corner - 1);
    }
}

// Triangles that face the camera, two wide and one high.
class Thing : public P_VirtualObject {
public:
    Thing(const char* name, P_Material& material, const M_Vector3& position,
          const std::vector<float>& depths = {0})
        : P_VirtualObject(1) {
        setName(name);
        setPosition(position);
        fill(*createTriangleMesh(0, &material, meshFormat), depths);
    }

    // Called in the middle of a frame: m_always when the scene asks the object at all, m_visible
    // when it is found visible. Either may be left empty.
    std::function<void()> m_always, m_visible;

protected:
    // The comma runs the hook and then yields true, so a hook can act on the scene but cannot hide
    // the object by its result.
    bool executeAlways() override { return !m_always || (m_always(), true); }
    bool executeVisible() override { return !m_visible || (m_visible(), true); }
};

struct Scene : testing::Test {
    Scene() { camera.addTo(&scene); } // which looks along z from the origin
    ~Scene() override {
        // The running drivers are global, and the recorders die with this fixture. The body of a
        // destructor runs before the members go, so the scene and the camera are already taken
        // down under the earlier drivers.
        P_Driver::m_initializedDriver = coreDriver;
        P_CPUDriver::m_initializedCPUDriver = coreCPUDriver;
    }

    void start() {
        // The pointers are set directly, without init(), so nothing is recorded by starting.
        P_Driver::m_initializedDriver = &driver;
        P_CPUDriver::m_initializedCPUDriver = &cpuDriver;
    }
    std::vector<std::string> frame() {
        // Drops what was recorded between frames. The exchange below leaves the list empty again
        // for the next one.
        recorder::calls.clear();
        scene.render(&camera);
        return std::exchange(recorder::calls, {});
    }
    std::vector<std::string> rendered() {
        std::vector<std::string> calls = frame();
        std::erase_if(calls, [](const std::string& call) { return !call.starts_with("render "); });
        // "render " has seven characters, so "render pane 0" becomes "pane 0".
        for (std::string& call : calls) call.erase(0, 7);
        return calls;
    }

    // Taken when the fixture is made, before start() can replace the running driver. The
    // destructor depends on that.
    P_Driver* const coreDriver = P_Driver::m_initializedDriver;
    P_CPUDriver* const coreCPUDriver = P_CPUDriver::m_initializedCPUDriver;
    recorder::Driver driver;
    recorder::CPUDriver cpuDriver;
    P_Material material;
    P_Scene scene;
    P_Camera camera;
};

} // namespace

TEST_F(Scene, HasItsObjectsDrawnThatWereMadeBeforeTheDriverStarted) {
    Thing table("table", material, {0, 0, 10}), cup("cup", material, {0, 1, 0}),
        pane("pane", material, {0, 0, 5});
    // A sorting instance waits for the solid ones, so the pane is drawn after table and cup
    // although it is added to the scene first.
    pane.getPrimitiveInstance(0)->setSorting(true);
    P_PointLight lamp;
    lamp.setName("lamp");
    lamp.setPosition(0, 3, 10);
    // The lamp hangs at height 3 over the table. The table's top corner is at height 1 and so 2
    // away, the cup stands higher still, but the pane is 5 nearer to the camera and out of reach.
    lamp.setFalloffRange(3);
    P_Sprite sprite(&material, 0, 0, P_BitmapInterface::TOP_LEFT);
    sprite.setName("sprite");
    cup.addTo(&table);
    for (P_BaseObject* object : std::initializer_list<P_BaseObject*>{&pane, &table, &lamp, &sprite})
        object->addTo(&scene);
    // The earlier drivers still run, so the recorders hear nothing of this frame.
    EXPECT_THAT(frame(), IsEmpty());

    start();
    const auto calls =
        ElementsAre("light 2 lamp", "prepare pane", "prepare table, lamp", "prepare cup, lamp",
                    "prepare sprite", "process table", "render table", "process cup", "render cup",
                    "process pane", "render pane 0", "process sprite", "render sprite");
    EXPECT_THAT(frame(), calls);
    // Taken after the first frame with the recorders. If it is the same mesh after the next frame,
    // it was not made anew a second time.
    const P_Primitive* const mesh = table.getPrimitive(0);
    EXPECT_THAT(frame(), calls);
    EXPECT_EQ(table.getPrimitive(0), mesh);
}

TEST_F(Scene, DrawsOnlyWhatTheCameraMaySee) {
    start();
    // Objects are culled one by one, not by branches: behind is out of view at -10, but its child
    // is placed relative to it, at -10 + 20 = 10, and is drawn.
    Thing inside("inside", material, {0, 0, 10}), behind("behind", material, {0, 0, -10}),
        beside("beside", material, {30, 0, 10});
    Thing child("child", material, {0, 0, 20}), shoulder("shoulder", material, {0, -5, 10});
    for (Thing* thing : {&inside, &behind, &beside, &shoulder}) thing->addTo(&scene);
    child.addTo(&behind); // and so in front
    EXPECT_THAT(rendered(), ElementsAre("inside", "child", "shoulder"));

    // The plane lies at y = -4.5. The triangle of shoulder spans -5 to -4 and is cut, that of
    // inside spans 0 to 1 and is not. Both are still drawn, but the clip mask differs.
    camera.addClipPlane({{0, -1, 0}, {0, -4.5f, 0}});
    camera.enableClipPlanes(true);
    EXPECT_THAT(rendered(), ElementsAre("inside", "child", "shoulder"));
    EXPECT_EQ(inside.getClipMask(), 0u);
    EXPECT_EQ(shoulder.getClipMask(), 0x400u);

    // Disabling child takes it out of the drawing, while behind comes into view at depth 5.
    child.enable(false);
    behind.setPosition(0, 0, 5);
    EXPECT_THAT(rendered(), ElementsAre("inside", "behind", "shoulder"));
    child.enable(true);
    behind.enable(false); // which does not reach its child
    EXPECT_THAT(rendered(), ElementsAre("inside", "child", "shoulder"));
    // Unlike enable(false), clearing VISIBLE on a parent takes its children out of the drawing
    // too.
    behind.setFlag(P_BaseObject::VISIBLE, false);
    EXPECT_THAT(rendered(), ElementsAre("inside", "shoulder"));
}

TEST_F(Scene, FollowsVerticesThatAreMoved) {
    start();
    Thing wave("wave", material, {0, 0, -10});
    wave.addTo(&scene);
    EXPECT_THAT(rendered(), IsEmpty());
    P_VertexBuffer& vertices = wave.getTriangleMesh(0)->getVertexBuffer();
    // The vertex is moved through the buffer, without a word to the object. At -10 + 20 = 10 it
    // lies before the camera, so bounds kept from the first frame would wrongly cull the object.
    vertices.setPosition(0, {0, 0, 20});
    EXPECT_THAT(rendered(), ElementsAre("wave"));
    // The box has to shrink as well: a box that is only ever widened would still end at 20.
    vertices.setPosition(0, {0, 0, 5});
    EXPECT_EQ(wave.getBoundingBoxMax().z, 5);
}

TEST_F(Scene, FollowsTheBonesOfASkin) {
    start();
    P_VirtualObject skin(1);
    skin.setName("skin");
    P_SkinMesh* const mesh =
        skin.createSkinMesh(0, &material, P_VertexFormat::constructFromOldVertexFormat(0x30 | 1 << 8));
    fill(*mesh);
    // The three vertices follow bone 1, so bone 0 can move without effect.
    for (int i = 0; i < 3; ++i) mesh->getVertexBuffer().setMatrixIndex(i, 0, 1);
    M_Matrix4x3 bones[2];
    // The object is given pointers to the matrices, so the changes below reach it without another
    // call. The array has to outlive its use by the object.
    skin.setBoneMatrices({&bones[0], &bones[1]});
    skin.setPosition(0, 0, -10);
    skin.addTo(&scene);
    EXPECT_THAT(rendered(), IsEmpty());
    // The skin's own -10 and the bone's 30 put the vertices at 20, in view.
    bones[1].translation.z = 30;
    EXPECT_THAT(rendered(), ElementsAre("skin"));
    bones[1].translation.z = 0;
    bones[0].translation.z = 30; // which moves no vertex
    EXPECT_THAT(rendered(), IsEmpty());
}

TEST_F(Scene, LightsObjectsThatALightReachesAndMayLight) {
    start();
    Thing nearby("near", material, {0, 0, 10}), away("away", material, {0, 0, 50}),
        other("other", material, {0, 0, 12});
    P_DirectionalLight sun;
    P_PointLight lamp;
    sun.setName("sun");
    lamp.setName("lamp");
    lamp.setPosition(0, 0, 8);
    // The lamp at 8 with a range of 5 reaches near, 2 away, and would reach other, 4 away. It
    // cannot reach away, which is 42 off. The sun has no range and lights the three of them.
    lamp.setFalloffRange(5);
    lamp.setCollisionGroup(3);
    // Clears bit 3, since 8 is 1 << 3, which is the lamp's collision group. Other is thus left out
    // although it is within range.
    other.setCollisionMask(~8u);
    for (P_BaseObject* object : std::initializer_list<P_BaseObject*>{&nearby, &away, &other, &sun, &lamp})
        object->addTo(&scene);
    const std::vector<std::string> calls = frame();
    // Two lights and three preparations come first; the processing and drawing after them does not
    // matter here.
    EXPECT_THAT(std::vector(calls.begin(), calls.begin() + 5),
                ElementsAre("light 2 sun", "light 3 lamp", "prepare near, sun, lamp", "prepare away, sun",
                            "prepare other, sun"));
    // Slots are given out anew in each frame, so without the sun the lamp moves up from slot 3 to
    // slot 2.
    sun.enable(false);
    EXPECT_EQ(frame()[0], "light 2 lamp");
}

TEST_F(Scene, DrawsByPriorityAndWhatSortsFromFarToNear) {
    start();
    P_Material late = material, glass = material;
    // Late is a copy, so its priority does not touch the objects that use material.
    late.setSortPriority(6);
    Thing last("last", late, {0, 0, 10}), first("first", material, {0, 0, 10}),
        second("second", material, {0, 0, 5});
    // The window's triangles lie at 10, 14 and 11 and the bottle at 12. From far to near that is
    // window 1, bottle 0, window 2, window 0. The bottle splits the window into two draws, and
    // neighbours from the same mesh share one.
    Thing window("window", glass, {0, 0, 10}, {0, 4, 1}), bottle("bottle", glass, {0, 0, 12});
    window.getPrimitiveInstance(0)->setSorting(true);
    bottle.getPrimitiveInstance(0)->setSorting(true);
    for (Thing* thing : {&window, &last, &first, &second, &bottle}) thing->addTo(&scene);
    EXPECT_THAT(rendered(), ElementsAre("first", "second", "window 1", "bottle 0", "window 2 0", "last"));
    first.getPrimitiveInstance(0)->setVisible(false);
    // An instance without a material is skipped, just like one that is not visible, so the sorted
    // triangles now come first.
    second.getPrimitiveInstance(0)->setMaterial(nullptr);
    EXPECT_EQ(rendered()[0], "window 1");
}

TEST_F(Scene, DrawsLargeMeshesInFewPiecesAndSmallOnesInTheirOrder) {
    start();
    testkit::Random random;
    for (int round = testkit::Random::commands(20); round > 0; --round) {
        std::map<std::string, std::vector<float>> depths; // of the triangles, by their meshes
        std::vector<std::unique_ptr<Thing>> things;
        std::size_t triangles = 0, mostDraws = 0;
        // The sizes lie on both sides of the limit: a mesh of exactly LARGE_MESH triangles still
        // counts as small.
        const int sizes[] = {1, 20, P_SortBuffer::LARGE_MESH, P_SortBuffer::LARGE_MESH + 1, 3000};
        for (int count = 1 + random.upTo(5); count > 0; --count) {
            const int size = random.anyOf(sizes), reach = 1 + random.upTo(1000);
            const bool isLarge = size > P_SortBuffer::LARGE_MESH;
            const std::string name = (isLarge ? "large" : "small") + std::to_string(count);
            // Depths are whole numbers from a limited reach, so a big mesh has many triangles at
            // equal depths, which may come in either order.
            for (int i = 0; i < size; ++i) depths[name].push_back(float(10 + random.upTo(reach)));
            triangles += std::size_t(size);
            // A small mesh may need a draw for each triangle if others lie between them, a large
            // one no more than its slices.
            mostDraws += std::size_t(isLarge ? P_SortBuffer::SLICES : size);
            things.push_back(std::make_unique<Thing>(name.c_str(), material, M_Vector3(), depths[name]));
            // The things die with their round and leave the scene, so the next round starts
            // without them.
            things.back()->getPrimitiveInstance(0)->setSorting(true);
            things.back()->addTo(&scene);
        }

        const std::vector<std::string> draws = rendered();
        EXPECT_LE(draws.size(), mostDraws);
        std::set<std::pair<std::string, std::size_t>> drawn;
        std::map<std::string, float> nearest; // so far, of each large mesh and of all small ones
        for (const std::string& draw : draws) {
            std::istringstream words(draw);
            std::string name;
            words >> name;
            for (std::size_t triangle; words >> triangle;) {
                const float depth = depths.at(name).at(triangle);
                // Small meshes share one entry, so their triangles must run from far to near
                // across meshes. A large mesh has an entry of its own and is compared with itself
                // alone.
                float& last = nearest.try_emplace(name[0] == 's' ? "small" : name, depth).first->second;
                ASSERT_LE(depth, last) << name;
                last = depth;
                drawn.emplace(name, triangle);
            }
        }
        // A set holds a pair of mesh and triangle once, so its size reaches the total only if no
        // triangle was left out.
        EXPECT_EQ(drawn.size(), triangles);
    }
}

TEST_F(Scene, DrawsFarPartsOfALargeMeshBeforeWhatIsNearer) {
    start();
    // The vase takes up the first ten times LARGE_MESH numbers, which makes the windows triangles
    // 2000 and 2001. They lie at 10 and 500, behind the pane at 6, while the vase at 3 is before
    // it. So the level has to be drawn in two parts, with the pane between them.
    std::vector<float> depths(10 * P_SortBuffer::LARGE_MESH, 3); // a vase,
    depths.insert(depths.end(), {10, 500});                      // and two windows of its material
    Thing level("level", material, {}, depths), pane("pane", material, {0, 0, 6});
    for (Thing* thing : {&level, &pane}) {
        thing->getPrimitiveInstance(0)->setSorting(true);
        thing->addTo(&scene);
    }
    const std::vector<std::string> draws = rendered();
    ASSERT_EQ(draws.size(), 3u);
    EXPECT_EQ(draws[0], "level 2001 2000");
    EXPECT_EQ(draws[1], "pane 0");
}

TEST_F(Scene, DrawsWhatShowsThroughAfterWhatIsSolid) {
    start();
    P_Material flames;
    flames.init(1, 1);
    flames.addTextureLayer(0, 0, P_Material::BLENDING_ADD, P_Material::FILTER_BILINEAR,
                           P_Material::ADDRESS_WRAP);
    Thing fire("fire", flames, {0, 0, 5}), wall("wall", material, {0, 0, 10});
    // Sprites come after the other objects, whatever their priorities: panel follows window, which
    // has 6. Among sprites the priority goes before solidity, so the solid icon with 1 is drawn
    // after the blended panel.
    P_Material above = material;
    above.setSortPriority(1);
    P_Sprite panel(&flames, 0, 0, P_BitmapInterface::TOP_LEFT),
        icon(&above, 0, 0, P_BitmapInterface::TOP_LEFT);
    panel.setName("panel");
    icon.setName("icon");
    for (P_BaseObject* object : std::initializer_list<P_BaseObject*>{&fire, &icon, &panel, &wall})
        object->addTo(&scene);
    P_Material pane = flames;
    pane.setSortPriority(6); // as levels and models have it
    Thing window("window", pane, {0, 0, 7});
    window.addTo(&scene);
    EXPECT_THAT(rendered(), ElementsAre("wall", "fire", "window", "panel", "icon"));
}

// Which the next frame is cleared in.
TEST_F(Scene, LeavesTheViewportAsItFoundIt) {
    start();
    // Read before a frame, as the value that has to be back after it.
    const int width = driver.getViewport().width;
    struct : P_VirtualObject {
        void visualization() override {
            seen = P_Driver::m_initializedDriver->getViewport().width;
            // Thrown while the camera's viewport is set, so the scene has to restore the old one
            // on the way out of an exception too.
            if (isBroken) R_throw<P_DriverException_Failed>("broken");
        }
        int seen = 0;
        bool isBroken = false;
    } map;
    map.setPosition(0, 0, 5);
    map.addTo(&scene);
    camera.setViewport(0, 0, P_Camera::SCREEN_WIDTH / 4, P_Camera::SCREEN_HEIGHT / 4);
    for (const bool isBroken : {false, true}) {
        map.isBroken = isBroken;
        EXPECT_EQ(testkit::errorOf([&] { scene.render(&camera); }), isBroken ? "broken" : "");
        // The camera's viewport is given in units of SCREEN_WIDTH and SCREEN_HEIGHT, and a quarter
        // of these becomes a quarter of the driver's own width.
        EXPECT_EQ(map.seen, width / 4);
        EXPECT_EQ(driver.getViewport().width, width);
    }
}

TEST_F(Scene, ShowsOneLevelOfDetail) {
    start();
    Thing fine("fine", material, {}), coarse("coarse", material, {}), part("part", material, {});
    part.addTo(&fine);
    {
        P_LODObject levels(2);
        // The numbers are the distances up to which a level serves: 10 away shows fine, 30 shows
        // coarse, and 60 is beyond both, which calculateLOD() reports as -1. Children of a level,
        // like part, come and go with it.
        levels.setLODObject(0, &fine, 20);
        levels.setLODObject(1, &coarse, 50);
        levels.setPosition(0, 0, 10);
        levels.addTo(&scene);
        // A level is chosen while a frame is drawn, so before the first one there is none.
        EXPECT_EQ(levels.getUsedLODObject(), nullptr);
        EXPECT_THAT(rendered(), ElementsAre("fine", "part"));
        levels.setPosition(0, 0, 30);
        EXPECT_THAT(rendered(), ElementsAre("coarse"));
        EXPECT_EQ(levels.getUsedLODObject(), &coarse);
        levels.setPosition(0, 0, 60);
        EXPECT_THAT(rendered(), IsEmpty());
        EXPECT_EQ(levels.calculateLOD(), -1);
        // Measured at the camera itself the distance is 0, which gives level 0 although the object
        // stands 60 away. The empty function below returns to the object's own place.
        levels.measureAt([this] { return &camera; });
        EXPECT_EQ(levels.calculateLOD(), 0);
        levels.measureAt({});
        levels.setPosition(0, 0, 10);
        // With the finer level gone, coarse serves the near distances too.
        levels.removeLODObject(0);
        EXPECT_THAT(rendered(), ElementsAre("coarse"));
    }
    // Both were placed relative to the levels object, which is gone now, so they need positions of
    // their own to be in view. They outlive it, and part is still a child of fine.
    coarse.setPosition(0, 0, 10);
    for (Thing* thing : {&fine, &coarse}) thing->addTo(&scene); // no longer levels of anything
    fine.setPosition(0, 0, 10);
    EXPECT_THAT(rendered(), ElementsAre("fine", "part", "coarse"));
}

TEST_F(Scene, DrawsCopiesWithMeshesOfTheirOwn) {
    Thing original("original", material, {0, 0, 10});
    start(); // the copy is of the running driver's kind, whatever the original is
    // Only the P_VirtualObject in the original is copied, so the hooks of Thing stay behind.
    auto copy = std::make_unique<P_VirtualObject>(original);
    EXPECT_EQ(copy->getPrimitive(0)->getCPUDriver(), &cpuDriver);
    copy->setName("copy");
    // Vertex 0 of the original stays at (-1, 0, 0), which shows that the vertices are not shared.
    copy->getTriangleMesh(0)->getVertexBuffer().setPosition(0, {5, 5, 5});
    EXPECT_EQ(original.getTriangleMesh(0)->getVertexBuffer().getPosition(0), M_Vector3(-1, 0, 0));
    copy->addTo(&scene);
    EXPECT_THAT(rendered(), ElementsAre("copy"));
    original.addTo(&scene);
    // A copy that dies leaves the scene and does not take the original's mesh with it.
    copy.reset();
    EXPECT_THAT(rendered(), ElementsAre("original"));
}

TEST_F(Scene, LetsObjectsDieInTheMiddleOfAFrame) {
    start();
    Thing killer("killer", material, {0, 0, 10}), child("child", material, {}),
        survivor("survivor", material, {0, 0, 10});
    // Optional, so that a hook can destroy them while the scene is walking through its objects.
    std::optional<Thing> earlier, later;
    earlier.emplace("earlier", material, M_Vector3(0, 0, 10));
    later.emplace("later", material, M_Vector3(0, 0, 10));
    earlier->addTo(&scene);
    killer.addTo(&scene);
    later->addTo(&scene);
    child.addTo(&*later);
    survivor.addTo(&scene);

    bool childAsked = false;
    child.m_always = [&] { childAsked = true; };
    // Later comes after killer in the scene and is gone before its turn. Its child leaves the
    // scene with it and must not be asked, though the child object itself lives on.
    killer.m_always = [&] { later.reset(); };
    // Earlier has had its turn when it dies, so the scene must also forget what it noted for
    // drawing.
    killer.m_visible = [&] { earlier.reset(); };
    EXPECT_THAT(rendered(), ElementsAre("killer", "survivor"));
    EXPECT_FALSE(childAsked);

    // Those that come meanwhile are drawn, and one that moves itself to the end is asked once.
    int asked = 0;
    killer.m_visible = nullptr;
    killer.m_always = [&] {
        ++asked;
        // Adding it again moves it behind survivor. The walk will meet it there once more in the
        // same frame and must not ask it twice.
        killer.addTo(&scene);
        child.addTo(&killer);
    };
    EXPECT_THAT(rendered(), ElementsAre("survivor", "killer", "child"));
    EXPECT_EQ(asked, 1);
}

// As a mirror does, into its texture. Its camera sees other levels of detail.
TEST_F(Scene, IsDrawnByAnObjectInTheMiddleOfAFrame) {
    start();
    P_Camera farAway;
    // The figure is 60 away from here and 10 from the fixture's camera, so the inner frame shows
    // coarse and the outer one fine.
    farAway.setPosition(0, 0, -50);
    P_LODObject figure(2);
    Thing fine("fine", material, {}), coarse("coarse", material, {}), mirror("mirror", material, {0, 0, 10});
    figure.setPosition(0, 0, 10);
    figure.setLODObject(0, &fine, 20);
    figure.setLODObject(1, &coarse, 100);
    figure.addTo(&scene);
    mirror.addTo(&scene);
    bool isDrawing = false;
    const auto draw = [&] {
        // The inner frame asks the mirror again. The flag is set by then, so that call draws
        // nothing, where it would otherwise go on without end.
        if (!std::exchange(isDrawing, true)) scene.render(&farAway);
        isDrawing = false;
    };
    for (auto* const asked : {&mirror.m_always, &mirror.m_visible}) {
        *asked = draw;
        // The inner frame is finished before the outer one draws. The outer one must then still
        // use its own level and camera, not those the inner one left.
        EXPECT_THAT(rendered(), ElementsAre("coarse", "mirror", "fine", "mirror"));
        EXPECT_EQ(scene.getCamera(), &camera);
        *asked = nullptr;
    }
}

TEST_F(Scene, ForgetsACameraThatDies) {
    // The scene does not own this camera or hold it among its objects, but still has to drop its
    // pointer when the camera dies.
    std::optional<P_Camera> other(std::in_place); // in no scene
    scene.render(&*other);
    EXPECT_EQ(scene.getCamera(), &*other);
    other.reset();
    EXPECT_EQ(scene.getCamera(), nullptr);

    start();
    other.emplace();
    Thing thing("thing", material, {0, 0, 10});
    // The camera dies in the middle of its own frame. The frame then ends before the drivers are
    // asked for anything.
    thing.m_always = [&] { other.reset(); };
    thing.addTo(&scene);
    recorder::calls.clear();
    // Calls render() directly, because frame() would use the fixture's camera.
    scene.render(&*other);
    EXPECT_THAT(recorder::calls, IsEmpty());
}

TEST_F(Scene, LaysSpritesOnTheScreen) {
    P_BaseObject parent;
    // Neither the parent's place nor the turned camera below may move the sprite on the screen.
    parent.setPosition(7, 7, 7);
    parent.addTo(&scene);
    // The point given is the bottom right corner. With a size of 64 by 48 the sprite spans 320 -
    // 64 = 256 to 320 across and 120 - 48 = 72 to 120 down, which vertices 0 and 2 have to match.
    P_Sprite sprite(&material, 320, 120, P_BitmapInterface::BOTTOM_RIGHT);
    sprite.setSize(64, 48);
    sprite.addTo(&parent);
    camera.setPosition(1, 2, 3);
    camera.accessObjectMatrix().rotation.makeRotation({1, 1, 0}, 1);
    scene.render(&camera);

    const auto onScreen = [&](int vertex) {
        const P_VertexBuffer& vertices = sprite.getTriangleMesh(0)->getVertexBuffer();
        const M_Vector3 point =
            vertices.getPosition(vertex) * sprite.getObjectToWorldMatrix() * camera.getViewMatrix();
        const M_Vector4 p = M_Vector4(point, 1) * camera.getProjectionMatrix();
        // Dividing by w gives -1 to 1 in both directions. This is stretched to 640 by 480, with y
        // turned over because the screen counts downwards.
        return M_Vector2((p.x / p.w + 1) * 320, (1 - p.y / p.w) * 240);
    };
    EXPECT_NEAR(onScreen(0).x, 256, 0.01);
    EXPECT_NEAR(onScreen(0).y, 72, 0.01);
    EXPECT_NEAR(onScreen(2).x, 320, 0.01);
    EXPECT_NEAR(onScreen(2).y, 120, 0.01);
    // Half a pixel of the 64 across and the 48 down.
    const P_VertexBuffer& vertices = sprite.getTriangleMesh(0)->getVertexBuffer();
    EXPECT_EQ(vertices.getTextureCoordinate(0, 0), M_Vector4(0.5f / 64, 0.5f / 48, 0, 0));
    // Without the adjustment the far corner gets the full 1, 1. The coordinates are looked at
    // after another frame.
    sprite.enableUVAdjustment(false);
    scene.render(&camera);
    EXPECT_EQ(vertices.getTextureCoordinate(0, 2), M_Vector4(1, 1, 0, 0));
}
