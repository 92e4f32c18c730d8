/*
 * Turns meshes into Havok collision geometry and writes it to the level's body. Rooms are made,
 * written and put into the simulated world in one go. Dynamic objects and triggers are made and
 * tested by makeConvex, which keeps them by mode and object until their own write methods fetch
 * them, so it has to run first. The faults it finds gather as bits for each entity, and listErrors
 * turns them into the report; numbers beyond the limits are fatal errors instead.
 */
#include "zoneforge/geometry/CollisionExport.h"

#include "platform/physics/Geometry.h"
#include "platform/physics/Hull.h"
#include "runtime/bodysim/RigidBodyRoom.h"
#include "runtime/bodysim/SavedValues.h"
#include "runtime/zonert/LevelFormat.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace zoneforge {
namespace {

// What can be wrong with a mesh, in the order of the report. The first five are those of testIsValidPolytope.
constexpr struct {
    unsigned bit;
    const char* line;
} faults[] = {{0x1, "- mesh has less than four vertices"},
              {0x2, "- some vertices used less than three times"},
              {0x4, "- some edges are invalid"},
              {0x8, "- some faces are invalid"},
              {0x10, "- geometry is not connected"},
              {0x80, "- vertices are coplanar"},
              {0x20000, "- object is concave or flipped"},
              {0x40000, "- uses materials with inconsistent collision flags"}};
// These bits are set here rather than by testIsValidPolytope and have to match their lines in the
// table.
constexpr unsigned Flat = 0x80, Concave = 0x20000, Inconsistent = 0x40000;

// False, with a fatal error, when the numbers of the game do not reach.
bool checkSize(LevelExport& level, const KV_LevelEntity& object, const CollisionPiece& piece) {
    // Corners are tested in the object's space and in the level's, as the placement can carry a
    // sound corner out of range.
    const M_Matrix4x3 toLevel(getPlacement(&object));
    const auto isSound = [&](const M_Vector3& corner) {
        return X_SavedValues::isSound(corner) && X_SavedValues::isSound(corner * toLevel);
    };
    if (!std::ranges::all_of(piece.vertices, isSound)) { // of a damaged file
        level.errors.fatal.push_back(getEntityPath(&object) + " has corners beyond all that can be counted");
        return false;
    }
    const auto check = [&](std::size_t count, const char* what) {
        if (count <= X_HavokGeometry::MaximumCount) return true;
        level.errors.fatal.push_back("Collision geometry for '" + std::string(piece.entity->getName()) +
                                     "' has " + std::to_string(count) + " " + what + " (max " +
                                     std::to_string(X_HavokGeometry::MaximumCount) + ")");
        return false;
    };
    // Stops at the first excess, so a piece with too many of both gets one message.
    return check(piece.vertices.size(), "vertices") && check(piece.triangles.size(), "triangles");
}

bool isFlat(const X_HavokGeometry& geometry) {
    hkArray<hkVector4> corners;
    for (int i = 0; i < geometry.getVertexCount(); ++i) {
        const M_Vector3& corner = geometry.getVertex(i);
        corners.push_back({corner.x, corner.y, corner.z});
    }
    // Corners that span no volume give a hull without planes.
    return hkComputeHull(corners).planes.empty();
}

// Returns the errors. The game makes such a piece from its corners and refuses flat ones, but triangles may
// be as small as they like.
unsigned testConvexPiece(X_HavokGeometry& geometry, bool isDeclaredConvex) {
    // A declared hull skips the test and so is never reported as concave. It still counts as
    // convex only without other errors: if its corners are flat, the result is Flat alone and the
    // mark stays off.
    const bool convex = isDeclaredConvex || geometry.testIsApproximatelyConvex();
    const unsigned errors =
        (geometry.testIsValidPolytope() & ~hkZeroAreaTriangles) | (isFlat(geometry) ? Flat : 0);
    geometry.setIsConvex(convex && !errors);
    return errors | (convex ? 0 : Concave);
}

// A template, since rooms pass plain pointers and the others pass owners. MOPP code is counted
// apart: if 1000 bytes are written and 300 of them are MOPP, collisionBytes grows by 700 and
// moppBytes by 300.
template <class Pointers> void writeGeometries(LevelExport& level, const Pointers& geometries) {
    R_MemoryFile& body = level.body;
    GeometryStatistics& statistics = level.statistics;
    const unsigned start = body.getSize();
    int moppBytes = 0;
    body << int(geometries.size());
    for (const auto& geometry : geometries) {
        const int vertices = geometry->getVertexCount(), triangles = geometry->getTriangleCount();
        body << vertices << triangles;
        body.write(geometry->getVertices(), unsigned(vertices) * sizeof(M_Vector3));
        body.write(geometry->getTriangles(), unsigned(triangles) * sizeof(X_HavokGeometry::TriangleIndices));
        body.write(geometry->getSurfaceMaterialIndices(), unsigned(triangles));
        body << geometry->isConvex() << geometry->getCollisionMask();
        const unsigned before = body.getSize();
        geometry->writeMopp(body);
        moppBytes += int(body.getSize() - before);
        statistics.collisionVertices += vertices;
        statistics.collisionTriangles += triangles;
    }
    statistics.moppBytes += moppBytes;
    statistics.collisionBytes += int(body.getSize() - start) - moppBytes;
}

// Compares the counts first, so that the ranges below are equally long. Corners may differ by less
// than 0.01, whose square is the limit, but have to come in the same order; materials and
// triangles must match exactly.
bool areEqual(const X_HavokGeometry& a, const X_HavokGeometry& b) {
    const int triangles = a.getTriangleCount();
    return a.getVertexCount() == b.getVertexCount() && triangles == b.getTriangleCount() &&
           std::equal(a.getSurfaceMaterialIndices(), a.getSurfaceMaterialIndices() + triangles,
                      b.getSurfaceMaterialIndices()) &&
           std::equal(
               a.getVertices(), a.getVertices() + a.getVertexCount(), b.getVertices(),
               [](const M_Vector3& p, const M_Vector3& q) { return (p - q).lengthSquared() < 0.0001f; }) &&
           std::memcmp(a.getTriangles(), b.getTriangles(),
                       std::size_t(triangles) * sizeof(X_HavokGeometry::TriangleIndices)) == 0;
}

} // namespace

void CollisionExport::writeRoom(LevelExport& level, const KV_LevelEntity& room, const Meshes& meshes) {
    CollisionPieces pieces(level, CollisionMode::Room, room);
    for (const KV_LevelEntity* mesh : meshes) pieces.add(mesh);
    const M_Matrix4x3 toLevel(getPlacement(&room));
    Geometries geometries;
    std::vector<X_HavokGeometry*> written;
    for (const CollisionPiece& piece : pieces.getPieces()) {
        if (piece.triangles.empty()) continue;
        // Leaves before anything is written or added to the world, so a refused piece drops the
        // whole room.
        if (!checkSize(level, room, piece)) return;
        X_HavokGeometry::Owner geometry = piece.makeGeometry();
        geometry->setIsConvex(geometry->testIsApproximatelyConvex());
        for (const M_Vector3& vertex : piece.vertices) {
            const M_Vector3 place = vertex * toLevel;
            // Grows the size until a cube of that edge around the origin holds each corner with
            // half a unit to spare: a coordinate of -30 asks for 2 * 30 + 1 = 61.
            for (int axis = 0; axis < 3; ++axis)
                m_worldSize = std::max(m_worldSize, 2 * std::abs(place[axis]) + 1);
        }
        geometry->calculateMoppAndBuildBVTree();
        // Pieces that are not written still become bodies below. The plain pointer stays valid
        // when the owner is moved, as the geometry itself stays in place.
        if (piece.isWritten) written.push_back(geometry.get());
        geometries.push_back(std::move(geometry));
    }
    writeGeometries(level, written);
    for (X_HavokGeometry::Owner& geometry : geometries) {
        // Must come after writing: the file gets the mask as it was made, the simulation gets
        // layers.
        geometry->setCollisionMask(X_LevelCollision::toLayers(geometry->getCollisionMask()));
        // The body takes the geometry over, so its owner lets go of it right afterwards.
        m_rooms.emplace_back(X_RigidBodyRoom::allocateRigidBodyRoom(geometry.get(), toLevel));
        (void)geometry.release();
        m_rooms.back()->addToWorld({});
    }
}

void CollisionExport::makeConvex(LevelExport& level, CollisionMode mode, const KV_LevelEntity& object,
                                 const Meshes& meshes, const M_Vector3& pivot) {
    CollisionPieces pieces(level, mode, object, pivot);
    for (const KV_LevelEntity* mesh : meshes) pieces.add(mesh);
    for (const KV_LevelEntity* mesh : pieces.getInconsistent()) m_errors[mesh] |= Inconsistent;
    // Creates the entry even if no piece follows, so that writing such an object later finds an
    // empty list and writes a count of 0.
    Geometries& geometries = m_convex[{mode, &object}];
    for (const CollisionPiece& piece : pieces.getPieces()) {
        if (piece.triangles.empty()) continue;
        if (!checkSize(level, object, piece)) return;
        const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(piece.entity);
        // The mesh is looked at only for dynamic objects, whose pieces must come from a
        // KV_MeshInterface; in other modes the cast may give null.
        const bool isDeclaredConvex =
            mode == CollisionMode::DynamicObject && mesh->getMeshProperties().generateConvexHull;
        geometries.push_back(piece.makeGeometry());
        // Adds to the bits, as an entity can have several pieces and may already be marked as
        // inconsistent. A sound piece leaves 0, which the report skips.
        m_errors[piece.entity] |= testConvexPiece(*geometries.back(), isDeclaredConvex);
    }
}

void CollisionExport::writeDynamicObject(LevelExport& level, const KV_LevelEntity& object) {
    writeGeometries(level, m_convex.at({CollisionMode::DynamicObject, &object}));
}

void CollisionExport::writeTrigger(LevelExport& level, const KV_LevelEntity& trigger) {
    const Geometries& geometries = m_convex.at({CollisionMode::Trigger, &trigger});
    // A trigger shaped like an earlier one refers to it instead of repeating the geometry. The
    // four iterators make lists of different length unequal.
    const auto twin = std::find_if(m_triggers.begin(), m_triggers.end(), [&](const Geometries* other) {
        return std::equal(other->begin(), other->end(), geometries.begin(), geometries.end(),
                          [](const auto& a, const auto& b) { return areEqual(*a, *b); });
    });
    const bool isShared = twin != m_triggers.end();
    // The number counts shapes, not triggers: for shapes A, B, A, C it writes -1, -1, 0, -1, and C
    // then has place 2.
    level.body << (isShared ? int(twin - m_triggers.begin()) : -1);
    if (isShared) return;
    writeGeometries(level, geometries);
    // Keeps only a pointer, so the entry in m_convex has to stay where it is.
    m_triggers.push_back(&geometries);
}

void CollisionExport::listErrors(const LevelExport& level, std::vector<std::string>& lines) const {
    // Sorted by place in the tree, so the report doesn't depend on the order of m_errors.
    std::map<int, std::pair<const KV_LevelEntity*, unsigned>> inOrder;
    for (const auto& [entity, errors] : m_errors)
        if (errors) inOrder[level.objects.getTreeOrder(entity)] = {entity, errors};
    if (inOrder.empty()) return;
    lines.insert(lines.end(), {"HAVOK GEOMETRY ERRORS", ""});
    for (const auto& [order, entry] : inOrder) {
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entry.first);
        lines.push_back(getEntityPath(entry.first) + (mesh && mesh->isDynamic() ? " (dynamic object)" : ""));
        // One entity can get several lines: 0x20080 yields the coplanar one, then the concave one.
        for (const auto& fault : faults)
            if (entry.second & fault.bit) lines.push_back(fault.line);
        lines.push_back("");
    }
}

} // namespace zoneforge
