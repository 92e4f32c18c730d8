/*
 * Holds the bone weights of a skin's vertices and checks them in two stages. A record is first
 * tested against itself, so that the ranges and bone numbers in it stay inside its own arrays,
 * which the inline getters index without a test. When a model has both its skin and its skeleton,
 * checkDataValidity compares the record with them by count, name and vertex number.
 */
#include "models/qm2/Skin.h"

#include "bedrock/System.h"
#include "models/qm2/Exceptions.h"
#include "models/qm2/VertexAnimation.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "platform/services/DiskPath.h"

#include <algorithm>

namespace QM2 {

static bool isConsistent(const SkinChunk& skin) {
    const std::uint64_t vertices = skin.firstInfluence.size();
    const std::int64_t influences = std::int64_t(skin.boneIndices.size()),
                       bones = std::int64_t(skin.boneNames.size());
    if (skin.boneCount.size() != vertices || skin.weights.size() != skin.boneIndices.size()) return false;
    if (skin.primitiveFirstVertex.size() != skin.primitiveVertexCount.size()) return false;
    if (skin.names.size() != skin.primitiveVertexCount.size()) return false;
    // The sum is made in 64 bits, so a large first vertex cannot wrap round and pass. With 10
    // vertices, first 6 and count 4 end at 10 and fit; count 5 is refused.
    for (std::size_t i = 0; i < skin.primitiveFirstVertex.size(); ++i)
        if (std::uint64_t(skin.primitiveFirstVertex[i]) + skin.primitiveVertexCount[i] > vertices)
            return false;
    // A vertex with no bones passes, even when its first influence is the very end of the list.
    for (std::size_t i = 0; i < vertices; ++i)
        if (skin.firstInfluence[i] < 0 || skin.boneCount[i] < 0 ||
            std::int64_t(skin.firstInfluence[i]) + skin.boneCount[i] > influences)
            return false;
    return std::all_of(skin.boneIndices.begin(), skin.boneIndices.end(),
                       [=](int bone) { return bone >= 0 && bone < bones; });
}

void QM_Skin::construct(const SkinChunk& record) {
    if (!isConsistent(record))
        R_throw<QM_Exception_InvalidGeometry>(
            "SKD refers to vertices, weights or bones that it does not hold");
    // Stored after the check, so a refused record leaves the old one in place.
    m_record = record;
}

void QM_Skin::construct(const R_String& fileName) {
    R_MemoryFile file(fileName.c_str(), R_MemoryFile::DefaultMethod);
    SkinChunk record;
    file >> record;
    construct(record);
}

// An exact match wins over one that differs in letter case, so two bones spelled alike but for
// case are kept apart. A bone counts as used when its number occurs among the influences; the
// weight is not looked at.
bool QM_Skin::boneHasVerticesWeighted(const R_String& name) const {
    const Vector<R_String>& names = m_record.boneNames;
    auto bone = std::ranges::find(names, name);
    if (bone == names.end())
        bone = std::ranges::find_if(
            names, [&](const R_String& other) { return !platform::compareIgnoringCase(other, name); });
    return bone != names.end() && std::ranges::count(m_record.boneIndices, int(bone - names.begin()));
}

// Primitives that are not triangle meshes add nothing to the sum.
static unsigned countVertices(const P_VirtualObject& mesh) {
    unsigned vertices = 0;
    for (int i = 0; i < mesh.getPrimitiveCount(); ++i)
        if (const auto* const primitive = dynamic_cast<const P_TriangleMeshBase*>(mesh.getPrimitive(i)))
            vertices += primitive->getVertexCount();
    return vertices;
}

void QM_Skin::checkDataValidity(const QM_VertexAnimation* object) const {
    const QM_ObjectAnimation &skin = *object->getSkin(), &skeleton = *object->getSkeleton();
    const Vector<R_String>& names = m_record.names;
    // Must come first: the loops below use the record's numbers to ask the skin for its meshes.
    if (skin.getTotalMeshes() != names.size())
        R_throw<QM_Exception_InvalidGeometry>(
            R_STR("Skin mesh \"%s\" and SKD number of skin objects don't match(skin %d, skd %d)",
                  skin.getName(), int(skin.getTotalMeshes()), int(names.size())));
    for (unsigned i = 0; i < names.size(); ++i)
        if (names[i] != skin.getMesh(i)->getName())
            R_throw<QM_Exception_InvalidGeometry>(R_STR(
                "Skin mesh \"%s\" objects' names and .SKD object names don't match(skin \"%s\", skd \"%s\")",
                skin.getName(), skin.getMesh(i)->getName(), names[i].c_str()));
    for (const R_String& bone : m_record.boneNames)
        if (skeleton.findMesh(bone) < 0)
            R_throw<QM_Exception_InvalidGeometry>(
                R_STR("SKD refers to undefined skeleton bone (skeleton %s, bone %s)", skeleton.getName(),
                      bone.c_str()));
    for (unsigned i = 0; i < names.size(); ++i)
        if (countVertices(*skin.getMesh(i)) != getPrimitiveVertexCount(i))
            R_throw<QM_Exception_InvalidGeometry>(
                R_STR("Skin mesh \"%s\" and SKD number of vertices don't match(skin %u, skd %u)",
                      names[i].c_str(), countVertices(*skin.getMesh(i)), getPrimitiveVertexCount(i)));
}

} // namespace QM2
