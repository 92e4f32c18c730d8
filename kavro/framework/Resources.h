#pragma once

#include "platform/mfc/String.h"
#include "platform/services/PlainTypes.h"

// The numbers of the frame's own menus, dialogs, bars and commands; MainFrame.cpp answers the commands.
enum KV_ResourceId : UINT {
    KV_ID_ABOUT_DIALOG = 100,
    KV_ID_MAIN_FRAME = 128, // without a level
    KV_ID_LEVEL_WINDOW = 129,
    KV_ID_TOOLBAR = 149,
    KV_ID_IMPORT_OLD_LEVEL = 199,
    KV_ID_EXPORT_LEVEL = 218,
    KV_ID_EXPORT_SELECTION = 221,
    KV_ID_ABOUT_TEXT = 1089,
    KV_ID_HIERARCHY_PANE = 0x8004,
    KV_ID_MATERIAL_PANE = 0x8005,
    KV_ID_RENDERING_MODE = 0x8006,
    KV_ID_MODE_LABEL = 0x8007,
    KV_ID_PIVOT_ONLY = 0x8008,
    KV_ID_SELECT_CULLED = 0x800F,
    KV_ID_STATE_TEXT = 0x8010,
    KV_ID_OUTPUT_PANE = 0x8011,
    KV_ID_ANIMATE = 0x8012,
    KV_ID_DISPLAY_FILTER = 0x8013
};

// Menus, toolbars, texts, pointers and dialogs of the frame, for the start of the program.
void KV_addResources();

// The sample level and the game database that it was built with, beside the program; empty when they are not
// there.
CString KV_sampleLevel();
CString KV_sampleDatabase();
