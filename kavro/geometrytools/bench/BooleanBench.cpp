/*
 * Times the editor's boolean operations and its mesh split against CGAL on generated spheres and
 * tiled rooms. A shape starts as plain corners and faces, from which both an editor mesh and a
 * CGAL mesh are built. The comparison then alternates between the two sides, undoing the editor's
 * result after each successful round so that the next one meets the same meshes. All benchmarks
 * share one document that lives as long as the process, and a comparison that runs to its end
 * empties it.
 */
#include "kavro/edits/Edits.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/geometrytools/BooleanOperation.h"
#include "kavro/geometrytools/SplitObjectCommand.h"
#include "kavro/rendering/Grid.h"
#include "platform/services/FreedMemory.h"
#include "platform/windows/Session.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/Messages.h"

#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <CGAL/Polygon_mesh_processing/clip.h>
#include <CGAL/Polygon_mesh_processing/corefinement.h>
#include <CGAL/Polygon_mesh_processing/triangulate_faces.h>
#include <CGAL/Surface_mesh.h>
#include <benchmark/benchmark.h>
#include <time.h>

#include <cmath>
#include <functional>
#include <numbers>

// The boolean operation of the editor, with all of its undo records, beside the corefinement of CGAL, which
// combines bare triangles. Both work on the same solids in turns; "ratio" is that of the median times.

namespace {

using Kernel = CGAL::Exact_predicates_inexact_constructions_kernel;
using Reference = CGAL::Surface_mesh<Kernel::Point_3>;
using Vector = M_Vector3d;
namespace PMP = CGAL::Polygon_mesh_processing;

// Corners, and faces that look inwards.
struct Solid {
    std::vector<Vector> corners;
    // Indices into corners, in order around the face.
    std::vector<std::vector<int>> faces;
};

// Makes 4 * rings * (rings - 1) triangles, somewhat fewer than asked for: 100 gives 5 rings and 10
// slices, so 80 triangles; 10000 gives 50 rings and 9800 triangles. At least 3 rings are kept, so
// that there is a belt between the two caps.
Solid makeSphere(int faces, const Vector& centre) {
    const int rings = std::max(3, int(std::sqrt(faces / 4.0))), slices = 2 * rings;
    Solid sphere;
    for (int ring = 1; ring < rings; ++ring)
        for (int slice = 0; slice < slices; ++slice) {
            const double down = std::numbers::pi * ring / rings,
                         around = 2 * std::numbers::pi * slice / slices;
            sphere.corners.push_back(centre + Vector(std::sin(down) * std::cos(around), std::cos(down),
                                                     std::sin(down) * std::sin(around)) *
                                                  4);
        }
    // The poles follow the circles and are stored once each, as all slices meet there. With 5
    // rings and 10 slices the circles take 0 to 39, top is 40 and bottom 41.
    const int top = int(sphere.corners.size()), bottom = top + 1;
    sphere.corners.push_back(centre + Vector(0, 4, 0));
    sphere.corners.push_back(centre - Vector(0, 4, 0));
    for (int slice = 0; slice < slices; ++slice) {
        // The last slice wraps round to the first, which closes the seam with shared corners. last
        // is where the lowest circle starts.
        const int next = (slice + 1) % slices, last = (rings - 2) * slices;
        sphere.faces.push_back({top, slice, next});
        sphere.faces.push_back({bottom, last + next, last + slice});
        for (int ring = 0; ring + 2 < rings; ++ring) {
            const int a = ring * slices;
            sphere.faces.push_back({a + slice, a + slices + slice, a + slices + next});
            sphere.faces.push_back({a + slice, a + slices + next, a + next});
        }
    }
    return sphere;
}

// A cube whose walls are tiled.
Solid makeRoom(int faces) {
    // Rounded down: 10000 gives 40 tiles along an edge, so 6 * 1600 = 9600 faces on a cube with
    // sides of 20.
    const int tiles = int(std::sqrt(faces / 6.0));
    Solid room;
    std::map<std::array<int, 3>, int> known;
    const auto corner = [&](std::array<int, 3> at) {
        // Whole-number keys match exactly, so tiles and walls that meet share a corner and the
        // room is closed.
        const auto [place, isNew] = known.emplace(at, int(room.corners.size()));
        if (isNew) room.corners.push_back(Vector(at[0], at[1], at[2]) / 2);
        return place->second;
    };
    for (int axis = 0; axis < 3; ++axis)
        for (const int end : {0, tiles})
            for (int u = 0; u < tiles; ++u)
                for (int v = 0; v < tiles; ++v) {
                    const auto at = [&](int du, int dv) {
                        std::array<int, 3> place;
                        place[axis] = end;
                        place[(axis + 1) % 3] = u + du;
                        place[(axis + 2) % 3] = v + dv;
                        return corner(place);
                    };
                    // This order turns from v to u, so the normal points down the axis, which is
                    // inwards on the far wall. The near wall needs the reverse. Taking u and v
                    // from the next two axes in turn makes this hold for all three.
                    std::vector<int> face{at(0, 0), at(0, 1), at(1, 1), at(1, 0)};
                    if (!end) std::reverse(face.begin(), face.end());
                    room.faces.push_back(face);
                }
    return room;
}

Reference makeReference(const Solid& solid) {
    Reference mesh;
    std::vector<Reference::Vertex_index> corners;
    for (const Vector& at : solid.corners) corners.push_back(mesh.add_vertex({at.x, at.y, at.z}));
    for (const std::vector<int>& face : solid.faces) {
        std::vector<Reference::Vertex_index> ring;
        for (const int corner : face) ring.push_back(corners[std::size_t(corner)]);
        mesh.add_face(ring);
    }
    PMP::triangulate_faces(mesh);
    // The orientation test needs a closed mesh of triangles, hence the triangulation first. The
    // solids look inwards, while CGAL expects a volume's faces to look outwards.
    if (!PMP::is_outward_oriented(mesh)) PMP::reverse_face_orientations(mesh);
    return mesh;
}

struct Level : MFC_KavroDoc {
    Level() {
        // Keeps MFC from deleting the document when its last view closes.
        m_bAutoDelete = FALSE;
        OnNewDocument();
    }
    KV_LevelEntityMesh* add(const Solid& solid) {
        auto* const mesh = static_cast<KV_LevelEntityMesh*>(accessLevel()->getNewMesh());
        // All corners go in first and in order, because the edges below refer to them by index.
        for (const Vector& corner : solid.corners) mesh->addVertex(corner);
        KV_LevelEntityMesh shape; // of faces that share no vertices
        for (const std::vector<int>& face : solid.faces) {
            std::vector<Vector> ring;
            for (const int corner : face) ring.push_back(solid.corners[std::size_t(corner)]);
            shape.m_vertices.clear();
            KV_Polygon* const polygon = mesh->addPolygon();
            const KV_Polygon* const model = shape.addFace(ring);
            // The scratch face supplies the properties, so they have to be copied before its
            // polygons are cleared.
            polygon->copyPropertiesLocal(model);
            for (std::size_t i = 0; i < face.size(); ++i)
                polygon->addEdge(face[i], face[(i + 1) % face.size()], false);
            polygon->triangulize(true);
            shape.m_polygons.clear();
        }
        return mesh;
    }
    // The next benchmark begins with an empty level.
    void clear() {
        // Undo records and the selection can refer to the meshes deleted below, so they go first.
        getUndoStack()->clear();
        accessSelection()->clear();
        const auto& children = accessLevel()->getTopLevelChildren();
        // Walks over a copy of the list, since removing an entity changes the original.
        for (KV_LevelEntity* entity : std::vector(children.begin(), children.end()))
            if (entity->getEntityId() == KV_TYPE_MESH) {
                accessLevel()->remove(entity);
                R_delete(entity);
            }
    }
};

// The session and the edits are set up once, before the document is created. The arguments are
// static because the session outlives this call.
Level& level() {
    static int argc = 1;
    static char name[] = "bench", *argv[] = {name, nullptr};
    static const bool started = [] {
        platform::keepFreedMemory(); // like the editor
        ::setenv("QT_QPA_PLATFORM", "offscreen", 0);
        new WindowSession(argc, argv); // it ends with the process, like the level
        KV_addEdits(KV_Contributions::instance());
        return true;
    }();
    (void)started;
    static Level& level = *new Level;
    return level;
}

// Of the processor, which both sides use in this thread alone: whatever else the machine does counts for
// neither.
double seconds(const std::function<void()>& act) {
    const auto now = [] {
        timespec time;
        ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
    };
    const double start = now();
    act();
    return now() - start;
}

// Sorts the caller's list in place. An even count gives the upper of the two middle values: 1, 2,
// 3, 4 gives 3.
double median(std::vector<double>& times) {
    std::sort(times.begin(), times.end());
    return times.empty() ? 0 : times[times.size() / 2];
}

void compare(benchmark::State& state, const std::function<bool()>& ours,
             const std::function<void()>& theirs) {
    const testkit::Messages messages;
    std::vector<double> own, other;
    for (auto _ : state) {
        bool done = false;
        own.push_back(seconds([&] { done = ours(); }));
        state.SetIterationTime(own.back());
        // A message counts as a failure even when the operation reports success.
        if (!done || !messages.texts.empty())
            return state.SkipWithError(messages.texts.empty() ? "the operation has failed"
                                                              : messages.texts.front().c_str());
        // Not timed. The operation must have left exactly one undo step, and undoing it must bring
        // back the same mesh objects, since the next round uses them again.
        level().getUndoStack()->popLast()->undo();
        other.push_back(seconds(theirs));
    }
    level().clear();
    state.counters["cgal_ms"] = 1000 * median(other);
    // A ratio of 3 means that the editor takes three times as long as CGAL.
    state.counters["ratio"] = median(own) / median(other);
}

void combine(benchmark::State& state, KV_BooleanKind kind) {
    const int faces = int(state.range(0));
    // The centres are about 3.65 apart and both radii are 4, so the surfaces cross and neither
    // sphere contains the other.
    const Solid a = makeSphere(faces, {}), b = makeSphere(faces, {3.1, 1.7, 0.9});
    KV_LevelEntityMesh *const first = level().add(a), *const second = level().add(b);
    const Reference references[] = {makeReference(a), makeReference(b)};
    compare(
        state, [&] { return performBoolean(*first, *second, kind, nullptr) == KV_BooleanOutcome::Done; },
        [&] {
            // Corefinement changes its inputs, so each round works on fresh copies, and the
            // copying counts towards CGAL's time.
            Reference one = references[0], two = references[1], result;
            if (kind == KV_BooleanKind::Union) PMP::corefine_and_compute_union(one, two, result);
            // Two minus one, because the editor takes the first mesh away from the second, as
            // splitMesh does with its tool.
            if (kind == KV_BooleanKind::Difference) PMP::corefine_and_compute_difference(two, one, result);
            if (kind == KV_BooleanKind::Intersection)
                PMP::corefine_and_compute_intersection(one, two, result);
        });
}

void split(benchmark::State& state) {
    const Solid room = makeRoom(int(state.range(0)));
    KV_LevelEntityMesh* const mesh = level().add(room);
    const Reference reference = makeReference(room);
    const Vector normal = Vector(1, 0.2, 0.1).normalize(), origin(5, 5, 5);
    M_PlanarSpace3d& grid = *level().getGrid();
    // A right-handed basis of unit vectors. It needs a normal that is not parallel to (0, 1, 0),
    // or the cross product would be zero.
    grid = {{(Vector(0, 1, 0) ^ normal).normalize(), normal ^ (Vector(0, 1, 0) ^ normal).normalize(), normal},
            origin};
    compare(
        state, [&] { return splitMesh(mesh, nullptr); },
        [&] {
            for (const double side : {1, -1}) {
                Reference half = reference;
                const Vector n = normal * side;
                // Clipping keeps the side the plane's normal points away from, so the two signs
                // yield both halves, as splitMesh does. clip_volume closes the cut with new faces.
                PMP::clip(half, Kernel::Plane_3(n.x, n.y, n.z, -n.dot(origin)),
                          CGAL::parameters::clip_volume(true));
            }
        });
}

} // namespace

// The arguments are approximate face counts per sphere. Manual time makes the report use what
// compare measures, leaving out the undo and CGAL's share.
BENCHMARK_CAPTURE(combine, union, KV_BooleanKind::Union)
    ->Arg(100)
    ->Arg(1000)
    ->Arg(10000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(combine, difference, KV_BooleanKind::Difference)
    ->Arg(100)
    ->Arg(1000)
    ->Arg(10000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(combine, intersection, KV_BooleanKind::Intersection)
    ->Arg(100)
    ->Arg(1000)
    ->Arg(10000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(split)->Arg(10000)->UseManualTime()->Unit(benchmark::kMillisecond);
