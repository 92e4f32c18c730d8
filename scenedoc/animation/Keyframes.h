#pragma once

#include "outside/maths/Matrix4x3.h"
#include "scenedoc/animation/AnimationContainer.h"

class KV_LevelEntity;

// A placement of a moving mesh in its parent's space.
class KV_Keyframe {
public:
    const M_Matrix4x3d& getMatrix() const { return m_matrix; }
    void setMatrix(const M_Matrix4x3d& matrix) { m_matrix = matrix; }
    void setMatrix(const KV_LevelEntity* entity); // where it stands now

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    M_Matrix4x3d m_matrix;
};

// Names keep their letter case.
class KV_Keyframes : public KV_AnimationContainer<std::string, KV_Keyframe> {
public:
    std::unique_ptr<KV_Keyframe> allocate() override { return std::make_unique<KV_Keyframe>(); }
};
