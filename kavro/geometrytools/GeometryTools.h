#pragma once

class KV_Contributions;

// The modes and commands of this folder, for the start of the editor.
void KV_addGeometryTools(KV_Contributions& to);
