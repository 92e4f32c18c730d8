/*
 * Carries one object of the document to and from the fields of its page. The fields work on
 * m_values, which show, takeOver and holdsInput refresh from the object first; takeOver writes it
 * back inside an edit once the fields were accepted. The actions build on one another: commit is
 * takeOver plus a new state for "Cancel", apply puts finishTyping before that and the document's
 * apply after it, and accept then closes the window. setObject has to come first, as the rest uses
 * the copies it makes.
 */
#include "particles/sparkedit/pages/BaseFormView.h"

#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/model/Records.h"
#include "particles/sparkedit/pages/ConfigurationFormView.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/DataExchange.h"
#include "platform/windows/Edit.h"
#include "platform/windows/FrameWnd.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>

IMPLEMENT_DYNAMIC(CBaseFormView, CFormView)

static constexpr int nameField = 1026;
static constexpr UINT applyButton = 0x3021;

BEGIN_MESSAGE_MAP(CBaseFormView, CFormView)
ON_EN_CHANGE(nameField, &CBaseFormView::OnNameTyped)
ON_BN_CLICKED(IDOK, &CBaseFormView::OnOk)
ON_BN_CLICKED(applyButton, &CBaseFormView::OnApply)
ON_BN_CLICKED(IDCANCEL, &CBaseFormView::OnCancel)
END_MESSAGE_MAP()

CEditorDoc& CBaseFormView::document() const { return static_cast<CEditorDoc&>(*GetDocument()); }

// Whether it is new is told by the page alone.
static void copy(const PSE_Base& from, PSE_Base& to) {
    const bool isNew = to.isNew;
    to.assign(from);
    to.isNew = isNew;
}

void CBaseFormView::setObject(PSE_Base& object) {
    m_object = &object;
    if (m_committed) return; // "Cancel" goes back there also after an undo
    m_committed = object.clone();
    m_values = object.clone();
}

void CBaseFormView::DoDataExchange(CDataExchange* dx) { DDX_Text(dx, nameField, m_values->name); }

void CBaseFormView::OnInitialUpdate() {
    // The base class calls OnUpdate, and so show, which needs filled lists to choose entries in
    // them.
    fillLists();
    CFormView::OnInitialUpdate();
}

void CBaseFormView::OnUpdate(CView*, LPARAM, CObject*) { show(); }

void CBaseFormView::enterName() {
    auto& field = dynamic_cast<CEdit&>(*GetDlgItem(nameField));
    field.SetFocus();
    field.SetSel(0, -1);
}

void CBaseFormView::show() {
    copy(*m_object, *m_values);
    UpdateData(FALSE);
    enableFields();
    GetParentFrame()->OnUpdateFrameTitle(TRUE);
}

bool CBaseFormView::takeOver() {
    // Starts from the object as it is now, or members without a field would go back to older
    // values.
    copy(*m_object, *m_values);
    if (!UpdateData(TRUE)) return false;
    document().edit([this] { copy(*m_values, *m_object); });
    return true;
}

bool CBaseFormView::holdsInput() {
    copy(*m_object, *m_values);
    const std::vector<unsigned char> before = PSE_store(*m_values);
    // saveQuietly must run first, as it writes the fields into m_values; a refused field counts as
    // input too.
    return !CDataExchange::saveQuietly(*this) || PSE_store(*m_values) != before;
}

bool CBaseFormView::commit() {
    if (!takeOver()) return false;
    // From here on "Cancel" restores the object and no longer deletes it.
    m_object->isNew = false;
    copy(*m_object, *m_committed);
    return true;
}

// --------------------------------------------------------------------------------------------------- buttons

bool CBaseFormView::apply() {
    if (!document().finishTyping() || !commit()) return false;
    document().apply();
    return true;
}

bool CBaseFormView::accept() {
    CFrameWnd* const frame = GetParentFrame();
    // Taken before apply, which may end with this window gone; the handle tells whether the frame
    // is still there.
    const HWND window = frame;
    if (!apply()) return false;
    if (IsWindow(window)) frame->DestroyWindow();
    return true;
}

void CBaseFormView::OnCancel() {
    // Locals, because the view deletes itself when its window is destroyed.
    CEditorDoc& owner = document();
    PSE_Base& object = *m_object;
    show(); // what was typed here goes, but what was typed on other pages came before, unless a field refuses
    if (owner.holdsInput()) owner.finishTyping();
    // An object that was made for this page goes with it.
    if (object.isNew) {
        bool isGone = false;
        owner.edit([&] { isGone = owner.deleteObjects({&object}); });
        if (isGone) {
            owner.finishEdit();
            return owner.showObject(nullptr);
        }
    }
    owner.edit([this] { copy(*m_committed, *m_object); });
    GetParentFrame()->DestroyWindow();
    owner.finishEdit();
    owner.showObject(&object);
}

// ------------------------------------------------------------------------------------- while the user edits

// Only the name: the other fields may be half typed.
void CBaseFormView::OnNameTyped() {
    // Goes past m_values and m_committed, so "Cancel" can still bring the old name back.
    document().edit([this] { GetDlgItemText(nameField, m_object->name); });
    document().showObject(m_object);
}

void CBaseFormView::openGraph(const T_GraphEdit& graph) const {
    if (!document().finishTyping()) return;
    // The graph is part of m_values, so the document gets its index, which fits m_object too.
    const auto& graphs = m_values->getGraphs();
    const auto place = std::ranges::find(graphs, &graph);
    document().openGraph(*m_object, static_cast<std::size_t>(place - graphs.begin()));
}
