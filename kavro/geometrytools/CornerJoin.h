#pragma once

#include <unordered_set>
#include <vector>

class KV_Mesh;
class KV_Polygon;

// Lets the polygons of a mesh that was put together from parts share the vertices where they meet. Welding
// would bring corners onto the grid too, and where walls stand at a fraction of a degree to each other that
// would tear them open.

// Corners that are nearer than this are one.
inline constexpr double KV_SameCorner = 0.000001;

// Corners at one place become one vertex. Gives the new number of each old vertex, or -1 when no polygon uses
// it.
std::vector<int> KV_shareVertices(KV_Mesh& mesh);
// Polygons get the corners of others that lie on their sides, and lose those that all of them pass straight
// but for the vertices that are marked. Gives the polygons that were too thin to stay, which are gone.
std::unordered_set<const KV_Polygon*> KV_joinCorners(KV_Mesh& mesh, std::vector<bool> isCorner);
