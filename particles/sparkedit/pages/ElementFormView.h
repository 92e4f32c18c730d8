#pragma once

#include "particles/sparkedit/pages/BaseFormView.h"

// Adds what the air and the ground do to an element.
class CElementFormView : public CBaseFormView {
    DECLARE_DYNAMIC(CElementFormView)

protected:
    using CBaseFormView::CBaseFormView;

    void DoDataExchange(CDataExchange* dx) override;
    void fillLists() override;
};
