#include "runtime/bodysim/SlidingCodeBase.h"

#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RigidBodyPhantom.h"
#include "runtime/bodysim/SavedValues.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr unsigned ChunkId = 0x77770015, ChunkVersion = 1;

constexpr float Gap = 0.02f;     // that is kept to what the phantom slides along
constexpr float Upright = 0.05f; // below this y of its normal a surface is a wall

// What the phantom is close to.
struct Surface {
    M_Vector3 normal;
    bool isSlope;
};

// The way from all surfaces at once. Walls push sideways only, even if they lean over the phantom.
M_Vector3 sumNormals(const std::vector<Surface>& surfaces, bool slopesAreWalls) {
    M_Vector3 sum;
    for (const Surface& surface : surfaces) {
        const M_Vector3 level(surface.normal.x, 0, surface.normal.z);
        const bool isWall = surface.normal.y < Upright || (surface.isSlope && slopesAreWalls);
        sum += isWall && level.lengthSquared() > 0.001f ? M_Vector3(level).normalize() : surface.normal;
    }
    return sum;
}

// Two surfaces that face each other and meet in a level line, such as a floor and a ceiling that comes down.
bool findCrease(const std::vector<Surface>& surfaces, M_Vector3& crease) {
    if (surfaces.size() != 2 || surfaces[0].normal.dot(surfaces[1].normal) >= 0) return false;
    crease = surfaces[0].normal ^ surfaces[1].normal;
    // The walls of a corridor do not meet.
    if (crease.lengthSquared() < 1e-4f) return false;
    return std::abs(crease.normalize().y) < 0.0001f;
}

// What is left of a step beside these surfaces, with a gap between. The distance is that of the closest one.
M_Vector3 slideAlong(const std::vector<Surface>& surfaces, const M_Vector3& step, float& distance) {
    if (M_Vector3 crease; findCrease(surfaces, crease)) return crease * crease.dot(step);
    M_Vector3 away = sumNormals(surfaces, true);
    // The sides of a ditch cancel each other out. There the way is up.
    if (away.length() < 0.1f) away = sumNormals(surfaces, false);
    // So do the walls of a corridor, and what rounding leaves of them may point anywhere.
    away = away.length() < 0.01f ? M_Vector3() : away.normalize();
    const float gap = std::max(Gap - distance, 0.0f);
    distance = std::max(distance, Gap);
    return step + away * (gap - std::min(away.dot(step), 0.0f));
}

} // namespace

X_SlidingCodeBase::X_SlidingCodeBase(X_RigidBodyPhantom* phantom, float maxStep)
    : m_phantom(phantom), m_maxStep(std::max(maxStep, 0.01f)),
      m_lastDistance(X_PhysicalSimulation::getInstance()->getTolerance()) {}

void X_SlidingCodeBase::place(const M_Vector3& position, const M_Matrix3& rotation) {
    m_phantom->setDisplayToWorldTransform({rotation, position});
}

bool X_SlidingCodeBase::slide(M_Vector3& totalMoved, M_Vector3& position, const M_Vector3& displacement,
                              const M_Matrix3& rotation, bool force, unsigned filterMask,
                              const X_RigidBody* ignoredBody) {
    const float length = displacement.length();
    if (!force && length < ShortestMove) {
        position += displacement;
        totalMoved += displacement;
        place(position, rotation);
        return true;
    }
    const float shortest = X_PhysicalSimulation::getInstance()->getTolerance() * 0.5f;
    float fraction = std::max(1 / (std::floor(length / m_maxStep) + 1), 0.0001f), progress = 0;
    bool succeeds = true;
    while (progress < 0.999f) {
        M_Vector3 achieved;
        m_progress = progress + fraction;
        succeeds =
            slideStep(achieved, position, displacement * fraction, rotation, false, filterMask, ignoredBody);
        if (succeeds) {
            position += achieved;
            totalMoved += achieved;
            progress += fraction;
            fraction = std::min(fraction, 1 - progress);
        } else {
            if (!(length * fraction >= shortest)) break;
            fraction *= 0.5f;
        }
    }
    return succeeds;
}

bool X_SlidingCodeBase::slideStep(M_Vector3& achieved, const M_Vector3& position, const M_Vector3& requested,
                                  const M_Matrix3& rotation, bool inPlace, unsigned filterMask,
                                  const X_RigidBody* ignoredBody) {
    const float tolerance = X_PhysicalSimulation::getInstance()->getTolerance(), oldDistance = m_lastDistance;
    const auto fail = [&] {
        place(position, rotation);
        m_lastDistance = 0;
        achieved = {};
        return false;
    };

    // What pushed the last step back is still there: go no further towards it than up to it.
    M_Vector3 step = requested;
    if (m_lastCorrection.length() > 0.00001f && step.length() > 0.00001f) {
        const M_Vector3 back = M_Vector3(m_lastCorrection).normalize();
        const float beyond = back.dot(step) + m_lastDistance;
        if (beyond < 0) step -= back * beyond;
    }

    place(inPlace ? position : position + step, rotation);
    const M_Vector3 wanted = step;
    std::vector<Surface> surfaces;
    int closest;
    const auto& contacts = m_phantom->getCollisionDetails(closest, filterMask, ignoredBody);
    contactsFound(contacts);
    if (closest < 0) {
        m_lastDistance = tolerance;
    } else {
        m_lastDistance = contacts[closest].distance;
        if (m_lastDistance < 0) return fail();
        // Who runs against a steep slope must not be lifted. Who slides down it follows it.
        const bool slidesDown = -step.y > M_Vector3(step.x, 0, step.z).length();
        for (const X_OverlapClosestPointsDetails& contact : contacts)
            for (const hkContactPoint& point : contact.points) {
                const M_Vector3 normal = X_Convert::toMVector3(point.separatingNormal);
                // The edge of a step further up holds nobody back before it is reached.
                if (point.getDistance() >= Gap && normal.y >= Upright && normal.y < WalkableSlope &&
                    !isSlope(point, filterMask, ignoredBody))
                    continue;
                if (std::none_of(surfaces.begin(), surfaces.end(),
                                 [&](const Surface& known) { return known.normal.dot(normal) > 0.9999f; }))
                    surfaces.push_back({normal, !slidesDown && isSlope(point, filterMask, ignoredBody)});
            }
        step = slideAlong(surfaces, wanted, m_lastDistance);
    }

    const auto isFree = [&] {
        place(position + step, rotation);
        return !m_phantom->isPenetrating(filterMask, ignoredBody);
    };
    if (!isFree()) {
        // A surface behind it may have turned the step against a wall beside that.
        const auto isBehind = [&](const Surface& surface) { return surface.normal.dot(wanted) >= 0; };
        if (!std::erase_if(surfaces, isBehind)) return fail();
        step = slideAlong(surfaces, wanted, m_lastDistance);
        if (!isFree()) return fail();
    }
    achieved = step;
    m_lastCorrection =
        oldDistance == tolerance && m_lastDistance == tolerance ? M_Vector3() : achieved - requested;
    return true;
}

bool X_SlidingCodeBase::isSlope(const hkContactPoint& contact, unsigned filterMask,
                                const X_RigidBody* ignoredBody) const {
    const M_Vector3 normal = X_Convert::toMVector3(contact.separatingNormal);
    if (normal.y < Upright || normal.y >= WalkableSlope) return false;
    // A little further up there is still something, which there is not above the edge of a step.
    constexpr float Ahead = 0.1f, Depth = 0.02f;
    const M_Vector3 up = (M_Vector3::unitY() - normal * normal.y).normalize();
    const M_Vector3 above = X_Convert::toMVector3(contact.position) + up * Ahead;
    return !X_LineSegmentTest::getInstance()->hasLineOfSight({above + normal * Depth, above - normal * Depth},
                                                             filterMask, 0, m_phantom, ignoredBody);
}

void X_SlidingCodeBase::save(R_MemoryFile& file) const {
    file.createChunk(ChunkId, ChunkVersion);
    file << m_lastDistance << m_lastCorrection;
    file.closeChunk();
}

void X_SlidingCodeBase::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    X_SavedValues(chunk.getMemoryFile()) >> m_lastDistance >> m_lastCorrection;
    // Any other distance would throw the phantom across the level.
    m_lastDistance = std::clamp(m_lastDistance, 0.0f, X_PhysicalSimulation::getInstance()->getTolerance());
    file.skipChunk();
}
