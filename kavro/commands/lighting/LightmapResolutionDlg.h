#pragma once

#include "kavro/commands/lighting/LightmapResolution.h"
#include "platform/windows/Dialog.h"

// Asks for a lightmap resolution, and what the new lightmaps are to be.
class MFC_LightmapResolutionDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    // With `lockOptions` it only asks for the resolution.
    MFC_LightmapResolutionDlg(const CString& caption, const CString& text, bool lockOptions,
                              CWnd* parent = nullptr);
    void setPolygon(const KV_Polygon* polygon) { m_polygon = polygon; } // whose size in texels is shown
    const CString& getText() const { return m_text; }
    float getResolution() const;
    static const KV_NewLightmap& getChoice(); // the one that was confirmed last

    static void addTemplate(); // for the start of the program

protected:
    BOOL OnInitDialog() override;
    void DoDataExchange(CDataExchange* dx) override;
    void onEditColor();
    void onTextChange();

private:
    void showColor();

    CString m_caption, m_text;
    COLORREF m_color;
    int m_option;
    bool m_lockOptions;
    const KV_Polygon* m_polygon = nullptr;
};
