#pragma once

#include "scenedoc/entities/LevelEntity.h"

// A box in which the light is sampled on a regular grid. It turns with the entity and stands about its
// position.
class KV_LevelEntityVolLightingBox : public KV_LevelEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_VOLLIGHTINGBOX_VERSION = 1;

    KV_LevelEntityVolLightingBox();
    KV_LevelEntityVolLightingBox(const KV_LevelEntityVolLightingBox& other);

    const M_Vector3d& getSize() const { return m_size; } // of the whole box, not from its centre
    void setSize(const M_Vector3d& size) {
        m_size = size;
        invalidateBounds();
    }
    int getResolution() const { return m_resolution; }
    void setResolution(int resolution) { m_resolution = resolution; }
    bool inside(const M_Vector3d& worldPoint) const; // the faces are outside
    void calculateBoundingBox() override;

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    bool intersectRay(M_Vector3d& hit, double& distance, const M_Vector3d& origin,
                      const M_Vector3d& direction, bool cullBackFaces, bool inObjectSpace,
                      PolygonFilter skip) override;
    bool onCanAdd(int typeId) const override { return typeId == KV_TYPE_VOL_LIGHTING_BOX; }

private:
    M_Vector3d m_size{5, 5, 5};
    int m_resolution = 1;
};
