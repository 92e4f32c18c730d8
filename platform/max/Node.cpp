/*
 * Works out where a scene node stands, what it shows and how visible it is, by following the chain
 * of parents.
 */
#include "platform/max/Node.h"

namespace max {

INode::~INode() { DeleteAllRefs(); }

INode& INode::AddChild(std::string name) {
    INode& child = *m_children.emplace_back(std::make_unique<INode>(std::move(name)));
    child.m_parent = this;
    return child;
}

Matrix3 INode::GetNodeTM(TimeValue t) const {
    Matrix3 world;
    // Each parent is multiplied on the right, so the node's own transform acts first.
    for (const INode* node = this; node; node = node->m_parent)
        if (node->transform) world *= node->transform(t);
    return world;
}

Matrix3 INode::GetObjectTM(TimeValue t) const {
    Matrix3 world = GetNodeTM(t);
    // Each call acts before the earlier ones: a point is scaled, rotated, moved, then placed by
    // the node.
    PreTranslate(world, objOffsetPos);
    PreRotateMatrix(world, objOffsetRot);
    ApplyScaling(world, objOffsetScale);
    return world;
}

ObjectState INode::EvalWorldState(TimeValue t, bool evalHidden) const {
    if (!m_object || (isHidden && !evalHidden)) return {};
    return {m_object->Eval(t)};
}

float INode::GetVisibility(TimeValue t) const {
    const float own = GetLocalVisibility(t);
    // A node that does not inherit cuts off everything above it; otherwise 0.5 under 0.5 gives
    // 0.25.
    return inheritsVisibility && m_parent ? own * m_parent->GetVisibility(t) : own;
}

RefTargetHandle INode::GetReference(int i) {
    if (!i) return m_object;
    return m_material;
}

void INode::SetReference(int i, RefTargetHandle target) {
    if (!i)
        m_object = static_cast<Object*>(target);
    else
        m_material = static_cast<Mtl*>(target);
}

} // namespace max
