#pragma once

#include "outside/maths/Plane3.h"
#include "runtime/zonert/LevelReading.h"

class P_Map;

// What reflects. All of it lies in the level's space, and the plane faces whoever looks into it. The room's
// mesh has the same triangles, with their own picture: a game lays over them what a camera behind the plane
// sees.
class X_LevelMirror : public X_LevelRecord<X_LevelMirror> {
public:
    static constexpr unsigned SmallestSize = 63; // of a stored record

    struct Triangle {
        int material;
        M_Vector3 corners[3];
        M_Vector2 textureCoordinates[3];
    };

    const M_Plane3Template<float>& getPlane() const { return m_plane; }
    float getBoundSphereRadius() const { return m_radius; }
    const M_Vector3& getBoundBoxMin() const { return m_boxMin; }
    const M_Vector3& getBoundBoxMax() const { return m_boxMax; }
    bool getFresnel() const { return m_fresnel; }
    const std::vector<Triangle>& getGeometry() const { return m_triangles; }
    int getRoomIndex() const { return m_room; }
    P_Map* getMap(int material) const; // null when it has no texture

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    M_Plane3Template<float> m_plane;
    float m_radius = 0;
    M_Vector3 m_boxMin, m_boxMax;
    bool m_fresnel = false;
    std::vector<Triangle> m_triangles;
    int m_room = -1;
    X_LevelMaterials* m_materials = nullptr;
};
