/*
 * Makes one shape for each participating bone, in the description's order, so that a bone's index
 * is also its shape's. A bone with a capsule radius becomes a capsule; for the others the model's
 * object gives a geometry, and a convex shape is built on it.
 */
#include "runtime/bodysim/RagdollGeometry.h"

#include "bedrock/Memory.h"
#include "bedrock/Profile.h"
#include "outside/commonstore/Records.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokHelpers.h"
#include "runtime/zoneaids/Verbose.h"

void X_RagdollGeometry::construct(const std::vector<P_VirtualObject*>* boneObjects,
                                  const X_SharedDBRagdoll* description) {
    const R_Profile profile("Bone Geometry");
    const R_MemoryScope scope("Physical Simulation");
    destruct();
    try {
        for (int i = 0; i < description->getParticipatingBoneCount(); ++i) {
            const X_SharedDBRagdoll::Bone& bone = description->getParticipatingBone(i);
            if (bone.capsuleRadius > 0) {
                hkVector4 start, end;
                X_Convert::toHVector4(start, bone.capsuleStart);
                X_Convert::toHVector4(end, bone.capsuleEnd);
                m_shapes.push_back(std::make_shared<hkCapsuleShape>(start, end, bone.capsuleRadius));
                // boneObjects is not looked at for a capsule, so it may be null if all bones have
                // one.
                continue;
            }
            std::vector<std::string> warnings;
            m_geometries.push_back(X_HavokHelpers::createBoneGeometry(warnings, *boneObjects->at(i)));
            for (const std::string& warning : warnings) X_Verbose::print("%s", warning.c_str());
            m_shapes.push_back(
                X_HavokHelpers::createConvexShape(m_geometries.back(), "<unknown ragdoll bone>"));
        }
    } catch (...) {
        // No destructor runs when the constructor fails, so the geometries made so far are freed
        // here.
        destruct();
        throw;
    }
}

void X_RagdollGeometry::destruct() {
    m_shapes.clear();
    for (X_HavokGeometry* geometry : m_geometries) X_HavokHelpers::freeBoneGeometry(geometry);
    m_geometries.clear();
}
