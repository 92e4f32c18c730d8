#pragma once

#include "scenedoc/document/Problems.h"

// What records of a level are read by, apart from their own bytes: whether their lightmap numbers are those
// of the document, by which names messages find their targets, and the numbers by which exits and messages
// refer to what is read with them.
//
// One scope stands around the reading of a stream, up to the last reference that is resolved. However that
// ends, the next read starts as if it had never been. Scopes do not nest.
class KV_LoadScope {
public:
    enum Source {
        Level,
        PartOfLevel, // from the clipboard or another document: its lightmaps get new numbers
        Prefab,      // the same, and its entities have other paths than where it was saved
    };

    explicit KV_LoadScope(Source source);
    ~KV_LoadScope();
    KV_LoadScope(const KV_LoadScope&) = delete;
    KV_LoadScope& operator=(const KV_LoadScope&) = delete;

private:
    static void set(Source source);

    KV_RecordProblems m_problems;
};
