/*
 * Loads, saves and samples a timed movement between two matrices. A time becomes a fraction of the
 * length, each graph turns that fraction into its own progress, and the movement yields the matrix
 * for the two.
 */
#include "runtime/zonestore/DynamicMeshAnimation.h"

void X_LevelDBDynamicMeshAnimation::loadBase(R_MemoryFile& file) {
    M_Matrix4x3 start, end;
    file >> m_length >> start >> end;
    m_movement = {start, end};
    for (X_LevelDBMessageNames* const messages : {&m_leavingFirst, &m_enteringFirst, &m_enteringLast}) {
        file >> *messages;
        removeObjectKinds(*messages);
    }
    file >> m_positionGraph >> m_rotationGraph;
}

void X_LevelDBDynamicMeshAnimation::saveBase(R_MemoryFile& file) const {
    file << m_length << m_movement.getStart() << m_movement.getEnd() << m_leavingFirst << m_enteringFirst
         << m_enteringLast << m_positionGraph << m_rotationGraph;
}

// Graphs may have up to three layers, or none: the first one counts.
static float sample(const T_Graph& graph, float t) {
    // Zeroed, so a graph without layers samples as 0.
    float layers[T_Graph::MaximumLayers] = {};
    graph.sampleLayers(layers, t);
    return layers[0];
}

M_Matrix4x3 X_LevelDBDynamicMeshAnimation::getMatrixAt(float time) const {
    // The two early returns also keep a length of 0 from being divided by: time 0 gives the start,
    // anything later the end.
    if (time <= 0) return m_movement.getStart();
    if (time >= m_length) return m_movement.getEnd();
    // With a length of 4, time 1 samples both graphs at 0.25.
    const float at = time / m_length;
    return m_movement.at(sample(m_positionGraph, at), sample(m_rotationGraph, at));
}
