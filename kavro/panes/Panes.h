/*
 * Declares the one call that adds the panes and their commands.
 */
#pragma once

class KV_Contributions;

void KV_addPanes(KV_Contributions& contributions);
