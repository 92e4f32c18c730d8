/*
 * Writes one mesh as text: a title, the counts, then all vertices and all faces. The groups, one
 * for each material, are merged into a single list, so numbers run on across them and both loops
 * must go through the groups in the same order.
 */
#include "zoneforge/geometry/AscDump.h"

#include "bedrock/MemoryFile.h"

#include <cstdio>

namespace zoneforge {

// A line has to fit in 256 characters, since snprintf returns the full length even if it had to
// cut.
template <class... Values> static void print(R_MemoryFile& file, const char* format, Values... values) {
    char line[256];
    file.write(line, unsigned(std::snprintf(line, sizeof line, format, values...)));
}

void writeAscDump(R_MemoryFile& file, const std::string& name, const RenderGroups& groups) {
    std::size_t vertices = 0, triangles = 0;
    for (const auto& [material, group] : groups) {
        vertices += group.vertices.size();
        triangles += group.triangles.size();
    }
    // Built as a string because a name may be longer than the buffer of print.
    const std::string title = "Named object: \"" + name + "\"\r\n";
    file.write(title.data(), unsigned(title.size()));
    print(file, "Tri-mesh, Vertices: %i     Faces: %i\r\nVertex list:\r\n", int(vertices), int(triangles));
    int number = 0;
    for (const auto& [material, group] : groups)
        for (const RenderVertex& vertex : group.vertices) {
            const M_Vector3& place = vertex.levelPosition;
            print(file, "Vertex %i:  X:%.4f     Y:%.4f     Z:%.4f\r\n", number++, place.x, place.z, place.y);
        }
    print(file, "Face list:\r\n");
    number = 0;
    int first = 0;
    for (const auto& [material, group] : groups) {
        // Swapping y and z mirrors the mesh, so the corners are listed backwards to keep the
        // faces' front. After a group of 4 vertices, triangle 0, 1, 2 becomes A:6 B:5 C:4.
        for (const auto& [a, b, c] : group.triangles)
            print(file, "Face %i:    A:%i B:%i C:%i\r\n", number++, first + c, first + b, first + a);
        first += int(group.vertices.size());
    }
    print(file, "\r\n");
}

} // namespace zoneforge
