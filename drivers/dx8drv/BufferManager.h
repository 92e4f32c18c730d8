#pragma once

#include "outside/enginecore/geometry/VertexFormat.h"

#include <map>
#include <memory>
#include <set>

class P_D3D;
class P_D3DDDIndexBuffer;
class P_D3DDDVertexBuffer;

// Buffers that are filled and drawn within a frame. They are lent, come back, and are lent again, so that in
// the long run none is made.
template <class BUFFER> class P_D3DBufferManager {
public:
    explicit P_D3DBufferManager(P_D3D& driver);
    ~P_D3DBufferManager();
    P_D3DBufferManager(const P_D3DBufferManager&) = delete;
    P_D3DBufferManager& operator=(const P_D3DBufferManager&) = delete;

    // The smallest free one of exactly this format with room for as many elements, else a new one.
    BUFFER* request(unsigned count, const P_VertexFormat& format);
    void recycle(BUFFER* buffer);
    void deleteAll(); // also those that are lent: whoever has one must have given it up
    void dump() const;

    unsigned getUsedCount() const { return unsigned(m_used.size()); }
    unsigned getFreeCount() const { return m_freeCount; }
    P_D3D& getDriver() const { return m_driver; }

private:
    P_D3D& m_driver;
    std::map<P_VertexFormat, std::multimap<unsigned, std::unique_ptr<BUFFER>>> m_free; // by their size
    std::set<BUFFER*> m_used;                                                          // owned too
    unsigned m_freeCount = 0;
};

class P_D3DVertexBufferManager : public P_D3DBufferManager<P_D3DDDVertexBuffer> {
    using P_D3DBufferManager::P_D3DBufferManager;
};
class P_D3DIndexBufferManager : public P_D3DBufferManager<P_D3DDDIndexBuffer> {
    using P_D3DBufferManager::P_D3DBufferManager;
};
