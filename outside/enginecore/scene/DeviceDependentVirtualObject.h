#pragma once

class P_DirectionalLight;
class P_PointLight;
class P_SpotLight;
class P_VirtualObject;

// What a driver keeps for an object: as a rule the lights that touch it. Drivers derive theirs from it.
class P_DeviceDependentVirtualObject {
public:
    explicit P_DeviceDependentVirtualObject(P_VirtualObject* object) : m_object(object) {}
    P_DeviceDependentVirtualObject(const P_DeviceDependentVirtualObject&) = delete;
    P_DeviceDependentVirtualObject& operator=(const P_DeviceDependentVirtualObject&) = delete;
    virtual ~P_DeviceDependentVirtualObject() = default;

    P_VirtualObject* getVirtualObject() const { return m_object; }

    // Called each frame before the object's primitives are processed. It walks over the object's light
    // collisions and lets each light prepare itself, which calls one of the three that follow.
    virtual void prepareProcess() {}
    virtual void prepareDirectionalLight(P_DirectionalLight* /*light*/) {}
    virtual void preparePointLight(P_PointLight* /*light*/) {}
    virtual void prepareSpotLight(P_SpotLight* /*light*/) {}

private:
    P_VirtualObject* m_object;
};
