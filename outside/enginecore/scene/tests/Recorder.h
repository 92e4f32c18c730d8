/*
 * Writes down, as lines of text in one shared list, what a scene asks of its drivers in a frame,
 * so that tests can compare calls and their order. Driver and CPUDriver hand out the recording
 * kinds of outputs, meshes and device objects. A mesh that is processed marks its output as filled
 * and, if it sorts, enters its triangles in the sort buffer; what is then drawn arrives at
 * Output::render. Both drivers have to run together, because Mesh casts the output it finds to
 * Output.
 */
#pragma once

#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/DirectionalLight.h"
#include "outside/enginecore/scene/PointLight.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <cmath>
#include <string>
#include <vector>

// A driver that writes down what the scene has it do.
namespace recorder {

// Being inline, it is one list for whatever includes the header. Nothing here empties it, so a
// test has to do so before the frame it looks at.
inline std::vector<std::string> calls;

class Output : public P_OutputPrimitive {
public:
    void render(const std::vector<unsigned>* triangles) override {
        std::string call = std::string("render ") + getPrimitiveInstance()->getObject()->getName();
        // Without a list no numbers follow: a mesh drawn whole reads "render table", a sorted one
        // "render pane 0".
        if (triangles)
            for (const unsigned triangle : *triangles) call += ' ' + std::to_string(triangle);
        calls.push_back(call);
    }
    void recycle() override { m_filled = false; }
    bool containsData() const override { return m_filled; }

    bool m_filled = false;
};

template <class Base> class Mesh : public Base {
public:
    using Base::Base;

    void preload() override { ++m_preloads; }
    void process(P_VirtualObject* object, int instance, P_SortBuffer* sortBuffer) override {
        P_PrimitiveInstance& shown = *object->getPrimitiveInstance(instance);
        calls.push_back(std::string("process ") + object->getName());
        // A count of 0 turns into false, so a mesh without triangles leaves its output empty.
        static_cast<Output&>(*shown.getOutputPrimitive()).m_filled = this->getTriangleCount();
        this->getVertexBuffer().validateDeviceDependent(false, false);
        if (!shown.isSorting()) return;
        const P_Camera& camera = *object->getScene()->getCamera();
        // Positions are multiplied from the left, so the object's own matrix comes first and the
        // camera's second.
        const M_Matrix4x3 toCamera = object->getObjectToWorldMatrix() * camera.getViewMatrix();
        for (unsigned i = 0; i < this->getTriangleCount(); ++i) {
            float depth = 0;
            for (const int vertex : this->getTriangleBuffer().getTriangles()[i])
                depth += (this->getVertexBuffer().getPosition(vertex) * toCamera).z;
            // The depth is the sum over the corners, not their mean, which gives the same order: a
            // triangle with three corners at depth 5 is entered as 15.
            sortBuffer->addEntry(int(std::lround(depth)), shown.getMaterial(), instance, i);
        }
    }

    int m_preloads = 0;
};

class DeviceObject : public P_DeviceDependentVirtualObject {
public:
    using P_DeviceDependentVirtualObject::P_DeviceDependentVirtualObject;

    void prepareProcess() override {
        m_call = std::string("prepare ") + getVirtualObject()->getName();
        // A light answers through prepareDirectionalLight or preparePointLight, which append its
        // name to m_call. Hence the text is a member, and is recorded after the loop.
        for (P_VirtualLight* light = getVirtualObject()->getFirstLightCollision(); light;
             light = getVirtualObject()->getNextLightCollision())
            light->prepareObject(this);
        calls.push_back(m_call);
    }
    void prepareDirectionalLight(P_DirectionalLight* light) override { add(*light); }
    void preparePointLight(P_PointLight* light) override { add(*light); }

private:
    void add(const P_VirtualLight& light) { m_call += std::string(", ") + light.getName(); }

    std::string m_call;
};

class CPUDriver : public P_CPUDriver {
public:
    std::unique_ptr<P_DeviceDependentVirtualObject>
    createDeviceDependentVirtualObject(P_VirtualObject* object) override {
        return std::make_unique<DeviceObject>(object);
    }
    std::unique_ptr<P_TriangleMesh> createTriangleMesh(const P_VertexFormat& format) override {
        return std::make_unique<Mesh<P_TriangleMesh>>(this, format);
    }
    std::unique_ptr<P_SkinMesh> createSkinMesh(const P_VertexFormat& format) override {
        return std::make_unique<Mesh<P_SkinMesh>>(this, format);
    }
    void prepareSceneDirectionalLight(P_DirectionalLight* light, int slot) override { add(*light, slot); }
    void prepareScenePointLight(P_PointLight* light, int slot) override { add(*light, slot); }

private:
    void add(const P_VirtualLight& light, int slot) {
        calls.push_back("light " + std::to_string(slot) + " " + light.getName());
    }
};

class Driver : public P_Driver {
public:
    std::unique_ptr<P_OutputPrimitive> createOutputPrimitive() override { return std::make_unique<Output>(); }
};

} // namespace recorder
