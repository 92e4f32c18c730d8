/*
 * Passes calls on a composite model to the models it is made of. Commands that animate or change
 * something run over a whole list, m_animated for movement and m_textured for textures, and the
 * animating ones answer true when at least one object did. Questions, and the bone handle, go to a
 * single object picked from a list. A pose is frozen and restored through posed() alone, yet the
 * crossfades hand that one state to each animated object. The crossfade overloads differ in their
 * arguments and all end in cross or crossFrame.
 */
#include "models/qm2/ForwardingObject.h"

#include "models/qm2/BoneHandle.h"

namespace QM2 {

// Only m_textured is walked: an object that stands in m_animated alone gets no upload from here.
void QM_ForwardingObject::uploadTextures() {
    for (QM_VirtualObject* object : m_textured) object->uploadTextures();
}
QM_BoneHandle QM_ForwardingObject::getBoneHandle(const char* name) { return animated().getBoneHandle(name); }
// Writes to all, while getAnimationFPS reads from animated() alone. Two objects at 15 and 30 would
// show just one of these numbers there, until a call here hands both the same.
void QM_ForwardingObject::setAnimationFPS(int index, float fps) {
    for (QM_VirtualObject* object : m_animated) object->setAnimationFPS(index, fps);
}

// A false from one object does not stop the ones after it. With three objects of which only the
// second answers true, all three are called and the result is true.
bool QM_ForwardingObject::animateObject(int index, float time, QM_BoneGroupHandle* group) {
    return animateAll(m_animated, [&](auto& object) { return object.animateObject(index, time, group); });
}
bool QM_ForwardingObject::animateObjectFrame(int index, float frame, QM_BoneGroupHandle* group) {
    return animateAll(m_animated,
                      [&](auto& object) { return object.animateObjectFrame(index, frame, group); });
}
// When posed() gives null, nothing is written to the state, so a caller cannot count on it being
// filled.
void QM_ForwardingObject::freezeAnimationState(QM_ObjectAnimationState* state, QM_BoneGroupHandle* group) {
    if (QM_VirtualObject* const object = posed()) object->freezeAnimationState(state, group);
}
// posed() is asked anew here. An override that changes its answer between freezing and restoring
// would give the pose to another object than the one it came from.
void QM_ForwardingObject::restoreAnimationState(QM_ObjectAnimationState* state) {
    if (QM_VirtualObject* const object = posed()) object->restoreAnimationState(state);
}

// The weights and times are all floats, so a swapped pair would still compile and blend wrongly.
// Keep the order of the parameters when passing them on.
bool QM_ForwardingObject::crossAnimateObject(QM_ObjectAnimationState* state, float weight, int a, float timeA,
                                             float weightA, int b, float timeB, float weightB,
                                             QM_BoneGroupHandle* group) {
    return cross(state, weight, a, timeA, weightA, b, timeB, weightB, group);
}
// The same root goes to each object, though getBoneHandle takes its handle from animated() alone;
// it is not looked up again for the others.
bool QM_ForwardingObject::crossAnimateObject(QM_ObjectAnimationState* first, float weight,
                                             QM_ObjectAnimationState* second, const QM_BoneHandle& root,
                                             QM_BoneGroupHandle* group) {
    return cross(first, weight, second, root, group);
}
bool QM_ForwardingObject::crossAnimateObject(QM_ObjectAnimationState* first, float weight,
                                             QM_ObjectAnimationState* second, QM_BoneGroupHandle* group) {
    return cross(first, weight, second, group);
}
// The int in third place leads to this overload in the children too; the other one with five
// arguments has a second state there.
bool QM_ForwardingObject::crossAnimateObject(QM_ObjectAnimationState* state, float weight, int index,
                                             float time, QM_BoneGroupHandle* group) {
    return cross(state, weight, index, time, group);
}
bool QM_ForwardingObject::crossAnimateObject(int a, float timeA, float weightA, int b, float timeB,
                                             float weightB, int c, float timeC, QM_BoneGroupHandle* group) {
    return cross(a, timeA, weightA, b, timeB, weightB, c, timeC, group);
}
bool QM_ForwardingObject::crossAnimateObject(int a, float timeA, float weightA, int b, float timeB,
                                             QM_BoneGroupHandle* group) {
    return cross(a, timeA, weightA, b, timeB, group);
}
bool QM_ForwardingObject::crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int a,
                                                  float frameA, float weightA, int b, float frameB,
                                                  float weightB, QM_BoneGroupHandle* group) {
    return crossFrame(state, weight, a, frameA, weightA, b, frameB, weightB, group);
}
// The argument types are those of crossAnimateObject, so the compiler would not notice a frame
// passed as a time. Going through crossFrame is what keeps them apart.
bool QM_ForwardingObject::crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int index,
                                                  float frame, QM_BoneGroupHandle* group) {
    return crossFrame(state, weight, index, frame, group);
}
bool QM_ForwardingObject::crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB,
                                                  float weightB, int c, float frameC,
                                                  QM_BoneGroupHandle* group) {
    return crossFrame(a, frameA, weightA, b, frameB, weightB, c, frameC, group);
}
bool QM_ForwardingObject::crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB,
                                                  QM_BoneGroupHandle* group) {
    return crossFrame(a, frameA, weightA, b, frameB, group);
}

// The questions about textures need a filled m_textured, while the commands further down accept an
// empty one and then do nothing.
bool QM_ForwardingObject::isValidTextureAnimationSet(const R_String& set) const {
    return textured().isValidTextureAnimationSet(set);
}
bool QM_ForwardingObject::isValidTextureAnimation(const R_String& set, int member) const {
    return textured().isValidTextureAnimation(set, member);
}
unsigned QM_ForwardingObject::getTotalTextureAnimationSets() const {
    return textured().getTotalTextureAnimationSets();
}
unsigned QM_ForwardingObject::getTotalTextureAnimations(const R_String& set) const {
    return textured().getTotalTextureAnimations(set);
}
unsigned QM_ForwardingObject::getTextureAnimationFrames(const R_String& set, int member) const {
    return textured().getTextureAnimationFrames(set, member);
}
float QM_ForwardingObject::getTextureAnimationLength(const R_String& set, int member) const {
    return textured().getTextureAnimationLength(set, member);
}
float QM_ForwardingObject::getTextureAnimationFPS(const R_String& set, int member) const {
    return textured().getTextureAnimationFPS(set, member);
}
void QM_ForwardingObject::setTextureAnimationFPS(const R_String& set, int member, float fps) {
    for (QM_VirtualObject* object : m_textured) object->setTextureAnimationFPS(set, member, fps);
}
bool QM_ForwardingObject::animateTexture(const R_String& set, float time) {
    return animateAll(m_textured, [&](auto& object) { return object.animateTexture(set, time); });
}
bool QM_ForwardingObject::animateTextureFrame(const R_String& set, float frame) {
    return animateAll(m_textured, [&](auto& object) { return object.animateTextureFrame(set, frame); });
}

} // namespace QM2
