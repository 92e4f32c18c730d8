#pragma once

#include "outside/enginecore/materials/Material.h"
#include "outside/maths/Vector3.h"

#include <map>

class P_VirtualObject;
class X_Level;

// What moves without lightmaps gets the light that was measured in the air of its room.
class RoomLight {
public:
    explicit RoomLight(const X_Level& level) : m_level(level) {}

    void replaceLightmaps(P_VirtualObject& object); // which are black where the game is to light a mesh
    void shineOn(P_VirtualObject& object, const M_Vector3& place) const;

private:
    int findRoom(const M_Vector3& place) const; // -1 outside

    const X_Level& m_level;
    std::map<const P_Material*, P_Material> m_materials; // by those of the level
};
