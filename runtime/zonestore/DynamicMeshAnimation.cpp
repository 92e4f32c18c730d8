#include "runtime/zonestore/DynamicMeshAnimation.h"

void X_LevelDBDynamicMeshAnimation::loadBase(R_MemoryFile& file) {
    file >> m_length >> m_start >> m_end;
    for (X_LevelDBMessageNames* const messages : {&m_leavingFirst, &m_enteringFirst, &m_enteringLast}) {
        file >> *messages;
        removeObjectKinds(*messages);
    }
    file >> m_positionGraph >> m_rotationGraph;
    calculatePath();
}

void X_LevelDBDynamicMeshAnimation::saveBase(R_MemoryFile& file) const {
    file << m_length << m_start << m_end << m_leavingFirst << m_enteringFirst << m_enteringLast
         << m_positionGraph << m_rotationGraph;
}

void X_LevelDBDynamicMeshAnimation::setStartMatrix(const M_Matrix4x3& matrix) {
    m_start = matrix;
    calculatePath();
}
void X_LevelDBDynamicMeshAnimation::setEndMatrix(const M_Matrix4x3& matrix) {
    m_end = matrix;
    calculatePath();
}

void X_LevelDBDynamicMeshAnimation::calculatePath() {
    m_startRotation = M_Quaternion(m_start.rotation);
    m_endRotation = M_Quaternion(m_end.rotation);
    if (m_startRotation.dot(m_endRotation) < 0) m_endRotation = -m_endRotation; // the shorter way
    const float length = (m_end.translation - m_start.translation).length();
    m_inversePathLength = length > 0 ? 1 / length : 0;
}

// Graphs may have up to three layers, or none: the first one counts.
static float sample(const T_Graph& graph, float t) {
    float layers[T_Graph::MaximumLayers] = {};
    graph.sampleLayers(layers, t);
    return layers[0];
}

M_Matrix4x3 X_LevelDBDynamicMeshAnimation::getMatrixAt(float time) const {
    if (time <= 0) return m_start;
    if (time >= m_length) return m_end;
    const float at = time / m_length;
    const float travelled = sample(m_positionGraph, at) * m_inversePathLength;
    const float turned = sample(m_rotationGraph, at);
    return {M_Quaternion::slerp(m_startRotation, m_endRotation, turned).toMatrix(),
            m_start.translation + (m_end.translation - m_start.translation) * travelled};
}
