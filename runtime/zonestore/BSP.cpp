/*
 * Stores and restores trees of dividing planes, and offers the geometric steps for building them.
 * A tree holds only ranges into static pools, and so do its half-spaces for their polygon indices.
 * The base form writes where those ranges lie, while the full form adds the contents, which load
 * gathers in local lists, checks, and only then puts into the pools. Polygons must be in place
 * before the half-spaces can work out their spheres, as these look them up through the tree.
 */
#include "runtime/zonestore/BSP.h"

#include <set>

X_LevelDBPool<int> X_LevelDBBSP_HalfSpace::sm_polygonIndexPool;
X_LevelDBPool<X_LevelDBBSP_Node> X_LevelDBBSP::sm_nodePool;
X_LevelDBPool<X_LevelDBBSP_Polygon> X_LevelDBBSP::sm_polygonPool;
int X_LevelDBBSP::sm_constructedCount = 0;

// The tree must already have its polygons. Indices that do not fit it are passed over, since those
// of the base form come out of the pool without having been checked against this tree.
void X_LevelDBBSP_HalfSpace::calculatePolygonsBoundingSphere(X_LevelDBBSP* tree) {
    m_polygonsBoundingSphere = {};
    for (int i = 0; i < getPolygonCount(); ++i)
        if (const int polygon = getPolygonIndex(i); polygon >= 0 && polygon < tree->getPolygonCount())
            m_polygonsBoundingSphere.unify(tree->getPolygon(polygon).getBoundingSphere());
}

// Takes the place of the indices in the pool, not the indices themselves. The sphere is left as it
// was, so it has to be calculated afterwards.
R_MemoryFile& operator>>(R_MemoryFile& file, X_LevelDBBSP_HalfSpace& halfSpace) {
    int first, count;
    file >> first >> count >> halfSpace.m_nodeIndex;
    halfSpace.m_polygonIndices.set(first, count);
    return file;
}
R_MemoryFile& operator<<(R_MemoryFile& file, const X_LevelDBBSP_HalfSpace& halfSpace) {
    return file << halfSpace.m_polygonIndices.getFirst() << halfSpace.getPolygonCount()
                << halfSpace.m_nodeIndex;
}

R_MemoryFile& operator>>(R_MemoryFile& file, X_LevelDBBSP_Node& node) {
    // The sphere is not in the record, so a node read over an old one must not keep the old one's.
    node.m_boundingSphere = {};
    return file >> node.m_plane.normal >> node.m_plane.origin >> node.m_halfSpaces[0] >> node.m_halfSpaces[1];
}
R_MemoryFile& operator<<(R_MemoryFile& file, const X_LevelDBBSP_Node& node) {
    return file << node.m_plane.normal << node.m_plane.origin << node.m_halfSpaces[0] << node.m_halfSpaces[1];
}

X_LevelDBBSP::X_LevelDBBSP() : m_polygons(sm_polygonPool), m_nodes(sm_nodePool) { ++sm_constructedCount; }

void X_LevelDBBSP::clear() {
    m_polygons.set(-1, 0);
    m_nodes.set(-1, 0);
}

void X_LevelDBBSP::loadBase(R_MemoryFile& file) {
    int firstPolygon, polygonCount, firstNode, nodeCount;
    file >> firstPolygon >> polygonCount >> firstNode >> nodeCount;
    m_polygons.set(firstPolygon, polygonCount);
    m_nodes.set(firstNode, nodeCount);
    // A range that did not get the count it asked for shows that the pool is too short. Both
    // ranges are then dropped, as nodes without their polygons, or the reverse, would be of no
    // use.
    if (m_polygons.getCount() != polygonCount || m_nodes.getCount() != nodeCount) clear();
}
void X_LevelDBBSP::saveBase(R_MemoryFile& file) const {
    file << m_polygons.getFirst() << m_polygons.getCount() << m_nodes.getFirst() << m_nodes.getCount();
}

constexpr X_LevelDBBSP_Node::HalfSpace BothSides[] = {X_LevelDBBSP_Node::HALFSPACE_FRONT,
                                                      X_LevelDBBSP_Node::HALFSPACE_BACK};

void X_LevelDBBSP::save(R_MemoryFile& file) const {
    saveBase(file);
    for (int i = 0; i < getPolygonCount(); ++i) {
        const X_LevelDBBSP_Polygon& polygon = getPolygon(i);
        // The polygon's own record tells only where its vertices lie in the pool, so the vertices
        // follow it. load must read in this same order.
        file << polygon << polygon.getVertices() << polygon.getCollisionMask().getMask();
    }
    for (int i = 0; i < getNodeCount(); ++i) {
        const X_LevelDBBSP_Node& node = getNode(i);
        const X_LevelDBBSP_BoundingSphere& sphere = node.getHalfspaceBoundingSphere();
        file << node << sphere.getCenter() << sphere.getRadius();
        for (const auto side : BothSides) file << node.getHalfSpace(side).getPolygonIndices();
    }
}

void X_LevelDBBSP::load(R_MemoryFile& file) {
    // Emptied first, so that an error thrown further down leaves an empty tree and not the former
    // one.
    clear();
    int firstPolygon, polygonCount, firstNode, nodeCount;
    // The two first positions are read only to get past them: the contents get places of their own
    // when they are set.
    file >> firstPolygon >> polygonCount >> firstNode >> nodeCount;
    std::vector<X_LevelDBBSP_Polygon> polygons;
    // The list grows with what is read and is not sized from the count beforehand. A negative
    // count gives no polygons.
    while (int(polygons.size()) < polygonCount) {
        X_LevelDBBSP_Polygon& polygon = polygons.emplace_back();
        Vertices vertices;
        std::uint32_t mask;
        file >> polygon >> vertices >> mask;
        // Replaces the pool range that came with the record by the vertices from the file. The
        // sphere is calculated from them and so has to come after.
        polygon.setVertices(vertices);
        polygon.calculateBoundingSphere();
        polygon.setCollisionMask(X_CollisionMask::ofMask(mask));
    }
    std::vector<X_LevelDBBSP_Node> nodes;
    // The root counts as reached from the start, so no node can lead back to it. If node 0 leads
    // to 1 and 2, a further link from 1 to 2 is refused as well.
    std::set<int> reached{0}; // each from one other alone, so that whoever goes down arrives
    while (int(nodes.size()) < nodeCount) {
        X_LevelDBBSP_Node& node = nodes.emplace_back();
        M_Vector3 center;
        float radius;
        file >> node >> center >> radius;
        node.setHalfspaceBoundingSphere({center, radius});
        for (const auto side : BothSides) {
            X_LevelDBBSP_HalfSpace& halfSpace = node.getHalfSpace(side);
            std::vector<int> indices;
            file >> indices;
            for (const int polygon : indices)
                if (polygon < 0 || polygon >= polygonCount) file.throwDataError();
            halfSpace.setPolygonIndices(indices);
            const int next = halfSpace.getNodeIndex();
            // Only -1 ends a branch; any other negative number is an error. The insertion comes
            // last and fails if the node was already reached.
            if (!halfSpace.isTerminal() && (next < 0 || next >= nodeCount || !reached.insert(next).second))
                file.throwDataError();
        }
    }
    // The order counts: the spheres need the tree's polygons, and the nodes must have their
    // spheres before they are handed to the pool.
    setPolygons(polygons);
    for (X_LevelDBBSP_Node& node : nodes)
        for (const auto side : BothSides) node.getHalfSpace(side).calculatePolygonsBoundingSphere(this);
    setNodes(nodes);
}

// --- building

constexpr float PlaneThickness = 0.001f;

X_LevelDBBSP::PolygonOnPlaneResult X_LevelDBBSP::isOnPlane(const Vertices& vertices, const M_Vector3& normal,
                                                           const M_Plane3& plane) {
    // Both start at zero, so a polygon within 0.001 of the plane on both sides counts as lying on
    // it. Distances of 0.0005 and 2 mean in front, -1 and 2 mean spanning.
    float smallest = 0, largest = 0;
    for (const M_Vector3& vertex : vertices) {
        const float distance = plane.signedDistance(vertex);
        smallest = std::min(smallest, distance);
        largest = std::max(largest, distance);
        if (smallest <= -PlaneThickness && largest >= PlaneThickness) return POLYGON_SPANNING;
    }
    if (largest >= PlaneThickness) return POLYGON_IN_FRONT;
    if (smallest <= -PlaneThickness) return POLYGON_BEHIND;
    // The normal matters only here. One at right angles to the plane's counts as facing the same
    // way.
    return normal.dot(plane.normal) >= 0 ? POLYGON_ON_PLANE_SAME_FACING : POLYGON_ON_PLANE_OPPOSITE_FACING;
}

void X_LevelDBBSP::splitPolygon(const Vertices& vertices, const M_Plane3& plane, Vertices& front,
                                Vertices& back) {
    // Neither result may be the same list as the input, which would be emptied here.
    front.clear();
    back.clear();
    const auto sideOf = [](float distance) {
        return distance >= PlaneThickness ? 1 : distance <= -PlaneThickness ? -1 : 0;
    };
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const M_Vector3 &from = vertices[i], &to = vertices[(i + 1) % vertices.size()];
        const float fromDistance = plane.signedDistance(from), toDistance = plane.signedDistance(to);
        if (sideOf(fromDistance) >= 0) front.push_back(from);
        if (sideOf(fromDistance) <= 0) back.push_back(from);
        // Only an edge whose ends lie strictly on opposite sides is cut. The distances then differ
        // by at least 0.002, so the division below cannot be by zero. With distances 1 and -3 the
        // cut lies at 1 / 4 of the way. A polygon that merely touches the plane with an edge
        // leaves just those two vertices on the other side.
        if (sideOf(fromDistance) * sideOf(toDistance) >= 0) continue;
        const M_Vector3 cut = lerp(from, to, fromDistance / (fromDistance - toDistance));
        front.push_back(cut);
        back.push_back(cut);
    }
}

void X_LevelDBBSP::removeDuplicateVertices(Vertices& vertices) {
    constexpr float Near = 1e-6f; // squared
    if (vertices.empty()) return;
    M_Vector3 previous = vertices.back();
    Vertices kept;
    for (const M_Vector3& vertex : vertices) {
        // Measured from the last vertex kept, not the last one seen, so a row of tiny steps does
        // not vanish as a whole. Near is the square of 0.001. If all vertices lie in one place,
        // none is left.
        if ((vertex - previous).lengthSquared() < Near) continue;
        kept.push_back(vertex);
        previous = vertex;
    }
    vertices = std::move(kept);
}

bool X_LevelDBBSP::hasPolygonIndex(const std::vector<int>& indices, int index) {
    return std::find(indices.begin(), indices.end(), index) != indices.end();
}
bool X_LevelDBBSP::polygonRemoved(std::vector<int>& indices, int index) {
    // Takes out each occurrence of the index, not just the first.
    return std::erase(indices, index) > 0;
}
