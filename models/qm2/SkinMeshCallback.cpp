#include "models/qm2/SkinMeshCallback.h"

#include "bedrock/System.h"
#include "models/qm2/Exceptions.h"
#include "models/qm2/ObjectAnimation.h"
#include "models/qm2/Skin.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "platform/services/DiskPath.h"

#include <algorithm>

namespace QM2 {

// Bones may differ in letter case alone, and older files spell them differently. Most have the same number in
// both.
static int findBone(const QM_ObjectAnimation& skeleton, const R_String& name, std::size_t number) {
    const unsigned bones = skeleton.getTotalMeshes();
    const auto search = [&](int (*compare)(std::string_view, std::string_view)) {
        for (unsigned i = 0; i < bones; ++i) {
            const unsigned bone = unsigned((number + i) % bones);
            if (!compare(skeleton.getMesh(bone)->getName(), name)) return int(bone);
        }
        return -1;
    };
    const int exact = search([](std::string_view a, std::string_view b) { return a.compare(b); });
    return exact >= 0 ? exact : search(platform::compareIgnoringCase);
}

QM_SkinMeshCallback::QM_SkinMeshCallback(QM_ObjectAnimation* skin, const QM_Skin& data,
                                         const QM_ObjectAnimation& skeleton)
    : QM_ObjectAnimationMeshCallback(skin), m_skin(skin), m_data(data) {
    if (skeleton.getTotalMeshes() > MostBones)
        R_throw<QM_Exception_InvalidGeometry>(
            R_STR("Skeleton \"%s\" has %u bones, and the game moves %d at most", skeleton.getName(),
                  skeleton.getTotalMeshes(), MostBones));
    // A bone that the skeleton lacks is found when the skin is complete, and refused.
    for (const R_String& bone : data.getSkinChunk().boneNames)
        m_places.push_back(std::max(findBone(skeleton, bone, m_places.size()), 0));
}

P_TriangleMeshBase* QM_SkinMeshCallback::createMesh(P_VirtualObject* parent, int primitive,
                                                    int oldVertexFormat, unsigned triangles,
                                                    const GroupRun& vertices) {
    // Meshes come in the order of the data. One that does not fit it is refused when the skin is complete
    // too.
    const unsigned mesh = m_skin->getTotalMeshes();
    std::span<const int> counts;
    if (mesh < m_data.getPrimitiveCount() &&
        m_data.getPrimitiveVertexCount(mesh) >= vertices.first + vertices.count)
        counts = m_data.getVertexBoneCountList(mesh).subspan(vertices.first, vertices.count);
    const int bones = counts.empty() ? 0 : *std::ranges::max_element(counts);
    if (bones > P_VertexFormat::MAXIMUM_BONES)
        R_throw<P_DriverException_TooManyBonesPerVertex>("DirectX allows only 4 bones per vertex");

    P_SkinMesh* const skin = parent->createSkinMesh(
        primitive, nullptr, P_VertexFormat::constructFromOldVertexFormat(oldVertexFormat | bones << 8));
    skin->allocate(triangles, vertices.count, false);
    if (counts.empty()) return skin;
    skin->setInfluenceCounts(counts.data());

    skin->lock();
    P_VertexBuffer& buffer = skin->getVertexBuffer();
    for (unsigned i = 0; i < vertices.count; ++i) {
        // The strongest first: it is the only one that counts at low quality.
        std::pair<float, int> influences[P_VertexFormat::MAXIMUM_BONES];
        for (int k = 0; k < counts[i]; ++k)
            influences[k] = {m_data.getVertexWeight(mesh, vertices.first + i, k),
                             m_places[m_data.getVertexBone(mesh, vertices.first + i, k)]};
        std::stable_sort(influences, influences + counts[i],
                         [](const auto& a, const auto& b) { return a.first > b.first; });
        for (int k = 0; k < counts[i]; ++k) {
            buffer.setWeight(i, k, influences[k].first);
            buffer.setMatrixIndex(i, k, influences[k].second);
        }
    }
    skin->unlock();
    return skin;
}

} // namespace QM2
