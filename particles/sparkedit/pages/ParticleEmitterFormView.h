#pragma once

#include "particles/sparkedit/pages/EmitterFormView.h"

// The page of a PSE_ParticleEmitter: with what an emission does to its particles, and its light.
class CParticleEmitterFormView : public CEmitterFormView {
    DECLARE_DYNCREATE(CParticleEmitterFormView)
    DECLARE_MESSAGE_MAP()

public:
    CParticleEmitterFormView();
    static void addTemplate();

protected:
    void DoDataExchange(CDataExchange* dx) override;

private:
    void OnGraph(UINT button);
    void OnUseLight();
};
