/*
 * Runs the life of a field whose window does not exist until draw() is first called for its row.
 * Until then, changes of the enabled state and requests for the focus are only recorded, and
 * draw() catches up on them. KV_OptEditList owns the fields in Tab order and finds them by id
 * through a second index.
 */
#include "kavro/properties/OptionEditor.h"

#include <algorithm>
#include <utility>

void MFC_OptionEditor::draw(CWnd& list, const CRect& cell) {
    if (!window().GetSafeHwnd()) {
        if (!create(list, cell)) return;
        showValue();
        enableWindows(m_enabled);
    }
    place(cell);
    show(true);
    // Comes last, as the window must exist and be visible to take the focus. The exchange clears
    // the request, so later repaints do not take the focus again.
    if (std::exchange(m_focusRequested, false)) focus();
}

void MFC_OptionEditor::show(bool visible) {
    if (window().GetSafeHwnd() && visible != bool(window().IsWindowVisible()))
        window().ShowWindow(visible ? SW_SHOW : SW_HIDE);
}

void MFC_OptionEditor::refresh() {
    if (window().GetSafeHwnd()) showValue();
}

bool MFC_OptionEditor::focus() {
    if (!m_enabled) return false;
    m_focusRequested = !window().GetSafeHwnd();
    if (!m_focusRequested) takeFocus();
    return true;
}

bool MFC_OptionEditor::hasFocus() const {
    const CWnd* const focused = CWnd::GetFocus();
    // A field may consist of several windows, so focus in a child counts, too.
    return focused && window().GetSafeHwnd() && (focused == &window() || window().IsChild(focused));
}

void MFC_OptionEditor::setEnabled(bool enabled) {
    if (std::exchange(m_enabled, enabled) != enabled && window().GetSafeHwnd()) enableWindows(enabled);
}

MFC_OptionEditor* KV_OptEditList::find(int id) const {
    const auto found = m_byId.find(id);
    return found == m_byId.end() ? nullptr : found->second;
}

MFC_OptionEditor* KV_OptEditList::at(int index) const {
    return index >= 0 && index < count() ? m_editors[static_cast<std::size_t>(index)].get() : nullptr;
}

int KV_OptEditList::indexOf(const MFC_OptionEditor* editor) const {
    const auto found = std::ranges::find(m_editors, editor, &std::unique_ptr<MFC_OptionEditor>::get);
    return found == m_editors.end() ? -1 : static_cast<int>(found - m_editors.begin());
}

void KV_OptEditList::add(std::unique_ptr<MFC_OptionEditor> editor) {
    // With an id that is already there, the old field stays and the new one is destroyed.
    if (m_byId.emplace(editor->getId(), editor.get()).second) m_editors.push_back(std::move(editor));
}

void KV_OptEditList::deleteAll() {
    m_byId.clear();
    m_editors.clear();
}
