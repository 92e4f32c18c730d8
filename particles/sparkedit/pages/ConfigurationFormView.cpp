/*
 * Lays out the main page and moves its fields between the controls and the effect. DoDataExchange
 * works on m_runtime and m_preview: OnUpdate fills them from the effect and shows them, while
 * takeOver fills them again, reads the controls and hands both back inside an edit once the fields
 * were accepted. Script files have no such field; their buttons change the effect directly, once
 * finishTyping has succeeded. The preview buttons pass straight to the document. OnUpdate also
 * refreshes the script captions and the two lists.
 */
#include "particles/sparkedit/pages/ConfigurationFormView.h"

#include "particles/sparkedit/Commands.h"
#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/pages/Fields.h"
#include "particles/sparkedit/pages/ScriptDialog.h"
#include "particles/sparklib/SetFormat.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/SpinButtonCtrl.h"

#include <algorithm>
#include <cmath>

IMPLEMENT_DYNCREATE(CConfigurationFormView, CFormView)

enum {
    // These numbers must agree with those in addTemplate. A name without a number counts on from
    // the one above, so whenFull is 1008; a name inserted in the middle would shift the following
    // ones onto other controls.
    maximum = 1002,
    maximumSpin,
    space,
    visibilityLoss = 1006,
    visibilityLossSpin,
    whenFull,
    sceneFile,
    cameraFollows,
    visibilityLossStart,
    creationLoss,
    creationLossSpin,
    creationLossStart,
    gravity,
    objectFile,
    cameraDistance,
    gravityAffectsSystem = 1028,
    maximumFrameRate = 1032,
    maximumFrameRateSpin,
    runPreview,
    stopPreview,
    applyAll,
    pausePreview = 1038,
    frontPlane,
    backPlane,
    timeScale = 1042,
    sceneLocked = 1088,
    clearScene,
    clearObject,
    killing = 1108,
    killRadius = 1110
};

// Both script buttons share a handler, as do both "Clear" buttons, and are told apart by the
// number passed in. The NM_SETFOCUS entries record which list was used last, for
// OnUpdateForSelection.
BEGIN_MESSAGE_MAP(CConfigurationFormView, CFormView)
ON_COMMAND(runPreview, &CConfigurationFormView::OnRun)
ON_COMMAND(pausePreview, &CConfigurationFormView::OnPause)
ON_COMMAND(stopPreview, &CConfigurationFormView::OnStop)
ON_COMMAND(applyAll, &CConfigurationFormView::OnApplyAll)
ON_COMMAND(sceneFile, &CConfigurationFormView::OnModelFile)
ON_COMMAND(objectFile, &CConfigurationFormView::OnModelFile)
ON_COMMAND(clearScene, &CConfigurationFormView::OnClearModel)
ON_COMMAND(clearObject, &CConfigurationFormView::OnClearModel)

ON_NOTIFY(NM_SETFOCUS, emissionTree, &CConfigurationFormView::OnEmissionsFocused)
ON_NOTIFY(NM_SETFOCUS, objectList, &CConfigurationFormView::OnObjectsFocused)
ON_NOTIFY(TVN_SELCHANGED, emissionTree, &CConfigurationFormView::OnEmissionSelected)
ON_COMMAND(newEmission, &CConfigurationFormView::OnNewEmission)
ON_COMMAND(deleteEmission, &CConfigurationFormView::OnDeleteEmission)
ON_COMMAND(toggleEmission, &CConfigurationFormView::OnToggleEmission)

ON_CBN_SELCHANGE(kind, &CConfigurationFormView::OnKindChosen)
ON_NOTIFY(NM_DBLCLK, objectList, &CConfigurationFormView::OnDoubleClick)
ON_COMMAND(newObject, &CConfigurationFormView::OnNewObject)
ON_COMMAND(cloneObjects, &CConfigurationFormView::OnCloneObjects)
ON_COMMAND(deleteObjects, &CConfigurationFormView::OnDeleteObjects)
ON_COMMAND(PSE_EDIT_PROPERTIES, &CConfigurationFormView::OnOpenObjects)
ON_UPDATE_COMMAND_UI(PSE_EDIT_PROPERTIES, &CConfigurationFormView::OnUpdateForSelection)
ON_COMMAND(ID_EDIT_COPY, &CConfigurationFormView::OnEditCopy)
ON_UPDATE_COMMAND_UI(ID_EDIT_COPY, &CConfigurationFormView::OnUpdateForSelection)
ON_COMMAND(ID_EDIT_PASTE, &CConfigurationFormView::OnEditPaste)
ON_UPDATE_COMMAND_UI(ID_EDIT_PASTE, &CConfigurationFormView::OnUpdateEditPaste)
END_MESSAGE_MAP()

static constexpr UINT page = 101;

// Names the template by number alone, so addTemplate must have run before the window is created.
CConfigurationFormView::CConfigurationFormView() : CFormView(page) {}

void CConfigurationFormView::addTemplate() {
    resources<DialogTemplate>().add(page, R"~(
        DIALOG ""
        GROUPBOX "E&mission Control" {
            TREEVIEW 1000, TVS_HASBUTTONS | TVS_HASLINES | TVS_SHOWSELALWAYS
            PUSHBUTTON "New", 1024; PUSHBUTTON "Delete", 1025; PUSHBUTTON "Dis-/Enable", 1041
        }
        GROUPBOX "Element and Em&itter Properties" {
            COMBOBOX 1044, CBS_DROPDOWNLIST
            LISTVIEW 1005, LVS_REPORT | LVS_NOCOLUMNHEADER | LVS_SHOWSELALWAYS
            PUSHBUTTON "New", 1026; PUSHBUTTON "Clone", 1037; PUSHBUTTON "Delete", 1027
        }
        COLUMN
        GROUPBOX "Particles" {
            LTEXT "Max."; EDITTEXT 1002; SPIN 1003
            LTEXT "Particles emitted into"; COMBOBOX 1004, CBS_DROPDOWNLIST
            LTEXT "New particles when maximum reached"; COMBOBOX 1008, CBS_DROPDOWNLIST
        }
        GROUPBOX "Particle Killing" {
            LTEXT "Use"; COMBOBOX 1108, CBS_DROPDOWNLIST
            LTEXT "Radius (m)"; EDITTEXT 1110
            LTEXT ""; CTEXT "X"; CTEXT "Y"; CTEXT "Z"
            LTEXT "Min (m)"; EDITTEXT 1113; EDITTEXT 1111; EDITTEXT 1112
            LTEXT "Max (m)"; EDITTEXT 1114; EDITTEXT 1115; EDITTEXT 1116
        }
        GROUPBOX "Preview" {
            PUSHBUTTON "&Run", 1034; PUSHBUTTON "(&Un-) Pause", 1038; PUSHBUTTON "&Stop", 1035; PUSHBUTTON "&Apply All", 1036
        }
        GROUPBOX "Stored only" {
            LTEXT "LOD visibility loss"; EDITTEXT 1006; LTEXT " %/m starting at "; EDITTEXT 1011; SPIN 1007; LTEXT " m"
            LTEXT "LOD creation loss"; EDITTEXT 1012; LTEXT " %/m starting at "; EDITTEXT 1014; SPIN 1013; LTEXT " m"
        }
        COLUMN
        GROUPBOX "World of the Preview" {
            LTEXT "Gravity"; EDITTEXT 1015; LTEXT " m/s²"
            LTEXT "Time Scale"; EDITTEXT 1042
            LTEXT "Max. FPS"; EDITTEXT 1032; SPIN 1033
            LTEXT "QM Scene"; PUSHBUTTON "<none>", 1009; PUSHBUTTON "Clear", 1089
            LTEXT "QM Object"; PUSHBUTTON "<none>", 1016; PUSHBUTTON "Clear", 1090
            CHECKBOX "Scene position is locked", 1088
            CHECKBOX "Gravity affects system", 1028
        }
        GROUPBOX "Camera" {
            CHECKBOX "Camera follows at maximum distance of (meters)", 1010; EDITTEXT 1017
            LTEXT "Frontplane (m)"; EDITTEXT 1039
            LTEXT "Backplane (m)"; EDITTEXT 1040
        }
        GROUPBOX "Movement in the Preview" {
            LTEXT ""; CTEXT "X"; CTEXT "Y"; CTEXT "Z"
            LTEXT "Object Offset (m)"; EDITTEXT 1020; EDITTEXT 1021; EDITTEXT 1023
            LTEXT "System Offset (m)"; EDITTEXT 1046; EDITTEXT 1047; EDITTEXT 1048
            LTEXT "System Rotation (°)"; EDITTEXT 1052; EDITTEXT 1053; EDITTEXT 1054
            LTEXT "Object/System Velocity (m/s)"; EDITTEXT 1029; EDITTEXT 1030; EDITTEXT 1031
        }
    )~");
}

CEditorDoc& CConfigurationFormView::document() const { return static_cast<CEditorDoc&>(*GetDocument()); }

// ---------------------------------------------------------------------------------------------------- fields

static constexpr int objectOffset[] = {1020, 1021, 1023}, systemOffset[] = {1046, 1047, 1048},
                     systemRotation[] = {1052, 1053, 1054}, velocity[] = {1029, 1030, 1031},
                     killMinimum[] = {1113, 1111, 1112}, killMaximum[] = {1114, 1115, 1116};

// One choice stands for two flags, with the box winning where both are set. An unchanged choice
// writes nothing: with both flags set the list shows "Box" and a save keeps both, whereas choosing
// "Radius" leaves useKillRadius alone set. Without the early return, holdsInput could report a
// change that nobody made.
static void exchangeKilling(CDataExchange* dx, PSE_RuntimeSettings& runtime) {
    enum { none, box, radius };
    const int before = runtime.useKillBox ? box : runtime.useKillRadius ? radius : none;
    int use = before;
    fields::exchangeChoice(dx, killing, use);
    if (use == before) return;
    runtime.useKillBox = use == box;
    runtime.useKillRadius = use == radius;
}

void CConfigurationFormView::DoDataExchange(CDataExchange* dx) {
    using fields::exchange;
    // Some limits further down depend on values exchanged before them, so the order of these calls
    // matters.
    exchange(dx, maximum, m_runtime.maximumParticles, 1, PS_MaximumParticles);
    fields::exchangeChoice(dx, space, m_runtime.space);
    fields::exchangeChoice(dx, whenFull, m_runtime.whenFull);
    exchange(dx, visibilityLoss, m_runtime.visibilityLoss, 0, 100);
    exchange(dx, visibilityLossStart, m_runtime.visibilityLossStart, 0, 100);
    exchange(dx, creationLoss, m_runtime.creationLoss, 0, 100);
    exchange(dx, creationLossStart, m_runtime.creationLossStart, 0, 100);
    exchangeKilling(dx, m_runtime);
    exchange(dx, killRadius, m_runtime.killRadius, 0, 1000);
    // The arrays list their controls in the order X, Y, Z, which for the minimum is 1113, 1111,
    // 1112, as in the template, and not ascending.
    exchange(dx, killMinimum, m_runtime.killBoxMinimum, -1000, 1000);
    exchange(dx, killMaximum, m_runtime.killBoxMaximum, -1000, 1000);

    exchange(dx, gravity, m_preview.gravity, -50, 50);
    exchange(dx, timeScale, m_preview.timeScale, 0.001f, 10);
    exchange(dx, maximumFrameRate, m_preview.maximumFrameRate, 1, 100);
    fields::exchangeCheck(dx, sceneLocked, m_preview.sceneLocked);
    fields::exchangeCheck(dx, gravityAffectsSystem, m_preview.gravityAffectsSystem);
    // The camera must not stand inside the object that it follows.
    exchange(dx, objectOffset, m_preview.objectOffset, -100, 100);
    // A reference, so that the lower limit below uses the offset just read: an offset of (3, 4, 0)
    // is 5 m long and makes 5 the smallest distance, while an offset of zero leaves 0.1.
    const M_Vector3& offset = m_preview.objectOffset;
    fields::exchangeCheck(dx, cameraFollows, m_preview.cameraFollows);
    exchange(dx, cameraDistance, m_preview.cameraDistance,
             std::max(0.1f, std::hypot(offset.x, offset.y, offset.z)), 1000);
    exchange(dx, frontPlane, m_preview.frontPlane, 0.01f, 10);
    // frontPlane has to be read first, as it sets both limits: at 0.01 the back plane may lie from
    // 0.01 to 100, at 10 from 10 to 100000.
    exchange(dx, backPlane, m_preview.backPlane, m_preview.frontPlane, m_preview.frontPlane * 10000);
    exchange(dx, systemOffset, m_preview.systemOffset, -100, 100);
    exchange(dx, systemRotation, m_preview.systemRotation, -360, 360);
    exchange(dx, velocity, m_preview.velocity, -500, 500);
}

bool CConfigurationFormView::takeOver() {
    PSE_Configuration& effect = document().getEffect();
    // Both copies are refreshed because whole structures are written back below. Members without a
    // field, such as sceneScript, could otherwise return to what they were when the page was last
    // shown.
    m_runtime = effect.runtime;
    m_preview = effect.preview;
    if (!UpdateData(TRUE)) return false;
    document().edit([&] {
        effect.runtime = m_runtime;
        effect.preview = m_preview;
    });
    return true;
}

bool CConfigurationFormView::holdsInput() {
    const PSE_Configuration& effect = document().getEffect();
    m_runtime = effect.runtime;
    m_preview = effect.preview;
    // The quiet save has to be the first operand, as it fills the copies that the comparisons look
    // at. A field that refuses its text counts as input.
    return !CDataExchange::saveQuietly(*this) || m_runtime != effect.runtime || m_preview != effect.preview;
}

void CConfigurationFormView::OnInitialUpdate() {
    // Lists are filled before CFormView::OnInitialUpdate, which leads to OnUpdate and the first
    // transfer into them. The order of entries matters: exchangeKilling takes position 1 as the
    // box, showsEmitters takes position 1 as emitters.
    fields::fillList(*this, space, {"Worldspace", "Objectspace"});
    fields::fillList(*this, whenFull, {"Wait", "Replace oldest", "Replace random"});
    fields::fillList(*this, killing, {"None", "Box", "Radius"});
    fields::fillList(*this, kind, {"Particle", "Particle Emitter"});
    // DoDataExchange leaves this list alone, so its first choice is made here; showLists asks for
    // it.
    dynamic_cast<CComboBox&>(*GetDlgItem(kind)).SetCurSel(0);
    // The ranges repeat the limits in DoDataExchange and should change with them. An acceleration
    // pair is seconds held and step: {0, 1}, {2, 100} goes by 1 at first and by 100 after two
    // seconds.
    static constexpr struct {
        int spin, low, high;
        UDACCEL steps[2];
    } spins[] = {{maximumSpin, 1, PS_MaximumParticles, {{0, 1}, {2, 100}}},
                 {visibilityLossSpin, 0, 100, {{0, 1}, {2, 5}}},
                 {creationLossSpin, 0, 100, {{0, 1}, {2, 5}}},
                 {maximumFrameRateSpin, 1, 100, {{0, 1}, {2, 5}}}};
    for (const auto& each : spins) {
        auto& spin = dynamic_cast<CSpinButtonCtrl&>(*GetDlgItem(each.spin));
        spin.SetRange(each.low, each.high);
        spin.SetAccel(2, each.steps);
    }
    list().InsertColumn(0, "Name");
    CFormView::OnInitialUpdate();
}

// Replaces what the fields show, dropping input not yet taken over. The lists are shown as after
// an undo, when the addresses kept in the tree may belong to former emissions.
void CConfigurationFormView::OnUpdate(CView*, LPARAM, CObject*) {
    m_runtime = document().getEffect().runtime;
    m_preview = document().getEffect().preview;
    UpdateData(FALSE);
    showModelFiles();
    showLists(true);
}

// Sets this one box rather than calling UpdateData, so text being typed in other fields stays.
// BM_SETCHECK gets 1 or 0, whatever non-zero value the setting has.
void CConfigurationFormView::showCameraFollows() {
    GetDlgItem(cameraFollows)->SendMessage(BM_SETCHECK, document().getEffect().preview.cameraFollows != 0);
}

// --------------------------------------------------------------------------------------------------- preview

void CConfigurationFormView::OnRun() { document().startPreview(); }

void CConfigurationFormView::OnPause() { document().togglePreviewPause(); }

void CConfigurationFormView::OnStop() { document().closePreview(); }

void CConfigurationFormView::OnApplyAll() { document().applyAll(); }

// The captions are outside DoDataExchange, so whoever changes a script must call this too; a path
// is shortened to its file name.
void CConfigurationFormView::showModelFiles() {
    const PSE_PreviewSettings& preview = document().getEffect().preview;
    for (const auto& [button, script] :
         {std::pair{sceneFile, preview.sceneScript}, std::pair{objectFile, preview.objectScript}})
        SetDlgItemText(button, script.IsEmpty() ? "<none>" : platform::fileNameOf(script).c_str());
}

// sceneFile selects the scene's script and block, the other button the object's. Typed input is
// finished before the dialog opens, and a dialog without a result changes neither.
void CConfigurationFormView::OnModelFile(UINT button) {
    const bool isScene = button == sceneFile;
    CString file;
    if (!document().finishTyping() ||
        !PSE_askForScript(isScene ? "Last QM-Scene file open location" : "Last QM-Object file open location",
                          "QM Scripts (*.qm;*.txt)|*.qm;*.txt||", ".QM", file))
        return;
    PSE_PreviewSettings& preview = document().getEffect().preview;
    document().edit([&] {
        (isScene ? preview.sceneScript : preview.objectScript) = file;
        (isScene ? preview.sceneBlock : preview.objectBlock).Empty(); // the preview asks for one
    });
    document().apply();
    showModelFiles();
}

// Script and block go together, as in OnModelFile; clearScene means the scene's pair, clearObject
// the object's.
void CConfigurationFormView::OnClearModel(UINT button) {
    if (!document().finishTyping()) return;
    PSE_PreviewSettings& preview = document().getEffect().preview;
    document().edit([&] {
        (button == clearScene ? preview.sceneScript : preview.objectScript).Empty();
        (button == clearScene ? preview.sceneBlock : preview.objectBlock).Empty();
    });
    document().apply();
    showModelFiles();
}
