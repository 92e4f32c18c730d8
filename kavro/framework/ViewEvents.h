#pragma once

// The numbers through which panes, keys, buttons and menus reach the commands. CommandTable.cpp binds them.

// The panes that keys and context menus tell apart. Masks are sums of them.
enum KV_ViewKind : int { KV_SCENE_VIEW = 1, KV_HIERARCHY_VIEW = 2, KV_MATERIAL_VIEW = 4, KV_OUTPUT_VIEW = 8 };

// The context menu of a pane has the number of its kind; these stand in the menu bar.
enum KV_BarMenu : int {
    KV_VIEW_MENU = 0x100,
    KV_MODES_MENU = 0x101,
    KV_LIGHTING_MENU = 0x102,
    KV_TOOLS_MENU = 0x103
};

// What happens in the panes. A new event takes the number behind the last one here.
enum KV_ViewEvent : unsigned {
    KV_EVENT_HIERARCHY_MENU = 0xB000,
    KV_EVENT_RIGHT_DOWN = 0xB002, // the buttons of the mouse are those of the scene view
    KV_EVENT_RIGHT_UP = 0xB003,
    KV_EVENT_LEFT_DOWN = 0xB004,
    KV_EVENT_LEFT_UP = 0xB005,
    KV_EVENT_MATERIAL_MENU = 0xB008,
    KV_EVENT_REFRESH_DIFFUSE = 0xB009, // buttons of the material sheet
    KV_EVENT_MIDDLE_DOWN = 0xB00B,
    KV_EVENT_MIDDLE_UP = 0xB00C,
    KV_EVENT_LEFT_DRAG = 0xB00D,
    KV_EVENT_MIDDLE_DRAG = 0xB00E,
    KV_EVENT_RIGHT_DRAG = 0xB00F,
    KV_EVENT_HIERARCHY_DOUBLE_CLICK = 0xB010,
    KV_EVENT_MATERIAL_DOUBLE_CLICK = 0xB011,
    KV_EVENT_REFRESH_LIGHT = 0xB013,
    KV_EVENT_REFRESH_DETAIL = 0xB014,
    KV_EVENT_PREVIEW = 0xB015, // a message: moves the entity whose animation plays
    KV_EVENT_OUTPUT_MENU = 0xB017,
    KV_EVENT_EDIT_GROUPS = 0xB018, // a button of the sheet of enemies
    KV_EVENT_REFRESH_REFLECTION = 0xB019,
    KV_EVENT_REFRESH_GLOSS = 0xB01A,

    KV_EVENT_KEY = 0xB200, // plus the virtual key: KV_EVENT_KEY + 'X'
    KV_EVENT_LAST_KEY = 0xB2FF,

    // Added to a button of the mouse while the key is held.
    KV_EVENT_CONTROL = 0x400,
    KV_EVENT_SHIFT = 0x800
};
