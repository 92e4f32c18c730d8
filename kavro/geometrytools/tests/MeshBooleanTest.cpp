#include "kavro/geometrytools/MeshBoolean.h"

#include "scenedoc/geometry/tests/MeshFixture.h"

#include <cmath>
#include <cstdlib>
#include <functional>
#include <memory>
#include <random>

namespace {

using Mesh = std::unique_ptr<KV_LevelEntityMesh>;
constexpr auto Union = KV_BooleanKind::Union, Difference = KV_BooleanKind::Difference,
               Intersection = KV_BooleanKind::Intersection;

double volumeOf(const KV_Mesh& mesh) {
    double volume = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        const Vector origin = polygon.m_edges.front().getLocal(0);
        Vector area;
        for (const KV_Edge& edge : polygon.m_edges)
            area += (edge.getLocal(0) - origin) ^ (edge.getLocal(1) - origin);
        volume -= area.dot(origin) / 6;
    }
    return volume;
}

double surfaceOf(const KV_Mesh& mesh) {
    double surface = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons) surface += polygon.calcArea();
    return surface;
}

// The farthest that a point of an edge lies from an edge that runs the other way.
double widestGap(const KV_Mesh& mesh) {
    double widest = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons)
        for (const KV_Edge& edge : polygon.m_edges)
            for (const double at : {0.1, 0.5, 0.9}) {
                const Vector point = edge.getLocal(0) + edge.dir() * at;
                double nearest = 1e9;
                for (const KV_Polygon& other : mesh.m_polygons)
                    for (const KV_Edge& back : other.m_edges) {
                        const Vector along = back.dir();
                        if (&back == &edge || along.dot(edge.dir()) > 0) continue;
                        const double t =
                            std::clamp((point - back.getLocal(0)).dot(along) / along.dot(along), 0.0, 1.0);
                        nearest = std::min(nearest, (back.getLocal(0) + along * t - point).length());
                    }
                widest = std::max(widest, nearest);
            }
    return widest;
}

// For long runs by hand.
int numberFrom(const char* variable, int otherwise) {
    const char* const text = std::getenv(variable);
    return text ? std::atoi(text) : otherwise;
}

class MeshBooleanTest : public MeshFixture {
protected:
    Mesh make() {
        auto made = std::make_unique<KV_LevelEntityMesh>();
        made->setDocument(&document);
        return made;
    }
    Mesh box(const Vector& a, const Vector& b, const Placement& at = {}) {
        Mesh made = make();
        addRoom(*made, a, b);
        made->setRotation(at.rotation);
        made->setPosition(at.translation);
        made->changeSpaceExplicit({}); // turned within the space that all share
        return made;
    }
    Mesh combine(const Mesh& first, const Mesh& second, KV_BooleanKind kind) {
        const Mesh copies[] = {Mesh(static_cast<KV_LevelEntityMesh*>(first->clone())),
                               Mesh(static_cast<KV_LevelEntityMesh*>(second->clone()))};
        Mesh result = make();
        last = KV_combineMeshes({*copies[0], *first}, {*copies[1], *second}, kind, *result);
        return result;
    }
    // What must hold for any two solids, to a millimetre over the whole surface.
    ::testing::AssertionResult fits(const Mesh& a, const Mesh& b, Mesh* keep = nullptr) {
        const double va = volumeOf(*a), vb = volumeOf(*b), slack = 0.001 * (surfaceOf(*a) + surfaceOf(*b));
        Mesh all = combine(a, b, Union), rest = combine(a, b, Difference),
             common = combine(a, b, Intersection);
        const double both = volumeOf(*common);
        std::string problem;
        if (std::abs(volumeOf(*all) + both - va - vb) > slack) problem += " union";
        if (std::abs(volumeOf(*rest) + both - vb) > slack) problem += " difference";
        for (const Mesh* mesh : {&all, &rest, &common})
            if (const double gap = widestGap(**mesh); gap > 0.001) problem += " gap " + std::to_string(gap);
        if (!shown.texts.empty()) problem += " message " + shown.texts[0];
        shown.texts.clear();
        const ::testing::AssertionResult outcome = ::testing::AssertionResult(problem.empty())
                                                   << problem << ": volumes " << va << " " << vb << " union "
                                                   << volumeOf(*all) << " difference " << volumeOf(*rest)
                                                   << " intersection " << both << " slack " << slack;
        if (keep) *keep = std::move(both > 0.1 ? common : rest->m_polygons.size() ? rest : all);
        return outcome;
    }

    KV_BooleanResult last;
};

// Boxes on the grid touch, lie in one plane and meet edge to edge; the others stand at any angle, or at one
// that is hardly one.
TEST_F(MeshBooleanTest, VolumesAddUpAndNothingGapes) {
    for (int round = numberFrom("FROM", 0), end = round + numberFrom("ROUNDS", 40); round < end; ++round) {
        std::mt19937 random(round);
        const auto upTo = [&](double most) { return most * (random() / 4294967296.0); };
        const auto step = [&](int most) { return static_cast<double>(random() % most); };
        const auto onGrid = [&](const Placement& at = {}) {
            const Vector low(step(4), step(4), step(4));
            return box(low, low + Vector(1 + step(3), 1 + step(3), 1 + step(3)), at);
        };
        const int kind = round % 4;
        Placement turn;
        if (kind > 0) {
            const Vector axis = kind == 1 ? Vector(upTo(2) - 1, upTo(2) - 1, upTo(2) - 1)
                                          : Vector(random() % 2, random() % 2, 1);
            turn.rotation.makeRotation(
                Vector(axis).normalize(),
                static_cast<float>((kind == 1 ? upTo(360) : 0.25 + upTo(1.75)) * 3.14159265 / 180));
            if (kind == 1) turn.translation = {upTo(2), upTo(2), upTo(2)};
        }
        Mesh a = onGrid(), b = onGrid(turn), next;
        EXPECT_TRUE(fits(a, b, &next)) << "round " << round;
        for (int more = 0; more < 3; ++more) {
            Mesh c = onGrid(more % 2 ? turn : Placement()), result;
            EXPECT_TRUE(fits(c, next, &result)) << "round " << round << " with result " << more;
            next = std::move(result);
            if (next->m_polygons.size() == 0) break;
        }
    }
}

} // namespace
