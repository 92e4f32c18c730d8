/*
 * Drops things of random size on a floor, steps the world and then measures whether each came to
 * rest properly on the ground. A benchmark is registered for each pair of a floor and a thing;
 * rest makes a new Trial for each frame rate and adds up the faults as counters. Trial builds the
 * floor twice over: as shapes for the world, and as a line of edges in x and y from which
 * findHeight works out distances without the library. That only works because floors do not change
 * along z and the lift ends where it began.
 */
#include "platform/physics/tests/Fixtures.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

// How a hundred things of each kind come to rest on each kind of floor, at four frame rates. A change of the
// contacts may harm a few of them, which no test sees: run this before and after. Only faults are printed.

namespace {

using namespace physicstest;

using Shape = std::shared_ptr<const hkShape>;

// The engine always starts from its default seed, so a new Random repeats the same draws and a run
// can be compared with an earlier one. Values come in 65536 steps, starting at `from`.
struct Random {
    float operator()(float from, float to) {
        return from + (to - from) * static_cast<float>(engine() % 65536) / 65536;
    }
    std::minstd_rand engine;
};

Shape makeCrate(const hkVector4& size, Random&) { return makeBox(size.x, size.y, size.z); }

Shape makeWedge(const hkVector4& size, Random&) {
    hkArray<hkVector4> corners = boxCorners(size * -0.5f, size * 0.5f);
    // Of the eight corners, 6 and 7 are those with the greatest y and z. Without them the top
    // slopes from an edge at the least z down to the bottom at the greatest.
    corners.resize(6); // without two at the top
    return makeHull(corners);
}

Shape makeBarrel(const hkVector4& size, Random&) {
    hkArray<hkVector4> corners;
    for (const auto& [height, width] : {std::pair(-0.5f, 0.4f), {0.0f, 0.5f}, {0.5f, 0.4f}})
        for (float turn = 0; turn < 6.2f; turn += 0.5236f)
            corners.emplace_back(size.x * width * std::cos(turn), size.y * height,
                                 size.x * width * std::sin(turn));
    return makeHull(corners);
}

Shape makeRock(const hkVector4& size, Random& random) {
    hkArray<hkVector4> corners;
    // Gives 6 to 20 points, as a fraction left over counts as one more.
    for (float i = random(6, 20); i > 0; --i) {
        const hkVector4 way(random(-1, 1), random(-1, 1), random(-1, 1));
        // Puts the point on a ball of diameter size.x. Directions shorter than 0.3 land inside it
        // instead, which also keeps a length near zero from being divided by: a length of 0.15
        // ends at half the radius.
        corners.push_back(way * (size.x / 2 / std::max(way.length3(), 0.3f)));
    }
    return makeHull(corners);
}

Shape makeBall(const hkVector4& size, Random&) { return std::make_shared<hkSphereShape>(size.x / 2); }

Shape makeLimb(const hkVector4& size, Random&) {
    // The origin is at one end and not in the middle, and the round ends add size.y to the length.
    return std::make_shared<hkCapsuleShape>(hkVector4(), hkVector4(size.x, 0, 0), size.y / 2);
}

Shape makeChair(const hkVector4& size, Random&) {
    // Here `in` is where the parts 0.04 thick begin at the far edge, so that back and legs end
    // flush with the seat.
    const float half = size.x / 2, in = half - 0.04f;
    hkArray<Shape> parts{makeHull(boxCorners({-half, 0, -half}, {half, 0.04f, half})),
                         makeHull(boxCorners({-half, 0.04f, in}, {half, size.y, half}))};
    for (const float x : {-half, in})
        for (const float z : {-half, in})
            parts.push_back(makeHull(boxCorners({x, -0.4f, z}, {x + 0.04f, 0, z + 0.04f})));
    return std::make_shared<hkListShape>(parts);
}

// Each side is drawn between least and most. Sides left at 0 are ones that the maker does not use:
// a ball and a rock have only x, a barrel, a limb and a chair x and y.
const struct Thing {
    const char* name;
    Shape (*make)(const hkVector4& size, Random& random);
    hkVector4 least, most;
} Things[] = {
    {"letter", makeCrate, {0.04f, 0.003f, 0.04f}, {0.3f, 0.01f, 0.25f}},
    {"plank", makeCrate, {0.1f, 0.02f, 1}, {0.4f, 0.05f, 3}},
    {"beam", makeCrate, {0.05f, 0.05f, 1}, {0.12f, 0.12f, 3}},
    {"crate", makeCrate, {0.3f, 0.3f, 0.3f}, {1, 1, 1}},
    {"smallBox", makeCrate, {0.02f, 0.02f, 0.02f}, {0.1f, 0.1f, 0.1f}},
    {"wedge", makeWedge, {0.2f, 0.1f, 0.2f}, {0.6f, 0.4f, 0.6f}},
    {"rock", makeRock, {0.1f, 0, 0}, {0.8f, 0, 0}},
    {"disc", makeBarrel, {0.2f, 0.01f, 0}, {0.8f, 0.08f, 0}},
    {"barrel", makeBarrel, {0.2f, 0.4f, 0}, {0.6f, 1, 0}},
    {"ball", makeBall, {0.1f, 0, 0}, {0.6f, 0, 0}},
    {"limb", makeLimb, {0.2f, 0.08f, 0}, {0.5f, 0.2f, 0}},
    {"chair", makeChair, {0.4f, 0.4f, 0}, {0.5f, 0.6f, 0}},
};

// Each is the same all along z. Slopes go up and down in turn, stairs three by three.
const struct Floor {
    const char* name;
    // The order counts: Trial makes triangles of the kinds before Planks and hulls of the others.
    enum { Slopes, Stairs, Planks, Table, Lift } kind;
    float width, height; // of a slope, a step or a hull
} Floors[] = {
    {"plain", Floor::Slopes, 4, 0},         {"fine", Floor::Slopes, 0.25f, 0},
    {"vast", Floor::Slopes, 600, 0},        {"ridge", Floor::Slopes, 2, 0.4f},
    {"ditch", Floor::Slopes, 2, 1.5f},      {"gutter", Floor::Slopes, 0.25f, 0.15f},
    {"stairs", Floor::Stairs, 0.3f, 0.17f}, {"steepStairs", Floor::Stairs, 0.2f, 0.2f},
    {"planks", Floor::Planks, 0.1f, 0.08f}, {"table", Floor::Table, 24, 0.4f},
    {"lift", Floor::Lift, 24, 0.4f},
};

// The height at x on the straight line through a and b, also beyond them. From (0, 0) to (2, 0.4)
// it is 0.1 at x = 0.5. The two must differ in x.
float between(const hkVector4& a, const hkVector4& b, float x) {
    return a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x);
}

class Trial {
public:
    Trial(const Floor& floor, int rate) : m_rate(static_cast<float>(rate)) {
        hkLayerFilter filter; // those that touch would keep each other awake
        filter.enable(Thing, Ground);
        m_world.setCollisionFilter(filter);
        if (floor.kind < Floor::Planks)
            addSurface(floor);
        else
            addHulls(floor);
    }

    // Some are laid down along the floor, some askew, and the others fall anyhow.
    void drop(const Shape& shape, int index, Random& random) {
        const float turn = index % 3 == 0 ? 0.0f : 1.0f, tilt = index % 3 == 2 ? 1.0f : 0.0f;
        hkTransform place{
            hkQuaternion(tilt * random(-1, 1), turn * random(-1, 1), tilt * random(-1, 1), 1).getRotation(),
            {random(-3, 3), 0, random(-3, 3)}};
        // The box is measured with the thing at height 0, so subtracting its lowest y puts the
        // underside 0.7 above zero, or 1.2 if askew. That clears the highest floor, the planks at
        // 0.08.
        place.translation.y = 0.7f + tilt * 0.5f - shape->getAabb(place, 0).min.y;
        add(moving(shape, place), Thing, m_things);
        m_starts.push_back(m_things.back()->getCenterOfMass());
    }

    void run(float seconds, float liftSpeed = 0) {
        // Only the lift is keyframed; for other floors liftSpeed has no effect. Leaving it out
        // stops the lift.
        if (m_ground[0]->getMotion() == hkMotion::Keyframed)
            m_ground[0]->setLinearVelocity({0, liftSpeed, 0});
        // Keeps steps no longer than 1/85 s: 30 frames a second get 3 steps each, 60 get 2, and
        // 144 and 400 get 1.
        const float steps = std::ceil(85 / m_rate); // in each frame, as games pass them
        for (int i = 0; i < seconds * m_rate * steps; ++i) m_world.step(1 / (m_rate * steps));
    }

    // Gives the first fault that applies, or null. Things far away are sorted out first, because
    // heights mean something only near the known edges: a start within 3 and a way of up to 5 stay
    // inside the 12 that most floors reach.
    const char* findFault(std::size_t index) const {
        constexpr float Much = 0.005f;
        const hkRigidBody& thing = *m_things[index];
        const hkVector4 way = thing.getCenterOfMass() - m_starts[index];
        if (hkVector4(way.x, 0, way.z).length3() > 5) return "flown"; // round things may also roll there
        if (way.y < -5) return "through";
        // Touching a wall by up to Much is forgiven here, but not in the check for hovering, which
        // measures straight down.
        if (findHeight(*thing.getShape(), thing.getTransform(), Much) < -Much) return "sunk";
        if (findHeight(*thing.getShape(), thing.getTransform(), 0) > Much) return "hovering";
        return thing.isActive() ? "awake" : nullptr;
    }

private:
    using Bodies = std::vector<std::unique_ptr<hkRigidBody>>;
    // Within the class, Thing is this layer and hides the struct of that name.
    static constexpr unsigned Thing = 1, Ground = 2;

    void add(hkRigidBodyInfo info, unsigned layer, Bodies& bodies) {
        info.collisionFilterInfo = layer;
        bodies.push_back(std::make_unique<hkRigidBody>(info));
        m_world.add(*bodies.back());
    }
    void addSurface(const Floor& floor) {
        // A level floor is cut into squares, a sloped one into strips of full length. The floor
        // "fine" has 96 * 96 squares of six vertices, 55296 in all, which still fits the 16-bit
        // indices of Mesh.
        const float end = std::max(floor.width / 2, 12.0f), length = floor.height > 0 ? 2 * end : floor.width;
        m_edges = {{-end, 0, 0}};
        // Adds a strip from the last edge along `way` and makes its far side the new last edge, so
        // mesh and edges cannot drift apart.
        const auto goOn = [&](const hkVector4& way) {
            const hkVector4 from = m_edges.back();
            for (float z = -end; z < end; z += length)
                m_mesh.addRectangle({from.x, from.y, z}, {0, 0, length}, way);
            m_edges.push_back(from + way);
        };
        for (int i = 0; m_edges.back().x < end; ++i) {
            const bool isStair = floor.kind == Floor::Stairs;
            // Slopes start by going down and then alternate; stairs go down for i from 0 to 2 and
            // up from 3 to 5. The surface thus never rises above its starting height of 0.
            const float rise = i / (isStair ? 3 : 1) % 2 ? floor.height : -floor.height;
            goOn({floor.width, isStair ? 0 : rise, 0});
            if (isStair) goOn({0, rise, 0});
        }
        add(fixed(m_mesh.makeShape()), Ground, m_ground);
    }
    void addHulls(const Floor& floor) {
        const auto addHull = [&](float x, float width, float height, float top) {
            add(fixed(makeBox(width, height, 24), at(x, top - height / 2, 0)), Ground, m_ground);
            // Edges are added left before right, and hulls must also be added in order of x,
            // because findGround searches the edges in that order.
            for (const float side : {x - width / 2, x + width / 2}) m_edges.emplace_back(side, top, 0);
        };
        if (floor.kind != Floor::Planks) addHull(0, floor.width, floor.height, 0);
        if (floor.kind == Floor::Lift) m_ground[0]->setMotion(hkMotion::Keyframed);
        if (floor.kind != Floor::Planks) return;
        // Around x = 0 the wide hull spans -1.25 to -0.05 and the plank -0.05 to 0.05, so they
        // meet without a gap and the next pair goes on from there.
        for (float x = -9.1f; x < 10; x += 1.3f) {
            addHull(x - 0.65f, 1.3f - floor.width, 1, 0);
            addHull(x, floor.width, 1, floor.height);
        }
    }

    // Above the ground, exactly: what the library says of distances comes from where the contacts do. What is
    // no deeper than `aside` in a wall does not count.
    float findHeight(const hkShape& shape, const hkTransform& place, float aside) const {
        // Also the most that is ever returned. It is far above what findFault tolerates, so the
        // limit changes no verdict.
        float height = 1;
        if (shape.getType() == hkShape::Type::List) {
            const auto& list = static_cast<const hkListShape&>(shape);
            for (int i = 0; i < list.getChildCount(); ++i)
                height = std::min(height, findHeight(list.getChild(i), place, aside));
            return height;
        }
        std::vector<hkVector4> corners;
        // A ball looks like a circle along z, so 32 points around it in x and y stand for it. A
        // capsule is covered by the circles at its two ends, as findUnderside joins all corners by
        // lines.
        const auto addBall = [&](const hkVector4& middle, float radius) {
            for (float turn = 0; turn < 6.28f; turn += 0.2f)
                corners.push_back(place.transform(middle) +
                                  hkVector4(radius * std::cos(turn), radius * std::sin(turn), 0));
        };
        if (shape.getType() == hkShape::Type::Sphere) {
            addBall({}, static_cast<const hkSphereShape&>(shape).getRadius());
        } else if (shape.getType() == hkShape::Type::Capsule) {
            const auto& limb = static_cast<const hkCapsuleShape&>(shape);
            for (const hkVector4& end : {limb.getStart(), limb.getEnd()}) addBall(end, limb.getRadius());
        } else {
            for (const hkVector4& corner : static_cast<const hkConvexVerticesShape&>(shape).getVertices())
                corners.push_back(place.transform(corner));
        }
        // Takes the piece whose right end is the first edge beyond x. The outermost edges are left
        // out of the search, so places past either end use the last piece there. At the upright of
        // a stair the later of its two edges counts.
        const auto findGround = [&](float x) {
            const auto to = std::find_if(m_edges.begin() + 1, m_edges.end() - 1,
                                         [&](const hkVector4& edge) { return x < edge.x; });
            return between(to[-1], *to, x);
        };
        // The lowest of the lines between pairs of corners is the underside of a convex outline.
        // Where x is beside the shape the result stays 10, too high to affect the minimum.
        const auto findUnderside = [&](float x) {
            float lowest = 10;
            for (const hkVector4& a : corners)
                for (const hkVector4& b : corners)
                    if (a.x <= x && x < b.x) lowest = std::min(lowest, between(a, b, x));
            return lowest;
        };
        // Taking the best of three places lets a point 0.003 inside a stair's upright count as in
        // front of it when aside is 0.005. With aside 0 the three are the same.
        const auto consider = [&](const hkVector4& point, auto&& measure) {
            height = std::min(
                height, std::max({measure(point.x - aside), measure(point.x), measure(point.x + aside)}));
        };
        // Both outlines consist of straight pieces, so the smallest gap is at a corner of one or
        // the other: of the thing over a slope, or of the ground where a ridge pokes up between
        // the thing's corners.
        for (const hkVector4& corner : corners)
            consider(corner, [&](float x) { return corner.y - findGround(x); });
        for (const hkVector4& edge : m_edges)
            consider(edge, [&](float x) { return findUnderside(x) - edge.y; });
        return height;
    }

    float m_rate;
    Mesh m_mesh;
    std::vector<hkVector4> m_edges; // of the ground
    hkWorld m_world{{}};
    Bodies m_ground, m_things;
    std::vector<hkVector4> m_starts;
};

void rest(benchmark::State& state, const Floor& floor, const Thing& thing) {
    for (auto _ : state)
        for (const int rate : {30, 60, 144, 400}) {
            Trial trial(floor, rate);
            Random random;
            for (int i = 0; i < 25; ++i) {
                const auto size = [&](float hkVector4::*side) {
                    return random(thing.least.*side, thing.most.*side);
                };
                trial.drop(
                    thing.make({size(&hkVector4::x), size(&hkVector4::y), size(&hkVector4::z)}, random), i,
                    random);
            }
            trial.run(3);
            // Up, stop and down for a second each. The way up and the way down cancel out, which
            // brings the lift back to the height that m_edges holds.
            for (const float liftSpeed : {1.5f, 0.0f, -1.5f}) trial.run(1, liftSpeed);
            trial.run(5);
            for (int i = 0; i < 25; ++i)
                if (const char* fault = trial.findFault(i)) state.counters[fault] += 1;
        }
}

// Runs while globals are initialised, before main, and must stay below Floors and Things, which
// have to be ready by then. Names look like "rest/stairs/ball".
const bool areRegistered = [] {
    for (const Floor& floor : Floors)
        for (const Thing& thing : Things)
            benchmark::RegisterBenchmark((std::string("rest/") + floor.name + '/' + thing.name).c_str(), rest,
                                         floor, thing)
                ->Iterations(1)
                ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
