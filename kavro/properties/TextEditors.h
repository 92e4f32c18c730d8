#pragma once

#include "kavro/properties/ValueEditor.h"
#include "platform/windows/Button.h"
#include "platform/windows/Edit.h"
#include "platform/windows/SpinButtonCtrl.h"

#include <functional>

// Whether the new value of a row will do. By then the list has it; false brings the old one back.
using KV_OptionValidator = std::function<bool(int id)>;

// A field to type in. What is typed counts once it has been left.
class MFC_OptionEditCtrl : public CEdit, public MFC_OptionEditor {
    DECLARE_MESSAGE_MAP()

public:
    MFC_OptionEditCtrl(int id, KV_OptionValidator validator)
        : MFC_OptionEditor(id), m_validator(std::move(validator)) {}
    bool finish(CString& reason) override;

protected:
    virtual CString print() const = 0;
    virtual bool take(const CString& text, CString& reason) = 0; // as the value, if it is one
    virtual void keepOld() = 0;                                  // before that
    virtual void restoreOld() = 0;

    const CWnd& window() const override { return *this; }
    bool create(CWnd& list, const CRect& cell) override;
    void showValue() override { SetWindowText(print()); }
    void takeFocus() override; // what is typed replaces all
    void OnFieldLeft();

private:
    KV_OptionValidator m_validator;
};

template <class T> class KV_TypedEditor : public KV_ValueEditor<T, MFC_OptionEditCtrl> {
public:
    using KV_ValueEditor<T, MFC_OptionEditCtrl>::KV_ValueEditor;

protected:
    void keepOld() override { m_old = *this; }
    void restoreOld() override { static_cast<KV_OptionValue<T>&>(*this) = m_old; }

private:
    KV_OptionValue<T> m_old;
};

class MFC_OptionStringCtrl : public KV_TypedEditor<CString> {
public:
    using KV_TypedEditor<CString>::KV_TypedEditor;

protected:
    CString print() const override { return isMixed() ? KV_mixedText : shown(); }
    bool take(const CString& text, CString&) override {
        edit(text);
        return true;
    }
};

class MFC_OptionLongCtrl : public KV_TypedEditor<int> {
public:
    MFC_OptionLongCtrl(int id, int min, int max, KV_OptionValidator validator)
        : KV_TypedEditor(id, std::move(validator)), m_min(min), m_max(max) {}

protected:
    CString print() const override;
    bool take(const CString& text, CString& reason) override;

private:
    int m_min, m_max;
};

// Bounds are often single-precision numbers, so a value is compared with them as one: 0.1 is not below 0.1.
struct KV_RealRange {
    double min, max;
    bool includeMin = true, includeMax = true;

    bool contains(double value) const;
};

class MFC_OptionSpinCtrl : public CSpinButtonCtrl {
    DECLARE_MESSAGE_MAP()

public:
    std::function<void(int direction)> step;

protected:
    void OnStep(NMHDR* header, LRESULT* result);
};

class MFC_OptionFloatCtrl : public KV_TypedEditor<double> {
public:
    MFC_OptionFloatCtrl(int id, const KV_RealRange& range) : KV_TypedEditor(id, nullptr), m_range(range) {}

protected:
    CString print() const override;
    bool take(const CString& text, CString& reason) override;
    bool create(CWnd& list, const CRect& cell) override;
    void place(const CRect& cell) override;
    void show(bool visible) override;
    void enableWindows(bool enabled) override;

private:
    void step(int direction);

    KV_RealRange m_range;
    MFC_OptionSpinCtrl m_spin;
};

// The "..." behind a file name.
class MFC_BrowseButton : public CButton {
    DECLARE_MESSAGE_MAP()

public:
    std::function<void()> clicked;

protected:
    void OnClicked() { clicked(); }
};

// Which files a row names: several with ";" between them, or a folder.
struct KV_FileChoice {
    bool isFile = false;
    CString filter, defaultFolder;
    bool multiple = false;
};

class MFC_OptionFileCtrl : public MFC_OptionStringCtrl {
public:
    MFC_OptionFileCtrl(int id, KV_FileChoice choice, KV_OptionValidator validator)
        : MFC_OptionStringCtrl(id, std::move(validator)), m_choice(std::move(choice)) {}

protected:
    CString print() const override; // a name as people here write it
    bool take(const CString& text, CString& reason) override;
    bool create(CWnd& list, const CRect& cell) override;
    void place(const CRect& cell) override;
    void show(bool visible) override;
    void enableWindows(bool enabled) override;

private:
    void browse();

    KV_FileChoice m_choice;
    MFC_BrowseButton m_button;
};
