/*
 * Declares the one call that registers the property sheet commands.
 */
#pragma once

class KV_Contributions;

void KV_addPropertySheets(KV_Contributions& contributions);
