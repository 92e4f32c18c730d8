#pragma once

#include "bedrock/String.h"
#include "outside/enginecore/scene/VirtualObject.h"

namespace QM2 {

class QM_BoneGroupHandle;
class QM_BoneHandle;
class QM_ObjectAnimationState;

// What all models answer, whether they move as rigid parts or as a skin on bones, in one or in several levels
// of detail.
//
// Animations have the numbers that the model's script gives them; what plays one answers false when there is
// none of that number. With a group, only its bones are moved.
class QM_VirtualObject : public P_BaseObject {
public:
    virtual void uploadTextures() = 0;

    // --- meshes, which are the bones of a skin
    virtual unsigned getTotalMeshes() const = 0;
    virtual P_VirtualObject* getMesh(unsigned index) const = 0;
    virtual QM_BoneHandle getBoneHandle(const char* name) = 0; // throws QM_Exception_BoneNotFound

    // --- animations
    virtual unsigned getTotalAnimations() const = 0;
    virtual int getMaximumAnimationIndex() const = 0; // -1 without any
    virtual bool isValidAnimation(int index) const = 0;
    virtual unsigned getAnimationFrames(int index) const = 0; // 0 for one that is not there, as all of these
    virtual float getAnimationLength(int index) const = 0;    // in seconds
    virtual float getAnimationFPS(int index) const = 0;
    virtual void setAnimationFPS(int index, float fps) = 0;
    virtual unsigned getAnimationLoopToFrame(int index) const = 0;
    virtual float getAnimationLoopToTime(int index) const = 0;

    virtual bool animateObject(int index, float time, QM_BoneGroupHandle* group) = 0;
    virtual bool animateObjectFrame(int index, float frame, QM_BoneGroupHandle* group) = 0;

    // --- poses
    virtual void freezeAnimationState(QM_ObjectAnimationState* state, QM_BoneGroupHandle* group) = 0;
    virtual void restoreAnimationState(QM_ObjectAnimationState* state) = 0;

    // --- blending. A weight stands behind what it belongs to; the last part gets what is left of 1, but in
    // the first form, where each has its own. A bone that only one part has follows that part.
    virtual bool crossAnimateObject(QM_ObjectAnimationState* state, float weight, int a, float timeA,
                                    float weightA, int b, float timeB, float weightB,
                                    QM_BoneGroupHandle* group) = 0;
    // Lays the second pose over the first so that the root is where the first has it. The group names the
    // bones to blend; the others are those of the first pose.
    virtual bool crossAnimateObject(QM_ObjectAnimationState* first, float weight,
                                    QM_ObjectAnimationState* second, const QM_BoneHandle& root,
                                    QM_BoneGroupHandle* group) = 0;
    virtual bool crossAnimateObject(QM_ObjectAnimationState* first, float weight,
                                    QM_ObjectAnimationState* second, QM_BoneGroupHandle* group) = 0;
    virtual bool crossAnimateObject(QM_ObjectAnimationState* state, float weight, int index, float time,
                                    QM_BoneGroupHandle* group) = 0;
    virtual bool crossAnimateObject(int a, float timeA, float weightA, int b, float timeB, float weightB,
                                    int c, float timeC, QM_BoneGroupHandle* group) = 0;
    virtual bool crossAnimateObject(int a, float timeA, float weightA, int b, float timeB,
                                    QM_BoneGroupHandle* group) = 0;
    // The same at frames.
    virtual bool crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int a, float frameA,
                                         float weightA, int b, float frameB, float weightB,
                                         QM_BoneGroupHandle* group) = 0;
    virtual bool crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int index, float frame,
                                         QM_BoneGroupHandle* group) = 0;
    virtual bool crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB,
                                         float weightB, int c, float frameC, QM_BoneGroupHandle* group) = 0;
    virtual bool crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB,
                                         QM_BoneGroupHandle* group) = 0;

    // --- animated textures, in sets that the first file of each gives its name
    virtual bool isValidTextureAnimationSet(const R_String& set) const = 0;
    virtual bool isValidTextureAnimation(const R_String& set, int member) const = 0;
    virtual unsigned getTotalTextureAnimationSets() const = 0;
    virtual unsigned getTotalTextureAnimations(const R_String& set) const = 0;
    virtual unsigned getTextureAnimationFrames(const R_String& set, int member) const = 0;
    virtual float getTextureAnimationLength(const R_String& set, int member) const = 0;
    virtual float getTextureAnimationFPS(const R_String& set, int member) const = 0;
    virtual void setTextureAnimationFPS(const R_String& set, int member, float fps) = 0;
    virtual bool animateTexture(const R_String& set, float time) = 0;
    virtual bool animateTextureFrame(const R_String& set, float frame) = 0;
};

} // namespace QM2
