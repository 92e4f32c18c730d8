/*
 * Holds the one set of counters that the wrapper's classes share, and the names under which they
 * are displayed. The name tables are indexed by the enumerators, so both have to change together.
 */
#include "render/dxshim/Stats.h"

D::Stats* D::Stats::getInstance() {
    // Built on the first call, so it is ready however early a caller asks.
    static Stats instance;
    return &instance;
}

const char* D::Stats::getName(DynamicStat stat) {
    // In the order of the enumerators. Too many names would not compile, but a forgotten one would
    // leave a null pointer at the end.
    static constexpr const char* names[DynamicStatCount] = {"SetRenderState",
                                                            "SetTextureStageState",
                                                            "SetSamplerState",
                                                            "SetTransform",
                                                            "SetStreamSource",
                                                            "SetIndices",
                                                            "SetVertexShader",
                                                            "SetPixelShader",
                                                            "SetVertexShaderConstant",
                                                            "SetPixelShaderConstant",
                                                            "SetTexture",
                                                            "DrawPrimitive",
                                                            "DrawIndexedPrimitive",
                                                            "VB lock",
                                                            "IB lock"};
    return stat >= 0 && stat < DynamicStatCount ? names[stat] : "???";
}

const char* D::Stats::getName(StaticStat stat) {
    static constexpr const char* names[StaticStatCount] = {"VB count", "IB count", "Texture count",
                                                           "VB bytes", "IB bytes", "Texture bytes"};
    return stat >= 0 && stat < StaticStatCount ? names[stat] : "???";
}
