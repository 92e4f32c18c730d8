/*
 * Gives the mesh tests a document with one empty mesh, builders for simple rooms, and helpers that
 * turn a mesh into a record or a ring of corners. The builders rely on the winding: the order of
 * the corners decides which way a face looks.
 */
#pragma once

#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/Messages.h"
#include "testkit/Streams.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

using Vector = M_Vector3d;
using Plane = M_Plane3d;
using Placement = M_Matrix4x3d;

// Seventeen digits tell any two doubles apart, so a failed comparison shows differences that a
// shorter output would hide. The specialization has to be seen before a test first prints a
// Vector.
template <> struct testing::internal::UniversalPrinter<Vector> {
    static void Print(const Vector& v, std::ostream* os) { *os << v.toString("%.17g").GetString(); }
};

// The six walls of a room, which look inwards: floor, ceiling, then the others.
inline std::vector<KV_Polygon*> addRoom(KV_Mesh& mesh, const Vector& a, const Vector& b) {
    // A braced list is evaluated from left to right, so the returned order is also that of
    // m_polygons, and tests use these numbers. The walls look inwards only if a is smaller than b
    // in all three coordinates.
    return {mesh.addFace({{a.x, a.y, a.z}, {a.x, a.y, b.z}, {b.x, a.y, b.z}, {b.x, a.y, a.z}}),
            mesh.addFace({{a.x, b.y, a.z}, {b.x, b.y, a.z}, {b.x, b.y, b.z}, {a.x, b.y, b.z}}),
            mesh.addFace({{a.x, a.y, a.z}, {a.x, b.y, a.z}, {a.x, b.y, b.z}, {a.x, a.y, b.z}}),
            mesh.addFace({{b.x, a.y, a.z}, {b.x, a.y, b.z}, {b.x, b.y, b.z}, {b.x, b.y, a.z}}),
            mesh.addFace({{a.x, a.y, a.z}, {b.x, a.y, a.z}, {b.x, b.y, a.z}, {a.x, b.y, a.z}}),
            mesh.addFace({{a.x, a.y, b.z}, {a.x, b.y, b.z}, {b.x, b.y, b.z}, {b.x, a.y, b.z}})};
}

// A room with upright walls over an outline that runs clockwise seen from above, floor at 0, ceiling at 3.
inline void addHall(KV_Mesh& mesh, const std::vector<Vector>& outline) {
    const Vector up(0, 3, 0);
    std::vector<Vector> ceiling;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const Vector &a = outline[i], &b = outline[(i + 1) % outline.size()];
        mesh.addFace({a, a + up, b + up, b});
        // Putting each corner in front reverses the ring, which makes the ceiling look down while
        // the floor looks up.
        ceiling.insert(ceiling.begin(), a + up);
    }
    mesh.addFace(outline);
    mesh.addFace(ceiling);
    mesh.handleOwnHierarchy();
}

inline std::string recordOf(const KV_Mesh& mesh) {
    // The qualified call writes the KV_Mesh part alone, even for a mesh of a derived class;
    // readRecord has to match it.
    return testkit::written([&](R_MemoryFile& file) { mesh.KV_Mesh::saveEntitySpecificData(file); });
}

inline void readRecord(KV_Mesh& mesh, const std::string& record) {
    testkit::Reading file(record);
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
        // The level has to exist before a mesh can be asked of it.
        document.createKavroLevelEntities();
        mesh = addMesh();
    }

    KV_LevelEntityMesh* addMesh() {
        return static_cast<KV_LevelEntityMesh*>(document.accessLevel()->getNewMesh());
    }

    // Declared before the document, so it is there first and goes last, and also covers the
    // document's construction and destruction.
    testkit::Messages shown;
    std::vector<std::string>& messages = shown.texts;
    KV_Document document;
    KV_LevelEntityMesh* mesh;
};
