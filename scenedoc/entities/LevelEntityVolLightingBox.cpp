/*
 * Tests points and rays against a box centred on the entity and turned with it, and stores its
 * size and grid resolution. Points and rays are first brought into the box's own space, where each
 * axis can be compared with half the size. Only the bounding box goes the other way, from local
 * corners to the world.
 */
#include "scenedoc/entities/LevelEntityVolLightingBox.h"

#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/Stream.h"
#include "scenedoc/document/RecordVersion.h"

#include <limits>
#include <utility>

KV_LevelEntityVolLightingBox::KV_LevelEntityVolLightingBox()
    : KV_LevelEntity(KV_TYPE_VOL_LIGHTING_BOX, KV_PICTURE_VOL_LIGHTING_BOX) {}

KV_LevelEntityVolLightingBox::KV_LevelEntityVolLightingBox(const KV_LevelEntityVolLightingBox& other)
    : KV_LevelEntity(other), m_size(other.m_size), m_resolution(other.m_resolution) {
    createRenderer(&KV_EntityRendererFactory::createVolLightingBoxRenderer);
}

KV_LevelEntity* KV_LevelEntityVolLightingBox::clone() const {
    return R_new<KV_LevelEntityVolLightingBox>(*this);
}

bool KV_LevelEntityVolLightingBox::inside(const M_Vector3d& worldPoint) const {
    const M_Vector3d point = worldToObject(worldPoint);
    // For a size of 5, a local coordinate of 2.4 is inside and 2.5 is not. Writing the test as a
    // negated comparison puts NaN outside too.
    for (int axis = 0; axis < 3; ++axis)
        if (!(std::abs(point[axis]) < m_size[axis] / 2)) return false;
    return true;
}

void KV_LevelEntityVolLightingBox::calculateBoundingBox() {
    clearBoundingBox(m_bboxMin, m_bboxMax);
    // All eight corners are needed because a turned box reaches farther: with size 5 and 45
    // degrees about z, x and y extend to about 3.54 instead of 2.5.
    const M_Vector3d half = m_size * 0.5;
    for (double x : {-half.x, half.x})
        for (double y : {-half.y, half.y})
            for (double z : {-half.z, half.z})
                checkBoundingBox(worldTransform({x, y, z}), m_bboxMin, m_bboxMax);
}

void KV_LevelEntityVolLightingBox::saveEntitySpecificData(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_ENTITY_VOLLIGHTINGBOX_VERSION);
    file << m_size << m_resolution;
    file.closeChunk();
}

void KV_LevelEntityVolLightingBox::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_VOLLIGHTINGBOX_VERSION);
    data >> m_size >> m_resolution;
}

// Cuts the ray with the three pairs of faces. A ray from inside hits where it leaves.
bool KV_LevelEntityVolLightingBox::intersectRay(M_Vector3d& hit, double& distance, const M_Vector3d& origin,
                                                const M_Vector3d& direction, bool, bool inObjectSpace,
                                                PolygonFilter) {
    if (!isVisible()) return false;
    const M_Vector3d from = inObjectSpace ? origin : worldToObject(origin);
    const M_Vector3d along = inObjectSpace ? direction : vectorWorldToObject(direction);
    double enter = std::numeric_limits<double>::lowest(), leave = std::numeric_limits<double>::max();
    for (int axis = 0; axis < 3; ++axis) {
        const double half = m_size[axis] * 0.5;
        // A ray parallel to this pair of faces would divide by zero. It either misses altogether
        // or is not limited by this axis.
        if (along[axis] == 0) {
            if (std::abs(from[axis]) > half) return false;
            continue;
        }
        double first = (-half - from[axis]) / along[axis], second = (half - from[axis]) / along[axis];
        // A ray running towards the negative side meets the positive face first.
        if (first > second) std::swap(first, second);
        enter = std::max(enter, first);
        leave = std::min(leave, second);
        // The ray is in the box only between the latest entry and the earliest exit; an exit below
        // zero means the box lies behind it.
        if (enter > leave || leave < 0) return false;
    }
    // With size 5 along x, a ray from -10 enters at 7.5 and leaves at 12.5, giving 7.5. From the
    // centre it enters at -2.5, so the exit at 2.5 is taken.
    const double nearest = enter > 0 ? enter : leave;
    if (nearest > distance) return false;
    distance = nearest;
    // The ray parameter is the same in both spaces, so the hit comes straight from the caller's
    // ray, in the caller's space.
    hit = origin + direction * nearest;
    return true;
}
