/*
 * Declares the material editor's three pages and the dialog that owns them as members. Each page
 * binds its controls in its constructor and overrides enable to grey those without effect. The
 * dialog passes the editor's calls on to the pages and points to a material that it does not own.
 */
#pragma once

#include "maxplugins/qmmaterial/Material.h"
#include "maxplugins/qmmaterial/ParamPage.h"
#include "maxplugins/qmmaterial/Resources.h"

#include <array>

class QMMaterialBasicPanel : public ParamPage<QMMaterial> {
public:
    QMMaterialBasicPanel(QMMaterial* material, max::IMtlParams* params);
    ~QMMaterialBasicPanel() override;

private:
    // The place is an index into m_swatches, the id that of the control.
    void swatch(std::size_t place, int id, max::Color QMMaterialValues::*color);
    void enable() override;

    // Null until the page is opened; released by the destructor.
    std::array<max::IColorSwatch*, 3> m_swatches{};
};

class QMMaterialTexturesPanel : public ParamPage<QMMaterial> {
public:
    // A click on a map's button goes to the editor.
    QMMaterialTexturesPanel(QMMaterial* material, max::IMtlParams* params, HWND editor, max::DADMgr* maps);
    ~QMMaterialTexturesPanel() override;

    int findLayer(HWND button) const; // -1 for any other window

private:
    void enable() override;

    // Indexed by Layer, null until the page is opened.
    std::array<max::ICustButton*, QMMaterial::LayerCount> m_buttons{};
};

class QMMaterialModelingPanel : public ParamPage<QMMaterial> {
public:
    QMMaterialModelingPanel(QMMaterial* material, max::IMtlParams* params);

private:
    void enable() override;
};

// What the editor shows of a material: three pages.
class QMMaterialDlg : public max::ParamDlg {
public:
    QMMaterialDlg(HWND editor, max::IMtlParams* params, QMMaterial* material);
    ~QMMaterialDlg() override;

    max::Class_ID ClassID() override { return QMMATERIAL_CLASS_ID; }
    void SetThing(max::ReferenceTarget* thing) override;
    max::ReferenceTarget* GetThing() override { return m_material; }
    void SetTime(max::TimeValue t) override;
    void ReloadDialog() override;
    // The dialog must have been made with new, as CreateParamDlg does.
    void DeleteThis() override { delete this; }
    int FindSubTexFromHWND(HWND window) override { return m_textures.findLayer(window); }

    // Only the textures page shows maps and their switches, so the others are left alone.
    void reloadLayers() { m_textures.reload(); }
    void invalidate();

private:
    max::IMtlParams* m_params;
    QMMaterial* m_material;
    max::TimeValue m_time;
    // Declared before the pages, so that it is destroyed after the buttons that were given its
    // address.
    max::TexDADMgr m_maps;
    QMMaterialBasicPanel m_basic;
    QMMaterialTexturesPanel m_textures;
    QMMaterialModelingPanel m_modeling;
};
