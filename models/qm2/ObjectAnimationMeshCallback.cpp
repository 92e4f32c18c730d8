/*
 * Turns each mesh record from the loader into a P_VirtualObject of the model. The call operator
 * first lets the program refuse the record, then finds the parent, has create() make the mesh,
 * attaches it and reports it. create() either copies an earlier mesh or has fillPrimitive() fill
 * each primitive with material and geometry, in storage that the overridable createMesh()
 * provides. Parents and copied meshes are looked up by name among the meshes added so far, so they
 * must come before the records that refer to them.
 */
#include "models/qm2/ObjectAnimationMeshCallback.h"

#include "bedrock/System.h"
#include "models/qm2/Exceptions.h"
#include "models/qm2/ObjectAnimation.h"
#include "outside/enginecore/geometry/TriangleMesh.h"

#include <algorithm>

namespace QM2 {

void QM_ObjectAnimationMeshCallback::operator()(const MeshChunk& record) {
    QM_LoadMeshCallback* const load = QM_ObjectAnimation::getLoadMeshCallback();
    // A refused record leaves no mesh, so later records that name it as parent or source will not
    // find it.
    if (load && !(*load)(record)) return;
    // Looked for first, since a damaged file may name the mesh itself.
    const NodeChunk& node = record.node;
    // The model itself is the parent of a node that names none. A name that is not found makes
    // this null, and the mesh then goes to the program's callback, or stays unattached if there is
    // none.
    P_ObjectContainer* parent = m_object;
    if (node.hasParent && !node.parentName.empty())
        parent = m_object->getMeshByNameCaseSensitive(node.parentName);
    P_VirtualObject* const mesh = create(record);
    if (parent)
        mesh->addTo(parent);
    else if (QM_MeshParentNotFoundCallback* const notFound =
                 QM_ObjectAnimation::getMeshParentNotFoundCallback())
        (*notFound)(mesh, node.parentName);
    if (QM_MeshLoadedCallback* const loaded = QM_ObjectAnimation::getMeshLoadedCallback())
        (*loaded)(mesh, record);
}

P_VirtualObject* QM_ObjectAnimationMeshCallback::create(const MeshChunk& record) {
    std::unique_ptr<P_VirtualObject> mesh;
    // The copy brings the source's primitives along, so the record's own vertices and materials
    // are not read. Name and matrix are replaced below.
    if (record.instanceSource) {
        const P_VirtualObject* const source = m_object->getMeshByNameCaseSensitive(*record.instanceSource);
        if (!source)
            R_throw<QM_Exception_InvalidGeometry>(R_STR("Mesh \"%s\" repeats \"%s\", which is not there",
                                                        record.node.name.c_str(),
                                                        record.instanceSource->c_str()));
        mesh = std::make_unique<P_VirtualObject>(*source);
    } else {
        // There is at least one primitive, and enough for the longer of the two lists. Three
        // material names and two vertex groups give three, the last with a material but no
        // geometry.
        std::size_t primitives = 1;
        if (record.materialNames) primitives = std::max(primitives, record.materialNames->names.size());
        if (record.vertices) primitives = std::max(primitives, record.vertices->groups.size());
        mesh = std::make_unique<P_VirtualObject>(int(primitives));
        for (int i = 0; i < int(primitives); ++i) fillPrimitive(mesh.get(), i, record);
    }
    mesh->setName(record.node.name.c_str());
    mesh->setObjectMatrix(record.node.transform);
    // The mesh is released only after addMesh() has returned, so it is still freed if adding
    // throws.
    m_object->addMesh(mesh.get());
    return mesh.release();
}

// Colours of the materials come through; only the alpha is the vertices'.
static void fillColors(P_VertexBuffer& buffer, const QM_Material& material) {
    // A solid layer alone also brings colours into the format, and then this white is all that is
    // written.
    for (unsigned i = 0; i < buffer.getUsedCount(); ++i) buffer.setDiffuse(i, {255, 255, 255});
    if (!material.hasVertexAlpha()) return;
    for (unsigned i = 0; i < buffer.getUsedCount(); ++i) buffer.setAlpha(i, material.getVertexAlpha());
}

// The record's channels in turn, but for a solid layer, which needs none.
static void fillCoordinates(P_VertexBuffer& buffer, const MeshChunk& record, const GroupRun& vertices,
                            int solidLayer) {
    unsigned channel = 0;
    for (int set = 0; set < buffer.getFormat().getTextureCoordinateCount(); ++set) {
        if (set == solidLayer || channel == MeshChunk::ChannelCount) continue;
        // With the solid layer at set 1, set 0 takes channel 0 and set 2 takes channel 1. A
        // channel that is absent or too short still uses up its set, which is then left unwritten.
        const OptionalPart<MeshTexCoordSet>& coordinates = record.channels[channel++];
        // The group is a range within the whole mesh's list, so a shorter list would be read past
        // its end.
        if (!coordinates || coordinates->coordinates.size() < vertices.first + vertices.count) continue;
        float* to = buffer.accessTextureCoordinates(set);
        for (const M_Vector3& point : vertices.of(coordinates->coordinates)) {
            *to++ = point.x;
            *to++ = point.y;
        }
    }
}

void QM_ObjectAnimationMeshCallback::fillPrimitive(P_VirtualObject* mesh, int primitive,
                                                   const MeshChunk& record) {
    P_PrimitiveInstance& instance = *mesh->getPrimitiveInstance(primitive);
    const QM_Material* material = nullptr;
    if (record.materialNames && std::size_t(primitive) < record.materialNames->names.size())
        material = m_object->getMaterialManager()->findMaterial(record.materialNames->names[primitive]);

    // Bones have no vertices, and so no primitive.
    if (record.vertices && std::size_t(primitive) < record.vertices->groups.size() &&
        record.vertices->groups[primitive].count) {
        const GroupRun& vertices = record.vertices->groups[primitive];
        // Stays empty when the record has no triangles for this group. The mesh then gets vertices
        // and zero triangles.
        std::span<const unsigned short> corners;
        if (record.triangles && std::size_t(primitive) < record.triangles->groups.size())
            corners = record.triangles->groups[primitive].of(record.triangles->indices);

        // Without its material a mesh keeps what a later one may need.
        int coordinateSets = int(std::count_if(record.channels.begin(), record.channels.end(),
                                               [](const auto& channel) { return bool(channel); }));
        if (material) coordinateSets = material->getTextureCoordinateLayerCount();
        const bool colored = material && (material->hasSolidLayer() || material->hasVertexAlpha());
        // The count of coordinate sets goes into the low bits, and 0x40 is added just when
        // fillColors() will write colours. A coloured mesh with two sets gives 0x72, a plain one
        // with one set 0x31.
        const int format =
            (colored ? 0x70 : 0x30) | std::min(coordinateSets, P_VertexFormat::MAXIMUM_TEXTURE_COORDINATES);

        P_TriangleMeshBase* const triangles =
            createMesh(mesh, primitive, format, unsigned(corners.size() / 3), vertices);
        // The buffers are filled between lock() and unlock().
        triangles->lock();
        P_VertexBuffer& buffer = triangles->getVertexBuffer();
        std::ranges::copy(vertices.of(record.vertices->positions), buffer.accessPositions());
        std::ranges::copy(vertices.of(record.vertices->normals), buffer.accessNormals());
        if (colored) fillColors(buffer, *material);
        fillCoordinates(buffer, record, vertices, material ? material->getSolidLayerIndex() : -1);
        P_TriangleBuffer::Triangle* const to = triangles->getTriangleBuffer().accessTriangles();
        // Corner 7 goes to triangle 2, place 1. Room was made for size / 3 triangles, so the
        // number of corners must be a multiple of three. The indices are copied unchanged and so
        // must count from the group's first vertex, which is vertex 0 of this buffer.
        for (std::size_t i = 0; i < corners.size(); ++i) to[i / 3][i % 3] = corners[i];
        triangles->unlock();
    }

    // A primitive without geometry still gets its material. One without a material keeps the
    // instance's defaults.
    if (!material) return;
    material->applyTo(instance);
    instance.setName(material->getTextureName(QM_Material::Diffuse, 0).c_str());
    if (material->hasInvisibleGeometry()) instance.setVisible(false);
}

P_TriangleMeshBase* QM_ObjectAnimationMeshCallback::createMesh(P_VirtualObject* parent, int primitive,
                                                               int oldVertexFormat, unsigned triangles,
                                                               const GroupRun& vertices) {
    P_TriangleMesh* const mesh = parent->createTriangleMesh(
        primitive, nullptr, P_VertexFormat::constructFromOldVertexFormat(oldVertexFormat));
    mesh->allocate(triangles, vertices.count, false);
    return mesh;
}

} // namespace QM2
