#pragma once

#include <vector>

class P_Material;
class P_VirtualObject;

// Triangles of one priority that show what lies behind them. They are drawn last of it, the farthest first,
// whatever object they belong to.
//
// Where large meshes lie within each other almost every triangle would be a draw of its own. So each of them
// is cut into slices by its distance, and the triangles of a slice stay together.
class P_SortBuffer {
public:
    static constexpr int LARGE_MESH = 200; // in triangles; smaller ones are not cut
    static constexpr int SLICES = 16;

    // The object that the following entries belong to.
    void setObject(P_VirtualObject* object) { m_object = object; }
    // The key grows with the distance from the eye.
    void addEntry(int key, P_Material* /*material*/, int instance, unsigned triangle) {
        m_entries.push_back({key, instance, triangle, m_object});
    }
    void clear() { m_entries.clear(); }

    // Draws the triangles, as many of an instance at once as lie next to each other in order, and empties the
    // buffer.
    void render();

private:
    struct Entry {
        int key, instance;
        unsigned triangle;
        P_VirtualObject* object;
    };

    P_VirtualObject* m_object = nullptr;
    std::vector<Entry> m_entries;
    std::vector<unsigned> m_triangles; // of one draw
};
