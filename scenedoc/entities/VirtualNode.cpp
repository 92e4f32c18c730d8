/*
 * Ties nodes such as portals and lights to polygons of their parent mesh and keeps the two-way
 * link consistent. resolve lets every node take its polygons before it checks any, because link
 * can withdraw a polygon from a node handled earlier.
 */
#include "scenedoc/entities/VirtualNode.h"

#include "bedrock/System.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/LevelEntityMesh.h"

std::vector<KV_VirtualNode*> KV_VirtualNode::resolve(const std::vector<KV_VirtualNode*>& nodes) {
    std::vector<KV_VirtualNode*> lost;
    if (nodes.empty()) return lost;
    std::vector<KV_Polygon*> polygons;
    if (auto* mesh = dynamic_cast<KV_Mesh*>(nodes.front()->getParent()))
        for (KV_Polygon& polygon : mesh->m_polygons) polygons.push_back(&polygon);
    for (KV_VirtualNode* node : nodes) node->takePolygons(polygons);
    for (KV_VirtualNode* node : nodes) // by now they have taken each other's
        if (!node->checkPolygon()) lost.push_back(node);
    return lost;
}

std::uint32_t KV_VirtualNode::storedPosition(const KV_Polygon* polygon) const {
    const auto* mesh = dynamic_cast<const KV_LevelEntityMesh*>(getParent());
    return mesh ? mesh->getStoredPosition(polygon) : NoPolygon;
}

void KV_VirtualNode::reportMissing(const char* format, std::uint32_t position) const {
    CString text;
    text.Format(format, static_cast<int>(position), getParent() ? getParent()->getName().GetString() : "");
    Sys->verbose("%s\n", text.GetString());
    if (getDocument()) getDocument()->showMessage(2, text);
}

void KV_VirtualNode::link(KV_Reference<KV_Polygon>& own, KV_Polygon* polygon) {
    // Another node may have claimed the polygon since, and its claim must survive. Clearing our
    // own claim first also keeps relinking the same polygon from calling polygonRemoved on this
    // node.
    if (own && own->m_pVirtualNode == this) own->m_pVirtualNode = nullptr;
    own = nullptr;
    if (!polygon) return;
    if (KV_VirtualNode* owner = polygon->m_pVirtualNode) {
        const bool exit = owner->getEntityId() == KV_TYPE_PORTAL && owner->getParent();
        // A portal that has a parent keeps its polygon against other kinds, and this node ends up
        // with none.
        if (exit && getEntityId() != KV_TYPE_PORTAL) return;
        owner->polygonRemoved(polygon);
    }
    own = polygon;
    polygon->m_pVirtualNode = this;
}
