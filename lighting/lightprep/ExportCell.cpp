/*
 * Fills one cell of the scene with the surfaces of a room. Meshes made of polygons are cut into
 * triangles first, and their polygons are then grouped so that a group shares one strip; triangle
 * meshes follow and get a strip for each triangle. Vertices, triangles and strips are appended to
 * the cell's lists and refer to one another by position, so a position is taken just before its
 * element is added. Materials and mesh properties decide how a triangle treats light, and
 * degenerate triangles are dropped.
 */
#include "gi/stream/Console.h"
#include "lighting/lightprep/Export.h"
#include "lighting/lightprep/MappingGroups.h"
#include "lighting/lightprep/TriangleQuality.h"
#include "outside/commonstore/Records.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>

namespace {

// Whether an entity, or one that carries it along, has no part in the lighting.
bool isLeftOut(const KV_LevelEntity* entity) {
    // The walk goes up through the parents, so excluding a carrier excludes what hangs on it.
    for (; entity; entity = entity->getParent()) {
        if (entity->getGeneralProperties().excludedFromLighting) return true;
        const auto* const volume = dynamic_cast<const KV_LevelEntityMesh*>(entity);
        // Either cast gives null for entities of another kind, such as a parent that is no mesh. A
        // dynamic mesh takes part just when it uses lightmaps.
        const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
        if ((volume && volume->isTrigger()) ||
            (mesh && mesh->isDynamic() && !mesh->getMeshProperties().useLightmaps))
            return true;
    }
    return false;
}

const X_SharedDBSurfaceMaterial* surfaceOf(const KV_Material* material) {
    return material ? material->getX_SharedDBSurfaceMaterial() : nullptr;
}

bool isDrawn(const KV_Polygon& polygon) {
    const X_SharedDBSurfaceMaterial* const surface = surfaceOf(polygon.getMaterial());
    // A polygon without a material isn't drawn; one whose material has no surface record is.
    return polygon.getMaterial() && (!surface || surface->drawPolygons());
}

GI::Polygon::RenderSpec renderSpecOf(const KV_Material* material, int type) {
    if (type == KV_Polygon::PT_MUL) return GI::Polygon::Mul;
    // An additive material makes even a solid polygon additive, so this is tested before
    // transparency is looked at.
    if (type == KV_Polygon::PT_ADD || (material && material->getBlendType() == BLEND_ADD))
        return GI::Polygon::Add;
    // Anything left but solid has no counterpart in the scene and ends the export.
    if (type != KV_Polygon::PT_SOLID) R_throw<CV_ExportException_UnsupportedBlendMode>(type);
    return material && material->isAlpha() ? GI::Polygon::Blend : GI::Polygon::Opaque;
}

const KV_LevelEntityRadiosityLight* lightOf(const KV_Polygon& polygon) {
    const KV_LevelEntityRadiosityLight* const light = polygon.getRadiosityLight();
    return light && !light->getGeneralProperties().excludedFromLighting ? light : nullptr;
}

GI::Strip makeStrip(const GI::Polygon& triangle, float resolution) {
    GI::Strip strip;
    strip.id = triangle.userPolygonID;
    strip.texelDensity = resolution;
    // These let all light pass, and so send none back.
    strip.neverQueued =
        triangle.renderSpec == GI::Polygon::NoShadows || triangle.renderSpec == GI::Polygon::Add;
    strip.gathered = triangle.smooth;
    return strip;
}

void addStrips(GI::Cell& cell, const std::vector<CV_LitPolygon>& polygons) {
    for (const std::vector<std::size_t>& group : CV_findMappingGroups(polygons)) {
        // The first member speaks for its group: the strip takes its id, resolution, smoothness
        // and light from it.
        const CV_LitPolygon& first = polygons[group[0]];
        GI::Strip strip =
            makeStrip(cell.polygons[first.triangles[0]], first.polygon->m_lightmapMapping.getResolution());
        // The size before the new list is added is the position that list will have.
        strip.indexList = std::uint32_t(cell.indexLists.size());
        std::vector<std::uint32_t>& ids = cell.indexLists.emplace_back();
        for (const std::size_t member : group) {
            // Members with ids 10 and 11 and triangles 4, 5 and 6, 7 give the list 10, 11 and a
            // strip over 4, 5, 6, 7.
            const std::vector<std::uint32_t>& triangles = polygons[member].triangles;
            ids.push_back(cell.polygons[triangles[0]].userPolygonID);
            strip.polygonIndices.insert(strip.polygonIndices.end(), triangles.begin(), triangles.end());
        }
        if (const KV_LevelEntityRadiosityLight* const light = lightOf(*first.polygon)) {
            strip.fullConeAngle = light->getHotspotAngle();
            // The outer cone must not be narrower than the inner one: a hotspot of 60 with a
            // falloff of 45 gives 60 for both.
            strip.cutoffConeAngle = std::max(light->getHotspotAngle(), light->getFalloffAngle());
        }
        cell.strips.push_back(std::move(strip));
    }
}

} // namespace

void CV_Export::exportCell(GI::Cell& cell, Room room) {
    std::vector<CV_LitPolygon> polygons;
    // Set aside until the polygons of the whole cell are known, since mapping groups are sought
    // among all of them at once.
    std::vector<const KV_LevelEntityTriMesh*> triMeshes;
    for (KV_LevelEntity* const entity : m_index.getMeshes()) {
        if (m_index.cellOf(entity) != room || isLeftOut(entity)) continue;
        // What fails this cast is taken for a triangle mesh without a further check, so the index
        // may list no third kind.
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity))
            exportMesh(cell, *mesh, polygons);
        else
            triMeshes.push_back(static_cast<const KV_LevelEntityTriMesh*>(entity));
    }
    addStrips(cell, polygons);
    for (const KV_LevelEntityTriMesh* const mesh : triMeshes) exportTriMesh(cell, *mesh);
}

GI::Polygon CV_Export::makeTriangle(std::uint32_t id, const KV_Material* material, int type,
                                    const KV_MeshProperties& properties) const {
    GI::Polygon triangle;
    triangle.userPolygonID = id;
    triangle.smooth = properties.rayTracing;
    const X_SharedDBSurfaceMaterial* const surface = surfaceOf(material);
    if (surface) triangle.detailOffset = float(surface->getDetailOffset() * 0.00025);
    // Casting no shadow is decided first; such a triangle is not asked for its blend mode, so an
    // unsupported one doesn't throw here.
    triangle.renderSpec = properties.castNoShadows || (surface && surface->castNoShadows())
                              ? GI::Polygon::NoShadows
                              : renderSpecOf(material, type);
    // The layer exists even without a texture, because both callers write coordinates into it.
    triangle.textureLayers.resize(1);
    const KV_Texture* const texture = material ? material->getTexture() : nullptr;
    if (texture) triangle.textureLayers[0].textureID = m_textureIdByName.at(texture->name().GetString());
    return triangle;
}

void CV_Export::exportMesh(GI::Cell& cell, KV_LevelEntityMesh& mesh, std::vector<CV_LitPolygon>& polygons) {
    const M_Matrix4x3d placement = CV_litPlacement(&mesh);
    // Corners count from the start of their mesh. With 100 vertices already in the cell, corner 2
    // becomes 102, which is why unused vertices are copied too.
    const auto firstVertex = std::uint32_t(cell.vertices.size());
    for (const KV_Vertex& vertex : mesh.m_vertices)
        cell.vertices.push_back(M_Vector3(vertex.m_local * placement));

    // Must be done before the normals are calculated: these are filed under the addresses of the
    // triangles, which a later cut could replace.
    for (KV_Polygon& polygon : mesh.m_polygons) {
        if (polygon.isExitPolygon() || !isDrawn(polygon)) continue;
        polygon.triangulize(false); // levels keep larger pieces
        polygon.calculateUVCoordinates();
    }
    std::map<const KV_Triangle*, std::vector<M_Vector3d>> normals;
    mesh.calculateVertexNormalsForTriangles(normals);

    for (const KV_Polygon& polygon : mesh.m_polygons) {
        // Looked up before exits are skipped below: an exit has no surface of its own, but the
        // cell must know its portal.
        if (const auto portal = m_portalIds.find(&polygon); portal != m_portalIds.end())
            cell.portalIDs.push_back(portal->second);
        if (polygon.isExitPolygon() || !isDrawn(polygon)) continue;

        // Serves as a pattern for the polygon's pieces: id, material and light stay, while the
        // corners are overwritten for each piece.
        GI::Polygon triangle = makeTriangle(m_index.polygonId(&polygon), polygon.getMaterial(),
                                            polygon.m_type, mesh.getMeshProperties());
        // Smoothness set on the mesh, on the polygon or on one of its groups is enough.
        triangle.smooth |=
            polygon.isSmoothed() ||
            std::any_of(polygon.m_groups.begin(), polygon.m_groups.end(),
                        [](const auto* group) { return group->getPolygroupProperties().rayTracing; });
        if (const KV_LevelEntityRadiosityLight* const light = lightOf(polygon)) {
            const G_FColor color = G_FColor(light->getColor()) * light->getIntensity();
            triangle.radiosity = {color.r, color.g, color.b};
        }
        // The fifth value tells whether the polygon gives off light: without a light, or with a
        // black one, radiosity equals the default colour.
        CV_LitPolygon lit = {
            &polygon, placement, triangle.renderSpec, triangle.smooth, triangle.radiosity != GI::ColorF(),
            {}};
        for (const KV_Triangle& piece : polygon.m_triangles) {
            const CV_TriangleQuality shape(piece.getVertexLocal(0), piece.getVertexLocal(1),
                                           piece.getVertexLocal(2));
            if (shape.quality > 5'000'000)
                GI::consolePrintf("KV_Mesh: Skip degenerate tri from '%s', poly %d, Q=%f, A=%f\n",
                                  mesh.getQualifiedName().c_str(), int(triangle.userPolygonID), shape.quality,
                                  shape.area);
            // The negated comparison also drops a piece whose area is not a number. Pieces that
            // are merely too small go without a message.
            if (shape.quality > 5'000'000 || !(shape.area > 1e-6)) continue;
            for (int i = 0; i < 3; ++i) {
                const KV_Triangle::Corner& corner = piece.m_corners[std::size_t(i)];
                triangle.vertexIndices[i] = firstVertex + std::uint32_t(corner.vertex);
                triangle.cornerVectors[i] =
                    M_Vector3(normals.at(&piece)[std::size_t(i)] * placement.rotation);
                triangle.textureLayers[0].coordinates[i] = corner.texture;
            }
            lit.triangles.push_back(std::uint32_t(cell.polygons.size()));
            cell.polygons.push_back(triangle);
        }
        // A polygon that lost all its pieces is left out, since addStrips reads the first triangle
        // of each one.
        if (!lit.triangles.empty()) polygons.push_back(std::move(lit));
    }
}

void CV_Export::exportTriMesh(GI::Cell& cell, const KV_LevelEntityTriMesh& mesh) {
    const M_Matrix4x3d placement = CV_litPlacement(&mesh);
    const auto firstVertex = std::uint32_t(cell.vertices.size());
    const std::vector<KV_TMVertex>& vertices = mesh.getVertices();
    for (const KV_TMVertex& vertex : vertices)
        cell.vertices.push_back(M_Vector3(vertex.m_position * placement));

    std::uint32_t id = m_index.firstTriangleId(&mesh);
    // The id advances for skipped triangles as well, so it follows the place in the mesh: with a
    // first id of 50, the third triangle has 52 even if the second was dropped.
    for (const KV_TMTriangle& source : mesh.getTriangles()) {
        const auto corner = [&](int i) -> const KV_TMVertex& {
            return vertices[std::size_t(source.m_vertices[i])];
        };
        GI::Polygon triangle =
            makeTriangle(id++, source.getMaterial(), KV_Polygon::PT_SOLID, mesh.getMeshProperties());
        const CV_TriangleQuality shape(corner(0).m_position, corner(1).m_position, corner(2).m_position);
        // The limits differ from those for polygons: shapes are judged more strictly, while areas
        // down to a tenth of the other limit are kept.
        if (shape.quality > 500'000 || !(shape.area >= 1e-7)) {
            GI::consolePrintf("Skip degenerate tri from '%s', Q=%f, A=%f\n", mesh.getQualifiedName().c_str(),
                              shape.quality, shape.area);
            continue;
        }
        for (int i = 0; i < 3; ++i) {
            triangle.vertexIndices[i] = firstVertex + std::uint32_t(source.m_vertices[i]);
            triangle.cornerVectors[i] = M_Vector3(corner(i).m_normal * placement.rotation);
            triangle.textureLayers[0].coordinates[i] = M_Vector2(corner(i).m_texture);
        }
        // Of four texels three are border: the triangles of a wall would all look different. A landscape has
        // too many for more.
        float resolution = KV_LightmapMapping().getResolution();
        // Area times density squared is the number of texels. An area of 0.5 at a density of 4
        // gives 8, less than 16, so the density becomes 8 and the triangle gets 32.
        if (shape.area * resolution * resolution < 4 * 4 && mesh.getTriangles().size() < 2000)
            resolution *= 2;
        // Made while the triangle is still intact; it is moved into the cell at the end, and its
        // position is noted before that.
        GI::Strip& strip = cell.strips.emplace_back(makeStrip(triangle, resolution));
        strip.polygonIndices = {std::uint32_t(cell.polygons.size())};
        strip.gathered = true; // pixels leave its corners darker than those of its neighbours
        cell.polygons.push_back(std::move(triangle));
    }
}
