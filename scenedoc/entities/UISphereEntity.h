#pragma once

#include "outside/mathgfx/Color.h"
#include "scenedoc/entities/LevelEntity.h"

#include <string>

// The base of every kind that the editor shows as a sphere.
class KV_UISphereEntity : public KV_LevelEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_UISPHERE_VERSION = 1;

    KV_UISphereEntity(const KV_UISphereEntity& other);
    KV_UISphereEntity& operator=(const KV_UISphereEntity& other);

    double getRadius() const { return m_radius; }
    virtual void setRadius(double radius);
    virtual G_Color getColor() const = 0;
    // The record of the shared game database that the entity stands for.
    const std::string& getSharedDBName() const { return m_sharedDBName; }
    void setSharedDBName(const std::string& name, bool check);

    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    void handleHierarchy(const M_Vector3d& parentPosition, const M_Matrix3d& parentRotation,
                         bool force) override;
    bool intersectRay(M_Vector3d& hit, double& distance, const M_Vector3d& origin,
                      const M_Vector3d& direction, bool cullBackFaces, bool inObjectSpace,
                      PolygonFilter skip) override;
    void calculateBoundingBox() override; // in its own space

protected:
    KV_UISphereEntity(KV_EntityTypeId typeId, KV_EntityPicture picture, double radius = 1.0);

    // For kinds without data of their own: the bounds come with the common data.
    void takeRadiusFromBounds() { setRadius(m_boundingRadius > 0 ? m_boundingRadius : m_radius); }

private:
    double m_radius = 1.0;
    std::string m_sharedDBName;
};
