/*
 * Finds the triangles of a mesh through a tree of boxes, and builds, stores and restores that
 * tree. compile() has Bullet build it; load() takes stored nodes, checks them against the mesh and
 * works the boxes out again. The queries of hkTreeShape bring their box or ray onto the tree's
 * grid of whole numbers and walk the nodes with a test that may let too much through but should
 * miss nothing. For boxes the triangles reached are the answer, while castRay goes on to test each
 * one exactly.
 */
#include "platform/physics/TreeShape.h"

#include "platform/physics/Tree.h"

#include <algorithm>
#include <cstring>

namespace {

hkVector4 getVertex(const hkMesh& mesh, int index) {
    const float* v = mesh.vertices + 3 * index;
    return {v[0], v[1], v[2]};
}

struct Triangle {
    Triangle(const hkMesh& mesh, int index)
        : a(getVertex(mesh, mesh.indices[3 * index])), b(getVertex(mesh, mesh.indices[3 * index + 1])),
          c(getVertex(mesh, mesh.indices[3 * index + 2])) {}

    hkVector4 a, b, c;
};

hkAabb getBox(const hkMesh& mesh) {
    // There is no first vertex to start from, so the box stays at zero.
    if (mesh.vertexCount == 0) return {};
    hkAabb box{getVertex(mesh, 0), getVertex(mesh, 0)};
    for (int i = 1; i < mesh.vertexCount; ++i) {
        const float* v = mesh.vertices + 3 * i;
        for (int axis = 0; axis < 3; ++axis) {
            box.min[axis] = std::min(box.min[axis], v[axis]);
            box.max[axis] = std::max(box.max[axis], v[axis]);
        }
    }
    return box;
}

// Whose triangles a stored tree is for.
std::uint32_t checksum(const hkMesh& mesh) {
    std::uint64_t sum = 0xcbf29ce484222325;
    const auto add = [&](const void* data, std::size_t size) {
        const char* bytes = static_cast<const char*>(data);
        // Eight bytes at a time; a shorter rest is filled up with zeros. Three vertices are 36
        // bytes: four whole words and one of 4 bytes.
        for (; size > 0; size -= std::min<std::size_t>(size, 8), bytes += 8) {
            std::uint64_t word = 0;
            std::memcpy(&word, bytes, std::min<std::size_t>(size, 8));
            sum = (sum ^ word) * 0x100000001b3;
            // Multiplying carries differences only towards the higher bits; this brings them down
            // again.
            sum ^= sum >> 29;
        }
    };
    add(mesh.vertices, sizeof(float) * 3 * mesh.vertexCount);
    add(mesh.indices, sizeof(std::uint16_t) * 3 * mesh.triangleCount);
    return static_cast<std::uint32_t>(sum ^ sum >> 32);
}

// The stored form: these three numbers, then the nodes.
struct Header {
    std::uint32_t version, triangleCount, checksum;
};
// load() refuses any other number, so raising it makes trees stored before unusable.
constexpr std::uint32_t Version = 1;

} // namespace

hkMoppCode::Tree::Tree(const hkMesh& mesh) : box(getBox(mesh)) {
    // Fixes the grid from the mesh alone. restore() quantizes its boxes on it, so it must be set
    // before.
    setQuantizationValues(::toBullet(box.min), ::toBullet(box.max));
}

void hkMoppCode::Tree::build(const hkMesh& mesh) {
    if (mesh.triangleCount == 0) return;
    btTriangleIndexVertexArray triangles;
    // With a single part, the number Bullet keeps in a leaf is the index of the triangle itself,
    // which getNode() and walk() rely on.
    triangles.addIndexedMesh(::toBullet(mesh), PHY_SHORT);
    // `true` asks for the nodes on the grid, the only ones that are read here.
    btOptimizedBvh::build(&triangles, true, ::toBullet(box.min), ::toBullet(box.max));
}

bool hkMoppCode::Tree::restore(const hkMesh& mesh, const std::int32_t* nodes, int count) {
    // Every inner node has two children, so n triangles need 2n - 1 nodes: 3 make 5, and none make
    // 0.
    if (count != std::max(2 * mesh.triangleCount - 1, 0)) return false;
    m_quantizedContiguousNodes.resize(count);
    std::vector<bool> seen(mesh.triangleCount);
    // The nodes in a subtree: 1 for a leaf, else the skip without its sign. In 64 bits, since the
    // lowest 32-bit number has no positive counterpart.
    const auto sizeOf = [&](int node) { return nodes[node] < 0 ? -std::int64_t(nodes[node]) : 1; };

    // Children come after their parent, so from behind their boxes are there before they are needed. The
    // boxes follow from the triangles and are not stored: whatever the nodes say, every triangle is found.
    for (int i = count - 1; i >= 0; --i) {
        btQuantizedBvhNode& node = m_quantizedContiguousNodes[i];
        node.m_escapeIndexOrTriangleIndex = nodes[i];
        if (nodes[i] >= 0) {
            // With the right number of nodes in a sound tree, no index out of range and none
            // twice, each triangle has exactly one leaf.
            if (nodes[i] >= mesh.triangleCount || seen[nodes[i]]) return false;
            seen[nodes[i]] = true;
            // Flat boxes get a little thickness, as Bullet gives them.
            const Triangle triangle(mesh, nodes[i]);
            btVector3 min = ::toBullet(triangle.a), max = min;
            for (const hkVector4& corner : {triangle.b, triangle.c}) {
                min.setMin(::toBullet(corner));
                max.setMax(::toBullet(corner));
            }
            for (int axis = 0; axis < 3; ++axis)
                if (max[axis] - min[axis] < 0.002f) {
                    max[axis] += 0.001f;
                    min[axis] -= 0.001f;
                }
            // The last argument tells Bullet which way to round: lowest corners down, highest
            // corners up, so the box on the grid encloses the real one.
            quantize(node.m_quantizedAabbMin, min, 0);
            quantize(node.m_quantizedAabbMax, max, 1);
        } else {
            // The left child comes right behind its parent, the right one behind everything below
            // the left. For -5, 0, -3, 1, 2 the root has its children at 1 and 2, and 5 = 1 + 1 +
            // 3. A child past the end sets `right` to `count` or more, which is refused before it
            // is read.
            const std::int64_t left = i + 1, right = left < count ? left + sizeOf(i + 1) : count;
            if (right >= count || sizeOf(i) != 1 + (right - left) + sizeOf(static_cast<int>(right)))
                return false;
            const btQuantizedBvhNode &a = m_quantizedContiguousNodes[i + 1],
                                     &b = m_quantizedContiguousNodes[static_cast<int>(right)];
            for (int axis = 0; axis < 3; ++axis) {
                node.m_quantizedAabbMin[axis] =
                    std::min(a.m_quantizedAabbMin[axis], b.m_quantizedAabbMin[axis]);
                node.m_quantizedAabbMax[axis] =
                    std::max(a.m_quantizedAabbMax[axis], b.m_quantizedAabbMax[axis]);
            }
        }
    }
    // The root must span all nodes, or a walk that skips it would not end where the array does.
    if (count > 0 && sizeOf(0) != count) return false;
    m_curNodeIndex = count;
    return true;
}

hkMoppCode::hkMoppCode(std::unique_ptr<Tree> tree) : m_tree(std::move(tree)) {}
hkMoppCode::~hkMoppCode() = default;

std::shared_ptr<const hkMoppCode> hkMoppCode::compile(const hkMesh& mesh) {
    auto tree = std::make_unique<Tree>(mesh);
    tree->build(mesh);
    tree->checksum = checksum(mesh);
    // The constructor is private, which keeps std::make_shared from calling it.
    return std::shared_ptr<const hkMoppCode>(new hkMoppCode(std::move(tree)));
}

std::shared_ptr<const hkMoppCode> hkMoppCode::load(const hkMesh& mesh, const hkVector4& info,
                                                   const void* bytes, int size) {
    Header header;
    // The cast keeps the comparison signed, so a negative size is refused too. What follows the
    // header must be whole nodes: 3 triangles take 12 + 5 * 4 = 32 bytes.
    if (size < static_cast<int>(sizeof header) || (size - sizeof header) % sizeof(std::int32_t) != 0)
        return nullptr;
    // Copied, because the bytes need not be aligned for the numbers in them.
    std::memcpy(&header, bytes, sizeof header);
    if (header.version != Version || header.triangleCount != static_cast<std::uint32_t>(mesh.triangleCount) ||
        header.checksum != checksum(mesh))
        return nullptr;
    std::vector<std::int32_t> nodes((size - sizeof header) / sizeof(std::int32_t));
    if (!nodes.empty())
        std::memcpy(nodes.data(), static_cast<const char*>(bytes) + sizeof header, size - sizeof header);

    auto tree = std::make_unique<Tree>(mesh);
    if (!tree->restore(mesh, nodes.data(), static_cast<int>(nodes.size()))) return nullptr;
    tree->checksum = header.checksum;
    std::shared_ptr<const hkMoppCode> code(new hkMoppCode(std::move(tree)));
    // Compared exactly, w included. getInfo() is worked out from the mesh, so this tells whether
    // `info` belongs to it.
    return code->getInfo() == info ? code : nullptr;
}

hkVector4 hkMoppCode::getInfo() const {
    const hkVector4 &corner = m_tree->box.min, size = m_tree->box.max - corner;
    return {corner.x, corner.y, corner.z, std::max({size.x, size.y, size.z})};
}

hkArray<std::uint8_t> hkMoppCode::save() const {
    const int count = m_tree->getNodeCount();
    // Turns 2n - 1 nodes back into n triangles: 5 give 3, and 0 give 0. The boxes are left out, as
    // restore() makes them anew.
    const Header header{Version, static_cast<std::uint32_t>((count + 1) / 2), m_tree->checksum};
    hkArray<std::uint8_t> bytes(sizeof header + sizeof(std::int32_t) * count);
    std::memcpy(bytes.data(), &header, sizeof header);
    for (int i = 0; i < count; ++i) {
        const std::int32_t node = m_tree->getNode(i);
        std::memcpy(bytes.data() + sizeof header + sizeof node * i, &node, sizeof node);
    }
    return bytes;
}

void hkTreeShape::queryAabb(const hkAabb& box, hkArray<int>& triangles) const {
    triangles.clear();
    const hkMoppCode::Tree& tree = *m_code->m_tree;
    // Clamping would pull a box from outside onto the border of the grid, where it would seem to
    // touch the nodes there.
    if (!box.overlaps(tree.box)) return;
    unsigned short min[3], max[3];
    tree.quantizeWithClamp(min, ::toBullet(box.min), 0);
    tree.quantizeWithClamp(max, ::toBullet(box.max), 1);
    tree.walk(
        [&](const unsigned short* low, const unsigned short* high) {
            return low[0] <= max[0] && min[0] <= high[0] && low[1] <= max[1] && min[1] <= high[1] &&
                   low[2] <= max[2] && min[2] <= high[2];
        },
        [&](int triangle) { triangles.push_back(triangle); });
}

// Looks for a direction that separates the box from a node: first the three axes of the grid, then
// the three directions of the box's sides. Directions across pairs of edges are not tried, so some
// triangles near a corner are returned although the box misses them.
void hkTreeShape::queryBox(const hkTransform& box, const hkVector4& halfExtents,
                           hkArray<int>& triangles) const {
    triangles.clear();
    const hkMoppCode::Tree& tree = *m_code->m_tree;
    // On the grid, where the nodes' boxes are, the box becomes a slanted one: the middle, and three halves of
    // its sides.
    const hkVector4 origin = fromBullet(tree.getOrigin()), scale = fromBullet(tree.getScale());
    hkVector4 middle = box.translation - origin, sides[3],
              reach(1, 1, 1); // a little more than rounding takes
    const hkVector4* columns = box.rotation.columns;
    for (int i = 0; i < 3; ++i) {
        middle[i] *= scale[i];
        for (int axis = 0; axis < 3; ++axis) {
            sides[axis][i] = columns[axis][i] * halfExtents[axis] * scale[i];
            // How far the box reaches along a grid axis is the sum of its three half sides there.
            // Half extents of 1, turned by 45 degrees about z at 100 steps to the unit, give 1 +
            // 70.7 + 70.7 = 142.4 in x.
            reach[i] += std::abs(sides[axis][i]);
        }
    }
    // The directions across its sides, and how far it reaches along them.
    hkVector4 across[3];
    float width[3];
    for (int axis = 0; axis < 3; ++axis) {
        // Divided by the scale, so that the product with an offset on the grid is a length in
        // space, comparable with halfExtents.
        for (int i = 0; i < 3; ++i) across[axis][i] = columns[axis][i] / scale[i];
        // The added length is what one step on the grid can amount to in this direction.
        width[axis] = halfExtents[axis] + across[axis].length3();
    }
    tree.walk(
        [&](const unsigned short* low, const unsigned short* high) {
            hkVector4 offset, half;
            for (int i = 0; i < 3; ++i) {
                offset[i] = 0.5f * static_cast<float>(low[i] + high[i]) - middle[i];
                half[i] = 0.5f * static_cast<float>(high[i] - low[i]);
                if (std::abs(offset[i]) > half[i] + reach[i]) return false;
            }
            for (int axis = 0; axis < 3; ++axis) {
                const hkVector4& a = across[axis];
                // Half of the node's box as seen along this direction.
                const float grown = std::abs(a.x) * half.x + std::abs(a.y) * half.y + std::abs(a.z) * half.z;
                if (std::abs(a.dot3(offset)) > width[axis] + grown) return false;
            }
            return true;
        },
        [&](int triangle) { triangles.push_back(triangle); });
}

hkAabb hkTreeShape::getAabb(const hkTransform& transform, float tolerance) const {
    const hkAabb& box = m_code->m_tree->box;
    const hkVector4 half = (box.max - box.min) * 0.5f, middle = transform.transform(box.min + half);
    hkVector4 reach(tolerance, tolerance, tolerance);
    // The box around the turned box, not around the turned triangles, so it may be larger than
    // needed. Halves of (2, 1, 0) turned by 90 degrees about z reach (1, 2, 0), and the tolerance
    // comes on top.
    for (int i = 0; i < 3; ++i)
        for (int axis = 0; axis < 3; ++axis)
            reach[i] += std::abs(transform.rotation.columns[axis][i]) * half[axis];
    return {middle - reach, middle + reach};
}

// Finds the nearest hit. results.fraction is the limit on entry: only what is nearer counts, and
// without such a hit the results stay as they were.
bool hkTreeShape::castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const {
    const hkMoppCode::Tree& tree = *m_code->m_tree;
    const hkVector4 way = to - from;
    // The ray on the grid. The boxes are made a quarter of a step larger against rounding.
    constexpr float Slack = 0.25f;
    const btVector3 &origin = tree.getOrigin(), &scale = tree.getScale();
    float start[3], inverse[3];
    for (int i = 0; i < 3; ++i) {
        start[i] = (from[i] - origin[i]) * scale[i];
        const float step = way[i] * scale[i];
        // Stands in for infinity, which times 0 would be no number. Along such an axis a start
        // between the two sides gives no limit, and one outside of them rules the node out.
        inverse[i] = step != 0 ? 1 / step : 1e30f;
    }
    // Short rays reach few nodes, and whole numbers tell that sooner.
    unsigned short least[3], most[3];
    btVector3 min = ::toBullet(from), max = min;
    min.setMin(::toBullet(to));
    max.setMax(::toBullet(to));
    tree.quantizeWithClamp(least, min, 0);
    tree.quantizeWithClamp(most, max, 1);
    bool hit = false;
    tree.walk(
        [&](const unsigned short* low, const unsigned short* high) {
            for (int i = 0; i < 3; ++i)
                if (low[i] > most[i] || high[i] < least[i]) return false;
            // The stretch of the ray that lies inside the box, as fractions of its way. It ends at
            // the best hit so far, so nodes behind that are skipped. With start 10, step 20 and a
            // box from 15 to 20, it runs from 0.2375 to 0.5125.
            float first = 0, last = results.fraction;
            for (int i = 0; i < 3; ++i) {
                const float a = (static_cast<float>(low[i]) - Slack - start[i]) * inverse[i];
                const float b = (static_cast<float>(high[i]) + Slack - start[i]) * inverse[i];
                first = std::max(first, std::min(a, b));
                last = std::min(last, std::max(a, b));
            }
            return first <= last;
        },
        [&](int index) {
            const Triangle triangle(m_mesh, index);
            const hkVector4 normal = (triangle.b - triangle.a).cross(triangle.c - triangle.a);
            const float before = normal.dot3(from - triangle.a), behind = normal.dot3(to - triangle.a);
            // The ends must lie strictly on opposite sides. This also drops rays along the plane
            // and triangles without area, so the divisions below never meet a zero, and it is
            // written so that NaN fails as well.
            if (!(before * behind < 0)) return;
            // With 3 before and -1 behind, the plane is met at 3 / 4 of the way.
            const float fraction = before / (before - behind);
            if (fraction >= results.fraction) return;
            // Triangles reach a little over their edges, so that no ray slips through between two.
            const hkVector4 point = from + way * fraction;
            // The three products below add up to normal.dot3(normal), so this lets each fall short
            // by a ten-thousandth of that whole.
            const float least = -1e-4f * normal.dot3(normal);
            const hkVector4 a = triangle.a - point, b = triangle.b - point, c = triangle.c - point;
            if (a.cross(b).dot3(normal) < least || b.cross(c).dot3(normal) < least ||
                c.cross(a).dot3(normal) < least)
                return;
            // Drops what an earlier, farther hit has left before the new one is filled in.
            results = {};
            // Turned to the side the ray comes from, whichever way the corners run.
            results.normal = normal * ((before > 0 ? 1 : -1) / normal.length3());
            results.fraction = fraction;
            results.triangle = index;
            hit = true;
        });
    return hit;
}
