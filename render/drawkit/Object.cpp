/*
 * Keeps a tree of placements and works out world matrices on demand. A change marks the object and
 * all below it as out of date; a getter then brings its ancestors up to date before itself.
 * Siblings form a doubly linked list, whose ends the parent knows.
 */
#include "render/drawkit/Object.h"

R::Object::~Object() {
    // Each remove() moves m_firstChild on, which ends the loop. The children live on as roots,
    // with their own matrices unchanged.
    remove();
    while (m_firstChild) m_firstChild->remove();
}

void R::Object::setPosition(const M_Vector3& position) {
    m_local.translation = position;
    invalidate();
}

void R::Object::setRotation(const M_Matrix3& rotation) {
    m_local.rotation = rotation;
    invalidate();
}

void R::Object::setMatrix(const M_Matrix4x3& matrix) {
    m_local = matrix;
    invalidate();
}

void R::Object::move(const M_Vector3& by) {
    m_local.translation += by;
    invalidate();
}

// Turns the object where it stands. A rotation given to transform() would also swing its position
// around the parent's origin.
void R::Object::rotate(const M_Matrix3& rotation) {
    m_local.rotation *= rotation;
    invalidate();
}

void R::Object::transform(const M_Matrix4x3& matrix) {
    m_local *= matrix;
    invalidate();
}

const M_Matrix4x3& R::Object::getLocalToWorldMatrix() const {
    validate();
    return m_localToWorld;
}

const M_Matrix4x3& R::Object::getWorldToLocalMatrix() const {
    validate();
    return m_worldToLocal;
}

void R::Object::addTo(Object* parent) {
    // The parent must not be null, nor lie below this object: validate() would then climb in a
    // circle.
    if (parent == m_parent) return;
    remove();
    m_parent = parent;
    m_previous = parent->m_lastChild;
    (m_previous ? m_previous->m_next : parent->m_firstChild) = this;
    parent->m_lastChild = this;
    // Needed for a former root, which may still be valid and which remove() left alone.
    invalidate();
}

void R::Object::remove() {
    if (!m_parent) return;
    invalidate();
    (m_previous ? m_previous->m_next : m_parent->m_firstChild) = m_next;
    (m_next ? m_next->m_previous : m_parent->m_lastChild) = m_previous;
    m_parent = m_next = m_previous = nullptr;
}

void R::Object::invalidate() {
    // Stopping here is right because validate() makes the parent valid before the child.
    if (!m_valid) return; // nor is anything below it
    m_valid = false;
    for (Object* child = m_firstChild; child; child = child->m_next) child->invalidate();
}

void R::Object::validate() const {
    if (m_valid) return;
    m_localToWorld = m_parent ? m_local * m_parent->getLocalToWorldMatrix() : m_local;
    m_worldToLocal = m_localToWorld;
    m_worldToLocal.invert();
    m_valid = true;
}
