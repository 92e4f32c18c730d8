// What the kinds of entity do beyond being stored.

#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityFlare.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/Polygon.h"
#include "testkit/Messages.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cfloat>
#include <numbers>

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;

TEST(EntityFactory, MakesIndependentCopiesOfItsPrototypes) {
    KV_EntityFactory* factory = KV_EntityFactory::instance();
    std::unique_ptr<KV_LevelEntity> a(factory->createEntity(KV_TYPE_TRIGGER, nullptr));
    // The first copy is changed before the second is made, so a change that leaked into the
    // prototype would show in b.
    static_cast<KV_LevelEntityTrigger*>(a.get())->setPlayerTrigger(true);
    a->accessFSM()->addState("Open");
    std::unique_ptr<KV_LevelEntity> b(factory->createEntity(KV_TYPE_TRIGGER, nullptr));
    EXPECT_FALSE(static_cast<KV_LevelEntityTrigger*>(b.get())->isPlayerTrigger());
    // The handler comes with the prototype: b is a full copy, not an empty trigger, and still
    // lacks the state added to a.
    EXPECT_TRUE(b->getFSM()->getMessageHandler("T_Activate"));
    EXPECT_FALSE(b->getFSM()->hasState("Open"));
    // Ids for which the factory makes nothing give null rather than some default entity.
    for (int typeId : {0, 101, 102, 121}) EXPECT_EQ(factory->createEntity(typeId, nullptr), nullptr);
    EXPECT_EQ(factory->getEntityType("Mesh"), KV_TYPE_MESH);
    // Type names are matched with their letter case, and an unknown or empty one gives 0.
    EXPECT_EQ(factory->getEntityType("mesh"), 0);
    EXPECT_EQ(factory->getEntityType(""), 0);
    EXPECT_EQ(factory->getEntityTypeName(KV_TYPE_PLAYER), "");
}

TEST(EntityFactory, NeedsTheDatabaseForItsRecords) {
    KV_SharedDB::deleteInstance();
    const testkit::Messages messages;
    std::unique_ptr<KV_LevelEntity> flare(KV_EntityFactory::instance()->createEntity(KV_TYPE_FLARE, nullptr));
    // The factory is shared by all tests in the process, so the outcome depends on which ran
    // before; a flare that could be made leaves nothing to check here.
    if (flare) GTEST_SKIP() << "Another test has made a flare already.";
    EXPECT_EQ(messages.last.text, "Can't create flare, because shared database is not set!");
}

TEST(EntityFactory, GivesEveryEntityTheRendererOfItsKind) {
    struct Renderer : KV_EntityRendererInterface {
        bool isVisible() override { return true; }
        void renderOpaque() override {}
        void renderTranslucent() override {}
        void setMarked(bool) override {}
        bool isMarked() const override { return false; }
    };
    // Each create method notes its own word in asked, which shows afterwards which one the entity
    // factory chose for a type.
    struct Factory : KV_EntityRendererFactory {
        KV_EntityRendererInterface* make(const char* kind) {
            asked = kind;
            return new Renderer;
        }
        KV_EntityRendererInterface* createVolLightingBoxRenderer(KV_LevelEntity*) override {
            return make("box");
        }
        KV_EntityRendererInterface* createSpotLightRenderer(KV_LevelEntity*) override { return make("spot"); }
        KV_EntityRendererInterface* createTriMeshRenderer(KV_LevelEntity*) override { return make("tri"); }
        KV_EntityRendererInterface* createPrefabContentRenderer(KV_LevelEntity*) override {
            return make("content");
        }
        KV_EntityRendererInterface* createPortalRenderer(KV_LevelEntity*) override { return make("portal"); }
        KV_EntityRendererInterface* createSphereRenderer(KV_LevelEntity*) override { return make("sphere"); }
        KV_EntityRendererInterface* createDynPointLightRenderer(KV_LevelEntity*) override {
            return make("point");
        }
        KV_EntityRendererInterface* createMeshRenderer(KV_LevelEntity*) override { return make("mesh"); }
        KV_EntityRendererInterface* createLevelRenderer(KV_LevelEntity*) override { return make("level"); }
        std::string asked;
    } renderers;
    // The registered pointer leads to a local object, so it must be taken back before the test
    // ends, or later entities would ask a dead factory.
    KV_Scenedoc::setRendererFactory(&renderers);
    // An empty word marks the kinds that get no renderer, here the polygon group and the player.
    for (auto [typeId, kind] : {std::pair{KV_TYPE_MESH, "mesh"},
                                {KV_TYPE_LEVEL, "level"},
                                {KV_TYPE_PREFAB, "sphere"},
                                {KV_TYPE_FSM, "sphere"},
                                {KV_TYPE_TRIGGER, "sphere"},
                                {KV_TYPE_WAYPOINT, "sphere"},
                                {KV_TYPE_DYN_POINTLIGHT, "point"},
                                {KV_TYPE_POLYGON_GROUP, ""},
                                {KV_TYPE_RADIOSITY_LIGHT, "spot"},
                                {KV_TYPE_PORTAL, "portal"},
                                {KV_TYPE_PREFAB_CONTENT, "content"},
                                {KV_TYPE_PLAYER, ""},
                                {KV_TYPE_TRI_MESH, "tri"},
                                {KV_TYPE_VOL_LIGHTING_BOX, "box"}}) {
        // Cleared for each kind, since otherwise a kind that asks for nothing would still show the
        // word of the one before.
        renderers.asked.clear();
        std::unique_ptr<KV_LevelEntity> entity(KV_EntityFactory::instance()->createEntity(typeId, nullptr));
        EXPECT_EQ(renderers.asked, kind) << typeId;
        // *kind is 0 just for the empty word, and then the entity must have no renderer.
        EXPECT_EQ(entity->getRenderer() != nullptr, *kind != 0) << typeId;
    }
    KV_Scenedoc::setRendererFactory(nullptr);
}

TEST(EntityKinds, APlayerOutsideTheLevelIsNone) {
    KV_Document document;
    document.createKavroLevelEntities();
    KV_LevelEntity* player = document.accessPlayer();
    // Removing does not destroy the player: the same pointer is added again below, and getPlayer
    // must find it again without being told.
    document.accessLevel()->remove(player);
    EXPECT_EQ(document.getPlayer(), nullptr);
    document.accessLevel()->add(player, false); // as undo brings it back
    EXPECT_EQ(document.getPlayer(), player);
    document.accessLevel()->remove(player);
    // Out of the level the player is deleted by hand; getPlayer must still give null and not the
    // old address.
    R_delete(player);
    EXPECT_EQ(document.getPlayer(), nullptr);
}

TEST(EntityKinds, ACopiedTriggerStartsAnewAndAnAssignedOneDoesNot) {
    KV_LevelEntityTrigger trigger;
    // The values follow the order of the members: playerTrigger alone is true, the radius is 3 and
    // the last is the animation.
    trigger.setTriggerProperties({true, false, false, false, false, false, 3, "use_lever"});
    EXPECT_EQ(trigger.getRadius(), 3);
    // The radius is reachable in two ways that must agree: setting the properties changed
    // getRadius, and setRadius must now show in the properties.
    trigger.setRadius(4);
    EXPECT_EQ(trigger.getTriggerProperties().radius, 4);
    KV_LevelEntityTrigger copy(trigger), assigned;
    // The copy constructor takes none of the settings, so the radius is back at its default of
    // 0.5, while assignment below carries over even the 4.
    EXPECT_EQ(copy.getTriggerProperties(), KV_TriggerProperties());
    EXPECT_EQ(copy.getRadius(), 0.5);
    assigned = trigger;
    EXPECT_EQ(assigned.getTriggerProperties(), trigger.getTriggerProperties());
    EXPECT_EQ(assigned.getRadius(), 4);
    // Assignment must not share the state machine: two triggers with one would change each other.
    EXPECT_NE(assigned.getFSM(), trigger.getFSM());
}

TEST(EntityKinds, APolygonHasOnePortalOrLight) {
    KV_KavroLevel level;
    auto* portal = new KV_LevelEntityPortal();
    auto* light = new KV_LevelEntityRadiosityLight();
    level.add(portal, false);
    level.add(light, false);
    auto polygon = std::make_unique<KV_Polygon>();
    // The light has the polygon first, so the portal has to take it away, which must also clear
    // the light's own reference.
    light->setRadiosityPolygon(polygon.get());
    portal->setPortalPolygon(polygon.get()); // an exit must keep its name
    EXPECT_EQ(light->getRadiosityPolygon(), nullptr);
    // The portal is in the level and does not give way to a light, so the light stays without a
    // polygon.
    light->setRadiosityPolygon(polygon.get());
    EXPECT_EQ(light->getRadiosityPolygon(), nullptr);
    EXPECT_EQ(polygon->m_pVirtualNode, portal);

    // Without a parent the portal loses its priority, and the same call that failed above now
    // succeeds.
    level.remove(portal);
    light->setRadiosityPolygon(polygon.get());
    EXPECT_EQ(polygon->m_pVirtualNode, light);
    // The portal gave the polygon up earlier, so its destruction must not clear the claim that the
    // light now holds.
    delete portal;
    EXPECT_EQ(polygon->m_pVirtualNode, light);
    // The light is not deleted here, only its polygon, and must then read null instead of a
    // dangling pointer.
    polygon.reset();
    EXPECT_EQ(light->getRadiosityPolygon(), nullptr);

    polygon = std::make_unique<KV_Polygon>();
    light->setRadiosityPolygon(polygon.get());
    // With the back pointer gone the dying polygon cannot tell the light, so the light's reference
    // has to become null by itself.
    polygon->m_pVirtualNode = nullptr; // as the editor leaves the two when it deletes the light
    polygon.reset();
    EXPECT_EQ(light->getRadiosityPolygon(), nullptr);
}

TEST(EntityKinds, SpheresAndBoxesArePicked) {
    KV_LevelEntityFSM sphere;
    sphere.setRadius(2);
    sphere.setPosition({10, 0, 0});
    KV_LevelEntityVolLightingBox box;
    box.setSize({4, 2, 2});
    // A quarter turn about y exchanges x and z, so the box reaches 1 from its centre along x and y
    // and 2 along z.
    box.setRotation(Matrix().makeRotation({0, 1, 0}, std::numbers::pi_v<float> / 2)); // long along z now
    box.setPosition({10, 0, 0});
    const struct {
        KV_LevelEntity& entity;
        Vector origin, direction;
        // limit is the distance handed in. The sphere of radius 2 at x = 10 is met at 10 - 2 = 8,
        // which a limit of 7 rules out; from 1 above its centre the ray upwards leaves after 1.
        // The box is met at 10 - 1 = 9 along x, and at 9 - 2 = 7 along z.
        double limit, distance; // 0: no hit
    } cases[] = {
        {sphere, {0, 0, 0}, {1, 0, 0}, DBL_MAX, 8},   {sphere, {0, 0, 0}, {1, 0, 0}, 7, 0},
        {sphere, {0, 0, 0}, {-1, 0, 0}, DBL_MAX, 0},  {sphere, {10, 1, 0}, {0, 1, 0}, DBL_MAX, 1},
        {sphere, {0, 2.1, 0}, {1, 0, 0}, DBL_MAX, 0}, {box, {0, 0, 0}, {1, 0, 0}, DBL_MAX, 9},
        {box, {10, 0, -9}, {0, 0, 1}, DBL_MAX, 7},    {box, {10, 0, 0}, {0, 0, 1}, DBL_MAX, 2},
        {box, {0, 1.1, 0}, {1, 0, 0}, DBL_MAX, 0},    {box, {0, 0, 0}, {1, 0, 0}, 8, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Vector hit;
        double distance = c.limit;
        EXPECT_EQ(c.entity.intersectRay(hit, distance, c.origin, c.direction, false, false, nullptr),
                  c.distance > 0);
        // On a miss the distance must still be the limit, because callers may pass one distance
        // through several entities to find the nearest.
        EXPECT_NEAR(distance, c.distance > 0 ? c.distance : c.limit, 1e-6);
        if (c.distance > 0) {
            EXPECT_LT((hit - c.origin - c.direction * c.distance).length(), 1e-6);
        }
    }
    EXPECT_NEAR(box.getBBoxMax().z, 2, 1e-6);
    // 1.9 is within the 2 along z, while 1.5 from the centre exceeds the 1 along x; unturned, the
    // box would give the opposite answers.
    EXPECT_TRUE(box.inside({10, 0, 1.9}));
    EXPECT_FALSE(box.inside({11.5, 0, 0}));
    EXPECT_FALSE(box.inside({10, 1, 0})); // on a face
    // The same ray hit at 8 before, so the missing hit is due to the visibility alone.
    sphere.setVisible(false);
    double distance = DBL_MAX;
    Vector hit;
    EXPECT_FALSE(sphere.intersectRay(hit, distance, {}, {1, 0, 0}, false, false, nullptr));
}

TEST(EntityKinds, ATriangleMeshIsPickedAndKeepsItsPlaceInANewSpace) {
    KV_KavroLevel level;
    auto* mesh = new KV_LevelEntityTriMesh();
    level.add(mesh, false);
    mesh->accessVertices().resize(6);
    mesh->accessTriangles().resize(2);
    const Vector corners[] = {{0, 0, 0}, {0, 4, 0}, {4, 0, 0}};
    // Vertices 0 to 2 form the triangle at z = 5 and 3 to 5 the one at z = 2; with the far one
    // first, taking the first hit found would fail.
    for (int i = 0; i < 6; ++i) { // two parallel triangles, the far one first
        mesh->accessVertices()[i].m_position = corners[i % 3] + Vector(0, 0, i < 3 ? 5 : 2);
        mesh->accessVertices()[i].m_normal = {0, 0, -1};
        mesh->accessTriangles()[i / 3].m_vertices[i % 3] = i;
    }
    for (KV_TMTriangle& triangle : mesh->accessTriangles()) triangle.setParent(mesh);
    mesh->setRotation(Matrix().makeRotation({1, 1, 1}, 0.7f));
    mesh->setPosition({3, 2, 1});
    mesh->makeDynamic(false);

    // (1, 1) lies inside the right triangle with legs of 4, and z = 2 puts the target on the near
    // one.
    const Vector target = mesh->worldTransform({1, 1, 2});
    // Subtracting the world position leaves only the rotation, so this is the mesh's own z axis as
    // a unit vector in the world.
    const Vector direction = mesh->worldTransform({0, 0, 1}) - mesh->getWorldPosition();
    const auto pick = [&](const Vector& along, bool cull) {
        Vector hit;
        double distance = DBL_MAX;
        // The ray starts 10 before the target, so the near triangle is expected at exactly 10.
        const bool found =
            mesh->intersectRay(hit, distance, target - along * 10, along, cull, false, nullptr);
        if (found) {
            EXPECT_LT((hit - target + along * 10 - along * distance).length(), 1e-6);
        }
        return found ? distance : 0;
    };
    EXPECT_NEAR(pick(direction, false), 10, 1e-6);
    EXPECT_EQ(mesh->getLastHitTriangle(), &mesh->getTriangles()[1]);
    // From the other side the ray starts at z = 12 in the mesh's space and meets z = 5 first,
    // after 7.
    EXPECT_NEAR(pick(-direction, false), 7, 1e-6);
    EXPECT_EQ(mesh->getLastHitTriangle(), &mesh->getTriangles()[0]);
    // Both triangles face the same way, so with culling one of the two directions hits and the
    // other does not.
    EXPECT_NE(pick(direction, true) > 0, pick(-direction, true) > 0); // one side is its back

    const Vector normal = mesh->getVertices()[0].m_normal * mesh->getWorldRotation();
    // Only the space of the mesh changes: its origin moves, while the triangles and normals must
    // stay where they were in the world, so the same ray still hits at 10.
    mesh->changeSpaceExplicit({Matrix().makeRotation({0, 1, 0}, 1.1f), {-7, 0, 2}});
    EXPECT_LT((mesh->getWorldPosition() - Vector(-7, 0, 2)).length(), 1e-9);
    EXPECT_NEAR(pick(direction, false), 10, 1e-6);
    EXPECT_LT((mesh->getVertices()[0].m_normal * mesh->getWorldRotation() - normal).length(), 1e-6);
    const Vector shown = mesh->worldTransform(mesh->getVertices()[4].m_position);
    // Going to the keyframe that is already current must not move the vertex, so the keyframe has
    // to match the new space too.
    mesh->gotoKeyframe(mesh->getCurrentKeyframe());
    EXPECT_LT((mesh->worldTransform(mesh->getVertices()[4].m_position) - shown).length(), 1e-6);
}

TEST(EntityKinds, APrefabsBoxHoldsItsContent) {
    KV_KavroLevel level;
    auto* prefab = new KV_LevelEntityPrefab();
    level.add(prefab, true);
    KV_LevelEntityPrefabContent* content = prefab->createPrefabContent();
    // A second call returns the existing content instead of adding another.
    EXPECT_EQ(prefab->createPrefabContent(), content); // there is one
    // A prefab's content refuses a further prefab below it.
    EXPECT_FALSE(content->onCanAdd(KV_TYPE_PREFAB));
    auto* light = new KV_LevelEntityDynPointlight();
    content->add(light, true);
    light->setPosition({10, 0, 0});
    // The portal has no polygon and must not widen the box, which would otherwise reach back from
    // the light at x = 10 towards the origin; the bounds stay 0.5 around the light.
    content->add(new KV_LevelEntityPortal(), true);
    EXPECT_EQ(content->getBBoxMin(), Vector(9.5, -0.5, -0.5));
    EXPECT_EQ(content->getBBoxMax(), Vector(10.5, 0.5, 0.5));
}

TEST(EntityKinds, PointLightsTakeEightBitColoursAndKeepFloats) {
    KV_LevelEntityDynPointlight light;
    light.setColor({30, 20, 10, 40});
    // The numbers are kept as they are, 30 becoming 30.0 and not a fraction of 255, and getColor
    // turns them back without loss.
    EXPECT_EQ(light.getDynLightProperties().color, G_FColor(30, 20, 10, 40));
    EXPECT_EQ(light.getColor(), G_Color(30, 20, 10, 40));
}
