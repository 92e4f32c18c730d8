/*
 * Declares the one call that registers the entity tools.
 */
#pragma once

class KV_Contributions;

void KV_addEntityTools(KV_Contributions& contributions);
