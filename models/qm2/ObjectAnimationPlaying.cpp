/*
 * Poses the model's meshes from its animation slots and from stored states. Calls that take a time
 * convert it with the frame rate of the animation concerned and pass it on to their frame
 * counterparts. Playing one animation and the cross-fades describe their sources as parts and
 * leave the work to blend(). The exceptions are subAnimateObject(), which mixes into the current
 * pose, and the fade with a root bone, which first aligns two states. Slots and states are
 * addressed by mesh number, so they fit only a model whose meshes keep their order. Visibility is
 * updated by separate calls.
 */
#include "models/qm2/BoneHandle.h"
#include "models/qm2/ObjectAnimation.h"
#include "models/qm2/ObjectAnimationState.h"

#include <algorithm>
#include <array>
#include <span>

namespace QM2 {

// --- what there is to play

const QM_ObjectAnimationSlot* QM_ObjectAnimation::getAnimation(int index) const {
    const auto found = m_animations.find(index);
    return found == m_animations.end() ? nullptr : &found->second;
}
QM_ObjectAnimationSlot* QM_ObjectAnimation::accessAnimation(int index) {
    // Casting is allowed here because this object is not const, and so neither are its slots.
    return const_cast<QM_ObjectAnimationSlot*>(getAnimation(index));
}

bool QM_ObjectAnimation::insertAnimation(const char* target, int index, QM_KeyframeAnimation* animation) {
    QM_ObjectAnimationSlot* const slot = accessAnimation(index);
    const int mesh = findMeshCaseSensitive(target);
    // No slot is made for an unknown index. The animation can only join one that was loaded or
    // shared before.
    if (!slot || mesh < 0) return false;
    slot->insert(unsigned(mesh), animation);
    return true;
}

void QM_ObjectAnimation::deleteAnimation(const char* target, int index) {
    QM_ObjectAnimationSlot* const slot = accessAnimation(index);
    const int mesh = findMeshCaseSensitive(target);
    if (slot && mesh >= 0) slot->remove(unsigned(mesh));
}

void QM_ObjectAnimation::shareAnimation(int index, const QM_ObjectAnimation* other) {
    const QM_ObjectAnimationSlot* const shared = other->getAnimation(index);
    if (!shared || other == this) return;
    // Sharing goes by mesh number and not by name, so both models need their meshes in the same
    // order. The slot has this model's size, and only the meshes that both have are filled. If the
    // other model lacks the index, what was here stays.
    QM_ObjectAnimationSlot slot(getTotalMeshes());
    for (unsigned mesh = 0; mesh < std::min(slot.animations.size(), shared->animations.size()); ++mesh)
        if (shared->animations[mesh]) slot.insert(mesh, shared->animations[mesh].get());
    slot.frameRate = shared->frameRate;
    m_animations.insert_or_assign(index, std::move(slot));
}

unsigned QM_ObjectAnimation::getAnimationFrames(int index) const {
    const QM_ObjectAnimationSlot* const slot = getAnimation(index);
    return slot ? slot->frames : 0;
}
float QM_ObjectAnimation::getAnimationFPS(int index) const {
    const QM_ObjectAnimationSlot* const slot = getAnimation(index);
    return slot ? float(slot->frameRate) : 0;
}
unsigned QM_ObjectAnimation::getAnimationLoopToFrame(int index) const {
    const QM_ObjectAnimationSlot* const slot = getAnimation(index);
    return slot ? slot->loopToFrame : 0;
}
static float toSeconds(unsigned frames, float framesPerSecond) {
    // A rate of 0, which is also what a missing animation reports, gives 0 seconds instead of a
    // division by zero. 45 frames at 30 per second give 1.5.
    return framesPerSecond ? float(frames) / framesPerSecond : 0;
}
float QM_ObjectAnimation::getAnimationLength(int index) const {
    return toSeconds(getAnimationFrames(index), getAnimationFPS(index));
}
float QM_ObjectAnimation::getAnimationLoopToTime(int index) const {
    return toSeconds(getAnimationLoopToFrame(index), getAnimationFPS(index));
}

void QM_ObjectAnimation::setAnimationFPS(int index, float fps) {
    QM_ObjectAnimationSlot* const slot = accessAnimation(index);
    if (!slot) return;
    // The fraction is cut off, so 29.97 becomes 29. The slot and its animations get the same whole
    // number, since times are converted with the slot's.
    slot->frameRate = int(fps);
    for (const QM_KeyframeAnimationHandle& animation : slot->animations)
        if (animation) animation->setFrameRate(int(fps));
}

// --- blending

// An animation at a frame, or a pose.
struct QM_ObjectAnimation::Part {
    Part(QM_ObjectAnimationSlot* slot, float frame, float weight)
        : slot(slot), frame(frame), weight(weight) {}
    Part(const QM_ObjectAnimationState* state, float weight) : state(state), weight(weight) {}

    // A constructor sets only one of the two pointers. If that one is null, both are, which is how
    // blend() recognises a source that does not exist.
    const QM_ObjectAnimationState* state = nullptr;
    QM_ObjectAnimationSlot* slot = nullptr;
    float frame = 0, weight;
};

namespace {

// Where one of the parts has a mesh.
struct Placement {
    M_Matrix4x3 matrix;
    float weight;
    // False only when the animation says that it has no scale, so that the rows can be taken as
    // having length 1.
    bool mayScale;

    void take(const M_Matrix4x3& pose) {
        matrix = pose;
        // A bare matrix does not tell whether it is scaled, so its scale is measured if it is
        // blended.
        mayScale = true;
    }
    bool take(QM_ObjectAnimationSlot* slot, unsigned mesh, float frame) {
        if (!slot || mesh >= slot->animations.size()) return false;
        const QM_KeyframeAnimation* const animation = slot->animations[mesh].get();
        if (!animation || !animation->hasTransformKeys()) return false;
        // The key returned for this mesh is handed back on the next call. It is kept in the slot,
        // so playing an animation changes the slot.
        slot->lastKeys[mesh] = animation->animateFrameWithLastFrame(matrix, frame, slot->lastKeys[mesh]);
        mayScale = animation->mayScale();
        return true;
    }
};

// Blending leaves the rows of a rotation too short. They get the length that those of the parts have.
M_Vector3 blendScale(std::span<const Placement> parts) {
    M_Vector3 scale;
    float total = 0;
    for (const Placement& part : parts) {
        scale += (part.mayScale ? getScale(part.matrix.rotation) : M_Vector3(1, 1, 1)) * part.weight;
        total += part.weight;
    }
    // The weights need not add up to 1, for instance when a part lacks the mesh, hence the
    // division. Scales 1 and 3 with weights 0.3 and 0.3 give 2. Weights that cancel out give no
    // scale.
    return total == 0 ? M_Vector3(1, 1, 1) : scale / total;
}
[[gnu::always_inline]] inline void straighten(M_Matrix3& rotation, Interpolation mode,
                                              std::span<const Placement> parts) {
    // In this mode the weighted sum is kept as it is, scale included.
    if (mode == Interpolation::Linear) return;
    // This is the overload for a bare rotation, not a call to itself.
    straighten(rotation, mode);
    if (std::ranges::any_of(parts, &Placement::mayScale)) applyScale(rotation, blendScale(parts));
}

} // namespace

// Sets each mesh to the weighted sum of where the parts have it. What a part lacks is left to the others.
bool QM_ObjectAnimation::blend(std::initializer_list<Part> parts, const QM_BoneGroupHandle* group,
                               Interpolation mode) {
    // Checked before the first mesh is touched, so a false result leaves the pose unchanged.
    for (const Part& part : parts)
        if (!part.slot && !part.state) return false;

    QM_ObjectAnimationSlot* const rest = accessAnimation(0); // for meshes that an animation does not move
    // Three is the largest number of parts that the callers in this class pass. A fourth would
    // need more room here.
    std::array<Placement, 3> found;
    for (unsigned mesh = 0; mesh < m_meshes.size(); ++mesh) {
        if (group && !group->hasMesh(m_meshes[mesh].get())) continue;
        std::size_t count = 0;
        for (const Part& part : parts) {
            Placement& placement = found[count];
            if (part.state) {
                const M_Matrix4x3* const pose = part.state->find(mesh);
                if (!pose) continue;
                // A state counts only for the meshes it holds. An animation is tried first, then
                // animation 0 at frame 0, and only if both lack the mesh does the part drop out.
                // Its place in found is then used by the next part.
                placement.take(*pose);
            } else if (!placement.take(part.slot, mesh, part.frame) && !placement.take(rest, mesh, 0)) {
                continue;
            }
            placement.weight = part.weight;
            ++count;
        }
        if (!count) continue;
        // A single source moves the mesh fully, whatever its weight was.
        if (count == 1) found[0].weight = 1;
        M_Matrix4x3 sum = found[0].matrix * found[0].weight;
        float total = found[0].weight;
        for (std::size_t i = 1; i < count; ++i) {
            sum = sum + found[i].matrix * found[i].weight;
            total += found[i].weight;
        }
        // The sum is corrected only when a part has dropped out. Of weights 0.5, 0.3 and 0.2
        // without the last, 0.8 remains, and dividing by it gives 0.625 and 0.375. When all parts
        // are present, their weights are used as given, even if they do not add up to 1.
        if (count > 1 && count < parts.size()) {
            if (total == 0) continue; // none of those that have it counts
            sum = sum * (1 / total);
        }
        straighten(sum.rotation, mode, {found.data(), count});
        m_meshes[mesh]->setObjectMatrix(sum);
    }
    return true;
}

bool QM_ObjectAnimation::animateObject(int index, float time, QM_BoneGroupHandle* group) {
    return animateObjectFrame(index, getAnimationFPS(index) * time, group);
}
bool QM_ObjectAnimation::animateObjectFrame(int index, float frame, QM_BoneGroupHandle* group) {
    // One source with weight 1 needs no straightening, so the mode is Linear whatever m_crossMode
    // says.
    return blend({{accessAnimation(index), frame, 1}}, group, Interpolation::Linear);
}

bool QM_ObjectAnimation::subAnimateObject(int index, float time, float weight) {
    QM_ObjectAnimationSlot* const slot = accessAnimation(index);
    if (!slot) return false;
    const float frame = getAnimationFPS(index) * time;
    // Only the upper end is limited.
    weight = std::min(weight, 1.0f);
    for (unsigned mesh = 0; mesh < m_meshes.size(); ++mesh) {
        // This refers to the mesh's live matrix. The first part keeps a copy, since straighten()
        // needs the old scale after the matrix has been overwritten.
        M_Matrix4x3& place = m_meshes[mesh]->accessObjectMatrix();
        Placement parts[2];
        parts[0].take(place);
        parts[0].weight = 1 - weight;
        parts[1].weight = weight;
        // There is no fallback to animation 0 here: a mesh that this animation does not move keeps
        // its pose.
        if (!parts[1].take(slot, mesh, frame)) continue;
        // A weight of 0.25 goes a quarter of the way from the current pose to the animation. At 1
        // the animation's matrix is taken directly. Since the result is the starting point of the
        // next call, repeated calls come ever closer to the animation.
        place = weight < 1 ? place + (parts[1].matrix - place) * weight : parts[1].matrix;
        straighten(place.rotation, m_crossMode, parts);
    }
    return true;
}

void QM_ObjectAnimation::freezeAnimationState(QM_ObjectAnimationState* state, QM_BoneGroupHandle* group) {
    state->freeze(*this, group);
}
void QM_ObjectAnimation::restoreAnimationState(QM_ObjectAnimationState* state) { state->restore(*this); }

bool QM_ObjectAnimation::crossAnimateObject(QM_ObjectAnimationState* state, float weight, int a, float timeA,
                                            float weightA, int b, float timeB, float weightB,
                                            QM_BoneGroupHandle* group) {
    // Each time uses its own animation's rate: one second is frame 30 at 30 frames per second and
    // frame 15 at 15.
    return crossAnimateObjectFrame(state, weight, a, getAnimationFPS(a) * timeA, weightA, b,
                                   getAnimationFPS(b) * timeB, weightB, group);
}
bool QM_ObjectAnimation::crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int a,
                                                 float frameA, float weightA, int b, float frameB,
                                                 float weightB, QM_BoneGroupHandle* group) {
    // All three weights come from the caller and are not completed to 1, unlike in the forms below
    // that compute the last one.
    return blend(
        {{state, weight}, {accessAnimation(a), frameA, weightA}, {accessAnimation(b), frameB, weightB}},
        group, m_crossMode);
}

bool QM_ObjectAnimation::crossAnimateObject(QM_ObjectAnimationState* state, float weight, int index,
                                            float time, QM_BoneGroupHandle* group) {
    return crossAnimateObjectFrame(state, weight, index, getAnimationFPS(index) * time, group);
}
bool QM_ObjectAnimation::crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int index,
                                                 float frame, QM_BoneGroupHandle* group) {
    // The animation gets what the state leaves: 0.25 for the state means 0.75 here.
    return blend({{state, weight}, {accessAnimation(index), frame, 1 - weight}}, group, m_crossMode);
}

bool QM_ObjectAnimation::crossAnimateObject(int a, float timeA, float weightA, int b, float timeB,
                                            float weightB, int c, float timeC, QM_BoneGroupHandle* group) {
    return crossAnimateObjectFrame(a, getAnimationFPS(a) * timeA, weightA, b, getAnimationFPS(b) * timeB,
                                   weightB, c, getAnimationFPS(c) * timeC, group);
}
bool QM_ObjectAnimation::crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB,
                                                 float weightB, int c, float frameC,
                                                 QM_BoneGroupHandle* group) {
    // The third animation gets the remainder, so 0.5 and 0.3 leave it 0.2. If the first two exceed
    // 1 together, it becomes negative.
    return blend({{accessAnimation(a), frameA, weightA},
                  {accessAnimation(b), frameB, weightB},
                  {accessAnimation(c), frameC, 1 - (weightA + weightB)}},
                 group, m_crossMode);
}

bool QM_ObjectAnimation::crossAnimateObject(int a, float timeA, float weightA, int b, float timeB,
                                            QM_BoneGroupHandle* group) {
    return crossAnimateObjectFrame(a, getAnimationFPS(a) * timeA, weightA, b, getAnimationFPS(b) * timeB,
                                   group);
}
bool QM_ObjectAnimation::crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB,
                                                 QM_BoneGroupHandle* group) {
    return blend({{accessAnimation(a), frameA, weightA}, {accessAnimation(b), frameB, 1 - weightA}}, group,
                 m_crossMode);
}

bool QM_ObjectAnimation::crossAnimateObject(QM_ObjectAnimationState* first, float weight,
                                            QM_ObjectAnimationState* second, QM_BoneGroupHandle* group) {
    return blend({{first, weight}, {second, 1 - weight}}, group, m_crossMode);
}

bool QM_ObjectAnimation::crossAnimateObject(QM_ObjectAnimationState* first, float weight,
                                            QM_ObjectAnimationState* second, const QM_BoneHandle& root,
                                            QM_BoneGroupHandle* group) {
    // This comes before the checks, so the model stands in the first state even when the result is
    // false. Meshes outside the group keep that pose.
    first->restore(*this);
    const P_VirtualObject* const rootMesh = getMesh(root.getBoneIndex());
    const M_Matrix4x3 *const to = first->find(root.getBoneIndex()), *from = second->find(root.getBoneIndex());
    // The group is required here, whereas blend() takes a null one as all meshes. A rotation with
    // determinant 0 could not be inverted.
    if (!rootMesh || !to || !from || !group || from->rotation.determinant() == 0) return false;
    // Multiplying the second state's root by this gives the first state's root. With equal
    // rotations, a root at x = 5 in the second and x = 2 in the first shifts the second by -3.
    const M_Matrix4x3 alignment = M_Matrix4x3(*from).invert() * *to;
    for (int i = 0; i < group->getTotalHandles(); ++i) {
        const unsigned mesh = group->getHandle(i).getBoneIndex();
        const M_Matrix4x3 *const a = first->find(mesh), *const b = second->find(mesh);
        // A mesh that either state lacks stays as the first one left it.
        if (mesh >= m_meshes.size() || !a || !b) continue;
        // Bones that hang on the aligned ones come along with them.
        const bool besideRoot = m_meshes[mesh]->getParent() == rootMesh->getParent();
        // The root shares its own parent, so it is aligned too if it is in the group. Both parts
        // then agree on it, and it stays where the first state has it for any weight.
        const Placement parts[] = {{*a, weight, true}, {besideRoot ? *b * alignment : *b, 1 - weight, true}};
        M_Matrix4x3& place = m_meshes[mesh]->accessObjectMatrix();
        place = parts[0].matrix * weight + parts[1].matrix * (1 - weight);
        straighten(place.rotation, m_crossMode, parts);
    }
    return true;
}

// --- visibility

bool QM_ObjectAnimation::updateVisibility(int index, float time) {
    return updateVisibilityFrame(index, getAnimationFPS(index) * time);
}

bool QM_ObjectAnimation::updateVisibilityFrame(int index, float frame) {
    const QM_ObjectAnimationSlot* const slot = getAnimation(index);
    if (!slot) return false;
    // Meshes without an animation in the slot keep their current setting, and so does the whole
    // model when the index is unknown. Slot and model are walked by the same number, so the slot
    // must not be longer than m_meshes.
    for (unsigned mesh = 0; mesh < slot->animations.size(); ++mesh)
        if (const QM_KeyframeAnimationHandle& animation = slot->animations[mesh])
            m_meshes[mesh]->enable(animation->getVisibilityFrame(frame) > 0);
    return true;
}

} // namespace QM2
