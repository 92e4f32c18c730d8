/*
 * Lets the user pick one element and one emitter from two lists of objects that the caller hands
 * in. The lists are filled when the dialog opens, and OK turns the chosen positions back into
 * pointers; after Cancel both results stay null.
 */
#include "particles/sparkedit/pages/SelectEmission.h"

#include "particles/sparkedit/model/Base.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Resource.h"

static constexpr UINT dialogId = 148, elementList = 1008, emitterList = 1012;

CCfgSelectEmission::CCfgSelectEmission(std::vector<PSE_Base*> elements, std::vector<PSE_Base*> emitters,
                                       CWnd* parent)
    : CDialog(dialogId, parent), m_elements(std::move(elements)), m_emitters(std::move(emitters)) {}

// As wide as its title needs.
void CCfgSelectEmission::addTemplate() {
    // The lists must stay without CBS_SORT: getChosen uses an entry's position as its index in the
    // vector, and sorting would pick another object.
    resources<DialogTemplate>().add(dialogId, R"~(
        DIALOG "Select New Emission's Properties", 220, 66
        LTEXT "Element", 1042, 7, 9, 36, 10; COMBOBOX 1008, 46, 7, 167, 14, CBS_DROPDOWNLIST
        LTEXT "Emitter", 1043, 7, 27, 36, 10; COMBOBOX 1012, 46, 25, 167, 14, CBS_DROPDOWNLIST
        DEFPUSHBUTTON "OK", 1, 109, 46, 50, 14; PUSHBUTTON "Cancel", 2, 163, 46, 50, 14
    )~");
}

static void fill(CWnd* control, const std::vector<PSE_Base*>& objects) {
    auto& list = dynamic_cast<CComboBox&>(*control);
    for (const PSE_Base* object : objects) list.AddString(object->name);
    // The first object is chosen beforehand. An empty list has no choice, which getChosen turns
    // into null.
    list.SetCurSel(objects.empty() ? -1 : 0);
}

static PSE_Base* getChosen(const CWnd* control, const std::vector<PSE_Base*>& objects) {
    const int index = dynamic_cast<const CComboBox&>(*control).GetCurSel();
    return index < 0 ? nullptr : objects[static_cast<std::size_t>(index)];
}

BOOL CCfgSelectEmission::OnInitDialog() {
    fill(GetDlgItem(elementList), m_elements);
    fill(GetDlgItem(emitterList), m_emitters);
    return CDialog::OnInitDialog();
}

void CCfgSelectEmission::OnOK() {
    // Read before CDialog::OnOK ends the dialog.
    element = getChosen(GetDlgItem(elementList), m_elements);
    emitter = getChosen(GetDlgItem(emitterList), m_emitters);
    CDialog::OnOK();
}
