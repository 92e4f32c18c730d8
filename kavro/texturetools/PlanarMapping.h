#pragma once

#include "outside/mathgfx/PlanarSpace3.h"

#include <vector>

class KV_ApplyTextureUndo;
class KV_LevelEntityPolygonGroup;
class KV_Material;
class KV_Polygon;
class KV_UVChangeUndo;

// While it is on, a texture runs over all polygons of the selected groups as over one: what is done to one
// polygon is carried over to them. The status line tells.
//
//     mode.gatherPolygroups(polygon); // before it changes
//     ...
//     mode.projectMapping(undo);
class KV_PlanarMappingMode {
public:
    virtual ~KV_PlanarMappingMode() = default;
    static KV_PlanarMappingMode* getCurrent(); // of the main mode, or null

    void setPlanarMapping(bool on);
    bool isPlanarMapping() const { return m_on; }

    // Which polygons follow that one: none while this is off.
    void gatherPolygroups(KV_Polygon* reference);
    // They get its mapping, seen along its direction, but for those that it would meet from the side.
    void projectMapping(KV_UVChangeUndo* undo) const;
    // And its material; with `rescale` in the size of that.
    void applyMaterial(KV_Material* material, KV_ApplyTextureUndo* undo, bool rescale) const;

private:
    bool m_on = false;
    KV_Polygon* m_reference = nullptr;
    std::vector<KV_LevelEntityPolygonGroup*> m_groups;
};

// Gives a polygon a new mapping, and in planar mapping mode the groups too.
void KV_setMapping(KV_Polygon& polygon, const M_PlanarSpace3d& space, KV_UVChangeUndo& undo);
