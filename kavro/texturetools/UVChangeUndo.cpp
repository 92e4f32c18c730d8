/*
 * Keeps all mapping layers of polygons as they were before a change and puts them back on undo,
 * finding each polygon by its position in its mesh.
 */
#include "kavro/texturetools/UVChangeUndo.h"

#include "kavro/framework/KavroDoc.h"

void KV_UVChangeUndo::recordPolygon(const KV_Polygon* polygon) {
    m_spaces[polygon->getParent()].try_emplace(m_positions.of(polygon), polygon->m_uvSpaces);
}

void KV_UVChangeUndo::undo() {
    for (const auto& [mesh, polygons] : m_spaces)
        for (const auto& [position, spaces] : polygons) {
            KV_Polygon& polygon = mesh->m_polygons[position];
            polygon.m_uvSpaces = spaces;
            polygon.setUVDirty();
        }
    destroy();
}
