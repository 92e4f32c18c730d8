#pragma once

#include "kavro/framework/KavroDoc.h"

// The turning pointer for the length of a scope.
struct KV_BusyCursor {
    KV_BusyCursor() { MFC_KavroDoc::startBusyCursor(); }
    ~KV_BusyCursor() { MFC_KavroDoc::stopBusyCursor(); }
    KV_BusyCursor(const KV_BusyCursor&) = delete;
    KV_BusyCursor& operator=(const KV_BusyCursor&) = delete;
};
