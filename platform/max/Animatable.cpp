/*
 * Keeps references between scene objects and their lists of dependents in step, passes change
 * messages along those lists, and clones shared objects once.
 */
#include "platform/max/Animatable.h"

#include <algorithm>

namespace max {

void ReferenceMaker::ReplaceReference(int index, RefTargetHandle target) {
    const RefTargetHandle old = GetReference(index);
    if (old == target) return;
    // The new target is entered and stored before the old one is let go, as the old one deletes
    // itself when its last dependent leaves.
    if (target) target->m_dependents.push_back(this);
    SetReference(index, target);
    if (!old) return;
    std::vector<ReferenceMaker*>& dependents = old->m_dependents;
    if (const auto self = std::ranges::find(dependents, this); self != dependents.end())
        dependents.erase(self);
    if (dependents.empty()) old->DeleteThis();
}

void ReferenceMaker::DeleteAllRefs() {
    for (int i = 0; i < NumRefs(); ++i) ReplaceReference(i, nullptr);
}

RefResult ReferenceTarget::NotifyDependents(const Interval& changed, PartID part, RefMessage message) {
    const std::vector<ReferenceMaker*> dependents = m_dependents; // a handler may change the references
    for (ReferenceMaker* const dependent : dependents)
        if (std::ranges::count(m_dependents, dependent))
            if (dependent->NotifyRefChanged(changed, this, part, message) == REF_STOP) return REF_STOP;
    return REF_SUCCEED;
}

RefTargetHandle RemapDir::CloneRef(RefTargetHandle original) {
    if (!original) return nullptr;
    const auto [copy, isNew] = m_copies.try_emplace(original);
    // The entry exists before Clone runs, and its iterator stays valid while nested calls add
    // others to the map.
    if (isNew) copy->second = original->Clone(*this);
    return copy->second;
}

} // namespace max
