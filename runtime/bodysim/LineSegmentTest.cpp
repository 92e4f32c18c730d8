/*
 * Answers line queries against the physics world in two stages. The world reports the collidables
 * whose boxes the segment crosses, and a Raycaster filters each one and casts the segment at its
 * actual shape. The three raycasters differ in what they keep and in the fraction they return,
 * which limits how far the cast goes on. extractHitDetails then turns a kept hit into a result in
 * world space. The singleton exists between setup and cleanup, and its list of hits is reused by
 * each search for all collisions.
 */
#include "runtime/bodysim/LineSegmentTest.h"

#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokHelpers.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/QueryFilter.h"
#include "runtime/bodysim/RigidBody.h"

#include <algorithm>

namespace {

constexpr float ShortestLength = 0.0001f; // of a segment that can hit anything

// Casts a segment at every accepted collidable whose box it crosses.
class Raycaster : public hkPrimitiveCastCallback {
public:
    Raycaster(const X_LineSegment& segment, const X_QueryFilter& filter) : m_filter(filter) {
        X_Convert::toHVector4(m_start, segment.getStart());
        X_Convert::toHVector4(m_end, segment.getEnd());
    }

    void cast() { X_PhysicalSimulation::requireWorld().castRay(m_start, m_end, *this); }

protected:
    bool hits(const hkCollidable& collidable, hkShape::hkRayResults& results) const {
        if (!m_filter.accepts(collidable)) return false;
        // The shape is tested in its own space, so both ends are moved there. Fractions stay the
        // same under such a move, but the normal in the results is still in the shape's space
        // until extractHitDetails rotates it.
        const hkTransform place = collidable.getTransform();
        return collidable.getShape()->castRay(place.transformBack(m_start), place.transformBack(m_end),
                                              results);
    }

private:
    // A copy, because the queries below pass a temporary filter that is gone by the time cast()
    // runs.
    X_QueryFilter m_filter;
    hkVector4 m_start, m_end;
};

class LineOfSightBroadphaseRaycaster final : public Raycaster {
public:
    using Raycaster::Raycaster;

    float addPrimitive(hkCollidable& collidable) override {
        hkShape::hkRayResults results;
        // Returning 1 leaves the whole segment open for further candidates, while 0 ends the cast:
        // one hit is enough to block the view.
        if (!hits(collidable, results)) return 1;
        isFree = false;
        return 0;
    }

    bool isFree = true;
};

class ClosestPointOfCollisionBroadphaseRaycaster final : public Raycaster {
public:
    using Raycaster::Raycaster;

    float addPrimitive(hkCollidable& collidable) override {
        // The results are a member on purpose. They carry the fraction of the nearest hit so far
        // into the next shape's castRay, so that a farther shape does not replace it. Returning
        // that fraction also spares the boxes beyond it.
        if (hits(collidable, results)) closest = &collidable;
        return results.fraction;
    }

    hkShape::hkRayResults results;
    hkCollidable* closest = nullptr;
};

} // namespace

class X_LineSegmentTest::AllCollisionsBroadphaseRaycaster final : public Raycaster {
public:
    AllCollisionsBroadphaseRaycaster(const X_LineSegment& segment, const X_QueryFilter& filter,
                                     std::vector<Hit>& hits)
        : Raycaster(segment, filter), m_hits(hits) {
        m_hits.clear();
    }

    float addPrimitive(hkCollidable& collidable) override {
        hkShape::hkRayResults results;
        if (hits(collidable, results)) {
            // Candidates need not arrive in the order of their hits, so each is sorted in by
            // fraction. With 0.2 and 0.6 present, 0.4 goes between them, and another 0.6 goes in
            // front of the old one.
            const auto place =
                std::lower_bound(m_hits.begin(), m_hits.end(), results.fraction,
                                 [](const Hit& hit, float fraction) { return hit.ray.fraction < fraction; });
            m_hits.insert(place, {results, &collidable});
        }
        return 1;
    }

private:
    std::vector<Hit>& m_hits;
};

std::unique_ptr<X_LineSegmentTest> X_LineSegmentTest::sm_pInstance;

// A second call replaces the instance, so pointers from getInstance() must not be kept across
// setup or cleanup.
void X_LineSegmentTest::setup() { sm_pInstance = std::make_unique<X_LineSegmentTest>(); }
void X_LineSegmentTest::cleanup() { sm_pInstance.reset(); }

bool X_LineSegmentTest::hasLineOfSight(const X_LineSegment& segment, unsigned mask, unsigned excludeMask,
                                       const X_RigidBody* ignore1, const X_RigidBody* ignore2) {
    // A segment this short has nothing in its way, whatever it lies in.
    if (segment.getLength() <= ShortestLength) return true;
    LineOfSightBroadphaseRaycaster raycaster(segment, {mask, excludeMask, ignore1, ignore2});
    raycaster.cast();
    return raycaster.isFree;
}

void X_LineSegmentTest::findClosestPointOfCollision(X_LineSegmentTestResult* result,
                                                    const X_LineSegment& segment, unsigned mask,
                                                    unsigned excludeMask, const X_RigidBody* ignore1,
                                                    const X_RigidBody* ignore2) {
    *result = {};
    // The result has been reset by now, so it reports no collision and the greatest possible
    // distance.
    if (segment.getLength() <= ShortestLength) return;
    ClosestPointOfCollisionBroadphaseRaycaster raycaster(segment, {mask, excludeMask, ignore1, ignore2});
    raycaster.cast();
    if (raycaster.closest) extractHitDetails(*result, segment, {raycaster.results, raycaster.closest});
}

void X_LineSegmentTest::findAllCollisions(std::vector<X_LineSegmentTestResult>& results,
                                          const X_LineSegment& segment, unsigned mask, unsigned excludeMask,
                                          const X_RigidBody* ignore1, const X_RigidBody* ignore2) {
    results.clear();
    if (segment.getLength() <= ShortestLength) return;
    // The raycaster writes straight into m_hits, so two of these searches must not run on the
    // instance at the same time.
    AllCollisionsBroadphaseRaycaster raycaster(segment, {mask, excludeMask, ignore1, ignore2}, m_hits);
    raycaster.cast();
    // Since the vector was cleared before, these are all fresh results. extractHitDetails relies
    // on that, as it leaves material and geometry alone when a collidable has no body.
    results.resize(m_hits.size());
    for (std::size_t i = 0; i < m_hits.size(); ++i) extractHitDetails(results[i], segment, m_hits[i]);
}

void X_LineSegmentTest::extractHitDetails(X_LineSegmentTestResult& result, const X_LineSegment& segment,
                                          const Hit& hit) {
    result.m_hasCollided = true;
    // The fraction runs from 0 at the start to 1 at the end: a hit at 0.25 of a segment of length
    // 8 is at distance 2.
    result.m_distance = segment.getLength() * hit.ray.fraction;
    hkVector4 normal = hit.collidable->getTransform().rotation.rotate(hit.ray.normal);
    X_HavokHelpers::normalizeSafe(normal);
    result.m_normal = X_Convert::toMVector3(normal);
    const X_RigidBody* const body = X_RigidBody::get(*hit.collidable);
    result.m_rigidBody = body;
    if (body)
        body->extractCollisionDetails(result.m_surfaceMaterial, result.m_geometry, segment, hit.ray,
                                      hit.collidable);
}
