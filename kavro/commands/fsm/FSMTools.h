/*
 * Declares one function that takes the contributions to add to.
 */
#pragma once

class KV_Contributions;

void KV_addFSMTools(KV_Contributions& to);
