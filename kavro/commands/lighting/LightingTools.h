#pragma once

class KV_Contributions;

// Hands in the commands on lights and lightmaps.
void KV_addLightingTools(KV_Contributions& contributions);
