/*
 * Joins two neighbouring rooms by an exit that consists of a lower and an upper polygon pair.
 * joinInHalves() replaces the touching walls by their halves and lets link() make each pair an
 * exit with its portals.
 */
#pragma once

#include "kavro/edits/tests/Level.h"

#include <array>

class ExitTest : public LevelTest {
protected:
    // An exit of two halves between rooms that stand side by side along x. Each half has its two sides.
    using Halves = std::array<std::array<KV_Polygon*, 2>, 2>;
    // The touching walls must be polygon 3 of the left room and polygon 2 of the right one, and
    // must reach across y = 2, where they are split. The result is indexed by half, low first, and
    // then by side, left first.
    Halves joinInHalves(KV_LevelEntityMesh* left, KV_LevelEntityMesh* right) {
        Halves halves;
        for (int side = 0; side < 2; ++side) {
            KV_LevelEntityMesh& room = side ? *right : *left;
            KV_Polygon* const wall = &room.m_polygons[side ? 2 : 3];
            std::vector<KV_Polygon*> low, high;
            wall->split({{0, 1, 0}, {0, 2, 0}}, &room, &high, &low, true);
            room.deletePolygon(wall);
            halves[0][side] = low.front();
            halves[1][side] = high.front();
        }
        for (const auto& [one, other] : halves) link(one, other);
        return halves;
    }
    void link(KV_Polygon* one, KV_Polygon* other) {
        one->m_pExitDestination = other;
        other->m_pExitDestination = one;
        for (KV_Polygon* side : {one, other}) {
            side->m_type = KV_Polygon::PT_EXIT;
            if (!side->m_pVirtualNode)
                add<KV_LevelEntityPortal>(side->accessParent(), "Portal")->setPortalPolygon(side);
        }
    }
};
