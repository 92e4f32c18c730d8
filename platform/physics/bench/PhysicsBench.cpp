/*
 * Times building a collision tree, loading a saved one, casting lines and stepping a field of
 * crates. Except for loading, each has a plain Bullet counterpart registered just before it, which
 * works on the same mesh, lines or kicks. The counters "hits" and "active" show whether both sides
 * did comparable work, so times should be read together with them.
 */
#include "platform/physics/bench/PlainBullet.h"

// Each thing beside plain Bullet doing the same.

namespace {

using namespace physicsbench;

BENCHMARK(buildTree_Bullet)->Unit(benchmark::kMillisecond);

void buildTree(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(largestMesh().makeShape());
}
BENCHMARK(buildTree)->Unit(benchmark::kMillisecond);

void loadTree(benchmark::State& state) {
    const hkMesh mesh = largestMesh().get();
    const auto code = hkMoppCode::compile(mesh);
    // Compiling and saving happen once, outside the timed loop, which covers only load and the
    // making of the shape.
    const hkArray<std::uint8_t> bytes = code->save();
    for (auto _ : state)
        benchmark::DoNotOptimize(hkTreeShape(
            mesh, hkMoppCode::load(mesh, code->getInfo(), bytes.data(), static_cast<int>(bytes.size()))));
}
BENCHMARK(loadTree)->Unit(benchmark::kMillisecond);

BENCHMARK(lineTests_Bullet)->Unit(benchmark::kMillisecond);

void lineTests(benchmark::State& state) {
    // Brings the line into the space of each collidable and casts it there. Returning the fraction
    // in results tells the world how far along the line further boxes still matter.
    struct Closest final : hkPrimitiveCastCallback {
        float addPrimitive(hkCollidable& collidable) override {
            const hkTransform place = collidable.getTransform();
            collidable.getShape()->castRay(place.transformBack(from), place.transformBack(to), results);
            return results.fraction;
        }
        hkVector4 from, to;
        hkShape::hkRayResults results;
    };
    hkWorld world{{}};
    std::vector<std::unique_ptr<hkRigidBody>> bodies;
    for (const Mesh& room : lineLevel().rooms) {
        bodies.push_back(std::make_unique<hkRigidBody>(fixed(room.makeShape())));
        world.add(*bodies.back());
    }
    int hits = 0;
    for (auto _ : state) {
        // Starts again in each iteration, so that the counter is for one pass over the lines,
        // however many iterations run.
        hits = 0;
        for (std::size_t i = 0; i < lineLevel().lines.size(); i += 2) {
            Closest closest;
            closest.from = lineLevel().lines[i];
            closest.to = lineLevel().lines[i + 1];
            world.castRay(closest.from, closest.to, closest);
            hits += closest.results.fraction < 1;
        }
    }
    state.counters["hits"] = hits;
}
BENCHMARK(lineTests)->Unit(benchmark::kMillisecond);

BENCHMARK(step_Bullet)->Unit(benchmark::kMicrosecond);

void step(benchmark::State& state) {
    Mesh floor;
    floor.addFloor(200, 50);
    hkWorld world{{}};
    hkRigidBody ground(fixed(floor.makeShape()));
    world.add(ground);
    std::vector<std::unique_ptr<hkRigidBody>> bodies;
    const auto crate = makeBox(1, 1, 1);
    for (int i = 0; i < Resting + Moving; ++i) {
        bodies.push_back(std::make_unique<hkRigidBody>(moving(crate, {{}, placeOf(i)})));
        world.add(*bodies.back());
    }
    int time = 0;
    const auto step = [&] {
        if (time++ % 60 == 0)
            for (int i = Resting; i < Resting + Moving; ++i) bodies[i]->setLinearVelocity(kick(i, time));
        world.step(1 / 60.0f);
    };
    // Five seconds of untimed steps let the crates settle first.
    for (int i = 0; i < 300; ++i) step();
    for (auto _ : state) step();
    int active = 0;
    for (auto& body : bodies) active += body->isActive();
    state.counters["active"] = active;
}
BENCHMARK(step)->Unit(benchmark::kMicrosecond);

} // namespace
