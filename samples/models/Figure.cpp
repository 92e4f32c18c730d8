/*
 * Builds a walking human figure as a glTF model in memory, with its meshes, pictures, skeleton and
 * one animation. A single table of joints drives most of it: the tubes of body and head are tied
 * to joints by their index there, and the same table gives the nodes, the hit boxes, the inverse
 * bind matrices and the walk. The order of that table is therefore the order of the skin's joints
 * and of the joint nodes, which follow node 0. Vertices and bind matrices both contain the
 * figure's offset, and the two must change together.
 */
#include "samples/models/Figure.h"

#include "outside/maths/Matrix4x3.h"
#include "samples/models/GltfWriter.h"

#include <cmath>
#include <functional>
#include <numbers>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

namespace {

// Metres, y up, seen from the front with the left side at the right.
constexpr M_Vector3 stand{0.5f, 0, 0.25f}; // of the whole figure

// One row of the skeleton. Places are measured in the figure's resting pose from the ground, not
// from the parent; buildFigure takes the difference for the nodes.
struct Joint {
    const char* name;
    // An index into the table, or -1 for the root. A parent must stand before its children,
    // because buildFigure adds each child to a node that already exists.
    int parent;
    M_Vector3 place;
    // The walk: angles about x at a quarter, half and so on of a step, and one about z that stays.
    float swing, bend, lean;
    M_Vector3 low, high; // of the box that shots hit, from the joint
};
// Must keep the order of the table below, since these values serve as indices into it and as the
// joint numbers of the vertices.
enum { Hips, Spine, Skull, LegL, ShinL, LegR, ShinR, ArmL, ForearmL, ArmR, ForearmR };
// The arms rest stretched out sideways at a height of 1.42; the lean of 1.3 radians brings them
// down during the walk.
constexpr Joint joints[] = {
    {"Hips", -1, {0, 0.95f, 0}, 0, 0, 0, {-0.14f, -0.08f, -0.13f}, {0.14f, 0.25f, 0.13f}},
    {"Spine", Hips, {0, 1.2f, 0}, 0, 0.05f, 0, {-0.16f, 0, -0.14f}, {0.16f, 0.29f, 0.14f}},
    {"Skull", Spine, {0, 1.55f, 0}, 0, -0.05f, 0, {-0.11f, -0.03f, -0.11f}, {0.11f, 0.27f, 0.11f}},
    {"LegL", Hips, {0.1f, 0.9f, 0}, 0.5f, 0, 0, {-0.07f, -0.42f, -0.07f}, {0.07f, 0, 0.07f}},
    {"ShinL", LegL, {0.1f, 0.48f, 0}, 0.25f, 0.3f, 0, {-0.06f, -0.44f, -0.06f}, {0.06f, 0, 0.06f}},
    {"LegR", Hips, {-0.1f, 0.9f, 0}, -0.5f, 0, 0, {-0.07f, -0.42f, -0.07f}, {0.07f, 0, 0.07f}},
    {"ShinR", LegR, {-0.1f, 0.48f, 0}, -0.25f, 0.3f, 0, {-0.06f, -0.44f, -0.06f}, {0.06f, 0, 0.06f}},
    {"ArmL", Spine, {0.2f, 1.42f, 0}, -0.4f, 0, -1.3f, {0, -0.05f, -0.05f}, {0.27f, 0.05f, 0.05f}},
    {"ForearmL", ArmL, {0.47f, 1.42f, 0}, 0, -0.3f, 0, {0, -0.04f, -0.04f}, {0.27f, 0.04f, 0.04f}},
    {"ArmR", Spine, {-0.2f, 1.42f, 0}, 0.4f, 0, 1.3f, {-0.27f, -0.05f, -0.05f}, {0, 0.05f, 0.05f}},
    {"ForearmR", ArmR, {-0.47f, 1.42f, 0}, 0, -0.3f, 0, {-0.27f, -0.04f, -0.04f}, {0, 0.04f, 0.04f}},
};

// Around a line, with a column of vertices twice where the picture's edges meet.
struct MeshPart {
    // Flat lists that grow together, for each vertex three places, three normals, two coordinates,
    // four weights and, below, four joints. If one list fell behind, the vertices after that point
    // would be mixed up.
    std::vector<float> places, normals, coordinates, weights;
    std::vector<unsigned char> joints;
    // Three to a triangle. Sixteen bits suffice: the body has 81 vertices in its trunk and 99 in
    // each of four limbs, 477 in all.
    std::vector<unsigned short> corners;

    // `ring` gives the middle, the radius and how much the lower of two joints holds, from 0 to 1 along the
    // line.
    struct Ring {
        // Without the figure's offset, which addTube adds.
        M_Vector3 middle;
        float radius;
        int upper, lower;
        float lowerShare;
    };
    // Makes rings + 1 circles of nine vertices each. The two directions should be perpendicular
    // and of length 1, and front ^ side must point along the tube; the other way round, the
    // triangles would face inwards.
    void addTube(int rings, const M_Vector3& side, const M_Vector3& front,
                 const std::function<Ring(float)>& ring) {
        constexpr int columns = 8;
        // A part may hold several tubes, so the corners count from the vertices that are already
        // there.
        const auto first = static_cast<unsigned short>(places.size() / 3);
        // Where a tube closes to a point there is no outward direction, so its end vertices take
        // this axis as normal, backwards at the start and forwards at the end.
        const M_Vector3 axis = (ring(1).middle - ring(0).middle).normalizeSafe();
        for (int i = 0; i <= rings; ++i) {
            const float along = float(i) / float(rings);
            const Ring r = ring(along);
            for (int column = 0; column <= columns; ++column) {
                // The ninth column wraps to angle 0 and falls exactly on the first, but its
                // picture coordinate is 1 instead of 0. With a shared column the last strip would
                // run back through the whole picture.
                const double angle = 2 * std::numbers::pi * (column % columns) / columns;
                const M_Vector3 out = side * float(std::cos(angle)) + front * float(std::sin(angle)),
                                place = r.middle + out * r.radius + stand,
                                normal = r.radius > 1e-6f ? out : axis * (i ? 1.0f : -1.0f);
                places.insert(places.end(), {place.x, place.y, place.z});
                normals.insert(normals.end(), {normal.x, normal.y, normal.z});
                coordinates.insert(coordinates.end(), {float(column) / columns, along});
                joints.insert(joints.end(), {static_cast<unsigned char>(r.upper),
                                             static_cast<unsigned char>(r.lower), 0, 0});
                // The two shares add up to 1, and the unused places stay 0: a lower share of 0.25
                // gives 0.75, 0.25, 0, 0.
                weights.insert(weights.end(), {1 - r.lowerShare, r.lowerShare, 0, 0});
            }
        }
        for (int i = 0; i < rings; ++i)
            for (int column = 0; column < columns; ++column) {
                // Vertex b lies one ring after a. In the first tube, the first square has a = 0
                // and b = 9 and gives the triangles 0, 9, 1 and 1, 9, 10. Where a ring is a single
                // point, one of the two has no area.
                const int a = first + i * (columns + 1) + column, b = a + columns + 1;
                for (const int corner : {a, b, a + 1, a + 1, b, b + 1})
                    corners.push_back(static_cast<unsigned short>(corner));
            }
    }
};

// A limb from its upper joint through the lower one to its end, round at both.
void addLimb(MeshPart& part, int upper, int lower, const M_Vector3& end, float radius) {
    // The end must differ from the upper joint, because the length between them is a divisor
    // below.
    const M_Vector3 begin = joints[upper].place, middle = joints[lower].place;
    const M_Vector3 along = (end - begin).normalizeSafe();
    // The helper axis must not be parallel to the limb, or the cross product would vanish: x
    // serves for the upright legs, y for the level arms.
    const M_Vector3 front = along ^ (std::abs(along.y) > 0.5f ? M_Vector3(1, 0, 0) : M_Vector3(0, 1, 0));
    // How far along the limb the lower joint sits: for a leg 0.42 of 0.87, about 0.48.
    const float bend = (middle - begin).length() / (end - begin).length();
    part.addTube(10, along ^ front, front, [=](float t) {
        // Distance to the nearer end, counted in rings: 0 at the ends, about 1 at the next ring.
        // The limit of 0.5 closes the end rings alone, whatever the rounding. Between them the
        // radius tapers, for a leg from 0.081 to 0.059.
        const float ending = std::min(t, 1 - t) * 10; // rings
        // The lower joint takes over within a quarter of the length around the bend: its share is
        // 0 at 0.125 before it, 0.5 at the joint and 1 at 0.125 after it. A sudden change would
        // crease the limb.
        return MeshPart::Ring{begin + (end - begin) * t, ending < 0.5f ? 0 : radius * (1.2f - 0.4f * t),
                              upper, lower, std::clamp((t - bend) * 4 + 0.5f, 0.0f, 1.0f)};
    });
}

// The trunk runs from 1.5 down to 0.85, so the upper joint of its rings is the spine and the lower
// one the hips. They share evenly at 0.45 of the way, a height of about 1.21, close to the spine's
// joint at 1.2.
MeshPart buildBody() {
    MeshPart body;
    body.addTube(8, {1, 0, 0}, {0, 0, -1}, [](float t) {
        const bool isEnd = t == 0 || t == 1;
        return MeshPart::Ring{{0, 1.5f - 0.65f * t, 0},
                              isEnd ? 0 : 0.17f - 0.03f * t,
                              Spine,
                              Hips,
                              std::clamp((t - 0.45f) * 4 + 0.5f, 0.0f, 1.0f)};
    });
    addLimb(body, LegL, ShinL, {0.1f, 0.03f, 0}, 0.07f);
    addLimb(body, LegR, ShinR, {-0.1f, 0.03f, 0}, 0.07f);
    addLimb(body, ArmL, ForearmL, {0.75f, 1.42f, 0}, 0.05f);
    addLimb(body, ArmR, ForearmR, {-0.75f, 1.42f, 0}, 0.05f);
    return body;
}

MeshPart buildHead() {
    MeshPart head;
    // An ellipsoid from 1.84 at the crown to 1.5 at the neck, 0.13 in radius. From 0.7 of the way
    // down the spine gains a share of up to a half, so the neck follows both. At the lower pole
    // the sine is not quite 0, which is why addTube tests the radius against a small limit.
    head.addTube(8, {1, 0, 0}, {0, 0, -1}, [](float t) {
        const double angle = std::numbers::pi * t;
        return MeshPart::Ring{{0, 1.67f + 0.17f * float(std::cos(angle)), 0},
                              0.13f * float(std::sin(angle)),
                              Skull,
                              Spine,
                              std::clamp((t - 0.7f) * 2, 0.0f, 0.5f)};
    });
    return head;
}

int addMesh(tinygltf::Model& model, GltfWriter& writer, const char* name, const MeshPart& part,
            int material) {
    tinygltf::Primitive primitive;
    primitive.mode = TINYGLTF_MODE_TRIANGLES;
    primitive.material = material;
    // True is passed for the positions, and in addWalk for the times: glTF demands a minimum and
    // maximum for both. JOINTS_0 counts within the skin's joints, not among the nodes.
    primitive.attributes = {{"POSITION", writer.add(part.places, TINYGLTF_TYPE_VEC3, true)},
                            {"NORMAL", writer.add(part.normals, TINYGLTF_TYPE_VEC3)},
                            {"TEXCOORD_0", writer.add(part.coordinates, TINYGLTF_TYPE_VEC2)},
                            {"JOINTS_0", writer.add(part.joints, TINYGLTF_TYPE_VEC4)},
                            {"WEIGHTS_0", writer.add(part.weights, TINYGLTF_TYPE_VEC4)}};
    primitive.indices = writer.add(part.corners, TINYGLTF_TYPE_SCALAR);
    tinygltf::Mesh mesh;
    mesh.name = name;
    mesh.primitives = {primitive};
    model.meshes.push_back(mesh);
    // Later meshes are appended, so the index stays good.
    return int(model.meshes.size()) - 1;
}

int addBox(tinygltf::Model& model, GltfWriter& writer, const Joint& joint) {
    std::vector<float> places;
    // The bits of the number choose the corner: 1 for x, 2 for y and 4 for z. Corner 5 is high in
    // x, low in y and high in z.
    for (int corner = 0; corner < 8; ++corner)
        places.insert(places.end(),
                      {corner & 1 ? joint.high.x : joint.low.x, corner & 2 ? joint.high.y : joint.low.y,
                       corner & 4 ? joint.high.z : joint.low.z});
    tinygltf::Primitive primitive;
    primitive.mode = TINYGLTF_MODE_TRIANGLES;
    primitive.attributes = {{"POSITION", writer.add(places, TINYGLTF_TYPE_VEC3, true)}};
    // Two triangles a side, in rows for x, y and z, wound to face outwards; renumbering the
    // corners means redoing this list.
    primitive.indices = writer.add(std::vector<unsigned char>{0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5, //
                                                              0, 1, 5, 0, 5, 4, 2, 6, 7, 2, 7, 3, //
                                                              0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6},
                                   TINYGLTF_TYPE_SCALAR);
    tinygltf::Mesh mesh;
    mesh.name = std::string(joint.name) + " box";
    mesh.primitives = {primitive};
    model.meshes.push_back(mesh);
    return int(model.meshes.size()) - 1;
}

// A picture of 32 by 32 pixels, each 0xRRGGBB.
int addMaterial(tinygltf::Model& model, GltfWriter& writer, const char* name,
                const std::function<unsigned(int x, int y)>& color) {
    constexpr int size = 32;
    std::vector<unsigned char> pixels;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            for (const int shift : {16, 8, 0})
                pixels.push_back(static_cast<unsigned char>(color(x, y) >> shift));
    int length = 0;
    // The result comes from malloc, so it goes back through free, after the writer has taken the
    // bytes.
    unsigned char* const png = stbi_write_png_to_mem(pixels.data(), 3 * size, size, size, 3, &length);
    tinygltf::Image image;
    image.name = name;
    image.mimeType = "image/png";
    image.bufferView = writer.addBytes(png, std::size_t(length));
    std::free(png);
    model.images.push_back(image);
    tinygltf::Texture texture;
    texture.source = int(model.images.size()) - 1;
    model.textures.push_back(texture);
    tinygltf::Material material;
    material.name = name;
    material.pbrMetallicRoughness.baseColorTexture.index = int(model.textures.size()) - 1;
    // glTF assumes 1, full metal, when nothing is said.
    material.pbrMetallicRoughness.metallicFactor = 0;
    model.materials.push_back(material);
    return int(model.materials.size()) - 1;
}

// The last key repeats the first, so the walk can run in a loop without a jump.
void addWalk(tinygltf::Model& model, GltfWriter& writer, int firstJoint) {
    tinygltf::Animation walk;
    walk.name = "Walk";
    const std::vector<float> times = {0, 0.25f, 0.5f, 0.75f, 1};
    // One list of times serves all samplers, so each output must hold five keys.
    const int input = writer.add(times, TINYGLTF_TYPE_SCALAR, true);
    const auto add = [&](int joint, const char* path, int output) {
        tinygltf::AnimationSampler sampler;
        sampler.input = input;
        sampler.output = output;
        walk.samplers.push_back(sampler);
        tinygltf::AnimationChannel channel;
        channel.sampler = int(walk.samplers.size()) - 1;
        // Joint numbers become node numbers here.
        channel.target_node = firstJoint + joint;
        channel.target_path = path;
        walk.channels.push_back(channel);
    };
    for (int joint = 0; joint < int(std::size(joints)); ++joint) {
        const Joint& j = joints[joint];
        std::vector<float> rotations;
        for (const float time : times) {
            // Half angles, as quaternions need them. The swing goes once through a cosine: a left
            // shin has 0.25 + 0.3 = 0.55 radians at time 0 and 0.05 at 0.5, so the knee never
            // bends forwards.
            const double x = (j.swing * std::cos(2 * std::numbers::pi * double(time)) + j.bend) / 2,
                         z = j.lean / 2.0;
            // First about x, then about z.
            rotations.insert(rotations.end(),
                             {float(std::cos(z) * std::sin(x)), float(std::sin(z) * std::sin(x)),
                              float(std::sin(z) * std::cos(x)), float(std::cos(z) * std::cos(x))});
        }
        add(joint, "rotation", writer.add(rotations, TINYGLTF_TYPE_VEC4));
    }
    // An animated translation replaces the node's own, so it contains the resting height of 0.95.
    // The hips sink by 0.06 at 0, 0.5 and 1, when the legs are farthest apart, and rise when they
    // pass each other.
    const float up = joints[Hips].place.y;
    add(Hips, "translation",
        writer.add(
            std::vector<float>{0, up - 0.06f, 0, 0, up, 0, 0, up - 0.06f, 0, 0, up, 0, 0, up - 0.06f, 0},
            TINYGLTF_TYPE_VEC3));
    model.animations.push_back(walk);
}

std::vector<double> numbers(const M_Vector3& v) { return {double(v.x), double(v.y), double(v.z)}; }

} // namespace

tinygltf::Model buildFigure() {
    tinygltf::Model model;
    model.asset.version = "2.0";
    model.asset.generator = "makefigure";
    GltfWriter writer(model);
    // Squares of four pixels, eight to a side, so the pattern meets itself at the seam.
    const int cloth = addMaterial(model, writer, "Cloth",
                                  [](int x, int y) { return (x / 4 + y / 4) % 2 ? 0x3060A0u : 0x4078C0u; });
    // Row 0 is the crown. The eyes lie on either side of column 24, three quarters of the way
    // round, which is the side towards +z.
    const int skin = addMaterial(model, writer, "Skin", [](int x, int y) {
        if (y < 10) return 0x503018u;                                            // hair
        return y > 13 && y < 17 && (x == 22 || x == 26) ? 0x202020u : 0xE0B090u; // eyes
    });
    const int body = addMesh(model, writer, "Body", buildBody(), cloth);
    const int head = addMesh(model, writer, "Head", buildHead(), skin);

    tinygltf::Node figure; // node 0, as modelling programs have one above a skeleton
    figure.name = "Figure";
    // Moves the skeleton by the same offset that the vertices contain.
    figure.translation = numbers(stand);
    model.nodes.push_back(figure);
    // The figure is node 0, so joint number n becomes node n + 1. A node put in between would
    // break both the parents' lookup and the animation.
    const int firstJoint = 1;
    tinygltf::Skin ties;
    std::vector<float> matrices;
    for (const Joint& joint : joints) {
        const int index = int(model.nodes.size());
        tinygltf::Node node;
        node.name = joint.name;
        node.mesh = addBox(model, writer, joint);
        // Node positions count from the parent: the left shin gets 0.48 - 0.9 = -0.42 in y.
        node.translation = numbers(joint.parent < 0 ? joint.place : joint.place - joints[joint.parent].place);
        model.nodes.push_back(node);
        model.nodes[std::size_t(joint.parent < 0 ? 0 : firstJoint + joint.parent)].children.push_back(index);
        ties.joints.push_back(index);
        // The bind matrix undoes the joint's resting position, offset included, so the unmoved
        // skeleton leaves each vertex where it was built. glTF stores matrices by column, hence
        // the translation at the end.
        const M_Vector3 place = joint.place + stand;
        matrices.insert(matrices.end(),
                        {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -place.x, -place.y, -place.z, 1});
    }
    // The matrices stand in the same order as the skin's joints, as glTF requires.
    ties.inverseBindMatrices = writer.add(matrices, TINYGLTF_TYPE_MAT4);
    model.skins.push_back(ties);
    for (const auto& [name, mesh] : {std::pair("Body", body), std::pair("Head", head)}) {
        tinygltf::Node node;
        node.name = name;
        node.mesh = mesh;
        node.skin = 0;
        // The size before the push is the index that the new node will get.
        model.nodes[0].children.push_back(int(model.nodes.size()));
        model.nodes.push_back(node);
    }
    addWalk(model, writer, firstJoint);
    tinygltf::Scene scene;
    scene.nodes = {0};
    model.scenes = {scene};
    model.defaultScene = 0;
    return model;
}
