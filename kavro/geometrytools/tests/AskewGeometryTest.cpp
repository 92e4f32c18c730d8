/*
 * Builds random halls, puts them through random cuts, repairs, turns and moves, and then tries to
 * part them with an exit along an upright grid. Faults are gathered after each edit, and in the
 * end the undo stack is emptied and the level compared with its state before the first edit. The
 * choices come from one shared generator. The grid has to be placed before the outline is taken,
 * since the outline is where the grid's plane crosses the mesh.
 */
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/MeshRepair.h"
#include "kavro/geometrytools/ExitCut.h"
#include "kavro/geometrytools/MeshCommands.h"
#include "kavro/geometrytools/MeshRim.h"
#include "kavro/geometrytools/PolygonCut.h"
#include "kavro/geometrytools/PolygonPlane.h"
#include "kavro/geometrytools/tests/Soundness.h"
#include "kavro/rendering/Grid.h"
#include "testkit/Random.h"

#include <numbers>

namespace {

// Halls that stand askew, or beside the grid, with sloping ceilings and walls that are cut from corner to
// corner.
class AskewGeometryTest : public LevelTest {
protected:
    // Steps + 1 lets both ends come up: a draw of 500000 turns between(15, 75) into 45.
    double between(double low, double high) {
        constexpr int Steps = 1000000;
        return low + (high - low) * random.upTo(Steps + 1) / Steps;
    }
    KV_Polygon& anyWall(KV_Mesh& mesh) { return mesh.m_polygons[random.upTo(mesh.m_polygons.size())]; }

    // The corners lie about 4 from the middle, and the slopes take less than 3 from the height of
    // 6, so the ceiling stays clear of the floor.
    KV_LevelEntityMesh* makeHall() {
        const double turn = random.upTo(2) * between(15, 75) * std::numbers::pi / 180;
        const double slopeX = random.upTo(2) * between(-0.5, 0.5),
                     slopeZ = random.upTo(2) * between(-0.5, 0.5);
        const bool isRound = random.upTo(2);
        const int corners = 4 + random.upTo(4);
        std::vector<Vector> floor, ceiling;
        for (int i = 0; i < corners; ++i) {
            // Each corner keeps to the first 0.6 of its own sector, so the order round the hall
            // holds and neighbours cannot meet. With four corners the first lies between 0 and 54
            // degrees, the second between 90 and 144.
            const double angle = (i + between(0, 0.6)) * 2 * std::numbers::pi / corners;
            double x = 4 * std::cos(angle), z = -4 * std::sin(angle);
            if (isRound) {
                x = M_roundToStep(x, 0.25);
                z = M_roundToStep(z, 0.25);
            }
            floor.push_back(
                {x * std::cos(turn) - z * std::sin(turn), 0, x * std::sin(turn) + z * std::cos(turn)});
            ceiling.push_back(floor.back() + Vector(0, 6 + slopeX * x + slopeZ * z, 0));
        }
        auto* const hall = add<KV_LevelEntityMesh>(document.accessLevel(), "Hall");
        for (std::size_t i = 0; i < floor.size(); ++i) {
            const std::size_t next = (i + 1) % floor.size();
            hall->addFace({floor[i], ceiling[i], ceiling[next], floor[next]});
        }
        hall->addFace(floor);
        // Listed backwards, so that the ceiling passes along each shared side in the opposite
        // direction to the wall, as the floor does.
        hall->addFace({ceiling.rbegin(), ceiling.rend()});
        hall->invalidateObject(true);
        return hall;
    }

    // From one corner to another, to the middle of a side, or straight on from somewhere.
    void cutWall(KV_LevelEntityMesh& mesh) {
        KV_Polygon& wall = anyWall(mesh);
        const KV_Edge &side = random.anyOf(wall.m_edges), &other = random.anyOf(wall.m_edges);
        const Vector from = side.getLocal(0) + side.dir() * (random.upTo(4) / 4.0);
        const Vector along =
            random.upTo(3) ? other.getLocal(0) + other.dir() * (random.upTo(2) / 2.0) - from : other.dir();
        // The normal of a plane that stands upright on the wall and holds the line. If start and
        // goal are the same point it has no length, and the cut is dropped before an undo step is
        // opened.
        const Vector across = along ^ wall.m_normal;
        if (across.length() < 0.1) return;
        cutWall(mesh, wall, {Vector(across).normalize(), from});
    }
    void cutWall(KV_LevelEntityMesh& mesh, KV_Polygon& wall, const M_Plane3d& plane) {
        const KV_UndoScope step(document.getUndoStack(), &label);
        document.getUndoStack()->push(createMeshChangeUndo(&mesh));
        // Both records are filled while cutPolygon runs, so they must exist before it and are
        // pushed after it. The mesh's own record is pushed ahead of the cut.
        KV_CreateEntityUndo* const made = createCreateEntityUndo();
        KV_DeleteEntitySelectionUndo* const removed = createDeleteEntitySelectionUndo();
        cutPolygon(&wall, plane, *made, *removed);
        mesh.invalidateObject(true);
        document.getUndoStack()->push(made);
        document.getUndoStack()->push(removed);
    }

    void edit(KV_LevelEntityMesh& mesh) {
        KV_Polygon& wall = anyWall(mesh);
        switch (random.upTo(8)) {
        case 0:
        case 1:
        case 2:
            last = "cut";
            return cutWall(mesh);
        case 3:
            last = "fix";
            return fixMeshGeometry(&mesh, 0.0005f);
        case 4: {
            last = "turn";
            const KV_Edge& edge = random.anyOf(wall.m_edges);
            const Vector axis[] = {edge.getLocal(0), edge.getLocal(1)};
            changeMeshWithUndo(mesh, &label,
                               [&] { return rotatePolygon(wall, axis, 0.1 * (random.upTo(9) - 4)); });
            return;
        }
        default:
            last = "move";
            changeMeshWithUndo(mesh, &label, [&] { return movePolygon(wall, 0.25 * (random.upTo(9) - 4)); });
        }
    }

    // Where an upright grid cuts the whole mesh.
    std::vector<Vector> outlineOf(const KV_Mesh& mesh) {
        const KV_Grid& grid = *document.getGrid();
        std::vector<Vector> outline;
        Vector middle;
        for (const KV_Polygon& polygon : mesh.m_polygons)
            for (const KV_Edge& edge : polygon.m_edges) {
                const Vector a = edge.getWorld(0), b = edge.getWorld(1);
                const double from = grid.normal.dot(a - grid.origin), to = grid.normal.dot(b - grid.origin);
                // With distances of 1 and -3 the point lies a quarter of the way along. If both
                // are equal the division yields no usable number, but then the signs agree too and
                // the point is dropped below.
                const Vector at = a + (b - a) * (from / (from - to));
                // Two faces share an edge, and edges meet in corners, so the same point turns up
                // repeatedly; within a thousandth it counts once.
                if ((from < 0) == (to < 0) || std::ranges::any_of(outline, [&](const Vector& known) {
                        return (known - at).length() < 0.001;
                    }))
                    continue;
                outline.push_back(at);
                middle += at;
            }
        middle /= static_cast<double>(outline.size());
        // The points were found face by face. Sorting them by their angle about the mean, in the
        // grid's own axes, makes a loop of them.
        std::ranges::sort(outline, {}, [&](const Vector& at) {
            return std::atan2((at - middle).dot(grid.basis[1]), (at - middle).dot(grid.basis[0]));
        });
        for (Vector& corner : outline) corner = mesh.worldToObject(corner);
        return outline;
    }
    // False when the hall has become too crooked for one opening.
    bool part(KV_LevelEntityMesh& hall) {
        KV_Grid& grid = *document.getGrid();
        grid.reset();
        grid.rotateAroundX(90);
        grid.rotateAroundY(90 * random.upTo(2) + random.upTo(2) * between(-0.3, 0.3));
        grid.origin = Vector(random.upTo(5) - 2, 0, random.upTo(5) - 2) / 2;
        if (random.upTo(2)) grid.origin += Vector(between(-0.001, 0.001), 0, between(-0.001, 0.001));
        if (random.upTo(2)) // with the same grid, which the exit may leave for round numbers
            cutWall(hall, anyWall(hall),
                    {hall.vectorWorldToObject(grid.normal), hall.worldToObject(grid.origin)});
        const std::vector<Vector> outline = bringExitOntoCut(hall, outlineOf(hall), grid);
        std::vector<KV_Polygon*> crossed;
        // A refusal can come after the cut above has been made; the undo loop of the test takes
        // that back too.
        if (outline.size() < 3 || findExitObstacle(hall, outline, crossed)) return false;
        cutExit(document, hall, outline, crossed, random.upTo(2), std::nullopt);
        return true;
    }

    std::string faults() {
        std::string all = faultsOf(document);
        for (KV_LevelEntity* child : document.accessLevel()->getChildren())
            if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(child); mesh && KV_gapes(*mesh))
                all += std::string(mesh->getName()) + " gapes";
        return all;
    }
    int rooms() {
        return static_cast<int>(std::ranges::count_if(document.accessLevel()->getChildren(), [](auto* child) {
            return child->getEntityId() == KV_TYPE_MESH;
        }));
    }

    testkit::Random random;
    KV_FixCommand label;
    std::string last;
};

TEST_F(AskewGeometryTest, HallsStayWholeUntilAPortalPartsThem) {
    const int count = testkit::Random::commands(100);
    int parted = 0;
    for (int number = 0; number < count; ++number) {
        SCOPED_TRACE(number);
        clearLevel();
        KV_LevelEntityMesh& hall = *makeHall();
        // Taken once the hall stands, so making the hall must leave nothing on the undo stack.
        const LevelState before = level();
        for (int edits = random.upTo(9); edits > 0; --edits) {
            edit(hall);
            ASSERT_EQ(faults(), "") << last;
        }
        if (part(hall)) {
            ++parted;
            EXPECT_EQ(rooms(), 2);
            ASSERT_EQ(faults(), "");
        }
        while (!document.getUndoStack()->isEmpty()) undo();
        ASSERT_EQ(differences(level(), before), "");
    }
    // Guards against halls that are mostly turned away: of 100, at least 51 must have been parted.
    EXPECT_GT(parted, count / 2);
}

} // namespace
