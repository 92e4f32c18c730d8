#pragma once

#include "bedrock/Timer.h"

#include <cstdint>

// What drivers count, from the start of the program on. The figures lie in this library, where drivers and
// programs find the same ones.
struct P_Statistics {
    P_Statistics() = delete;

    // What the scene asked for.
    static std::int64_t m_polygonsInViewVolume;
    static std::int64_t m_verticesInViewVolume;
    static std::int64_t m_verticesTransformed;
    static std::int64_t m_clippedPlanesObject; // camera planes, once for each object
    static void addPolygonsInViewVolume(int count) { m_polygonsInViewVolume += count; }

    // What was drawn.
    static std::int64_t m_primitivesRendered; // passes of output primitives
    static std::int64_t m_polygonsRendered;
    static std::int64_t m_materialChanges;
    static std::int64_t m_textureChanges;
    static std::int64_t m_stateRequests, m_stateCalls; // the device sees only the calls

    // Device buffers: made, filled and locked.
    static int m_vertexBufferAllocations, m_triangleBufferAllocations;
    static std::int64_t m_iTotalVertexBufferBytes;
    static R_Timer m_vertexBufferLockTimer, m_triangleBufferLockTimer;
    static float m_vertexBufferLockTime, m_triangleBufferLockTime; // seconds

    // Those of meshes, and those that output primitives borrow for a frame.
    static int m_databaseVertexBufferCount, m_databaseTriangleBufferCount;
    static int m_databaseVertexBufferUpdates, m_databaseTriangleBufferUpdates;
    static int m_outputVertexBufferCount, m_outputTriangleBufferCount;
    static int m_usedOutputVertexBuffers, m_usedOutputTriangleBuffers;
};
