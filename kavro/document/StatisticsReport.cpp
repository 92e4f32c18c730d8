/*
 * Turns the counts already held by a KV_LevelStatistics into the text of its report. write() sets
 * the order of the sections, and each helper appends to the same string without changing the
 * counts. For a selection the figures come from the members alone; for the whole level, the number
 * of materials and the character groups are taken from the document instead. The labels, tabs and
 * line ends are part of the format, so the numbers stay in their columns.
 */
#include "kavro/document/LevelStatistics.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/EntityTypes.h"

#include <cmath>
#include <set>

using Count = std::int64_t;

// The label is padded to 30 characters before the tab. A label may begin with a line break to
// leave a blank line above it; the break counts as two of the 30, so the padding ends two columns
// earlier.
static void addCount(CString& text, const char* label, Count count) {
    text.AppendFormat("%-30s\t%lld\r\n", label, static_cast<long long>(count));
}
// Two blanks, 27 characters and one more blank make the same 30 as in addCount(). A longer name is
// not cut but pushes its number to the right.
static void addNamed(CString& text, const char* name, Count count) {
    text.AppendFormat("  %-27s \t%lld\r\n", name, static_cast<long long>(count));
}
// A megabyte is 1024 * 1024 bytes here: 1572864 bytes show as 1.5.
static void addMegabytes(CString& text, const char* label, Count bytes) {
    text.AppendFormat("%-30s\t%.1f\r\n", label, static_cast<double>(bytes) / 1048576);
}

static Count sum(const std::map<std::string, Count>& counts) {
    Count all = 0;
    for (const auto& [name, count] : counts) all += count;
    return all;
}

CString KV_LevelStatistics::write() const {
    CString text = "\r\nStatistics\r\n==========\r\n";
    if (m_selectionOnly)
        text += "Of what is selected alone. Escape in the tree clears the selection.\r\n\r\n";
    writeCounts(text);
    writeCharactersAndItems(text);
    writeTextures(text);
    writeMaterials(text);
    text += "\r\nLightmap size statistics:\r\n";
    writeSizes(text, m_lightmapSizes);
    text += "\r\nTexture size statistics:\r\n";
    writeSizes(text, m_textureSizes);
    return text;
}

void KV_LevelStatistics::writeCounts(CString& text) const {
    // A type that was not met has no entry in m_kinds and counts as 0.
    const auto kind = [this](int type) {
        const auto found = m_kinds.find(type);
        return found == m_kinds.end() ? 0 : found->second;
    };
    const Count prefabs = kind(KV_TYPE_PREFAB);
    Count materials = static_cast<Count>(m_materials.size());
    // m_materials has only the materials in use. For the whole level the total comes from all
    // categories, and the difference is what "Unused" shows below: 120 in the categories and 90 in
    // use leave 30. For a selection the two would be equal, so that line is left out.
    if (!m_selectionOnly) {
        materials = 0;
        for (const KV_MaterialsCategory& category : m_document.getMaterials()->categories())
            materials += category.numMaterials();
    }
    // Weighs the three sums by 0.30, 0.59 and 0.11, the usual weights of red, green and blue in
    // brightness. The fraction is cut off here because "%.0f" would round: 12.7 is shown as 12,
    // not 13.
    const double energy =
        std::trunc(0.11 * static_cast<float>(m_energy[2]) + 0.59 * static_cast<float>(m_energy[1]) +
                   0.30 * static_cast<float>(m_energy[0]));

    addCount(text, "Objects: ", m_staticObjects + m_dynamicObjects + prefabs);
    addCount(text, "  Static: ", m_staticObjects);
    addCount(text, "  Dynamic: ", m_dynamicObjects);
    addCount(text, "  Prefab: ", prefabs);
    addCount(text, "Polygons: ", m_polygons);
    // The first index tells whether the triangles serve collision, the second whether they are
    // rendered. So [1][0] is collision only, and [0][0] is neither.
    addCount(text,
             "Triangles: ", m_triangles[1][1] + m_triangles[1][0] + m_triangles[0][1] + m_triangles[0][0]);
    addCount(text, "  Normal: ", m_triangles[1][1]);
    addCount(text, "  Collision only: ", m_triangles[1][0]);
    addCount(text, "  Render only: ", m_triangles[0][1]);
    addCount(text, "  Dummy: ", m_triangles[0][0]);
    addCount(text, "Mesh vertices: ", m_vertices);
    addCount(text, "D3D vertices total: ", m_corners);
    addCount(text, "  In Dynamic Objects: ", m_dynamicCorners);
    addCount(text, "Non-exporting objects: ", m_excludedObjects);
    addCount(text, "AI Nodes: ", kind(KV_TYPE_AI_NODE));
    addCount(text, "Waypoints: ", kind(KV_TYPE_WAYPOINT));
    addCount(text, "Startpoints: ", kind(KV_TYPE_JUMPPOINT));
    addCount(text, "Triggers: ", kind(KV_TYPE_TRIGGER));
    addCount(text, "Mesh triggers: ", m_meshTriggers);
    addCount(text, "Floating FSMs: ", kind(KV_TYPE_FSM));
    addCount(text, "Flares: ", kind(KV_TYPE_FLARE));
    addCount(text, "Pointlights: ", kind(KV_TYPE_DYN_POINTLIGHT));
    addCount(text, "Radiosity lights: ", kind(KV_TYPE_RADIOSITY_LIGHT));
    text.AppendFormat("%-30s\t%.0f\r\n", "Total energy: ", energy);
    addCount(text, "Materials: ", materials);
    if (!m_selectionOnly) addCount(text, "  Unused: ", materials - static_cast<Count>(m_materials.size()));
    addMegabytes(text, "  Lightmaps (MB): ", m_lightmapBytes);
    addMegabytes(text, "  Textures (MB): ", m_textureBytes);
}

void KV_LevelStatistics::writeCharactersAndItems(CString& text) const {
    // The groups found while counting serve for a selection only; for the level the document's own
    // table replaces them.
    std::map<R_StringI, Count> groups = m_groups;
    if (!m_selectionOnly)
        groups = {m_document.getAICharacterGroups().begin(), m_document.getAICharacterGroups().end()};
    // Adds up the pictures of all sizes, so the total agrees with the size table at the end of the
    // report.
    Count textures = 0;
    for (const auto& [size, pictures] : m_textureSizes) textures += pictures.count;

    addCount(text, "Texture count: ", textures);
    addCount(text, "Character count: ", sum(m_characters));
    addCount(text, "Character type count: ", static_cast<Count>(m_characters.size()));
    addCount(text, "Character groups: ", static_cast<Count>(groups.size()));
    addCount(text, "Items used: ", sum(m_items));

    // The totals from above come again here, this time as headings of the lists by name.
    addCount(text, "\r\nCharacter count: ", sum(m_characters));
    for (const auto& [name, count] : m_characters) addNamed(text, name.c_str(), count);
    addCount(text, "Character groups: ", static_cast<Count>(groups.size()));
    // The empty name stands for characters without a group and is written as NONE.
    for (const auto& [name, count] : groups)
        if (name.empty())
            addCount(text, "  NONE ", count);
        else if (m_selectionOnly)
            text.AppendFormat("  %-27s\t\t%lld\r\n", name.c_str(), static_cast<long long>(count));
        else
            addNamed(text, name.c_str(), count);
    addCount(text, "Items used: ", sum(m_items));
    for (const auto& [name, count] : m_items) addNamed(text, name.c_str(), count);
    addCount(text, "\r\nTexture count: ", textures);
}

void KV_LevelStatistics::writeTextures(CString& text) const {
    // A set, so that a name that occurs twice is warned of once and the names come sorted. These
    // textures are in the full list as well.
    std::set<CString> slowOnes; // which the game would have to convert
    for (const KV_Texture& texture : m_document.getTextures()->list()) {
        if (!isCounted(texture)) continue;
        text += "  " + platform::shownName(texture.name()) + "\r\n";
        if (texture.getSourceFormat() != G_Image::DDS) slowOnes.insert(texture.name());
    }
    if (!slowOnes.empty()) text += "\r\nWarning - document contains non-DDS textures:\r\n";
    for (const CString& name : slowOnes) text += "  " + platform::shownName(name) + "\r\n";
}

void KV_LevelStatistics::writeMaterials(CString& text) const {
    text += "\r\nMaterial usage:\r\n";
    // Goes through the document's categories rather than m_materials, to keep the materials
    // grouped. The category's name is written at its first used material, so a category without
    // one leaves no heading.
    for (const KV_MaterialsCategory& category : m_document.getMaterials()->categories()) {
        bool isNamed = false;
        for (const KV_Material* material : category.accessList()) {
            const auto found = m_materials.find(material);
            if (found == m_materials.end()) continue;
            if (!isNamed) text += "  " + category.name() + "\r\n";
            isNamed = true;
            text.AppendFormat("    %-7lld\t%s\r\n", static_cast<long long>(found->second),
                              platform::shownName(material->name()).c_str());
        }
    }
}

void KV_LevelStatistics::writeSizes(CString& text, const PictureSizes& sizes) {
    // The key holds the height first and the width second, the reverse of the order in the line. A
    // kilobyte is 1024 bytes: 1536 bytes show as 1.5.
    for (const auto& [size, pictures] : sizes)
        text.AppendFormat("width %5d x height %5d%10lld pcs %10.1f kb\r\n", size.second, size.first,
                          static_cast<long long>(pictures.count), static_cast<double>(pictures.bytes) / 1024);
}
