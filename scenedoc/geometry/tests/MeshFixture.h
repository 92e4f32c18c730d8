#pragma once

#include "bedrock/MemoryFile.h"
#include "platform/services/MessageBox.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

using Vector = M_Vector3d;
using Plane = M_Plane3d;
using Placement = M_Matrix4x3d;

template <> struct testing::internal::UniversalPrinter<Vector> {
    static void Print(const Vector& v, std::ostream* os) { *os << v.toString("%.17g").GetString(); }
};

// A face whose normal looks along the winding of its first corner.
inline KV_Polygon* addFace(KV_Mesh& mesh, const std::vector<Vector>& ring) {
    KV_Polygon* face = mesh.addPolygon();
    for (std::size_t i = 0; i < ring.size(); ++i) face->addEdge(ring[i], ring[(i + 1) % ring.size()]);
    const Vector along = (ring[1] - ring[0]).normalize();
    Vector normal = (along ^ (ring[2] - ring[1])).normalize(), unused;
    s_snapPlane(normal, unused);
    face->m_normal = face->m_referenceNormal = normal;
    face->m_pointOnPlane = ring[0];
    face->m_numVertices = static_cast<int>(ring.size());
    face->editUVSpace(0) = {{along, along ^ face->m_normal, face->m_normal}, ring[0]};
    face->triangulize(true);
    return face;
}

// The six walls of a room, which look inwards: floor, ceiling, then the others.
inline std::vector<KV_Polygon*> addRoom(KV_Mesh& mesh, const Vector& a, const Vector& b) {
    return {addFace(mesh, {{a.x, a.y, a.z}, {a.x, a.y, b.z}, {b.x, a.y, b.z}, {b.x, a.y, a.z}}),
            addFace(mesh, {{a.x, b.y, a.z}, {b.x, b.y, a.z}, {b.x, b.y, b.z}, {a.x, b.y, b.z}}),
            addFace(mesh, {{a.x, a.y, a.z}, {a.x, b.y, a.z}, {a.x, b.y, b.z}, {a.x, a.y, b.z}}),
            addFace(mesh, {{b.x, a.y, a.z}, {b.x, a.y, b.z}, {b.x, b.y, b.z}, {b.x, b.y, a.z}}),
            addFace(mesh, {{a.x, a.y, a.z}, {b.x, a.y, a.z}, {b.x, b.y, a.z}, {a.x, b.y, a.z}}),
            addFace(mesh, {{a.x, a.y, b.z}, {a.x, b.y, b.z}, {b.x, b.y, b.z}, {b.x, a.y, b.z}})};
}

inline std::string recordOf(const KV_Mesh& mesh) {
    R_MemoryFile file(1024);
    mesh.KV_Mesh::saveEntitySpecificData(file);
    return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
}

inline void readRecord(KV_Mesh& mesh, const std::string& record) {
    R_MemoryFile file(record.data(), static_cast<unsigned>(record.size()), false);
    mesh.KV_Mesh::loadEntitySpecificData(file);
}

inline std::vector<Vector> cornersOf(const KV_Polygon& polygon) {
    std::vector<Vector> corners;
    for (const KV_Edge& edge : polygon.m_edges) corners.push_back(edge.getLocal(0));
    return corners;
}

// An empty mesh in a level, and the messages that the user would have seen.
class MeshFixture : public testing::Test {
protected:
    MeshFixture() {
        document.createKavroLevelEntities();
        mesh = addMesh();
        previousHook = platform::setMessageBoxHook([this](const platform::Message& message) {
            messages.push_back(message.text);
            return message.defaultAnswer;
        });
    }
    ~MeshFixture() override { platform::setMessageBoxHook(previousHook); }

    KV_LevelEntityMesh* addMesh() {
        return static_cast<KV_LevelEntityMesh*>(document.accessLevel()->getNewMesh());
    }
    template <class Entity> Entity* addChild(KV_LevelEntity* parent, const char* name = "") {
        Entity* entity = R_new<Entity>();
        entity->setDocument(&document);
        entity->setName(name, true);
        parent->add(entity, true);
        return entity;
    }

    KV_Document document;
    KV_LevelEntityMesh* mesh;
    std::vector<std::string> messages;
    platform::MessageBoxHook previousHook;
};
