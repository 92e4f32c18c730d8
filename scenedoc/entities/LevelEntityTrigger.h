/*
 * Extends the sphere entity with switches for what may set the trigger off. The switches are plain
 * data that other code reads, while the radius is shared with the sphere and has to change through
 * setRadius or setTriggerProperties. Copying is split in two: construction gives default
 * properties, and assignment brings over the real ones.
 */
#pragma once

#include "scenedoc/entities/TriggerProperties.h"
#include "scenedoc/entities/UISphereEntity.h"

// A sphere that starts its state machine when something enters it or acts on it.
class KV_LevelEntityTrigger : public KV_UISphereEntity {
public:
    KV_LevelEntityTrigger();
    KV_LevelEntityTrigger(
        const KV_LevelEntityTrigger& other); // with default properties; assignment copies them
    // A clone needs this assignment after construction to receive the switches and radius of its
    // original.
    KV_LevelEntityTrigger& operator=(const KV_LevelEntityTrigger& other) = default;

    const KV_TriggerProperties& getTriggerProperties() const { return m_properties; }
    void setTriggerProperties(const KV_TriggerProperties& properties);
    bool isPlayerTrigger() const { return m_properties.playerTrigger; }
    // Like the other switch setters, this writes the property alone; neither the sphere nor the
    // state machine is touched.
    void setPlayerTrigger(bool trigger) { m_properties.playerTrigger = trigger; }
    bool isUseTrigger() const { return m_properties.useTrigger; }
    void setUseTrigger(bool trigger) { m_properties.useTrigger = trigger; }
    bool isEnemyTrigger() const { return m_properties.enemyTrigger; }
    void setEnemyTrigger(bool trigger) { m_properties.enemyTrigger = trigger; }
    bool isBulletTrigger() const { return m_properties.bulletTrigger; }
    void setBulletTrigger(bool trigger) { m_properties.bulletTrigger = trigger; }
    bool isLookAtTrigger() const { return m_properties.lookAtTrigger; }
    void setLookAtTrigger(bool trigger) { m_properties.lookAtTrigger = trigger; }
    bool isVisibilityTrigger() const { return m_properties.visibilityTrigger; }
    void setVisibilityTrigger(bool trigger) { m_properties.visibilityTrigger = trigger; }

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    void createFSM() override;
    // Overrides the sphere's setter so that a resize through a base pointer also reaches the
    // properties.
    void setRadius(double radius) override;
    bool onCanAdd(int typeId) const override { return KV_isPlaceable(typeId); }
    G_Color getColor() const override { return {32, 64, 64}; }

private:
    KV_TriggerProperties m_properties; // its radius is always the sphere's
};
