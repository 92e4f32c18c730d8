#include "tools/modelhost/SceneBuilder.h"

#include "platform/services/Text.h"
#include "tools/modelhost/Color.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

using namespace max;

// Things without a name have their number in the file.
static std::string nameOf(const std::string& name, const char* kind, std::size_t index) {
    return name.empty() ? std::string(kind) + " " + std::to_string(index) : platform::fromUtf8(name);
}

SceneBuilder::SceneBuilder(const GltfFile& file, SceneMaterials& materials, Interface& scene,
                           const std::string& animation)
    : m_file(file), m_materials(materials), m_scene(scene), m_isMoving(!animation.empty()) {
    const tinygltf::Model& model = file.model();
    for (const tinygltf::Node& node : model.nodes) m_nodes.push_back({NodeMotion(file, node)});
    for (std::size_t i = 0; i < m_nodes.size(); ++i)
        for (const int child : model.nodes[i].children) {
            file.at(m_nodes, child, "node");
            m_nodes[std::size_t(child)].parent = int(i);
        }
    readSkins();
    scene.animRange = {0, 0};
    // The file knows no ambient light. Black would show models as shadows in previews, which take this one
    // where a scene says nothing.
    scene.ambient = Point3(1, 1, 1) * (48.5f / 255);
    if (m_isMoving) readClip(animation);

    if (model.scenes.empty()) file.fail("there is no scene in it");
    const std::vector<int>& roots = file.at(model.scenes, std::max(model.defaultScene, 0), "scene").nodes;
    if (roots.empty()) file.fail("there is nothing in the scene");
    // Games and the files of other animations ask for joints by their names, which no mesh is to take.
    for (std::size_t i = 0; i < m_nodes.size(); ++i)
        if (m_nodes[i].isJoint && std::ranges::count(roots, topOf(int(i))))
            m_nodes[i].name = m_names.add(nameOf(model.nodes[i].name, "Node", i));
    const Matrix3 zUp = RotateXMatrix(std::numbers::pi / 2);
    for (const int root : roots) addNode(root, scene.root, zUp, {}, 0);
    for (std::size_t i = 0; i < m_nodes.size(); ++i) {
        const tinygltf::Node& from = model.nodes[i];
        if (m_nodes[i].node && from.mesh >= 0 && from.skin >= 0)
            addSkinnedMesh(m_nodes[i], from.mesh, from.skin);
    }
}

int SceneBuilder::topOf(int node) const {
    for (int depth = 0; m_nodes[std::size_t(node)].parent >= 0; node = m_nodes[std::size_t(node)].parent)
        if (++depth > deepest) m_file.fail("the nodes hang too deep");
    return node;
}

// ------------------------------------------------------------------------------------------------- movement

void SceneBuilder::readClip(const std::string& name) {
    const std::vector<tinygltf::Animation>& clips = m_file.model().animations;
    UniqueNames names;
    std::string others;
    const tinygltf::Animation* clip = nullptr;
    for (std::size_t i = 0; i < clips.size() && !clip; ++i) {
        const std::string own = names.add(nameOf(clips[i].name, "Animation", i));
        if (own == name) clip = &clips[i];
        others += (i ? ", \"" : "\"") + own + "\"";
    }
    if (!clip)
        m_file.fail("there is no animation \"" + name + "\"; " +
                    (others.empty() ? "the scene has none" : "the scene has " + others));
    constexpr double never = std::numeric_limits<double>::infinity();
    double first = never, last = -never;
    for (const tinygltf::AnimationChannel& channel : clip->channels) {
        if (channel.target_node < 0) continue;
        m_file.at(m_nodes, channel.target_node, "node");
        NodeMotion& motion = m_nodes[std::size_t(channel.target_node)].motion;
        motion.addChannel(m_file, m_file.at(clip->samplers, channel.sampler, "sampler"), channel.target_path);
        motion.widen(first, last);
    }
    // Modelling programs count from the start of their timeline, and nothing moves before the first key.
    if (first <= last) m_clipStart = first;
    const double duration = std::max(last - first, 0.0);
    if (duration > 3600) m_file.fail("the animation is longer than an hour");
    const int frames = int(std::ceil(duration * GetFrameRate() - 0.001));
    m_scene.animRange = {0, frames * GetTicksPerFrame()};
}

// ---------------------------------------------------------------------------------------------------- nodes

void SceneBuilder::addNode(int index, INode& parent, const Matrix3& parentPlace, const Matrix3& parentAxes,
                           int depth) {
    m_file.at(m_nodes, index, "node");
    Node& node = m_nodes[std::size_t(index)];
    const tinygltf::Node& from = m_file.model().nodes[std::size_t(index)];
    if (node.node) m_file.fail("node " + std::to_string(index) + " hangs in two places");
    if (depth > deepest) m_file.fail("the nodes hang too deep");
    const bool isSkinned = from.mesh >= 0 && from.skin >= 0;
    if (node.name.empty()) node.name = m_names.add(nameOf(from.name, "Node", std::size_t(index)));
    node.shape = node.node = &parent.AddChild(isSkinned ? m_names.add(node.name + " (place)") : node.name);

    // Turned with the root, as nothing in the file stands above it.
    const Matrix3 above = depth ? Matrix3() : parentPlace;
    const auto atTime = [motion = node.motion, above, clipStart = m_clipStart](TimeValue t) {
        return motion.at(clipStart + double(t) / TIME_TICKSPERSEC) * above;
    };
    const Matrix3 start = atTime(0) * (depth ? parentPlace : Matrix3()),
                  place = !m_isMoving && node.bindPlace ? *node.bindPlace : start;
    if (!from.children.empty() && !std::isnormal(place.rotation.determinant())) // they stand within it
        m_file.fail("node " + std::to_string(index) + " has no size, but others hang on it");
    // A camera shows the same however large it is, and the engine's does not.
    if (from.camera >= 0 && from.mesh < 0 && !node.isJoint)
        for (int row = 0; row < 3; ++row)
            if (const double size = place[row].length(); size > 0) node.axes[row] /= size;
    // A mirrored node stands in the scene without that. A joint is the same in all exports of a figure,
    // whatever moves it.
    if ((node.axes * (node.bindPlace ? *node.bindPlace : place)).rotation.determinant() < 0)
        node.axes[0] = -node.axes[0];
    const Matrix3 own = node.axes, fromParent = Inverse(parentAxes);
    if (m_isMoving && node.motion.isAnimated())
        node.node->transform = [=](TimeValue t) { return own * atTime(t) * fromParent; };
    else // it keeps its place within the parent
        node.node->transform = [within = own * (depth ? place * Inverse(parentPlace) : place) *
                                         fromParent](TimeValue) { return within; };
    fillNode(node, from);
    for (const int child : from.children) addNode(child, *node.node, place, node.axes, depth + 1);
}

void SceneBuilder::fillNode(Node& node, const tinygltf::Node& from) {
    INode& to = *node.node;
    to.userProperties = platform::fromUtf8(from.extras_json_string);
    const bool isSkinned = from.mesh >= 0 && from.skin >= 0; // its mesh hangs on the root
    M_Matrix3d offset = Inverse(node.axes).rotation;         // its object stays as it is in the file
    if (offset.determinant() < 0) {
        to.objOffsetScale.s.x = -1;
        offset[0] = -offset[0];
    }
    if (from.mesh >= 0 && !isSkinned) {
        for (int axis = 0; axis < 3; ++axis) {
            to.objOffsetScale.s[axis] *= float(node.unit);
            offset[axis] /= node.unit;
        }
        to.objOffsetRot = Quat(M_Matrix3(offset));
        const Geometry& geometry = geometryOf(from.mesh);
        to.SetObjectRef(geometry.object);
        to.SetMtl(geometry.material);
        return;
    }
    if (node.isJoint) {
        to.SetObjectRef(new TriObject);
        to.SetMtl(m_materials.bones());
        return;
    }
    to.isGroupHead = true; // so that nothing names it as its parent: the game finds only meshes
    if (isSkinned) return;
    const bool isCamera =
        from.camera >= 0 && m_file.at(m_file.model().cameras, from.camera, "camera").type == "perspective";
    if (isCamera)
        addCamera(to, m_file.model().cameras[std::size_t(from.camera)]);
    else if (!addLight(to, from))
        to.SetObjectRef(new HelperObject);
}

void SceneBuilder::addCamera(INode& node, const tinygltf::Camera& from) {
    const tinygltf::PerspectiveCamera& view = from.perspective;
    CameraState state;
    // The engine counts it from side to side of a picture of four to three, and wider ones show more there.
    state.fov = float(2 * std::atan(std::tan(view.yfov / 2) * 4 / 3));
    state.hither = float(view.znear);
    state.yon = view.zfar > 0 ? float(view.zfar) : 10000.0f;
    node.SetObjectRef(new CameraObject([state](TimeValue) { return state; }));
}

bool SceneBuilder::addLight(INode& node, const tinygltf::Node& from) {
    const auto extension = from.extensions.find("KHR_lights_punctual");
    if (extension == from.extensions.end()) return false;
    const tinygltf::Light& light =
        m_file.at(m_file.model().lights, extension->second.Get("light").GetNumberAsInt(), "light");
    LightState state;
    state.type = light.type == "directional" ? DIR_LIGHT : light.type == "spot" ? FSPOT_LIGHT : OMNI_LGT;
    if (light.color.size() == 3) state.color = colorOf(light.color);
    // In the engine 1 is full light, and a lamp is as strong at the end of its range as beside it. In the
    // file its light fades with the square of the distance: the range is where one lux is left.
    const double intensity = std::max(light.intensity, 0.0);
    if (state.type == DIR_LIGHT) {
        double full = 1; // the strongest sun counts as such, and the others beside it
        for (const tinygltf::Light& other : m_file.model().lights)
            if (other.type == light.type) full = std::max(full, other.intensity);
        state.intens = float(intensity / full);
    } else {
        state.intens = float(std::min(intensity, 1.0));
        state.attenEnd = float(light.range > 0 ? light.range : std::sqrt(std::max(intensity, 1.0)));
    }
    state.hotsize = float(light.spot.innerConeAngle * 360 / std::numbers::pi); // the whole cone, in degrees
    state.fallsize = float(light.spot.outerConeAngle * 360 / std::numbers::pi);
    node.SetObjectRef(new LightObject([state](TimeValue) { return state; }));
    return true;
}

SceneBuilder::Geometry& SceneBuilder::geometryOf(int index) {
    const auto [found, isNew] = m_meshes.try_emplace(index);
    Geometry& geometry = found->second;
    if (!isNew) return geometry;
    MeshReader reader(m_file);
    std::vector<Mtl*> materials;
    for (const tinygltf::Primitive& primitive : m_file.at(m_file.model().meshes, index, "mesh").primitives) {
        Mtl* const material = m_materials.get(primitive.material);
        const auto place = std::ranges::find(materials, material) - materials.begin();
        if (place == std::ptrdiff_t(materials.size())) materials.push_back(material);
        reader.add(primitive, static_cast<unsigned short>(place));
    }
    if (materials.empty()) materials.push_back(m_materials.get(-1));
    geometry.object = new TriObject;
    geometry.object->mesh = std::move(reader.mesh);
    geometry.weights = std::move(reader.weights);
    if (materials.size() == 1) {
        geometry.material = materials[0];
    } else {
        auto* const all = new MultiMtl;
        for (Mtl* const material : materials) all->AddSubMtl(material);
        geometry.material = all;
    }
    return geometry;
}

void SceneBuilder::nameShownAlone() {
    const std::vector<tinygltf::Node>& nodes = m_file.model().nodes;
    std::set<int> trees; // of which something is exported, or the bones of a skin that is
    for (std::size_t i = 0; i < m_nodes.size(); ++i) {
        if (!m_nodes[i].node) continue;
        if (!m_nodes[i].node->IsNodeHidden()) trees.insert(topOf(int(i)));
        if (m_nodes[i].shape != m_nodes[i].node && !m_nodes[i].shape->IsNodeHidden())
            for (const int joint : m_file.model().skins[std::size_t(nodes[i].skin)].joints)
                trees.insert(topOf(joint));
    }
    std::vector<std::size_t> exported;
    std::set<std::string> taken;
    for (std::size_t i = 0; i < m_nodes.size(); ++i) {
        if (!m_nodes[i].node || !trees.count(topOf(int(i)))) continue;
        exported.push_back(i);
        taken.insert(m_nodes[i].name);
    }
    for (const std::size_t i : exported) {
        const std::string given = nameOf(nodes[i].name, "Node", i);
        if (m_nodes[i].shape == m_nodes[i].node && m_nodes[i].name != given && taken.insert(given).second)
            m_nodes[i].node->SetName(given);
    }
}

std::set<int> SceneBuilder::shownMeshes() const {
    std::set<int> meshes;
    for (std::size_t i = 0; i < m_nodes.size(); ++i)
        if (m_nodes[i].shape && !m_nodes[i].shape->IsNodeHidden())
            meshes.insert(m_file.model().nodes[i].mesh);
    return meshes;
}

std::string showOnly(INode& root, const std::vector<std::string>& names) {
    if (names.empty()) return {};
    std::vector<bool> isFound(names.size());
    const auto visit = [&](const auto& self, INode& node, bool isShown) -> void {
        for (std::size_t i = 0; i < names.size(); ++i)
            if (names[i] == node.GetName()) isShown = isFound[i] = true;
        node.isHidden = !isShown;
        for (int i = 0; i < node.NumberOfChildren(); ++i) self(self, *node.GetChildNode(i), isShown);
    };
    visit(visit, root, false);
    const auto missing = std::ranges::find(isFound, false);
    return missing == isFound.end() ? std::string() : names[std::size_t(missing - isFound.begin())];
}
