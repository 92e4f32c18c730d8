/*
 * Keeps track of which CPU driver is running and makes plain primitives and buffers for when no
 * other is. A driver enters the device's list with initialize() and becomes the current one with
 * init(); deinitialize() undoes both. The makers hand what they make to the caller.
 */
#include "outside/enginecore/driver/CPUDriver.h"

#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/geometry/LinePrimitive.h"
#include "outside/enginecore/geometry/ParticlePrimitive.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "outside/enginecore/scene/DeviceDependentVirtualObject.h"

// Serves while no other is started.
static P_CPUDriver coreDriver;
// The address is known before any constructor runs, so other static objects can already use the
// pointer.
P_CPUDriver* P_CPUDriver::m_initializedCPUDriver = &coreDriver;

// A derived destructor may have done this already; the second call then finds nothing to undo.
P_CPUDriver::~P_CPUDriver() { deinitialize(); }

void P_CPUDriver::linkCPUDriver(const char* name, int CPUDriverID, int API_ID) {
    m_name = name;
    m_id = CPUDriverID;
    m_apiID = API_ID;
}

void P_CPUDriver::initialize() {
    if (P_Device* const device = P_Device::getInstance()) device->m_cpuDrivers.push_back(this);
}

// Stops the driver first, so that the current one is never an object about to go.
// P_Device::deleteDriversFrom() relies on the removal from the list to come to its end.
void P_CPUDriver::deinitialize() {
    deinit();
    if (P_Device* const device = P_Device::getInstance()) std::erase(device->m_cpuDrivers, this);
}

void P_CPUDriver::init() { m_initializedCPUDriver = this; }
// A driver that another has replaced in the meantime must not stop its successor.
void P_CPUDriver::deinit() {
    if (m_initializedCPUDriver == this) m_initializedCPUDriver = &coreDriver;
}

std::unique_ptr<P_DeviceDependentVirtualObject>
P_CPUDriver::createDeviceDependentVirtualObject(P_VirtualObject* object) {
    return std::make_unique<P_DeviceDependentVirtualObject>(object);
}

std::unique_ptr<P_TriangleMesh> P_CPUDriver::createTriangleMesh(const P_VertexFormat& format) {
    return std::make_unique<P_TriangleMesh>(this, format);
}
std::unique_ptr<P_SkinMesh> P_CPUDriver::createSkinMesh(const P_VertexFormat& format) {
    return std::make_unique<P_SkinMesh>(this, format);
}
std::unique_ptr<P_ParticlePrimitive> P_CPUDriver::createParticlePrimitive() {
    return std::make_unique<P_ParticlePrimitive>(this);
}
std::unique_ptr<P_LinePrimitive> P_CPUDriver::createLinePrimitive() {
    return std::make_unique<P_LinePrimitive>(this);
}

std::unique_ptr<P_VertexBuffer> P_CPUDriver::createVertexBuffer() {
    return std::make_unique<P_VertexBuffer>();
}
std::unique_ptr<P_TriangleBuffer> P_CPUDriver::createTriangleBuffer() {
    return std::make_unique<P_TriangleBuffer>();
}
std::unique_ptr<P_ParticleBuffer> P_CPUDriver::createParticleBuffer() {
    return std::make_unique<P_ParticleBuffer>();
}
std::unique_ptr<P_LineBuffer> P_CPUDriver::createLineBuffer() { return std::make_unique<P_LineBuffer>(); }
