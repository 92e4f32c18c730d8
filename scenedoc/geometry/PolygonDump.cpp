/*
 * Writes one polygon to the verbose log as text, from its plane and texture axes down to its edges
 * and groups. The local edges are printed in any case, the world ones only once there is a world
 * normal to measure against.
 */
#include "bedrock/System.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <cstdint>
#include <iterator>

void KV_Polygon::dump() const {
    using Vector = M_Vector3d;
    constexpr const char* Exact = "%.9lf";
    // The position in this table is the numeric value of m_type, so the order must match the PT_
    // constants.
    static constexpr const char* Types[] = {"PT_SOLID", "PT_ADD",   "PT_MUL",   "PT_ALPHAMAP",
                                            "PT_EXIT",  "PT_PHONG", "PT_ENVMAP"};

    Sys->verbose("POLYGON: %d vertices, parent %s, index %d\n", m_numVertices,
                 m_pParent ? m_pParent->getName().GetString() : "", static_cast<int>(m_index));
    Sys->verbose("Poly mode: ");
    // A type outside the table prints no name, and the normal then follows on the same line.
    if (m_type >= 0 && m_type < static_cast<int>(std::size(Types))) Sys->verbose("%s\n", Types[m_type]);
    Sys->verbose("normal %s\n", m_normal.toString(Exact).GetString());
    const Vector worldPoint = m_pParent ? m_pParent->worldTransform(m_pointOnPlane) : m_pointOnPlane;
    Sys->verbose("pointonplane\nlocal %s\nworld %s\n", m_pointOnPlane.toString(Exact).GetString(),
                 worldPoint.toString(Exact).GetString());
    Sys->verbose("Texturespace\n");
    for (const Vector& axis : getUVSpace(0).basis.rows)
        Sys->verbose("%s\n", axis.toString(Exact).GetString());

    Sys->verbose("edges (local)\n");
    for (const KV_Edge& edge : m_edges) {
        const Vector &a = edge.getLocal(0), &b = edge.getLocal(1);
        // The first number is the signed height of the edge's start above the plane, 0 for a flat
        // polygon; the second is the edge's length.
        Sys->verbose("(%.9lf, %.6lf): (%.9lf, %.9lf, %.9lf) - (%.9lf, %.9lf, %.9lf)\n",
                     m_normal.dot(a - m_pointOnPlane), (b - a).length(), a.x, a.y, a.z, b.x, b.y, b.z);
    }
    if (m_worldNormal != Vector()) {
        Sys->verbose("edges (world)\n");
        for (const KV_Edge& edge : m_edges) {
            const Vector &a = edge.getWorld(0), &b = edge.getWorld(1);
            Sys->verbose("(%.9lf, %.6lf): (%.6lf, %.6lf, %.6lf) - (%.6lf, %.6lf, %.6lf)\n",
                         m_worldNormal.dot(a - worldPoint), (b - a).length(), a.x, a.y, a.z, b.x, b.y, b.z);
        }
    }

    Sys->verbose("Member of %d groups:\n", static_cast<int>(m_groups.size()));
    // The cast keeps 32 bits of the address, enough to tell groups of the same name apart.
    for (const KV_LevelEntityPolygonGroup* group : m_groups)
        Sys->verbose("%08X (%s)\n", static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(group)),
                     group->getName().GetString());
    Sys->verbose("--------\n");
}
