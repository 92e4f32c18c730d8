#pragma once

#include "drivers/dx8drv/MaterialInfo.h"

// Lays out a material's layers in passes.
//
// Each layer comes apart into steps, which put a texture or the light onto what lies below. The first pass
// computes the material's colour itself, so it takes every kind of step. What no longer fits goes into
// further passes, which reach the screen only by adding to it or multiplying it: these take further steps of
// the same kind only.
//
// A bump map is no step of its own: it moves the texture that lies on it.
class P_D3DPassFinder : P_MaterialDefinitions {
public:
    P_D3DPassFinder(P_D3D& driver, const P_MaterialInfo& info, const P_LayerArray& layers,
                    const P_BumpKinds& bumps);

    // Throws P_DriverException_Failed when the device cannot draw them.
    std::vector<D3DPassInfo> find();

private:
    enum Source { TEXTURE, DIFFUSE, SPECULAR };
    struct Step {
        Source source;
        BLENDING_MODE blending; // onto what lies below; opaque ones replace it
        int layer;
        bool doubled = false;
        bool alone = false;  // with nothing below it in the pass, since the next step belongs to it
        bool masked = false; // tells how much of the one before counts
    };

    bool isBump(int layer) const;
    bool isMoved(int layer) const; // by the bump map below it
    int countUnits(int layer) const { return isMoved(layer) ? 2 : 1; }
    void readSteps();
    void readLight(std::uint32_t word, int layer);

    void start(const Step& step); // the first pass
    void open(const Step& step);  // a further one
    bool combine(const Step& step);
    bool combineMasked(const Step& texture, const Step& mask);
    const char* findObstacle(const Step& step) const;
    void add(D3DPassInfo& pass, const Step& step, bool first) const;
    D3DPassInfo fade(D3DPassInfo pass) const;
    void finishPass();
    void addFog();
    bool isValid(const D3DPassInfo& pass) const;
    void requireValid(bool blends) const; // the open pass

    bool setBlending(D3DPassInfo& pass, BLENDING_MODE blending, bool doubled = false) const;
    D3DPassInfo::Stage makeStage(unsigned colorOperation, unsigned first, unsigned second) const;
    D3DPassInfo::Stage makeTextureStage(int layer, unsigned colorOperation) const;
    D3DPassInfo::Stage makeBumpStage(int layer) const;
    void addTexture(D3DPassInfo& pass, int layer, D3DPassInfo::Stage stage) const; // and what moves it
    D3DPassInfo::Stage makeMaskStage(int layer, unsigned masked) const;
    void setAlpha(D3DPassInfo::Stage& stage, int layer, BLENDING_MODE blending) const;

    P_D3D& m_driver;
    const P_MaterialInfo& m_info;
    const P_LayerArray& m_layers;
    const P_BumpKinds m_bumps;
    const int m_units; // textures in one pass
    int m_lowest = 0;  // the first layer that is seen
    std::vector<Step> m_steps;
    bool m_hasFogLayer = false;

    std::vector<D3DPassInfo> m_passes;
    D3DPassInfo m_pass;                     // the open one
    BLENDING_MODE m_kind = BLENDING_OPAQUE; // of a further pass
    bool m_fades = false;                   // it multiplies only as far as the surface is opaque
};
