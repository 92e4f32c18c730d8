#pragma once

#include "kavro/framework/CursorTable.h"

// The turning pointer for the length of a scope.
struct KV_BusyCursor {
    KV_BusyCursor() { KV_WaitCursor::start(); }
    ~KV_BusyCursor() { KV_WaitCursor::stop(); }
    KV_BusyCursor(const KV_BusyCursor&) = delete;
    KV_BusyCursor& operator=(const KV_BusyCursor&) = delete;
};
