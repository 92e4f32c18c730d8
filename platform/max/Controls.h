#pragma once

#include "platform/max/Math.h"
#include "platform/windows/Button.h"
#include "platform/windows/Edit.h"
#include "platform/windows/SpinButtonCtrl.h"

// The controls of the modelling program's pages. In a dialog's template they are SPIN, PUSHBUTTON and
// PUSHBUTTON with BS_OWNERDRAW; each function here takes one of them over, and the caller releases it before
// the dialog ends.
namespace max {

// For the dialog, when the user has changed a control: its id, and the control in lParam.
inline constexpr UINT CC_SPINNER_CHANGE = WM_USER + 600, CC_COLOR_CHANGE = WM_USER + 603;

// A number in a field that two arrows count up and down. What is typed counts once the field is left.
class ISpinnerControl : public CSpinButtonCtrl {
    DECLARE_MESSAGE_MAP()

public:
    float GetFVal() const { return m_value; }
    void SetValue(float value, bool notify);
    void SetLimits(float min, float max) { m_min = min, m_max = max; }
    void Enable(bool enable = true);

private:
    friend ISpinnerControl* setUpSpinner(CWnd*, int, int, float, float, float, float, bool);

    class Field : public CEdit {
        DECLARE_MESSAGE_MAP()

    public:
        explicit Field(ISpinnerControl& spinner) : m_spinner(spinner) {}

    private:
        void left() { m_spinner.take(); }

        ISpinnerControl& m_spinner;
    };

    void counted(NMHDR* header, LRESULT* result);
    void take(); // what was typed
    void show();

    Field m_field{*this};
    float m_value = 0, m_min = 0, m_max = 0, m_step = 1;
    bool m_isWhole = false;
};

ISpinnerControl* SetupIntSpinner(CWnd* dialog, int spinner, int edit, int min, int max, int value);
ISpinnerControl* SetupFloatSpinner(CWnd* dialog, int spinner, int edit, float min, float max, float value,
                                   float step = 0.1f);
void ReleaseISpinner(ISpinnerControl* spinner);

// Carries things from one control to another while the mouse is held down.
class DADMgr {
public:
    virtual ~DADMgr() = default;
    virtual class ReferenceTarget* GetInstance(HWND from) = 0; // null where there is nothing to take
    virtual bool OkToDrop(ReferenceTarget* thing, HWND to) = 0;
    virtual void Drop(ReferenceTarget* thing, HWND to) = 0;
};

class ICustButton : public CButton {
    DECLARE_MESSAGE_MAP()

public:
    void SetText(const char* text) { SetWindowText(text); }
    void SetTooltip(const char* text);
    void SetDADMgr(DADMgr* manager) { m_manager = manager; }

private:
    void OnLButtonUp(UINT flags, CPoint point);

    DADMgr* m_manager = nullptr;
};
ICustButton* GetICustButton(CWnd* dialog, int id);
void ReleaseICustButton(ICustButton* button);

// A button in a colour, which a click changes.
class IColorSwatch : public CButton {
    DECLARE_MESSAGE_MAP()

public:
    COLORREF GetColor() const { return m_color; }
    void SetColor(COLORREF color, bool notify = false);
    void SetColor(const Color& color, bool notify = false);
    void DrawItem(DRAWITEMSTRUCT* item) override;

private:
    void choose();

    COLORREF m_color = 0;
};
IColorSwatch* GetIColorSwatch(CWnd* dialog, int id);
void ReleaseIColorSwatch(IColorSwatch* swatch);

} // namespace max
