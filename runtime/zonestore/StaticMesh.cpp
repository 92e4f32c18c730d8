/*
 * Builds, copies, reads and writes a mesh: vertices, normals and a matrix of its own, and polygons
 * in a container that it owns. That container exists from construct() until destruct(), and
 * setLevel, setPool, freeSourceData, reading and writing all need it. Polygons refer to vertices
 * by index, so reading checks them against the vertices read before.
 */
#include "runtime/zonestore/StaticMesh.h"

#include "runtime/zonestore/MeshContainers.h"
#include "runtime/zonestore/Vertices.h"

X_LevelDBStaticMesh::X_LevelDBStaticMesh(X_LevelDBLevel* level) : X_LevelDBLevelPointerImplementation(level) {
    construct();
}

X_LevelDBStaticMesh::X_LevelDBStaticMesh(const X_LevelDBStaticMesh& other)
    : X_LevelDBStaticMesh(other.getLevel()) {
    // The constructor that this one delegates to has already made an empty polygon container for
    // the copy to fill.
    m_vertices = other.m_vertices;
    m_vertexNormals = other.m_vertexNormals;
    m_matrix = other.m_matrix;
    m_polygons->copyPolygons(*other.m_polygons);
}

X_LevelDBStaticMesh::~X_LevelDBStaticMesh() = default;

// Also empties the vertices, so it comes before any data is put in. While a constructor runs, the
// virtual calls reach that class's own versions, which is why a derived class calls this again.
void X_LevelDBStaticMesh::construct() {
    destruct();
    m_polygons.reset(allocatePolygonContainer());
}

void X_LevelDBStaticMesh::destruct() {
    m_polygons.reset();
    m_vertices.clear();
    m_vertexNormals.clear();
}

X_LevelDBMeshPolygonContainer* X_LevelDBStaticMesh::allocatePolygonContainer() {
    return new X_LevelDBMeshPolygonContainer(getLevel());
}

void X_LevelDBStaticMesh::setLevel(X_LevelDBLevel* level) {
    X_LevelDBLevelPointerImplementation::setLevel(level);
    m_polygons->setLevel(level);
}
void X_LevelDBStaticMesh::setPool(X_LevelDBMeshPolygon::VertexPool* pool) { m_polygons->setPool(pool); }

void X_LevelDBStaticMesh::freeSourceData() { m_polygons->freeSourceData(); }

M_Vector3 X_LevelDBStaticMesh::getMidPoint() const {
    M_Vector3d sum; // which a float rounds by metres in a large mesh away from the origin
    for (const M_Vector3& vertex : m_vertices) sum += M_Vector3d(vertex);
    return M_Vector3(divideSafe(sum, double(m_vertices.size())));
}

void X_LevelDBStaticMesh::read(R_MemoryFile& file, Load form) {
    readVertices(file, m_vertices);
    file >> m_vertexNormals >> m_matrix;
    (m_polygons.get()->*form)(file);
    // A negative index fails as well: -1 becomes 4294967295 as unsigned, which is beyond the
    // vertices.
    for (const X_LevelDBMeshPolygon* polygon = m_polygons->getFirst(); polygon;
         polygon = m_polygons->getNext())
        for (int i = 0; i < polygon->getVertexCount(); ++i)
            if (unsigned(polygon->getVertexIndex(i)) >= m_vertices.size()) file.throwDataError();
}

void X_LevelDBStaticMesh::write(R_MemoryFile& file, Save form) const {
    writeVertices(file, m_vertices);
    file << m_vertexNormals << m_matrix;
    (m_polygons.get()->*form)(file);
}
