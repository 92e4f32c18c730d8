#pragma once

class P_BaseObject;
class P_Scene;

// Something that objects are added to: a scene, or another object. It links them and never owns them; whoever
// goes first, the object or its container, unlinks the two.
class P_ObjectContainer {
public:
    P_ObjectContainer() = default;
    P_ObjectContainer(const P_ObjectContainer&) = delete;
    P_ObjectContainer& operator=(const P_ObjectContainer&) = delete;
    virtual ~P_ObjectContainer() = default;

    virtual P_Scene* getScene() = 0; // null while it is in none

    // In the order in which they were added; P_BaseObject::getNextObject goes on.
    P_BaseObject* getFirstObject() const { return m_firstObject; }

protected:
    virtual void objectRemoved(P_BaseObject* /*object*/) {}
    void removeAll(); // for destructors, while getScene still answers

private:
    friend P_BaseObject;

    P_BaseObject *m_firstObject = nullptr, *m_lastObject = nullptr;
};
