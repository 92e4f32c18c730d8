/*
 * Shows the effect's emissions in a tree and its particles or emitters in a list, and carries out
 * the commands on both. A handler that changes the effect starts with finishTyping and gives up if
 * that fails, then makes its change through edit, which lets the document apply it and calls
 * showLists. New objects are selected afterwards, as their rows exist only then. Tree items carry
 * the address of their emission, while m_rows holds an identity for each row, by which a selection
 * survives the refilling.
 */
#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/pages/ConfigurationFormView.h"
#include "particles/sparkedit/pages/Fields.h"
#include "particles/sparkedit/pages/ObjectClipboard.h"
#include "particles/sparkedit/pages/SelectEmission.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/CmdUI.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/FrameWnd.h"

#include <algorithm>
#include <set>
#include <utility>

static constexpr const char *particleKind = "Particle", *emitterKind = "Particle Emitter";

CTreeCtrl& CConfigurationFormView::tree() const {
    return dynamic_cast<CTreeCtrl&>(*GetDlgItem(emissionTree));
}
CListCtrl& CConfigurationFormView::list() const { return dynamic_cast<CListCtrl&>(*GetDlgItem(objectList)); }

bool CConfigurationFormView::showsEmitters() const { return fields::getChoice(*this, kind) == 1; }

std::vector<PSE_Base*> CConfigurationFormView::getObjects(bool emitters) const {
    return document().getObjects(emitters);
}

// showLists comes last, since it reads names and flags as they are after the change.
template <class Edit> void CConfigurationFormView::edit(Edit edit) {
    document().edit(edit);
    document().apply();
    showLists();
}

// --------------------------------------------------------------------------------------------------- showing

static CString textOf(const PSE_Emission& emission) {
    // A disabled emission of particle Smoke and emitter Ring with a light reads "(X) Smoke/Ring
    // (L)".
    CString text = emission.enabled ? "" : "(X) ";
    text += emission.particle->name + "/" + emission.emitter->name;
    if (emission.emitter->useLight) text += " (L)";
    return text;
}

static PSE_Emission* emissionOf(const CTreeCtrl& tree, HTREEITEM item) {
    // The root is inserted without item data, so it gives null just as a missing item does.
    return item ? reinterpret_cast<PSE_Emission*>(tree.GetItemData(item)) : nullptr;
}

PSE_Emission* CConfigurationFormView::getSelectedEmission() const {
    return emissionOf(tree(), tree().GetSelectedItem());
}

HTREEITEM CConfigurationFormView::findItem(const PSE_Emission* emission) const {
    const HTREEITEM root = tree().GetRootItem();
    // Compares addresses alone, because showLists may ask for an emission that has just been
    // deleted; null or an unknown one gives the root.
    for (HTREEITEM item = tree().GetChildItem(root); item && emission; item = tree().GetNextSiblingItem(item))
        if (emissionOf(tree(), item) == emission) return item;
    return root;
}

// Items whose texts change stay the same items, so that the user's place in the lists does not move.
void CConfigurationFormView::showLists(bool afterUndo) {
    const PSE_System& system = document().getEffect().system;
    CTreeCtrl& emissions = tree();
    const bool hadSelection = emissions.GetSelectedItem() != nullptr;
    const int count = emissions.GetCount();
    const PSE_Emission* const selected = getSelectedEmission();
    HTREEITEM root = emissions.GetRootItem();
    if (!root) root = emissions.InsertItem(system.name);
    emissions.SetItemText(root, system.name);
    // Walks items and emissions side by side: an item that is there is reused, a missing one is
    // inserted after last, and those left over are deleted below. With two items and three
    // emissions, the third emission gets a new item behind the second.
    HTREEITEM item = emissions.GetChildItem(root), last = TVI_FIRST;
    for (const auto& emission : system.emissions) {
        const CString text = textOf(*emission);
        if (!item) item = emissions.InsertItem(text, root, last);
        emissions.SetItemText(item, text);
        emissions.SetItemData(item, reinterpret_cast<UINT_PTR>(emission.get()));
        last = std::exchange(item, emissions.GetNextSiblingItem(item));
    }
    while (item) emissions.DeleteItem(std::exchange(item, emissions.GetNextSiblingItem(item)));
    emissions.Expand(root, TVE_EXPAND);
    // Reused items may now stand for other emissions, so the selection follows the emission: if
    // the first of three goes while the second is selected, the first item is selected next. A
    // deleted emission leaves the root selected. After an undo the addresses do not tell, so the
    // place is kept as long as the count is the same.
    if (hadSelection && !afterUndo)
        emissions.SelectItem(findItem(selected));
    else if (hadSelection && emissions.GetCount() != count)
        emissions.SelectItem(root); // another one may stand there now
    // Called here as well, because a toggled emission keeps its item selected and brings no
    // TVN_SELCHANGED.
    enableEmissionButtons();

    GetTopLevelFrame()->SetMessageText(AFX_IDS_IDLEMESSAGE);

    // Another object in a chosen row is not chosen.
    CListCtrl& objects = list();
    // Has to be done before m_rows is cleared, as it still describes the rows on screen. With
    // identities 7, 8, 9 and the middle row selected, deleting 7 leaves 8 in row 0, which becomes
    // selected, and 9 in row 1, which does not.
    std::set<unsigned> chosen;
    for (int row = -1; (row = objects.GetNextItem(row, LVNI_SELECTED)) != -1;) chosen.insert(m_rows.at(row));
    m_rows.clear();
    const std::vector<PSE_Base*> shown = getObjects(showsEmitters());
    for (int row = 0; row != static_cast<int>(shown.size()); ++row) {
        const PSE_Base& object = *shown[static_cast<std::size_t>(row)];
        if (row == objects.GetItemCount()) objects.InsertItem(row, object.name);
        objects.SetItemText(row, 0, object.name);
        objects.SetItemState(row, chosen.contains(object.identity) ? LVIS_SELECTED : 0, LVIS_SELECTED);
        m_rows.push_back(object.identity);
    }
    while (objects.GetItemCount() > static_cast<int>(shown.size()))
        objects.DeleteItem(objects.GetItemCount() - 1);
    // Measured after rows come and go, as a vertical scroll bar narrows the client area.
    CRect place;
    objects.GetClientRect(place);
    objects.SetColumnWidth(0, place.Width());
}

void CConfigurationFormView::enableEmissionButtons() {
    // With the root or nothing selected, both buttons are disabled and the caption names both
    // actions.
    const PSE_Emission* const emission = getSelectedEmission();
    fields::enable(*this, {deleteEmission, toggleEmission}, emission != nullptr);
    SetDlgItemText(toggleEmission, !emission ? "Dis-/Enable" : emission->enabled ? "Disable" : "Enable");
}

void CConfigurationFormView::OnEmissionSelected(NMHDR*, LRESULT*) { enableEmissionButtons(); }

void CConfigurationFormView::select(const PSE_Base* object) {
    // The tree moves only if the selected emission does not use the object: the first one that
    // does is selected, and if there is none the selection stays. Then the list switches to the
    // kind that holds the object and selects that row alone.
    const auto& emissions = document().getEffect().system.emissions;
    const auto uses = [object](const auto& emission) {
        return emission->particle == object || emission->emitter == object;
    };
    const PSE_Emission* const current = getSelectedEmission();
    const bool isShown = std::ranges::any_of(
        emissions, [&](const auto& emission) { return emission.get() == current && uses(emission); });
    const auto found = std::ranges::find_if(emissions, uses);
    if (!isShown && found != emissions.end()) tree().SelectItem(findItem(found->get()));

    for (const bool emitters : {false, true}) {
        const std::vector<PSE_Base*> objects = getObjects(emitters);
        const auto place = std::ranges::find(objects, object);
        if (place == objects.end()) continue;
        m_emissionsAreInUse = false;
        if (emitters != showsEmitters()) {
            // SetCurSel sends no CBN_SELCHANGE, so the list has to be refilled by hand.
            dynamic_cast<CComboBox&>(*GetDlgItem(kind)).SetCurSel(emitters);
            showLists();
        }
        for (int row = 0; row != static_cast<int>(objects.size()); ++row)
            list().SetItemState(row, row == place - objects.begin() ? LVIS_SELECTED : 0, LVIS_SELECTED);
        list().EnsureVisible(static_cast<int>(place - objects.begin()));
    }
}

// ------------------------------------------------------------------------------------------------- emissions

void CConfigurationFormView::OnNewEmission() {
    if (!document().finishTyping()) return;
    if (!tree().GetSelectedItem()) {
        AfxMessageBox("Select insertion point first.");
        return;
    }
    PSE_Configuration& effect = document().getEffect();
    if (effect.particles.empty() || effect.emitters.empty()) {
        CString text;
        text.Format("There must be at least\n\nA. one %s and\nB. one %s\n\ndefined to create a new particle "
                    "emission.",
                    particleKind, emitterKind);
        AfxMessageBox(text);
        return;
    }
    CCfgSelectEmission dialog(getObjects(false), getObjects(true), this);
    if (dialog.DoModal() != IDOK || !dialog.element || !dialog.emitter) return;

    auto& emissions = effect.system.emissions;
    const PSE_Emission* const selected = getSelectedEmission();
    const auto at = std::ranges::find(emissions, selected, &std::unique_ptr<PSE_Emission>::get);
    // Behind the selected emission, or at the end for the root: with three emissions and the
    // second selected it is 1 + 1 = 2, with the root 3 + 0 = 3.
    const auto place = static_cast<std::size_t>(at - emissions.begin()) + (at != emissions.end());
    const PSE_Emission* added = nullptr;
    edit([&] {
        added = &effect.addEmission(place, static_cast<PSE_Particle&>(*dialog.element),
                                    static_cast<PSE_ParticleEmitter&>(*dialog.emitter));
    });
    tree().SelectItem(findItem(added));
}

void CConfigurationFormView::OnDeleteEmission() {
    if (!document().finishTyping()) return;
    const PSE_Emission* const emission = getSelectedEmission();
    if (!emission) {
        AfxMessageBox("Containers can't be deleted.");
        return;
    }
    edit([&] { document().deleteEmission(*emission); });
}

void CConfigurationFormView::OnToggleEmission() {
    if (!document().finishTyping()) return;
    PSE_Emission* const emission = getSelectedEmission();
    if (!emission) {
        AfxMessageBox("Containers can't be enabled or disabled.");
        return;
    }
    edit([&] { emission->enabled = !emission->enabled; });
}

// --------------------------------------------------------------------------------------------------- objects

std::vector<PSE_Base*> CConfigurationFormView::getSelectedObjects() const {
    // Rows are matched by position, for showLists fills them in the order of getObjects; a row
    // beyond the objects there are now is passed over.
    const std::vector<PSE_Base*> objects = getObjects(showsEmitters());
    std::vector<PSE_Base*> selected;
    for (int row = -1; (row = list().GetNextItem(row, LVNI_SELECTED)) != -1;)
        if (static_cast<std::size_t>(row) < objects.size())
            selected.push_back(objects[static_cast<std::size_t>(row)]);
    return selected;
}

void CConfigurationFormView::OnKindChosen() {
    list().DeleteAllItems(); // so that keys begin at the first one
    showLists();
}

void CConfigurationFormView::OnNewObject() {
    if (!document().finishTyping()) return;
    PSE_Base* made = nullptr;
    edit([&] {
        if (showsEmitters())
            made = &document().add(std::make_unique<PSE_ParticleEmitter>());
        else
            made = &document().add(std::make_unique<PSE_Particle>());
        // The page's "Cancel" deletes the object while this is set; "Ok" and "Apply" clear it.
        made->isNew = true;
    });
    select(made);
    document().openPage(*made);
}

// "(Clone 2) Fire" is a clone of "Fire" too.
static CString cloneName(const CString& source, const std::vector<PSE_Base*>& others) {
    CString name = source;
    int number = 0, length = 0;
    // %n is not counted in the result and is reached only past the bracket, so length stays 0 for
    // "(Clone 2 Fire" and the name is kept whole. For "(Clone 2) Fire" it is 10, which leaves
    // "Fire".
    if (std::sscanf(name, "(Clone %d) %n", &number, &length) == 1 && length) name = name.Mid(length);
    CString clone;
    // Takes the lowest free number: with 1 and 3 in use it gives 2.
    for (number = 1;; ++number) {
        clone.Format("(Clone %d) %s", number, name.GetString());
        if (std::ranges::none_of(others, [&](const PSE_Base* other) { return other->name == clone; }))
            return clone;
    }
}

void CConfigurationFormView::OnCloneObjects() {
    if (!document().finishTyping()) return;
    const std::vector<PSE_Base*> sources = getSelectedObjects();
    if (sources.empty()) return;
    const PSE_Base* made = nullptr;
    edit([&] {
        for (const PSE_Base* source : sources) {
            std::unique_ptr<PSE_Base> clone = source->clone();
            // Names are gathered anew for each source, so that clones made in this pass count:
            // "Fire" and "(Clone 1) Fire" together give the numbers 2 and 3.
            clone->name = cloneName(source->name, getObjects(showsEmitters()));
            made = &document().add(std::move(clone));
        }
    });
    select(made);
}

void CConfigurationFormView::OnDeleteObjects() {
    if (!document().finishTyping()) return;
    if (const std::vector<PSE_Base*> selected = getSelectedObjects(); !selected.empty())
        edit([&] { document().deleteObjects(selected); });
}

void CConfigurationFormView::OnOpenObjects() {
    for (PSE_Base* object : getSelectedObjects()) document().openPage(*object);
}

// Emissions have neither pages nor copies, and must not stand for what is selected in the other list.
void CConfigurationFormView::OnUpdateForSelection(CCmdUI* ui) {
    ui->Enable(!m_emissionsAreInUse && !getSelectedObjects().empty());
}

// ------------------------------------------------------------------------------------------------- clipboard

void CConfigurationFormView::OnEditCopy() {
    if (!document().finishTyping()) return;
    const std::vector<PSE_Base*> selected = getSelectedObjects();
    if (selected.empty()) return;
    if (selected.size() > 1)
        AfxMessageBox("Only the uppermost selected element\nwill be copied to the clipboard.");
    PSE_copy(*selected.front());
}

void CConfigurationFormView::OnUpdateEditPaste(CCmdUI* ui) { ui->Enable(PSE_canPaste()); }

void CConfigurationFormView::OnEditPaste() {
    if (!document().finishTyping()) return;
    std::unique_ptr<PSE_Base> object = PSE_paste();
    if (!object) return;
    // The cast finds out which kind was pasted, as names are compared within one kind; a pasted
    // emitter may share its name with a particle.
    const std::vector<PSE_Base*> others = getObjects(dynamic_cast<PSE_Emitter*>(object.get()));
    if (std::ranges::find(others, object->name, &PSE_Base::name) != others.end())
        object->name = cloneName(object->name, others);
    const PSE_Base* pasted = nullptr;
    edit([&] { pasted = &document().add(std::move(object)); });
    select(pasted);
}
