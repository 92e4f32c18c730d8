#pragma once

#include <memory>
#include <string>

class P_DeviceDependentVirtualObject;
class P_DirectionalLight;
class P_LineBuffer;
class P_LinePrimitive;
class P_ParticleBuffer;
class P_ParticlePrimitive;
class P_PointLight;
class P_SkinMesh;
class P_SpotLight;
class P_TriangleBuffer;
class P_TriangleMesh;
class P_VertexBuffer;
class P_VertexFormat;
class P_VirtualObject;

// Makes the primitives and buffers that scenes are built from, in the form that a driver can draw.
//
// As with P_Driver, the class itself is the one that serves before another is started. What it makes holds
// the same data and is never drawn: when another runs, objects have that one make copies, which they draw.
class P_CPUDriver {
public:
    P_CPUDriver() = default;
    virtual ~P_CPUDriver();
    P_CPUDriver(const P_CPUDriver&) = delete;
    P_CPUDriver& operator=(const P_CPUDriver&) = delete;

    // The one that was started last. Never null.
    static P_CPUDriver* m_initializedCPUDriver;

    const char* getName() const { return m_name.c_str(); }
    int getCPUDriverID() const { return m_id; }
    int getAPI_ID() const { return m_apiID; } // 0 goes with every driver

    void init(); // after the driver that it goes with, and that stops it in the end
    void deinit();

    virtual bool supportsParticleSystems() const { return true; }

    virtual std::unique_ptr<P_DeviceDependentVirtualObject>
    createDeviceDependentVirtualObject(P_VirtualObject* object);
    virtual std::unique_ptr<P_TriangleMesh> createTriangleMesh(const P_VertexFormat& format);
    virtual std::unique_ptr<P_SkinMesh> createSkinMesh(const P_VertexFormat& format);
    virtual std::unique_ptr<P_ParticlePrimitive> createParticlePrimitive();
    virtual std::unique_ptr<P_LinePrimitive> createLinePrimitive();
    virtual std::unique_ptr<P_VertexBuffer> createVertexBuffer();
    virtual std::unique_ptr<P_TriangleBuffer> createTriangleBuffer();
    virtual std::unique_ptr<P_ParticleBuffer> createParticleBuffer();
    virtual std::unique_ptr<P_LineBuffer> createLineBuffer();

    // Store a light in a slot of the device, where it stays switched off: objects switch on those that touch
    // them.
    virtual void prepareSceneDirectionalLight(P_DirectionalLight* /*light*/, int /*slot*/) {}
    virtual void prepareScenePointLight(P_PointLight* /*light*/, int /*slot*/) {}
    virtual void prepareSceneSpotLight(P_SpotLight* /*light*/, int /*slot*/) {}

protected:
    // A driver's constructor says what it is and, once it is complete, hands itself to the device, which then
    // owns it. Its destructor first takes itself out again.
    void linkCPUDriver(const char* name, int CPUDriverID, int API_ID);
    void initialize();
    void deinitialize();

private:
    std::string m_name;
    int m_id = 0, m_apiID = 0;
};
