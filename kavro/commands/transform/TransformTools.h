#pragma once

class KV_Contributions;

// Hands in the commands that move, turn, stretch, mirror and copy what is selected.
void KV_addTransformTools(KV_Contributions& contributions);
