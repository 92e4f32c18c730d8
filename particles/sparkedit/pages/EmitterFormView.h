#pragma once

#include "particles/sparkedit/pages/BaseFormView.h"

// Adds where, when and how fast an emitter sets particles free.
class CEmitterFormView : public CBaseFormView {
    DECLARE_DYNAMIC(CEmitterFormView)
    DECLARE_MESSAGE_MAP()

protected:
    using CBaseFormView::CBaseFormView;

    void DoDataExchange(CDataExchange* dx) override;
    void fillLists() override;
    void enableFields() override;

private:
    void OnGraph(UINT button);
};
