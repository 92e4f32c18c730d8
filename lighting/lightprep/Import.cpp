/*
 * Carries calculated light from a scene into the level it was made from. The constructor loads
 * both; importLightmaps then indexes the level, because the ids in the scene can only be resolved
 * through that index, and walks the cells. The id of a strip sends it either to the polygons or to
 * the triangle meshes. Both paths put light maps into the level's pool, store the new id on the
 * surface and move the reference from the old light map to the new one. The output is written only
 * after all cells have come through.
 */
#include "lighting/lightprep/Import.h"

#include "gi/stream/BinStream.h"
#include "gi/stream/Console.h"
#include "outside/mathgfx/ImageCollection.h"
#include "platform/services/Text.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

namespace {

using Vector = M_Vector3d;

[[noreturn]] void throwWrongScene(const char* text) { R_throw<CV_ImportException_WrongScene>(text); }

// A triangle of a strip, and where it lies in the light map.
struct MappedTriangle {
    Vector corners[3];
    M_Vector2d uv[3];

    MappedTriangle(const GI::Cell& cell, const GI::Polygon& polygon) {
        for (int i = 0; i < 3; ++i) {
            if (polygon.vertexIndices[i] == GI::NoID)
                throwWrongScene("The scene has a triangle without corners!");
            corners[i] = Vector(cell.vertices[polygon.vertexIndices[i]]);
            uv[i] = M_Vector2d(polygon.lightmapLayer.coordinates[i]);
        }
    }
    Vector cross() const { return (corners[1] - corners[0]) ^ (corners[2] - corners[0]); }

    // The light map's frame, in the space that the matrix leads to. None for a triangle without an area.
    std::optional<M_PlanarSpace3d> space(const M_Matrix4x3d& change) const {
        const Vector origin = corners[0] * change, a = corners[1] * change - origin,
                     b = corners[2] * change - origin;
        const M_Vector2d s = uv[1] - uv[0], t = uv[2] - uv[0];
        // Twice the signed area of the triangle in the light map. It is zero when the three
        // coordinates lie on one line; the divisions below then give values that are not finite,
        // and the test of the determinant catches them along with triangles that are flat in
        // space.
        const double whole = s.x * t.y - s.y * t.x;
        // How far one unit of u and of v lead along the surface.
        const Vector u = (a * t.y - b * s.y) / whole, v = (b * s.x - a * t.x) / whole;
        // For s = (0.5, 0) and t = (0, 0.25), with a two units long and b one, whole is 0.125, u
        // is 2a and v is 4b: four units each, the full width and height of the light map.
        const M_Matrix3d basis(u, v, (a ^ b).normalizeSafe());
        if (!std::isnormal(basis.determinant())) return {};
        // Stepping back from the first corner by its own coordinates gives the point at (0, 0) of
        // the light map.
        return M_PlanarSpace3d(basis, origin - u * uv[0].x - v * uv[0].y);
    }
};

// Tells when a triangle reaches beyond the light map's border, where no light was calculated.
void checkBorder(const MappedTriangle& triangle, const M_PlanarSpace3d& space, const GI::ImageF& light,
                 int id) {
    // A margin of one and a half texels, less a little so that rounding does not report corners
    // right on it: a width of 16 allows 0.09365 to 0.90635.
    const double u = double(1.5f / float(light.width())) - 0.0001;
    const double v = double(1.5f / float(light.height())) - 0.0001;
    M_Vector2d mapped[3];
    for (int i = 0; i < 3; ++i) mapped[i] = space.project(triangle.corners[i]);
    if (std::all_of(std::begin(mapped), std::end(mapped), [&](const M_Vector2d& at) {
            return at.x >= u && at.x <= 1 - u && at.y >= v && at.y <= 1 - v;
        }))
        return;
    // Only reports: the mapping stays in place and the import goes on.
    GI::consolePrintf("UV overflow Poly %d:\nlimits: U %.4f -- %.4f, V: %.4f -- %.4f\n", id, u, 1 - u, v,
                      1 - v);
    for (int i = 0; i < 3; ++i)
        GI::consolePrintf("(%.4f, %.4f) -- (%.4f, %.4f)\n", mapped[i].x, mapped[i].y, triangle.uv[i].x,
                          triangle.uv[i].y);
}

} // namespace

CV_Import::CV_Import(GI::BinStream& scene, R_MemoryFile& sourceLevel) {
    m_document.setErrorCallback([](int, const CString& text) {
        GI::consolePrintf("%s\n", platform::readable(std::string(text)).c_str());
    });
    m_document.load(sourceLevel);
    // Only failures in reading the scene are translated; those of loading the level above leave as
    // they are.
    try {
        scene >> m_scene;
    } catch (const std::exception&) {
        R_throw<CV_ImporterInitException>();
    }
}

void CV_Import::importLightmaps(R_MemoryFile& output) {
    // Has to run before the first cell, and before the selection is cleared, because joining rooms
    // asks for it.
    m_index.index(m_document);
    for (const auto& [id, cell] : m_scene.cells) importCell(cell);
    m_document.accessPreferences()->setRenderingMode(RM_DIFFUSE_LIGHTMAP);
    m_document.accessSelection()->clear(); // which only said what to light
    m_document.save(output);
}

// Sorts first and imports afterwards, because a light map or a mesh needs all its strips in one
// call. The map gathers the strips of a light map wherever they stand in the cell, while those of
// a mesh must not be interrupted by another mesh's: each run is given a light map of its own.
void CV_Import::importCell(const GI::Cell& cell) {
    std::map<std::uint32_t, Strips> byLightmap;
    std::vector<std::pair<KV_LevelEntityTriMesh*, Strips>> byMesh; // whose strips follow each other
    for (const GI::Strip& strip : cell.strips) {
        if (m_index.polygonById(strip.id)) {
            byLightmap[strip.lightmapID].push_back(&strip);
            continue;
        }
        const CV_LevelIndex::Triangle* const triangle = m_index.triangleByStripId(strip.id);
        if (!triangle) throwWrongScene("Triangle index not found!");
        if (byMesh.empty() || byMesh.back().first != triangle->first)
            byMesh.emplace_back(triangle->first, Strips());
        byMesh.back().second.push_back(&strip);
    }
    for (const auto& [lightmap, strips] : byLightmap) importPolygons(cell, strips);
    for (const auto& [mesh, strips] : byMesh) importTriMesh(cell, *mesh, strips);
}

// The strips given here share one light map id, so the image of the first serves them all. It goes
// into the pool only when a polygon takes it: where all are frozen or singular, nothing is
// allocated.
void CV_Import::importPolygons(const GI::Cell& cell, const Strips& strips) {
    KV_LightmapPool& pool = *m_document.accessLightmapPool();
    const KV_Lightmap* lightmap = nullptr;
    for (const GI::Strip* const strip : strips) {
        // The largest triangle tells best how the light map lies.
        std::vector<MappedTriangle> triangles;
        for (const std::uint32_t index : strip->polygonIndices)
            triangles.emplace_back(cell, cell.polygons[index]);
        const auto largest =
            std::max_element(triangles.begin(), triangles.end(), [](const auto& a, const auto& b) {
                return a.cross().lengthSquared() < b.cross().lengthSquared();
            });
        // Comes before the largest triangle and the index list are used: without triangles,
        // max_element returns the end, which must not be read.
        if (strip->indexList >= cell.indexLists.size() || triangles.empty()) continue;
        const GI::ImageF& light = lightOf(*strip);

        for (const std::uint32_t id : cell.indexLists[strip->indexList]) {
            KV_Polygon* const polygon = m_index.polygonById(id);
            if (!polygon) throwWrongScene("The scene was made from another level!");
            if (polygon->isFrozenLightmap()) continue;
            // The scene's corners lie in the world, the mapping in the space of the polygon's
            // mesh. With an unrotated mesh at x = 5 while it is lit, a corner at 6 goes to 1, and
            // the light stays on the surface when the mesh moves.
            const std::optional<M_PlanarSpace3d> space =
                largest->space(CV_litPlacement(polygon->getParent()).invert());
            if (!space) {
                GI::consolePrintf("Singular lightmapping in poly %d!\n", int(id));
                continue;
            }
            if (!lightmap) lightmap = &addLightmap(light);
            KV_LightmapMapping& mapping = polygon->m_lightmapMapping;
            // Read before the new id is written, or the old light map could not be released. Each
            // polygon holds one reference of its own.
            const std::uint32_t old = mapping.getLightmapID();
            mapping.setLightmapping(*space);
            mapping.setValidLightmapID(lightmap->getID());
            pool.referenceLightmap(lightmap->getID());
            pool.dereferenceLightmap(old);
        }
        const std::optional<M_PlanarSpace3d> whole = largest->space({}); // in the world
        for (const MappedTriangle& triangle : triangles)
            if (whole) checkBorder(triangle, *whole, light, int(strip->id));
    }
}

// Packs the images of a mesh into one, then points its triangles into the result. The passes over
// the strips rely on the same order, since the entries are found again by counting.
void CV_Import::importTriMesh(const GI::Cell& cell, KV_LevelEntityTriMesh& mesh, const Strips& strips) {
    double area = 0;
    for (const GI::Strip* const strip : strips) {
        if (strip->polygonIndices.size() != 1) throwWrongScene("More than one triangle in trimesh strip!");
        area += double(lightOf(*strip).pixelCount());
    }
    // The smallest square that might do, and first its half.
    int side = 16;
    while (double(side) * side < area) side *= 2;
    // Tries half a square and then the whole, and doubles the side after each whole one. An area
    // of 300 gives a side of 32, so 32 by 16 comes first, then 32 by 32, then 64 by 32. A single
    // image that finds no place discards the attempt.
    std::optional<G_ImageCollection> places;
    for (bool narrow = true; !places; narrow = !narrow) {
        places.emplace(side, narrow ? side / 2 : side);
        for (const GI::Strip* const strip : strips) {
            const GI::ImageF& light = lightOf(*strip);
            if (places->insert(light.width(), light.height()) != G_ImageCollection::ID_None) continue;
            places.reset();
            break;
        }
        if (!narrow) side *= 2;
    }

    GI::ImageF together(places->getWidth(), places->getHeight());
    std::vector<KV_TMTriangle>& triangles = mesh.accessTriangles();
    unsigned id = 0; // in the order of their insertion, from 1
    for (const GI::Strip* const strip : strips) {
        const GI::ImageF& light = lightOf(*strip);
        const G_ImageCollection::Entry& entry = *places->getEntry(++id);
        for (int y = 0; y < light.height(); ++y)
            std::copy_n(&light.pixel(0, y), light.width(), &together.pixel(entry.x0, entry.y0 + y));
        const GI::Polygon& polygon = cell.polygons[strip->polygonIndices[0]];
        // Not null here: importCell has already looked up the same id.
        KV_TMTriangle& triangle = triangles[m_index.triangleByStripId(strip->id)->second];
        for (int i = 0; i < 3; ++i)
            triangle.m_texture[i] = places->mapUV(polygon.lightmapLayer.coordinates[i], id);
    }

    KV_LightmapPool& pool = *m_document.accessLightmapPool();
    const std::uint32_t old = mesh.getLightmapID(), lightmap = addLightmap(together).getID();
    mesh.setLightmapID(lightmap);
    pool.referenceLightmap(lightmap);
    pool.dereferenceLightmap(old);
}

// Refuses a light map that is absent, has no image, or has an image without pixels. Only the first
// image is used.
const GI::ImageF& CV_Import::lightOf(const GI::Strip& strip) const {
    const auto found = m_scene.lightMaps.find(strip.lightmapID);
    if (found == m_scene.lightMaps.end() || found->second.imagesF.empty() ||
        found->second.imagesF[0].pixelCount() == 0)
        throwWrongScene("The scene has not been lit!");
    return found->second.imagesF[0];
}

// The new light map starts without references; the callers add one for each surface that uses it.
KV_Lightmap& CV_Import::addLightmap(const GI::ImageF& light) {
    KV_LightmapPool& pool = *m_document.accessLightmapPool();
    KV_Lightmap& lightmap = *pool.allocateNew(pool.getNextFreeID());
    lightmap.setValidLightmap(light);
    return lightmap;
}
