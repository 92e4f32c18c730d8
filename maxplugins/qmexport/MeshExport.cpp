#include "maxplugins/qmexport/MeshArrays.h"
#include "maxplugins/qmexport/SceneExport.h"

#include <bit>
#include <memory>

using namespace max;

// Cleaning a mesh numbers its vertices anew; this channel keeps the old numbers.
static constexpr int numberChannel = 10;

static void keepNumbers(Mesh& mesh) {
    mesh.setVDataSupport(numberChannel);
    float* const numbers = mesh.vertexFloat(numberChannel);
    for (std::size_t i = 0; i < mesh.verts.size(); ++i) numbers[i] = std::bit_cast<float>(int(i));
}

static std::vector<int> keptNumbers(Mesh& mesh) {
    std::vector<int> result;
    result.reserve(mesh.verts.size());
    const float* const numbers = mesh.vertexFloat(numberChannel);
    for (std::size_t i = 0; i < mesh.verts.size(); ++i) result.push_back(std::bit_cast<int>(numbers[i]));
    return result;
}

static constexpr Class_ID meshClass{TRIOBJ_CLASS_ID, 0};

// An object that can be a mesh may have to become one first, which is the caller's then.
static Mesh copyMesh(Object* object, TimeValue t) {
    auto* const converted = static_cast<TriObject*>(object->ConvertToType(t, meshClass));
    const std::unique_ptr<TriObject> made(converted == object ? nullptr : converted);
    return converted->mesh;
}

// The pivot becomes the middle of the mesh when the object's own place in its node goes into the vertices.
// Mirroring always does, since the faces are turned with it: the engine draws none that look away.
Matrix3 QMSceneExport::getObjectOffset(const INode* node) const {
    Matrix3 offset;
    if (!m_options.m_bPivotAsMeshCenter) {
        if (node->GetObjectTM(m_startTime).rotation.determinant() < 0) offset[0] = -offset[0];
        return offset;
    }
    PreTranslate(offset, node->GetObjOffsetPos());
    PreRotateMatrix(offset, node->GetObjOffsetRot());
    ApplyScaling(offset, node->GetObjOffsetScale());
    return offset;
}

bool QMSceneExport::exportInstance(const INode* node, const Object* object) {
    const Matrix3 offset = getObjectOffset(node);
    const Mtl* const material = m_options.m_bMaterials ? node->GetMtl() : nullptr;
    std::vector<WrittenObject>& written = m_writtenObjects[object];
    for (const WrittenObject& other : written)
        if (other.offset == offset && other.material == material) {
            QM2::MeshChunk record;
            fillNodeRecord(record.node, node);
            record.instanceSource.fill() = other.node;
            m_outputFile << record;
            return true;
        }
    written.push_back({node->GetName(), offset, material});
    return false;
}

// For each face the place of its material among the names, which come in the order of their first use.
std::vector<int> QMSceneExport::getFaceMaterials(QM2::Vector<R_String>& names, const Mesh& mesh,
                                                 Mtl* nodeMaterial) const {
    std::vector<int> places(m_materials.size(), -1), result;
    result.reserve(mesh.faces.size());
    const int count = nodeMaterial ? nodeMaterial->NumSubMtls() : 0;
    for (const Face& face : mesh.faces) {
        const Mtl* const material = count ? nodeMaterial->GetSubMtl(face.getMatID() % count) : nodeMaterial;
        const auto index = m_materialIndices.find(material);
        if (index == m_materialIndices.end()) {
            result.push_back(-1);
            continue;
        }
        int& place = places[std::size_t(index->second)];
        if (place < 0) {
            place = int(names.size());
            names.emplace_back(material->GetName());
        }
        result.push_back(place);
    }
    return result;
}

void QMSceneExport::exportMesh(INode* node) {
    if (!isNodeExported(node)) return;
    Object* const object = evaluate(node);
    if (!isGeometry(object) || !object->CanConvertToType(meshClass)) return;
    const bool isSkinned = m_skinWeights.count(node);
    if (!isSkinned && m_options.m_bSaveReferencesOnce && exportInstance(node, object)) return;

    Mesh mesh = copyMesh(object, m_startTime);
    keepNumbers(mesh);
    if (m_options.m_bRemoveFloatingVertices) mesh.RemoveDegenerateFaces();
    mesh.RemoveIllegalFaces(); // which no file can hold
    if (m_options.m_bRemoveFloatingVertices) mesh.DeleteIsoVerts();

    const Matrix3 offset = getObjectOffset(node);
    MeshArrays arrays(mesh, offset, m_options.m_fScale, offset.rotation.determinant() < 0);
    arrays.setSources(keptNumbers(mesh));
    arrays.makeNormals();
    arrays.splitByCoordinates();

    QM2::MeshChunk record;
    fillNodeRecord(record.node, node);
    QM2::Vector<R_String> materialNames;
    const std::vector<int> faceMaterials =
        getFaceMaterials(materialNames, mesh, m_options.m_bMaterials ? node->GetMtl() : nullptr);
    if (!materialNames.empty()) record.materialNames.fill().names = std::move(materialNames);
    std::vector<int> sources;
    if (!arrays.fill(record, faceMaterials, sources))
        return addError("Object \"%s\" has more than 65536 vertices with one material", node->GetName());
    m_outputFile << record;
    if (isSkinned) addSkin(node, sources);
}
