#pragma once

#include "particles/sparkedit/pages/ElementFormView.h"

// The page of a PSE_Particle: how it looks over its life.
class CParticleFormView : public CElementFormView {
    DECLARE_DYNCREATE(CParticleFormView)
    DECLARE_MESSAGE_MAP()

public:
    CParticleFormView();
    static void addTemplate();

protected:
    void DoDataExchange(CDataExchange* dx) override;
    void fillLists() override;
    void enableFields() override;

private:
    void OnGraph(UINT button);
    void OnImportBitmaps();
};
