/*
 * Gives dialog pages a way to bind controls to members once, instead of writing separate code for
 * filling in and reading out. The binding functions run in a page's constructor, before there is a
 * window, and so only queue up work: m_setUps for when the page opens, m_loads for each reload and
 * m_changes for the user's edits. The method add creates the window and runs the first two in that
 * order. Later messages from the controls arrive in OnCommand or OnWndMsg and are looked up by
 * control id.
 */
#pragma once

#include "maxplugins/qmmaterial/Resources.h"
#include "platform/max/ParamDlg.h"
#include "platform/windows/ComboBox.h"

#include <cmath>
#include <functional>
#include <initializer_list>

// A page of the material editor whose controls stand for members of a material or map. Each line in a page's
// constructor ties a control to its member: it says how the control is filled in and what a change of it
// does.
template <class Thing> class ParamPage : public CDialog {
public:
    // What a change is told to: the map's or material's users, and the editor too.
    enum Telling { Nobody, Users, UsersAndEditor };

    ParamPage(Thing* thing, max::IMtlParams* params) : m_thing(thing), m_params(params) {}
    ~ParamPage() override {
        for (max::ISpinnerControl* const spinner : m_spinners) max::ReleaseISpinner(spinner);
    }

    bool add(UINT dialogTemplate, const char* title) {
        // If no page was created there are no controls, so none of the queued work may run.
        if (!m_params->AddRollupPage(*this, dialogTemplate, title)) return false;
        for (const auto& set : m_setUps) set();
        reload();
        return true;
    }
    // Shows nothing by itself; call reload afterwards.
    void setThing(Thing* thing) { m_thing = thing; }
    void reload() {
        for (const auto& load : m_loads) load();
        // Last, because what is greyed depends on the members.
        enable();
    }

protected:
    // Greys what has no meaning at the moment.
    virtual void enable() {}

    void check(int id, bool Thing::*member, Telling telling) {
        onChange(id, telling,
                 [this, id, member] { m_thing->*member = button(id).GetCheck() == BST_CHECKED; });
        m_loads.push_back([this, id, member] { button(id).SetCheck(m_thing->*member); });
    }
    void combo(int id, int Thing::*member, Telling telling, std::initializer_list<int> strings) {
        // The strings are copied into a vector because the initializer list's array is gone by the
        // time the page opens.
        m_setUps.push_back([this, id, texts = std::vector<int>(strings)] {
            for (const int text : texts) box(id).AddString(GetString(text));
        });
        onChange(id, telling, [this, id, member] { m_thing->*member = box(id).GetCurSel(); });
        m_loads.push_back([this, id, member] { box(id).SetCurSel(m_thing->*member); });
    }
    struct Choice {
        int id, value;
    };
    // Each button stores its own value when clicked, and on loading is checked only if the member
    // equals that value. The values must therefore differ.
    void radio(int Thing::*member, Telling telling, std::initializer_list<Choice> choices) {
        for (const auto [id, value] : choices) {
            onChange(id, telling, [this, member, value = value] { m_thing->*member = value; });
            m_loads.push_back(
                [this, id = id, member, value = value] { button(id).SetCheck(m_thing->*member == value); });
        }
    }
    // Shows the member times `scale`.
    template <class Values, class Number> void spinner(int id, int edit, Number Values::*member,
                                                       Telling telling, int max, float step, float scale) {
        // An index rather than a pointer to the element, as the vector may move its contents when
        // another spinner is added.
        const std::size_t place = m_spinners.size();
        m_spinners.push_back(nullptr);
        m_setUps.push_back([=, this] {
            m_spinners[place] = step == 1 ? max::SetupIntSpinner(this, id, edit, 0, max, 0)
                                          : max::SetupFloatSpinner(this, id, edit, 0, float(max), 0, step);
        });
        onChange(id, telling, [=, this] {
            // Undoes the scale: 35 with a scale of 100 is stored as 0.35. A scale of 1 multiplies
            // by exactly 1, so whole numbers come back unchanged.
            m_thing->*member = Number(m_spinners[place]->GetFVal() * (scale == 1 ? 1 : 1 / scale));
        });
        // A scaled whole number must not lose one on its way through a float.
        m_loads.push_back([=, this] {
            const float value = float(m_thing->*member) * scale;
            // A product of 28.999998 is thus shown as 29, not 28. The false keeps the spinner from
            // reporting a change, so that loading does not store the value again.
            m_spinners[place]->SetValue(step == 1 ? std::round(value) : value, false);
        });
    }
    // A second call for the same id replaces the first.
    void onChange(int id, Telling telling, std::function<void()> store) {
        m_changes[id] = [this, telling, store = std::move(store)] {
            // The member is stored first, since greying and whoever is told both read the new
            // value.
            store();
            enable();
            if (telling != Nobody) m_thing->changed();
            if (telling == UsersAndEditor) m_params->MtlChanged();
        };
    }
    void onOpen(std::function<void()> setUp) { m_setUps.push_back(std::move(setUp)); }
    void onLoad(std::function<void()> load) { m_loads.push_back(std::move(load)); }

    // The helpers from here on need an open page and an id that is in its template.
    void enable(int id, bool on) { GetDlgItem(id)->EnableWindow(on); }
    void enableSpinner(int id, bool on) { static_cast<max::ISpinnerControl*>(GetDlgItem(id))->Enable(on); }
    CButton& button(int id) { return *static_cast<CButton*>(GetDlgItem(id)); }
    CComboBox& box(int id) { return *static_cast<CComboBox*>(GetDlgItem(id)); }

    BOOL OnCommand(WPARAM wParam, LPARAM lParam) override {
        const int code = HIWORD(wParam);
        const BOOL handled = CDialog::OnCommand(wParam, lParam);
        // Both codes are notifications that leave the control's id in the low word. Ids without a
        // binding are ignored by change.
        if (!handled && (code == BN_CLICKED || code == CBN_SELCHANGE)) change(LOWORD(wParam));
        return handled;
    }
    BOOL OnWndMsg(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) override {
        // Spinners and swatches report with messages of their own instead of WM_COMMAND, so they
        // are caught here and then passed on.
        if (message == max::CC_SPINNER_CHANGE || message == max::CC_COLOR_CHANGE) change(int(wParam));
        return CDialog::OnWndMsg(message, wParam, lParam, result);
    }
    // Enter and Escape end no page.
    void OnOK() override {}
    void OnCancel() override {}

    // Read by the bindings each time they run, which is what lets setThing move an open page to
    // another object.
    Thing* m_thing;
    max::IMtlParams* const m_params;

private:
    void change(int id) {
        if (const auto found = m_changes.find(id); found != m_changes.end()) found->second();
    }

    std::vector<std::function<void()>> m_setUps, m_loads;
    std::map<int, std::function<void()>> m_changes;
    // Null from binding until the page opens.
    std::vector<max::ISpinnerControl*> m_spinners;
};
