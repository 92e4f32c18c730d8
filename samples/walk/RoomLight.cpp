/*
 * Lights moving objects by the room they are in instead of by lightmaps. An object first has its
 * lightmapped materials replaced by lit copies, and from then on shineOn gives it the light
 * sampled at its place. The copies are shared by all objects that used the same material and
 * belong to this class, so it has to outlive their use.
 */
#include "RoomLight.h"

#include "outside/enginecore/materials/MaterialHelpers.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "runtime/zonert/Level.h"
#include "runtime/zonert/LevelRoom.h"

#include <algorithm>

void RoomLight::replaceLightmaps(P_VirtualObject& object) {
    for (int i = 0; i < object.getPrimitiveCount(); ++i) {
        P_PrimitiveInstance& instance = *object.getPrimitiveInstance(i);
        const P_Material& lightmapped = *instance.getMaterial();
        if (lightmapped.getTextureCount() < 2) continue; // it shines by itself
        // One copy for each material of the level. Entries of a map stay where they are when
        // others are added, so instances can keep pointers to them.
        const auto [entry, isNew] = m_materials.try_emplace(&lightmapped, lightmapped);
        P_Material& lit = entry->second;
        if (isNew) {
            P_MaterialHelpers::makeTextureTransparent(&lit, P_Material::FILTER_BILINEAR_MIPMAPPED,
                                                      lightmapped.isTranslucent(),
                                                      lightmapped.isAlphaTestEnabled(), true);
            lit.setTexture(0, lightmapped.getTexture(0));
            lit.enableLighting(true);
        }
        instance.setMaterial(&lit);
    }
}

void RoomLight::shineOn(P_VirtualObject& object, const M_Vector3& place) const {
    const int room = findRoom(place);
    // Outside all rooms the object keeps the light it had last.
    if (room < 0) return;
    M_Vector3 ambient, directional, direction;
    m_level.getRoom(room)->getVolumeLighting()->sample(place, ambient, directional, direction);
    // Shares of 0 to 1 become 0 to 255, so 0.2 gives 51.
    const auto colour = [](const M_Vector3& shares) {
        return G_FColor(shares.x * 255, shares.y * 255, shares.z * 255);
    };
    P_VolumeLighting& light = object.accessVolumeLighting();
    light.enabled = true;
    light.ambient = colour(ambient);
    light.lights[0] = {-direction, colour(directional)};
}

// Where a room lies in the bend of another, the boxes of both hold the place. The smaller one is meant.
int RoomLight::findRoom(const M_Vector3& place) const {
    int found = -1;
    // Pairs compare the distance outside first and the volume second. Of two rooms that hold the
    // place, with volumes of 40 and 300, the one with 40 wins; a room that is 0.05 away loses to
    // both. At 0.1 or more a room is refused.
    std::pair best(0.1f, 0.0f); // whoever stands on the floor is in the room, unless another one holds him
    for (int i = 0; i < m_level.getRoomCount(); ++i) {
        const M_Vector3 &low = m_level.getRoom(i)->getBoundingBoxMin(),
                        &high = m_level.getRoom(i)->getBoundingBoxMax();
        // The farthest that the place sticks out along one axis, and 0 inside.
        const float outside = std::max({0.0f, low.x - place.x, low.y - place.y, low.z - place.z,
                                        place.x - high.x, place.y - high.y, place.z - high.z});
        const M_Vector3 size = high - low;
        const std::pair fit(outside, size.x * size.y * size.z);
        if (fit >= best) continue;
        found = i;
        best = fit;
    }
    return found;
}
