#pragma once

#include "outside/maths/Vector3.h"
#include "scenedoc/document/HostInterfaces.h"

class KV_RenderingContext;

// Draws one entity. isVisible, called for the level, walks the tree below it and queues what is to be drawn.
class KV_EntityRenderer : public KV_EntityRendererInterface {
public:
    explicit KV_EntityRenderer(KV_LevelEntity* entity) : m_entity(entity) {}

    bool isVisible() override;
    void renderOpaque() override {}
    void renderTranslucent() override {}
    void setMarked(bool marked) override { m_marked = marked; }
    bool isMarked() const override { return m_marked; }

    virtual bool isWithinHidingDistance() const { return isWithinHidingDistance(0); }

protected:
    virtual M_Vector3d getMiddle() const; // of what is seen: a pivot may lie far from it
    // `extra` is a squared length, for things that reach beyond their middle.
    bool isWithinHidingDistance(double extra) const;
    bool isInView(const M_Vector3d& min, const M_Vector3d& max) const; // a box in the world
    bool showsLightmaps() const; // as the user has chosen for the whole view

    KV_LevelEntity* m_entity;

private:
    void drawLabel() const;

    bool m_marked = true; // false for one frame hides it
};

class KV_RendererFactory : public KV_EntityRendererFactory {
public:
    KV_EntityRendererInterface* createVolLightingBoxRenderer(KV_LevelEntity* entity) override;
    KV_EntityRendererInterface* createSpotLightRenderer(KV_LevelEntity* entity) override;
    KV_EntityRendererInterface* createTriMeshRenderer(KV_LevelEntity* entity) override;
    KV_EntityRendererInterface* createPrefabContentRenderer(KV_LevelEntity* entity) override;
    KV_EntityRendererInterface* createPortalRenderer(KV_LevelEntity* entity) override;
    KV_EntityRendererInterface* createSphereRenderer(KV_LevelEntity* entity) override;
    KV_EntityRendererInterface* createDynPointLightRenderer(KV_LevelEntity* entity) override;
    KV_EntityRendererInterface* createMeshRenderer(KV_LevelEntity* entity) override;
    KV_EntityRendererInterface* createLevelRenderer(KV_LevelEntity* entity) override;
};
