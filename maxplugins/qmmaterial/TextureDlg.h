/*
 * Declares the editor's side of a texture: one panel for picture and filtering, one for animation,
 * and the dialog that owns both. The dialog passes itself to the first panel twice, as the
 * receiver of button clicks and as the manager for dragging.
 */
#pragma once

#include "maxplugins/qmmaterial/ParamPage.h"
#include "maxplugins/qmmaterial/Resources.h"
#include "maxplugins/qmmaterial/Texture.h"

class QMTextureBasicPanel : public ParamPage<QMTexture> {
public:
    QMTextureBasicPanel(QMTexture* texture, QMTextureDlg& dialog, max::IMtlParams* params,
                        max::DADMgr* names);
    ~QMTextureBasicPanel() override;

    // Null until the page has been opened, so a drop cannot match the button before that.
    HWND bitmapButton() const { return m_bitmap ? m_bitmap->GetSafeHwnd() : nullptr; }

private:
    // The number of mipmaps can be edited only in manual mode.
    void enable() override { enableSpinner(1040, m_thing->m_mipmapMode == 1); }

    max::ICustButton* m_bitmap = nullptr;
};

class QMTextureAnimationPanel : public ParamPage<QMTexture> {
public:
    QMTextureAnimationPanel(QMTexture* texture, max::IMtlParams* params);
};

// What the editor shows of a texture: two pages. Names of pictures can be dragged from and to the bitmap
// button.
class QMTextureDlg : public max::ParamDlg, private max::DADMgr {
public:
    QMTextureDlg(max::IMtlParams* params, QMTexture* texture);
    ~QMTextureDlg() override;

    max::Class_ID ClassID() override { return QMTEXTURE_CLASS_ID; }
    void SetThing(max::ReferenceTarget* thing) override;
    max::ReferenceTarget* GetThing() override { return m_texture; }
    void SetTime(max::TimeValue t) override;
    void ReloadDialog() override;
    // Fits the creation with new in QMTexture::CreateParamDlg.
    void DeleteThis() override { delete this; }

    void loadBitmap(); // at the time that the editor shows
    void chooseBitmap();
    void reloadBitmap();

private:
    void take(const max::BitmapInfo& info);

    max::ReferenceTarget* GetInstance(HWND from) override;
    bool OkToDrop(max::ReferenceTarget* thing, HWND to) override;
    void Drop(max::ReferenceTarget* thing, HWND to) override;

    // The editor's interface and the texture are only referred to; the destructor deletes neither.
    max::IMtlParams* m_params;
    QMTexture* m_texture;
    max::TimeValue m_time;
    // Built after the three members above and destroyed before them, so the panels can rely on the
    // dialog's pointers.
    QMTextureBasicPanel m_basic;
    QMTextureAnimationPanel m_animation;
};
