#pragma once

#include "kavro/rendering/EntityRenderer.h"

// Entities without a body of their own, shown as markers in the colours of their kinds.

class KV_SphereRenderer : public KV_EntityRenderer {
public:
    using KV_EntityRenderer::KV_EntityRenderer;
    void renderOpaque() override { draw(false); }
    void renderTranslucent() override { draw(true); }
    bool isWithinHidingDistance() const override;

protected:
    virtual double getReach() const; // of what is drawn around its place

private:
    void draw(bool translucent) const;
};

class KV_DynPointLightRenderer : public KV_SphereRenderer {
public:
    using KV_SphereRenderer::KV_SphereRenderer;
    void renderTranslucent() override; // its falloff

protected:
    double getReach() const override;
};

class KV_SpotLightRenderer : public KV_EntityRenderer {
public:
    using KV_EntityRenderer::KV_EntityRenderer;
    void renderTranslucent() override;
    bool isWithinHidingDistance() const override;

protected:
    M_Vector3d getMiddle() const override; // of the surface
};

class KV_PortalRenderer : public KV_EntityRenderer {
public:
    using KV_EntityRenderer::KV_EntityRenderer;
    bool isWithinHidingDistance() const override;

protected:
    M_Vector3d getMiddle() const override; // of the exit
};

class KV_VolLightingBoxRenderer : public KV_EntityRenderer {
public:
    using KV_EntityRenderer::KV_EntityRenderer;
    void renderTranslucent() override;
    bool isWithinHidingDistance() const override;
};

class KV_PrefabContentRenderer : public KV_EntityRenderer {
public:
    using KV_EntityRenderer::KV_EntityRenderer;
};

class KV_LevelRenderer : public KV_EntityRenderer {
public:
    using KV_EntityRenderer::KV_EntityRenderer;
};
