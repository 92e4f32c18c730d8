#pragma once

#include "curvelib/GraphCurve.h"
#include "outside/maths/Movement.h"
#include "runtime/zonert/LevelMesh.h"

// A way from one place to another.
class X_LevelDynamicMeshAnimation : public X_LevelRecord<X_LevelDynamicMeshAnimation> {
public:
    static constexpr unsigned SmallestSize = 131; // of a stored record

    const char* getName() const { return m_name; }
    float getLength() const { return m_length; } // in seconds
    M_Matrix4x3 getMatrixAt(float time) const;
    // Where X_LevelMessages::readList reads what is sent then.
    int getMessagesToBeSentWhenLeavingFirstFrameID() const { return m_leavingFirst; }
    int getMessagesToBeSentWhenEnteringFirstFrameID() const { return m_enteringFirst; }
    int getMessagesToBeSentWhenEnteringLastFrameID() const { return m_enteringLast; }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    const char* m_name = "";
    float m_length = 0;
    M_Movement m_movement;
    T_GraphCurve m_positionCurve, m_rotationCurve; // the distance travelled, and the part of the turn
    int m_leavingFirst = 0, m_enteringFirst = 0, m_enteringLast = 0;
};

// A thing that moves: a door, a lift, a crate.
class X_LevelDynamicMesh : public X_LevelRecord<X_LevelDynamicMesh> {
public:
    static constexpr unsigned SmallestSize = 57; // of a stored record

    const X_LevelFSM* getFSM() const { return m_fsm; }
    const X_LevelMesh* getLevelMesh() const { return &m_mesh; }
    P_VirtualObject* getMesh() const { return m_mesh.getObject(); }
    // Picture and body both count from here, in the space of the machine's owner: they stand at
    // M_Matrix4x3({}, getMeshMidpoint()) * place. Without it a door looks right, and one runs through it.
    const M_Vector3& getMeshMidpoint() const { return m_mesh.getMidpoint(); }
    X_RigidBody* getRigidBody() const { return m_mesh.getRigidBody(0); }
    int getPhysicalMaterialIndex() const { return m_physicalMaterial; }

    bool dynamicLightmapped() const { return m_dynamicLightmapped; }
    bool pointlightsAffect() const { return m_pointlightsAffect; }
    bool continuousUpdate() const { return m_continuousUpdate; }
    bool bulletCollisions() const { return m_bulletCollisions; }
    bool characterCollisions() const { return m_characterCollisions; }
    bool blockExplosions() const { return m_blockExplosions; }
    bool noDecals() const { return m_noDecals; }
    bool isElevator() const { return m_isElevator; }

    int getAnimationCount() const { return int(m_animations.size()); }
    const X_LevelDynamicMeshAnimation* getAnimation(int index) const { return &m_animations[index]; }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    const X_LevelFSM* m_fsm = nullptr;
    bool m_dynamicLightmapped = false, m_pointlightsAffect = false, m_continuousUpdate = false;
    bool m_bulletCollisions = false, m_characterCollisions = false, m_blockExplosions = false;
    bool m_noDecals = false, m_isElevator = false;
    int m_physicalMaterial = -1;
    X_LevelMesh m_mesh;
    std::vector<X_LevelDynamicMeshAnimation> m_animations;
};
