#pragma once

#include "platform/max/Math.h"
#include "platform/services/PlainTypes.h"

#include <array>
#include <map>
#include <vector>

namespace max {

struct Face {
    std::array<DWORD, 3> v{}; // counter-clockwise, seen from the front
    DWORD smGroup = 0;        // a bit for each smoothing group
    WORD matID = 0;

    WORD getMatID() const { return matID; }
};

struct TVFace {
    std::array<DWORD, 3> t{};
};

// Triangles. Texture coordinates have vertices and faces of their own, the colours too, which also carry a
// second set of texture coordinates.
class Mesh {
public:
    std::vector<Point3> verts;
    std::vector<Point3> normals; // as an artist has set them, one for each vertex, or none; zero is not set
    std::vector<Face> faces;
    std::vector<Point3> tVerts;
    std::vector<TVFace> tvFace; // one for each face, or none
    std::vector<Point3> vertCol;
    std::vector<TVFace> vcFace;

    // A value of the user's own for each vertex, in up to ten channels and more.
    bool vDataSupport(int channel) const { return m_vertexData.count(channel) != 0; }
    void setVDataSupport(int channel, bool support = true);
    float* vertexFloat(int channel) { return m_vertexData.at(channel).data(); }

    void RemoveDegenerateFaces(); // two corners in one vertex
    void RemoveIllegalFaces();    // a corner in a vertex that is not there
    void DeleteIsoVerts();        // vertices without a face; the others are numbered anew

private:
    template <class Condition> void removeFaces(Condition&& isBad);

    std::map<int, std::vector<float>> m_vertexData;
};

} // namespace max
