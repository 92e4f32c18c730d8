/*
 * Runs the dialog in which the user picks a material of the scene and changes it on its pages. The
 * list, the button back to the material and the map buttons of the pages all end in show(), which
 * swaps what stands in the one panel. The materials themselves belong to SceneMaterials; OnOK()
 * has them saved, while OnDiscard() just ends the dialog.
 */
#include "tools/modelhost/MaterialEditor.h"

#include "platform/mfc/MessageBox.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

#include <QBoxLayout>
#include <QWidget>

using namespace max;

// The template below repeats these numbers, so both have to change together. Its Save button has
// 1, which is IDOK, but Cancel has 1003 and not IDCANCEL: that button goes to OnDiscard() and asks
// nothing.
enum : UINT {
    MaterialsDialog = 100,
    MaterialList = 1000,
    ShowMaterial = 1001,
    MaterialPages = 1002,
    DiscardButton = 1003,
};

BEGIN_MESSAGE_MAP(MaterialEditor, CDialog)
ON_CBN_SELCHANGE(MaterialList, &MaterialEditor::OnMaterial)
ON_BN_CLICKED(ShowMaterial, &MaterialEditor::OnMaterial)
ON_BN_CLICKED(DiscardButton, &MaterialEditor::OnDiscard)
ON_MESSAGE(WM_TEXMAP_BUTTON, &MaterialEditor::OnMap)
END_MESSAGE_MAP()

MaterialEditor::MaterialEditor(SceneMaterials& materials) : CDialog(MaterialsDialog), m_materials(materials) {
    resources<DialogTemplate>().add(MaterialsDialog, R"~(
        DIALOG "Materials" WS_THICKFRAME
        LTEXT "&Material"; COMBOBOX 1000 CBS_DROPDOWNLIST
        PUSHBUTTON "&Back to the material", 1001
        DEFPUSHBUTTON "Save", 1; PUSHBUTTON "Cancel", 1003
    )~");
}

BOOL MaterialEditor::OnInitDialog() {
    CDialog::OnInitDialog();
    m_pages.Create(nullptr, "", WS_CHILD | WS_VISIBLE, {0, 0, 10, 10}, this, MaterialPages);
    auto* const rows = static_cast<QBoxLayout*>(widget()->layout());
    rows->setStretch(0, 0);
    rows->insertWidget(1, m_pages.widget(), 1); // has all the height that there is
    widget()->resize(420, 720);
    auto& list = *static_cast<CComboBox*>(GetDlgItem(MaterialList));
    // The rows keep the order of m_materials, as OnMaterial() takes the chosen row for the index.
    for (int i = 0; i < m_materials.count(); ++i) list.AddString(m_materials.at(i)->GetName().c_str());
    // Choosing a row from code sends no CBN_SELCHANGE, hence the call that follows.
    list.SetCurSel(0);
    OnMaterial();
    return TRUE;
}

void MaterialEditor::OnMaterial() {
    const int chosen = static_cast<CComboBox*>(GetDlgItem(MaterialList))->GetCurSel();
    if (chosen >= 0) show(m_materials.at(chosen));
}

// A layer without a map gets one, and the user its pages.
LRESULT MaterialEditor::OnMap(WPARAM layer, LPARAM thing) {
    Mtl* const material = reinterpret_cast<Mtl*>(thing);
    const int index = int(layer);
    if (!material->GetSubTexmap(index))
        material->SetSubTexmap(
            index,
            m_materials.makeTexture(material->GetName() + " " + material->GetSubTexmapSlotName(index), ""));
    show(material->GetSubTexmap(index));
    return 0;
}

void MaterialEditor::show(MtlBase* thing) {
    // The old pages go first, as the new ones are made in the same panel.
    close();
    m_shown = thing->CreateParamDlg(GetSafeHwnd(), &m_pages);
    // There is a way back only from a map; a material is already what the button leads to.
    GetDlgItem(ShowMaterial)->EnableWindow(thing->SuperClassID() != MATERIAL_CLASS_ID);
}

void MaterialEditor::close() {
    if (m_shown) m_shown->DeleteThis();
    m_shown = nullptr;
}

// Escape and the close box, which are easily hit, unlike the button.
void MaterialEditor::OnCancel() {
    GetDlgItem(IDOK)->SetFocus(); // a number that is still being typed counts too
    // Without changes there is nothing to ask. Below, the answer Cancel matches neither case and
    // leaves the dialog open.
    if (!m_materials.isChanged()) return OnDiscard();
    const int answer = AfxMessageBox("Save the changes of the materials?", MB_YESNOCANCEL);
    if (answer == IDYES) OnOK();
    if (answer == IDNO) OnDiscard();
}

void MaterialEditor::OnOK() {
    GetDlgItem(IDOK)->SetFocus();
    try {
        // When this throws, the dialog stays open with the changes still in it.
        m_materials.save();
        CDialog::OnOK();
    } catch (const GltfException* error) {
        AfxMessageBox(error->getErrorMessage(), MB_ICONERROR);
    }
}
