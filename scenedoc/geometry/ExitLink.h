#pragma once

#include <memory>

class KV_Polygon;

// Leads from an exit to the polygon of the next room that it is paired with. It becomes null when that
// polygon dies, and finds it again when undo has put a copy in its place.
class KV_ExitLink {
public:
    KV_ExitLink() = default;
    KV_ExitLink(KV_Polygon* destination);

    operator KV_Polygon*() const { return m_destination ? *m_destination : nullptr; }
    KV_Polygon* operator->() const { return *this; }

private:
    std::shared_ptr<KV_Polygon*> m_destination; // KV_Polygon::m_place
};
