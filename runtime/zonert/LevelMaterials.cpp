/*
 * Turns the picture lists and material records of a level into maps and finished materials. The
 * pictures come first, since readInfos checks each record's indices against them, and only then
 * does makeMaterial fill copies of the templates. Materials hold plain pointers into the map
 * lists, which works because a deque that grows at its end leaves its elements where they are. The
 * static settings are looked at while a level is read, so they have to be set before that.
 */
#include "runtime/zonert/LevelMaterials.h"

#include "outside/enginecore/driver/DriverException.h"
#include "runtime/zonert/MaterialTemplates.h"

#include <string>

P_Material::FILTER_MODE X_LevelMaterials::sm_eMaterialFilterMode = P_Material::FILTER_BILINEAR_MIPMAPPED;
P_Map::BitsPerTexel X_LevelMaterials::sm_eTextureBitsPerTexel = P_Map::BITS_NORMAL;
P_Map::BitsPerTexel X_LevelMaterials::sm_eLightmapBitsPerTexel = P_Map::BITS_NORMAL;
int X_LevelMaterials::sm_iTextureMipmaps = 16;
bool X_LevelMaterials::sm_bDetailTextures = false;
bool X_LevelMaterials::sm_bUseCubeMaps = true;
bool X_LevelMaterials::sm_bPrimitiveVisualization = false;

namespace {

const std::string ReplacementName = "dummy"; // of a reflection that the device cannot have

// The settings go in first and validate comes last. What this throws is caught for reflection and
// gloss maps alone; for other maps it ends the reading of the level.
void load(P_Map& map, P_Map::BitsPerTexel bits, int mipmaps, int usage) {
    map.setBitsPerTexel(bits);
    map.setMipmapCount(mipmaps);
    map.setMapType(P_Map::TYPE_TEXTURE);
    map.setUsage(usage);
    map.validate();
}

G_Image plainImage(const G_Color& color) {
    G_Image image(8, 8);
    for (int i = 0; i < 64; ++i) image.getPixels()[i] = color;
    return image;
}

// Each record of a list: the format, size and name of a picture, whose bytes follow.
template <class Take> void readPictures(X_LevelReading& reading, Take take) {
    // take has to leave the file just behind the picture's bytes, whether it uses them or not, or
    // the next record would be read from the middle of a picture.
    for (int left = reading.readCount(6); left > 0; --left) {
        int format, size;
        reading.file >> format >> size;
        // The test for a negative size has to come first, as the cast would turn it into a huge
        // number. The size is checked here because take may seek by it.
        if (size < 0 || unsigned(size) > reading.file.getRemaining()) reading.refuse();
        const char* const name = reading.readPoolText();
        take(G_Image::Format(format), size, name);
    }
}

// Colours that tell neighbours apart: counts in steps of 59, from the last channel to the first.
G_Color nextVisualizationColor() {
    // Starts at black and adds before it returns: (0, 0, 59), (0, 0, 118), (0, 0, 177), then 236
    // wraps to 44 and carries, which gives (0, 59, 44). The channels are static, so the next level
    // goes on from the last colour.
    static int channels[3];
    for (int i = 2; i >= 0 && (channels[i] += 59) >= 192; --i) channels[i] -= 192;
    return {std::uint8_t(channels[0]), std::uint8_t(channels[1]), std::uint8_t(channels[2])};
}

} // namespace

void X_LevelMaterials::read(X_LevelReading& reading) {
    const X_MaterialTemplates templates =
        buildMaterialTemplates(sm_eMaterialFilterMode, sm_bDetailTextures, sm_bUseCubeMaps);
    R_MemoryFile& file = reading.file;

    // Adds the map to its list before the picture is read, so a map's place in the list is the
    // index by which the records name it.
    const auto readMap = [&](Maps& maps, G_Image::Format format, int size,
                             const std::string& name) -> P_Map& {
        P_Map& map = maps.emplace_back();
        map.construct(format, file, size);
        map.setName(name.c_str());
        return map;
    };
    const auto loadTexture = [](P_Map& map) {
        load(map, sm_eTextureBitsPerTexel, sm_iTextureMipmaps, P_Map::USAGE_TEXTURE);
    };

    readPictures(reading, [&](G_Image::Format format, int size, const std::string& name) {
        loadTexture(readMap(m_textures, format, size, "LDB: " + name));
    });

    bool compressed;
    // One flag holds for all lightmaps, which have neither a format nor a name of their own.
    file >> compressed;
    for (int left = reading.readCount(2); left > 0; --left) {
        int size;
        file >> size;
        P_Map& map = readMap(m_lightmaps, compressed ? G_Image::DDS : G_Image::TGA, size, "");
        load(map, sm_eLightmapBitsPerTexel, 1, P_Map::USAGE_LIGHTMAP);
        // The name holds the size, so it can only be put together once the picture is there.
        map.setName(("LDB Lightmap " + std::to_string(map.getWidth()) + "x" + std::to_string(map.getHeight()))
                        .c_str());
    }

    // Counted even when the pictures are skipped, so that readInfos can check the indices of
    // detail textures whatever the setting is.
    int details = 0;
    readPictures(reading, [&](G_Image::Format format, int size, const std::string& name) {
        ++details;
        if (sm_bDetailTextures)
            loadTexture(readMap(m_detailTextures, format, size, "LDB Detail: " + name));
        else
            file.seek(size, R_MemoryFile::SeekRelative);
    });

    readPictures(reading, [&](G_Image::Format format, int size, const std::string& name) {
        P_Map& map = readMap(m_reflectionTextures, format, size, "LDB Refl.: " + name);
        try {
            loadTexture(map);
        } catch (R_Exception*) { // the device has no such maps
            // The entry is filled again instead of removed, so later reflections keep their
            // indices. Its kind no longer says that it was a cube, so readInfos goes by the
            // replacement's name.
            const G_Image plain(8, 8);
            map.construct(&plain, nullptr);
            map.setKind(P_Map::ORDINARY);
            map.setName(ReplacementName.c_str());
            load(map, P_Map::BITS_MINIMUM, 1, P_Map::USAGE_TEXTURE);
        }
    });

    readPictures(reading, [&](G_Image::Format format, int size, const std::string& name) {
        P_Map& map = readMap(m_glossTextures, format, size, "LDB Gloss: " + name);
        try {
            loadTexture(map);
        } catch (R_Exception*) {
            // The emptied map stays in the list, which keeps the indices of those behind it right.
            map.destruct();
        }
    });

    // The order matters: readInfos may change a record's template, and makeVisualizationMaps
    // replaces its textures, lightmap and template. The materials are made from what both leave
    // behind.
    readInfos(reading, details);
    if (sm_bPrimitiveVisualization) makeVisualizationMaps();
    for (const X_LevelMaterialInfo& info : m_infos)
        m_materials.push_back(makeMaterial(info, templates[info.materialTemplate]));
}

void X_LevelMaterials::readInfos(X_LevelReading& reading, int detailTextures) {
    m_infos.resize(std::size_t(reading.readCount(35)));
    for (X_LevelMaterialInfo& info : m_infos) {
        info.load(reading.file);
        // Refuses the level unless the index lies below the count. The later code uses these
        // indices without another check.
        const auto demand = [&](std::size_t index, std::size_t count) {
            if (index >= count) reading.refuse();
        };
        demand(info.materialTemplate, X_LevelMaterialInfo::MT_COUNT);
        // Demands that the first frame is not behind the last; with the next line this covers
        // every frame between them. The sum is wider than 16 bits, so a last frame of 0xffff does
        // not wrap to 0.
        demand(info.firstTexture, info.lastTexture + 1u);
        demand(info.lastTexture, m_textures.size());
        if (info.lightmap != X_LevelMaterialInfo::None) demand(info.lightmap, m_lightmaps.size());
        if (info.detailTexture != X_LevelMaterialInfo::None)
            demand(info.detailTexture, std::size_t(detailTextures));
        // The gloss and reflection indices count only for templates that show them; in other
        // records they may hold anything.
        if (info.usesGlossTexture()) demand(info.glossTexture, m_glossTextures.size());
        if (!info.usesReflectionTexture()) continue;
        demand(info.reflectionTexture, m_reflectionTextures.size());
        const P_Map& reflection = m_reflectionTextures[info.reflectionTexture];
        const bool isCube = reflection.getKind() == P_Map::CUBE || reflection.getName() == ReplacementName;
        // Moves a flat reflection to the same kind from a cube, 6 places on: 9, with gloss,
        // becomes 15, and 10 becomes 16. Whether gloss is used stays the same, so the check above
        // still holds.
        if (isCube && info.materialTemplate < X_LevelMaterialInfo::MT_CUBE_REFLECTION)
            info.materialTemplate +=
                X_LevelMaterialInfo::MT_CUBE_REFLECTION - X_LevelMaterialInfo::MT_REFLECTION;
    }
}

void X_LevelMaterials::makeVisualizationMaps() {
    const auto add = [&](const G_Color& color, const char* name) {
        const G_Image image = plainImage(color);
        P_Map& map = m_visualizationMaps.emplace_back();
        map.construct(&image, nullptr);
        map.setName(name);
        load(map, sm_eTextureBitsPerTexel, sm_iTextureMipmaps, P_Map::USAGE_TEXTURE);
    };
    // Must be the first one added, as every record gets lightmap 0 below. The material at index 0
    // then has map 1, the next one map 2.
    add({127, 127, 127}, "Primitive visualization lightmap");
    for (X_LevelMaterialInfo& info : m_infos) {
        add(nextVisualizationColor(), "Primitive visualization");
        // First and last are the same, so the material counts as having one frame, and meshes do
        // not list it as animated.
        info.firstTexture = info.lastTexture = static_cast<unsigned short>(m_visualizationMaps.size() - 1);
        info.lightmap = 0;
        info.materialTemplate = X_LevelMaterialInfo::MT_DIFFUSE; // nothing lies over the colour
    }
}

P_Material X_LevelMaterials::makeMaterial(const X_LevelMaterialInfo& info,
                                          const P_Material& materialTemplate) {
    P_Material material = materialTemplate;
    int next = 0;
    // Hands out the texture places in order and drops what goes beyond those the template has. A
    // null lightmap still takes its place, so a reflection behind it stays texture 2, to which
    // X_LevelMesh gives its matrix.
    const auto show = [&](P_Map* map) {
        if (next < material.getTextureCount()) material.setTexture(next++, map);
    };
    const bool visualized = !m_visualizationMaps.empty();
    // The frame that the editor shows, until the game asks for another.
    const int frame = info.firstTexture + info.animationDefaultFrame;
    // With textures 4 to 7, a default frame of 2 shows 6, while 5 would lead to 9 and falls back
    // to 4. This also catches a default frame left over in a record that visualization cut down to
    // one texture.
    const int shown = frame <= info.lastTexture ? frame : info.firstTexture;
    show(&(visualized ? m_visualizationMaps : m_textures)[shown]);
    show(info.lightmap == X_LevelMaterialInfo::None
             ? nullptr
             : &(visualized ? m_visualizationMaps : m_lightmaps)[info.lightmap]);
    if (info.usesReflectionTexture()) show(&m_reflectionTextures[info.reflectionTexture]);
    if (info.usesGlossTexture()) show(&m_glossTextures[info.glossTexture]);
    if (sm_bDetailTextures && info.detailTexture != X_LevelMaterialInfo::None)
        show(&m_detailTextures[info.detailTexture]);

    if (info.twoSided) material.setBackfaceCullingMode(P_Material::CULL_NONE);
    material.setDepthBufferMode(info.writesDepth ? P_Material::DEPTH_TEST_AND_WRITE : P_Material::DEPTH_TEST);
    material.setAlphaReference(info.alphaReference);
    // A stored 40 gives 0.01.
    material.setDetailOffset(float(info.detailOffset) / 4000);
    // With a stored 0 only a material that is not translucent keeps the template's priority; a
    // translucent one gets 6.
    if (info.sortPriority)
        material.setSortPriority(info.sortPriority);
    else if (material.isTranslucent())
        material.setSortPriority(6);
    return material;
}

void X_LevelMaterials::setTextureAnimationFrame(int material, unsigned char frame) {
    // While materials are visualized, firstTexture counts in the visualization maps, so using it
    // on m_textures would show a wrong picture or reach past the end.
    if (!m_visualizationMaps.empty() || frame >= getTextureAnimationFrameCount(material)) return;
    m_materials[material].setTexture(0, &m_textures[m_infos[material].firstTexture + frame]);
}
