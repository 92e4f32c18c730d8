#pragma once

#include "bedrock/Timer.h"

#include <cstdint>

// What drivers count, from the start of the program on.
struct P_Statistics {
    P_Statistics() = delete;

    // What the scene asked for.
    static inline std::int64_t m_polygonsInViewVolume = 0;
    static inline std::int64_t m_verticesInViewVolume = 0;
    static inline std::int64_t m_verticesTransformed = 0;
    static inline std::int64_t m_clippedPlanesObject = 0; // camera planes, once for each object
    static void addPolygonsInViewVolume(int count) { m_polygonsInViewVolume += count; }

    // What was drawn.
    static inline std::int64_t m_primitivesRendered = 0; // passes of output primitives
    static inline std::int64_t m_polygonsRendered = 0;
    static inline std::int64_t m_materialChanges = 0;
    static inline std::int64_t m_textureChanges = 0;
    static inline std::int64_t m_stateRequests = 0, m_stateCalls = 0; // the device sees only the calls

    // Device buffers: made, filled and locked.
    static inline int m_vertexBufferAllocations = 0, m_triangleBufferAllocations = 0;
    static inline std::int64_t m_iTotalVertexBufferBytes = 0;
    static inline R_Timer m_vertexBufferLockTimer, m_triangleBufferLockTimer;
    static inline float m_vertexBufferLockTime = 0, m_triangleBufferLockTime = 0; // seconds

    // Those of meshes, and those that output primitives borrow for a frame.
    static inline int m_databaseVertexBufferCount = 0, m_databaseTriangleBufferCount = 0;
    static inline int m_databaseVertexBufferUpdates = 0, m_databaseTriangleBufferUpdates = 0;
    static inline int m_outputVertexBufferCount = 0, m_outputTriangleBufferCount = 0;
    static inline int m_usedOutputVertexBuffers = 0, m_usedOutputTriangleBuffers = 0;
};
