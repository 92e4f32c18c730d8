#pragma once

#include "kavro/properties/ValueEditor.h"
#include "platform/windows/Button.h"
#include "platform/windows/ComboBox.h"

#include <functional>
#include <vector>

// What the user clicks.
class MFC_OptionClickCtrl : public CButton, public MFC_OptionEditor {
    DECLARE_MESSAGE_MAP()

public:
    using MFC_OptionEditor::MFC_OptionEditor;

protected:
    virtual void OnClicked() = 0;
    const CWnd& window() const override { return *this; }
    bool createButton(CWnd& list, const CRect& cell, const char* text, DWORD kind);
};

// With `isRadio` it shows that it belongs to others, and stays on when it is clicked; who made it turns these
// off.
class MFC_OptionCheckCtrl : public KV_ValueEditor<bool, MFC_OptionClickCtrl> {
public:
    using Callback = std::function<void(int id)>; // after each change by the user

    MFC_OptionCheckCtrl(int id, bool isRadio, Callback changed)
        : KV_ValueEditor(id), m_isRadio(isRadio), m_changed(std::move(changed)) {}

protected:
    bool create(CWnd& list, const CRect& cell) override;
    void showValue() override;
    void OnClicked() override;

private:
    bool m_isRadio;
    Callback m_changed;
};

class MFC_OptionColorCtrl : public KV_ValueEditor<COLORREF, MFC_OptionClickCtrl> {
public:
    using KV_ValueEditor::KV_ValueEditor;
    void DrawItem(DRAWITEMSTRUCT* item) override;

protected:
    bool create(CWnd& list, const CRect& cell) override;
    void showValue() override { Invalidate(); }
    void OnClicked() override;
};

// Runs what an event id stands for, with the list as the view that it came from.
class MFC_OptionButtonCtrl : public MFC_OptionClickCtrl {
public:
    MFC_OptionButtonCtrl(int id, const CString& caption, unsigned eventId)
        : MFC_OptionClickCtrl(id), m_caption(caption), m_eventId(eventId) {}

protected:
    bool create(CWnd& list, const CRect& cell) override;
    void showValue() override {}
    void OnClicked() override;

private:
    CString m_caption;
    unsigned m_eventId;
};

class MFC_OptionListCtrl : public CComboBox, public MFC_OptionEditor {
    DECLARE_MESSAGE_MAP()

public:
    using MFC_OptionEditor::MFC_OptionEditor;

protected:
    virtual void OnChosen() = 0;
    const CWnd& window() const override { return *this; }
};

// One of several texts. What an object has is shown and kept even when it is none of them.
class MFC_OptionEnumCtrl : public KV_ValueEditor<CString, MFC_OptionListCtrl> {
public:
    MFC_OptionEnumCtrl(int id, const std::vector<CString>& choices)
        : KV_ValueEditor(id), m_choices(choices) {}
    void setChoices(const std::vector<CString>& choices) { m_choices = choices; }

protected:
    bool create(CWnd& list, const CRect& cell) override;
    void showValue() override;
    void OnChosen() override;

private:
    std::vector<CString> m_choices;
};
