/*
 * Keeps an object's primitives in slots, each paired with an instance that holds the material, and
 * works out the volume by which the object is culled. Primitives come from the running CPU driver;
 * those of another driver are replaced by duplicates when the object is linked to a scene. They
 * enter their slots through takePrimitive, which ties their places to m_verticesMoved. Bounds are
 * gathered for each bone from the vertices as modelled and then placed with the current matrices,
 * so a skin that moves needs no new walk over its vertices.
 */
#include "outside/enginecore/scene/VirtualObject.h"

#include "bedrock/System.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/geometry/LinePrimitive.h"
#include "outside/enginecore/geometry/ParticlePrimitive.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "outside/enginecore/scene/Scene.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

struct P_VirtualObject::Bounds {
    // Starts inside out, so that the first point sets both ends; minimum must be declared first,
    // as maximum is made from it.
    M_Vector3 minimum{FLT_MAX, FLT_MAX, FLT_MAX}, maximum = -minimum;
    // Measured from the origin, not from the middle of the box: the point (3, 4, 0) gives 25, a
    // radius of 5.
    float radiusSquared = 0;

    bool isEmpty() const { return minimum.x > maximum.x; }
    void add(const M_Vector3& point) {
        for (int axis = 0; axis < 3; ++axis) {
            minimum[axis] = std::min(minimum[axis], point[axis]);
            maximum[axis] = std::max(maximum[axis], point[axis]);
        }
        radiusSquared = std::max(radiusSquared, point.lengthSquared());
    }
};

P_VirtualObject::P_VirtualObject(int primitives) {
    // Only while BOUNDS_CALCULATED is set does isInsideViewVolume place a skin's bounds anew.
    for (const Flag flag : {SPHERE_TEST, BOX_TEST, BOUNDS_CALCULATED}) setFlag(flag, true);
    setPrimitiveCount(primitives);
}

// The device dependent part, its driver and the light collisions keep their defaults, so the copy
// gets a part of its own on first use. The bone matrices are shared, as only pointers are copied:
// they must outlive both objects.
P_VirtualObject::P_VirtualObject(const P_VirtualObject& other)
    : P_BaseObject(other), m_volumeLighting(other.m_volumeLighting), m_boneMatrices(other.m_boneMatrices),
      m_bounds(other.m_bounds), m_verticesMoved(other.m_verticesMoved), m_skinQuality(other.m_skinQuality),
      m_skinOptimization(other.m_skinOptimization) {
    // Gives each slot an instance that belongs to this object; the loop then only fills them.
    setPrimitiveCount(other.getPrimitiveCount());
    for (std::size_t i = 0; i < m_slots.size(); ++i) {
        const Slot& slot = other.m_slots[i];
        if (slot.primitive)
            takePrimitive(m_slots[i], slot.primitive->createDuplicate(P_CPUDriver::m_initializedCPUDriver));
        m_slots[i].instance->duplicate(*slot.instance);
    }
}

// Defined here because Bounds, which m_bounds holds, is complete only in this file.
P_VirtualObject::~P_VirtualObject() = default;

void P_VirtualObject::dump(bool withChildren) const {
    // Without children, so that the primitives are listed before them.
    P_BaseObject::dump(false);
    for (const Slot& slot : m_slots) {
        // An empty slot gives null here too and is logged with zeros, as is a primitive without
        // triangles.
        const auto* const mesh = dynamic_cast<const P_TriangleMeshBase*>(slot.primitive.get());
        Sys->verbose("  primitive \"%s\": %u triangles, %u vertices\n", slot.instance->getName(),
                     mesh ? mesh->getTriangleCount() : 0, mesh ? mesh->getVertexCount() : 0);
    }
    if (withChildren) dumpChildren();
}

// Slots past the count are destroyed with their primitives. Instances live on the heap, so
// pointers to those that remain hold even when the vector moves its slots.
void P_VirtualObject::setPrimitiveCount(int count) {
    m_slots.resize(count);
    for (Slot& slot : m_slots)
        if (!slot.instance) slot.instance = std::make_unique<P_PrimitiveInstance>(this);
}

// The primitive must not be null. The watcher is the address of this object's own flag, which is
// why a duplicate has to pass through here as well. It is set before the move, which leaves the
// parameter empty.
void P_VirtualObject::takePrimitive(Slot& slot, std::unique_ptr<P_Primitive> primitive) {
    if (P_Buffer* const places = primitive->getPlaces()) places->setWatcher(&m_verticesMoved);
    slot.primitive = std::move(primitive);
}

// The index must lie below the primitive count. The bare pointer is taken before ownership moves
// on, and it keeps the concrete type for the caller. A former primitive of the slot is destroyed,
// while the slot's instance stays and gets the new material.
template <class T>
T* P_VirtualObject::setPrimitive(int index, P_Material* material, std::unique_ptr<T> primitive) {
    T* const result = primitive.get();
    takePrimitive(m_slots[index], std::move(primitive));
    m_slots[index].instance->setMaterial(material);
    setFlag(BOUNDS_VALID, false);
    return result;
}

// Null for an empty slot as well.
P_TriangleMesh* P_VirtualObject::getTriangleMesh(int index) const {
    return dynamic_cast<P_TriangleMesh*>(getPrimitive(index));
}

P_TriangleMesh* P_VirtualObject::createTriangleMesh(int index, P_Material* material,
                                                    const P_VertexFormat& format) {
    return setPrimitive(index, material, P_CPUDriver::m_initializedCPUDriver->createTriangleMesh(format));
}
P_SkinMesh* P_VirtualObject::createSkinMesh(int index, P_Material* material, const P_VertexFormat& format) {
    return setPrimitive(index, material, P_CPUDriver::m_initializedCPUDriver->createSkinMesh(format));
}
P_LinePrimitive* P_VirtualObject::createLinePrimitive(int index, P_Material* material) {
    return setPrimitive(index, material, P_CPUDriver::m_initializedCPUDriver->createLinePrimitive());
}
P_ParticlePrimitive* P_VirtualObject::createParticlePrimitive(int index, P_Material* material) {
    return setPrimitive(index, material, P_CPUDriver::m_initializedCPUDriver->createParticlePrimitive());
}

// Leaves primitives of the running driver alone, so a repeated call costs only the comparison. The
// duplicate is complete before the old primitive is released; pointers to the old one are dead
// afterwards.
void P_VirtualObject::takeOverPrimitives() {
    P_CPUDriver* const driver = P_CPUDriver::m_initializedCPUDriver;
    for (Slot& slot : m_slots)
        if (slot.primitive && slot.primitive->getCPUDriver() != driver)
            takePrimitive(slot, slot.primitive->createDuplicate(driver));
}

void P_VirtualObject::linkToScene() {
    // Comes first, so that the primitives preloaded are the ones that stay.
    takeOverPrimitives();
    for (Slot& slot : m_slots) {
        if (slot.primitive) slot.primitive->preload();
        P_Buffer::finishUses();
    }
}

void P_VirtualObject::submit(P_Scene* scene) { scene->submitObject(this); }

void P_VirtualObject::calculateVertexNormals() {
    for (Slot& slot : m_slots)
        if (auto* const mesh = dynamic_cast<P_TriangleMeshBase*>(slot.primitive.get()))
            mesh->calculateVertexNormals();
}

// Fills one entry for each bone and a last one for points that follow no bone: lines, meshes
// without a skin and, when there are no matrices, skins too. Other kinds of primitive add nothing.
void P_VirtualObject::calculateBoundingVolumes() {
    const int bones = int(m_boneMatrices.size());
    m_bounds.assign(bones + 1, {});
    for (const Slot& slot : m_slots) {
        if (const auto* const lines = dynamic_cast<const P_LinePrimitive*>(slot.primitive.get()))
            for (unsigned i = 0; i < lines->getLineBuffer().getUsedCount(); ++i) {
                m_bounds[bones].add(lines->getLineBuffer().getStartPosition(i));
                m_bounds[bones].add(lines->getLineBuffer().getEndPosition(i));
            }
        const auto* const mesh = dynamic_cast<const P_TriangleMeshBase*>(slot.primitive.get());
        if (!mesh || !mesh->getVertexFormat().hasPosition()) continue;
        const P_VertexBuffer& vertices = mesh->getVertexBuffer();
        const auto* const skin = bones ? dynamic_cast<const P_SkinMesh*>(mesh) : nullptr;
        // A vertex counts for each bone that influences it. An index past the bones falls to the
        // last entry: with 20 bones, 25 becomes 20.
        for (unsigned i = 0; i < mesh->getVertexCount(); ++i) {
            if (!skin) m_bounds[bones].add(vertices.getPosition(i));
            for (int k = 0; skin && k < skin->getInfluenceCount(i); ++k)
                m_bounds[std::min(vertices.getMatrixIndex(i, k), bones)].add(vertices.getPosition(i));
        }
    }
    placeBounds();
    // Cleared after the walk; from here on a change of the vertices counts as new.
    m_verticesMoved = false;
    setFlag(BOUNDS_VALID, true);
}

// A vertex lies between the places where each of its bones would hold it.
void P_VirtualObject::placeBounds() {
    // The last entry is already in the object's space and needs no matrix.
    Bounds all = m_bounds.back();
    for (std::size_t bone = 0; bone < m_boneMatrices.size(); ++bone) {
        // The corners of an empty entry lie at the limits of float and would blow up the whole
        // box.
        if (m_bounds[bone].isEmpty()) continue;
        const M_Vector3 ends[2] = {m_bounds[bone].minimum, m_bounds[bone].maximum};
        // The bits of the number choose the ends: corner 5, binary 101, takes the maximum of x,
        // the minimum of y and the maximum of z.
        for (int corner = 0; corner < 8; ++corner)
            all.add(M_Vector3(ends[corner & 1].x, ends[corner >> 1 & 1].y, ends[corner >> 2].z) *
                    *m_boneMatrices[bone]);
    }
    // Without any points the bounds shrink to the origin, with radius 0, instead of staying inside
    // out.
    if (all.isEmpty()) all.add({});
    setBoundingRadius(std::sqrt(all.radiusSquared));
    setBoundingBox(all.minimum, all.maximum);
}

// The matrices change without the object being told, since it holds only pointers, so a skin's
// bounds are placed again at each test. Bounds that are out of date are not placed here.
bool P_VirtualObject::isInsideViewVolume(P_Camera* camera) {
    if (!m_boneMatrices.empty() && hasFlag(BOUNDS_CALCULATED) && hasValidBounds()) placeBounds();
    return P_BaseObject::isInsideViewVolume(camera);
}

P_DeviceDependentVirtualObject* P_VirtualObject::getDeviceDependent() {
    P_CPUDriver* const driver = P_CPUDriver::m_initializedCPUDriver;
    // Also true on the first call, when m_driver is null. The driver is noted after the part is
    // made, so that a creation that throws is tried again.
    if (m_driver != driver) {
        m_deviceDependent = driver->createDeviceDependentVirtualObject(this);
        m_driver = driver;
    }
    return m_deviceDependent.get();
}

// The position of the walk is kept in the object: starting a second walk restarts the first.
P_VirtualLight* P_VirtualObject::getFirstLightCollision() {
    m_lightCollision = 0;
    return getNextLightCollision();
}

P_VirtualLight* P_VirtualObject::getNextLightCollision() {
    // At the end the index stays put, so further calls go on returning null.
    return m_lightCollision < m_lightCollisions.size() ? m_lightCollisions[m_lightCollision++] : nullptr;
}
