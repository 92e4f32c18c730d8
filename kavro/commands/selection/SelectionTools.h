#pragma once

class KV_Contributions;

// Hands in the commands on what is selected: delete, hide, group and lift.
void KV_addSelectionTools(KV_Contributions& contributions);
