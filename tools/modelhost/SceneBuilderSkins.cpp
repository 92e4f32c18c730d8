/*
 * Ties skinned meshes to their joints and works out where each joint stood when its skin was tied.
 * readSkins first marks the joints of a skin, then movementOf compares their ties with the rest
 * places, and the result goes into bindPlace, axes and unit of the shared m_nodes. addSkinnedMesh
 * later reads those axes and the scene nodes of the joints, so both must be there before it runs.
 * adviceOnFigure looks only at the finished scene and at what is hidden in it.
 */
#include "platform/max/Physique.h"
#include "tools/modelhost/SceneBuilder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace max;

// The file stores a matrix column by column for column vectors, which is row by row for the row
// vectors used here. So the sixteen numbers are taken in order and the fourth of each row is
// dropped. The x of the movement of matrix 1 is values[16 + 12], number 28.
static Matrix3 readMatrix(const std::vector<double>& values, std::size_t index) {
    Matrix3 m;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 3; ++column)
            m[row][column] = values[16 * index + std::size_t(4 * row + column)];
    return m;
}

static std::vector<Matrix3> readTies(const GltfFile& file, const tinygltf::Skin& skin) {
    std::vector<Matrix3> ties(skin.joints.size());
    // glTF allows a skin without matrices; each tie then stays the identity.
    if (skin.inverseBindMatrices < 0) return ties;
    const std::vector<double> values = file.numbers(skin.inverseBindMatrices, 16);
    if (values.size() < 16 * ties.size()) file.fail("a skin has more joints than matrices");
    for (std::size_t i = 0; i < ties.size(); ++i) {
        ties[i] = readMatrix(values, i);
        // The ties get inverted later, which a determinant of about zero would not allow.
        if (std::abs(ties[i].rotation.determinant()) < 1e-30) file.fail("a joint of a skin has no size");
    }
    return ties;
}

// The tolerance is a thousandth of the longest row of b, its position included. With b standing
// 100 away from the origin, rows may differ by 0.1; close to it, by about a thousandth of its
// scale.
static bool isNear(const Matrix3& a, const Matrix3& b) {
    double size = 0, difference = 0;
    for (int row = 0; row < 4; ++row) {
        size = std::max(size, b[row].length());
        difference = std::max(difference, (a[row] - b[row]).length());
    }
    return difference <= size / 1000;
}

// Where the scene has a node while no clip moves it.
Matrix3 SceneBuilder::restPlace(int node) const {
    Matrix3 place;
    for (int depth = 0; node >= 0; node = m_nodes[std::size_t(node)].parent) {
        // This also ends the walk when nodes hang on each other in a circle. 200 nodes in a chain
        // pass, the next one fails.
        if (++depth > deepest) m_file.fail("the nodes hang too deep");
        place *= m_nodes[std::size_t(node)].motion.at(0);
    }
    return place;
}

// Some modelling programs hang a skeleton below a node that is scaled or turned, and leave that out of the
// matrices by which the skin is tied to it. The scene then moves the whole figure against them. A pose moves
// joints too, but each in its own way, and it never resizes a figure.
Matrix3 SceneBuilder::movementOf(const tinygltf::Skin& skin, const std::vector<Matrix3>& ties) const {
    // Needs isJoint of the whole skin, so readSkins marks all joints before it asks for the
    // movement.
    const auto hangsOnJoint = [this](int node) {
        const int parent = m_nodes[std::size_t(node)].parent;
        return parent >= 0 && m_nodes[std::size_t(parent)].isJoint;
    };
    const auto top = std::ranges::find_if_not(skin.joints, hangsOnJoint);
    if (top == skin.joints.end()) return {};
    // From the mesh through the joint as it was tied into the scene at rest. It is the identity
    // for a joint that rests where it was tied.
    const auto movement = [&](std::size_t i) { return ties[i] * restPlace(skin.joints[i]); };
    const Matrix3 whole = movement(std::size_t(top - skin.joints.begin()));
    const double size = whole.rotation.determinant();
    bool isAlike = true;
    for (std::size_t i = 0; i < ties.size() && isAlike; ++i) isAlike = isNear(movement(i), whole);
    // A figure scaled to 0.01 has a determinant of 0.000001, so its movement counts even if a pose
    // moves the joints apart. With a determinant near 1 it counts only if all joints moved alike,
    // as otherwise it is a pose. A mirrored or flattened one is dropped for the identity.
    return size > 0 && (isAlike || std::abs(size - 1) > 0.01) ? whole : Matrix3();
}

void SceneBuilder::readSkins() {
    const Matrix3 zUp = RotateXMatrix(std::numbers::pi / 2);
    for (const tinygltf::Skin& skin : m_file.model().skins) {
        const std::vector<Matrix3> ties = readTies(m_file, skin);
        for (const int joint : skin.joints) {
            m_file.at(m_nodes, joint, "node");
            m_nodes[std::size_t(joint)].isJoint = true;
        }
        const Matrix3 movement = movementOf(skin, ties);
        for (std::size_t i = 0; i < ties.size(); ++i) {
            Node& joint = m_nodes[std::size_t(skin.joints[i])];
            // Skins can share joints; the first skin that has one decides.
            if (joint.bindPlace) continue;
            const Matrix3 place = Inverse(ties[i]);
            joint.bindPlace = place * movement * zUp;
            // Ragdolls count on bones whose axes are the figure's. Many programs lay one along each bone.
            joint.axes.rotation = M_Matrix3d(place.rotation).orthonormalize().transposed();
            // Skeletons in centimetres are scaled, and with them would be what a game puts into a hand.
            const double unit = std::cbrt(std::abs(joint.bindPlace->rotation.determinant()));
            // A joint scaled to 0.01 has a determinant of 0.000001 and the cube root 0.01.
            // Dividing the axes by it makes them 100 long, which cancels the scale of the joint.
            // Deviations of up to a hundredth are left as rounding.
            if (std::abs(unit - 1) <= 0.01) continue;
            joint.unit = unit;
            for (int row = 0; row < 3; ++row) joint.axes[row] /= unit;
        }
    }
}

void SceneBuilder::addSkinnedMesh(Node& place, int mesh, int skinIndex) {
    const tinygltf::Skin& skin = m_file.at(m_file.model().skins, skinIndex, "skin");
    const std::vector<Matrix3> ties = readTies(m_file, skin);
    const Geometry& geometry = geometryOf(mesh);
    auto* const physique = new Physique;
    // The object of the mesh may be shared by several nodes, so the weights go into a derived
    // object of this node alone.
    auto* const object = new IDerivedObject(geometry.object);
    object->AddModifier(physique);
    // It hangs on the root and not on its own node, as glTF lets only the joints move a skinned
    // mesh.
    INode& node = m_scene.root.AddChild(place.name);
    m_skinned.push_back(place.shape = &node);
    node.SetObjectRef(object);
    node.SetMtl(geometry.material);
    node.userProperties = place.node->userProperties;

    for (std::size_t i = 0; i < ties.size(); ++i) {
        const Node& joint = m_nodes[std::size_t(skin.joints[i])];
        if (!joint.node) m_file.fail("a joint is not in the scene");
        // The tie leads from the mesh into the joint as the file has it. The bone in the scene has
        // other axes within that, so their inverse leads on into the bone.
        physique->meshToBone[joint.node] = ties[i] * Inverse(joint.axes);
    }
    for (const std::vector<MeshReader::Weight>& weights : geometry.weights) {
        // Vertices without weights get an empty entry too, or the later ones would take their
        // neighbours' weights.
        std::vector<Physique::Influence>& vertex = physique->vertices.emplace_back();
        for (const MeshReader::Weight& weight : weights)
            vertex.push_back(
                {m_nodes[std::size_t(m_file.at(skin.joints, weight.joint, "joint"))].node, weight.weight});
    }
}

std::string SceneBuilder::adviceOnFigure() const {
    std::set<const INode*> joints;
    for (const Node& node : m_nodes)
        if (node.isJoint && node.node && !node.node->IsNodeHidden()) joints.insert(node.node);
    // Hidden nodes add nothing, so an empty text later means that none is shown.
    const auto optionFor = [](const INode* node) {
        return node->IsNodeHidden() ? "" : " -only \"" + std::string(node->GetName()) + "\"";
    };
    std::string skin, bones, things;
    for (const INode* const node : m_skinned) skin += optionFor(node);
    for (const Node& node : m_nodes) { // in the order of the file
        if (!node.node) continue;
        const bool isJoint = joints.count(node.node), hangsOnJoint = joints.count(node.node->GetParentNode());
        // Naming the top bones is enough, since showOnly keeps what hangs on them. A shown bone
        // below a hidden one counts as a top, because the set has only shown joints.
        if (isJoint && !hangsOnJoint) bones += optionFor(node.node);
        Object* const object = node.node->GetObjectRef();
        if (!isJoint && hangsOnJoint && object && object->SuperClassID() == GEOMOBJECT_CLASS_ID)
            things += (things.empty() ? "\"" : ", \"") + node.name + "\"";
    }
    if (skin.empty() || bones.empty()) return {};
    return "A figure takes two exports: one of its skin, with" + skin + ", and one of its bones, with" +
           bones + ".\n" +
           (things.empty() ? "" : "What hangs on bones counts as one, and is not drawn: " + things + ".\n");
}
