#pragma once

#include "outside/enginecore/materials/MaterialInfo.h"

#include <vector>

class P_D3D;

// One pass of a material. States go through the driver's cache.
struct D3DPassInfo {
    struct StageState {
        unsigned state, value;
        bool operator==(const StageState&) const = default;
    };
    struct Stage {
        int texture = -1;       // of the material; -1 for none
        int coordinateSet = -1; // of the material
        std::vector<StageState> states;
        bool operator==(const Stage&) const = default;
    };
    enum Fog { NO_FOG, MATERIAL_FOG, BLACK_FOG, WHITE_FOG }; // what fog turns this pass into

    std::vector<Stage> stages; // the one behind them is switched off
    bool blending = false, alphaTest = false;
    unsigned sourceBlend = 0, destinationBlend = 0;
    Fog fog = NO_FOG;
    bool operator==(const D3DPassInfo&) const = default;
};

// The passes in which the device draws a material's layers: as few as it can do.
class P_D3DMaterialInfo : public P_DeviceMaterialInfo, public P_MaterialDefinitions {
public:
    P_D3DMaterialInfo(P_D3D& driver, P_MaterialInfo& info) : m_driver(driver), m_info(info) {}

    void validate(const P_LayerArray& layers) override;
    void endValidation() override;
    int getPassCount() const override { return int(m_passes.size()); }
    const D3DPassInfo& getD3DPassInfo(int pass) const { return m_passes[pass]; }

    // Everything of the pass but its textures, which each material has of its own.
    void apply(int pass) const;

private:
    P_D3D& m_driver;
    P_MaterialInfo& m_info;
    std::vector<D3DPassInfo> m_passes;
};
