#pragma once

class KV_Contributions;

// The mode and commands of this folder, for the start of the editor.
void KV_addTextureTools(KV_Contributions& to);
