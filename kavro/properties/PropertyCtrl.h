#pragma once

#include "kavro/properties/ChoiceEditors.h"
#include "kavro/properties/TextEditors.h"
#include "platform/windows/ListCtrl.h"

#include <utility>

// The list of a property sheet: a row for each option, with a field for its value.
//
// First come the rows, then their values, one call for each object that the sheet edits. Where objects
// differ, the row shows so and has no value until the user gives it one.
class MFC_PropertyCtrl : public CListCtrl {
    DECLARE_MESSAGE_MAP()

public:
    static constexpr int RowHeight = 20, MinimumColumnWidth = 60; // larger fonts need higher rows

    // --- rows. Options have ids above those of separators, which are counted from 0.
    void addRow(const CString& label, int id);
    void addHeader(const CString& label) { addRow(label, HeaderId); }
    int addSeparator();        // the next one's id
    int findRow(int id) const; // -1 when there is none
    bool hasRow(int id) const { return m_rows.count(id) != 0; }
    void clear();

    // --- values
    void addIntOption(int id, int value, int min, int max, KV_OptionValidator validator = nullptr);
    void addRealOption(int id, double value, const KV_RealRange& range);
    void addTextOption(int id, const CString& text, KV_OptionValidator validator = nullptr);
    void addEnumOption(int id, const CString& text, const std::vector<CString>& choices);
    void addFileOption(int id, const CString& path, const KV_FileChoice& choice,
                       KV_OptionValidator validator = nullptr);
    void addCheckOption(int id, bool checked, bool isRadio = false,
                        MFC_OptionCheckCtrl::Callback changed = nullptr);
    void addColorOption(int id, COLORREF color);
    void addButtonOption(int id, const CString& caption, unsigned eventId);
    // False, and `value` stays, when the option is of another kind or has no value for all.
    bool getIntOption(int id, int& value) const { return get(id, value); }
    bool getRealOption(int id, double& value) const { return get(id, value); }
    bool getTextOption(int id, CString& value) const { return get(id, value); }
    bool getCheckOption(int id, bool& value) const { return get(id, value); }
    bool getColorOption(int id, COLORREF& value) const { return get(id, value); }

    bool isEdited(int id) const;
    bool isEdited() const; // any of them
    // As if the user had given the row that value.
    template <class T> void editOption(int id, const T& value) {
        MFC_OptionEditor* const editor = m_editors.find(id);
        auto* const option = dynamic_cast<KV_OptionValue<T>*>(editor);
        if (!option) return;
        option->edit(value);
        editor->refresh();
    }
    void resetOption(int id); // the next value replaces what is there: the objects have changed
    void enableOption(int id, bool enabled);
    void focusOption(int id);
    // Takes over what has been typed. False when something is no value: the user has been told, and is there.
    bool finish();
    void forgetTyped(); // what nobody has taken over yet: a field that the user leaves has it checked

    void DrawItem(DRAWITEMSTRUCT* row) override;
    BOOL PreTranslateMessage(MSG* message) override;

protected:
    void PreSubclassWindow() override;
    LRESULT OnMeasureItem(WPARAM, LPARAM measure);
    void OnVScroll(UINT code, UINT position, CWnd* bar);
    void OnSize(UINT type, int width, int height);
    void OnLButtonDown(UINT flags, CPoint point);
    void OnKeyDown(UINT key, UINT repeatCount, UINT flags);
    void OnDestroy();

private:
    static constexpr int HeaderId = -1;

    template <class Editor, class T, class... Arguments>
    Editor* add(int id, const T& value, Arguments&&... arguments);
    template <class T> bool get(int id, T& value) const {
        const auto* const option = dynamic_cast<const KV_OptionValue<T>*>(m_editors.find(id));
        return option && option->get(value);
    }
    void focusEditor(MFC_OptionEditor& editor);
    bool focusNext(bool backwards);
    void hideUnseen();

    KV_OptEditList m_editors;
    std::unordered_map<int, int> m_rows; // by id
    int m_nextSeparator = 0;
};
