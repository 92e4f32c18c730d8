#pragma once

#include "bedrock/String.h"

class R_MemoryFile;

// What a trigger reacts to.
class KV_TriggerProperties {
public:
    static constexpr int KAVRO_LVL_ENTITY_TRIGGER_VERSION = 3;

    bool operator==(const KV_TriggerProperties&) const = default;

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const; // without the radius

    bool playerTrigger = false, useTrigger = false, enemyTrigger = false;
    bool bulletTrigger = false, lookAtTrigger = false, visibilityTrigger = false;
    double radius = 0.5;
    R_StringI useAnimation = "Default";
};

// The name of an animation, as the shared game database spells it.
R_StringI KV_readUseAnimation(R_MemoryFile& file);
