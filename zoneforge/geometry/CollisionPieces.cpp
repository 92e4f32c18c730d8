/*
 * Turns the faces of meshes into indexed triangles, sorts them into pieces that carry one
 * collision mask apiece, and copies a finished piece into a geometry. add() chooses the path by
 * the kind of mesh; a face's surface material gives the mask, the mask and the mode give the
 * piece, and the corners, moved into the object's space, become vertices of that piece. Rooms
 * share pieces between meshes, while the other modes start afresh with each add(). makeGeometry()
 * copies what a piece holds at that moment, so the meshes have to be added before it is called.
 */
#include "zoneforge/geometry/CollisionPieces.h"

#include "bedrock/Memory.h"
#include "runtime/zonert/LevelFormat.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"

#include <algorithm>
#include <limits>

namespace zoneforge {
namespace {

using Stops = X_LevelCollision;
// The same four kinds that calculateMask() takes away from a room mesh with a box: the box stops
// them in its place. A change to one of the two needs the same change in the other.
constexpr unsigned HullMask = Stops::RoomGeneric | Stops::RoomCamera | Stops::RoomEnemy | Stops::RoomPlayer;
constexpr float FlatArea = 1e-5f; // of a triangle whose corners may lie in a line, but for rounding

// Looked up by name and narrowed to the one byte that a triangle has for it, which leaves room for
// indices from 0 to 255.
unsigned char findMaterialIndex(const X_SharedDBSurfaceMaterial& material) {
    int index = 0;
    KV_SharedDB::instance()->getSurfaceMaterialContainer()->findIndexByName(material.getName().c_str(),
                                                                            index);
    return static_cast<unsigned char>(index);
}

// Half the length of the cross product of two sides: corners (0,0,0), (2,0,0) and (0,1,0) give a
// product of length 2 and so an area of 1.
float areaOf(const std::vector<M_Vector3>& places, const std::array<int, 3>& triangle) {
    const M_Vector3& a = places[std::size_t(triangle[0])];
    return ((places[std::size_t(triangle[1])] - a) ^ (places[std::size_t(triangle[2])] - a)).length() / 2;
}

// A convex ring as a fan. Where that gives triangles without an area, because corners of neighbours lie on a
// side, the smallest ears are cut off instead, which leave something to the last.
std::vector<std::array<int, 3>> triangulate(const std::vector<M_Vector3>& places, std::vector<int> ring) {
    const auto isFlat = [&](const auto& triangle) { return areaOf(places, triangle) < FlatArea; };
    std::vector<std::array<int, 3>> triangles;
    // A ring 4, 7, 9, 2 becomes {4, 7, 9} and {4, 9, 2}. With fewer than three corners the list
    // stays empty, and the next line returns it so.
    for (std::size_t i = 2; i < ring.size(); ++i) triangles.push_back({ring[0], ring[i - 1], ring[i]});
    if (std::none_of(triangles.begin(), triangles.end(), isFlat)) return triangles;

    std::vector<std::array<int, 3>> ears;
    // Take a square of side 2 with an extra corner halfway along one side: (0,0), (1,0), (2,0),
    // (2,2), (0,2), numbered 0 to 4. The fan starts with {0, 1, 2}, which is flat. Here the ear
    // {4, 0, 1} goes first with area 1, then {4, 1, 2} with area 1, and {2, 3, 4} with area 2
    // remains: together 4, the whole square.
    while (ring.size() > 2) {
        std::size_t smallest = ring.size();
        float smallestArea = std::numeric_limits<float>::max();
        // Previous corner, this one, next one, so that the direction of the ring is kept. Adding
        // the size before subtracting keeps the unsigned index from wrapping below zero at the
        // first corner.
        const auto earAt = [&](std::size_t i) {
            return std::array{ring[(i + ring.size() - 1) % ring.size()], ring[i],
                              ring[(i + 1) % ring.size()]};
        };
        for (std::size_t i = 0; i < ring.size(); ++i) {
            const float area = areaOf(places, earAt(i));
            // Flat corners are passed over, not removed: they get an area once a neighbour is cut
            // off. Of equal ears the first one wins.
            if (area < FlatArea || area >= smallestArea) continue;
            smallest = i;
            smallestArea = area;
        }
        // The ears found so far are dropped here and the complete fan is returned, flat triangles
        // included.
        if (smallest == ring.size()) return triangles; // all of it is flat, which the report tells
        ears.push_back(earAt(smallest));
        ring.erase(ring.begin() + std::ptrdiff_t(smallest));
    }
    return ears;
}

} // namespace

// --- pieces

std::size_t CollisionPiece::PlaceHash::operator()(const M_Vector3& place) const {
    // Multiplying between the coordinates makes their order count, so that (1, 2, 0) and (2, 1, 0)
    // do not fall together as they would in a plain sum.
    const std::hash<float> hash;
    return (hash(place.x) * 31 + hash(place.y)) * 31 + hash(place.z);
}

int CollisionPiece::indexOf(const M_Vector3& place) {
    // The index is taken before the vertex is appended and so names the slot it is about to get:
    // with 5 vertices, a new place becomes number 5. It counts the vertices and not the known
    // places, because addBoundingBoxHull() appends vertices that are not entered here.
    const auto [found, isNew] = known.try_emplace(place, int(vertices.size()));
    if (isNew) vertices.push_back(place);
    return found->second;
}

// The arrays are attached to the geometry first and filled through it afterwards. Neither
// isWritten nor the entity gets into the result, so a caller that needs them has to read them from
// the piece.
X_HavokGeometry::Owner CollisionPiece::makeGeometry() const {
    const int vertexCount = int(vertices.size()), triangleCount = int(triangles.size());
    X_HavokGeometry::Owner geometry(X_HavokGeometry::allocateGeometry());
    geometry->setVertices(X_HavokGeometry::allocateVertices(vertexCount), vertexCount);
    geometry->setTriangles(X_HavokGeometry::allocateTriangleIndices(triangleCount), triangleCount);
    geometry->setSurfaceMaterialIndices(R_newArray<unsigned char>(triangles.size()));
    geometry->setCollisionMask(mask);
    std::copy(vertices.begin(), vertices.end(), geometry->getVertices());
    for (int i = 0; i < triangleCount; ++i) {
        const Triangle& triangle = triangles[std::size_t(i)];
        geometry->setTriangleIndices(i, triangle.corners[0], triangle.corners[1], triangle.corners[2]);
        geometry->getSurfaceMaterialIndices()[i] = triangle.material;
    }
    return geometry;
}

// --- which piece

unsigned CollisionPieces::calculateMask(const KV_LevelEntity* entity,
                                        const X_SharedDBSurfaceMaterial& material) const {
    // Materials make no difference to triggers, so a face counts as soon as it has a surface
    // material at all.
    if (m_mode == CollisionMode::Trigger) return Stops::Trigger;
    // Projectiles have two bits: one when either size is stopped, the other when both are. A
    // material that stops big ones alone sets the first and not the second.
    const bool big = material.bigProjectileCollides(), small = material.smallProjectileCollides();
    unsigned mask = 0;
    const auto set = [&mask](bool collides, unsigned bit) {
        if (collides) mask |= bit;
    };
    if (m_mode == CollisionMode::DynamicObject) {
        // Taken from the object and not from the mesh at hand, so that its switches hold for all
        // of its meshes. Line of sight depends on the material alone.
        const KV_MeshProperties& properties =
            dynamic_cast<const KV_MeshInterface&>(m_object).getMeshProperties();
        const bool projectiles = properties.bulletCollisions, characters = properties.characterCollisions;
        set(projectiles && (big || small), Stops::ObjectProjectile);
        set(projectiles && big && small, Stops::ObjectAllProjectiles);
        set(characters && material.genericCollides(), Stops::ObjectGeneric);
        set(characters && material.playerCollides(), Stops::ObjectPlayer);
        set(characters && material.enemyCollides(), Stops::ObjectEnemy);
        set(characters && material.cameraCollides(), Stops::ObjectCamera);
        set(material.lineOfSightCollides(), Stops::ObjectLineOfSight);
        return mask;
    }
    // In a room each mesh decides for itself, so its own properties count here.
    const KV_MeshProperties& properties = dynamic_cast<const KV_MeshInterface*>(entity)->getMeshProperties();
    // Characters walk against the box around the mesh, where it has one.
    const bool characters = properties.characterCollisions && !properties.getBoundingBoxHull(entity);
    set(properties.bulletCollisions && (big || small), Stops::RoomProjectile);
    set(properties.bulletCollisions && big && small, Stops::RoomAllProjectiles);
    set(characters && material.genericCollides(), Stops::RoomGeneric);
    set(characters && material.cameraCollides(), Stops::RoomCamera);
    set(characters && material.playerCollides(), Stops::RoomPlayer);
    set(characters && material.enemyCollides(), Stops::RoomEnemy);
    set(material.lineOfSightCollides(), Stops::RoomLineOfSight);
    // May be 0, for instance when the mesh has its collisions switched off and the material lets
    // sight through; findPiece() then leaves the face out.
    return mask;
}

CollisionPiece& CollisionPieces::roomPiece(const KV_LevelEntity* entity, unsigned mask, bool isWritten) {
    // A reference to the slot in the map: a new key has a null pointer there, which is filled in
    // below. The pointers last because a deque does not move its elements when more are appended.
    // The entity noted is the first mesh that needed the piece, though later ones add to it too.
    CollisionPiece*& piece = m_roomPieces[{mask, isWritten}];
    if (!piece) {
        piece = &m_pieces.emplace_back();
        piece->mask = mask;
        piece->isWritten = isWritten;
        piece->entity = entity;
    }
    return *piece;
}

// Null when nothing collides with the material.
CollisionPiece* CollisionPieces::findPiece(const KV_LevelEntity* entity,
                                           const X_SharedDBSurfaceMaterial* material) {
    const unsigned mask = material ? calculateMask(entity, *material) : 0;
    if (!mask) return nullptr;
    // Faces with a material that is not exported are still collected, but the flag is part of the
    // key, so they never share a piece with those that are written.
    if (m_mode == CollisionMode::Room) return &roomPiece(entity, mask, !material->doNotExport());
    if (!m_current) {
        m_current = &m_pieces.emplace_back();
        m_current->entity = entity;
    }
    // Faces without a mask have left before this and do not count as a difference. The last mask
    // is kept from one add() to the next, so a mesh is compared with the one before it as well.
    // Each change makes an entry: masks 4, 8, 4 within one mesh list it twice, and its piece ends
    // up with the last 4.
    if (m_lastMask && m_lastMask != mask) m_inconsistent.push_back(entity);
    m_lastMask = m_current->mask = mask;
    return m_current;
}

// --- triangles

// Modelling programs make the tips of cones of triangles with two corners at one place. Rooms have faces of a
// millimetre that nobody finds again: cuts leave them, and fine models and the boxes around flat ones bring
// them along. Nobody gets through where they are missing.
void CollisionPieces::addTriangle(CollisionPiece& piece, const std::array<int, 3>& corners,
                                  unsigned char material) const {
    const auto [a, b, c] = corners;
    // Comparing indices is enough, as indexOf() gives equal places the same one.
    if (a == b || b == c || c == a) return;
    // The smallest area is asked for in rooms alone. Vertices of a triangle that is left out stay
    // in the piece.
    if (m_mode != CollisionMode::Room || areaOf(piece.vertices, corners) >= X_HavokGeometry::SmallestArea)
        piece.triangles.push_back({{a, b, c}, material});
}

void CollisionPieces::add(const KV_LevelEntity* entity) {
    // Makes findPiece() start a new piece at the first face that collides, so that meshes outside
    // of rooms do not run together. A mesh without such a face leaves no piece behind.
    m_current = nullptr;
    if (const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity)) addMesh(*mesh);
    if (const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity)) addTriMesh(*mesh);
}

// Vectors stand on the left of a matrix, so the placement acts first and the shift second: with a
// pivot at x = 10, a point at x = 12 in the object ends at 2.
M_Matrix4x3d CollisionPieces::findWay(const KV_LevelEntity& mesh) const {
    return getPlacementIn(&mesh, &m_object) * M_Matrix4x3d({}, -M_Vector3d(m_pivot));
}

void CollisionPieces::addMesh(const KV_LevelEntityMesh& mesh) {
    const M_Matrix4x3d toObject = findWay(mesh);
    // Stays negative until a face collides. The box then gets the material of the last such face;
    // a mesh without any gets no box.
    int materialIndex = -1;
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        const KV_Material* const material = m_level.objects.getPolygonMaterial(polygon);
        const X_SharedDBSurfaceMaterial* const surface =
            material ? material->getX_SharedDBSurfaceMaterial() : nullptr;
        CollisionPiece* const piece = findPiece(&mesh, surface);
        if (!piece) continue;
        const unsigned char index = findMaterialIndex(*surface);
        materialIndex = index;
        for (const KV_Triangle& part : polygon.m_triangles) {
            // A part may have more than three corners. They have to be in the piece before
            // triangulate() runs, since it looks up their places by these indices.
            std::vector<int> corners;
            for (int i = 0; i < part.size(); ++i)
                corners.push_back(piece->indexOf(M_Vector3(part.getVertexLocal(i) * toObject)));
            for (const std::array<int, 3>& triangle : triangulate(piece->vertices, corners))
                addTriangle(*piece, triangle, index);
        }
    }
    if (materialIndex >= 0) addBoundingBoxHull(&mesh, static_cast<unsigned char>(materialIndex), toObject);
}

void CollisionPieces::addTriMesh(const KV_LevelEntityTriMesh& mesh) {
    const M_Matrix4x3d toObject = findWay(mesh);
    int materialIndex = -1;
    for (const KV_TMTriangle& triangle : mesh.getTriangles()) {
        const X_SharedDBSurfaceMaterial* const surface =
            triangle.getMaterial() ? triangle.getMaterial()->getX_SharedDBSurfaceMaterial() : nullptr;
        CollisionPiece* const piece = findPiece(&mesh, surface);
        if (!piece) continue;
        const unsigned char index = findMaterialIndex(*surface);
        materialIndex = index;
        std::array<int, 3> corners;
        for (std::size_t i = 0; i < 3; ++i) {
            // Vertices that the mesh keeps apart, though they lie at one place, become one here:
            // only the position is carried over.
            const KV_TMVertex& vertex = mesh.getVertices()[std::size_t(triangle.m_vertices[i])];
            corners[i] = piece->indexOf(M_Vector3(vertex.m_position * toObject));
        }
        addTriangle(*piece, corners, index);
    }
    if (materialIndex >= 0) addBoundingBoxHull(&mesh, static_cast<unsigned char>(materialIndex), toObject);
}

void CollisionPieces::addBoundingBoxHull(const KV_LevelEntity* entity, unsigned char material,
                                         const M_Matrix4x3d& toObject) {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    const KV_MeshProperties& properties = mesh->getMeshProperties();
    // The counterpart of the test in calculateMask(): where that takes characters away from a room
    // mesh, the box is made here.
    if (!properties.getBoundingBoxHull(entity) || !properties.characterCollisions) return;
    M_Vector3d min, max;
    KV_HierarchyUtils::calculateBoundingBoxLocal(mesh, min, max);
    // Boxes of a room go into one written piece, whatever the export flag of the material. In the
    // other modes a box is a piece of its own beside that of the mesh.
    CollisionPiece& piece =
        m_mode == CollisionMode::Room ? roomPiece(entity, HullMask, true) : m_pieces.emplace_back();
    if (m_mode == CollisionMode::Trigger) {
        piece.mask = Stops::Trigger;
        piece.entity = entity;
    }
    // The piece may hold other boxes or faces already: if 8 vertices are there, the side {0, 4, 5}
    // becomes {8, 12, 13}. The corners are appended without indexOf() because the table of sides
    // relies on eight in a row, even where a flat box has some at the same place.
    const int first = int(piece.vertices.size());
    for (const double y : {min.y, max.y})
        for (const auto& [x, z] : {std::pair{min.x, min.z}, {max.x, min.z}, {max.x, max.z}, {min.x, max.z}})
            piece.vertices.push_back(M_Vector3(M_Vector3d(x, y, z) * toObject));
    // Corners 0 to 3 go around the box at the lowest y, 4 to 7 lie above them in the same order.
    // The four walls come first, then top and bottom, two triangles each. They are ordered so that
    // the cross product of their sides points out of the box before it is moved.
    static constexpr int sides[][3] = {{0, 4, 5}, {0, 5, 1}, {1, 5, 6}, {1, 6, 2}, {2, 6, 7}, {2, 7, 3},
                                       {3, 7, 4}, {3, 4, 0}, {4, 7, 6}, {4, 6, 5}, {0, 1, 2}, {0, 2, 3}};
    for (const auto& [a, b, c] : sides) addTriangle(piece, {first + a, first + b, first + c}, material);
}

} // namespace zoneforge
