#pragma once

#include "bedrock/SharedString.h"
#include "outside/commonstore/Container.h"
#include "outside/maths/Vector3.h"

#include <string>
#include <utility>
#include <vector>

class R_Script;

// What every record has. The kinds read themselves from the block of a script that is current; variables that
// a kind does not know are refused.
class X_SharedDBRecord {
public:
    explicit X_SharedDBRecord(std::string name) : m_name(std::move(name)) {}
    explicit X_SharedDBRecord(const R_Script& block);

    const std::string& getName() const { return m_name; }

protected:
    X_SharedDBRecord() = default;

    std::string m_name;
};

// Kinds that tell no more than a name.
using X_SharedDBCameraPath = X_SharedDBRecord;
using X_SharedDBFlare = X_SharedDBRecord;
using X_SharedDBGraphicNovelPage = X_SharedDBRecord;
using X_SharedDBLevel = X_SharedDBRecord;
using X_SharedDBLevelItem = X_SharedDBRecord;
using X_SharedDBMessageBatch = X_SharedDBRecord;
using X_SharedDBMusic = X_SharedDBRecord;
using X_SharedDBParticle = X_SharedDBRecord;
using X_SharedDBProjectile = X_SharedDBRecord;
using X_SharedDBSound = X_SharedDBRecord;
using X_SharedDBSoundEnvironment = X_SharedDBRecord;
using X_SharedDBStoryEvent = X_SharedDBRecord;
using X_SharedDBWeapon = X_SharedDBRecord;

// How a surface is drawn and what collides with it. Material categories of a level bear its name.
class X_SharedDBSurfaceMaterial : public X_SharedDBRecord {
public:
    explicit X_SharedDBSurfaceMaterial(const R_Script& block);

    bool drawPolygons() const { return m_drawPolygons; }
    bool isMirror() const { return m_isMirror; }
    bool isFresnel() const { return m_isFresnel; }
    bool writesZBuffer() const { return m_writesZBuffer; }
    bool castNoShadows() const { return m_castNoShadows; }
    bool doNotExport() const { return m_doNotExport; }
    int getSortPriority() const { return m_sortPriority; }
    unsigned getDetailOffset() const { return m_detailOffset; }
    float getDefaultMaxEdgeLength() const { return m_defaultMaxEdgeLength; }

    bool bigProjectileCollides() const { return m_bigProjectileCollides; }
    bool smallProjectileCollides() const { return m_smallProjectileCollides; }
    bool smallProjectilePenetrates() const { return m_smallProjectilePenetrates; }
    bool genericCollides() const { return m_genericCollides; }
    bool playerCollides() const { return m_playerCollides; }
    bool enemyCollides() const { return m_enemyCollides; }
    bool cameraCollides() const { return m_cameraCollides; }
    bool lineOfSightCollides() const { return m_lineOfSightCollides; }

private:
    // Scripts fill in ints.
    int m_drawPolygons, m_isMirror, m_isFresnel, m_writesZBuffer, m_castNoShadows, m_doNotExport,
        m_sortPriority;
    unsigned m_detailOffset;
    float m_defaultMaxEdgeLength;
    int m_bigProjectileCollides, m_smallProjectileCollides, m_smallProjectilePenetrates, m_genericCollides,
        m_playerCollides, m_enemyCollides, m_cameraCollides, m_lineOfSightCollides;
};

// What a moving thing is made of.
class X_SharedDBPhysicalMaterial : public X_SharedDBRecord {
public:
    explicit X_SharedDBPhysicalMaterial(const R_Script& block);

    float getDensity() const { return m_density; }
    float getRestitution() const { return m_restitution; }
    float getFriction() const { return m_friction; }
    float getThicknessOfSurface() const { return m_thicknessOfSurface; }
    bool isHollow() const { return m_isHollow; }
    const std::string& getDecalName() const { return m_decalName; }

private:
    float m_density, m_restitution, m_friction, m_thicknessOfSurface;
    int m_isHollow;
    std::string m_decalName;
};

// The animations of a skin. Their names repeat from skin to skin, so the pool holds each once.
class X_SharedDBAnimationContainer {
public:
    using ReferenceMap = std::vector<std::pair<R_SharedString, short>>; // name to index, in pool order

    static R_SharedStringPool sm_ReferenceNamePool;

    explicit X_SharedDBAnimationContainer(const std::vector<std::string>& names);

    const ReferenceMap& getReferenceMap() const { return m_references; }
    // False, and the index stays, when the skin has no such animation.
    bool getAnimationIndex(int& index, const char* name) const {
        return m_names.findIndexByName(name, index);
    }

private:
    X_SharedDBContainer<X_SharedDBRecord> m_names;
    ReferenceMap m_references;
};

// The looks of a character.
class X_SharedDBSkin : public X_SharedDBRecord {
public:
    explicit X_SharedDBSkin(R_Script& block);
    const X_SharedDBAnimationContainer* getAnimationContainer() const { return &m_animations; }

private:
    X_SharedDBAnimationContainer m_animations;
};

// Which bones belong to which half of a body that holds a one-handed weapon.
class X_SharedDBSkeleton : public X_SharedDBRecord {
public:
    explicit X_SharedDBSkeleton(R_Script& block);

    int getOneHandedUpperBodyBoneCount() const { return static_cast<int>(m_upperBodyBones.size()); }
    const std::string& getOneHandedUpperBodyBoneName(int index) const { return m_upperBodyBones[index]; }
    int getOneHandedLowerBodyBoneCount() const { return static_cast<int>(m_lowerBodyBones.size()); }
    const std::string& getOneHandedLowerBodyBoneName(int index) const { return m_lowerBodyBones[index]; }

private:
    std::vector<std::string> m_upperBodyBones, m_lowerBodyBones;
};

// How a character's body falls when nothing moves it any more. Points lie in the space of their bone; in the
// pose without any animation the axes of all bones are parallel.
class X_SharedDBRagdoll : public X_SharedDBRecord {
public:
    // A bone that becomes a body of its own. Without a capsule, whose radius is then 0, its mesh is its form.
    struct Bone {
        std::string name;
        float massFraction, restitution, friction, inertiaScale;
        M_Vector3 capsuleStart, capsuleEnd;
        float capsuleRadius;
    };
    // Angles are in degrees.
    struct Joint {
        int parent, child;    // of the bones
        M_Vector3 start, end; // of the child: where it hangs, and where it points
        M_Vector3 bendAxis;
        float minimumBend, maximumBend, swayAngle,
            twistAngle; // sideways and about the bone: in either direction
    };
    // A bone of the model that takes no part, and the one that it follows.
    struct BoneRemap {
        std::string from, to;
    };

    explicit X_SharedDBRagdoll(R_Script& block);

    int getParticipatingBoneCount() const { return static_cast<int>(m_bones.size()); }
    const Bone& getParticipatingBone(int index) const { return m_bones[index]; }
    int getJointCount() const { return static_cast<int>(m_joints.size()); }
    const Joint& getJoint(int index) const { return m_joints[index]; }
    int getBoneRemapCount() const { return static_cast<int>(m_boneRemaps.size()); }
    const BoneRemap& getBoneRemap(int index) const { return m_boneRemaps[index]; }
    float getBulletImpulseMultiplier() const { return m_bulletImpulseMultiplier; }

private:
    std::vector<Bone> m_bones;
    std::vector<Joint> m_joints;
    std::vector<BoneRemap> m_boneRemaps;
    float m_bulletImpulseMultiplier;
};

class X_SharedDBSoundCategory : public X_SharedDBRecord {
public:
    explicit X_SharedDBSoundCategory(R_Script& block);
    const X_SharedDBContainer<X_SharedDBSound>* getSoundContainer() const { return &m_sounds; }

private:
    X_SharedDBContainer<X_SharedDBSound> m_sounds;
};
