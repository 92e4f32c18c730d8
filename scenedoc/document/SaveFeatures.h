/*
 * Keeps the feature masks in one array, where the index that a getter uses is also the place of
 * its mask in the file.
 */
#pragma once

#include <array>

class R_MemoryFile;

// What the records of each kind hold beyond their versions: one mask of features a kind.
class KV_SaveFeatures {
public:
    unsigned getLevelSaveFeat() const { return m_features[0]; }
    unsigned getMeshSaveFeat() const { return m_features[1]; }
    unsigned getPrefabSaveFeat() const { return m_features[2]; }
    unsigned getFsmSaveFeat() const { return m_features[3]; }
    unsigned getTriggerSaveFeat() const { return m_features[4]; }
    unsigned getWaypointSaveFeat() const { return m_features[5]; }
    unsigned getJumppointSaveFeat() const { return m_features[6]; }
    unsigned getEnemySaveFeat() const { return m_features[7]; }
    unsigned getDynLightSaveFeat() const { return m_features[8]; }
    unsigned getPolyGroupSaveFeat() const { return m_features[9]; }
    unsigned getRadiosityLightSaveFeat() const { return m_features[10]; }
    unsigned getPortalSaveFeat() const { return m_features[11]; }

    // Reads one value for each element, without a chunk or version, so the file must stand at the
    // first mask.
    void loadFeatures(R_MemoryFile& file);
    void saveFeatures(R_MemoryFile& file) const;

private:
    // Zero until loaded. Changing the size or order changes the file layout.
    std::array<unsigned, 12> m_features{};
};
