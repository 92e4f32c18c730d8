#pragma once

#include "runtime/zonert/LevelFormat.h"
#include "runtime/zonert/LevelReading.h"

#include <array>

// How a room lights things that move in it: samples of light on grids. Without any the light is an even grey.
//
// A game hands it to P_VirtualObject::accessVolumeLighting() of what moves, or of each mesh of getSkin():
// colours times 255, and the direction turned round, since lights there say where they shine. Materials show
// it when their lighting is enabled. Those of a level show lightmaps instead, so a dynamic mesh without
// dynamicLightmapped() needs others, such as P_MaterialHelpers::makeTexture() builds.
class X_LevelVolumeLighting : public X_LevelRecord<X_LevelVolumeLighting> {
public:
    // The light that comes from all sides, and one from a direction, which points to it. Colours go to 1.
    void sample(const M_Vector3& position, M_Vector3& ambient, M_Vector3& directional,
                M_Vector3& direction) const;
    // The mean of five places within the radius, at one height.
    void sampleFiltered(const M_Vector3& position, float radius, M_Vector3& ambient, M_Vector3& directional,
                        M_Vector3& direction) const;

private:
    friend X_LevelRecord;

    using Cell = X_LevelLightCell;
    struct Grid {
        M_Vector3 min, max;
        std::array<int, 3> size; // each at least 1
        std::vector<Cell> cells; // along x, then y, then z
    };
    struct Light {
        M_Vector3 ambient, directional, direction;
    };

    void read(X_LevelReading& reading);
    const Grid& selectGrid(const M_Vector3& position) const;
    Light sample(const M_Vector3& position) const;

    std::vector<Grid> m_grids;
};
