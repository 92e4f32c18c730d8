#pragma once

class CDocTemplate;
class KV_Contributions;

// Binds every command to its keys, events and menu entries, in each mode, and puts the editor's commands into
// the menu bar of the document template. All of it stands in CommandTable.cpp, in the order that gives the
// commands their ids and the menus their entries.
void KV_registerCommands(KV_Contributions& contributions, CDocTemplate* documentTemplate);
