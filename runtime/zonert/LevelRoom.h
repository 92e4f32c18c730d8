#pragma once

#include "runtime/zonert/LevelMesh.h"
#include "runtime/zonert/LevelVolumeLighting.h"

#include <string>

class X_LevelRoom : public X_LevelRecord<X_LevelRoom> {
public:
    static constexpr unsigned SmallestSize = 95; // of a stored record

    const std::string& getName() const { return m_name; }
    const M_Matrix4x3& getMatrix() const { return m_matrix; } // to the world
    // In the level's space, not in the room's.
    const M_Vector3& getBoundingBoxMin() const { return m_boundingBoxMin; }
    const M_Vector3& getBoundingBoxMax() const { return m_boundingBoxMax; }
    P_VirtualObject* getMesh() const { return m_mesh.getObject(); }
    int getRigidBodyCount() const { return m_mesh.getRigidBodyCount(); }
    X_RigidBody* getRigidBody(int index) const { return m_mesh.getRigidBody(index); }
    const char* getSoundEnvironmentName() const { return m_soundEnvironment; } // empty for none
    const X_LevelVolumeLighting* getVolumeLighting() const { return &m_volumeLighting; }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    std::string m_name;
    M_Matrix4x3 m_matrix;
    M_Vector3 m_boundingBoxMin, m_boundingBoxMax;
    X_LevelMesh m_mesh;
    const char* m_soundEnvironment = "";
    X_LevelVolumeLighting m_volumeLighting;
};
