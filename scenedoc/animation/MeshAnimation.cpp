/*
 * Computes where a mesh stands at a given time from two end matrices and two curves. The editable
 * graphs are the source, while getMatrixAt reads their sampled copies, so an edit shows after
 * resampling. The end matrices are float copies of the keyframes' placements, looked up by name.
 * KV_MeshAnimations passes a new keyframe set or changed placements on to its animations.
 */
#include "scenedoc/animation/MeshAnimation.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"

#include <algorithm>

namespace {

constexpr std::uint32_t Red = 0x0000FF;

void keepNoDefaults(T_GraphEdit*) {}

// A straight line from 0 to 1. The range of 1 gives updateAllGraphs a reach other than zero to
// scale from.
void makeEven(T_GraphEdit& graph) {
    graph.clearNodes();
    const float range[] = {0, 1};
    graph.setValueRange(range);
    graph.addNode(0, 0, 0, 0);
    graph.addNode(1, 1, 0, 0);
}

// The buffer has room for the maximum number of layers, though just the first is used.
float valueAt(const T_Graph& graph, float t) {
    float values[T_Graph::MaximumLayers] = {};
    graph.sampleLayers(values, t);
    return values[0];
}

} // namespace

KV_MeshAnimation::KV_MeshAnimation(const KV_Keyframes* keyframes)
    : m_positionGraph("Position", 1, 0, 0, keepNoDefaults, Red, 0, 0),
      m_rotationGraph("Rotation", 1, 0, 0, keepNoDefaults, Red, 0, 0), m_pKeyframes(keyframes) {
    reset();
}

// Frame names and end matrices stay, so the fresh position curve is stretched to the distance
// already set.
void KV_MeshAnimation::reset() {
    m_length = 0;
    makeEven(m_positionGraph);
    makeEven(m_rotationGraph);
    updateAllGraphs();
}

const KV_Keyframe* KV_MeshAnimation::findKeyframe(const std::string& name) const {
    return m_pKeyframes ? m_pKeyframes->find(name) : nullptr;
}

void KV_MeshAnimation::setStartFrame(const std::string& name) {
    m_startFrame = name;
    if (const KV_Keyframe* keyframe = findKeyframe(name))
        setStartMatrix(M_Matrix4x3Template<float>(keyframe->getMatrix()));
}

void KV_MeshAnimation::setEndFrame(const std::string& name) {
    m_endFrame = name;
    if (const KV_Keyframe* keyframe = findKeyframe(name))
        setEndMatrix(M_Matrix4x3Template<float>(keyframe->getMatrix()));
}

// Leaves the position curve at its old distance until updateAllGraphs runs.
void KV_MeshAnimation::setStartMatrix(const M_Matrix4x3Template<float>& matrix) {
    m_movement = {matrix, m_movement.getEnd()};
}

void KV_MeshAnimation::setEndMatrix(const M_Matrix4x3Template<float>& matrix) {
    m_movement = {m_movement.getStart(), matrix};
}

void KV_MeshAnimation::updateAllGraphs() {
    float& reach = m_positionGraph.valueRange[1];
    const float distance = m_movement.getDistance();
    // A distance of zero leaves the curve alone: scaling by it would flatten the shape for good
    // and leave a reach that cannot be divided by.
    if (distance > 0 && reach > 0 && distance != reach) {
        // With a reach of 2 and a distance of 5, a node at 1 moves to 2.5 and the reach becomes 5.
        for (T_GraphEditNode& node : m_positionGraph.nodes)
            node.values[0] = node.values[0] / reach * distance;
        reach = distance;
    }
    updatePositionGraph();
    updateRotationGraph();
}

M_Matrix4x3Template<float> KV_MeshAnimation::getMatrixAt(float time) const {
    // Written as a negation so that NaN also gives the start. With the next test it keeps a length
    // of zero out of the division; at a length of 4, time 1 gives t = 0.25.
    if (!(time > 0)) return m_movement.getStart();
    if (time >= m_length) return m_movement.getEnd();
    const float t = static_cast<float>(time / m_length);
    return m_movement.at(valueAt(m_positionSamples, t), valueAt(m_rotationSamples, t));
}

void KV_MeshAnimation::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.peekChunk();
    R_MemoryFile& data = chunk.isValid() ? chunk : file;
    KV_noteVersion(chunk, KAVRO_MESH_ANIMATION_VERSION);
    file.skipChunk();
    if (!chunk.isValid()) {
        // The older form begins with an animation as it was played: its time, its ends and three curves.
        float time;
        M_Matrix4x3Template<float> ends[2];
        T_Graph curve;
        // These values are read to get past them; the three curves overwrite each other.
        data >> time >> ends[0] >> ends[1] >> curve >> curve >> curve;
    }
    M_Matrix4x3 start, end;
    // Same order as in save. The names are stored without a lookup; loadAnimations calls
    // updateKeyframes later to fetch the matrices.
    data >> start >> end >> m_positionSamples >> m_rotationSamples >> m_length >> m_startFrame >> m_endFrame;
    m_movement = {start, end};
    m_positionGraph.loadFromMemoryFile(data);
    m_rotationGraph.loadFromMemoryFile(data);
}

void KV_MeshAnimation::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_MESH_ANIMATION_VERSION);
    file << m_movement.getStart() << m_movement.getEnd() << m_positionSamples << m_rotationSamples << m_length
         << m_startFrame << m_endFrame;
    m_positionGraph.saveToMemoryFile(file);
    m_rotationGraph.saveToMemoryFile(file);
    file.closeChunk();
}

void KV_MeshAnimations::setKeyframes(const KV_Keyframes* keyframes) {
    // Kept for animations that allocate makes later; the loop serves those already here. Matrices
    // are not fetched again.
    m_pKeyframes = keyframes;
    for (const auto& [name, animation] : *this) animation->setKeyFrames(keyframes);
}

bool KV_MeshAnimations::keyframeInUse(const std::string& name) const {
    return std::any_of(begin(), end(), [&](const auto& entry) {
        // Compares keyframe names with their letter case, although animation names ignore it.
        return entry.second->getStartFrame() == name || entry.second->getEndFrame() == name;
    });
}

void KV_MeshAnimations::updateKeyframes() {
    for (const auto& [name, animation] : *this) {
        // Setting the same name again fetches its matrix. Both ends come before updateAllGraphs,
        // so the curve is stretched once, to the final distance.
        animation->setStartFrame(animation->getStartFrame());
        animation->setEndFrame(animation->getEndFrame());
        animation->updateAllGraphs();
    }
}
