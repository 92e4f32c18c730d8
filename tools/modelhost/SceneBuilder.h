#pragma once

#include "platform/max/Interface.h"
#include "tools/modelhost/MeshReader.h"
#include "tools/modelhost/NodeMotion.h"
#include "tools/modelhost/SceneMaterials.h"
#include "tools/modelhost/UniqueNames.h"

#include <optional>
#include <set>

// Puts a glTF scene into the modelling program's own. There everything hangs below one root, z points up, and
// only meshes can be bones: joints get an empty one.
//
// With a clip the scene moves as that says. Without one it stands as its skins were tied to their joints, for
// which SceneBuilderSkins.cpp is there.
class SceneBuilder {
public:
    SceneBuilder(const GltfFile& file, SceneMaterials& materials, max::Interface& scene,
                 const std::string& animation);

    // Each figure gets back the names of its bones that another one in the scene has too, unless both are
    // exported together: so they share their animations and ragdolls.
    void nameShownAlone();
    std::set<int> shownMeshes() const; // by their numbers in the file
    // How to export a figure whose skin and bones are both shown; an empty text without one.
    std::string adviceOnFigure() const;

private:
    struct Node {
        Node(NodeMotion motion) : motion(std::move(motion)) {}

        NodeMotion motion;
        int parent = -1;
        max::INode* node = nullptr;
        const max::INode* shape = nullptr;     // the same, or the one that has its mesh
        std::string name;                      // as the scene has it
        std::optional<max::Matrix3> bindPlace; // in the world, of a joint
        max::Matrix3 axes;                     // of the node in the scene, within the file's
        double unit = 1;                       // of what stands within it, in metres
        bool isJoint = false;
    };

    void readClip(const std::string& name);
    void readSkins();
    int topOf(int node) const; // what it hangs on in the end
    max::Matrix3 restPlace(int node) const;
    max::Matrix3 movementOf(const tinygltf::Skin& skin, const std::vector<max::Matrix3>& ties) const;
    void addNode(int index, max::INode& parent, const max::Matrix3& parentPlace,
                 const max::Matrix3& parentAxes, int depth);
    void fillNode(Node& node, const tinygltf::Node& from);
    void addSkinnedMesh(Node& place, int mesh, int skin);
    void addCamera(max::INode& node, const tinygltf::Camera& from);
    bool addLight(max::INode& node, const tinygltf::Node& from);

    struct Geometry {
        max::TriObject* object;
        max::Mtl* material;
        std::vector<std::vector<MeshReader::Weight>> weights;
    };
    Geometry& geometryOf(int mesh);

    static constexpr int deepest = 200; // that nodes hang below each other

    const GltfFile& m_file;
    SceneMaterials& m_materials;
    max::Interface& m_scene;
    bool m_isMoving;
    double m_clipStart = 0; // in seconds, in the file's time
    std::vector<Node> m_nodes;
    UniqueNames m_names;
    std::vector<const max::INode*> m_skinned; // the nodes of skinned meshes
    std::map<int, Geometry> m_meshes;         // nodes that share a mesh share its object
};

// Hides all nodes but those of the names, with what hangs on them. Returns the first name that no node has.
std::string showOnly(max::INode& root, const std::vector<std::string>& names);
