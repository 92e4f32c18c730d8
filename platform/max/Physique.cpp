/*
 * Lets bones carry a mesh: a vertex that has bones becomes the weighted sum of where each would
 * take it, and its normal is turned along. Exporters get the same influences through a context,
 * which makes an object for each vertex they ask for. Both are made with new and go back through
 * the Release methods. Contexts and blended vertices refer to the modifier's own lists, which must
 * outlive them unchanged.
 */
#include "platform/max/Physique.h"

#include <algorithm>

namespace max {

// The mesh stands in a node without a transform, so that the world is its space.
void Physique::ModifyObject(TimeValue t, TriObject& object) {
    std::map<const INode*, Matrix3> moved;
    // From the mesh into the bone's space as it was tied, then to where the bone is at t. Done
    // once for each bone, not for each vertex.
    for (const auto& [bone, tie] : meshToBone) moved[bone] = tie * bone->GetNodeTM(t);
    std::vector<Point3>&verts = object.mesh.verts, &normals = object.mesh.normals;
    for (std::size_t i = 0; i < std::min(verts.size(), vertices.size()); ++i) {
        // Without bones the sum would be zero and the vertex would fall to the origin.
        if (vertices[i].empty()) continue;
        M_Vector3d place, normal;
        for (const Influence& influence : vertices[i]) {
            const Matrix3& bone = moved[influence.bone];
            place += M_Vector3d(verts[i]) * bone * double(influence.weight);
            if (normals.empty()) continue;
            // They stay upright on what is stretched.
            const M_Matrix3d turned(bone[1] ^ bone[2], bone[2] ^ bone[0], bone[0] ^ bone[1]);
            // With y stretched by 2 the rows of cross products are (2, 0, 0), (0, 1, 0) and (0, 0,
            // 2), which take the normal (1, 1, 0) to (2, 1, 0). Its length is not brought back to
            // 1.
            normal += M_Vector3d(normals[i]) * turned * double(influence.weight);
        }
        // Stored only now, because each influence starts from the untouched vertex.
        verts[i] = Point3(place);
        if (!normals.empty()) normals[i] = Point3(normal);
    }
}

namespace {

using Influences = std::vector<Physique::Influence>;

class RigidVertex : public IPhyRigidVertex {
public:
    explicit RigidVertex(INode* bone) : m_bone(bone) {}
    int GetVertexType() override { return RIGID_TYPE; }
    INode* GetNode() override { return m_bone; }

private:
    INode* m_bone;
};

class BlendedVertex : public IPhyBlendedRigidVertex {
public:
    explicit BlendedVertex(const Influences& influences) : m_influences(influences) {}
    int GetVertexType() override { return RIGID_BLENDED_TYPE; }
    int GetNumberNodes() override { return int(m_influences.size()); }
    INode* GetNode(int i) override { return m_influences[std::size_t(i)].bone; }
    float GetWeight(int i) override { return m_influences[std::size_t(i)].weight; }

private:
    const Influences& m_influences;
};

class Context : public IPhyContextExport {
public:
    explicit Context(const std::vector<Influences>& vertices) : m_vertices(vertices) {}
    void ConvertToRigid(bool) override {} // which they all are
    void AllowBlending(bool allow) override { m_blends = allow; }
    int GetNumberVertices() override { return int(m_vertices.size()); }
    IPhyVertexExport* GetVertexInterface(int i) override {
        const Influences& influences = m_vertices[std::size_t(i)];
        if (influences.empty()) return nullptr;
        if (m_blends && influences.size() > 1) return new BlendedVertex(influences);
        // Without blending the heaviest bone stands for all, and of equal ones the first.
        return new RigidVertex(std::ranges::max_element(influences, {}, &Physique::Influence::weight)->bone);
    }
    void ReleaseVertexInterface(IPhyVertexExport* vertex) override { delete vertex; }

private:
    const std::vector<Influences>& m_vertices;
    bool m_blends = false;
};

} // namespace

IPhyContextExport* Physique::GetContextInterface(INode* node) {
    const auto* const derived = dynamic_cast<IDerivedObject*>(node->GetObjectRef());
    if (!derived) return nullptr;
    // The node's own stack must hold this very modifier, not just one of its class.
    for (int i = 0; i < derived->NumModifiers(); ++i)
        if (derived->GetModifier(i) == this) return new Context(vertices);
    return nullptr;
}

} // namespace max
