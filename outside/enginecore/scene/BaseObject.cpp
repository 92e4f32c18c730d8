/*
 * Keeps objects in a tree and works out where each one stands in the world. Containers hold their
 * objects in a doubly linked list whose links lie in the objects themselves. World matrices are
 * worked out when they are asked for, parents first, and MATRICES_VALID marks them as current.
 * Hence an object with valid matrices has valid ones above it, and invalidateMatrices relies on
 * that.
 */
#include "outside/enginecore/scene/BaseObject.h"

#include "bedrock/System.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"

#include <algorithm>
#include <cmath>

P_BaseObject::P_BaseObject(const P_BaseObject& other) : P_ObjectContainer(), P_UserData() {
    P_BaseObject::duplicate(other);
}

P_BaseObject::~P_BaseObject() {
    P_BaseObject::remove();
    removeAll();
}

void P_BaseObject::duplicate(const P_BaseObject& other) {
    P_UserData::duplicate(other);
    setObjectMatrix(other.m_objectMatrix);
    m_boundingBoxMin = other.m_boundingBoxMin;
    m_boundingBoxMax = other.m_boundingBoxMax;
    m_boundingRadius = other.m_boundingRadius;
    m_collisionMask = other.m_collisionMask;
    m_collisionGroup = other.m_collisionGroup;
    copyFlags(other);
}

void P_BaseObject::copyFlags(const P_BaseObject& other) {
    // The world matrices are not copied, so this object keeps its own MATRICES_VALID, which
    // setObjectMatrix has just cleared in duplicate. The other flags come over: 0x60 copied onto
    // 0x40 gives 0x40.
    m_flags = std::uint16_t((other.m_flags & ~MATRICES_VALID) | (m_flags & MATRICES_VALID));
}

void P_BaseObject::dump(bool withChildren) const {
    const M_Vector3& position = getPosition();
    Sys->verbose("%s \"%s\" at (%g, %g, %g)%s\n", getObjectType(), getName(), position.x, position.y,
                 position.z, isEnabled() ? "" : ", disabled");
    if (withChildren) dumpChildren();
}

void P_BaseObject::dumpChildren() const {
    for (const P_BaseObject* object = getFirstObject(); object; object = object->getNextObject())
        object->dump(true);
}

P_Scene* P_BaseObject::getScene() { return m_parent ? m_parent->getScene() : nullptr; }

void P_BaseObject::addTo(P_ObjectContainer* container) {
    remove();
    m_parent = container;
    m_parentObject = dynamic_cast<P_BaseObject*>(container);
    // Read after remove, so that an object added again to its own container moves to the end of
    // the list.
    m_previousObject = container->m_lastObject;
    (m_previousObject ? m_previousObject->m_nextObject : container->m_firstObject) = this;
    container->m_lastObject = this;
    invalidateMatrices();
    if (getScene()) comeIntoScene();
}

void P_BaseObject::comeIntoScene() {
    linkToScene();
    for (P_BaseObject* object = getFirstObject(); object; object = object->m_nextObject)
        object->comeIntoScene();
}

void P_BaseObject::remove() {
    if (!m_parent) return;
    // Has to come before m_parent is cleared, since getScene finds the scene through it.
    if (P_Scene* const scene = getScene()) scene->forget(this);
    (m_previousObject ? m_previousObject->m_nextObject : m_parent->m_firstObject) = m_nextObject;
    (m_nextObject ? m_nextObject->m_previousObject : m_parent->m_lastObject) = m_previousObject;
    P_ObjectContainer* const parent = m_parent;
    m_parent = nullptr;
    m_parentObject = m_previousObject = m_nextObject = nullptr;
    invalidateMatrices();
    parent->objectRemoved(this);
}

void P_BaseObject::setPosition(const M_Vector3& position) { accessObjectMatrix().translation = position; }

void P_BaseObject::setObjectToWorldMatrix(const M_Matrix4x3& matrix) {
    // A point goes through the object's matrix first and then the parent's, so the parent's
    // inverse on the right cancels the latter: under an unturned, unscaled parent at x = 10, a
    // wanted x of 12 is stored as 2.
    setObjectMatrix(m_parentObject ? matrix * m_parentObject->getWorldToObjectMatrix() : matrix);
}

void P_BaseObject::calculateObjectToWorldMatrix() const {
    m_objectToWorld = m_objectMatrix;
    if (m_parentObject) m_objectToWorld *= m_parentObject->getObjectToWorldMatrix();
    m_worldToObject = m_objectToWorld;
    m_worldToObject.invert();
    m_flags |= MATRICES_VALID;
}

void P_BaseObject::invalidateMatrices() {
    if (!hasFlag(MATRICES_VALID)) return; // and so those below it are not valid either
    setFlag(MATRICES_VALID, false);
    for (P_BaseObject* object = getFirstObject(); object; object = object->m_nextObject)
        object->invalidateMatrices();
}

float P_BaseObject::getBoundingRadius() { return updateBounds(), m_boundingRadius; }
const M_Vector3& P_BaseObject::getBoundingBoxMin() { return updateBounds(), m_boundingBoxMin; }
const M_Vector3& P_BaseObject::getBoundingBoxMax() { return updateBounds(), m_boundingBoxMax; }

void P_BaseObject::calculateBoundingVolumes() {
    m_boundingRadius = 0;
    m_boundingBoxMin = m_boundingBoxMax = {};
    setFlag(BOUNDS_VALID, true);
}

float P_BaseObject::getBoundingRadiusInWorld() {
    const M_Matrix3& matrix = getObjectToWorldMatrix().rotation;
    float scaleSquared = 0;
    // Rows show a scale applied before the turn, columns one applied after it. With a turn of 45
    // degrees about z and then a scale of 3 along x, the longest row measures about 2.24 but the
    // longest column 3.
    for (const M_Matrix3& axes : {matrix, matrix.transposed()}) // scaled before it was turned, or after
        for (const M_Vector3& axis : axes.rows) scaleSquared = std::max(scaleSquared, axis.lengthSquared());
    return getBoundingRadius() * std::sqrt(scaleSquared);
}

bool P_BaseObject::isInsideViewVolume(P_Camera* camera) {
    int mask = camera->getPlaneMask();
    if (hasFlag(SPHERE_TEST)) mask = camera->testSphere(getPosition(), getBoundingRadiusInWorld());
    // Zero means wholly inside and below zero wholly outside, so the box is tested only while
    // planes still cut. Without a sphere test the mask holds the camera's planes in use, which is
    // above zero.
    if (hasFlag(BOX_TEST) && mask > 0)
        mask = camera->testBox(getBoundingBoxMin(), getBoundingBoxMax(), getObjectToWorldMatrix());
    m_clipMask = std::max(mask, 0);
    return mask >= 0;
}
