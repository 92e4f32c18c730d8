#pragma once

#include "bedrock/String.h"
#include "bedrock/Timer.h"
#include "curvelib/Graph.h"
#include "curvelib/GraphEdit.h"
#include "outside/maths/Movement.h"
#include "scenedoc/animation/Keyframes.h"
#include "scenedoc/entities/Reference.h"

// A movement from one keyframe to another, shaped by two curves over its time, 0 to 1. The position curve
// gives the distance travelled, as the game reads it, the rotation curve the share of the turn, 0 to 1. Both
// are kept in sampled form as well.
class KV_MeshAnimation {
public:
    static constexpr int KAVRO_MESH_ANIMATION_VERSION = 1;

    explicit KV_MeshAnimation(const KV_Keyframes* keyframes);

    void reset(); // to an even movement that takes no time
    const std::string& getStartFrame() const { return m_startFrame; }
    const std::string& getEndFrame() const { return m_endFrame; }
    void setStartFrame(const std::string& name); // the matrix stays when no keyframe has the name
    void setEndFrame(const std::string& name);
    void setStartMatrix(const M_Matrix4x3Template<float>& matrix);
    void setEndMatrix(const M_Matrix4x3Template<float>& matrix);
    const M_Matrix4x3Template<float>& getStartMatrix() const { return m_movement.getStart(); }
    const M_Matrix4x3Template<float>& getEndMatrix() const { return m_movement.getEnd(); }
    double getLength() const { return m_length; } // in seconds
    void setLength(double length) { m_length = length; }
    void setKeyFrames(const KV_Keyframes* keyframes) { m_pKeyframes = keyframes; }

    T_GraphEdit* getPositionGraph() { return &m_positionGraph; }
    T_GraphEdit* getRotationGraph() { return &m_rotationGraph; }
    const T_GraphEdit* getPositionGraph() const { return &m_positionGraph; }
    const T_GraphEdit* getRotationGraph() const { return &m_rotationGraph; }
    // Sample the curves anew, after they were edited.
    void updatePositionGraph() { m_positionSamples = m_positionGraph.sample(); }
    void updateRotationGraph() { m_rotationSamples = m_rotationGraph.sample(); }
    void updateAllGraphs(); // after the keyframes: stretches the position curve to their distance

    M_Matrix4x3Template<float> getMatrixAt(float time) const; // in seconds
    R_Timer& accessTimer() { return m_timer; }                // of a playback

    const std::shared_ptr<KV_MeshAnimation*>& getPlace() { return m_place.of(this); } // for references

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    const KV_Keyframe* findKeyframe(const std::string& name) const;

    R_Timer m_timer;
    std::string m_startFrame, m_endFrame;
    M_Movement m_movement;
    T_Graph m_positionSamples, m_rotationSamples;
    T_GraphEdit m_positionGraph, m_rotationGraph;
    const KV_Keyframes* m_pKeyframes;
    double m_length = 0;
    KV_Place<KV_MeshAnimation> m_place;
};

// Names ignore letter case.
class KV_MeshAnimations : public KV_AnimationContainer<R_StringI, KV_MeshAnimation> {
public:
    explicit KV_MeshAnimations(const KV_Keyframes* keyframes) : m_pKeyframes(keyframes) {}

    std::unique_ptr<KV_MeshAnimation> allocate() override {
        return std::make_unique<KV_MeshAnimation>(m_pKeyframes);
    }
    void setKeyframes(const KV_Keyframes* keyframes); // which the animations refer to from now on
    bool keyframeInUse(const std::string& name) const;
    void updateKeyframes(); // takes the keyframes' matrices again

private:
    const KV_Keyframes* m_pKeyframes;
};
