#pragma once

// The switches that every entity has.
struct KV_GeneralEntityProperties {
    bool visible = true;
    bool excludedFromGame = false;
    bool excludedFromLighting = false;
    bool exportRegroupingEnabled = false;
    bool gameplayCritical = true;

    bool operator==(const KV_GeneralEntityProperties&) const = default;
};
