/*
 * Gives tests a document of their own, with helpers to build, join, select and clear entities, and
 * turns a level into a map of states that can be compared. stateOf() visits the tree; for each
 * entity it first has expectToBeUpToDate() check what is kept of its place and shape, and then
 * gathers facts, properties and numbers. A test takes level() before and after a command and its
 * undo(), and differences() lists the paths that do not match. An empty text means that the two
 * are equal.
 */
#pragma once

#include "bedrock/MemoryFile.h"
#include "kavro/edits/Edits.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/KavroDoc.h"
#include "platform/windows/tests/Gui.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/tests/MeshFixture.h"
#include "testkit/Source.h"

#include <cmath>
#include <map>
#include <string>
#include <vector>

// A level without a view, to run commands on, and what tests compare of it.

// What undo must bring back of one entity. Numbers may differ by a millionth.
struct EntityState {
    // Words separated by spaces, which differences() prints; the properties are binary and only
    // compared.
    std::string facts;
    std::string properties; // as files hold them
    std::vector<double> numbers;

    void add(const M_Vector3d& v) { numbers.insert(numbers.end(), {v.x, v.y, v.z}); }
    bool operator==(const EntityState& other) const {
        if (facts != other.facts || properties != other.properties || numbers.size() != other.numbers.size())
            return false;
        // Put as "not less" so that a NaN counts as a difference, even beside another NaN. The
        // check of the sizes above keeps the index within both lists.
        for (std::size_t i = 0; i < numbers.size(); ++i)
            if (!(std::abs(numbers[i] - other.numbers[i]) < 1e-6)) return false;
        return true;
    }
};
using LevelState = std::map<std::string, EntityState>; // by path

// Names a polygon by its mesh and its index there, such as "Left:3 ", and not by its address,
// which would say nothing to a reader and could change when a mesh is made anew.
inline std::string positionOf(const KV_Polygon* polygon) {
    if (!polygon) return "none ";
    int position = 0;
    for (const KV_Polygon& other : polygon->getParent()->m_polygons) {
        if (&other == polygon) break;
        ++position;
    }
    return std::string(polygon->getParent()->getName()) + ":" + std::to_string(position) + " ";
}

inline void addKind(const KV_Mesh& mesh, EntityState& state) {
    const KV_MeshProperties& properties = mesh.getMeshProperties();
    // The order is fixed, since the words stand in the facts without names.
    for (const bool is : {mesh.isDynamic(), mesh.isTrigger(), mesh.getGeneralProperties().gameplayCritical,
                          properties.collisions, properties.castNoShadows, properties.useLightmaps})
        state.facts += is ? "yes " : "no ";
    for (const std::string& name :
         {mesh.getCurrentKeyframe(), mesh.getDefaultKeyframe(), mesh.getLightingKeyframe()})
        state.facts += "'" + name + "' ";
    if (mesh.getKeyframes())
        for (const auto& [name, keyframe] : *mesh.getKeyframes()) {
            state.facts += name + " ";
            // Four rows of three numbers, the last of them the translation.
            for (int row = 0; row < 4; ++row) state.add(keyframe->getMatrix()[row]);
        }
    if (!mesh.getAnimations()) return;
    for (const auto& [name, animation] : *mesh.getAnimations()) {
        state.facts += std::string(name.c_str()) + " from " + animation->getStartFrame() + " to " +
                       animation->getEndFrame() + " ";
        state.numbers.push_back(animation->getLength());
        // Values are divided by the upper end of the curve's range, so that only their share of it
        // counts: 5 in a range up to 10 equals 1 in a range up to 2.
        for (const T_GraphEdit* curve : {animation->getPositionGraph(), animation->getRotationGraph()})
            for (const T_GraphEditNode& node : curve->nodes)
                state.numbers.insert(state.numbers.end(), {node.x, node.values[0] / curve->valueRange[1]});
        // It holds copies of its keyframes' places.
        const KV_Keyframe* const start = mesh.getKeyframes()->find(animation->getStartFrame());
        const KV_Keyframe* const end = mesh.getKeyframes()->find(animation->getEndFrame());
        // A missing keyframe counts as stale, too. The copy holds floats, hence the wider
        // tolerance of a thousandth. Only the translation is compared.
        const auto isStale = [](const KV_Keyframe* keyframe, const M_Matrix4x3Template<float>& copy) {
            const M_Vector3d at(copy.translation);
            return !keyframe || (keyframe->getMatrix().translation - at).length() > 1e-3;
        };
        if (isStale(start, animation->getStartMatrix()) || isStale(end, animation->getEndMatrix()))
            state.facts += "stale ";
    }
}

// What the property sheets show, and the names that a machine knows. Without being hidden: its undo shows
// also what was hidden before.
inline std::string propertiesOf(const KV_LevelEntity& entity) {
    R_MemoryFile file(256u);
    const KV_GeneralEntityProperties& general = entity.getGeneralProperties();
    file << general.excludedFromGame << general.excludedFromLighting << general.exportRegroupingEnabled
         << general.gameplayCritical;
    // The first kind that fits decides what is written. Only what is no mesh, light or polygon
    // group reaches the last branch, where virtual nodes are left out.
    if (const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(&entity)) {
        mesh->getMeshProperties().save(file);
        const auto* const polygons = dynamic_cast<const KV_Mesh*>(&entity);
        if (polygons && polygons->isTrigger()) polygons->m_pTriggerProperties->save(file);
    } else if (const auto* const light = dynamic_cast<const KV_LevelEntityRadiosityLight*>(&entity)) {
        file << light->getColor().r << light->getIntensity() << light->getHotspotAngle();
    } else if (const auto* const group = dynamic_cast<const KV_LevelEntityPolygonGroup*>(&entity)) {
        file << group->isSmooth() << group->getMaxEdgeLength() << group->isFreezeLightmaps();
    } else if (!KV_isVirtualNode(entity.getEntityId())) {
        entity.saveEntitySpecificData(file);
    }
    if (const E_FSM* const machine = entity.getFSM()) {
        file << machine->getStates() << machine->getDefaultState() << machine->getCustomStrings();
        for (const auto& [name, timer] : machine->getTimers())
            file << name << timer.looping << timer.duration;
    }
    // The length goes along because the bytes may contain zeros, at which a plain C string would
    // end.
    return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
}

// What follows from an entity's place and shape is kept until it hears of a change. Here shows who changes
// one and keeps quiet.
inline void expectToBeUpToDate(KV_LevelEntity* entity) {
    // Puts the entity's path into the message of each check that fails below.
    SCOPED_TRACE(entity->generateQualifiedName().c_str());
    const KV_LevelEntity* const parent = entity->getParent();
    // Works out the world position anew from the parent and compares it with the one the entity
    // keeps.
    const M_Vector3d place = parent ? parent->worldTransform(entity->getPosition()) : entity->getPosition();
    EXPECT_LT((place - entity->getWorldPosition()).length(), 1e-9);
    if (auto* const mesh = dynamic_cast<KV_Mesh*>(entity)) {
        for (const KV_Vertex& corner : mesh->m_vertices)
            EXPECT_LT((corner.m_world - mesh->worldTransform(corner.m_local)).length(), 1e-9);
        const KV_BSPTree* const solid = mesh->getBoundingBSP();
        KV_BSPTree anew;
        // The mesh must have a solid exactly when one can be built from its present polygons.
        ASSERT_EQ(solid != nullptr, anew.build(*mesh));
        for (const KV_Polygon& polygon : mesh->m_polygons)
            for (const double way : {-0.01, 0.01}) {
                M_Vector3d point;
                polygon.getCenter(point);
                point += polygon.m_worldNormal * way;
                EXPECT_TRUE(!solid || solid->inside(point) == anew.inside(point)) << "it has other walls now";
            }
    }
    // Copies, since the next line overwrites the box. The comparison is exact, and the entity has
    // a fresh box afterwards.
    const M_Vector3d min = entity->getBBoxMin(), max = entity->getBBoxMax();
    entity->calculateBoundingBox();
    EXPECT_TRUE(min == entity->getBBoxMin() && max == entity->getBBoxMax()) << "its box is an old one";
}

inline EntityState stateOf(KV_LevelEntity* entity) {
    expectToBeUpToDate(entity);
    EntityState state;
    state.facts = std::to_string(entity->getEntityId()) + " ";
    state.properties = propertiesOf(*entity);
    // The names are listed in the order of the children, so siblings that have changed places
    // count as a difference.
    for (const KV_LevelEntity* child : entity->getChildren())
        state.facts += std::string(child->getName()) + " ";
    state.add(entity->getWorldPosition());
    for (const M_Vector3d& row : entity->getWorldRotation().rows) state.add(row);
    if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity)) {
        for (const KV_Polygon& polygon : mesh->m_polygons) {
            // An exit is recorded with the polygon it leads to, so an undo that restores the type
            // but not the link is noticed.
            state.facts +=
                polygon.isExitPolygon() ? "exit to " + positionOf(polygon.m_pExitDestination) : "wall ";
            state.facts += polygon.getMaterial() ? polygon.getMaterial()->name() + " " : "bare ";
            state.add(polygon.m_normal);
            for (const KV_Edge& edge : polygon.m_edges) state.add(edge.getWorld(0));
        }
        addKind(*mesh, state);
    }
    if (const auto* const portal = dynamic_cast<const KV_LevelEntityPortal*>(entity))
        state.facts += positionOf(portal->getPortalPolygon());
    if (const auto* const light = dynamic_cast<const KV_LevelEntityRadiosityLight*>(entity))
        state.facts += positionOf(light->getRadiosityPolygon());
    if (const auto* const group = dynamic_cast<const KV_LevelEntityPolygonGroup*>(entity))
        for (const KV_Polygon* polygon : group->getSorted()) state.facts += positionOf(polygon);
    if (entity->hasFSM())
        entity->accessFSM()->forEachMessage([&](E_FSM::Message& message) {
            // One that was deleted dies with the oldest step.
            const KV_LevelEntity* const target = message.m_pTarget;
            // A deleted target can still have an address while a step keeps it, so what counts is
            // whether it hangs below the level.
            const bool stands = target && target->isParent(entity->getDocument()->getLevel());
            state.facts += std::string(message.m_text.c_str()) + "->" +
                           (stands ? target->generateQualifiedName().c_str() : "nobody") + " ";
        });
    return state;
}

inline LevelState stateOf(KV_KavroLevel& level) {
    LevelState state;
    // Entities with the same path would share an entry, and the one visited last would fill it.
    level.visitTree(
        [&](KV_LevelEntity* entity) { state[entity->generateQualifiedName().c_str()] = stateOf(entity); });
    return state;
}
inline LevelState stateOf(MFC_KavroDoc& document) { return stateOf(*document.accessLevel()); }

// The paths of what differs, for people to read.
inline std::string differences(const LevelState& now, const LevelState& wanted) {
    // Properties are looked at before the rest and reported without their bytes. When only numbers
    // differ, the two facts printed are the same, and the path is the only clue.
    std::string text;
    for (const auto& [path, state] : wanted)
        if (!now.count(path))
            text += path + " is missing\n";
        else if (now.at(path).properties != state.properties)
            text += path + " has other properties\n";
        else if (!(now.at(path) == state))
            text += path + " was " + state.facts + "and is " + now.at(path).facts + "\n";
    // The loop above goes by the wanted paths and cannot see what has been added.
    for (const auto& [path, state] : now)
        if (!wanted.count(path)) text += path + " is new\n";
    return text;
}

// Enemies and items are read with the game's database at hand, until the test ends.
inline void useSampleDatabase() {
    // The callback returns a reference, so the path is static and outlives the call. It has to be
    // set before the instance is created.
    KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& {
        static CString path = testkit::source("samples/shareddb");
        return path;
    });
    KV_SharedDB::createInstance();
}

class LevelTest : public testing::Test {
protected:
    // A new document brings a level with it, to which the tests add.
    LevelTest() { document.OnNewDocument(); }
    ~LevelTest() override {
        document.OnCloseDocument(); // whoever shows it must hear of that
        // Runs at the end of each test, including those that never asked for the sample database.
        KV_SharedDB::deleteInstance();
    }

    // Takes a world position and converts it for the parent. The entity knows its document and
    // name before it is added.
    template <class Entity> Entity* add(KV_LevelEntity* parent, const char* name, const Vector& at = {}) {
        auto* const entity = R_new<Entity>();
        entity->setDocument(document.getDocument());
        entity->setName(name, true);
        parent->add(entity, true);
        entity->setPosition(parent->worldToObject(at));
        return entity;
    }
    // The corners are given in world space. The mesh stands at the first, and its shape reaches
    // from its own origin to the difference: (4, 0, 0) and (8, 2, 2) give a box of 4 by 2 by 2 at
    // x = 4.
    KV_LevelEntityMesh* addBox(KV_LevelEntity* parent, const char* name, const Vector& a, const Vector& b) {
        auto* const mesh = add<KV_LevelEntityMesh>(parent, name, a);
        addRoom(*mesh, {}, b - a);
        // The polygons came after the mesh was added, so what it had worked out from its shape
        // before has to be dropped.
        mesh->invalidateObject(true);
        return mesh;
    }
    // The wall of one room that looks along x, and the facing one of the next, become an exit.
    void join(KV_LevelEntityMesh* left, KV_LevelEntityMesh* right) {
        // This relies on the order in which addRoom() makes the walls, and on the two boxes
        // touching along x.
        KV_Polygon* const sides[] = {&left->m_polygons[3], &right->m_polygons[2]};
        for (int i = 0; i < 2; ++i) {
            sides[i]->m_type = KV_Polygon::PT_EXIT;
            // Crosswise: the first side leads to the second and the second to the first.
            sides[i]->m_pExitDestination = sides[1 - i];
            // Each portal hangs below the room whose wall it stands for, which is where the tests
            // look it up by name.
            add<KV_LevelEntityPortal>(i ? right : left, i ? "ToLeft" : "ToRight")->setPortalPolygon(sides[i]);
        }
    }
    void tell(KV_LevelEntity* from, KV_LevelEntity* to) {
        from->createFSM();
        E_FSM::Message message;
        message.m_text = "Go();";
        message.m_pTarget = to;
        from->accessFSM()->createMessageHandler("Event")->sendAfter.push_back(message);
    }
    void select(std::initializer_list<KV_LevelEntity*> entities) {
        // Replaces the selection. The last one added comes to stand in front.
        document.accessSelection()->clear();
        for (KV_LevelEntity* entity : entities) document.accessSelection()->add(entity);
    }
    void clearLevel() { // but for the player
        // The steps and the selection go first, as they may refer to entities that are deleted
        // below.
        document.getUndoStack()->clear();
        document.accessSelection()->clear();
        KV_LevelEntity* const level = document.accessLevel();
        // A copy of the list, because remove() changes the children while the loop runs.
        for (KV_LevelEntity* entity : std::vector(level->getChildren().begin(), level->getChildren().end())) {
            if (entity->getEntityId() == KV_TYPE_PLAYER) continue;
            level->remove(entity);
            R_delete(entity);
        }
    }
    void undo() {
        // The step leaves the stack, so another call takes back the one before it.
        document.getUndoStack()->popLast()->undo();
        document.endStep(true);
    }
    LevelState level() { return stateOf(document); }

private:
    // Members are initialised in the order of their declaration, so the edits are registered
    // before the document is constructed. The comma makes a value for the flag out of the call.
    const bool m_contributed = (KV_addEdits(KV_Contributions::instance()), true); // before the document

protected:
    struct OwnDocument : MFC_KavroDoc {
        // MFC deletes a document when it closes unless this is off. Here it is a member of the
        // test, which closes it in its destructor, and so must not be deleted on its own.
        OwnDocument() { m_bAutoDelete = FALSE; }
    } document;
};
