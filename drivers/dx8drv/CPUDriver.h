/*
 * Declares the factory and light half of the Direct3D driver, called by the engine through
 * P_CPUDriver. It has no data members of its own.
 */
#pragma once

#include "outside/enginecore/driver/CPUDriver.h"

// Makes what the Direct3D driver draws, and stores the scene's lights in the device.
class P_D3DCPUDriver : public P_CPUDriver {
public:
    P_D3DCPUDriver();
    ~P_D3DCPUDriver() override;

    // What the create methods return belongs to the caller.
    std::unique_ptr<P_DeviceDependentVirtualObject>
    createDeviceDependentVirtualObject(P_VirtualObject* object) override;
    std::unique_ptr<P_TriangleMesh> createTriangleMesh(const P_VertexFormat& format) override;
    std::unique_ptr<P_SkinMesh> createSkinMesh(const P_VertexFormat& format) override;
    std::unique_ptr<P_ParticlePrimitive> createParticlePrimitive() override;
    std::unique_ptr<P_LinePrimitive> createLinePrimitive() override;
    std::unique_ptr<P_VertexBuffer> createVertexBuffer() override;
    std::unique_ptr<P_TriangleBuffer> createTriangleBuffer() override;
    std::unique_ptr<P_ParticleBuffer> createParticleBuffer() override;
    std::unique_ptr<P_LineBuffer> createLineBuffer() override;

    // The slot is the device's light index. A second light prepared for the same slot replaces the
    // first, and each needs a device at the time of the call.
    void prepareSceneDirectionalLight(P_DirectionalLight* light, int slot) override;
    void prepareScenePointLight(P_PointLight* light, int slot) override;
    void prepareSceneSpotLight(P_SpotLight* light, int slot) override;
};
