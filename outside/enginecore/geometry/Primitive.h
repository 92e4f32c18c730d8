#pragma once

#include <memory>

class P_Buffer;
class P_CPUDriver;
class P_SortBuffer;
class P_VirtualObject;

// Something that an object shows: a mesh, lines or particles. CPU drivers make them, in their own kinds.
class P_Primitive {
public:
    explicit P_Primitive(P_CPUDriver* driver) : m_driver(driver) {}
    P_Primitive(const P_Primitive&) = delete;
    P_Primitive& operator=(const P_Primitive&) = delete;
    virtual ~P_Primitive() = default;

    P_CPUDriver* getCPUDriver() const { return m_driver; }

    // With the same data, made by the given driver and so of its kind: drivers need not override it.
    virtual std::unique_ptr<P_Primitive> createDuplicate(P_CPUDriver* driver) const = 0;

    // What tells where it lies, and with it the bounds of its object. Null when these leave it out.
    virtual P_Buffer* getPlaces() { return nullptr; }

    // Has the device hold what can be held ahead of drawing.
    virtual void preload() {}
    // Fills the output primitive of the object's instance, and the sort buffer when the instance sorts.
    virtual void process(P_VirtualObject* /*object*/, int /*instance*/, P_SortBuffer* /*sortBuffer*/) {}

    // When the device runs out of memory: frees the copy that has not been drawn for the longest time. False
    // when only those are left that are being drawn now.
    static bool deleteOneDeviceDependent();

private:
    P_CPUDriver* m_driver;
};
