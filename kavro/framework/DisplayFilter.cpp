/*
 * Decides which entities and polygons the scene views leave out, and lets the user choose by
 * dialog, key or command. One table ties each flag to its profile name, its check box and the flag
 * it depends on; the profile, the data exchange and the enabling of controls all loop over it. A
 * click arrives in OnFilterControl, a key or command in toggle, and both end in changed, which
 * marks the affected meshes and redraws. The number of rooms goes its own way through
 * OnRoomsCount. The filter lives in the single dialog object, so it can be asked and toggled
 * before the window exists.
 */
#include "kavro/framework/DisplayFilter.h"

#include "bedrock/Profile.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/Resources.h"
#include "kavro/rendering/RenderingContext.h"
#include "outside/commonstore/Records.h"
#include "platform/windows/App.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/materials/Material.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

enum : UINT {
    filterDialog = 156,
    filterKeys = 223,
    roomsCountField = 1006,
    firstControl = 1000,
    lastControl = 32810,
    lastKeyCommand = 32807
};

static constexpr int maximumRooms = 20;
static constexpr char section[] = "Local preferences\\Display Filter";

namespace {

// Each flag with its name in the profile and its control. A control without one of its own flags that it
// depends on is always enabled.
struct Flag {
    bool KV_DisplayFilter::*flag;
    const char* name;
    // Zero means no check box: such a flag still goes through the profile, but the data exchange
    // skips it.
    UINT control = 0;
    bool KV_DisplayFilter::*dependsOn = nullptr;
};
using F = KV_DisplayFilter;
constexpr Flag flags[] = {
    {&F::IsRooms, "IsRooms", 1005},
    {&F::ShowBB, "HiddenRoomBB", 2030},
    {&F::StaticObjects, "StaticObjects", 1018},
    {&F::NodrawAllObjects, "NodrawAllObjects", 1030, &F::StaticObjects},
    {&F::DynamicObjects, "DynamicObjects", 1011},
    {&F::DynamicObjectsName, "DynamicObjectsName", 1012, &F::DynamicObjects},
    {&F::DynamicObjectsType, "DynamicObjectsType", 1013, &F::DynamicObjects},
    {&F::NodrawOnlyDynamic, "NodrawOnlyDynamic", 1031, &F::DynamicObjects},
    {&F::NonRendering, "NonRendering", 2038},
    {&F::NonCollidingChar, "NonCollidingChar", 32808},
    {&F::NonCollidingBullet, "NonCollidingBullet", 32809},
    {&F::NonExporting, "NonExporting", 1017},
    {&F::AINodes, "AINodes", 2039},
    {&F::KeyPoints, "KeyPoints", 1007},
    {&F::KeyPointsName, "KeyPointsName", 1008, &F::KeyPoints},
    {&F::KeyPointsType, "KeyPointsType", 1010, &F::KeyPoints},
    {&F::Triggers, "Triggers", 1085},
    {&F::TriggersName, "TriggersName", 1009, &F::Triggers},
    {&F::TriggersType, "TriggersType", 1015, &F::Triggers},
    {&F::DynamicLights, "DynamicLights", 1019},
    {&F::DynLightsRadius, "DynLightsRadius", 1020, &F::DynamicLights},
    {&F::Exits, "Exits", 1021},
    {&F::ExitsName, "ExitsName", 1022, &F::Exits},
    {&F::RadiosityLights, "RadiosityLights", 1003},
    {&F::Ungrouped, "Ungrouped", 2017},
    {&F::Grid, "Grid", 1023},
    {&F::LocatorIcons, "LocatorIcons", 1024},
    {&F::Wireframe, "Wireframe"},
    {&F::WireframeNoCulling, "WireframeNoCulling"},
    {&F::WireframeDrawTriangles, "WireframeDrawTriangles"},
    {&F::LightmapDensity, "LightmapDensity", 1028},
    {&F::PolygonNormals, "PolygonNormals"},
    {&F::Spotlights, "Spotlights", 2041, &F::RadiosityLights},
    {&F::PPNNames, "PPNNames", 2044, &F::PPNs},
    {&F::PPNs, "PPNs", 2048},
    {&F::VLBoxes, "VLBoxes", 2045},
    {&F::GPCritical, "GPCritical", 2046},
    {&F::NonGPCritical, "NonGPCritical", 2047},
    {&F::BBHulls, "BBHulls", 2049},
};

// What the keys flip, while the dialog has the focus and, by their places here, from anywhere else
// (KV_ChangeDisplayFilterCommand).
constexpr struct {
    // The command has to lie within the key range of the message map, or OnFilterKey never gets
    // it. A row's place is also the number that KV_ChangeDisplayFilterCommand takes: 4 flips
    // Exits, and a row put in before it would make 4 mean something else.
    WORD key, command;
    bool KV_DisplayFilter::*flag;
} items[] = {{VK_NUMPAD7, 32789, &F::NodrawAllObjects},
             {VK_NUMPAD8, 32797, &F::NodrawOnlyDynamic},
             {VK_NUMPAD9, 32792, &F::NonExporting},
             {VK_DECIMAL, 32800, &F::NonRendering},
             {VK_NUMPAD0, 32794, &F::Exits},
             {VK_NUMPAD5, 32796, &F::KeyPoints},
             {VK_NUMPAD4, 32798, &F::AINodes},
             {VK_NUMPAD6, 32799, &F::Triggers},
             {VK_DIVIDE, lastKeyCommand, &F::NonGPCritical}};

// Runs from the constructor, so the template and the keys are registered before ensureCreated
// loads them.
void addResources() {
    resources<DialogTemplate>().add(filterDialog, R"~(
        DIALOG "Show objects of type"
        CHECKBOX "Rooms", 1005; EDITTEXT 1006; CHECKBOX "Show BB", 2030
        CHECKBOX "Static objects", 1018; CHECKBOX "No-draw materials (7)", 1030
        CHECKBOX "Dynamic objects", 1011; CHECKBOX "No-draw materials (8)", 1031
        CHECKBOX "Names", 1012; CHECKBOX "Types", 1013
        CHECKBOX "Non-rendering objects (,)", 2038
        CHECKBOX "Non-character-colliding objects", 32808
        CHECKBOX "Non-bullet-colliding objects", 32809
        CHECKBOX "Non-exporting objects (9)", 1017
        CHECKBOX "AI nodes (4)", 2039
        CHECKBOX "Keypoints (5)", 1007; CHECKBOX "Names", 1008; CHECKBOX "Types", 1010
        CHECKBOX "Triggers (6)", 1085; CHECKBOX "Names", 1009; CHECKBOX "Types", 1015
        COLUMN
        CHECKBOX "Pointlights", 1019; CHECKBOX "Falloffs", 1020
        CHECKBOX "Exits (0)", 1021; CHECKBOX "Names", 1022
        CHECKBOX "Radiosity Lights", 1003; CHECKBOX "Spotlight Visualization", 2041
        CHECKBOX "Make Ungrouped Red", 2017
        CHECKBOX "Grid", 1023
        CHECKBOX "Locator icons", 1024
        CHECKBOX "Bounding Box Hulls", 2049
        CHECKBOX "Lightmap density", 1028
        CHECKBOX "Prefab Parent Nodes", 2048; CHECKBOX "Names", 2044
        CHECKBOX "Volume Lighting Boxes", 2045
        CHECKBOX "Gameplay-critical objects", 2046
        CHECKBOX "Non-gameplay-critical objects (/)", 2047
    )~");
    // F1 is the one key that flips nothing: OnFilterKey answers its id by hiding the window.
    AcceleratorTable keys = {{FVIRTKEY, VK_F1, KV_ID_DISPLAY_FILTER}};
    for (const auto& item : items) keys.push_back({FVIRTKEY, item.key, item.command});
    resources<AcceleratorTable>().add(filterKeys, keys);
}

} // namespace

// BN_CLICKED is 0, the same code that a plain command carries, so an id in both ranges goes to
// whichever entry comes first. The check boxes 32808 and 32809 lie just past lastKeyCommand,
// 32807, and therefore still reach OnFilterControl.
BEGIN_MESSAGE_MAP(MFC_DisplayFilterDlg, CDialog)
// Before the controls, whose range holds it.
ON_COMMAND_RANGE(KV_ID_DISPLAY_FILTER, lastKeyCommand, &MFC_DisplayFilterDlg::OnFilterKey)
ON_CONTROL_RANGE(BN_CLICKED, firstControl, lastControl, &MFC_DisplayFilterDlg::OnFilterControl)
ON_EN_CHANGE(roomsCountField, &MFC_DisplayFilterDlg::OnRoomsCount)
ON_WM_MOVE()
END_MESSAGE_MAP()

MFC_DisplayFilterDlg& MFC_DisplayFilterDlg::instance() {
    static MFC_DisplayFilterDlg dialog;
    return dialog;
}

MFC_DisplayFilterDlg::MFC_DisplayFilterDlg() { addResources(); }

// Does nothing once the window exists. The position should have been read from the profile before
// the first call, since it is applied only here.
void MFC_DisplayFilterDlg::ensureCreated() {
    if (GetSafeHwnd()) return;
    m_accelerators = LoadAccelerators(filterKeys);
    Create(filterDialog, AfxGetApp() ? AfxGetApp()->m_pMainWnd : nullptr);
    // Hidden before it is moved, because OnMove records positions only of a visible window.
    ShowWindow(SW_HIDE);
    SetWindowPos(nullptr, m_xpos, m_ypos, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}

void MFC_DisplayFilterDlg::readProfile() {
    CWinApp* const app = AfxGetApp();
    // The default of -1 stands for a missing entry, which keeps "not stored" apart from a stored
    // 0.
    const auto read = [&](const char* name) { return app->GetProfileInt(section, name, -1); };
    const int both = read("NonColliding"); // how older editors called the next two
    // Must come before the loop below, which then reads the values written here. With NonColliding
    // at 1 and neither new name present, both are stored as 1; a new name that already has a value
    // keeps it.
    if (both != -1 && read("NonCollidingChar") == -1)
        for (const char* name : {"NonCollidingChar", "NonCollidingBullet"})
            if (read(name) == -1) app->WriteProfileInt(section, name, both != 0);
    for (const Flag& flag : flags) {
        int value = read(flag.name);
        // The name ShowBB counts only when HiddenRoomBB has no value.
        if (flag.flag == &F::ShowBB && value == -1) value = read("ShowBB");
        // A missing entry leaves the flag as it is, which on the first read is the default from
        // the struct.
        if (value != -1) m_filter.*flag.flag = value != 0;
    }
    // A count out of range is ignored, not clamped: a stored 25 leaves the default of 3.
    if (const int count = read("RoomsCount"); count >= 0 && count <= 20) m_filter.RoomsCount = count;
    if (const int x = read("xpos"); x != -1) m_xpos = x;
    if (const int y = read("ypos"); y != -1) m_ypos = y;
    // From here on m_stored is what writeProfile compares with, so values just read are not
    // written back.
    m_stored = m_filter;
}

void MFC_DisplayFilterDlg::writeProfile() {
    CWinApp* const app = AfxGetApp();
    // Compares the end states only: a grid switched off and on again since the last read or write
    // is not written. The position below is written each time.
    for (const Flag& flag : flags)
        if (m_filter.*flag.flag != m_stored.*flag.flag)
            app->WriteProfileInt(section, flag.name, m_filter.*flag.flag);
    if (m_filter.RoomsCount != m_stored.RoomsCount)
        app->WriteProfileInt(section, "RoomsCount", m_filter.RoomsCount);
    m_stored = m_filter;
    app->WriteProfileInt(section, "xpos", m_xpos);
    app->WriteProfileInt(section, "ypos", m_ypos);
}

// --- what is hidden

static bool isBelowTriggerMesh(const KV_LevelEntity* entity) {
    // Starts at the parent, so an entity that is itself a trigger mesh does not count as being
    // below one.
    for (const KV_LevelEntity* above = entity->getParent(); above; above = above->getParent())
        if (const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(above);
            mesh && mesh->isTrigger())
            return true;
    return false;
}

// The cast to a reference throws for an entity without the mesh interface, so this may be called
// only for mesh types, as isFilteredOut does. The tests run in order, and the first that hides the
// mesh decides.
static bool isMeshHidden(const KV_LevelEntity* entity, const KV_DisplayFilter& filter) {
    const auto& mesh = dynamic_cast<const KV_MeshInterface&>(*entity);
    const KV_MeshProperties& properties = mesh.getMeshProperties();
    if (properties.collisions) {
        if (!properties.characterCollisions && !filter.NonCollidingChar) return true;
        if (!properties.bulletCollisions && !filter.NonCollidingBullet) return true;
    } else if (!filter.NonCollidingChar || !filter.NonCollidingBullet) {
        // A mesh without collisions stops neither characters nor bullets, so it needs both
        // switches on. With only NonCollidingChar on it stays hidden, while a colliding mesh that
        // merely lets characters through would show.
        return true;
    }
    if (properties.doNotRender && !filter.NonRendering) return true;
    const auto* const editable = dynamic_cast<const KV_LevelEntityMesh*>(entity);
    const bool isTrigger = editable && editable->isTrigger();
    if (isTrigger && !filter.Triggers) return true;
    // The answer for a dynamic mesh is final here: neither StaticObjects nor a trigger mesh above
    // it has a say.
    if (mesh.isDynamic()) return !filter.DynamicObjects;
    // Triggers and rooms are exempt, so switching static objects off leaves both in view.
    if (!filter.StaticObjects && !isTrigger && !(editable && editable->isRoom())) return true;
    // With triggers off, static meshes below a trigger mesh vanish along with it.
    return !filter.Triggers && isBelowTriggerMesh(entity);
}

// First the switch for the entity's type decides, then two tests that apply to every type. Nothing
// is cached, so a changed flag counts from the next call.
bool MFC_DisplayFilterDlg::isFilteredOut(const KV_LevelEntity* entity) const {
    const R_Profile profile("Filter entity");
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // A prefab counts as shown while it is editable or is the active entity of the active
    // document. A null candidate fails the cast and gives false.
    const auto isShownPrefab = [&](const KV_LevelEntity* candidate) {
        const auto* const prefab = dynamic_cast<const KV_LevelEntityPrefab*>(candidate);
        return prefab && (prefab->isEditable() || (document && document->getActiveEntity() == prefab));
    };
    bool hidden = false;
    switch (entity->getEntityId()) {
    case KV_TYPE_MESH:
    case KV_TYPE_TRI_MESH:
        hidden = isMeshHidden(entity, m_filter);
        break;
    case KV_TYPE_PREFAB:
        hidden = !m_filter.PPNs || !isShownPrefab(entity);
        break;
    case KV_TYPE_PREFAB_CONTENT:
        // Content follows its prefab and not the PPNs switch, so the content of an editable prefab
        // passes here even while the prefab's own entity is hidden.
        hidden = !isShownPrefab(entity->getParent());
        break;
    case KV_TYPE_FSM:
    case KV_TYPE_WAYPOINT:
    case KV_TYPE_JUMPPOINT:
    case KV_TYPE_ITEM:
    case KV_TYPE_ENEMY:
    case KV_TYPE_FLARE:
        hidden = !m_filter.KeyPoints;
        break;
    case KV_TYPE_TRIGGER:
        hidden = !m_filter.Triggers;
        break;
    case KV_TYPE_DYN_POINTLIGHT:
        hidden = !m_filter.DynamicLights;
        break;
    case KV_TYPE_PORTAL:
        hidden = !m_filter.Exits;
        break;
    case KV_TYPE_AI_NODE:
        hidden = !m_filter.AINodes;
        break;
    case KV_TYPE_VOL_LIGHTING_BOX:
        hidden = !m_filter.VLBoxes;
        break;
    // These types have no switch of their own here, but the tests after the switch can still hide
    // them.
    case KV_TYPE_LEVEL:
    case KV_TYPE_POLYGON_GROUP:
    case KV_TYPE_RADIOSITY_LIGHT:
    case KV_TYPE_PLAYER:
        break;
    }
    if (hidden || (!m_filter.NonExporting && entity->isInExcludedFromGameSubtree())) return true;
    // Each entity answers to exactly one of the two switches, so with both off everything is
    // hidden.
    return entity->isGameplayCritical() ? !m_filter.GPCritical : !m_filter.NonGPCritical;
}

// No material, or one without a surface, counts as drawn.
static bool isNoDraw(const KV_Material* material) {
    const X_SharedDBSurfaceMaterial* const surface =
        material ? material->getX_SharedDBSurfaceMaterial() : nullptr;
    return surface && !surface->drawPolygons();
}

bool MFC_DisplayFilterDlg::isPolygonFilteredOut(const KV_Polygon* polygon, const KV_Material* material,
                                                bool dynamic) const {
    // Polygons of triggers are left to the filter for entities. The parent is used unchecked, so a
    // polygon passed in must have one.
    if (!polygon || polygon->getParent()->isTrigger()) return false;
    // Comes before the no-draw test, so for an exit polygon only the Exits switch matters,
    // whatever its material.
    if (polygon->isExitPolygon()) return !m_filter.Exits;
    // With the defaults, NodrawAllObjects on and NodrawOnlyDynamic off, a no-draw polygon shows on
    // a static mesh and is hidden on a dynamic one.
    return isNoDraw(material) && !(dynamic ? m_filter.NodrawOnlyDynamic : m_filter.NodrawAllObjects);
}

// --- changes

void MFC_DisplayFilterDlg::markNoDrawMeshes(bool dynamic) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return;
    document->accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
        if (!mesh || mesh->isDynamic() != dynamic) return;
        for (const KV_Polygon& polygon : mesh->m_polygons)
            if (isNoDraw(polygon.getMaterial())) {
                // One no-draw polygon is enough to mark the mesh; the return ends the work on this
                // mesh, not the walk through the level.
                mesh->m_bLightingDirty = true;
                return;
            }
    });
}

void MFC_DisplayFilterDlg::markPortals() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return;
    document->accessLevel()->visitTree([](KV_LevelEntity* entity) {
        // The mark goes to the mesh directly above the portal, not to the portal; a portal under
        // any other kind of parent is passed over.
        if (entity->getEntityId() == KV_TYPE_PORTAL)
            if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity->getParent()))
                mesh->m_bLightingDirty = true;
    });
}

// Expects the flag to have its new value already. The marks and resets come first, so that the
// redraw at the end takes them into account.
void MFC_DisplayFilterDlg::changed(bool KV_DisplayFilter::*flag) {
    if (flag == &F::NodrawAllObjects) markNoDrawMeshes(false);
    if (flag == &F::NodrawOnlyDynamic) markNoDrawMeshes(true);
    if (flag == &F::Exits) markPortals();
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (document && flag == &F::LightmapDensity) document->accessLevel()->invalidateMapping();
    if (document && flag == &F::IsRooms) document->clearActive(true);
    redrawActiveDocument();
}

void MFC_DisplayFilterDlg::redrawActiveDocument() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document || !document->getRenderingContext()) return;
    const auto marked = [=] { return std::pair(document->getActiveEntity(), document->getActivePolygon()); };
    // Remembers what was active before the pick, so that the second rendering happens only when
    // the pick has changed the entity or the polygon.
    const auto former = marked();
    document->getRenderingContext()->render();
    document->pickActiveElement(); // what shows again may lie under the mouse
    if (marked() != former) document->getRenderingContext()->render();
}

void MFC_DisplayFilterDlg::toggle(bool KV_DisplayFilter::*flag) {
    m_filter.*flag = !(m_filter.*flag);
    // Without a window only the filter changes; OnInitDialog fills the controls later. Setting
    // check boxes from code sends no click, so OnFilterControl does not run and changed is called
    // once.
    if (GetSafeHwnd()) {
        UpdateData(FALSE);
        enableDependentControls();
    }
    changed(flag);
}

void MFC_DisplayFilterDlg::DoDataExchange(CDataExchange* exchange) {
    CDialog::DoDataExchange(exchange);
    for (const Flag& flag : flags) {
        if (!flag.control) continue;
        // Serves both directions. DDX_Check needs an int, so the flag passes through a copy; when
        // the controls are being filled, the copy comes back unchanged.
        int value = m_filter.*flag.flag;
        DDX_Check(exchange, static_cast<int>(flag.control), value);
        m_filter.*flag.flag = value != 0;
    }
    // Stands after the flags, so when the number fails here the flags have already been taken from
    // the controls. OnFilterControl undoes that.
    DDX_Text(exchange, roomsCountField, m_filter.RoomsCount);
    DDV_MinMax(exchange, m_filter.RoomsCount, 0, maximumRooms);
}

BOOL MFC_DisplayFilterDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    enableDependentControls();
    // FALSE tells Windows not to set the focus to the first control itself.
    return FALSE;
}

// Goes by m_filter, so the controls must have been read into it first. It only enables or greys: a
// dependent flag keeps its value while its parent is off.
void MFC_DisplayFilterDlg::enableDependentControls() {
    for (const Flag& flag : flags)
        if (flag.dependsOn)
            if (CWnd* const control = GetDlgItem(static_cast<int>(flag.control)))
                control->EnableWindow(m_filter.*flag.dependsOn);
}

BOOL MFC_DisplayFilterDlg::PreTranslateMessage(MSG* message) {
    // The keys go before the dialog's own handling. A translated key is used up, so numpad 7 flips
    // its switch even while the rooms field has the focus.
    return (m_accelerators && TranslateAccelerator(this, m_accelerators, message)) ||
           CDialog::PreTranslateMessage(message);
}

void MFC_DisplayFilterDlg::OnFilterControl(UINT id) {
    // UpdateData may fail after it has overwritten some flags, so the whole filter is kept, both
    // for putting it back and for finding what changed.
    const KV_DisplayFilter before = m_filter;
    if (!UpdateData()) { // the number of rooms is none
        m_filter = before;
        UpdateData(FALSE);
        return;
    }
    enableDependentControls();
    // Only the flag of the clicked control, and only if it really differs, sets off the follow-up
    // work.
    for (const Flag& flag : flags)
        if (flag.control == id && m_filter.*flag.flag != before.*flag.flag) changed(flag.flag);
}

void MFC_DisplayFilterDlg::OnRoomsCount() {
    // The field also reports a change when code sets its text; only a change made while it has the
    // focus counts as typing.
    const BOOL valid = GetFocus() == GetDlgItem(roomsCountField);
    BOOL isNumber = FALSE;
    const UINT count = GetDlgItemInt(roomsCountField, &isNumber, FALSE);
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // An empty field or a minus sign is no number, and the former count stays in force while the
    // user types.
    if (!valid || !isNumber) return;
    m_filter.RoomsCount = static_cast<int>(std::min<UINT>(count, maximumRooms));
    // Typing 25 stores 20 and puts 20 into the field. That can call this handler again, but 20 is
    // not above the maximum, so it ends there.
    if (count > maximumRooms) SetDlgItemText(roomsCountField, std::to_string(maximumRooms).c_str());
    if (!document || !document->getRenderingContext()) return;
    // The hidden rooms have to be worked out anew before rendering, or the picture would still
    // follow the old count.
    document->getRenderingContext()->accessRooms().updateHiddenRooms(document->getDocument());
    document->getRenderingContext()->render();
}

void MFC_DisplayFilterDlg::OnFilterKey(UINT id) {
    if (id == KV_ID_DISPLAY_FILTER) return void(ShowWindow(SW_HIDE));
    for (const auto& item : items)
        if (item.command == id) toggle(item.flag);
}

void MFC_DisplayFilterDlg::OnMove(int x, int y) {
    CDialog::OnMove(x, y);
    if (!IsWindowVisible()) return;
    CRect place;
    // The x and y of the message belong to the client area. SetWindowPos takes the outer corner,
    // so storing them would shift the window by its frame on each reopening.
    GetWindowRect(&place);
    m_xpos = place.left;
    m_ypos = place.top;
}

// --- commands

KV_ChangeDisplayFilterCommand::KV_ChangeDisplayFilterCommand(int item)
    : KV_Command("Change Display Filter", "Show or hide a kind of object"), m_item(item) {}

KV_CommandResult KV_ChangeDisplayFilterCommand::execute(KV_CommandParams*) {
    // A number outside the table flips nothing, yet the command still reports KV_DONE.
    if (m_item >= 0 && m_item < static_cast<int>(std::size(items)))
        MFC_DisplayFilterDlg::instance().toggle(items[m_item].flag);
    return KV_DONE;
}

KV_CommandResult KV_ViewDisplayFiltersCommand::execute(KV_CommandParams*) {
    MFC_DisplayFilterDlg& dialog = MFC_DisplayFilterDlg::instance();
    // Asked first, and only of an existing window: on the first call it is false, so the window is
    // created hidden and then shown.
    const bool isShown = dialog.GetSafeHwnd() && dialog.IsWindowVisible();
    dialog.ensureCreated();
    dialog.MoveOntoScreen();
    dialog.ShowWindow(isShown ? SW_HIDE : SW_SHOW);
    return KV_DONE;
}
