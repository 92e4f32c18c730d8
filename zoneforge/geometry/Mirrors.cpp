/*
 * Finds the polygons with a mirroring surface in the level's meshes and writes one record for each
 * mesh, with its normal, bounds and triangles in the space of the level. gather() builds the
 * mirrors first, as their number stands before them in the body and those without an area do not
 * count. write() then puts them out in the same order.
 */
#include "zoneforge/geometry/Mirrors.h"

#include "outside/commonstore/Records.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"

#include <algorithm>
#include <cmath>

namespace zoneforge {
namespace {

struct Triangle {
    int material;
    M_Vector3 corners[3];
    M_Vector2 coordinates[3];

    // Not of unit length: it is twice as long as the area is large, and zero for a flat triangle.
    M_Vector3 normal() const { return (corners[1] - corners[0]) ^ (corners[2] - corners[0]); }
};

// Also the test that writeMirrors() hands to any_of, where a null pointer counts as no.
const X_SharedDBSurfaceMaterial* findMirror(const KV_Polygon& polygon) {
    const KV_Material* const material = polygon.getMaterial();
    const X_SharedDBSurfaceMaterial* const surface =
        material ? material->getX_SharedDBSurfaceMaterial() : nullptr;
    return surface && surface->isMirror() ? surface : nullptr;
}

struct Mirror {
    const KV_LevelEntityMesh* mesh = nullptr;
    std::vector<Triangle> triangles; // by material
    bool fresnel = false;
    M_Vector3 normal; // zero when no triangle has an area
};

Mirror gather(const LevelExport& level, const KV_LevelEntityMesh& mesh) {
    Mirror mirror;
    mirror.mesh = &mesh;
    const M_Matrix4x3d toLevel = getPlacement(&mesh);
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        const X_SharedDBSurfaceMaterial* const surface = findMirror(polygon);
        if (!surface) continue;
        // A single such surface makes the whole mirror a Fresnel one.
        mirror.fresnel |= surface->isFresnel();
        const int material = level.materials.indexOf(mirrorKeyOf(*polygon.getMaterial()));
        const M_PlanarSpace3d& space = polygon.getUVSpace(0);
        for (const KV_Triangle& piece : polygon.m_triangles)
            for (int i = 2; i < piece.size(); ++i) {
                Triangle& triangle = mirror.triangles.emplace_back();
                triangle.material = material;
                // A fan around the first corner: a piece of four gives {0, 1, 2} and {0, 2, 3}.
                const int corners[] = {0, i - 1, i};
                for (int j = 0; j < 3; ++j) {
                    const M_Vector3d& corner = piece.getVertexLocal(corners[j]);
                    triangle.corners[j] = M_Vector3(corner * toLevel);
                    // Projected from the position in the mesh, not from the one in the level,
                    // because the texture space belongs to the polygon.
                    triangle.coordinates[j] = M_Vector2(space.project(corner));
                }
            }
    }
    // Within a material the order of the polygons is kept. The normal is looked for after sorting,
    // so it comes from the first triangle with an area in this order.
    std::stable_sort(mirror.triangles.begin(), mirror.triangles.end(),
                     [](const Triangle& a, const Triangle& b) { return a.material < b.material; });
    for (const Triangle& triangle : mirror.triangles)
        if (mirror.normal == M_Vector3()) mirror.normal = triangle.normal().normalizeSafe();
    return mirror;
}

void write(LevelExport& level, const Mirror& mirror) {
    // The bounds start inside out, so that the first corner replaces both. This works for
    // coordinates within 100000 of the origin.
    M_Vector3 centre, min = M_Vector3(1, 1, 1) * 100000, max = -min;
    for (const Triangle& triangle : mirror.triangles)
        for (const M_Vector3& corner : triangle.corners) {
            // A mean of triangle corners, not of distinct places: one that two triangles share has
            // twice the weight.
            centre += corner / float(3 * mirror.triangles.size());
            for (int axis = 0; axis < 3; ++axis) {
                min[axis] = std::min(min[axis], corner[axis]);
                max[axis] = std::max(max[axis], corner[axis]);
            }
        }
    // Needs a second round, since the centre is complete only after the first.
    float radius = 0;
    for (const Triangle& triangle : mirror.triangles)
        for (const M_Vector3& corner : triangle.corners)
            radius = std::max(radius, (corner - centre).length());

    R_MemoryFile& body = level.body;
    // The order of these values is the format; the number of triangles has to come before them.
    body << mirror.normal << centre << radius << min << max << mirror.fresnel << int(mirror.triangles.size());
    for (const Triangle& triangle : mirror.triangles) {
        body << triangle.material;
        for (const M_Vector3& corner : triangle.corners) body << corner;
        for (const M_Vector2& coordinate : triangle.coordinates) body << coordinate;
    }
    body << level.objects.roomIndexOf(mirror.mesh);
}

} // namespace

void writeMirrors(LevelExport& level) {
    std::vector<Mirror> mirrors;
    for (const KV_LevelEntityMesh* mesh : level.objects.collect<KV_LevelEntityMesh>())
        if (std::any_of(mesh->m_polygons.begin(), mesh->m_polygons.end(), findMirror))
            if (Mirror mirror = gather(level, *mesh); mirror.normal != M_Vector3())
                mirrors.push_back(std::move(mirror));
    level.body << int(mirrors.size());
    for (const Mirror& mirror : mirrors) write(level, mirror);
}

} // namespace zoneforge
