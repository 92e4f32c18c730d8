#pragma once

class KV_Contributions;

// What each document keeps for the commands: its chosen materials and its prefabs.
void KV_addEdits(KV_Contributions& contributions);
