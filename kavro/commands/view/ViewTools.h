#pragma once

class KV_Contributions;

// Hands in the commands that look around and select: clicks on entities, the grid and the camera.
void KV_addViewTools(KV_Contributions& contributions);
