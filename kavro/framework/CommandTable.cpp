#include "kavro/framework/CommandTable.h"

#include "kavro/framework/CameraMoveMode.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/MainModes.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/PopupMenu.h"
#include "kavro/framework/ViewCommands.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/Keys.h"

#include <cstring>
#include <iterator>
#include <map>
#include <tuple>

namespace {

// A key, an event of a view or, without both, only the command's own number. `first` and `second` are what
// the command is made with; `views` says where the key counts.
struct Binding {
    const char* mode;
    unsigned event;
    int key, fVirt;
    const char* command;
    int first, second;
    int views;
};

constexpr Binding bindings[] = {
    // Common
    {"Common", 0, VK_F3, FVIRTKEY, "KV_MainModeSwitchCmd", KV_MainMode::Build, 0, 7},
    {"Common", 0, VK_F4, FVIRTKEY, "KV_MainModeSwitchCmd", KV_MainMode::Polygon, 0, 7},
    {"Common", 0, VK_F5, FVIRTKEY, "KV_MainModeSwitchCmd", KV_MainMode::Object, 0, 7},
    {"Common", 0, VK_F6, FVIRTKEY, "KV_MainModeSwitchCmd", KV_MainMode::Texture, 0, 7},
    {"Common", 0, VK_F7, FVIRTKEY, "KV_MainModeSwitchCmd", KV_MainMode::Portal, 0, 7},
    {"Common", 0, VK_F12, FVIRTKEY, "KV_MainModeSwitchCmd", KV_MainMode::Grid, 0, 7},
    {"Common", 0xB21B, 0, 0, "KV_EscapeCommand", 0, 0, 1},
    {"Common", 0, 'V', FVIRTKEY, "KV_ToggleAutoSelectChildrenCommand", 0, 0, 6},
    {"Common", 0xB220, 0, 0, "KV_CameraMoveMode", 0, 0, 1},
    {"Common", 0xB000, 0, 0, "KV_ShowPopupCommand", 2, 0, 1},
    {"Common", 0xB008, 0, 0, "KV_ShowPopupCommand", 4, 0, 1},
    {"Common", 0xB017, 0, 0, "KV_ShowPopupCommand", 8, 0, 1},
    {"Common", 0xB00B, 0, 0, "KV_ShowPopupCommand", 1, 0, 1},
    {"Common", 0xB010, 0, 0, "KV_ShowNodePropertiesCommand", 0, 0, 1},
    {"Common", 0, VK_SUBTRACT, FVIRTKEY | FCONTROL, "KV_AlterCameraSpeedCommand", 0, 0, 7},
    {"Common", 0, VK_ADD, FVIRTKEY | FCONTROL, "KV_AlterCameraSpeedCommand", 1, 0, 7},
    {"Common", 0, VK_SUBTRACT, FVIRTKEY, "KV_AlterGridScaleCommand", 0, 0, 7},
    {"Common", 0, VK_ADD, FVIRTKEY, "KV_AlterGridScaleCommand", 1, 0, 7},
    {"Common", 0, VK_SUBTRACT, FVIRTKEY | FALT, "KV_AlterGridSizeCommand", 0, 0, 7},
    {"Common", 0, VK_ADD, FVIRTKEY | FALT, "KV_AlterGridSizeCommand", 1, 0, 7},
    {"Common", 0, VK_SUBTRACT, FVIRTKEY | FSHIFT, "KV_AlterAngleSnapCommand", 0, 0, 7},
    {"Common", 0, VK_ADD, FVIRTKEY | FSHIFT, "KV_AlterAngleSnapCommand", 1, 0, 7},
    {"Common", 0, VK_MULTIPLY, FVIRTKEY, "KV_ToggleGridVisualizationCommand", 0, 0, 1},
    {"Common", 0, VK_NUMPAD1, FVIRTKEY, "KV_SetTextureModeCommand", 0, 0, 1},
    {"Common", 0, VK_NUMPAD3, FVIRTKEY, "KV_SetTextureModeCommand", 2, 0, 1},
    {"Common", 0, VK_NUMPAD2, FVIRTKEY, "KV_SetTextureModeCommand", 1, 0, 1},
    {"Common", 0, 0, 0, "KV_ImportOldLevelCommand", 0, 0, 7},
    {"Common", 0, 0, 0, "KV_ExportLevelAsLDBCommand", 0, 0, 7},
    {"Common", 0, 0, 0, "KV_ExportSelectionAsLDBCommand", 0, 0, 7},
    {"Common", 0, 0, 0, "KV_ExportSelectionGPCriticalCommand", 0, 0, 7},
    {"Common", 0, VK_INSERT, FVIRTKEY, "KV_ToggleBFCullingCommand", 0, 0, 7},
    {"Common", 0, VK_NUMPAD7, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 0, 0, 7},
    {"Common", 0, VK_NUMPAD8, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 1, 0, 7},
    {"Common", 0, VK_DECIMAL, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 3, 0, 7},
    {"Common", 0, VK_NUMPAD9, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 2, 0, 7},
    {"Common", 0, VK_NUMPAD4, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 6, 0, 7},
    {"Common", 0, VK_NUMPAD5, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 5, 0, 7},
    {"Common", 0, VK_NUMPAD6, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 7, 0, 7},
    {"Common", 0, VK_NUMPAD0, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 4, 0, 7},
    {"Common", 0, VK_DIVIDE, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 8, 0, 7},
    {"Common", 0, 'Z', FVIRTKEY | FCONTROL, "KV_UndoCommand", 0, 0, 7},
    {"Common", 0, 'X', FVIRTKEY | FCONTROL, "KV_CutCopyPasteCommand", 0, 0, 7},
    {"Common", 0, 'C', FVIRTKEY | FCONTROL, "KV_CutCopyPasteCommand", 1, 0, 7},
    {"Common", 0, 'V', FVIRTKEY | FCONTROL, "KV_CutCopyPasteCommand", 2, 0, 7},
    {"Common", 0xB011, 0, 0, "KV_MaterialPropertiesCommand", 0, 0, 1},
    {"Common", 0, 0, 0, "KV_CopyMaterialsCommand", 0, 0, 4},
    {"Common", 0, 0, 0, "KV_PasteMaterialsCommand", 0, 0, 4},
    {"Common", 0, 0, 0, "KV_InsertDocumentCommand", 0, 0, 7},
    {"Common", 0xB009, 0, 0, "KV_RefreshTextureCommand", 0, 0, 1},
    {"Common", 0xB013, 0, 0, "KV_RefreshTextureCommand", 1, 0, 1},
    {"Common", 0xB014, 0, 0, "KV_RefreshTextureCommand", 2, 0, 1},
    {"Common", 0xB019, 0, 0, "KV_RefreshTextureCommand", 3, 0, 1},
    {"Common", 0xB01A, 0, 0, "KV_RefreshTextureCommand", 4, 0, 1},
    {"Common", 0xB018, 0, 0, "KV_ManageAICharacterGroupsCommand", 0, 0, 1},
    // Object
    {"Object", 0xB004, 0, 0, "KV_SceneViewSelectEntityCommand", 0, 0, 1},
    {"Object", 0xB005, 0, 0, "KV_SceneViewSelectEntityCommand", 0, 0, 1},
    {"Object", 0xB405, 0, 0, "KV_SceneViewSelectEntityCommand", 0, 0, 1},
    {"Object", 0xB804, 0, 0, "KV_SceneViewSelectEntityCommand", 0, 0, 1},
    {"Object", 0xB805, 0, 0, "KV_SceneViewSelectEntityCommand", 0, 0, 1},
    {"Object", 0xBC05, 0, 0, "KV_SceneViewSelectEntityCommand", 0, 0, 1},
    {"Object", 0, 0, 0, "KV_PlayAnimationCommand", 0, 0, 1},
    {"Object", 0, 0, 0, "KV_CopyEntitiesCommand", 0, 0, 1},
    {"Object", 0, 0, 0, "KV_PasteEntitiesCommand", 0, 0, 1},
    {"Object", 0xB231, 0, 0, "KV_ObjectRotateMode", 0, 0, 1},
    {"Object", 0xB232, 0, 0, "KV_ObjectRotateMode", 0, 0, 1},
    {"Object", 0xB233, 0, 0, "KV_ObjectRotateMode", 0, 0, 1},
    {"Object", 0xB00F, 0, 0, "KV_ObjectMoveMode", 0, 0, 1},
    {"Object", 0xB00D, 0, 0, "KV_ObjectMoveMode", 0, 0, 1},
    {"Object", 0, 0, 0, "KV_GroupSelectionCommand", 0, 0, 1},
    // KV_CameraMoveMode
    {"KV_CameraMoveMode", 0, VK_F3, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Build, 0, 1},
    {"KV_CameraMoveMode", 0, VK_F4, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Polygon, 0,
     1},
    {"KV_CameraMoveMode", 0, VK_F5, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Object, 0,
     1},
    {"KV_CameraMoveMode", 0, VK_F6, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Texture, 0,
     1},
    {"KV_CameraMoveMode", 0, VK_F7, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Portal, 0,
     1},
    {"KV_CameraMoveMode", 0, VK_F12, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Grid, 0, 1},
    {"KV_CameraMoveMode", 0, VK_MULTIPLY, FVIRTKEY, "KV_ToggleGridVisualizationCommand", 0, 0, 1},
    {"KV_CameraMoveMode", 0, VK_SUBTRACT, FVIRTKEY, "KV_AlterGridScaleCommand", 0, 0, 7},
    {"KV_CameraMoveMode", 0, VK_ADD, FVIRTKEY, "KV_AlterGridScaleCommand", 1, 0, 7},
    {"KV_CameraMoveMode", 0, VK_SUBTRACT, FVIRTKEY | FALT, "KV_AlterGridSizeCommand", 0, 0, 7},
    {"KV_CameraMoveMode", 0, VK_ADD, FVIRTKEY | FALT, "KV_AlterGridSizeCommand", 1, 0, 7},
    {"KV_CameraMoveMode", 0, VK_SUBTRACT, FVIRTKEY | FCONTROL, "KV_AlterCameraSpeedCommand", 0, 0, 7},
    {"KV_CameraMoveMode", 0, VK_ADD, FVIRTKEY | FCONTROL, "KV_AlterCameraSpeedCommand", 1, 0, 7},
    {"KV_CameraMoveMode", 0, VK_SUBTRACT, FVIRTKEY | FSHIFT, "KV_AlterAngleSnapCommand", 0, 0, 7},
    {"KV_CameraMoveMode", 0, VK_ADD, FVIRTKEY | FSHIFT, "KV_AlterAngleSnapCommand", 1, 0, 7},
    {"KV_CameraMoveMode", 0, VK_NUMPAD1, FVIRTKEY, "KV_SetTextureModeCommand", 0, 0, 1},
    {"KV_CameraMoveMode", 0, VK_NUMPAD3, FVIRTKEY, "KV_SetTextureModeCommand", 2, 0, 1},
    {"KV_CameraMoveMode", 0, VK_NUMPAD2, FVIRTKEY, "KV_SetTextureModeCommand", 1, 0, 1},
    {"KV_CameraMoveMode", 0, VK_INSERT, FVIRTKEY, "KV_ToggleBFCullingCommand", 0, 0, 7},
    {"KV_CameraMoveMode", 0, 'P', FVIRTKEY | FCONTROL, "KV_DocPreferencesCommand", 0, 0, 7},
    {"KV_CameraMoveMode", 0, VK_NUMPAD7, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 0, 0, 7},
    {"KV_CameraMoveMode", 0, VK_NUMPAD8, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 1, 0, 7},
    {"KV_CameraMoveMode", 0, VK_DECIMAL, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 3, 0, 7},
    {"KV_CameraMoveMode", 0, VK_NUMPAD9, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 2, 0, 7},
    {"KV_CameraMoveMode", 0, VK_NUMPAD4, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 6, 0, 7},
    {"KV_CameraMoveMode", 0, VK_NUMPAD5, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 5, 0, 7},
    {"KV_CameraMoveMode", 0, VK_NUMPAD6, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 7, 0, 7},
    {"KV_CameraMoveMode", 0, VK_NUMPAD0, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 4, 0, 7},
    {"KV_CameraMoveMode", 0, VK_DIVIDE, FVIRTKEY, "KV_ChangeDisplayFilterCommand", 8, 0, 7},
    // Build
    {"Build", 0xB004, 0, 0, "KV_CreatePolygonMode", 0, 0, 1},
    {"Build", 0, 0, 0, "KV_ImportTriMeshCommand", 0, 0, 7},
    // KV_CreatePolygonMode
    {"KV_CreatePolygonMode", 0, VK_SUBTRACT, FVIRTKEY, "KV_AlterGridScaleCommand", 0, 0, 7},
    {"KV_CreatePolygonMode", 0, VK_ADD, FVIRTKEY, "KV_AlterGridScaleCommand", 1, 0, 7},
    {"KV_CreatePolygonMode", 0, VK_SUBTRACT, FVIRTKEY | FALT, "KV_AlterGridSizeCommand", 0, 0, 7},
    {"KV_CreatePolygonMode", 0, VK_ADD, FVIRTKEY | FALT, "KV_AlterGridSizeCommand", 1, 0, 7},
    {"KV_CreatePolygonMode", 0, VK_F3, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Build, 0,
     1},
    {"KV_CreatePolygonMode", 0, VK_F4, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Polygon,
     0, 1},
    {"KV_CreatePolygonMode", 0, VK_F5, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Object, 0,
     1},
    {"KV_CreatePolygonMode", 0, VK_F6, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Texture,
     0, 1},
    {"KV_CreatePolygonMode", 0, VK_F7, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Portal, 0,
     1},
    {"KV_CreatePolygonMode", 0, VK_F12, FVIRTKEY, "KV_ExitSubModeAndSwitchMainModeCmd", KV_MainMode::Grid, 0,
     1},
    {"KV_CreatePolygonMode", 0, 'A', FVIRTKEY, "KV_AlignGridToEdgeCommand", 0, 1, 1},
    {"KV_CreatePolygonMode", 0, 'A', FVIRTKEY | FSHIFT, "KV_AlignGridToEdgeCommand", 0, 0, 1},
    {"KV_CreatePolygonMode", 0, VK_DELETE, FVIRTKEY, "KV_DeleteLastVertexCommand", 0, 0, 1},
    // Polygon
    {"Polygon", 0xB00D, 0, 0, "KV_PolygonMoveMode", 0, 0, 1},
    {"Polygon", 0xB00F, 0, 0, "KV_PolygonRotateMode", 0, 0, 1},
    // Texture
    {"Texture", 0xB004, 0, 0, "KV_ApplyTextureCommand", 0, 0, 1},
    {"Texture", 0xB404, 0, 0, "KV_ApplyTextureCommand", 1, 0, 1},
    {"Texture", 0xB00F, 0, 0, "KV_TextureMoveMode", 0, 0, 1},
    {"Texture", 0xB25A, 0, 0, "KV_TextureRotateMode", 0, 0, 1},
    {"Texture", 0xB209, 0, 0, "KV_TextureScaleMode", 0, 0, 1},
    {"Texture", 0xB804, 0, 0, "KV_ModifyPolygroupMode", 0, 0, 1},
    {"Texture", 0, 0, 0, "KV_CopyLightmapCommand", 0, 0, 1},
    {"Texture", 0, 0, 0, "KV_PasteLightmapCommand", 0, 0, 1},
    // Grid
    {"Grid", 0xB231, 0, 0, "KV_GridRotateMode", 0, 0, 1},
    {"Grid", 0xB232, 0, 0, "KV_GridRotateMode", 0, 0, 1},
    {"Grid", 0xB233, 0, 0, "KV_GridRotateMode", 0, 0, 1},
    {"Grid", 0xB00F, 0, 0, "KV_GridMoveUpDownMode", 0, 0, 1},
    {"Grid", 0xB00D, 0, 0, "KV_GridMoveMode", 0, 0, 1},
    // Portal
    {"Portal", 0, VK_DELETE, FVIRTKEY, "KV_DeleteLastVertexCommand", 0, 0, 1},
    // Object, run by name alone
    {"Object", 0, 0, 0, "KV_RemoveChildrenCommand", 0, 0, 1},
    {"Object", 0, 0, 0, "KV_RemoveSaveChildrenCommand", 0, 0, 1},
    {"Object", 0, 0, 0, "KV_AddLightLayerCommand", 0, 0, 1},
    {"Object", 0, 0, 0, "KV_PortalDebugCommand", 0, 0, 1},
    {"Object", 0, 0, 0, "KV_ReparePrefabsCommand", 0, 0, 1},
    {"Object", 0, 0, 0, "KV_ViewDisplayFiltersCommand", 0, 0, 1},
};

// An entry of a context menu, without a label a separator. Those without a mode are the popups of the menu
// bar.
struct Entry {
    const char* mode;
    int popup;
    const char* label;
    const char* command = nullptr;
    int first = 0, second = 0;
    int key = 0, fVirt = 0;
    int views = 0;
};

constexpr Entry entries[] = {
    // KV_CameraMoveMode, menu 0x2
    {"KV_CameraMoveMode", 0x2, "Unhide All", "KV_UnhideAllCommand", 0, 0, 0, 0, 1},
    // Common, menu 0x2
    {"Common", 0x2, "Properties\tEnter", "KV_ShowNodePropertiesCommand", 0, 0, VK_RETURN, FVIRTKEY, 2},
    {"Common", 0x2, "Edit FSM...\tB", "KV_EditSelectedEntityFSMCommand", 0, 0, 'B', FVIRTKEY, 2},
    {"Common", 0x2, "Edit Player FSM...\tShift+B", "KV_EditPlayerFSMCommand", 0, 0, 'B', FVIRTKEY | FSHIFT,
     2},
    {"Common", 0x2, nullptr},
    {"Common", 0x2, "Hide Selection\tH", "KV_HideCommand", 0, 0, 'H', FVIRTKEY, 2},
    {"Common", 0x2, "Unhide Selection\tShift+H", "KV_UnhideCommand", 0, 0, 'H', FVIRTKEY | FSHIFT, 2},
    {"Common", 0x2, "Hide Children", "KV_HideChildrenCommand", 0, 0, 0, 0, 2},
    {"Common", 0x2, "Unhide Children", "KV_UnhideChildrenCommand", 0, 0, 0, 0, 2},
    {"Common", 0x2, "Unhide All", "KV_UnhideAllCommand", 0, 0, 0, 0, 2},
    {"Common", 0x2, "Inverse Hide\tCtrl+H", "KV_InverseHideCommand", 0, 0, 'H', FVIRTKEY | FCONTROL, 2},
    {"Common", 0x2, nullptr},
    {"Common", 0x2, "Goto Node", "KV_GotoNodeCommand", 0, 0, 0, 0, 2},
    {"Common", 0x2, "Rename\tF2", "KV_DummyCommand", 0, 0, 0, 0, 2},
    {"Common", 0x2, "Delete Selection\tDel", "KV_DeleteCommand", 0, 0, VK_DELETE, FVIRTKEY, 2},
    {"Common", 0x2, "Clear Selection\tEsc", "KV_ClearSelectionCommand", 0, 0, VK_ESCAPE, FVIRTKEY, 2},
    {"Common", 0x2, "Add Polygroup", "KV_AddPolygroupCommand", 0, 0, 0, 0, 1},
    {"Common", 0x2, "Duplicate Polygroup", "KV_AddPolygroupCommand", 1, 0, 0, 0, 1},
    {"Common", 0x2, "View Local Matrix", "KV_MatrixViewCommand", 0, 0, 0, 0, 1},
    // Common, menu 0x4
    {"Common", 0x4, "Properties...\tAlt+Enter", "KV_MaterialPropertiesCommand", 0, 0, VK_RETURN,
     FVIRTKEY | FALT, 4},
    {"Common", 0x4, nullptr},
    {"Common", 0x4, "View As List", "KV_MaterialViewModeListCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, "View As Thumbnails", "KV_MaterialViewModeThumbnailCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, nullptr},
    {"Common", 0x4, "Insert Bitmaps", "KV_InsertBitmapsCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, "Insert Materials from File", "KV_InsertDocumentCommand", 1, 0, 0, 0, 4},
    {"Common", 0x4, "Delete\tDel", "KV_DeleteMaterialCommand", 0, 0, VK_DELETE, FVIRTKEY, 4},
    {"Common", 0x4, "Refresh Material", "KV_RefreshMaterialCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, "Reset Scalings", "KV_ResetScalingCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, "Copy Diffuse to Clipboard\tCtrl+C", "KV_CutCopyPasteCommand", 1, 0, 0, 0, 4},
    {"Common", 0x4, nullptr},
    {"Common", 0x4, "Memorize", "KV_MemorizeMaterialCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, "Replace with", "KV_ReplaceMaterialCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, nullptr},
    {"Common", 0x4, "Locate/Remove Location Aid", "KV_LocateMaterialCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, nullptr},
    {"Common", 0x4, "Add Category", "KV_AddMaterialCategoryCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, "Move to Category", "KV_MoveToAnotherCategoryCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, "Copy to Category", "KV_InsertCopyToAnotherCategoryCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, "Merge Category", "KV_MergeCategoryIntoCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, "Remove Category", "KV_RemoveCategoryCommand", 0, 0, 0, 0, 4},
    {"Common", 0x4, nullptr},
    {"Common", 0x4, "Refresh All Materials", "KV_RefreshMaterialCommand", 1, 0, 0, 0, 4},
    {"Common", 0x4, "Purge Unused Materials", "KV_PurgeUnusedMaterialsCommand", 0, 0, 0, 0, 4},
    // Common, menu 0x1
    {"Common", 0x1, "Reset Camera", "KV_ResetCameraCommand", 0, 0, 0, 0, 1},
    {"Common", 0x1, "Show Engine Statistics", "KV_RenderingStatisticsCommand", 0, 0, 0, 0, 1},
    {"Common", 0x1, "Edit FSM...\tB", "KV_EditActiveEntityFSMCommand", 0, 0, 'B', FVIRTKEY, 1},
    {"Common", 0x1, "Toggle Auto-Select Children State\tV", "KV_ToggleAutoSelectChildrenCommand", 0, 0, 'V',
     FVIRTKEY, 1},
    {"Common", 0x1, "Show Selected Entity in Hierarchy", "KV_ShowActiveEntityInHiearchyViewCommand", 0, 0, 0,
     0, 1},
    // Common, menu 0x8
    {"Common", 0x8, "Clear", "KV_ClearOutputWindowCommand", 0, 0, 0, 0, 8},
    {"Common", 0x8, "Copy Row", "KV_CopyOutputRowCommand", 0, 0, 0, 0, 8},
    {"Common", 0x8, "Copy Window", "KV_CopyOutputWindowCommand", 0, 0, 0, 0, 8},
    // Build, menu 0x1
    {"Build", 0x1, "New Entity\tN", "KV_CreateNewEntityCommand", 0, 0, 'N', FVIRTKEY, 1},
    {"Build", 0x1, "Align Grid to Edge\tA", "KV_AlignGridToEdgeCommand", 0, 1, 'A', FVIRTKEY, 1},
    {"Build", 0x1, "Align Grid to Edge\tShift+A", "KV_AlignGridToEdgeCommand", 0, 0, 'A', FVIRTKEY | FSHIFT,
     1},
    {"Build", 0x1, nullptr},
    {"Build", 0x1, "Paste to\tCtrl+V", "KV_PasteEntitiesCommand", 0, 0, 'V', FVIRTKEY | FCONTROL, 1},
    {"Build", 0x1, "Place Prefab\tP", "KV_PlacePrefabCommand", 0, 0, 'P', FVIRTKEY, 1},
    {"Build", 0x1, "Place Prefab Aligned\tShift+P", "KV_PlacePrefabCommand", 1, 0, 'P', FVIRTKEY | FSHIFT, 1},
    {"Build", 0x1, nullptr},
    {"Build", 0x1, "Move Grid to Mouse\tC", "KV_MoveGridToMouseCommand", 0, 0, 'C', FVIRTKEY, 1},
    // Polygon, menu 0x1
    {"Polygon", 0x1, "Move/Rotate Polygon::Move Up\tU-arrow", "KV_MovePolygonCommand", 1, 0, VK_UP, FVIRTKEY,
     1},
    {"Polygon", 0x1, "Move/Rotate Polygon::Move Down\tD-arrow", "KV_MovePolygonCommand", 0, 0, VK_DOWN,
     FVIRTKEY, 1},
    {"Polygon", 0x1, "Move/Rotate Polygon::Rotate Left\tL-arrow", "KV_RotatePolygonCommand", 1, 0, VK_RIGHT,
     FVIRTKEY, 1},
    {"Polygon", 0x1, "Move/Rotate Polygon::Rotate Right\tR-arrow", "KV_RotatePolygonCommand", 0, 0, VK_LEFT,
     FVIRTKEY, 1},
    {"Polygon", 0x1, nullptr},
    {"Polygon", 0x1, "Flip Normals\tCtrl+F", "KV_FlipNormalsCommand", 0, 0, 'F', FVIRTKEY | FCONTROL, 1},
    {"Polygon", 0x1, nullptr},
    {"Polygon", 0x1, "Delete Polygon\tDel", "KV_DeletePolygonCommand", 0, 0, VK_DELETE, FVIRTKEY, 1},
    {"Polygon", 0x1, "Delete All But Active Polygon\tCtrl+Del", "KV_DeletePolygonCommand", 1, 0, VK_DELETE,
     FVIRTKEY | FCONTROL, 1},
    {"Polygon", 0x1, nullptr},
    {"Polygon", 0x1, "Align Grid to Selected Face\tA", "KV_AlignGridToEdgeCommand", 1, 1, 'A', FVIRTKEY, 1},
    {"Polygon", 0x1, "Align Grid to Selected Face in WCS\tShift+A", "KV_AlignGridToSelectedFaceCommand", 0, 0,
     'A', FVIRTKEY | FSHIFT, 1},
    {"Polygon", 0x1, nullptr},
    {"Polygon", 0x1, "Split Active Polygon by Grid\tS", "KV_SplitPolygonCommand", 0, 0, 'S', FVIRTKEY, 1},
    {"Polygon", 0x1, "Join Polygons\tJ", "KV_JoinPolygonsMode", 0, 0, 'J', FVIRTKEY, 1},
    {"Polygon", 0x1, "Separate Mesh\tP", "KV_SeparateMeshCommand", 0, 0, 'P', FVIRTKEY, 1},
    {"Polygon", 0x1, nullptr},
    {"Polygon", 0x1, "Rotate Grid 90 degrees::Around X-axis\t4", "KV_RotateGridCommand", 0, 0, '4', FVIRTKEY,
     1},
    {"Polygon", 0x1, "Rotate Grid 90 degrees::Around Y-axis\t5", "KV_RotateGridCommand", 1, 0, '5', FVIRTKEY,
     1},
    {"Polygon", 0x1, "Rotate Grid 90 degrees::Around Z-axis\t6", "KV_RotateGridCommand", 2, 0, '6', FVIRTKEY,
     1},
    {"Polygon", 0x1, nullptr},
    {"Polygon", 0x1, "Locate Polygon", "KV_LocatePolygonCommand", 0, 0, 'L', FVIRTKEY, 1},
    {"Polygon", 0x1, nullptr},
    {"Polygon", 0x1, "Portal Properties\tReturn", "KV_ShowNodePropertiesCommand", 1, 0, VK_RETURN, FVIRTKEY,
     1},
    {"Polygon", 0x1, "Copy Portal Name\tShift+C", "KV_CopyEntityNameCommand", 1, 0, 'C', FVIRTKEY | FSHIFT,
     1},
    // Object, menu 0x1
    {"Object", 0x1, "Move Selection::Left\tL-arrow", "KV_MoveSelectionCommand", 1, 0, VK_LEFT, FVIRTKEY, 1},
    {"Object", 0x1, "Move Selection::Right\tR-arrow", "KV_MoveSelectionCommand", 0, 0, VK_RIGHT, FVIRTKEY, 1},
    {"Object", 0x1, "Move Selection::Forward\tU-arrow", "KV_MoveSelectionCommand", 2, 0, VK_UP, FVIRTKEY, 1},
    {"Object", 0x1, "Move Selection::Back\tD-arrow", "KV_MoveSelectionCommand", 3, 0, VK_DOWN, FVIRTKEY, 1},
    {"Object", 0x1, "Move Selection::Up\tPgUp", "KV_MoveSelectionCommand", 4, 0, VK_PRIOR, FVIRTKEY, 1},
    {"Object", 0x1, "Move Selection::Down\tPgDn", "KV_MoveSelectionCommand", 5, 0, VK_NEXT, FVIRTKEY, 1},
    {"Object", 0x1, "Rotate 90 degrees::Around X-axis\t4", "KV_RotateSelectionCommand", 0, 0, '4', FVIRTKEY,
     1},
    {"Object", 0x1, "Rotate 90 degrees::Around Y-axis\t5", "KV_RotateSelectionCommand", 1, 0, '5', FVIRTKEY,
     1},
    {"Object", 0x1, "Rotate 90 degrees::Around Z-axis\t6", "KV_RotateSelectionCommand", 2, 0, '6', FVIRTKEY,
     1},
    {"Object", 0x1, "Hiding::Hide Selection\tH", "KV_HideCommand", 0, 0, 'H', FVIRTKEY, 1},
    {"Object", 0x1, "Hiding::Unhide Selection\tShift+H", "KV_UnhideCommand", 0, 0, 'H', FVIRTKEY | FSHIFT, 1},
    {"Object", 0x1, "Hiding::Hide Children", "KV_HideChildrenCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Hiding::Unhide Children", "KV_UnhideChildrenCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Hiding::Inverse Hide\tCtrl+H", "KV_InverseHideCommand", 0, 0, 'H', FVIRTKEY | FCONTROL,
     1},
    {"Object", 0x1, "Hiding::Unhide Last\tCtrl+Shift+H", "KV_UnhideLastCommand", 0, 0, 'H',
     FVIRTKEY | FCONTROL | FSHIFT, 1},
    {"Object", 0x1, "Grouping::Group Selected\tG", "KV_GroupSelectionCommandMode", 0, 0, 'G', FVIRTKEY, 1},
    {"Object", 0x1, "Grouping::Lift Children\tCtrl+G", "KV_LiftChildrenCommand", 0, 0, 'G',
     FVIRTKEY | FCONTROL, 1},
    {"Object", 0x1, "Grouping::Lift This\tShift+G", "KV_LiftThisCommand", 0, 0, 'G', FVIRTKEY | FSHIFT, 1},
    {"Object", 0x1, "Grouping::Autogroup\tE", "KV_GroupToRoomCommand", 0, 0, 'E', FVIRTKEY, 1},
    {"Object", 0x1, "Grouping::Autogroup All\tCtrl+E", "KV_GroupToRoomCommand", 1, 0, 'E',
     FVIRTKEY | FCONTROL, 1},
    {"Object", 0x1, "Mesh Manipulation::Align Objects\tQ", "KV_AlignObjectsMode", 0, 0, 'Q', FVIRTKEY, 1},
    {"Object", 0x1, "Mesh Manipulation::Scale Selected Objects\tC", "KV_ScaleSelectionCommand", 0, 0, 'C',
     FVIRTKEY, 1},
    {"Object", 0x1, "Mesh Manipulation::Fix Object\tF", "KV_FixCommand", 0, 0, 'F', FVIRTKEY, 1},
    {"Object", 0x1, "Mesh Manipulation::Set Pivot\tP", "KV_SetPivotCommand", 0, 0, 'P', FVIRTKEY, 1},
    {"Object", 0x1, "Mesh Manipulation::Texturize Objects\tT", "KV_TexturizeMeshCommand", 0, 0, 'T', FVIRTKEY,
     1},
    {"Object", 0x1, "Mesh Manipulation::Texturize Objects with Default Scale\tCtrl+T",
     "KV_TexturizeMeshCommand", 1, 0, 'T', FVIRTKEY | FCONTROL, 1},
    {"Object", 0x1, "Mesh Manipulation::Refresh Triangle Meshes", "KV_RefreshTriMeshCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Booleans::Union\tU", "KV_BooleanOperationMode", 0, 0, 'U', FVIRTKEY, 1},
    {"Object", 0x1, "Booleans::Substract\tS", "KV_BooleanOperationMode", 1, 0, 'S', FVIRTKEY, 1},
    {"Object", 0x1, "Booleans::Intersect\tI", "KV_BooleanOperationMode", 2, 0, 'I', FVIRTKEY, 1},
    {"Object", 0x1, "Booleans::Join\tJ", "KV_JoinObjectsMode", 0, 0, 'J', FVIRTKEY, 1},
    {"Object", 0x1, "Dynamic and FSM::Keyframe Dialog\tTab", "KV_ShowKeyFrameMgrCommand", 0, 0, VK_TAB,
     FVIRTKEY, 1},
    {"Object", 0x1, "Dynamic and FSM::Animation Dialog\tShift+Tab", "KV_ShowAnimationMgrCommand", 0, 0,
     VK_TAB, FVIRTKEY | FSHIFT, 1},
    {"Object", 0x1, "Dynamic and FSM::FSM State Dialog\tCtrl+F", "KV_DummyCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Lighting::Set Lightmap Resolution\tShift+K", "KV_SetLightmapResolutionCommand", 1, 0,
     'K', FVIRTKEY | FSHIFT, 1},
    {"Object", 0x1, "Lighting::Set Lightmap Resolution by Normal", "KV_SetLightmapResolutionCommand", 2, 0, 0,
     0, 1},
    {"Object", 0x1, "Lighting::Get Pointlight Colors from Lightmaps", "KV_DummyCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Lighting::Assign Default Light Source on Polygons\tShift+L",
     "KV_AssignDefaultLightCommand", 1, 0, 'L', FVIRTKEY | FSHIFT, 1},
    {"Object", 0x1, "Lighting::Assign Light Source on Polygons\tL", "KV_AssignDefaultLightCommand", 0, 0, 'L',
     FVIRTKEY, 1},
    {"Object", 0x1, "Lighting::Remove Light Source from Polygons\tCtrl+L", "KV_RemoveLightSourceCommand", 0,
     0, 'L', FVIRTKEY | FCONTROL, 1},
    {"Object", 0x1, "Lighting::Add Light Layer to Lightmaps", "KV_DummyCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Prefab::Refresh This", "KV_RefreshPrefabCommand", 2, 0, 0, 0, 1},
    {"Object", 0x1, "Prefab::Refresh This Type", "KV_RefreshPrefabCommand", 1, 0, 0, 0, 1},
    {"Object", 0x1, "Prefab::Refresh All", "KV_RefreshPrefabCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Prefab::Change This", "KV_ChangeThisPrefabCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Prefab::Change This Type", "KV_ChangePrefabCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Prefab::Edit Master\tR", "KV_StartPrefabEditingCommand", 1, 0, 'R', FVIRTKEY, 1},
    {"Object", 0x1, "Prefab::Edit This\tShift+R", "KV_StartPrefabEditingCommand", 0, 0, 'R',
     FVIRTKEY | FSHIFT, 1},
    {"Object", 0x1, "Prefab::Save and Refresh\tCtrl+R", "KV_StopPrefabEditingCommand", 0, 0, 'R',
     FVIRTKEY | FCONTROL, 1},
    {"Object", 0x1, "Prefab::Save as", "KV_StopPrefabEditingCommand", 1, 0, 0, 0, 1},
    {"Object", 0x1, "Prefab::Select All This Type", "KV_SelectPrefabsCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Prefab::Remove Prefab", "KV_RemovePrefabsCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, nullptr},
    {"Object", 0x1, "Edit Pivot Only toggle", "KV_DummyCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Animate toggle\tN", "KV_ToggleAnimateModeCommand", 0, 0, 'N', FVIRTKEY, 1},
    {"Object", 0x1, "Local/Grid Rotate toggle\tW", "KV_SetCoordinateSpaceCommand", 0, 0, 'W', FVIRTKEY, 1},
    {"Object", 0x1, "Pivot/Vertex Rotate toggle\tA", "KV_SetRotationModeCommand", 0, 0, 'A', FVIRTKEY, 1},
    {"Object", 0x1, nullptr},
    {"Object", 0x1, "Make Selection Dynamic\tD", "KV_MakeDynamicOrStaticCommand", 0, 0, 'D', FVIRTKEY, 1},
    {"Object", 0x1, "Make Selection Trigger\tCtrl+D", "KV_MakeDynamicOrStaticCommand", 1, 0, 'D',
     FVIRTKEY | FCONTROL, 1},
    {"Object", 0x1, "Make Selection Static\tShift+D", "KV_MakeDynamicOrStaticCommand", 2, 0, 'D',
     FVIRTKEY | FSHIFT, 1},
    {"Object", 0x1, nullptr},
    {"Object", 0x1, "Delete Selection\tDel", "KV_DeleteCommand", 0, 0, VK_DELETE, FVIRTKEY, 1},
    {"Object", 0x1, "Mirror Selection\tM", "KV_MirrorSelectionCommand", 0, 0, 'M', FVIRTKEY, 1},
    {"Object", 0x1, "Export Selection to Game\tCtrl+Shift+E", "KV_DummyCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Goto node", "KV_GotoNodeCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, nullptr},
    {"Object", 0x1, "Select All\tCtrl+A", "KV_SelectAllCommand", 0, 0, 'A', FVIRTKEY | FCONTROL, 1},
    {"Object", 0x1, "Clear Selection\tEsc", "KV_ClearSelectionCommand", 0, 0, VK_ESCAPE, FVIRTKEY, 1},
    {"Object", 0x1, nullptr},
    {"Object", 0x1, "Properties\tReturn", "KV_ShowNodePropertiesCommand", 0, 0, VK_RETURN, FVIRTKEY, 1},
    {"Object", 0x1, "Copy Entity Name\tShift+C", "KV_CopyEntityNameCommand", 0, 0, 'C', FVIRTKEY | FSHIFT, 1},
    {"Object", 0x1, "Show Selected Entity in Hierarchy\tZ", "KV_ShowActiveEntityInHiearchyViewCommand", 0, 0,
     'Z', FVIRTKEY, 1},
    {"Object", 0x1, nullptr},
    {"Object", 0x1, "Generate Cubic Reflection Map", "KV_GenerateCubeMapCommand", 0, 0, 0, 0, 1},
    {"Object", 0x1, "Split Object\tY", "KV_SplitObjectCommand", 0, 0, 'Y', FVIRTKEY, 1},
    // Texture, menu 0x1
    {"Texture", 0x1, "Move Texture::Left\tL-arrow", "KV_MoveTextureCommand", 0, 0, VK_LEFT, FVIRTKEY, 1},
    {"Texture", 0x1, "Move Texture::Right\tR-arrow", "KV_MoveTextureCommand", 1, 0, VK_RIGHT, FVIRTKEY, 1},
    {"Texture", 0x1, "Move Texture::Forward\tU-arrow", "KV_MoveTextureCommand", 2, 0, VK_UP, FVIRTKEY, 1},
    {"Texture", 0x1, "Move Texture::Back\tD-arrow", "KV_MoveTextureCommand", 3, 0, VK_DOWN, FVIRTKEY, 1},
    {"Texture", 0x1, "Move Texture::Rotate 90 Degrees CW\tPgUp", "KV_RotateTextureCommand", 1, 0, VK_PRIOR,
     FVIRTKEY, 1},
    {"Texture", 0x1, "Move Texture::Rotate 90 Degrees CCW\tPgDn", "KV_RotateTextureCommand", 0, 0, VK_NEXT,
     FVIRTKEY, 1},
    {"Texture", 0x1, "Lighting::Assign Default Light\tShift+L", "KV_AssignDefaultLightCommand", 1, 0, 'L',
     FVIRTKEY | FSHIFT, 1},
    {"Texture", 0x1, "Lighting::Assign Light Source\tL", "KV_AssignDefaultLightCommand", 0, 0, 'L', FVIRTKEY,
     1},
    {"Texture", 0x1, "Lighting::Remove Light Source\tCtrl+L", "KV_RemoveLightSourceCommand", 0, 0, 'L',
     FVIRTKEY | FCONTROL, 1},
    {"Texture", 0x1, "Lighting::Set Lightmap Resolution\tK", "KV_SetLightmapResolutionCommand", 0, 0, 'K',
     FVIRTKEY, 1},
    {"Texture", 0x1, "Lighting::Add Light Layer to Lightmap", "KV_DummyCommand", 0, 0, 0, 0, 1},
    {"Texture", 0x1, nullptr},
    {"Texture", 0x1, "Scale Texture Numerically\tU", "KV_TileTextureCommand", 1, 0, 'U', FVIRTKEY, 1},
    {"Texture", 0x1, "Flip U\tX", "KV_FlipTextureAlongAxisCommand", 1, 0, 'X', FVIRTKEY, 1},
    {"Texture", 0x1, "Flip V\tY", "KV_FlipTextureAlongAxisCommand", 0, 0, 'Y', FVIRTKEY, 1},
    {"Texture", 0x1, "Align Grid to Texture\tA", "KV_AlignGridToTextureCommand", 0, 0, 'A', FVIRTKEY, 1},
    {"Texture", 0x1, "Texturize Mesh\tT", "KV_TexturizeMeshCommand", 0, 0, 'T', FVIRTKEY, 1},
    {"Texture", 0x1, "Texturize Mesh with Default Scale\tCtrl+T", "KV_TexturizeMeshCommand", 1, 0, 'T',
     FVIRTKEY | FCONTROL, 1},
    {"Texture", 0x1, "Get Default Tiling", "KV_GetTilingFromPolygonCommand", 0, 0, 0, 0, 1},
    {"Texture", 0x1, "Copy Mapping Coordinates\tC", "KV_CopyMappingMode", 0, 0, 'C', FVIRTKEY, 1},
    {"Texture", 0x1, "Get Material\tG", "KV_GetMaterialFromPolygonCommand", 0, 0, 'G', FVIRTKEY, 1},
    {"Texture", 0x1, "Align Texture to Edge\tF", "KV_AlignTextureToEdgeCommand", 0, 0, 'F', FVIRTKEY, 1},
    {"Texture", 0x1, nullptr},
    {"Texture", 0x1, "Planar Map Mode toggle\tN", "KV_SetPlanarMappingModeCommand", 0, 0, 'N', FVIRTKEY, 1},
    {"Texture", 0x1, nullptr},
    {"Texture", 0x1, "Join Polygons\tJ", "KV_JoinPolygonsMode", 0, 0, 'J', FVIRTKEY, 1},
    {"Texture", 0x1, nullptr},
    {"Texture", 0x1, "Material Properties\tAlt+Enter", "KV_MaterialPropertiesCommand", 1, 0, VK_RETURN,
     FVIRTKEY | FALT, 1},
    // Portal, menu 0x1
    {"Portal", 0x1, "Move Grid::Left\tL-arrow", "KV_MoveGridAroundCommand", 0, 0, VK_LEFT, FVIRTKEY, 1},
    {"Portal", 0x1, "Move Grid::Right\tR-arrow", "KV_MoveGridAroundCommand", 2, 0, VK_RIGHT, FVIRTKEY, 1},
    {"Portal", 0x1, "Move Grid::Forward\tU-arrow", "KV_MoveGridAroundCommand", 1, 0, VK_UP, FVIRTKEY, 1},
    {"Portal", 0x1, "Move Grid::Backward\tD-arrow", "KV_MoveGridAroundCommand", 3, 0, VK_DOWN, FVIRTKEY, 1},
    {"Portal", 0x1, "Move Grid::Up\tPgUp", "KV_MoveGridUpDownCommand", 1, 0, VK_PRIOR, FVIRTKEY, 1},
    {"Portal", 0x1, "Move Grid::Down\tPgDn", "KV_MoveGridUpDownCommand", 0, 0, VK_NEXT, FVIRTKEY, 1},
    {"Portal", 0x1, "Rotate Grid 90 degrees::Around X-axis\t4", "KV_RotateGridCommand", 0, 0, '4', FVIRTKEY,
     1},
    {"Portal", 0x1, "Rotate Grid 90 degrees::Around Y-axis\t5", "KV_RotateGridCommand", 1, 0, '5', FVIRTKEY,
     1},
    {"Portal", 0x1, "Rotate Grid 90 degrees::Around Z-axis\t6", "KV_RotateGridCommand", 2, 0, '6', FVIRTKEY,
     1},
    {"Portal", 0x1, nullptr},
    {"Portal", 0x1, "Reset Grid\tR", "KV_ResetGridCommand", 0, 0, 'R', FVIRTKEY, 1},
    {"Portal", 0x1, "Move Grid to Mouse\tC", "KV_MoveGridToMouseCommand", 0, 0, 'C', FVIRTKEY, 1},
    {"Portal", 0x1, "Align Grid to Selected Face\tA", "KV_AlignGridToEdgeCommand", 1, 1, 'A', FVIRTKEY, 1},
    {"Portal", 0x1, nullptr},
    {"Portal", 0x1, "Portal Properties\tReturn", "KV_ShowNodePropertiesCommand", 1, 0, VK_RETURN, FVIRTKEY,
     1},
    {"Portal", 0x1, "Copy Portal Name\tShift+C", "KV_CopyEntityNameCommand", 1, 0, 'C', FVIRTKEY | FSHIFT, 1},
    // Grid, menu 0x1
    {"Grid", 0x1, "Move Grid::Left\tL-arrow", "KV_MoveGridAroundCommand", 0, 0, VK_LEFT, FVIRTKEY, 1},
    {"Grid", 0x1, "Move Grid::Right\tR-arrow", "KV_MoveGridAroundCommand", 2, 0, VK_RIGHT, FVIRTKEY, 1},
    {"Grid", 0x1, "Move Grid::Forward\tU-arrow", "KV_MoveGridAroundCommand", 1, 0, VK_UP, FVIRTKEY, 1},
    {"Grid", 0x1, "Move Grid::Backward\tD-arrow", "KV_MoveGridAroundCommand", 3, 0, VK_DOWN, FVIRTKEY, 1},
    {"Grid", 0x1, "Move Grid::Up\tPgUp", "KV_MoveGridUpDownCommand", 1, 0, VK_PRIOR, FVIRTKEY, 1},
    {"Grid", 0x1, "Move Grid::Down\tPgDn", "KV_MoveGridUpDownCommand", 0, 0, VK_NEXT, FVIRTKEY, 1},
    {"Grid", 0x1, "Rotate 90 degrees::Around X-axis\t4", "KV_RotateGridCommand", 0, 0, '4', FVIRTKEY, 1},
    {"Grid", 0x1, "Rotate 90 degrees::Around Y-axis\t5", "KV_RotateGridCommand", 1, 0, '5', FVIRTKEY, 1},
    {"Grid", 0x1, "Rotate 90 degrees::Around Z-axis\t6", "KV_RotateGridCommand", 2, 0, '6', FVIRTKEY, 1},
    {"Grid", 0x1, nullptr},
    {"Grid", 0x1, "Reset Grid\tR", "KV_ResetGridCommand", 0, 0, 'R', FVIRTKEY, 1},
    {"Grid", 0x1, "Move Grid to Mouse\tC", "KV_MoveGridToMouseCommand", 0, 0, 'C', FVIRTKEY, 1},
    // shared, menu 0x100
    {nullptr, 0x100, "&Hierarchy View", "KV_DummyCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, "&Material View", "KV_DummyCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, "&Output Window", "KV_DummyCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, "&Display Filter\tF1", "KV_DummyCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, "&Status Bar", "KV_DummyCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, "&Toolbar", "KV_DummyCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, "S&elect Culled Polygons\tINS", "KV_ToggleBFCullingCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, nullptr},
    {nullptr, 0x100, "&Grid::Display Grid\tNUMPAD*", "KV_ToggleGridVisualizationCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, "&Grid::Increase Grid Unit\tNUMPAD+", "KV_AlterGridScaleCommand", 1, 0, 0, 0, 7},
    {nullptr, 0x100, "&Grid::Decrease Grid Unit\tNUMPAD-", "KV_AlterGridScaleCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, "&Grid::Increase Grid Plane Size\tAlt+NUMPAD+", "KV_AlterGridSizeCommand", 1, 0, 0, 0,
     7},
    {nullptr, 0x100, "&Grid::Decrease Grid Plane Size\tAlt+NUMPAD-", "KV_AlterGridSizeCommand", 0, 0, 0, 0,
     7},
    {nullptr, 0x100, "&Camera::Increase Movement Speed\tCtrl+NUMPAD+", "KV_AlterCameraSpeedCommand", 1, 0, 0,
     0, 7},
    {nullptr, 0x100, "&Camera::Decrease Movement Speed\tCtrl+NUMPAD-", "KV_AlterCameraSpeedCommand", 0, 0, 0,
     0, 7},
    {nullptr, 0x100, "&Texturing::Diffuse Only\tNUMPAD1", "KV_SetTextureModeCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x100, "&Texturing::Lightmaps Only\tNUMPAD2", "KV_SetTextureModeCommand", 1, 0, 0, 0, 7},
    {nullptr, 0x100, "&Texturing::Diffuse and Lightmap\tNUMPAD3", "KV_SetTextureModeCommand", 2, 0, 0, 0, 7},
    {nullptr, 0x100, "&Texturing::Light Layer Only\tNUMPAD4", "KV_SetTextureModeCommand", 3, 0, 0, 0, 7},
    {nullptr, 0x100, nullptr},
    {nullptr, 0x100, "Unhide All", "KV_UnhideAllCommand", 0, 0, 0, 0, 7},
    // shared, menu 0x101
    {nullptr, 0x101, "Build\tF3", "KV_MainModeSwitchCmd", KV_MainMode::Build, 0, 0, 0, 7},
    {nullptr, 0x101, "Polygon\tF4", "KV_MainModeSwitchCmd", KV_MainMode::Polygon, 0, 0, 0, 7},
    {nullptr, 0x101, "Object\tF5", "KV_MainModeSwitchCmd", KV_MainMode::Object, 0, 0, 0, 7},
    {nullptr, 0x101, "Texture\tF6", "KV_MainModeSwitchCmd", KV_MainMode::Texture, 0, 0, 0, 7},
    {nullptr, 0x101, "Portal\tF7", "KV_MainModeSwitchCmd", KV_MainMode::Portal, 0, 0, 0, 7},
    {nullptr, 0x101, "Grid\tF12", "KV_MainModeSwitchCmd", KV_MainMode::Grid, 0, 0, 0, 7},
    // shared, menu 0x102
    {nullptr, 0x102, "Send &Level", "KV_RenderLightingCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x102, "Send &Selection", "KV_RenderLightingCommand", 2, 0, 0, 0, 7},
    {nullptr, 0x102, "Send Level (vol)", "KV_RenderLightingCommand", 1, 0, 0, 0, 7},
    {nullptr, 0x102, "Send Selection (vol)", "KV_RenderLightingCommand", 3, 0, 0, 0, 7},
    {nullptr, 0x102, "Set lighting &Curve", "KV_SetLightingCurveCommand", 0, 0, 0, 0, 7},
    // shared, menu 0x103
    {nullptr, 0x103, "Goto Default &Keyframes", "KV_GotoDefaultKeyframesCommand", 1, 0, 0, 0, 7},
    {nullptr, 0x103, "Refresh All &Prefabs", "KV_DummyCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x103, nullptr},
    {nullptr, 0x103, "Display Document &Statistics", "KV_DocumentStatisticsCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x103, "Dump FSM's to &XML Document", "KV_DumpFSMsCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x103, "Dump FSM Data", "KV_DumpFSMDataCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x103, "&Replace Database Name in FSMs", "KV_ReplaceDBNameInFSMsCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x103, "Level &Integrity Test", "KV_LevelIntegrityTestCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x103, "Change File References", "KV_ChangeFileReferencesCommand", 0, 0, 0, 0, 7},
    {nullptr, 0x103, nullptr},
    {nullptr, 0x103, "&Document Preferences\tCtrl+P", "KV_DocPreferencesCommand", 0, 0, 'P',
     FVIRTKEY | FCONTROL, 7},
    {nullptr, 0x103, "&Kavro Preferences", "KV_SystemPreferencesCommand", 0, 0, 0, 0, 7},
};

class Table {
public:
    explicit Table(const KV_Contributions& contributions) : m_contributions(contributions) {}

    void addModes();
    void addBindings();
    void addMenus();
    void patchMenu(CMenu& bar);

private:
    // One object for each command and what it is made with, however often it is bound. Null when nobody has
    // handed it in.
    KV_Command* command(const char* className, int first, int second);
    KV_Mode* mode(const char* name);
    void bindEntries(CMenu& menu, std::initializer_list<std::tuple<int, const char*, int>> places);

    const KV_Contributions& m_contributions;
    std::map<std::string, KV_Mode*> m_modes;
    std::map<int, KV_Mode*> m_mainModes;
    std::map<std::tuple<std::string, int, int>, KV_Command*> m_commands;
};

void Table::addModes() {
    KV_ModeMgr& manager = KV_ModeMgr::instance();
    KV_Mode* const common = m_modes["Common"] = R_new<KV_CommonMode>();
    manager.addMode(common, false, true);
    const auto add = [&](const char* name, KV_Mode* mode) {
        if (!mode) return;
        mode->setParent(common);
        manager.addMode(mode, std::strcmp(name, "Build") == 0, true);
        m_modes[name] = mode;
        m_mainModes[static_cast<KV_MainMode*>(mode)->getKind()] = mode;
    };
    add("Build", R_new<KV_BuildMode>());
    add("Object", R_new<KV_ObjectMode>());
    add("Polygon", R_new<KV_PolygonMode>());
    add("Texture", m_contributions.makeMode("KV_TextureMode"));
    add("Portal", m_contributions.makeMode("KV_PortalMode"));
    add("Grid", R_new<KV_GridMode>());
}

KV_Mode* Table::mode(const char* name) {
    if (!name) return m_modes["Common"];
    const auto found = m_modes.find(name);
    if (found != m_modes.end()) return found->second;
    return dynamic_cast<KV_Mode*>(command(name, 0, 0)); // a tool
}

KV_Command* Table::command(const char* className, int first, int second) {
    const auto [entry, isNew] = m_commands.try_emplace({className, first, second});
    if (!isNew) return entry->second;
    const std::string_view name = className;
    const bool leaving = name == "KV_ExitSubModeAndSwitchMainModeCmd";
    if (leaving || name == "KV_MainModeSwitchCmd") {
        const auto target = m_mainModes.find(first);
        if (target == m_mainModes.end()) return nullptr;
        return entry->second = leaving ? R_new<KV_ExitSubModeAndSwitchMainModeCmd>(target->second)
                                       : R_new<KV_MainModeSwitchCmd>(target->second);
    }
    return entry->second = m_contributions.makeCommand(className, first, second);
}

void Table::addBindings() {
    for (const Binding& row : bindings) {
        KV_Mode* const owner = mode(row.mode);
        // Without its mode nobody would own it.
        KV_Command* const bound = owner ? command(row.command, row.first, row.second) : nullptr;
        if (!bound) continue;
        KV_CommandItem* const item = row.event ? R_new<KV_CommandItem>(row.event, bound)
                                     : row.key ? R_new<KV_KeyCommandItem>(bound, row.key, row.fVirt)
                                               : R_new<KV_CommandItem>(bound);
        owner->addItem(item, "", row.views);
    }
}

void Table::addMenus() {
    bool separate = false; // before the next entry that is there
    const Entry* last = entries;
    for (const Entry& row : entries) {
        if (row.mode != last->mode || row.popup != last->popup) separate = false;
        last = &row;
        KV_Mode* const owner = mode(row.mode);
        if (!row.label) {
            separate = true;
            continue;
        }
        KV_Command* const bound = owner ? command(row.command, row.first, row.second) : nullptr;
        if (!bound) continue;
        if (separate) KV_PopupMenuRegistry::instance().addSeparator(row.popup, row.mode ? owner : nullptr);
        separate = false;
        auto* const item = R_new<KV_PopupCommandItem>(bound, row.popup, row.key, row.fVirt);
        if (row.mode)
            owner->addModePopupItem(item, row.label, row.views);
        else
            owner->addSharedPopupItem(item, row.label, row.views);
    }
}

// Entries of the menu bar keep their labels and get the numbers of these commands; those without one go.
void Table::bindEntries(CMenu& menu, std::initializer_list<std::tuple<int, const char*, int>> places) {
    for (auto place = std::rbegin(places); place != std::rend(places); ++place) {
        const auto& [position, className, first] = *place;
        const auto at = static_cast<UINT>(position);
        KV_Command* const bound = command(className, first, 0);
        CString text;
        menu.GetMenuString(at, text, MF_BYPOSITION);
        if (bound)
            menu.ModifyMenu(at, MF_BYPOSITION | MF_STRING, bound->getId(), text);
        else
            menu.RemoveMenu(at, MF_BYPOSITION);
    }
    // No separator stands at the end, or beside another.
    for (int i = menu.GetMenuItemCount() - 1; i >= 0; --i)
        if (menu.GetMenuItemID(i) == 0 &&
            (i + 1 == menu.GetMenuItemCount() || menu.GetMenuItemID(i + 1) == 0))
            menu.RemoveMenu(static_cast<UINT>(i), MF_BYPOSITION);
}

void Table::patchMenu(CMenu& bar) {
    static constexpr struct {
        const char* label;
        int popup;
    } shared[] = {{"View", 0x100}, {"Modes", 0x101}, {"BNC", 0x102}, {"Tools", 0x103}};
    static constexpr struct {
        const char* label;
        UINT command;
    } view[] = {{"&Hierarchy View\tF9", 0x8004}, {"&Material View\tShift+F9", 0x8005},
                {"&Output Window\tF10", 0x8011}, {"&Display Filter\tF1", 0x8013},
                {"&Status Bar", 0xE801},         {"&Toolbar", 149}};

    for (int i = bar.GetMenuItemCount() - 1; i >= 0; --i) {
        CString label;
        bar.GetMenuString(static_cast<UINT>(i), label, MF_BYPOSITION);
        if (label == "&File")
            bindEntries(*bar.GetSubMenu(i), {{6, "KV_ExportLevelAsLDBCommand", 0},
                                             {7, "KV_ExportSelectionAsLDBCommand", 0},
                                             {8, "KV_ExportSelectionGPCriticalCommand", 0},
                                             {9, "KV_InsertDocumentCommand", 0}});
        if (label == "&Edit")
            bindEntries(*bar.GetSubMenu(i), {{0, "KV_UndoCommand", 0},
                                             {2, "KV_CutCopyPasteCommand", 0},
                                             {3, "KV_CutCopyPasteCommand", 1},
                                             {4, "KV_CutCopyPasteCommand", 2}});
        for (const auto& popup : shared) {
            if (label != popup.label) continue;
            CMenu* const menu = KV_PopupMenuRegistry::instance().getBuiltMenu(popup.popup, nullptr);
            if (popup.popup == 0x100)
                for (UINT entry = 0; entry < std::size(view); ++entry)
                    menu->ModifyMenu(entry, MF_BYPOSITION | MF_STRING, view[entry].command,
                                     view[entry].label);
            if (menu->GetMenuItemCount() > 0)
                bar.ModifyMenu(static_cast<UINT>(i), MF_BYPOSITION | MF_POPUP,
                               reinterpret_cast<UINT_PTR>(menu->GetSafeHmenu()), label);
            else
                bar.RemoveMenu(static_cast<UINT>(i), MF_BYPOSITION);
        }
    }
}

} // namespace

// What every part of the editor needs.
static void addFrameworkCommands(KV_Contributions& to) {
    to.addCommand<KV_DummyCommand>();
    to.addCommand<KV_UndoCommand>();
    to.addCommand<KV_EscapeCommand>();
    to.addCommand<KV_ShowPopupCommand, int>();
    to.addCommand<KV_CameraMoveMode>();
    to.addCommand<KV_ChangeDisplayFilterCommand, int>();
    to.addCommand<KV_ViewDisplayFiltersCommand>();
    to.addCommand<KV_ClearOutputWindowCommand>();
    to.addCommand<KV_CopyOutputRowCommand>();
    to.addCommand<KV_CopyOutputWindowCommand>();
}

void KV_registerCommands(KV_Contributions& contributions, CDocTemplate* documentTemplate) {
    addFrameworkCommands(contributions);
    Table table(contributions);
    table.addModes();
    table.addBindings();
    table.addMenus();
    if (documentTemplate && documentTemplate->m_hMenuShared)
        table.patchMenu(*CMenu::FromHandle(documentTemplate->m_hMenuShared));
}
