/*
 * Gathers what a room is made of and tells where in it light is measured. buildScene walks the
 * mesh and all that stands in it, and keeps wall planes, volume lighting boxes and the triangles
 * that give light, which also widen the room's bounds. acceptsVoxel judges places by the boxes,
 * the links and the bounding BSP, so buildScene must have run before it, and the links must be
 * filled in for openings to count. The other queries read the same data and change nothing.
 */
#include "lighting/gridbake/Room.h"

#include "lighting/gridbake/Failure.h"
#include "lighting/lightprep/LevelIndex.h"
#include "outside/commonstore/Records.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/materials/LightmapBorder.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace gridbake {

namespace {

constexpr int WidestStep = 8;       // between the grid lines that count in a room with boxes
constexpr double Tolerance = 0.001; // of the tree that tells inside from outside

// Whether light comes from it at all. Lamps are among these: their lightmaps hold what they send out.
bool isLit(const KV_Polygon& polygon) {
    const KV_Material* const material = polygon.getMaterial();
    if (!material || polygon.isExitPolygon()) return false;
    // Light passes through glass, fences and beams, but a neon sign shines.
    const bool isSeenThrough = material->isAlpha() || material->getBlendType() == BLEND_ADD;
    if (isSeenThrough && !polygon.isLight()) return false;
    const X_SharedDBSurfaceMaterial* const surface = material->getX_SharedDBSurfaceMaterial();
    return !surface || surface->drawPolygons();
}

// How far apart the grid lines are that count in a box. At least one goes through what lies of it in the
// room, along each axis.
int stepIn(const KV_LevelEntityVolLightingBox& box, const KV_LevelEntityMesh& room,
           const M_Vector3& spacing) {
    // The narrowest extent of the three axes decides, since one step serves them all. What of the
    // box lies beyond the room is cut off, as no voxel is accepted there.
    double width = std::numeric_limits<double>::max();
    for (int axis = 0; axis < 3; ++axis) {
        // A box that is turned holds a smaller one that stands as the grid does.
        const M_Vector3d& side = box.getWorldRotation()[axis];
        width =
            std::min({width, box.getSize()[axis] / (std::abs(side.x) + std::abs(side.y) + std::abs(side.z)),
                      std::min(box.getBBoxMax()[axis], room.getBBoxMax()[axis]) -
                          std::max(box.getBBoxMin()[axis], room.getBBoxMin()[axis])});
    }
    // An open stretch 4 cells wide holds at least three lines wherever it starts, and of three in
    // a row one has a number divisible by 3: 4 - 0.001 is cut down to 3. The widest spacing gives
    // the fewest lines. The box's resolution can only lower the step, and a box that misses the
    // room ends at 1.
    const double lines = width / std::max({spacing.x, spacing.y, spacing.z});
    // On the faces of a box no line counts, however these are rounded.
    return std::clamp(int(lines - Tolerance), 1, std::max(box.getResolution(), 1));
}

} // namespace

void Room::buildScene() {
    if (!mesh.getBoundingBSP())
        R_throw<GridbakeException>("Cannot create bounding BSP for room '%s'!", mesh.getName().GetString());
    for (const KV_Polygon& wall : mesh.m_polygons)
        if (!wall.m_triangles.empty()) m_walls.push_back(KV_Ngon(wall.m_triangles.front()).m_plane);
    // The mesh itself is taken first, so its own polygons go through addMesh too. Children are
    // followed even where addMesh turns their parent away.
    std::vector<KV_LevelEntity*> open = {&mesh};
    while (!open.empty()) {
        KV_LevelEntity* const entity = open.back();
        open.pop_back();
        open.insert(open.end(), entity->getChildren().begin(), entity->getChildren().end());
        if (const auto* const box = dynamic_cast<KV_LevelEntityVolLightingBox*>(entity)) boxes.push_back(box);
        if (auto* const part = dynamic_cast<KV_LevelEntityMesh*>(entity)) addMesh(*part);
    }
}

void Room::addMesh(KV_LevelEntityMesh& part) {
    const KV_GeneralEntityProperties& properties = part.getGeneralProperties();
    if (part.isTrigger() || properties.excludedFromLighting) return;
    // Of a mesh that the game does not show only the lamps count.
    const bool onlyLamps = properties.excludedFromGame || part.getMeshProperties().doNotRender;
    const M_Matrix4x3d placement = CV_litPlacement(&part);
    const KV_LightmapPoolInterface& lightmaps = *part.getDocument()->getLightmaps();

    for (KV_Polygon& polygon : part.m_polygons) {
        if (!isLit(polygon) || (onlyLamps && !polygon.isLight())) continue;
        SceneTriangle triangle;
        triangle.lightmap = polygon.m_lightmapMapping.getLightmapID();
        const KV_Lightmap* const lightmap = lightmaps.getLightmap(triangle.lightmap);
        if (!lightmap) continue;
        triangle.material = polygon.getMaterial();

        polygon.calculateUVCoordinates();
        for (const KV_Triangle& piece : polygon.m_triangles)
            for (int last = 2; last < piece.size(); ++last) {
                // A piece with more than three corners becomes a fan around its first one: four
                // corners give 0, 1, 2 and 0, 2, 3.
                const int corners[] = {0, last - 1, last};
                for (int i = 0; i < 3; ++i) {
                    const KV_Triangle::Corner& corner = piece.m_corners[std::size_t(corners[i])];
                    triangle.corners[i] = M_Vector3(piece.getVertexLocal(corners[i]) * placement);
                    triangle.textureUVs[i] = corner.texture;
                    const M_Vector2 light =
                        polygon.m_lightmapMapping.getRenderingUV(piece.getVertexLocal(corners[i]));
                    triangle.lightmapUVs[i] = {KV_keepInLightmap(light.x, lightmap->width()),
                                               KV_keepInLightmap(light.y, lightmap->height())};
                    // Only triangles that are kept widen the bounds. A room without any keeps min
                    // above max, and distance then gives a huge number.
                    for (int axis = 0; axis < 3; ++axis) {
                        min[axis] = std::min(min[axis], triangle.corners[i][axis]);
                        max[axis] = std::max(max[axis], triangle.corners[i][axis]);
                    }
                }
                triangles.push_back(triangle);
            }
    }
}

bool Room::reaches(int axis, float coordinate) const {
    // Grid lines may run right along the outer walls, and rounding must not drop them. This is the
    // mesh's own box, not min and max of the triangles.
    return mesh.getBBoxMin()[axis] - Tolerance <= coordinate &&
           coordinate <= mesh.getBBoxMax()[axis] + Tolerance;
}

bool Room::Link::isNear(const M_Vector3& position, const M_Vector3& reach) const {
    // Without corners there is no lowest or highest one to read below.
    if (outline.empty()) return false;
    for (int axis = 0; axis < 3; ++axis) {
        const auto [lowest, highest] =
            std::minmax_element(outline.begin(), outline.end(),
                                [=](const M_Vector3& a, const M_Vector3& b) { return a[axis] < b[axis]; });
        if (position[axis] < (*lowest)[axis] - reach[axis] || position[axis] > (*highest)[axis] + reach[axis])
            return false;
    }
    return true;
}

bool Room::acceptsVoxel(const M_Vector3& position, const Voxel& voxel, const M_Vector3& spacing) const {
    for (int axis = 0; axis < 3; ++axis)
        if (!reaches(axis, position[axis])) return false;
    const M_Vector3d point(position);
    if (!mesh.getBoundingBSP()->inside(point)) return false;
    if (boxes.empty()) return true;
    // Outside the boxes the widest step stays; where boxes overlap, the finest wins. With a step
    // of 4 the voxel 4, 8, 0 is taken and 4, 8, 2 is not.
    int step = WidestStep;
    bool isInBox = false;
    for (const KV_LevelEntityVolLightingBox* const box : boxes) {
        if (!isWithin(*box, position, spacing)) continue;
        isInBox = true;
        step = std::min(stepIn(*box, mesh, spacing), step);
    }
    if (isInBox && std::any_of(links.begin(), links.end(),
                               [&](const Link& link) { return link.isNear(position, spacing); }))
        return true;
    return voxel.x % step == 0 && voxel.y % step == 0 && voxel.z % step == 0;
}

bool isWithin(const KV_LevelEntityVolLightingBox& box, const M_Vector3& position, const M_Vector3& spacing) {
    const M_Vector3d point(position);
    // For a flat box the place moves a thousandth of the way to the centre: one on the ceiling,
    // 1.5 above the centre, comes down by 0.0015 and so off the face.
    const bool isFlat = box.getSize().y < spacing.y + Tolerance;
    return box.inside(isFlat ? point + (box.getWorldPosition() - point) * Tolerance : point);
}

float Room::distance(const M_Vector3& position) const {
    M_Vector3 away;
    for (int axis = 0; axis < 3; ++axis)
        away[axis] = std::max({min[axis] - position[axis], 0.0f, position[axis] - max[axis]});
    return away.length();
}

bool Room::opensInto(const Room& other, const M_Vector3& position, const M_Vector3& reach) const {
    return std::any_of(links.begin(), links.end(),
                       [&](const Link& link) { return link.room == &other && link.isNear(position, reach); });
}

M_Vector3 Room::clearOfWalls(const M_Vector3& position, double distance) const {
    M_Vector3d place(position);
    // In a corner that is not square, a step away from one wall leads back to the other.
    for (int round = 0; round < 3; ++round)
        for (const M_Plane3d& wall : m_walls) {
            // The planes have no end, so a place in the room may well lie behind a wall that
            // stands elsewhere; such walls are skipped. With a gap of 0.02 and a distance of 0.1
            // the place moves 0.08 along the normal, but only if it stays in the room. It may
            // therefore end up nearer to a wall than asked.
            const double gap = wall.signedDistance(place);
            if (gap < -Tolerance || gap >= distance) continue;
            const M_Vector3d further = place + wall.normal * (distance - gap);
            if (mesh.getBoundingBSP()->inside(further)) place = further;
        }
    return M_Vector3(place);
}

} // namespace gridbake
