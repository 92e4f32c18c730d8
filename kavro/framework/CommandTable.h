#pragma once

class CDocTemplate;
class KV_Contributions;

// Binds every command to its keys, events and menu entries, in each mode. All of it stands in
// CommandTable.cpp, in the order that gives the commands their ids and the menus their entries.
void KV_registerCommands(const KV_Contributions& contributions);

// Puts the editor's commands into the menu bar of a document template.
void KV_patchMenu(CDocTemplate* documentTemplate);
