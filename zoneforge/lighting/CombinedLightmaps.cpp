/*
 * Packs the lightmaps of each room into shared maps and records, for each lit polygon, its map and
 * the coordinates of its corners there. The level is first walked to sort polygons into rooms and
 * to check their materials; the rooms are then packed in parallel, and their results are joined
 * one by one into a single list of encoded files. Triangle meshes come last, with a file for each
 * lightmap instead of a place in a shared map. The lookups and saveFiles depend on what combine
 * has stored, and a file's index in the list is also the number in its name.
 */
#include "zoneforge/lighting/CombinedLightmaps.h"

#include "outside/commonstore/Records.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/materials/LightmapBorder.h"
#include "zoneforge/dds/DDSWriter.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Verbose.h"
#include "zoneforge/lighting/ImageResampler.h"
#include "zoneforge/lighting/LightmapPacking.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <set>
#include <tuple>

namespace zoneforge {
namespace {

// What has no lightmap of its own: unlit surfaces, grey, and moving things whose light is not stored, black.
constexpr std::uint32_t Unlit = std::uint32_t(-1), LitByGame = std::uint32_t(-2);
constexpr int PlainSize = 4;

bool isSpecial(std::uint32_t id) { return id == Unlit || id == LitByGame; }

G_Image plainImage(std::uint8_t brightness) {
    G_Image image(PlainSize, PlainSize);
    std::fill_n(image.getPixels(), PlainSize * PlainSize, G_Color(brightness, brightness, brightness));
    return image;
}

// Halves the sides that are longer than a map. A long wall keeps its light from top to bottom.
G_Image shorten(const G_Image& image) {
    // Only a side that is too long is halved, and the integer division drops the last column or
    // row of an odd one.
    const int across = image.getWidth() > CombinedLightmaps::MapSize ? 2 : 1,
              down = image.getHeight() > CombinedLightmaps::MapSize ? 2 : 1;
    G_Image result(image.getWidth() / across, image.getHeight() / down);
    for (int y = 0; y < result.getHeight(); ++y)
        for (int x = 0; x < result.getWidth(); ++x) {
            G_FColor sum{0, 0, 0, 0};
            // Four samples are taken even if one side stays whole. With across 2 and down 1 the
            // offsets are (0,0), (1,0), (0,0), (1,0), so each texel counts twice and a quarter of
            // the sum is still the mean.
            for (int i = 0; i < 4; ++i)
                sum += G_FColor(image.getPixel(across * x + i % across, down * y + i / 2 % down));
            result.getPixel(x, y) = G_Color(sum * 0.25f);
        }
    return result;
}

// Where a point of a lightmap lies in what is left of it, along one axis. Each time an odd side was halved
// its last texel went, so what is left covers less than the whole.
float mapSide(float at, int texels, int left) {
    // Finds the power of two by which the side was divided. For 1025 texels of which 512 are left
    // it is 2, and as those cover only 1024 of the old texels, the coordinate is stretched by
    // 1025/1024.
    int halved = 1;
    while (texels / halved > left) halved *= 2;
    return KV_keepInLightmap(at, texels) * float(texels) / float(halved * left);
}

// A lightmap as colours that are shown. Brighter surfaces take less of the curve.
G_Image prepare(const LevelExport& level, std::uint32_t id, float scale) {
    const KV_LightmapPoolInterface& pool = *level.document.getLightmaps();
    const KV_Lightmap* const lightmap = isSpecial(id) ? nullptr : pool.getLightmap(id);
    // A lightmap that is missing or empty gets the same grey as an unlit surface; only LitByGame
    // gives black.
    if (!lightmap || lightmap->isEmpty()) return plainImage(id == LitByGame ? 0 : 127);
    // A copy, since the scale differs from light to light and rooms are prepared in parallel from
    // the same pool.
    KV_LightmapCurve curve = *pool.getLightmapCurve();
    curve.setScale(scale);
    return std::move(*lightmap->getImage(curve));
}

// The resize mode matters for DDS only; a TGA keeps the size of the image.
std::vector<std::uint8_t> encode(const G_Image& image, const ExportOptions& options, DDSResizeMode resize) {
    if (!options.ddsLightmaps) {
        const G_Image::Buffer buffer = image.saveBuffer(G_Image::TGA);
        return {buffer.begin(), buffer.end()};
    }
    std::vector<std::uint8_t> file;
    DDSWriteOptions dds;
    dds.resizeMode = resize;
    if (writeDDSTexture(reinterpret_cast<const std::uint8_t*>(image.getPixels()), image.getWidth(),
                        image.getHeight(), image.getWidth() * 4, dds, 4, &file))
        R_throw<DDSException>("Could not write a lightmap as a DDS texture");
    return file;
}

// Whether what an entity belongs to moves and gets its light from the game alone.
bool isLitByGame(const KV_LevelEntity* entity) {
    // The nearest moving entity decides, starting with the entity itself. Without one the answer
    // is no.
    const KV_MeshInterface* const mover = KV_HierarchyUtils::getFirstDynamicParentOrSelf(entity);
    return mover && !mover->getMeshProperties().useLightmaps;
}

using MaterialOrder = std::map<const KV_Material*, int>;

// The lit polygons of a room and of all that hangs below it.
struct Room {
    std::vector<const KV_Polygon*> polygons;

    // A lightmap, and how much of the curve its surface takes.
    using Light = std::pair<std::uint32_t, float>;
    std::vector<Light> lights; // each once
    struct Size {
        int width, height;
    };
    // Parallel to images, and needed by mapPoint to work out how much was cut off.
    std::vector<Size> sizes;     // of each light's own image, before it was made smaller
    std::vector<G_Image> images; // in the order of packing
    std::map<Light, std::size_t> imageOf;
    std::unique_ptr<LightmapPacking> packing;
    std::vector<std::vector<std::uint8_t>> files;
    std::int64_t preparedTexels = 0, resampledTexels = 0;

    static Light lightOf(const KV_Polygon& polygon) {
        // All such polygons of a room share one key and so one plain image, as do the unlit ones
        // below. A real lightmap used with two different equalizations is prepared and packed
        // twice.
        if (isLitByGame(polygon.getParent())) return {LitByGame, 1.0f};
        const std::uint32_t id = polygon.m_lightmapMapping.getLightmapID();
        return {id, id == Unlit ? 1.0f : KV_LightmapCurve::getEqualization(&polygon)};
    }
    void combine(const LevelExport& level, const MaterialOrder& materials);
    // Where a point of a light's own image lies in the map that holds it.
    M_Vector2 mapPoint(std::size_t image, const M_Vector2& point) const {
        // The index has to come from imageOf after combine has run, since sorting changes it. The
        // point is first corrected for the shrinking, then moved to the image's place in its map.
        return packing->mapPoint(image, {mapSide(point.x, sizes[image].width, images[image].getWidth()),
                                         mapSide(point.y, sizes[image].height, images[image].getHeight())});
    }

private:
    static std::int64_t countTexels(const std::vector<G_Image>& images) {
        std::int64_t texels = 0;
        for (const G_Image& image : images) texels += std::int64_t(image.getWidth()) * image.getHeight();
        return texels;
    }
};

void Room::combine(const LevelExport& level, const MaterialOrder& materials) {
    std::vector<const KV_Material*> materialOf;
    for (const KV_Polygon* polygon : polygons) {
        const Light light = lightOf(*polygon);
        // The next free index is the light's number, so lights, materialOf, images and sizes have
        // to grow together. The first polygon with a light also settles the material under which
        // its image is sorted.
        if (!imageOf.emplace(light, lights.size()).second) continue;
        lights.push_back(light);
        materialOf.push_back(level.objects.getPolygonMaterial(*polygon));
        images.push_back(prepare(level, light.first, light.second));
        sizes.push_back({images.back().getWidth(), images.back().getHeight()});
    }
    preparedTexels = countTexels(images);
    // An image four maps wide and one map high is halved twice across and never down.
    for (G_Image& image : images)
        while (std::max(image.getWidth(), image.getHeight()) > CombinedLightmaps::MapSize)
            image = shorten(image);
    resampleImages(images);
    resampledTexels = countTexels(images);

    // The last one is placed first. Those of a material lie together, so that few maps show each.
    std::map<const KV_Material*, std::int64_t> texels;
    for (std::size_t i = 0; i < images.size(); ++i)
        texels[materialOf[i]] += std::int64_t(images[i].getWidth()) * images[i].getHeight();
    // Compared from left to right: a material with 900 texels in all ranks above one with 300 and
    // is therefore placed first. Within a material the plain images rank lowest and go in last.
    // Each light occurs once, so the final element leaves no ties and the order is the same on
    // each run.
    const auto rank = [&](std::size_t i) {
        return std::tuple(texels[materialOf[i]], materials.at(materialOf[i]), !isSpecial(lights[i].first),
                          std::max(images[i].getWidth(), images[i].getHeight()), lights[i]);
    };
    std::vector<std::size_t> order(images.size());
    for (std::size_t i = 0; i < order.size(); ++i) order[i] = i;
    std::sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) { return rank(a) < rank(b); });
    std::vector<G_Image> sorted;
    std::vector<Size> sortedSizes;
    for (std::size_t i = 0; i < order.size(); ++i) {
        sorted.push_back(std::move(images[order[i]]));
        sortedSizes.push_back(sizes[order[i]]);
        // From here on imageOf leads to the sorted images, while lights keeps the order of first
        // use. An index into one doesn't fit the other.
        imageOf[lights[order[i]]] = i;
    }
    images = std::move(sorted);
    sizes = std::move(sortedSizes);

    // Has to follow the sorting, because places are asked for by the index of the sorted image.
    packing = std::make_unique<LightmapPacking>(images, CombinedLightmaps::MapSize,
                                                level.options.ddsLightmaps ? 4 : 1);
    for (int map = 0; map < packing->getMapCount(); ++map)
        files.push_back(encode(packing->getMap(map).getImage(), level.options, RESIZE_NONE));
}

// Numbers follow the document's lists, so sorting by them doesn't depend on where materials lie in
// memory. A material listed twice keeps its first number.
MaterialOrder numberMaterials(const KV_Document& document) {
    MaterialOrder order;
    for (const KV_MaterialsCategory& category : document.getMaterials()->categories())
        for (const KV_Material* material : category.accessList()) order.emplace(material, int(order.size()));
    return order;
}

} // namespace

bool CombinedLightmaps::combine(LevelExport& level) {
    std::vector<Room> rooms;
    std::vector<const KV_LevelEntityTriMesh*> triMeshes;
    std::set<std::string> unknownCategories;
    // Also notes the category of a material without a surface, so that the walk goes on and all of
    // them are reported together.
    const auto hasSurface = [&](const KV_Material& material) {
        if (material.getX_SharedDBSurfaceMaterial()) return true;
        unknownCategories.emplace(material.getParent()->name());
        return false;
    };
    level.objects.visit([&](const KV_LevelEntity* entity) {
        if (const auto* const triMesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity)) {
            triMeshes.push_back(triMesh);
            for (const KV_TMTriangle& triangle : triMesh->getTriangles())
                if (triangle.getMaterial()) hasSurface(*triangle.getMaterial());
        }
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity);
        if (!mesh) return;
        // Relies on the walk reaching a room before what hangs below it: later meshes join the
        // newest room. A mesh met before there is any room opens one itself.
        if (mesh->getParent() == level.objects.getLevel() || rooms.empty()) rooms.emplace_back();
        for (const KV_Polygon& polygon : mesh->m_polygons) {
            const KV_Material* const material = level.objects.getPolygonMaterial(polygon);
            // The surface may only be asked whether it draws after hasSurface has found that there
            // is one, so the order of these tests matters.
            if (material && hasSurface(*material) &&
                (!polygon.getMaterial() || hasSurface(*polygon.getMaterial())) &&
                material->getX_SharedDBSurfaceMaterial()->drawPolygons())
                rooms.back().polygons.push_back(&polygon);
        }
    });
    for (const std::string& category : unknownCategories) {
        const std::string text = "Could not find material category [" + category + "] from shared DB";
        printVerbose("Error: %s", text.c_str());
        level.errors.miscellaneous.push_back(text);
    }
    // Leaves before anything is packed or stored.
    if (!unknownCategories.empty()) return false;

    const MaterialOrder materials = numberMaterials(level.document);
    // Each task changes only its own room and reads the level and the numbers, which are complete
    // by now.
    tbb::parallel_for(std::size_t(0), rooms.size(),
                      [&](std::size_t i) { rooms[i].combine(level, materials); });

    std::int64_t prepared = 0, resampled = 0, total = 0, used = 0;
    for (Room& room : rooms) {
        // Rooms count their maps from zero. With 3 files already in the list, a room's map 1
        // becomes 4. Joining in the order of the rooms keeps the numbers independent of which task
        // ended first.
        const int first = int(m_files.size());
        for (const KV_Polygon* polygon : room.polygons) {
            // Works out the same key as Room::combine did; at() throws if the two ever differ.
            const std::size_t image = room.imageOf.at(Room::lightOf(*polygon));
            Placed& placed = m_polygons[polygon];
            placed.map = first + room.packing->getPlace(image).map;
            for (const KV_Triangle& piece : polygon->m_triangles) {
                // One list for each triangle of the polygon, with its corners in their own order.
                std::vector<M_Vector2>& corners = placed.coordinates.emplace_back();
                for (int i = 0; i < piece.size(); ++i)
                    corners.push_back(room.mapPoint(
                        image, polygon->m_lightmapMapping.getRenderingUV(piece.getVertexLocal(i))));
            }
        }
        for (int map = 0; map < room.packing->getMapCount(); ++map) {
            const G_ImageCollection& collection = room.packing->getMap(map);
            const int texels = collection.getWidth() * collection.getHeight();
            total += texels;
            used += texels - collection.getUnusedTexels();
        }
        prepared += room.preparedTexels;
        resampled += room.resampledTexels;
        std::move(room.files.begin(), room.files.end(), std::back_inserter(m_files));
        // Frees the room's images and packing before the next one is joined.
        room = {};
    }
    for (const KV_LevelEntityTriMesh* mesh : triMeshes) addTriMesh(level, *mesh);
    if (level.options.verbose && total && prepared)
        printVerbose("  Texel usage %.1f%%, resampled to %.2f%%", double(used) * 100 / double(total),
                     double(resampled) * 100 / double(prepared));
    return true;
}

void CombinedLightmaps::addTriMesh(const LevelExport& level, const KV_LevelEntityTriMesh& mesh) {
    const std::uint32_t id = isLitByGame(&mesh) ? LitByGame : mesh.getLightmapID();
    // The size of the list is the index that the new file is about to get, so it has to be read
    // before the push. Meshes with the same id share one file.
    const auto [known, isNew] = m_triMeshLightmaps.try_emplace(id, int(m_files.size()));
    if (isNew) m_files.push_back(encode(prepare(level, id, 1), level.options, RESIZE_UP));
    m_triMeshes.emplace(&mesh, known->second);
}

// Gives None for a polygon that was not gathered, such as one whose surface is not drawn.
int CombinedLightmaps::indexOf(const KV_Polygon& polygon) const {
    const auto placed = m_polygons.find(&polygon);
    return placed == m_polygons.end() ? None : placed->second.map;
}

// The result points into m_polygons and lasts no longer than the entry there.
const CombinedLightmaps::Coordinates* CombinedLightmaps::coordinatesOf(const KV_Polygon& polygon) const {
    const auto placed = m_polygons.find(&polygon);
    return placed == m_polygons.end() ? nullptr : &placed->second.coordinates;
}

// Needs the options that combine was given, as the ending has to match how the files were encoded.
// Index 7 becomes lm0007.DDS or lm0007.TGA in the current directory. A file that can't be written
// is only reported, and the rest are still saved.
void CombinedLightmaps::saveFiles(const ExportOptions& options) const {
    for (std::size_t i = 0; i < m_files.size(); ++i) {
        char name[32];
        std::snprintf(name, sizeof name, "lm%04d.%s", int(i), options.ddsLightmaps ? "DDS" : "TGA");
        R_MemoryFile file(m_files[i].data(), unsigned(m_files[i].size()), false);
        if (!file.save(name)) printVerbose("Couldn't write %s", name);
    }
}

} // namespace zoneforge
