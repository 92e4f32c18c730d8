#pragma once

#include "platform/mfc/String.h"
#include "platform/windows/Wnd.h"

#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

// What the rows of several objects show when these differ.
inline const CString KV_mixedText = "---";

// The field in a row of a property list. Its window is made when the row is first seen.
class MFC_OptionEditor {
public:
    explicit MFC_OptionEditor(int id) : m_id(id) {}
    MFC_OptionEditor(const MFC_OptionEditor&) = delete;
    MFC_OptionEditor& operator=(const MFC_OptionEditor&) = delete;
    virtual ~MFC_OptionEditor() = default;

    int getId() const { return m_id; }
    void draw(CWnd& list, const CRect& cell);
    virtual void show(bool visible);
    void refresh(); // its window shows the value
    bool focus();   // false when it cannot be edited; a row not seen yet takes the focus when it is
    bool hasFocus() const;
    bool isEnabled() const { return m_enabled; }
    void setEnabled(bool enabled);

    // Takes over what has been typed. False, with the reason, when that is no value.
    virtual bool finish(CString& /*reason*/) { return true; }
    virtual bool isEdited() const { return false; } // by the user, since the list was filled
    virtual void forget() {}                        // the next value counts as the first

protected:
    virtual const CWnd& window() const = 0;
    CWnd& window() { return const_cast<CWnd&>(std::as_const(*this).window()); }
    virtual bool create(CWnd& list, const CRect& cell) = 0;
    virtual void place(const CRect& cell) { window().MoveWindow(cell); }
    virtual void showValue() = 0;
    virtual void takeFocus() { window().SetFocus(); }
    virtual void enableWindows(bool enabled) { window().EnableWindow(enabled); }

private:
    int m_id;
    bool m_enabled = true, m_focusRequested = false;
};

// The fields of one list, each id once, in the order in which Tab visits them.
class KV_OptEditList {
public:
    MFC_OptionEditor* find(int id) const; // or null
    MFC_OptionEditor* at(int index) const;
    int indexOf(const MFC_OptionEditor* editor) const; // -1 when it is not there
    int count() const { return static_cast<int>(m_editors.size()); }
    void add(std::unique_ptr<MFC_OptionEditor> editor);
    void deleteAll();

    auto begin() const { return m_editors.begin(); }
    auto end() const { return m_editors.end(); }

private:
    std::vector<std::unique_ptr<MFC_OptionEditor>> m_editors;
    std::unordered_map<int, MFC_OptionEditor*> m_byId;
};
