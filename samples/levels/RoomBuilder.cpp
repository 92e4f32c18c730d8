/*
 * Builds rooms as shells of polygons, joins them, and puts boxes and lamps in them. addRoom()
 * makes six inward faces and cuts the doorways into them; connect() fills a cut with a pair of
 * exits that point at each other, so a doorway given to addRoom() needs that call to close the
 * room. addBox() turns the same faces outwards, and addLamp() hangs such a box, then has lightUp()
 * paint the room with all lamps noted in m_lamps. Faces take level places as they are, so a room
 * keeps its origin until it is complete.
 */
#include "samples/levels/RoomBuilder.h"

#include "samples/levels/Pictures.h"
#include "scenedoc/animation/MeshAnimation.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Ring = std::vector<Vector>;

const Vector LampSize(0.8, 0.1, 0.8);

KV_Material* addMaterial(KV_Document& document, const char* category, const char* name, const char* file,
                         const G_Image& picture) {
    KV_Texture* texture = document.accessTextures()->addNew();
    texture->setName(file);
    texture->setSourceFormat(G_Image::DDS);
    texture->setSource(saveAsDds(picture));
    KV_Material* material = document.accessMaterials()->addCategory(category)->add();
    material->editName() = name;
    material->setDiffuseTextures(std::vector<KV_Texture*>{texture});
    return material;
}

// The faces of a box, which look inwards: floor, ceiling, then left, right, front and back.
std::array<Ring, 6> boxAround(const Vector& a, const Vector& b) {
    // The cross product of a face's first two edges points inwards: for the floor, z then x gives
    // up. This needs a below b on each axis. Callers count on the order of the faces: addRoom()
    // takes 0 for the floor and 2 to 5 for the walls, addLamp() the first for the underside.
    return {{{{a.x, a.y, a.z}, {a.x, a.y, b.z}, {b.x, a.y, b.z}, {b.x, a.y, a.z}},
             {{a.x, b.y, a.z}, {b.x, b.y, a.z}, {b.x, b.y, b.z}, {a.x, b.y, b.z}},
             {{a.x, a.y, a.z}, {a.x, b.y, a.z}, {a.x, b.y, b.z}, {a.x, a.y, b.z}},
             {{b.x, a.y, a.z}, {b.x, a.y, b.z}, {b.x, b.y, b.z}, {b.x, b.y, a.z}},
             {{a.x, a.y, a.z}, {b.x, a.y, a.z}, {b.x, b.y, a.z}, {a.x, b.y, a.z}},
             {{a.x, a.y, b.z}, {a.x, b.y, b.z}, {b.x, b.y, b.z}, {b.x, a.y, b.z}}}};
}

// Inserts points, given from left to right, into the edge that runs along the doorway's threshold, if the
// ring has one.
void cutIn(Ring& ring, const Doorway& doorway, Ring points) {
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const Vector &from = ring[i], &to = ring[(i + 1) % ring.size()];
        const Vector before = doorway.threshold - from, behind = to - doorway.threshold;
        // The edge's line must pass through the threshold, and the threshold must lie strictly
        // between its ends. The second test also drops an upright edge that rises from the floor,
        // which passes the first: there the product is negative.
        if ((before ^ doorway.right) != Vector() || before.dot(behind) <= 0) continue;
        // Take a room from (0, 0, 0) to (6, 3, 6) with a doorway at (3, 0, 0) and right = x. The
        // front wall's edge runs along right and takes the points as given, from 2 to 4; the
        // floor's runs from 6 to 0 and takes 4, then 2.
        if (before.dot(doorway.right) < 0) std::reverse(points.begin(), points.end());
        ring.insert(ring.begin() + static_cast<std::ptrdiff_t>(i) + 1, points.begin(), points.end());
        return;
    }
}

} // namespace

Vector Doorway::corner(double side, double height) const {
    return threshold + right * (side * HalfWidth) + Vector(0, height, 0);
}

// The materials are declared before m_document and so are made before it is set, which is why they
// use the parameter.
RoomBuilder::RoomBuilder(KV_Document& document)
    : bricks(addMaterial(document, "Default", "Bricks", "textures\\bricks.dds", paintBricks())),
      plaster(addMaterial(document, "Default", "Plaster", "textures\\plaster.dds", paintPlaster())),
      tiles(addMaterial(document, "Concrete", "Tiles", "textures\\tiles.dds", paintTiles())),
      planks(addMaterial(document, "Wood", "Planks", "textures\\planks.dds", paintPlanks())),
      lamp(addMaterial(document, "Glass", "Lamp", "textures\\lamp.dds", paintLamp())), m_document(document) {}

KV_LevelEntityMesh* RoomBuilder::addMesh(KV_LevelEntity& parent, const char* name) {
    auto* mesh = parent.addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, name);
    mesh->accessGeneralProperties()->gameplayCritical = true; // the player walks and shoots here
    return mesh;
}

KV_LevelEntityMesh* RoomBuilder::addRoom(const char* name, const Vector& from, const Vector& to,
                                         const std::vector<Doorway>& doorways) {
    KV_LevelEntityMesh* room = addMesh(*m_document.accessLevel(), name);
    std::array<Ring, 6> faces = boxAround(from, to);
    for (const Doorway& doorway : doorways) {
        // The opening lies in the wall's lower edge, which the floor shares.
        const Ring opening = {doorway.corner(-1, 0), doorway.corner(-1, Doorway::Height),
                              doorway.corner(1, Doorway::Height), doorway.corner(1, 0)};
        // The floor gets the two lower corners as well, so that its edges match those of the wall
        // and the exit.
        cutIn(faces[0], doorway, {opening.front(), opening.back()});
        for (std::size_t wall = 2; wall < faces.size(); ++wall) cutIn(faces[wall], doorway, opening);
    }
    KV_Material* const materials[] = {tiles, plaster, bricks, bricks, bricks, bricks};
    for (std::size_t i = 0; i < faces.size(); ++i) room->addFace(faces[i], materials[i]);
    room->m_meshProperties.soundEnvironment = "Hall";
    return room;
}

void RoomBuilder::connect(KV_LevelEntityMesh& behind, KV_LevelEntityMesh& ahead, const Doorway& doorway) {
    connect(behind, ahead,
            Ring{doorway.corner(-1, 0), doorway.corner(1, 0), doorway.corner(1, Doorway::Height),
                 doorway.corner(-1, Doorway::Height)});
}

void RoomBuilder::connect(KV_LevelEntityMesh& behind, KV_LevelEntityMesh& ahead, const Ring& opening) {
    // Both must exist before either can point at the other.
    KV_Polygon *here = addExit(behind, opening, true), *there = addExit(ahead, opening, false);
    here->m_pExitDestination = there;
    there->m_pExitDestination = here;
}

KV_Polygon* RoomBuilder::addExit(KV_LevelEntityMesh& room, const Ring& opening, bool behind) {
    // The first edge must be the lower one, from left to right. With right = x and the second edge
    // upwards, through = z, out of the room behind, and right ^ through points down. Both sides
    // get this same frame; only the flag tells them apart.
    const Vector right = (opening[1] - opening[0]).normalizeSafe(),
                 through = (right ^ (opening[2] - opening[1])).normalizeSafe();
    KV_Polygon* exit = room.addPolygon();
    exit->createExitPolygon(opening, behind, false,
                            {Matrix(right, right ^ through, through), (opening[0] + opening[1]) / 2.0});
    exit->m_type = KV_Polygon::PT_EXIT;
    const CString name = room.getNextExitName().c_str();
    room.addNew<KV_LevelEntityPortal>(KV_TYPE_PORTAL, name)->setPortalPolygon(exit);
    return exit;
}

KV_LevelEntityMesh* RoomBuilder::addBox(KV_LevelEntity& parent, const char* name, const Vector& from,
                                        const Vector& to, KV_Material* material) {
    KV_LevelEntityMesh* box = addMesh(parent, name);
    for (Ring& face : boxAround(from, to)) {
        // Reversed corners turn a face outwards; the order of the faces stays.
        std::reverse(face.begin(), face.end());
        box->addFace(face, material);
    }
    box->m_bFlipped = true; // its faces look out of it
    box->relocateCenter(KV_Mesh::SnapStep);
    return box;
}

KV_LevelEntityMesh* RoomBuilder::addLamp(KV_LevelEntityMesh& room, const Vector& onCeiling) {
    // At (3, 3, 3) the housing spans (2.6, 2.9, 2.6) to (3.4, 3, 3.4), its top against the
    // ceiling.
    const Vector corner = onCeiling - Vector(LampSize.x / 2, LampSize.y, LampSize.z / 2);
    KV_LevelEntityMesh* box = addBox(room, "Lamp", corner, corner + LampSize, lamp);
    auto* light = box->addNew<KV_LevelEntityRadiosityLight>(KV_TYPE_RADIOSITY_LIGHT, "Light");
    light->setRadiosityPolygon(&box->m_polygons.front()); // its underside
    light->setIntensity(40);                              // the game shows 127 as the texture's own colour
    // Light starts at the underside, 0.1 below the ceiling. The room is painted anew from the
    // whole list, or the earlier lamps would be lost.
    m_lamps[&room].push_back(onCeiling - Vector(0, LampSize.y, 0));
    lightUp(room, m_lamps[&room]);
    return box;
}

void RoomBuilder::letMove(KV_LevelEntityMesh& mesh, const char* keyframe, const M_Matrix4x3d& place,
                          const char* there, const char* back) {
    mesh.makeDynamic(true);
    const std::string start = mesh.getDefaultKeyframe(), end = keyframe;
    // The keyframe is taken where the mesh stands, so the mesh goes there first and returns to the
    // start afterwards.
    mesh.setPosition(place.translation);
    mesh.setRotation(place.rotation);
    mesh.addKeyframe(keyframe);
    mesh.gotoKeyframe(start);
    for (const auto& [name, from, to] : {std::tuple{there, start, end}, {back, end, start}}) {
        std::unique_ptr<KV_MeshAnimation> animation = mesh.accessAnimations()->allocate();
        animation->setStartFrame(from);
        animation->setEndFrame(to);
        animation->setLength(1.5);
        animation->updateAllGraphs();
        mesh.accessAnimations()->insert(name, std::move(animation));
    }
}

// A texel on each side, as the lighting programs leave it: the game shows nothing of the outermost ones.
static void addBorder(M_PlanarSpace3d& space, int& width, int& height) {
    // Texels keep their size: from 8 to 10 of them, the basis grows by 1.25. The corner comes
    // first, while space and width still have their old values.
    const Vector corner = space.unproject({-1.0 / width, -1.0 / height});
    space.basis[0] *= (width + 2.0) / width;
    space.basis[1] *= (height + 2.0) / height;
    space = M_PlanarSpace3d(space.basis, corner);
    width += 2;
    height += 2;
}

void RoomBuilder::lightUp(KV_LevelEntityMesh& mesh, const std::vector<Vector>& lamps) {
    KV_LightmapPool& pool = *m_document.accessLightmapPool();
    for (KV_Polygon& wall : mesh.m_polygons) {
        if (wall.m_type == KV_Polygon::PT_EXIT) continue;
        int width, height;
        M_PlanarSpace3d space;
        KV_LightmapMapping& mapping = wall.m_lightmapMapping;
        mapping.setResolution(lightmapResolution);
        KV_LightmapMapping::determineLightmapSize(&wall, lightmapResolution, width, height, space);
        addBorder(space, width, height);

        pool.dereferenceLightmap(mapping.getLightmapID()); // of the lamps before
        KV_Lightmap* lightmap = pool.allocateNew(pool.getNextFreeID());
        lightmap->create(width, height);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const Vector place = space.unproject({(x + 0.5) / width, (y + 0.5) / height});
                // The base that even a face turned away from all lamps gets.
                double sum = 70;
                for (const Vector& lamp : lamps) {
                    // Polygons are in the mesh's own space, lamps in the level's.
                    const Vector toLamp = mesh.worldToObject(lamp) - place;
                    // The two products over the fourth power of the distance make two cosines over
                    // its square. Straight under a lamp 2.9 up, the floor gets 500 / 8.41, about
                    // 59, and 129 with the base. A lamp behind the face adds nothing.
                    const double squared = toLamp.lengthSquared();
                    // Lamps lie flat: they shine down, and hardly to the side.
                    sum += 500 * std::max(0.0, toLamp.dot(wall.m_normal)) * std::abs(toLamp.y) / squared /
                           squared;
                }
                const auto light = static_cast<float>(sum);
                lightmap->setPixel(x, y, {light, light * 0.95f, light * 0.85f});
            }
        mapping.setLightmapping(space);
        mapping.setValidLightmapID(lightmap->getID());
        pool.referenceLightmap(lightmap->getID());
    }
}
