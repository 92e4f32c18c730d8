/*
 * Turns the polygon of a portal into a thin convex phantom and keeps both sides informed about who
 * overlaps it. Overlap events arrive through the listener of the base class; the portal updates
 * its own list first and then that of the body, if its type keeps one. The two lists must change
 * together, or one side would hold a stale pointer.
 */
#include "runtime/bodysim/RigidBodyPortal.h"

#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokHelpers.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"
#include "runtime/bodysim/RigidBodyLevelItem.h"
#include "runtime/bodysim/RigidBodyRagdollBone.h"

namespace {

constexpr float HalfThickness = 0.05f;

// Calls visit on the bodies that keep a list of portals. Characters hear of the portal by themselves.
template <class Visit> void visitKeeper(X_RigidBody* body, Visit&& visit) {
    // The type alone decides the cast, so each case must name the class that returns it. A class
    // added here needs addOverlappingPortal and removeOverlappingPortal.
    switch (body->getType()) {
    case X_RigidBodyType::DynamicObject:
        return visit(static_cast<X_RigidBodyDynamicObject&>(*body));
    case X_RigidBodyType::LevelItem:
        return visit(static_cast<X_RigidBodyLevelItem&>(*body));
    case X_RigidBodyType::RagdollBone:
        return visit(static_cast<X_RigidBodyRagdollBone&>(*body));
    default:
        return;
    }
}

} // namespace

X_RigidBodyPortal::X_RigidBodyPortal(const std::vector<M_Vector3>& polygon, const M_Vector3& normal,
                                     X_RuntimePortalBase* runtimePortal)
    : m_runtimePortal(runtimePortal) {
    hkArray<hkVector4> vertices, planes;
    // A flat polygon has no volume, so each corner is used twice. Four corners give eight
    // vertices; with the normal (0, 0, 1), a corner at z = 2 yields 2.05 and 1.95.
    for (const float side : {HalfThickness, -HalfThickness})
        for (const M_Vector3& corner : polygon)
            X_Convert::toHVector4(vertices.emplace_back(), corner + normal * side);
    calculatePlaneEquations(planes, vertices);
    setPhantom(std::make_shared<hkConvexVerticesShape>(vertices, std::move(planes)),
               X_CollisionLayers::Portal);
}

X_RigidBodyPortal::~X_RigidBodyPortal() {
    // Must be done here, while the virtual removeOverlappingRigidBody still reaches this class; it
    // takes the portal out of the lists of the bodies.
    removeFromWorld();
    clearOverlaps(m_overlappingBodies);
}

void X_RigidBodyPortal::calculatePlaneEquations(hkArray<hkVector4>& planes,
                                                const hkArray<hkVector4>& vertices) {
    X_HavokHelpers::computeConvexHullPlanes(planes, vertices.data(), static_cast<int>(vertices.size()),
                                            sizeof(hkVector4), "<unknown portal>");
}

void X_RigidBodyPortal::addOverlappingRigidBody(X_RigidBody* body) {
    addOverlap(m_overlappingBodies, body);
    visitKeeper(body, [&](auto& keeper) { keeper.addOverlappingPortal(this); });
}

void X_RigidBodyPortal::removeOverlappingRigidBody(X_RigidBody* body) {
    removeOverlap(m_overlappingBodies, body);
    visitKeeper(body, [&](auto& keeper) { keeper.removeOverlappingPortal(this); });
}
