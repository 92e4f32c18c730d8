/*
 * Implements bodies that detect others without pushing them, each around one hkPhantom. A derived
 * class calls setPhantom first, since the other methods use m_phantom without a check. The world
 * then reports overlaps to the listener, which passes them on to the virtual add and remove
 * handlers. Queries start from the phantom's current overlaps and narrow them down by layer and by
 * exact shape.
 */
#include "runtime/bodysim/RigidBodyPhantom.h"

#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/PhysicalSimulationStatistics.h"
#include "runtime/bodysim/SavedValues.h"

namespace {

constexpr unsigned ChunkId = 0x77770002, ChunkVersion = 1;

} // namespace

// A collidable for which get finds no body is passed over, so the handlers are not called with
// null from here.
void X_PhantomListener::overlapAdded(hkCollidable& other) {
    if (X_RigidBody* body = X_RigidBody::get(other)) m_body.addOverlappingRigidBody(body);
}

void X_PhantomListener::overlapRemoved(hkCollidable& other) {
    if (X_RigidBody* body = X_RigidBody::get(other)) m_body.removeOverlappingRigidBody(body);
}

// One buffer for all phantoms, cleared and refilled by each query. Two queries must not run at the
// same time, and a result must be used or copied before the next one.
std::vector<X_OverlapClosestPointsDetails> X_RigidBodyPhantom::sm_closestPointDetails;

X_RigidBodyPhantom::~X_RigidBodyPhantom() = default;

void X_RigidBodyPhantom::setPhantom(std::shared_ptr<const hkShape> shape, unsigned collisionMask) {
    m_phantom = std::make_unique<hkPhantom>(std::move(shape), hkTransform(), collisionMask, &m_listener);
    // Stored as the common base type, so whoever reads it back need not know which kind of body it
    // is.
    m_phantom->setUserData(static_cast<X_RigidBody*>(this));
}

void X_RigidBodyPhantom::addToWorld(const M_Matrix4x3& displayToWorld) {
    // Leaving first makes a repeated call move the body instead of adding it twice. The transform
    // is set before the add, so that the world meets the phantom at its new place.
    removeFromWorld();
    setDisplayToWorldTransform(displayToWorld);
    X_PhysicalSimulation::requireWorld().add(*m_phantom);
    X_PhysicalSimulationStatistics::add(this);
}

void X_RigidBodyPhantom::removeFromWorld() {
    // Lets destructors and addToWorld call this without asking first, and guarantees that
    // getWorld() below is not null.
    if (!isAddedToWorld()) return;
    m_phantom->getWorld()->remove(*m_phantom);
    X_PhysicalSimulationStatistics::remove(this);
}

void X_RigidBodyPhantom::setDisplayToWorldTransform(const M_Matrix4x3& transform) {
    hkTransform place;
    X_Convert::toHTransform(place, transform);
    setTransform(place);
}

void X_RigidBodyPhantom::getDisplayToWorldTransform(M_Matrix4x3& transform) const {
    transform = X_Convert::toMMatrix4x3(m_phantom->getTransform());
}

M_Vector3 X_RigidBodyPhantom::getDisplayToWorldTranslation() const {
    return X_Convert::toMVector3(getPosition());
}

void X_RigidBodyPhantom::getAABB(M_Vector3& min, M_Vector3& max) const {
    const hkAabb box = m_phantom->getAabb();
    min = X_Convert::toMVector3(box.min);
    max = X_Convert::toMVector3(box.max);
}

void X_RigidBodyPhantom::setAABB(const M_Vector3& min, const M_Vector3& max) {
    hkAabb box;
    X_Convert::toHVector4(box.min, min);
    X_Convert::toHVector4(box.max, max);
    m_phantom->setAabb(box);
}

void X_RigidBodyPhantom::queryOverlaps(unsigned mask, std::vector<X_RigidBody*>& bodies) {
    // An entry in the overlap list only means that the boxes meet, so the shapes are tested too,
    // last because the mask is cheaper. One common bit is enough: mask 6 accepts filter info 4 but
    // not 1. Results are appended; what the caller already had in the vector stays.
    for (const hkCollidable* other : m_phantom->getOverlaps())
        if (X_RigidBody* body = get(*other);
            body && (other->getCollisionFilterInfo() & mask) && hkIsPenetrating(*m_phantom, *other))
            bodies.push_back(body);
}

const std::vector<X_OverlapClosestPointsDetails>&
X_RigidBodyPhantom::getCollisionDetails(int& closest, unsigned mask, const X_RigidBody* ignore) const {
    // Without a body to ignore this stays null and excludes nobody.
    const hkCollidable* const ignored = ignore ? ignore->getCollidable() : nullptr;
    const float tolerance = X_PhysicalSimulation::getInstance()->getTolerance();
    closest = -1;
    auto& all = sm_closestPointDetails;
    all.clear();
    for (const hkCollidable* other : m_phantom->getOverlaps()) {
        if (!(other->getCollisionFilterInfo() & mask) || other == ignored) continue;
        X_OverlapClosestPointsDetails details(*m_phantom, *other, tolerance);
        // A pair without a closest point is not stored, so it can't become the nearest either.
        if (details.closest < 0) continue;
        // The index is taken before the push, so all.size() is the place that these details are
        // about to get. Distances 0.3, -0.1 and 0.2 set closest to 0, then to 1, and leave it
        // there. Of equal distances the first wins.
        if (closest < 0 || details.distance < all[closest].distance) closest = static_cast<int>(all.size());
        all.push_back(std::move(details));
    }
    return all;
}

bool X_RigidBodyPhantom::isPenetrating(X_RigidBody*& other, M_Vector3& normal, unsigned mask,
                                       const X_RigidBody* ignore) const {
    other = nullptr;
    normal = {};
    int closest;
    const auto& all = getCollisionDetails(closest, mask, ignore);
    // Bodies in the list may be merely near; only a distance below zero is penetration, and 0 is
    // not. As this is the smallest distance, no other entry needs a look.
    if (closest < 0 || all[closest].distance >= 0) return false;
    const X_OverlapClosestPointsDetails& details = all[closest];
    // The details were built with this phantom as `a`, so `b` is the other body.
    other = get(*details.b);
    normal = X_Convert::toMVector3(details.points[details.closest].separatingNormal);
    return true;
}

bool X_RigidBodyPhantom::isPenetrating(unsigned mask, const X_RigidBody* ignore) const {
    X_RigidBody* other;
    M_Vector3 normal;
    // This too refills the shared buffer, so details fetched earlier are lost.
    return isPenetrating(other, normal, mask, ignore);
}

// Only the place is saved. Shape, layers and overlaps are not, so load needs a body whose phantom
// has already been made.
void X_RigidBodyPhantom::save(R_MemoryFile& file) {
    M_Matrix4x3 transform;
    getDisplayToWorldTransform(transform);
    file.createChunk(ChunkId, ChunkVersion);
    file << transform;
    file.closeChunk();
}

void X_RigidBodyPhantom::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    M_Matrix4x3 transform;
    X_SavedValues values(chunk.getMemoryFile());
    if (getType() == X_RigidBodyType::Character) // distances between characters need their true size
        values.readPlace(transform);
    else // triggers and bones may be stretched
        values >> transform;
    setDisplayToWorldTransform(transform);
    file.skipChunk();
}
