#pragma once

class KV_Contributions;

// Hands in the commands on prefabs and the dialog in which their files are chosen.
void KV_addPrefabTools(KV_Contributions& contributions);
