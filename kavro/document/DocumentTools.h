/*
 * Declares the one function that registers the commands for documents.
 */
#pragma once

class KV_Contributions;

void KV_addDocumentTools(KV_Contributions& to);
