#pragma once

#include <vector>

class KV_Edge;
class KV_Mesh;
class KV_Polygon;

// The polygons of a mesh by their place in it, and for each the others with an edge that may run along one of
// its own. All bounding boxes are built anew.
class KV_Neighbourhood {
public:
    explicit KV_Neighbourhood(KV_Mesh& mesh);

    // Whether some edge of another polygon runs along this one.
    bool hasPartner(const KV_Edge& edge, int polygon) const;
    // KV_Polygon::createSharedEdgeList for all of them.
    void createSharedEdgeLists() const;

    std::vector<KV_Polygon*> polygons;
    std::vector<std::vector<int>> near;
};
