#pragma once

#include "runtime/bodysim/RigidBodyTrigger.h"
#include "runtime/zonert/LevelMesh.h"

#include <string>

// A space that sets its state machine off when something happens there.
class X_LevelTrigger : public X_LevelRecord<X_LevelTrigger> {
public:
    static constexpr unsigned SmallestSize = 22; // of a stored record

    const X_LevelFSM* getFSM() const { return m_fsm; }
    float getRadius() const { return m_radius; }
    bool isPlayerTrigger() const { return m_player; }
    bool isUseTrigger() const { return m_use; }
    bool isEnemyTrigger() const { return m_enemy; }
    bool isBulletTrigger() const { return m_bullet; }
    bool isLookAtTrigger() const { return m_lookAt; }
    bool isVisibilityTrigger() const { return m_visibility; }
    const std::string& getUseAnimationName() const { return m_useAnimation; }
    X_RigidBodyTrigger* getRigidBody() const { return m_body.get(); }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    const X_LevelFSM* m_fsm = nullptr;
    float m_radius = 0;
    bool m_player = false, m_use = false, m_enemy = false, m_bullet = false, m_lookAt = false;
    bool m_visibility = false;
    std::string m_useAnimation;
    std::unique_ptr<X_RigidBodyTrigger, X_RigidBody::Free> m_body;
};
