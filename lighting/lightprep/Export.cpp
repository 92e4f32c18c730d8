/*
 * Builds the scene for the lighting calculation from a loaded level and writes it to a stream. The
 * level is indexed first, then textures and portals are added, and the cells come last because
 * their triangles and portal lists refer to the ids handed out before. Large pictures are shrunk
 * on the way, and positions and normals are turned from an entity's own space into that of the
 * world.
 */
#include "lighting/lightprep/Export.h"

#include "gi/stream/BinStream.h"
#include "gi/stream/Console.h"
#include "scenedoc/entities/LevelEntityMesh.h"

#include <algorithm>

namespace {

constexpr int LargestTexture = 64; // the calculation wants colours, not details

// Red, green, blue and alpha. Only compressed pictures are taken to be see-through.
GI::Image8 toPixels(const G_Image& picture) {
    // The unpacked copy is no longer compressed, so the call to itself goes one level deep.
    if (picture.isDdsFormat()) {
        const G_Image plain(picture, true);
        GI::Image8 image = toPixels(plain);
        // The inner call has set alpha to 255 throughout; the real values are put back here.
        for (std::size_t i = 0; i < image.pixelCount(); ++i) image.pixels()[i].c3 = plain.getPixels()[i].a;
        return image;
    }
    GI::Image8 image(picture.getWidth(), picture.getHeight());
    for (std::size_t i = 0; i < image.pixelCount(); ++i) {
        const G_Color& color = picture.getPixels()[i];
        image.pixels()[i] = {color.r, color.g, color.b, 255};
    }
    return image;
}

// Keeps every second column or row, mixed with its neighbours.
GI::Image8 halve(const GI::Image8& image, bool columns) {
    // An odd last column or row is lost to the division: 75 becomes 37.
    GI::Image8 half(columns ? image.width() / 2 : image.width(),
                    columns ? image.height() : image.height() / 2);
    for (int y = 0; y < half.height(); ++y) {
        for (int x = 0; x < half.width(); ++x) {
            // Clamping repeats the edge: for x = 0 the columns 0, 0 and 1 are mixed, for x = 1 the
            // columns 1, 2 and 3.
            const auto neighbour = [&](int step) -> const GI::Color8& {
                return columns ? image.pixel(std::clamp(2 * x + step, 0, image.width() - 1), y)
                               : image.pixel(x, std::clamp(2 * y + step, 0, image.height() - 1));
            };
            const GI::Color8 &a = neighbour(-1), &b = neighbour(0), &c = neighbour(1);
            // The weights add up to 4, so 255 three times gives 255 again and the result fits a
            // byte.
            const auto mix = [](int a, int b, int c) { return std::uint8_t((a + 2 * b + c) / 4); };
            half.pixel(x, y) = {mix(a.c0, b.c0, c.c0), mix(a.c1, b.c1, c.c1), mix(a.c2, b.c2, c.c2),
                                mix(a.c3, b.c3, c.c3)};
        }
    }
    return half;
}

M_Vector3 toWorld(const M_Vector3d& local, const M_Matrix4x3d& placement) {
    // The product is formed in double precision and rounded once, at the end.
    return M_Vector3(local * placement);
}

} // namespace

bool CV_Export::exportScene(GI::BinStream& out) {
    const KV_DocumentPreferences& preferences = *m_document.getPreferences();
    m_scene.viewportSize = preferences.getViewportSize();
    m_scene.maxEnergyPerShoot = preferences.getBNCMaxEnergyPerShoot();
    m_scene.minShootEnergy = preferences.getBNCStopAtEnergy();
    m_scene.ignorePortals = preferences.getBNCIgnorePortals();
    GI::consolePrintf("Quality: VP %dx%d, MEPS %.1f, stop at %.1f, %s\n", int(m_scene.viewportSize),
                      int(m_scene.viewportSize), double(m_scene.maxEnergyPerShoot),
                      double(m_scene.minShootEnergy),
                      m_scene.ignorePortals ? "NO PORTAL XMIT" : "Normal portals");

    m_index.index(m_document);
    exportTextures();
    exportPortals();
    // A room that belongs to the cell of another gets none of its own. Its meshes are found
    // through cellOf when that other room is exported.
    for (const Room room : m_index.getRooms())
        if (m_index.cellOf(room) == room && isLit(room)) exportCell(m_scene.addCell(), room);
    out << m_scene;
    return !m_scene.cells.empty();
}

void CV_Export::exportTextures() {
    for (const KV_Texture& texture : m_document.getTextures()->list()) {
        // A picture 300 wide goes through 150 and 75 to 37. Width and height shrink independently,
        // so 256 by 32 ends as 64 by 32.
        GI::Image8 image = toPixels(*texture.getImage());
        while (image.width() > LargestTexture) image = halve(image, true);
        while (image.height() > LargestTexture) image = halve(image, false);
        GI::Texture& exported = m_scene.addTexture();
        exported.format = GI::Texture::Format8;
        exported.fileName = texture.name().GetString();
        exported.images8[0] = std::move(image);
        // Triangles find their texture by this name, and the lookup throws for one that isn't
        // here. Of two textures with the same name the first keeps its entry.
        m_textureIdByName.emplace(exported.fileName, exported.id);
    }
}

void CV_Export::exportPortals() {
    for (KV_Polygon* const exit : m_index.getExits()) {
        const KV_Polygon* const opposite = exit->m_pExitDestination;
        // Both sides in one cell means that the exit divides nothing, so it needs no portal.
        const Room near = m_index.cellOf(exit->getParent()), far = m_index.cellOf(opposite->getParent());
        // Light needs a way back, too.
        if (CV_isIgnored(*exit) || opposite->m_pExitDestination != exit || near == far || !isLit(near) ||
            !isLit(far))
            continue;
        GI::Portal& portal = m_scene.addPortal();
        m_portalIds.emplace(exit, portal.id);
        const M_Matrix4x3d placement = CV_litPlacement(exit->getParent());
        // A direction takes the rotation alone; the offset of the placement would bend it.
        portal.normal = M_Vector3(exit->m_normal * placement.rotation);
        for (const KV_Edge& edge : exit->m_edges)
            portal.vertices.push_back(toWorld(edge.getLocal(0), placement));
        exit->triangulize(false);
        for (const KV_Triangle& triangle : exit->m_triangles)
            for (int corner = 0; corner < 3; ++corner)
                portal.triangulation.push_back(toWorld(triangle.getVertexLocal(corner), placement));
    }
    // Partners are linked in a second pass, since the opposite exit may not have had an id in the
    // first. If the opposite was passed over, the destination keeps its initial value.
    for (const auto& [exit, id] : m_portalIds) {
        const auto opposite = m_portalIds.find(exit->m_pExitDestination);
        if (opposite != m_portalIds.end()) m_scene.portals[id].destinationID = opposite->second;
    }
}

bool CV_Export::isLit(Room room) const {
    // The null check comes first because the cell of an exit's parent is passed in as it is.
    return room && m_document.getSelection()->isInSelection(room) &&
           !room->getGeneralProperties().excludedFromLighting;
}
