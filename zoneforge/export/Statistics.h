#pragma once

namespace zoneforge {

struct LevelExport;

// Sizes of what a section with geometry wrote.
struct GeometryStatistics {
    int renderBytes = 0, vertices = 0, triangles = 0;
    int verticesBefore = 0, verticesTesselated = 0, verticesWelded = 0;
    int trianglesBefore = 0, trianglesTesselated = 0;
    int collisionBytes = 0, collisionVertices = 0, collisionTriangles = 0;
    int moppBytes = 0, volumeLightingBytes = 0;
};

// Tells what parts of the file take, when asked to.
class SizeReport {
public:
    explicit SizeReport(const LevelExport& level);

    void printSize(const char* label, int bytes) const;
    void printSection(const char* label); // of the body, since the last one
    void printGeometry() const;

private:
    const LevelExport& m_level;
    int m_reported;
};

} // namespace zoneforge
