#include "runtime/bodysim/SlidingCodeBase.h"

#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RigidBodyPhantom.h"
#include "runtime/bodysim/SavedValues.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr unsigned ChunkId = 0x77770015, ChunkVersion = 1;

constexpr float Gap = 0.02f; // that is kept to what the phantom slides along

// The direction away from all surfaces at once. Walls push sideways only, even if they lean over the phantom.
M_Vector3 sumNormals(const std::vector<M_Vector3>& normals) {
    M_Vector3 sum;
    for (M_Vector3 normal : normals) {
        const M_Vector3 level(normal.x, 0, normal.z);
        if (normal.y < 0.05f && level.lengthSquared() > 0.001f) normal = M_Vector3(level).normalize();
        sum += normal;
    }
    return sum.normalizeSafe();
}

// Two surfaces that face each other and meet in a level line, such as a floor and a ceiling that comes down.
bool findCrease(const std::vector<M_Vector3>& normals, M_Vector3& crease) {
    if (normals.size() != 2 || normals[0].dot(normals[1]) >= 0) return false;
    crease = normals[0] ^ normals[1];
    // The walls of a corridor do not meet.
    if (crease.lengthSquared() < 1e-4f) return false;
    return std::abs(crease.normalize().y) < 0.0001f;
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
    int closest;
    const auto& contacts = m_phantom->getCollisionDetails(closest, filterMask, ignoredBody);
    contactsFound(contacts);
    if (closest < 0) {
        m_lastDistance = tolerance;
    } else {
        m_lastDistance = contacts[closest].distance;
        if (m_lastDistance < 0) return fail();
        std::vector<M_Vector3> normals;
        for (const X_OverlapClosestPointsDetails& contact : contacts)
            for (const hkContactPoint& point : contact.points) {
                const M_Vector3 normal = X_Convert::toMVector3(point.separatingNormal);
                if (std::none_of(normals.begin(), normals.end(),
                                 [&](const M_Vector3& known) { return known.dot(normal) > 0.9999f; }))
                    normals.push_back(normal);
            }
        if (M_Vector3 crease; findCrease(normals, crease)) {
            step = crease * crease.dot(step);
        } else {
            const M_Vector3 away = sumNormals(normals);
            step -= away * std::min(away.dot(step), 0.0f);
            if (m_lastDistance < Gap) {
                step += away * (Gap - m_lastDistance);
                m_lastDistance = Gap;
            }
        }
    }

    place(position + step, rotation);
    if (m_phantom->isPenetrating(filterMask, ignoredBody)) return fail();
    achieved = step;
    m_lastCorrection =
        oldDistance == tolerance && m_lastDistance == tolerance ? M_Vector3() : achieved - requested;
    return true;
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
