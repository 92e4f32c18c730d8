/*
 * Builds the list of materials that the exported meshes use, and writes it with its textures and
 * lightmaps. A polygon or triangle is turned into a key, and each new key adds one entry whose
 * texture numbers point into four lists without repeats. The lightmaps must have been combined
 * before collect(), since the keys hold their indices. Whoever needs a material's number later
 * builds the same key again and looks it up, so the key functions must give the same answer during
 * collecting and afterwards.
 */
#include "zoneforge/lighting/MaterialTable.h"

#include "outside/commonstore/Records.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Verbose.h"

#include <algorithm>

namespace zoneforge {
namespace {

using Info = X_LevelMaterialInfo;

bool isDrawn(const KV_Material* material) {
    return material && material->getX_SharedDBSurfaceMaterial()->drawPolygons();
}

// Only with more than one frame does the owner enter the key. Two moving objects with the same
// three-frame material get two entries, while with a still picture they share one if the lightmap
// is the same.
MaterialKey keyOf(const KV_Material* material, int lightmap, const KV_LevelEntity* owner) {
    const bool isAnimated = material->getDiffuseTextures().size() > 1;
    return {material, lightmap, isAnimated ? findDynamicMeshAncestor(owner) : nullptr};
}

// Of a number that the editor or the database allows to be larger.
unsigned char toByte(std::int64_t value) {
    // Clamped before the cast, which would otherwise wrap: 300 becomes 255 and not 44.
    return static_cast<unsigned char>(std::clamp<std::int64_t>(value, 0, 255));
}

// Reflection is asked first, so an additive or alpha-blended material that has one is built on
// MT_DIFFUSE and loses its blending. The sums need the enum to keep its reflection values at the
// same distance from each of the three base kinds.
unsigned short findTemplate(const KV_Material& material) {
    const DiffuseBlendType blend = material.getBlendType();
    const int alphaTest =
        material.doesEdgeBlend() ? Info::MT_DIFFUSE_ALPHATESTWITHBLEND : Info::MT_DIFFUSE_ALPHATEST;
    const int kind = blend == BLEND_ALPHA_TEST ? alphaTest : Info::MT_DIFFUSE;
    if (material.usesReflection() && material.hasReflectionTexture()) {
        const bool masked = material.usesGloss() && material.hasGlossTexture();
        return static_cast<unsigned short>(kind + (masked ? Info::MT_REFLECTION_GLOSS : Info::MT_REFLECTION));
    }
    if (blend == BLEND_ADD) return Info::MT_ADDITIVE;
    if (blend == BLEND_ALPHA) return Info::MT_ALPHABLEND;
    return static_cast<unsigned short>(kind);
}

} // namespace

MaterialKey materialKeyOf(const LevelExport& level, const KV_Polygon& polygon) {
    const KV_Material* const material = level.objects.getPolygonMaterial(polygon);
    // The empty key stands for nothing to draw, and add() passes over it.
    if (!isDrawn(material)) return {};
    const bool isLit = findTemplate(*material) != Info::MT_ADDITIVE; // with a reflection it is solid
    return keyOf(material, isLit ? level.lightmaps.indexOf(polygon) : CombinedLightmaps::None,
                 polygon.getParent());
}

MaterialKey materialKeyOf(const LevelExport& level, const KV_LevelEntityTriMesh& mesh,
                          const KV_TMTriangle& triangle) {
    if (!isDrawn(triangle.getMaterial())) return {};
    // The lookup throws for a mesh whose lightmap has not been registered.
    return keyOf(triangle.getMaterial(), level.lightmaps.indexOf(mesh), &mesh);
}

MaterialKey mirrorKeyOf(const KV_Material& material) { return {&material, CombinedLightmaps::None, nullptr}; }

// --- collecting

void MaterialTable::collect(LevelExport& level) {
    level.objects.visit([&](const KV_LevelEntity* entity) {
        // Counts only what has no material at all. Polygons whose material is not to be drawn are
        // skipped without a warning.
        int leftOut = 0; // exits need no material
        if (const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity))
            for (const KV_Polygon& polygon : mesh->m_polygons) {
                add(level, materialKeyOf(level, polygon));
                const KV_Material* const material = polygon.getMaterial();
                leftOut += !material && polygon.m_type != KV_Polygon::PT_EXIT;
                const X_SharedDBSurfaceMaterial* const surface =
                    material ? material->getX_SharedDBSurfaceMaterial() : nullptr;
                // A mirror gets a second entry without a lightmap, made from the polygon's own
                // material and not from the one that level.objects returns. It is added even when
                // the polygon itself is not drawn.
                if (surface && surface->isMirror()) add(level, mirrorKeyOf(*material));
            }
        if (const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity))
            for (const KV_TMTriangle& triangle : mesh->getTriangles()) {
                add(level, materialKeyOf(level, *mesh, triangle));
                leftOut += !triangle.getMaterial();
            }
        if (leftOut)
            level.errors.warnings.push_back(
                getEntityPath(entity) +
                ": polygons without a material are left out: " + std::to_string(leftOut));
    });
}

// Several frames stand one after the other, so the list is searched for the whole run of them.
unsigned short MaterialTable::indexOf(Textures& list, const Textures& wanted) {
    // In a list A, B, C the run B, C is found at 1. The run C, D is not there and is appended
    // whole at 3, so C then stands in the list twice.
    auto found = std::search(list.begin(), list.end(), wanted.begin(), wanted.end());
    // The insertion may move the list, so the iterator is taken anew from its result.
    if (found == list.end()) found = list.insert(list.end(), wanted.begin(), wanted.end());
    return static_cast<unsigned short>(found - list.begin());
}

void MaterialTable::add(LevelExport& level, const MaterialKey& key) {
    // The number is given before the entry exists. It is right because each key that gets past
    // this line appends exactly one entry below; a return in between would shift all later
    // numbers.
    if (!key.material || !m_indices.try_emplace(key, int(m_infos.size())).second) return;
    const KV_Material& material = *key.material;
    const X_SharedDBSurfaceMaterial& surface = *material.getX_SharedDBSurfaceMaterial();
    Info info;
    info.detailTexture = info.reflectionTexture = info.glossTexture = Info::None;

    Textures frames(material.getDiffuseTextures().begin(), material.getDiffuseTextures().end());
    // A null frame keeps the run from being empty, which lastTexture relies on; writeTextures()
    // puts the placeholder in its place.
    if (frames.empty()) {
        frames.push_back(nullptr);
        const std::string text = "Material [" + std::string(material.getParent()->name()) + "]/" +
                                 std::string(material.name()) +
                                 " has no picture; the level shows a placeholder.";
        std::vector<std::string>& warnings = level.errors.warnings; // it may lie in several lightmaps
        if (std::ranges::find(warnings, text) == warnings.end()) warnings.push_back(text);
    }
    info.firstTexture = indexOf(m_textures, frames);
    // Both ends belong to the run: two frames from 3 on give 3 and 4, a single one gives the same
    // number twice.
    info.lastTexture = static_cast<unsigned short>(info.firstTexture + frames.size() - 1);
    info.animationFPS = toByte(material.getFramerate());
    info.animationDefaultFrame = toByte(material.getVisibleFrame());
    // None is 0xffff and just fits, so it survives the cast.
    info.lightmap = static_cast<unsigned short>(key.lightmap);

    info.materialTemplate = findTemplate(material);
    // Unused kinds keep the None set above, and their textures do not enter the lists.
    if (info.usesReflectionTexture())
        info.reflectionTexture = indexOf(m_reflectionTextures, Textures{material.getReflectionTexture()});
    if (info.usesGlossTexture())
        info.glossTexture = indexOf(m_glossTextures, Textures{material.getGlossTexture()});
    if (usesDetailTexture(material)) {
        // The message does not end the export: MT_DETAIL replaces whichever template
        // findTemplate() chose.
        if (info.materialTemplate != Info::MT_DIFFUSE)
            printVerbose("Error: Detail texture not supported with material [%s]/%s",
                         material.getParent()->name().GetString(), material.name().GetString());
        info.detailTexture = indexOf(m_detailTextures, Textures{material.getDetailTexture()});
        info.materialTemplate = Info::MT_DETAIL;
    }

    info.alphaReference = static_cast<unsigned char>(material.getAlphaTestValue());
    info.sortPriority = toByte(surface.getSortPriority());
    info.detailOffset = toByte(surface.getDetailOffset());
    info.writesDepth = surface.writesZBuffer();
    info.twoSided = material.isDoubleSided();
    m_infos.push_back(info);
}

// --- writing

static void writeTextures(LevelExport& level, const std::vector<const KV_Texture*>& textures) {
    // Encoded once, at the first call, and used for every missing picture after that.
    static const G_Image::Buffer placeholder = KV_Texture::getPlaceholder().saveBuffer(G_Image::TGA);
    R_MemoryFile& body = level.body;
    body << int(textures.size());
    for (const KV_Texture* texture : textures) {
        const bool isMissing = !texture || texture->isPlaceholder();
        const char* const name = texture ? texture->name().GetString() : "";
        // Null entries are not reported here, as add() has already warned of their material.
        if (texture && isMissing)
            level.errors.warnings.push_back("There is no picture '" + platform::shownName(name) +
                                            "'; the level shows a placeholder.");
        const int size = isMissing ? int(placeholder.size()) : texture->getSourceSize();
        body << int(isMissing ? G_Image::TGA : texture->getSourceFormat()) << size
             << level.pool.writeString(name);
        body.write(isMissing ? placeholder.data() : texture->getSource(), unsigned(size));
    }
}

// The order of the sections is part of the file format. Each one begins with its count, except
// that the lightmaps put their encoding first.
void MaterialTable::write(LevelExport& level) {
    SizeReport report(level);
    const auto tell = [&](const char* what, std::size_t count) {
        report.printSection((std::string(what) + " (" + std::to_string(count) + ")").c_str());
    };
    R_MemoryFile& body = level.body;
    writeTextures(level, m_textures);
    tell("Textures", m_textures.size());

    const std::vector<std::vector<std::uint8_t>>& lightmaps = level.lightmaps.getFiles();
    // One flag serves all lightmaps, since they share one encoding.
    body << level.options.ddsLightmaps << int(lightmaps.size());
    for (const std::vector<std::uint8_t>& file : lightmaps) {
        body << int(file.size());
        body.write(file.data(), unsigned(file.size()));
    }
    if (level.options.saveLightmaps) level.lightmaps.saveFiles(level.options);
    tell("Lightmaps", lightmaps.size());

    writeTextures(level, m_detailTextures);
    tell("Detail textures", m_detailTextures.size());
    writeTextures(level, m_reflectionTextures);
    tell("Reflection textures", m_reflectionTextures.size());
    writeTextures(level, m_glossTextures);
    tell("Gloss textures", m_glossTextures.size());

    body << int(m_infos.size());
    // In the order of their numbers, which is how indexOf() counts them.
    for (const Info& info : m_infos) info.save(body);
    tell("Materials", m_infos.size());
}

} // namespace zoneforge
