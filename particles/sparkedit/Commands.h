#pragma once

#include "platform/windows/Types.h"

// The editor's own commands, as menus, toolbar and keys name them.
inline constexpr UINT PSE_FILE_EXPORT = 32771, PSE_EDIT_PROPERTIES = 32772, PSE_HELP = 32773,
                      PSE_PREVIEW_RUN = 32780, PSE_PREVIEW_PAUSE = 32781, PSE_PREVIEW_STOP = 32782,
                      PSE_BACKGROUND_COLOR = 32803, PSE_AMBIENT_COLOR = 32804, PSE_OVERRIDE_AMBIENT = 32805,
                      PSE_GRAPH_ZOOM_IN = 32810, PSE_GRAPH_ZOOM_OUT = 32811, PSE_GRAPH_NODE_TEXTS = 32812,
                      PSE_GRAPH_NODE_FILLING = 32813, PSE_GRAPH_GRID_RESOLUTION = 32814,
                      PSE_GRAPH_CURVE = 32815, PSE_GRAPH_RESET = 32816, PSE_GRAPH_FEWER_SAMPLES = 32817,
                      PSE_GRAPH_MORE_SAMPLES = 32818, PSE_GRAPH_NODE_COLOR = 32819;
