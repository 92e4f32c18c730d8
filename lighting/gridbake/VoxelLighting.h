#pragma once

#include "lighting/gridbake/GridOutput.h"
#include "lighting/gridbake/InnerProduct.h"
#include "lighting/gridbake/Scene.h"

namespace gridbake {

// Measures the light that arrives at a place: it looks around there, into the room and through its openings
// into the next ones.
class VoxelLighting {
public:
    static constexpr int CellsAtOnce = 10;

    explicit VoxelLighting(const Scene& scene) : m_scene(scene), m_product(PictureSize, CellsAtOnce) {}

    void restore() { m_product.createTargets(); }
    void release() { m_product.releaseTargets(); }

    // At up to CellsAtOnce places in one room. Between beginScene and endScene.
    std::vector<LightingData> computeVoxelLighting(const Room& room, const std::vector<M_Vector3>& positions);

private:
    static constexpr int PictureSize = 256;

    void drawSurroundings(const Room& room, const M_Vector3& eye, const M_Matrix3& face) const;

    const Scene& m_scene;
    InnerProduct m_product;
};

} // namespace gridbake
