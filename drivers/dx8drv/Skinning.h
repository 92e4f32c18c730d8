#pragma once

#include "outside/maths/Matrix4x3.h"

#include <vector>

class P_D3DDDVertexBuffer;
class P_SkinMesh;

// Moves the vertices of a mesh with its bones into a locked device buffer, whose vertices have none. At a
// quality of 0 each follows its first bone alone.
void P_skin(const P_SkinMesh& mesh, const std::vector<M_Matrix4x3>& bones, int quality,
            P_D3DDDVertexBuffer& target);
