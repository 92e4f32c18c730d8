#pragma once

#include "platform/max/ParamDlg.h"
#include "tools/modelhost/SceneMaterials.h"

// The materials of a scene with the pages that the plug-in has for them. OK keeps what was changed.
class MaterialEditor : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    explicit MaterialEditor(SceneMaterials& materials);
    ~MaterialEditor() override { close(); }

private:
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;
    void OnDiscard() { EndDialog(IDCANCEL); }
    void OnMaterial();
    LRESULT OnMap(WPARAM layer, LPARAM material);

    void show(max::MtlBase* thing); // in place of what was shown
    void close();

    SceneMaterials& m_materials;
    max::RollupPanel m_pages;
    max::ParamDlg* m_shown = nullptr;
};
