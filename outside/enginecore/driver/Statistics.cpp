/*
 * Gives the counters of P_Statistics their storage, one set for all that link to it. The plain
 * numbers have no initialisers because static storage starts at zero, before any constructor runs;
 * the timers are set up by their own default constructor.
 */
#include "outside/enginecore/driver/Statistics.h"

std::int64_t P_Statistics::m_polygonsInViewVolume;
std::int64_t P_Statistics::m_verticesInViewVolume;
std::int64_t P_Statistics::m_verticesTransformed;
std::int64_t P_Statistics::m_clippedPlanesObject;
std::int64_t P_Statistics::m_primitivesRendered;
std::int64_t P_Statistics::m_polygonsRendered;
std::int64_t P_Statistics::m_materialChanges;
std::int64_t P_Statistics::m_textureChanges;
std::int64_t P_Statistics::m_stateRequests, P_Statistics::m_stateCalls;
int P_Statistics::m_vertexBufferAllocations, P_Statistics::m_triangleBufferAllocations;
// In 64 bits, since a sum of bytes can pass the 2 GB at which an int ends.
std::int64_t P_Statistics::m_iTotalVertexBufferBytes;
R_Timer P_Statistics::m_vertexBufferLockTimer, P_Statistics::m_triangleBufferLockTimer;
float P_Statistics::m_vertexBufferLockTime, P_Statistics::m_triangleBufferLockTime;
int P_Statistics::m_databaseVertexBufferCount, P_Statistics::m_databaseTriangleBufferCount;
int P_Statistics::m_databaseVertexBufferUpdates, P_Statistics::m_databaseTriangleBufferUpdates;
int P_Statistics::m_outputVertexBufferCount, P_Statistics::m_outputTriangleBufferCount;
int P_Statistics::m_usedOutputVertexBuffers, P_Statistics::m_usedOutputTriangleBuffers;
