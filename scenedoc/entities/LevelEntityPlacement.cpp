/*
 * Keeps the world position, world rotation and inverse rotation of entities in step with their
 * local placement, and answers ray and sphere questions. A change of local values drops the cached
 * bounds of the subtree; then handleHierarchy walks down from the entity and derives world values
 * from those of the parent. Vectors are rows, so a point is rotated first and moved second, and a
 * child's matrix stands to the left of its parent's. Reparenting and changes of space rewrite
 * local values alone: the world values follow when handleHierarchy next runs.
 */
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/LevelEntity.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Placement = M_Matrix4x3d;

} // namespace

void KV_LevelEntity::setPosition(const Vector& position) {
    m_position = position;
    // Drops the bounds of the whole subtree first, since placeIn drops them only where a world
    // value really differs.
    invalidatePosition();
    handleOwnHierarchy();
}

void KV_LevelEntity::setRotation(const Matrix& rotation) {
    m_rotation = rotation;
    invalidatePosition();
    handleOwnHierarchy();
}

Vector KV_LevelEntity::worldTransform(const Vector& point) const {
    return point * m_worldRotation + m_worldPosition;
}

// Undoes worldTransform in the opposite order, shift before rotation. For an unrotated entity at
// (5, 0, 0), the world point (6, 0, 0) becomes (1, 0, 0).
Vector KV_LevelEntity::worldToObject(const Vector& point) const {
    return (point - m_worldPosition) * m_inverseWorldRotation;
}

// A direction has no place, so the world position stays out of it.
Vector KV_LevelEntity::vectorWorldToObject(const Vector& direction) const {
    return direction * m_inverseWorldRotation;
}

Vector KV_LevelEntity::inParentSpace(const Vector& point) const { return point * m_rotation + m_position; }

void KV_LevelEntity::handleHierarchy(const Vector& parentPosition, const Matrix& parentRotation, bool force) {
    // Without force, a hidden entity ends the walk here, and everything below it keeps its old
    // world values.
    if (!force && !isVisible()) return;
    placeIn(parentPosition, parentRotation);
    for (KV_LevelEntity* child : m_children) child->handleHierarchy(m_worldPosition, m_worldRotation, force);
}

bool KV_LevelEntity::placeIn(const Vector& parentPosition, const Matrix& parentRotation) {
    // The old values are swapped out for the exact comparison below. The transpose serves as the
    // inverse, which holds only while the rows of the world rotation are perpendicular and of unit
    // length.
    const Vector position = std::exchange(m_worldPosition, m_position * parentRotation + parentPosition);
    const Matrix rotation = std::exchange(m_worldRotation, m_rotation * parentRotation);
    m_inverseWorldRotation = m_worldRotation.transposed();
    if (position == m_worldPosition && rotation == m_worldRotation) return false;
    invalidateBounds();
    return true;
}

// Rotations were made from single-precision sines: transposing them would move a child a little with every
// new parent. A broken one is not worth more.
Placement KV_LevelEntity::inverse(const Placement& placement) {
    if (std::abs(placement.rotation.determinant()) > 1e-3) return Placement(placement).invert();
    const Matrix back = placement.rotation.transposed();
    return {back, -(placement.translation * back)};
}

void KV_LevelEntity::handleOwnHierarchy() {
    // The parent's world values are used as they stand, so they must be current. A root is placed
    // as if under an unrotated parent at the origin.
    if (m_pParent)
        handleHierarchy(m_pParent->m_worldPosition, m_pParent->m_worldRotation, true);
    else
        handleParenting(true);
}

void KV_LevelEntity::handleParenting(bool) { handleHierarchy({}, {}, true); }

void KV_LevelEntity::makeChild(KV_LevelEntity* child, KV_LevelEntity* oldParent) {
    if (!oldParent) return;
    // Goes from the old parent's space to the world and from there into this entity's, so the
    // child stays where it is. Unrotated, with the old parent at x = 10, this one at 4 and the
    // child at local 2, the change is +6: local 8, and still 12 in the world.
    child->reexpress(Placement(oldParent->m_worldRotation, oldParent->m_worldPosition) *
                     inverse({m_worldRotation, m_worldPosition}));
}

void KV_LevelEntity::reexpress(const Placement& change) {
    m_position = m_position * change;
    m_rotation = m_rotation * change.rotation;
    // Keyframes are held in the same space as the local placement, so they have to move with it.
    if (auto* const animated = dynamic_cast<KV_AnimationInterface*>(this))
        animated->transformKeyframes(change);
}

void KV_LevelEntity::changeSpace(KV_LevelEntity* other) {
    changeSpaceExplicit({other->m_rotation, other->m_position});
}

void KV_LevelEntity::changeSpaceExplicit(const Placement& space) {
    // Must be worked out before the own placement is overwritten. Moving from x = 10 to 7 gives
    // the children +3, so one at local 1 goes to 4 and stays at 11 in the parent's space.
    const Placement change = Placement(m_rotation, m_position) * inverse(space);
    for (KV_LevelEntity* child : m_children) child->reexpress(change);
    m_position = space.translation;
    m_rotation = space.rotation;
}

// Bounds and picking

void KV_LevelEntity::clearBoundingBox(Vector& min, Vector& max) {
    // An empty box is inside out, so that the first point checked becomes both its minimum and its
    // maximum.
    const double largest = std::numeric_limits<double>::max();
    min = {largest, largest, largest};
    max = -min;
}

void KV_LevelEntity::checkBoundingBox(const Vector& point, Vector& min, Vector& max) {
    for (int axis = 0; axis < 3; ++axis) {
        min[axis] = std::min(min[axis], point[axis]);
        max[axis] = std::max(max[axis], point[axis]);
    }
}

bool KV_LevelEntity::intersectRay(Vector&, double&, const Vector&, const Vector&, bool, bool, PolygonFilter) {
    return false;
}

// With relative set, the origin is already measured from the entity's world position. A radius of
// 0 counts as a miss, and distance may be null. From inside the sphere the entry lies behind the
// origin, so the distance becomes 0.
bool KV_LevelEntity::rayToBoundingVolume(double* distance, const Vector& origin, const Vector& direction,
                                         bool relative) const {
    const double radius = getBoundingRadius();
    double entry, exit;
    if (radius == 0 ||
        !intersectSphere(relative ? origin : origin - m_worldPosition, direction, radius, entry, exit))
        return false;
    if (distance) *distance = std::max(entry, 0.0);
    return true;
}

bool KV_LevelEntity::intersectSphere(const Vector& origin, const Vector& direction, double radius,
                                     double& entry, double& exit) {
    // Solves the quadratic with a leading factor of 1, so the direction must have unit length.
    // From (0, 0, -5) along (0, 0, 1) with radius 1, b is -10 and the discriminant 4, giving entry
    // 4 and exit 6. A sphere wholly behind the origin has a negative exit and is a miss.
    const double b = 2 * origin.dot(direction);
    const double discriminant = b * b - 4 * (origin.lengthSquared() - radius * radius);
    if (discriminant < 0) return false;
    const double root = std::sqrt(discriminant);
    entry = (-b - root) / 2;
    exit = (root - b) / 2;
    return exit >= 0;
}

// Derived data

void KV_LevelEntity::invalidateObject(bool geometry) {
    invalidateBounds();
    for (KV_LevelEntity* child : m_children) child->invalidateObject(geometry);
}

void KV_LevelEntity::invalidateMapping() {
    for (KV_LevelEntity* child : m_children) child->invalidateMapping();
}

void KV_LevelEntity::invalidatePosition() {
    invalidateBounds();
    for (KV_LevelEntity* child : m_children) child->invalidatePosition();
}
