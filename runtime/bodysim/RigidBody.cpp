/*
 * Answers questions about a body by looking into its shape, which may be a single shape or a list
 * of parts, each perhaps moved by a transform, with a part's geometry as its user data. Around
 * that it keeps two kinds of books: reference counts of geometries that bodies share, and overlap
 * lists, where a list knows its bodies and a body the lists it stands in, so that a dying body can
 * take itself out of them.
 */
#include "runtime/bodysim/RigidBody.h"

#include "bedrock/Memory.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokGeometry.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/OverlapClosestPointsDetails.h"
#include "runtime/bodysim/PhysicalSimulation.h"

#include <algorithm>

namespace {

constexpr float Far = std::numeric_limits<float>::max();

// Whatever a body is made of: the children of a list, or its only shape.
const hkShape& getPart(const hkShape& shape, int index) {
    // A shape that is no list counts as its own only part, and the index is not looked at.
    return shape.getType() == hkShape::Type::List ? static_cast<const hkListShape&>(shape).getChild(index)
                                                  : shape;
}

const hkTransformShape* asMoved(const hkShape& shape) {
    return shape.getType() == hkShape::Type::Transform ? static_cast<const hkTransformShape*>(&shape)
                                                       : nullptr;
}

} // namespace

X_RigidBody::~X_RigidBody() {
    for (std::vector<X_RigidBody*>* list : m_listedIn) std::erase(*list, this);
}

void X_RigidBody::freeRigidBodyAndGeometries(X_RigidBody* body) {
    // Gathered first, for they are reached through the shape, and so no longer once the body is
    // deleted. A geometry used by two parts is listed twice, just as shareGeometries() counts it
    // twice.
    std::vector<X_HavokGeometry*> geometries;
    if (body->isGeometric())
        for (int i = 0; i < body->getGeometryCount(); ++i)
            if (X_HavokGeometry* geometry = body->getGeometry(i)) geometries.push_back(geometry);
    body->removeFromWorld();
    R_delete(body);
    for (X_HavokGeometry* geometry : geometries)
        if (--geometry->accessReferenceCount() <= 0) X_HavokGeometry::freeGeometryAndArrays(geometry);
}

void X_RigidBody::shareGeometries(const X_RigidBody& source) {
    for (int i = 0; i < source.getGeometryCount(); ++i)
        if (X_HavokGeometry* geometry = source.getGeometry(i)) ++geometry->accessReferenceCount();
}

// Leaves material and geometry as the caller set them.
void X_RigidBody::extractCollisionDetails(int&, const X_HavokGeometry*&, const X_LineSegment&,
                                          const hkShape::hkRayResults&, const hkCollidable*) const {}

int X_RigidBody::getGeometryCount() const {
    const hkShape* shape = getCollidable()->getShape();
    return shape->getType() == hkShape::Type::List ? static_cast<const hkListShape*>(shape)->getChildCount()
                                                   : 1;
}

X_HavokGeometry* X_RigidBody::getGeometry(int index) const {
    const hkShape& part = getPart(*getCollidable()->getShape(), index);
    const hkTransformShape* moved = asMoved(part);
    return static_cast<X_HavokGeometry*>((moved ? moved->getChild() : part).getUserData());
}

int X_RigidBody::getConcaveGeometryCount() const {
    int count = 0;
    for (int i = 0; i < getGeometryCount(); ++i)
        if (const X_HavokGeometry* geometry = getGeometry(i)) count += !geometry->isConvex();
    return count;
}

void X_RigidBody::getGeometryLocalTransform(M_Matrix4x3& transform, int index) const {
    const hkTransformShape* moved = asMoved(getPart(*getCollidable()->getShape(), index));
    transform = moved ? X_Convert::toMMatrix4x3(moved->getTransform()) : M_Matrix4x3();
}

bool X_RigidBody::intersects(const X_RigidBody* other) const {
    return getCollidable() != other->getCollidable() &&
           hkIsPenetrating(*getCollidable(), *other->getCollidable());
}

float X_RigidBody::getDistance(M_Vector3& normal, M_Vector3& point, const X_RigidBody* other) const {
    normal = point = {};
    if (getCollidable() == other->getCollidable()) return Far;
    const X_OverlapClosestPointsDetails details(*getCollidable(), *other->getCollidable(),
                                                X_PhysicalSimulation::getInstance()->getTolerance());
    // With no point found, normal and point stay zero.
    if (details.closest >= 0) {
        normal = X_Convert::toMVector3(details.points[details.closest].separatingNormal);
        point = X_Convert::toMVector3(details.points[details.closest].position);
    }
    return details.distance;
}

float X_RigidBody::getDistance(const X_RigidBody* other) const {
    M_Vector3 normal, point;
    return getDistance(normal, point, other);
}

// The probe's own radius is taken off: at 0.05, a centre 0.01 below the surface has a distance of
// -0.06 and counts as inside, one 0.01 above has -0.04 and does not.
bool X_RigidBody::isInside(const M_Vector3& point) const {
    const hkSphereShape probe(0.05f);
    hkTransform place, ownPlace;
    X_Convert::toHVector4(place.translation, point);
    getTransform(ownPlace);
    hkArray<hkContactPoint> points;
    hkGetClosestPoints(probe, place, *getCollidable()->getShape(), ownPlace, 0, points);
    return std::any_of(points.begin(), points.end(), [&](const hkContactPoint& contact) {
        return contact.getDistance() < -probe.getRadius();
    });
}

// Gives centre and radius of a body that is a single sphere, moved or not; for anything else,
// lists included, the result is empty.
void X_RigidBody::getSphereList(std::vector<M_Vector4>& spheres) const {
    spheres.clear();
    hkTransform place;
    getTransform(place);
    const hkShape* shape = getCollidable()->getShape();
    if (const hkTransformShape* moved = asMoved(*shape)) {
        place = place * moved->getTransform();
        shape = &moved->getChild();
    }
    if (shape->getType() == hkShape::Type::Sphere)
        spheres.emplace_back(X_Convert::toMVector3(place.translation),
                             static_cast<const hkSphereShape*>(shape)->getRadius());
}

void X_RigidBody::addOverlap(std::vector<X_RigidBody*>& list, X_RigidBody* body) {
    if (std::find(list.begin(), list.end(), body) != list.end()) return;
    const R_MemoryScope scope("Physical Simulation");
    list.push_back(body);
    // The body keeps the list's address, so a list must not move while it has entries, and needs
    // clearOverlaps() before it goes.
    body->m_listedIn.push_back(&list);
}

void X_RigidBody::removeOverlap(std::vector<X_RigidBody*>& list, X_RigidBody* body) {
    if (std::erase(list, body)) std::erase(body->m_listedIn, &list);
}

void X_RigidBody::clearOverlaps(std::vector<X_RigidBody*>& list) {
    for (X_RigidBody* body : list) std::erase(body->m_listedIn, &list);
    list.clear();
}

// The geometry is set as soon as the part has one, the material only if the part has indices and a
// triangle is found; otherwise the caller's values remain.
void X_RigidBody::extractHullDetails(int& surfaceMaterial, const X_HavokGeometry*& geometry,
                                     const X_LineSegment& segment, const hkShape::hkRayResults& hit) const {
    // A hit with a child index below 0 is taken to be on part 0.
    const int part = std::max(hit.child, 0);
    const X_HavokGeometry* const own = getGeometry(part);
    if (!own) return;
    geometry = own;
    if (!own->getSurfaceMaterialIndices()) return;
    // worldToPart first holds the way from the part to the body, then on to the world, and becomes
    // what its name says by the inversion.
    M_Matrix4x3 worldToPart, bodyToWorld;
    getGeometryLocalTransform(worldToPart, part);
    getDisplayToWorldTransform(bodyToWorld);
    (worldToPart *= bodyToWorld).invert();
    const int triangle = own->findTriangle(segment.getStart() * worldToPart, segment.getEnd() * worldToPart);
    if (triangle >= 0) surfaceMaterial = own->getSurfaceMaterialIndices()[triangle];
}
