#pragma once

class KV_Contributions;

// The commands of this folder, for the start of the editor.
void KV_addImportTools(KV_Contributions& to);
