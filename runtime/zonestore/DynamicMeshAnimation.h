/*
 * Defines a movement from a start to an end matrix over a length of time, with the messages that
 * go with its first and last frames. Travel and turn have a graph each, so the two needn't keep
 * step. The class stores the message names and sends nothing itself.
 */
#pragma once

#include "curvelib/Graph.h"
#include "outside/maths/Movement.h"
#include "runtime/zonestore/ArrayContainer.h"
#include "runtime/zonestore/MessageNames.h"

// A way from one place to another.
class X_LevelDBDynamicMeshAnimation : public X_LevelDBObjectBase {
public:
    static constexpr unsigned SmallestSize = 117;

    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    float getLength() const { return m_length; }
    void setLength(float length) { m_length = length; }
    const M_Matrix4x3& getStartMatrix() const { return m_movement.getStart(); }
    // M_Movement is made from both ends at once, so changing one passes the other back in.
    void setStartMatrix(const M_Matrix4x3& matrix) { m_movement = {matrix, m_movement.getEnd()}; }
    const M_Matrix4x3& getEndMatrix() const { return m_movement.getEnd(); }
    void setEndMatrix(const M_Matrix4x3& matrix) { m_movement = {m_movement.getStart(), matrix}; }
    M_Matrix4x3 getMatrixAt(float time) const;

    const X_LevelDBMessageNames& getMessagesToBeSentWhenLeavingFirstFrame() const { return m_leavingFirst; }
    const X_LevelDBMessageNames& getMessagesToBeSentWhenEnteringFirstFrame() const { return m_enteringFirst; }
    const X_LevelDBMessageNames& getMessagesToBeSentWhenEnteringLastFrame() const { return m_enteringLast; }

private:
    float m_length = 0;
    M_Movement m_movement;
    X_LevelDBMessageNames m_leavingFirst, m_enteringFirst, m_enteringLast;
    T_Graph m_positionGraph, m_rotationGraph; // the distance travelled, and the part of the turn
};

// Two levels deep: an array whose elements are containers of animations by name.
class X_LevelDBDynamicMeshAnimationContainer
    : public X_LevelDBArrayContainer<X_LevelDBNamedObjectContainer<X_LevelDBDynamicMeshAnimation>> {};
