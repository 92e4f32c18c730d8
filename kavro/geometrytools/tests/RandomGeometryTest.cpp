/*
 * Runs long random sequences of geometry commands on a small random level and checks it after each
 * one. runAny picks a mesh, a polygon and a command; the main loop then compares faults, the
 * places of waypoints and the undo stack with what they were. Each command that leaves a step has
 * the level's former state stored beside it, and now and then several steps are undone and
 * compared with those states. A command that leaves no step must not have changed the level.
 */
#include "kavro/edits/ApplyTextureUndo.h"
#include "kavro/edits/ExitUndo.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/edits/MeshRepair.h"
#include "kavro/geometrytools/BooleanOperation.h"
#include "kavro/geometrytools/ExitCut.h"
#include "kavro/geometrytools/MeshCommands.h"
#include "kavro/geometrytools/MeshJoin.h"
#include "kavro/geometrytools/MeshRim.h"
#include "kavro/geometrytools/MeshSeparation.h"
#include "kavro/geometrytools/PolygonDeletion.h"
#include "kavro/geometrytools/PolygonDrawing.h"
#include "kavro/geometrytools/PolygonPlane.h"
#include "kavro/geometrytools/SplitObjectCommand.h"
#include "kavro/geometrytools/tests/Exits.h"
#include "kavro/geometrytools/tests/Soundness.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "testkit/Random.h"

#include <set>

namespace {

// Whatever is done to whatever meshes, they stay sound, and undo brings back what was there.
class RandomGeometryTest : public ExitTest {
protected:
    int upTo(int count) { return random.upTo(count); }
    // The list must not be empty, since the result of upTo serves as an index and has to stay
    // below the size.
    template <class T> T any(const std::vector<T>& all) { return all[std::size_t(upTo(int(all.size())))]; }

    std::vector<KV_LevelEntityMesh*> meshes() {
        std::vector<KV_LevelEntityMesh*> all;
        document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
            if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity)) all.push_back(mesh);
        });
        return all;
    }
    // The pointer leads into the mesh's own list of polygons, so it should not be used after a
    // command has changed that list.
    KV_Polygon* anyPolygon(KV_LevelEntityMesh& mesh) {
        return &mesh.m_polygons[upTo(mesh.m_polygons.size())];
    }

    // A material that seems unused can be deleted, and one that seems used cannot.
    std::string faults() {
        // Counts the polygons that really have the material and compares that with its own use
        // count. A difference adds text such as "12 uses count as 11"; an empty string means that
        // nothing is wrong.
        int uses = 0;
        for (KV_LevelEntityMesh* mesh : meshes())
            for (const KV_Polygon& polygon : mesh->m_polygons) uses += polygon.getMaterial() == paint;
        return faultsOf(document) + (uses == paint->getUseCount() ? ""
                                                                  : std::to_string(uses) + " uses count as " +
                                                                        std::to_string(paint->getUseCount()));
    }

    // Whatever becomes of the meshes, what stands beside or in them stays where it is.
    std::multiset<std::string> placesOfThings() {
        // A multiset, since several waypoints may stand in one spot. The small shift before
        // rounding keeps a coordinate of almost zero from being written as 0.00 one time and -0.00
        // another.
        std::multiset<std::string> places;
        document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
            if (entity->getEntityId() == KV_TYPE_WAYPOINT)
                places.insert(
                    (entity->getWorldPosition() + Vector(0.001, 0.001, 0.001)).toString("%.2f").GetString());
        });
        return places;
    }

    void makeLevel() {
        clearLevel();
        KV_MaterialController& materials = *document.getMaterialController();
        (void)materials.getDefaultCategory();
        materials.selectMaterial(paint = materials.getDefaultMaterial());
        std::vector<KV_LevelEntityMesh*> rooms;
        // The rooms stand in a row along x, from 0 to 4, 4 to 8 and 8 to 12, so neighbours share a
        // wall that can become a portal.
        for (int i = 0; i < 3; ++i)
            rooms.push_back(
                addBox(document.accessLevel(), "Room", Vector(4 * i, 0, 0), Vector(4 * i + 4, 4, 4)));
        for (std::size_t i : {1u, 0u}) // a wall in halves goes behind the others: the next one is before it
            upTo(2) ? join(rooms[i], rooms[i + 1]) : void(joinInHalves(rooms[i], rooms[i + 1]));
        // The boxes lie on whole numbers, so they often touch, overlap or share planes with each
        // other and the rooms. The parent may be a room or an earlier box. About one in four is
        // dynamic and one in four a trigger, and a box can be both.
        for (int i = 0; i < 5; ++i) {
            const Vector at(upTo(8), upTo(3), upTo(3));
            KV_LevelEntityMesh* const box =
                addBox(any(meshes()), "Box", at, at + Vector(1 + upTo(2), 1 + upTo(2), 1));
            if (upTo(4) == 0) box->makeDynamic(false);
            if (upTo(4) == 0) box->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
            add<KV_LevelEntityWaypoint>(box, "Thing", at);
        }
        for (KV_LevelEntityMesh* mesh : meshes()) {
            if (upTo(2)) mesh->texturize(paint, false);
            // Lamps, groups and levers refer to a polygon or a mesh, so that commands which
            // replace these have references to keep right.
            add<KV_LevelEntityRadiosityLight>(mesh, "Lamp")->setRadiosityPolygon(&mesh->m_polygons[upTo(2)]);
            auto* const group = add<KV_LevelEntityPolygonGroup>(mesh, "Group");
            // The same polygon may be drawn more than once.
            for (int polygon = 0; polygon < 3; ++polygon) group->addPolygon(anyPolygon(*mesh));
            tell(add<KV_LevelEntityWaypoint>(document.accessLevel(), "Lever"), mesh);
        }
    }

    // Through a box from wall to wall; other meshes mostly refuse it.
    void cutPortal(KV_LevelEntityMesh& mesh) {
        if (mesh.isDynamic() || mesh.isTrigger()) return;
        // The opening lies across one axis and spans the other two in cyclic order: axis 2 gives x
        // = 0 and y = 1.
        const int axis = upTo(3), x = (axis + 1) % 3, y = (axis + 2) % 3;
        const M_Vector3d low = mesh.getObjectBBoxMin(), high = mesh.getObjectBBoxMax();
        if (high[x] - low[x] < 0.01 || high[y] - low[y] < 0.01) return;
        // Each corner starts at a quarter, half or three quarters of the way through the box; the
        // loop then overwrites the other two coordinates.
        std::vector<Vector> outline(4, low + (high - low) * (upTo(3) + 1) / 4);
        for (const int corner : {0, 1, 2, 3}) {
            // Corners 0 to 3 become low-low, high-low, high-high and low-high, which goes once
            // around the rectangle instead of crossing it.
            outline[std::size_t(corner)][x] = (corner + 1) / 2 % 2 ? high[x] : low[x];
            outline[std::size_t(corner)][y] = corner / 2 ? high[y] : low[y];
        }
        M_Matrix3d basis({}, {}, {});
        // The rows are the plane's axes, the third its normal. They are turned into the world
        // because the outline is in the mesh's space and the grid is not.
        basis[0][x] = basis[1][y] = basis[2][axis] = 1;
        KV_Grid& grid = *document.getGrid();
        *static_cast<M_PlanarSpace3d*>(&grid) = {basis * mesh.getWorldRotation(),
                                                 mesh.worldTransform(outline[0])};
        outline = bringExitOntoCut(mesh, outline, grid);
        std::vector<KV_Polygon*> crossed;
        // The call also fills in the crossed polygons that the cut needs, so it has to come first.
        if (findExitObstacle(mesh, outline, crossed)) return;
        cutExit(document, mesh, outline, crossed, upTo(2), upTo(2) ? std::optional(0.0005f) : std::nullopt);
    }

    void draw() {
        KV_Grid& grid = *document.getGrid();
        // Earlier commands leave the grid wherever they needed it, so it is put back before being
        // turned.
        grid.reset();
        grid.rotateAroundX(90 * upTo(4));
        grid.origin = Vector(upTo(8), upTo(3), upTo(3));
        KV_PolygonDrawing drawing(document);
        // Only accepted corners are noted. The text stays until the next drawing, so a later
        // failure message still shows the last outline.
        outline.clear();
        // Four to eight corners are tried on a lattice of five by five points, so repeated corners
        // and crossing sides come up often.
        for (int i = 3 + upTo(5); i >= 0; --i) {
            const int u = upTo(5), v = upTo(5);
            if (drawing.addCorner(grid.unproject(M_Vector2d(u, v))))
                outline += " " + std::to_string(u) + "," + std::to_string(v);
        }
        // An outline that cannot close is simply dropped, which must leave the level as it was.
        // One drawing in three is flat.
        if (drawing.canClose()) drawing.finish(upTo(3) == 0, &label);
    }

    // Splits a wall along a line, so that there is something to join. Leaves no step.
    void splitWall(KV_Polygon* polygon) {
        if (polygon->isExitPolygon() || polygon->m_pVirtualNode || !polygon->m_groups.empty()) return;
        KV_Mesh& mesh = *polygon->accessParent();
        const KV_Edge& edge = polygon->m_edges.front();
        std::vector<KV_Polygon*> front, back;
        // The cutting plane stands across the first edge at its midpoint. The halves take the
        // wall's place, so the old polygon is deleted, but only after it has been split.
        polygon->split({edge.dir().normalizeSafe(), (edge.getLocal(0) + edge.getLocal(1)) / 2}, &mesh, &front,
                       &back, true);
        mesh.deletePolygon(polygon);
    }

    // Along an axis or askew. Open or not, a mesh does not grow by it.
    void splitObject(KV_LevelEntityMesh& mesh) {
        const M_Vector3d low = mesh.getBBoxMin(), high = mesh.getBBoxMax();
        const std::vector<KV_LevelEntityMesh*> before = meshes();
        KV_Grid& grid = *document.getGrid();
        grid.reset();
        // Half of the cuts stand at right angles, the others at a multiple of 10 degrees up to
        // 350.
        grid.rotateAroundX(upTo(2) ? 90 * upTo(4) : 10 * upTo(36));
        // The origin moves in eighths from one end of the bounds to the other, both included, so a
        // plane may also just touch the mesh.
        for (int axis = 0; axis < 3; ++axis) grid.origin[axis] = low[axis] + (high - low)[axis] * upTo(9) / 8;
        if (!splitMesh(&mesh, &label)) return;
        for (KV_LevelEntityMesh* half : meshes()) {
            // Meshes that were there before the split are passed over; what remains are the new
            // halves.
            if (std::find(before.begin(), before.end(), half) != before.end()) continue;
            for (int axis = 0; axis < 3; ++axis)
                if (half->getBBoxMin()[axis] < low[axis] - 0.001 ||
                    half->getBBoxMax()[axis] > high[axis] + 0.001)
                    ADD_FAILURE() << "a half is larger than the whole";
        }
    }

    void turnInsideOut(KV_LevelEntityMesh& mesh) {
        // Turning the faces twice restores them, so undoing is the same call again, after which
        // the step destroys itself. It keeps a reference to the mesh, so later steps that removed
        // or replaced the mesh have to be undone first.
        struct Undo : KV_UndoOperation {
            Undo(KV_Command* command, KV_Mesh& turned) : KV_UndoOperation(command), mesh(turned) {}
            void undo() override {
                mesh.flipFaces();
                destroy();
            }
            KV_Mesh& mesh;
        };
        if (mesh.hasExits()) return;
        document.getUndoStack()->push(R_new<Undo>(&label, mesh));
        mesh.flipFaces();
    }

    void paintAll(KV_LevelEntityMesh& mesh) {
        if (mesh.isTrigger()) return;
        auto* const undo = R_new<KV_ApplyTextureUndo>(true);
        undo->command = &label;
        document.getUndoStack()->push(undo);
        int position = 0;
        for (const KV_Polygon& polygon : mesh.m_polygons) {
            // Each polygon is recorded while it still has its old material; texturize follows
            // after the loop. Exit polygons are left out but still counted, because the position
            // is an index into the whole list.
            if (!polygon.isExitPolygon()) undo->recordPolygon(&mesh, position, paint);
            ++position;
        }
        mesh.texturize(paint, true);
    }

    void runAny() {
        KV_LevelEntityMesh& mesh = *any(meshes());
        KV_Polygon* const polygon = anyPolygon(mesh);
        // Joining meshes, separating and joining polygons have two numbers each and so come up
        // twice as often as the rest.
        switch (upTo(17)) {
        case 0:
            last = "draw";
            return draw();
        case 1:
            last = "delete";
            // A portal's polygon is removed by way of the exit, not like an ordinary wall.
            if (polygon->isExitPolygon()) return removeExitWithUndo(polygon, &label);
            return deletePolygons(mesh, {polygon}, &label);
        case 2:
            last = "delete others";
            // One time in four, this leaves the mesh with nothing but the chosen polygon.
            if (!mesh.hasExits() && upTo(4) == 0) {
                std::unordered_set<const KV_Polygon*> others;
                for (const KV_Polygon& other : mesh.m_polygons)
                    if (&other != polygon) others.insert(&other);
                if (!others.empty()) deletePolygons(mesh, others, &label);
            }
            return;
        case 3:
        case 4:
            last = "join meshes";
            // Two meshes are joined only if both face outwards or both inwards; a mesh is not
            // joined with itself.
            if (KV_LevelEntityMesh* const other = any(meshes());
                other != &mesh && KV_looksOutwards(*other) == KV_looksOutwards(mesh))
                joinMeshes(&mesh, other, &label);
            return;
        case 5:
        case 6:
            last = "separate";
            for (KV_LevelEntityMesh* other : meshes())
                if (other->m_polygons.size() > 10 && !other->m_polygons.front().isExitPolygon() &&
                    separateMesh(&other->m_polygons.front(), &label))
                    return;
            return;
        case 7:
        case 8:
            last = "join polygons";
            for (KV_Polygon& other : mesh.m_polygons) {
                M_Vector3d a, b;
                if (&other != polygon && polygon->coplanar(&other) &&
                    polygon->findCommonEdgeSegment(&other, a, b)) {
                    // Joining changes the list that this loop runs over, so it must return at
                    // once.
                    joinPolygons(polygon, &other, &label);
                    return;
                }
            }
            return;
        case 9:
            last = "rotate";
            changeMeshWithUndo(mesh, &label, [&] {
                const KV_Edge& edge = polygon->m_edges[std::size_t(upTo(int(polygon->m_edges.size())))];
                // The angle is one of -0.4, -0.2, 0, 0.2 and 0.4, so a rotation by nothing is
                // tried as well.
                return rotatePolygon(*polygon, {edge.getLocal(0), edge.getLocal(1)}, 0.2 * (upTo(5) - 2));
            });
            return;
        case 10:
            last = "fix";
            return fixMeshGeometry(&mesh, 0.0005f);
        case 11:
            last = "split object";
            return splitObject(mesh);
        case 12:
            last = "combine";
            // The second mesh may be the same as the first, and the operation has to cope with
            // that too.
            performBoolean(mesh, *any(meshes()), KV_BooleanKind(upTo(3)), &label);
            return;
        case 13:
            last = "portal";
            return cutPortal(mesh);
        case 14:
            last = "turn inside out";
            return turnInsideOut(mesh);
        case 15:
            last = "paint";
            return paintAll(mesh);
        default:
            last = "move";
            // The distance runs from -1 to 1 in steps of a half, zero included. On a grid of whole
            // numbers, faces often land exactly on others.
            changeMeshWithUndo(mesh, &label, [&] { return movePolygon(*polygon, 0.5 * (upTo(5) - 2)); });
        }
    }

    testkit::Random random;
    KV_FixCommand label;
    KV_Material* paint = nullptr;
    std::string last, outline;
};

TEST_F(RandomGeometryTest, UndoBringsEverythingBack) {
    const testkit::Messages yes;    // where a question has a default
    // States and names have one entry for each step on the undo stack, newest last, and must grow
    // and shrink with it.
    std::vector<LevelState> states; // before each step that can be undone
    std::vector<std::string> names;
    const int count = testkit::Random::commands(1000);
    for (int i = 0; i < count; ++i) {
        // A new level every 50 commands keeps the meshes from degenerating. The stored states
        // belong to the old level and are dropped with it.
        if (i % 50 == 0) {
            states.clear();
            names.clear();
            makeLevel();
            for (KV_LevelEntityMesh* mesh : meshes())
                for (int splits = upTo(3); splits > 0; --splits) splitWall(anyPolygon(*mesh));
            ASSERT_EQ(faults(), "");
        }
        const LevelState before = level();
        const KV_UndoOperation* const newest = document.getUndoStack()->getLast();
        // The number is copied before the command runs, as the step may not be there to ask
        // afterwards. Zero stands for an empty stack.
        const std::uint64_t newestNumber = newest ? newest->number : 0;
        const std::multiset<std::string> places = placesOfThings();
        runAny();
        ASSERT_EQ(placesOfThings(), places) << "command " << i << ", " << last;
        ASSERT_EQ(faults(), "") << "command " << i << ", " << last << outline;
        // A macro left open would swallow the steps of later commands.
        ASSERT_EQ(document.getUndoStack()->getMacroDepth(), 0);
        const KV_UndoOperation* const now = document.getUndoStack()->getLast();
        if ((now ? now->number : 0) != newestNumber) {
            states.push_back(before);
            names.push_back(last);
        } else {
            // A command that was refused or had nothing to do lands here, and must not have
            // touched the level.
            ASSERT_EQ(differences(level(), before), "") << last << " left no step";
        }
        if (upTo(8)) continue;
        // Reached after about one command in eight. It undoes one to ten steps, fewer if the stack
        // runs out, and compares each with the state stored before that command.
        for (int undos = upTo(10); undos >= 0 && !document.getUndoStack()->isEmpty(); --undos) {
            undo();
            ASSERT_EQ(differences(level(), states.back()), "") << "command " << i << ", " << names.back();
            ASSERT_EQ(faults(), "") << "command " << i << ", undo of " << names.back();
            states.pop_back();
            names.pop_back();
        }
    }
}

} // namespace
