#pragma once

#include "outside/maths/Matrix4x3.h"

namespace R {

// A placement in a hierarchy. Its own matrix is relative to its parent; what follows from that in the world
// is worked out when it is asked for. Links own nothing.
class Object {
public:
    Object() = default;
    virtual ~Object(); // leaves its parent and lets go of its children
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    void setPosition(const M_Vector3& position);
    void setRotation(const M_Matrix3& rotation);
    void setMatrix(const M_Matrix4x3& matrix);
    void move(const M_Vector3& by);
    // These two take place after what the matrix does already.
    void rotate(const M_Matrix3& rotation);
    void transform(const M_Matrix4x3& matrix);

    const M_Vector3& getPosition() const { return m_local.translation; }
    const M_Matrix3& getRotation() const { return m_local.rotation; }
    const M_Matrix4x3& getMatrix() const { return m_local; }

    const M_Matrix4x3& getLocalToWorldMatrix() const;
    const M_Matrix4x3& getWorldToLocalMatrix() const;
    const M_Matrix3& getWorldRotation() const { return getLocalToWorldMatrix().rotation; }
    const M_Vector3& getWorldPosition() const { return getLocalToWorldMatrix().translation; }

    // As the last child; nothing happens when the object is a child of this parent already.
    void addTo(Object* parent);
    void remove(); // with its children

    Object* getParent() const { return m_parent; }
    Object* getNextSibling() const { return m_next; }
    Object* getPrevSibling() const { return m_previous; }
    Object* getFirstChild() const { return m_firstChild; }
    Object* getLastChild() const { return m_lastChild; }

private:
    void invalidate();
    void validate() const;

    Object *m_parent = nullptr, *m_next = nullptr, *m_previous = nullptr;
    Object *m_firstChild = nullptr, *m_lastChild = nullptr;
    M_Matrix4x3 m_local;
    // Derived. An object is only valid when its parent is.
    mutable M_Matrix4x3 m_localToWorld, m_worldToLocal;
    mutable bool m_valid = false;
};

} // namespace R
