/*
 * Lets a model built of several others be used like a single one. A subclass fills m_animated and
 * m_textured, and may override animated(), textured() and posed() to choose who speaks for the
 * rest. Getters return the answer of one object unchanged, while animating commands go through
 * animateAll, which calls each object in a list and joins the results. The lists have to be filled
 * before a question is asked, as the default choices read the first entry unchecked. An object
 * must leave the lists before it is destroyed.
 */
#pragma once

#include "models/qm2/VirtualObject.h"

#include <vector>

namespace QM2 {

// A model made of others, which answer and are animated in its place.
class QM_ForwardingObject : public QM_VirtualObject {
public:
    void uploadTextures() override;

    // Not a sum: with children of 3 and 5 meshes the answer is 3 when the first is asked.
    unsigned getTotalMeshes() const override { return animated().getTotalMeshes(); }
    // Has to ask the same object as the count above, or an index below the total could lie outside
    // its meshes. The meshes of the other objects are not reached from here.
    P_VirtualObject* getMesh(unsigned index) const override { return animated().getMesh(index); }
    QM_BoneHandle getBoneHandle(const char* name) override;

    unsigned getTotalAnimations() const override { return animated().getTotalAnimations(); }
    int getMaximumAnimationIndex() const override { return animated().getMaximumAnimationIndex(); }
    bool isValidAnimation(int index) const override { return m_animated[0]->isValidAnimation(index); }
    unsigned getAnimationFrames(int index) const override { return animated().getAnimationFrames(index); }
    float getAnimationLength(int index) const override { return animated().getAnimationLength(index); }
    float getAnimationFPS(int index) const override { return animated().getAnimationFPS(index); }
    void setAnimationFPS(int index, float fps) override;
    unsigned getAnimationLoopToFrame(int index) const override {
        return m_animated[0]->getAnimationLoopToFrame(index);
    }
    float getAnimationLoopToTime(int index) const override {
        return m_animated[0]->getAnimationLoopToTime(index);
    }

    // The index goes to each object as it is. Nothing translates it, so each plays whatever it
    // keeps under that number.
    bool animateObject(int index, float time, QM_BoneGroupHandle* group) override;
    bool animateObjectFrame(int index, float frame, QM_BoneGroupHandle* group) override;
    // Goes to one object because there is one state to fill: running over the list would hand the
    // same state to several objects in turn.
    void freezeAnimationState(QM_ObjectAnimationState* state, QM_BoneGroupHandle* group) override;
    void restoreAnimationState(QM_ObjectAnimationState* state) override;

    bool crossAnimateObject(QM_ObjectAnimationState* state, float weight, int a, float timeA, float weightA,
                            int b, float timeB, float weightB, QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(QM_ObjectAnimationState* first, float weight, QM_ObjectAnimationState* second,
                            const QM_BoneHandle& root, QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(QM_ObjectAnimationState* first, float weight, QM_ObjectAnimationState* second,
                            QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(QM_ObjectAnimationState* state, float weight, int index, float time,
                            QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(int a, float timeA, float weightA, int b, float timeB, float weightB, int c,
                            float timeC, QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(int a, float timeA, float weightA, int b, float timeB,
                            QM_BoneGroupHandle* group) override;
    bool crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int a, float frameA,
                                 float weightA, int b, float frameB, float weightB,
                                 QM_BoneGroupHandle* group) override;
    bool crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int index, float frame,
                                 QM_BoneGroupHandle* group) override;
    bool crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB, float weightB,
                                 int c, float frameC, QM_BoneGroupHandle* group) override;
    bool crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB,
                                 QM_BoneGroupHandle* group) override;

    // A set that only another object knows is judged by textured() alone, though animateTexture
    // would still offer it to that other object.
    bool isValidTextureAnimationSet(const R_String& set) const override;
    bool isValidTextureAnimation(const R_String& set, int member) const override;
    unsigned getTotalTextureAnimationSets() const override;
    unsigned getTotalTextureAnimations(const R_String& set) const override;
    unsigned getTextureAnimationFrames(const R_String& set, int member) const override;
    float getTextureAnimationLength(const R_String& set, int member) const override;
    float getTextureAnimationFPS(const R_String& set, int member) const override;
    void setTextureAnimationFPS(const R_String& set, int member, float fps) override;
    bool animateTexture(const R_String& set, float time) override;
    bool animateTextureFrame(const R_String& set, float frame) override;

protected:
    // Who answers questions, where there are several.
    virtual QM_VirtualObject& animated() const { return *m_animated[0]; }
    // Need not be the same object as animated() gives, the two lists being independent. An
    // override has to return a living object, since callers use the reference at once.
    virtual QM_VirtualObject& textured() const { return *m_textured[0]; }
    // Whose pose is taken and given back; null for none.
    virtual QM_VirtualObject* posed() const { return m_animated[0]; }

    // What happens to one happens to all. Not owned; none while the model is empty, which answers no
    // questions.
    std::vector<QM_VirtualObject*> m_animated, m_textured;

private:
    // True when any was animated.
    template <class Animate> bool animateAll(const std::vector<QM_VirtualObject*>& objects, Animate animate) {
        // Stays false for an empty list, so an empty model reports that nothing was animated.
        bool any = false;
        // The call is made whatever the earlier results were. With || instead, the first true
        // would end the calls, and of two objects the second would keep its old pose.
        for (QM_VirtualObject* object : objects) any |= animate(*object);
        return any;
    }
    // The arguments are used once for each object, so they are passed on as plain variables;
    // forwarding them could let the first object move them away from the next. A bare 0 given as a
    // pointer would arrive as an int and match no overload.
    template <class... Arguments> bool cross(Arguments&&... arguments) {
        return animateAll(m_animated, [&](auto& object) { return object.crossAnimateObject(arguments...); });
    }
    // An overloaded name cannot be handed over as a template argument, so the frame versions need
    // a wrapper of their own.
    template <class... Arguments> bool crossFrame(Arguments&&... arguments) {
        return animateAll(m_animated,
                          [&](auto& object) { return object.crossAnimateObjectFrame(arguments...); });
    }
};

} // namespace QM2
