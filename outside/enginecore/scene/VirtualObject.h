#pragma once

#include "outside/enginecore/geometry/Primitive.h"
#include "outside/enginecore/geometry/PrimitiveInstance.h"
#include "outside/enginecore/geometry/VertexFormat.h"
#include "outside/enginecore/scene/BaseObject.h"
#include "outside/enginecore/scene/DeviceDependentVirtualObject.h"
#include "outside/enginecore/scene/VolumeLighting.h"

#include <memory>
#include <vector>

class P_CPUDriver;
class P_LinePrimitive;
class P_ParticlePrimitive;
class P_SkinMesh;
class P_TriangleMesh;
class P_VirtualLight;

// An object that is drawn: it owns its primitives and shows each with a material.
//
// Primitives are of the running CPU driver's kind. Those that were made before it was started, as when a
// level loads first, the object replaces by copies that the driver makes, when it comes into a scene or is
// drawn for the first time: ask for a primitive anew rather than keep a pointer to it.
class P_VirtualObject : public P_BaseObject {
public:
    P_VirtualObject() : P_VirtualObject(0) {}
    explicit P_VirtualObject(int primitives);
    P_VirtualObject(const P_VirtualObject& other); // with primitives of its own
    ~P_VirtualObject() override;

    ObjectType getType() const override { return TYPE_VIRTUAL_OBJECT; }
    const char* getObjectType() const override { return "P_VirtualObject"; }
    void dump(bool withChildren) const override;

    // --- primitives
    void setPrimitiveCount(int count); // keeps the first ones; new ones are empty
    int getPrimitiveCount() const { return int(m_slots.size()); }
    P_Primitive* getPrimitive(int index) const { return m_slots[index].primitive.get(); }
    P_PrimitiveInstance* getPrimitiveInstance(int index) const { return m_slots[index].instance.get(); }
    P_TriangleMesh* getTriangleMesh(int index) const; // null when it is of another kind

    // Each makes a primitive anew, with no elements, and shows it with the material, which may be null.
    P_TriangleMesh* createTriangleMesh(int index, P_Material* material, const P_VertexFormat& format);
    P_SkinMesh* createSkinMesh(int index, P_Material* material, const P_VertexFormat& format);
    P_LinePrimitive* createLinePrimitive(int index, P_Material* material);
    P_ParticlePrimitive* createParticlePrimitive(int index, P_Material* material);

    void calculateBoundingVolumes() override; // from the vertices, those of a skin where the bones hold them
    bool isInsideViewVolume(P_Camera* camera) override;
    virtual void calculateVertexNormals();

    // --- skin. The object keeps the pointers, one for each bone, and reads the matrices when it is drawn.
    // They go from the mesh as it was modelled to the object's space.
    void setBoneMatrices(const std::vector<const M_Matrix4x3*>& matrices) {
        m_boneMatrices = matrices;
        setFlag(BOUNDS_VALID, false);
    }
    const std::vector<const M_Matrix4x3*>& getBoneMatrices() const { return m_boneMatrices; }
    // At 0 only the first bone of each vertex counts.
    void setSkinQuality(int quality) { m_skinQuality = quality; }
    int getSkinQuality() const { return m_skinQuality; }
    // Vertices are worked out anew only when the matrices have changed.
    void enableSkinOptimization(bool enable) { m_skinOptimization = enable; }
    bool isSkinOptimizationEnabled() const { return m_skinOptimization; }

    // --- light
    P_VolumeLighting& accessVolumeLighting() { return m_volumeLighting; }
    const P_VolumeLighting& getVolumeLighting() const { return m_volumeLighting; }

    // --- for drivers
    P_DeviceDependentVirtualObject* getDeviceDependent(); // made by the running CPU driver on first use
    // The lights that touch it in this frame; null ends the list.
    P_VirtualLight* getFirstLightCollision();
    P_VirtualLight* getNextLightCollision();

protected:
    friend P_Scene;

    bool hasValidBounds() const override { return !m_verticesMoved && P_BaseObject::hasValidBounds(); }
    void linkToScene() override; // has the device hold the primitives
    void submit(P_Scene* scene) override;

private:
    struct Slot {
        std::unique_ptr<P_Primitive> primitive;
        std::unique_ptr<P_PrimitiveInstance> instance; // never null
    };
    struct Bounds;
    void takePrimitive(Slot& slot, std::unique_ptr<P_Primitive> primitive);
    template <class T> T* setPrimitive(int index, P_Material* material, std::unique_ptr<T> primitive);
    void takeOverPrimitives();
    void placeBounds();

    std::vector<Slot> m_slots;
    std::unique_ptr<P_DeviceDependentVirtualObject> m_deviceDependent;
    P_CPUDriver* m_driver = nullptr; // that made it
    P_VolumeLighting m_volumeLighting;
    std::vector<const M_Matrix4x3*> m_boneMatrices;
    // What the vertices of each bone fill, as they were modelled; the last one of those that follow none.
    std::vector<Bounds> m_bounds;
    bool m_verticesMoved = false; // since the bounds were worked out
    std::vector<P_VirtualLight*> m_lightCollisions;
    std::size_t m_lightCollision = 0;
    int m_skinQuality = 1;
    bool m_skinOptimization = true;
};
