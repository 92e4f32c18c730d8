/*
 * Reads bone weights from Physique modifiers and builds the skin tables of the model from them.
 * collectSkinWeights keeps a list of influences for each vertex of a node, numbering bones through
 * getBoneIndex, which takes in a whole skeleton at a time. addSkin later copies the lists of those
 * vertices that a mesh uses, so collectSkinWeights must have run for the node before. Nodes
 * without the modifier end up in m_notSkinned, and checkNotSkinned turns them into one error.
 */
#include "maxplugins/qmexport/SceneExport.h"
#include "platform/max/Physique.h"

#include <memory>

using namespace max;

Modifier* QMSceneExport::findPhysiqueModifier(const INode* node) {
    Object* const object = node->GetObjectRef();
    // Modifiers hang on a derived object that wraps the real one. The cast below is valid only
    // because of this check.
    if (!object || object->SuperClassID() != GEN_DERIVOB_CLASS_ID) return nullptr;
    auto* const derived = static_cast<IDerivedObject*>(object);
    for (int i = 0; i < derived->NumModifiers(); ++i)
        if (derived->GetModifier(i)->ClassID() == PHYSIQUE_CLASS_ID) return derived->GetModifier(i);
    return nullptr;
}

void QMSceneExport::collectSkinWeights(INode* node) {
    const char* const name = node->GetName();
    // The entry is made before the modifier is looked for, so addSkin finds at least an empty list
    // for any node that came through here.
    std::vector<Influences>& vertices = m_skinWeights[node];
    Modifier* const modifier = findPhysiqueModifier(node);
    if (!modifier) {
        m_notSkinned.emplace_back(name);
        return;
    }
    auto* const physique = static_cast<IPhysiqueExport*>(modifier->GetInterface(I_PHYINTERFACE));
    if (!physique)
        return addError("Could not find physique export interface for skinning (object \"%s\")", name);
    // The interfaces belong to Physique and must go back to what handed them out, not be deleted.
    // The pointers do so on every way out, and a vertex goes back before its context.
    const auto releaseContext = [physique](IPhyContextExport* context) {
        physique->ReleaseContextInterface(context);
    };
    const std::unique_ptr<IPhyContextExport, decltype(releaseContext)> context(
        physique->GetContextInterface(node), releaseContext);
    if (!context)
        return addError("Could not find physique context export for skinning (object \"%s\")", name);
    // Has to happen before vertices are asked for: it makes them rigid, and with blending allowed
    // they may still hang on several bones. Hence the two types accepted below.
    context->ConvertToRigid(true);
    context->AllowBlending(true);

    const auto releaseVertex = [&context](IPhyVertexExport* vertex) {
        context->ReleaseVertexInterface(vertex);
    };
    for (int i = 0; i < context->GetNumberVertices(); ++i) {
        // Added before the vertex is checked, so that the position in the list stays the vertex
        // number even if one fails.
        Influences& influences = vertices.emplace_back();
        const std::unique_ptr<IPhyVertexExport, decltype(releaseVertex)> vertex(
            context->GetVertexInterface(i), releaseVertex);
        if (!vertex) {
            addError("Could not find vertex export %d for skinning (object \"%s\")", i, name);
        } else if (vertex->GetVertexType() == RIGID_TYPE) {
            influences.emplace_back(getBoneIndex(static_cast<IPhyRigidVertex&>(*vertex).GetNode()), 1.0f);
        } else if (vertex->GetVertexType() == RIGID_BLENDED_TYPE) {
            auto& blended = static_cast<IPhyBlendedRigidVertex&>(*vertex);
            for (int j = 0; j < blended.GetNumberNodes(); ++j)
                influences.emplace_back(getBoneIndex(blended.GetNode(j)), blended.GetWeight(j));
        } else {
            addError(
                "Object \"%s\" vertex %d is of invalid type (%d) for skinning (only rigid and rigid blended "
                "allowed)",
                name, i, vertex->GetVertexType());
        }
    }
}

// A model is either a skin or what moves by itself, such as the skin's bones.
void QMSceneExport::checkNotSkinned() {
    if (m_notSkinned.empty()) return;
    constexpr std::size_t most = 3; // that are named: a figure has dozens of bones
    std::string names;
    // Five names a to e give "a", "b", "c" and 2 more.
    for (std::size_t i = 0; i < std::min(most, m_notSkinned.size()); ++i)
        names += (i ? ", \"" : "\"") + m_notSkinned[i] + "\"";
    if (m_notSkinned.size() > most) names += " and " + std::to_string(m_notSkinned.size() - most) + " more";
    addError("Skinned meshes are exported without other objects. Hide them or the others: %s", names.c_str());
}

// The first bone of a skeleton brings all of it, so that the numbers do not depend on which one that is.
int QMSceneExport::getBoneIndex(const INode* bone) {
    // The bone must lie below the root, since the climb reads the parent of each node it passes.
    if (!m_bones.count(bone)) {
        const INode* top = bone;
        while (!top->GetParentNode()->IsRootNode()) top = top->GetParentNode();
        addBones(top, -1);
        // The -1 stays in the map, so the error comes once for a bone and later calls return -1
        // without another.
        if (m_bones.at(bone) < 0) addError("No mesh stands for the bone \"%s\"", bone->GetName());
    }
    return m_bones.at(bone);
}

// The engine has bones where the scene has meshes: all but those that are carried themselves.
void QMSceneExport::addBones(const INode* node, int boneAbove) {
    // A node with the modifier is a skin and not a bone, so it is treated as if it had no object.
    Object* const object = findPhysiqueModifier(node) ? nullptr : evaluate(node);
    // The number this node gets if it is a bone, or else the first bone below it, if there is one.
    const int next = int(m_skin.boneNames.size());
    if (isGeometry(object) && object->SuperClassID() == GEOMOBJECT_CLASS_ID) {
        m_skin.boneNames.emplace_back(node->GetName());
        boneAbove = next;
    }
    // The children go first, because only then is it known whether a bone took the number in next.
    // A helper above two meshes has boneAbove -1 and next 0; the meshes become 0 and 1, and the
    // helper gets 0. Without any mesh below it gets -1.
    for (int i = 0; i < node->NumberOfChildren(); ++i) addBones(node->GetChildNode(i), boneAbove);
    // What stands above all bones moves with the first one below it.
    m_bones[node] = boneAbove >= 0 ? boneAbove : next < int(m_skin.boneNames.size()) ? next : -1;
}

void QMSceneExport::addSkin(const INode* node, const std::vector<int>& sources) {
    const std::vector<Influences>& weights = m_skinWeights.at(node);
    m_skin.names.emplace_back(node->GetName());
    // Taken before the vertices are added, so it points at the first one of this mesh.
    m_skin.primitiveFirstVertex.push_back(unsigned(m_skin.firstInfluence.size()));
    m_skin.primitiveVertexCount.push_back(unsigned(sources.size()));
    for (const int source : sources) {
        // The sources are vertex numbers of the scene's mesh, which may have more vertices than
        // the modifier had when its weights were read.
        if (std::size_t(source) >= weights.size())
            return addError("Object \"%s\" has vertices that its physique modifier does not know",
                            node->GetName());
        // With empty tables, a vertex with one influence followed by one with two gives
        // firstInfluence 0, 1 and boneCount 1, 2, over three entries in boneIndices and weights.
        m_skin.firstInfluence.push_back(int(m_skin.boneIndices.size()));
        m_skin.boneCount.push_back(int(weights[std::size_t(source)].size()));
        for (const auto& [bone, weight] : weights[std::size_t(source)]) {
            m_skin.boneIndices.push_back(bone);
            m_skin.weights.push_back(weight);
        }
    }
}
