/*
 * Holds an object and the modifiers over it as numbered references, the object as 0 and modifier i
 * as i + 1, and runs a copy of the mesh through them from the bottom up.
 */
#include "platform/max/Object.h"

namespace max {

IDerivedObject::~IDerivedObject() { DeleteAllRefs(); }

RefTargetHandle IDerivedObject::GetReference(int i) {
    if (!i) return m_base;
    return m_modifiers[std::size_t(i - 1)];
}

void IDerivedObject::SetReference(int i, RefTargetHandle target) {
    if (!i)
        m_base = static_cast<Object*>(target);
    else
        m_modifiers[std::size_t(i - 1)] = static_cast<Modifier*>(target);
}

void IDerivedObject::AddModifier(Modifier* modifier) {
    // The slot must exist first, and NumModifiers() is then its reference number.
    m_modifiers.push_back(nullptr);
    ReplaceReference(NumModifiers(), modifier);
}

Object* IDerivedObject::Eval(TimeValue t) {
    Object* const below = m_base->Eval(t);
    TriObject* const mesh = dynamic_cast<TriObject*>(below);
    if (!mesh || m_modifiers.empty()) return below;
    // Copied afresh, so the base mesh stays unchanged and the modifiers' work doesn't pile up from
    // call to call.
    m_result.mesh = mesh->mesh;
    for (Modifier* const modifier : m_modifiers) modifier->ModifyObject(t, m_result);
    return &m_result;
}

} // namespace max
