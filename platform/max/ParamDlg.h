#pragma once

#include "platform/max/Controls.h"
#include "platform/max/Material.h"
#include "platform/windows/Dialog.h"

#include <memory>

namespace max {

// For the material editor: the button of map wParam was clicked in the pages of the material in lParam.
inline constexpr UINT WM_TEXMAP_BUTTON = 0x4402;

// Where the pages of a material or map are shown, one below the other under its title.
class IMtlParams {
public:
    virtual ~IMtlParams() = default;

    // Makes the page's window from one of the caller's templates. Null when there is no such template.
    virtual HWND AddRollupPage(CDialog& page, UINT dialogTemplate, const char* title, DWORD flags = 0,
                               int category = 4000) = 0;
    virtual void DeleteRollupPage(HWND page) = 0;
    virtual bool IsRollupPanelOpen(HWND page) = 0;
    virtual int GetRollupScrollPos() = 0;
    virtual void SetRollupScrollPos(int position) = 0;
    virtual TimeValue GetTime() = 0;
    virtual void MtlChanged() = 0;
};

// What a material or map shows of itself there. Ends with DeleteThis.
class ParamDlg {
public:
    virtual ~ParamDlg() = default;

    virtual Class_ID ClassID() = 0;
    virtual void SetThing(ReferenceTarget* thing) = 0; // another one of its class
    virtual ReferenceTarget* GetThing() = 0;
    virtual void SetTime(TimeValue t) = 0;
    virtual void ReloadDialog() = 0;
    virtual void DeleteThis() = 0;
    virtual int FindSubTexFromHWND(HWND) { return -1; }
    virtual int FindSubMtlFromHWND(HWND) { return -1; }
};

// Carries maps from one map button to another.
class TexDADMgr : public DADMgr {
public:
    void Init(ParamDlg* dialog) { m_dialog = dialog; }

    ReferenceTarget* GetInstance(HWND from) override;
    bool OkToDrop(ReferenceTarget* thing, HWND to) override;
    void Drop(ReferenceTarget* thing, HWND to) override;

private:
    ISubMap* maps() const;

    ParamDlg* m_dialog = nullptr;
};

// Carries the name of a picture.
class DADBitmapCarrier : public ReferenceTarget {
public:
    SClass_ID SuperClassID() override { return 0x9003; }
    const char* GetName() const { return m_name.c_str(); }
    void SetName(const char* name) { m_name = name; }
    void DeleteThis() override {} // there is one for all

private:
    std::string m_name;
};
DADBitmapCarrier* GetDADBitmapCarrier();

// A window of pages that open and close with a click on their titles.
class RollupPanel : public CWnd, public IMtlParams {
public:
    HWND AddRollupPage(CDialog& page, UINT dialogTemplate, const char* title, DWORD flags,
                       int category) override;
    void DeleteRollupPage(HWND page) override;
    bool IsRollupPanelOpen(HWND page) override;
    int GetRollupScrollPos() override;
    void SetRollupScrollPos(int position) override;
    TimeValue GetTime() override { return 0; }
    void MtlChanged() override {}

    QWidget* clientWidget() const override;

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;

private:
    std::map<HWND, QWidget*> m_titles;
};

} // namespace max
