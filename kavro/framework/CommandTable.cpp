/*
 * Builds the editor's modes, binds keys, view events and menu entries to commands from two
 * constant tables, and then fits the document's menu bar to what exists. KV_registerCommands
 * drives a short-lived Table through fixed steps: modes, bindings, menus, menu bar. Rows name
 * their mode and command by text. Both are looked up in maps that the steps share, so rows with
 * the same class and numbers meet in one object. A row whose mode or command is not there is
 * passed over, and the log says what was lacking.
 */
#include "kavro/framework/CommandTable.h"

#include "bedrock/System.h"
#include "kavro/framework/CameraMoveMode.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/MainModes.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/PopupMenu.h"
#include "kavro/framework/Resources.h"
#include "kavro/framework/ViewCommands.h"
#include "kavro/framework/ViewEvents.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/Keys.h"

#include <cstring>
#include <map>
#include <tuple>

namespace {

// Where keys count, and the panes' own context menus.
constexpr int scene = KV_SCENE_VIEW, hierarchy = KV_HIERARCHY_VIEW, materials = KV_MATERIAL_VIEW,
              output = KV_OUTPUT_VIEW, anyView = scene | hierarchy | materials;

// What runs a command: an event of a view, a key, or none, for those run by menus and by name. `key('V')`
// runs it when the key goes down. `KV_EVENT_KEY + 'V'` is for the scene view alone, and runs it twice: also
// when the key comes up (KV_CommandParams::KeyReleased), which is for what lasts as long as a key is held.
struct Trigger {
    // Not explicit, so that a row can write an event, or a sum such as KV_EVENT_LEFT_DOWN +
    // KV_EVENT_CONTROL, where a Trigger is wanted. The key stays 0, by which addBindings tells the
    // two kinds apart.
    constexpr Trigger(unsigned viewEvent) : event(viewEvent) {}
    // FVIRTKEY is in the flags of each key, so that the number counts as a virtual key and not as
    // a character. key('H', FCONTROL | FSHIFT) gives the key 'H', the flags FVIRTKEY | FCONTROL |
    // FSHIFT, and the event 0.
    constexpr Trigger(int virtualKey, int held) : key(virtualKey), fVirt(FVIRTKEY | held) {}

    // Either this or `key` is set, or neither; the constructors leave no way to set both.
    unsigned event = 0;
    // The item narrows them to the WORD and BYTE of a KV_KeyBinding, so they have to fit in there.
    int key = 0, fVirt = 0;
};
// Two numbers in the braces, even when nothing is held, pick the constructor for keys. With one
// number alone a key code would be taken for the number of an event.
constexpr Trigger key(int virtualKey, int held = 0) { return {virtualKey, held}; }
// Event 0 and key 0. claim() lets it pass, and the item made for it has the command's id but no
// key.
constexpr Trigger none = 0u;

// `first` and `second` are what the command is made with. `views` says where its keys count, those of its
// menu entries too.
struct Binding {
    // One of the names in addModes, or else the class name of a tool such as KV_CameraMoveMode,
    // which is a command and a mode in one. Table::mode looks in that order.
    const char* mode;
    Trigger trigger;
    // One or more views, joined with |. claim() takes them apart again.
    int views;
    // Spelled as the class was handed in to KV_Contributions. The two commands that switch main
    // modes are made by Table::command itself.
    const char* command;
    // They belong to the identity of the command: KV_AlterGridScaleCommand with 0 and with 1 are
    // two objects, while the same numbers in another row, even one of another mode, lead to the
    // same object again.
    int first = 0, second = 0;
};

// Each row becomes one item of its mode. KV_SceneViewSelectEntityCommand has eight rows for Object
// and is still one object: its eight items keep an event id each, while the command itself answers
// with the id of the last row. A row with `none` is not idle: it gives the command an item in the
// mode under its own id, and an owner for what the File menu points to. Two different commands
// must not have the same key or event in one mode and view; claim() logs it.
constexpr Binding bindings[] = {
    // Common
    {"Common", key(VK_F3), anyView, "KV_MainModeSwitchCmd", KV_MainMode::Build},
    {"Common", key(VK_F4), anyView, "KV_MainModeSwitchCmd", KV_MainMode::Polygon},
    {"Common", key(VK_F5), anyView, "KV_MainModeSwitchCmd", KV_MainMode::Object},
    {"Common", key(VK_F6), anyView, "KV_MainModeSwitchCmd", KV_MainMode::Texture},
    {"Common", key(VK_F7), anyView, "KV_MainModeSwitchCmd", KV_MainMode::Portal},
    {"Common", key(VK_F12), anyView, "KV_MainModeSwitchCmd", KV_MainMode::Grid},
    {"Common", KV_EVENT_KEY + VK_ESCAPE, scene, "KV_EscapeCommand"},
    {"Common", key('V'), hierarchy | materials, "KV_ToggleAutoSelectChildrenCommand"},
    {"Common", KV_EVENT_KEY + VK_SPACE, scene, "KV_CameraMoveMode"},
    {"Common", KV_EVENT_HIERARCHY_MENU, scene, "KV_ShowPopupCommand", hierarchy},
    {"Common", KV_EVENT_MATERIAL_MENU, scene, "KV_ShowPopupCommand", materials},
    {"Common", KV_EVENT_OUTPUT_MENU, scene, "KV_ShowPopupCommand", output},
    {"Common", KV_EVENT_MIDDLE_DOWN, scene, "KV_ShowPopupCommand", scene},
    {"Common", KV_EVENT_HIERARCHY_DOUBLE_CLICK, scene, "KV_ShowNodePropertiesCommand", 0},
    {"Common", key(VK_SUBTRACT, FCONTROL), anyView, "KV_AlterCameraSpeedCommand", 0},
    {"Common", key(VK_ADD, FCONTROL), anyView, "KV_AlterCameraSpeedCommand", 1},
    {"Common", key(VK_SUBTRACT), anyView, "KV_AlterGridScaleCommand", 0},
    {"Common", key(VK_ADD), anyView, "KV_AlterGridScaleCommand", 1},
    {"Common", key(VK_SUBTRACT, FALT), anyView, "KV_AlterGridSizeCommand", 0},
    {"Common", key(VK_ADD, FALT), anyView, "KV_AlterGridSizeCommand", 1},
    {"Common", key(VK_SUBTRACT, FSHIFT), anyView, "KV_AlterAngleSnapCommand", 0},
    {"Common", key(VK_ADD, FSHIFT), anyView, "KV_AlterAngleSnapCommand", 1},
    {"Common", key(VK_MULTIPLY), scene, "KV_ToggleGridVisualizationCommand"},
    {"Common", key(VK_NUMPAD1), scene, "KV_SetTextureModeCommand", 0},
    {"Common", key(VK_NUMPAD3), scene, "KV_SetTextureModeCommand", 2},
    {"Common", key(VK_NUMPAD2), scene, "KV_SetTextureModeCommand", 1},
    {"Common", none, anyView, "KV_ImportOldLevelCommand"},
    {"Common", none, anyView, "KV_ExportLevelAsLDBCommand"},
    {"Common", none, anyView, "KV_ExportSelectionAsLDBCommand"},
    {"Common", none, anyView, "KV_ExportSelectionGPCriticalCommand"},
    {"Common", key(VK_INSERT), anyView, "KV_ToggleBFCullingCommand"},
    {"Common", key(VK_NUMPAD7), anyView, "KV_ChangeDisplayFilterCommand", 0},
    {"Common", key(VK_NUMPAD8), anyView, "KV_ChangeDisplayFilterCommand", 1},
    {"Common", key(VK_DECIMAL), anyView, "KV_ChangeDisplayFilterCommand", 3},
    {"Common", key(VK_NUMPAD9), anyView, "KV_ChangeDisplayFilterCommand", 2},
    {"Common", key(VK_NUMPAD4), anyView, "KV_ChangeDisplayFilterCommand", 6},
    {"Common", key(VK_NUMPAD5), anyView, "KV_ChangeDisplayFilterCommand", 5},
    {"Common", key(VK_NUMPAD6), anyView, "KV_ChangeDisplayFilterCommand", 7},
    {"Common", key(VK_NUMPAD0), anyView, "KV_ChangeDisplayFilterCommand", 4},
    {"Common", key(VK_DIVIDE), anyView, "KV_ChangeDisplayFilterCommand", 8},
    {"Common", key('Z', FCONTROL), anyView, "KV_UndoCommand"},
    {"Common", key('X', FCONTROL), anyView, "KV_CutCopyPasteCommand", 0},
    {"Common", key('C', FCONTROL), anyView, "KV_CutCopyPasteCommand", 1},
    {"Common", key('V', FCONTROL), anyView, "KV_CutCopyPasteCommand", 2},
    {"Common", KV_EVENT_MATERIAL_DOUBLE_CLICK, scene, "KV_MaterialPropertiesCommand", 0},
    {"Common", none, materials, "KV_CopyMaterialsCommand"},
    {"Common", none, materials, "KV_PasteMaterialsCommand"},
    {"Common", none, anyView, "KV_InsertDocumentCommand", 0},
    {"Common", KV_EVENT_REFRESH_DIFFUSE, scene, "KV_RefreshTextureCommand", 0},
    {"Common", KV_EVENT_REFRESH_LIGHT, scene, "KV_RefreshTextureCommand", 1},
    {"Common", KV_EVENT_REFRESH_DETAIL, scene, "KV_RefreshTextureCommand", 2},
    {"Common", KV_EVENT_REFRESH_REFLECTION, scene, "KV_RefreshTextureCommand", 3},
    {"Common", KV_EVENT_REFRESH_GLOSS, scene, "KV_RefreshTextureCommand", 4},
    {"Common", KV_EVENT_EDIT_GROUPS, scene, "KV_ManageAICharacterGroupsCommand"},
    // Object
    {"Object", KV_EVENT_LEFT_DOWN, scene, "KV_SceneViewSelectEntityCommand"},
    {"Object", KV_EVENT_LEFT_UP, scene, "KV_SceneViewSelectEntityCommand"},
    {"Object", KV_EVENT_LEFT_DOWN + KV_EVENT_CONTROL, scene, "KV_SceneViewSelectEntityCommand"},
    {"Object", KV_EVENT_LEFT_UP + KV_EVENT_CONTROL, scene, "KV_SceneViewSelectEntityCommand"},
    {"Object", KV_EVENT_LEFT_DOWN + KV_EVENT_SHIFT, scene, "KV_SceneViewSelectEntityCommand"},
    {"Object", KV_EVENT_LEFT_UP + KV_EVENT_SHIFT, scene, "KV_SceneViewSelectEntityCommand"},
    {"Object", KV_EVENT_LEFT_DOWN + KV_EVENT_CONTROL + KV_EVENT_SHIFT, scene,
     "KV_SceneViewSelectEntityCommand"},
    {"Object", KV_EVENT_LEFT_UP + KV_EVENT_CONTROL + KV_EVENT_SHIFT, scene,
     "KV_SceneViewSelectEntityCommand"},
    {"Object", none, scene, "KV_PlayAnimationCommand"},
    {"Object", none, scene, "KV_CopyEntitiesCommand"},
    {"Object", none, scene, "KV_PasteEntitiesCommand"},
    {"Object", KV_EVENT_KEY + '1', scene, "KV_ObjectRotateMode"},
    {"Object", KV_EVENT_KEY + '2', scene, "KV_ObjectRotateMode"},
    {"Object", KV_EVENT_KEY + '3', scene, "KV_ObjectRotateMode"},
    {"Object", KV_EVENT_RIGHT_DRAG, scene, "KV_ObjectMoveMode"},
    {"Object", KV_EVENT_LEFT_DRAG, scene, "KV_ObjectMoveMode"},
    {"Object", none, scene, "KV_GroupSelectionCommand"},
    // KV_CameraMoveMode
    {"KV_CameraMoveMode", key(VK_F3), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Build},
    {"KV_CameraMoveMode", key(VK_F4), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Polygon},
    {"KV_CameraMoveMode", key(VK_F5), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Object},
    {"KV_CameraMoveMode", key(VK_F6), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Texture},
    {"KV_CameraMoveMode", key(VK_F7), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Portal},
    {"KV_CameraMoveMode", key(VK_F12), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Grid},
    {"KV_CameraMoveMode", key(VK_MULTIPLY), scene, "KV_ToggleGridVisualizationCommand"},
    {"KV_CameraMoveMode", key(VK_SUBTRACT), anyView, "KV_AlterGridScaleCommand", 0},
    {"KV_CameraMoveMode", key(VK_ADD), anyView, "KV_AlterGridScaleCommand", 1},
    {"KV_CameraMoveMode", key(VK_SUBTRACT, FALT), anyView, "KV_AlterGridSizeCommand", 0},
    {"KV_CameraMoveMode", key(VK_ADD, FALT), anyView, "KV_AlterGridSizeCommand", 1},
    {"KV_CameraMoveMode", key(VK_SUBTRACT, FCONTROL), anyView, "KV_AlterCameraSpeedCommand", 0},
    {"KV_CameraMoveMode", key(VK_ADD, FCONTROL), anyView, "KV_AlterCameraSpeedCommand", 1},
    {"KV_CameraMoveMode", key(VK_SUBTRACT, FSHIFT), anyView, "KV_AlterAngleSnapCommand", 0},
    {"KV_CameraMoveMode", key(VK_ADD, FSHIFT), anyView, "KV_AlterAngleSnapCommand", 1},
    {"KV_CameraMoveMode", key(VK_NUMPAD1), scene, "KV_SetTextureModeCommand", 0},
    {"KV_CameraMoveMode", key(VK_NUMPAD3), scene, "KV_SetTextureModeCommand", 2},
    {"KV_CameraMoveMode", key(VK_NUMPAD2), scene, "KV_SetTextureModeCommand", 1},
    {"KV_CameraMoveMode", key(VK_INSERT), anyView, "KV_ToggleBFCullingCommand"},
    {"KV_CameraMoveMode", key('P', FCONTROL), anyView, "KV_DocPreferencesCommand"},
    {"KV_CameraMoveMode", key(VK_NUMPAD7), anyView, "KV_ChangeDisplayFilterCommand", 0},
    {"KV_CameraMoveMode", key(VK_NUMPAD8), anyView, "KV_ChangeDisplayFilterCommand", 1},
    {"KV_CameraMoveMode", key(VK_DECIMAL), anyView, "KV_ChangeDisplayFilterCommand", 3},
    {"KV_CameraMoveMode", key(VK_NUMPAD9), anyView, "KV_ChangeDisplayFilterCommand", 2},
    {"KV_CameraMoveMode", key(VK_NUMPAD4), anyView, "KV_ChangeDisplayFilterCommand", 6},
    {"KV_CameraMoveMode", key(VK_NUMPAD5), anyView, "KV_ChangeDisplayFilterCommand", 5},
    {"KV_CameraMoveMode", key(VK_NUMPAD6), anyView, "KV_ChangeDisplayFilterCommand", 7},
    {"KV_CameraMoveMode", key(VK_NUMPAD0), anyView, "KV_ChangeDisplayFilterCommand", 4},
    {"KV_CameraMoveMode", key(VK_DIVIDE), anyView, "KV_ChangeDisplayFilterCommand", 8},
    // Build
    {"Build", KV_EVENT_LEFT_DOWN, scene, "KV_CreatePolygonMode"},
    {"Build", none, anyView, "KV_ImportTriMeshCommand"},
    // KV_CreatePolygonMode
    {"KV_CreatePolygonMode", key(VK_SUBTRACT), anyView, "KV_AlterGridScaleCommand", 0},
    {"KV_CreatePolygonMode", key(VK_ADD), anyView, "KV_AlterGridScaleCommand", 1},
    {"KV_CreatePolygonMode", key(VK_SUBTRACT, FALT), anyView, "KV_AlterGridSizeCommand", 0},
    {"KV_CreatePolygonMode", key(VK_ADD, FALT), anyView, "KV_AlterGridSizeCommand", 1},
    {"KV_CreatePolygonMode", key(VK_F3), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Build},
    {"KV_CreatePolygonMode", key(VK_F4), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Polygon},
    {"KV_CreatePolygonMode", key(VK_F5), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Object},
    {"KV_CreatePolygonMode", key(VK_F6), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Texture},
    {"KV_CreatePolygonMode", key(VK_F7), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Portal},
    {"KV_CreatePolygonMode", key(VK_F12), scene, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Grid},
    {"KV_CreatePolygonMode", key('A'), scene, "KV_AlignGridToEdgeCommand", 0, 1},
    {"KV_CreatePolygonMode", key('A', FSHIFT), scene, "KV_AlignGridToEdgeCommand", 0},
    {"KV_CreatePolygonMode", key(VK_DELETE), scene, "KV_DeleteLastVertexCommand"},
    {"KV_CreatePolygonMode", key('Z', FCONTROL), scene, "KV_UndoCommand"},
    // Polygon
    {"Polygon", KV_EVENT_LEFT_DRAG, scene, "KV_PolygonMoveMode"},
    {"Polygon", KV_EVENT_RIGHT_DRAG, scene, "KV_PolygonRotateMode"},
    // Texture
    {"Texture", KV_EVENT_LEFT_DOWN, scene, "KV_ApplyTextureCommand", 0},
    {"Texture", KV_EVENT_LEFT_DOWN + KV_EVENT_CONTROL, scene, "KV_ApplyTextureCommand", 1},
    {"Texture", KV_EVENT_RIGHT_DRAG, scene, "KV_TextureMoveMode"},
    {"Texture", KV_EVENT_KEY + 'Z', scene, "KV_TextureRotateMode"},
    {"Texture", KV_EVENT_KEY + VK_TAB, scene, "KV_TextureScaleMode"},
    {"Texture", KV_EVENT_LEFT_DOWN + KV_EVENT_SHIFT, scene, "KV_ModifyPolygroupMode"},
    {"Texture", none, scene, "KV_CopyLightmapCommand"},
    {"Texture", none, scene, "KV_PasteLightmapCommand"},
    // Grid
    {"Grid", KV_EVENT_KEY + '1', scene, "KV_GridRotateMode"},
    {"Grid", KV_EVENT_KEY + '2', scene, "KV_GridRotateMode"},
    {"Grid", KV_EVENT_KEY + '3', scene, "KV_GridRotateMode"},
    {"Grid", KV_EVENT_RIGHT_DRAG, scene, "KV_GridMoveUpDownMode"},
    {"Grid", KV_EVENT_LEFT_DRAG, scene, "KV_GridMoveMode"},
    // Portal
    {"Portal", key(VK_DELETE), scene, "KV_DeleteLastVertexCommand"},
    // Object, run by name alone
    {"Object", none, scene, "KV_RemoveChildrenCommand"},
    {"Object", none, scene, "KV_RemoveSaveChildrenCommand"},
    {"Object", none, scene, "KV_AddLightLayerCommand"},
    {"Object", none, scene, "KV_PortalDebugCommand"},
    {"Object", none, scene, "KV_ReparePrefabsCommand"},
    {"Object", none, scene, "KV_ViewDisplayFiltersCommand"},
};

// An entry of a menu, or a line between two. Those without a mode stand in the menu bar.
struct Entry {
    // Null for the menu bar. Table::mode answers Common for it, so a key in such a row, like
    // Ctrl+P for the document preferences, is claimed and held there.
    const char* mode;
    // Names the menu together with `mode`: `scene` under Build and `scene` under Object are two
    // menus.
    int menu; // KV_ViewKind or KV_BarMenu
    // Null makes the row a separator. What follows the tab is only text and binds nothing:
    // "Display Grid\tNUMPAD*" has `none` here, and its key comes from the row with VK_MULTIPLY in
    // `bindings`.
    const char* label;
    // A key or `none`, but no event: addMenus hands only the key and its flags to the item.
    Trigger trigger = none;
    // Null in separators alone. A row with a label needs a class name, since Table::command makes
    // a string of it.
    const char* command = nullptr;
    int first = 0, second = 0;
    // A key of a context menu counts in the view to which the menu belongs. This needs the numbers
    // of the views to lie below KV_VIEW_MENU, and those of the bar's menus from there on. Entries
    // of the bar count in the scene, the hierarchy and the materials, not in the output window. A
    // row may say otherwise: Add Polygroup stands in the hierarchy's menu but names the scene.
    int views = menu < KV_VIEW_MENU ? menu : anyView;
};
// addMenus knows a separator by its null label, and a row with this name shows in the table what
// it makes.
constexpr const char* line = nullptr;

// Rows of one menu have to stand together, because addMenus forgets a waiting separator as soon as
// the mode or the menu changes. A command that `bindings` names too, with the same numbers, is the
// same object here, so key and entry run one command. Entries with KV_DummyCommand are grey. Six
// of them, at the head of the View menu, are turned over to the frame by patchMenu, which finds
// them by their labels: such a label has to be changed in both places.
constexpr Entry entries[] = {
    // KV_CameraMoveMode, in the hierarchy
    {"KV_CameraMoveMode", hierarchy, "Unhide All", none, "KV_UnhideAllCommand", 0, 0, scene},
    // Common, in the hierarchy
    {"Common", hierarchy, "Properties\tEnter", key(VK_RETURN), "KV_ShowNodePropertiesCommand", 0},
    {"Common", hierarchy, "Edit FSM...\tB", key('B'), "KV_EditSelectedEntityFSMCommand"},
    {"Common", hierarchy, "Edit Player FSM...\tShift+B", key('B', FSHIFT), "KV_EditPlayerFSMCommand"},
    {"Common", hierarchy, line},
    {"Common", hierarchy, "Hide Selection\tH", key('H'), "KV_HideCommand"},
    {"Common", hierarchy, "Unhide Selection\tShift+H", key('H', FSHIFT), "KV_UnhideCommand"},
    {"Common", hierarchy, "Hide Children", none, "KV_HideChildrenCommand"},
    {"Common", hierarchy, "Unhide Children", none, "KV_UnhideChildrenCommand"},
    {"Common", hierarchy, "Unhide All", none, "KV_UnhideAllCommand"},
    {"Common", hierarchy, "Inverse Hide\tCtrl+H", key('H', FCONTROL), "KV_InverseHideCommand"},
    {"Common", hierarchy, line},
    {"Common", hierarchy, "Goto Node", none, "KV_GotoNodeCommand"},
    {"Common", hierarchy, "Rename\tF2", none, "KV_RenameEntityCommand"},
    {"Common", hierarchy, "Delete Selection\tDel", key(VK_DELETE), "KV_DeleteCommand"},
    {"Common", hierarchy, "Clear Selection\tEsc", key(VK_ESCAPE), "KV_ClearSelectionCommand"},
    {"Common", hierarchy, "Add Polygroup", none, "KV_AddPolygroupCommand", 0, 0, scene},
    {"Common", hierarchy, "Duplicate Polygroup", none, "KV_AddPolygroupCommand", 1, 0, scene},
    {"Common", hierarchy, "View Local Matrix", none, "KV_MatrixViewCommand", 0, 0, scene},
    // Common, in the material view
    {"Common", materials, "Properties...\tAlt+Enter", key(VK_RETURN, FALT), "KV_MaterialPropertiesCommand",
     0},
    {"Common", materials, line},
    {"Common", materials, "View As List", none, "KV_MaterialViewModeListCommand"},
    {"Common", materials, "View As Thumbnails", none, "KV_MaterialViewModeThumbnailCommand"},
    {"Common", materials, line},
    {"Common", materials, "Insert Bitmaps", none, "KV_InsertBitmapsCommand"},
    {"Common", materials, "Insert Materials from File", none, "KV_InsertDocumentCommand", 1},
    {"Common", materials, "Delete\tDel", key(VK_DELETE), "KV_DeleteMaterialCommand"},
    {"Common", materials, "Refresh Material", none, "KV_RefreshMaterialCommand", 0},
    {"Common", materials, "Reset Scalings", none, "KV_ResetScalingCommand"},
    {"Common", materials, "Copy Diffuse to Clipboard\tCtrl+C", none, "KV_CutCopyPasteCommand", 1},
    {"Common", materials, line},
    {"Common", materials, "Memorize", none, "KV_MemorizeMaterialCommand"},
    {"Common", materials, "Replace with", none, "KV_ReplaceMaterialCommand"},
    {"Common", materials, line},
    {"Common", materials, "Locate/Remove Location Aid", none, "KV_LocateMaterialCommand"},
    {"Common", materials, line},
    {"Common", materials, "Add Category", none, "KV_AddMaterialCategoryCommand"},
    {"Common", materials, "Move to Category", none, "KV_MoveToAnotherCategoryCommand"},
    {"Common", materials, "Copy to Category", none, "KV_InsertCopyToAnotherCategoryCommand"},
    {"Common", materials, "Merge Category", none, "KV_MergeCategoryIntoCommand"},
    {"Common", materials, "Remove Category", none, "KV_RemoveCategoryCommand"},
    {"Common", materials, line},
    {"Common", materials, "Refresh All Materials", none, "KV_RefreshMaterialCommand", 1},
    {"Common", materials, "Purge Unused Materials", none, "KV_PurgeUnusedMaterialsCommand"},
    // Common, in the scene view
    {"Common", scene, "Reset Camera", none, "KV_ResetCameraCommand"},
    {"Common", scene, "Show Engine Statistics", none, "KV_RenderingStatisticsCommand"},
    {"Common", scene, "Edit FSM...\tB", key('B'), "KV_EditActiveEntityFSMCommand"},
    {"Common", scene, "Toggle Auto-Select Children State\tV", key('V'), "KV_ToggleAutoSelectChildrenCommand"},
    {"Common", scene, "Show Selected Entity in Hierarchy", none, "KV_ShowActiveEntityInHiearchyViewCommand"},
    // Common, in the output window
    {"Common", output, "Clear", none, "KV_ClearOutputWindowCommand"},
    {"Common", output, "Copy Row", none, "KV_CopyOutputRowCommand"},
    {"Common", output, "Copy Window", none, "KV_CopyOutputWindowCommand"},
    // Build, in the scene view
    {"Build", scene, "New Entity\tN", key('N'), "KV_CreateNewEntityCommand"},
    {"Build", scene, "Align Grid to Edge\tA", key('A'), "KV_AlignGridToEdgeCommand", 0, 1},
    {"Build", scene, "Align Grid to Edge\tShift+A", key('A', FSHIFT), "KV_AlignGridToEdgeCommand", 0},
    {"Build", scene, line},
    {"Build", scene, "Paste to\tCtrl+V", key('V', FCONTROL), "KV_PasteEntitiesCommand"},
    {"Build", scene, "Place Prefab\tP", key('P'), "KV_PlacePrefabCommand", 0},
    {"Build", scene, "Place Prefab Aligned\tShift+P", key('P', FSHIFT), "KV_PlacePrefabCommand", 1},
    {"Build", scene, line},
    {"Build", scene, "Move Grid to Mouse\tC", key('C'), "KV_MoveGridToMouseCommand"},
    // Polygon, in the scene view
    {"Polygon", scene, "Move/Rotate Polygon::Move Up\tU-arrow", key(VK_UP), "KV_MovePolygonCommand", 1},
    {"Polygon", scene, "Move/Rotate Polygon::Move Down\tD-arrow", key(VK_DOWN), "KV_MovePolygonCommand", 0},
    {"Polygon", scene, "Move/Rotate Polygon::Rotate Left\tL-arrow", key(VK_LEFT), "KV_RotatePolygonCommand",
     0},
    {"Polygon", scene, "Move/Rotate Polygon::Rotate Right\tR-arrow", key(VK_RIGHT), "KV_RotatePolygonCommand",
     1},
    {"Polygon", scene, line},
    {"Polygon", scene, "Flip Normals\tCtrl+F", key('F', FCONTROL), "KV_FlipNormalsCommand"},
    {"Polygon", scene, line},
    {"Polygon", scene, "Delete Polygon\tDel", key(VK_DELETE), "KV_DeletePolygonCommand", 0},
    {"Polygon", scene, "Delete All But Active Polygon\tCtrl+Del", key(VK_DELETE, FCONTROL),
     "KV_DeletePolygonCommand", 1},
    {"Polygon", scene, line},
    {"Polygon", scene, "Align Grid to Selected Face\tA", key('A'), "KV_AlignGridToEdgeCommand", 1, 1},
    {"Polygon", scene, "Align Grid to Selected Face in WCS\tShift+A", key('A', FSHIFT),
     "KV_AlignGridToSelectedFaceCommand"},
    {"Polygon", scene, line},
    {"Polygon", scene, "Split Active Polygon by Grid\tS", key('S'), "KV_SplitPolygonCommand"},
    {"Polygon", scene, "Join Polygons\tJ", key('J'), "KV_JoinPolygonsMode"},
    {"Polygon", scene, "Separate Mesh\tP", key('P'), "KV_SeparateMeshCommand"},
    {"Polygon", scene, line},
    {"Polygon", scene, "Rotate Grid 90 degrees::Around X-axis\t4", key('4'), "KV_RotateGridCommand", 0},
    {"Polygon", scene, "Rotate Grid 90 degrees::Around Y-axis\t5", key('5'), "KV_RotateGridCommand", 1},
    {"Polygon", scene, "Rotate Grid 90 degrees::Around Z-axis\t6", key('6'), "KV_RotateGridCommand", 2},
    {"Polygon", scene, line},
    {"Polygon", scene, "Locate Polygon", key('L'), "KV_LocatePolygonCommand"},
    {"Polygon", scene, line},
    {"Polygon", scene, "Portal Properties\tReturn", key(VK_RETURN), "KV_ShowNodePropertiesCommand", 1},
    {"Polygon", scene, "Copy Portal Name\tShift+C", key('C', FSHIFT), "KV_CopyEntityNameCommand", 1},
    // Object, in the scene view
    {"Object", scene, "Move Selection::Left\tL-arrow", key(VK_LEFT), "KV_MoveSelectionCommand", 1},
    {"Object", scene, "Move Selection::Right\tR-arrow", key(VK_RIGHT), "KV_MoveSelectionCommand", 0},
    {"Object", scene, "Move Selection::Forward\tU-arrow", key(VK_UP), "KV_MoveSelectionCommand", 2},
    {"Object", scene, "Move Selection::Back\tD-arrow", key(VK_DOWN), "KV_MoveSelectionCommand", 3},
    {"Object", scene, "Move Selection::Up\tPgUp", key(VK_PRIOR), "KV_MoveSelectionCommand", 4},
    {"Object", scene, "Move Selection::Down\tPgDn", key(VK_NEXT), "KV_MoveSelectionCommand", 5},
    {"Object", scene, "Rotate 90 degrees::Around X-axis\t4", key('4'), "KV_RotateSelectionCommand", 0},
    {"Object", scene, "Rotate 90 degrees::Around Y-axis\t5", key('5'), "KV_RotateSelectionCommand", 1},
    {"Object", scene, "Rotate 90 degrees::Around Z-axis\t6", key('6'), "KV_RotateSelectionCommand", 2},
    {"Object", scene, "Hiding::Hide Selection\tH", key('H'), "KV_HideCommand"},
    {"Object", scene, "Hiding::Unhide Selection\tShift+H", key('H', FSHIFT), "KV_UnhideCommand"},
    {"Object", scene, "Hiding::Hide Children", none, "KV_HideChildrenCommand"},
    {"Object", scene, "Hiding::Unhide Children", none, "KV_UnhideChildrenCommand"},
    {"Object", scene, "Hiding::Inverse Hide\tCtrl+H", key('H', FCONTROL), "KV_InverseHideCommand"},
    {"Object", scene, "Hiding::Unhide Last\tCtrl+Shift+H", key('H', FCONTROL | FSHIFT),
     "KV_UnhideLastCommand"},
    {"Object", scene, "Grouping::Group Selected\tG", key('G'), "KV_GroupSelectionCommandMode"},
    {"Object", scene, "Grouping::Lift Children\tCtrl+G", key('G', FCONTROL), "KV_LiftChildrenCommand"},
    {"Object", scene, "Grouping::Lift This\tShift+G", key('G', FSHIFT), "KV_LiftThisCommand"},
    {"Object", scene, "Grouping::Autogroup\tE", key('E'), "KV_GroupToRoomCommand", 0},
    {"Object", scene, "Grouping::Autogroup All\tCtrl+E", key('E', FCONTROL), "KV_GroupToRoomCommand", 1},
    {"Object", scene, "Mesh Manipulation::Align Objects\tQ", key('Q'), "KV_AlignObjectsMode"},
    {"Object", scene, "Mesh Manipulation::Scale Selected Objects\tC", key('C'), "KV_ScaleSelectionCommand"},
    {"Object", scene, "Mesh Manipulation::Fix Object\tF", key('F'), "KV_FixCommand"},
    {"Object", scene, "Mesh Manipulation::Set Pivot\tP", key('P'), "KV_SetPivotCommand"},
    {"Object", scene, "Mesh Manipulation::Texturize Objects\tT", key('T'), "KV_TexturizeMeshCommand", 0},
    {"Object", scene, "Mesh Manipulation::Texturize Objects with Default Scale\tCtrl+T", key('T', FCONTROL),
     "KV_TexturizeMeshCommand", 1},
    {"Object", scene, "Mesh Manipulation::Refresh Triangle Meshes", none, "KV_RefreshTriMeshCommand"},
    {"Object", scene, "Booleans::Union\tU", key('U'), "KV_BooleanOperationMode", 0},
    {"Object", scene, "Booleans::Subtract\tS", key('S'), "KV_BooleanOperationMode", 1},
    {"Object", scene, "Booleans::Intersect\tI", key('I'), "KV_BooleanOperationMode", 2},
    {"Object", scene, "Booleans::Join\tJ", key('J'), "KV_JoinObjectsMode"},
    {"Object", scene, "Dynamic and FSM::Keyframe Dialog\tTab", key(VK_TAB), "KV_ShowKeyFrameMgrCommand"},
    {"Object", scene, "Dynamic and FSM::Animation Dialog\tShift+Tab", key(VK_TAB, FSHIFT),
     "KV_ShowAnimationMgrCommand"},
    {"Object", scene, "Dynamic and FSM::FSM State Dialog\tCtrl+F", none, "KV_DummyCommand"},
    {"Object", scene, "Lighting::Set Lightmap Resolution\tShift+K", key('K', FSHIFT),
     "KV_SetLightmapResolutionCommand", 1},
    {"Object", scene, "Lighting::Set Lightmap Resolution by Normal", none, "KV_SetLightmapResolutionCommand",
     2},
    {"Object", scene, "Lighting::Get Pointlight Colors from Lightmaps", none, "KV_DummyCommand"},
    {"Object", scene, "Lighting::Assign Default Light Source on Polygons\tShift+L", key('L', FSHIFT),
     "KV_AssignDefaultLightCommand", 1},
    {"Object", scene, "Lighting::Assign Light Source on Polygons\tL", key('L'),
     "KV_AssignDefaultLightCommand", 0},
    {"Object", scene, "Lighting::Remove Light Source from Polygons\tCtrl+L", key('L', FCONTROL),
     "KV_RemoveLightSourceCommand"},
    {"Object", scene, "Lighting::Add Light Layer to Lightmaps", none, "KV_DummyCommand"},
    {"Object", scene, "Prefab::Refresh This", none, "KV_RefreshPrefabCommand", 2},
    {"Object", scene, "Prefab::Refresh This Type", none, "KV_RefreshPrefabCommand", 1},
    {"Object", scene, "Prefab::Refresh All", none, "KV_RefreshPrefabCommand", 0},
    {"Object", scene, "Prefab::Change This", none, "KV_ChangeThisPrefabCommand"},
    {"Object", scene, "Prefab::Change This Type", none, "KV_ChangePrefabCommand"},
    {"Object", scene, "Prefab::Edit Master\tR", key('R'), "KV_StartPrefabEditingCommand", 1},
    {"Object", scene, "Prefab::Edit This\tShift+R", key('R', FSHIFT), "KV_StartPrefabEditingCommand", 0},
    {"Object", scene, "Prefab::Save and Refresh\tCtrl+R", key('R', FCONTROL), "KV_StopPrefabEditingCommand",
     0},
    {"Object", scene, "Prefab::Save as", none, "KV_StopPrefabEditingCommand", 1},
    {"Object", scene, "Prefab::Select All This Type", none, "KV_SelectPrefabsCommand"},
    {"Object", scene, "Prefab::Remove Prefab", none, "KV_RemovePrefabsCommand"},
    {"Object", scene, line},
    {"Object", scene, "Edit Pivot Only toggle", none, "KV_ToggleEditPivotOnlyCommand"},
    {"Object", scene, "Animate toggle\tN", key('N'), "KV_ToggleAnimateModeCommand"},
    {"Object", scene, "Local/Grid Rotate toggle\tW", key('W'), "KV_SetCoordinateSpaceCommand"},
    {"Object", scene, "Pivot/Vertex Rotate toggle\tA", key('A'), "KV_SetRotationModeCommand"},
    {"Object", scene, line},
    {"Object", scene, "Make Selection Dynamic\tD", key('D'), "KV_MakeDynamicOrStaticCommand", 0},
    {"Object", scene, "Make Selection Trigger\tCtrl+D", key('D', FCONTROL), "KV_MakeDynamicOrStaticCommand",
     1},
    {"Object", scene, "Make Selection Static\tShift+D", key('D', FSHIFT), "KV_MakeDynamicOrStaticCommand", 2},
    {"Object", scene, line},
    {"Object", scene, "Delete Selection\tDel", key(VK_DELETE), "KV_DeleteCommand"},
    {"Object", scene, "Mirror Selection\tM", key('M'), "KV_MirrorSelectionCommand"},
    {"Object", scene, "Export Selection to Game\tCtrl+Shift+E", none, "KV_DummyCommand"},
    {"Object", scene, "Goto node", none, "KV_GotoNodeCommand"},
    {"Object", scene, line},
    {"Object", scene, "Select All\tCtrl+A", key('A', FCONTROL), "KV_SelectAllCommand"},
    {"Object", scene, "Clear Selection\tEsc", key(VK_ESCAPE), "KV_ClearSelectionCommand"},
    {"Object", scene, line},
    {"Object", scene, "Properties\tReturn", key(VK_RETURN), "KV_ShowNodePropertiesCommand", 0},
    {"Object", scene, "Copy Entity Name\tShift+C", key('C', FSHIFT), "KV_CopyEntityNameCommand", 0},
    {"Object", scene, "Show Selected Entity in Hierarchy\tZ", key('Z'),
     "KV_ShowActiveEntityInHiearchyViewCommand"},
    {"Object", scene, line},
    {"Object", scene, "Generate Cubic Reflection Map", none, "KV_GenerateCubeMapCommand"},
    {"Object", scene, "Split Object\tY", key('Y'), "KV_SplitObjectCommand"},
    // Texture, in the scene view
    {"Texture", scene, "Move Texture::Left\tL-arrow", key(VK_LEFT), "KV_MoveTextureCommand", 0},
    {"Texture", scene, "Move Texture::Right\tR-arrow", key(VK_RIGHT), "KV_MoveTextureCommand", 1},
    {"Texture", scene, "Move Texture::Forward\tU-arrow", key(VK_UP), "KV_MoveTextureCommand", 2},
    {"Texture", scene, "Move Texture::Back\tD-arrow", key(VK_DOWN), "KV_MoveTextureCommand", 3},
    {"Texture", scene, "Move Texture::Rotate 90 Degrees CW\tPgUp", key(VK_PRIOR), "KV_RotateTextureCommand",
     1},
    {"Texture", scene, "Move Texture::Rotate 90 Degrees CCW\tPgDn", key(VK_NEXT), "KV_RotateTextureCommand",
     0},
    {"Texture", scene, "Lighting::Assign Default Light\tShift+L", key('L', FSHIFT),
     "KV_AssignDefaultLightCommand", 1},
    {"Texture", scene, "Lighting::Assign Light Source\tL", key('L'), "KV_AssignDefaultLightCommand", 0},
    {"Texture", scene, "Lighting::Remove Light Source\tCtrl+L", key('L', FCONTROL),
     "KV_RemoveLightSourceCommand"},
    {"Texture", scene, "Lighting::Set Lightmap Resolution\tK", key('K'), "KV_SetLightmapResolutionCommand",
     0},
    {"Texture", scene, "Lighting::Add Light Layer to Lightmap", none, "KV_DummyCommand"},
    {"Texture", scene, line},
    {"Texture", scene, "Scale Texture Numerically\tU", key('U'), "KV_TileTextureCommand", 1},
    {"Texture", scene, "Flip U\tX", key('X'), "KV_FlipTextureAlongAxisCommand", 1},
    {"Texture", scene, "Flip V\tY", key('Y'), "KV_FlipTextureAlongAxisCommand", 0},
    {"Texture", scene, "Align Grid to Texture\tA", key('A'), "KV_AlignGridToTextureCommand"},
    {"Texture", scene, "Texturize Mesh\tT", key('T'), "KV_TexturizeMeshCommand", 0},
    {"Texture", scene, "Texturize Mesh with Default Scale\tCtrl+T", key('T', FCONTROL),
     "KV_TexturizeMeshCommand", 1},
    {"Texture", scene, "Get Default Tiling", none, "KV_GetTilingFromPolygonCommand"},
    {"Texture", scene, "Copy Mapping Coordinates\tC", key('C'), "KV_CopyMappingMode"},
    {"Texture", scene, "Get Material\tG", key('G'), "KV_GetMaterialFromPolygonCommand"},
    {"Texture", scene, "Align Texture to Edge\tF", key('F'), "KV_AlignTextureToEdgeCommand"},
    {"Texture", scene, line},
    {"Texture", scene, "Planar Map Mode toggle\tN", key('N'), "KV_SetPlanarMappingModeCommand"},
    {"Texture", scene, line},
    {"Texture", scene, "Join Polygons\tJ", key('J'), "KV_JoinPolygonsMode"},
    {"Texture", scene, line},
    {"Texture", scene, "Material Properties\tAlt+Enter", key(VK_RETURN, FALT), "KV_MaterialPropertiesCommand",
     1},
    // Portal, in the scene view
    {"Portal", scene, "Move Grid::Left\tL-arrow", key(VK_LEFT), "KV_MoveGridAroundCommand", 0},
    {"Portal", scene, "Move Grid::Right\tR-arrow", key(VK_RIGHT), "KV_MoveGridAroundCommand", 2},
    {"Portal", scene, "Move Grid::Forward\tU-arrow", key(VK_UP), "KV_MoveGridAroundCommand", 1},
    {"Portal", scene, "Move Grid::Backward\tD-arrow", key(VK_DOWN), "KV_MoveGridAroundCommand", 3},
    {"Portal", scene, "Move Grid::Up\tPgUp", key(VK_PRIOR), "KV_MoveGridUpDownCommand", 1},
    {"Portal", scene, "Move Grid::Down\tPgDn", key(VK_NEXT), "KV_MoveGridUpDownCommand", 0},
    {"Portal", scene, "Rotate Grid 90 degrees::Around X-axis\t4", key('4'), "KV_RotateGridCommand", 0},
    {"Portal", scene, "Rotate Grid 90 degrees::Around Y-axis\t5", key('5'), "KV_RotateGridCommand", 1},
    {"Portal", scene, "Rotate Grid 90 degrees::Around Z-axis\t6", key('6'), "KV_RotateGridCommand", 2},
    {"Portal", scene, line},
    {"Portal", scene, "Reset Grid\tR", key('R'), "KV_ResetGridCommand"},
    {"Portal", scene, "Move Grid to Mouse\tC", key('C'), "KV_MoveGridToMouseCommand"},
    {"Portal", scene, "Align Grid to Selected Face\tA", key('A'), "KV_AlignGridToEdgeCommand", 1, 1},
    {"Portal", scene, line},
    {"Portal", scene, "Portal Properties\tReturn", key(VK_RETURN), "KV_ShowNodePropertiesCommand", 1},
    {"Portal", scene, "Copy Portal Name\tShift+C", key('C', FSHIFT), "KV_CopyEntityNameCommand", 1},
    // Grid, in the scene view
    {"Grid", scene, "Move Grid::Left\tL-arrow", key(VK_LEFT), "KV_MoveGridAroundCommand", 0},
    {"Grid", scene, "Move Grid::Right\tR-arrow", key(VK_RIGHT), "KV_MoveGridAroundCommand", 2},
    {"Grid", scene, "Move Grid::Forward\tU-arrow", key(VK_UP), "KV_MoveGridAroundCommand", 1},
    {"Grid", scene, "Move Grid::Backward\tD-arrow", key(VK_DOWN), "KV_MoveGridAroundCommand", 3},
    {"Grid", scene, "Move Grid::Up\tPgUp", key(VK_PRIOR), "KV_MoveGridUpDownCommand", 1},
    {"Grid", scene, "Move Grid::Down\tPgDn", key(VK_NEXT), "KV_MoveGridUpDownCommand", 0},
    {"Grid", scene, "Rotate 90 degrees::Around X-axis\t4", key('4'), "KV_RotateGridCommand", 0},
    {"Grid", scene, "Rotate 90 degrees::Around Y-axis\t5", key('5'), "KV_RotateGridCommand", 1},
    {"Grid", scene, "Rotate 90 degrees::Around Z-axis\t6", key('6'), "KV_RotateGridCommand", 2},
    {"Grid", scene, line},
    {"Grid", scene, "Reset Grid\tR", key('R'), "KV_ResetGridCommand"},
    {"Grid", scene, "Move Grid to Mouse\tC", key('C'), "KV_MoveGridToMouseCommand"},
    // The menu bar: View
    {nullptr, KV_VIEW_MENU, "&Hierarchy View\tF9", none, "KV_DummyCommand"},
    {nullptr, KV_VIEW_MENU, "&Material View\tShift+F9", none, "KV_DummyCommand"},
    {nullptr, KV_VIEW_MENU, "&Output Window\tF10", none, "KV_DummyCommand"},
    {nullptr, KV_VIEW_MENU, "&Display Filter\tF1", none, "KV_DummyCommand"},
    {nullptr, KV_VIEW_MENU, "&Status Bar", none, "KV_DummyCommand"},
    {nullptr, KV_VIEW_MENU, "&Toolbar", none, "KV_DummyCommand"},
    {nullptr, KV_VIEW_MENU, "S&elect Culled Polygons\tINS", none, "KV_ToggleBFCullingCommand"},
    {nullptr, KV_VIEW_MENU, line},
    {nullptr, KV_VIEW_MENU, "&Grid::Display Grid\tNUMPAD*", none, "KV_ToggleGridVisualizationCommand"},
    {nullptr, KV_VIEW_MENU, "&Grid::Increase Grid Unit\tNUMPAD+", none, "KV_AlterGridScaleCommand", 1},
    {nullptr, KV_VIEW_MENU, "&Grid::Decrease Grid Unit\tNUMPAD-", none, "KV_AlterGridScaleCommand", 0},
    {nullptr, KV_VIEW_MENU, "&Grid::Increase Grid Plane Size\tAlt+NUMPAD+", none, "KV_AlterGridSizeCommand",
     1},
    {nullptr, KV_VIEW_MENU, "&Grid::Decrease Grid Plane Size\tAlt+NUMPAD-", none, "KV_AlterGridSizeCommand",
     0},
    {nullptr, KV_VIEW_MENU, "&Grid::Increase Angle Snap\tShift+NUMPAD+", none, "KV_AlterAngleSnapCommand", 1},
    {nullptr, KV_VIEW_MENU, "&Grid::Decrease Angle Snap\tShift+NUMPAD-", none, "KV_AlterAngleSnapCommand", 0},
    {nullptr, KV_VIEW_MENU, "&Camera::Increase Movement Speed\tCtrl+NUMPAD+", none,
     "KV_AlterCameraSpeedCommand", 1},
    {nullptr, KV_VIEW_MENU, "&Camera::Decrease Movement Speed\tCtrl+NUMPAD-", none,
     "KV_AlterCameraSpeedCommand", 0},
    {nullptr, KV_VIEW_MENU, "&Texturing::Diffuse Only\tNUMPAD1", none, "KV_SetTextureModeCommand", 0},
    {nullptr, KV_VIEW_MENU, "&Texturing::Lightmaps Only\tNUMPAD2", none, "KV_SetTextureModeCommand", 1},
    {nullptr, KV_VIEW_MENU, "&Texturing::Diffuse and Lightmap\tNUMPAD3", none, "KV_SetTextureModeCommand", 2},
    {nullptr, KV_VIEW_MENU, "&Texturing::Light Layer Only\tNUMPAD4", none, "KV_SetTextureModeCommand", 3},
    {nullptr, KV_VIEW_MENU, line},
    {nullptr, KV_VIEW_MENU, "Unhide All", none, "KV_UnhideAllCommand"},
    // Modes
    {nullptr, KV_MODES_MENU, "Build\tF3", none, "KV_MainModeSwitchCmd", KV_MainMode::Build},
    {nullptr, KV_MODES_MENU, "Polygon\tF4", none, "KV_MainModeSwitchCmd", KV_MainMode::Polygon},
    {nullptr, KV_MODES_MENU, "Object\tF5", none, "KV_MainModeSwitchCmd", KV_MainMode::Object},
    {nullptr, KV_MODES_MENU, "Texture\tF6", none, "KV_MainModeSwitchCmd", KV_MainMode::Texture},
    {nullptr, KV_MODES_MENU, "Portal\tF7", none, "KV_MainModeSwitchCmd", KV_MainMode::Portal},
    {nullptr, KV_MODES_MENU, "Grid\tF12", none, "KV_MainModeSwitchCmd", KV_MainMode::Grid},
    // BNC, the lighting farm
    {nullptr, KV_LIGHTING_MENU, "Send &Level", none, "KV_RenderLightingCommand", 0},
    {nullptr, KV_LIGHTING_MENU, "Send &Selection", none, "KV_RenderLightingCommand", 2},
    {nullptr, KV_LIGHTING_MENU, "Send Level (vol)", none, "KV_RenderLightingCommand", 1},
    {nullptr, KV_LIGHTING_MENU, "Send Selection (vol)", none, "KV_RenderLightingCommand", 3},
    {nullptr, KV_LIGHTING_MENU, "Set lighting &Curve", none, "KV_SetLightingCurveCommand"},
    // Tools
    {nullptr, KV_TOOLS_MENU, "Goto Default &Keyframes", none, "KV_GotoDefaultKeyframesCommand", 1},
    {nullptr, KV_TOOLS_MENU, "Refresh All &Prefabs", none, "KV_RefreshPrefabCommand", 0},
    {nullptr, KV_TOOLS_MENU, line},
    {nullptr, KV_TOOLS_MENU, "Display Document &Statistics", none, "KV_DocumentStatisticsCommand"},
    {nullptr, KV_TOOLS_MENU, "Dump FSM's to &XML Document", none, "KV_DumpFSMsCommand"},
    {nullptr, KV_TOOLS_MENU, "Dump FSM Data", none, "KV_DumpFSMDataCommand"},
    {nullptr, KV_TOOLS_MENU, "&Replace Database Name in FSMs", none, "KV_ReplaceDBNameInFSMsCommand"},
    {nullptr, KV_TOOLS_MENU, "Level &Integrity Test", none, "KV_LevelIntegrityTestCommand"},
    {nullptr, KV_TOOLS_MENU, "Change File References", none, "KV_ChangeFileReferencesCommand"},
    {nullptr, KV_TOOLS_MENU, line},
    {nullptr, KV_TOOLS_MENU, "&Document Preferences\tCtrl+P", key('P', FCONTROL), "KV_DocPreferencesCommand"},
    {nullptr, KV_TOOLS_MENU, "&Kavro Preferences", none, "KV_SystemPreferencesCommand"},
};

// What stands here and fits nowhere gets no key and no entry, which nobody would notice. The test of the
// program looks for these lines in its log.
void complain(const char* problem, const char* name) {
    // Only logs. The callers then go on without the row, or, where a key is taken twice, with it.
    Sys->verbose("Command table: %s \"%s\"\n", problem, name);
}

// The place of an entry, or -1.
int findEntry(CMenu& menu, const char* text) {
    // GetMenuString gives a label with its ampersand and its tab, so `text` needs them as well:
    // "&Undo\tCtrl+Z" is found in the Edit menu, "Undo" is not. The first match counts.
    for (int i = 0; i < menu.GetMenuItemCount(); ++i) {
        CString found;
        menu.GetMenuString(static_cast<UINT>(i), found, MF_BYPOSITION);
        if (found == text) return i;
    }
    complain("no menu has the entry", text);
    // Callers have to test for this before they turn the place into a UINT, where it would become
    // a huge number.
    return -1;
}

// Lives for one call of KV_registerCommands and remembers what has been made by name, so that
// later rows and steps find it again. The maps hold plain pointers and take no reference: a
// command is held by the items that bind it. Modes have to be there before bindings, bindings
// before menus, and menus before the bar is patched.
class Table {
public:
    explicit Table(const KV_Contributions& contributions) : m_contributions(contributions) {}

    // Fills m_modes and m_mainModes, which the later steps read but do not add to.
    void addModes();
    // Runs before addMenus, because an item for a view event gives its command the event's id. A
    // menu entry made earlier would carry another number than the command's getId() answers
    // afterwards.
    void addBindings();
    // Fills the context menus of the modes, and the four shared menus that patchMenu then hangs
    // into the bar.
    void addMenus();
    // Changes `bar` in place. A second run on the same bar would miss the entries that the first
    // one has removed, and log them.
    void patchMenu(CMenu& bar);

private:
    // One object for each command and what it is made with, however often it is bound. Null when nobody has
    // handed it in.
    KV_Command* command(const char* className, int first, int second);
    // For null the Common mode. Null comes back when the name is neither that of an added mode nor
    // that of a command that is also a KV_Mode.
    KV_Mode* mode(const char* name);
    // The first command of a mode that has a key or an event in a view is the only one that gets it there.
    void claim(const KV_Mode* mode, const Trigger& trigger, int views, const KV_Command* command,
               const char* name);
    // Each row holds the label to look for, the class of the command and its first number. The
    // second number is 0 for all of them.
    void bindEntries(CMenu& bar, const char* menuLabel,
                     std::initializer_list<std::tuple<const char*, const char*, int>> rows);

    // A reference, so the contributions have to outlive the table.
    const KV_Contributions& m_contributions;
    // By the names that the rows use. Tools are not in here; they are found among the commands.
    std::map<std::string, KV_Mode*> m_modes;
    // By KV_MainMode::getKind(), which is the number that the rows of the switching commands carry
    // as `first`. For a kind that is not in here no such command is made.
    std::map<int, KV_Mode*> m_mainModes;
    // By class name and both numbers. A null in it is an answer too: it keeps a command that
    // nobody has handed in from being asked for again, and from being logged again, with each
    // further row.
    std::map<std::tuple<std::string, int, int>, KV_Command*> m_commands;
    // By mode, event, key, flags and one single view. 'A' and Shift+A differ in their flags, so
    // both fit into one mode; Ctrl+V can mean one thing in Common and another in Build, because
    // the mode is part of the key.
    std::map<std::tuple<const KV_Mode*, unsigned, int, int, int>, const KV_Command*> m_claimed;
};

void Table::addModes() {
    KV_ModeMgr& manager = KV_ModeMgr::instance();
    // Made before the others, since each of them gets it as its parent.
    KV_Mode* const common = m_modes["Common"] = R_new<KV_CommonMode>();
    manager.addMode(common, false, true);
    const auto add = [&](const char* name, KV_Mode* mode) {
        // The rows of such a mode drop out later: Table::mode does not find the name, asks for a
        // command called so, and passes on the null that it gets.
        if (!mode) return complain("no folder hands in the mode", name);
        mode->setParent(common);
        // The second argument is true for Build alone.
        manager.addMode(mode, std::strcmp(name, "Build") == 0, true);
        m_modes[name] = mode;
        // The cast is not checked at run time, so whatever is added here has to be a KV_MainMode,
        // those from the contributions included. Through this entry KV_MainModeSwitchCmd with
        // KV_MainMode::Build comes to the Build mode.
        m_mainModes[static_cast<KV_MainMode*>(mode)->getKind()] = mode;
    };
    add("Build", R_new<KV_BuildMode>());
    add("Object", R_new<KV_ObjectMode>());
    add("Polygon", R_new<KV_PolygonMode>());
    // This mode and Portal are not made here but asked for by name, and may be null. Their rows
    // and their entries in the Modes menu then fall away, and the rest of the table stands.
    add("Texture", m_contributions.makeMode("KV_TextureMode"));
    add("Portal", m_contributions.makeMode("KV_PortalMode"));
    add("Grid", R_new<KV_GridMode>());
}

KV_Mode* Table::mode(const char* name) {
    // The operator would enter a null if the name were not there, so addModes has to have run.
    if (!name) return m_modes["Common"];
    const auto found = m_modes.find(name);
    if (found != m_modes.end()) return found->second;
    // The row that starts a tool and the rows that belong to it meet in one object, because both
    // go through command(). That needs the starting row to have the numbers 0 and 0, as those of
    // KV_CameraMoveMode and KV_CreatePolygonMode do; with others the tool that runs would be a
    // second object without these keys. The cast gives null for null, and for a command that is no
    // mode.
    return dynamic_cast<KV_Mode*>(command(name, 0, 0)); // a tool
}

KV_Command* Table::command(const char* className, int first, int second) {
    // The entry goes in with null before anything is made. It stays null if the making fails
    // below, and the next row with this name and these numbers gets that null at once.
    const auto [entry, isNew] = m_commands.try_emplace({className, first, second});
    if (!isNew) return entry->second;
    const std::string_view name = className;
    // The two switching commands are made with a pointer to their target mode, which makeCommand
    // could not be given, as it takes only numbers. F3 has KV_MainMode::Build as `first`:
    // m_mainModes leads from that kind to the mode, and the new command gets it. `second` plays no
    // part.
    const bool leaving = name == "KV_ExitSubModeAndSwitchMainModeCmd";
    if (leaving || name == "KV_MainModeSwitchCmd") {
        const auto target = m_mainModes.find(first);
        // Nothing is logged here, since addModes has already told of the mode that is lacking.
        if (target == m_mainModes.end()) return nullptr;
        return entry->second = leaving ? R_new<KV_ExitSubModeAndSwitchMainModeCmd>(target->second)
                                       : R_new<KV_MainModeSwitchCmd>(target->second);
    }
    entry->second = m_contributions.makeCommand(className, first, second);
    // One line for each class and set of numbers, however many rows ask. KV_RefreshPrefabCommand
    // stands in the tables with 0, 1 and 2, so without it there would be three.
    if (!entry->second) complain("no folder hands in", className);
    return entry->second;
}

void Table::claim(const KV_Mode* mode, const Trigger& trigger, int views, const KV_Command* command,
                  const char* name) {
    // An entry that only the mouse can choose takes nothing from others.
    if (!trigger.event && !trigger.key) return;
    // Each view is claimed by itself, so that rows meet even if their views overlap only in part.
    // In Common a binding claims 'V' for the hierarchy and the materials, and a menu entry claims
    // it for the scene: three claims, and no clash.
    for (const int view : {scene, hierarchy, materials, output}) {
        if (!(views & view)) continue;
        // The first to come stays in the map. A later one leaves it as it is and gets it back in
        // `first` for the comparison.
        const auto [first, isNew] =
            m_claimed.try_emplace({mode, trigger.event, trigger.key, trigger.fVirt, view}, command);
        // The same command may claim a key again, as when a binding and a menu entry both name it.
        // For different ones a single line is enough, even if they clash in several views. The
        // caller makes the item all the same: this only reports.
        if (!isNew && first->second != command)
            return complain("another command has the key or event of", name);
    }
}

void Table::addBindings() {
    for (const Binding& row : bindings) {
        // May make the tool here, if no earlier row has asked for it.
        KV_Mode* const owner = mode(row.mode);
        // Without its mode nobody would own it.
        KV_Command* const bound = owner ? command(row.command, row.first, row.second) : nullptr;
        // What was lacking stands in the log by now, from addModes or from command().
        if (!bound) continue;
        const Trigger& trigger = row.trigger;
        // Done for all bindings before the first menu entry, so in a clash between the two it is
        // the entry that gets logged.
        claim(owner, trigger, row.views, bound, row.command);
        // An item for an event has the event's number as its id. One for a key, and one with no
        // trigger, has the id of its command. Since the first kind also sets the command's id, a
        // later row for the same command starts from that number.
        KV_CommandItem* const item = trigger.event ? R_new<KV_CommandItem>(trigger.event, bound)
                                     : trigger.key
                                         ? R_new<KV_KeyCommandItem>(bound, trigger.key, trigger.fVirt)
                                         : R_new<KV_CommandItem>(bound);
        // Without a label, because none of these three items can stand in a menu: their
        // appendToMenu does nothing.
        owner->addItem(item, "", row.views);
    }
}

void Table::addMenus() {
    // A separator waits here until an entry follows that really gets into the menu. So a line at
    // the end of a menu makes none, and lines with nothing between them make one.
    bool separate = false; // before the next entry that is there
    // The first row is compared with itself and so does not count as a change of menu.
    const Entry* last = entries;
    for (const Entry& row : entries) {
        // A line left waiting at the end of one menu must not turn up in the next.
        if (row.mode != last->mode || row.menu != last->menu) separate = false;
        last = &row;
        KV_Mode* const owner = mode(row.mode);
        if (!row.label) {
            // Only noted. If both "View As" entries of the material menu were missing, the lines
            // before and after them would set this twice, and one separator would come above
            // Insert Bitmaps.
            separate = true;
            continue;
        }
        // Separators have gone by now, so `command` is a name and not null.
        KV_Command* const bound = owner ? command(row.command, row.first, row.second) : nullptr;
        if (!bound) continue;
        // Rows of the bar have Common as their owner, but their menus are shared by all modes,
        // which the registry is told by a null mode. The separator has to go to the same menu as
        // the entry after it.
        if (separate) KV_PopupMenuRegistry::instance().addSeparator(row.menu, row.mode ? owner : nullptr);
        separate = false;
        // Entries of the bar are claimed for Common, so their keys are checked against those that
        // `bindings` gives to Common.
        claim(owner, row.trigger, row.views, bound, row.label);
        // The id is the one that the command has at this point. For Properties in the hierarchy
        // that is the number of the double click, because addBindings has bound the same object to
        // that event. Without a key both numbers are 0, and getKeyBinding() answers false.
        auto* const item = R_new<KV_PopupCommandItem>(bound, row.menu, row.trigger.key, row.trigger.fVirt);
        // Either way the owner gets the item. A shared one belongs to Common, while its entry goes
        // into a menu without a mode.
        if (row.mode)
            owner->addModePopupItem(item, row.label, row.views);
        else
            owner->addSharedPopupItem(item, row.label, row.views);
    }
}

// Entries of the menu bar keep their labels and get the numbers of these commands; those without one go.
void Table::bindEntries(CMenu& bar, const char* menuLabel,
                        std::initializer_list<std::tuple<const char*, const char*, int>> rows) {
    // The label of the menu itself, with its ampersand. If the bar has no such menu, all its rows
    // are skipped and the log gets a single line.
    const int place = findEntry(bar, menuLabel);
    if (place < 0) return;
    // The result is used at once, so `menuLabel` has to name an entry that opens a menu.
    CMenu& menu = *bar.GetSubMenu(place);
    for (const auto& [label, className, first] : rows) {
        // Looked up anew for each row, since a removal moves up whatever stands below it.
        const int found = findEntry(menu, label);
        if (found < 0) continue;
        const auto at = static_cast<UINT>(found);
        // Only the number of the entry changes; its place and label stay. Removing an entry may
        // leave two separators together, or one at the end, so the loop below goes backwards: of
        // an entry and two separators it removes the one at 2, then the one at 1, which has become
        // the last. Going backwards, a removal moves only what has been looked at already.
        if (KV_Command* const bound = command(className, first, 0))
            menu.ModifyMenu(at, MF_BYPOSITION | MF_STRING, bound->getId(), label);
        else
            menu.RemoveMenu(at, MF_BYPOSITION);
    }
    // No separator stands at the end, or beside another.
    for (int i = menu.GetMenuItemCount() - 1; i >= 0; --i)
        if (menu.GetMenuItemID(i) == 0 &&
            (i + 1 == menu.GetMenuItemCount() || menu.GetMenuItemID(i + 1) == 0))
            menu.RemoveMenu(static_cast<UINT>(i), MF_BYPOSITION);
}

// Needs addMenus to be done, since it changes entries of the finished View menu and hangs the
// shared menus into the bar. Each place is found by its label, so the labels here have to match
// those of the bar, or of `entries`, to the letter.
void Table::patchMenu(CMenu& bar) {
    // Each of these commands also has a row in `bindings` with the same numbers. So command()
    // answers the objects that items of Common already hold, with the ids they have there. A
    // command named only here would be made on the spot and have no item in a mode.
    bindEntries(bar, "&File",
                {{"&Export...", "KV_ExportLevelAsLDBCommand", 0},
                 {"Ex&port Selection...", "KV_ExportSelectionAsLDBCommand", 0},
                 {"Exp&ort Selection Gameplay Critical...", "KV_ExportSelectionGPCriticalCommand", 0},
                 {"Insert Document...", "KV_InsertDocumentCommand", 0}});
    // The three numbers of KV_CutCopyPasteCommand stand for three objects, the same that Ctrl+X,
    // Ctrl+C and Ctrl+V have in Common.
    bindEntries(bar, "&Edit",
                {{"&Undo\tCtrl+Z", "KV_UndoCommand", 0},
                 {"Cu&t\tCtrl+X", "KV_CutCopyPasteCommand", 0},
                 {"&Copy\tCtrl+C", "KV_CutCopyPasteCommand", 1},
                 {"&Paste\tCtrl+V", "KV_CutCopyPasteCommand", 2}});

    // The frame itself answers these.
    static constexpr struct {
        // Has to be the label of a row of the View menu in `entries`, ampersand and tab included.
        const char* label;
        // Goes into the entry as it is. It is no id of a KV_Command, so no lookup in the table is
        // needed.
        UINT command;
    } frameCommands[] = {
        {"&Hierarchy View\tF9", KV_ID_HIERARCHY_PANE}, {"&Material View\tShift+F9", KV_ID_MATERIAL_PANE},
        {"&Output Window\tF10", KV_ID_OUTPUT_PANE},    {"&Display Filter\tF1", KV_ID_DISPLAY_FILTER},
        {"&Status Bar", AFX_IDW_STATUS_BAR},           {"&Toolbar", KV_ID_TOOLBAR}};
    KV_PopupMenuRegistry& menus = KV_PopupMenuRegistry::instance();
    // There by now, because the first rows of the View menu need only KV_DummyCommand, which
    // addFrameworkCommands hands in.
    CMenu& view = *menus.getBuiltMenu(KV_VIEW_MENU, nullptr);
    // All six entries were made with one and the same KV_DummyCommand and therefore share its id,
    // so only the label can tell them apart. An entry that is not found stays out of the frame's
    // reach, and findEntry logs it.
    for (const auto& [label, id] : frameCommands)
        if (const int at = findEntry(view, label); at >= 0)
            view.ModifyMenu(static_cast<UINT>(at), MF_BYPOSITION | MF_STRING, id, label);

    static constexpr struct {
        // As the bar has it, here without an ampersand.
        const char* label;
        // The same number that the rows of this menu have in `entries`.
        int menu;
    } shared[] = {{"View", KV_VIEW_MENU},
                  {"Modes", KV_MODES_MENU},
                  {"BNC", KV_LIGHTING_MENU},
                  {"Tools", KV_TOOLS_MENU}};
    for (const auto& [label, number] : shared) {
        // The bar only has to hold an entry with this label; what it opens is replaced below.
        const int found = findEntry(bar, label);
        if (found < 0) continue;
        // Good for this turn alone: if a menu is removed, those to its right move up, and the next
        // turn searches again.
        const auto at = static_cast<UINT>(found);
        // Asked for without a mode, as addMenus has filled it for rows that have none.
        CMenu& menu = *menus.getBuiltMenu(number, nullptr);
        // A menu with nothing in it takes its entry in the bar along. That can happen to BNC and
        // Tools, whose commands all have to be handed in from elsewhere. View has the entries for
        // the frame in any case, and Modes those of the modes that addModes makes itself.
        if (menu.GetMenuItemCount() > 0)
            bar.ModifyMenu(at, MF_BYPOSITION | MF_POPUP, reinterpret_cast<UINT_PTR>(menu.GetSafeHmenu()),
                           label);
        else
            bar.RemoveMenu(at, MF_BYPOSITION);
    }
}

} // namespace

// What every part of the editor needs.
static void addFrameworkCommands(KV_Contributions& to) {
    // Behind the entries that stay grey, and behind the six in View until patchMenu gives them the
    // numbers of the frame.
    to.addCommand<KV_DummyCommand>();
    to.addCommand<KV_UndoCommand>();
    to.addCommand<KV_EscapeCommand>();
    // The int is for the `first` of its rows. They give the hierarchy, the materials, the output
    // and the scene, so four objects are made.
    to.addCommand<KV_ShowPopupCommand, int>();
    // Handed in once, for two uses: Common starts it with Space, and Table::mode finds it by the
    // same name as the owner of its own rows.
    to.addCommand<KV_CameraMoveMode>();
    // Its rows give the numbers 0 to 8, one for each of nine keys on the number pad. Common and
    // KV_CameraMoveMode share these nine objects.
    to.addCommand<KV_ChangeDisplayFilterCommand, int>();
    to.addCommand<KV_ViewDisplayFiltersCommand>();
    to.addCommand<KV_ClearOutputWindowCommand>();
    to.addCommand<KV_CopyOutputRowCommand>();
    to.addCommand<KV_CopyOutputWindowCommand>();
}

void KV_registerCommands(KV_Contributions& contributions, CDocTemplate* documentTemplate) {
    // Comes first, as the table asks for commands while it goes through its rows. For the same
    // reason all that other parts of the editor hand in has to be in `contributions` before this
    // call.
    addFrameworkCommands(contributions);
    // Gone when this function returns. The modes stay with KV_ModeMgr, which has been given them.
    Table table(contributions);
    // The order matters: bindings look up their modes by name and the targets of F3 to F12 by
    // kind, and menu entries take the ids that the bindings have left with their commands.
    table.addModes();
    table.addBindings();
    table.addMenus();
    // Without a template, or if it has no menu, keys and context menus are set up all the same and
    // only the bar is left out. The wrapper is used during this call alone; the template keeps the
    // handle, and sees the changes because they are made in the menu itself.
    if (documentTemplate && documentTemplate->m_hMenuShared)
        table.patchMenu(*CMenu::FromHandle(documentTemplate->m_hMenuShared));
}
