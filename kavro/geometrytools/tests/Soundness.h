/*
 * Gathers the faults of level meshes as text, one line for a fault. The version for a document
 * walks the tree of entities and joins what the version for a mesh returns. That one goes through
 * the polygons first and then through the children of the mesh, and it does not stop at the first
 * fault, so one polygon can give several lines.
 */
#pragma once

#include "kavro/edits/tests/Level.h"

#include <algorithm>
#include <string>

// What is wrong with a mesh of the level, for people to read; empty when it can be drawn, edited and saved.
inline std::string faultsOf(KV_LevelEntityMesh& mesh) {
    std::string faults;
    // Counts from 0 in the order of m_polygons, so a line names the polygon's place in that list.
    int number = 0;
    for (KV_Polygon& polygon : mesh.m_polygons) {
        const auto fault = [&](const char* what) {
            faults += std::string(mesh.getName()) + ":" + std::to_string(number) + " " + what + "\n";
        };
        if (polygon.getParent() != &mesh) fault("belongs to another mesh");
        if (polygon.m_edges.size() < 3) fault("has no outline");
        if (polygon.m_triangles.empty()) fault("has no triangles");
        if (!polygon.m_vertices.empty()) fault("is still being drawn");
        // In a closed ring the last edge ends at the vertex where the first begins: 4-7, 7-9, 9-4.
        for (const std::vector<KV_Edge*>& ring : polygon.getLassos())
            if (ring.front()->index(0) != ring.back()->index(1)) fault("is open");
        for (const KV_Edge& edge : polygon.m_edges)
            if (std::max(edge.index(0), edge.index(1)) >= int(mesh.m_vertices.size()))
                fault("has an edge without a vertex");
            else if (polygon.getPlane().distance(edge.getLocal(0)) > 0.001)
                fault("is not flat");
        // The cross product of the two texture directions has to point to the side of the normal.
        // Directions x and y with normal z give 1; x and -y give -1, a mirrored texture.
        for (const auto& [id, space] : polygon.m_uvSpaces)
            if (!polygon.isExitPolygon() && (space.basis[0] ^ space.basis[1]).dot(polygon.m_normal) <= 0)
                fault("shows letters as in a mirror");
        if (const KV_Polygon* const farSide = polygon.m_pExitDestination) {
            if (farSide->m_pExitDestination != &polygon) fault("is an exit without a way back");
            if (!polygon.getLevelEntityPortal()) fault("is an exit without a portal");
            for (const KV_Edge& edge : polygon.m_edges) // repairs may add corners within sides
                if (std::ranges::none_of(farSide->m_edges, [&](const KV_Edge& other) {
                        const KV_Mesh& farMesh = *farSide->getParent();
                        // The two meshes may be placed differently, so the corner goes through
                        // world space before it is measured.
                        const M_Vector3d at = farMesh.worldToObject(mesh.worldTransform(edge.getLocal(0)));
                        // On a side of length 4, a corner 1 from one end adds up to 1 + 3 = 4 and
                        // fits; one that lies 1 beside the middle adds up to about 4.47 and does
                        // not.
                        return (at - other.getLocal(0)).length() + (at - other.getLocal(1)).length() <
                               other.dir().length() + 0.002;
                    }))
                    fault("does not fit its far side");
        } else if (polygon.m_type == KV_Polygon::PT_EXIT) {
            fault("leads nowhere");
        }
        if (polygon.m_pVirtualNode && polygon.m_pVirtualNode->getParent() != &mesh)
            fault("has its light or portal elsewhere");
        ++number;
    }
    if (number == 0) faults += std::string(mesh.getName()) + " is empty\n";
    for (KV_LevelEntity* child : mesh.getChildren()) {
        const auto* const light = dynamic_cast<KV_LevelEntityRadiosityLight*>(child);
        const auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(child);
        if ((light && !light->getRadiosityPolygon()) || (portal && !portal->getPortalPolygon()))
            faults += std::string(child->getName()) + " stands for nothing\n";
    }
    return faults;
}

inline std::string faultsOf(MFC_KavroDoc& document) {
    std::string faults;
    document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity)) faults += faultsOf(*mesh);
    });
    return faults;
}
