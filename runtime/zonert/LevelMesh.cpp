/*
 * Builds the visible object and the rigid bodies of a room or dynamic mesh straight from the file,
 * so each read must follow the stored order: midpoint, primitives, then geometries. The level's
 * materials have to be read before, because primitives name them by index. Geometries belong to
 * their owners until a body has been made from them, and are let go only then, so a failure before
 * that still frees them. Animated textures are changed in the level's materials, not in the mesh.
 */
#include "runtime/zonert/LevelMesh.h"

#include "outside/commonstore/Records.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"
#include "runtime/bodysim/RigidBodyRoom.h"
#include "runtime/zonert/LevelFormat.h"
#include "runtime/zonert/LevelMaterials.h"

void X_LevelMesh::constructRoom(X_LevelReading& reading, const M_Matrix4x3& roomToWorld) {
    m_object = std::make_unique<P_VirtualObject>();
    reading.file >> m_midpoint;
    readPrimitives(reading);
    // A room gets a body for each geometry, whereas a dynamic object joins all of its geometries
    // in one.
    for (auto& geometry : loadSetOfRigidBodyShapes(reading)) {
        m_bodies.emplace_back(X_RigidBodyRoom::allocateRigidBodyRoom(geometry.get(), roomToWorld));
        (void)geometry.release();
    }
}

void X_LevelMesh::constructDynamicObject(X_LevelReading& reading, const DynamicObject& object) {
    // Without primitives of its own the mesh needs object.shared, which is read here and again for
    // the materials.
    m_object = object.ownPrimitives ? std::make_unique<P_VirtualObject>()
                                    : std::make_unique<P_VirtualObject>(*object.shared->getObject());
    reading.file >> m_midpoint;
    if (object.ownPrimitives) {
        readPrimitives(reading);
    } else { // the same materials
        m_materials = object.shared->m_materials;
        m_animatedMaterials = object.shared->m_animatedMaterials;
    }

    // The file has no geometries in this case. Reading on would take whatever follows for their
    // count.
    if (object.sharedBody) {
        m_bodies.emplace_back(X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(*object.sharedBody));
        return;
    }
    Geometries geometries = loadSetOfRigidBodyShapes(reading);
    m_bodies.emplace_back(makeBody(geometries, [&](const std::vector<X_HavokGeometry*>& shapes) {
        // Needed only on this path: a mesh that shares a body may leave physicalMaterial null.
        const X_SharedDBPhysicalMaterial& material = *object.physicalMaterial;
        return X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(
            shapes, material.getDensity(), material.getRestitution(), material.getFriction(),
            !material.getDecalName().empty(), material.isHollow(), material.getThicknessOfSurface(),
            object.name);
    }));
}

void X_LevelMesh::readPrimitives(X_LevelReading& reading) {
    m_materials = reading.materials;
    // From the camera's reflection to a texture's corner.
    M_Matrix4 reflection;
    // Position times this matrix, as a row: x = -1, y = 1 gives 0, 0 and x = 1, y = -1 gives 1, 1.
    // The minus turns y over, since texture coordinates grow downwards. The third value is 1
    // whatever z was.
    reflection[0][0] = 0.5f;
    reflection[1][1] = -0.5f;
    reflection[2][2] = 0;
    reflection[3][0] = reflection[3][1] = 0.5f;
    reflection[3][2] = 1;

    const int count = reading.readCount(13);
    // A material index has 16 bits, so it can name no more than this. The check stands before the
    // object makes room for the primitives.
    if (count > 0x10000) reading.refuse(); // one for each material
    m_object->setPrimitiveCount(count);
    for (int i = 0; i < count; ++i) {
        unsigned short index;
        bool hasLightmap, hasDetail;
        reading.file >> index >> hasLightmap >> hasDetail;
        if (index >= m_materials->getMaterialCount()) reading.refuse();
        // Two primitives with the same material list it twice, which only sets the same frame
        // again.
        if (m_materials->getTextureAnimationFrameCount(index) > 1) m_animatedMaterials.push_back(index);

        P_Material* const material = m_materials->getMaterial(index);
        P_VertexFormat format = P_VertexFormat::constructFromOldVertexFormat(0x30);
        // At most three sets of texture coordinates go into the vertices, even if the material
        // asks for more.
        format |= P_VertexFormat::constructFromOldVertexFormat(
            std::min(material->getInfoBlock()->getTextureCoordinateCount(), 3));
        m_object->createTriangleMesh(i, material, format)
            ->loadFromMemoryFile(reading.file, hasLightmap, hasDetail, X_LevelMaterials::useDetailTextures());
        m_object->getPrimitiveInstance(i)->setSorting(material->needsSorting());
        if (material->getTextureCount() > 2)
            m_object->getPrimitiveInstance(i)->setTextureMatrix(2, reflection);
    }
}

// Ask hasTextureAnimation first, here and in the two methods below: without an animated material
// there is no element 0.
int X_LevelMesh::getTextureAnimationFrameCount() const {
    return m_materials->getTextureAnimationFrameCount(m_animatedMaterials[0]);
}
int X_LevelMesh::getTextureAnimationFPS() const {
    return m_materials->getTextureAnimationFPS(m_animatedMaterials[0]);
}
int X_LevelMesh::getTextureAnimationDefaultFrame() const {
    return m_materials->getTextureAnimationDefaultFrame(m_animatedMaterials[0]);
}
// Each material checks the frame for itself. If one has 4 frames and another 8, frame 6 changes
// the second and leaves the first as it is.
void X_LevelMesh::setTextureAnimationFrame(unsigned char frame) const {
    for (const int material : m_animatedMaterials) m_materials->setTextureAnimationFrame(material, frame);
}

// --- collision

X_LevelMesh::Geometries X_LevelMesh::loadSetOfRigidBodyShapes(X_LevelReading& reading) {
    // In older files a number precedes them, for triggers not always: its tag tells it from the count.
    if (reading.version < 29 && reading.peekTag() == R_MemoryFile::TypeFloat) {
        float unused;
        reading.file >> unused;
    }
    Geometries geometries;
    for (int left = reading.readCount(8); left > 0; --left) geometries.push_back(loadHavokGeometry(reading));
    return geometries;
}

X_HavokGeometry::Owner X_LevelMesh::loadHavokGeometry(X_LevelReading& reading) {
    R_MemoryFile& file = reading.file;
    const int vertices = reading.readCount(sizeof(M_Vector3));
    // The 1 is for the byte of surface material that each triangle has behind the index list.
    const int triangles = reading.readCount(sizeof(X_HavokGeometry::TriangleIndices) + 1);
    // Comes before anything is allocated, so a damaged count costs no memory.
    if (std::max(vertices, triangles) > X_HavokGeometry::MaximumCount) reading.refuse();

    X_HavokGeometry::Owner geometry(X_HavokGeometry::allocateGeometry());
    geometry->setVertices(X_HavokGeometry::allocateVertices(vertices), vertices);
    geometry->setTriangles(X_HavokGeometry::allocateTriangleIndices(triangles), triangles);
    geometry->setSurfaceMaterialIndices(R_newArray<unsigned char>(std::size_t(triangles)));
    // These arrays are filled as raw bytes, so the layout of M_Vector3 and TriangleIndices in
    // memory is also that of the file. Changing either type would break the reading of every
    // level.
    file.read(geometry->getVertices(), unsigned(vertices) * sizeof(M_Vector3));
    file.read(geometry->getTriangles(), unsigned(triangles) * sizeof(X_HavokGeometry::TriangleIndices));
    file.read(geometry->getSurfaceMaterialIndices(), unsigned(triangles));

    bool convex;
    unsigned mask;
    file >> convex >> mask;
    geometry->setIsConvex(convex);
    geometry->setCollisionMask(remapCollisionMask(mask, reading.version));
    // Has to be last: it reads on from where the mask ended, and the vertices, triangles and flags
    // are set by then.
    geometry->readMoppAndBuildBVTree(file);
    return geometry;
}

unsigned X_LevelMesh::remapCollisionMask(unsigned stored, int version) {
    using Stored = X_LevelCollision;
    // Up to version 30 a stored 0x82, the player's bits for room and object, becomes 0x18082; from
    // 31 on it stays 0x82. This must happen on the stored bits, before toLayers replaces them and
    // drops those it does not know.
    if (version <= 30) {
        if (stored & Stored::RoomPlayer) stored |= Stored::RoomGeneric;
        if (stored & Stored::ObjectPlayer) stored |= Stored::ObjectGeneric;
    }
    return Stored::toLayers(stored);
}
