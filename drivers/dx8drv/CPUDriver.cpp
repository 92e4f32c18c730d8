/*
 * Hands out the Direct3D kinds of the engine's meshes, primitives and buffers, and turns scene
 * lights into D3DLIGHT8 records for the running device. Meshes and primitives are made with a
 * pointer to this driver, buffers without one. A light gets its type and colours in makeLight(),
 * its place and reach in makePositional() if it has one, and ends in store(), which writes it to a
 * slot. The device is looked up anew for each light, so nothing here holds on to it.
 */
#include "drivers/dx8drv/CPUDriver.h"

#include "drivers/dx8drv/Conversion.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/LineBuffer.h"
#include "drivers/dx8drv/LinePrimitive.h"
#include "drivers/dx8drv/ParticleBuffer.h"
#include "drivers/dx8drv/ParticlePrimitive.h"
#include "drivers/dx8drv/SkinMesh.h"
#include "drivers/dx8drv/TriangleBuffer.h"
#include "drivers/dx8drv/TriangleMesh.h"
#include "drivers/dx8drv/VertexBuffer.h"
#include "drivers/dx8drv/VirtualObject.h"
#include "outside/enginecore/scene/DirectionalLight.h"
#include "outside/enginecore/scene/SpotLight.h"

#include <algorithm>
#include <numbers>

P_D3DCPUDriver::P_D3DCPUDriver() {
    linkCPUDriver("D3D8", 1, 1);
    initialize();
}

P_D3DCPUDriver::~P_D3DCPUDriver() { deinitialize(); }

std::unique_ptr<P_DeviceDependentVirtualObject>
P_D3DCPUDriver::createDeviceDependentVirtualObject(P_VirtualObject* object) {
    return std::make_unique<P_D3DVirtualObject>(object);
}
std::unique_ptr<P_TriangleMesh> P_D3DCPUDriver::createTriangleMesh(const P_VertexFormat& format) {
    return std::make_unique<P_D3DTriangleMesh>(this, format);
}
std::unique_ptr<P_SkinMesh> P_D3DCPUDriver::createSkinMesh(const P_VertexFormat& format) {
    return std::make_unique<P_D3DSkinMesh>(this, format);
}
std::unique_ptr<P_ParticlePrimitive> P_D3DCPUDriver::createParticlePrimitive() {
    return std::make_unique<P_D3DParticlePrimitive>(this);
}
std::unique_ptr<P_LinePrimitive> P_D3DCPUDriver::createLinePrimitive() {
    return std::make_unique<P_D3DLinePrimitive>(this);
}
std::unique_ptr<P_VertexBuffer> P_D3DCPUDriver::createVertexBuffer() {
    return std::make_unique<P_D3DVertexBuffer>();
}
std::unique_ptr<P_TriangleBuffer> P_D3DCPUDriver::createTriangleBuffer() {
    return std::make_unique<P_D3DTriangleBuffer>();
}
std::unique_ptr<P_ParticleBuffer> P_D3DCPUDriver::createParticleBuffer() {
    return std::make_unique<P_D3DParticleBuffer>();
}
std::unique_ptr<P_LineBuffer> P_D3DCPUDriver::createLineBuffer() {
    return std::make_unique<P_D3DLineBuffer>();
}

// --- lights

namespace {

D3DLIGHT8 makeLight(D3DLIGHTTYPE type, const P_VirtualLight& light) {
    // Starts from zeros: ambient colour stays black, and what a light type does not set, such as
    // the cone of a point light, stays 0.
    D3DLIGHT8 made{};
    made.Type = type;
    made.Diffuse = P_toColorValue(light.getColor());
    made.Specular = P_toColorValue(light.getSpecularColor());
    made.Diffuse.a = made.Specular.a = made.Ambient.a = 1;
    return made;
}

// Direct3D divides the light by a0 + a1 * d + a2 * d * d at distance d. With (1, 0, 0) it stays at
// full strength up to Range and ends there.
void makePositional(D3DLIGHT8& made, const P_PointLight& light) {
    const M_Vector3 attenuation = light.getAttenuation();
    made.Position = P_toD3DVector(light.getPosition());
    made.Range = light.getFalloffRange();
    made.Attenuation0 = attenuation.x;
    made.Attenuation1 = attenuation.y;
    made.Attenuation2 = attenuation.z;
}

void store(const D3DLIGHT8& light, int slot) {
    IDirect3DDevice8* const device = P_D3D::getRunningDevice();
    // Without a running driver or an open mode the light is dropped, so it must be prepared again
    // once there is a device.
    if (!device) return;
    device->SetLight(DWORD(slot), &light);
    // Storing a light does not switch it on, and one that was on in this slot goes off.
    device->LightEnable(DWORD(slot), false);
}

} // namespace

void P_D3DCPUDriver::prepareSceneDirectionalLight(P_DirectionalLight* light, int slot) {
    D3DLIGHT8 made = makeLight(D3DLIGHT_DIRECTIONAL, *light);
    made.Direction = P_toD3DVector(light->getDirection());
    store(made, slot);
}

void P_D3DCPUDriver::prepareScenePointLight(P_PointLight* light, int slot) {
    D3DLIGHT8 made = makeLight(D3DLIGHT_POINT, *light);
    makePositional(made, *light);
    store(made, slot);
}

void P_D3DCPUDriver::prepareSceneSpotLight(P_SpotLight* light, int slot) {
    D3DLIGHT8 made = makeLight(D3DLIGHT_SPOT, *light);
    makePositional(made, *light);
    made.Direction = P_toD3DVector(light->getDirection());
    made.Falloff = light->getFalloff();
    // Direct3D wants 0 <= Theta <= Phi <= pi, so Phi has to be settled first. Angles of 4 and 3.5
    // both become pi; 1 and 1.5 both become 1.
    made.Phi = std::clamp(light->getFalloffAngle(), 0.0f, std::numbers::pi_v<float>);
    made.Theta = std::clamp(light->getHotspotAngle(), 0.0f, made.Phi);
    store(made, slot);
}
