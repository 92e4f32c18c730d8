#pragma once

#include "lighting/bounceworker/CellSurfaces.h"
#include "lighting/bounceworker/ConvexPolygon.h"
#include "lighting/bounceworker/Random.h"
#include "lighting/bounceworker/ShotLight.h"

#include <span>
#include <vector>

namespace GI {

// The light that a part of a strip sends out. It shines from the whole surface: from a single point, it would
// leave bright spots on what stands close.
class EmittingRegion final : public ShotLight {
public:
    // Cosines of half the angles of a lamp's cone: all light inside the first, none outside the second.
    struct Cone {
        float full = 0, cutoff = 0; // both 0: no cone
    };

    // The energy is what each texel of the rectangle has to send, row by row.
    EmittingRegion(const CellSurfaces& surfaces, const StripSurface& strip, const TexelRect& rect,
                   std::span<const ColorF> energy, const Cone& cone);

    const ColorF& energy() const { return m_energy; }
    // Of a sphere around it.
    const M_Vector3& centre() const { return m_centre; }
    float radius() const { return m_radius; }
    // Spreads the energy over so many shots.
    void divide(int shots);

    // The next shot looks from a new point, and has rays end at others.
    M_Vector3 aim(Random& random);

    void light(const PointBatch& points, ColourBatch& out) const override;
    int rayEnds(const PointBatch& points, RayEnds* out) const override;

private:
    static constexpr int Side = 4; // blocks, at most, each way

    // Texels that are taken as equally bright.
    struct Block {
        ColorF energy;
        float area = 0;
        M_Vector3 centre;
    };
    struct Piece {
        ConvexPolygon polygon;
        std::uint32_t block;
        float area;
    };
    // Between what shines on either side of it; the light is the difference.
    struct Edge {
        M_Vector3 start, end;
        ColorF light;
    };

    bool isEven(std::span<const ColorF> energy) const;
    void cutPieces(const TexelRect& rect, std::uint32_t index, float margin);
    void findCorners();
    void joinEdges();
    M_Vector3 drawPoint(float choice, Random& random) const;

    void addBlocks(const PointBatch& points, ColourBatch& out) const;
    void addPieces(const PointBatch& points, ColourBatch& out) const;
    static void addEdge(const Edge& edge, const PointBatch& points, ColourBatch& out);
    void weighCone(const Block& block, const PointBatch& points, float* weights) const;

    const CellSurfaces& m_surfaces;
    const StripSurface& m_strip;
    const TexelRect m_rect;
    std::vector<float> m_sums; // the energy of the texels up to each one
    Cone m_cone;
    ColorF m_energy;
    std::vector<Block> m_blocks;
    std::vector<Piece> m_pieces;
    std::vector<Edge> m_edges;
    M_Vector3 m_corners[4]; // around all pieces
    M_Vector3 m_centre;
    float m_radius = 0;
    float m_farAway = 0; // from the centre: there, blocks are as good as points
    M_Vector3 m_ends[MaxRays];
};

} // namespace GI
