#pragma once

class KV_Contributions;

// Hands in the commands of the material pane.
void KV_addMaterialTools(KV_Contributions& contributions);
