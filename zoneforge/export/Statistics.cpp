/*
 * Reports how much of the output each part of the level takes, in kilobytes and only when verbose
 * output is on. A section's size is the growth of the body since the last report, so printSection
 * has to be called straight after each section is written. The figures for geometry come from the
 * statistics that the writers fill in.
 */
#include "zoneforge/export/Statistics.h"

#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Verbose.h"

namespace zoneforge {

SizeReport::SizeReport(const LevelExport& level) : m_level(level), m_reported(int(level.body.getSize())) {}

void SizeReport::printSize(const char* label, int bytes) const {
    // Rounds up, so 1 byte shows as 1kb and 1025 bytes as 2kb.
    if (m_level.options.verbose) printVerbose("%-30s %6ikb", label, (bytes + 1023) / 1024);
}

void SizeReport::printSection(const char* label) {
    const int size = int(m_level.body.getSize());
    printSize(label, size - m_reported);
    m_reported = size;
}

void SizeReport::printGeometry() const {
    if (!m_level.options.verbose) return;
    const GeometryStatistics& s = m_level.statistics;
    if (s.renderBytes > 0) {
        printSize("- render geometry", s.renderBytes);
        printVerbose("  (vertices  %6i => %6i => %6i)", s.verticesBefore, s.verticesTesselated,
                     s.verticesWelded);
        printVerbose("  (triangles %6i => %6i)", s.trianglesBefore, s.trianglesTesselated);
        printVerbose("  (total vertices  %6i)", s.vertices);
        printVerbose("  (total triangles %6i)", s.triangles);
    }
    if (s.collisionBytes > 0) {
        printSize("- collision geometry", s.collisionBytes);
        printVerbose("  (vertices  %6i)", s.collisionVertices);
        printVerbose("  (triangles %6i)", s.collisionTriangles);
    }
    if (s.moppBytes > 0) printSize("- bounding volume", s.moppBytes);
    if (s.volumeLightingBytes > 0) printSize("- volume lighting", s.volumeLightingBytes);
}

} // namespace zoneforge
