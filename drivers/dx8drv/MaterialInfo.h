#pragma once

#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/MaterialInfo.h"

#include <array>
#include <map>
#include <vector>

class P_D3D;
class P_Material;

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
    enum Fog { NO_FOG, MATERIAL_FOG, BLACK_FOG, WHITE_FOG, GREY_FOG }; // what fog turns this pass into

    std::vector<Stage> stages; // the one behind them is switched off
    bool blending = false;
    bool alphaTest = false; // its alpha is the material's, which may be tested
    bool specular = false;  // the highlights of lights come on top
    // Multiplies all that it covers, also what shows through. Only where the alpha test keeps the rest out
    // may it be drawn.
    bool coversAll = false;
    unsigned sourceBlend = 0, destinationBlend = 0;
    unsigned textureFactor = 0; // a colour for its stages; black unless something is masked or fades
    Fog fog = NO_FOG;
    bool operator==(const D3DPassInfo&) const = default;
};

// Of each texture of a material: BUMP, LUMINANCE_BUMP, or ORDINARY for all that is seen itself.
using P_BumpKinds = std::array<P_Map::Kind, P_MaterialDefinitions::MAXIMUM_LAYERS>;

// The passes in which the device draws a material's layers: as few as it can do. PassFinder.h finds them.
class P_D3DMaterialInfo : public P_DeviceMaterialInfo, public P_MaterialDefinitions {
public:
    P_D3DMaterialInfo(P_D3D& driver, P_MaterialInfo& info) : m_driver(driver), m_info(info) {}

    void validate(const P_LayerArray& layers) override;
    void endValidation() override;
    int getPassCount() const override { return int(m_passes->size()); }
    const D3DPassInfo& getD3DPassInfo(int pass) const { return (*m_passes)[pass]; }

    // Copies of a material share its layers, but one may have a bump map where another has a picture. To be
    // called before a material is drawn.
    void adaptTo(const P_Material& material);

    // Everything of the pass but what copies of the material have of their own: textures, alpha test and fog.
    void apply(int pass) const;
    static void apply(P_D3D& driver, const D3DPassInfo& pass);

private:
    void findPasses(const P_LayerArray& layers, const P_BumpKinds& bumps);
    void verboseStages() const;

    P_D3D& m_driver;
    P_MaterialInfo& m_info;
    std::map<P_BumpKinds, std::vector<D3DPassInfo>> m_found;
    P_BumpKinds m_bumps{};                              // of the material that is drawn
    const std::vector<D3DPassInfo>* m_passes = nullptr; // for these
};
